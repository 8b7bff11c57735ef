/*
 * Draws the tab where months are closed and reopened, with its dialog, the checklist and the close
 * log. A click on a month opens the dialog, which runs the checks, collects the answers and hands
 * them to closeMonth; reopening asks for a reason and hands it to askToReopen. The dialog's month
 * is kept in one variable that has to be set before anything of the dialog is drawn. What the
 * buttons hide or disable is a help to the user: the functions they call check again and refuse by
 * throwing.
 */
import { isAdmin } from '../../core/access/access'
import { shortFor } from '../../core/language/language'
import { action, onClick } from '../../core/ui/actions'
import { askText, cancelButton, closeModal, openModal, toast } from '../../core/ui/dialogs'
import { form, storedForm } from '../../core/ui/forms/form'
import { typedNames } from '../../core/ui/forms/options'
import { CO, counted, fdate, ftime, money, S, SET } from '../../core/ui/state'
import { addDays, addMonths, monthEnd, monthStart, monthText, today, ymd } from '../../core/values/dates'
import { type Html, html, typed } from '../../core/values/html'
import { fyRange } from '../../core/values/periods'
import { monthsIn } from '../../reports/periods'
import { go, mayOpen } from '../../shell/menu/menu.view'
import { BOOK_TABS, goToBooks, inCard } from '../accounting/books.view'
import { calledLedger } from '../ledgers'
import { type CloseCheck, closeChecks } from './checks'
import {
  ADMIN_ITEMS,
  askToReopen,
  CLOSING,
  type CloseAnswers,
  type CloseLogEntry,
  closeDrift,
  closeMonth,
  mayAskToReopen,
  setCloseItems,
  warningsIn,
} from './closing'

/** Where the user mends what a check has found, by the check's key. */
export const closeFixes: Record<string, { view: string; open?: (month: string) => unknown }> = {
  approvals: { view: 'appr' },
  recon: { view: 'books', open: () => goToBooks('recon') },
  recurring: { view: 'sales' },
  payroll: { view: 'hr' },
  stock: { view: 'stock' },
}

/**
 * The mark is hidden from screen readers, which get the third text instead, so neither colour nor
 * sign is the sole clue. The type demands a row for each level that a check can have.
 */
const MARKS: Record<CloseCheck['lvl'], [mark: string, colour: string, said: string]> = {
  ok: ['✓', '#15803d', 'Fine'],
  warn: ['!', '#b45309', 'Warning'],
  fail: ['✕', '#e11d48', 'To be mended'],
  info: ['i', '#2563eb', 'For information'],
}

/** The month that the dialog is about. */
let closing = ''

/**
 * Has the shape that closeMonth takes, so what is read from it goes there unchanged.
 */
const answers = form<CloseAnswers>('closing', [
  {
    key: 'ticked',
    label: 'Your checklist',
    kind: 'ticks',
    // A function, so that the dialog offers the checklist as it is now and not as it was when the
    // program loaded.
    options: () => typedNames(SET().closeItems),
    // With an empty checklist closeMonth has no item to miss, so there is nothing to ask.
    when: () => SET().closeItems.length > 0,
  },
  {
    key: 'reviewed',
    label: () => `I reviewed the ${warningsIn(closeChecks(CO(), closing)).length} warning(s)`,
    kind: 'checkbox',
    width: 'full',
    // The same condition under which closeMonth insists on the review. If the two differed, the
    // user could be refused for a box that he never saw.
    when: () => warningsIn(closeChecks(CO(), closing)).length > 0,
  },
  { key: 'note', label: 'Note (optional)', width: 'full' },
])

/**
 * Leads from a finding to the place where it can be mended.
 */
const openFix = action('closeFix', {}, (key: string) => {
  const fix = closeFixes[key]
  // Asked again on the click, though the button is drawn just for views that the user may open.
  if (!fix || !mayOpen(fix.view)) return
  closeModal()
  // The dialog is gone by now, but the variable still holds its month, so a fix can open its view
  // for that month.
  if (fix.open) fix.open(closing)
  else go(fix.view)
})

/**
 * The position in the list gives the row its id. A finding that is fine gets no button, nor does
 * one without a known place to mend it.
 */
function drawCheck({ key, lvl, t, n }: CloseCheck & { key: string }, at: number) {
  const [mark, colour, said] = MARKS[lvl]
  const fix = closeFixes[key]
  return html`
    <li id="closing-check${at}">
      <span class="mark" style="--c: ${colour}"><span class="said">${said}</span><b aria-hidden="true">${mark}</b></span>
      <span><b>${t}</b>${n && html`<br><small class="muted" title="${n}">${n}</small>`}</span>
      ${lvl !== 'ok' && fix && mayOpen(fix.view) && html`<button class="btn" ${onClick(openFix, key)}>${shortFor('Open', 'Open it')}</button>`}
    </li>`
}

/**
 * Runs the checks anew on each drawing, so the list shows what is booked at that moment.
 */
const drawClosing = () => html`
  <p>After closing, nobody can add, change or delete entries dated up to ${fdate(monthEnd(closing))} unless the period is reopened.</p>
  <ul class="rows">${closeChecks(CO(), closing).map(drawCheck)}</ul>
  ${answers.draw()}`

/**
 * The order matters: when closeMonth refuses, it throws, and the dialog stays open with the
 * answers in it instead of reporting a success.
 */
const close = action('closeMonth', CLOSING, (month: string) => {
  closeMonth(CO(), month, answers.read())
  closeModal()
  toast(`${monthText(month)} closed – entries up to ${fdate(monthEnd(month))} are locked`, 'ok')
})

function drawClosingButtons() {
  // Failed checks alone disable the button. Unreviewed warnings or missing ticks leave it usable,
  // and closeMonth then says what is still to be done.
  const failed = closeChecks(CO(), closing).some(({ lvl }) => lvl === 'fail')
  return html`
    ${cancelButton()}
    <button class="btn pri" ${failed && html`disabled title="Fix the red items first"`} ${onClick(close, closing)}>Close ${monthText(closing)}</button>`
}

/**
 * The month is set first because text, form and buttons read it while they are drawn. The answers
 * start empty, so ticks made for one month don't count for the next.
 */
const closeModal2 = action('closeModal2', CLOSING, (month: string) => {
  closing = month
  answers.start({ reviewed: false, ticked: [], note: '' })
  openModal(`Close ${monthText(month)}`, drawClosing, { footer: drawClosingButtons, wide: true, nofocus: true })
})

/** The last day of the financial year before this one. */
const lastYearEnd = () => addDays(fyRange(CO()).from, -1)

/** Closes the last month of the year, and with it all before. */
export const yearEndModal = action('yearEndModal', CLOSING, () => {
  // For a year that began on 2024-04-01 this is 2024-03-31, and the month to be closed is 2024-03.
  const end = lastYearEnd()
  // Dates as text in the order year, month, day compare correctly, and the empty text of books
  // never closed comes before all of them.
  if (CO().settings.closedTo >= end) toast(`The year to ${fdate(end)} is already closed`, 'ok')
  else closeModal2(end.slice(0, 7))
})

/**
 * Needs the view alone and not the right to close, since a rule may let others ask. askToReopen
 * decides whether the month opens at once or the request waits for approval, and its answer tells
 * the user which.
 */
const reopen = action('reopenGo', { view: 'books' }, (month: string, reason: string) =>
  toast(askToReopen(CO(), month, reason), 'ok'),
)

const reopenAsk = action('reopenAsk', { view: 'books' }, (month: string) => {
  const { closedTo } = CO().settings
  // Warns of later months that open too. With books closed to the end of June, reopening April
  // mentions them; reopening June itself doesn't.
  const more = monthEnd(month) < closedTo && ` and every later closed month (up to ${fdate(closedTo)})`
  askText(`Reopen ${monthText(month)}`, 'Reason (required)', 'Reopen', {
    about: html`<p>Reopening unlocks ${monthText(month)}${more}. Say why – it is kept in the close log.</p>`,
    act: reason => reopen(month, reason),
  })
})

declare module '../../core/ui/state' {
  interface ScreenState {
    /** The checklist as it was typed, until it is saved. */
    closeItems?: string[]
  }
}

/**
 * Shows the draft if there is one, else a copy of the saved list, so that typing can't alter the
 * settings before they are saved.
 */
const items = storedForm<{ items: string[] }>(
  'closeItems',
  [{ key: 'items', label: 'Your checklist items (one per line)', kind: 'list', width: 'full' }],
  () => ({ items: S.closeItems ?? [...SET().closeItems] }),
  ({ items }) => {
    S.closeItems = items
  },
)

/**
 * Without a draft the present list is saved again. The draft goes after the saving: a refusal
 * keeps what was typed, and a success lets the form show the stored list, trimmed and without
 * blank lines.
 */
const saveItems = action('closeItemsSave', { admin: ADMIN_ITEMS }, () => {
  setCloseItems(CO(), S.closeItems ?? SET().closeItems)
  delete S.closeItems
  toast('Checklist saved', 'ok')
})

const reviewed = ({ warns }: CloseLogEntry) => (warns?.length ? ` (${counted(warns.length, 'warning')} reviewed)` : '')

function drawMonth(month: string) {
  const end = monthEnd(month)
  // Taken from the settings and not from the log, because a month can be closed along with a later
  // one and have no entry itself.
  const isClosed = end <= CO().settings.closedTo
  // The last such entry, as a month may have been closed, reopened and closed again. Where there
  // is none, the cell stays empty.
  const own = isClosed && CO().closeLog.findLast(({ act, ym }) => act === 'close' && ym === month)
  // A month still runs on its last day, as closeMonth sees it too: June is running on the 30th and
  // can be closed from 1 July.
  const state = isClosed ? 'closed' : end >= today() ? 'running' : 'open'
  return html`
    <tr id="close-${month}">
      <td>${monthText(month)}</td>
      <td class="${isClosed ? 'good' : 'muted'}">${state}</td>
      <td>${own && html`${own.by && html`${typed(own.by)} · `}${fdate(ymd(new Date(own.at)))}${reviewed(own)}`}</td>
      <td class="rowacts">
        ${isClosed && mayAskToReopen(CO()) && html`<button class="btn low" ${onClick(reopenAsk, month)}>Reopen</button>`}
        ${state === 'open' && html`<button class="btn low" ${onClick(closeModal2, month)}>Check &amp; close</button>`}
      </td>
    </tr>`
}

/**
 * A reopening brings a reason, a closing perhaps a note and warnings. Splitting with the dash in
 * brackets keeps the dash as a piece of its own: "A – B" becomes "A", " – " and "B". Inside that
 * step "at" is the position in the list, not the time of the entry.
 */
function drawEntry({ id, at, act, ym, by, reason, note, warns = [] }: CloseLogEntry) {
  const given = typed(reason || note)
  // Stands between the text and the warnings, so it is left out when either is missing.
  const dot = String(given) && warns.length > 0 && ' · '
  // Each of them tells what was checked, and what that found.
  const warnings = warns.map((warning, at) => [at > 0 && ', ', ...warning.split(/( – )/)])
  return html`
    <tr id="${id}">
      <td>${ftime(at)}</td>
      <td>${act === 'close' ? 'Closed' : 'Reopened'} ${monthText(ym)}</td>
      <td dir="auto">${typed(by)}</td>
      <td dir="auto" title="${given}${dot}${warns.join(', ')}">${given}${dot}${warns.length > 0 && html`warnings: ${warnings}`}</td>
    </tr>`
}

function drawDrift(): Html | false {
  const drift = closeDrift(CO())
  if (!drift.length) return html`<p class="good">✓ Closed periods are unchanged since closing.</p>`
  // Names eight ledgers at most, to keep the note short when much has changed.
  return html`
    <div class="note warn">
      <p>Warning: figures of the closed period changed after closing (for example an old device synced). Check these ledgers:</p>
      ${drift.slice(0, 8).map(({ name, was, now }) => html`<p>${calledLedger(CO(), name)}: ${money(was)} → ${money(now)}</p>`)}
    </div>`
}

function drawClose(tabs: Html) {
  const { closedTo } = CO().settings
  const year = fyRange(CO())
  // Names the year end that is due next. In a year from 2024-04-01 to 2025-03-31, books closed to
  // 2023-12-31 give 2024-03-31, and books closed to 2024-03-31 give 2025-03-31.
  const yearEnd = closedTo < lastYearEnd() ? lastYearEnd() : year.to
  // From twelve months before this financial year up to now, newest first, so last year's months
  // can still be closed or reopened here.
  const months = monthsIn({ from: addMonths(monthStart(year.from), -12), to: today() }).reverse()
  // The slice is a copy, so reversing it leaves the log itself in its order, on which the search
  // for the last entry relies.
  const log = CO().closeLog.slice(-50).reverse()
  return inCard(
    tabs,
    html`
      <section class="topic">
        <div>
          <h2>Period close</h2>
          <p class="muted">
            Close each month after it ends: the checks below run first, then every entry up to that month end is locked
            for all users.
          </p>
          <p><b>${closedTo ? `Closed up to ${fdate(closedTo)}.` : 'No month closed yet.'}</b></p>
          ${closedTo && drawDrift()}
        </div>
        <div class="stack"><div class="tbl"><table>
          <thead><tr><th>Month</th><th>State</th><th>Closed by</th><th><span class="said">Actions</span></th></tr></thead>
          <tbody>${months.map(drawMonth)}</tbody>
        </table></div></div>
      </section>
      ${
        isAdmin() &&
        html`
          <section class="topic">
            <div>${items()}</div>
            <button class="btn" ${onClick(saveItems)}>Save checklist</button>
          </section>`
      }
      <section class="topic">
        <h2>Close log</h2>
        ${
          log.length
            ? html`<div class="stack"><div class="tbl"><table><tbody>${log.map(drawEntry)}</tbody></table></div></div>`
            : html`<p class="muted">Nothing yet.</p>`
        }
      </section>
      <section class="topic">
        <div>
          <p class="muted">
            Year end: close the last month of your financial year (${fdate(yearEnd)}). Balances carry forward automatically
            – nothing is deleted. The company server does not enforce the lock; every device checks it.
          </p>
        </div>
        <button class="btn" ${onClick(yearEndModal)}>Year-end close…</button>
      </section>`,
  )
}

/**
 * To be called once, since a second call would add the tab twice.
 */
export function install() {
  BOOK_TABS.push({ key: 'close', title: 'Period close', draw: drawClose })
}
