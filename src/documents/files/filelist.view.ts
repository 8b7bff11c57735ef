/*
 * Draws the attached files of a document in the editor and handles adding, moving, opening and
 * removing them. The PDFs to be joined and the internal files share all of it: the kind travels
 * through every button to filesOf and setFiles, which know where each list is kept. Changes hand
 * setFiles a new list and leave the old one as it was. A file is addressed by its place in the
 * list as it was drawn.
 */
import { Refusal } from '../../core/access/access'
import type { Doc } from '../../core/trade/documents'
import { action, FILES, onClick, onFiles } from '../../core/ui/actions'
import { reason } from '../../core/ui/attempt'
import { icon } from '../../core/ui/icons'
import { drawButton } from '../../core/ui/list/table'
import { saveFile } from '../../core/ui/output/save'
import { S } from '../../core/ui/state'
import { type Html, html, typed } from '../../core/values/html'
import { getD } from '../access.view'
import {
  type AttachedFile,
  attachedFrom,
  bytesOf,
  type FileKind,
  filesOf,
  fmtSize,
  MOST_FILES,
  setFiles,
} from './attached'

const ebxAdd = action('ebxAdd', {}, async (kind: FileKind, files: File[]) => {
  const { id } = getD()
  const room = MOST_FILES - filesOf(getD(), kind).length
  const added: AttachedFile[] = []
  const faults: string[] = []
  for (const file of files) {
    // Only accepted files use up room. With four attached, a bad file followed by two good ones
    // gives one fault, one new file and then this message, once, since the loop ends here.
    if (added.length >= room) {
      faults.push(`Up to ${MOST_FILES} files`)
      break
    }
    try {
      added.push(await attachedFrom(file, kind))
    } catch (error) {
      faults.push(reason(error))
    }
  }
  // Another document may be open by now.
  if (S.draft?.id === id && S.draft) setFiles(S.draft, kind, [...filesOf(S.draft, kind), ...added])
  // The accepted files are in the draft by now, so this only reports the others.
  if (faults.length) throw new Refusal(faults.join(' · '))
})

const ebxDel = action('ebxDel', {}, (kind: FileKind, at: number) =>
  setFiles(getD(), kind, filesOf(getD(), kind).toSpliced(at, 1)),
)

/** Changes places with the one before (-1) or behind (1). */
const ebxMove = action('ebxMove', {}, (kind: FileKind, at: number, step: number) => {
  const files = filesOf(getD(), kind)
  // Beyond either end there is no neighbour: files[-1] is undefined, and nothing moves.
  const [file, other] = [files[at], files[at + step]]
  // Moving the first of a, b, c down gives b, b, c after the first replacement and b, a, c after
  // the second.
  if (file && other) setFiles(getD(), kind, files.with(at, other).with(at + step, file))
})

const ebxOpen = action('ebxOpen', {}, async (kind: FileKind, at: number) => {
  const file = filesOf(getD(), kind)[at]
  // The type is what the browser said of the file and may be empty.
  if (file) await saveFile(file.name, bytesOf(file), file.type || 'application/octet-stream')
})

/** The files of a document in the editor, and the button that adds some. */
export function drawFiles(doc: Doc, kind: FileKind, add: string): Html {
  const files = filesOf(doc, kind)
  const drawFile = ({ name, size }: AttachedFile, at: number) => html`
    <li>
      <span dir="auto" title="${typed(name)}">${icon('paperclip')} ${typed(name)}</span>
      <small class="muted">${fmtSize(size)}</small>
      ${at > 0 && drawButton('Up', 'arrow-up', onClick(ebxMove, kind, at, -1))}
      ${at < files.length - 1 && drawButton('Down', 'arrow-down', onClick(ebxMove, kind, at, 1))}
      <button class="btn low" ${onClick(ebxOpen, kind, at)}>Open</button>
      <button class="btn low quiet" ${onClick(ebxDel, kind, at)}>Remove</button>
    </li>`
  // The kind is part of the field's id, so both lists can stand on one page. The accept list only
  // guides the file chooser; attachedFrom does the real test.
  return html`
    ${files.length ? html`<ul class="rows low">${files.map(drawFile)}</ul>` : html`<p class="muted">None yet.</p>`}
    <div>
      <label class="btn">
        ${add}
        <input type="file" class="said" id="${kind}-add" multiple ${kind === 'pdfs' && html`accept="application/pdf,.pdf"`}
          ${onFiles(ebxAdd, kind, FILES)}>
      </label>
    </div>`
}
