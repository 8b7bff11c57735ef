import { plain } from '../core/money/money'
import { cancelButton, openModal } from '../core/ui/dialogs'
import { CO } from '../core/ui/state'
import { today } from '../core/values/dates'
import { type Html, html } from '../core/values/html'

/** A month of a schedule: amounts as numbers, all else as texts. */
export interface ScheduleRow {
  /** Until then it isn't booked. */
  date: string
  cells: readonly (string | number)[]
}

const drawRow = ({ date, cells }: ScheduleRow) => html`
  <tr class="${date > today() && 'muted'}">
    ${cells.map(cell => (typeof cell === 'number' ? html`<td class="n">${plain(CO(), cell)}</td>` : html`<td>${cell}</td>`))}
  </tr>`

/** What becomes of something month by month. What is still to come steps back. */
export function drawSchedule(heads: readonly string[], rows: readonly ScheduleRow[]): Html {
  const isFigure = (at: number) => typeof rows[0]?.cells[at] === 'number'
  return html`
    <div class="tbl">
      <table>
        <thead><tr>${heads.map((head, at) => html`<th class="${isFigure(at) && 'n'}">${head}</th>`)}</tr></thead>
        <tbody>${rows.map(drawRow)}</tbody>
      </table>
    </div>`
}

/** Shows it in a dialog, drawn anew with the data. */
export const showSchedule = (title: string, body: () => Html) =>
  openModal(title, body, { wide: true, nofocus: true, footer: () => cancelButton('Close') })
