import { audit } from '../../core/audit'
import { html } from '../../core/html'
import { action } from '../../core/ui/actions'
import { htmlToPDF } from '../../core/ui/output/pdf'
import { printHTML } from '../../core/ui/output/print'
import { CO, S } from '../../core/ui/state'
import { safeName } from '../../core/values'
import { docPages, paperFor } from '../../printing/render'
import { getD } from '../access.view'

declare module '../../core/ui/state' {
  interface ScreenState {
    /** The copies that are printed, one after another; none means one paper that doesn't say which. */
    _copies?: string[]
  }
}

export const COPY_NAMES = { ORIGINAL: 'Original', DUPLICATE: 'Duplicate', TRIPLICATE: 'Triplicate' }

/** Whatever was ticked first, the original comes first. */
export const copySet = action('copySet', {}, (key: string, on: boolean) => {
  S._copies = Object.keys(COPY_NAMES).filter(copy => (copy === key ? on : S._copies?.includes(copy)))
})

/** Prints a stored document, or what is in the editor when no id is given. */
export const docPrint = action('docPrint', { right: 'print' }, async (id = '') => {
  const [company, doc] = [CO(), getD(id)]
  await printHTML(html`${docPages(company, doc, S._copies)}`, doc.number, paperFor(company, doc.type))
  audit(company, 'Document printed', [doc.number, S._copies?.join('/')].filter(Boolean).join(' · '))
})

export const docPDF = action('docPDF', { right: 'print' }, async (id = '') => {
  const [company, doc] = [CO(), getD(id)]
  await htmlToPDF(docPages(company, doc, S._copies), `${safeName(doc.number)}.pdf`, paperFor(company, doc.type))
})
