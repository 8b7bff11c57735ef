/*
 * Draws the salary sheet as a grid that can be typed into, with one row for an employee and
 * columns for pay figures and days. Columns are worked out for the month on show, each with its
 * text, its lock and the action that stores what is typed. Those actions hand texts, figures and
 * hours to different writers under different rights: hr, payroll and ts. Around the grid stand the
 * filters, the warnings and a foot with help and a key of colours. The row colours are shared
 * through colorOf, which the grid's rows() refreshes. install() adds it all as a tab of the staff
 * screen.
 */
import { refusal } from '../../core/access/access'
import { said } from '../../core/language/language'
import { plain, qfmt } from '../../core/money/money'
import { action, CHECKED, onChange, onClick, onInput, VALUE } from '../../core/ui/actions'
import { toast } from '../../core/ui/dialogs'
import type { Called } from '../../core/ui/forms/options'
import { textsIn } from '../../core/ui/forms/options'
import { type GridColumn, grid } from '../../core/ui/grid/grid'
import { icon } from '../../core/ui/icons'
import { monthTool } from '../../core/ui/list/days'
import { roomFor } from '../../core/ui/list/letters'
import { CO, counted, S } from '../../core/ui/state'
import { windowWidth } from '../../core/ui/width'
import { monthText } from '../../core/values/dates'
import { type Html, html, type Typed, typed } from '../../core/values/html'
import { num } from '../../core/values/values'
import { attCode, attCodes } from '../attendance/codes'
import { tsDay, writeDays } from '../attendance/days'
import { tsEditable } from '../attendance/months'
import { empsForMonth } from '../employees'
import { CHANNELS } from '../pay/channels'
import { RUN_ST, runState, typeFigure } from '../pay/runs'
import { uniformDue } from '../pay/uniforms'
import { empCard } from '../screens/card.view'
import { STAFF_TABS } from '../screens/staff.view'
import { uniformGive } from '../screens/uniform.view'
import { tellUnpaid } from '../timesheet/changes.view'
import {
  allRows,
  isFinal,
  setSheetMonth,
  sheetMonth,
  sheetRun,
  shFilter,
  shRows,
  shTick,
  tickedRows,
} from './chosen.view'
import { colorsOf } from './colors'
import {
  COLUMN_NOTES,
  columnSum,
  dayValue,
  headOf,
  isSummed,
  msColsAll,
  msDays,
  msShown,
  type SheetColumn,
  type SheetDay,
  type SheetRow,
  sameCodes,
} from './columns'
import { shCols } from './columns.view'
import { sheetActs } from './steps.view'
import { amountTyped, type SheetText, typeAdvances, typedDay, typeInstallment, typeRate, typeText } from './typing'

const PAY = { edit: 'payroll' }

/** An amount in a cell: of the month, or of the employee. */
const shSet = action('shSet', PAY, (id: string, key: string, typed: string) => {
  const [month, amount] = [sheetMonth(), amountTyped(typed)]
  // An installment belongs to the employee and not to a month, so no month is passed and a final
  // month doesn't lock it.
  if (key === 'inst') return void typeInstallment(CO(), id, amount)
  if (key === 'advDed') return typeAdvances(CO(), month, id, amount)
  // Other figures go into the month under their column's key, except that the column 'abs' is
  // stored as absDays.
  if (key !== 'rate') return typeFigure(CO(), month, id, key === 'abs' ? 'absDays' : key, amount)
  // The rate may start later than the month on show: when that month is final, typeRate answers
  // with another month in from, and the user is told below.
  const { from, isNew } = typeRate(CO(), month, id, amount)
  // Looked up in allRows() and not in shRows(). If no row has this id, name is undefined.
  const { name } = allRows().find(row => row.id === id)?.e ?? {}
  if (isNew) toast(`${name} is now paid by the hour: working hours × ${plain(CO(), amount)}`, 'ok')
  if (from !== month) toast(`Salaries of ${monthText(month)} are final: the new rate counts from ${monthText(from)}`)
})

/** A status is typed in the user's language, and understood in English. */
function statusTyped(text: string): string {
  // Looks for the translated word inside the text, because a date may follow it. 'في إجازة
  // (7-5-26)' becomes 'On Leave (7-5-26)': only the word is swapped and the date stays. A text
  // with none of the three words is passed on as typed.
  const state = ['On Leave', 'Cancelled', 'Left'].find(state => text.includes(said(state)))
  return state ? text.replace(said(state), state) : text
}

const msText = action('msText', { edit: 'hr' }, (id: string, key: SheetText, text: string) =>
  typeText(CO(), sheetMonth(), id, key, key === 'rem' ? statusTyped(text) : text),
)

const shHours = action('shHours', { edit: 'ts' }, (empId: string, date: string, typed: string) => {
  // typedDay gets the stored day along with the typed text, so what is typed is read against what
  // the day already holds.
  const changes = [{ empId, date, day: typedDay(CO(), typed, tsDay(CO(), empId, date)) }]
  writeDays(CO(), changes)
  // Comes after the writing, so nothing is told about changes that writeDays refused with an
  // error.
  tellUnpaid(changes)
})

/**
 * Columns that hold words about the employee. They need the hr right, the other typed columns the
 * payroll right; lockOf and drawnColumn both go by this list, so that the lock fits the action.
 */
const TEXTS = ['rem', 'site', 'trade']
/** Figures of the month that can be typed, besides the company's own columns. */
const TYPED = ['rate', 'gross', 'abs', 'fine', 'advDed', 'ded', 'advPay', 'bonus']
/**
 * Keys that begin with 'h:' are the company's own columns. The column 'inst' is not covered here:
 * drawnColumn lets it be typed by a condition of its own.
 */
const isTyped = ({ key }: SheetColumn) => TYPED.includes(key) || key.startsWith('h:')

/**
 * Widths counted in letters. A column that isn't listed gets 11.
 */
const LETTERS: Readonly<Record<string, number>> = {
  code: 7,
  name: 22,
  rem: 14,
  site: 10,
  trade: 10,
  hrs: 8,
  rate: 7,
  abs: 6,
  via: 13,
  pct: 14,
  stat: 15,
}

const textOf = ({ kind }: SheetColumn, value: string | number) => {
  if (typeof value === 'string') return value
  // A zero is left blank on the screen, whatever the kind of column; the PDF has its own textOf,
  // which prints a dash.
  if (!value) return ''
  return kind === 'money' ? plain(CO(), value) : qfmt(CO(), value)
}

/** A name leads to his card, and to his uniform when he should get one. */
function drawName(name: Typed, { id, e }: SheetRow): Html {
  // Asked for the month on show, so the shirt can appear in one month and be absent in another.
  // Both buttons stay out of the Tab order, which the grid uses to go to the next cell.
  const { due } = uniformDue(CO(), e, sheetMonth())
  return html`
    <button class="link" tabindex="-1" ${onClick(empCard, id)}>${name}</button>
    ${due && html`<button class="link muted" tabindex="-1" title="uniform due" ${onClick(uniformGive, id, sheetMonth())}>${icon('shirt')}<span class="said">uniform due</span></button>`}`
}

/** A fine that is only suggested is a click away. */
const drawFine = (text: Typed, { id, r }: SheetRow): Html =>
  r.fineSug && !r.fine && !isFinal()
    ? html`<button class="link" tabindex="-1" title="${num(r.absDays)} absent × fine" ${onClick(shSet, id, 'fine', String(r.fineSug))}>+${plain(CO(), r.fineSug)}</button>`
    : html`${text}`

/** Why a cell can't be typed into now. */
function lockOf(key: string): string | undefined {
  // Texts are not bound to the state of the month: with the hr right they can be changed even when
  // the salaries are final.
  if (TEXTS.includes(key)) return refusal({ edit: 'hr' })
  // A rate and an installment outlive the month, so a final month locks the other figures but not
  // these two.
  const isOfMonth = key !== 'rate' && key !== 'inst'
  // Shown to the user as part of the reason, so it is the status of the run itself.
  const status = sheetRun()?.status
  return (
    refusal(PAY) ?? (isOfMonth && isFinal() ? `This month is ${status}. Use “Back to draft” to change it.` : undefined)
  )
}

function drawnColumn(column: SheetColumn): GridColumn<SheetRow> {
  const { key, kind } = column
  // Only the code column is measured by its contents. Other columns pass an empty list to roomFor
  // and rely on LETTERS.
  const codes = key === 'code' ? shRows().map(({ e }) => e.code) : []
  const isText = TEXTS.includes(key)
  // Worked out once for the column and not for each cell, which is enough because it depends on
  // the key, the rights and the month, but not on the row.
  const lock = lockOf(key)
  const called = headOf(column)
  // A heading that is a plain string is translated here. Otherwise its plain text is taken as it
  // is, and typed() below keeps either from being translated again.
  const head = typeof called === 'string' ? said(called) : called.plain
  return {
    key,
    label: typed(head),
    title: typed([head, said(COLUMN_NOTES[key] ?? '')].filter(Boolean).join(': ')),
    letters: roomFor(codes, LETTERS[key] ?? 11),
    fixed: key === 'name' || key === 'net' || (key === 'code' && windowWidth() > 1100),
    ...(kind !== 'text' && { stands: 'end' }),
    text: row => textOf(column, column.value(row)),
    ...((key === 'rem' || key === 'via') && { words: true }),
    ...(key === 'name' && { draw: drawName }),
    ...(key === 'fine' && { draw: drawFine }),
    ...(key === 'bal' && { color: ({ r }: SheetRow) => num(r.prevBal) < 0 && '#dc2626' }),
    ...((isText || isTyped(column) || key === 'inst') && {
      // Has to choose by the same isText as lockOf does, or a cell could look open and then be
      // refused by its action.
      set: ({ id }: SheetRow, text: string) => (isText ? msText(id, key as SheetText, text) : shSet(id, key, text)),
      locked: () => lock,
    }),
    total:
      key === 'name'
        ? html`Total: ${counted(shRows().length, 'employee')}`
        : isSummed(column)
          ? textOf(column, columnSum(column, shRows()))
          : '',
  }
}

function dayColumn({ date, day, week, tail, off }: SheetDay): GridColumn<SheetRow> {
  // Without the ts right this reason is given first, and whether the month is open no longer
  // matters.
  const lock = refusal({ edit: 'ts' })
  // Goes by the month of the date and not of the sheet, as days in front can belong to the month
  // before: 2026-04-28 in the sheet of May is checked against 2026-04.
  const isOpen = tsEditable(CO(), date.slice(0, 7))
  const dayIn = ({ id }: SheetRow) => tsDay(CO(), id, date)
  return {
    key: date,
    label: String(day),
    note: week,
    letters: 3,
    stands: 'middle',
    total: '',
    title: tail ? `${day} ${monthText(date.slice(0, 7))}` : undefined,
    dim: tail || off,
    text: row => String(dayValue(dayIn(row))),
    color(row) {
      // A day without an entry, or with the code P, keeps the normal colour; other codes take the
      // colour from the company's list.
      const { s } = dayIn(row) ?? {}
      return s && s !== 'P' && attCode(CO(), s)?.color
    },
    // The timesheet itself says why its month is closed.
    set: ({ id }, text) => shHours(id, date, text),
    locked: () => lock ?? (!isOpen && `The timesheet of ${date.slice(0, 7)} was handed in – it cannot be changed`),
  }
}

/**
 * The box in the heading is ticked when as many rows are ticked as are shown. The extra check for
 * more than none keeps it clear on an empty sheet, where 0 would equal 0. It passes '*' in place
 * of an id, to stand for all rows.
 */
const tickColumn = (): GridColumn<SheetRow> => ({
  key: 'tick',
  letters: 2,
  fixed: true,
  stands: 'middle',
  text: () => '',
  total: '',
  label: html`<input type="checkbox" id="sheet-all" aria-label="All" tabindex="-1" ${tickedRows().length > 0 && tickedRows().length === shRows().length && 'checked'} ${onChange(shTick, '*', CHECKED)}>`,
  draw: (_, { id, e }) =>
    html`<input type="checkbox" id="sheet-${id}-on" aria-label="Select ${typed(e.name)}" tabindex="-1" ${S.shSel?.[id] && 'checked'} ${onChange(shTick, id, CHECKED)}>`,
})

function sheetColumns(): GridColumn<SheetRow>[] {
  // The column 'gap' is dropped here, on the screen only; the PDF keeps it when it is shown.
  const all = msColsAll(CO(), sheetMonth()).filter(({ key }) => msShown(CO(), key) && key !== 'gap')
  return [
    tickColumn(),
    ...all.filter(({ tail }) => !tail).map(drawnColumn),
    ...msDays(CO(), sheetMonth()).map(dayColumn),
    ...all.filter(({ tail }) => tail).map(drawnColumn),
  ]
}

/**
 * Set by rows() and read by the grid's row colour and by the key in the foot. It starts with no
 * rows, so that it can be called before the grid has been drawn.
 */
let colorOf = colorsOf([])

const sheet = grid<SheetRow>({
  key: 'sheet',
  name: 'Salary sheet',
  rows() {
    // Colours are worked out over the whole list of rows, since they are handed out for a set of
    // rows and not for one alone. They must be renewed whenever the rows are.
    colorOf = colorsOf(shRows())
    return shRows()
  },
  columns: sheetColumns,
  color: row => colorOf(row)?.color,
  // A getter, so the company is read when the message is needed and not when the module loads.
  get empty() {
    if (CO().employees.length) return 'No employees match'
    return 'No employees yet: add them in HR Management, or upload a salary sheet that you have (Sheet → Upload Excel)'
  },
})

function drawChoice(): Html {
  const month = sheetMonth()
  const run = sheetRun()
  const sites = textsIn(CO().employees, 'site')
  // The chosen value falls back to '', which is also the value of the first option: with no filter
  // set, “All sites” and “Paid via: all” are selected. Site names pass through typed() because
  // users wrote them.
  const option = (value: string, name: Called, chosen = '') =>
    html`<option value="${value}" ${value === chosen && 'selected'}>${name}</option>`
  const hint = 'Search Here – name, code, site, trade'
  return html`
    <div class="listline">
      ${monthTool('shMonth', month, setSheetMonth)}
      <span class="pill">${run ? RUN_ST[runState(CO(), run)] : 'Not started'}</span>
      <input class="search" type="search" id="sheet-seek" value="${S.shQ}" placeholder="${hint}" aria-label="${hint}" ${onInput(shFilter, 'shQ', VALUE)}>
      ${
        sites.length > 0 &&
        html`<select id="shSite" aria-label="Site" ${onChange(shFilter, 'shSite', VALUE)}>${option('', 'All sites', S.shSite)}${sites.map(site => option(site, typed(site), S.shSite))}</select>`
      }
      <select id="shCh" aria-label="Paid via" ${onChange(shFilter, 'shCh', VALUE)}>
        ${option('', 'Paid via: all', S.shCh)}${Object.entries(CHANNELS).map(([key, { name }]) => option(key, name, S.shCh))}
      </select>
    </div>`
}

/** Amounts that don't say what they add to. */
const QUIET = ['after', 'bal', 'inst']

function drawHidden(): Html | false {
  const hidden = msColsAll(CO(), sheetMonth()).flatMap(column => {
    // Only money columns that are hidden and add to the pay are worth a warning; an empty list
    // makes flatMap skip the rest.
    if (msShown(CO(), column.key) || column.kind !== 'money' || QUIET.includes(column.key)) return []
    // Counts rows that aren't zero, negative ones included: 50, 0 and -25 make 2 staff. A column
    // with none of them is not mentioned.
    const count = shRows().filter(row => num(column.value(row)) !== 0).length
    return count
      ? `${column.name.replace(' (+)', '')} ${plain(CO(), columnSum(column, shRows()))} (${count} staff)`
      : []
  })
  return (
    hidden.length > 0 &&
    html`
      <p class="note" title="${hidden.join(' · ')}"><button class="link" ${onClick(shCols)}>Show them</button>
        Hidden columns with amounts – already included in NET SALARY and totals: ${hidden.join(' · ')}</p>`
  )
}

function drawAlerts(): Html {
  const month = sheetMonth()
  const twice = sameCodes(shRows().map(({ e }) => e))
  // refusal() gives a reason or nothing, so its absence means that the user may give uniforms.
  // Others are spared the list, as its buttons would be of no use to them.
  const mayGive = !refusal({ edit: ['hr', 'payroll'] })
  const due = mayGive ? empsForMonth(CO(), month).filter(employee => uniformDue(CO(), employee, month).due) : []
  // With 13 employees due, the heading says (13), ten get a button, and the title still names all
  // 13.
  const most = 10
  // Before the month is started there is no run that a row could be absent from, so the warning
  // waits for one.
  const left = sheetRun() ? shRows().filter(({ saved }) => !saved) : []
  return html`
    ${left.length > 0 && html`<p class="note warn">Not in this month’s salaries yet: <b>${typed(left.map(({ e }) => e.name).join(', '))}</b>. ${isFinal() ? 'Go back to draft and recalculate to add them.' : 'Recalculate to add them.'}</p>`}
    ${drawHidden()}
    ${twice.size > 0 && html`<p class="note warn">Same code used twice: <b>${typed([...twice].join(', '))}</b> – pink rows. Fix the code or remove the extra employee.</p>`}
    ${
      due.length > 0 &&
      html`
        <p class="note" title="${typed(due.map(({ name }) => name).join(', '))}">Uniform due${due.length > most && ` (${due.length})`}:
          ${due.slice(0, most).map(({ id, code, name }, at) => html`${at > 0 && ', '}<button class="link" ${onClick(uniformGive, id, month)}>${typed(`${code} ${name}`)}</button>`)}</p>`
    }`
}

/** What somebody who knows the sheet on paper would ask. */
function drawHelp(): Html {
  // Leaves out P and the codes marked off; the rest are offered as what can be typed in place of
  // hours.
  const codes = attCodes(CO()).flatMap(({ code, off }) => (off || code === 'P' ? [] : code))
  // Looking at the first day is enough: if it belongs to the previous month, the sentence about
  // the days in front is added, beginning with its number.
  const [first] = msDays(CO(), sheetMonth())
  return html`
    <p class="listfoot muted">
      Day boxes: hours, or ${codes.join(' / ')}.${first?.tail && ` Days ${first.day}–31 in front are the last days of the previous month.`}
      DEDUCTION ADVANCES = advances given this month + old advance recovery · SALARY SETTLEMENT = other deduction ·
      ADVANCE = advance paid now with the salary (added to NET SALARY).
      Overtime is paid as each employee’s window says: by default, overtime hours of hourly staff are working hours × hour rate.
    </p>`
}

/**
 * The key shows a colour once, however many rows have it. A Set compares objects by identity, so
 * this holds as long as colorsOf gives the same object for the same colour. Rows without a colour
 * add nothing.
 */
const drawFoot = (): Html => html`
  ${drawHelp()}
  <div class="listfoot row">
    <span>White cells are typed, grey ones worked out.${isFinal() && ' This month is final: use “Back to draft” to change it.'}</span>
    ${[...new Set(shRows().map(colorOf))].map(found => found && html`<span class="key" style="--c: ${found.color}">${found.says}</span>`)}
    <span class="push">Enter = next row · Shift+Enter = row above · Tab = next cell</span>
  </div>`

export function install() {
  // Each call adds another tab, so install() is meant to run once. acts and draw are functions,
  // and read the month and the run when they are called.
  STAFF_TABS.push({
    key: 'sheet',
    title: 'Salary sheet',
    area: 'payroll',
    order: 20,
    fill: true,
    acts: sheetActs,
    // The order matters: sheet.draw() stands before drawFoot(), so that the key is made from the
    // colours of the rows just drawn.
    draw: tabs => html`
      <section class="card" aria-label="Salary for ${monthText(sheetMonth())}">
        ${tabs}${drawChoice()}${drawAlerts()}${sheet.draw()}${drawFoot()}
      </section>`,
  })
}
