import { T, typeName } from '../trade/doctypes'
import { type Html, html } from '../values/html'
import type { Column } from './list/columns'
import { CO } from './state'

export const statusName = (status: string) => status.charAt(0).toUpperCase() + status.slice(1)

/** The state of a document or a payment. */
export const stPill = (status: string): Html => html`<span class="pill st-${status}">${statusName(status)}</span>`

/** Tells in a list what state each row is in. */
export const stateColumn = <Row>(stateOf: (row: Row) => string): Column<Row> => ({
  key: 'status',
  label: 'Status',
  kind: 'code',
  value: stateOf,
  words: true,
  draw: (_, row) => stPill(stateOf(row)),
})

/** The kind of a document. */
export const tPill = (type: string): Html =>
  html`<span class="pill type" style="--c: ${T[type]?.c}">${typeName(CO(), type)}</span>`
