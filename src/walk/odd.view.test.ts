/*
 * Adds a damaged record to nearly every list of a company, has normalize go over the store, opens
 * it, and renders each view and some further tabs. A screen counts as stopped when something was
 * written to console.error.
 */
import { expect, test, vi } from 'vitest'
import { kindsWith } from '../core/kinds/collections'
import { recordsOf } from '../core/kinds/references'
import { normalize } from '../core/normalize'
import { openStore, ST } from '../core/store'
import { render } from '../core/ui/page'
import { CO, S } from '../core/ui/state'
import { VIEWS } from '../shell/menu/menu.view'
import { begin } from './walk.view'

/**
 * Only texts are replaced, so numbers, flags and nested lists keep their values.
 */
const odd = (value: unknown) => (typeof value === 'string' ? 'odd' : value)

/** Records as an import or another program may leave them. */
const ODD: [what: string, like: (record: object) => object][] = [
  ['holds nothing', () => ({})],
  [
    'says what nobody knows',
    record => Object.fromEntries(Object.entries(record).map(([key, value]) => [key, odd(value)])),
  ],
]

/** Lists behind the first one of their screen. */
const TABS = { svc: ['board', 'eq'], mkt: ['sent', 'unsub'], autor: ['outbox', 'log'] }

test.each(ODD)('no record that %s stops a screen', (_, like) => {
  begin('dash')
  // The copy takes the damaged records, while the examples for them still come from the store that
  // is open.
  const store = structuredClone(ST)
  const lists = store.cos[store.meta.current] as unknown as Record<string, object[]>
  // Without its approval, a request is none.
  for (const name of kindsWith(({ many }) => many !== 'Approval requests'))
    lists[name] = [...(lists[name] ?? []), { ...like(recordsOf(CO(), name)[0] ?? {}), id: 'odd' }]
  normalize(store)
  openStore(store)
  // Earlier calls are cleared, so lastCall can only come from the renders below, and the first
  // view that fails is named.
  const failed = vi.spyOn(console, 'error').mockReset()
  const show = (view: string, tab?: string) => {
    S.view = view
    if (tab) S.listTabs = { [view]: tab }
    render()
    expect(failed.mock.lastCall, `${view} ${tab}`).toBeUndefined()
  }
  for (const view of Object.keys(VIEWS)) show(view)
  for (const [view, tabs] of Object.entries(TABS)) for (const tab of tabs) show(view, tab)
})
