/*
 * Shows what customers still hold on a given day, as gift cards and as loyalty points. Both
 * builders pass the end date of the filter to the functions that work out use and balance, and
 * ignore its start. The two reports share their group, feature and asOf setting.
 */
import type { Company } from '../../core/company'
import { fdate } from '../../core/values/dates'
import { gcBal, gcUsed, isCancelled } from '../../counter/giftcards'
import { loyEarned, loyUsed, worthOf } from '../../counter/points'
import type { ReportFilter } from '../filter'
import { amounts, codes, dates, numbers, type Report, texts, totals, words } from '../report'
import { report } from '../reports'

function giftCards(company: Company, { to }: ReportFilter): Report {
  const rows = company.giftCards
    .filter(({ date }) => date <= to)
    .map(card => {
      const { code, date, buyer, amount, expires } = card
      const balance = gcBal(company, card, to)
      // A card is still good on the day it expires, as the comparison is strict. The note needs
      // money left on a card that wasn't cancelled, so a card that was used up gets none.
      const isLeft = expires && expires < to && balance > 0 && !isCancelled(company, card)
      const note = isLeft ? 'Expired with balance' : ''
      return { cells: [code, date, buyer, amount, gcUsed(company, card, to), balance, expires, note] }
    })
  return {
    title: `Gift cards at ${fdate(company, to)}`,
    cols: [
      ...codes('Code'),
      ...dates('Sold'),
      ...texts('Buyer'),
      ...amounts('Value', 'Used', 'Balance'),
      ...dates('Expires'),
      ...words('Note'),
    ],
    rows,
    foot: totals(rows, [3, 4, 5]),
    note:
      'The balance total equals “Gift cards outstanding” in the books. Expired balances stay as a liability until you ' +
      'decide (by law in your country) to release them with a journal.',
  }
}

function points(company: Company, { to }: ReportFilter): Report {
  const rows = company.customers.flatMap(({ id, name }) => {
    const [earned, used] = [loyEarned(company, id, to), loyUsed(company, id, to)]
    const left = earned - used
    // Customers who never had points are skipped. Somebody who earned 100 and used 100 stays in
    // the list with a balance of 0.
    return earned || used ? { cells: [name, earned, used, left, worthOf(company, left)] } : []
  })
  return {
    title: `Loyalty points at ${fdate(company, to)}`,
    cols: [...texts('Customer'), ...numbers('Earned', 'Used', 'Balance'), ...amounts('Value of the balance')],
    rows,
    foot: totals(rows, [1, 2, 3, 4]),
    note: 'The value of unused points is not booked as a liability.',
  }
}

export function install() {
  // Spread into both registrations, so a change here affects the two together.
  const common = { group: 'Sales', feature: 'retail', asOf: true } as const
  report({
    ...common,
    key: 'giftrep',
    title: 'Gift cards',
    description: 'Gift cards sold, used and still outstanding',
    build: giftCards,
  })
  report({
    ...common,
    key: 'loyrep',
    title: 'Loyalty points',
    description: 'Points earned, used and left per customer',
    build: points,
  })
}
