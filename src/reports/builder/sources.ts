/*
 * Describes what the report builder can ask about. For each kind of data there is a way to get its
 * records, the texts that group them and the figures that are added up. The builder goes through
 * the records and hands each one back to the `of` of the chosen parts, so a record has to carry
 * whatever these need. Documents are broken into lines that still add up to the document, and
 * accounting entries into their ledger lines. Access is settled by the reports in `like`, and
 * further by a part that names its own.
 */
import type { JournalEntry, JournalLine } from '../../books/entries'
import { OPENING } from '../../books/entries'
import { journal } from '../../books/journal'
import { GRP, ledgerInfo } from '../../books/ledgers'
import type { Access } from '../../core/access/access'
import type { Company } from '../../core/company'
import { accountOf } from '../../core/money/accounts'
import { isOwed } from '../../core/money/money'
import { taxName } from '../../core/money/region'
import { byId } from '../../core/records/records'
import type { Employee } from '../../core/staff'
import { stockWorth } from '../../core/stock/costing'
import { type Item, uomF } from '../../core/stock/items'
import { stockQty } from '../../core/stock/stock'
import type { Spending } from '../../core/trade/claims'
import { T, typeName } from '../../core/trade/doctypes'
import { type Doc, type DocLine, isReverse, lineCalc } from '../../core/trade/documents'
import { lineNet } from '../../core/trade/figures'
import { type Payment, purposeOf } from '../../core/trade/payments'
import { purchNet, salesNet, spendingIn, taxIn, turnover } from '../../core/trade/turnover'
import type { Period } from '../../core/values/periods'
import { inOrder, num } from '../../core/values/values'
import { moneyMoved } from '../../finance/payments/payments'
import { PAY_TYPES } from '../staff/headcount'

/** Something by which rows are put together, or a figure that is added up. */
interface Part<Fact, Value> {
  /**
   * Undefined becomes an empty text for a group, which is shown as blank, and counts as 0 for a
   * figure.
   */
  of: (company: Company, fact: Fact) => Value | undefined
  /** Who may know of it, where that isn't everybody who has the data. */
  access?: Access
  /** Its texts are ours, such as kinds: nobody typed them. */
  words?: true
}

/**
 * The label can depend on the company, as with the name of its tax. `counts` keeps a figure from
 * being written as money.
 */
interface Measure<Fact> extends Part<Fact, number> {
  label: string | ((company: Company) => string)
  /** It counts something, and is no money. */
  counts?: true
}

interface Data<Fact> {
  label: string
  /** The reports that list the same: whoever may have all of them may have this. */
  like: readonly string[]
  /**
   * Both days of the period belong to it. Stock and employees take no notice of it and give what
   * is there now.
   */
  facts: (company: Company, period: Period) => Iterable<Fact>
  /** By what they can be put together, by their keys in `RB_LAB`. */
  dims: Record<string, Part<Fact, string>>
  measures: Record<string, Measure<Fact>>
}

/** Any of them. What it makes is only given back to it. */
export interface ReportData extends Omit<Data<never>, 'facts'> {
  /**
   * The kind of record is forgotten here so that all data fits into one table. Records may
   * therefore go back only to the parts of the data they came from.
   */
  facts: (company: Company, period: Period) => Iterable<unknown>
}

/**
 * Changes nothing when it runs. It has the compiler check a description against its own kind of
 * record before that kind is forgotten.
 */
const data = <Fact>(described: Data<Fact>): ReportData => described

/** What each way to put rows together is called. */
export const RB_LAB: Record<string, string> = {
  ...{ month: 'Month', year: 'Year', doc: 'Document', type: 'Type', customer: 'Customer' },
  ...{ group: 'Group', region: 'Region', item: 'Item', category: 'Category', salesperson: 'Salesperson' },
  ...{ branch: 'Branch / cost centre', supplier: 'Supplier', payee: 'Payee', direction: 'Direction', party: 'Party' },
  ...{ method: 'Method', account: 'Account', kind: 'Kind', department: 'Department', site: 'Site' },
  ...{ designation: 'Designation', nationality: 'Nationality', payType: 'Pay type' },
}

/** What was there before the first record has no day. */
const START = 'Opening'
/**
 * `2026-02-01` gives `2026-02` with a length of 7 and `2026` with 4. Cutting the opening mark
 * would leave a text that is no period, so it gets a name, which `inTime` puts before the rest.
 */
const onDay = (date: string, length: number) => (date === OPENING ? START : date.slice(0, length))

/** Months and years one after the other. */
export const inTime = (one: string, other: string) =>
  Number(other === START) - Number(one === START) || inOrder(one, other)

const byDate = <Fact>(dateOf: (fact: Fact) => string): Record<string, Part<Fact, string>> => ({
  month: { words: true, of: (_, fact) => onDay(dateOf(fact), 7) },
  year: { words: true, of: (_, fact) => onDay(dateOf(fact), 4) },
})

/** A line of a document in sales or purchases, in the company's currency. What is charged besides has no line. */
interface Traded {
  doc: Doc
  line?: DocLine
  item?: Item
  qty: number
  net: number
  tax: number
}

/** All lines together make up what the documents count in every other report. */
function* tradedIn(company: Company, docs: readonly Doc[], side: 'sale' | 'buy'): Generator<Traded> {
  for (const doc of docs) {
    // Credit notes and returns have to lower the totals, so the sign of the document type goes
    // into net and quantity. The tax needs none here, as it comes through `share` from the signed
    // tax of the document.
    const sign = T[doc.type]?.[side] ?? 0
    // Tax as the lines have it, in the currency of the document. Reverse-charge lines carry none,
    // so they get no part of the document's tax.
    const taxes = doc.lines.map(line => (isReverse(line) ? 0 : lineCalc(line, doc.taxInc).tax))
    const taxed = taxes.reduce((sum, tax) => sum + tax, 0)
    let tax = taxIn(company, doc)
    let net = (side === 'sale' ? salesNet : purchNet)(company, doc)
    // Turns tax on a line into the company's currency. Lines with 10 and 5 in a document whose tax
    // comes to 55.05 give a share of 3.67, so 36.70 and 18.35. Without taxed lines it is 0, which
    // avoids a division by zero.
    const share = taxed ? tax / taxed : 0
    const lines = doc.lines.map((line, at): Traded => {
      const own = { net: sign * lineNet(company, doc, line), tax: share * (taxes[at] ?? 0) }
      // What the lines account for is taken off, so that `net` and `tax` end as the remainder:
      // shipping, or a difference from rounding.
      net -= own.net
      tax -= own.tax
      return { doc, line, item: byId(company.items, line.itemId), qty: sign * num(line.qty) * uomF(line), ...own }
    })
    // If the document comes to 100 and three lines to 33.33 each, the last one becomes 33.34. With
    // shipping, with tax left over that counts as owed, or without any lines, the remainder
    // becomes a record of its own with no quantity.
    const last = lines.at(-1)
    // What rounding left over is no record of its own.
    if (last && !num(doc.shipping) && !isOwed(company, Math.abs(tax))) last.net += net
    else lines.push({ doc, qty: 0, net, tax })
    yield* lines
  }
}

/**
 * Shared by sales and purchases. A record without a line is what was charged besides, hence
 * Shipping. The item's name goes before the text on the line, so lines of one item stay together
 * however they were described.
 */
const TRADED: Record<string, Part<Traded, string>> = {
  ...byDate<Traded>(({ doc }) => doc.date),
  doc: { of: (_: Company, { doc }: Traded) => doc.number },
  type: { words: true, of: (company: Company, { doc }: Traded) => typeName(company, doc.type) },
  item: { of: (_: Company, { line, item }: Traded) => (line ? item?.name || line.desc || 'Other' : 'Shipping') },
  category: { of: (_: Company, { item }: Traded) => item?.category },
  branch: { of: (_: Company, { doc }: Traded) => doc.cc },
}

const tradeMeasures = (net: string): Record<string, Measure<Traded>> => ({
  qty: { label: 'Quantity', counts: true, of: (_, { qty }) => qty },
  net: { label: net, of: (_, { net }) => net },
  tax: { label: taxName, of: (_, { tax }) => tax },
})

/**
 * Group and region come from the customer's record as it is now, and are blank if it isn't found.
 * The customer's name is read from the document and needs no record.
 */
const customerOf = (company: Company, { doc }: Traded) => byId(company.customers, doc.partyId)

/**
 * The sign of `amount` tells the direction: above zero is money received. The measure drops the
 * sign, so without grouping by direction receipts and payments add up.
 */
interface Moved {
  payment: Payment
  amount: number
}

/**
 * One record for each ledger line, so an entry with three lines counts as three.
 */
interface Entered {
  entry: JournalEntry
  line: JournalLine
}

function* enteredIn(company: Company, { from, to }: Period): Generator<Entered> {
  for (const entry of journal(company)) {
    if (entry.date < from) continue
    // Stops at the first entry past the period. That holds only while `journal` gives its entries
    // by date; one out of order would cut off those behind it.
    if (entry.date > to) return
    for (const line of entry.lines) yield { entry, line }
  }
}

/** With all that is written down, as quantities are. */
const NOW = '9999-12-31'

/**
 * Asked for in addition to the staff report, so those without payroll can still count people by
 * department or site.
 */
const OF_PAY: Access = { view: 'payroll' }

/** What a report can be made of. */
export const RB_DATA: Record<string, ReportData> = {
  sales: data<Traded>({
    label: 'Sales lines',
    like: ['itemsales'],
    facts: (company, period) => tradedIn(company, turnover(company, period).sales, 'sale'),
    dims: {
      ...TRADED,
      customer: { of: (_, { doc }) => doc.partyName },
      group: { of: (company, fact) => customerOf(company, fact)?.group },
      region: { of: (company, fact) => customerOf(company, fact)?.region },
      salesperson: { of: (company, { doc }) => byId(company.salespersons, doc.spId)?.name },
    },
    measures: tradeMeasures('Sales (net)'),
  }),
  purch: data<Traded>({
    label: 'Purchase lines',
    like: ['purch'],
    facts: (company, period) => tradedIn(company, turnover(company, period).purchases, 'buy'),
    dims: { ...TRADED, supplier: { of: (_, { doc }) => doc.partyName } },
    measures: tradeMeasures('Purchases (net)'),
  }),
  exp: data<Spending>({
    label: 'Expenses',
    like: ['explist'],
    // A spending doesn't bring its branch along, so it is looked up by id among the expenses and
    // is blank for one that isn't there.
    facts: (company, { from, to }) => spendingIn(company, from, to),
    dims: {
      ...byDate(({ date }) => date),
      category: { of: (_, { category }) => category },
      payee: { of: (_, { payee }) => payee },
      branch: { of: ({ expenses }, { id }) => byId(expenses, id)?.cc },
    },
    measures: {
      net: { label: 'Net', of: (_, { net }) => net },
      tax: { label: taxName, of: (_, { tax }) => tax },
      total: { label: 'Total', of: (_, { total }) => total },
    },
  }),
  pay: data<Moved>({
    label: 'Money received / paid',
    like: ['payrep', 'paymade'],
    facts: moneyMoved,
    dims: {
      ...byDate(({ payment }) => payment.date),
      direction: { words: true, of: (_, { amount }) => (amount > 0 ? 'Received' : 'Paid') },
      party: { of: (company, { payment }) => purposeOf(company, payment).party },
      method: { words: true, of: (_, { payment }) => payment.method },
      account: { of: (company, { payment }) => accountOf(company, payment.accountId)?.name },
    },
    measures: { amount: { label: 'Amount', of: (_, { amount }) => Math.abs(amount) } },
  }),
  stock: data<Item>({
    label: 'Stock now',
    like: ['stock'],
    // Items without tracking have no stock to count and are left out, as a row of zeros would say
    // nothing.
    facts: ({ items }) => items.filter(({ track }) => track),
    dims: {
      item: { of: (_, { name }) => name },
      category: { of: (_, { category }) => category },
      supplier: { of: ({ suppliers }, { supplierId }) => byId(suppliers, supplierId)?.name },
    },
    measures: {
      qty: { label: 'Quantity', counts: true, of: (company, { id }) => stockQty(company, id) },
      value: { label: 'Value', access: { right: 'cost' }, of: (company, { id }) => stockWorth(company, id, NOW) },
    },
  }),
  staff: data<Employee>({
    label: 'Employees',
    like: ['h_dir'],
    // Whoever has left is not counted, even if the query names a period in which he still worked.
    facts: ({ employees }) => employees.filter(({ status }) => status !== 'left'),
    dims: {
      department: { of: (_, { dept }) => dept },
      site: { of: (_, { site }) => site },
      designation: { of: (_, { designation }) => designation },
      nationality: { of: (_, { nationality }) => nationality },
      payType: { words: true, access: OF_PAY, of: (_, { payType }) => PAY_TYPES[payType || 'monthly'] },
    },
    measures: {
      people: { label: 'People', counts: true, of: () => 1 },
      basic: { label: 'Basic salary', access: OF_PAY, of: (_, { basic }) => num(basic) },
      gross: {
        label: 'Fixed monthly pay',
        access: OF_PAY,
        // The fixed parts of pay: a basic salary of 1000 with 500 for housing and 200 for
        // transport makes 1700.
        of: (_, { basic, housing, transport, otherAllow }) =>
          num(basic) + num(housing) + num(transport) + num(otherAllow),
      },
    },
  }),
  gl: data<Entered>({
    label: 'Accounting entries',
    like: ['journal'],
    facts: enteredIn,
    dims: {
      ...byDate(({ entry }) => entry.date),
      account: { of: (company, { line }) => ledgerInfo(company, line.a).name },
      group: { words: true, of: (company, { line }) => GRP.get(ledgerInfo(company, line.a).group)?.n },
      kind: { words: true, of: (_, { entry }) => entry.type },
    },
    measures: {
      debit: { label: 'Debit', of: (_, { line }) => line.dr },
      credit: { label: 'Credit', of: (_, { line }) => line.cr },
      net: { label: 'Debit − credit', of: (_, { line }) => line.dr - line.cr },
    },
  }),
}
