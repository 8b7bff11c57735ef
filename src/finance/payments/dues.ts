import { type ExpectedMoney, expectedMoney } from '../../books/forecast'
import type { Company } from '../../core/company'
import { isOwed } from '../../core/money/money'
import { derived, derivedFrom } from '../../core/records/derived'
import { byId } from '../../core/records/records'
import { isCheque } from '../../core/trade/cheques'
import { isPayable, isSale, partyList, type Side } from '../../core/trade/doctypes'
import { type Doc, live, rate } from '../../core/trade/documents'
import { type Expense, openExpenses } from '../../core/trade/expenses'
import { dueDate, duesIn, openAmount, openDocs } from '../../core/trade/figures'
import { duesOf } from '../../core/trade/held'
import { type Party, partyBalance } from '../../core/trade/parties'
import { otherMoves, type PartyMove, partyMoves } from '../../core/trade/partymoves'
import { hasBounced, type Payment, payDate } from '../../core/trade/payments'
import { addDays } from '../../core/values/dates'
import { firstBy, groupBy, inOrder, num } from '../../core/values/values'
import { openDues, payerOf } from './onaccount'
import type { OpenItem } from './openitems'

// What has to be paid, and by when.

/** How many days an open invoice may be late to count in each step. */
export const AGES = [
  { upto: 0, name: 'Not due yet' },
  { upto: 30, name: '1–30 days late' },
  { upto: 60, name: '31–60 days' },
  { upto: 90, name: '61–90 days' },
  { upto: Number.POSITIVE_INFINITY, name: 'Over 90 days' },
] as const

/** Tells which of `AGES` something belongs to on a day, by when it was due. */
export function agesOn(day: string) {
  const since = AGES.map(({ upto }) => (Number.isFinite(upto) ? addDays(day, -upto) : ''))
  return (due: string) => since.findIndex(first => due >= first)
}

/** What customers owe for invoices on a day, for each of `AGES`. */
export const ageing = derivedFrom(
  company => [openDocs(company)],
  (company, day: string): readonly number[] => {
    const ageOf = agesOn(day)
    const sums = AGES.map(() => 0)
    for (const doc of openDocs(company).filter(isSale))
      for (const { due, amount } of duesIn(company, doc)) {
        const age = ageOf(due || day)
        sums[age] = (sums[age] ?? 0) + amount * rate(company, doc)
      }
    return sums
  },
)

/** What is open with somebody on a day, in the company's currency. */
export interface Aged {
  /** None where whoever it is isn't on record. */
  party?: Party
  name: string
  /** What is still to be paid of documents and expenses, for each of `AGES`. */
  ages: readonly number[]
  /** The rest of the balance, which none of them knows of: an opening balance, credit notes and money on account. */
  rest: number
  balance: number
}

/** What is open with everybody of a side on a day, by its age. */
export function aged(company: Company, side: Side, day: string): Aged[] {
  const ageOf = agesOn(day)
  function standing(name: string, moves: Iterable<PartyMove>, more = 0): Aged {
    let balance = more
    const open = new Map<Doc | Expense | undefined, PartyMove>()
    for (const move of moves) {
      if (move.date > day) continue
      balance += move.amount
      const of = move.doc ?? move.expense
      open.set(of, { ...move, amount: move.amount + (open.get(of)?.amount ?? 0) })
    }
    const ages = AGES.map(() => 0)
    for (const { doc, expense, amount } of open.values()) {
      if (!(doc ? isPayable(doc) && live(doc) : expense)) continue
      const worth = doc ? rate(company, doc) : 1
      if (!isOwed(company, amount / worth, doc?.cur)) continue
      const dues = doc ? duesOf(company, doc, amount / worth, day) : [{ due: expense?.due, amount }]
      for (const part of dues) {
        const age = ageOf(part.due || day)
        ages[age] = (ages[age] ?? 0) + part.amount * worth
      }
    }
    return { name, ages, rest: ages.reduce((rest, sum) => rest - sum, balance), balance }
  }
  const others = groupBy(
    otherMoves(company, side),
    ({ doc, expense }) => doc?.partyName || expense?.payee || expense?.category || 'Walk-in customers',
  )
  return [
    ...company[partyList(side)].map(party => {
      const { id, name, openBal } = party
      return { ...standing(name, partyMoves(company, side, id), num(openBal)), party }
    }),
    ...[...others].map(([name, moves]) => standing(name, moves)),
  ].filter(({ ages, balance }) => [...ages, balance].some(amount => isOwed(company, Math.abs(amount))))
}

/** A bill or an expense that isn't fully paid. */
export interface Payable {
  docId?: string
  expId?: string
  number: string
  name: string
  due: string
  /** In the company's currency. */
  left: number
}

const ofBill = (company: Company, doc: Doc): Payable => ({
  docId: doc.id,
  number: doc.number,
  name: doc.partyName ?? '',
  due: dueDate(company, doc) ?? '',
  left: openAmount(company, doc),
})

const ofExpense = ({ id, number, payee, category, due }: Expense, left: number): Payable => ({
  expId: id,
  number,
  name: payee || category,
  due: due ?? '',
  left,
})

/** The five bills that have to be paid first, or the five `'bills and expenses'`. */
export const toPay = derivedFrom(
  company => [openDocs(company), openExpenses(company)],
  (company, which: 'bills' | 'bills and expenses') => {
    const bills = openDocs(company)
      .filter(doc => !isSale(doc))
      .map(doc => ofBill(company, doc))
    const expenses = which === 'bills' ? [] : openExpenses(company)
    const owed = [...bills, ...expenses.map(({ expense, left }) => ofExpense(expense, left))]
    return firstBy(owed, 5, (a, b) => inOrder(a.due, b.due))
  },
)

/** Cheques that can be cashed within a week, the next one first. */
export const dueCheques = derivedFrom(
  ({ payments }) => [payments],
  (company, day: string): readonly Payment[] => {
    const last = addDays(day, 7)
    return company.payments
      .filter(payment => payment.chqNo && isCheque(payment) && !payment.cleared && !hasBounced(company, payment))
      .filter(payment => payDate(payment) >= day && payDate(payment) <= last)
      .sort((a, b) => inOrder(payDate(a), payDate(b)))
  },
)

const duesByDay = derived((company: Company) => groupBy(openDues(company), ({ due }) => due))

/** What is still to be paid of documents and expenses that are due from one day to another. */
export const duesBetween = (company: Company, from: string, to: string) =>
  [...duesByDay(company)].flatMap(([date, items]) =>
    date >= from && date <= to ? items.map(item => ({ date, item })) : [],
  )

/** Money that comes in for an open item, or goes out. Of its worth, `used` is covered otherwise. */
function expectedFor(item: OpenItem, used = 0): ExpectedMoney {
  const { doc, expense, balance, rate, due } = item
  const isIn = payerOf(item).side === 'c'
  const worth = balance * rate - used
  const what = doc ? [doc.number, doc.partyName] : [`expense ${expense?.payee || expense?.category}`]
  return {
    date: due,
    text: `${isIn ? 'Collect' : 'Pay'} ${what.filter(Boolean).join(' · ')}`,
    amount: isIn ? worth : -worth,
    link: doc ? { of: 'docs', id: doc.id } : { of: 'expenses', id: item.id },
  }
}

/** What a party will pay, or get: all that it owes, and no more. */
function expectedOf(company: Company, side: Side, { id, name }: Party, items: readonly OpenItem[], today: string) {
  const open = items.reduce((sum, { balance, rate }) => sum + balance * rate, 0)
  // Credits in other currencies pay no document by themselves, but nobody pays in spite of them.
  let over = open - Math.max(partyBalance(company, side, id), 0)
  const money = items.map(item => {
    const used = Math.max(0, Math.min(over, item.balance * item.rate))
    over -= used
    return expectedFor(item, used)
  })
  const [text, rest] = side === 'c' ? ['Collect', -over] : ['Pay', over]
  if (over < 0)
    money.push({
      date: today,
      text: `${text} other balance · ${name}`,
      amount: rest,
      link: { of: partyList(side), id },
    })
  return money
}

/** What customers still have to pay, and the company. */
export function owedMoney(company: Company, today: string): ExpectedMoney[] {
  const open = groupBy(openDues(company), item => {
    const { side, partyId } = payerOf(item)
    return byId(company[partyList(side)], partyId) ? side + partyId : ''
  })
  const parties = (['c', 's'] as const).flatMap(side =>
    company[partyList(side)].flatMap(party => expectedOf(company, side, party, open.get(side + party.id) ?? [], today)),
  )
  const others = (open.get('') ?? []).map(item => expectedFor(item))
  return [...parties, ...others].filter(({ amount }) => isOwed(company, Math.abs(amount)))
}

export function install() {
  expectedMoney.push(owedMoney)
}
