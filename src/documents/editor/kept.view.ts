import { coAllowed, currentUser, signedOut } from '../../core/access/access'
import { userSignedIn, userSignedOut } from '../../core/access/signin'
import type { User } from '../../core/access/users'
import { JOBS } from '../../core/jobs'
import { keepUnsaved, keptUnsaved } from '../../core/saving/unsaved'
import { ST } from '../../core/store'
import { keepers } from '../../core/ui/forms/unfinished'
import { renderSoon } from '../../core/ui/page'
import { openCompany, S } from '../../core/ui/state'
import { startScreen } from '../../shell/menu/menu.view'
import { renumber, unsaved } from './draft.view'
import { docForm } from './fields.view'

const writerIn = (company: string, user = '') => `${company} ${user}`
/** Who is writing, in which company. */
const writerNow = () => (signedOut() ? '' : writerIn(ST.meta.current, currentUser()?.id))

let writer = ''
/** His document as it was last kept. */
let kept = ''
let keptAt = 0

/** Letters of a document that is kept less often: files are attached to it. */
const LARGE = 1_000_000

/** Keeps the document that isn't saved yet. After a page that ended without a word, its writer finds it again. */
export async function keepDraft(isLast = false) {
  if (writerNow() !== writer) await changeWriter(writerNow())
  // Somebody else may have signed in since.
  if (!writer || writerNow() !== writer) return
  const doc = unsaved()
  if (doc && !isLast && kept.length > LARGE && Date.now() - keptAt < 30_000) return
  const text = doc ? JSON.stringify({ doc, before: docForm.before() }) : ''
  if (text === kept) return
  kept = text
  keptAt = Date.now()
  await keepUnsaved(writer, text)
}

async function changeWriter(next: string) {
  // Whoever opens another company has saved or dropped what he wrote. Whoever signs out finds it again.
  const dropped = kept && next ? writer : ''
  writer = next
  kept = ''
  if (dropped) await keepUnsaved(dropped, '')
  const text = next && (await keptUnsaved(next))
  if (!text || S.draft || writer !== next || writerNow() !== next) return
  kept = text
  const { doc, before } = JSON.parse(text)
  S.draft = Object.assign(docForm.start(before), doc)
  renumber()
  renderSoon()
}

/** Opens the company in which somebody left a document when he signed out. */
async function welcomeBack({ id }: User) {
  const { current, companies } = ST.meta
  for (const company of [current, ...companies.map(({ id }) => id)].filter(coAllowed)) {
    if (!(await keptUnsaved(writerIn(company, id)))) continue
    if (company === ST.meta.current || currentUser()?.id !== id || S.draft) break
    openCompany(company)
    S.view = startScreen()
    break
  }
  await keepDraft()
}

export function install() {
  JOBS.push({ key: 'keepDraft', every: 1, run: () => keepDraft() })
  keepers.push(async () => {
    if (unsaved() || kept) await keepDraft(true)
  })
  userSignedOut.push(() => void keepDraft().catch(console.error))
  userSignedIn.push(user => void welcomeBack(user).catch(console.error))
}
