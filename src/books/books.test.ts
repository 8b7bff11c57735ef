/*
 * Tests the books by reaching the same figures in two ways and comparing them. Made-up companies
 * are walked through month by month, so that journal, ledger balances, statements and party
 * balances have to agree. One company then goes through hundreds of random changes and is compared
 * with a fresh copy of itself after each. The trial balance of the sample company is added up by
 * hand from its records, and a last test rounds half a coin on both sides. The tests share
 * `journalRewrites`, so what one adds to it has to be gone before the next starts.
 */
import { expect, test } from 'vitest'
import { mixedCompany } from '../../bench/mixed'
import type { Company } from '../core/company'
import { type Name, TABLES } from '../core/kinds/collections'
import { type AnyRecord, recordsOf } from '../core/kinds/references'
import { byId, choose, put, remove } from '../core/records/records'
import { chance } from '../core/sample/chance'
import { sampleCo } from '../core/sample/sample'
import type { Settings } from '../core/settings/settings'
import { stockSummary } from '../core/stock/costing'
import { lineBase } from '../core/trade/documents'
import { baseTotalOf, isOpen, paidOf } from '../core/trade/figures'
import { custBalance, receivable, suppBalance } from '../core/trade/parties'
import { turnover } from '../core/trade/turnover'
import { addDays, addMonths } from '../core/values/dates'
import { num } from '../core/values/values'
import { install } from '../tax/extrataxes'
import { balances, ledgerBal } from './balances'
import { goodsCosts } from './goods'
import { journal, journalRewrites } from './journal'
import { bothSides, bsFigures, plFigures } from './statements'

install()

/** What was sold and spent in a period, in coins. */
function tradeIn(company: Company, from: string, to: string) {
  const { net, spent, nonStock } = turnover(company, { from, to })
  const cogs = [...goodsCosts(company, { from, to }).values()].reduce((sum, cost) => sum + cost, 0)
  return coins({ net, cogs, spent, nonStock })
}

/** The same from the entries of documents and expenses. */
function bookedIn(company: Company, from: string, to: string) {
  // The names are those that `tradeIn` returns, since the two results are compared as whole
  // objects.
  const found = { net: 0, cogs: 0, spent: 0, nonStock: 0 }
  for (const { date, lines, src } of journal(company)) {
    if (date < from || date > to) continue
    for (const { a, dr, cr } of lines) {
      // Cost of goods counts from whatever entry booked it. The other three figures count only
      // from documents and expenses, so a voucher on SALES, for one, leaves them alone.
      if (a === 'COGS') found.cogs += dr - cr
      if (!['doc', 'exp'].includes(src?.k ?? '')) continue
      // Income stands on the credit side, so it is credit minus debit here, the other way round
      // than for costs.
      if (a === 'SALES' || a === 'SHIP_INC') found.net += cr - dr
      if (a === 'PURCH') found.nonStock += dr - cr
      if (a.startsWith('X:')) found.spent += dr - cr
    }
  }
  return coins(found)
}

/**
 * Rounds to thousandths. The small addition lifts a half that binary fractions left just short:
 * 1.2345 gives 1235 even if it comes as 1234.4999999. `|| 0` turns -0 into 0, which `toEqual`
 * would tell apart.
 */
const coins = (sums: Record<string, number>) =>
  Object.fromEntries(Object.entries(sums).map(([name, sum]) => [name, Math.round(sum * 1000 + 1e-4) || 0]))

// Dinars have three decimals and yen have none, so rounding is tried with more than the usual two.
test.each<[string, () => Company]>([
  ['the sample company', sampleCo],
  ['a company in dirhams', () => mixedCompany('AED')],
  ['one in dinars', () => mixedCompany('KWD')],
  ['one in rupees', () => mixedCompany('INR')],
  ['one in yen', () => mixedCompany('JPY')],
])('the books of %s agree with its records', (_, make) => {
  const company = make()
  const entries = journal(company)
  for (const { ref, type, lines } of entries) {
    const difference = lines.reduce((sum, { dr, cr }) => sum + dr - cr, 0)
    expect(Math.abs(difference), `${type} ${ref}`).toBeLessThan(1e-6)
    // What binary fractions leave is no amount.
    for (const { a, dr, cr } of lines) expect(Math.max(dr, cr), `${type} ${ref} ${a}`).toBeGreaterThan(1e-9)
  }
  for (const { id } of company.customers) expect(ledgerBal(company, `C:${id}`)).toBeCloseTo(custBalance(company, id), 6)
  for (const { id } of company.suppliers)
    expect(-ledgerBal(company, `S:${id}`)).toBeCloseTo(suppBalance(company, id), 6)
  // Only balances above zero count, for each party by itself: customers at 100 and -30 make 100
  // owed, not 70.
  const owed = (prefix: string) =>
    [...balances(company)].reduce((sum, [id, amount]) => sum + (id.startsWith(prefix) ? Math.max(0, amount) : 0), 0)
  expect(receivable(company)).toBeCloseTo(owed('C:'), 6)
  const value = stockSummary(company).reduce((sum, row) => sum + row.value, 0)
  expect(ledgerBal(company, 'STOCK')).toBeCloseTo(value, 3)

  // Month by month, from before the first record until after the last.
  let profit = 0
  let from = ''
  // Entries dated up to 1900-01-01 don't set the start, or the loop would run through all the
  // months since.
  const first = entries.find(({ date }) => date > '1900-01-01')?.date ?? ''
  // Forty days past the last entry always take in the first of the next month, so the last `to`
  // isn't before that entry. With a last entry on 2025-03-01 the limit is 2025-04-10, and the
  // round for 2025-04-01 looks up to 2025-03-31.
  for (
    let month = `${first.slice(0, 7)}-01`;
    month < addDays(entries.at(-1)?.date ?? '', 40);
    month = addMonths(month, 1)
  ) {
    const to = addDays(month, -1)
    // In the first round `from` is empty, which takes in all that is older. Later ones begin the
    // day after the last `to`, so each day counts once and `profit` is what the balance sheet
    // should show at `to`.
    profit += plFigures(company, from, to).net
    if (from) expect(tradeIn(company, from, to), to).toEqual(bookedIn(company, from, to))
    const { pl, diff } = bsFigures(company, to)
    expect(
      [diff, pl - profit].map(Math.abs).every(odd => odd < 1e-5),
      to,
    ).toBe(true)
    from = month
  }
  // Without a period all entries count, so this also shows that the loop left none out.
  expect(plFigures(company).net).toBeCloseTo(profit, 5)
  const all = [...balances(company).values()]
  expect(all.reduce((sum, balance) => sum + balance, 0)).toBeCloseTo(0, 5)
})

test('after any change, the books are those of a company that is seen for the first time', () => {
  // Tax by customer, as countries with several taxes have it.
  journalRewrites.push(({ docs, customers }, entry) => {
    // Gives nothing for an entry that isn't of a document or whose party is no customer; such
    // entries stay as they are.
    const customer = entry.src?.k === 'doc' && byId(customers, byId(docs, entry.src.id)?.partyId)
    if (!customer) return entry
    // The ledger is called by the customer's name, so a mere change of that name has to reach the
    // entries of the customer's documents.
    return { ...entry, lines: entry.lines.map(line => (line.a === 'VAT_OUT' ? { ...line, a: customer.name } : line)) }
  })
  const company = mixedCompany('AED', 150)
  const draw = chance()
  const pick = <Value>(values: readonly Value[]) => values[draw(0, values.length - 1)] as Value
  const used = TABLES.filter(name => company[name].length)
  const choices: Partial<Settings>[] = [
    { costMethod: 'fifo' },
    { costMethod: 'avg' },
    { taxRound: 'none' },
    { taxRound: 'line' },
    { stockOn: 'delivery' },
    { stockOn: 'invoice' },
  ]
  const removed: [Name, AnyRecord][] = []
  for (let i = 0; i < 600; i++) {
    const name = pick(used)
    const records = recordsOf(company, name)
    const record = pick(records)
    const change = draw(0, 9)
    // Of ten draws, 0 changes a setting, 1 to 3 remove a record, 4 and 5 put back the one removed
    // last, and the rest overwrite a record with another's content under its own id. A draw whose
    // condition fails falls through to the next case, so the last record of a list isn't picked
    // for removal.
    if (change === 0) choose(company, pick(choices))
    else if (change < 4 && records.length > 1) {
      removed.push([name, record])
      remove(company, name, record.id)
    } else if (change < 6 && removed.length) put(company, ...(removed.pop() as [Name, never]))
    // It says what another one does.
    else if (record) put(company, name, { ...pick(records), id: record.id } as never)
    // The copy shares all records and settings but is another object, so nothing remembered for
    // the first one applies to it. Balances are sorted because the order in which ledgers turn up
    // is no part of the comparison.
    const [kept, anew] = [company, { ...company }].map(each => [
      journal(each),
      [...balances(each)].sort(),
      each.customers.map(({ id }) => custBalance(each, id)),
      each.suppliers.map(({ id }) => suppBalance(each, id)),
      turnover(each, { from: '2025-01-01', to: '2025-06-15' }),
      each.docs.map(doc => [isOpen(each, doc), paidOf(each, doc), baseTotalOf(each, doc)]),
    ])
    // Comparing text is the quick way through 600 rounds; `toEqual` runs only where the texts
    // differ, and then shows where.
    if (JSON.stringify(kept) !== JSON.stringify(anew)) expect(kept, `change ${i}, in ${name}`).toEqual(anew)
  }
  // The next test expects output tax under VAT_OUT.
  journalRewrites.pop()
})

test('the trial balance of the sample company, from sums of its records', () => {
  const company = sampleCo()
  const { accounts, customers, suppliers, items, ledgers, docs, expenses, payments, transfers, empTx, vouchers } =
    company
  const expected = new Map<string, number>()
  const add = (amounts: Record<string, number>) => {
    for (const ledger in amounts) expected.set(ledger, (expected.get(ledger) ?? 0) + num(amounts[ledger]))
  }
  for (const { id, opening } of accounts) add({ [`A:${id}`]: opening })
  for (const { id, opening } of ledgers) add({ [id]: num(opening) })
  for (const { id, openBal } of customers) add({ [`C:${id}`]: num(openBal) })
  for (const { id, openBal } of suppliers) add({ [`S:${id}`]: -num(openBal) })
  for (const { track, openQty, cost } of items) if (track) add({ STOCK: num(openQty) * num(cost) })
  // Has to come after all openings and before anything else, as it balances just what is there by
  // now: 500 in an account and -200 for a supplier make -300.
  add({ OPEN_EQ: -[...expected.values()].reduce((sum, amount) => sum + amount, 0) })

  for (const { type, partyId, lines } of docs) {
    const net = lines.reduce((sum, line) => sum + lineBase(line) * (1 - num(line.disc) / 100), 0)
    // Other types have no sign and add nothing here; purchase bills have their own line below.
    const sign = { TI: 1, CN: -1 }[type]
    // Five per cent, rounded to hundredths: a net of 200 gives 10, so an invoice adds 210 to the
    // customer, -200 to SALES and -10 to VAT_OUT.
    const tax = Math.round(net * 5 + 1e-6) / 100
    if (sign) add({ [`C:${partyId}`]: sign * (net + tax), SALES: -sign * net, VAT_OUT: -sign * tax })
    if (type === 'PB') add({ STOCK: net, VAT_IN: tax, [`S:${partyId}`]: -net - tax })
  }
  for (const { supplierId, category, lines } of expenses)
    for (const { qty, price, tax } of lines) {
      // `tax` is a rate in per cent, and unlike above its amount isn't rounded.
      const [net, share] = [num(qty) * num(price), num(tax) / 100]
      const party = supplierId ? `S:${supplierId}` : 'AP_EXP'
      add({ [`X:${category}`]: net, VAT_IN: net * share, [party]: -net * (1 + share) })
    }
  for (const { accountId, docId, expId, amount } of payments) {
    const doc = docs.find(({ id }) => id === docId)
    const expense = expenses.find(({ id }) => id === expId)
    const bought = expense ? expense.supplierId : doc?.type === 'PB' && doc.partyId
    const sold = !expense && doc?.type !== 'PB'
    // Whatever is for neither an expense nor a purchase bill came from a customer. An expense
    // without a supplier is settled in AP_EXP, where it was booked above.
    const party = sold ? `C:${doc?.partyId}` : bought ? `S:${bought}` : 'AP_EXP'
    const received = sold ? num(amount) : -num(amount)
    add({ [`A:${accountId}`]: received, [party]: -received })
  }
  for (const { from, to, amount } of transfers) add({ [`A:${from}`]: -num(amount), [`A:${to}`]: num(amount) })
  for (const { empId, accountId, amount } of empTx) add({ [`E:${empId}`]: amount, [`A:${accountId}`]: -amount })
  for (const { lines } of vouchers) for (const { acc, dr, cr } of lines) add({ [acc]: num(dr) - num(cr) })

  // What came into stock and isn't there any more was sold, but for what was lost.
  const lost = ledgerBal(company, 'STOCK_ADJ')
  // With 1000 that came in, 300 still there and 50 lost, 650 were sold; STOCK then goes down by
  // 700 to the 300 that are left.
  const sold = (expected.get('STOCK') ?? 0) - stockSummary(company).reduce((sum, { value }) => sum + value, 0) - lost
  add({ STOCK: -sold - lost, COGS: sold, STOCK_ADJ: lost })

  const shown = (figures: Map<string, number>) =>
    Object.fromEntries([...figures].map(([id, amount]) => [id, amount.toFixed(2).replace('-0.00', '0.00')]))
  const found = shown(balances(company))
  expect(shown(expected)).toMatchObject(found)
  // The line above finds ledgers that only the books have. This one goes the other way, and a
  // ledger missing from the books counts as zero.
  for (const [id, amount] of Object.entries(shown(expected))) expect(found[id] ?? '0.00', id).toBe(amount)
})

test('both sides of the books read the same, also where they come to half a coin', () => {
  // The first three make 0.305 and the last takes off as much. In binary fractions 0.1 + 0.2 is
  // slightly more than 0.3, so the two sides could round apart.
  const all = new Map([0.1, 0.2, 0.005, -0.305].map((balance, at) => [String(at), balance]))
  const [debits, credits] = bothSides(all)
  expect(debits).toBe(credits)
})
