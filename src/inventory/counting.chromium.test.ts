/*
 * Drives the counting dialog in a real browser with keys alone, from scanned codes through typed
 * quantities to saving, and then compares the stock of the items.
 */
import { beforeAll, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { newCompany } from '../core/company'
import type { Item } from '../core/stock/items'
import { stockQty } from '../core/stock/stock'
import { openStore, storeWith } from '../core/store'
import { listen, render } from '../core/ui/page'
import { CO, S } from '../core/ui/state'
import { texts } from '../core/ui/testing'
import { install } from '../modules'
import { countModal } from './counting.view'
import '../core/ui/looks/base.css'

const type = (keys: string) => userEvent.keyboard(keys)

beforeAll(async () => {
  await page.viewport(1440, 900)
  install()
  listen()
  // The number in the id is also the end of the sku, so scanning 62910000050 must lead to i50.
  const items = Array.from(
    { length: 300 },
    (_, i): Item => ({ id: `i${i}`, name: `Item ${i}`, sku: `${62910000000 + i}`, track: true, openQty: 10 }),
  )
  openStore(storeWith(newCompany({ items })))
  S.view = 'stock'
  render()
})

test('items are counted without the mouse, whether they are scanned or come one after another', async () => {
  await countModal()
  render()
  await type('62910000100{Enter}7{Enter}')
  // A scanner types wherever the keys are.
  await type('62910000050{Enter}')
  await expect.poll(() => document.querySelector('#count-at')?.closest('tr')?.dataset.rid).toBe('i50')
  // Each Enter moves on to the next item, so 30 entries from i50 on fill i50 to i79.
  await type('12{Enter}'.repeat(30))
  await type('{ArrowUp}x{Enter}')
  expect(texts('.toast')).toEqual(['“x” is no quantity'])
  await type('{Control>}s{/Control}')
  const counted = CO().items.map(({ id }) => stockQty(CO(), id))
  // i49 and i80 keep their 10, which proves where the run began and ended. Still 30 twelves means
  // that the refused "x" replaced none.
  expect([counted.filter(qty => qty === 12).length, counted[49], counted[50], counted[80]]).toEqual([30, 10, 12, 10])
})
