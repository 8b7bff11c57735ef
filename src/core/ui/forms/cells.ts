import { A } from '../actions'
import { fieldWith } from '../far'
import { enter } from '../focus'
import { perform } from '../page'

export const isForward = (key: string) => (key === 'ArrowRight') === (document.dir !== 'rtl')

/** Where the window goes from right to left, fields go by their first letter, and figures to the right. */
const goesRight = (field: HTMLInputElement) =>
  getComputedStyle(field).direction === 'ltr' || !/^\P{L}*\p{Script=Arabic}/u.test(field.value)

/** Whether the caret can't go further in its text. */
function isAtEdge(field: HTMLElement, key: string): boolean {
  if (!(field instanceof HTMLInputElement)) return true
  const toEnd = (key === 'ArrowRight') === goesRight(field)
  const edge = toEnd ? field.value.length : 0
  return field.selectionStart === edge && field.selectionEnd === edge
}

/** What stands in the same column of the next row that has something there. */
function inColumn(field: HTMLElement, row: Element, way: 'nextElementSibling' | 'previousElementSibling') {
  for (let other = row[way]; other; other = other[way]) {
    const found = fieldWith(other.id + field.id.slice(row.id.length))
    if (found) return found
  }
  // Far from here there was none either.
  field.scrollIntoView({ block: 'nearest' })
}

/** Keys in a table that is typed into: they lead from field to field. Answers whether the key did something. */
export function keyInCell(field: HTMLElement, key: string): boolean {
  const row = field.closest<HTMLElement>('tr[data-rid]')
  if (!row || !field.matches(':is(.lines, .typed) *, .list input')) return false
  if (key === 'Enter') {
    const { next } = row.closest('table')?.dataset ?? {}
    if (!next || !field.matches('input, select')) return false
    perform(() => A[next]?.(...([row.dataset.rid, field.id.slice(row.id.length + 1)] as never[])))
    return true
  }
  if (key === 'ArrowUp' || key === 'ArrowDown') {
    // Elsewhere, these keys change what the field holds.
    if (!(field instanceof HTMLInputElement) || field.list?.options.length) return false
    perform(() => enter(inColumn(field, row, key === 'ArrowDown' ? 'nextElementSibling' : 'previousElementSibling')))
    return true
  }
  if (!/^Arrow(Left|Right)$/.test(key) || !isAtEdge(field, key)) return false
  const fields = [...row.querySelectorAll('input:not([type="date"], [type="month"]), select, button')]
  const next = fields[fields.indexOf(field) + (isForward(key) ? 1 : -1)]
  enter(next)
  return next !== undefined
}
