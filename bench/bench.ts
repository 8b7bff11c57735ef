/*
 * Runs a fixed list of operations on two generated companies, one ten times the size of the other,
 * and prints the median time of each with the ratio between the sizes. Each company is turned into
 * text and loaded back, and that text also feeds the loading test. The entries of LINES then run
 * in order on the same open company, so what one of them changes is still there for the next. The
 * making of the saved text is measured apart, once before these runs and once after them.
 */
import { balances as ledgers } from '../src/books/balances'
import type { Company } from '../src/core/company'
import { normalize } from '../src/core/normalize'
import { put } from '../src/core/records/records'
import { snapshot, storeParts } from '../src/core/saving/text'
import { avgCost, stockSummary } from '../src/core/stock/costing'
import { stockQty } from '../src/core/stock/stock'
import { openStore, type Store, storeWith } from '../src/core/store'
import { type Doc, docTotals } from '../src/core/trade/documents'
import { openDocs } from '../src/core/trade/figures'
import { nextNumber } from '../src/core/trade/numbering'
import { custBalance, suppBalance } from '../src/core/trade/parties'
import type { Payment } from '../src/core/trade/payments'
import { periodOf } from '../src/core/values/periods'
import { binDocument } from '../src/documents/changes/binning'
import { storeDocument } from '../src/documents/storing'
import { newSalesperson } from '../src/parties/salespersons'
import { install as entries } from '../src/reports/books/entries'
import { buildReport } from '../src/reports/reports'
import { install as items } from '../src/reports/trade/items'
import { tradingCompany } from './company'

// How long the work on a company takes, and how that grows with its records. Ten times the records should take ten
// times as long, and what depends on a few of them no longer at all. Memory makes large companies somewhat slower than
// that: up to 20 is normal, as "Store as text" shows, whose work is the engine's own.

const SIZES = [5_000, 50_000]

const newest = (company: Company) => company.docs.at(-1) as Doc
/**
 * The generator gives types in a cycle of ten, and the last document has index 4,999 or 49,999.
 * Both end in 9, which is a "PB", so this party is a supplier and suppBalance is the function to
 * ask.
 */
const party = (company: Company) => newest(company).partyId as string
const item = (company: Company) => newest(company).lines[0]?.itemId as string

/**
 * The clock gives a different ref at each call, so no run puts a record equal to the one before.
 * The id stays that of the newest document.
 */
const changed = (company: Company): Doc => ({ ...newest(company), ref: String(performance.now()) })
const change = (company: Company) => put(company, 'docs', changed(company))
/**
 * Repeated runs use the same id "new" and differ in the amount alone.
 */
const pay = (company: Company) =>
  put(company, 'payments', { ...(company.payments[0] as Payment), id: 'new', amount: performance.now() })
const hire = (company: Company) => put(company, 'salespersons', { ...newSalesperson(), id: 'new' })

interface Line {
  name: string
  run: (company: Company, text: string) => unknown
  /** What happens before each run, outside the time. */
  before?: (company: Company) => void
}

/**
 * The number of calls grows with the company too: 35 customers and 15 suppliers at 5,000
 * documents, 350 and 150 at 50,000. If each call went through all documents, that would be 250,000
 * steps against 25 million, a ratio of 100 instead of 10.
 */
const balances = (company: Company) => [
  company.customers.map(({ id }) => custBalance(company, id)),
  company.suppliers.map(({ id }) => suppBalance(company, id)),
]

const LINES: Line[] = [
  { name: 'Load the store', run: (_, text) => load(text) },
  { name: 'Store as text', run: company => JSON.stringify(storeWith(company)) },
  {
    name: 'Totals of all documents',
    // The sum mixes types and currencies, so it is work to be timed and no figure of the books.
    run: company => company.docs.reduce((sum, doc) => sum + docTotals(company, doc).total, 0),
  },
  // Nothing is known yet of a copy.
  { name: 'All balances, for the first time', run: company => balances({ ...company }) },
  { name: 'All balances, after a change', before: change, run: balances },
  { name: 'All stock and its costs, for the first time', run: company => stockSummary({ ...company }) },
  { name: 'All stock and its costs, after a change', before: change, run: company => stockSummary(company) },
  { name: 'All ledgers, for the first time', run: company => ledgers({ ...company }) },
  { name: 'All ledgers, after a change', before: change, run: company => ledgers(company) },
  { name: 'All ledgers, after a payment', before: pay, run: company => ledgers(company) },
  { name: 'All ledgers, after a change elsewhere', before: hire, run: company => ledgers(company) },
  { name: 'What is still to be paid, after a payment', before: pay, run: company => openDocs(company) },
  { name: 'Store a document', run: company => storeDocument(company, changed(company)) },
  { name: 'Its balance, after a change', before: change, run: company => suppBalance(company, party(company)) },
  {
    name: 'Stock and cost of its item, after a change',
    before: change,
    run: company => [stockQty(company, item(company)), avgCost(company, item(company))],
  },
  {
    name: 'Journal of all years, after a change',
    before: change,
    run: company => buildReport(company, 'journal', periodOf(company, 'all')),
  },
  {
    name: 'Statement of all sales, after a change',
    before: change,
    run: company => buildReport(company, 'ledger_acc', { ...periodOf(company, 'all'), acc: 'SALES' }),
  },
  {
    name: 'Profit of all items, after a change',
    before: change,
    run: company => buildReport(company, 'itemprofit', periodOf(company, 'all')),
  },
  { name: 'Next number, after a change', before: change, run: company => nextNumber(company, 'TI') },
  {
    name: 'Delete a document, and look up another',
    // The deletion belongs to the measured time here, so there is no "before". The tenth document
    // is looked up anew at each run. As the last entry, it leaves the documents alone until all
    // others are timed.
    run(company) {
      binDocument(company, company.docs[9]?.id as string)
      return suppBalance(company, party(company))
    },
  },
]

/**
 * 16 million numbers of 8 bytes are 128 MB. They are allocated once, so that no run pays for it.
 */
const other = new Float64Array(16e6)

/** Other work, as between two clicks: a small company would else stay in the processor's cache and look too fast. */
function workElsewhere() {
  // Eight numbers fill 64 bytes, the usual cache line, so one write in eight is enough to touch
  // them all.
  for (let i = 0; i < other.length; i += 8) other[i] = i
}

/** The median of several runs, in milliseconds. */
function time({ run, before }: Line, company: Company, text: string): number {
  const times: number[] = []
  const end = performance.now() + 1500
  // At least nine runs, however slow, then more until 1.5 seconds are over or 1,000 are reached.
  // The preparation counts towards the 1.5 seconds, though not towards the result.
  while (times.length < 9 || (performance.now() < end && times.length < 1000)) {
    before?.(company)
    // Comes after the change, so that what the change has just touched is pushed out of the cache
    // as well.
    workElsewhere()
    const start = performance.now()
    run(company, text)
    times.push(performance.now() - start)
  }
  // Without a comparison, sort would order the numbers as text. Of nine times this takes the
  // fifth, of ten the upper of the two in the middle.
  return times.sort((a, b) => a - b)[times.length >> 1] as number
}

/** How long the making of the text that is saved holds up everything else at a stretch. */
async function longestStep(store: Store): Promise<number> {
  let longest = 0
  let last = performance.now()
  let saving = true
  // Asks for its next turn as soon as it has run, so the gap between two turns is the time in
  // which nothing else got one.
  const tick = () => {
    longest = Math.max(longest, performance.now() - last)
    last = performance.now()
    if (saving) setImmediate(tick)
  }
  setImmediate(tick)
  await storeParts(snapshot(store))
  saving = false
  // Counts the last gap, up to the end of the saving. As saving is false by now, it asks for no
  // further turn.
  tick()
  return longest
}

const load = (text: string): Store => {
  const store: Store = JSON.parse(text)
  normalize(store)
  return store
}
const open = (store: Store) => store.cos[store.meta.current] as Company

entries()
items()
const results: number[][] = []
for (const size of SIZES) {
  const text = JSON.stringify(storeWith(tradingCompany(size)))
  const store = load(text)
  openStore(store)
  console.log(`${size.toLocaleString('en')} documents, ${(text.length / 1e6).toFixed(1)} MB`)
  const first = await longestStep(store)
  change(open(store))
  // The entries are evaluated from left to right, so the second save is measured after all lines
  // have run. The order has to match that of the names below.
  results.push([...LINES.map(line => time(line, open(store), text)), first, await longestStep(store)])
}
const names = [
  ...LINES.map(({ name }) => name),
  'Longest step of the first save',
  'Longest step of a save after a change',
]

const cell = (value: number, decimals: number) => value.toFixed(decimals).padStart(12)
console.log(
  `\n${''.padEnd(44)}${SIZES.map(size => `${size / 1000}k, ms`.padStart(12)).join('')}${'ratio'.padStart(12)}`,
)
for (const [i, name] of names.entries()) {
  // Results are kept by size and then by row, so this picks one row out of both sizes. With 2 ms
  // and 24 ms the ratio reads 12.0.
  const [small = 0, large = 0] = results.map(times => times[i])
  console.log(name.padEnd(44) + cell(small, 3) + cell(large, 3) + cell(large / small, 1))
}
