/*
 * Draws the report builder: a form whose draft is a query, the answer below it, and the list of
 * saved reports. A query passes through `rbRun` and ends as a table in `drawResult`, or as rows
 * for paper and spreadsheets in `asRows`. `rbRun` doesn't ask who is looking, so `drawAnswer`
 * demands access first and the dashboard cards take their reports from `mine`. `rbOpen` hands a
 * saved query to the form through `S.rbq`.
 */
import { calledLedger } from '../../books/ledgers'
import { type Access, allOf, demand, refusal } from '../../core/access/access'
import type { Right } from '../../core/access/roles'
import { stored } from '../../core/kinds/references'
import { plain, qfmt } from '../../core/money/money'
import { byId, put } from '../../core/records/records'
import { action, CHECKED, onChange, onClick, ROW } from '../../core/ui/actions'
import { reason } from '../../core/ui/attempt'
import { toast } from '../../core/ui/dialogs'
import type { Field } from '../../core/ui/forms/form'
import { deletion } from '../../core/ui/forms/records'
import { standingForm } from '../../core/ui/forms/standing'
import type { Column } from '../../core/ui/list/columns'
import { printRows, saveSheet } from '../../core/ui/list/files'
import { list } from '../../core/ui/list/list'
import { CO, counted, fdate, S } from '../../core/ui/state'
import { type Html, html, typed } from '../../core/values/html'
import { r2 } from '../../core/values/values'
import { ownCards } from '../../shell/dashboard.view'
import { go, VIEW_PARENT, VIEWS } from '../../shell/menu/menu.view'
import { homeTab } from '../reports.view'
import {
  dataOf,
  FIRST,
  type OwnReport,
  type PivotResult,
  type PivotRow,
  queryAccess,
  type ReportQuery,
  rbRun,
  saveOwn,
  withData,
} from './builder'
import { RB_DATA, RB_LAB } from './sources'

declare module '../../core/ui/state' {
  interface ScreenState {
    /** The report with which the builder begins. */
    rbq?: ReportQuery
  }
}

const VIEW = { view: 'rep' }

/**
 * A part without an access of its own counts as open; `refusal` gives something back only where
 * the user is turned away.
 */
const mayKnow = (access = {}) => !refusal(access)

/** The data that the user may see, with the one that is chosen. */
const offered = () =>
  Object.entries(RB_DATA).filter(([data]) => {
    // Tried with a measure that the user may see. With a fixed one, somebody who may count
    // employees but not see their pay would lose the staff data altogether.
    const query = withData({ ...FIRST, data }, mayKnow)
    return mayKnow(queryAccess(query))
  })

/**
 * Leaves out the parts closed to this user, as `queryAccess` would refuse a query that uses one.
 */
const dimsOf = (query: ReportQuery) =>
  Object.entries(dataOf(query).dims).flatMap(([key, { access }]) =>
    mayKnow(access) ? [[key, RB_LAB[key] ?? key] as const] : [],
  )

const labelOf = (label: string | ((company: ReturnType<typeof CO>) => string)) =>
  typeof label === 'function' ? label(CO()) : label

/**
 * Most choices are functions of the draft, since parts and measures depend on the data chosen and
 * on the user.
 */
const fields: Field<ReportQuery>[] = [
  {
    key: 'data',
    label: 'Data',
    options: () => offered().map(([key, { label }]) => [key, label]),
    // Other data may not have the parts and the measure chosen before, so they are replaced in the
    // draft itself. Going from sales by customer to employees gives rows by department; rows by
    // month stay if the new data has months.
    changed: draft => Object.assign(draft, withData(draft, mayKnow)),
  },
  { key: 'rows', label: 'Rows', options: query => [['', '— none —'], ...dimsOf(query)] },
  { key: 'cols', label: 'Columns', options: query => [['', '— none —'], ...dimsOf(query)] },
  {
    key: 'measure',
    label: 'Show',
    options: query =>
      Object.entries(dataOf(query).measures).flatMap(([key, { label, access }]) =>
        mayKnow(access) ? [[key, labelOf(label)] as const] : [],
      ),
  },
  {
    key: 'agg',
    label: 'As',
    options: () => [
      ['sum', 'Total'],
      ['count', 'Count'],
      ['avg', 'Average'],
    ],
  },
  { key: 'from', label: 'From', kind: 'date' },
  { key: 'to', label: 'To', kind: 'date' },
  { key: 'fk', label: 'Filter on', options: query => [['', '— no filter —'], ...dimsOf(query)] },
  { key: 'fv', label: 'contains', when: ({ fk }) => fk !== '' },
  { key: 'top', label: 'Only top', kind: 'number', hint: 'all' },
  { key: 'name', label: 'Report name', width: 'wide' },
]

const builder = standingForm<ReportQuery>('rb', fields, () => {
  const [first = ''] = offered()[0] ?? []
  // A report that was opened comes first, then the usual sales query, then the first data the user
  // may see. If nothing is offered, `first` is empty and `withData` refuses it, so `drawBuilder`
  // asks `offered` before it draws the form.
  return S.rbq ?? (offered().some(([key]) => key === FIRST.data) ? FIRST : withData({ ...FIRST, data: first }, mayKnow))
})

const figure = (value: number, { money: isMoney }: PivotResult) =>
  isMoney ? plain(CO(), value) : qfmt(CO(), r2(value))

/** What the first column says. */
const headOf = ({ rows }: ReportQuery) => RB_LAB[rows] ?? ''

/** What rows and columns are called: kinds are ours, most names were typed. */
function calledBy(query: ReportQuery, by: 'rows' | 'cols') {
  // An empty name stands for records that have nothing in this part, so it is drawn as blank and
  // not left out.
  const isOurs = dataOf(query).dims[query[by]]?.words
  return (name: string) => (name ? (isOurs ? name : calledLedger(CO(), name)) : '(blank)')
}

/** More rows than that take the screen long. */
const MOST = 200

function drawResult(query: ReportQuery, result: PivotResult): Html {
  const { cols, rows, tot, label } = result
  const isWide = cols.length > 1
  // At least 1, so that a table of zeros doesn't divide by zero. Totals of 600, 200 and 50 give
  // bars of 100%, about 33% and about 8%; a negative total gets the bar of its size.
  const most = Math.max(1, ...rows.map(({ t }) => Math.abs(t)))
  // Cells are compared as text, so an amount that merely rounds to zero is left empty too. Totals
  // are drawn even when they are zero.
  const nothing = figure(0, result)
  const cell = (value: number) => {
    const text = figure(value, result)
    return html`<td class="n">${text !== nothing && text}</td>`
  }
  const [row, head] = [calledBy(query, 'rows'), calledBy(query, 'cols')]
  // With a single column the row total would repeat its one value, so it is drawn only when there
  // are more.
  const drawRow = ({ k, v, t }: PivotRow) => html`
    <tr>
      <td dir="auto">${row(k)}</td>
      ${v.map(cell)}${isWide && html`<td class="n"><b>${figure(t, result)}</b></td>`}
      <td><div class="progress"><i style="width: ${Math.max(1, (100 * Math.abs(t)) / most)}%"></i></div></td>
    </tr>`
  // The body stops at `MOST` rows, but the totals in the foot count the rows beyond it as well.
  return html`
    <div class="tbl"><table>
      <thead><tr>
        <th>${headOf(query)}</th>
        ${cols.map(column => html`<th class="n">${isWide ? head(column) : label}</th>`)}
        ${isWide && html`<th class="n">Total</th>`}<th><span class="said">Share</span></th>
      </tr></thead>
      <tbody>${rows.slice(0, MOST).map(drawRow)}</tbody>
      <tfoot><tr>
        <td>Total</td>
        ${(tot.length ? tot : [0]).map(sum => html`<td class="n">${figure(sum, result)}</td>`)}
        ${isWide && html`<td class="n">${figure(sum(tot), result)}</td>`}<td></td>
      </tr></tfoot>
    </table></div>
    ${rows.length > MOST && html`<p class="listfoot">Only the first ${MOST} of ${qfmt(CO(), rows.length)} rows are shown here. Print and Excel have all.</p>`}`
}

/**
 * In the foot of `drawResult` the parameter of `map` hides this function under the same name; the
 * grand total after it calls the function again.
 */
const sum = (values: readonly number[]) => values.reduce((total, value) => total + value, 0)

/** The answer as rows of a list, with the totals as the last one, for paper and spreadsheets. */
function asRows(query: ReportQuery) {
  const result = rbRun(CO(), query)
  const { cols, rows, tot, label } = result
  const kind = result.money ? 'money' : 'number'
  const isWide = cols.length > 1
  // With one column its values equal the row totals, so just `t` is written, under the name of the
  // measure. Otherwise each column reads its value by position, in the order of `cols`.
  const columns: Column<PivotRow>[] = [
    { key: 'k', label: headOf(query), value: ({ k }) => k },
    ...(isWide
      ? cols.map((column, at) => ({ key: `c${at}`, label: column, kind, value: ({ v }: PivotRow) => v[at] }) as const)
      : []),
    { key: 't', label: isWide ? 'Total' : label, kind, value: ({ t }) => t },
  ]
  // Totals of the rows in the result: with a limit of 10 rows they cover those 10 and not the
  // rest.
  const last = { k: 'Total', v: tot, t: sum(tot) }
  // The last row is known by being the same object, so an ordinary row that happens to be called
  // Total isn't taken for it.
  return { columns, rows: [...rows, last], isHead: (row: PivotRow) => row === last, sum: () => 0 }
}

/** Another user may have begun it. */
const taking = (right: Right) => () => allOf({ right, ...VIEW }, S.begun?.rb ? queryAccess(builder.draft()) : {})

const rbExcel = action('rbExcel', taking('export'), () => {
  const query = builder.read()
  return saveSheet(query.name || 'my-report', asRows(query))
})

const rbPrint = action('rbPrint', taking('print'), () => {
  const query = builder.read()
  const { from, to, name } = query
  // Without either date this is an empty text, and the heading has just the name of the data.
  const days = (from || to) && ` · ${fdate(from)} – ${fdate(to)}`
  return printRows(name || 'My report', asRows(query), `${dataOf(query).label}${days}`)
})

const rbSave = action('rbSave', { edit: 'rep' }, () => {
  // Throws when the name is empty or when a report of that name is closed to the user, so the
  // message below appears only after it was saved.
  saveOwn(CO(), builder.read())
  toast('Saved in My reports', 'ok')
})

const reading = (id: string): Access => {
  // An id that isn't found, or data that no longer exists, asks just for the reports view.
  // `queryAccess` would throw there; `rbOpen` then gives the reason when it looks the report up.
  const own = byId(CO().myReports, id)
  return own && own.data in RB_DATA ? allOf(VIEW, queryAccess(own)) : VIEW
}

export const rbOpen = action('rbOpen', reading, (id: string) => {
  // The id and the pin stay behind. `saveOwn` copies whatever the query holds, so a pin left in it
  // would go along to a report saved under another name.
  const { id: _, pin, ...query } = stored(CO(), 'myReports', id)
  // Called for its refusal alone, before anything on the screen has changed.
  dataOf(query)
  // Has to be set before the form is renewed, as the form takes its first values from here.
  S.rbq = query
  builder.renew()
  go('rbuild')
})

const rbDel = deletion('myReports', 'rbDel', () => 'Delete this saved report?')

const rbPin = action('rbPin', { edit: 'rep' }, (id: string, pin: boolean) =>
  put(CO(), 'myReports', { ...stored(CO(), 'myReports', id), pin }),
)

/** Those whose figures the user may know. */
const mine = () => CO().myReports.filter(report => report.data in RB_DATA && mayKnow(queryAccess(report)))

/**
 * Since `mine` drops reports whose data is gone, `dataOf` can't throw while a row is drawn.
 */
const saved = list<OwnReport>({
  key: 'myReports',
  title: 'My reports',
  heading: true,
  view: 'rep',
  rows: mine,
  columns: [
    { key: 'name', label: 'Name', value: ({ name }) => name },
    { key: 'data', label: 'Data', value: report => dataOf(report).label, words: true },
    {
      key: 'pin',
      label: 'On dashboard',
      kind: 'code',
      control: true,
      value: ({ pin }) => Boolean(pin),
      // The box is disabled for those who may not edit reports, and `rbPin` asks for the same
      // right when it is ticked.
      draw: (_, { id, name, pin }) => html`
        <input type="checkbox" id="report-${id}-pin" aria-label="Show on dashboard: ${name}" ${pin && 'checked'}
          ${refusal({ edit: 'rep' }) && 'disabled'} ${onChange(rbPin, id, CHECKED)}>`,
    },
  ],
  actions: [
    { key: 'open', label: 'Open', icon: 'eye', on: onClick(rbOpen, ROW) },
    { key: 'del', label: 'Delete', icon: 'trash-2', on: onClick(rbDel, ROW) },
  ],
  buttons: ['open', 'del'],
  files: false,
  empty: 'Save a report to use it again or show it on your dashboard.',
})

/**
 * A refusal, such as for too many columns, takes the place of the answer, so the form above stays
 * and the choice can be changed.
 */
function drawAnswer(query: ReportQuery): Html {
  try {
    // Comes before `rbRun`, which would answer without asking.
    demand(queryAccess(query))
    const result = rbRun(CO(), query)
    return html`
      <header><h2>${query.name ? typed(query.name) : dataOf(query).label}</h2><span class="muted push">${counted(result.n, 'record')}</span></header>
      ${drawResult(query, result)}`
  } catch (error) {
    return html`<p class="empty">${reason(error)}</p>`
  }
}

function drawBuilder(): Html {
  if (!offered().length) return html`<p class="empty">Reports only tell of what you may open. Ask an Admin.</p>`
  const form = builder.draw()
  return html`
    <section class="card" aria-label="Report builder">
      <div class="in stack">
        ${form}
        <div class="row"><button class="btn" ${onClick(rbSave)}>Save to My reports</button></div>
      </div>
    </section>
    <section class="card" id="rb-answer">${drawAnswer(builder.draft())}</section>
    ${saved.draw()}`
}

/** On the dashboard there is only room for the first rows. */
const PINNED = 8

export function install() {
  VIEW_PARENT.rbuild = 'rep'
  VIEWS.rbuild = () => ({
    acts: [
      { label: 'Excel', on: onClick(rbExcel) },
      { label: 'Print', on: onClick(rbPrint) },
    ],
    html: drawBuilder(),
  })
  homeTab({ key: 'builder', title: 'Report builder', view: 'rbuild' })
  // A function, so that the cards follow the pins and the rights as they are at each call.
  ownCards.push(() =>
    mine()
      .filter(({ pin }) => pin)
      .map(report => ({
        key: report.id,
        of: 'rep',
        title: report.name,
        more: () => ({ label: 'Open', on: onClick(rbOpen, report.id) }),
        // The report's own limit goes before the eight rows. The totals on the card are those of
        // the rows shown, and for months these are the latest eight.
        draw: () => drawResult(report, rbRun(CO(), { ...report, top: report.top || PINNED })),
      })),
  )
}
