import { html } from '../../core/html'
import { typeName } from '../../core/trade/doctypes'
import { action, onClick } from '../../core/ui/actions'
import { cancelButton, openModal } from '../../core/ui/dialogs'
import { preview as drawPreview } from '../../core/ui/output/preview'
import { CO } from '../../core/ui/state'
import { docPages, paperFor } from '../../printing/render'
import { getD, viewing } from '../access.view'
import { docPDF, docPrint } from './print.view'

/** Shows a stored document as it will be printed, or what is in the editor when no id is given. */
export const preview = action('preview', viewing, (id = '') => {
  const { type, number } = getD(id)
  const body = () => html`${drawPreview('paper', docPages(CO(), getD(id)), paperFor(CO(), getD(id).type))}`
  openModal(`${typeName(CO(), type)} ${number}`, body, {
    wide: true,
    nofocus: true,
    footer: () => html`
      ${cancelButton('Close')}
      <button class="btn" ${onClick(docPrint, id)}>Print</button>
      <button class="btn pri" ${onClick(docPDF, id)}>Download PDF</button>`,
  })
})
