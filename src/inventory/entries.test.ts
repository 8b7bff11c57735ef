/*
 * Checks stock entries from counting, correcting, moving and assembling to changing and deleting.
 * Each test starts from a fresh company with two godowns, two plain items, two kits and one item
 * that isn't tracked. A long run of random steps checks that stock, its value, the books and the
 * batches agree after each one. The other tests pin down single rules with figures that can be
 * worked out by hand.
 */
import { beforeEach, expect, test } from 'vitest'
import { balances } from '../books/balances'
import { type Company, newCompany } from '../core/company'
import { choose, put } from '../core/records/records'
import { chance } from '../core/sample/chance'
import { stockSummary } from '../core/stock/costing'
import { batchList, stockQty } from '../core/stock/stock'
import { openStore, storeWith } from '../core/store'
import { countSave } from './counting'
import { adjustStock, assemble, type Correction, changeEntry, deleteEntry, transferStock } from './entries'

/**
 * Days past the end of January run on into February: day(32) is 2026-02-01. The random test needs
 * this, since its last day keeps moving on.
 */
const day = (n: number) => new Date(Date.UTC(2026, 0, n)).toISOString().slice(0, 10)
const item = (id: string, more: object = {}) => ({ id, name: id, track: true, cost: 10, ...more })
const worth = (of: Company) => stockSummary(of).reduce((sum, { value }) => sum + value, 0)

let company: Company
beforeEach(() => {
  // At the opening costs one set takes 3 × 10 + 1 × 3 = 33. A box takes sets in turn, so one kit
  // is a part of another.
  const set = [
    { itemId: 'pen', qty: 3 },
    { itemId: 'cap', qty: 1 },
  ]
  const box = [
    { itemId: 'set', qty: 2 },
    { itemId: 'cap', qty: 0.5 },
  ]
  company = newCompany({
    items: [
      item('pen', { openQty: 90 }),
      item('cap', { openQty: 90, cost: 3 }),
      item('set', { bom: set }),
      item('box', { bom: box }),
      item('advice', { track: false }),
    ],
    warehouses: ['wh1', 'wh2'].map(id => ({ id, name: id, address: '' })),
  })
  choose(company, { features: { ...company.settings.features, wh: true, batch: true } })
  openStore(storeWith(company))
})

const correction: Correction = {
  itemId: 'pen',
  way: 'in',
  qty: 1,
  date: day(20),
  reason: 'Other',
  cost: 7,
  wh: 'wh1',
  batch: '',
  exp: '',
}

// Runs once for each costing method. The steps are drawn at random and may be dated before earlier
// ones, so costs have to come out right for entries that arrive out of order.
test.each(['avg', 'fifo'] as const)('stock, its value and the books agree after every entry: %s', costMethod => {
  choose(company, { costMethod })
  const draw = chance()
  const pick = <Value>(values: readonly Value[]) => values[draw(0, values.length - 1)] as Value
  const anyItem = () => pick(['pen', 'cap', 'set', 'box'])
  const trade = (type: string, price: number) => {
    const batch = pick(['', ...(type === 'PB' ? ['2', 'B', 'C'] : [])])
    const lines = [{ itemId: anyItem(), qty: draw(1, 20), price, uf: pick([undefined, undefined, 1.5]), batch }]
    // There are only 31 ids for each type, so a later document often replaces an earlier one:
    // changed documents are tested along with new ones.
    put(company, 'docs', { id: type + draw(0, 30), type, number: '', date: day(draw(1, last)), lines })
  }
  let last = 10
  const steps: Record<string, () => void> = {
    buy: () => trade('PB', draw(100, 2000) / 100),
    sell: () => trade('TI', 50),
    count() {
      const counted = new Map([[anyItem(), String(draw(0, 60))]])
      countSave(company, { date: day(draw(1, last)), wh: pick([undefined, 'wh2']), counted })
    },
    adjust() {
      // At least 1.5, so that “in” and “out” are not refused for changing nothing.
      const given = { itemId: anyItem(), qty: draw(1, 40) + 0.5, date: day(draw(1, last)), cost: pick(['', 7.5]) }
      const way = pick(['in', 'out', 'count'] as const)
      adjustStock(company, { ...correction, ...given, way, wh: pick(['wh1', 'wh2']), batch: pick(['', 'B']) })
    },
    move() {
      const before = worth(company)
      const given = { itemId: anyItem(), qty: draw(1, 9), date: day(draw(1, last)), batch: '', note: '' }
      transferStock(company, { ...given, from: 'wh1', to: 'wh2' })
      // Moving goods between godowns may change where they are, but not what they are worth.
      expect(worth(company)).toBeCloseTo(before, 6)
    },
    make() {
      // Both are read before the assembly changes the stock. No assembly here takes more than 9 of
      // a part (three sets, three pens each), so from 20 up nothing runs short. Only then is the
      // total value expected to stay the same.
      const [before, isShort] = [worth(company), stockSummary(company).some(({ qty }) => qty < 20)]
      // Later than anything entered so far, since other steps draw their days from 1 to last.
      // Steps after it may still be dated before it.
      assemble(company, { itemId: pick(['set', 'box']), qty: draw(1, 3), wh: 'wh1', date: day(++last) })
      if (!isShort) expect(worth(company)).toBeCloseTo(before, 6)
    },
    // An id that finds no entry makes changeEntry and deleteEntry return without doing anything.
    change: () => changeEntry(company, pick(company.stockAdj)?.id, { qty: draw(1, 9), date: day(draw(1, last)) }),
    drop: () => deleteEntry(company, pick(company.stockAdj)?.id),
  }
  for (let i = 0; i < 300; i++) {
    const name = pick(Object.keys(steps))
    steps[name]?.()
    expect(balances(company).get('STOCK') ?? 0, `step ${i}, ${name}`).toBeCloseTo(worth(company), 5)
    for (const { id } of company.items)
      for (const wh of ['', 'wh1', 'wh2']) {
        // An empty godown stands for all of them together. Batches may add up to less than the
        // stock, as some goods have none, but not to more. Stock sold below zero counts as zero
        // here.
        const batches = batchList(company, id, wh).reduce((sum, { qty }) => sum + qty, 0)
        expect(batches, `batches of ${id}, step ${i}, ${name}`).toBeLessThan(
          Math.max(stockQty(company, id, '', wh), 0) + 1e-6,
        )
      }
  }
})

// The 12 pens come from the opening 90 at 10, not from the later ones at 20, and the 4 caps cost 3
// each: (120 + 12) / 4 = 33 a set. Average cost would put a pen at 15 and a set at 48.
test('with FIFO, a kit costs what its parts had cost on its day', () => {
  choose(company, { costMethod: 'fifo' })
  adjustStock(company, { ...correction, qty: 90, cost: 20 })
  assemble(company, { itemId: 'set', qty: 4, wh: 'wh1', date: day(21) })
  expect(company.stockAdj.slice(1).map(({ itemId, qty, cost }) => [itemId, qty, cost])).toEqual([
    ['pen', -12, 10],
    ['cap', -4, 3],
    ['set', 4, 33],
  ])
})

// Each row changes the base correction and gives the quantity that should be posted. With 90
// expected, a count of 80 posts −10. 89.9 − 90 is slightly off −0.1 in binary, and is rounded to
// it. The batch name is trimmed; none of B is there, so all 4 are new.
test.each<[string, Partial<Correction>, number]>([
  ['a count takes the place of what is in the godown', { qty: 80 }, -10],
  ['what came later was not there to be counted', { qty: 80, date: day(5) }, -10],
  ['elsewhere there was nothing', { qty: 4, wh: 'wh2' }, 4],
  ['no binary fractions are left', { qty: 89.9 }, -0.1],
  ['a batch is counted for itself', { qty: 4, batch: ' B ' }, 4],
])('%s', (_, given, change) => {
  // Dated after both count days. If it were included, 123 would be expected and a count of 80
  // would post −43.
  put(company, 'stockAdj', { id: 'later', itemId: 'pen', date: day(25), qty: 33 })
  put(company, 'items', item('pen', { openQty: 90, openDate: day(1) }))
  adjustStock(company, { ...correction, way: 'count', ...given })
  // The first entry is the later one put in above. Only goods that come in carry the cost given;
  // those that go out are saved with 0.
  expect(company.stockAdj[1]).toMatchObject({ qty: change, cost: change > 0 ? 7 : 0 })
})

test('goods without a batch are of the one that expires first, wherever they go, and a transfer invents none', () => {
  // Replaces the pen that had 90 in opening stock, so that only the batches added below are there.
  put(company, 'items', item('pen'))
  const add = (batch: string, exp: string, on = 1) =>
    adjustStock(company, { ...correction, qty: 10, date: day(on), batch, exp })
  const sell = (on: number, qty: number) =>
    put(company, 'docs', {
      id: `d${on}`,
      type: 'TI',
      number: '',
      date: day(on),
      lines: [{ itemId: 'pen', qty, price: 9 }],
    })
  const held = (wh = '') => batchList(company, 'pen', wh).map(({ batch, qty }) => `${batch} ${qty}`)
  add('late', '2027-01-01')
  add('soon', '2026-06-01')
  add('', '')
  // The 12 use up the 10 of “soon”, which expires first, and then 2 of “late”. The 10 without a
  // batch are still in stock but not listed.
  sell(3, 12)
  expect(held()).toEqual(['late 8'])
  const moved = { itemId: 'pen', qty: 5, from: 'wh1', to: 'wh2', date: day(4), batch: '', note: '' }
  transferStock(company, moved)
  expect([held(), held('wh1'), held('wh2')]).toEqual([['late 8'], ['late 3'], ['late 5']])
  // What was sold before it came is gone as soon as it comes.
  sell(5, 15)
  // The main godown held 13 after the transfer and sold 15, so it is 2 short. Of the 10 that
  // arrive 8 are left, and with the 5 in wh2 that makes 13.
  add('next', '2028-01-01', 9)
  expect([held(), held('wh1'), stockQty(company, 'pen')]).toEqual([['late 5', 'next 8'], ['next 8'], 13])

  expect(() => transferStock(company, { ...moved, batch: 'none' })).toThrow('Only 0 left of batch none in wh1')
  // There are 8 of this batch now, but none on day 4, the day of the transfer. The smaller figure
  // decides.
  expect(() => transferStock(company, { ...moved, batch: 'next' })).toThrow('Only 0 left of batch next')
  transferStock(company, { ...moved, qty: 2, batch: 'next', date: day(10) })
  const last = company.stockAdj.at(-1)?.id ?? ''
  // The last entry is the arriving side; the check finds the leaving side by their shared
  // reference. 2 have left already, so 9 asks for 7 more, and only 6 are there.
  expect(() => changeEntry(company, last, { qty: 9 })).toThrow('Only 6 left of batch next in wh1')
  // Only “late” is compared, 4 against 5. The 2 of “next” in the same godown stay as they are.
  adjustStock(company, { ...correction, way: 'count', qty: 4, wh: 'wh2', batch: 'late' })
  expect(held('wh2')).toEqual(['late 4', 'next 2'])
})

test('what can’t be is refused, and changes nothing', () => {
  const moved = { itemId: 'pen', qty: 5, from: 'wh1', to: 'wh2', date: '', batch: '', note: '' }
  const refused: [() => unknown, string][] = [
    [() => adjustStock(company, { ...correction, qty: 0 }), 'No change to save'],
    [() => adjustStock(company, { ...correction, way: 'count', qty: 90 }), 'No change to save'],
    [() => adjustStock(company, { ...correction, itemId: '' }), 'Choose an item'],
    [() => transferStock(company, { ...moved, itemId: 'advice' }), 'advice isn’t kept in stock'],
    [() => transferStock(company, { ...moved, to: 'wh1' }), 'Pick two different godowns and a quantity'],
    [() => transferStock(company, { ...moved, qty: -1 }), 'Pick two different godowns and a quantity'],
    [() => assemble(company, { itemId: 'set', qty: 0, wh: 'wh1', date: '' }), 'Enter how many to assemble'],
  ]
  // Each step is passed as a function, so that expect can catch what it throws.
  for (const [step, reason] of refused) expect(step).toThrow(reason)
  expect(company.stockAdj).toEqual([])
})

test('a transfer leaves one godown and arrives in the other, and is deleted whole', () => {
  const moved = { itemId: 'pen', qty: 5, date: '', batch: '', note: ' Van 2 ' }
  transferStock(company, { ...moved, from: 'wh1', to: 'wh2' })
  const held = () => ['wh1', 'wh2'].map(wh => stockQty(company, 'pen', undefined, wh))
  expect(held()).toEqual([85, 5])
  expect(company.stockAdj.map(({ reason }) => reason)).toEqual(['To wh2 · Van 2', 'From wh1'])
  // Deletes by the arriving side, and the leaving side goes with it: both godowns are back where
  // they were.
  deleteEntry(company, company.stockAdj[1]?.id ?? '')
  expect(held()).toEqual([90, 0])
})
