/*
 * Follows foreign currency from the rate table to the ledger: payments at other rates than booked,
 * revaluation at a month's end, the gain report, imported rates and what was open on a day. The
 * helpers all work on the one company that beforeEach replaces. Rates must be added before a
 * document that depends on them is made, as it takes the latest one up to its date unless it
 * brings its own. One long test mixes these steps at random for a year and checks that the books
 * still agree.
 */
import { beforeEach, expect, test } from 'vitest'
import { balances } from '../../books/balances'
import { journal } from '../../books/journal'
import { type Company, newCompany } from '../../core/company'
import { binRecord, restoreRecord } from '../../core/kinds/recordbin'
import { coinDec, inCoins, moneyRound } from '../../core/money/money'
import { fxAdd, fxRateOn } from '../../core/money/rates'
import { allBy, byId, choose } from '../../core/records/records'
import { chance } from '../../core/sample/chance'
import { openStore, storeWith } from '../../core/store'
import { applyCredit } from '../../core/trade/crediting'
import type { Doc } from '../../core/trade/documents'
import { custBalance, suppBalance } from '../../core/trade/parties'
import { docBalance } from '../../core/trade/payments'
import { addDays, addMonths, monthEnd } from '../../core/values/dates'
import { binDocument, restoreDocument } from '../../documents/changes/binning'
import { makeDocument } from '../../documents/making'
import { storeDocument } from '../../documents/storing'
import * as exchange from '../../reports/books/exchange'
import { buildReport } from '../../reports/reports'
import { payItems } from '../payments/allocating'
import { openItems } from '../payments/openitems'
import { deletePayment, newEntry, payDocument } from '../payments/payments'
import { importRates } from './ratefile'
import { fxOpenItems, revalChecks, revalue } from './revaluation'

// Done once, before a test asks buildReport for "fxgl".
exchange.install()
let company: Company

beforeEach(() => {
  company = newCompany({
    customers: ['amal', 'badr'].map(id => ({ id, name: id })),
    suppliers: ['dana', 'emad'].map(id => ({ id, name: id })),
  })
  openStore(storeWith(company))
})

/**
 * Bills go to dana and the rest to amal unless a party is given. With one line, quantity 1 and no
 * tax, the total is just the price.
 */
const make = (type: string, price: number, cur: string, date: string, more: Partial<Doc> = {}) => {
  const partyId = more.partyId ?? (type === 'PB' ? 'dana' : 'amal')
  const party = { ...more, partyId, partyName: partyId }
  const lines = [{ desc: 'Goods', qty: 1, price, tax: 0 }]
  return storeDocument(company, makeDocument(company, type, { ...party, date, cur, lines }))
}
/**
 * Without a rate the payment takes the table's for its day and is marked "table"; a given one is
 * marked "manual".
 */
const pay = (doc: Doc, amount: number, date: string, rate?: number) =>
  payDocument(company, doc, { ...newEntry(company, amount), date }, { rate })
/**
 * Debit less credit, so what a customer owes is positive, and what is owed to a supplier or was
 * gained is negative. An account without entries gives 0.
 */
const ledger = (id: string, from?: string, to?: string) => balances(company, from, to).get(id) ?? 0
/**
 * The last cell of the report's foot is the total, with a gain as a positive number, opposite in
 * sign to the ledger.
 */
const gained = (from: string, to: string) => buildReport(company, 'fxgl', { from, to }).foot?.at(-1)
const usd = (date: string, rate: number) => fxAdd(company, { cur: 'USD', date, rate })

test('what is paid at another rate than it was booked gains or loses, once', () => {
  usd('2025-01-01', 3.6)
  usd('2025-02-01', 3.65)
  const [invoice, bill] = [make('TI', 1000, 'USD', '2025-01-10'), make('PB', 1000, 'USD', '2025-01-10')]
  expect(invoice).toMatchObject({ rate: 3.6, rateDate: '2025-01-01', rateSrc: 'manual' })
  pay(invoice, 400, '2025-01-20')
  expect(ledger('FX')).toBe(0)
  pay(invoice, 600, '2025-02-03')
  // Booked at 1000 × 3.6 = 3600, received as 400 × 3.6 + 600 × 3.65 = 3630. The 30 more is a gain,
  // hence a credit.
  expect([ledger('A:acBank'), ledger('C:amal'), ledger('FX')].map(amount => moneyRound(amount))).toEqual([3630, 0, -30])
  // The bill was booked at 3600 and costs 3700, a loss of 100, which takes FX from -30 to 70.
  pay(bill, 1000, '2025-02-03', 3.7)
  expect([ledger('S:dana'), ledger('FX')].map(amount => moneyRound(amount))).toEqual([0, 70])
  expect(company.payments.map(({ rate, rateSrc }) => [rate, rateSrc])).toEqual([
    [3.6, 'table'],
    [3.65, 'table'],
    [3.7, 'manual'],
  ])
  // A rate of 0 is refused, not taken as left out.
  expect(() => pay(make('TI', 5, 'USD', '2025-01-10'), 5, '2025-02-03', 0)).toThrow('Enter the exchange rate')
})

test('one amount pays foreign invoices at the rate of its day, or none where that isn’t known', () => {
  usd('2025-01-01', 3.6)
  fxAdd(company, { cur: 'EUR', date: '2025-01-01', rate: 4 })
  const invoices = [make('TI', 100, 'USD', '2025-01-10'), make('TI', 100, 'EUR', '2025-01-11')]
  usd('2025-02-01', 3.7)
  const receive = (amount: number, date: string) =>
    payItems(company, { side: 'c', partyId: 'amal' }, openItems(company, 'c', 'amal'), {
      ...newEntry(company, amount),
      date,
    })
  // The day before the first rate, so there is nothing to convert with.
  expect(() => receive(700, '2024-12-31')).toThrow('No USD rate for 31 Dec 2024')
  // The older invoice takes 100 × 3.7 = 370. The other 330 pays 82.5 EUR at 4 and leaves 17.5
  // open. Only the dollar moved, so FX holds a gain of 10.
  expect(receive(700, '2025-02-01').advance).toBe(0)
  expect(invoices.map(doc => moneyRound(docBalance(company, doc)))).toEqual([0, 17.5])
  expect(moneyRound(ledger('FX'))).toBe(-10)
})

test('what is open is revalued for each party, taken back the next day, and never twice', () => {
  usd('2025-01-01', 3.6)
  make('TI', 500, 'USD', '2025-01-10')
  make('PB', 800, 'USD', '2025-01-10')
  make('CN', 100, 'USD', '2025-01-12', { partyId: 'badr' })
  make('INV', 100, 'JPY', '2025-01-31', { rate: 0.025 })
  const day = '2025-01-31'
  // The yen invoice carries its own rate, but revaluing needs one from the table.
  expect(() => revalue(company, day)).toThrow('Missing closing rate for JPY on 31 Jan 2025')
  fxAdd(company, { cur: 'JPY', date: '2025-01-31', rate: 0.025 })
  usd('2025-01-31', 3.7)
  // The dollar rose by 0.1: the invoice of 500 gains 50, the bill of 800 loses 80 and the credit
  // note of 100 loses 10, which makes -40. The yen rate didn't move.
  expect(revalue(company, day)).toEqual({ gain: -40 })
  expect(company.vouchers).toMatchObject([{ number: 'JV-2025-0001', date: day, revDate: '2025-02-01', fxReval: day }])
  expect(['FX_UNR', 'C:badr'].map(id => moneyRound(ledger(id, day, day)))).toEqual([40, -10])
  // Over all days the entry and its reversal cancel out, so the loss shows on the day alone and is
  // gone over the quarter.
  expect([ledger('FX_UNR'), gained(day, day), gained('2025-01-01', '2025-03-31')]).toEqual([0, -40, 0])
  expect(() => revalue(company, day)).toThrow('already exists')
  const checked = (from: string, to: string) => revalChecks(company, { from, to }).map(({ lvl, n }) => `${lvl}: ${n}`)
  expect(checked('', day)).toEqual(['ok: Posted'])
  // Written after the voucher was posted but dated before it, so the voucher no longer fits what
  // was open that day.
  const late = make('TI', 10, 'USD', '2025-01-20')
  const changed =
    'warn: What was open on 31 Jan 2025 has changed since it was posted – delete the voucher and post it again'
  expect(checked('', day)).toEqual([changed])
  const missing = 'warn: 5 open foreign document(s) – post the revaluation'
  // The late invoice is the fifth open document, beside the four made above.
  expect(checked('', '2025-02-28')).toEqual([changed, missing])
  expect(checked('2025-02-01', '2025-02-28')).toEqual([missing])
  // Paid on the closing day itself, the late invoice is no longer open then, and the voucher fits
  // again.
  pay(late, 10, '2025-01-31')
  expect(checked('', day)).toEqual(['ok: Posted'])

  // With the first voucher in the bin the day can be posted again. Restoring it would give the day
  // two revaluations, so that is refused.
  binRecord(company, 'vouchers', company.vouchers[0]?.id ?? '')
  revalue(company, day)
  expect(() => restoreRecord(company, company.binRec[0]?.id ?? '')).toThrow('stays in the bin')
})

/** What one unit is worth in dirhams. */
const WORTH = { AED: 1, USD: 3.6725, EUR: 4.01, KWD: 11.95, JPY: 0.0243 }

test.each(['AED', 'KWD', 'JPY'] as const)('a year in four currencies is explained to the coin, in %s', currency => {
  const decimals = coinDec(currency)
  choose(company, { currency, decimals })
  const draw = chance()
  // Stays below 1, so the index in one() never runs past the end of its list.
  const luck = () => draw(0, 999_999) / 1e6
  const one = <Value>(values: readonly Value[]) => values[Math.floor(luck() * values.length)] as Value
  const curs = (Object.keys(WORTH) as (keyof typeof WORTH)[]).filter(cur => cur !== currency)
  const first = '2025-01-01'
  for (let month = 0; month < 12; month++) {
    const start = addMonths(first, month)
    // Three rates a month for each currency, up to 5% either side of its worth. Six significant
    // digits, not fixed decimals, keep small rates exact: a yen is about 0.00203 dinars.
    for (const cur of curs)
      for (const date of [start, addDays(start, 14), monthEnd(start)])
        fxAdd(company, {
          cur,
          date,
          rate: Number(((WORTH[cur] / WORTH[currency]) * (0.95 + luck() / 10)).toPrecision(6)),
        })
    for (let step = 0; step < 25; step++) {
      // Adds 0 to 27 days, so the date stays within its month, even in February.
      const date = addDays(start, Math.floor(luck() * 28))
      // Leaves out documents dated after this step, so nothing is paid before it was written.
      const open = company.docs.filter(doc => docBalance(company, doc) > 0.5 && doc.date <= date)
      const doc = open.length ? one(open) : undefined
      const way = luck()
      const cur = one(curs)
      const price = inCoins(company, (10 + luck() * 900) / WORTH[cur], cur)
      // Of the draws, 40% make a document, as does any draw while nothing is open. The next 35%
      // pay one, 10% pay a sum towards open items, and the rest apply credit, cancel, bin or
      // delete a payment. A draw from 0.85 to 0.9 on anything but a credit note falls through to
      // cancelling.
      if (way < 0.4 || !doc) make(one(['TI', 'TI', 'PB', 'CN']), price, cur, date)
      else if (way < 0.75) {
        // A small share may round to no coins at all, and then nothing is paid.
        const part = inCoins(company, docBalance(company, doc) * one([1, 1, 0.5, 0.3]), doc.cur)
        const typed = one([undefined, undefined, (fxRateOn(company, doc.cur, date)?.rate ?? 1) * 1.01])
        // One invoice payment in five is for twice the part, so that overpaying is covered too.
        if (part) pay(doc, doc.type === 'TI' && luck() < 0.2 ? part * 2 : part, date, typed)
      } else if (way < 0.85) {
        const side = one(['c', 's'] as const)
        const partyId = side === 'c' ? 'amal' : 'dana'
        const entry = { ...newEntry(company, moneyRound((luck() * 2000) / WORTH[currency], decimals)), date }
        payItems(company, { side, partyId }, openItems(company, side, partyId), entry, { fromAccount: luck() < 0.5 })
      } else if (way < 0.9 && doc.type === 'CN') {
        // Credit is applied only to an invoice in the note's own currency.
        const invoice = open.find(other => other.type === 'TI' && other.cur === doc.cur)
        if (invoice) applyCredit(company, doc, invoice)
      } else if (way < 0.93) storeDocument(company, { ...doc, status: 'cancelled' })
      else if (way < 0.96) {
        binDocument(company, doc.id)
        if (luck() < 0.5) restoreDocument(company, doc.id)
      } else if (company.payments.length) deletePayment(company, one(company.payments).id)
    }
    // Runs after all steps of the month, so the closing sees every payment and document dated in
    // it.
    revalue(company, monthEnd(start))
  }

  for (const { lines, ref } of journal(company))
    expect(
      lines.reduce((sum, { dr, cr }) => sum + dr - cr, 0),
      ref,
    ).toBeCloseTo(0, 6)
  // Money on paper: what came in and went out, each at the rate of its payment.
  const cash = company.payments.reduce((sum, { docId, cnApp, ptype, amount, rate }) => {
    // Applied credit moves no cash. Money for an invoice comes in, and for a bill or credit note
    // goes out; a payment without a document goes by its party and is already in the company's
    // currency, so its rate is 1.
    const type = byId(company.docs, docId)?.type
    const way = type ? (type === 'TI' ? 1 : -1) : ptype === 's' ? -1 : 1
    return cnApp ? sum : sum + way * Number(amount) * Number(type ? rate : 1)
  }, 0)
  expect(ledger('A:acBank')).toBeCloseTo(cash, 4)
  // Who owes what, as lists show it.
  expect(ledger('C:amal')).toBeCloseTo(custBalance(company, 'amal'), 4)
  expect(ledger('S:dana')).toBeCloseTo(-suppBalance(company, 'dana'), 4)
  const worth = (type: string) =>
    allBy(company.docs, 'type', type)
      .filter(({ status }) => status !== 'cancelled')
      .reduce((sum, { lines, rate }) => sum + Number(lines[0]?.price) * Number(rate), 0)
  // Sales are credits, so invoices count negative and credit notes positive.
  expect(ledger('SALES')).toBeCloseTo(worth('CN') - worth('TI'), 4)
  expect(ledger('PURCH')).toBeCloseTo(worth('PB'), 4)

  // What is left is the exchange: between what was owed and what moved.
  const left =
    cash + custBalance(company, 'amal') - suppBalance(company, 'dana') + worth('CN') - worth('TI') + worth('PB')
  const last = addMonths(first, 120)
  // An invoice booked at 3600 and paid with 3630 leaves 3630 + 0 - 3600 = 30, the gain. The ten
  // years up to the last day take in the reversal of December's revaluation.
  expect(gained(first, last)).toBeCloseTo(left, 4)
  expect(ledger('FX_UNR')).toBeCloseTo(0, 6)
  for (let month = 0; month < 12; month++) {
    const [from, to] = [addMonths(first, month), monthEnd(addMonths(first, month))]
    // Month by month, the report must equal the settled and the unsettled gain in the ledger, with
    // the sign turned.
    expect(gained(from, to)).toBeCloseTo(-ledger('FX', from, to) - ledger('FX_UNR', from, to), 6)
  }
})

test('rates come out of a file as its country writes them, and what is unclear stays out', async () => {
  const file = async (...lines: string[]) => {
    const { added, skipped } = await importRates(company, new File([lines.join('\r\n')], 'cb.csv'))
    // With nothing added, -0 is falsy and 1e9 takes its place, so the slice is empty; slice(-0)
    // would give the whole list.
    const rates = company.settings.fxRates
      ?.slice(-added || 1e9)
      .map(({ cur, date, rate, src }) => [cur, date, rate, src])
    return [skipped, ...(added ? (rates ?? []) : [])]
  }
  const day = '2026-01-31'
  // The byte order mark, header and blank line don't count as skipped. Quotes let a cell hold the
  // separator or a decimal comma, a doubled quote stands for one, and a row without a source gets
  // the file's name.
  expect(
    await file('\uFEFFDate,Currency,Rate', '31/01/2026,usd,3.6725,"CB; ""online"""', '', '2026-01-31,"EUR","4,02"'),
  ).toEqual([0, ['USD', day, 3.6725, 'CB; "online"'], ['EUR', day, 4.02, 'import cb.csv']])
  // Between semicolons a decimal comma needs no quotes, and rows may mix it with a point.
  expect(await file('31.01.2026;EUR;4,02', '31.1.2026;JPY;0,0243;"Bank; Tokyo"', `${day};GBP;4.71`)).toEqual([
    0,
    ['EUR', day, 4.02, 'import cb.csv'],
    ['JPY', day, 0.0243, 'Bank; Tokyo'],
    ['GBP', day, 4.71, 'import cb.csv'],
  ])
  expect(await file(`${day}\tKWD\t11,95`)).toEqual([0, ['KWD', day, 11.95, 'import cb.csv']])
  expect(await file(`${day};EUR;0`)).toEqual([1])
  // Unquoted, 4,02 is split by the separator, and 01/31 has no 31st month when the day is read
  // first. No row is stored.
  expect(await file('31/01/2026,EUR,4,02', '01/31/2026,USD,3.67', `${day},AED,1`, 'no,rates')).toEqual([3])
})

test('what is open on a day leaves out what was paid and written later', () => {
  usd('2025-01-01', 3.6)
  const invoice = make('TI', 100, 'USD', '2025-01-10')
  make('TI', 5, 'USD', '2025-02-01')
  pay(invoice, 30, '2025-01-15')
  pay(invoice, 70, '2025-02-15')
  const open = (day: string) => fxOpenItems(company, day).map(({ bal }) => bal)
  // At the end of January 30 of 100 is paid and the second invoice not yet written, which leaves
  // 70. A month later the first is settled and only the 5 is open.
  expect([open('2025-01-31'), open('2025-02-28')]).toEqual([[70], [5]])
})
