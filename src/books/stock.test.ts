/*
 * Checks that the stock ledger keeps up with the value that costing gives the goods. One test
 * makes hundreds of random changes to a single company and compares ledger and stock after them,
 * so results kept from earlier steps are put to the test too. The others work out small cases by
 * hand: a sale before its purchase, and an assembly whose result costs more than its parts.
 */
import { expect, test } from 'vitest'
import type { Company } from '../core/company'
import { newCompany } from '../core/company'
import { put, remove } from '../core/records/records'
import { chance } from '../core/sample/chance'
import { stockSummary } from '../core/stock/costing'
import type { Doc } from '../core/trade/documents'
import { balances, ledgerBal } from './balances'
import { journal } from './journal'

const item = (id: string, more: object = {}) => ({ id, name: id, track: true, cost: 10, ...more })
const set = { id: 'set', name: 'Set', kit: [{ itemId: 'pen', qty: 2 }, ...[{ itemId: 'cap', qty: 1 }]] }
/**
 * The day goes into the date as it is, so it needs two digits: dates are compared as text.
 */
const doc = (id: string, type: string, day: number, itemId: string, qty: number, price: number): Doc => ({
  id,
  type,
  number: id,
  date: `2026-01-${day}`,
  lines: [{ itemId, qty, price }],
})
/**
 * Asks costing directly, without the journal, which gives the ledger something independent to be
 * measured against.
 */
const inStock = (company: Company) => stockSummary(company).reduce((sum, { value }) => sum + value, 0)

test.each(['avg', 'fifo'] as const)('whatever happens, the stock ledger is what the stock is worth: %s', costMethod => {
  const draw = chance()
  // A value named twice is drawn twice as often. The upper bound of the draw is included, hence
  // the length less one.
  const pick = <Value>(...values: Value[]) => values[draw(0, values.length - 1)] as Value
  const day = () => draw(10, 28)
  // The cap starts below zero, so stock that is missing from the outset is covered as well.
  const items = [item('pen', { openQty: 4 }), item('cap', { openQty: -3 }), set]
  const company = newCompany({ items, settings: { costMethod } })
  const line = () => ({
    itemId: pick('pen', 'pen', 'cap', 'set'),
    qty: pick(1, 3, 8, -2),
    uf: pick(1, 1, 12),
    price: draw(0, 4000) / 100,
    disc: pick(0, 10),
  })
  // Both rows share date and reference, which makes them one assembly. With parts at 11.37, two of
  // them come to the 22.74 of the result; with 0 the given costs differ.
  const assembled = (i: number, part: string, made: string) => {
    const parts = { date: `2026-01-${day()}`, kind: 'bom', ref: `BOM-${i}` }
    put(company, 'stockAdj', [
      { id: `p${i}`, itemId: part, qty: -2, cost: pick(0, 11.37), ...parts },
      { id: `q${i}`, itemId: made, qty: 1, cost: 22.74, ...parts },
    ])
  }
  // Ids come from small ranges, so later rounds often replace or remove what earlier ones put in,
  // with other dates, items and quantities.
  for (let i = 0; i < 400; i++) {
    const change = draw(0, 9)
    if (change < 6) {
      const type = pick('TI', 'TI', 'PB', 'PB', 'CN', 'PR')
      const lines = Array.from({ length: draw(1, 3) }, line)
      const discount = pick(0, 0, 5)
      put(company, 'docs', {
        ...doc(`d${draw(0, 60)}`, type, day(), '', 0, 0),
        lines,
        discount,
        ...pick({}, {}, { date: '' }),
      })
    } else if (change === 6) remove(company, 'docs', `d${draw(0, 60)}`)
    else if (change === 7) assembled(draw(0, 6), 'pen', 'cap')
    else if (change === 8) {
      const adjusted = { itemId: pick('pen', 'cap'), date: `2026-01-${day()}`, kind: pick('', 'transfer') }
      // A transfer moves no quantity here, while its cost is still drawn.
      const qty = adjusted.kind ? 0 : pick(-7, -1, 5)
      put(company, 'stockAdj', { id: `a${draw(0, 9)}`, ...adjusted, qty, cost: pick(0, 14) })
    } else {
      // Landed cost needs a bill to belong to. While there is none, the round ends without a
      // change and skips the checks.
      const bill = company.docs.find(({ type }) => type === 'PB')
      // Dividing by seven gives amounts that don't end at whole coins, so rounding somewhere on
      // the way would show.
      const amount = draw(1, 900) / 7
      const alloc = [{ line: 0, itemId: pick('pen', 'cap'), qty: 1, amt: amount }]
      if (bill)
        put(company, 'landCosts', {
          id: `l${bill.id}`,
          date: `2026-01-${day()}`,
          billId: bill.id,
          billNo: '',
          amount,
          basis: 'qty',
          ledger: 'X:Freight',
          note: '',
          alloc,
        })
      else continue
    }
    expect(ledgerBal(company, 'STOCK'), `change ${i}`).toBeCloseTo(inStock(company), 4)
    // Nothing is known yet of a copy.
    expect(balances(company)).toEqual(balances({ ...company }))
    // Debits count above zero and credits below, so the balances of all ledgers together must
    // cancel out.
    expect([...balances(company).values()].reduce((sum, balance) => sum + balance, 0)).toBeCloseTo(0, 6)
  }
})

/**
 * Picks out the correcting entries by their shape: just two lines, STOCK before COGS. Changing the
 * order of lines in `valueGaps` would leave this list empty.
 */
const gaps = (company: Company) =>
  journal(company)
    .filter(({ lines }) => lines.length === 2 && lines[0]?.a === 'STOCK' && lines[1]?.a === 'COGS')
    .map(({ date, ref, lines }) => [date, ref, (lines[0]?.dr ?? 0) - (lines[0]?.cr ?? 0)])

test('goods that were sold before they came in are booked at what they cost in the end', () => {
  const docs = [doc('sale', 'TI', 10, 'pen', 5, 50), doc('bill', 'PB', 11, 'pen', 3, 12)]
  const company = newCompany({ items: [item('pen')], docs })
  // Five left at 10. Three came at 12, and the two that are still missing now count at 12 as well.
  expect(gaps(company)).toEqual([['2026-01-11', 'bill', -10]])
  // The sale took out 50 and the bill brought in 36, which leaves -14. The correction of -10 makes
  // it -24, two missing pens at 12.
  expect(ledgerBal(company, 'STOCK')).toBe(-24)
})

test('an assembly is one entry, and none when the result costs what its parts did', () => {
  const assembly = { date: '2026-01-12', kind: 'bom', ref: 'BOM-1' }
  const company = newCompany({
    items: [item('pen', { openQty: 9 }), item('cap', { openQty: 9 }), item('box')],
    stockAdj: [
      { id: '1', itemId: 'pen', qty: -2, cost: 10, ...assembly },
      { id: '2', itemId: 'cap', qty: -1, cost: 10, ...assembly },
      { id: '3', itemId: 'box', qty: 1, cost: 30, ...assembly },
    ],
  })
  // Two pens and a cap take out 30, and the box brings in the same 30.
  expect(gaps(company)).toEqual([])
  // The same id replaces the box. Only the 0.50 above the cost of its parts is left to book.
  put(company, 'stockAdj', { id: '3', itemId: 'box', qty: 1, cost: 30.5, ...assembly })
  expect(gaps(company)).toEqual([['2026-01-12', 'BOM-1', 0.5]])
})
