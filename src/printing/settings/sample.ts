import { can } from '../../core/access/access'
import type { Company } from '../../core/company'
import { isInvoice } from '../../core/trade/doctypes'
import type { Doc } from '../../core/trade/documents'
import { makeDocument } from '../../documents/making'

/** An invoice that shows how the company's documents are printed: a real one where there is one to be seen. */
export function sampleDocForPreview(company: Company): Doc {
  const stored = can('sales', 'view') && company.docs.find(isInvoice)
  const { notes, terms } = company.settings
  // Only the company's own choices should show.
  return { ...(stored || invented(company)), layout: 0, photos: [], notes, terms }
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
