/*
 * Lists quotations and orders with the value that is still to be billed. openOrders picks the
 * candidates, leftToBill values them or drops them, and the rows carry their own check of access.
 * Quotations count in full or not at all, while orders can be billed in parts.
 */
import { refusal } from '../../core/access/access'
import type { Company } from '../../core/company'
import { allBy } from '../../core/records/records'
import { madeFor, openLines } from '../../core/stock/orders'
import { isPayable, isSale, typeName } from '../../core/trade/doctypes'
import { baseTotal, type Doc, live } from '../../core/trade/documents'
import { baseTotalOf } from '../../core/trade/figures'
import { daysBetween, today } from '../../core/values/dates'
import { leftFor } from '../../documents/changes/parts'
import { isOpenOrder } from '../../inventory/ordering/available'
import { amounts, codes, dates, numbers, type Report, type ReportRow, texts, totals, words } from '../report'
import { report } from '../reports'

const isBill = (doc: Doc) => live(doc) && isPayable(doc)
const unbilled = openLines((_, doc) => isBill(doc))

/** Whether a customer may still take an offer. It leads to one document, whatever becomes of that one. */
export const isOpenOffer = (company: Company, offer: Doc) =>
  isOpenOrder(offer) && offer.status !== 'converted' && !allBy(company.docs, 'from', offer.id).some(live)

/** What is still to be billed of an offer or an order, in the company's currency; nothing where that is done. */
function leftToBill(company: Company, doc: Doc): number | undefined {
  // Quotations end here, so what follows deals with orders only.
  if (doc.type === 'QT') return isOpenOffer(company, doc) ? baseTotalOf(company, doc) : undefined
  // Somebody marked it as done.
  if (doc.status === 'converted' && !allBy(company.docs, 'from', doc.id).length) return
  // Has to come before the check for items. An order with nothing but free text has no open line
  // with an item, and would otherwise vanish before its first bill.
  if (!madeFor(company, doc, isBill).length) return baseTotalOf(company, doc)
  // What has no item may be called otherwise on its bill.
  if (!unbilled(company, doc.id).some(({ line }) => line.itemId)) return
  // Values only the remaining lines. If four of ten pens at 5 with 10% tax are billed and the
  // order has no other line, six are left, which makes 33.
  return baseTotal(company, { ...doc, ...leftFor(company, doc, { id: '', type: isSale(doc) ? 'TI' : 'PB' }) })
}

function openOrders(company: Company): Report {
  const rows = company.docs
    .filter(doc => ['SO', 'PO', 'QT'].includes(doc.type) && isOpenOrder(doc) && !doc.blanket)
    .flatMap((doc): ReportRow[] => {
      const { id, type, number, date, partyName, due } = doc
      const left = leftToBill(company, doc)
      // Compares with undefined, so that an order with a remainder of 0 keeps its row.
      if (left === undefined) return []
      return [
        {
          cells: [typeName(company, type), number, date, partyName, due, left, daysBetween(date, today())],
          link: { of: 'docs', id },
          // A function, so the right is looked up when it is called and not when the row is built.
          // Sales and purchases are separate rights.
          isOpen: () => !refusal({ view: isSale(doc) ? 'sales' : 'purch' }),
        },
      ]
    })
  return {
    title: 'Open Quotations & Orders (not yet billed)',
    cols: [
      ...words('Type'),
      ...codes('Number'),
      ...dates('Date'),
      ...texts('Customer / supplier'),
      ...dates('Valid / due'),
      ...amounts('Value'),
      ...numbers('Days open'),
    ],
    rows,
    foot: totals(rows, [5]),
  }
}

export function install() {
  report({
    view: ['sales', 'purch'],
    key: 'openord',
    group: 'Sales',
    title: 'Open quotations & orders',
    description: 'Not yet converted to invoice / bill',
    now: true,
    build: openOrders,
  })
}
