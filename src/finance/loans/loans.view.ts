/*
 * Shows loans and pays their instalments, in a list that is also a tab of the books and a source
 * of calendar events. What the list, the schedule and the calendar show comes from loanSchedule or
 * leftOf over the current company, so paid and open instalments follow from the loan and its paid
 * entries. Editing goes through the record dialog into storeLoan, and paying goes through a
 * question into loanPay. Nothing reaches the books or the calendar until install has run.
 */
import { BOOK_TABS, goToBooks } from '../../books/accounting/books.view'
import { calendarSources } from '../../calendar/events.view'
import { stored } from '../../core/kinds/references'
import { action, onClick, ROW } from '../../core/ui/actions'
import { askConfirm } from '../../core/ui/dialogs'
import { recordDialog, recordEditors } from '../../core/ui/forms/records'
import { list } from '../../core/ui/list/list'
import { CO, fdate, money } from '../../core/ui/state'
import { html } from '../../core/values/html'
import { num } from '../../core/values/values'
import { accountOptions } from '../payments/payment.view'
import { drawSchedule, showSchedule } from '../schedule.view'
import { emi, type Loan, leftOf, loanPay, loanSchedule, newLoan, payDay, storeLoan } from './loans'

function drawTerms({ amount, rate, months }: Loan) {
  // A blank or zero term counts as one month and 11.6 as 12, so the preview has a whole number of
  // at least one to work with while somebody is still typing.
  const count = Math.max(1, Math.round(num(months)))
  const instalment = emi(num(amount), num(rate), count)
  // Interest is all instalments together less what was received: 12 instalments of 110 on a loan
  // of 1200 make 1320 - 1200 = 120.
  return html`
    <p>Monthly instalment (EMI): <b>${money(instalment)}</b> · total interest ${money(instalment * count - num(amount))}</p>`
}

const dialog = recordDialog('loans', {
  key: 'loan',
  blank: newLoan,
  save: 'Save loan',
  question: () => 'Delete this loan and its instalments?',
  // The terms are worked out from the draft, so they show what is being typed and not what was
  // last saved.
  draw: form => html`${form.draw()}${drawTerms(form.draft())}`,
  store(company, draft) {
    storeLoan(company, draft)
    return undefined
  },
  fields: [
    { key: 'name', label: 'Loan name', width: 'full', hint: 'e.g. Bank loan for the delivery van' },
    { key: 'amount', label: 'Amount received', kind: 'money' },
    { key: 'rate', label: 'Interest % per year', kind: 'number' },
    { key: 'months', label: 'Months', kind: 'number' },
    { key: 'date', label: 'Date received', kind: 'date' },
    { key: 'first', label: 'First instalment date', kind: 'date' },
    { key: 'accountId', label: 'Received in / paid from', options: accountOptions },
  ],
})

const loanOf = (id: string) => stored(CO(), 'loans', id)

const pay = action('loanPay', { edit: 'books' }, async (id: string) => {
  // The first one left is the one to pay, so instalments are settled in order. With none left the
  // action ends without a word.
  const [next] = leftOf(CO(), loanOf(id))
  if (!next) return
  const parts = `principal ${money(next.pr)} + interest ${money(next.int)}`
  const question = `Pay instalment #${next.i}: ${money(next.emi)} (${parts}) on ${fdate(payDay(CO(), next))}?`
  // The number passed on is the one named in the question, so the answer applies to exactly that
  // instalment.
  if (await askConfirm(question, 'Pay')) loanPay(CO(), id, next.i)
})

const loanSched = action('loanSched', { view: 'books' }, (id = '') =>
  showSchedule(`EMI schedule · ${loanOf(id).name}`, () => {
    // The loan is looked up again inside the callback, so each drawing has the paid entries of
    // that moment, while the title keeps the name from when it was opened.
    const { paid } = loanOf(id)
    const rows = loanSchedule(CO(), loanOf(id)).map(({ i, date, emi, int, pr, bal }) => ({
      date,
      cells: [`${i}${i <= paid.length ? ' ✓' : ''}`, fdate(date), emi, int, pr, bal],
    }))
    return drawSchedule(['#', 'Date', 'EMI', 'Interest', 'Principal', 'Balance'], rows)
  }),
)

const isOpen = (loan: Loan) => leftOf(CO(), loan).length > 0

const loans = list<Loan>({
  key: 'loans',
  title: 'Loans & EMI',
  of: 'loans',
  rows: () => CO().loans,
  columns: [
    { key: 'name', label: 'Loan', value: ({ name }) => name, draw: text => html`<b>${text}</b>` },
    { key: 'date', label: 'From', kind: 'date', value: ({ date }) => date, extra: true },
    { key: 'amount', label: 'Amount', kind: 'money', value: ({ amount }) => amount },
    { key: 'terms', label: 'Rate · months', kind: 'code', value: ({ rate, months }) => `${num(rate)}% · ${months}` },
    { key: 'emi', label: 'EMI', kind: 'money', value: loan => loanSchedule(CO(), loan)[0]?.emi },
    {
      key: 'paid',
      label: 'Paid',
      kind: 'code',
      // The total is the number of rows in the schedule, not the months field: 3 paid of 12 rows
      // reads 3 / 12.
      value: loan => `${loan.paid.length} / ${loanSchedule(CO(), loan).length}`,
    },
    {
      key: 'balance',
      label: 'Balance',
      kind: 'money',
      // Row n - 1 holds the balance after n payments: with 3 paid it is the third row. With none
      // paid the index is -1, which finds nothing, and the full amount stands in.
      value: loan => loanSchedule(CO(), loan)[loan.paid.length - 1]?.bal ?? num(loan.amount),
      total: true,
    },
    {
      key: 'next',
      label: 'Next',
      kind: 'date',
      // Empty once nothing is left to pay, and the drawing below then shows the closed pill
      // instead of a date.
      value: loan => leftOf(CO(), loan)[0]?.date,
      draw: text => html`${text || html`<span class="pill">closed</span>`}`,
    },
  ],
  actions: [
    { key: 'pay', label: 'Pay EMI', icon: 'banknote', on: onClick(pay, ROW), when: isOpen },
    { key: 'sched', label: 'Schedule', icon: 'calendar-days', on: onClick(loanSched, ROW) },
    { key: 'del', label: 'Delete', icon: 'trash-2', on: onClick(dialog.del, ROW) },
  ],
  open: 'sched',
  foot: 'Bank / vehicle / owner loans with monthly instalments (EMI). Interest goes to expenses, principal reduces the loan.',
  add: () => ({ label: '+ Add loan', on: onClick(dialog.open) }),
  empty: 'No loans',
})

export function install() {
  // A saved loan only shows its instalments.
  recordEditors.set('loans', { open: loanSched, del: dialog.del, fields: [] })
  calendarSources.push({
    kind: 'Loan EMI',
    color: '#0f766e',
    of: 'books',
    feature: 'loans',
    // Both ends of the range count, and paid instalments give no event because leftOf leaves them
    // out.
    events: (from, to) =>
      CO().loans.flatMap(loan =>
        leftOf(CO(), loan)
          .filter(({ date }) => date >= from && date <= to)
          .map(({ date, emi }) => ({
            date,
            title: `EMI ${money(emi)}`,
            about: loan.name,
            on: onClick(goToBooks, 'loans'),
          })),
      ),
  })
  BOOK_TABS.push({ key: 'loans', title: 'Loans & EMI', feature: 'loans', draw: loans.draw, fill: true, add: loans.add })
}
