import type { Company } from '../core/company'
import { grouped } from '../core/records/records'
import { findByCode } from '../core/stock/codes'
import type { Doc, DocContent, DocLine } from '../core/trade/documents'
import type { Figure } from '../core/values/values'
import { blankLine, itemToLine } from '../documents/lines'
import { setUnit } from '../documents/prices'

// What orders from web shops and from retail chains have in common.

declare module '../core/trade/documents' {
  interface Doc {
    /** The order elsewhere that it was made from. No other document is made from it. */
    ext?: { src: string; id: string; key?: string }
  }
}

const withOrder = grouped(({ ext }: Doc) => (ext ? [`${ext.src} ${ext.id}`] : []))

/**
 * Whether an order has its document already. Whoever deleted that doesn't want it again. The key tells orders apart that
 * two shops of a firm gave the same id.
 */
export const isTaken = ({ docs, bin }: Company, src: string, id: string, key = '') =>
  [docs, bin].some(list => withOrder(list, `${src} ${id}`).some(({ ext }) => !key || !ext?.key || ext.key === key))

/** A line for what somebody ordered by a code: of an item as everywhere, also by the carton, or else a text. */
export function orderedLine(company: Company, doc: DocContent, code: string, qty: Figure): DocLine {
  const line = { ...blankLine(company, doc), qty }
  const { item, unit } = findByCode(company, code) ?? {}
  if (!item) return line
  itemToLine(company, doc, line, item)
  if (unit) setUnit(company, doc, line, unit.u)
  // The price is for a piece, whatever it weighs.
  line.mode = 'qty'
  return line
}
