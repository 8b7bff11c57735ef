import { type Cell, readSheets } from '../../../core/output/sheets'
import { xDate } from '../../../core/values/dates'
import { textOf } from '../../../imports/cells'
import { timeIn } from '../fields'

/** Somebody was at the time clock. */
export interface Punch {
  /** What the clock knows him by. */
  id: string
  date: string
  time: string
}

export interface PunchFile {
  punches: readonly Punch[]
  /** Lines that say nothing, as numbered in the file. */
  unread: readonly { row: number; text: string }[]
}

const ID = /^(ac-?no|user ?id|emp(loyee)? ?(id|no|code)|enroll|badge|person ?id|id|no)\.?$/
const DATE = /^date$|^punch ?date|^att.*date/
const TIME = /^time$|^punch ?time|check ?time|^att.*time/
const BOTH = /date ?time|check ?time|timestamp|punch/

/** A log that a clock writes itself has no heads: the number, then day and time in one. */
const isLog = ([id, moment]: readonly Cell[]) =>
  /^\S+$/.test(textOf(id)) && /^\d{4}-\d{2}-\d{2}[ T]\d{1,2}:\d{2}/.test(textOf(moment))

/** Where id, day and time stand. Day and time may be one column. */
function placesIn(heads: readonly string[]) {
  const at = (mark: RegExp) => heads.findIndex(head => mark.test(head.toLowerCase()))
  const [date, time] = [at(DATE), at(TIME)]
  const isApart = date >= 0 && time >= 0 && date !== time
  return { id: Math.max(0, at(ID)), date: isApart ? date : at(BOTH), time: isApart ? time : at(BOTH) }
}

/** What stands before the time of a moment. */
const DAY = /^\d+[-/.]\d+[-/.]\d+[ T,]*/

export async function readPunches(file: Blob): Promise<PunchFile> {
  const [[, rows] = ['', []]] = await readSheets(file)
  const hasHeads = !rows.slice(0, 5).some(isLog)
  const places = hasHeads ? placesIn((rows[0] ?? []).map(textOf)) : { id: 0, date: 1, time: 1 }
  const punches: Punch[] = []
  const unread: { row: number; text: string }[] = []
  for (const [at, cells] of rows.entries()) {
    if ((hasHeads && !at) || !cells.some(textOf)) continue
    const id = textOf(cells[places.id])
    const date = xDate(textOf(cells[places.date]))
    const time = timeIn(textOf(cells[places.time]).replace(DAY, ''))
    if (id && date && time) punches.push({ id, date, time })
    else unread.push({ row: at + 1, text: cells.map(textOf).join(' ').trim().slice(0, 60) })
  }
  return { punches, unread }
}
