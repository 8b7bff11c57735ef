import { Refusal } from '../../core/access/access'
import type { Company } from '../../core/company'
import { allBy, byId, grouped } from '../../core/records/records'
import { firstSettings } from '../../core/settings/settings'
import { findByCode } from '../../core/stock/codes'
import { type Item, uomF } from '../../core/stock/items'
import type { Doc, DocLine } from '../../core/trade/documents'
import { num, plainName, readNumber } from '../../core/values/values'
import { blankLine, isBlank, itemToLine } from '../lines'
import { demandPrice, setUnit } from '../prices'

declare module '../../core/settings/settings' {
  interface Settings {
    /** Whether insurance and packaging are taxed. */
    chargeTax: { ins: boolean; pack: boolean }
  }
}
firstSettings({ chargeTax: { ins: true, pack: true } })

declare module '../../core/trade/documents' {
  interface DocLine {
    /** Insurance or packaging, in place of something sold. */
    charge?: 'ins' | 'pack'
  }
}

const withName = grouped(({ name }: Item) => [plainName(name)])

export const itemNamed = (company: Company, name: unknown): Item | undefined =>
  withName(company.items, plainName(name))[0]

/** Counts a scanned item on its line, or writes it on a new one. Answers the line. */
export function scanItem(company: Company, doc: Doc, code: string): DocLine | undefined {
  const sought = plainName(code)
  if (!sought) return
  const { item, unit } = findByCode(company, sought) ?? {}
  if (!item) throw new Refusal(`No item with code ${sought}`)
  const known = doc.lines.find(line => line.itemId === item.id && uomF(line) === (unit?.f ?? 1))
  if (known) {
    known.qty = num(known.qty) + 1
    return known
  }
  let line = doc.lines.find(isBlank)
  if (!line) {
    line = blankLine(company, doc)
    doc.lines.push(line)
  }
  line.qty = 1
  itemToLine(company, doc, line, item)
  if (unit) setUnit(company, doc, line, unit.u)
  return line
}

/** New lines take the place of those on which nobody has written anything. */
function append(company: Company, doc: Doc, lines: DocLine[]) {
  doc.lines = [...doc.lines.filter(line => !isBlank(line)), ...lines]
  if (!doc.lines.length) doc.lines.push(blankLine(company, doc))
}

/** A line that only groups others on paper: "# Kitchen" above them, "= Subtotal" below. */
export const addGroupLine = (company: Company, doc: Doc, desc: string) =>
  append(company, doc, [{ desc, unit: '', mode: 'qty', qty: 0, price: 0, tax: 0 }])

const CHARGES = { ins: 'Insurance', pack: 'Packaging' } as const

/** Adds a line for what a delivery costs besides its goods, and answers its name. */
export function addCharge(company: Company, doc: Doc, charge: keyof typeof CHARGES): string {
  const desc = CHARGES[charge]
  const usual = blankLine(company, doc)
  const isTaxed = company.settings.chargeTax[charge]
  // Customers abroad pay no tax on anything.
  const tax = isTaxed || usual.taxCat ? { taxCat: usual.taxCat ?? 'S' } : { tax: 0, taxCat: 'E' as const }
  append(company, doc, [{ ...usual, ...tax, desc, charge, unit: '', qty: 1, disc: 0 }])
  return desc
}

/** Writes items on a document, each in its quantity: so many may have another price. */
export function addItems(company: Company, doc: Doc, chosen: ReadonlyMap<string, number>) {
  const lines = [...chosen].flatMap(([id, qty]) => {
    const item = byId(company.items, id)
    if (!item) return []
    const line = { ...blankLine(company, doc), qty: qty || 1 }
    itemToLine(company, doc, line, item)
    return line
  })
  append(company, doc, lines)
}

/** A cell that holds tabs, line breaks or quotes stands in quotes. */
const CELL = /(?:"((?:[^"]|"")*)"(?=[\t\r\n]|$)|([^\t\r\n]*))(\t|\r\n?|\n|$)/gy

/** Rows of cells as a spreadsheet copies them. */
export function copiedRows(text: string): string[][] {
  const rows: string[][] = []
  let row: string[] = []
  for (const [all, quoted, plain, end] of text.matchAll(CELL)) {
    if (!all && !row.length) break
    row.push((quoted?.replaceAll('""', '"') ?? plain ?? '').replace(/\s+/g, ' ').trim())
    if (end === '\t') continue
    rows.push(row)
    row = []
  }
  return rows
}

function figureIn(cell: string, column: string, row: string): number {
  const value = readNumber(cell)
  if (Number.isNaN(value)) throw new Refusal(`“${cell}” is no number: ${column} of ${row}`)
  return value
}

/**
 * Writes rows of description, quantity, unit and price on a document; answers how many. One that can't be read refuses
 * them all, so that nobody has to find out which are there.
 */
export function pasteRows(company: Company, doc: Doc, text: string): number {
  const lines: DocLine[] = []
  for (const [name, qty, unit, price] of copiedRows(text)) {
    if (!name) continue
    const line = blankLine(company, doc)
    if (qty) line.qty = figureIn(qty, 'Qty', name)
    const item = itemNamed(company, name) ?? allBy(company.items, 'code', name)[0]
    if (item) itemToLine(company, doc, line, item)
    else line.desc = name
    if (unit) setUnit(company, doc, line, unit)
    if (price) {
      const given = figureIn(price, 'Price', name)
      if (given !== num(line.price)) demandPrice(doc)
      line.price = given
    }
    lines.push(line)
  }
  append(company, doc, lines)
  return lines.length
}
