import type { Company } from '../core/company'
import { moneyRound, qfmt } from '../core/money/money'
import { defaultTaxRate } from '../core/money/region'
import { derived } from '../core/records/derived'
import { byId } from '../core/records/records'
import { feature } from '../core/settings/features'
import { uomF } from '../core/stock/items'
import type { DocLine } from '../core/trade/documents'
import { bumpNumber, nextNumber, numberedLists } from '../core/trade/numbering'
import { today } from '../core/values/dates'
import { type Figure, num } from '../core/values/values'

feature('proc', {
  group: 'Buying & spending',
  label: 'Procurement (requisitions, supplier quotes, goods received, landed cost)',
})

/** Whoever buys. The rules ask for it themselves. */
export const BUYING = { edit: 'purch' }

/** Something that somebody wants to have bought. */
export interface WantedLine {
  /** Nothing for what isn't in the list of items. */
  itemId: string
  desc: string
  qty: Figure
  /** Of one base unit, in the company's currency. */
  price: Figure
}

export const blankWanted = (): WantedLine => ({ itemId: '', desc: '', qty: 1, price: '' })

/** What of typed lines says what and how many. An item without an estimate costs what it did. */
export const cleanLines = (company: Company, lines: readonly WantedLine[]): WantedLine[] =>
  lines.flatMap(({ itemId, desc, qty, price }) => {
    const item = byId(company.items, itemId)
    const name = desc.trim() || item?.name || ''
    const estimate = moneyRound(num(price) || num(item?.cost), 4)
    return name && num(qty) > 0 ? { itemId, desc: name, qty: num(qty), price: estimate } : []
  })

/** The same on an order. */
export const toOrder = (company: Company, lines: readonly WantedLine[], date: string): DocLine[] =>
  lines.map(line => ({
    ...line,
    unit: byId(company.items, line.itemId)?.unit ?? '',
    tax: defaultTaxRate(company, date),
  }))

/** "4 × Helmet, 2 carton × Gloves" */
export const told = (company: Company, lines: readonly Pick<DocLine, 'desc' | 'qty' | 'unit' | 'uf'>[]) =>
  lines
    .map(({ desc, qty, unit, uf }) =>
      [qfmt(company, qty), uomF({ uf }) !== 1 && unit, '×', desc].filter(Boolean).join(' '),
    )
    .join(', ')

type Series = 'REQ' | 'RFQ' | 'GRN'

/** The next number that no record of a series has had. */
export function pNo(company: Company, series: Series): string {
  const number = nextNumber(company, series, today())
  bumpNumber(company, series, today(), number)
  return number
}

export function install() {
  const inSeries = (type: Series, list: readonly { id: string; number: string }[]) =>
    list.map(({ id, number }) => ({ id, type, number }))
  numberedLists.push(
    derived(({ purchReqs, rfqs, grns }: Company) => [
      ...inSeries('REQ', purchReqs),
      ...inSeries('RFQ', rfqs),
      ...inSeries('GRN', grns),
    ]),
  )
}
