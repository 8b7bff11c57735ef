import { currentUser, demand, Refusal } from '../core/access/access'
import { audit } from '../core/audit'
import type { Company } from '../core/company'
import { collection } from '../core/kinds/collections'
import { qfmt } from '../core/money/money'
import { derived } from '../core/records/derived'
import { allBy, byId, put, remove, whole } from '../core/records/records'
import { type Doc, live } from '../core/trade/documents'
import { fdate, today } from '../core/values/dates'
import { type Figure, gid, num } from '../core/values/values'
import { type Arrived, onLines, toQty } from './arrived'
import { BUYING, pNo } from './buying'

/** What arrived for a purchase order. It moves no stock: that comes in with the bill, which is checked against it. */
export interface GoodsReceipt {
  id: string
  number: string
  date: string
  poId: string
  poNo: string
  supplierId: string
  lines: GoodsReceiptLine[]
  note: string
  by: string
  /** The number of the supplier's delivery note. */
  dn: string
}

/** Goods as the order called them that day, in its unit. */
export interface GoodsReceiptLine extends Arrived {
  /** The place of the line on the order. */
  line: number
  desc: string
  unit?: string
  qty: number
}

declare module '../core/company' {
  interface Collections {
    grns: GoodsReceipt
  }
}

collection('grns', {
  one: 'Goods received note',
  many: 'Goods received notes',
  modules: 'purch stock',
  unbooked: true,
  apart: true,
  binds: true,
  dates: [],
  lacking: { lines: [] },
})

/** Goods come for what was ordered, and not for an agreement from which somebody orders later. */
export const isOrder = (doc: Doc | undefined): doc is Doc => doc?.type === 'PO' && live(doc) && !doc.blanket

/** What was received of each line of an order, in its unit. */
export const poReceived = (company: Company, order: Doc): number[] =>
  onLines(
    order,
    allBy(company.grns, 'poId', order.id).flatMap(({ lines }) => lines),
  ).map(({ qty }) => qty)

/** What is still on order of each line. */
export const stillOnOrder = (company: Company, order: Doc): number[] => {
  const received = poReceived(company, order)
  return order.lines.map(({ qty }, at) => Math.max(toQty(num(qty) - (received[at] ?? 0)), 0))
}

/** Orders for which goods may still come, the newest first. */
export const waitingOrders = derived((company: Company): readonly Doc[] =>
  allBy(company.docs, 'type', 'PO')
    .filter(order => isOrder(order) && stillOnOrder(company, order).some(Boolean))
    .reverse(),
)

export interface ReceiptEntry {
  poId: string
  date: string
  dn: string
  /** Takes more than was ordered. */
  more: boolean
  lines: readonly { line: number; qty: Figure }[]
}

/** Notes what arrived. */
export function grnSave(company: Company, { poId, date, dn, more, lines: given }: ReceiptEntry): GoodsReceipt {
  demand(BUYING)
  const order = byId(company.docs, poId)
  if (!isOrder(order)) throw new Refusal('Choose a purchase order', { field: 'poId' })
  const day = date || today()
  if (day < order.date) throw new Refusal('The receipt date is before the order date', { field: 'date' })
  const lines = given.flatMap(({ line, qty }): GoodsReceiptLine[] => {
    const { itemId, desc = '', unit, uf } = order.lines[line] ?? {}
    return order.lines[line] && num(qty) > 0 ? [{ line, itemId, desc, qty: num(qty), unit, ...(uf && { uf }) }] : []
  })
  if (!lines.length) throw new Refusal('Enter the quantity received', { field: 'qty' })
  const left = stillOnOrder(company, order)
  for (const { line, desc, qty } of more ? [] : lines)
    if (toQty(qty) > (left[line] ?? 0))
      throw new Refusal(
        `${desc || 'Line'}: ${qfmt(company, qty)} is more than the ${qfmt(company, left[line])} still on order – ` +
          'tick “more than ordered” to accept',
      )
  return whole(company, () => {
    const grn: GoodsReceipt = {
      id: `gr${gid()}`,
      number: pNo(company, 'GRN'),
      date: day,
      poId,
      poNo: order.number,
      supplierId: order.partyId ?? '',
      lines,
      note: '',
      by: currentUser()?.name ?? '',
      dn: dn.trim(),
    }
    put(company, 'grns', grn)
    audit(company, 'Goods received', `${grn.number} · ${order.number}`)
    return grn
  })
}

/** Takes back a note that was wrong: it is entered again. */
export function grnDel(company: Company, id: string) {
  demand({ right: 'del', ...BUYING })
  const grn = byId(company.grns, id)
  if (!grn) return
  whole(company, () => {
    remove(company, 'grns', id)
    audit(company, 'Goods received note removed', `${grn.number} · ${grn.poNo} · ${fdate(company, grn.date)}`)
  })
}
