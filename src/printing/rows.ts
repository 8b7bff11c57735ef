import type { Company } from '../core/company'
import { inCoins, money } from '../core/money/money'
import { F, feature } from '../core/settings/features'
import { type Doc, type DocLine, filledLines, lineAmount, lineBase } from '../core/trade/documents'
import { type Figure, num } from '../core/values/values'

feature('sections', { group: 'ERP', label: 'Headings & subtotals in documents' })

/** A row of the table of goods: a line, a text across all columns, or texts by the key of their column. Else it is blank. */
export interface Row {
  line?: DocLine
  texts?: Partial<Record<string, string>>
  across?: { look: 'heading' | 'subtotal'; text: string }
}

const MOST_BLANK = 30

/** Room for what is written by hand. */
export const blankRows = (count: Figure = 0): Row[] =>
  Array.from({ length: Math.min(Math.max(Math.floor(num(count)), 0), MOST_BLANK) }, () => ({}))

/**
 * A line that groups others: "# Kitchen" above them, "= Subtotal" below. Whatever has an item or an amount is something
 * sold, however it is described.
 */
function groupMark(line: DocLine): { mark: string; label: string } | undefined {
  const [, mark, label = ''] = /^([#=])\s*(.*)$/s.exec(line.desc ?? '') ?? []
  return mark && !line.itemId && !lineBase(line) ? { mark, label } : undefined
}

/** The rows of a document, each subtotal with the sum of its group. */
export function rowsOf(company: Company, doc: Doc): Row[] {
  const lines = filledLines(doc)
  if (!F(company, 'sections')) return lines.map(line => ({ line }))
  let sum = 0
  return lines.map(line => {
    const group = groupMark(line)
    if (!group) {
      // As it is printed, so that whoever adds up the column gets the same.
      sum += inCoins(company, lineAmount(doc, line), doc.cur)
      return { line }
    }
    const amount = sum
    sum = 0
    return group.mark === '#'
      ? { across: { look: 'heading', text: group.label } }
      : { across: { look: 'subtotal', text: `${group.label || 'Subtotal'}: ${money(company, amount, doc.cur)}` } }
  })
}
