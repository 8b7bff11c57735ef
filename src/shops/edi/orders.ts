/*
 * Reads EDIFACT orders and stores them as sales orders of the customers who sent them. ediOrders
 * turns the segments into plain orders; ediTake finds the customer by the buyer's GLN and has
 * ediMake store the document. Source and id in the document's ext tell on a later load that the
 * order was taken before, so loading a file twice makes no duplicates. An order that is refused is
 * reported and doesn't stop the ones after it.
 */
import { Refusal } from '../../core/access/access'
import type { Company } from '../../core/company'
import { moneyRound } from '../../core/money/money'
import { grouped } from '../../core/records/records'
import { firstSettings } from '../../core/settings/settings'
import { type Doc, lineCalc } from '../../core/trade/documents'
import type { Party } from '../../core/trade/parties'
import { fdate, today } from '../../core/values/dates'
import { num } from '../../core/values/values'
import { makeDocument } from '../../documents/making'
import { partySnap } from '../../documents/parties'
import { storeDocument } from '../../documents/storing'
import { isTaken, orderedLine } from '../ordered'
import { ediSegs } from './segments'

declare module '../../core/settings/settings' {
  interface Settings {
    /** The company's Global Location Number. */
    gln: string
  }
}
firstSettings({ gln: '' })

declare module '../../core/trade/parties' {
  interface Party {
    /** The Global Location Number of a customer who orders by EDI. */
    gln?: string
  }
}

export interface EdiOrder {
  number: string
  date: string
  /** GLN. */
  buyer: string
  /** When the goods are wanted, and at which GLN. */
  deliver: string
  dp: string
  cur: string
  lines: EdiLine[]
}

interface EdiLine {
  /**
   * Holds the code from LIN or else from PIA, so it can also be an item code such as M-1.
   */
  ean: string
  qty: number
  price: number
  /** Whether nothing is taken off the price any more. */
  isNet?: boolean
  name: string
}

/** Numbers have no marks for thousands: a comma parts decimals, too. */
const figure = (text = '') => num(text.replace(',', '.'))

/** The orders in an EDIFACT text. */
export function ediOrders(text: string): EdiOrder[] {
  const orders: EdiOrder[] = []
  let line: EdiLine | undefined
  for (const [[tag] = [], ...elements] of ediSegs(text)) {
    // Counts from 1, without the tag: in DTM+2:20250314:102, part(1) is "2" and part(1, 2) is
    // "20250314". What isn't there reads as ''.
    const part = (element: number, component = 1) => elements[element - 1]?.[component - 1] ?? ''
    const [qualifier, value] = [part(1), part(1, 2)]
    if (tag === 'UNH') {
      orders.push({ number: '', date: '', buyer: '', deliver: '', dp: '', cur: '', lines: [] })
      // Without this, a PIA or QTY ahead of the first LIN would change the last line of the
      // message before.
      line = undefined
    }
    const order = orders.at(-1)
    // Passes over what stands before the first UNH, such as UNB.
    if (!order) continue
    if (tag === 'BGM') order.number = part(2)
    // Eight digits are enough: of 202503140900 the time is cut off and 2025-03-14 stays.
    if (tag === 'DTM' && /^\d{8}/.test(value)) {
      const day = value.replace(/^(\d{4})(\d\d)(\d\d).*/, '$1-$2-$3')
      if (qualifier === '137') order.date = day
      if (['2', '64', '69'].includes(qualifier)) order.deliver = day
    }
    if (tag === 'NAD' && qualifier === 'BY') order.buyer = part(2)
    if (tag === 'NAD' && qualifier === 'DP') order.dp = part(2)
    if (tag === 'CUX') order.cur = value
    if (tag === 'LIN') {
      line = { ean: part(3), qty: 0, price: 0, name: '' }
      order.lines.push(line)
    }
    if (!line) continue
    // Fills in a code only where LIN had none, so a barcode is never replaced.
    if (tag === 'PIA') line.ean ||= part(2)
    if (tag === 'IMD') line.name = (part(3, 4) || part(3)).trim()
    if (tag === 'QTY' && ['21', '1'].includes(qualifier)) line.qty = figure(value)
    // AAA wins over AAB in either order: after an AAA the AAB is passed over, and an AAA after an
    // AAB overwrites it.
    if (tag === 'PRI' && (qualifier === 'AAA' || (qualifier === 'AAB' && !line.isNet)))
      Object.assign(line, { price: figure(value), isNet: qualifier === 'AAA' })
  }
  return orders
}

const withGln = grouped(({ gln }: Party) => (gln ? [gln] : []))

/**
 * If two customers share a GLN, the first one gets the orders.
 */
export const ediCust = ({ customers }: Company, gln: string): Party | undefined => withGln(customers, gln)[0]

/** Makes the sales order of a customer's EDI order, unless there is one. */
function ediMake(company: Company, order: EdiOrder, customer: Party): Doc | undefined {
  const { number, deliver, dp } = order
  // The buyer is part of the id because two chains may use the same order number.
  const id = `${order.buyer}/${number}`
  if (!number) throw new Refusal('The order has no number')
  if (!order.lines.length) throw new Refusal('Nothing was ordered')
  // Ends without an error, so an order taken before is neither counted as made nor reported as
  // refused.
  if (isTaken(company, 'edi', id)) return
  const date = order.date || today()
  const notes = [
    `EDI order ${number}`,
    deliver && `deliver by ${fdate(company, deliver)}`,
    dp && `delivery point ${dp}`,
  ]
  const doc = makeDocument(company, 'SO', {
    ...partySnap(date, customer),
    date,
    ref: number,
    cur: order.cur || company.settings.currency,
    taxInc: false,
    notes: notes.filter(Boolean).join(' · '),
  })
  // Needed before storing: isTaken looks for this id on the next load.
  doc.ext = { src: 'edi', id }
  doc.lines = order.lines.map(({ ean, qty, price, isNet, name }) => {
    const line = orderedLine(company, doc, ean, qty)
    // Where the company's own prices include the tax, these don't.
    const usual = moneyRound(lineCalc({ ...line, qty: 1, disc: 0 }, company.settings.taxInclusive).net, 8)
    // A net price of 0 doesn't count as a price: the usual one is used, and the customer's
    // discount stays. With PRI+AAA:9.50 the price is 9.5 and the discount 0.
    const disc = price && isNet ? 0 : line.disc
    return { ...line, desc: line.desc || name || ean, price: price || usual, proposed: usual, disc }
  })
  // Anybody may have written the file.
  return storeDocument(company, doc, { ...doc, lines: [] })
}

export interface EdiTaken {
  made: number
  /** Buyers whose GLN no customer has. */
  unlinked: string[]
  refused: string[]
}

/** Makes sales orders of the orders in an EDIFACT text. */
export function ediTake(company: Company, text: string): EdiTaken {
  const orders = ediOrders(text)
  if (!orders.length) throw new Refusal('No EDIFACT order (UNH … ORDERS) in that file')
  const taken: EdiTaken = { made: 0, unlinked: [], refused: [] }
  for (const order of orders) {
    const customer = ediCust(company, order.buyer)
    if (!customer) {
      // Named once, however many orders the buyer has in the file; "?" stands for a missing GLN.
      taken.unlinked = [...new Set([...taken.unlinked, order.buyer || '?'])]
      continue
    }
    // Inside the loop, so the orders stored before a failure stay and the next ones still get
    // their turn.
    try {
      if (ediMake(company, order, customer)) taken.made++
    } catch (error) {
      taken.refused.push(`${order.number}: ${(error as Error).message}`)
    }
  }
  return taken
}
