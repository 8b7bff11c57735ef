/*
 * Builds the sample items and their stock adjustments. `items` widens short rows into full items,
 * with defaults that the last element of a row can override. Ids follow the position of a row, and
 * the kit's parts, the adjustments and other sample files refer to items by them, so a new row
 * belongs at the end.
 */
import type { Item } from '../stock/items'
import type { StockAdjustment } from '../stock/stock'
import { addDays, today } from '../values/dates'

type Row = [
  ...[name: string, spec: string, unit: string, price: number, cost: number, weight: number],
  ...[category: string, supplierId: string, openQty: number, reorder: number, tiers: string, more?: Partial<Item>],
]

export function items(): Item[] {
  const batch = { batchTrack: true, openBatch: 'B-2509', openExp: addDays(today(), 300) }
  // One kit takes a drill (`it0`), a socket set (`it1`) and two helmets (`it4`).
  const kit = {
    sku: '6291000999',
    openDate: today(),
    bom: [
      { itemId: 'it0', qty: 1 },
      { itemId: 'it1', qty: 1 },
      { itemId: 'it4', qty: 2 },
    ],
  }
  const rows: Row[] = [
    ['Cordless drill', '18 V, two batteries', 'pcs', 560, 380, 2.1, 'Power tools', 'su0', 260, 20, '5:545, 20:530'],
    ['Socket set', '72 pieces', 'set', 145, 88, 1.6, 'Hand tools', 'su0', 600, 40, '10:139, 50:132'],
    ['Steel sheet', 'Galvanised, 1.2 mm', 'sqft', 9, 6, 0, 'Metal', 'su1', 9000, 500, '', { mode: 'dim' }],
    ['Welding rods', 'E6013, 3.2 mm', 'kg', 14, 9, 1, 'Consumables', 'su1', 2200, 300, '', batch],
    ['Safety helmet', 'With chin strap', 'pcs', 38, 19, 0.45, 'Safety', 'su0', 380, 60, ''],
    ['Installation service', '', 'hour', 150, 0, 0, 'Services', '', 0, 0, '', { kind: 'S', track: false }],
    ['Starter kit', 'Drill, sockets, helmets', 'kit', 799, 0, 4.6, 'Kits', '', 0, 5, '', kit],
  ]
  // `more` is spread last and so wins: the service turns `track` off, and the kit replaces the sku
  // 6291000822 that its place would give.
  return rows.map(
    ([name, spec, unit, price, cost, weight, category, supplierId, openQty, reorder, tiers, more], i) => ({
      id: `it${i}`,
      code: `QL-${1001 + i}`,
      sku: `629${1000000 + 137 * i}`,
      name,
      spec,
      category,
      unit,
      price,
      cost,
      tax: 5,
      tiers,
      mode: 'qty',
      weight,
      kind: 'G',
      supplierId,
      track: true,
      openQty,
      openDate: addDays(today(), -400),
      openWh: 'wh1',
      reorder,
      ...more,
    }),
  )
}

export function stockAdj(): StockAdjustment[] {
  // A transfer is two adjustments with the same date and `ref`: -60 in `wh1` and +60 in `wh2`, so
  // the total stock stays as it was.
  const moved = { date: addDays(today(), -40), itemId: 'it4', cost: 19, kind: 'transfer', ref: 'TRF-1' }
  return [
    { id: 'sa0', date: addDays(today(), -15), itemId: 'it0', qty: -1, reason: 'Damaged / expired', cost: 0, wh: 'wh1' },
    { id: 'sa1', ...moved, qty: -60, reason: 'To Showroom', wh: 'wh1' },
    { id: 'sa2', ...moved, qty: 60, reason: 'From Main warehouse', wh: 'wh2' },
  ]
}
