import { demand, Refusal } from '../../core/access/access'
import type { Company } from '../../core/company'
import { addRecords } from '../../core/kinds/newrecords'
import { inCoins } from '../../core/money/money'
import { bearsNoTax, TAX_CATS } from '../../core/money/packs'
import { allBy, whole } from '../../core/records/records'
import { type Doc, type DocLine, docTotals, live } from '../../core/trade/documents'
import { today } from '../../core/values/dates'
import { r2 } from '../../core/values/values'
import { makeDocument } from '../../documents/making'
import { partySnap } from '../../documents/parties'
import { storeDocument } from '../../documents/storing'
import { matchSupplier } from '../../insights/suppliers'
import { type Reading, type ReadingLine, readUBL } from '../../insights/ubl'
import { newParty } from '../../parties/parties'

declare module '../../core/trade/documents' {
  interface Doc {
    /** The supplier's e-invoice that it was made from: his tax number and that of the invoice. */
    einvIn?: string
  }
}

const isCategory = (cat: string): cat is keyof typeof TAX_CATS => Object.hasOwn(TAX_CATS, cat)

/** A line that comes to the supplier's amount. What he took off at its end is in the price. */
function lineOf({ desc, qty, price, net, tax, cat }: ReadingLine): DocLine {
  const taxCat = isCategory(cat) ? cat : undefined
  return {
    desc,
    qty,
    price: r2(qty * price) === r2(net) ? price : net / qty,
    tax: bearsNoTax(taxCat) ? 0 : tax,
    taxCat,
  }
}

/** All of the document in one line, where it has none. */
function sumLine({ supplier, number, total, tax, ...reading }: Reading): DocLine {
  const net = reading.net || r2(total - tax)
  return {
    desc: `${supplier || 'Supplier'} ${number}`,
    qty: 1,
    price: net,
    tax: net ? r2((tax / net) * 100) : 0,
  }
}

/** Makes a purchase bill from a supplier's e-invoice, or a return from his credit note; nothing if there is one already. */
export function einvImportXML(company: Company, text: string, source: 'asp' | 'file'): Doc | undefined {
  demand({ edit: 'purch' })
  const reading = readUBL(text)
  const { credit, number, trn, cur, due, total, round } = reading
  const known = matchSupplier(company, reading)
  const name = known?.name ?? reading.supplier
  if (!name) throw new Refusal('This e-invoice names no supplier')
  if (!number) throw new Refusal('This e-invoice has no number')

  const type = credit ? 'PR' : 'PB'
  const einvIn = `${trn || reading.supplier}/${number}`
  const isSame = (doc: Doc) =>
    doc.type === type && (doc.einvIn === einvIn || (live(doc) && known !== undefined && doc.partyId === known.id))
  // Somebody may have typed it from paper.
  if ([...allBy(company.docs, 'einvIn', einvIn), ...allBy(company.docs, 'ref', number)].some(isSame)) return

  return whole(company, () => {
    const supplier = known ?? { ...newParty(company, 's'), name, taxId: trn }
    if (!known) addRecords(company, { suppliers: [supplier] })
    const date = reading.date || today()
    const doc = makeDocument(company, type, {
      ...partySnap(date, supplier),
      partyTax: trn || supplier.taxId || '',
      date,
      due: due || date,
      ref: number,
      taxInc: false,
      round: false,
      notes: `Received as e-invoice${source === 'asp' ? ' from the ASP' : ''}`,
      cur: cur || company.settings.currency,
      lines: reading.lines.length ? [...reading.lines, ...reading.charges].map(lineOf) : [sumLine(reading)],
    })
    const left = inCoins(company, total + round - docTotals(company, doc).total, doc.cur)
    if (total && left) doc.lines.push({ desc: 'Rounding', qty: 1, price: left, tax: 0, taxCat: 'Z' })
    return storeDocument(company, { ...doc, einvIn })
  })
}
