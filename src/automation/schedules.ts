/*
 * Stores rules for repeating documents and expenses, and makes what they are due to make.
 * runRecurring goes through the companies in the store and hands each rule to runSchedule, which
 * makes one item per due date through genFromRecur and then moves the next date on with advance. A
 * rule's snap is the pattern that gets copied: an expense or a document, depending on its kind.
 * The forecast walks the same dates with the same advance, but stores nothing.
 */
import { type ExpectedMoney, expectedMoney } from '../books/forecast'
import { Refusal } from '../core/access/access'
import { despiteLimits } from '../core/access/lock'
import { audit } from '../core/audit'
import type { Company } from '../core/company'
import { storeRecord } from '../core/kinds/storing'
import { inCoins } from '../core/money/money'
import { byId, put, whole } from '../core/records/records'
import { F, feature } from '../core/settings/features'
import { ST } from '../core/store'
import { isPayable, isSale } from '../core/trade/doctypes'
import { baseTotal, type Doc, type DocContent, type RecurringRule } from '../core/trade/documents'
import { type Expense, expTotals } from '../core/trade/expenses'
import { bumpNumber, nextNumber, numberedLists } from '../core/trade/numbering'
import { addDays, addMonths, fdate, today } from '../core/values/dates'
import { type Figure, gid, num } from '../core/values/values'
import { storeMade } from '../documents/storing'
import { addExpense } from '../finance/expenses/expenses'
import { makeFrom } from './templates'

// Where this is off, runRecurring skips the company and scheduledMoney expects nothing. The rules
// themselves stay stored.
feature('auto', { group: 'System', label: 'Templates & automatic schedules' })

const GONE = 'This schedule was deleted. Restore it from the recycle bin first.'

/** The expense that a schedule makes. */
export type ExpenseSnap = Pick<Expense, 'category' | 'payee' | 'supplierId' | 'desc' | 'lines' | 'accountId'> & {
  /** Each is paid on its day. */
  paid: boolean
}

/**
 * Both of these are plain casts with no check at run time. Ask isForExpenses first, or the wrong
 * fields are read.
 */
export const expenseIn = ({ snap }: RecurringRule) => snap as ExpenseSnap
export const documentIn = ({ snap }: RecurringRule) => snap as DocContent

export const isForExpenses = ({ kind }: Pick<RecurringRule, 'kind'>) => kind === 'exp'

/** When a schedule is due after its next date. */
export function advance({ next, freq, every }: Pick<RecurringRule, 'next' | 'freq' | 'every'>): string {
  // A blank or zero count becomes 1. With 0 the date would stand still, and the loops that rely on
  // it would repeat the same day.
  const count = num(every) || 1
  if (freq === 'weekly') return addDays(next, 7 * count)
  // Anything but weekly and daily counts as monthly. Each date comes from the one before, so 31
  // January leads to 28 February and then 28 March: the 31st doesn't come back.
  return freq === 'daily' ? addDays(next, count) : addMonths(next, count)
}

/** A schedule as its user fills it in: an expense has one line. */
export interface ScheduleEntry extends Pick<RecurringRule, 'id' | 'kind' | 'name' | 'every' | 'freq' | 'next' | 'end'> {
  category: string
  payee: string
  amount: Figure
  tax: Figure
  accountId: string
  paid: boolean
}

export function newEntry({ settings, accounts }: Company, kind: RecurringRule['kind'], name: string): ScheduleEntry {
  // The id exists before anything is stored. storeSchedule looks it up to tell a new schedule from
  // a changed one.
  const id = `rc${gid()}`
  return {
    id,
    kind,
    name,
    every: 1,
    freq: 'monthly',
    next: addMonths(today(), 1),
    end: '',
    category: settings.expCats[0] ?? '',
    payee: '',
    amount: '',
    tax: 0,
    accountId: accounts[0]?.id ?? '',
    paid: true,
  }
}

export function entryOf(company: Company, rule: RecurringRule): ScheduleEntry {
  const { id, kind, name, every, freq, next, end } = rule
  // newEntry fills the expense fields, which a document's schedule lacks; its fresh id is then
  // replaced by the rule's own.
  const entry = { ...newEntry(company, kind, name), id, every: num(every) || 1, freq: freq || 'monthly', next, end }
  if (!isForExpenses(rule)) return entry
  const { category, payee = '', lines, accountId = '', paid } = expenseIn(rule)
  return { ...entry, category, payee, amount: lines[0]?.price ?? '', tax: lines[0]?.tax ?? 0, accountId, paid }
}

function expenseFrom(entry: ScheduleEntry, before?: ExpenseSnap): ExpenseSnap {
  const { name, category, payee, amount, tax, accountId, paid } = entry
  // Written as “not above zero”, so that blank, zero and negative amounts are all refused.
  if (!(num(amount) > 0)) throw new Refusal('Enter the amount', { field: 'amount' })
  // What the form doesn't show of the first line is kept from before. Further lines are dropped,
  // as an entry has just one.
  const lines = [{ ...before?.lines[0], desc: name, qty: 1, price: amount, tax }]
  return { supplierId: '', ...before, category, payee: payee.trim() || category, desc: name, lines, accountId, paid }
}

/** Stores a schedule as it was filled in. A new one for documents makes copies of `content`. */
export function storeSchedule(company: Company, entry: ScheduleEntry, content?: DocContent) {
  const { id, kind, next, end, freq } = entry
  const name = entry.name.trim()
  const stored = byId(company.recurring, id)
  // An expense is rebuilt from the form each time. For a document this is undefined when only the
  // rhythm was edited.
  const snap = isForExpenses(entry) ? expenseFrom({ ...entry, name }, stored && expenseIn(stored)) : content
  // The order of the spreads matters: defaults first, then what is stored, then the form. So an
  // edit keeps the count, the log and whether it is active, and a missing snap leaves the stored
  // one alone. “Every” is rounded and at least 1: 2.6 becomes 3, and 0.2 becomes 1.
  const rule: RecurringRule = {
    active: true,
    count: 0,
    log: [],
    snap: {},
    ...stored,
    id,
    kind,
    name,
    freq,
    next: next || today(),
    end,
    every: Math.max(1, Math.round(num(entry.every))),
    ...(snap && { snap }),
  }
  return storeRecord(company, 'recurring', rule, rule)
}

/** Gives a schedule other contents. */
export function storeContent(company: Company, id: string, snap: DocContent) {
  const rule = byId(company.recurring, id)
  if (!rule) throw new Refusal(GONE)
  // A name of spaces counts as none. Checked before anything is written, so a refusal leaves the
  // old contents.
  if (!snap.partyName?.trim()) throw new Refusal('Choose the customer / supplier', { field: 'partyId' })
  whole(company, () => {
    put(company, 'recurring', { ...rule, snap })
    audit(company, 'Schedule edited', rule.name)
  })
}

/** The same for every computer that shares the data: none of them makes it again. */
const fixedId = ({ id }: RecurringRule, date: string) => `rc_${id}_${date}`

/**
 * Looks for the id in each of the numbered lists. If it is found, that date is done and
 * runSchedule only moves on.
 */
const isMade = (company: Company, id: string) => numberedLists.some(list => byId(list(company), id))

function makeExpense(company: Company, rule: RecurringRule, date: string, id: string): Expense {
  // A deep copy, so that the expense doesn't share its lines with the pattern. “paid” belongs to
  // the schedule and is kept out of the expense.
  const { paid, ...content } = structuredClone(expenseIn(rule))
  const number = nextNumber(company, 'EXP', date)
  const expense: Expense = {
    ...content,
    id,
    number,
    date,
    due: date,
    ref: '',
    notes: `Auto: ${rule.name}`,
    receipt: '',
  }
  // Rounded to what can really be paid: 1000.1 with 5% tax takes 1050.11 from the account.
  const amount = inCoins(company, expTotals(company, expense).total)
  // Its id comes from the expense's id, so it is the same on every computer too.
  const payment = {
    id: `pm${id}`,
    expId: id,
    date,
    amount,
    method: 'Auto',
    accountId: content.accountId,
    note: 'Scheduled',
  }
  bumpNumber(company, 'EXP', date, number)
  // No payment is recorded for a total of zero, nor where the schedule leaves the expense unpaid.
  addExpense(company, expense, paid && amount ? [payment] : [])
  return expense
}

function makeDoc(company: Company, rule: RecurringRule, date: string, id: string): Doc {
  const content = documentIn(rule)
  // The id and the link to the schedule come last, so they win over what makeFrom returns.
  return storeMade(company, { ...makeFrom(company, content.type, content, date), id, recurId: rule.id })
}

/** Lines of what it made last that a schedule keeps. */
const LOG = 10

/** Makes what a schedule is there for, dated some day. */
export function genFromRecur(company: Company, { id }: RecurringRule, date: string, itsId?: string): Doc | Expense {
  return whole(company, () => {
    // Read again by id: the caller's copy may be old, and writing it back would undo a newer count
    // or log.
    const rule = byId(company.recurring, id)
    if (!rule) throw new Refusal(GONE)
    // A lock date still stops it, and the error goes up to the caller. Without itsId the id is
    // random, so an item made by hand doesn't stand in for the one that is due.
    const made = despiteLimits(() =>
      isForExpenses(rule)
        ? makeExpense(company, rule, date, itsId ?? `ex${gid()}`)
        : makeDoc(company, rule, date, itsId ?? `d${gid()}`),
    )
    const log = [...rule.log, `${fdate(company, date)} ${made.number}`].slice(-LOG)
    // The next date isn't touched here; runSchedule moves it.
    put(company, 'recurring', { ...rule, count: num(rule.count) + 1, log })
    return made
  })
}

/** What one schedule makes at a time. The rest follows the next time. */
const MOST = 60

export interface Made {
  count: number
  /** What schedules wait for. */
  waiting: string[]
}

function runSchedule(company: Company, id: string): Made {
  let count = 0
  for (let pass = 0; pass < MOST; pass++) {
    // Read anew in each pass, since the pass before stored a changed rule.
    const rule = byId(company.recurring, id)
    // Dates are year-month-day text, so comparing them as text puts them in order. The end date
    // itself still counts: with an end of 14 June, that day's item is made, and the rule stops at
    // 15 June.
    if (!rule?.active || !rule.next || rule.next > today() || (rule.end && rule.next > rule.end)) break
    try {
      const itsId = fixedId(rule, rule.next)
      whole(company, () => {
        // An item found to exist isn't counted, but the date below moves on all the same.
        // Otherwise the rule would be stuck on it.
        if (!isMade(company, itsId)) {
          genFromRecur(company, rule, rule.next, itsId)
          count++
        }
        // genFromRecur has just stored a new count and log. Spreading the older “rule” here would
        // wipe them out.
        const known = byId(company.recurring, id) as RecurringRule
        put(company, 'recurring', { ...known, next: advance(known) })
      })
    } catch (error) {
      // Later dates aren't tried, which keeps the items in order. The next date stays, so the
      // following run starts with the one that failed; what earlier passes made is still reported.
      return { count, waiting: [`“${rule.name}” waits: ${(error as Error).message}`] }
    }
  }
  return { count, waiting: [] }
}

/** Makes all that is due by now, in every company. One schedule that can't go on doesn't stop the others. */
export function runRecurring(): Made {
  const all = Object.values(ST.cos)
    .filter(company => F(company, 'auto'))
    .flatMap(company => company.recurring.map(({ id }) => runSchedule(company, id)))
  return { count: all.reduce((sum, { count }) => sum + count, 0), waiting: all.flatMap(({ waiting }) => waiting) }
}

/** So many times a schedule is counted ahead. */
const MOST_AHEAD = 6

/** What a schedule brings in each time, in the company's currency; below zero it costs. Offers and deliveries bring nothing. */
function moneyIn(company: Company, rule: RecurringRule): number {
  if (isForExpenses(rule)) return -expTotals(company, expenseIn(rule)).total
  const content = documentIn(rule)
  const total = baseTotal(company, content)
  // A sale that is to be paid counts as plus and a purchase as minus. Zero makes scheduledMoney
  // leave the rule out.
  return isPayable(content) ? (isSale(content) ? total : -total) : 0
}

/** What active schedules will bring in and cost. */
export function scheduledMoney(company: Company, _today: string, upto: string): ExpectedMoney[] {
  if (!F(company, 'auto')) return []
  return company.recurring.flatMap(rule => {
    const amount = rule.active && rule.next ? moneyIn(company, rule) : 0
    const found: ExpectedMoney[] = []
    // The earlier of the schedule's own end and the end of the forecast.
    const last = rule.end && rule.end < upto ? rule.end : upto
    // This “next” is a copy, so looking ahead doesn't move the schedule. Monthly from 28 June up
    // to 31 August gives 28 June, 28 July and 28 August.
    for (let { next } = rule; amount && next <= last && found.length < MOST_AHEAD; next = advance({ ...rule, next }))
      found.push({ date: next, text: `Auto: ${rule.name}`, amount, link: { of: 'recurring', id: rule.id } })
    return found
  })
}

/**
 * To be called once: a second call would add the source again and count each amount twice.
 */
export function install() {
  expectedMoney.push(scheduledMoney)
}
