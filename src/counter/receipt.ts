/*
 * Draws a document as a narrow slip for paper of 58 or 80 mm. The sums come from docTotals and the
 * payments from payFor; both are only read, and nothing is stored. From the payments it works out
 * how much was left to pay in money, which decides whether cash given and change are printed.
 * Documents without prices get their lines with quantity and unit, but no table of totals.
 */
import { PAID_BY } from '../books/ledgers'
import type { Company } from '../core/company'
import type { PrintRequest } from '../core/host'
import { curDec, fmtNumber, isOwed, qfmt } from '../core/money/money'
import { taxNoName } from '../core/money/region'
import { hasPrices, T, typeName } from '../core/trade/doctypes'
import { type Doc, docTotals, lineAmount, usualTax } from '../core/trade/documents'
import { payFor } from '../core/trade/payments'
import { fdate, p2 } from '../core/values/dates'
import { type Html, html, pictureOf } from '../core/values/html'
import { num } from '../core/values/values'
import { L } from '../documents/settings/labels'

/** How wide the company's receipts are, in mm. */
export const receiptPaper = ({ settings }: Company): PrintRequest & { receipt: '58' | '80' } => ({
  receipt: settings.pos.paper.replace(/\D/g, '') === '58' ? '58' : '80',
})

/** The tax with its rate, where there is only one. */
function taxLabel({ settings }: Company, byRate: object): string {
  // The rate is the part of the key after the bar, so "x|5" gives 5. A set counts equal rates
  // once, even where they stand under different keys.
  const rates = new Set(Object.keys(byRate).map(key => num(key.split('|')[1])))
  // Untaxed lines don't make the tax a mixed one: rates 0 and 5 are still labelled 5%.
  rates.delete(0)
  if (rates.size > 1) return settings.taxLabel
  // Where no rate is left, as when all lines are at 0, the company's own rate stands in the label.
  return `${settings.taxLabel} ${[...rates][0] ?? num(settings.taxRate)}%`
}

/** A document as it comes out of the printer at the counter. `given` is the cash that was handed over, if anybody knows. */
export function receiptHTML(company: Company, doc: Doc, given = 0): Html {
  const { settings } = company
  const { type, number, date, partyName, partyTax, lines, cur } = doc
  // The hour is that of drawing, not of the sale, so a receipt printed again later shows the
  // document's date with a new time.
  const now = new Date()
  const amount = (x: unknown) => fmtNumber(company, x, curDec(company, cur))
  const totals = docTotals(company, doc)
  const { net, total, round, byRate, extra } = totals
  // Of a total of 100 with 30 paid by points, 70 is left in money below. If 100 in cash was handed
  // over, the change is then 30. Payments on other accounts, such as cash and card, aren't taken
  // off.
  const paid = payFor(company, doc)
  // What a gift card or points paid is no cash.
  const inMoney = paid.reduce(
    (left, { accountId = '', amount }) => left - (accountId in PAID_BY ? num(amount) : 0),
    total,
  )
  const row = (label: string | undefined, value: unknown, look = '') =>
    html`<tr class="${look}"><td dir="auto">${label}</td><td class="n">${amount(value)}</td></tr>`
  // Extra taxes get rows of their own, so their rates must not reach the label, where a second
  // rate would hide the percentage. The bar in the comparison keeps an extra tax "a" from also
  // removing the keys of "ab".
  const usual = Object.fromEntries(
    Object.entries(byRate).filter(([key]) => !extra.some(({ key: own }) => key.startsWith(`${own}|`))),
  )
  // The cash rows appear only where more was given than was due in money. Exact cash prints
  // neither row, and neither does a reprint that knows nothing of the cash.
  return html`
    <section class="slip ${receiptPaper(company).receipt === '58' && 'narrow'}">
      <header>
        ${pictureOf(settings.logo) && html`<img src="${pictureOf(settings.logo)}" alt="">`}
        <b dir="auto">${settings.name}</b>
        ${settings.address && html`<p dir="auto">${settings.address}</p>`}
        ${settings.phone && html`<p dir="ltr">${settings.phone}</p>`}
        ${settings.taxId && html`<p>${taxNoName(company)} ${settings.taxId}</p>`}
        <h1>${typeName(company, type).toUpperCase()}</h1>
        ${settings.bilingual && html`<h2 lang="ar" dir="rtl">${T[type]?.ar}</h2>`}
      </header>
      <div>
        <p>${number} · ${fdate(company, date)} ${p2(now.getHours())}:${p2(now.getMinutes())}</p>
        <p dir="auto">${partyName}</p>
        ${partyTax && html`<p>${taxNoName(company)} ${partyTax}</p>`}
      </div>
      <table>
        ${lines.map(
          line => html`
            <tr><td colspan="2" dir="auto">${line.desc}</td></tr>
            <tr>
              <td class="of">
                ${qfmt(company, line.qty)} × ${hasPrices(doc) ? amount(line.price) : line.unit}${num(line.disc) > 0 && ` −${qfmt(company, line.disc)}%`}
              </td>
              <td class="n">${hasPrices(doc) && amount(lineAmount(doc, line))}</td>
            </tr>`,
        )}
      </table>
      ${
        hasPrices(doc) &&
        html`
          <table>
            ${row('Subtotal', net)}
            ${row(taxLabel(company, usual), usualTax(totals))}
            ${extra.map(({ name, amount }) => row(name, amount))}
            ${num(doc.shipping) !== 0 && row(L(company, 'shipping'), doc.shipping)}
            ${isOwed(company, Math.abs(round), cur) && row(L(company, 'rounding'), round)}
            ${row(`TOTAL ${cur || settings.currency}`, total, 'total')}
            ${paid.map(({ method, amount }) => row(method, amount))}
            ${isOwed(company, given - inMoney) && html`${row('Cash given', given)}${row('Change', given - inMoney, 'change')}`}
          </table>`
      }
      ${settings.pos.footer && html`<footer dir="auto">${settings.pos.footer}</footer>`}
    </section>`
}
