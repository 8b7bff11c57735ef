/*
 * Puts the timesheet together as a tab of the staff screen: modes, sheet or single days, history
 * and the buttons of the month. install registers draw and monthActs, and the buttons they draw
 * run actions that read month, period and people from S. Filling and copying hand their list to
 * changeDays, a move of the month goes to tsStatus, and the export turns the same rows and dates
 * into a file. The mode decides what is drawn: xl and ot share the sheet, day and emp go to
 * drawDays.
 */
import { Refusal } from '../../core/access/access'
import { audit } from '../../core/audit'
import { xlsxBlob } from '../../core/output/sheets'
import { action, onClick } from '../../core/ui/actions'
import { askText, closeAllModals, toast } from '../../core/ui/dialogs'
import { icon } from '../../core/ui/icons'
import { saveFile } from '../../core/ui/output/save'
import { CO, counted, ftime, S } from '../../core/ui/state'
import { type Html, html } from '../../core/values/html'
import { r2 } from '../../core/values/values'
import { attCodes } from '../attendance/codes'
import { tsDay, tsRec } from '../attendance/days'
import { type TimesheetStatus, TS_ST, tsCanApprove, tsEditable, tsPer, tsStatus } from '../attendance/months'
import { xlTot } from '../attendance/summary'
import { cardButtons } from '../screens/card.view'
import { goToStaff, STAFF_TABS } from '../screens/staff.view'
import { cellText } from './cells'
import { changeDays, xlRedo, xlUndo } from './changes.view'
import { drawChosen, drawDays, tsEdit } from './days.view'
import { emptyDays, lastOvertime } from './filling'
import { drawPeople, drawPeriod, tsMonth, xlDates, xlRows } from './period.view'
import { sheet, XL_TOT } from './spread.view'

/**
 * The keys are what S.tsMode holds, the names what the buttons say. xl and ot are the same grid,
 * but in ot a cell shows and takes overtime only.
 */
const MODES = { xl: 'Spreadsheet', ot: 'Overtime', day: 'One day', emp: 'One employee' } as const

declare module '../../core/ui/state' {
  interface ScreenState {
    tsMode?: keyof typeof MODES
  }
}

/** Whether it shows many people over many days. */
const isSheet = () => S.tsMode !== 'day' && S.tsMode !== 'emp'

const setMode = action('tsMode', {}, (mode: keyof typeof MODES) => {
  S.tsMode = mode
})

export const tsFill = action('tsFill', { edit: 'ts' }, () => {
  // Goes over the whole of tsMonth even if a week is shown, but just for the people xlRows lists.
  // A second run finds only days still without a code.
  const count = changeDays(emptyDays(CO(), xlRows(), tsMonth()), 'fill empty days')
  toast(`${counted(count, 'empty day')} filled`, 'ok')
})

export const tsCopyPrev = action('tsCopyPrev', { edit: 'ts' }, () => {
  // Goes by the number of the day: overtime on the 5th of last month lands on the 5th of this one,
  // if that day is P and has none.
  const count = changeDays(lastOvertime(CO(), xlRows(), tsMonth()), 'last month’s overtime')
  toast(count ? `${count} overtime entries copied onto present days` : 'Nothing to copy', 'ok')
})

/** Whoever approves attendance needn't be who writes it. */
const toMove = (to: TimesheetStatus) => (to === 'submitted' ? { edit: 'ts' } : { view: 'ts' })

/** Moves the month on, or back with a reason. */
export const tsSt = action('tsSt', toMove, (to: TimesheetStatus) => {
  // Read now rather than in act, so that the answer moves the month which the dialog named.
  const month = tsMonth()
  // Both ways back ask for a reason; submitting and approving run act at once with an empty one.
  const isBack = to === 'rejected' || to === 'draft'
  const verb = to === 'rejected' ? 'Reject' : 'Reopen'
  // tsStatus goes first, so that no success is told if it throws.
  const act = (why: string) => {
    tsStatus(CO(), month, to, why)
    toast(`Timesheet ${month}: ${TS_ST[to].text}`, 'ok')
  }
  const about = html`<p class="muted">The change is kept in the approval history.</p>`
  if (isBack) askText(`${verb} timesheet ${month}`, 'Reason', verb, { act, about })
  else act('')
})

/**
 * An empty text is what the Clear button sends.
 */
const xlFillSel = action('xlFillSel', { edit: 'ts' }, (text: string) => sheet.fill(text))

/** Opens the window of the chosen day. */
const openDay = action('xlDay', { edit: 'ts' }, () => {
  const { rows, columns } = sheet.picked()
  // Names or totals may be chosen as well, so the first column with a date for its key is taken.
  const date = columns.find(({ key }) => /^\d{4}-/.test(key))?.key
  if (!rows[0] || !date) throw new Refusal('Choose a day first')
  tsEdit(rows[0].id, date)
})

export const xlExport = action('xlExport', { right: 'export', view: 'ts' }, async () => {
  // Taken once at the start, so that rows, file name and audit entry agree although the file is
  // awaited in between.
  const [company, month, dates] = [CO(), tsMonth(), xlDates()]
  // Other periods are named by their first and last day, such as 2026-11-30 – 2026-12-01. Status
  // and remarks are still those of month.
  const period = !S.xlPer || S.xlPer === 'month' ? month : `${dates[0]} – ${dates.at(-1)}`
  const totals = Object.keys(XL_TOT) as (keyof typeof XL_TOT)[]
  const rows = xlRows(dates).map(employee => {
    const sums = xlTot(company, employee, dates)
    // The cells must keep the order of the head further down: 4 on the person, one for each date,
    // the remark, then the 10 totals. A month of 30 days makes 45.
    return [
      ...[employee.name, employee.code, employee.dept, employee.designation],
      ...dates.map(date => cellText(company, tsDay(company, employee.id, date))),
      tsRec(company, employee.id, month)?.note ?? '',
      ...totals.map(key => r2(sums[key])),
    ]
  })
  // Codes with off set are left out of the legend, as they are of the buttons in drawCodes.
  const codes = attCodes(company).filter(({ off }) => !off)
  const file = await xlsxBlob([
    [
      'Timesheet',
      [
        [`Timesheet ${period}`, `Status: ${TS_ST[tsPer(company, month).status].text}`],
        [
          'Employee',
          'ID',
          'Department',
          'Designation',
          ...dates.map(date => date.slice(5)),
          'Remarks',
          ...Object.values(XL_TOT),
        ],
        ...rows,
        [],
        ['Codes:', ...codes.map(({ code, name }) => `${code} = ${name}`)],
      ],
      { head: 1, bold: [0] },
    ],
  ])
  // Comes after the file is built, so a failure there leaves no entry, and before saving, so the
  // entry stands even if saving fails.
  audit(company, 'Timesheet exported', month)
  await saveFile(`timesheet-${month}.xlsx`, file)
})

/** Where the month stands, and what comes next. */
function monthActs() {
  const { status } = tsPer(CO(), tsMonth())
  const { text, color } = TS_ST[status]
  const mayApprove = tsCanApprove()
  // A condition that isn't met leaves false in the list instead of a button. A submitted month can
  // be approved or rejected, an approved one reopened as draft, each only by whoever may approve.
  return [
    html`<span class="pill" style="--c: ${color}">${text}</span>`,
    tsEditable(CO(), tsMonth()) && { label: 'Submit for approval', on: onClick(tsSt, 'submitted') },
    status === 'submitted' && mayApprove && { label: 'Approve', on: onClick(tsSt, 'approved') },
    status === 'submitted' && mayApprove && { label: 'Reject…', on: onClick(tsSt, 'rejected') },
    status === 'approved' && mayApprove && { label: 'Reopen…', on: onClick(tsSt, 'draft') },
    isSheet() && { label: 'Excel', on: onClick(xlExport) },
  ]
}

/**
 * Gives false instead of a section while the month has no history.
 */
function drawHistory(): Html | false {
  const { hist } = tsPer(CO(), tsMonth())
  // A status that TS_ST doesn't know is shown by its raw value.
  const nameOf = (status: TimesheetStatus) => TS_ST[status]?.text ?? status
  return (
    hist.length > 0 &&
    html`
      <details>
        <summary>Approval history</summary>
        <div class="in small">
        ${hist.map(({ d, by, from, to, why }) => html`<p>${ftime(d)} · ${by}: ${nameOf(from)} → ${nameOf(to)}${why && ` – ${why}`}</p>`)}
        </div>
      </details>`
  )
}

/** The codes write into what is chosen, so that the mouse alone is enough. */
const drawCodes = (): Html[] => [
  ...attCodes(CO())
    .filter(({ off }) => !off)
    .map(
      ({ code, name, color }) =>
        html`<button class="chip code" style="--c: ${color}" ${onClick(xlFillSel, code)}><b>${code}</b> ${name}</button>`,
    ),
  html`<button class="chip code" ${onClick(xlFillSel, '')}>✕ Clear</button>`,
]

/** What writes many days, while the month may change. */
const drawWriters = (): Html => html`
  <div class="listline">
    ${S.tsMode === 'ot' ? html`<button class="btn low" ${onClick(tsCopyPrev)}>Copy last month's overtime pattern</button>` : drawCodes()}
    <span class="row near push">
      <button class="btn low" title="Times, project and note of the chosen day" ${onClick(openDay)}>Day…</button>
      ${S.tsMode !== 'ot' && html`<button class="btn low" ${onClick(tsFill)}>Fill empty working days as Present</button>`}
    </span>
  </div>`

/**
 * Only a text: Ctrl+D and Ctrl+R are bound in the block of the sheet, so a change there has to be
 * made here, too.
 */
const KEYS =
  'Arrows / Tab / Enter move · Esc leaves · Shift selects · Ctrl+C / Ctrl+V · Delete · Ctrl+D / Ctrl+R fill · Ctrl+Enter fills the selection · Ctrl+Z undo.'

/**
 * The writing buttons hang on tsMonth alone. In a range over two months, each day column still has
 * the lock of its own month.
 */
const drawSheet = (): Html => html`
  ${tsEditable(CO(), tsMonth()) && drawWriters()}
  ${sheet.draw()}
  <div class="listline listfoot">
    <span class="keys">
      ${S.tsMode === 'ot' ? 'Type hours of overtime.' : html`Type a code or hours: <b>8</b>, <b>10</b> (= 8 + 2 overtime), <b>8+2</b>.`}
      ${KEYS}
    </span>
  </div>`

function draw(tabs: Html): Html {
  // An unset mode is the spreadsheet, in step with isSheet, which counts it as a sheet.
  const { tsMode = 'xl' } = S
  return html`
    <section class="card">
      ${tabs}
      <div class="listline">
        <span class="seg">${Object.entries(MODES).map(([key, name]) => html`<button aria-pressed="${String(key === tsMode)}" ${onClick(setMode, key as keyof typeof MODES)}>${name}</button>`)}</span>
        ${isSheet() ? html`${drawPeriod()}${drawPeople()}` : drawChosen()}
        <span class="row near push">
          <button class="btn icon" title="Undo (Ctrl+Z)" aria-label="Undo" ${onClick(xlUndo)}>${icon('undo-2')}</button>
          <button class="btn icon" title="Redo (Ctrl+Y)" aria-label="Redo" ${onClick(xlRedo)}>${icon('redo-2')}</button>
        </span>
      </div>
      ${isSheet() ? drawSheet() : drawDays()}
      ${drawHistory()}
    </section>`
}

/** From the card of an employee to his month. */
const editAttendance = action('editAttendance', { view: 'hr' }, (id: string, month: string) => {
  // Open dialogs would otherwise stay over the tab.
  closeAllModals()
  // Set before goToStaff, so that the tab opens with this person and this month.
  Object.assign(S, { tsMode: 'emp', tsEmp: id, tsMonth: month })
  goToStaff('ts')
})

/**
 * Adds to two shared lists, so a second call would add the tab and the button again.
 */
export function install() {
  STAFF_TABS.push({
    key: 'ts',
    title: 'Timesheet & attendance',
    area: 'hr',
    feature: 'ts',
    order: 20,
    fill: true,
    access: { view: 'ts' },
    draw,
    acts: monthActs,
  })
  // The month comes from the card, not from S, and becomes that of the timesheet on the click.
  cardButtons.push(
    ({ id }, month) => html`<button class="btn out" ${onClick(editAttendance, id, month)}>Edit attendance</button>`,
  )
}
