import type { Company } from '../../core/company'
import { curDec, moneyRound } from '../../core/money/money'
import { derivedFor } from '../../core/records/derived'
import { feature } from '../../core/settings/features'
import { daysBetween } from '../../core/values/dates'
import { groupBy } from '../../core/values/values'
import type { StatementLine } from '../../finance/bank/statement'
import { type BankLine, bankLines, srcRec } from '../balances'
import { OPENING } from '../entries'
import { clearedOn, setCleared } from './clearing'

feature('recon', { group: 'Accounts', label: 'Bank reconciliation' })

/** Behind every day in the books. */
const EVER = '9999-12-31'

/** Whether the bank had moved an amount by the end of a day. */
const isClearedBy = (company: Company, account: string, line: BankLine, day: string) => {
  const cleared = clearedOn(company, account, line)
  return cleared !== '' && cleared <= day
}

/**
 * What the books say of an account at the end of a day, and what the bank had moved by then: also what was booked later,
 * and not what it moved later.
 */
export const reconciled = derivedFor((company: Company, account: string, day: string) => {
  const decimals = curDec(company)
  let [books, cleared] = [0, 0]
  for (const line of bankLines(company, account, OPENING, EVER)) {
    if (line.date <= day) books += line.amt
    if (line.type === 'Opening' || isClearedBy(company, account, line, day)) cleared += line.amt
  }
  return { books: moneyRound(books, decimals), cleared: moneyRound(cleared, decimals) }
})

/** What can be ticked: openings are there from the start, and some entries have no record that could hold a tick. */
export const tickable = (company: Company, account: string, from: string, to: string): BankLine[] =>
  bankLines(company, account, from, to).filter(({ type, src }) => type !== 'Opening' && srcRec(company, src))

/** An entry that can be ticked, and whether the bank had moved it by the end of the day that is looked at. */
export interface ReconLine extends BankLine {
  isCleared: boolean
  /** When it did, also if that was later. */
  cleared: string
}

/**
 * What explains the difference between the books and the bank at the end of a day: what was booked since `from`, what the
 * bank hadn't moved of earlier entries, and what it moved before it was booked.
 */
export const toReconcile = derivedFor((company: Company, account: string, from: string, day: string) =>
  tickable(company, account, OPENING, EVER).flatMap((line): ReconLine | [] => {
    const isCleared = isClearedBy(company, account, line, day)
    const isShown = line.date > day ? isCleared : line.date >= from || !isCleared
    return isShown ? { ...line, isCleared, cleared: clearedOn(company, account, line) } : []
  }),
)

/** How many days may lie between the books and the bank. */
const APART = 7

/** Ticks the entries of an account that stand on its statement, each once. Answers how many. */
export function matchStatement(company: Company, account: string, to: string, statement: readonly StatementLine[]) {
  const decimals = curDec(company)
  const unticked = tickable(company, account, OPENING, to).filter(line => !clearedOn(company, account, line))
  const open = groupBy(unticked, ({ amt }) => moneyRound(amt, decimals))
  const marks = statement.flatMap(({ date, amount }) => {
    const lines = open.get(moneyRound(amount, decimals)) ?? []
    const at = lines.findIndex(line => Math.abs(daysBetween(line.date, date)) <= APART)
    return lines.splice(at, at < 0 ? 0 : 1).map(line => [line, date] as const)
  })
  setCleared(company, account, marks)
  return marks.length
}
