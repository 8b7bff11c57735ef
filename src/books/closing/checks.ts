/*
 * Gathers what a user should know before closing a month. Each entry of `monthChecks` looks at the
 * company for the days that would be closed and returns one result, several or none.
 * `companyChecks` works out those days and marks each result with the key of its check;
 * `closeChecks` adds the results of `liveChecks` and moves mere information to the end. Other
 * modules take part by adding to either list, and the order of `monthChecks` is the order shown.
 */
import { apprDates, apprItems } from '../../approvals/requests'
import type { Company } from '../../core/company'
import { isOwed, money, qfmt } from '../../core/money/money'
import { derivedFor } from '../../core/records/derived'
import { F } from '../../core/settings/features'
import type { Employee } from '../../core/staff'
import { stockQty } from '../../core/stock/stock'
import { typeName } from '../../core/trade/doctypes'
import { addDays, fdate, monthEnd, monthStart, monthsBetween, monthText } from '../../core/values/dates'
import type { Period } from '../../core/values/periods'
import { dupNumbers } from '../../documents/changes/duplicates'
import { clearedOn } from '../accounting/clearing'
import { tickable } from '../accounting/reconciliation'
import { ledgerBal } from '../balances'
import { OPENING } from '../entries'
import { journal } from '../journal'
import { bsFigures } from '../statements'
import { vatFigures } from '../taxreturn'

/** What was found before a month is closed. */
export interface CloseCheck {
  /** A failure has to be mended first, a warning reviewed. */
  lvl: 'ok' | 'fail' | 'warn' | 'info'
  /** Title. */
  t: string
  /** Detail. */
  n?: string
}

/**
 * `look` returns false where there is nothing to tell, not even that all is well.
 */
interface MonthCheck {
  /** `closeFixes` tells by it where the user can mend it. */
  key: string
  /** Gets all days that are closed with the month: with it, those before it close. */
  look(company: Company, days: Period): CloseCheck | CloseCheck[] | false
}

/**
 * The detail is worked out by the caller even if nothing is wrong, and then dropped, so it has to
 * cope with empty lists.
 */
const found = (isBad: boolean, lvl: 'fail' | 'warn', t: string, n: string): CloseCheck =>
  isBad ? { lvl, t, n } : { lvl: 'ok', t }

const firstThree = (names: readonly string[], between: string) => names.slice(0, 3).join(between)

/**
 * Both ends count. Dates are compared as text, which works because they are written year first.
 */
const isIn = (date: string, { from, to }: Period) => date >= from && date <= to

/** How the months are called in which something was found, by its first day. */
const monthsSince = (first: string | undefined, { to }: Period) =>
  first && first < monthStart(to) ? 'these months' : 'this month'

/** What is looked at before a month is closed, in the order shown. Each module adds its own. */
export const monthChecks: MonthCheck[] = [
  {
    key: 'tb',
    // Adds up from the very first entry, not from the first day to be closed. Stopping at the
    // first later date relies on the journal being in order of date.
    look(company, { to }) {
      let difference = 0
      for (const { date, lines } of journal(company)) {
        if (date > to) break
        for (const { dr, cr } of lines) difference += dr - cr
      }
      const title = `Trial balance balances up to ${fdate(company, to)}`
      return found(isOwed(company, Math.abs(difference)), 'fail', title, `Difference ${money(company, difference)}`)
    },
  },
  {
    key: 'bs',
    look(company, { to }) {
      const { diff } = bsFigures(company, to)
      return found(
        isOwed(company, Math.abs(diff)),
        'fail',
        'Balance sheet balances',
        `Difference ${money(company, diff)}`,
      )
    },
  },
  {
    key: 'approvals',
    // Requests and documents are gathered apart. A document that has an `approval` is left out of
    // the second list, so that it isn't counted twice. One date within the days is enough for an
    // item to count.
    look(company, days) {
      const waiting = [
        ...apprItems(company)
          .filter(({ approval }) => approval.state === 'pending')
          .map(item => ({ label: item.label, dates: apprDates(item) })),
        // Without a rule, a document waits where it is.
        ...company.docs
          .filter(({ appr, approval }) => appr === 'pending' && !approval)
          .map(({ type, number, date }) => ({ label: `${typeName(company, type)} ${number}`, dates: [date] })),
      ].filter(({ dates }) => dates.some(date => isIn(date, days)))
      // Sorted as text, the earliest date comes first. It decides whether the title speaks of one
      // month or several; with nothing waiting it is undefined and the title says "this month".
      const [first] = waiting.flatMap(({ dates }) => dates).sort()
      const labels = waiting.map(({ label }) => label)
      const detail = `${qfmt(company, waiting.length)} waiting: ${firstThree(labels, '; ')}`
      return found(waiting.length > 0, 'fail', `No entries in ${monthsSince(first, days)} waiting for approval`, detail)
    },
  },
  {
    key: 'numbers',
    look(company, days) {
      // A pair counts by the date of its `b`, so a number used again in an open month shows up
      // even if the other use is in a closed one.
      const twice = dupNumbers(company).filter(({ b: { date } }) => isIn(date, days))
      return found(
        twice.length > 0,
        'fail',
        'No document number used twice',
        twice.map(({ b: { number } }) => number).join(', '),
      )
    },
  },
  {
    key: 'recon',
    // Gives false, and so no line at all, where the feature is off. Otherwise each account that
    // isn't cash gets its own line, also when all is ticked.
    look: (company, days) =>
      F(company, 'recon') &&
      company.accounts
        .filter(({ type }) => type !== 'cash')
        .map(({ id, name }) => {
          const lines = tickable(company, id, days.from, days.to).filter(line => !clearedOn(company, id, line))
          const when = monthsSince(lines[0]?.date, days)
          const detail = `${qfmt(company, lines.length)} line(s) in ${when} not ticked as cleared`
          return found(lines.length > 0, 'warn', `Bank reconciled: ${name}`, detail)
        }),
  },
  {
    key: 'suspense',
    look(company, { to }) {
      // The balance since the beginning, not what the month moved: an amount left over from an
      // earlier month still warns.
      const left = ledgerBal(company, 'SUSP', to)
      return (
        isOwed(company, Math.abs(left)) && { lvl: 'warn', t: 'Suspense account is not zero', n: money(company, left) }
      )
    },
  },
  {
    key: 'recurring',
    look(company, { to }) {
      const due = company.recurring.filter(({ active, next }) => active && next && next <= to).length
      return (
        due > 0 && {
          lvl: 'warn',
          t: 'Repeating invoices / bills due but not made',
          n: `${qfmt(company, due)} due on or before ${fdate(company, to)}`,
        }
      )
    },
  },
  {
    key: 'payroll',
    look({ employees, payruns }, { from, to }) {
      const last = to.slice(0, 7)
      // Before the first one, salaries were paid without this program.
      const first = payruns.map(({ month }) => month).sort()[0] ?? last
      // If January is closed, the first run is of March and April is to be closed, then March and
      // April are looked at but February isn't. Without any run `first` is the month being closed,
      // so only that one is.
      const months = monthsBetween(from, to).filter(month => month >= first || month === last)
      return months.flatMap(month => {
        // Goes by the status of today, so who has left counts for no month, not even one they
        // worked in. Without a joining date an employee counts for every month.
        const isEmployed = ({ status, joinDate }: Employee) =>
          status !== 'left' && (!joinDate || joinDate <= monthEnd(month))
        const runs = payruns.filter(run => run.month === month)
        const isDone = runs.some(({ status }) => status !== 'draft')
        // Earlier months are told of only when their payroll is missing or a draft; the month
        // being closed also gets its line when it is done.
        if (!employees.some(isEmployed) || (isDone && month !== last)) return []
        const detail = runs.length ? 'Still a draft' : 'No payroll run for this month'
        return found(!isDone, 'warn', `Payroll for ${monthText(month)}`, detail)
      })
    },
  },
  {
    key: 'stock',
    look(company) {
      // No date is passed on, so this check doesn't depend on which month is closed.
      const names = company.items.filter(({ id, track }) => track && stockQty(company, id) < 0).map(({ name }) => name)
      return (
        names.length > 0 && {
          lvl: 'warn',
          t: 'No item with negative stock',
          n: `${qfmt(company, names.length)} item(s): ${firstThree(names, ', ')}`,
        }
      )
    },
  },
  {
    key: 'tax',
    look(company, { to }) {
      // Takes the month of `to` alone, even if several months are closed at once.
      const { outTax, cnTax, rcTax, inTax, net } = vatFigures(company, { from: monthStart(to), to })
      // Tax on credit notes lowers the output and `rcTax` raises it: 500, 20 and 30 make 510.
      const [output, input, rest] = [outTax - cnTax + rcTax, inTax, net].map(amount => money(company, amount))
      const title = `${company.settings.taxLabel || 'Tax'} for the month`
      return { lvl: 'info', t: title, n: `Output ${output} · Input ${input} · Net ${rest}` }
    },
  },
]

type KeyedCheck = CloseCheck & { key: string }

/** What follows from more than the company's records, such as what other computers changed. */
export const liveChecks: (() => KeyedCheck | false)[] = []

/**
 * Holds only what follows from the company and the month. Anything else belongs in `liveChecks`,
 * which are asked at every call.
 */
const companyChecks = derivedFor((company, month: string): readonly KeyedCheck[] => {
  const { closedTo } = company.settings
  // Closed up to 2025-03-31 and asked for 2025-05, the days run from 2025-04-01 to 2025-05-31.
  const days = { from: closedTo ? addDays(closedTo, 1) : OPENING, to: monthEnd(month) }
  // False becomes an empty list and a single result a list of one, so all three kinds of answer
  // flatten alike.
  return monthChecks.flatMap(({ key, look }) => [look(company, days) || []].flat().map(check => ({ ...check, key })))
})

/** What there is to know before a month is closed. What only informs comes last. */
export function closeChecks(company: Company, month: string): readonly KeyedCheck[] {
  const checks = [...companyChecks(company, month), ...liveChecks.flatMap(look => look() || [])]
  const isInfo = ({ lvl }: CloseCheck) => lvl === 'info'
  // Filtering twice keeps the order within both groups.
  return [...checks.filter(check => !isInfo(check)), ...checks.filter(isInfo)]
}
