import type { Company } from '../../core/company'
import { inCoins, plain } from '../../core/money/money'
import { words } from '../../core/money/words'
import '../../core/settings/extras'
import { feature } from '../../core/settings/features'
import { chequeWorth } from '../../core/trade/cheques'
import { type Payment, purposeOf } from '../../core/trade/payments'
import { type Html, html } from '../../core/values/html'
import { type Figure, num } from '../../core/values/values'

feature('cheque', { group: 'More tools', label: 'Cheque printing' })

/** What is written on a cheque. */
export interface Cheque {
  payee: string
  amount: Figure
  date: string
  chqNo: string
  /** Only the bank account of the payee gets the money. */
  crossed: boolean
}

/** The cheque of a payment, over all that it pays. */
export function chequeOf(company: Company, payment: Payment): Omit<Cheque, 'crossed'> {
  const { chqNo = '', chqDate, date } = payment
  const amount = inCoins(company, chequeWorth(company, payment))
  return { payee: purposeOf(company, payment).party, amount, date: chqDate || date, chqNo }
}

/** From one box of the date to the next, in millimetres. */
const BOX = 5

/** The crossing: two lines in the upper left corner, and what stands between them. */
const CROSSING = html`
  <path d="M4 18 26 4M10 20 32 6" fill="none" stroke="#000" stroke-width="0.4"/>
  <text x="10" y="18" transform="rotate(-32.5 10 18)">A/C PAYEE ONLY</text>`

/** Written over the bank's own cheque: a page of its size, with everything in its place. */
export function chequePaper(company: Company, { payee, amount, date, crossed }: Cheque): Html {
  const { currency, extras } = company.settings
  const { w, h, dateX, dateY, payX, payY, wordsX, wordsY, amtX, amtY } = extras.chq
  const at = (across: Figure, down: Figure) => `left: ${num(across)}mm; --down: ${num(down)}mm`
  const [year = '', month = '', day = ''] = date.split('-')
  const inWords = `${currency === 'AED' ? 'Dirhams ' : ''}${words(company, amount)}`
  return html`
    <div class="paper cheque" style="width: ${num(w)}mm; height: ${num(h)}mm">
      ${[...day, ...month, ...year].map((digit, box) => html`<p class="date" style="${at(num(dateX) + BOX * box, dateY)}">${digit}</p>`)}
      <p style="${at(payX, payY)}"><span dir="auto">${payee}</span></p>
      <p class="words" style="${at(wordsX, wordsY)}; width: ${Math.max(num(w) - num(wordsX) - 50, 20)}mm">${inWords}</p>
      <p style="${at(amtX, amtY)}"><b>**${plain(company, amount)}**</b></p>
      ${crossed && html`<svg viewBox="0 0 ${num(w)} ${num(h)}">${CROSSING}</svg>`}
    </div>`
}
