import { demand, Refusal } from '../../core/access/access'
import type { Company } from '../../core/company'
import { addRecords } from '../../core/kinds/newrecords'
import { allBy, whole } from '../../core/records/records'
import { type Doc, live } from '../../core/trade/documents'
import { storeDocument } from '../../documents/storing'
import { billFrom } from '../../insights/bills'
import { matchSupplier } from '../../insights/suppliers'
import { readUBL } from '../../insights/ubl'
import { newParty } from '../../parties/parties'

declare module '../../core/trade/documents' {
  interface Doc {
    /** The supplier's e-invoice that it was made from: his tax number and that of the invoice. */
    einvIn?: string
  }
}

/** Makes a purchase bill from a supplier's e-invoice, or a return from his credit note; nothing if there is one already. */
export function einvImportXML(
  company: Company,
  text: string,
  source: 'asp' | 'file',
  more: Partial<Doc> = {},
): Doc | undefined {
  demand({ edit: 'purch' })
  const reading = readUBL(text)
  const { credit, number, trn } = reading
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
    const notes = `Received as e-invoice${source === 'asp' ? ' from the ASP' : ''}`
    return storeDocument(company, { ...billFrom(company, reading, supplier), notes, einvIn, ...more })
  })
}
