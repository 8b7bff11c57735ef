import { lockMsg } from '../../core/access/lock'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { marks } from '../../core/kinds/collections'
import { addRecords, waitingOf } from '../../core/kinds/newrecords'
import { isForeign } from '../../core/money/money'
import { fxRateOn } from '../../core/money/rates'
import { byId, put, whole } from '../../core/records/records'
import { type Doc, type DocContent, type DocLine, docTotals, inTurnover } from '../../core/trade/documents'
import type { Party } from '../../core/trade/parties'
import { fdate } from '../../core/values/dates'
import { num } from '../../core/values/values'
import { OWN_FIELDS } from '../../documents/changes/copying'
import { makeDocument } from '../../documents/making'
import { docNews } from '../../documents/news'
import { partySnap } from '../../documents/parties'
import { docFinishers, docFollowed, storeDocument } from '../../documents/storing'
import { newParty } from '../../parties/parties'
import { companyOf, coName, GRP_CFG, icOfDoc, idOf } from './group'

// An invoice to a company of the group is a purchase bill there. It is made without opening that company, and whatever
// speaks against it, the invoice stays.

declare module '../../core/trade/documents' {
  interface Doc {
    /** The same sale in the books of the other company. */
    icLink?: { co: string; id: string }
    /** Something spoke against its bill. Whoever saves the invoice again makes it. */
    icFailed?: boolean
  }
}

marks('docs', 'icLink', 'icFailed')

/** The company in which an invoice still lacks its bill. */
function buyerOf(company: Company, doc: Doc): string | undefined {
  if (!GRP_CFG()?.mirror || doc.type !== 'TI' || doc.icLink || !inTurnover(doc)) return
  const buyer = icOfDoc(company, doc)
  return buyer && companyOf(buyer) !== company ? buyer : undefined
}

const currencyOf = ({ settings }: Company, { cur }: DocContent) => cur || settings.currency

/** Why the bill can't be made. */
function whyNoBill(company: Company, doc: Doc, buyer: string): string | undefined {
  const other = companyOf(buyer)
  const currency = currencyOf(company, doc)
  if (lockMsg(other, doc.date)) return `${fdate(company, doc.date)} is closed in ${coName(buyer)}`
  if (!fxRateOn(other, currency, doc.date)) return `no ${currency} rate in ${coName(buyer)}`
}

/** The supplier that stands for a company, made where there is none yet. */
function supplierFor(other: Company, seller: string): Party {
  const known = [...other.suppliers, ...waitingOf(other, 'suppliers')].find(({ icCo }) => icCo === seller)
  if (known) return known
  const { taxId } = companyOf(seller).settings
  const supplier = { ...newParty(other, 's'), name: coName(seller), icCo: seller, taxId }
  addRecords(other, { suppliers: [supplier] })
  return supplier
}

/** What the price of a line is made of. Its item is another one there. */
const billedLine = ({ desc, unit, mode, qty, l, w, h, weight, price, disc, tax, taxCat }: DocLine): DocLine => ({
  desc,
  unit,
  mode,
  qty,
  l,
  w,
  h,
  weight,
  price,
  disc,
  tax,
  taxCat,
})

/** What taxes besides the usual one are called and charged on, as the seller's settings say where the invoice doesn't. */
function otherTaxes({ settings }: Company, doc: DocContent): Partial<DocContent> {
  const taxes: Partial<DocContent> = {}
  for (const n of [2, 3] as const) {
    if (!doc[`tax${n}on`]) continue
    taxes[`tax${n}on`] = true
    taxes[`tax${n}r`] = doc[`tax${n}r`]
    taxes[`tax${n}n`] = doc[`tax${n}n`] || settings[`tax${n}n`]
    taxes[`tax${n}base`] = doc[`tax${n}base`] || settings[`tax${n}base`]
  }
  return taxes
}

function makeBill(company: Company, invoice: Doc, buyer: string): Doc {
  const other = companyOf(buyer)
  const seller = idOf(company)
  const { id, number, date, due, discount, shipping, taxInc, round } = invoice
  const cur = currencyOf(company, invoice)
  const bill = makeDocument(other, 'PB', {
    ...partySnap(date, supplierFor(other, seller)),
    ...otherTaxes(company, invoice),
    date,
    due: due || date,
    ref: number,
    discount,
    shipping,
    taxInc,
    round,
    cur,
    rate: isForeign(other, cur) ? fxRateOn(other, cur, date)?.rate : 1,
    lines: invoice.lines.filter(({ desc, itemId }) => desc || itemId).map(billedLine),
  })
  bill.icLink = { co: seller, id }
  // Each company rounds taxes in its own way, but both mean the same money.
  const rest = docTotals(company, invoice).total - docTotals(other, bill).total
  if (Math.abs(rest) > 1e-6) bill.shipping = num(bill.shipping) + rest
  return storeDocument(other, bill)
}

/** Whether an invoice gets its bill when it is saved. What was only a draft until now is new. */
const isAwaited = (previous?: Doc) => !previous || previous.draftOnly || previous.icFailed

function mirror(company: Company, invoice: Doc, previous?: Doc) {
  const buyer = isAwaited(previous) && buyerOf(company, invoice)
  if (!buyer) return
  put(company, 'docs', { ...invoice, icFailed: true })
  if (whyNoBill(company, invoice, buyer)) return
  const other = companyOf(buyer)
  whole(other, () => {
    const bill = makeBill(company, invoice, buyer)
    whole(company, () => {
      const { icFailed, ...billed } = invoice
      put(company, 'docs', { ...billed, icLink: { co: buyer, id: bill.id } })
      audit(company, 'Intercompany bill made', `${invoice.number} → ${coName(buyer)} ${bill.number}`)
    })
  })
}

/** Whatever was written on meanwhile, an invoice has one bill. */
function keepLink(_: Company, doc: Doc, previous?: Doc) {
  if (!previous?.icLink) return
  doc.icLink = previous.icLink
  delete doc.icFailed
}

/** What the user has to know of an invoice that still lacks its bill. */
export function missingBill(company: Company, doc: Doc): string | false {
  const buyer = doc.icFailed && buyerOf(company, doc)
  if (!buyer) return false
  const why = whyNoBill(company, doc, buyer)
  return `Matching bill not made${why ? `: ${why}` : ''}. Save the invoice again to make it.`
}

export function install() {
  OWN_FIELDS.push('icLink', 'icFailed')
  docFinishers.push(keepLink)
  docFollowed.push(mirror)
  docNews.push((company, doc, { previous }) => {
    if (!isAwaited(previous)) return
    const { co, id } = doc.icLink ?? {}
    if (co) return { text: `Matching bill ${byId(companyOf(co).docs, id)?.number} made in ${coName(co)}`, kind: 'ok' }
    const buyer = buyerOf(company, doc)
    if (!buyer) return
    const why = whyNoBill(company, doc, buyer) ?? `${coName(buyer)} could not store it`
    return { text: `Matching bill not made: ${why}`, kind: 'bad' }
  })
}
