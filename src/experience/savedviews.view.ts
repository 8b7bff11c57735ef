/*
 * Saves the state of the current screen under a name in the user's preferences, and offers what
 * was saved as search entries that restore or delete it. Saving stores the snapshot that viewNow
 * takes; opening finds it by name and lays it over the shared state S and the state of its lists.
 * The name is the only key, so saving under one in use replaces that view.
 */
import { said } from '../core/language/language'
import { action, onClick } from '../core/ui/actions'
import { askText, toast } from '../core/ui/dialogs'
import { stateOf } from '../core/ui/list/state'
import { UIP, UIPset } from '../core/ui/prefs'
import { S, type ScreenState } from '../core/ui/state'
import { html, typed } from '../core/values/html'
import { reportName } from '../reports/reports'
import { go, navEntry } from '../shell/menu/menu.view'
import type { Found } from '../shell/menu/search.view'

const MOST = 20

/** The open parts of screens. */
const PARTS = [
  ...(['repTab', 'repOpen', 'repHome', 'repRange', 'setTab', 'booksTab', 'hrTab', 'payTab', 'apprTab'] as const),
  'listTabs',
] as const satisfies (keyof ScreenState)[]

/** What was chosen in the lists in sight, but not what is sought there: that may be anybody's name. */
const listsInSight = () =>
  Object.entries(S.lists ?? {})
    .filter(([key]) => document.getElementById(`${key}-rows`))
    .map(([key, { by, down, chosen }]) => [key, { by, down, chosen }] as const)

function viewNow() {
  const { from, to } = S.rep ?? {}
  return {
    view: S.view,
    // A cost centre may be called like a customer.
    parts: { ...Object.fromEntries(PARTS.map(key => [key, S[key]])), bi: { ...S.bi, cc: '' } },
    lists: listsInSight(),
    ...(S.view === 'rep' && { rep: { from, to } }),
  }
}

export const viewSave = action('viewSave', {}, async () => {
  const screen = said(navEntry(S.view)?.n ?? S.view)
  const isReport = S.view === 'rep' && S.repOpen
  const about = `Keeps the screen, its tab and filters${S.view === 'rep' ? ' and the report dates' : ''}. On this device.`
  const name = await askText('Save this view', 'Name', 'Save', {
    given: isReport ? `${screen} · ${said(reportName(S.repTab ?? ''))}` : screen,
    about: html`<p class="muted">${about}</p>`,
    color: '#0f766e',
  })
  // Only undefined stops here. An empty name goes on and becomes that of the screen.
  if (name === undefined) return
  const saved = { n: name || screen, st: viewNow() }
  UIPset(prefs => {
    // A replaced view moves to the end and counts as the newest. Cutting from the end keeps the
    // last 20, so the 21st pushes out the oldest.
    prefs.views = [...(prefs.views ?? []).filter(({ n }) => n !== saved.n), saved].slice(-MOST)
  })
  toast('View saved – find it with Ctrl + K', 'ok')
})

const viewOpen = action('viewOpen', {}, (name: string) => {
  const saved = UIP().views?.find(({ n }) => n === name)
  if (!saved) return
  const { view, parts, lists, rep } = saved.st as ReturnType<typeof viewNow>
  go(view)
  // Only the two dates are laid over S.rep, so its other fields stay. For other screens rep is
  // undefined, which Object.assign skips, and repOwn is left alone too.
  Object.assign(S, parts, rep && { rep: { ...S.rep, ...rep }, repOwn: undefined })
  // What is sought in a list isn't saved, so it is emptied before the saved choice is laid over
  // it.
  for (const [key, chosen] of lists) Object.assign(stateOf(key), { sought: '' }, chosen)
})

const viewDel = action('viewDel', {}, (name: string) => {
  UIPset(prefs => {
    prefs.views = prefs.views?.filter(({ n }) => n !== name)
  })
})

export const savedViews = (): Found[] =>
  (UIP().views ?? []).map(({ n }) => ({
    name: typed(n),
    mark: '⌗',
    on: onClick(viewOpen, n),
    drop: { label: `Delete saved view ${n}`, on: onClick(viewDel, n) },
  }))
