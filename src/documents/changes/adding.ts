import { Refusal } from '../../core/access/access'
import type { Company } from '../../core/company'
import { byId, grouped } from '../../core/records/records'
import { firstSettings } from '../../core/settings/settings'
import { findByCode } from '../../core/stock/codes'
import { type Item, uomF } from '../../core/stock/items'
import type { Doc, DocLine } from '../../core/trade/documents'
import { num, plainName } from '../../core/values/values'
import { blankLine, isBlank, itemToLine } from '../lines'
import { setUnit } from '../prices'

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
export function append(company: Company, doc: Doc, lines: DocLine[]) {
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
