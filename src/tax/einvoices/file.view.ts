/*
 * Shows the e-invoice of a document as XML, with what is still wrong in it, and saves it as a file
 * for upload by hand. The preview and the document list both open the same window, and its button
 * leads to the download. The XML is built afresh from the document each time; what stays with the
 * document is its UUID and, after a download, the export date in einv.
 */
import { refusal } from '../../core/access/access'
import { addAfter } from '../../core/records/lists'
import { byId } from '../../core/records/records'
import type { Doc } from '../../core/trade/documents'
import { action, onClick, ROW } from '../../core/ui/actions'
import { closeModal, openModal } from '../../core/ui/dialogs'
import { saveFile } from '../../core/ui/output/save'
import { CO, F } from '../../core/ui/state'
import { html } from '../../core/values/html'
import { safeName } from '../../core/values/values'
import { editing, exporting, getD, getFor, viewing } from '../../documents/access.view'
import { editDoc } from '../../documents/editor/draft.view'
import { docs } from '../../documents/lists/documents.view'
import { previewButtons } from '../../documents/output/preview.view'
import { isEinvoice, peppolCheck } from './checks'
import { PINT_CUST, peppolType, peppolXML, withUuid } from './document'
import { noteState } from './sending'

/** It gets its identifier, and notes when it left. */
const leaving = (id: string) => ({ ...exporting(id), ...editing(id) })

/**
 * The UUID is given before the XML is built, because the file carries it. The export is noted only
 * once saveFile reports success, so a cancelled download leaves no trace in einv.
 */
const peppolSave = action('peppolSave', leaving, async (id: string) => {
  if (!(await getFor('file', id))) return
  const company = CO()
  const doc = withUuid(company, id)
  if (!doc || !(await saveFile(`${safeName(doc.number)}.xml`, peppolXML(company, doc), 'application/xml'))) return
  // Looks the document up again, since einv may have changed while the file was being saved, and
  // keeps a status that is already there.
  noteState(company, id, { ...byId(company.docs, id)?.einv, exported: new Date().toISOString() })
})

const drawProblems = (problems: readonly string[]) => html`
  <div class="note warn">
    <b>${problems.length} ${problems.length > 1 ? 'things' : 'thing'} to fix before your service provider (ASP) will accept it:</b>
    <ul>${problems.map(problem => html`<li>${problem}</li>`)}</ul>
  </div>`

const READY = html`
  <p class="note"><b>Quarlo basic checks passed.</b> These are not the official PINT-AE / Peppol validation – Quarlo is not an accredited service provider and does not send invoices to the FTA. Upload this XML to your accredited service provider (ASP); they validate, sign and send it to the buyer and the FTA.</p>`

/**
 * Problems stand above the XML but don't hold it back: it is shown and can be downloaded all the
 * same.
 */
function drawInvoice(doc: Doc) {
  const problems = peppolCheck(CO(), doc)
  return html`
    ${problems.length ? drawProblems(problems) : READY}
    <p class="muted small">Format: UBL 2.1 · CustomizationID ${PINT_CUST} · type ${peppolType(doc).code} · transaction flags ${doc.ptx || '00000000'} · UUID ${doc.uuid}</p>
    <pre tabindex="0" dir="ltr">${peppolXML(CO(), doc)}</pre>`
}

export const peppolModal = action('peppolModal', viewing, async (id: string) => {
  const shown = await getFor('view', id)
  if (!shown) return
  // Who may only look changes nothing by it.
  if (!refusal(editing(id))) withUuid(CO(), id)
  // The content is a function that fetches the document by its id, so a redraw shows its present
  // state and not the one from the opening.
  openModal(`Peppol PINT-AE · ${shown.number}`, () => drawInvoice(getD(id)), {
    wide: true,
    nofocus: true,
    footer: () => html`
      <button class="btn out" ${onClick(closeModal)}>Close</button>
      <button class="btn" ${onClick(editDoc, id)}>Fix in document</button>
      <button class="btn pri" ${onClick(peppolSave, id)}>Download XML</button>`,
  })
})

/**
 * Tells whether the document is of a kind that goes as an e-invoice and the feature is on, not
 * whether it has left.
 */
const isSent = (doc: Doc) => F('peppol') && isEinvoice(doc)

export function install() {
  addAfter(previewButtons, 'pay', {
    key: 'peppol',
    label: 'Peppol XML',
    stored: true,
    when: isSent,
    on: id => onClick(peppolModal, id),
  })
  // Shared by two entries of the list that open the same window. The one with the tick takes over
  // as soon as the document has an einv, be it from a download or from sending.
  const xml = { full: 'e-Invoice (Peppol XML)', icon: 'file-code' as const, on: onClick(peppolModal, ROW) }
  addAfter(
    docs.actions,
    'email',
    { key: 'xml', label: 'XML', ...xml, when: doc => isSent(doc) && !doc.einv },
    {
      key: 'xmlDone',
      label: 'XML ✓',
      ...xml,
      full: `${xml.full} ✓`,
      when: doc => isSent(doc) && doc.einv !== undefined,
    },
  )
}
