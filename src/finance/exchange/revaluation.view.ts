/*
 * Shows what open foreign documents would gain or lose at a closing date and posts it on demand.
 * The dialog starts a small date form, lists the items for the date in its draft, and hands that
 * date to revalue, which does the booking. Its install also ties the revaluation to the month-end
 * checks, to the way a failed check is put right, and to the actions of the books.
 */
import { monthChecks } from '../../books/closing/checks'
import { closeFixes } from '../../books/closing/closing.view'
import { curDec, fmtNumber } from '../../core/money/money'
import { derivedFor } from '../../core/records/derived'
import { addAfter } from '../../core/records/lists'
import { action, onClick } from '../../core/ui/actions'
import { closeModal, mainButton, openModal, toast } from '../../core/ui/dialogs'
import { form } from '../../core/ui/forms/form'
import { CO, F, fdate, money } from '../../core/ui/state'
import { addDays, monthEnd, monthStart, today } from '../../core/values/dates'
import { type Html, html, typed } from '../../core/values/html'
import { bandActs } from '../../shell/window.view'
import { fxOpenItems, type OpenForeignItem, revalChecks, revalue } from './revaluation'

const closing = form<{ date: string }>('fxr', [{ key: 'date', label: 'Closing date', kind: 'date' }])

/** Kept while somebody looks at it. */
const itemsOf = derivedFor((company, day: string) => fxOpenItems(company, day))

const fxRevalPost = action('fxRevalPost', { edit: 'books' }, (given = '') => {
  // A given day wins, then the date in the form, then today. The button of the dialog gives none,
  // and an empty date field falls through to today.
  const day = given || closing.read().date || today()
  // Posted before the dialog closes: a missing closing rate or an existing revaluation for the day
  // throws here, and the dialog stays open with its date.
  const posted = revalue(CO(), day)
  closeModal(true)
  if (!posted) return toast(`Nothing to revalue on ${fdate(day)}`, 'ok')
  const { gain, held } = posted
  // The word carries the sign, so a gain of -120 reads as a loss of 120.
  const result = `${gain < 0 ? 'loss' : 'gain'} ${money(Math.abs(gain))}`
  // Where the voucher has to wait, the reason replaces the message that it was posted.
  toast(held ?? `Revaluation posted: ${result} – reverses on ${fdate(addDays(day, 1))}`, 'ok')
})

/**
 * The booked rate is worked out backwards from the booked value; bal isn't zero, since fxOpenItems
 * drops documents with nothing open. Eight digits hide the noise of the division, so 3.6724999999
 * shows as 3.6725. Without a closing rate there is no diff, and a dash keeps that apart from a
 * difference of zero.
 */
const drawItem = ({ document, bal, booked, rate, diff }: OpenForeignItem): Html => html`
  <tr>
    <td dir="auto">${typed(document.number)} · ${typed(document.partyName)}</td>
    <td>${document.cur}</td>
    <td class="n">${fmtNumber(CO(), bal, curDec(CO(), document.cur))}</td>
    <td class="n">${Number((booked / bal).toPrecision(8))}</td>
    <td class="n">${rate ?? html`<span class="bad">missing</span>`}</td>
    <td class="n">${diff === undefined ? '–' : money(diff)}</td>
  </tr>`

function fxRevalModal2(): Html {
  // Falls back to today just as the posting does, so that the table shows the day that would be
  // posted.
  const items = itemsOf(CO(), closing.draft().date || today())
  if (!items.length) return html`<p class="empty">No open foreign-currency documents on this date.</p>`
  return html`
    <div class="tbl">
      <table>
        <thead>
          <tr>
            <th>Document</th><th>Currency</th><th class="n">Open</th><th class="n">Booked rate</th>
            <th class="n">Closing rate</th><th class="n">Gain / (loss)</th>
          </tr>
        </thead>
        <tbody>${items.map(drawItem)}</tbody>
      </table>
    </div>`
}

export const fxRevalModal = action('fxRevalModal', { edit: 'books' }, (day = '') => {
  // Without a given day it is the end of last month: on 15 March, 1 March less one day is the last
  // of February.
  closing.start({ date: day || addDays(monthStart(today()), -1) })
  const body = () => html`
    <p>Revalues open foreign-currency invoices and bills at the closing rate. The difference goes to “Exchange gain / loss (unrealised)” and is reversed the next day, so payments later are not affected.</p>
    ${closing.draw()}
    ${fxRevalModal2()}`
  openModal('Foreign currency revaluation', body, {
    wide: true,
    footer: mainButton('Post revaluation', onClick(fxRevalPost)),
  })
})

export function install() {
  addAfter(monthChecks, 'suspense', { key: 'fx', look: revalChecks })
  // The key is that of the check above. It opens on the end of the month, the day for which the
  // check looks for a voucher.
  closeFixes.fx = { view: 'books', open: month => fxRevalModal(monthEnd(month)) }
  bandActs.push({
    view: 'books',
    act: () => F('multicur') && { label: 'FX revaluation', rare: true, on: onClick(fxRevalModal) },
  })
}
