/*
 * Drives the item dialogs by running their actions by name, and checks both what is stored and
 * what the screen says. Each test starts from a fresh store that holds a bike made of two wheels,
 * with no login and the item list drawn. Within a test the order of the calls matters, because
 * each one works on the dialog and the entries that the calls before it left.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { ledgerBal } from '../../books/balances'
import { signInAs } from '../../core/access/access'
import { newUser } from '../../core/access/users'
import { newCompany } from '../../core/company'
import { byId, choose, put } from '../../core/records/records'
import type { Item } from '../../core/stock/items'
import { chooseMeta, openStore, storeWith } from '../../core/store'
import { closeAllModals } from '../../core/ui/dialogs'
import { listen, render } from '../../core/ui/page'
import { CO, S } from '../../core/ui/state'
import { run, said, texts } from '../../core/ui/testing'
import { install } from '../../modules'

/** As the production keeps it: more than the dialog shows. */
const wheel = { itemId: 'wheel', qty: 2, stage: 'Assembly' }
/**
 * Carries batch, serial and assembly data, so a test can show that a dialog which hides them keeps
 * them. Its opening stock is worth 4 × 500 = 2,000, the sum that the test about the books starts
 * from.
 */
const bike: Item = {
  id: 'bike',
  code: 'P-1001',
  name: 'Bike',
  price: 900,
  cost: 500,
  track: true,
  openQty: 4,
  openDate: '2026-01-01',
  batchTrack: true,
  openBatch: 'B1',
  serialTrack: true,
  bom: [wheel],
}
/**
 * Looks the item up at each call, so a test sees the version stored last and not one it held from
 * before a save.
 */
const item = (id: string) => byId(CO().items, id)

beforeAll(() => {
  install()
  listen()
})
beforeEach(() => {
  openStore(storeWith(newCompany({ items: [bike, { id: 'wheel', name: 'Wheel', track: true }] })))
  chooseMeta({ login: false, users: [] })
  signInAs('')
  // A dialog left open by the test before would otherwise mix into the labels and notes that the
  // next one reads.
  closeAllModals()
  S.view = 'items'
  render()
})

test('saving an item changes what the user changed, and nothing that he can’t see', async () => {
  choose(CO(), { features: { batch: false, serial: false, bom: false } })
  const perms = { items: 'edit' } as const
  chooseMeta({ login: true, users: [{ ...newUser('Custom role'), id: 'u', name: 'Sami', perms, rights: { cost: 0 } }] })
  signInAs('u')
  await run('itemModal', 'bike')
  expect(texts('dialog label').join()).not.toMatch(/cost|batch|serial/i)
  await run('itemSet', 'name', ' Red bike ')
  // Somebody else, meanwhile.
  put(CO(), 'items', { ...bike, price: 950, photo: 'x' })
  // The dialog was opened before the other change. Only the name was edited in it, so the price of
  // 950 and the photo must survive, and the name loses its outer blanks.
  await run('saveItem')
  expect(item('bike')).toEqual({ ...bike, name: 'Red bike', price: 950, photo: 'x' })
})

test('components can be added without losing what the production knows of the others', async () => {
  choose(CO(), { features: { bom: true } })
  await run('itemModal', 'bike')
  // Finds the last row in the page at the moment of the call. After a row is added, the same call
  // means the new one.
  const row = () => [...document.querySelectorAll<HTMLElement>('.lines [data-rid]')].at(-1)?.dataset.rid
  await run('item-bomSet', row(), 'qty', '3')
  // This row stays without an item, so saving drops it and the wheel remains the only part.
  await run('item-bomAdd')
  await run('openChoice', `item-bom-${row()}-itemId`)
  // The bike isn't offered as a part of itself.
  expect(texts('dialog [role=option]')).toEqual(['Wheel 0 in stock'])
  await run('saveItem')
  expect(item('bike')?.bom).toEqual([{ ...wheel, qty: 3 }])
})

test('units and sets are tables: a comma and “x12” in a name mean nothing', async () => {
  put(CO(), 'items', { id: 'bolt', name: 'Bolt, M12 x 8', code: 'BOX12', track: true })
  await run('itemModal', 'wheel')
  const row = () => [...document.querySelectorAll<HTMLElement>('.lines [data-rid]')].at(-1)?.dataset.rid
  await run('item-uomsAdd')
  await run('item-uomsSet', row(), 'u', ' box, 12 ')
  await run('saveItem')
  // Only the name is filled in, so the size counts as 0 and the save is refused. The calls that
  // follow complete the same row.
  expect(said()).toBe('Say how many pcs one box, 12 has')
  await run('item-uomsSet', row(), 'f', '12')
  await run('item-uomsSet', row(), 'sku', ' 629C ')
  await run('item-kitAdd')
  // The kit's row is now the last in the page, so `row()` no longer means the unit's.
  await run('item-kitSet', row(), 'itemId', 'bolt')
  await run('item-kitSet', row(), 'qty', '0.5')
  await run('saveItem')
  const kit = [{ itemId: 'bolt', qty: 0.5 }]
  // Filling the kit also turns tracking off, though the wheel was tracked before.
  expect(item('wheel')).toMatchObject({ uoms: [{ u: 'box, 12', f: 12, sku: '629C' }], kit, track: false })
  expect(texts('#items-wheel')[0]).toContain('Kit of 1 · Units: pcs/box, 12')
})

test('variants are items of their own, and come once', async () => {
  const shirt: Item = {
    id: 'shirt',
    code: 'TS-1',
    name: 'T-Shirt',
    price: 30,
    track: true,
    openQty: 5,
    sku: '629',
    photo: 'x',
    uoms: [{ u: 'box', f: 10, sku: '629B' }],
    bin: 'A-1',
  }
  put(CO(), 'items', shirt)
  await run('varModal', 'shirt')
  await run('varMake', 'shirt')
  expect(said()).toBe('Give at least one value')
  // Blanks and repeats drop out: S and M remain, and with two colours they make 2 × 2 = 4
  // variants.
  await run('varSet', 'values', 'S, M,, S')
  await run('varSet', 'others', 'Red, Navy Blue')
  await run('varMake', 'shirt')
  expect(said()).toBe('4 variants made')
  // The variants are added at the end, by size and then by colour. Each code is the shirt's with
  // the values in capitals, where Navy Blue is cut to NAVY.
  expect(
    CO()
      .items.slice(-4)
      .map(({ name, code }) => [name, code]),
  ).toEqual([
    ['T-Shirt – S / Red', 'TS-1-S-RED'],
    ['T-Shirt – S / Navy Blue', 'TS-1-S-NAVY'],
    ['T-Shirt – M / Red', 'TS-1-M-RED'],
    ['T-Shirt – M / Navy Blue', 'TS-1-M-NAVY'],
  ])
  const [red] = CO().items.slice(-4)
  // Price, photo, shelf and units are taken over. Opening stock and barcodes are not, the box's
  // included, as one barcode would then stand for several items.
  expect(red).toEqual({
    id: red?.id,
    name: red?.name,
    code: red?.code,
    price: 30,
    track: true,
    openQty: 0,
    sku: '',
    photo: 'x',
    uoms: [{ u: 'box', f: 10 }],
    bin: 'A-1',
    variantOf: 'shirt',
    attrs: { Size: 'S', Colour: 'Red' },
  })
  await run('varModal', 'shirt')
  await run('varSet', 'values', 'S، L')
  await run('varMake', 'shirt')
  expect(said()).toBe('2 variants made')
  // A variant can't be varied again.
  await run('varMake', red?.id)
  expect(said()).toBe('This item can’t have variants')
})

test('a new item has a free code; a service isn’t kept in stock', async () => {
  // With three items the search for a code begins at P-1004. That one is taken here, so the new
  // item gets P-1005.
  put(CO(), 'items', { id: 'taken', name: 'Taken', code: 'P-1004' })
  await run('itemModal')
  await run('saveItem')
  expect(said()).toBe('Name is required')
  await run('itemSet', 'name', 'Repair')
  // The comma parts the steps, so this reads as 10:19 and a lone 5, which is no step.
  await run('itemSet', 'tiers', '10:19,5')
  await run('saveItem')
  expect(said()).toContain('Write volume prices as')
  // The comma at the end does no harm, since blank steps are skipped.
  await run('itemSet', 'tiers', '10:19.5, 50:18,')
  await run('itemSet', 'kind', 'S')
  expect(texts('dialog h3')).toEqual(['Prices', 'Other units'])
  await run('saveItem')
  expect(CO().items.at(-1)).toMatchObject({ code: 'P-1005', name: 'Repair', kind: 'S', track: false, tax: 5 })
})

test('whoever changes the opening stock, its cost or its tracking is told what becomes of the books', async () => {
  await run('itemModal', 'bike')
  const told = () => texts('dialog .note')[0]
  expect(told()).toBeUndefined()
  await run('itemSet', 'cost', '450')
  // Four bikes at 450 instead of 500: 4 × 450 = 1,800.
  expect(told()).toBe('Opening stock in the books changes from AED 2,000.00 to AED 1,800.00')
  await run('itemSet', 'track', false)
  expect(told()).toBe('Stock in the books changes from AED 2,000.00 to AED 0.00')

  closeAllModals()
  // The opening stock is dated 2026-01-01, inside the closed time. A new cost therefore leaves the
  // books at 2,000, and there is nothing to tell.
  choose(CO(), { closedTo: '2026-01-31' })
  await run('itemModal', 'bike')
  await run('itemSet', 'cost', '450')
  expect(told()).toBeUndefined()
  await run('saveItem')
  expect(ledgerBal(CO(), 'STOCK', '2026-01-31')).toBe(2000)
})

test('an item with odd values is listed, and can be mended', async () => {
  const odd = { id: 'odd', name: 'Odd', price: 'x', cost: null, category: 7, mode: 'x', bom: 'x', spec: 1, tiers: 5 }
  put(CO(), 'items', odd as unknown as Item)
  render()
  expect(texts('#items-odd')[0]).toContain('Odd')
  await run('itemModal', 'odd')
  await run('itemSet', 'price', '5')
  await run('saveItem')
  expect(said()).toBe('Saved Odd')
  // Only the price was edited. The other odd values stay as they were, neither mended nor dropped.
  expect(item('odd')).toEqual({ ...odd, price: 5 })
})
