/*
 * Fills the open draft with the items of an earlier document. `install` adds the menu entry, which
 * opens a list of what `sources` finds, and the button of a row runs `doGenFrom` to copy from that
 * document.
 */
import { allBy } from '../../core/records/records'
import { isSale } from '../../core/trade/doctypes'
import type { Doc } from '../../core/trade/documents'
import { action, onClick } from '../../core/ui/actions'
import { askConfirm, closeModal, openModal } from '../../core/ui/dialogs'
import { tPill } from '../../core/ui/pills'
import { CO, fdate, S } from '../../core/ui/state'
import { html, typed } from '../../core/values/html'
import { firstBy, inOrder } from '../../core/values/values'
import { editing, getD, getFor, viewing } from '../access.view'
import { fillFrom } from '../changes/copying'
import { isBlank } from '../lines'
import { editorItems } from './options.view'

const MOST = 40

/** Earlier documents of the same side, and of the same party once there is one. */
function sources({ id, type, partyId }: Doc): Doc[] {
  const docs = partyId ? allBy(CO().docs, 'partyId', partyId) : CO().docs
  // The draft itself is left out, since it may already be stored among the documents.
  const alike = docs.filter(doc => doc.id !== id && isSale(doc) === isSale({ type }))
  // The swapped arguments put the latest date first, so of 60 matching documents the 40 newest are
  // listed.
  return firstBy(alike, MOST, (a, b) => inOrder(b.date, a.date))
}

const doGenFrom = action('doGenFrom', viewing, async (id: string) => {
  // Has to finish before `getD(id)` is used below. If it yields nothing, the draft stays as it
  // was.
  if (!(await getFor('copy', id))) return
  // Blank lines don't count, so a fresh draft is filled without a question.
  const isWritten = S.draft?.lines.some(line => !isBlank(line))
  if (isWritten && !(await askConfirm('The lines that are there now will be replaced.', 'Replace them'))) return
  fillFrom(CO(), getD(), getD(id))
  closeModal(true)
})

const genFromModal = action(
  'genFromModal',
  () => editing(),
  () => {
    // Found once on opening, and the drawing function below reuses the list.
    const found = sources(getD())
    const drawRow = ({ id, type, number, partyName, date }: Doc) => html`
      <tr id="from-${id}">
        <td>${tPill(type)}</td>
        <td>${typed(number)}</td>
        <td dir="auto" title="${typed(partyName)}">${typed(partyName)}</td>
        <td>${fdate(date)}</td>
        <td><button class="btn low" ${onClick(doGenFrom, id)}>Copy items</button></td>
      </tr>`
    openModal('Fill from another document', () =>
      found.length
        ? html`<div class="tbl"><table><tbody>${found.map(drawRow)}</tbody></table></div>`
        : html`<p class="empty">No matching documents</p>`,
    )
  },
)

export function install() {
  editorItems.push({
    head: 'Templates & automation',
    label: 'Fill from another document',
    on: () => onClick(genFromModal),
  })
}
