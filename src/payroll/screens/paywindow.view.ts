/*
 * Runs the window in which approved salaries are paid, in full or in part. prPayModal chooses the
 * rows and fills S.paying, ticking and typing change its amounts, and doPay reads them and hands
 * them to payRun. Everything in between goes through paying(), so the window's state must be set
 * before any of it is drawn or used.
 */
import { Refusal } from '../../core/access/access'
import { usualBank } from '../../core/money/accounts'
import { byId } from '../../core/records/records'
import type { PayRunRow } from '../../core/staff'
import { action, CHECKED, onChange, onClick, onInput, ROW, VALUE } from '../../core/ui/actions'
import { closeModal, mainButton, openModal, toast } from '../../core/ui/dialogs'
import { form } from '../../core/ui/forms/form'
import { CO, counted, money, S } from '../../core/ui/state'
import { today } from '../../core/values/dates'
import { type Html, html, typed } from '../../core/values/html'
import { num, readNumber } from '../../core/values/values'
import { accountOptions } from '../../finance/payments/payment.view'
import { leftToPay, payRun, runOf } from '../pay/runs'

declare module '../../core/ui/state' {
  // Merged into the core's ScreenState, so the core needn't know of this window. A key in amounts
  // is what makes an employee ticked; its value is the raw text, which lets half-typed input
  // survive a redraw.
  interface ScreenState {
    /** Salaries that are being paid: what was typed for each employee who is ticked. */
    paying?: { month: string; rows: readonly PayRunRow[]; amounts: Map<string, string> }
  }
}

function paying() {
  if (!S.paying) throw new Refusal('Choose a month first')
  return S.paying
}

const PAY = { right: 'approve', edit: 'payroll' } as const

const head = form<{ date: string; accountId: string }>('pay-head', [
  { key: 'date', label: 'Payment date', kind: 'date' },
  { key: 'accountId', label: 'Paid from', options: accountOptions },
])

/** What is still to be paid, as it is typed. */
function textOf(row: PayRunRow): string {
  // Reads the month from paying(), so S.paying must already be set. Of a salary of 3000 with 1000
  // paid, the field starts with '2000'; without a run it starts empty.
  const run = runOf(CO(), paying().month)
  return run ? String(leftToPay(CO(), run, row)) : ''
}

const payTick = action('payTick', {}, (id: string, on: boolean) => {
  const { rows, amounts } = paying()
  for (const row of rows)
    if (id === '*' || row.empId === id) {
      // An amount already typed is kept, so ticking 'All' doesn't overwrite a part payment.
      // Unticking deletes the text, and ticking again starts from what is left to pay.
      if (on) amounts.set(row.empId, amounts.get(row.empId) ?? textOf(row))
      else amounts.delete(row.empId)
    }
})

const payAmount = action('payAmount', {}, (id: string, amount: string) => {
  // Typing into an unticked row adds its key and so ticks it. Emptying the field stores '', which
  // keeps the row ticked.
  paying().amounts.set(id, amount)
})

const doPay = action('prPay', PAY, () => {
  const { month, amounts } = paying()
  // All amounts are read before anything is paid, so one that is no number refuses the whole
  // payment, quoting the text as typed. Unticked employees have no key and don't reach payRun.
  const read = [...amounts].map(([id, amount]) => [id, readNumber(amount)] as const)
  const wrong = read.find(([, amount]) => Number.isNaN(amount))
  if (wrong) throw new Refusal(`“${amounts.get(wrong[0])}” is no number: ${byId(CO().employees, wrong[0])?.name}`)
  const count = payRun(CO(), month, new Map(read), head.read())
  // Reached only when payRun didn't throw; a refused payment leaves the window open with what was
  // typed.
  closeModal(true)
  toast(`${counted(count, 'salary', 'salaries')} paid`, 'ok')
})

function drawRow(row: PayRunRow): Html {
  // Undefined means unticked, while '' is a ticked row with an emptied field. That is why the
  // checkbox compares with undefined and doesn't test for text.
  const amount = paying().amounts.get(row.empId)
  const { name, code } = byId(CO().employees, row.empId) ?? {}
  return html`
    <tr id="pay-${row.empId}" data-rid="${row.empId}">
      <td><input type="checkbox" id="pay-${row.empId}-on" aria-label="${typed(name)}" ${amount !== undefined && 'checked'} ${onChange(payTick, ROW, CHECKED)}></td>
      <td>${typed(code)}</td>
      <td dir="auto">${typed(name)}</td>
      <td class="n">${money(row.net)}</td>
      <td><input id="pay-${row.empId}-now" class="n" inputmode="decimal" autocomplete="off" aria-label="Pay now" value="${amount}" ${onInput(payAmount, ROW, VALUE)}></td>
    </tr>`
}

function drawPaying(): Html {
  const { rows, amounts } = paying()
  return html`
    ${head.draw()}
    <div class="tbl"><table class="typed">
      <thead><tr>
        <th style="width: 40px"><input type="checkbox" id="pay-all" aria-label="All" ${amounts.size === rows.length && 'checked'} ${onChange(payTick, '*', CHECKED)}></th>
        <th>Code</th><th>Employee</th><th class="n">Net pay</th><th class="n" style="width: 208px">Pay now</th>
      </tr></thead>
      <tbody>${rows.map(drawRow)}</tbody>
    </table></div>
    <p class="muted">Untick anyone you are not paying now, or change the amount to pay part.</p>`
}

/** What is paid now, in sight however long the list is. */
function drawTotal(): Html {
  const { amounts } = paying()
  // Counts what is typed at this moment, which may be half-finished; doPay makes the strict check.
  const total = [...amounts.values()].reduce((sum, amount) => sum + num(readNumber(amount)), 0)
  return html`<p>${amounts.size} ticked · Total <b>${money(total)}</b></p>`
}

/** Opens the window in which the salaries of a month are paid. Only these employees are ticked; without any, all are. */
export const prPayModal = action('prPayModal', PAY, (month: string, ...ticked: string[]) => {
  const run = runOf(CO(), month)
  if (!run || run.status === 'draft') throw new Refusal('Approve the month first')
  const isTicked = ({ empId }: PayRunRow) => !ticked.length || ticked.includes(empId)
  // Rows with a net of zero or less aren't offered for payment at all, even if their ids were
  // passed in.
  const paid = run.rows.filter(({ net }) => num(net) > 0)
  const chosen = paid.filter(isTicked)
  // Ticked rows come first, each group in the order of the run: with A, B, C in the run and only C
  // ticked, the window lists C, A, B.
  const rows = [...chosen, ...paid.filter(row => !isTicked(row))]
  // Must come before the loop, since textOf finds the month through paying().
  S.paying = { month, rows, amounts: new Map() }
  for (const row of chosen) paying().amounts.set(row.empId, textOf(row))
  const bank = usualBank(CO())
  head.start({ date: today(), accountId: bank?.id ?? '' })
  openModal(`Pay salaries · ${month}`, drawPaying, {
    wide: true,
    footer: () => html`${drawTotal()}${mainButton('Pay ticked employees', onClick(doPay))()}`,
  })
})
