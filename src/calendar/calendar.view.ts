/*
 * Draws the calendar screen: a month of events, a card for the chosen day or the to-do list, and
 * what comes up in the next two weeks. The actions change nothing but the screen state, and the
 * next drawing reads it. The events of the month are fetched once and handed to both the month and
 * the card, while the coming ones are fetched by themselves. Installing adds the screen to the
 * menu and the views, and adds the user's own tasks as one more source of events.
 */
import { STAND_INS } from '../core/access/access'
import { PERM_MODULES } from '../core/access/roles'
import { action, mayClick, onChange, onClick, onDouble } from '../core/ui/actions'
import { monthTool } from '../core/ui/list/days'
import { CO, fdate, KEPT, S } from '../core/ui/state'
import { addDays, dayOfWeek, monthEnd, monthText, today, WEEKDAYS } from '../core/values/dates'
import { type Html, html, typed } from '../core/values/html'
import { groupBy, toggled } from '../core/values/values'
import { NAV, VIEWS } from '../shell/menu/menu.view'
import { calEvents, calendarSources, type ShownEvent } from './events.view'
import { dueTasks, mayRead, openTasks } from './tasks'
import { taskModal, taskRow } from './tasks.view'

declare module '../core/ui/state' {
  interface ScreenState {
    /** The month and the day that the calendar shows. */
    calM?: string
    /**
     * Empty or missing, the card beside the month shows the to-do list instead of a day.
     */
    calDay?: string
    /** The kinds of events that the user doesn't want to see in it. */
    calHide?: readonly string[]
    /** How many rows are drawn beside it. */
    calRows?: number
  }
}

const TODO = 'To-do'

/** Events of a day that are shown in its place, and rows of a card; more are one click away. */
const [IN_DAY, IN_CARD] = [4, 30]

/**
 * The chosen day is dropped, since the card finds its events among those of the month shown.
 */
const calMonth = action('calMonth', { view: 'cal' }, (month: string) => {
  S.calM = month
  S.calDay = undefined
})

/**
 * Called without a day, it goes back to the to-do list. The number of rows starts over, or a long
 * list would leave the next one long too.
 */
const calShow = action('calShow', { view: 'cal' }, (day = '') => {
  S.calDay = day
  S.calRows = undefined
})

const calKind = action('calKind', { view: 'cal' }, (kind: string) => {
  S.calHide = toggled(S.calHide ?? [], kind)
})

/**
 * The first click goes from 30 rows to 130, the next to 230.
 */
const calMore = action('calMore', { view: 'cal' }, () => {
  S.calRows = (S.calRows ?? IN_CARD) + 100
})

/** Only a text where the user may not open what it is about. */
function drawEvent({ kind, color, title, about, on, done }: ShownEvent): Html {
  // The tooltip holds the whole text, as the entry itself may be cut.
  const look = html`class="event${done && ' done'}" dir="auto" style="--c: ${color}" title="${kind}: ${title}${about && typed(` · ${about}`)}"`
  // Each part by itself: where there is no room, the last one is cut, from whatever side people read.
  const told = about?.split(' · ').map(part => html` · <bdi>${typed(part)}</bdi>`)
  return mayClick(on)
    ? html`<button ${look} ${on}>${title}${told}</button>`
    : html`<span ${look}>${title}${told}</span>`
}

/**
 * With 7 events, 4 are drawn and the link says +3 more. A double click opens the task dialog
 * without an id but with this date, which begins a new reminder.
 */
function drawDay(date: string, events: readonly ShownEvent[]): Html {
  const more = events.length - IN_DAY
  return html`
    <td id="cal-${date}" class="${date === today() && 'today'}" ${onDouble(taskModal, '', date)}>
      <b>${Number(date.slice(8))}</b>
      ${events.slice(0, IN_DAY).map(drawEvent)}
      ${more > 0 && html`<button class="link small" ${onClick(calShow, date)}>+${more} more</button>`}
    </td>`
}

function drawMonth(month: string, events: readonly ShownEvent[]): Html {
  // Taken before the hidden kinds are filtered out: otherwise the tick box of a hidden kind would
  // vanish, and nobody could bring it back.
  const kinds = new Map(events.map(({ kind, color }) => [kind, color]))
  const byDay = groupBy(
    events.filter(({ kind }) => !S.calHide?.includes(kind)),
    ({ date }) => date,
  )
  // Back to the start of the week: a month whose first has weekday number 3 begins its table three
  // days earlier.
  const first = addDays(`${month}-01`, -dayOfWeek(`${month}-01`))
  // Six weeks are the most a month can touch: 6 days before the first and 31 days make 37 cells,
  // more than five rows hold. Weeks that begin after the month's end are dropped. Dates compare
  // correctly as text, because year, month and day stand in that order.
  const weeks = Array.from({ length: 6 }, (_, week) => addDays(first, 7 * week)).filter(day => day <= monthEnd(month))
  // Days of the neighbouring months stay blank, since their events weren't fetched.
  const drawCell = (date: string) => (date.startsWith(month) ? drawDay(date, byDay.get(date) ?? []) : html`<td></td>`)
  return html`
    <section class="card month" aria-label="${monthText(month)}">
      <div class="listline">
        <span class="row near">${monthTool('cal-month', month, calMonth)}</span>
        <button class="btn" ${onClick(calMonth, today().slice(0, 7))}>Today</button>
        <span class="row push">${[...kinds].map(
          ([kind, color]) => html`
            <label class="tick">
              <input type="checkbox" id="cal-${kind.replaceAll(' ', '-')}" ${!S.calHide?.includes(kind) && 'checked'} ${onChange(calKind, kind)}>
              <span class="kind" style="--c: ${color}">${kind}</span>
            </label>`,
        )}</span>
      </div>
      <table>
        <thead><tr>${WEEKDAYS.map(day => html`<th>${day.slice(0, 3)}</th>`)}</tr></thead>
        <tbody>${weeks.map(day => html`<tr>${[0, 1, 2, 3, 4, 5, 6].map(at => drawCell(addDays(day, at)))}</tr>`)}</tbody>
      </table>
      <p class="listfoot">Double-click a day to add a reminder. Click any entry to open it.</p>
    </section>`
}

/**
 * Used for tasks as well as events, so the number of rows is shared by both lists. Of 45 rows, 30
 * are drawn at first and the button offers the other 15.
 */
function drawRows<Row>(rows: readonly Row[], draw: (row: Row) => Html, none: string): Html {
  const drawn = S.calRows ?? IN_CARD
  return html`
    ${rows.length ? html`<ul class="rows low">${rows.slice(0, drawn).map(draw)}</ul>` : html`<p class="empty">${none}</p>`}
    ${rows.length > drawn && html`<button class="btn low" ${onClick(calMore)}>Show more (${rows.length - drawn})</button>`}`
}

const drawListed = (event: ShownEvent) =>
  html`<li><span>${drawEvent(event)}</span><small class="muted">${event.kind}</small></li>`

/** What there is to do, or all that is due on the day that the user chose. */
function drawChosen(events: readonly ShownEvent[]): Html {
  // These events are not filtered by kind, so a day opened here also lists what is hidden in the
  // month.
  const day = S.calDay
  const found = events.filter(({ date }) => date === day)
  return html`
    <section class="card" id="cal-side">
      <header>
        <h2>${day ? fdate(day) : 'To-do list'}</h2>
        ${day && html`<button class="btn quiet icon push" aria-label="Back to the to-do list" ${onClick(calShow)}>✕</button>`}
      </header>
      <div class="in">
        ${day ? drawRows(found, drawListed, 'Nothing due') : drawRows(openTasks(CO()), taskRow, 'Nothing to do 🎉')}
      </div>
    </section>`
}

/**
 * Days to look ahead, and the most events listed from them.
 */
const [AHEAD, MOST_AHEAD] = [14, 12]

function drawComing(): Html {
  // Counted from today, whatever month is shown and whatever kinds are hidden: on the 10th it
  // reaches to the 24th. To-dos and finished events are left out.
  const coming = calEvents(today(), addDays(today(), AHEAD)).filter(({ kind, done }) => kind !== TODO && !done)
  return html`
    <section class="card">
      <header><h2>Coming up · next ${AHEAD} days</h2></header>
      <div class="in">
        ${
          coming.length
            ? html`<ul class="rows low">${coming.slice(0, MOST_AHEAD).map(event => html`<li><bdi class="muted">${fdate(event.date)}</bdi><span>${drawEvent(event)}</span></li>`)}</ul>`
            : html`<p class="empty">Nothing due</p>`
        }
      </div>
    </section>`
}

export function install() {
  // Whoever works with the program has something to do.
  STAND_INS.cal = PERM_MODULES.map(({ key }) => key)
  KEPT.push('calHide')
  NAV.push({
    k: 'cal',
    n: 'Calendar & to-do',
    ic: '▣',
    c: '#0f766e',
    sub: 'Due invoices, bills, cheques, expiries, salaries and your own reminders on one calendar',
    f: 'tasks',
    // Tasks that name no day are not counted.
    count: () => dueTasks(CO(), today()).filter(({ due }) => due).length,
    counted: 'reminders due',
  })
  VIEWS.cal = () => {
    // Until a month is chosen, the current one is shown, so it moves on with the date.
    const month = S.calM || today().slice(0, 7)
    const events = calEvents(`${month}-01`, monthEnd(month))
    return {
      acts: [{ label: '+ Reminder / to-do', look: 'pri', on: onClick(taskModal) }],
      html: html`<div class="cards">${drawMonth(month, events)}${drawChosen(events)}${drawComing()}</div>`,
    }
  }
  // Tasks go the same way as other events, so they get a tick box and count towards the four
  // places of a day.
  calendarSources.push({
    kind: TODO,
    color: '#0f766e',
    of: 'cal',
    // Both ends are included. A task without a day drops out by itself, because an empty text
    // sorts before a date. Tasks that the user may not read are left out here too.
    events: (from, to) =>
      CO()
        .tasks.filter(task => task.due >= from && task.due <= to && mayRead(task))
        .map(({ id, title, due, time, done }) => ({
          date: due,
          title: typed([title, time].filter(Boolean).join(' · ')),
          on: onClick(taskModal, id),
          done,
        })),
  })
}
