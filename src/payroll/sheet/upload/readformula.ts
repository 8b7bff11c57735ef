import type { Company } from '../../../core/company'
import { msfNewHead } from '../../pay/changeformula'
import { allHeads, type PayHead, withHead } from '../../pay/components'
import { ownSigns, type Sign, type Signs } from '../../pay/formula'
import type { SheetCells } from './plan'

// The formula of the NET SALARY column of a firm's own salary sheet.

const MARKS: readonly (readonly [RegExp, string])[] = [
  [/salary\s*amount/i, 'gross'],
  [/^fines?$/i, 'fine'],
  [/salary\s*settlement|^deduction$/i, 'ded'],
  [/deduction\s*advances|^advances$/i, 'advDed'],
  [/^advance$/i, 'advPay'],
  [/^bonus/i, 'bonus'],
  [/overtime/i, 'ot'],
  // The law says what it takes, and the others follow.
  [/^social\s*security/i, ''],
  // Sums of the others.
  [/after\s*deduction|net\s*salary/i, ''],
]

/** "BONUS (+)" is BONUS. */
export const bare = (head: string) => head.replace(/\s*\([+−-]\)$/, '')

const columnAt = (letters: string) => [...letters].reduce((at, letter) => at * 26 + letter.charCodeAt(0) - 64, 0) - 1

/** The cells of its own row that a formula refers to, with the sign before each. */
export function refsIn(formula: string, line: number): { from: number; to: number; sign: 1 | -1 }[] {
  const refs = formula.replace(/\s/g, '').toUpperCase()
  return [...refs.matchAll(/([+-]?)(?:SUM\(|N\()*\$?([A-Z]{1,3})\$?(\d+)(?::\$?([A-Z]{1,3})\$?(\d+))?/g)].flatMap(
    ([, sign, first = '', row, last = first]) => {
      const [one, other] = [columnAt(first), columnAt(last)]
      const range = { from: Math.min(one, other), to: Math.max(one, other) }
      return Number(row) === line ? { ...range, sign: sign === '-' ? -1 : 1 } : []
    },
  )
}

/** How often each column is added to a cell, less how often it is taken off. */
function addedTo(start: number, formulas: SheetCells, line: number): Map<number, number> {
  const sums = new Map<number, number>()
  const walk = (column: number, sign: number, depth: number) => {
    const formula = String(formulas[column] ?? '')
    const isValue = !formula || depth > 3 || /\*|\/|IF\(|COUNT/i.test(formula.replace(/\s/g, ''))
    const refs = isValue ? [] : refsIn(formula, line)
    if (!refs.length) sums.set(column, (sums.get(column) ?? 0) + sign)
    for (const { from, to, sign: own } of refs)
      for (let other = from; other <= to; other++) walk(other, sign * own, depth + 1)
  }
  walk(start, 1, 0)
  return sums
}

export interface ReadFormula {
  signs: Signs
  heads: readonly PayHead[]
  /** Names of columns that are new. */
  added: readonly string[]
}

/**
 * Reads what salaries are added up from. `lines` are formulas of employees' rows, `first` is the number of the first one.
 */
export function readFormula(
  company: Company,
  titles: readonly string[],
  lines: readonly SheetCells[],
  first: number,
): ReadFormula | undefined {
  const names = titles.map(bare)
  const places = [/net\s*salary/i, /after\s*deduction/i].map(mark => names.findIndex(name => mark.test(name)))
  const salary = names.findIndex(name => /salary\s*amount/i.test(name))
  const sums = lines
    .map((formulas, at) => {
      // A number alone says nothing about the columns.
      const start = places.find(place => place >= 0 && refsIn(String(formulas[place] ?? ''), first + at).length > 0)
      return start === undefined ? undefined : addedTo(start, formulas, first + at)
    })
    // Where the salary itself isn't in it, a part of it was typed over.
    .find(sums => sums && (salary < 0 || sums.has(salary)))
  if (!sums) return

  let heads = allHeads(company)
  const signs: Record<string, Sign> = {}
  const added: string[] = []
  const keyOf = (name: string) => {
    const head = heads.find(({ n }) => n.toLowerCase() === name.toLowerCase())
    return MARKS.find(([mark]) => mark.test(name))?.[1] ?? (head && `h:${head.k}`)
  }
  for (const [place, sum] of sums) {
    const name = names[place] ?? ''
    const sign = sum > 0 ? '+' : sum < 0 ? '-' : '0'
    const key = keyOf(name)
    if (key) signs[key] = sign
    else if (key === undefined && name && !/hours?|rate|days?|^\d+$/i.test(name)) {
      const title = name.toLowerCase().replace(/(^|\s)\S/g, letter => letter.toUpperCase())
      heads = withHead(heads, msfNewHead(title, sign))
      added.push(title)
      signs[`h:${heads.at(-1)?.k}`] = sign
    }
  }
  // What stands in the sheet and isn't in its formula is only shown.
  for (const [place, name] of names.entries()) {
    const key = keyOf(name)
    if (key && !sums.has(place) && !(key in signs)) signs[key] = '0'
  }
  // The sheet says nothing about columns that it doesn't have.
  return { signs: ownSigns(heads, { ...company.settings.payroll.msSign, ...signs }), heads, added }
}
