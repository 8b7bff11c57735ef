/*
 * Holds the number and type columns and the way of writing amounts that several document lists
 * have in common, so that a document looks the same in each of them.
 */
import { isForeign, plain } from '../../core/money/money'
import { typeName } from '../../core/trade/doctypes'
import type { Doc } from '../../core/trade/documents'
import type { Column } from '../../core/ui/list/columns'
import { tPill } from '../../core/ui/pills'
import { CO, money } from '../../core/ui/state'
import { html } from '../../core/values/html'

// What lists of documents share.

export const numberColumn: Column<Doc> = {
  key: 'number',
  label: 'Number',
  kind: 'code',
  value: ({ number }) => number,
  draw: number => html`<b>${number}</b>`,
}

export const typeColumn: Column<Doc> = {
  key: 'type',
  label: 'Type',
  kind: 'code',
  // The value is the type's name in this company, while the pill is drawn from the type's code.
  value: ({ type }) => typeName(CO(), type),
  words: true,
  draw: (_, { type }) => tPill(type),
}

/** The company's own currency goes without saying. */
export const amountIn = ({ cur }: Doc, amount: number) =>
  isForeign(CO(), cur) ? money(amount, cur) : plain(CO(), amount)
