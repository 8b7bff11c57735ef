import type { Access } from '../core/access/access'
import type { RowLink } from '../reports/report'

/** Something that is worth a second look, and why. It is no proof of an error. */
export interface IntelAlert {
  kind: string
  sev: 'high' | 'medium' | 'low'
  /** Names what it is about. */
  what: string
  /** In the company's currency. */
  amt?: number
  why: string
  /** Where the user can look at it. */
  link: RowLink
  /** Who may know of it: it tells what stands on its record. */
  view: Access['view']
  /** The month that it is about, where nothing else tells it from one that was checked long ago. */
  month?: string
}

export const mean = (numbers: readonly number[]) =>
  numbers.length ? numbers.reduce((sum, number) => sum + number, 0) / numbers.length : 0

/** The one in the middle, or the mean of the two there. */
export function median(numbers: readonly number[]): number {
  const sorted = Float64Array.from(numbers).sort()
  const middle = sorted.length / 2
  return mean([...sorted.subarray(Math.ceil(middle) - 1, Math.floor(middle) + 1)])
}

/** The standard deviation of all there are. */
export function sd(numbers: readonly number[]): number {
  const middle = mean(numbers)
  return Math.sqrt(mean(numbers.map(number => (number - middle) ** 2)))
}
