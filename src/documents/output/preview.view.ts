/*
 * Shows a document in a wide dialog: a head with status, payments and balance, then notices, the
 * pages and a footer of buttons. `preview` first asks `getFor` whether the document may be viewed,
 * then hands `openModal` functions that look the document up again whenever they are called.
 * Buttons and notices come from exported lists, which other modules can extend. Whether the id is
 * found among the company's documents decides much of what appears, since the content of the
 * editor has no id.
 */
import { taxName } from '../../core/money/region'
import { byId } from '../../core/records/records'
import { docName, isPayable } from '../../core/trade/doctypes'
import { type Doc, heldAs } from '../../core/trade/documents'
import { docOwed, docStatus, type Payment, payFor } from '../../core/trade/payments'
import { action, byKeys, onClick } from '../../core/ui/actions'
import { attempt } from '../../core/ui/attempt'
import { cancelButton, openModal } from '../../core/ui/dialogs'
import { preview as drawPreview } from '../../core/ui/output/preview'
import { stPill, tPill } from '../../core/ui/pills'
import { CO, fdate, KEPT, money } from '../../core/ui/state'
import { type Html, html, typed } from '../../core/values/html'
import { docPages, paperFor } from '../../printing/render'
import { getFor, getShown, viewing } from '../access.view'
import { convertModal, dupDoc } from '../changes/copying.view'
import { editDoc } from '../editor/draft.view'
import { editorItems } from '../editor/options.view'
import { drawCopies } from './copies.view'
import { addrLabel } from './label.view'
import { emailModal } from './mail.view'
import { docHTML, docPDF, docPrint, docXLS } from './print.view'
import { docShare } from './share.view'
import { docPrint2 } from './twocopies.view'

export interface PreviewButton {
  key: string
  /**
   * A function gets the document, for a label that depends on it.
   */
  label: string | ((doc: Doc) => string)
  /** What it does: `onClick(…)`. What is in the editor has no id here. */
  on: (id: string) => Html
  /** Works on stored documents only. */
  stored?: true
  /**
   * Asked at each drawing of the footer. Left out, it counts as yes, because only an exact `false`
   * hides the button.
   */
  when?: (doc: Doc) => boolean
  /** Stands under "More". */
  rare?: true
}

/** Before "Print" and "Download PDF", in this order. */
export const previewButtons: PreviewButton[] = [
  { key: 'copy', label: 'Duplicate', stored: true, on: id => onClick(dupDoc, id) },
  { key: 'share', label: 'Share', stored: true, on: id => onClick(docShare, id) },
  { key: 'edit', label: 'Edit', stored: true, on: id => onClick(editDoc, id) },
  { key: 'convert', label: 'Convert', stored: true, on: id => onClick(convertModal, id) },
  { key: 'email', label: 'Email', stored: true, on: id => onClick(emailModal, id) },
  { key: 'two', label: '2 on 1 page', stored: true, rare: true, on: id => onClick(docPrint2, id) },
  { key: 'label', label: 'Address label', stored: true, rare: true, on: id => onClick(addrLabel, id) },
  { key: 'xls', label: 'Excel', rare: true, on: id => onClick(docXLS, id) },
  { key: 'html', label: 'HTML', rare: true, on: id => onClick(docHTML, id) },
]

/** What the user should know of a stored document before he sends it. */
export const previewNotices: ((doc: Doc) => string | false)[] = [
  doc =>
    heldAs(doc) === 'draft' &&
    `Draft – not posted to the books, stock or ${taxName(CO())} yet. Open it and press Save to finish it.`,
]

function drawHead(doc: Doc, isStored: boolean): Html {
  const company = CO()
  // Payments and balance are looked up for a stored document only; what is in the editor shows
  // neither, even if its type is payable.
  const counts = isStored && isPayable(doc)
  // An empty part is dropped together with its separator: a payment of 100 without a method reads
  // "01 Feb 2026 · AED 100.00".
  const drawPayment = ({ date, method, amount }: Payment) =>
    html`<span class="pill" dir="auto">${[fdate(date), method, money(amount, doc.cur)].filter(Boolean).join(' · ')}</span>`
  return html`
    <div class="row">
      ${tPill(doc.type)}
      ${isStored ? stPill(docStatus(company, doc)) : html`<span class="pill">Unsaved preview</span>`}
      <b dir="auto">${typed(doc.partyName)}</b>
      ${counts && payFor(company, doc).map(drawPayment)}
      <span class="row push">
        ${counts && html`<span>Balance <b>${money(docOwed(company, doc), doc.cur)}</b></span>`}
        <span class="muted">Copies:</span> ${drawCopies()}
      </span>
    </div>`
}

/**
 * Unlike `papersOf`, this passes no chosen copies to `docPages`.
 */
const drawPages = (doc: Doc) => drawPreview('paper', docPages(CO(), doc), paperFor(CO(), doc.type))

/** Only shows what a document would look like that isn't there yet. */
export const showPaper = (title: Html, doc: Doc) =>
  openModal(title, () => drawPages(doc), { wide: true, nofocus: true, footer: () => cancelButton('Close') })

/**
 * A notice that doesn't apply answers `false`, and then no paragraph is drawn.
 */
const drawNotice = (text?: string | false) => text && html`<p class="note warn">${text}</p>`

function drawButtons(id: string, doc: Doc): Html {
  const isStored = byId(CO().docs, id) !== undefined
  // Both conditions must hold. `when` isn't called for a `stored` button while the document is
  // unsaved, so it may count on a stored one there.
  const shown = previewButtons.filter(({ stored, when }) => (isStored || !stored) && when?.(doc) !== false)
  // Called twice over the same list, once for the row and once for the menu, so the order of
  // `previewButtons` holds in both. A button without `rare` goes to the row. Each one is built in
  // an `attempt` of its own, apart from its neighbours.
  const draw = (look: string, isRare: boolean) =>
    shown
      .filter(({ rare = false }) => rare === isRare)
      .map(({ label, on }) =>
        attempt(
          () => html`<button class="${look}" ${on(id)}>${typeof label === 'function' ? label(doc) : label}</button>`,
        ),
      )
  // The browser opens the menu itself, through `popovertarget`, which must match the id of the
  // menu. "Print" and "Download PDF" stand outside the list and are there for unsaved documents
  // too.
  return html`
    ${draw('btn', false)}
    <button class="btn" popovertarget="pv-more">More ▾</button>
    <div class="menu" id="pv-more" popover>${draw('', true)}</div>
    <button class="btn" ${byKeys('Ctrl+P')} ${onClick(docPrint, id)}>Print</button>
    <button class="btn pri" ${onClick(docPDF, id)}>Download PDF</button>`
}

/** Shows a document as it will be printed, or what is in the editor when no id is given. */
export const preview = action('preview', viewing, async (id = '') => {
  // Nothing opens when the answer is empty. The document found here only gives the dialog its
  // title.
  const shown = await getFor('view', id)
  if (!shown) return
  // Reads company and document anew on each call instead of keeping `shown`, so a redraw shows
  // their present state.
  const body = () => {
    const [company, doc] = [CO(), getShown(id)]
    const isStored = byId(company.docs, id) !== undefined
    return html`
      ${drawHead(doc, isStored)}
      ${isStored && previewNotices.map(notice => drawNotice(attempt(() => notice(doc))))}
      ${drawPages(doc)}`
  }
  openModal(docName(CO(), shown), body, {
    wide: true,
    nofocus: true,
    footer: () => drawButtons(id, getShown(id)),
  })
})

/**
 * Must run once: these are pushes, and a second run would list each entry twice.
 */
export function install() {
  KEPT.push('_copies')
  // E-mail and sharing need the id of a stored document. The two copies are printed without an id,
  // which makes `docPrint2` take what is in the editor.
  editorItems.push(
    { head: 'This document', label: 'E-mail', stored: true, on: ({ id }) => onClick(emailModal, id) },
    { head: 'This document', label: 'Share (WhatsApp / apps)', stored: true, on: ({ id }) => onClick(docShare, id) },
    { head: 'This document', label: 'Print 2 copies on one page', on: () => onClick(docPrint2) },
    { head: 'Print copies', draw: () => html`<div class="ticks">${drawCopies()}</div>` },
  )
}
