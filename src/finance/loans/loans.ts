import type { Cleared } from '../../books/accounting/clearing'
import { credit, debit, type JournalSource } from '../../books/entries'
import { type ExpectedMoney, expectedMoney } from '../../books/forecast'
import { journalSources } from '../../books/journal'
import { ledgerKinds, moneyLedger } from '../../books/ledgers'
import { demand, Refusal } from '../../core/access/access'
import { demandOpen, locked } from '../../core/access/lock'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { collection, marks, writing } from '../../core/kinds/collections'
import { stored } from '../../core/kinds/references'
import { usualBank } from '../../core/money/accounts'
import { inCoins } from '../../core/money/money'
import { derivedFrom } from '../../core/records/derived'
import { byId, put, whole } from '../../core/records/records'
import { F, feature } from '../../core/settings/features'
import { addMonths, today } from '../../core/values/dates'
import { given } from '../../core/values/given'
import { type Figure, gid, num } from '../../core/values/values'

feature('loans', { group: 'ERP', label: 'Loans & EMI' })

/** Money that the company borrowed and pays back in equal instalments. */
export interface Loan extends Cleared {
  id: string
  name: string
  /** What was received. */
  amount: Figure
  /** Interest a year, in percent. */
  rate: Figure
  /** How many instalments, one a month. */
  months: Figure
  /** When it was received. */
  date: string
  /** The day of the first instalment. */
  first: string
  /** Where it was received, and what pays it back. */
  accountId: string
  paid: readonly PaidInstalment[]
}

interface PaidInstalment {
  /** The number of the instalment. */
  i: number
  date: string
  /** Principal and interest. */
  pr: number
  int: number
  accountId: string
}

declare module '../../core/company' {
  interface Collections {
    loans: Loan
  }
}

/** What stands before the id of a loan in that of its ledger. */
const LEDGER = 'L:loan_'

collection('loans', {
  one: 'Loan',
  many: 'Loans',
  modules: 'books acc',
  apart: true,
  binds: true,
  ledger: LEDGER,
  dates: ['date'],
  lacking: { paid: [] },
})
marks('loans', 'paid', 'cleared', 'clearedIn')

/** The monthly instalment of an amount, with interest of so many percent a year. */
export function emi(amount: number, rate: number, months: number): number {
  const monthly = rate / 1200
  if (!monthly) return amount / months
  const growth = (1 + monthly) ** months
  return (amount * monthly * growth) / (growth - 1)
}

export interface LoanInstalment {
  i: number
  date: string
  emi: number
  int: number
  pr: number
  /** What is owed afterwards. */
  bal: number
}

/** All instalments of a loan. The last one pays what rounding left. */
export const loanSchedule = derivedFrom(
  () => [],
  (company, { amount, rate, months, first, date }: Loan): readonly LoanInstalment[] => {
    const coins = (x: number) => inCoins(company, x)
    const count = Math.max(1, Math.round(num(months)))
    const usual = coins(emi(num(amount), num(rate), count))
    let bal = num(amount)
    return Array.from({ length: count }, (_, at) => {
      const int = coins((bal * num(rate)) / 1200)
      const pr = at === count - 1 ? bal : coins(usual - int)
      bal = coins(bal - pr)
      return { i: at + 1, date: addMonths(first || date, at), emi: coins(pr + int), int, pr, bal }
    })
  },
)

/** The instalments that are still to be paid. */
export const leftOf = (company: Company, loan: Loan) => loanSchedule(company, loan).slice(loan.paid.length)

export function newLoan(company: Company): Loan {
  const date = today()
  const accountId = usualBank(company)?.id ?? ''
  const terms = { amount: '', rate: 0, months: 12, date, first: addMonths(date, 1), accountId }
  return { id: `ln${gid()}`, name: '', ...terms, paid: [] }
}

/** More instalments than these are a slip of the keys. */
const MOST = 600

/** Stores a new loan. From then on only its instalments are paid. */
export function storeLoan(company: Company, draft: Loan) {
  demand(writing('loans'))
  if (byId(company.loans, draft.id)) throw new Refusal('A saved loan stays as it is')
  const name = draft.name.trim()
  const amount = inCoins(company, num(draft.amount))
  const months = Math.round(num(draft.months)) || 12
  if (!name || amount <= 0) throw new Refusal('Enter name and amount', { field: name ? 'amount' : 'name' })
  if (months < 0 || months > MOST) throw new Refusal(`Months: 1 to ${MOST}`, { field: 'months' })
  if (num(draft.rate) < 0) throw new Refusal('Interest can’t be below zero', { field: 'rate' })
  const date = draft.date || today()
  const first = draft.first || addMonths(date, 1)
  if (first < date) throw new Refusal('The first instalment is before the loan')
  whole(company, () => {
    put(company, 'loans', { ...draft, name, amount, months, date, first, paid: [] })
    audit(company, 'Loan added', name)
  })
}

/** When an instalment is booked that is paid now: on its day, or today where that is still to come or locked. */
export const payDay = (company: Company, { date }: LoanInstalment) =>
  date > today() || locked(company, date) ? today() : date

export function loanPay(company: Company, id: string, instalment: number) {
  demand(writing('loans'))
  const loan = stored(company, 'loans', id)
  const next = leftOf(company, loan)[0]
  if (next?.i !== instalment) throw new Refusal('This instalment is paid already')
  const { i, pr, int } = next
  const date = payDay(company, next)
  demandOpen(company, date)
  whole(company, () => {
    put(company, 'loans', { ...loan, paid: [...loan.paid, { i, date, pr, int, accountId: loan.accountId }] })
    audit(company, 'EMI paid', loan.name)
  })
}

const INTEREST = `X:${given('Loan interest')}`

const loans: JournalSource = (company, post) => {
  if (!F(company, 'loans')) return
  for (const { id, name, amount, date, accountId, paid } of company.loans) {
    const ledger = LEDGER + id
    const src = { k: 'loan', id }
    const received = [debit(moneyLedger(company, accountId), num(amount)), credit(ledger, num(amount))]
    post({ date, ref: 'LOAN', type: 'Loan received', narr: name, lines: received, src })
    for (const { i, date, pr, int, accountId: payer } of paid) {
      const money = moneyLedger(company, payer || accountId)
      const lines = [debit(ledger, pr), debit(INTEREST, int), credit(money, pr + int)]
      const part = { ...src, part: String(i) }
      post({ date, ref: 'EMI', type: 'Loan instalment', narr: `${name} #${i}`, lines, src: part })
    }
  }
}

/** The instalments that are due by a day, late ones included. */
const expected = (company: Company, _: string, upto: string): ExpectedMoney[] =>
  (F(company, 'loans') ? company.loans : []).flatMap(loan =>
    leftOf(company, loan)
      .filter(({ date }) => date <= upto)
      .map(({ i, date, emi }) => {
        const link = { of: 'loans', id: loan.id } as const
        return { date, text: `Pay EMI ${i} · ${loan.name}`, amount: -emi, link }
      }),
  )

export function install() {
  ledgerKinds.push({
    prefix: LEDGER,
    isOurs: true,
    info: ({ loans }, id) => ({ name: `Loan · ${byId(loans, id)?.name ?? ''}`, group: 'loans' }),
    list: ({ loans }) => loans.map(({ id }) => LEDGER + id),
  })
  journalSources.push(loans)
  expectedMoney.push(expected)
}
