/*
 * Shows the privacy requests as a list and lets the user enter, export, erase, close and reopen
 * them. The actions here check rights and ask questions; the changes are made by the functions in
 * requests, two of them imported under other names because an action here has the same one. A
 * request leads to a person through kind and subjectId, and the access needed for export and
 * erasure follows from that kind. An export leaves the status as it is, whereas erasing also
 * closes the request.
 */
import { type Access, Refusal, refusal } from '../core/access/access'
import { audit } from '../core/audit'
import { byId } from '../core/records/records'
import { action, onClick, ROW } from '../core/ui/actions'
import { askConfirm, toast } from '../core/ui/dialogs'
import { recordDialog } from '../core/ui/forms/records'
import { list } from '../core/ui/list/list'
import { saveFile } from '../core/ui/output/save'
import { CO, fdate, SET } from '../core/ui/state'
import { html } from '../core/values/html'
import { safeName } from '../core/values/values'
import { type ErasureCheck, eraseCheck } from './erasing'
import { DSR_KIND, kindLabel, personAccess, subjectData, subjOf } from './people'
import {
  dsrClose as close,
  DSR_T,
  dsrNew,
  dsrErase as erase,
  isLate,
  kindOfPerson,
  newRequest,
  noteOn,
  type PrivacyRequest,
} from './requests'
import { prvSettings } from './retention.view'
import { dsrDays } from './settings'

/**
 * refusal answers with something truthy where a right is lacking, so the kinds left over are those
 * the user may see.
 */
const seenKinds = () => Object.values(DSR_KIND).filter(({ view }) => !refusal({ view }))

const requestDialog = recordDialog('dsr', {
  key: 'dsr',
  blank: newRequest,
  fields: [
    {
      key: 'subjectId',
      label: 'Person / company',
      of: () => seenKinds().map(({ list }) => list),
      hint: 'Someone not in Quarlo',
      width: 'full',
      // Picking somebody replaces the typed name with the one on his record; an id that leads to
      // nobody leaves the name as it is.
      changed: draft => {
        draft.name = subjOf(CO(), kindOfPerson(CO(), draft.subjectId), draft.subjectId)?.name ?? draft.name
      },
    },
    {
      key: 'name',
      label: 'Name as given',
      width: 'wide',
      // One of the two is enough. Blanks alone with nobody picked are refused, but a picked person
      // needs no typed name, because dsrNew takes it from his record.
      missing: ({ name, subjectId }) => (name.trim() || subjectId ? undefined : 'Type the name of the person'),
    },
    { key: 'received', label: 'Received', kind: 'date' },
    { key: 'type', label: 'Request', options: () => Object.entries(DSR_T), width: 'full' },
    { key: 'verify', label: 'Identity checked how?', hint: 'e.g. e-mail on file, ID seen', width: 'full' },
    { key: 'details', label: 'Details', kind: 'area', width: 'full' },
  ],
  draw: form => html`
    ${form.draw()}
    <p class="muted small">The answer is due within ${dsrDays(CO())} days (change in <button class="link" ${onClick(prvSettings)}>Privacy settings</button>). Check the law of the person's country.</p>`,
  store: (company, draft) => {
    // Also works out the kind and the due date, which the form does not ask for.
    dsrNew(company, draft)
    return undefined
  },
})

/**
 * Looks the request up by id at each check; without one, personAccess gets an empty kind.
 */
const requestAccess = (id: string): Access => personAccess(byId(CO().dsr, id)?.kind ?? '')

const NO_RECORD = 'No record in Quarlo for this request'

const dsrExport = action(
  'dsrExport',
  id => ({ ...requestAccess(id), right: 'export' }),
  async (id: string) => {
    // Read once, before the wait, so that the note and the audit entry go to the company from
    // which the data came.
    const company = CO()
    const request = byId(company.dsr, id)
    const data = request && subjectData(company, request.kind, request.subjectId)
    if (!data) throw new Refusal(NO_RECORD)
    const { name, type } = request
    const file = { exported: new Date().toISOString(), by: SET().name, request: DSR_T[type], data }
    const text = JSON.stringify(file, null, 1)
    // Stops before the note when the file was not saved, so the history does not claim an export
    // that did not happen.
    if (!(await saveFile(`personal-data-${safeName(name || 'person')}.json`, text, 'application/json'))) return
    noteOn(company, id, 'Data exported')
    audit(company, 'Personal data exported', name)
  },
)

/** What erasing somebody means for him. */
const consequence = ({ full, last, keepUntil, yrs }: ErasureCheck) =>
  full
    ? 'All personal data will be removed and the name replaced. This cannot be undone.'
    : `Invoices / payroll from ${fdate(last)} must be kept for ${yrs} years (until ${fdate(keepUntil)}). Contact details, notes and marketing consent will be removed now; the name and tax number stay on the legal records.`

const dsrErase = action('dsrErase', requestAccess, async (id: string) => {
  const company = CO()
  const { kind = '', subjectId = '', name = '' } = byId(company.dsr, id) ?? {}
  // Comes before the question, since consequence needs the result to tell what goes now and what
  // has to stay.
  const check = eraseCheck(company, kind, subjectId)
  if (!check) throw new Refusal(NO_RECORD)
  // Ends the action before the user is asked, so an open balance leaves the record untouched.
  if (check.owes) throw new Refusal('There is an open balance – it must be settled before erasure.')
  if (await askConfirm(`Erase the personal data of ${name}?`, 'Erase', '', consequence(check)))
    toast(erase(company, id), 'ok')
})

/**
 * Serves both Close and Reopen: the function behind it looks at the status and turns 'done' into
 * 'open', or the other way round.
 */
const dsrClose = action('dsrClose', { edit: 'set' }, (id: string) => close(CO(), id))

/**
 * Also drives the order of the list, where false and true count as 0 and 1 and equal ones are
 * compared by due date as text. Open requests due 2026-03-10 and 2026-03-04 and a done one due
 * 2026-01-01 come out as 03-04, 03-10, then the done one.
 */
const isDone = ({ status }: PrivacyRequest) => status === 'done'

/** Open ones first, the most urgent on top. */
const inTurn = () =>
  CO()
    .dsr.filter(({ kind }) => !refusal({ view: DSR_KIND[kind]?.view }))
    .sort((a, b) => Number(isDone(a)) - Number(isDone(b)) || a.due.localeCompare(b.due))

export const requests = list<PrivacyRequest>({
  key: 'dsr',
  title: 'Requests',
  of: 'dsr',
  rows: inTurn,
  columns: [
    { key: 'received', label: 'Received', kind: 'date', value: ({ received }) => received },
    { key: 'name', label: 'Person', value: ({ name }) => name, room: 2 },
    { key: 'kind', label: 'Kind', words: true, value: ({ kind }) => kindLabel(kind), behind: 'name' },
    { key: 'type', label: 'Request', words: true, value: ({ type }) => DSR_T[type] },
    {
      key: 'due',
      label: 'Due',
      kind: 'date',
      value: ({ due }) => due,
      // A request due today is not late yet; isLate wants a due date before today.
      text: request => `${fdate(request.due)}${isLate(request) ? ' · late' : ''}`,
      draw: (text, request) => html`<span class="${isLate(request) && 'bad'}">${text}</span>`,
    },
    {
      key: 'status',
      label: 'Status',
      kind: 'code',
      words: true,
      value: request => (isDone(request) ? `Done ${fdate(request.closed)}` : 'Open'),
    },
    {
      key: 'hist',
      label: 'What was done',
      room: 2,
      extra: true,
      words: true,
      // Reads from oldest to newest, because noteOn appends to the history.
      value: ({ hist }) => hist.map(({ ev }) => ev).join(' · '),
    },
  ],
  add: () => ({ label: '+ Request', on: onClick(requestDialog.open) }),
  actions: [
    {
      key: 'export',
      label: 'Export data',
      icon: 'file-down',
      on: onClick(dsrExport, ROW),
      // Somebody without a record has an empty subjectId, so there is nothing to gather for him.
      when: ({ subjectId }) => subjectId !== '',
    },
    {
      key: 'erase',
      label: 'Erase',
      icon: 'eraser',
      on: onClick(dsrErase, ROW),
      // An objection can end in erasure too; the other types do not offer it.
      when: ({ subjectId, type }) => subjectId !== '' && (type === 'erase' || type === 'object'),
    },
    { key: 'close', label: 'Close', icon: 'check', on: onClick(dsrClose, ROW), when: request => !isDone(request) },
    { key: 'reopen', label: 'Reopen', icon: 'rotate-ccw', on: onClick(dsrClose, ROW), when: isDone },
  ],
  buttons: ['export', 'erase', 'close', 'reopen'],
  open: 'edit',
  foot: 'Corrections: open the customer / supplier / employee and change the record (the change is in the audit log), then close the request.',
  empty: 'No requests',
})
