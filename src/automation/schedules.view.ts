/*
 * Gives users the dialogs, the list and the buttons for schedules. Each dialog starts one shared
 * form with an entry, and its save button reads that form and passes the entry to storeSchedule. A
 * document's contents are not in that form: they come from the open draft when repeating starts,
 * and are later edited as a draft of their own. At the end, install hooks schedules into the
 * calendar, the record editors and the document editor's menu.
 */
import { calendarSources } from '../calendar/events.view'
import { allOf, Refusal, refusal } from '../core/access/access'
import { stored } from '../core/kinds/references'
import { put } from '../core/records/records'
import { isSale, typeName } from '../core/trade/doctypes'
import type { RecurringRule } from '../core/trade/documents'
import { action, CHECKED, onChange, onClick, ROW } from '../core/ui/actions'
import { cancelButton, closeModal, mainButton, openModal, toast } from '../core/ui/dialogs'
import { type Field, form } from '../core/ui/forms/form'
import { choicesOf, typedNames } from '../core/ui/forms/options'
import { deletion, recordEditors } from '../core/ui/forms/records'
import { list } from '../core/ui/list/list'
import { tPill } from '../core/ui/pills'
import { CO, F, fdate, SET } from '../core/ui/state'
import { addMonths, today } from '../core/values/dates'
import { html, typed } from '../core/values/html'
import { getD } from '../documents/access.view'
import { finished, openDraft, saveDraft, saving } from '../documents/editor/draft.view'
import { editorItems } from '../documents/editor/options.view'
import { makeDocument } from '../documents/making'
import { showPaper } from '../documents/output/preview.view'
import { go } from '../shell/menu/menu.view'
import { offeredRates } from '../tax/rates.view'
import {
  documentIn,
  entryOf,
  expenseIn,
  genFromRecur,
  isForExpenses,
  newEntry,
  runRecurring,
  type ScheduleEntry,
  storeSchedule,
} from './schedules'
import { makeFrom, snapOf } from './templates'

/** Whoever may write the templates may also say when they are used. */
const EDIT = { edit: 'auto' }
/**
 * Changing a stored schedule asks for more than adding one: the right to edit what is saved,
 * besides that to edit schedules.
 */
const REVISE = { right: 'editSaved', ...EDIT } as const

/**
 * The form offers these in this order, and rhythm builds its words from them.
 */
const UNITS = { monthly: 'month', weekly: 'week', daily: 'day' } as const

/**
 * Spread into a field, this shows it just for expenses, so one form serves both kinds.
 */
const forExpenses = { when: isForExpenses }

const fields: Field<ScheduleEntry>[] = [
  {
    key: 'name',
    label: 'Schedule name',
    width: 'full',
    missing: ({ name }) => (name.trim() ? undefined : 'Give the schedule a name'),
  },
  { key: 'every', label: 'Every', kind: 'number' },
  { key: 'freq', label: 'Unit', options: () => Object.entries(UNITS).map(([key, unit]) => [key, `${unit}(s)`]) },
  { key: 'next', label: 'Next on', kind: 'date' },
  { key: 'end', label: 'End date (optional)', kind: 'date' },
  { key: 'category', label: 'Category', options: () => typedNames(SET().expCats), ...forExpenses },
  { key: 'payee', label: 'Paid to', ...forExpenses },
  { key: 'amount', label: 'Amount', kind: 'money', ...forExpenses },
  { key: 'tax', label: 'Tax %', kind: 'number', suggested: offeredRates, ...forExpenses },
  { key: 'accountId', label: 'Account', options: () => choicesOf(CO().accounts), ...forExpenses },
  { key: 'paid', label: 'Mark as paid automatically', kind: 'checkbox', ...forExpenses },
]

/**
 * One form for all dialogs here. Call start before opening one, or it shows what the last one
 * left.
 */
const schedule = form<ScheduleEntry>('recur', fields)

/**
 * A function, because whether the draft may be saved has to be asked each time.
 */
const repeating = () => allOf(saving(), EDIT)

/** "Repeat automatically": what is in the editor is saved, and copies of it follow. */
const saveRecur = action('saveRecur', repeating, async () => {
  // Copied before the wait below, so that the form can change meanwhile without changing what gets
  // stored.
  const entry = structuredClone(schedule.read())
  const stored = await saveDraft(finished(getD()))
  // Without a saved document there is no schedule either, and the dialog stays open with what was
  // filled in.
  if (!stored) return
  // The pattern is taken from the document as it was saved, not from the draft.
  storeSchedule(CO(), entry, snapOf(stored))
  closeModal(true)
  go('auto')
  toast('Schedule saved', 'ok')
})

const recurModal = action('recurModal', repeating, () => {
  const doc = getD()
  // storeContent asks for the same name later on; asking here spares filling in the dialog for
  // nothing.
  if (!doc.partyName?.trim())
    throw new Refusal(`Choose the ${isSale(doc) ? 'customer' : 'supplier'} first`, { field: 'partyId' })
  const entry = newEntry(CO(), 'doc', `${doc.partyName} – ${typeName(CO(), doc.type)}`)
  // The document at hand is the first of the series, so copies start a month after its date: 15
  // June leads to 15 July.
  schedule.start({ ...entry, next: addMonths(doc.date || today(), 1) })
  const body = () => html`
    ${schedule.draw()}
    <p class="muted">This document is saved now. New copies are made on each date with fresh numbers.</p>`
  openModal('Repeat this document automatically', body, { footer: mainButton('Save schedule', onClick(saveRecur)) })
})

/**
 * Returns the handler, so the form is read at the click and not when the action is set up. No
 * contents are passed, which leaves a document's pattern as it was.
 */
const saveEntry = (told: string) => () => {
  storeSchedule(CO(), schedule.read())
  closeModal(true)
  toast(told, 'ok')
}

const saveRecurExp = action('saveRecurExp', EDIT, saveEntry('Schedule saved'))

export const recurExpModal = action('recurExpModal', EDIT, () => {
  // Also sets the first date a month from today, so nothing is made at once unless the user picks
  // an earlier day.
  schedule.start(newEntry(CO(), 'exp', 'Monthly rent'))
  openModal('Repeating expense', schedule.draw, { footer: mainButton('Save schedule', onClick(saveRecurExp)) })
})

const saveRecurEdit = action('saveRecurEdit', REVISE, saveEntry('Schedule updated'))

/**
 * Looks the schedule up at each call, because every change stores a new object.
 */
const rule = (id: string) => stored(CO(), 'recurring', id)

const editRecurDoc = action('editRecurDoc', REVISE, async (id: string) => {
  const found = rule(id)
  // An expense has no draft to open; all it holds is in the schedule form. recurEdit is defined
  // further down, which works because this runs only after a click.
  if (isForExpenses(found)) return recurEdit(id)
  const snap = documentIn(found)
  // The draft carries the schedule's id in _rec, which ties it to the schedule instead of to a
  // document. The hint appears only if the draft did open.
  if (await openDraft(() => ({ ...makeDocument(CO(), snap.type, snap), _rec: id })))
    toast('Editing the document this schedule makes – press Save when done', 'ok')
})

export const recurEdit = action('recurEdit', REVISE, (id = '') => {
  const found = rule(id)
  // The form gets an entry of its own, so closing the dialog without saving leaves the schedule as
  // it is.
  schedule.start(entryOf(CO(), found))
  const body = () => html`
    ${schedule.draw()}
    ${!isForExpenses(found) && html`<p class="muted">To change the items or customer, use “Edit contents”.</p>`}`
  openModal('Edit schedule', body, {
    footer: () => html`
      ${cancelButton()}
      ${!isForExpenses(found) && html`<button class="btn out" ${onClick(editRecurDoc, id)}>Edit contents</button>`}
      <button class="btn pri" title="Ctrl+S" ${onClick(saveRecurEdit)}>Save</button>`,
  })
})

const recurToggle = action('recurToggle', EDIT, (id: string, active: boolean) => {
  // The next date stays as it was, so a pause isn't skipped. A daily one paused at 10 June and
  // switched on again on 15 June makes six items at the next run, 10 to 15 June.
  put(CO(), 'recurring', { ...rule(id), active })
})

const delRecur = deletion('recurring', 'delRecur', () => 'Delete this schedule? Items already created stay.')

const recurView = action('recurView', { view: ['auto', 'sales', 'purch'] }, (id: string) => {
  const found = rule(id)
  const { type, ...content } = documentIn(found)
  // Built by makeFrom for the next date, the same way makeDoc does it, so the preview follows that
  // day. It isn't stored.
  showPaper(typed(found.name), makeFrom(CO(), type, content, found.next))
})

const recurNow = action('recurNow', EDIT, (id: string) => {
  // Made in addition to the rhythm: the count goes up, but the next date stays. On a day when the
  // schedule is due, the automatic one still follows.
  const { number } = genFromRecur(CO(), rule(id), today())
  toast(`${number} created`, 'ok')
})

/** Tells what made itself, and what waits. */
export function tellMade({ count, waiting }: ReturnType<typeof runRecurring>) {
  if (count) toast(`${count} scheduled item${count > 1 ? 's' : ''} created automatically`, 'ok')
  const [first, ...others] = waiting
  // Only the first reason is told in full. With three waiting, it ends in “So do 2 more.”
  if (first) toast(others.length ? `${first} So do ${others.length} more.` : first, 'bad')
}

export const runRecurNow = action('runRecurNow', EDIT, () => {
  // This covers every company in the store that has schedules switched on, not just the open one.
  const made = runRecurring()
  tellMade(made)
  // Said only if nothing waits either; otherwise tellMade has already spoken.
  if (!made.count && !made.waiting.length) toast('Nothing due today')
})

/** "Every 2 weeks" */
export function rhythm({ every, freq }: RecurringRule): string {
  // An unknown unit reads as months, which is also how advance counts it.
  const unit = UNITS[freq] ?? UNITS.monthly
  // 2 with weekly gives “Every 2 weeks”; 1 gives “Every week”.
  return every > 1 ? `Every ${every} ${unit}s` : `Every ${unit}`
}

export const schedules = list<RecurringRule>({
  key: 'schedules',
  title: 'Automatic schedules',
  of: 'recurring',
  heading: true,
  rows: () => CO().recurring,
  columns: [
    { key: 'name', label: 'Name', value: ({ name }) => name, room: 2 },
    {
      key: 'last',
      label: 'Last made',
      // New entries go to the end of the log, so the last one is the newest. It is empty until
      // something has been made.
      value: ({ log }) => (log.length ? `last: ${log.at(-1)}` : ''),
      behind: 'name',
      words: true,
    },
    {
      key: 'creates',
      label: 'Creates',
      kind: 'code',
      // The kind has to be checked before documentIn, as an expense has no document type.
      value: found => (isForExpenses(found) ? 'Expense' : typeName(CO(), documentIn(found).type)),
      words: true,
      draw: (text, found) =>
        isForExpenses(found) ? html`<span class="pill">${text}</span>` : tPill(documentIn(found).type),
    },
    {
      key: 'for',
      label: 'For',
      value: found => (isForExpenses(found) ? expenseIn(found).payee : documentIn(found).partyName),
    },
    { key: 'repeats', label: 'Repeats', kind: 'code', value: rhythm, words: true },
    { key: 'next', label: 'Next date', kind: 'date', value: ({ next }) => next },
    {
      key: 'end',
      label: 'Ends',
      kind: 'date',
      value: ({ end }) => end,
      // The value stays empty for a schedule without an end; only the text says “Never”.
      text: ({ end }) => (end ? fdate(end) : 'Never'),
      extra: true,
    },
    { key: 'count', label: 'Made', kind: 'number', value: ({ count }) => count || 0, extra: true },
    {
      key: 'active',
      label: 'Active',
      kind: 'code',
      value: ({ active }) => Boolean(active),
      // Without the right to edit, the box still shows the state but can't be changed. CHECKED
      // hands the box's new state to recurToggle as “active”.
      draw: (_, { id, name, active }) => html`
        <input type="checkbox" id="schedule-${id}-on" aria-label="Active: ${name}" ${active && 'checked'}
          ${refusal(EDIT) && 'disabled'} ${onChange(recurToggle, id, CHECKED)}>`,
    },
  ],
  actions: [
    { key: 'now', label: 'Create one now', icon: 'file-plus', on: onClick(recurNow, ROW) },
    { key: 'view', label: 'View', icon: 'eye', on: onClick(recurView, ROW), when: found => !isForExpenses(found) },
  ],
  buttons: ['now', 'view', 'edit', 'del'],
  open: 'edit',
  foot: 'Created by themselves when the date arrives (checked every time you open the app)',
  add: () => ({ label: '+ Repeating expense', on: onClick(recurExpModal) }),
  empty: 'No schedules yet',
})

export function install() {
  calendarSources.push({
    kind: 'Automatic',
    color: '#a16207',
    of: 'auto',
    // Shows just the next date of each active schedule, not the ones after it. Both ends of the
    // range count.
    events: (from, to) =>
      CO()
        .recurring.filter(({ active, next }) => active && next >= from && next <= to)
        .map(({ name, next }) => ({ date: next, title: `Creates: ${name}`, on: onClick(go, 'auto') })),
  })
  // Lets other screens open or delete a schedule by its kind of record, through the same actions
  // as the list.
  recordEditors.set('recurring', { open: recurEdit, del: delRecur, fields: [{ key: 'name', label: 'Schedule name' }] })
  editorItems.push({
    head: 'Templates & automation',
    label: 'Repeat automatically',
    on: () => onClick(recurModal),
    // Asked when the menu needs it, so the item follows the setting of the company that is open.
    when: () => F('auto'),
  })
}
