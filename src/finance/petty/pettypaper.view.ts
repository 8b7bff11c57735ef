/*
 * Looks up an expense by its id and lays it out as a voucher on A4, with lines for three
 * signatures. Net, tax and total come from the shared expense totals, and the total is repeated in
 * words.
 */
import { Refusal } from '../../core/access/access'
import { audit } from '../../core/audit'
import { taxName } from '../../core/money/region'
import { words } from '../../core/money/words'
import { byId } from '../../core/records/records'
import { expTotals } from '../../core/trade/expenses'
import { action } from '../../core/ui/actions'
import { printHTML } from '../../core/ui/output/print'
import { CO, fdate, money, SET } from '../../core/ui/state'
import { html } from '../../core/values/html'

/** Prints a petty cash voucher, to be signed. */
export const pcPrint = action('pcPrint', { right: 'print', view: 'exp' }, async (id: string) => {
  const company = CO()
  const expense = byId(company.expenses, id)
  if (!expense) throw new Refusal('Voucher not found')
  // Missing notes become an empty text, so the search for a signature below can run on them.
  const { number, date, payee, accountId, desc, category, recNo, ref, notes = '' } = expense
  const { net, tax, total } = expTotals(company, expense)
  const rows = [
    ['Paid to', payee],
    ['Fund', byId(company.accounts, accountId)?.name],
    ['For', desc],
    ['Category', category],
    ['Shop receipt no.', recNo || ref],
    ['Amount', money(net)],
    [taxName(company), money(tax)],
    ['Total', money(total)],
    ['In words', `${SET().currency} ${words(company, total)}`],
  ]
  // The name is found only at the very start of the notes and ends with that line: "Received by:
  // Sam" gives "Sam". Otherwise the space stays blank for signing by hand.
  const signed = notes.match(/^Received by: (.*)/)?.[1]
  const paper = html`
    <div class="split">
      <div><h1>${SET().name}</h1><p>${SET().address}</p></div>
      <div class="n"><h2>PETTY CASH VOUCHER</h2><p>No. <b>${number}</b></p><p>Date <b>${fdate(date)}</b></p></div>
    </div>
    <table><tbody>${rows.map(([label, text]) => html`<tr><th>${label}</th><td dir="auto">${text}</td></tr>`)}</tbody></table>
    <div class="signs"><div>Prepared by</div><div>Approved by</div><div>Received by${signed && html`<br>${signed}`}</div></div>`
  await printHTML(paper, number, { paper: 'A4' })
  // Recorded after printing, so a print that fails leaves no entry.
  audit(company, 'Document printed', number)
})
