import { qfmt } from '../../money/money'
import { type Html, html } from '../../values/html'
import { PERIODS, type PeriodKey, periodOf } from '../../values/periods'
import { onChange, onClick, VALUE } from '../actions'
import { dayField } from '../forms/day'
import { type Called, textsIn, typedNames } from '../forms/options'
import { CO, fdate } from '../state'
import type { Column } from './columns'
import { listFilter, stateOf } from './state'
import { isNarrow } from './table'

type Choice = readonly [value: string, name: Called, count?: number]

/** Limits the rows of a list to what the user chose. */
export interface Filter<Row> {
  key: string
  label: string
  /** What can be chosen, and how many rows each has if that says something. The empty value lets everything through. */
  options?: () => readonly Choice[]
  /** Shows the options side by side. */
  chips?: true
  /** Its name stands before them, where they don't say what they are. */
  named?: true
  /** Dresses the names on chips up, as their column does. */
  draw?: (name: string) => Html
  /** Is chosen elsewhere, in a dialog for one: the list shows nothing of it. */
  apart?: true
  /** Asks for a day in place of options. */
  date?: true
  /**
   * Which rows a choice lets through: asked once for all of them. Without options or a day it always works, and may
   * follow from anything.
   */
  keeps: (chosen: string) => (row: Row) => boolean
}

/** Limits rows to those from one day to another; both count. */
export const inDates: readonly Filter<{ date: string }>[] = [
  { key: 'from', label: 'From', date: true, keeps: day => row => row.date >= day },
  { key: 'to', label: 'To', date: true, keeps: day => row => row.date <= day },
]

const NAMED = ['today', 'week', 'month', 'last', 'year'] as const

/** Limits rows to a period that everybody knows by name. */
export const inPeriod: Filter<{ date: string }> = {
  key: 'period',
  label: 'Period',
  options: () => [['', '-- Anytime --'], ...NAMED.map(key => [key, PERIODS[key]] as const)],
  keeps(chosen) {
    const { from, to } = periodOf(CO(), chosen as PeriodKey)
    return ({ date }) => from <= date && date <= to
  },
}

/** Limits rows to one of the categories that they name in a field. */
export const inCategory = <Row>(rows: () => readonly Row[], field: keyof Row): Filter<Row> => ({
  key: 'category',
  label: 'Category',
  options: () => [['', '-- All --'], ...typedNames(textsIn(rows(), field))],
  keeps: chosen => row => String(row[field] ?? '').trim() === chosen,
})

/** A filter as it is now. */
export interface OpenFilter<Row> extends Filter<Row> {
  choices: readonly Choice[]
  chosen: string
}

/** More chips than these would take a line of their own, and the rows need it more. */
const mostChips = () => (isNarrow() ? 3 : 8)

/** What somebody chose and is no longer offered lets everything through. */
export const openFilters = <Row>(key: string, filters: readonly Filter<Row>[]): OpenFilter<Row>[] =>
  filters.map(filter => {
    const choices = filter.options?.() ?? []
    const value = stateOf(key).chosen[filter.key] ?? ''
    const chosen = filter.date || choices.some(([offered]) => offered === value) ? value : ''
    if (!filter.chips || choices.length <= mostChips()) return { ...filter, choices, chosen }
    const named = choices.map(
      ([value, name, count]) => [value, value ? name : `${filter.label}: ${name}`, count] as const,
    )
    return { ...filter, chips: undefined, choices: named, chosen }
  })

/** What somebody limits a list to, in words. */
export const limitsOf = <Row>(filters: readonly OpenFilter<Row>[], sought: string): string =>
  [
    sought.trim() && `Search: ${sought.trim()}`,
    ...filters.map(({ label, choices, date, chosen }) => {
      const name = date ? fdate(chosen) : choices.find(([value]) => value === chosen)?.[1]
      return chosen && `${label}: ${name}`
    }),
  ]
    .filter(Boolean)
    .join(' · ')

/** Limits the search to one column, where some offer it. */
export function seekBy<Row>(columns: readonly Column<Row>[]): Filter<Row>[] {
  const names = columns.flatMap(({ key, seekBy }): Choice[] => (seekBy ? [[key, seekBy]] : []))
  const options = () => [['', 'Anything'] as const, ...names]
  return names.length ? [{ key: 'seekBy', label: 'Search in', options, keeps: () => () => true }] : []
}

export function drawFilter<Row>(
  list: string,
  { key, label, choices, chips, named, draw, date, chosen }: OpenFilter<Row>,
): Html | false {
  const id = `${list}-${key}`
  const told = (count?: number) => count !== undefined && `· ${qfmt(CO(), count)}`
  if (date) return html`<label>${label} ${dayField(listFilter, [list, key])(id, chosen)}</label>`
  if (!choices.length) return false
  if (!chips)
    return html`
      <select id="${id}" aria-label="${label}" title="${choices.find(([value]) => value === chosen)?.[1]}" ${onChange(listFilter, list, key, VALUE)}>
        ${choices.map(([value, name, count]) => html`<option value="${value}" ${value === chosen && 'selected'}>${name} ${told(count)}</option>`)}
      </select>`
  const drawChip = ([value, name, count]: Choice) => html`
    <button class="chip" aria-pressed="${String(value === chosen)}" ${onClick(listFilter, list, key, value)}>
      ${value && draw ? draw(String(name)) : name} <i>${told(count)}</i>
    </button>`
  return html`<div class="row" role="group" aria-label="${label}">${named && html`<span class="muted">${label}:</span>`}${choices.map(drawChip)}</div>`
}
