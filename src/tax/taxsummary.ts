/*
 * Sums net amounts and tax over a period by side, tax code and, for documents in India, kind of
 * customer. Documents, expenses and booked claims are each turned into one row per line, and
 * taxSummary adds up the rows that have the same key. The tax of a record is found once for the
 * whole and then shared among its lines by weight, so the lines don't bring roundings of their own
 * into the sum.
 */
import type { Company } from '../core/company'
import { bookedOn, type ExpenseClaim } from '../core/trade/claims'
import { isSale, T } from '../core/trade/doctypes'
import { type Doc, type DocLine, docTotals, lineCalc, rate, usualTax } from '../core/trade/documents'
import { type Expense, expAmount, expTotals } from '../core/trade/expenses'
import { lineNet } from '../core/trade/figures'
import { datedIn, turnover } from '../core/trade/turnover'
import type { Period } from '../core/values/periods'
import { inOrder, num } from '../core/values/values'
import { expenseParts, GST_PARTS, type GstPart, gstAmounts, gstParts, isIndian } from './gst'
import { lineCode, type TaxCode } from './taxcodes'

/** What was sold or bought at one tax code in a period, in the company's currency. */
export interface TaxSummaryRow {
  side: 'Sales' | 'Purchases'
  code: string
  name: string
  /** In India, whether the customer is registered. */
  b2: 'B2B' | 'B2C' | ''
  /** What is taxed. */
  net: number
  tax: number
  /** The parts that the tax has in India. */
  parts: Partial<Record<GstPart, number>>
}

/** The lines of a record share its tax, as it was rounded. */
interface Shared {
  tax: number
  parts: [part: GstPart, amount: number][]
}

/**
 * The share carries the sign too: -0.25 of a tax of 18 is -4.5, and each part is scaled by the
 * same factor.
 */
const partOf = ({ tax, parts }: Shared, share: number) => ({
  tax: tax * share,
  parts: Object.fromEntries(parts.map(([part, amount]) => [part, amount * share])),
})

/** The buyer owes reverse-charge tax himself. */
const charged = ({ taxInc }: Doc, line: DocLine) => (line.taxCat === 'AE' ? 0 : lineCalc(line, taxInc).tax)

/** The books split the tax on a purchase together with what the company owes itself, and take that off again. */
function splitAsBooked(company: Company, doc: Doc, tax: number, owed: number): Shared['parts'] {
  const names = gstParts(company, doc)
  const own = new Map(gstAmounts(names, owed))
  // Where the parts are two halves, a tax of 100 with 20 owed splits 120 into 60 and 60, takes off
  // 10 and 10, and leaves 50 and 50.
  return gstAmounts(names, tax + owed).map(([part, amount]) => [part, amount - (own.get(part) ?? 0)])
}

function ofDocument(company: Company, doc: Doc): TaxSummaryRow[] {
  const { sale, buy } = T[doc.type] ?? {}
  // A type that neither sells nor buys gets 0, so its rows have no amounts and are dropped when
  // they are added up.
  const sign = sale || buy || 0
  const totals = docTotals(company, doc)
  const tax = usualTax(totals) * rate(company, doc)
  const parts = isIndian(company) ? splitAsBooked(company, doc, tax, buy ? totals.rc * rate(company, doc) : 0) : []
  // This sum is only the base of the weights: lines taxed 6 and 12 get a third and two thirds of
  // the document's tax. If it is 0, the shares are 0 and nothing is divided.
  const exact = doc.lines.reduce((sum, line) => sum + charged(doc, line), 0)
  // A GSTIN has two digits for the state and then a PAN, which begins with five letters. A number
  // that begins with letters therefore counts as B2C.
  const isRegistered = /^\d\d[a-z]{5}/i.test(doc.partyTax?.trim() ?? '')
  return doc.lines.map(line => {
    // Without a code, a line is grouped by its rate, as "?18" for 18, so that different rates stay
    // apart.
    const code = lineCode(company, line, doc.date)
    return {
      side: isSale(doc) ? 'Sales' : 'Purchases',
      code: code?.code ?? `?${num(line.tax)}`,
      name: code?.name ?? `${num(line.tax)}% (no code)`,
      b2: !isIndian(company) ? '' : isRegistered ? 'B2B' : 'B2C',
      net: lineNet(company, doc, line) * sign,
      ...partOf({ tax, parts }, exact && (charged(doc, line) / exact) * sign),
    }
  })
}

const spentAt = (code: TaxCode | undefined) => ({
  side: 'Purchases' as const,
  code: code?.code ?? 'EXP',
  name: code ? `Expenses · ${code.name}` : 'Expenses',
  b2: '' as const,
})

function ofExpense(company: Company, expense: Expense): TaxSummaryRow[] {
  const { net, tax } = expTotals(company, expense)
  const parts = isIndian(company) ? gstAmounts(expenseParts(company, expense), tax) : []
  const sum = (amount: (line: Expense['lines'][number]) => number) =>
    expense.lines.reduce((total, line) => total + amount(line), 0)
  const taxed = (line: Expense['lines'][number]) => expAmount(line) * num(line.tax)
  // The rate is left in percent, as the factor cancels out: 100 at 5 and 200 at 10 weigh 500 and
  // 2000, which gives a fifth and four fifths of the tax.
  const [allNet, allTax] = [sum(expAmount), sum(taxed)]
  return expense.lines.map(line => {
    return {
      ...spentAt(lineCode(company, { tax: line.tax, taxCat: num(line.tax) ? 'S' : 'Z' }, expense.date)),
      net: allNet && (expAmount(line) / allNet) * net,
      ...partOf({ tax, parts }, allTax && taxed(line) / allTax),
    }
  })
}

/** What an employee paid: of it, the amounts are known, but not the rate. */
function ofClaim(company: Company, { lines, decided }: ExpenseClaim): TaxSummaryRow[] {
  const tax = lines.reduce((sum, { vat }) => sum + vat, 0)
  const parts = isIndian(company) ? gstAmounts(expenseParts(company, {}), tax) : []
  return lines.map(({ amount, vat }) => {
    const net = amount - vat
    // An amount of 118 with 18 of tax has a net of 100 and so a rate of 18. Rounding removes what
    // the coins distort, and a net of 0 gives the rate 0 instead of a division by zero.
    const rate = net && Math.round((100 * vat) / net)
    return {
      ...spentAt(lineCode(company, { tax: rate, taxCat: vat ? 'S' : 'Z' }, decided?.d ?? '')),
      net,
      ...partOf({ tax, parts }, tax && vat / tax),
    }
  })
}

/** By side and code. */
export function taxSummary(company: Company, period: Period): TaxSummaryRow[] {
  const { from, to } = period
  const { sales, purchases } = turnover(company, period)
  const sums = new Map<string, TaxSummaryRow>()
  // Ten years have hundreds of thousands of lines.
  function add(row: TaxSummaryRow) {
    const { side, code, name, b2, net, tax, parts } = row
    if (!net && !tax) return
    const key = [side, code, name, b2].join('|')
    const sum = sums.get(key)
    if (!sum) {
      // The first row of a key becomes the running sum and is changed in place. That needs rows
      // that nobody else holds, and the functions above build new ones for each call.
      sums.set(key, row)
      return
    }
    sum.net += net
    sum.tax += tax
    for (const part of GST_PARTS) if (parts[part]) sum.parts[part] = (sum.parts[part] ?? 0) + parts[part]
  }
  for (const doc of [...sales, ...purchases]) ofDocument(company, doc).forEach(add)
  for (const expense of datedIn(company.expenses, from, to)) ofExpense(company, expense).forEach(add)
  for (const claim of company.claims) {
    // A claim counts on the day it was booked, with both ends of the period included. Without such
    // a day it is left out.
    const day = bookedOn(claim)
    if (day && from <= day && day <= to) ofClaim(company, claim).forEach(add)
  }
  return [...sums].sort(([one], [other]) => inOrder(one, other)).map(([, sum]) => sum)
}
