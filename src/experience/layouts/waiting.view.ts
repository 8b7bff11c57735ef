/*
 * Limits the list of documents to one waiting group. `openWaiting` stores the group's key as a
 * filter of the list; `shown` reads it back, both for the filter and for the note that offers to
 * show all.
 */
import { action, onClick } from '../../core/ui/actions'
import { listClear, listFilter, stateOf } from '../../core/ui/list/state'
import { CO, S } from '../../core/ui/state'
import { type Html, html } from '../../core/values/html'
import { docs } from '../../documents/lists/documents.view'
import { go } from '../../shell/menu/menu.view'
import { WAITING, type WaitingKey } from './waiting'

const LIST = 'docs'

/** What the list of documents on the screen is limited to. */
function shown() {
  const waiting = WAITING[stateOf(LIST).chosen.waiting as WaitingKey]
  // A key only works on its own screen: with 'bills' chosen, the sales list stays whole.
  return waiting?.of === S.view ? waiting : undefined
}

/** Opens the documents behind a count. */
export const openWaiting = action(
  'openWaiting',
  (key: WaitingKey) => ({ view: WAITING[key]?.of }),
  (key: WaitingKey) => {
    go(WAITING[key].of)
    // Clearing comes before the new filter, or it would take that away again.
    listClear(LIST)
    listFilter(LIST, 'waiting', key)
  },
)

const drawShown = (): Html | false => {
  const waiting = shown()
  return (
    waiting !== undefined &&
    html`<p class="note row"><b>${waiting.title}</b> <button class="btn low" ${onClick(listFilter, LIST, 'waiting', '')}>Show all</button></p>`
  )
}

export function install() {
  docs.filters.push({
    key: 'waiting',
    label: 'Waiting',
    apart: true,
    keeps() {
      // Built once for a pass over the list, so each document is only looked up.
      const found = new Set(shown()?.docs(CO()))
      return shown() ? doc => found.has(doc) : () => true
    },
  })
  docs.bars.push(drawShown)
}
