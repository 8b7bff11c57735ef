/*
 * Lists the saved reports and statements and lets the user save, open, change, print and delete
 * them. The actions on a saved one take its id and look it up in the company, first for the access
 * and then for the work. Its kind parts the ways: a statement goes to the screen, dialog or
 * printer of statements, while a report's choices are handed to openRep. install adds the list as
 * a tab, the reports as buttons in the menu and the save button to an open report.
 */
import type { Access } from '../../core/access/access'
import { moveToBin } from '../../core/kinds/recordbin'
import { taxName } from '../../core/money/region'
import { byId } from '../../core/records/records'
import { action, onClick, ROW } from '../../core/ui/actions'
import { askConfirm, askText, toast } from '../../core/ui/dialogs'
import { recordEditors } from '../../core/ui/forms/records'
import { list } from '../../core/ui/list/list'
import { CO, fdate, ftime, S } from '../../core/ui/state'
import { monthText } from '../../core/values/dates'
import { html, typed } from '../../core/values/html'
import { VIEW_PARENT, VIEWS } from '../../shell/menu/menu.view'
import { openRep } from '../../shell/reportlinks.view'
import { ebDef } from '../../shell/sorting.view'
import { bandActs } from '../../shell/window.view'
import { repPrint } from '../output.view'
import { openReport } from '../page.view'
import { hasReport, reportAccess, reportName } from '../reports'
import { homeTab, menuRows } from '../reports.view'
import { reportOf, type SavedReport, type SavedStatement, saveReport } from './savedreports'
import { ebStmt, printStatement, showStatement } from './statement.view'

type Saved = SavedReport | SavedStatement

const saving = () => reportAccess(S.repTab ?? '')

const repSaveAs = action('repSaveAs', saving, async () => {
  // Read before the question is asked, so that what was open then is saved, whatever the screen
  // shows once the name is given.
  const [company, { kind, filter }] = [CO(), openReport()]
  const name = await askText('Save this report', `Name for this report (e.g. ${taxName(CO())} Q3 2026)`, 'Save report')
  if (!name) return
  // saveReport answers the name as it was stored, trimmed and cut to 60 characters, and the notice
  // shows that one.
  toast(`Saved as “${saveReport(company, name, kind.key, filter)}”`, 'ok')
})

/** Opens a report as it was saved, with the figures of today. */
function open(saved: Saved) {
  if (saved.kind) return showStatement(saved)
  const { tab, from, to, cc, hf } = saved
  // The record's own dates and cc come after hf and so win over it.
  openRep(tab, { ...hf, from, to, cc })
}

/** Whoever may see a report may do with the saved ones what he likes: no figure is in them. */
function accessTo(id = ''): Access {
  const saved = byId(CO().savedReps, id)
  // An id that is not found needs only the view of reports; the action then finds nothing either
  // and ends.
  return saved ? reportAccess(reportOf(saved)) : { view: 'rep' }
}

const ebRepOpen = action('ebRepOpen', accessTo, (id: string) => {
  const saved = byId(CO().savedReps, id)
  if (saved) open(saved)
})

const printing = (id: string): Access => ({ right: 'print', ...accessTo(id) })

const ebRepPrint = action('ebRepPrint', printing, async (id: string) => {
  const saved = byId(CO().savedReps, id)
  if (!saved) return
  // A statement is printed without being shown. repPrint is given no record but prints the open
  // report, so a report has to be opened first.
  if (saved.kind) return printStatement(saved)
  open(saved)
  await repPrint()
})

/** A statement is asked for anew, and a report opens with what was chosen for it. */
const ebRepEdit = action('ebRepEdit', accessTo, (id = '') => {
  const saved = byId(CO().savedReps, id)
  // ebStmt is given the id and not the record, since it works out the access and the statement
  // from that itself.
  if (saved) return saved.kind ? ebStmt(id) : open(saved)
})

const repDelSaved = action('repDelSaved', accessTo, async (id: string) => {
  const saved = byId(CO().savedReps, id)
  const question = 'Delete this saved report? (Only the saved settings – no data is deleted.)'
  // An unknown id asks nothing, and the record goes to the bin only after a yes.
  if (saved && (await askConfirm(question, 'Delete', saved.name))) moveToBin(CO(), 'savedReps', id)
})

/** Those that the user can open. */
const shown = () => CO().savedReps.filter(saved => hasReport(CO(), reportOf(saved)))

function typeOf(saved: Saved) {
  if (!saved.kind) return reportName(saved.tab)
  return saved.party === 's' ? 'Monthly Statement for Supplier' : 'Monthly Statement'
}

/**
 * The set leaves out a second equal date: 2025-01-01 and 2025-03-31 give “01 Jan 2025 – 31 Mar
 * 2025”, while a statement from 2026-03 to 2026-03 names that month once.
 */
function datesOf({ kind, from, to }: Saved) {
  const text = kind ? monthText : fdate
  return [...new Set([from, to])].map(text).join(' – ')
}

const savedAt = ({ at }: Saved) => ftime(at, true)

const saved = list<Saved>({
  key: 'savedReps',
  title: 'Report List',
  of: 'savedReps',
  rows: shown,
  order: () => ebDef('rep', { by: 'date', down: false }),
  columns: [
    { key: 'name', label: 'Report Name', value: ({ name }) => name, room: 2 },
    { key: 'type', label: 'Type', value: typeOf, words: true },
    { key: 'dates', label: 'Dates', kind: 'code', value: ({ from }) => from, text: datesOf, words: true },
    { key: 'by', label: 'Saved by', value: saved => (saved.kind ? '' : saved.by), extra: true },
    { key: 'date', label: 'Date', kind: 'code', value: ({ at }) => at, text: savedAt, words: true, extra: true },
  ],
  actions: [
    { key: 'view', label: 'Open', icon: 'eye', on: onClick(ebRepOpen, ROW) },
    { key: 'edit', label: 'Edit', icon: 'pencil', on: onClick(ebRepEdit, ROW), when: ({ kind }) => kind !== undefined },
    { key: 'print', label: 'Print', icon: 'printer', on: onClick(ebRepPrint, ROW) },
  ],
  open: 'view',
  empty: 'No saved reports yet. Open a report and save it, or make a monthly statement.',
})

function drawSaved() {
  // Statements stay out of these buttons. With no report left the result is false and not an empty
  // row.
  const reports = shown().filter(({ kind }) => !kind)
  return (
    reports.length > 0 &&
    html`
      <div class="row">
        <span class="muted">My saved reports</span>
        ${reports.map(({ id, name }) => html`<button class="chip" dir="auto" ${onClick(ebRepOpen, id)}>${typed(name)}</button>`)}
      </div>`
  )
}

export function install() {
  recordEditors.set('savedReps', { open: ebRepEdit, del: repDelSaved, fields: [{ key: 'name', label: 'Report Name' }] })
  menuRows.push(drawSaved)
  bandActs.push({
    view: 'rep',
    // repSaveAs reads the open report, so it is offered only while one is open.
    act: () => S.repOpen === true && { label: '☆ Save this report', rare: true, on: onClick(repSaveAs) },
  })
  VIEW_PARENT.ebrep = 'rep'
  VIEWS.ebrep = () => ({
    fill: true,
    acts: [
      { label: 'Monthly Statement', look: 'pri', on: onClick(ebStmt, '', 'c') },
      { label: 'Supplier statement', on: onClick(ebStmt, '', 's') },
    ],
    html: saved.draw(),
  })
  homeTab({ key: 'saved', title: 'Saved reports & statements', view: 'ebrep' })
}
