import { type Access, demand } from '../../access/access'
import type { Collections, Company } from '../../company'
import { inText, kindOf, knowing, type Name, writing } from '../../kinds/collections'
import { waitingRecord } from '../../kinds/newrecords'
import { binRecord, demandDeletable } from '../../kinds/recordbin'
import { calledAs } from '../../kinds/references'
import { overwriting, storeRecord } from '../../kinds/storing'
import { byId } from '../../records/records'
import { type Html, html } from '../../values/html'
import { type Action, action, onClick } from '../actions'
import { askConfirm, closeModal, type DialogOptions, mainButton, openModal, toast } from '../dialogs'
import { CO } from '../state'
import { type Field, type Form, form } from './form'

/** How a kind of records is edited, deleted and read, where the general form doesn't do. */
export interface RecordEditor {
  open: Action<(id?: string) => unknown>
  del: Action<(id: string) => unknown>
  /** They also tell how a record reads where it is only shown. */
  fields: readonly Field<never>[]
}

/** Edit and Delete of all lists of such records lead to them. */
export const recordEditors = new Map<Name, RecordEditor>()

export interface RecordDialogOptions<Row> extends Pick<DialogOptions, 'wide' | 'color'> {
  /** Begins the ids of its fields, and is in the names of its actions: "sp" makes `spModal`, `saveSp` and `delSp`. */
  key: string
  fields: readonly Field<Row>[]
  /** Who may open it, where that isn't whoever may change all of such a record. */
  access?: Access
  /** A new record; `kind` is what its button says, where there are several. */
  blank: (company: Company, kind: string) => Row
  /** What stands above it, where that isn't "New salesperson". */
  title?: (record: Row) => string | Html
  /** What is filled in at first, where that isn't the record itself. */
  begin?: (record: Row) => Row
  /** Where there is more to see than the fields. */
  draw?: (form: Form<Row & object>) => Html
  /** Where typing begins in a new one, if not in the first empty field. */
  start?: keyof Row & string
  /**
   * The rule that stores it, where more than a name is needed. Answers what the user is told in place of the usual.
   * `isKept` says that he goes on with it later.
   */
  store?: (company: Company, draft: Row, changes: Partial<Row>, isKept: boolean) => string | undefined
  /** What follows when a new one was stored, even if it has to wait. */
  added?: (record: Row) => void
  /** What its button says. */
  save?: string
  /** What another one says that only keeps it, where the first one sends it on: "Save draft". */
  keep?: string
  /** What the user is told then, where that isn't "Salesperson saved". */
  told?: (record: Row) => string
  /** What is asked before one is deleted, where that isn't "Delete this salesperson?". */
  question?: (record: Row) => string
  /** Deletes one, where that isn't the recycle bin's. */
  del?: RecordEditor['del']
}

/** Moves one record of a kind to the recycle bin, after a question: "Delete this salesperson?" if none is given. */
export const deletion = <N extends Name>(name: N, key: string, question?: (record: Collections[N]) => string) =>
  action(
    key,
    () => ({ right: 'del', ...writing(name) }),
    async (id: string) => {
      const company = CO()
      const record = demandDeletable(company, name, id)
      const label = calledAs(company, name, record)
      const asked = question?.(record as unknown as Collections[N]) ?? `Delete this ${inText(kindOf(name).one)}?`
      const about = asked.includes(label) ? '' : label
      if (!(await askConfirm(asked, 'Delete', about, 'You can restore it from the recycle bin.'))) return
      binRecord(company, name, id)
      toast('Moved to recycle bin', 'ok')
    },
  )

/** The dialog in which records of a kind are added, changed and deleted, from whatever list. */
export function recordDialog<N extends Name>(name: N, options: RecordDialogOptions<Collections[N]>) {
  type Row = Collections[N]
  const {
    key,
    fields,
    blank,
    title,
    start,
    begin,
    draw,
    added,
    save: label = 'Save',
    keep,
    told,
    question,
    wide,
    color,
  } = options
  const store = options.store ?? ((company, draft, changes) => storeRecord(company, name, draft, changes))
  const called = () => kindOf(name).one
  const access = () => options.access ?? writing(name)
  const Key = key.charAt(0).toUpperCase() + key.slice(1)
  const stored = (id = '') => byId<Row>(CO()[name] as readonly Row[], id)
  // Whoever corrects what waits for an approval sends it again.
  const known = (id = '') => stored(id) ?? waitingRecord(CO(), name, id)

  // One dialog may lead to another of its kind: each has a form of its own.
  const forms = [form<Row>(key, fields)]
  const shown: Form<Row>[] = []
  function freeForm(): Form<Row> {
    const free = forms.find(form => !shown.includes(form)) ?? form<Row>(key + forms.length, fields)
    if (!forms.includes(free)) forms.push(free)
    return free
  }

  /** The records as they were when their dialogs opened. */
  const begun = new WeakMap<Form<Row>, Row>()
  const save = action(`save${Key}`, access, (isKept = false) => {
    const front = shown.at(-1)
    if (!front) return
    const before = begun.get(front)
    const now = stored(before?.id)
    const doubt = before && before !== now && overwriting(name, before, now, front.changes())
    if (!doubt) return saveNow(front, isKept)
    return askConfirm(doubt, 'Save anyway').then(isSure => isSure && saveNow(front, isKept))
  })

  function saveNow(front: Form<Row>, isKept: boolean) {
    const draft = structuredClone(front.read())
    const isNew = !stored(draft.id)
    const held = store(CO(), draft, front.changes(), isKept)
    closeModal(true)
    if (isNew) added?.(draft)
    toast(held ?? told?.(draft) ?? `${called()} saved`, 'ok')
  }

  const open = action(`${key}Modal`, access, (id = '', kind = '') => {
    const record = known(id)
    if (record) demand(knowing(name, record))
    const form = freeForm()
    const draft = form.start((begin ?? (row => row))(record ?? blank(CO(), kind)))
    const first = start ?? fields.find(({ key, when }) => !draft[key] && when?.(draft) !== false)?.key
    shown.push(form)
    if (record) begun.set(form, record)
    else begun.delete(form)
    const heading = title?.(draft) ?? `${record ? 'Edit' : 'New'} ${inText(called())}`
    openModal(heading, () => (draw ?? (form => form.draw()))(form), {
      key,
      wide,
      color,
      // Some things are filled in already, the next free code for one.
      start: record || !first ? undefined : form.idOf(first),
      footer: mainButton(
        label,
        onClick(save),
        keep && html`<button class="btn" ${onClick(save, true)}>${keep}</button>`,
      ),
      closed: () => shown.splice(shown.indexOf(form), 1),
    })
  })

  const del = options.del ?? deletion(name, `del${Key}`, question)
  recordEditors.set(name, { open, del, fields })
  return {
    open,
    del,
    /** What is being filled in, for buttons of the dialog's own. */
    draft: () => (shown.at(-1) as Form<Row>).draft(),
  }
}
