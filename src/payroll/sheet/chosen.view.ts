import { derivedFor } from '../../core/records/derived'
import { action } from '../../core/ui/actions'
import { CO, S } from '../../core/ui/state'
import { today } from '../../core/values/dates'
import { chOf } from '../pay/channels'
import { runOf } from '../pay/runs'
import { type SheetRow, sheetRows } from './columns'

// The month of the salary sheet, and which of its employees are listed and ticked.

declare module '../../core/ui/state' {
  interface ScreenState {
    shM?: string
    shQ?: string
    shSite?: string
    shCh?: string
    shSel?: Record<string, boolean>
  }
}

export const sheetMonth = () => S.shM || today().slice(0, 7)
export const sheetRun = () => runOf(CO(), sheetMonth())
/** Whether the month's salaries are final. */
export const isFinal = () => (sheetRun()?.status ?? 'draft') !== 'draft'

export const setSheetMonth = action('shMonth', {}, (month: string) => {
  S.shM = month
  S.shSel = {}
})

/** What narrows the sheet down. */
export const shFilter = action('shFilter', {}, (key: 'shQ' | 'shSite' | 'shCh', value: string) => {
  S[key] = value
})

const rowsOf = derivedFor(sheetRows)

/** All employees of the month. */
export const allRows = (): readonly SheetRow[] => rowsOf(CO(), sheetMonth())

const listedOf = derivedFor((company, month: string, sought: string, site?: string, channel?: string) => {
  const isSought = ({ e: { name, code, site, trade } }: SheetRow) =>
    [name, code, site, trade].join(' ').toLowerCase().includes(sought)
  return rowsOf(company, month).filter(
    row => (!channel || chOf(row.e) === channel) && (!site || row.e.site === site) && (!sought || isSought(row)),
  )
})

/** Those that are listed now. */
export const shRows = (): readonly SheetRow[] =>
  listedOf(CO(), sheetMonth(), S.shQ?.trim().toLowerCase() ?? '', S.shSite, S.shCh)

export const shTick = action('shTick', {}, (id: string, on: boolean) => {
  const ids = id === '*' ? shRows().map(row => row.id) : [id]
  S.shSel = { ...S.shSel, ...Object.fromEntries(ids.map(id => [id, on])) }
})

export const tickedRows = () => shRows().filter(({ id }) => S.shSel?.[id])

/** The ticked rows, or all that are listed. */
export function selRows(): readonly SheetRow[] {
  const ticked = tickedRows()
  return ticked.length ? ticked : shRows()
}
