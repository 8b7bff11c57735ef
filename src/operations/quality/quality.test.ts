/*
 * Tests incoming inspections, non-conformances and the supplier report on a real company in an
 * open store. Each test gets a fresh company, as the tests change its records directly. Those
 * about goods store a bill, record a finding on one of its lines and then look at what this left
 * in the company: inspections, non-conformances, stock, balances. Tax is zero and every price is
 * 4, so that each amount is a quantity times 4.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { ledgerBal } from '../../books/balances'
import { type Company, newCompany } from '../../core/company'
import { binRecord, restoreRecord } from '../../core/kinds/recordbin'
import { byId, put } from '../../core/records/records'
import { stockQty } from '../../core/stock/stock'
import { openStore, storeWith } from '../../core/store'
import type { Doc } from '../../core/trade/documents'
import { suppBalance } from '../../core/trade/parties'
import { convert } from '../../documents/changes/copying'
import { makeDocument } from '../../documents/making'
import { storeDocument } from '../../documents/storing'
import { install as installSuppliers } from '../../reports/insights/suppliers'
import { buildReport } from '../../reports/reports'
import { type Finding, inspPending, inspSave, newPlan } from './inspection'
import { ncrSave, newNcr } from './ncrs'
import { install } from './reports'

/**
 * Covers Cable alone, on bills from 10 January on. A line of Plug, or an older bill, has nothing
 * to wait for until a test changes the plan.
 */
const checklist = {
  ...newPlan(),
  name: 'Wires',
  from: '2026-01-10',
  checks: ['Intact', 'Certificate'],
  itemIds: ['Cable'],
}
let company: Company
beforeEach(() => {
  company = newCompany({
    suppliers: [{ id: 'works', name: 'Wiring Works' }],
    items: ['Cable', 'Plug'].map(name => ({ id: name, name, track: true, cost: 4 })),
    inspPlans: [checklist],
    settings: { taxRate: 0, taxRateManual: true },
  })
  openStore(storeWith(company))
})

/**
 * The id, name and description of an item are the same word here, so the expected texts say Cable
 * whichever of them is used.
 */
const line = (itemId: string, qty: number) => ({ itemId, desc: itemId, qty, price: 4, tax: 0 })
const bill = (date: string, ...lines: Doc['lines']) =>
  storeDocument(company, makeDocument(company, 'PB', { partyId: 'works', partyName: 'Wiring Works', date, lines }))
/**
 * A finding that passes. The results stand in the order of the plan's checks, so [true, false]
 * fails Certificate. Tests spread this one and change only what they are about.
 */
const finding: Finding = { results: [true, true], rejected: 0, date: '2026-01-12', note: '', accept: false }
/**
 * The last value is the line's place in its bill, counted from 0. inspSave is told the line by the
 * same number, and it changes when lines move.
 */
const waiting = () => inspPending(company).map(({ doc, line: { qty }, at }) => [doc.date, qty, at])
/**
 * Puts the bill into the records without going through storeDocument. Only the id of the given
 * bill is used; the rest is read anew, so one change builds on the one before.
 */
const change = ({ id }: Doc, changes: Partial<Doc>) =>
  put(company, 'docs', { ...(byId(company.docs, id) as Doc), ...changes })

test('goods wait until somebody looks at them, and what he found follows them when lines of their bill move', () => {
  bill('2026-01-09', line('Cable', 7))
  const doc = bill('2026-01-11', line('Cable', 100), line('Plug', 5), line('Cable', 30))
  // Of four lines two wait: the bill of the 9th is older than the plan, and Plug is not on it.
  expect(waiting()).toEqual([
    ['2026-01-11', 100, 0],
    ['2026-01-11', 30, 2],
  ])
  expect(inspSave(company, doc.id, 0, finding)).toMatchObject({ status: 'passed', accepted: 100 })
  expect(() => inspSave(company, doc.id, 0, finding)).toThrow('Already inspected')

  // The loop moves these very lines instead of making equal ones with line(), since whatever ties
  // a finding to its line has to move along with it.
  const [first, plug, last] = doc.lines as [Doc['lines'][0], Doc['lines'][0], Doc['lines'][0]]
  // The number is where the 30 of Cable stand after the move: in plug, last, first they are at 1.
  // The inspected 100 may not turn up again in any order, nor once the Plug line is gone.
  for (const [lines, at] of [
    [[plug, last, first], 1],
    [[last, plug, first], 0],
    [[first, last], 1],
  ] as const) {
    change(doc, { lines: [...lines] })
    expect(waiting()).toEqual([['2026-01-11', 30, at]])
  }
  // What takes the place of inspected goods is no part of what was looked at.
  change(doc, { lines: [line('Plug', 100), last] })
  // Without Plug on the plan, the new line at 0 would not wait anyway, and the next expectation
  // could not tell whether it had inherited the finding.
  put(company, 'inspPlans', { ...checklist, itemIds: ['Cable', 'Plug'] })
  expect(waiting()).toContainEqual(['2026-01-11', 100, 0])
  change(doc, { status: 'cancelled' })
  expect(waiting()).toEqual([])
})

test('rejected goods are raised with their supplier; sent back, they are out of stock, and nobody owes them', () => {
  const doc = bill('2026-01-11', line('Cable', 100))
  const inspect = (found: Partial<Finding>) => inspSave(company, doc.id, 0, { ...finding, ...found })
  expect(() => inspect({ rejected: 101 })).toThrow('Rejected quantity must be between 0 and 100')
  expect(() => inspect({ results: [true, false] })).toThrow('A check failed')
  // A refused finding leaves nothing behind, neither an inspection nor a non-conformance without
  // one.
  expect([company.ncrs, company.inspections]).toEqual([[], []])

  const found = inspect({ rejected: 5, note: 'wet' })
  expect(found).toMatchObject({ status: 'rejected', accepted: 95 })
  // The inspection holds the id of what it raised. The date is that of the finding, not of the
  // bill, and the 5 rejected make it major.
  expect(byId(company.ncrs, found.ncrId)).toMatchObject({
    ...{ src: 'supplier', supplierId: 'works', sev: 'major', qty: 5, date: '2026-01-12', ref: doc.number },
    desc: `Incoming inspection ${doc.number} · Cable · 5 rejected · wet`,
  })
  // The inspection points to it through ncrId, and a record that is still pointed to can't go to
  // the bin.
  expect(() => binRecord(company, 'ncrs', found.ncrId ?? '')).toThrow('still used by 1 inspection')
  // Looking at goods moves none.
  expect(stockQty(company, 'Cable')).toBe(100)
  const back = convert(company, doc, 'PR')
  // The return is cut down to the 5 that were rejected. The bill of 100 × 4 = 400 less 5 × 4 = 20
  // leaves 380, both owed to the supplier and standing in the stock account.
  storeDocument(company, { ...back, date: '2026-01-13', lines: back.lines.map(line => ({ ...line, qty: 5 })) })
  expect(stockQty(company, 'Cable')).toBe(found.accepted)
  expect([suppBalance(company, 'works'), ledgerBal(company, 'STOCK')]).toEqual([95 * 4, 95 * 4])

  // Deleted by mistake, the goods wait again until it is back.
  binRecord(company, 'inspections', found.id)
  expect(waiting()).toHaveLength(1)
  restoreRecord(company, company.binRec[0]?.id ?? '')
  expect(waiting()).toEqual([])
})

test('what was rejected of a supplier, and how often he was told, stands beside what was bought from him', () => {
  installSuppliers()
  install()
  const doc = bill('2026-01-11', line('Cable', 190), line('Cable', 10))
  inspSave(company, doc.id, 0, { ...finding, rejected: 10 })
  inspSave(company, doc.id, 1, finding)
  ncrSave(company, { ...newNcr(), supplierId: 'works', desc: 'Late', date: '2026-02-01' })
  const { cols, rows } = buildReport(company, 'suppperf', { from: '2026-01-01', to: '2026-01-31' })
  // The supplier report has columns of its own; install pushes these two behind them, so they are
  // the last.
  expect(cols.slice(-2).map(({ label }) => label)).toEqual(['Non-conformances', 'Rejected'])
  // 10 rejected of 190 + 10 inspected are 5 %. The one non-conformance is that of the rejection on
  // 12 January, as the one about lateness is dated in February, after the period.
  expect(rows.map(({ cells }) => cells.slice(-2))).toEqual([[1, 5]])
})

test('a failed check is kept anyway only when somebody says so', () => {
  const doc = bill('2026-01-11', line('Cable', 100))
  const found = inspSave(company, doc.id, 0, { ...finding, results: [true, false], accept: true })
  expect(found.status).toBe('accepted')
  // Exactly one is raised although nothing was rejected. It is minor because the goods are kept,
  // and it names the check that failed.
  expect(company.ncrs).toMatchObject([{ sev: 'minor', desc: `Incoming inspection ${doc.number} · Cable: Certificate` }])
})

test('non-conformances are counted through the years, and close when it is known why', () => {
  // The clock is set by hand because the year in a number and the day of closing are both taken
  // from today.
  vi.useFakeTimers({ now: new Date('2025-12-30T12:00') })
  const raise = () => ncrSave(company, { ...newNcr(), desc: 'Bent' })
  const numbers = [raise(), raise()].map(({ number }) => number)
  binRecord(company, 'ncrs', company.ncrs[1]?.id ?? '')
  vi.setSystemTime(new Date('2026-01-02T12:00'))
  const ncr = raise()
  // The count neither starts again with the new year nor falls back to 002 when one of the two is
  // binned.
  expect([...numbers, ncr.number]).toEqual(['NCR-2025-001', 'NCR-2025-002', 'NCR-2026-003'])

  const set = (changes: object) => ncrSave(company, ncr, changes)
  expect(() => set({ status: 'closed', action: 'New jig' })).toThrow('Write the root cause')
  const known = { cause: 'Old jig', action: 'New jig' }
  expect(set({ status: 'closed', ...known })).toMatchObject({ closed: '2026-01-02', number: 'NCR-2026-003' })
  // Opening it again empties the day of closing, so the next closing gets a day of its own.
  expect(set({ status: 'verify' }).closed).toBe('')
  vi.setSystemTime(new Date('2026-01-05T12:00'))
  // Cause and action are not given again: those from the first closing still hold.
  expect(set({ status: 'closed' }).closed).toBe('2026-01-05')
  vi.useRealTimers()
})
