/*
 * Lets a user look through the earlier versions of a document and bring one back. install() adds a
 * button to the preview, which opens a list; each row there can show its version in the preview or
 * restore it. Rows pass on the document's id and the version's place in `versions`, and the place
 * can shift while a question waits for its answer.
 */
import { byId } from '../../core/records/records'
import { docTotals } from '../../core/trade/documents'
import { action, onClick } from '../../core/ui/actions'
import { askConfirm, closeModal, openModal, toast } from '../../core/ui/dialogs'
import { CO, counted, ftime, money } from '../../core/ui/state'
import { type Html, html, typed } from '../../core/values/html'
import { editing, getD, getFor, viewing } from '../access.view'
import { preview, previewButtons } from '../output/preview.view'
import { restoreVersion, versionId } from './versions'

const versionView = action('versionView', viewing, async (id: string, at: number) => {
  if (await getFor('print', id)) await preview(versionId(id, at))
})

const versionRestore = action(
  'versionRestore',
  (id: string) => ({ right: 'editSaved', ...editing(id) }),
  async (id: string, at: number) => {
    // Taken before the waits, so the restore goes to the company that was open at the click.
    const company = CO()
    if (!(await getFor('edit', id))) return
    // Somebody else may save it while the question is open.
    const wanted = getD(id).versions?.[at]
    if (!(await askConfirm('Restore this version? The current one is kept as a version too.', 'Restore'))) return
    // With eight versions kept, another save moves number 2 to number 1, so the version is found
    // again by its object. If it has gone, indexOf gives -1, which fits no version id, and
    // restoreVersion refuses.
    restoreVersion(company, id, byId(company.docs, id)?.versions?.indexOf(wanted as never) ?? -1)
    closeModal(true)
    toast('Version restored', 'ok')
  },
)

function drawVersions(id: string): Html {
  const { versions = [] } = getD(id)
  if (!versions.length) return html`<p>No earlier versions – every save after an edit keeps the old copy here.</p>`
  const rows = versions.map(({ at, by, snap }, place) => {
    const { total } = docTotals(CO(), snap)
    return html`
      <li>
        <span>
          <b>${ftime(at)}</b>${by && html` · <bdi>${typed(by)}</bdi>`}
          <span class="muted"> · total ${money(total, snap.cur)} · ${counted(snap.lines.length, 'line')}</span>
        </span>
        <div class="row">
          <button class="btn low" ${onClick(versionView, id, place)}>View</button>
          <button class="btn low" ${onClick(versionRestore, id, place)}>Restore</button>
        </div>
      </li>`
  })
  // Reversed only after `place` was handed out: of three versions the newest stands on top and
  // still carries 2.
  return html`<ul class="rows">${rows.reverse()}</ul>`
}

const versionsModal = action('versionsModal', viewing, (id: string) =>
  openModal(`Earlier versions · ${getD(id).number}`, () => drawVersions(id), { color: '#2563eb', nofocus: true }),
)

export function install() {
  previewButtons.unshift({
    key: 'versions',
    label: ({ versions = [] }) => `Versions (${versions.length})`,
    stored: true,
    when: ({ versions }) => Boolean(versions?.length),
    on: id => onClick(versionsModal, id),
  })
}
