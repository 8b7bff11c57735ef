import { clearedOn } from '../../books/accounting/clearing'
import { type BankLine, bankLines } from '../../books/balances'
import { moneyLedger } from '../../books/ledgers'
import type { Company } from '../../core/company'
import { waitingOf, waitingRecord } from '../../core/kinds/newrecords'
import { curDec } from '../../core/money/money'
import { byId } from '../../core/records/records'
import { inSteps } from '../../core/saving/steps'
import { payDate, payMoved, purposeOf } from '../../core/trade/payments'
import { addDays } from '../../core/values/dates'
import { groupBy, num, plainName } from '../../core/values/values'
import type { StatementLine } from './statement'

/** What moved an account, or will once it is approved: then it has no source in the books yet. */
export interface Booked extends BankLine {
  /** The day on which the bank moved it, or an empty text. */
  cleared: string
}

/** What would move an account if it were approved. */
function* waitingIn(company: Company, account: string): Iterable<Booked> {
  const ledger = `A:${account}`
  for (const payment of waitingOf(company, 'payments')) {
    if (payment.cnApp || moneyLedger(company, payment.accountId) !== ledger) continue
    const { number, payee = '' } = waitingRecord(company, 'expenses', payment.expId) ?? {}
    const { number: paid, party } = purposeOf(company, payment)
    const told = { ref: number ?? paid, narr: number ? payee : party, type: '' }
    yield { ...told, date: payDate(payment), amt: payMoved(company, payment), cleared: payment.cleared ?? '' }
  }
  for (const { date, number: ref, narr, lines, cleared = '' } of waitingOf(company, 'vouchers'))
    for (const { acc, dr, cr } of lines)
      if (acc === ledger) yield { date, ref, narr, type: '', amt: num(dr) - num(cr), cleared }
}

/** All that may stand on a statement of some days. */
const bookedIn = (company: Company, account: string, from: string, to: string): Booked[] => [
  ...bankLines(company, account, from, to)
    .filter(({ type }) => type !== 'Opening')
    .map(line => ({ ...line, cleared: clearedOn(company, account, line) })),
  ...waitingIn(company, account),
]

/** Numbers and names by which a bank may call an entry. */
function wordsOf(company: Company, { ref, narr, src }: Booked): string[] {
  const payment = src?.k === 'pay' ? byId(company.payments, src.id) : undefined
  const party = payment && purposeOf(company, payment).party
  return [ref, narr, payment?.chqNo, party].map(plainName).filter(word => word.length >= 3)
}

/** How many days may lie between the books and the bank, and how many where the bank calls the entry by its name. */
const APART = 5
const APART_NAMED = 10

/** The days around one, the nearest first. */
const around = (date: string) =>
  Array.from({ length: 2 * APART_NAMED + 1 }, (_, at) => {
    const apart = Math.ceil(at / 2)
    return { apart, day: addDays(date, at % 2 ? -apart : apart) }
  })

/**
 * Finds the lines of a statement in the books, each entry once: by their amounts and days, and first by the numbers and
 * names in the bank's texts.
 */
export async function stmtMatch(company: Company, account: string, lines: readonly StatementLine[]) {
  const coin = 10 ** -curDec(company)
  const coinsIn = (amount: number) => Math.floor(amount / coin + 1e-6)
  const dates = lines.map(({ date }) => date).sort()
  const [first, last] = [addDays(dates[0] ?? '', -APART_NAMED), addDays(dates.at(-1) ?? '', APART_NAMED)]
  const booked = groupBy(bookedIn(company, account, first, last), ({ date, amt }) => `${date} ${coinsIn(amt)}`)
  const namesOf = new Map<Booked, string[]>()
  const found = new Map<StatementLine, Booked>()
  const taken = new Set<Booked>()

  /** The best entry for a line: of those that the bank moved on this day as an earlier statement told, or of the others. */
  function bestFor({ date, desc, amount }: StatementLine, isKnown: boolean): Booked | undefined {
    const text = desc.toLowerCase()
    let nearest: Booked | undefined
    // What was booked may have parts of a coin.
    for (const { day, apart } of around(date))
      for (const coins of [coinsIn(amount) - 1, coinsIn(amount)])
        for (const entry of booked.get(`${day} ${coins}`) ?? []) {
          if (taken.has(entry) || Math.abs(entry.amt - amount) > 0.999 * coin) continue
          if (isKnown ? entry.cleared !== date : !mayBe(entry, date)) continue
          const names = namesOf.get(entry) ?? wordsOf(company, entry)
          namesOf.set(entry, names)
          if (names.some(name => text.includes(name))) return entry
          if (isKnown || apart <= APART) nearest ??= entry
        }
    return nearest
  }

  for (const isKnown of [true, false])
    for await (const line of inSteps(lines)) {
      const entry = found.has(line) ? undefined : bestFor(line, isKnown)
      if (!entry) continue
      found.set(line, entry)
      taken.add(entry)
    }
  return found
}

/**
 * Whether the bank may have moved an entry on another day than is noted. Whoever ticks by hand notes the day of his
 * statement, which comes later. Else it is another one: fees are often alike.
 */
const mayBe = ({ date, cleared }: Booked, day: string) => !cleared || (cleared > day && cleared !== date)
