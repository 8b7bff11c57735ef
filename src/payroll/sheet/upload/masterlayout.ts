import type { ReadSheet } from '../../../core/output/sheets'
import { p2, stepMonth, xDate } from '../../../core/values/dates'
import { num } from '../../../core/values/values'
import { MON3 } from '../columns'
import { type SheetCells, textIn } from './plan'

// Where things stand in a filled salary sheet: the program's own workbook, or one that a firm has kept for years.

export interface MasterLayout {
  title: string
  /** Further salary sheets of the file. */
  others: readonly string[]
  titles: readonly string[]
  /** The employees' rows, and the number that a spreadsheet program gives the first of them. */
  lines: readonly SheetCells[]
  first: number
  /** Columns of what the sheet says of people. */
  places: Places
  month: string
  /** What the title calls it, where its dates say another month. */
  titled?: string
  days: readonly DayPlace[]
}

export interface DayPlace {
  place: number
  /** As the sheet has it: "2026-06-31", too. */
  date: string
  /** Belongs to the month before. */
  tail: boolean
}

export type Places = Readonly<Record<string, number>>

const NAME = /employee\s*name/i
const CODE = /spons[eo]r|^code$/i

const COLUMNS = {
  bal: /^balance/i,
  code: CODE,
  name: NAME,
  rem: /remark/i,
  site: /w\.?\s*site/i,
  trade: /trade/i,
  hrs: /working\s*hours/i,
  rate: /hour\s*rate/i,
  gross: /salary\s*amount/i,
  inst: /monthly\s*adv/i,
  via: /^paid\s*via/i,
}

export const placesOf = (titles: readonly string[], marks: Readonly<Record<string, RegExp>>): Places =>
  Object.fromEntries(
    Object.entries(marks).flatMap(([key, mark]) => {
      const place = titles.findIndex(title => mark.test(title))
      return place < 0 ? [] : [[key, place]]
    }),
  )

/** "2026-06", where cells name a month and a year. */
function monthIn(rows: readonly SheetCells[]): string | undefined {
  const texts = rows.flat().map(cell => textIn(cell).toUpperCase())
  const month = MON3.findIndex(name => texts.some(text => text === name || text === name.slice(0, 3)))
  const year = texts.find(text => /^20\d\d$/.test(text))
  return month >= 0 && year ? `${year}-${p2(month + 1)}` : undefined
}

/** The head of a day: its number, or its whole date. */
function dayIn(cell: SheetCells[number] | undefined) {
  const date = cell instanceof Date || num(cell) > 30_000 ? xDate(cell) : ''
  const text = date ? date.slice(8) : textIn(cell)
  return /^\d{1,2}$/.test(text) && Number(text) > 0 ? { day: Number(text), date } : undefined
}

/** "2026-06", where a date stands above the first day, whatever the heads and the title say. */
const monthOf = (rows: ReadSheet[1], head: number, place = -1): string | undefined =>
  [head, head - 1, head - 2]
    .map(at => dayIn(rows[at]?.[place])?.date ?? '')
    .find(date => date.endsWith('-01'))
    ?.slice(0, 7)

/** Fewer numbers in a row are something else. */
const FEWEST_DAYS = 20

/** The days stand among the heads, or in one of the two rows above. */
function daysIn(rows: ReadSheet[1], head: number, name: number) {
  const found = [head, head - 1, head - 2].map(at =>
    (rows[at] ?? []).flatMap((cell, place) => {
      const day = (at === head || place > name + 5) && dayIn(cell)
      return day ? { place, day: day.day } : []
    }),
  )
  return found.find(({ length }) => length >= FEWEST_DAYS) ?? found[0] ?? []
}

/** The row that heads the columns: it names the employees and their sponsors, or their codes with a day each. */
const headOf = (rows: ReadSheet[1]) =>
  rows.findIndex((row, at) => {
    const titles = row.map(textIn)
    const name = titles.findIndex(title => NAME.test(title))
    const code = titles.find((title, place) => place !== name && CODE.test(title))
    return name >= 0 && code && (!/^code$/i.test(code) || daysIn(rows, at, name).length >= FEWEST_DAYS)
  })

/** Finds a filled salary sheet among others, and the place that it has. `chosen` is the month if it names none. */
export function findMaster(sheets: readonly ReadSheet[], chosen: string): (MasterLayout & { at: number }) | undefined {
  const found = sheets.filter(([, rows]) => headOf(rows) >= 0)
  const [title, rows] = found[0] ?? ['', []]
  const head = headOf(rows)
  if (head < 0) return
  const titles = (rows[head] ?? []).map(textIn)
  const places = placesOf(titles, COLUMNS)
  const days = daysIn(rows, head, places.name ?? 0)
  const titled = monthIn(rows.slice(0, head)) ?? chosen
  const first = days.findIndex(({ day }) => day === 1)
  const month = monthOf(rows, head, days[first]?.place) ?? titled
  const before = stepMonth(month, -1)
  return {
    at: sheets.indexOf(found[0] as ReadSheet),
    title,
    others: found.slice(1).map(([name]) => name),
    titles,
    places,
    month,
    first: head + 2,
    lines: rows.slice(head + 1),
    ...(month !== titled && { titled }),
    days: days.map(({ place, day }, at) => ({
      place,
      date: `${at < first ? before : month}-${p2(day)}`,
      tail: at < first,
    })),
  }
}
