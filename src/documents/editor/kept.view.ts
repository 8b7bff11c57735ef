import { currentUser, signedOut } from '../../core/access/access'
import { JOBS } from '../../core/jobs'
import { keepUnsaved, keptUnsaved } from '../../core/saving/unsaved'
import { ST } from '../../core/store'
import { renderSoon } from '../../core/ui/page'
import { S } from '../../core/ui/state'
import { unsaved } from './draft.view'
import { docForm } from './fields.view'

/** Who is writing, in which company. */
const writerNow = () => (signedOut() ? '' : `${ST.meta.current} ${currentUser()?.id ?? ''}`)

let writer = ''
/** His document as it was last kept. */
let kept = ''
let keptAt = 0

/** Letters of a document that is kept less often: files are attached to it. */
const LARGE = 1_000_000

/** Keeps the document that isn't saved yet. After a page that ended without a word, its writer finds it again. */
export async function keepDraft() {
  if (writerNow() !== writer) await changeWriter(writerNow())
  // Somebody else may have signed in since.
  if (!writer || writerNow() !== writer) return
  const doc = unsaved()
  if (doc && kept.length > LARGE && Date.now() - keptAt < 30_000) return
  const text = doc ? JSON.stringify({ doc, before: docForm.before() }) : ''
  if (text === kept) return
  kept = text
  keptAt = Date.now()
  await keepUnsaved(writer, text)
}

async function changeWriter(next: string) {
  // Whoever leaves has saved or dropped what he wrote.
  if (kept) await keepUnsaved(writer, '')
  writer = next
  kept = ''
  kept = next && (await keptUnsaved(next))
  if (!kept || S.draft || writerNow() !== next) return
  const { doc, before } = JSON.parse(kept)
  S.draft = Object.assign(docForm.start(before), doc)
  renderSoon()
}

export function install() {
  JOBS.push({ key: 'keepDraft', every: 1, run: keepDraft })
}
