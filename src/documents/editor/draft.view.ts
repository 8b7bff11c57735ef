import type { Access } from '../../core/access/access'
import type { Company } from '../../core/company'
import { defaultTaxRate } from '../../core/money/region'
import { byId } from '../../core/records/records'
import { settingSteps } from '../../core/settings/changesettings'
import type { Settings } from '../../core/settings/settings'
import { docName, hasPrices, partiesOf } from '../../core/trade/doctypes'
import type { Doc } from '../../core/trade/documents'
import { isUsed, nextNumber } from '../../core/trade/numbering'
import { action, onClick } from '../../core/ui/actions'
import { attempt } from '../../core/ui/attempt'
import { askConfirm, closeAllModals, toast } from '../../core/ui/dialogs'
import { drafts, mayDrop } from '../../core/ui/forms/unfinished'
import { listPick } from '../../core/ui/list/state'
import { render } from '../../core/ui/page'
import { CO, S } from '../../core/ui/state'
import { today } from '../../core/values/dates'
import { html } from '../../core/values/html'
import { gid, num } from '../../core/values/values'
import { ebOn } from '../../shell/layout.view'
import { go, screenChanged } from '../../shell/menu/menu.view'
import { notices } from '../../shell/window.view'
import { editing, getD, getFor, moduleOf, viewing } from '../access.view'
import { isBlank } from '../lines'
import { makeDocument } from '../making'
import { beforeSaving, docNews } from '../news'
import { preview } from '../output/preview.view'
import { partySnap } from '../parties'
import { checkTerms } from '../prices'
import { doubtsAbout, storeDocument } from '../storing'
import { docForm, isNew } from './fields.view'
import { docLines } from './lines.view'

declare module '../../core/ui/state' {
  interface ScreenState {
    /** The document in the editor: a copy, until it is saved. */
    draft?: Doc
    /** The list from which the editor was opened. */
    docList?: string
  }
}

/** What the user goes on with once he has saved a document. `previous` is the version that it took the place of. */
export const docNext: ((doc: Doc, previous?: Doc) => unknown)[] = []

const nameOf = (doc: Doc) => patternOf(doc)?.called ?? docName(CO(), doc)

/** What is written like a document and is none: it is kept to make others from it. */
export interface Pattern {
  /** "template “Helmets”" */
  called: string
  title: string
  notice: string
  /** The screen that it came from. */
  back: string
  save(doc: Doc): void
}

/** Tell whether a draft is such a pattern. */
export const patterns: ((doc: Doc) => Pattern | undefined)[] = []

export function patternOf(doc: Doc): Pattern | undefined {
  for (const tell of patterns) {
    const pattern = tell(doc)
    if (pattern) return pattern
  }
}

/** The draft, while closing it would lose something: changes, or a copy that nobody has saved yet. */
export function unsaved(): Doc | undefined {
  const doc = S.draft
  const isBegun = (doc: Doc) => isNew(doc) && !patternOf(doc) && !doc.lines.every(isBlank)
  return doc && (docForm.isChanged() || isBegun(doc)) ? doc : undefined
}

/** Asks before another document takes its place. */
function mayDropDraft(): Promise<boolean> {
  const doc = unsaved()
  return mayDrop(doc ? [nameOf(doc)] : [])
}

/** What new documents begin with, besides what makes them complete. A copy of another one keeps to that. */
export const draftDefaults: ((doc: Doc) => void)[] = []

/** Nobody types into earlier versions, and with their photos they are large. */
const begin = ({ versions, ...doc }: Doc) => docForm.start(doc)

/** Opens a document in the editor, unless the user would rather save the one that is there. Answers whether it did. */
export async function openDraft(make: () => Doc): Promise<boolean> {
  if (!(await mayDropDraft())) return false
  const doc = make()
  closeAllModals()
  S.draft = begin(doc)
  if (S.view !== 'edit') S.docList = S.view
  S.view = 'edit'
  focusDraft(doc)
  return true
}

/** To the first line that is still empty. */
export function goToLines() {
  const { lines } = getD()
  docLines.begin(lines.find(isBlank) ?? lines[0])
}

/** A proposed number that somebody else has used meanwhile makes way for the next one. */
export function renumber() {
  const doc = S.draft
  if (!doc || !isNew(doc) || patternOf(doc)) return
  const before = docForm.before()
  if (doc.number !== before.number || !isUsed(CO(), doc.type, doc.number)) return
  before.number = nextNumber(CO(), doc.type, doc.date)
  doc.number = before.number
}

/** Leads to the first thing to do. */
function focusDraft(doc: Doc) {
  renumber()
  render()
  if (isNew(doc) && !doc.partyName) document.getElementById('d-partyId')?.focus()
  else if (isNew(doc) && doc.lines.some(isBlank)) goToLines()
  // A document that is there already is seen from its top.
  else document.getElementById('scanBox')?.focus({ preventScroll: true })
}

export const newDoc = action(
  'newDoc',
  (type: string) => ({ edit: moduleOf(type) }),
  (type: string, partyId = '') =>
    openDraft(() => {
      const party = byId(CO()[partiesOf(type)], partyId)
      const doc = makeDocument(CO(), type, party && partySnap(today(), party))
      for (const fill of draftDefaults) fill(doc)
      return doc
    }),
)

const backToDraft = action('backToDraft', {}, async () => {
  // After a restart it is there again, and its password has to be typed again.
  if (S.draft && !isNew(S.draft) && !(await getFor('edit', S.draft.id))) return
  closeAllModals()
  go('edit')
  if (S.draft) focusDraft(S.draft)
})

/** Tell of stored documents that their writer is still to finish: one that somebody has sent back to him. */
export const unfinishedDocs: ((doc: Doc) => boolean)[] = [({ draftOnly }) => draftOnly === true]

/** Not everybody may change what was saved. */
function revising(id = ''): Access {
  const stored = byId(CO().docs, id)
  return stored && !unfinishedDocs.some(isOpen => isOpen(stored)) ? { right: 'editSaved' } : {}
}

export const editDoc = action(
  'editDoc',
  (id: string) => ({ ...revising(id), ...viewing(id), ...editing(id) }),
  async (id: string) => {
    if (S.draft?.id === id && docForm.isChanged()) return backToDraft()
    if (await getFor('edit', id)) await openDraft(() => getD(id))
  },
)

/** What is to be stored. Others may have changed what the user didn't. */
function readDraft(change: Partial<Doc>): Doc {
  docLines.read()
  const draft = docForm.read()
  // Deleted meanwhile, it may be restored as well: what was typed is a document of its own.
  if (byId(CO().bin, draft.id)) draft.id = `d${gid()}`
  const stored = byId(CO().docs, draft.id)
  return { ...(stored ? { ...stored, ...docForm.changes() } : draft), ...change }
}

/** Saves what is in the editor. Answers the stored document, or nothing when the user would rather not. */
export async function saveDraft(change: Partial<Doc> = {}): Promise<Doc | undefined> {
  const company = CO()
  renumber()
  for (const doubt of doubtsAbout(company, readDraft(change), docForm.before())) {
    const { question, details } = typeof doubt === 'string' ? { question: doubt, details: [] } : doubt
    if (!(await askConfirm(question, 'Save anyway', ...details))) return
  }
  const doc = readDraft(change)
  const before = beforeSaving(company, doc)
  const stored = storeDocument(company, doc, docForm.before())
  S.draft = begin(stored)
  for (const tell of docNews) {
    const news = attempt(() => tell(company, stored, before))
    if (news) toast(news.text, news.kind)
  }
  return stored
}

/**
 * What is in the editor, to make others from it: with figures that can be read, at no other prices than those that its user
 * may set.
 */
export function draftContent(doc = readDraft({})): Doc {
  checkTerms(CO(), doc, byId(CO().docs, doc.id), docForm.before())
  return doc
}

/** From the editor, back to its row in the list from which it was opened, if that shows such documents. */
function leave() {
  const { draft } = S
  const pattern = draft && patternOf(draft)
  if (pattern) return go(pattern.back)
  const side = moduleOf(draft?.type)
  const isAll = ebOn() && S.docList !== side
  go(isAll ? 'ebdocs' : side)
  if (draft) listPick(isAll ? 'ebdocs' : 'docs', draft.id)
}

export const saving = (): Access => ({ ...editing(), ...revising(S.draft?.id) })

/** A draft that is saved as usual is finished. */
export const finished = ({ draftOnly, status }: Doc): Partial<Doc> =>
  draftOnly ? { draftOnly: undefined, status: status === 'draft' ? 'sent' : status } : {}

export const saveDoc = action('saveDoc', saving, async (andPreview = false) => {
  const doc = getD()
  const pattern = patternOf(doc)
  if (pattern) {
    pattern.save(draftContent(readDraft({})))
    S.draft = undefined
    go(pattern.back)
    return toast('Saved', 'ok')
  }
  const previous = byId(CO().docs, doc.id)
  const stored = await saveDraft(finished(doc))
  if (!stored) return
  if (andPreview) await preview(stored.id)
  else leave()
  for (const offer of docNext) attempt(() => offer(stored, previous))
})

export const saveDraftDoc = action('saveDraftDoc', saving, async () => {
  if (await saveDraft({ status: 'draft', draftOnly: true })) leave()
})

/** A document that was saved as it is shows its payments, and can be sent. */
export const previewDraft = action('previewDraft', {}, () => {
  const { draft } = S
  return preview(draft && !isNew(draft) && !docForm.isChanged() ? draft.id : '')
})

export const closeDraft = action('closeDraft', {}, leave)

const dropDraft = action('dropDraft', {}, async () => {
  if (await mayDropDraft()) S.draft = undefined
})

/** Who chooses other numbers, another currency or tax while he writes a document means that one, too. */
function followSettings(company: Company, changes: Partial<Settings>) {
  const { numbering, currency, taxRate } = changes
  const doc = S.draft
  if (company !== CO() || !doc || !isNew(doc)) return
  const { settings } = company
  if (numbering && doc.number === nextNumber(company, doc.type, doc.date))
    doc.number = nextNumber({ ...company, settings: { ...settings, numbering } }, doc.type, doc.date)
  if (currency && doc.cur === settings.currency) doc.cur = currency
  if (taxRate === undefined || !hasPrices(doc)) return
  // Items have a tax of their own.
  const [before, now] = [settings, { ...settings, ...changes }].map(settings =>
    defaultTaxRate({ ...company, settings }, doc.date),
  )
  for (const line of doc.lines) if (!line.itemId && !line.taxCat && num(line.tax) === before) line.tax = now
}

export function install() {
  settingSteps.push(followSettings)
  drafts.push(() => {
    const doc = unsaved()
    return doc !== undefined && nameOf(doc)
  })
  screenChanged.push(() => {
    if (S.view !== 'edit') S.draft = unsaved()
  })
  notices.push(() => {
    const doc = S.view !== 'edit' && unsaved()
    if (!doc) return false
    return html`
      <p class="note row">
        <span>Not saved yet: <b>${nameOf(doc)}</b></span>
        <button class="btn low" ${onClick(backToDraft)}>Go on with it</button>
        <button class="btn low quiet" ${onClick(dropDraft)}>Drop changes</button>
      </p>`
  })
}
