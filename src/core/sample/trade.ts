/*
 * Builds a year of sample documents and payments, dated relative to today, from a fixed table,
 * generated invoices and deals that the caller adds. `trade` sorts the deals by day, lets
 * `content` fill in each document and derives payments from its totals. `content` also works
 * alone, since it needs nothing from `trade`. Deals name parties and items by id; an id that isn't
 * found gives blank fields instead of an error.
 */
import type { Company } from '../company'
import { byId } from '../records/records'
import type { Item } from '../stock/items'
import { T } from '../trade/doctypes'
import { type Doc, type DocLine, docTotals } from '../trade/documents'
import type { Party } from '../trade/parties'
import type { Payment } from '../trade/payments'
import { addDays, today } from '../values/dates'
import { r2 } from '../values/values'
import { type Numbers, OFFICE, PROJECT } from './books'
import { chance } from './chance'

/** Quantities by item; with a price where it isn't the item's own. */
type Order = Record<string, number | [qty: number, price: number]>

/** The day counts from today, and `paid` is the part of the total that was paid. */
export type Deal = [type: string, day: number, partyId: string, order: Order, spId: string, paid: number]

/**
 * Rows may stand in any order, since `trade` sorts them. `it0: [40, 375]` means 40 at a price of
 * 375, while `it0: 8` takes the item's own price. A last value of 0.4 means that 40% of the total
 * was paid. The invoice of day -12 is picked out by that very day in `trade`, so moving it loses
 * the post-dated cheque.
 */
const DEALS: Deal[] = [
  ['QT', -30, 'cu4', { it2: 300, it5: 8 }, 'sp1', 0],
  ['TI', -24, 'cu1', { it3: 500 }, 'sp0', 0.4],
  ['TI', -12, 'cu0', { it0: 8, it1: 12, it4: 10 }, 'sp1', 0],
  ['TI', -20, 'cu3', { it0: 6, it4: 20 }, 'sp0', 1],
  ['TI', -7, 'cu1', { it1: 30, it3: 200 }, 'sp1', 1],
  ['TI', -3, 'cu4', { it0: 4, it1: 6 }, 'sp0', 1],
  ['QT', -5, 'cu2', { it0: 12, it5: 6 }, 'sp0', 0],
  ['DN', -24, 'cu1', { it3: 500 }, 'sp0', 0],
  ['PO', -62, 'su0', { it0: [40, 375] }, '', 0],
  ['PB', -58, 'su0', { it0: [40, 375], it4: [100, 18] }, '', 1],
  ['PB', -20, 'su1', { it2: [800, 5.8], it3: [600, 8.7] }, '', 0.5],
  ['CN', -8, 'cu0', { it4: 2 }, 'sp1', 0],
]

/** An invoice every nine days. */
function regularSales(): Deal[] {
  const draw = chance()
  const deals: Deal[] = []
  // Goes from 330 days back to 42, which makes 33 invoices; the next step would be 33 and ends the
  // loop. So these are all older than the invoices in `DEALS`.
  for (let back = 330; back >= 35; back -= 9) {
    const customer = `cu${draw(0, 4)}`
    const order: Order = { it0: draw(3, 9), it1: draw(5, 18) }
    if (draw(0, 1)) order.it4 = draw(10, 40)
    if (!draw(0, 2)) order.it2 = draw(80, 200)
    if (!draw(0, 2)) order.it5 = draw(4, 12)
    // The invoices 60, 51 and 42 days back are half paid, as 60 isn't above 60; the older ones are
    // paid in full.
    deals.push(['TI', -back, customer, order, draw(0, 1) ? 'sp0' : 'sp1', back > 60 ? 1 : 0.5])
  }
  return deals
}

/** A year of documents and what was paid for them. */
export function trade(company: Company, number: Numbers, more: readonly Deal[]) {
  const docs: Doc[] = []
  const payments: Payment[] = []
  // The spread makes a new array, so sorting leaves `DEALS` as it is. Numbers are then drawn in
  // order of date, and deals of the same day keep their order here. The position `i` goes into the
  // ids, so one more deal shifts the ids of those after it.
  const deals = [...DEALS, ...regularSales(), ...more].sort(([, a], [, b]) => a - b)
  for (const [i, [type, day, partyId, order, spId, paid]] of deals.entries()) {
    const date = addDays(today(), day)
    // Adding `i` milliseconds to nine o'clock gives documents of the same day different times, in
    // the order of their numbers.
    const doc: Doc = {
      id: `d${i}`,
      number: number(type, date),
      status: 'sent',
      created: Date.parse(`${date}T09:00`) + i,
      uuid: '',
      ...content(company, type, date, partyId, order, spId),
    }
    docs.push(doc)
    // Payment comes six days later, but not after today: day -24 is paid on day -18, day -3 on day
    // 0.
    if (paid && T[type]?.pay) payments.push(payment(company, doc, i, addDays(date, Math.min(6, -day)), paid))
    // The id of this cheque is fixed, so a second invoice of day -12 among `more` would repeat it.
    if (type === 'TI' && day === -12) payments.push(postDated(company, doc))
  }
  return { docs, payments }
}

/** What a document for a party says; without a party it is good for a template. */
export function content(company: Company, type: string, date: string, partyId: string, order: Order, spId = '') {
  const { notes, terms } = company.settings
  const buying = T[type]?.party === 's'
  const party: Partial<Party> = byId(buying ? company.suppliers : company.customers, partyId) ?? {}
  // Dates are compared as text. The limit itself is outside: for `su0`, day -58 counts for the
  // project and day -62 for the office.
  const forProject = date > addDays(today(), -60) && ['cu0', 'su0'].includes(partyId)
  const lines = Object.entries(order).map(([itemId, ordered]): DocLine => {
    const item: Partial<Item> = byId(company.items, itemId) ?? {}
    // `flat` brings both forms to a list: 300 becomes [300], and [40, 375] stays. The item's price
    // steps in only where none is given, so a price of 0 holds.
    const [qty = 0, price = item.price] = [ordered].flat()
    return {
      itemId,
      desc: item.name,
      spec: item.spec,
      unit: item.unit,
      weight: item.weight,
      qty,
      price,
      // Steel is bought by area and sold in sheets.
      ...(item.mode === 'dim' && !buying ? { mode: 'dim', l: 8, w: 4, h: 1 } : { mode: 'qty', l: '', w: '', h: '' }),
      disc: party.disc ?? 0,
      tax: T[type]?.prices ? 5 : 0,
      taxCat: 'S',
      batch: item.openBatch ?? '',
      exp: '',
    }
  })
  // Id, number, status and time of creation are left to the caller; `trade` adds them.
  return {
    type,
    date,
    due: addDays(date, buying ? 30 : 15),
    payTerm: 'Net 15 days',
    cur: 'AED',
    rate: 1,
    partyId,
    partyName: party.name ?? '',
    partyAddr: party.address ?? '',
    partyEmail: party.email ?? '',
    partyPhone: party.phone ?? '',
    partyTax: party.taxId ?? '',
    shipTo: '',
    spId,
    ref: '',
    extra: {},
    lines,
    discount: 0,
    shipping: 0,
    notes,
    terms: buying ? '' : terms,
    showQR: true,
    showSign: true,
    stamp: '',
    watermark: '',
    priv: '',
    photos: [],
    ptx: '00000000',
    wh: 'wh1',
    cc: forProject ? PROJECT : OFFICE,
  }
}

function payment(company: Company, doc: Doc, i: number, date: string, part: number): Payment {
  const { total } = docTotals(company, doc)
  // The position decides, so the mix stays the same for the same deals. At 31 both tests fit (31 %
  // 5 is 1, 31 % 7 is 3): below 15,000 it is cash, otherwise a cheque.
  const method = i % 5 === 1 && total < 15_000 ? 'Cash' : i % 7 === 3 ? 'Cheque' : 'Bank Transfer'
  // A part is rounded to a whole amount: 0.4 of 1,234.56 is 493.824 and becomes 494. A full
  // payment isn't, or a small rest would stay open.
  return {
    id: `pm${i}`,
    docId: doc.id,
    date,
    amount: part === 1 ? r2(total) : Math.round(total * part),
    note: '',
    method,
    accountId: method === 'Cash' ? 'acCash' : 'acBank',
    ...(method === 'Cheque' && { chqNo: String(100200 + i) }),
  }
}

/** A cheque for half an invoice that can't be cashed yet. */
const postDated = (company: Company, doc: Doc): Payment => ({
  id: 'pmPDC',
  docId: doc.id,
  date: today(),
  amount: r2(docTotals(company, doc).total / 2),
  note: 'PDC',
  method: 'Cheque',
  accountId: 'acBank',
  chqNo: '100901',
  chqDate: addDays(today(), 20),
  bank: 'Rimalia Bank',
})
