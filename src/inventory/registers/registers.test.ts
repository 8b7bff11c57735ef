/*
 * Checks the stock registers on small companies. The moves of a period are compared with those
 * gathered item by item, and the ages, value and slowness of stock with figures reckoned by hand.
 */
import { expect, test } from 'vitest'
import { newCompany } from '../../core/company'
import { put } from '../../core/records/records'
import { chance } from '../../core/sample/chance'
import type { Item } from '../../core/stock/items'
import { type StockMove, stockMoves } from '../../core/stock/stock'
import { agedStock, agesOf, isSlow } from './ageing'
import { invMoves } from './moves'

const item = (id: string, more: Partial<Item> = {}): Item => ({ id, name: id, track: true, cost: 2, ...more })

test('the moves of a period are those of its items, whatever moved them', () => {
  const draw = chance()
  const kit = [
    { itemId: 'pen', qty: 2 },
    { itemId: 'cap', qty: 1 },
  ]
  // pen opens inside February, so its opening move has to show up. The kit is not tracked, so it
  // may not appear under its own id.
  const items = [item('pen', { openQty: 5, openDate: '2026-02-10' }), item('cap'), item('set', { kit, track: false })]
  const company = newCompany({ items })
  const pick = <Value>(values: readonly Value[]) => values[draw(0, values.length - 1)] as Value
  const day = () => `2026-0${draw(1, 3)}-1${draw(0, 9)}`
  for (let n = 0; n < 60; n++) {
    const lines = [1, 2].map(() => ({
      itemId: pick(['pen', 'cap', 'set', 'gone']),
      qty: draw(0, 9),
      uf: pick([1, 12]),
    }))
    const type = pick(['TI', 'PB', 'CN', 'DN', 'SO'])
    put(company, 'docs', {
      id: `d${n}`,
      number: `${n}`,
      type,
      date: day(),
      lines,
      dropShip: pick([true, false, false]),
    })
    // A draw of 0 makes an adjustment that moves nothing, and 'gone' has no item; both have to
    // stay out.
    put(company, 'stockAdj', { id: `a${n}`, date: day(), itemId: pick(['pen', 'cap', 'gone']), qty: draw(-5, 5) })
  }
  const [from, to] = ['2026-02-01', '2026-02-28']
  const said = ({ date, type, ref, qty, wh }: StockMove, itemId: string) => [itemId, date, type, ref, qty, wh].join()
  const shown = invMoves(company, from, to, '').map(move => said(move, move.itemId))
  const expected = ['pen', 'cap'].flatMap(itemId =>
    stockMoves(company, itemId)
      .filter(({ date, qty }) => from <= date && date <= to && qty)
      .map(move => said(move, itemId)),
  )
  // Without this, two empty lists would agree as well.
  expect(shown.length).toBeGreaterThan(30)
  // Both are sorted as text, since moves of the same day may come in a different order from the
  // two ways.
  expect(shown.sort()).toEqual(expected.sort())
})

test('what is left came last, and what nobody took is slow', () => {
  const company = newCompany({
    items: [item('pen'), item('cap', { openQty: 3, openDate: '2025-01-01' }), item('none')],
  })
  const moved = (date: string, qty: number) => ({ id: date, date, itemId: 'pen', qty })
  put(company, 'stockAdj', [moved('2026-04-21', 10), moved('2026-05-26', 10), moved('2026-05-01', -5)])
  const rows = agedStock(company, '2026-05-31')
  // Of the 15 pens left, 10 came on 26 May and 5 are the rest of 21 April, 40 days back; at cost 2
  // they are worth 30. 'none' has no stock and so no row.
  expect(rows.map(row => [row.id, agesOf(company, row, '2026-05-31'), row.value, row.last])).toEqual([
    ['pen', [10, 5, 0, 0], 30, '2026-05-01'],
    ['cap', [0, 0, 0, 3], 6, undefined],
  ])
  // pen last went out exactly 30 days before, which is more than 29 but not more than 30. cap
  // never went out and is slow at both limits.
  expect(rows.map(row => [29, 30].map(days => isSlow(row, '2026-05-31', days)))).toEqual([
    [true, false],
    [true, true],
  ])
})
