/*
 * Draws the import tabs of the HR and payroll screens and carries one import from the chosen file
 * to its result. The whole flow lives in S.imp: starting sets it, reading a file fills in its
 * columns and rows, a change of column or mode checks the rows again, and applying adds the log
 * entry that ends it. The drawing code only reads that state, so the step shown follows from what
 * is present in it. Checks are asynchronous, so their result is kept only if file, columns and
 * mode are still the ones they began with.
 */
import { refusal } from '../../core/access/access'
import { inText } from '../../core/kinds/collections'
import { JV_VER } from '../../core/store'
import { action, FILES, onChange, onClick, onFiles, VALUE } from '../../core/ui/actions'
import { toast } from '../../core/ui/dialogs'
import { icon } from '../../core/ui/icons'
import { list } from '../../core/ui/list/list'
import { CO, F, fdate, S } from '../../core/ui/state'
import { type Html, html, typed } from '../../core/values/html'
import { textOf } from '../../imports/cells'
import { goToStaff, inCard, STAFF_TABS } from '../../payroll/screens/staff.view'
import { shTemplate } from '../../payroll/sheet/steps.view'
import { applyImport, isReady } from './applying'
import { IMPK, type KindKey, kindsOf, toImport, toTake } from './catalogue'
import type { ImportField } from './fields'
import type { ImportKind, ImportMode, ImportRow } from './kinds/kind'
import type { HrImport } from './log'
import { LOGS } from './log.view'
import { checkRows, type ImportFile, matched, readImport } from './reading'
import { headOf } from './template'
import { hiTplPDF, hiTplXLSX } from './templates.view'

declare module '../../core/ui/state' {
  interface ScreenState {
    /** A file of people or pay that is being imported. */
    imp?: {
      key: KindKey
      mode: ImportMode
      isReading?: boolean
      file?: ImportFile
      /** The field of each column. */
      places: readonly string[]
      rows: ImportRow[]
      /** The version of the data that they were checked with. */
      checked?: number
      /** What was done in the end. */
      entry?: HrImport
    }
  }
}

const fields = (): ImportField[] => (S.imp ? IMPK[S.imp.key].fields(CO()) : [])

/**
 * Replaces any import under way, so only one is open at a time across both tabs. TABS is declared
 * further down, which works because it is read only when the action runs.
 */
const hiStart = action('hiStart', toImport, (key: KindKey) => {
  S.imp = { key, mode: 'both', places: [], rows: [] }
  goToStaff(TABS[IMPK[key].area])
})

const hiClose = action('hiClose', {}, () => {
  S.imp = undefined
})

/** Whoever began it may go on. */
const access = () => (S.imp ? toImport(S.imp.key) : {})

/** Answers whether nobody chose anything else meanwhile: that is checked by itself. */
async function check(): Promise<boolean> {
  const { imp } = S
  if (!imp?.file) return false
  const { key, file, places, mode } = imp
  // Cleared before the wait, so that applying meanwhile checks again instead of taking rows from
  // an earlier choice.
  imp.checked = undefined
  const rows = await checkRows(CO(), key, file, places, mode)
  // Compares places by identity, not by content, so whoever changes the columns must set a new
  // array, as hiRead and hiMap do. Changed in place, it would let an outdated check through.
  const isLast = S.imp === imp && imp.file === file && imp.places === places && imp.mode === mode
  if (isLast) Object.assign(imp, { rows, checked: JV_VER })
  return isLast
}

const hiRead = action('hiRead', access, async ([file]: File[]) => {
  const { imp } = S
  if (!file || !imp) return
  // Reset in finally, so a file that can’t be read doesn’t leave the progress bar running; a file
  // read before then stays, with its columns and rows.
  imp.isReading = true
  try {
    imp.file = await readImport(CO(), imp.key, file)
  } finally {
    imp.isReading = false
  }
  imp.places = matched(fields(), imp.file.heads)
  await check()
})

/**
 * Gives a column a field and takes that field from whichever column had it. With places code, dept
 * and an empty third, giving dept to column 2 leaves code, empty, dept. An empty key just
 * unassigns the column.
 */
const hiMap = action('hiMap', access, async (column: number, key: string) => {
  if (!S.imp) return
  // A field has one column.
  S.imp.places = S.imp.places.map((other, at) => (at === column ? key : other === key ? '' : other))
  await check()
})

const hiMode = action('hiMode', access, async (mode: string) => {
  if (S.imp) S.imp.mode = mode as ImportMode
  await check()
})

const hiApply = action('hiApply', access, async () => {
  // Somebody may have changed something since.
  const isLast = S.imp?.checked === JV_VER || (await check())
  // Read only after the wait, since the import may have been closed or replaced meanwhile. A check
  // that was overtaken applies nothing.
  const { imp } = S
  if (!isLast || !imp?.file) return
  // The entry ends the flow: with it the step becomes Done and the list of rows goes away.
  imp.entry = applyImport(CO(), imp.key, imp.file, imp.rows)
  toast(`${imp.entry.done} row(s) imported`, 'ok')
})

/** A column of the file, where it goes, and what it begins with. */
const drawColumn = (head: string, at: number): Html | false =>
  head !== '' &&
  html`
    <tr>
      <td dir="auto">${typed(head)}</td>
      <td>
        <select id="hiMap-${at}" aria-label="${typed(head)} goes to" ${onChange(hiMap, at, VALUE)}>
          <option value="">– not imported –</option>
          ${fields()
            .filter(({ kind }) => kind !== 'info')
            .map(
              field =>
                html`<option value="${field.key}" ${field.key === S.imp?.places[at] && 'selected'}>${headOf(field)}</option>`,
            )}
        </select>
      </td>
      <td dir="auto">${typed(textOf(S.imp?.file?.lines[0]?.cells[at]))}</td>
    </tr>`

function drawColumns({ heads }: ImportFile): Html {
  // Columns without a name are neither counted nor drawn, so a file with 5 columns of which 1 has
  // no name says “of 4”.
  const named = heads.filter(Boolean).length
  const used = S.imp?.places.filter(Boolean).length ?? 0
  return html`
    <details id="hiCols">
      <summary>${icon('chevron-down')} Columns: ${used} of ${named} are imported</summary>
      <div class="tbl"><table>
        <thead><tr><th>Column in your file</th><th>Goes to</th><th>First value</th></tr></thead>
        <tbody>${heads.map(drawColumn)}</tbody>
      </table></div>
    </details>`
}

const RESULTS = {
  ready: 'ready',
  bad: 'with errors (skipped)',
  same: 'no change',
}
/**
 * Errors come first: a row with any is bad, even if it also carries changes. Only a row without
 * errors is asked whether it is ready; the rest count as no change.
 */
const resultOf = (row: ImportRow) => (row.errs.length ? 'bad' : isReady(row) ? 'ready' : 'same')
const countOf = (result: keyof typeof RESULTS) => S.imp?.rows.filter(row => resultOf(row) === result).length ?? 0

const ACTS = { new: 'New', update: 'Update', set: 'Set', change: 'Change', same: 'No change', '': '' }
const LOOKS = { ready: '#15803d', bad: '#dc2626', same: '#64748b' }

/** Fields that are shown of a row: the first of those that the file has. */
const SHOWN = 7
/**
 * Code and name are left out because the employee column already shows them. The order is that of
 * the fields, not of the file’s columns.
 */
const shown = () => fields().filter(({ key }) => key !== 'code' && key !== 'name' && S.imp?.places.includes(key))

const rows = list<ImportRow>({
  key: 'hiRows',
  title: 'Rows of the file',
  heading: true,
  view: [],
  rows: () => S.imp?.rows ?? [],
  columns: [
    { key: 'row', label: 'Row', kind: 'number', value: ({ row }) => row },
    {
      key: 'result',
      label: 'Result',
      kind: 'code',
      // The checks set act even on rows they reject, so errors have to be looked at first.
      value: row => (row.errs.length ? 'Error' : ACTS[row.act]),
      words: true,
      draw: (text, row) => html`<span class="pill" style="--c: ${LOOKS[resultOf(row)]}">${text}</span>`,
    },
    {
      key: 'employee',
      label: 'Employee',
      // A person the company doesn’t have yet has no employee here, so the name comes from the
      // file.
      value: ({ employee, given }) => [given.code, employee?.name ?? given.name].filter(Boolean).join(' '),
      // Components aren’t about a person, so that kind has no such column.
      when: () => S.imp?.key !== 'comp',
    },
    ...Array.from({ length: SHOWN }, (_, at) => ({
      key: `f${at}`,
      // The columns are created once, while the fields vary with the import; label, value and when
      // therefore look up the field at this place on each call. With three fields shown, f0 to f2
      // appear and f3 to f6 stay hidden.
      label: () => shown()[at]?.name ?? '',
      value: ({ given }: ImportRow) => {
        const { key = '', kind, options } = shown()[at] ?? {}
        // Dates and option keys are shown as people read them: a component’s type earn reads
        // Earning. A value without an option name is shown as it is.
        return kind === 'date' ? fdate(given[key]) : (options?.[String(given[key])] ?? given[key])
      },
      words: () => shown()[at]?.options !== undefined || shown()[at]?.kind === 'date',
      when: () => shown()[at] !== undefined,
      extra: at > 0 || undefined,
    })),
    {
      key: 'why',
      label: 'Messages',
      value: ({ errs, warns }) => [...errs, ...warns].join(' · '),
      words: true,
      draw: (text, { errs }) => html`<span class="${errs.length ? 'bad' : 'warn'}">${text}</span>`,
      room: 3,
    },
  ],
  filters: [
    {
      key: 'result',
      label: 'Result',
      chips: true,
      options: () => [
        ['', 'All', S.imp?.rows.length ?? 0],
        ...Object.entries(RESULTS).map(([key, name]) => [key, name, countOf(key as keyof typeof RESULTS)] as const),
      ],
      keeps: chosen => row => resultOf(row) === chosen,
    },
  ],
  empty: 'There are no rows below the column names',
})

const drawFile = (label: string, look = ''): Html => html`
  <label class="btn ${look}">${label}
    <input class="said" type="file" accept=".xlsx,.xls,.csv" ${onFiles(hiRead, FILES)}>
  </label>`

const MODES: Record<ImportMode, string> = {
  both: 'Add new and update existing employees',
  new: 'Add new employees only',
  upd: 'Update existing employees only',
}

const drawMode = (): Html => html`
  <div class="row">
    <label>What to do
      <select id="hiMode" ${onChange(hiMode, VALUE)}>
        ${Object.entries(MODES).map(([key, name]) => html`<option value="${key}" ${key === S.imp?.mode && 'selected'}>${name}</option>`)}
      </select>
    </label>
    <span class="muted">To update only some fields, set the other columns to “not imported”.</span>
  </div>`

/** What was found in the file, and what can be done with it. */
function drawCheck(file: ImportFile): Html {
  const { name, sheet, lines, tpl } = file
  // One missing required column takes the import button away, whatever the number of ready rows;
  // so does a count of 0.
  const missing = fields().filter(({ key, required }) => required && !S.imp?.places.includes(key))
  const count = countOf('ready')
  return html`
    <p>File <b dir="auto">${typed(name)}</b> · sheet “${typed(sheet)}” · ${lines.length} row(s) · ${tpl ? `Quarlo template ${tpl}` : 'not a Quarlo template – columns matched by their names'}</p>
    ${S.imp?.key === 'emp' && drawMode()}
    ${drawColumns(file)}
    ${missing.length > 0 && html`<p class="bad">Required column not matched: ${missing.map(({ name }) => name).join(', ')}</p>`}
    <div class="row">
      ${count > 0 && !missing.length && html`<button class="btn pri" ${onClick(hiApply)}>Import ${count} row(s)</button>`}
      ${drawFile('Choose another file')}
    </div>`
}

function drawDone({ done, added, updated, skipped, failed }: HrImport): Html {
  const errors = failed.length ? `, ${failed.length} with errors` : ''
  return html`<p>${done} row(s) imported (${added} new, ${updated} updated), ${skipped} skipped${errors}. You can roll it back below while the months are still open.</p>`
}

const STEPS = ['Choose file', 'Match columns & check', 'Done']

function drawFlow(): Html {
  const { key = 'emp', file, entry, isReading } = S.imp ?? {}
  // Checked from the end backwards, because file stays set after the import: with both file and
  // entry it is step 2.
  const step = entry ? 2 : file ? 1 : 0
  return html`
    <div class="stack">
      <div class="row">
        <h2>Import ${inText(IMPK[key].name)}</h2>
        <span class="muted">${STEPS.map((name, at) => html`${at > 0 && ' → '}${at === step ? html`<b aria-current="step">${name}</b>` : name}`)}</span>
        <button class="btn push" ${onClick(hiClose)}>Close</button>
      </div>
      ${isReading && html`<div class="progress"><i class="going"></i></div>`}
      ${step === 0 && html`<div class="row">${drawFile('Choose Excel or CSV file', 'pri')}</div>`}
      ${file && step === 1 && drawCheck(file)}
      ${entry && drawDone(entry)}
    </div>`
}

const drawKind = (key: KindKey): Html => html`
  <div class="topic">
    <div>
      <h2>${IMPK[key].name}</h2>
      <p class="muted">${IMPK[key].about}</p>
    </div>
    <span class="row">
      ${key === 'att' && html`<button class="btn" title="Month grid in the Master Sheet format" ${onClick(shTemplate)}>Month grid (Master Sheet)</button>`}
      <button class="btn" ${onClick(hiTplXLSX, key)}>Excel template</button>
      <button class="btn" ${onClick(hiTplPDF, key)}>PDF form</button>
      <button class="btn" ${onClick(hiStart, key)}>Upload filled file</button>
    </span>
  </div>`

/** Those whose templates the user may see. */
const offered = (area: ImportKind['area']) =>
  kindsOf(area).filter(key => !refusal(toTake(key)) && F(IMPK[key].feature ?? 'hr'))

const TABS = { hr: 'himp', payroll: 'pimp' }

function drawTab(area: ImportKind['area'], tabs: Html): Html {
  const { imp } = S
  // An import of payroll leaves the HR tab with its list of kinds, and the other way round.
  const isOpen = imp !== undefined && IMPK[imp.key].area === area
  return html`
    ${inCard(tabs, isOpen ? drawFlow() : html`${offered(area).map(drawKind)}`)}
    ${isOpen && imp.file && !imp.entry && rows.draw()}
    ${LOGS[area].draw()}`
}

/**
 * Each call adds both tabs again, so it has to run just once.
 */
export function install() {
  const tab = { title: 'Import / templates', order: 100, access: { right: 'import' } } as const
  STAFF_TABS.push(
    { ...tab, key: TABS.hr, area: 'hr', draw: tabs => drawTab('hr', tabs) },
    {
      ...{ ...tab, key: TABS.payroll, area: 'payroll', draw: tabs => drawTab('payroll', tabs) },
      acts: () => [{ label: 'Run payroll', on: onClick(goToStaff, 'sheet') }],
    },
  )
}
