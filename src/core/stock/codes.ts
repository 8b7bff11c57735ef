import type { Company } from '../company'
import { derived } from '../records/derived'
import { plainName } from '../values/values'
import { type Item, type ItemUnit, unitCodes } from './items'

/** What a scanner found: a carton has a barcode of its own. */
export interface Scanned {
  item: Item
  unit?: ItemUnit
}

/** Of two with the same code, the first counts; a barcode counts before a code that somebody made up. */
const codes = derived(({ items }: Company) => {
  const found = new Map<string, Scanned>()
  const add = (code: unknown, scanned: Scanned) => {
    const key = plainName(code)
    if (key && !found.has(key)) found.set(key, scanned)
  }
  for (const item of items) {
    add(item.barcode, { item })
    add(item.sku, { item })
    for (const { code, unit } of unitCodes(item)) add(code, { item, unit })
  }
  for (const item of items) add(item.code, { item })
  // Labels of items without any code have this one.
  for (const item of items) add(item.id, { item })
  return found
})

/** The item that a barcode or a code means, whoever scans it wherever. */
export const findByCode = (company: Company, code: unknown) => codes(company).get(plainName(code))

/** The shortest barcode that is told from what somebody typed. */
const SHORTEST = 6

/** A scanner types wherever the cursor stands: the item whose code ends a text, and what stood there before. */
export function scannedInto(company: Company, text: string): (Scanned & { before: string }) | undefined {
  for (let at = 0; at <= text.length - SHORTEST; at++) {
    const scanned = findByCode(company, text.slice(at))
    if (scanned) return { ...scanned, before: text.slice(0, at) }
  }
}
