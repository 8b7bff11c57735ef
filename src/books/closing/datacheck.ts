/*
 * Runs a fixed list of independent checks over one company and gives a sentence for each, either
 * the fault or what is said when there is none. `dataChecks` goes through `CHECKS` in order,
 * leaves out those whose records the user may not view, and turns each pair that `look` returns
 * into a flag and a text. Nothing is kept between runs.
 */
import { refusal } from '../../core/access/access'
import type { Company } from '../../core/company'
import { isOwed, plain, qfmt } from '../../core/money/money'
import { byId } from '../../core/records/records'
import { inSteps } from '../../core/saving/steps'
import { stockQty } from '../../core/stock/stock'
import { isPayable } from '../../core/trade/doctypes'
import { live } from '../../core/trade/documents'
import { balanceOf } from '../../core/trade/figures'
import { today } from '../../core/values/dates'
import { plainName } from '../../core/values/values'
import { dupNumbers } from '../../documents/changes/duplicates'
import { eachMove } from '../balances'
import { bsFigures } from '../statements'

/** Values that an earlier one repeats, as often as they do. */
function repeated(values: readonly string[]): string[] {
  const seen = new Set<string>()
  // `add` returns the set, which is truthy, so a first occurrence is noted and dropped: a, b, a, a
  // gives a, a.
  return values.filter(value => seen.has(value) || !seen.add(value))
}

interface Check {
  /** Only for those who may see such records. */
  of?: string
  /** What is wrong, if anything is, and what is said otherwise. */
  look(company: Company): readonly [fault: string | false, fine: string]
}

const CHECKS: readonly Check[] = [
  {
    look(company) {
      let [debits, credits] = [0, 0]
      eachMove(company, {}, (_, dr, cr) => {
        debits += dr
        credits += cr
      })
      const difference = debits - credits
      // Sums of binary fractions seldom meet exactly, so `isOwed` decides whether the difference
      // counts. It gets the size alone, since either side may be larger; the text keeps the sign.
      return [
        isOwed(company, Math.abs(difference)) && `Debits and credits differ by ${plain(company, difference)}`,
        `Debits equal credits (${plain(company, debits)})`,
      ]
    },
  },
  {
    look(company) {
      const { diff } = bsFigures(company, today())
      return [
        isOwed(company, Math.abs(diff)) && `Balance sheet difference ${plain(company, diff)}`,
        'Balance sheet balances',
      ]
    },
  },
  {
    look(company) {
      // Keyed by type and number, so three invoices TI-1 are named once, while the same number
      // repeated within two types is named for each.
      const twice = new Map(dupNumbers(company).map(({ b: { type, number } }) => [`${type} ${number}`, number]))
      return [
        twice.size > 0 && `Duplicate document numbers: ${[...twice.values()].join(', ')}`,
        'No duplicate document numbers',
      ]
    },
  },
  {
    of: 'hr',
    look({ employees }) {
      // Codes are compared as `plainName` leaves them, so 'A01' and ' a01 ' are one. Employees
      // without a code are dropped before they could count as repeating each other.
      const twice = [...new Set(repeated(employees.map(({ code }) => plainName(code)).filter(Boolean)))]
      return [
        twice.length > 0 && `Duplicate employee codes: ${twice.join(', ').toUpperCase()}`,
        'Employee codes are unique',
      ]
    },
  },
  {
    look(company) {
      const { payments, docs, bin } = company
      // A payment without a `docId` isn't lost, nor is one whose document is in the bin.
      const lost = payments.filter(({ docId }) => docId && !byId(docs, docId) && !byId(bin, docId)).length
      return [
        lost > 0 && `${qfmt(company, lost)} payments point to deleted documents`,
        'Every payment belongs to a document or expense',
      ]
    },
  },
  {
    look(company) {
      // The margin lets through what fractions leave: -0.00005 passes, -1 is reported.
      const missing = company.items.filter(({ id, track }) => track && stockQty(company, id, today()) < -0.0001)
      const names = missing.slice(0, 6).map(({ name }) => name)
      return [names.length > 0 && `Negative stock: ${names.join(', ')}`, 'No negative stock']
    },
  },
  {
    look(company) {
      // A balance below zero means too much was paid. With 100.02 paid on 100 it is -0.02, and its
      // negative, 0.02, is judged in the currency of the document.
      const over = company.docs.filter(
        doc => isPayable(doc) && live(doc) && isOwed(company, -balanceOf(company, doc), doc.cur),
      )
      // Only five numbers are listed, but the count in the text covers all.
      const numbers = over.slice(0, 5).map(({ number }) => number)
      return [
        over.length > 0 && `${qfmt(company, over.length)} documents are over-paid: ${numbers.join(', ')}`,
        'No over-paid documents',
      ]
    },
  },
  {
    of: 'hr',
    look(company) {
      // The first timesheet of an employee and month isn't counted: three for the same month make
      // 2.
      const twice = repeated(company.timesheets.map(({ empId, month }) => `${empId} ${month}`)).length
      return [twice > 0 && `${qfmt(company, twice)} duplicate timesheet months`, 'No duplicate timesheets']
    },
  },
  {
    of: 'payroll',
    look({ payruns }) {
      const twice = repeated(payruns.map(({ month }) => month))
      return [twice.length > 0 && `Two payrolls for the same month: ${twice.join(', ')}`, 'One payroll per month']
    },
  },
  {
    of: 'payroll',
    look(company) {
      // Rows of drafts are left out. What is counted is rows, so one deleted employee in two
      // payrolls makes 2.
      const rows = company.payruns.flatMap(({ status, rows }) => (status === 'draft' ? [] : rows))
      const lost = rows.filter(({ empId }) => !byId(company.employees, empId)).length
      return [
        lost > 0 && `${qfmt(company, lost)} payroll rows for deleted employees`,
        'Payroll rows all belong to employees',
      ]
    },
  },
]

/** Looks through the records of a company for what no rule of this program would have let in. Changes nothing. */
export async function dataChecks(company: Company) {
  const results: { isFine: boolean; text: string }[] = []
  // Other code may run between two checks, so no `look` may rely on what an earlier one found.
  for await (const { of, look } of inSteps(CHECKS)) {
    // A check that the user may not see leaves no line at all, not even its fine text.
    if (of && refusal({ view: of })) continue
    const [fault, fine] = look(company)
    results.push({ isFine: !fault, text: fault || fine })
  }
  return results
}
