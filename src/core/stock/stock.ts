import type { Company } from '../company'
import { collection } from '../kinds/collections'
import { derivedFrom } from '../records/derived'
import { allBy, byId, parted } from '../records/records'
import { T, typeName } from '../trade/doctypes'
import { atCounter, type Doc, type DocLine, lineCalc, live, rate } from '../trade/documents'
import { given } from '../values/given'
import type { Period } from '../values/periods'
import { type Figure, groupBy, inOrder, num } from '../values/values'
import { type Item, kitOf, kitParents, openingCost, unitsOf, uomF } from './items'
import { landedBills, landedOn } from './landed'
import { FIRST_WAREHOUSE } from './warehouses'

/** A change of stock without a document. */
export interface StockAdjustment {
  id: string
  date: string
  itemId: string
  /** Above zero adds stock. */
  qty: Figure
  reason?: string
  /** Of one unit, in the company's currency. */
  cost?: Figure
  wh?: string
  batch?: string
  exp?: string
  /** A key of `ADJUSTMENTS`; a plain adjustment has none. */
  kind?: string
  /** Shared by all entries of one transfer or assembly. */
  ref?: string
  /** The cost centre that it was used for. */
  cc?: string
}

/** A kind of stock entries besides plain adjustments. */
export interface AdjustmentKind {
  /** What moved the stock, as shown. */
  name: string
  /** Entries with one `ref` belong together: they are changed and deleted as one. */
  grouped?: true
  /**
   * What becomes of the value: the goods keep it in another place, or other goods take it over, or the module of this
   * kind books it. Else it is booked as a loss or a gain of stock.
   */
  value?: 'moves' | 'turns' | 'own'
  /** What comes in costs what its entry says, also nothing. Elsewhere, an entry without a cost takes the usual one. */
  priced?: true
}

/** Each module adds its own. */
export const ADJUSTMENTS: Record<string, AdjustmentKind> = {
  transfer: { name: 'Godown transfer', grouped: true, value: 'moves' },
  bom: { name: 'Assembly', grouped: true, value: 'turns' },
}

const PLAIN: AdjustmentKind = { name: 'Adjustment' }
export const kindOfEntry = ({ kind = '' }: Pick<StockAdjustment, 'kind'>): AdjustmentKind => ADJUSTMENTS[kind] ?? PLAIN

/** What one unit cost of the goods that an entry brings in, where it says so. */
export const broughtAt = (entry: StockAdjustment): number | undefined =>
  num(entry.qty) > 0 && (num(entry.cost) || kindOfEntry(entry).priced) ? num(entry.cost) : undefined

collection('stockAdj', {
  one: 'Stock adjustment',
  many: 'Stock adjustments',
  modules: 'stock',
  apart: true,
  binds: true,
  dates: ['date'],
  guarded: [{ fields: ['cost'], access: { right: 'cost' } }],
})

export interface StockMove {
  date: string
  ref: string
  /** What moved it, as shown. */
  type: string
  party?: string
  /** In base units; below zero it went out. */
  qty: number
  /** Of one base unit, in the company's currency, where the move brings its own. */
  cost?: number
  docId?: string
  /** Place of the line on the document. */
  line?: number
  adjId?: string
  wh: string
  batch: string
  exp: string
  kind?: string
  /** The unit of the line, where it isn't the base unit. */
  unitNote?: string
}

export interface BatchBalance {
  batch: string
  exp: string
  qty: number
}

/** Quantities below this are what rounding left. */
export const TINY = 1e-9

/** Whether a document brings goods in (1), takes them out (-1) or moves none. */
export const stockSign = ({ settings }: Company, doc: Doc) => signWhere(settings.stockOn === 'delivery', doc)

function signWhere(onDelivery: boolean, doc: Doc): -1 | 0 | 1 {
  const type = live(doc) && !doc.dropShip && T[doc.type]
  if (!type) return 0
  // What is sold at the counter is handed over at once.
  return onDelivery && !atCounter(doc) ? type.stockDel : type.stockInv
}

/** A line that moves stock, with its place on the document and its signed quantity in base units. */
export interface StockLine {
  doc: Doc
  line: DocLine
  at: number
  qty: number
}

/** The lines that move stock, by item. To go through documents is faster than through the lines of each item. */
const movingLines = (onDelivery: boolean) =>
  parted(
    (doc: Doc) => {
      const sign = signWhere(onDelivery, doc)
      const found: StockLine[] = []
      for (const [at, line] of sign ? doc.lines.entries() : []) {
        const qty = sign * unitsOf(line)
        if (qty) found.push({ doc, line, at, qty })
      }
      return found
    },
    ({ line }) => line.itemId,
  )

const [onInvoice, onDelivery] = [movingLines(false), movingLines(true)]

/** The lines of an item that move stock. */
export const stockLines = ({ docs, settings }: Company, itemId: string) =>
  (settings.stockOn === 'delivery' ? onDelivery : onInvoice)(docs, itemId)

/** The same for the kits that an item is part of. */
export const kitLines = (company: Company, itemId: string) =>
  kitParents(company, itemId).flatMap(kit => {
    const perKit = (kitOf(kit) ?? []).reduce((total, part) => total + (part.itemId === itemId ? num(part.qty) : 0), 0)
    return stockLines(company, kit.id).map(line => ({ ...line, kit, qty: line.qty * perKit }))
  })

/** Everything that moved an item, by date. */
export function stockMoves(company: Company, itemId: string): StockMove[] {
  const item = byId(company.items, itemId)
  if (!item) return []
  return [
    ...openingMoves(item),
    ...docMoves(company, itemId),
    ...allBy(company.stockAdj, 'itemId', itemId).map(adjustmentMove),
    ...kitLines(company, itemId).map(({ doc, line, at, qty, kit }) => kitMove(company, kit, doc, line, at, qty)),
  ].sort((a, b) => inOrder(a.date, b.date))
}

/** What a document moves of all its items, and of the parts of its kits. */
export function movesBy(company: Company, doc: Doc): (StockMove & { itemId: string })[] {
  const sign = stockSign(company, doc)
  if (!sign) return []
  return doc.lines.flatMap((line, at) => {
    const item = byId(company.items, line.itemId)
    const qty = sign * unitsOf(line)
    if (!item || !qty) return []
    const parts = kitOf(item)
    if (!parts) return item.track ? { itemId: item.id, ...docMove(company, doc, line, at, qty) } : []
    return parts.flatMap(({ itemId, qty: perKit }) =>
      byId(company.items, itemId)?.track && num(perKit)
        ? { itemId, ...kitMove(company, item, doc, line, at, qty * num(perKit)) }
        : [],
    )
  })
}

export function openingMoves(item: Item): StockMove[] {
  const { openQty, openDate, openWh, openBatch, openExp } = item
  if (!num(openQty)) return []
  return [
    {
      date: openDate || '2000-01-01',
      ref: given('Opening'),
      type: 'Opening stock',
      qty: num(openQty),
      cost: openingCost(item),
      wh: openWh || FIRST_WAREHOUSE,
      batch: openBatch || '',
      exp: openExp || '',
    },
  ]
}

function docMoves(company: Company, itemId: string): StockMove[] {
  const lines = stockLines(company, itemId)
  const landed = landedOn(company, itemId)
  /** What freight and the like added to one unit on a bill. */
  const added = (bill: Doc) => {
    const amount = landed.reduce((sum, { bill: billed, amt }) => sum + (billed === bill ? amt : 0), 0)
    const units = amount && lines.reduce((sum, { doc, qty }) => sum + (doc === bill ? qty : 0), 0)
    return units > 0 ? amount / units : 0
  }
  return lines.map(({ doc, line, at, qty }) => {
    const move = docMove(company, doc, line, at, qty)
    if (uomF(line) !== 1) move.unitNote = line.unit ?? ''
    if (doc.type === 'PB')
      move.cost = (lineCalc(line, doc.taxInc).net * rate(company, doc)) / qty + (qty > 0 ? added(doc) : 0)
    return move
  })
}

const placeOf = (doc: Doc, line: DocLine) => line.wh || doc.wh || FIRST_WAREHOUSE

const docMove = (company: Company, doc: Doc, line: DocLine, at: number, qty: number): StockMove => ({
  date: doc.date,
  ref: doc.number,
  type: typeName(company, doc.type),
  party: doc.partyName,
  qty,
  docId: doc.id,
  line: at,
  wh: placeOf(doc, line),
  batch: line.batch || '',
  exp: line.exp || '',
})

/** What a kit takes of one of its parts. */
const kitMove = (company: Company, kit: Item, doc: Doc, line: DocLine, at: number, qty: number): StockMove => ({
  ...docMove(company, doc, line, at, qty),
  type: `${typeName(company, doc.type)} (kit ${kit.name})`,
  batch: '',
  exp: '',
})

export const adjustmentMove = (entry: StockAdjustment): StockMove => {
  const { id, date, qty, reason, cost, wh, batch, exp, kind, ref } = entry
  return {
    date,
    ref: ref || 'ADJ',
    type: kindOfEntry(entry).name + (reason ? ` · ${reason}` : ''),
    qty: num(qty),
    cost: num(cost) || undefined,
    adjId: id,
    wh: wh || FIRST_WAREHOUSE,
    batch: batch || '',
    exp: exp || '',
    kind,
  }
}

/** The records that the stock of an item and its cost follow from. */
export const stockSources = (company: Company, itemId: string) => [
  byId(company.items, itemId),
  stockLines(company, itemId),
  ...allBy(company.stockAdj, 'itemId', itemId),
  ...landedBills(company, itemId).flatMap(({ cost, bill }) => [cost, bill]),
  ...kitParents(company, itemId).flatMap(kit => [kit, stockLines(company, kit.id)]),
]

type Quantity = Pick<StockMove, 'date' | 'qty' | 'wh'>

/** How much of an item moved, when and where. Of thousands of lines, a balance asks for nothing else. */
function* quantities(company: Company, itemId: string): Iterable<Quantity> {
  const item = byId(company.items, itemId)
  if (!item) return
  yield* openingMoves(item)
  for (const { doc, line, qty } of [...stockLines(company, itemId), ...kitLines(company, itemId)])
    yield { date: doc.date, qty, wh: placeOf(doc, line) }
  for (const entry of allBy(company.stockAdj, 'itemId', itemId)) yield adjustmentMove(entry)
}

function byWarehouse(moves: Iterable<Quantity>): ReadonlyMap<string, number> {
  const places = new Map<string, number>()
  for (const { wh, qty } of moves) places.set(wh, (places.get(wh) ?? 0) + qty)
  return places
}

function byDay(moves: Iterable<Quantity>) {
  const days = new Map<string, { date: string; came: number; went: number }>()
  for (const { date, qty } of moves) {
    const day = days.get(date) ?? { date, came: 0, went: 0 }
    if (qty > 0) day.came += qty
    else day.went -= qty
    days.set(date, day)
  }
  return [...days.values()].sort((a, b) => inOrder(a.date, b.date))
}

const held = derivedFrom(stockSources, (company, itemId) => {
  const moves = [...quantities(company, itemId)]
  return { places: byWarehouse(moves), days: byDay(moves) }
})

/** What came of an item and went, day by day. */
export const stockDays = (company: Company, itemId: string) => held(company, itemId).days

/** What is there of an item in each warehouse: at the end of a day, or altogether. */
export function stockByWarehouse(company: Company, itemId: string, upto?: string): ReadonlyMap<string, number> {
  const { places, days } = held(company, itemId)
  if (!upto || (days.at(-1)?.date ?? '') <= upto) return places
  return byWarehouse([...quantities(company, itemId)].filter(({ date }) => date <= upto))
}

/** What there was of an item before a period, what came and went in it, and what was left. */
export function stockFlow(company: Company, itemId: string, { from, to }: Period) {
  let [opening, came, went] = [0, 0, 0]
  for (const day of stockDays(company, itemId)) {
    if (day.date > to) break
    if (day.date < from) opening += day.came - day.went
    else {
      came += day.came
      went += day.went
    }
  }
  return { opening: sumOf([opening]), came, went, closing: sumOf([opening, came, -went]) }
}

/** What is there of an item: at the end of a day, in a warehouse, or altogether. */
export function stockQty(company: Company, itemId: string, upto?: string, wh?: string): number {
  const quantities = stockByWarehouse(company, itemId, upto)
  return sumOf(wh ? [quantities.get(wh) ?? 0] : [...quantities.values()])
}

/** Nothing is left of binary fractions: 0.1 and 0.2 less 0.3 is nothing. */
function sumOf(quantities: number[]): number {
  const total = quantities.reduce((sum, qty) => sum + qty, 0)
  return Math.abs(total) < TINY ? 0 : total
}

/** What is in one place. */
interface Shelf {
  /** By batch. What has none is under ''. */
  held: Record<string, BatchBalance>
  /** What left without a batch and isn't taken off yet. */
  out: number
  /** The batches that it was of, in the order in which it left. */
  taken: BatchBalance[]
}

// Numbered batches come first.
const emptyShelf = (): Shelf => ({ held: Object.create(null), out: 0, taken: [] })

function lay({ held }: Shelf, { batch, exp }: Pick<BatchBalance, 'batch' | 'exp'>, qty: number) {
  const known = held[batch]
  held[batch] = { batch, exp: exp || (known?.exp ?? ''), qty: (known?.qty ?? 0) + qty }
}

/** What expires first comes first, and goods without a batch last. */
const lastDay = ({ batch, exp }: BatchBalance) => (batch ? exp || '9998' : '9999')
const byExpiry = (a: BatchBalance, b: BatchBalance) => inOrder(lastDay(a), lastDay(b))

/** Takes off what left without a batch: first what expires first. What isn't there will be of what comes next. */
function settle(shelf: Shelf): BatchBalance[] {
  if (shelf.out <= TINY) return []
  const taken: BatchBalance[] = []
  const there = Object.values(shelf.held).filter(({ qty }) => qty > TINY)
  for (const batch of there.sort(byExpiry)) {
    const qty = Math.min(shelf.out, batch.qty)
    lay(shelf, batch, -qty)
    shelf.out -= qty
    taken.push({ ...batch, qty })
  }
  shelf.taken.push(...taken)
  return taken
}

interface Shelved extends Pick<Shelf, 'taken'> {
  left: readonly BatchBalance[]
}

/**
 * The batches of an item in each warehouse, and under '' those of all. Goods that went without a batch used up the one
 * that expires first: so no batch outlives its item.
 */
function shelve(moves: readonly StockMove[]): ReadonlyMap<string, Shelved> {
  if (!moves.some(({ batch }) => batch)) return new Map()
  const places = new Map<string, Shelf>()
  /** What left one warehouse for another, by transfer. */
  const underway = new Map<string, BatchBalance[]>()
  for (const move of moves) {
    const { wh, batch, qty, ref } = move
    const shelf = places.get(wh) ?? emptyShelf()
    places.set(wh, shelf)
    const isTransfer = kindOfEntry(move).value === 'moves'
    // Thousands of sales in a row are taken off at once.
    if (batch || qty > 0 || isTransfer) settle(shelf)
    if (!batch && qty < 0) {
      shelf.out -= qty
      if (isTransfer) underway.set(ref, settle(shelf))
      continue
    }
    let rest = qty
    for (const part of (isTransfer && !batch && underway.get(ref)) || []) {
      lay(shelf, part, part.qty)
      rest -= part.qty
    }
    lay(shelf, move, rest)
  }
  const all = emptyShelf()
  for (const shelf of places.values()) {
    settle(shelf)
    all.out += shelf.out
    for (const held of Object.values(shelf.held)) lay(all, held, held.qty)
  }
  settle(all)
  const left = ({ held }: Shelf) =>
    Object.values(held)
      .filter(({ batch, qty }) => batch && Math.abs(qty) > TINY)
      .sort(byExpiry)
  return new Map(
    [...places, ['', all] as const].map(([place, shelf]) => [place, { left: left(shelf), taken: shelf.taken }]),
  )
}

const batches = derivedFrom(stockSources, (company, itemId) => shelve(stockMoves(company, itemId)))

/** The batches of an item that are left, or were at the end of a day: the one that expires first in front. */
export function batchList(company: Company, itemId: string, wh = '', upto?: string): readonly BatchBalance[] {
  const found = upto ? shelve(stockMoves(company, itemId).filter(({ date }) => date <= upto)) : batches(company, itemId)
  return found.get(wh)?.left ?? []
}

/** Everything that moved an item. What left without a batch says of which it was; what was of several is parted. */
export const batchMoves = derivedFrom(stockSources, (company, itemId: string): readonly StockMove[] => {
  const moves = stockMoves(company, itemId)
  const isTold = ({ batch, qty }: StockMove) => batch || qty > 0
  const found = moves.filter(isTold)
  /** Gives what left the batches that it was of, one after another. Answers what none was there for. */
  function part(left: readonly StockMove[], taken: readonly BatchBalance[] = []): StockMove[] {
    const batches = taken.map(batch => ({ ...batch }))
    return left.flatMap(move => {
      let rest = -move.qty
      while (rest > TINY && batches[0]) {
        const [{ batch, exp, qty }] = batches as [BatchBalance]
        const some = Math.min(rest, qty)
        found.push({ ...move, batch, exp, qty: -some })
        rest -= some
        batches[0].qty -= some
        if (batches[0].qty <= TINY) batches.shift()
      }
      return rest > TINY ? { ...move, qty: -rest } : []
    })
  }
  const shelves = batches(company, itemId)
  const left = groupBy(
    moves.filter(move => !isTold(move)),
    ({ wh }) => wh,
  )
  const others = [...left].flatMap(([wh, moves]) => part(moves, shelves.get(wh)?.taken))
  const unknown = part(others, shelves.get('')?.taken)
  return [...found, ...unknown]
})
