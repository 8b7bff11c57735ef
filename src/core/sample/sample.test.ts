/*
 * Checks the sample company against sums worked out afresh from its records. Two tests rebuild
 * balances and stock with plain arithmetic, compare them with fixed figures and then hold the
 * program's own functions to them. The others cover numbering across a new year, timesheets,
 * cheque numbers, IBANs and the first store. The sample counts its dates from today, so the clock
 * is set before each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ibanFor } from '../money/iban'
import { stockQty } from '../stock/stock'
import { nextNumber } from '../trade/numbering'
import { custBalance, suppBalance } from '../trade/parties'
import { inOrder, num, r2 } from '../values/values'
import { freshState, sampleCo } from './sample'

/**
 * Without a zone the string is read as local time, so the local date is the one given wherever the
 * test runs.
 */
const setToday = (date: string) => vi.setSystemTime(new Date(`${date}T12:00`))
beforeEach(() => {
  // Only `Date` is faked; timers keep working as usual.
  vi.useFakeTimers({ toFake: ['Date'] })
  setToday('2026-07-15')
})
afterEach(() => {
  vi.useRealTimers()
})

type Sums = Record<string, number>
const add = (sums: Sums, key: string | undefined, amount: number) => {
  // Records without a party or supplier are skipped. A zero amount still makes a key, which is why
  // `cu4: 0` is expected below. Rounding at each step keeps floating-point errors from piling up.
  if (key) sums[key] = r2((sums[key] ?? 0) + amount)
}

test('what is owed follows from documents, expenses and payments', () => {
  const company = sampleCo()
  const { customers, suppliers, docs, expenses, payments } = company
  const owed: Sums = {}
  for (const { id, openBal } of [...customers, ...suppliers]) add(owed, id, num(openBal))
  for (const { type, partyId, lines } of docs) {
    // `TI` and `PB` add to what is owed, `CN` takes away, and other types count as 0.
    const sign = { TI: 1, PB: 1, CN: -1 }[type] ?? 0
    // A measure that is left out counts as 1, so goods sold by the piece keep their plain
    // quantity.
    const net = lines.reduce((sum, { qty, l, w, h, price, disc }) => {
      const size = (num(l) || 1) * (num(w) || 1) * (num(h) || 1)
      return sum + num(qty) * size * num(price) * (1 - num(disc) / 100)
    }, 0)
    // Five per cent, rounded to hundredths: a net of 100.3 gives 501.5, then 502, so 5.02. The
    // tiny addition lifts a half that floating point has left just below.
    const tax = Math.round(net * 5 + 1e-6) / 100
    add(owed, partyId, sign * (net + tax))
  }
  // A flat 1.05 will do, since the untaxed rent has no supplier and `add` skips it.
  for (const { supplierId, lines } of expenses)
    for (const { qty, price } of lines) add(owed, supplierId, num(qty) * num(price) * 1.05)
  for (const { docId, expId, amount } of payments) {
    const doc = docs.find(({ id }) => id === docId)
    const expense = expenses.find(({ id }) => id === expId)
    add(owed, doc?.partyId ?? expense?.supplierId, -num(amount))
  }
  expect(owed).toEqual({
    cu0: 6127.4,
    cu1: 4322,
    cu2: 1768.14,
    cu3: 4016.5,
    cu4: 0,
    su0: 0,
    su1: 5176,
    su2: 0,
  })
  for (const { id } of customers) expect(custBalance(company, id), id).toBeCloseTo(num(owed[id]))
  for (const { id } of suppliers) expect(suppBalance(company, id), id).toBeCloseTo(num(owed[id]))
})

test('stock follows from opening stock, documents and adjustments', () => {
  const company = sampleCo()
  const { items, docs, stockAdj, warehouses } = company
  const stock: Sums = {}
  for (const { id, openWh, openQty } of items) add(stock, `${id} ${openWh}`, num(openQty))
  for (const { type, wh, lines } of docs) {
    const sign = { TI: -1, PB: 1, CN: 1 }[type] ?? 0
    for (const { itemId, qty } of lines) add(stock, `${itemId} ${wh}`, sign * num(qty))
  }
  for (const { itemId, wh, qty } of stockAdj) add(stock, `${itemId} ${wh}`, num(qty))
  // `toMatchObject` lets further keys pass, such as the service `it5`, which is not tracked.
  expect(stock).toMatchObject({
    'it0 wh1': 92,
    'it1 wh1': 178,
    'it2 wh1': 8314,
    'it3 wh1': 2100,
    'it4 wh1': 66,
    'it4 wh2': 60,
    'it6 wh1': 0,
  })
  for (const { id } of items.filter(({ track }) => track))
    for (const wh of warehouses)
      expect(stockQty(company, id, undefined, wh.id), `${id} ${wh.id}`).toBe(stock[`${id} ${wh.id}`] ?? 0)
})

// The year comes from the date of the document, while the count runs on: in January 2027 the last
// invoice is still 0038 of 2026, and the next one is 0039 of 2027.
test.each([
  ['2026-07-15', 'TI-2025-0001', 'TI-2026-0038', 'TI-2026-0039'],
  ['2027-01-03', 'TI-2026-0001', 'TI-2026-0038', 'TI-2027-0039'],
])('on %s, invoices go from %s to %s, and each series proposes its next number', (today, first, last, next) => {
  setToday(today)
  const company = sampleCo()
  const { docs, expenses, vouchers } = company
  const numbered = [...docs, ...vouchers, ...expenses.map(expense => ({ ...expense, type: 'EXP' }))]
  const counts: Sums = {}
  for (const { type, number } of numbered.sort((a, b) => inOrder(a.date, b.date))) {
    add(counts, type, 1)
    // The last four digits must equal the count so far, so a series has no gaps and follows the
    // dates.
    expect(Number(number.slice(-4)), number).toBe(counts[type])
  }
  const invoices = docs.filter(({ type }) => type === 'TI').map(({ number }) => number)
  expect([invoices.length, invoices[0], invoices.at(-1), nextNumber(company, 'TI')]).toEqual([38, first, last, next])
  for (const type in counts) expect(Number(nextNumber(company, type).slice(-4)), type).toBe(num(counts[type]) + 1)
})

test('staff have a timesheet for all of last month and for this one up to today', () => {
  setToday('2027-01-03')
  const days = sampleCo().timesheets.map(({ id, days }) => [id, Object.keys(days).length])
  // December is there in full although the year has changed, January only up to the 3rd.
  expect(days.slice(0, 2)).toEqual([
    ['em0_2026-12', 31],
    ['em0_2027-01', 3],
  ])
})

test('only cheques have a cheque number', () => {
  for (const { id, method, chqNo } of sampleCo().payments) expect(Boolean(chqNo), id).toBe(method === 'Cheque')
})

test('IBANs carry valid check digits', () => {
  expect(ibanFor('33', '1234567890123456')).toBe('AE070331234567890123456')
  const { employees, accounts } = sampleCo()
  for (const iban of [...employees.map(({ iban }) => iban), accounts[1]?.number ?? '']) {
    // The country letters and check digits move to the end, with A as 10 and E as 14, hence 1014.
    // That makes 25 digits, too many for an exact `Number`, so `BigInt` takes the remainder by 97,
    // which must be 1.
    const digits = `${iban.slice(4)}1014${iban.slice(2, 4)}`
    expect([iban.length, BigInt(digits) % 97n]).toEqual([23, 1n])
  }
})

test('a new store opens the sample company', () => {
  const { meta, cos } = freshState()
  expect(Object.keys(cos)).toEqual([meta.current])
  expect(meta.companies).toEqual([{ id: meta.current, name: cos[meta.current]?.settings.name }])
})
