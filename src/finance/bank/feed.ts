import { setCleared } from '../../books/accounting/clearing'
import { srcRec } from '../../books/balances'
import { expectedMoney } from '../../books/forecast'
import { storeLedger } from '../../books/userledgers'
import { storeVoucher } from '../../books/vouchers'
import { demand, Refusal, refusal } from '../../core/access/access'
import { lockMsg } from '../../core/access/lock'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { waitingOf } from '../../core/kinds/newrecords'
import { inCoins } from '../../core/money/money'
import { byId, choose, whole } from '../../core/records/records'
import { inSteps } from '../../core/saving/steps'
import { firstSettings } from '../../core/settings/settings'
import { isPayable, isSale } from '../../core/trade/doctypes'
import { expTotals, openExpenses } from '../../core/trade/expenses'
import { openAmount, openDocs } from '../../core/trade/figures'
import { addDays, today } from '../../core/values/dates'
import { gid, plainName } from '../../core/values/values'
import { storeExpense } from '../expenses/expenses'
import { type Booked, stmtMatch } from './matching'
import type { StatementLine } from './statement'

/** What becomes of a line whose text holds a word. */
export interface BankRule {
  word: string
  act: 'exp' | 'inc'
  /** Of an expense. */
  cat: string
}

declare module '../../core/settings/settings' {
  interface Settings {
    bankRules: BankRule[]
  }
}
firstSettings({ bankRules: [] })

/** A line of a statement, and what the user wants to be done with it. */
export interface FeedLine extends StatementLine {
  /** What the books have of it already. */
  match?: Booked
  /** What is open with the same amount: the line most likely pays that. */
  open?: string
  act: BankRule['act'] | 'skip'
  cat: string
  /** From now on, lines with this word are treated alike. */
  word: string
  /** Why it couldn't be added. */
  why?: string
}

export const IN_EXPENSES = { edit: 'exp' }

/** So many days a bank may be ahead of what the books expect. */
const EARLY = 5

/**
 * What is still to be paid, by amounts as a bank tells them. What waits for approval will be, and so will salaries, the
 * instalments of loans and whatever else is expected.
 */
function openByAmount(company: Company): ReadonlyMap<number, string> {
  const expected = expectedMoney.flatMap(source => source(company, today(), addDays(today(), EARLY)))
  const pending = company.docs.filter(doc => doc.appr === 'pending' && isPayable(doc))
  const expenses = waitingOf(company, 'expenses').map(expense => ({ expense, left: expTotals(company, expense).total }))
  return new Map([
    ...expected.map(({ amount, text }) => [inCoins(company, amount), text] as const),
    ...[...expenses, ...openExpenses(company)].map(
      ({ expense: { number, payee, category }, left }) =>
        [inCoins(company, -left), `${number} · ${payee || category}`] as const,
    ),
    ...[...pending, ...openDocs(company)].map(doc => {
      const amount = (isSale(doc) ? 1 : -1) * openAmount(company, doc)
      return [inCoins(company, amount), `${doc.number} · ${doc.partyName}`] as const
    }),
  ])
}

/** What the books have of a statement, and what may become of the rest. */
export async function readFeed(company: Company, account: string, given: readonly StatementLine[]) {
  const lines = given.map(line => ({ ...line, amount: inCoins(company, line.amount) })).filter(({ amount }) => amount)
  const booked = await stmtMatch(company, account, lines)
  const unpaid = openByAmount(company)
  const { bankRules, expCats } = company.settings
  return lines.map((line): FeedLine => {
    const text = line.desc.toLowerCase()
    const act = line.amount < 0 ? 'exp' : 'inc'
    const rule = bankRules.find(rule => rule.act === act && text.includes(plainName(rule.word)))
    const match = booked.get(line)
    const open = match ? undefined : unpaid.get(line.amount)
    const isLeft = open || (act === 'exp' && refusal(IN_EXPENSES))
    return { ...line, match, open, act: isLeft ? 'skip' : act, cat: rule?.cat || (expCats[0] ?? ''), word: '' }
  })
}

/** A later rule for a word takes the place of the one before. */
function remember(company: Company, lines: readonly FeedLine[]) {
  const isSame = (one: BankRule, other: BankRule) =>
    one.act === other.act && plainName(one.word) === plainName(other.word)
  for (const { match, act, cat, word } of lines) {
    if (match || act === 'skip' || !word.trim()) continue
    const rule = { word: word.trim(), act, cat }
    const others = company.settings.bankRules.filter(other => !isSame(other, rule))
    choose(company, { bankRules: [...others, rule] })
  }
}

function storeSpent(company: Company, accountId: string, { date, desc, amount, cat }: FeedLine) {
  demand(IN_EXPENSES)
  const lines = [{ desc: desc || cat, qty: 1, price: -amount, tax: 0 }]
  const told = { payee: desc.slice(0, 40) || cat, desc, lines }
  const expense = { id: `ex${gid()}`, number: '', date, due: date, category: cat, accountId, ...told }
  return storeExpense(company, expense, true, date)
}

const OTHER_INCOME = { id: 'L:otherinc', name: 'Other income', group: 'indinc', opening: 0, note: '' }

function storeEarned(company: Company, account: string, { date, desc, amount }: FeedLine) {
  return whole(company, () => {
    if (!byId(company.ledgers, OTHER_INCOME.id)) storeLedger(company, OTHER_INCOME)
    const lines = [
      { acc: `A:${account}`, dr: amount, cr: 0 },
      { acc: OTHER_INCOME.id, dr: 0, cr: amount },
    ]
    return storeVoucher(company, { type: 'RCV', number: '', date, narr: desc, cc: '', lines, cleared: date })
  })
}

export interface FeedResult {
  /** Entries that were ticked as cleared. */
  matched: number
  /** Expenses and income that were added. */
  exp: number
  inc: number
  /** What waits for approval. */
  held: number
  refused: number
  locked: number
  /** What couldn't be added, each with its reason. */
  left: FeedLine[]
}

/** Ticks what the bank has moved, and adds what the books lack. */
export async function applyFeed(company: Company, account: string, lines: readonly FeedLine[]): Promise<FeedResult> {
  const result: FeedResult = { matched: 0, exp: 0, inc: 0, held: 0, refused: 0, locked: 0, left: [] }
  // Somebody else may have entered some of it meanwhile.
  const booked = await stmtMatch(company, account, lines)
  const marks = [...booked]
    .filter(([, { src, cleared }]) => !cleared && srcRec(company, src))
    .map(([{ date }, entry]) => [entry, date] as const)
  whole(company, () => {
    remember(company, lines)
    setCleared(company, account, marks)
    audit(company, 'Bank statement imported', byId(company.accounts, account)?.name)
  })
  result.matched = marks.length
  for await (const line of inSteps(lines)) {
    if (booked.has(line) || (line.act === 'skip' && !line.match)) continue
    const lock = lockMsg(company, line.date)
    try {
      if (line.match) throw new Refusal('Its entry in the books is gone')
      if (lock) throw new Refusal(lock)
      const held = (line.act === 'exp' ? storeSpent : storeEarned)(company, account, line)
      result[held ? 'held' : line.act === 'exp' ? 'exp' : 'inc']++
    } catch (error) {
      if (!(error instanceof Refusal)) throw error
      result[lock ? 'locked' : 'refused']++
      result.left.push({ ...line, match: undefined, why: error.message })
    }
  }
  return result
}
