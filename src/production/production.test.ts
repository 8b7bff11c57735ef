import { beforeEach, expect, test } from 'vitest'
import { balances, ledgerBal } from '../books/balances'
import { type Company, newCompany } from '../core/company'
import { binRecord } from '../core/kinds/recordbin'
import { byId, choose, put } from '../core/records/records'
import { chance } from '../core/sample/chance'
import { avgCost, stockSummary } from '../core/stock/costing'
import { batchList, stockQty } from '../core/stock/stock'
import { openStore, storeWith } from '../core/store'
import { addDays, today } from '../core/values/dates'
import { changeEntry, deleteEntry } from '../inventory/entries'
import { storeItem } from '../inventory/items/items'
import { bomExplode, bomSet, lowLevel, type Recipe, stdCost } from './bom/bom'
import * as books from './entries'
import { wipRows } from './entries'
import { type LotEntry, woComplete } from './orders/completing'
import { woExplode, woIssue } from './orders/materials'
import { woCost, woMake, woQc, woRelease, woTime } from './orders/orders'
import { woCancel, woDelete } from './orders/undoing'

books.install()

const item = (id: string, more: object = {}) => ({ id, name: id, track: true, cost: 10, ...more })
const part = (itemId: string, qty: number, scrap = 0) => ({ itemId, qty, scrap })
const saw = { name: 'Saw', wc: 'saw', setup: 60, mins: 15, qc: false }
const recipe = (bom: Recipe['bom'], more: Partial<Recipe> = {}): Recipe => ({ bom, route: [], lot: 1, ...more })
const day = (n: number) => addDays(today(), n)

let company: Company
beforeEach(() => {
  company = newCompany({
    items: [
      item('plank', { openQty: 1000 }),
      item('nail', { openQty: 1000, cost: 0.1 }),
      item('glue', { track: false, cost: 2 }),
      item('kit', { track: false, kit: [part('nail', 8), part('glue', 0.5)] }),
      item('leg'),
      item('table'),
    ],
    workCenters: [{ id: 'saw', name: 'Saw', costHr: 40, hrsDay: 8, days: 5 }],
    warehouses: ['wh1', 'wh2'].map(id => ({ id, name: id, address: '' })),
  })
  openStore(storeWith(company))
})

const lot = (good: number, more: Partial<LotEntry> = {}): LotEntry => ({
  ...{ good, scrap: 0, date: '', batch: '', exp: '', serials: '', final: true },
  ...more,
})
const order = (itemId: string, qty: number) => woMake(company, itemId, qty, today()).id
const at = (id: string) =>
  byId(company.workOrders, id) as NonNullable<ReturnType<typeof byId<(typeof company.workOrders)[0]>>>
const buy = (itemId: string, qty: number, price: number, date = today()) =>
  put(company, 'docs', { id: `b${company.docs.length}`, type: 'PB', number: '', date, lines: [{ itemId, qty, price }] })
const sell = (itemId: string, qty: number, date = today(), batch = '') =>
  put(company, 'docs', {
    id: `s${company.docs.length}`,
    type: 'TI',
    number: '',
    date,
    lines: [{ itemId, qty, price: 1, batch }],
  })
const worth = () => stockSummary(company).reduce((sum, { value }) => sum + value, 0)
const ledgers = (...ids: string[]) => ids.map(id => Math.round(ledgerBal(company, id) * 1e4) / 1e4)

test.each(['avg', 'fifo'] as const)('stock, work in progress and the books agree after every step: %s', costMethod => {
  choose(company, { costMethod })
  bomSet(company, 'leg', recipe([part('plank', 1, 5)]))
  bomSet(company, 'table', recipe([part('leg', 4), part('plank', 2), part('kit', 1, 10)], { route: [saw] }))
  const draw = chance()
  const pick = <Value>(values: readonly Value[]) => values[draw(0, values.length - 1)] as Value
  const open = () => pick(company.workOrders.filter(({ status }) => /released|progress|planned/.test(status)))?.id
  const steps: Record<string, () => unknown> = {
    buy: () => buy(pick(['plank', 'nail', 'glue', 'leg']), draw(20, 90), draw(100, 2000) / 100, day(-draw(0, 3))),
    sell: () => sell(pick(['table', 'leg', 'plank']), draw(1, 5)),
    order: () => order(pick(['leg', 'table', 'leg']), draw(1, 30)),
    issue: () => woIssue(company, open(), ''),
    time: () => woTime(company, open(), [{ mins: draw(0, 300), qty: 1 }]),
    part: () => woComplete(company, open(), lot(draw(1, 9), { scrap: draw(0, 2), final: false })),
    last: () => woComplete(company, open(), lot(draw(1, 9))),
    cancel: () => woCancel(company, open()),
    drop: () => draw(0, 3) || woDelete(company, pick(company.workOrders)?.id),
  }
  let done = 0
  for (let i = 0; i < 400; i++) {
    const name = pick(Object.keys(steps))
    try {
      steps[name]?.()
      done++
    } catch (error) {
      expect(String(error)).toMatch(/Not enough stock|no longer there|is gone|left of batch/)
    }
    const told = `step ${i}, ${name}`
    const all = balances(company)
    expect(all.get('STOCK') ?? 0, told).toBeCloseTo(worth(), 5)
    const rows = wipRows(company, today())
    expect(all.get('WIP') ?? 0, told).toBeCloseTo(
      rows.reduce((sum, { value }) => sum + value, 0),
      5,
    )
    for (const { order } of rows) expect(order?.status, told).toBe('progress')
    for (const { itemId, cost } of company.stockAdj)
      expect(Number(cost ?? 0), `${told} ${itemId}`).toBeGreaterThan(-1e-9)
  }
  expect(done).toBeGreaterThan(250)
})
