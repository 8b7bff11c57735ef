import type { Company } from '../company'
import { collection } from '../kinds/collections'
import { grouped } from '../records/records'
import { type Figure, num } from '../values/values'

/** A product or a service. */
export interface Item {
  id: string
  code?: string
  sku?: string
  /** From older files: a barcode besides, which counts first. */
  barcode?: string
  name: string
  category?: string
  /** The base unit: stock and costs count in it. */
  unit?: string
  price?: Figure
  /** Cost of the opening stock, and until anything is known of later purchases. */
  cost?: Figure
  /** What it cost while months were open that were closed since: each up to a day, the oldest first. */
  oldCosts?: OldCost[]
  tax?: Figure
  /** Percent off its price, for customers who have no discount of their own. */
  disc?: Figure
  mode?: 'qty' | 'dim' | 'dimsum' | 'weight'
  weight?: Figure
  supplierId?: string
  /** Prices from a quantity on: "10:21, 50:19.5". */
  tiers?: string
  spec?: string
  photo?: string
  /** Whether it is kept in stock. */
  track?: boolean
  openQty?: Figure
  openDate?: string
  openWh?: string
  openBatch?: string
  openExp?: string
  /** The quantity at which to order again. */
  reorder?: Figure
  /** How much to order then, at least. */
  reorderQty?: Figure
  /** The quantity that should always be there. */
  safety?: Figure
  /** Its shelf. */
  bin?: string
  /** Goods, service, or both. */
  kind?: 'G' | 'S' | 'B'
  batchTrack?: boolean
  serialTrack?: boolean
  /** What it is assembled from; the result has a stock of its own. */
  bom?: ItemPart[]
  /** What a kit consists of. It has no stock of its own: selling it takes its parts. */
  kit?: ItemPart[]
  /** Other units that it is bought and sold in. */
  uoms?: ItemUnit[]
  /** The item that this is a size or a colour of, and which: "Size" is "M". */
  variantOf?: string
  attrs?: Record<string, string>
  /** Whether there are such of this one. */
  hasVariants?: boolean
}

collection('items', {
  loose: true,
  one: 'Item',
  many: 'Items',
  modules: 'items stock purch sales pos',
  refs: ['itemId', 'variantOf'],
  tell: ['code', 'sku', 'spec', 'category'],
  lacking: { name: '' },
  found: item => [item.barcode, ...unitCodes(item).map(({ code }) => code)],
  labels: {
    weight: 'Weight per unit (kg)',
    route: 'Operations',
    lot: 'Usual batch size',
    byProducts: 'By-products',
    bomV: 'BOM version',
    bomNote: 'BOM change note',
    bomHist: 'Older BOM versions',
    bomPending: 'BOM change that waits',
  },
  dates: [],
  guarded: [{ fields: ['cost', 'oldCosts'], access: { right: 'cost' } }],
})

export interface OldCost {
  to: string
  cost?: Figure
}

export const oldCostsOf = ({ oldCosts }: Item): readonly OldCost[] => oldCosts ?? []

/** What one unit of the opening stock cost: that is in the books from the start. */
export const openingCost = (item: Item) => num((oldCostsOf(item)[0] ?? item).cost)

/** What the opening stock is worth in the books. */
export const openingValue = (item: Item) => (item.track ? num(item.openQty) * openingCost(item) : 0)

export interface ItemPart {
  itemId: string
  qty: Figure
}

export interface ItemUnit {
  /** Name. */
  u: string
  /** Base units in one of this unit. */
  f: number
  /** The barcode on a carton, which isn't that of what is in it. */
  sku?: string
}

/** All units of an item: the base unit, and those that somebody named well. What is no item is counted in pieces. */
export const itemUnits = ({ unit, uoms }: Partial<Item> = {}): ItemUnit[] => [
  { u: unit || 'pcs', f: 1 },
  ...otherUnits(uoms),
]

const otherUnits = (uoms: Item['uoms']) => (Array.isArray(uoms) ? uoms : []).filter(({ u, f }) => u && num(f) > 0)

/** The barcodes of its other units. */
export const unitCodes = ({ uoms }: Item) =>
  otherUnits(uoms).flatMap(unit => (unit.sku ? { code: unit.sku, unit } : []))

/** Base units in one unit of a document line. */
export const uomF = ({ uf }: { uf?: Figure }) => num(uf) || 1

/** The quantity of a document line in base units. */
export const unitsOf = (line: { qty?: Figure; uf?: Figure }) => num(line.qty) * uomF(line)

export const kitOf = ({ kit }: Item): ItemPart[] | undefined => (Array.isArray(kit) && kit.length ? kit : undefined)

const kitsWith = grouped((item: Item) => (kitOf(item) ?? []).map(({ itemId }) => itemId))

/** The kits that an item is part of. */
export const kitParents = ({ items }: Company, itemId: string): Item[] => kitsWith(items, itemId)
