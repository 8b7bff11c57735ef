/*
 * Prints a letter that asks one party to confirm its balance, and adds the button for it to the
 * report. The action takes party and day from the report's filter, has `confirmed` work out the
 * amount, records the letter in the audit log and hands the HTML over as a PDF.
 */
import { Refusal } from '../../core/access/access'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { plain } from '../../core/money/money'
import { taxNoName } from '../../core/money/region'
import { action, onClick } from '../../core/ui/actions'
import { htmlToPDF } from '../../core/ui/output/pdf'
import { CO } from '../../core/ui/state'
import { fdate, today } from '../../core/values/dates'
import { html } from '../../core/values/html'
import { safeName } from '../../core/values/values'
import { repChosen } from '../open.view'
import { filterFor, report, reportKind } from '../reports'
import { balconf, confirmed } from './confirmations'

/** Asks a party to sign what it owes, or what it is owed. */
function balConfHTML(company: Company, { side, party, owed }: ReturnType<typeof confirmed>, date: string) {
  const { name, address, taxId, currency } = company.settings
  // `>=` binds tighter than `===`, so this compares two booleans. A positive amount is owed by a
  // customer but to a supplier: a customer at −250 and a supplier at 1000 both give false, hence
  // "we owed you".
  const isOurs = (side === 'c') === owed >= 0
  // The amount is printed without its sign, because the sentence before it tells who owes whom.
  return html`
    <div class="letter">
      <h1>${name}</h1>
      <p class="lines">${address}</p>
      ${taxId && html`<p>${taxNoName(company)} ${taxId}</p>`}
      <p>${fdate(company, today())}</p>
      <p class="lines"><b dir="auto">${party?.name}</b><br>${party?.address}</p>
      <h2>Balance confirmation as at ${fdate(company, date)}</h2>
      <p>Dear Sir / Madam,</p>
      <p>
        For our audit, please confirm the balance between us. Our books show that at <b>${fdate(company, date)}</b>
        ${isOurs ? 'you owed us' : 'we owed you'}:
      </p>
      <h1>${currency} ${plain(company, Math.abs(owed))}</h1>
      <p>
        If this agrees with your books, please sign below and return this letter. If it does not, please write the balance
        in your books and the differences.
      </p>
      <p>☐ We confirm the balance above is correct.</p>
      <p>☐ Our books show a different balance: ______________________</p>
      <p class="fields">
        <span>Name: ______________________</span> <span>Signature and stamp: ______________________</span>
        <span>Date: ____________</span>
      </p>
      <p><small>This is a request to confirm a balance, not a demand for payment.</small></p>
    </div>`
}

const balConf = action('balConf', { right: 'print', view: 'rep' }, async () => {
  const company = CO()
  const kind = reportKind(company, 'balconf')
  // The filter may settle on another party than the one asked for: a supplier whom the user may
  // not see gives way to the first party that is allowed.
  const { acc = '', to } = filterFor(company, kind, repChosen(kind))
  const asked = confirmed(company, acc, to)
  const { party } = asked
  // Tested before the audit entry is written, so a refused letter isn't recorded.
  if (!party) throw new Refusal('Choose a customer or supplier first')
  audit(company, 'Balance confirmation letter', party.name)
  const name = safeName(`Balance confirmation ${party.name}`)
  await htmlToPDF(balConfHTML(company, asked, to), `${name}.pdf`, { paper: 'A4' })
})

export function install() {
  report({ ...balconf, actions: () => [{ label: 'Confirmation letter (PDF)', on: onClick(balConf) }] })
}
