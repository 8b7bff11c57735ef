import { correctWaiting } from '../approvals/holding'
import { type Access, Refusal } from '../core/access/access'
import type { Collections, Company } from '../core/company'
import type { Name } from '../core/kinds/collections'
import { type NewRecords, waitingRecord } from '../core/kinds/newrecords'
import { type AnyRecord, recordsOf } from '../core/kinds/references'
import { byId } from '../core/records/records'
import { action, onClick } from '../core/ui/actions'
import { closeModal, mainButton, openModal, toast } from '../core/ui/dialogs'
import { type Field, form } from '../core/ui/forms/form'
import { CO } from '../core/ui/state'
import { type Html, html } from '../core/values/html'

/** How saved entries of a kind are changed: what their dialog asks for, and what becomes of it. */
export interface EntryEditor<Row> {
  /** The module whose users may change them. */
  module: string
  title: (entry: Row) => string | Html
  /** What the user should know before. */
  note?: (entry: Row) => Html | false
  fields: Field<Row>[]
  /** What is filled in at first, where that isn't the entry itself. */
  begin?: (entry: Row) => Row
  /** Refuses what can't be, else stores it. */
  change: (company: Company, id: string, changes: Partial<Row>) => void
  /** The same for an entry that isn't in the books yet: somebody has to approve it. */
  correct?: (entry: Row, changes: Partial<Row>) => Row
  /** What was saved with it then, and follows from it. */
  follow?: (company: Company, saved: NewRecords) => NewRecords
}

const editors = new Map<Name, EntryEditor<AnyRecord>>()

/** Each module tells how its entries are changed. */
export const entryEditor = <N extends Name>(name: N, editor: EntryEditor<Collections[N]>) =>
  editors.set(name, editor as never)

export const hasEditor = (name: Name) => editors.has(name)

/** What waits for an approval is its maker's, until it is in the books. */
const isWaiting = (name: Name, id: string) => waitingRecord(CO(), name, id) !== undefined

const changing = (name: Name, id: string): Access => ({
  right: isWaiting(name, id) ? undefined : 'editSaved',
  edit: editors.get(name)?.module,
})

function findEntry(name: Name, id: string) {
  const editor = editors.get(name)
  const entry = editor && (byId(recordsOf(CO(), name), id) ?? (waitingRecord(CO(), name, id) as AnyRecord | undefined))
  if (!entry) throw new Refusal('Entry not found')
  return { editor, entry }
}

const fields: Field<AnyRecord>[] = []
const entryForm = form('er', fields)

export const editRec = action('editRec', changing, (name: Name, id: string) => {
  const { editor, entry } = findEntry(name, id)
  fields.splice(0, fields.length, ...editor.fields)
  entryForm.start(editor.begin?.(entry) ?? entry)
  openModal(editor.title(entry), () => html`${editor.note?.(entry)}${entryForm.draw()}`, {
    footer: mainButton('Save changes', onClick(saveRec, name, id)),
  })
})

const saveRec = action('saveRec', changing, (name: Name, id: string) => {
  const { editor, entry } = findEntry(name, id)
  const changes = entryForm.changes()
  let held: string | undefined
  if (isWaiting(name, id)) {
    const corrected = editor.correct?.(entry, changes) ?? { ...entry, ...changes }
    held = correctWaiting(CO(), name, corrected as never, editor.follow)
  } else editor.change(CO(), id, changes)
  closeModal(true)
  toast(held ?? 'Changes saved', 'ok')
})
