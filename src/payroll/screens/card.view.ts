/*
 * Draws the employee card, a dialog with status, attendance of a month, latest ledger lines and
 * uniforms, whose buttons lead on to other dialogs. The month on show is shared screen state: the
 * arrows move it, and the day strip, the figures, the uniform line and the added buttons read it.
 * Body and footer are passed as functions that look the employee up again, so a redraw shows what
 * is stored by then. The ledger, what is owed and the advance button depend on canPay.
 */
import { drawParticulars } from '../../books/accounting/ledger.view'
import { ledgerRows } from '../../books/statements'
import { shortFor } from '../../core/language/language'
import { plain, qfmt } from '../../core/money/money'
import type { Employee } from '../../core/staff'
import { action, onClick } from '../../core/ui/actions'
import { cancelButton, closeAllModals, openModal } from '../../core/ui/dialogs'
import { CO, fdate, S } from '../../core/ui/state'
import { addMonths, monthText, p2, stepMonth, today } from '../../core/values/dates'
import { type Html, html, typed } from '../../core/values/html'
import { onReport } from '../../shell/reportlinks.view'
import { attCode } from '../attendance/codes'
import { monthDays, tsRec } from '../attendance/days'
import { attSummary } from '../attendance/summary'
import { canPay, employeeOf } from '../employees'
import { uniformDue } from '../pay/uniforms'
import { statusClr, statusTxt } from '../status'
import { employeeDialog } from './employee.view'
import { drawOwed, empTxModal } from './entry.view'
import { uniformGive } from './uniform.view'

declare module '../../core/ui/state' {
  interface ScreenState {
    /** The month of the employee card. */
    ecM?: string
  }
}

/**
 * The current month stands in while none has been chosen, as is the case right after the card
 * opens.
 */
const shown = () => S.ecM || today().slice(0, 7)

const cardMonth = action('cardMonth', {}, (step: 1 | -1) => {
  S.ecM = stepMonth(shown(), step)
})

export const drawStatus = (employee: Employee): Html =>
  html`<span class="pill" style="--c: ${statusClr(employee)}">${statusTxt(employee)}</span>`

/** The days of a month as a strip: hours, or the code. */
function drawDays({ id }: Employee, month: string): Html {
  // Without a timesheet the strip still has all days of the month, but empty. Days are keyed by
  // two digits, so the first is '01'. A day shows its hours and overtime added up, 8 and 2 as 10;
  // if that sum is 0 it shows the code instead.
  const { days = {} } = tsRec(CO(), id, month) ?? {}
  return html`
    <ol class="daystrip">
      ${Array.from({ length: monthDays(month) }, (_, at) => {
        const key = p2(at + 1)
        const day = days[key]
        const hours = day && Number(day.h) + Number(day.ot)
        return html`
          <li title="${fdate(`${month}-${key}`)}" style="--c: ${day?.s ? attCode(CO(), day.s)?.color : 'transparent'}">
            <small>${at + 1}</small> ${day && (hours ? qfmt(CO(), hours) : day.s)}
          </li>`
      })}
    </ol>`
}

/** The last lines of what he earned and was paid. */
const MOST = 14

function drawLedger({ id }: Employee): Html {
  // Starts twelve months back and is open towards the future, so entries dated ahead count among
  // the last ones too.
  const rows = ledgerRows(CO(), `E:${id}`, addMonths(today(), -12), '9999-12-31').slice(-MOST)
  // The sign of the balance is turned round for this table. Taking it from 0 instead of negating
  // it keeps a zero balance from becoming −0.
  return html`
    <h3>Ledger (last entries)</h3>
    <div class="tbl"><table>
      <thead><tr><th>Date</th><th>Type</th><th>Details</th><th class="n">Earned</th><th class="n">Paid / deducted</th><th class="n">Balance</th></tr></thead>
      <tbody>${rows.map(row => {
        const { date, type, particulars, dr, cr, balance } = row
        return html`
          <tr>
            <td>${fdate(date)}</td><td>${type}</td><td class="rest" dir="auto" title="${typed(particulars)}">${drawParticulars(row)}</td>
            <td class="n">${cr !== 0 && plain(CO(), cr)}</td><td class="n">${dr !== 0 && plain(CO(), dr)}</td><td class="n">${plain(CO(), 0 - balance)}</td>
          </tr>`
      })}</tbody>
    </table></div>`
}

function drawCard(employee: Employee): Html {
  const month = shown()
  // S is renamed because that name already stands for the screen state here. The Leave figure adds
  // three counts: L 2, S 1 and U 1 show as 4.
  const { P, A, H, L, S: sick, U, hours, ot } = attSummary(CO(), employee, month)
  const figures = [
    `Present ${P}`,
    `Absent ${A}`,
    `Half ${H}`,
    `Leave ${L + sick + U}`,
    `Hours ${qfmt(CO(), hours)}`,
    `OT ${qfmt(CO(), ot)}`,
  ]
  // Judged for the month on show, not for today. With a cycle of 6 months and a last uniform in
  // 2026-01, the next is 2026-07, so paging on to July shows it as due.
  const uniform = uniformDue(CO(), employee, month)
  return html`
    <div class="row">
      ${drawStatus(employee)}
      <span dir="auto">${typed([employee.designation, employee.trade, employee.site].filter(Boolean).join(' · '))}</span>
      ${canPay() && html`<span class="push">${drawOwed(employee.id)}</span>`}
    </div>
    <div class="row">
      <button class="btn icon" aria-label="Month before" ${onClick(cardMonth, -1)}>◀</button>
      <b>${monthText(month)}</b>
      <button class="btn icon" aria-label="Next month" ${onClick(cardMonth, 1)}>▶</button>
      <span class="muted">${figures.join(' · ')}</span>
    </div>
    ${drawDays(employee, month)}
    ${canPay() && drawLedger(employee)}
    <p>
      Uniform: last ${uniform.last ? fdate(uniform.last) : shortFor('never', 'never given')} · next due ${monthText(uniform.next)}
      ${uniform.due && html`<b class="bad">(due now)</b>`}
    </p>`
}

/**
 * The rights that each way out of the card asks for, picked by the first argument of the action.
 * An advance needs payroll, while the other two also name hr.
 */
const WAYS = { uniform: ['hr', 'payroll'], advance: ['payroll'], edit: ['hr', 'payroll'] }

/** Leaves the card for something else. */
const cardGo = action(
  'cardGo',
  (to: keyof typeof WAYS) => ({ edit: WAYS[to] }),
  (to: keyof typeof WAYS, id: string) => {
    // The card is closed before the next dialog opens, so that none is left underneath.
    closeAllModals()
    if (to === 'uniform') uniformGive(id, shown())
    else if (to === 'advance') empTxModal(id, 'advance')
    else employeeDialog.open(id)
  },
)

/** Buttons that other parts of HR add to the card. */
export const cardButtons: ((employee: Employee, month: string) => Html | false)[] = []

export const empCard = action('empCard', { view: ['hr', 'payroll'] }, (id: string) => {
  const { code, name } = employeeOf(CO(), id)
  // Has to happen before the dialog is drawn, or the card would open at the month last paged to,
  // perhaps on somebody else's card.
  S.ecM = undefined
  openModal([code, name].filter(Boolean).join(' · '), () => drawCard(employeeOf(CO(), id)), {
    wide: true,
    nofocus: true,
    footer: () => {
      // False without canPay; the button is drawn only when there is a handler for it.
      const ledger = canPay() && onReport('empled', { emp: id })
      return html`
        <button class="btn out" ${onClick(cardGo, 'uniform', id)}>Uniform given</button>
        ${canPay() && html`<button class="btn out" ${onClick(cardGo, 'advance', id)}>Give advance</button>`}
        ${cardButtons.map(draw => draw(employeeOf(CO(), id), shown()))}
        ${ledger && html`<button class="btn out" ${ledger}>Full ledger / PDF</button>`}
        <button class="btn out" ${onClick(cardGo, 'edit', id)}>Edit details</button>
        ${cancelButton('Close')}`
    },
  })
})
