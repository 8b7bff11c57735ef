import { action } from './actions'
import { render } from './page'
import { S } from './state'

/** What the user made of a list. */
export interface ListState {
  sought: string
  /** The column that it is sorted by, and whether downwards. */
  by: string
  down: boolean
  /** What the filters let through. */
  chosen: Record<string, string>
  /** How many rows are drawn. */
  drawn: number
  /** The row whose further actions are shown. */
  open: string
  /** The widest text of each column so far: nothing jumps while somebody types. */
  widths: Record<string, number>
}

declare module './state' {
  interface ScreenState {
    lists?: Record<string, ListState>
    /** The row that was pressed last, and its list. */
    picked?: { list: string; id: string }
  }
}

/** What the window shows and a little more: each key in the search box draws all of it anew. */
const firstRows = () => Math.ceil(innerHeight / 30) + 10
/** More come while somebody scrolls, and not too many: thousands would keep the browser busy for a second. */
const MORE = 200

export function stateOf(key: string): ListState {
  S.lists ??= {}
  S.lists[key] ??= { sought: '', by: '', down: false, chosen: {}, drawn: firstRows(), open: '', widths: {} }
  return S.lists[key]
}

/** Shows other rows, from the first one on. */
function show(key: string, change: Partial<ListState>) {
  Object.assign(stateOf(key), { drawn: firstRows() }, change)
  document.getElementById(`${key}-rows`)?.scrollTo(0, 0)
}

export const listSeek = action('listSeek', {}, (key: string, sought: string) => show(key, { sought }))

export const listSort = action('listSort', {}, (key: string, by: string) => {
  const before = stateOf(key)
  show(key, { by, down: before.by === by && !before.down })
})

export const listFilter = action('listFilter', {}, (key: string, filter: string, value: string) =>
  show(key, { chosen: { ...stateOf(key).chosen, [filter]: value } }),
)

export const listClear = action('listClear', {}, (key: string) => show(key, { sought: '', chosen: {} }))

export const listMore = action('listMore', {}, (key: string) => {
  stateOf(key).drawn += MORE
})

export const listPick = action('listPick', {}, (list: string, id: string) => {
  S.picked = { list, id }
})

/** Does what the first button of a row does. */
export const listOpen = action('listOpen', {}, (key: string, id: string) =>
  document.getElementById(`${key}-${id}`)?.querySelector<HTMLElement>('.rowacts .btn')?.click(),
)

export const listMenu = action('listMenu', {}, (key: string, id: string) => {
  stateOf(key).open = id
  // It stands beside the button that is marked for it.
  render()
  document.getElementById(`${key}-menu`)?.showPopover?.()
})
