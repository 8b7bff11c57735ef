import { action } from '../actions'
import { forgetTyped } from '../forms/choose'
import { render } from '../page'
import { S } from '../state'

/** The column that a list is sorted by, and whether downwards. */
export interface Order {
  by: string
  down: boolean
}

/** What the user made of a list. */
export interface ListState extends Order {
  sought: string
  /** What the filters let through. */
  chosen: Record<string, string>
  /** How many rows can be scrolled to. Those far from the window are empty. */
  drawn: number
  /** The widest text of each column, and the actions that rows had so far: nothing jumps while somebody types. */
  widths: Record<string, number>
  buttons: Set<string>
}

declare module '../state' {
  interface ScreenState {
    lists?: Record<string, ListState>
    /** The row that was pressed last, and its list. */
    picked?: { list: string; id: string }
    /** The row whose menu is open. Where the pointer opened it, it stands there and holds every action. */
    rowMenu?: { list: string; id: string; point?: readonly [x: number, y: number] }
  }
}

/** How each list begins, where it isn't in the order of its records. */
export const firstOrders = new Map<string, () => Order>()

const firstOrder = (key: string) => firstOrders.get(key)?.() ?? { by: '', down: false }

/** What the window shows and a little more. */
export const firstRows = () => Math.ceil(innerHeight / 30)
/** So many can be scrolled to, and as many more whenever somebody comes to their end. */
const ROWS = 100

export function stateOf(key: string): ListState {
  S.lists ??= {}
  S.lists[key] ??= { ...firstOrder(key), sought: '', chosen: {}, drawn: ROWS, widths: {}, buttons: new Set() }
  return S.lists[key]
}

/** Shows other rows, from the first one on. */
function show(key: string, change: Partial<ListState>) {
  Object.assign(stateOf(key), { drawn: ROWS }, change)
  document.getElementById(`${key}-rows`)?.scrollTo(0, 0)
}

export const listSeek = action('listSeek', {}, (key: string, sought: string) => show(key, { sought }))

/** Another column begins in the direction in which the list did. */
export const listSort = action('listSort', {}, (key: string, by: string) => {
  const before = stateOf(key)
  show(key, { by, down: before.by === by ? !before.down : firstOrder(key).down })
})

export const listFilter = action('listFilter', {}, (key: string, filter: string, value: string) =>
  show(key, { chosen: { ...stateOf(key).chosen, [filter]: value } }),
)

export const listClear = action('listClear', {}, (key: string) => {
  forgetTyped(`${key}-`)
  show(key, { ...firstOrder(key), sought: '', chosen: {} })
})

export const listMore = action('listMore', {}, (key: string) => {
  stateOf(key).drawn += ROWS
})

/** The id of the row that was pressed last, if it is in this list. */
export const pickedIn = (list: string) => (S.picked?.list === list ? S.picked.id : '')

export const listPick = action('listPick', {}, (list: string, id: string) => {
  S.picked = { list, id }
})

export const listMenu = action('listMenu', {}, (list: string, id: string, point?: readonly [x: number, y: number]) => {
  if (point) listPick(list, id)
  S.rowMenu = { list, id, point }
  // It stands beside what opened it.
  render()
  document.getElementById(`${list}-menu`)?.showPopover?.()
})
