/*
 * Compares what parties owe, and are owed, across the balances, the ageing, the statements, the
 * open items and the books. A mixed company is built in three currencies, with the clock stopped
 * on one day, and is given a walk-in invoice and an early advance. The comparison runs twice: as
 * things are, and after the advance has paid open items while its own period is closed.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { mixedCompany } from '../../../bench/mixed'
import { ledgerBal } from '../../books/balances'
import { choose, put } from '../../core/records/records'
import { openStore, storeWith } from '../../core/store'
import { postDated } from '../../core/trade/cheques'
import { custBalance, payable, receivable, suppBalance } from '../../core/trade/parties'
import { html } from '../../core/values/html'
import type { ReportFilter } from '../../reports/filter'
import { buildReport } from '../../reports/reports'
import { install as ageingReports } from '../../reports/trade/ageing'
import { install as balanceReports } from '../../reports/trade/balances'
import { install as statements } from '../../reports/trade/statements'
import { payItems } from './allocating'
import { ageing } from './dues'
import { openItems } from './openitems'
import { newEntry } from './payments'

beforeAll(() => {
  // The last cheques can't be cashed yet.
  vi.useFakeTimers({ now: new Date('2026-01-10T12:00'), toFake: ['Date'] })
  // `buildReport` finds these reports by their keys, so they have to be installed before the first
  // test.
  for (const install of [ageingReports, balanceReports, statements]) install()
})
afterAll(() => void vi.useRealTimers())

/**
 * The day on which the clock stands. The reports are told it, but the balances and open items get
 * no day, so the two must agree.
 */
const DAY = '2026-01-10'
/**
 * The order of `reports` counts: by age, balances, statement. `compare` picks them by position.
 */
const SIDES = {
  c: { list: 'customers', ledger: 'C:', of: custBalance, all: receivable, reports: ['aging', 'recv', 'stmt'] },
  s: { list: 'suppliers', ledger: 'S:', of: suppBalance, all: payable, reports: ['paging', 'payb', 'sstmt'] },
} as const

test.each(['AED', 'INR', 'KWD'] as const)('what a party owes is the same on every screen in %s', currency => {
  const company = mixedCompany(currency)
  openStore(storeWith(company))
  const guest = {
    id: 'g',
    type: 'TI',
    number: 'G',
    date: '2025-12-01',
    partyName: 'Guest',
    lines: [{ qty: 1, price: 70 }],
  }
  put(company, 'docs', guest)
  // Leaves 50 of the guest's 70 open, with no party on record to owe it.
  put(company, 'payments', { id: 'part', docId: 'g', date: '2025-12-02', amount: 20 })
  // Belongs to no document, so it is money on account, and its date lies before the day up to
  // which the books are closed below.
  put(company, 'payments', { id: 'early', partyId: 'cu0', ptype: 'c', date: '2025-02-03', amount: 9000 })
  const same = (what: string, ...figures: unknown[]) => {
    for (const figure of figures) expect(figure, what).toBeCloseTo(Number(figures[0]), 5)
  }
  function compare() {
    for (const side of ['c', 's'] as const) {
      const { list, ledger, of, all, reports } = SIDES[side]
      const build = (key: string, filter: Partial<ReportFilter> = {}) =>
        buildReport(company, key, { from: '2025-01-01', to: DAY, ...filter })
      const [aged, balances] = [build(reports[0]), build(reports[1])]
      const last = (report: typeof aged, name: string) =>
        Number(report.rows.find(({ cells }) => cells[0] === name)?.cells.at(-1) ?? 0)
      for (const { id, name } of company[list]) {
        const owed = of(company, id)
        same(id, owed, last(aged, name), last(balances, name), build(reports[2], { party: id, supp: id }).foot?.at(-1))
        // The books take a cheque off on its own date.
        const booked = (side === 'c' ? 1 : -1) * ledgerBal(company, ledger + id, DAY)
        // A cheque of 100 for next week is off the balance here but still owed in the books, so
        // 100 has to come off `booked`.
        same(`${id} in the books`, owed, booked - postDated(company, side, id))
        const open = openItems(company, side, id).reduce((sum, { balance, rate }) => sum + balance * rate, 0)
        // The five ages, between the name in the first cell and the rest and balance at the end.
        const cells = aged.rows.find(({ cells }) => cells[0] === name)?.cells.slice(1, 6) ?? []
        same(
          `${id} by age`,
          open,
          cells.reduce<number>((sum, cell) => sum + Number(cell), 0),
        )
      }
      // The total adds up those who owe something; a party in credit doesn't make it smaller.
      const positive = aged.rows.reduce((sum, { cells }) => sum + Math.max(Number(cells.at(-1)), 0), 0)
      same('all', all(company), positive)
      same('totals', aged.foot?.at(-1), balances.foot?.at(-1))
      expect(html`${aged.note}`.text).toContain('in post-dated cheques is taken off already')
    }
    const sums = ageing(company, DAY)
    const report = buildReport(company, 'aging', { to: DAY })
    // The first cell of the foot isn't an age, so each sum is found one further.
    for (const [at, sum] of sums.entries()) same(`age ${at}`, sum, report.foot?.[at + 1])
  }
  compare()
  choose(company, { closedTo: '2025-06-30' })
  const party = { side: 'c', partyId: 'cu0' } as const
  // An entry of zero brings no new money: the items are paid from what is on account. That moves
  // money between documents, so no balance may differ afterwards.
  payItems(company, party, openItems(company, 'c', 'cu0'), newEntry(company, 0), { fromAccount: true })
  compare()
})
