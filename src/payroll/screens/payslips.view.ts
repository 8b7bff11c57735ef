/*
 * Turns the approved pay run of a month into one PDF with a page for each stored row. payslip()
 * works out the contents of a slip, drawPayslip only lays them out, and htmlToPDF makes the file.
 * The stylesheet reaches the paper output through paperLooks, which install() fills.
 */
import { Refusal } from '../../core/access/access'
import { plain } from '../../core/money/money'
import { inEmirates } from '../../core/money/region'
import { action } from '../../core/ui/actions'
import { paperLooks } from '../../core/ui/output/paper'
import { htmlToPDF } from '../../core/ui/output/pdf'
import { CO, money, SET } from '../../core/ui/state'
import { monthText } from '../../core/values/dates'
import { type Html, html } from '../../core/values/html'
import { type PayLine, type Payslip, payslip } from '../pay/payslip'
import { runOf } from '../pay/runs'
import looks from './payslip.css?raw'

/**
 * The sign does two things: it stands before each amount and gives the section the class 'less'.
 * Deductions are therefore expected as positive amounts: 150 prints with one minus, −150 would
 * print with two.
 */
const drawLines = (title: string, lines: readonly PayLine[], sign = '') => html`
  <section class="${sign && 'less'}">
    <h3>${title}</h3>
    <table><tbody>
      ${lines.map(({ label, amount }) => html`<tr><td dir="auto">${label}</td><td class="n">${sign}${plain(CO(), amount)}</td></tr>`)}
    </tbody></table>
  </section>`

function drawPayslip({ employee, month, earnings, deductions, advPay, net, words, attendance }: Payslip): Html {
  // The employee may be missing; the empty object then leaves these fields undefined instead of
  // throwing, and the page is still drawn from the run's figures.
  const { code, designation, name, dept, molId, iban } = employee ?? {}
  // Address lines are joined with dots into one line. The advance line appears only when advPay
  // isn't 0, apart from the earnings, because that money is paid now and recovered later.
  return html`
    <div class="paper payslip" style="--c: ${SET().color}">
      <div class="split head">
        <div><h1 dir="auto">${SET().name}</h1><p>${SET().address.split('\n').join(' · ')}</p></div>
        <div class="n"><h2>PAYSLIP</h2><p><b>${monthText(month)}</b></p></div>
      </div>
      <div class="split">
        <div><p><b dir="auto">${name}</b></p><p>${[code, designation].filter(Boolean).join(' · ')}</p><p>${dept}</p></div>
        <div class="n">${inEmirates(CO()) && html`<p>MOHRE ID ${molId || '—'}</p>`}<p>IBAN ${iban || '—'}</p><p>${attendance}</p></div>
      </div>
      <div class="split">${drawLines('Earnings', earnings)}${drawLines('Deductions', deductions, '− ')}</div>
      ${advPay !== 0 && html`<p class="split"><span></span><span>Advance paid with this salary (recovered later): <b>+ ${plain(CO(), advPay)}</b></span></p>`}
      <p class="net">Net pay: <b>${money(net)}</b> <small>${SET().currency} ${words}</small></p>
      <div class="signs"><div>Employer</div><div>Employee signature</div></div>
    </div>`
}

/** The payslips of a month in one file, a page for each. */
export const payslips = action('payslips', { right: 'print', view: 'payroll' }, async (month: string) => {
  const run = runOf(CO(), month)
  // Draft figures can still be recalculated, so no slip is made from them. The refusal comes
  // before any page is drawn.
  if (!run || run.status === 'draft') throw new Refusal('Approve the month first')
  const papers = run.rows.map(row => drawPayslip(payslip(CO(), run, row)))
  await htmlToPDF(papers, `payslips-${month}.pdf`, { paper: 'A4' })
})

export function install() {
  paperLooks.push(looks)
}
