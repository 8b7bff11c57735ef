/*
 * Draws the page that sets the movement of ledgers in two periods side by side and opens a ledger
 * to show the entries behind it. The chosen periods and the open ledger live in the shared screen
 * state S; the form and the action change them, and drawing reads them again. The figures come
 * from fluxRows and fluxWhy. install adds the page and its tab on the home of the reports, both
 * under the same condition.
 */
import { calledLedger, GRP } from '../../books/ledgers'
import { plain, qfmt } from '../../core/money/money'
import { action, onClick, ROW } from '../../core/ui/actions'
import { storedForm } from '../../core/ui/forms/form'
import { isNarrow } from '../../core/ui/list/table'
import { CO, fdate, S } from '../../core/ui/state'
import { addDays, monthStart, today } from '../../core/values/dates'
import { type Html, html } from '../../core/values/html'
import type { Period } from '../../core/values/periods'
import { type Figure, num } from '../../core/values/values'
import { VIEW_PARENT, VIEWS } from '../../shell/menu/menu.view'
import { hasReport } from '../reports'
import { homeTab } from '../reports.view'
import { type FluxRow, fluxRows, fluxWhy } from './changes'

/**
 * The first period runs from a1 to b1 and the second from a2 to b2, both ends included.
 */
interface FluxChoice {
  a1: string
  b1: string
  a2: string
  b2: string
  min: Figure
}

declare module '../../core/ui/state' {
  interface ScreenState {
    /** Two periods, and the smallest change that is told. */
    fluxQ?: FluxChoice
    /** The ledger whose entries are shown. */
    fluxOpen?: string
  }
}

/**
 * Rows come sorted by the size of their change, so those beyond this number are the smallest.
 */
const MOST = 80

/** The month before, and this one so far. */
function chosen(): FluxChoice {
  // On 2026-03-15 this gives 1 to 28 February against 1 to 15 March. The defaults follow the
  // calendar until something is chosen.
  const start = monthStart(today())
  const last = addDays(start, -1)
  return S.fluxQ ?? { a1: monthStart(last), b1: last, a2: start, b2: today(), min: '' }
}

const drawChoice = storedForm<FluxChoice>(
  'flux',
  [
    { key: 'a1', label: 'Period 1 from', kind: 'date' },
    { key: 'b1', label: 'to', kind: 'date' },
    { key: 'a2', label: 'Period 2 from', kind: 'date' },
    { key: 'b2', label: 'to', kind: 'date' },
    { key: 'min', label: 'Only changes over', kind: 'money' },
  ],
  chosen,
  changes => {
    // The first change stores the other defaults along with it; from then on the dates no longer
    // move with the day.
    S.fluxQ = { ...chosen(), ...changes }
  },
)

const fluxOpen = action('fluxOpen', { view: 'rep' }, (id: string) => {
  // A second click on the same ledger closes it. With a single id kept, opening one ledger closes
  // the other.
  S.fluxOpen = S.fluxOpen === id ? undefined : id
})

const drawEntries = (title: string, ledger: string, period: Period): Html => {
  // fluxWhy gives five entries at most, so they needn't add up to the movement in the row.
  const entries = fluxWhy(CO(), ledger, period)
  return html`
    <dt>${title}</dt>
    <dd>${
      entries.length
        ? entries.map(
            ({ date, ref, narr, amount }) =>
              html`<div class="row">${fdate(date)} · ${ref} · <span dir="auto">${narr.slice(0, 60)}</span> <b class="push">${plain(CO(), amount)}</b></div>`,
          )
        : 'none'
    }</dd>`
}

function drawRow({ k, name, group, p, c, ch, pct }: FluxRow): Html {
  // Takes the periods from the same place as draw does, so the entries shown belong to the figures
  // in the row.
  const { a1, b1, a2, b2 } = chosen()
  const isOpen = S.fluxOpen === k
  // A ledger that didn't move in period 1 has no percentage and is called new. The entries go into
  // a second table row with an id of its own, as wide as all five columns.
  return html`
    <tr id="flux-${k}" data-rid="${k}">
      <td dir="auto">
        <button class="link" aria-expanded="${String(isOpen)}" ${onClick(fluxOpen, ROW)}>${calledLedger(CO(), name)}</button>
        ${!isNarrow() && html`<span class="muted small">${GRP.get(group)?.n}</span>`}
      </td>
      <td class="n">${plain(CO(), p)}</td>
      <td class="n">${plain(CO(), c)}</td>
      <td class="n ${ch < 0 && 'bad'}"><b>${plain(CO(), ch)}</b></td>
      <td class="n">${pct === undefined ? 'new' : `${Math.round(pct)}%`}</td>
    </tr>
    ${
      isOpen &&
      html`
      <tr id="flux-${k}-why"><td colspan="5"><dl class="details">
        ${drawEntries('Biggest entries in period 2', k, { from: a2, to: b2 })}
        ${drawEntries('Period 1', k, { from: a1, to: b1 })}
      </dl></td></tr>`
    }`
}

function draw(): Html {
  const { a1, b1, a2, b2, min } = chosen()
  // Worked out anew at each drawing, and in full, because the line below the table tells how many
  // changes there are altogether.
  const rows = fluxRows(CO(), { from: a1, to: b1 }, { from: a2, to: b2 }, num(min))
  return html`
    <section class="card" id="flux">
      <header><h2>Why balances changed</h2></header>
      <div class="in stack">
        <p class="muted">Movement of every account in two periods side by side, biggest change first. Open a line to see the entries that made the difference.</p>
        ${drawChoice()}
      </div>
      <div class="tbl">
        <table>
          <thead><tr><th>Account</th><th class="n">Period 1</th><th class="n">Period 2</th><th class="n">Change</th><th class="n">%</th></tr></thead>
          <tbody>${rows.slice(0, MOST).map(drawRow)}</tbody>
        </table>
        ${!rows.length && html`<p class="empty">No changes</p>`}
      </div>
      ${rows.length > MOST && html`<p class="listfoot">Showing the first ${MOST} of ${qfmt(CO(), rows.length)}</p>`}
    </section>`
}

export function install() {
  VIEW_PARENT.flux = 'rep'
  // It tells what people were paid, as the trial balance does.
  const when = () => hasReport(CO(), 'tb')
  // The condition is asked here as well as for the tab, since the view can be reached by its name
  // without the tab. It is a function so that it goes by the company and rights of the moment, and
  // draw isn't called at all where it fails.
  VIEWS.flux = () => ({ html: html`${when() && draw()}` })
  homeTab({ key: 'flux', title: 'Balance changes', view: 'flux', when })
}
