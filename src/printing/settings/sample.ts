import { can } from '../../core/access/access'
import type { Company } from '../../core/company'
import { isInvoice, isSale, T } from '../../core/trade/doctypes'
import type { Doc } from '../../core/trade/documents'
import { addDays, today } from '../../core/values/dates'
import { isLocked } from '../../documents/files/password'
import { makeDocument } from '../../documents/making'

/** An invoice that shows how the company's documents are printed: a real one where there is one to be seen. */
export function sampleDocForPreview(company: Company): Doc {
  const stored = can('sales', 'view') && company.docs.find(isInvoice)
  const { notes, terms } = company.settings
  // Only the company's own choices should show.
  return { ...(stored || invented(company)), layout: 0, photos: [], notes, terms }
}

/** A document of a type that shows its layout: the last one, a copy of another type's, or one that was never written. */
export function laySample(company: Company, type: string): Doc {
  const mayShow = (doc: Doc) => can(isSale(doc) ? 'sales' : 'purch', 'view') && !isLocked(doc)
  const own = company.docs.findLast(doc => doc.type === type && mayShow(doc))
  if (own) return own
  const sample = { id: '', type, number: 'SAMPLE-0001' }
  const other = company.docs.findLast(doc => T[doc.type]?.prices && mayShow(doc))
  return other ? { ...other, ...sample } : { ...inventedFor(company, type), ...sample }
}

const inventedFor = (company: Company, type: string) => {
  const line = { spec: '', mode: 'qty', disc: 0, tax: 5 } as const
  return makeDocument(company, type, {
    due: addDays(today(), 15),
    partyName: 'Sample Customer',
    partyAddr: 'Street 1\nCity',
    lines: [
      { ...line, desc: 'Sample item', unit: 'pcs', qty: 2, price: 150 },
      { ...line, desc: 'Sample service', unit: 'job', qty: 1, price: 300 },
    ],
    notes: 'Thank you for your business!',
    terms: 'Payment within 15 days.',
    showQR: true,
    showSign: true,
  })
}

const invented = (company: Company) =>
  makeDocument(company, 'TI', {
    partyName: 'Sample Customer',
    partyAddr: 'Street 1\nCity',
    lines: [
      {
        desc: 'Sample item',
        spec: 'Specification',
        unit: 'pcs',
        mode: 'qty',
        qty: 2,
        price: 150,
        disc: 0,
        tax: company.settings.taxRate,
      },
    ],
    showQR: true,
    showSign: true,
  })
