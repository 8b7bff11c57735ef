/*
 * Defines the columns and row buttons of a document's lines and joins them into `docLines`. The
 * columns decide by `when` whether they show, from the line, the settings or the document's type.
 * Their `changed` hooks pass an edit on to the code that fills in items, units, taxes and prices.
 * These helpers share no state of their own: they reach the document through `getD()` and the
 * company through `CO()`.
 */
import { plain, qfmt } from '../../core/money/money'
import { TAX_CATS } from '../../core/money/packs'
import { taxName } from '../../core/money/region'
import { byId } from '../../core/records/records'
import { findByCode } from '../../core/stock/codes'
import { itemUnits } from '../../core/stock/items'
import { stockQty } from '../../core/stock/stock'
import { FIRST_WAREHOUSE } from '../../core/stock/warehouses'
import { hasPrices, isSale, T } from '../../core/trade/doctypes'
import { type DocLine, lineAmount } from '../../core/trade/documents'
import { action, onClick, ROW } from '../../core/ui/actions'
import { toast } from '../../core/ui/dialogs'
import { soughtBy } from '../../core/ui/forms/choose'
import { type LineField, lines } from '../../core/ui/forms/lines'
import { choicesOf } from '../../core/ui/forms/options'
import type { RowAction } from '../../core/ui/list/table'
import { CO, F, SET } from '../../core/ui/state'
import { shortDay } from '../../core/values/dates'
import { called } from '../../core/values/given'
import { html, typed } from '../../core/values/html'
import { num } from '../../core/values/values'
import { offeredBatches } from '../../inventory/godowns/godowns.view'
import { offeredRates } from '../../tax/rates.view'
import { getD } from '../access.view'
import { itemNamed } from '../changes/adding'
import { copyOfLine } from '../changes/copying'
import { batchChanged, blankLine, isBlank, itemToLine, setTaxCat, setUsualDisc } from '../lines'
import { demandDiscount, demandPrice, priceByQty, priceByTax, setUnit } from '../prices'

const itemOf = ({ itemId }: DocLine) => byId(CO().items, itemId)
/** Where the goods of a line come from or go to. */
const whOf = ({ wh }: DocLine) => (F('wh') ? wh || getD().wh || FIRST_WAREHOUSE : undefined)

function stockNote(line: DocLine) {
  const item = itemOf(line)
  // Items that aren't tracked, and lines written by hand, show no stock at all.
  if (!item?.track) return false
  const left = stockQty(CO(), item.id, undefined, whOf(line))
  // With a reorder level of 5, a stock of 0 is "bad", 5 is "warn" and 6 gets no mark.
  const look = left <= 0 ? 'bad' : left <= num(item.reorder) && 'warn'
  return html`<span class="${look}">In stock: ${qfmt(CO(), left)} ${typed(item.unit)}</span>`
}

/**
 * Handles both a picked item and free text. Text that matches no item moves to the description:
 * "Painting" typed here leaves an empty `itemId` and "Painting" in `desc`.
 */
function chooseItem(line: DocLine, before: unknown) {
  const [item, previous] = [itemOf(line), String(before ?? '')]
  if (item) {
    itemToLine(CO(), getD(), line, item, previous)
    // The user may have searched by a code that belongs to one unit of the item, such as a box.
    // That unit is set after `itemToLine`, so that it applies to the filled line, and only if the
    // code leads to the very item that was picked.
    const { item: found, unit } = findByCode(CO(), soughtBy()) ?? {}
    if (unit && found === item) setUnit(CO(), getD(), line, unit.u)
    return
  }
  // What is no item is written by hand.
  if (line.itemId) Object.assign(line, { itemId: '', desc: line.itemId })
  // Reached only without an item, also when the item was just cleared, and so it is given the
  // previous id.
  setUsualDisc(CO(), getD(), line, previous)
}

/** The name of an item, written as a description, means the item. */
function nameItem(line: DocLine) {
  const item = itemNamed(CO(), line.desc)
  // Comparing the ids keeps a line that already has this item from being filled in again each time
  // the box is left.
  if (item && item.id !== line.itemId) itemToLine(CO(), getD(), line, item)
}

/** The units of an item that has several, each with what is in it. */
function offeredUnits(line: DocLine) {
  // The first unit is the base, and the others are given as multiples of it. With base "pcs" and a
  // "box" of 12, the box is offered as "= 12 pcs". An item with the base unit alone offers
  // nothing.
  const [base, ...others] = itemUnits(itemOf(line))
  if (!base || !others.length) return []
  return [[base.u, 'base unit'] as const, ...others.map(({ u, f }) => [u, `= ${qfmt(CO(), f)} ${base.u}`] as const)]
}

/**
 * For the same item this gives "Units: pcs, box (12)". A factor of 1 is left out.
 */
function tellUnits(line: DocLine) {
  const units = itemUnits(itemOf(line))
  return units.length > 1
    ? `Units: ${units.map(({ u, f }) => (f === 1 ? u : `${u} (${qfmt(CO(), f)})`)).join(', ')}`
    : undefined
}

const hasBatch = (line: DocLine) => F('stock') && F('batch') && itemOf(line)?.batchTrack === true

/**
 * The keys stand for the side of the document: `s` for purchases and `c` for sales. The texts
 * differ because the tax is accounted for by the reader in one case and by the buyer in the other.
 */
const REVERSE = {
  s: (tax: string) =>
    `Reverse charge: you account for the ${tax} yourself (output and input) – it is not added to the bill total`,
  c: (tax: string) =>
    `Reverse charge: ${tax} is NOT added to this invoice – the buyer pays it. For normal ${tax} choose “Standard”`,
}

function chooseTaxCat(line: DocLine) {
  setTaxCat(CO(), getD(), line, line.taxCat)
  if (line.taxCat === 'AE') toast(REVERSE[isSale(getD()) ? 'c' : 's'](taxName(CO())), 'bad')
}

/**
 * A line without a category counts as "S". A single line with anything but "S" or "Z" brings the
 * column up for the whole document, even while the Peppol feature is off.
 */
const hasTaxCats = () => F('peppol') || getD().lines.some(({ taxCat = 'S' }) => taxCat !== 'S' && taxCat !== 'Z')
const hasRefs = () => SET().lineDateRef || num(SET().layout) === 8
const isSized = ({ mode }: DocLine) => mode === 'dim' || mode === 'dimsum'
/**
 * The weight shows when the line is priced by it, or on each line when the document's type asks
 * for weights.
 */
const isWeighed = ({ mode }: DocLine) => mode === 'weight' || T[getD().type]?.wt === true
const isPriced = () => hasPrices(getD())

/** The columns of a document's lines. Modules add their own. */
export const lineFields: LineField<DocLine>[] = [
  { key: 'ldate', label: '#', hint: '7-8-26', letters: 7, shown: shortDay, when: hasRefs },
  {
    key: 'itemId',
    label: 'Item',
    of: ['items'],
    letters: 15,
    free: true,
    hint: 'Custom',
    changed: chooseItem,
    // A line that is still blank goes on to the description, a filled one straight to the
    // quantity.
    next: line => (isBlank(line) ? 'desc' : 'qty'),
  },
  { key: 'stock', label: 'In stock', below: 'itemId', draw: stockNote },
  {
    key: 'desc',
    label: 'Description / spec',
    hint: 'Type or pick an item',
    room: 2,
    of: ['items'],
    into: 'itemId',
    left: nameItem,
    next: () => 'qty',
  },
  { key: 'spec', label: 'Specification / comment', hint: 'Specification / comment', below: 'desc', aside: true },
  {
    key: 'serial',
    label: 'Serial numbers',
    hint: 'Serial no(s), comma separated',
    below: 'desc',
    // Serial numbers already written stay visible even if the item doesn't track them.
    when: line => F('serial') && Boolean(itemOf(line)?.serialTrack || line.serial),
  },
  { key: 'inf2', label: () => SET().lineInfo2, below: 'desc', aside: true, when: () => Boolean(SET().lineInfo2) },
  { key: 'inf3', label: () => SET().lineInfo3, below: 'desc', aside: true, when: () => Boolean(SET().lineInfo3) },
  { key: 'lref', label: () => SET().ebLineRefLabel || 'DO No', letters: 8, when: hasRefs },
  {
    key: 'mode',
    label: 'Price by',
    aside: true,
    tucked: 'price',
    letters: 7,
    options: () => [
      ['qty', 'Qty'],
      ['dim', 'L×W×H'],
      ['dimsum', 'L+W+H'],
      ['weight', 'Weight'],
    ],
  },
  {
    key: 'qty',
    label: 'Qty',
    kind: 'number',
    letters: 7,
    changed: line => priceByQty(CO(), getD(), line),
    // Lines priced by size go on from here through L, W and H.
    next: line => (isSized(line) ? 'l' : undefined),
  },
  {
    key: 'unit',
    label: 'Unit',
    letters: 7,
    aside: true,
    tucked: 'qty',
    suggested: offeredUnits,
    about: tellUnits,
    changed: line => setUnit(CO(), getD(), line, line.unit ?? ''),
  },
  { key: 'l', label: 'L', kind: 'number', letters: 4, when: isSized, next: () => 'w' },
  { key: 'w', label: 'W', kind: 'number', letters: 4, when: isSized, next: () => 'h' },
  { key: 'h', label: 'H', kind: 'number', letters: 4, when: isSized },
  { key: 'weight', label: 'Weight', kind: 'number', letters: 6, when: isWeighed },
  {
    key: 'wh',
    label: 'Godown',
    aside: true,
    tucked: 'itemId',
    letters: 15,
    // The empty choice means the document's godown and shows its name, so that godown is left out
    // of the rest. It stays in when the line names it outright, as the select would otherwise have
    // no entry for the line's value.
    options: ({ wh: chosen }) => {
      const own = byId(CO().warehouses, getD().wh)
      // The document may have been given the godown of the line since.
      return [
        ['', own ? called(own.name) : '—'],
        ...choicesOf(CO().warehouses.filter(wh => wh !== own || wh.id === chosen)),
      ]
    },
    when: () => F('stock') && F('wh'),
  },
  {
    key: 'batch',
    label: 'Batch',
    hint: 'Batch',
    letters: 15,
    tucked: 'desc',
    // Asks for the batches in the godown of this line, which may differ from the document's.
    suggested: line => offeredBatches(line.itemId, whOf(line)),
    changed: (line, before) => batchChanged(CO(), line, String(before ?? '')),
    when: hasBatch,
  },
  { key: 'exp', label: 'Expiry', kind: 'date', below: 'batch', when: hasBatch },
  {
    key: 'price',
    label: 'Price',
    kind: 'money',
    letters: 8,
    changed: () => demandPrice(getD()),
    // Headings have no quantity.
    asked: line => !isBlank(line) && num(line.qty) !== 0 && !num(line.price),
    when: isPriced,
  },
  {
    key: 'disc',
    label: 'Disc %',
    kind: 'number',
    letters: 5,
    // Clearing the discount or setting it to 0 skips the check. Otherwise the percentage of this
    // line is passed along.
    changed: ({ disc }) => num(disc) !== 0 && demandDiscount(getD(), num(disc)),
    when: isPriced,
  },
  {
    key: 'tax',
    label: 'Tax %',
    kind: 'number',
    letters: 8,
    aside: true,
    suggested: offeredRates,
    changed: line => priceByTax(CO(), getD(), line),
    when: isPriced,
  },
  {
    key: 'taxCat',
    label: 'Tax category',
    below: 'tax',
    aside: true,
    // Until somebody chooses one, it follows from the tax.
    options: ({ taxCat, tax }) =>
      Object.entries(TAX_CATS).map(
        ([key, { short }]) => [!taxCat && key === (num(tax) ? 'S' : 'Z') ? '' : key, short] as const,
      ),
    changed: chooseTaxCat,
    when: () => isPriced() && hasTaxCats(),
  },
  {
    key: 'amount',
    label: 'Amount',
    kind: 'money',
    letters: 10,
    // Worked out at each drawing and not stored by this column, so it follows changes of quantity,
    // price or discount.
    draw: line => html`<b>${plain(CO(), lineAmount(getD(), line))}</b>`,
    when: isPriced,
  },
  {
    key: 'reverse',
    label: 'Reverse charge',
    below: 'amount',
    draw: () => html`
      <span class="warn" title="Reverse charge: ${taxName(CO())} is NOT added to the total – the buyer accounts for it">${taxName(CO())} not added</span>`,
    when: ({ taxCat }) => isPriced() && taxCat === 'AE',
  },
]

const lMove = action('lMove', {}, (id: string) => {
  const { lines } = getD()
  const at = docLines.at(id)
  // The inner splice runs first and takes the line out, then the outer one puts it back one place
  // higher. In A, B, C with C at 2, the list is A, B for a moment and then A, C, B. The top line,
  // or an id that isn't found, changes nothing.
  if (at > 0) lines.splice(at - 1, 0, ...lines.splice(at, 1))
})

const lDup = action('lDup', {}, (id: string) => {
  const { lines } = getD()
  const at = docLines.at(id)
  const line = lines[at]
  // The copy goes directly below its original. For an id that isn't found there is no line at that
  // position, and nothing happens.
  if (line) lines.splice(at + 1, 0, copyOfLine(line))
})

/** Buttons of each line. */
export const lineActions: RowAction<DocLine>[] = [
  { key: 'move', label: 'Move up', icon: 'arrow-up', on: onClick(lMove, ROW) },
  { key: 'dup', label: 'Duplicate line', icon: 'copy', on: onClick(lDup, ROW) },
]

/**
 * Lines are fetched by a function at each use, so the table follows whichever document is open.
 * The row actions above change that same array in place.
 */
export const docLines = lines<DocLine>({
  key: 'l',
  lines: () => getD().lines,
  blank: () => blankLine(CO(), getD()),
  fields: lineFields,
  actions: lineActions,
})
