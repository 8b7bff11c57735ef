/*
 * Draws the jobs of one day as a table, with a row for what nobody has taken and one for each
 * technician shown, and lets a job be moved between rows. The day's jobs are grouped by technician
 * once, and the groups are handed down to rows and then cards. The chosen day and the number shown
 * live in the screen state `S`, which the actions change and the next drawing reads. A move is
 * saved on the job itself, so the board keeps no copy of who does what.
 */
import { refusal } from '../core/access/access'
import { qfmt } from '../core/money/money'
import { action, onClick, onMove, PLACE, ROW } from '../core/ui/actions'
import { dayField } from '../core/ui/forms/day'
import { CO, fdate, S } from '../core/ui/state'
import { addDays, today } from '../core/values/dates'
import { type Html, html, typed } from '../core/values/html'
import { groupBy, r2 } from '../core/values/values'
import { customerName, EDIT, sjOpen, sjPill } from './job.view'
import { isOpen, jobSave, jobStatus, jobsOn, minutesOf, type ServiceJob, technicians } from './jobs'
import { jobs } from './jobs.view'

declare module '../core/ui/state' {
  interface ScreenState {
    /** The day of the dispatch board, and how many of its rows and jobs are shown. */
    sbD?: string
    /**
     * One limit for both the technicians listed and the cards within a row; undefined stands for
     * `MORE`.
     */
    sbRows?: number
  }
}

const MORE = 50
/** Minutes that somebody works on a day. */
const DAY = 8 * 60

/**
 * A cleared day field gives an empty day, which falls back to today. The limit is dropped so that
 * another day starts short again.
 */
const setDay = action('sbDay', {}, (day: string) => {
  S.sbD = day || today()
  S.sbRows = undefined
})

/**
 * Goes from 50 to 100, then 150.
 */
const showMore = action('sbMore', {}, () => {
  S.sbRows = (S.sbRows ?? MORE) + MORE
})

/**
 * Passes the id and the technician alone, so the job's other fields aren't part of the change. The
 * unassigned row has an empty place, which takes the job from whoever had it.
 */
const sjMove = action('sjMove', EDIT, (id: string, tech: string) => void jobSave(CO(), { id, tech }))

function drawCard(job: ServiceJob): Html {
  const { id, time, number } = job
  // A closed job, or a user whom `EDIT` is refused, still gets a card that opens the job, but one
  // that can't be moved.
  const moves = isOpen(job) && !refusal(EDIT) && html`draggable="true" ${onMove(sjMove, ROW, PLACE)}`
  return html`
    <button id="sb-${id}" class="btn" data-rid="${id}" ${onClick(sjOpen, id)} ${moves}>${time || '--:--'} ${number} · <bdi>${typed(customerName(job))}</bdi> ${sjPill(jobStatus(CO(), job))}</button>`
}

/** What nobody has taken yet may be much: it stands side by side. */
function drawRow(id: string, name: string, jobs: readonly ServiceJob[], most: number): Html {
  // Adds up the whole group, also the cards cut off below, so the hours stay right. 510 minutes
  // show as 8.5 h and are marked; exactly 480 aren't, nor is the unassigned row, however long.
  const minutes = jobs.reduce((sum, job) => sum + minutesOf(job), 0)
  return html`
    <tr id="sb-row${id}" data-place="${id}">
      <td dir="auto">${id ? typed(name) : name}</td>
      <td>${jobs.length ? html`<div class="${!id && 'row'}">${jobs.slice(0, most).map(drawCard)}</div>` : html`<span class="muted small">${id ? 'free' : '–'}</span>`}</td>
      <td class="n ${id && minutes > DAY && 'bad'}">${qfmt(CO(), r2(minutes / 60))} h</td>
    </tr>`
}

function drawDay(day: string): Html {
  const found = jobsOn(CO(), day)
  const people = technicians(CO())
  const ids = new Set(people.map(({ id }) => id))
  // Whoever left does nothing any more.
  const byTech = groupBy(found, ({ tech }) => (ids.has(tech) ? tech : ''))
  const most = S.sbRows ?? MORE
  // Someone with jobs is listed even past the limit, as his work would otherwise vanish from the
  // board. Those without jobs wait for "Show more".
  const shown = people.filter(({ id }, at) => at < most || byTech.has(id))
  // Either kind of cut counts: a technician left out, or a group with more jobs than the limit,
  // the unassigned one included.
  const isCut = shown.length < people.length || [...byTech.values()].some(({ length }) => length > most)
  return html`
    <div class="tbl">
      <table>
        <thead><tr><th>Technician</th><th>Jobs on ${fdate(day)}</th><th class="n">Booked</th></tr></thead>
        <tbody class="board">
          ${drawRow('', 'Not assigned', byTech.get('') ?? [], most)}
          ${shown.map(({ id, name }) => drawRow(id, name, byTech.get(id) ?? [], most))}
        </tbody>
      </table>
    </div>
    <div class="listfoot row">
      <span>${people.length ? 'Drag a job to whoever should do it. With the keys, Shift and ↑ or ↓ moves it.' : 'Jobs are given to your employees: add them in HR Management.'}</span>
      ${isCut && html`<button class="btn low push" ${onClick(showMore)}>Show more</button>`}
    </div>`
}

export const board = {
  draw(head: Html) {
    // Until a day is picked this is worked out at each drawing, so the board moves on with the
    // date.
    const day = S.sbD ?? today()
    return html`
      <section class="card" aria-label="Dispatch board">
        ${head}
        <div class="listline">
          <button class="btn icon" aria-label="Day before" ${onClick(setDay, addDays(day, -1))}>‹</button>
          ${dayField(setDay, [], html`aria-label="Day"`)('sbD', day)}
          <button class="btn icon" aria-label="Next day" ${onClick(setDay, addDays(day, 1))}>›</button>
        </div>
        ${drawDay(day)}
      </section>`
  },
  add: jobs.add,
}
