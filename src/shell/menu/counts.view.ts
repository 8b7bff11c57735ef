import { isPrepared } from '../../core/records/ahead'
import { attempt } from '../../core/ui/attempt'
import { gateCard, renderSoon } from '../../core/ui/page'
import { CO } from '../../core/ui/state'
import { html } from '../../core/values/html'
import { type NavEntry, shownEntries } from './menu.view'

/** What waits for the user on each screen. It is counted when nothing else is to be done: no click waits for it. */
let waiting: Record<string, number> = {}
let counting: ReturnType<typeof setTimeout> | undefined

function countWaiting() {
  // The page of a test may be gone by now.
  if (!globalThis.document || gateCard() || !isPrepared(CO())) return
  const entries = shownEntries()
  const now = Object.fromEntries(entries.map(({ k, count }) => [k, (count && attempt(count)) || 0]))
  if (entries.every(({ k }) => now[k] === waiting[k])) return
  waiting = now
  renderSoon()
}

export function drawCount({ k, counted = '' }: NavEntry) {
  const count = waiting[k] ?? 0
  const said = `${count} ${counted}`
  return (
    count > 0 &&
    html` <span class="count" role="img" title="${said}" aria-label="${said}">${count > 99 ? '99+' : count}</span>`
  )
}

export function countSoon() {
  clearTimeout(counting)
  counting = setTimeout(countWaiting, 50)
}
