/*
 * Adds unpaid documents, expenses and post-dated cheques to the shared list of calendar sources.
 * Nothing is worked out on installing: each source holds a function that takes the first and last
 * day wanted and reads the company open at that moment. Three of them go through the same dues and
 * keep their own share, the fourth reads cheques. A click on an event leads to what it is about.
 */
import { goToBooks } from '../books/accounting/books.view'
import { calendarSources } from '../calendar/events.view'
import { aheadOfAll } from '../core/records/ahead'
import { chequeWorth, isFirstPart, postDatedCheques } from '../core/trade/cheques'
import { isSale } from '../core/trade/doctypes'
import { hasBounced, payDate } from '../core/trade/payments'
import { onClick } from '../core/ui/actions'
import { CO, money } from '../core/ui/state'
import { preview } from '../documents/output/preview.view'
import { expModal } from './expenses/expense.view'
import { duesBetween } from './payments/dues'
import { openDues } from './payments/onaccount'

// What has to be paid, on the day on which it is due.

const dueDocs = (isMeant: typeof isSale, verb: string) => (from: string, to: string) =>
  duesBetween(CO(), from, to).flatMap(({ date, item: { doc, balance } }) =>
    doc && isMeant(doc)
      ? {
          date,
          title: `${verb} ${money(balance, doc.cur)}`,
          about: [doc.partyName, doc.number].filter(Boolean).join(' · '),
          on: onClick(preview, doc.id),
        }
      : [],
  )

export function install() {
  aheadOfAll(openDues)
  // The two tests are opposites, so a due document shows up under one of these kinds and never
  // under both.
  calendarSources.push(
    { kind: 'Invoice due', color: '#e11d48', of: 'sales', events: dueDocs(isSale, 'Collect') },
    { kind: 'Bill due', color: '#7c3aed', of: 'purch', events: dueDocs(doc => !isSale(doc), 'Pay') },
    {
      kind: 'Expense due',
      color: '#db2777',
      of: 'exp',
      events: (from, to) =>
        duesBetween(CO(), from, to).flatMap(({ date, item: { expense, balance } }) =>
          expense
            ? {
                date,
                title: `Pay ${money(balance)}`,
                about: expense.payee || expense.category,
                on: onClick(expModal, expense.id),
              }
            : [],
        ),
    },
    {
      kind: 'Cheque date',
      color: '#a16207',
      of: 'books',
      feature: 'pdc',
      // Both ends count, and days are compared as texts, which needs the year first. A cheque may
      // pay several things: its first part alone stands for it, with the worth from `chequeWorth`,
      // or it would show up once for each part.
      events: (from, to) =>
        postDatedCheques(CO())
          .filter(payment => payDate(payment) >= from && payDate(payment) <= to)
          .filter(payment => !payment.cleared && !hasBounced(CO(), payment) && isFirstPart(CO(), payment))
          .map(payment => ({
            date: payDate(payment),
            title: ['Cheque', payment.chqNo, '·', money(chequeWorth(CO(), payment))].filter(Boolean).join(' '),
            on: onClick(goToBooks, 'pdc'),
          })),
    },
  )
}
