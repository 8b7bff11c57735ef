import { can, isAdmin, Refusal } from '../../core/access/access'
import { action } from '../../core/ui/actions'
import { attempt } from '../../core/ui/attempt'
import type { Called } from '../../core/ui/forms/options'
import { renewForms } from '../../core/ui/forms/standing'
import type { ListTab } from '../../core/ui/list/tabs'
import { UIP } from '../../core/ui/prefs'
import { F, S } from '../../core/ui/state'
import type { Html } from '../../core/values/html'
import { ebOn } from '../layout.view'
import { EB_GROUPS, EB_HIDE, LH, MENU } from './order'

/** A screen in the menu. */
export interface NavEntry {
  /** Key of the screen, of its place in the menu and of its permission. */
  k: string
  n: string
  /** Icon: one character. */
  ic: string
  /** Colour of the module. */
  c: string
  sub: string
  /** The switch that it needs. */
  f?: string | (() => boolean)
  /** The module whose permission counts in place of its own. */
  perm?: string
  /** In no menu, but it opens. */
  hide?: true
  /** Those that share it: each is found by its own name. */
  lists?: () => readonly ListTab[]
  /** What waits there for the user, and what it is: "overdue invoices". */
  count?: () => number
  counted?: string
}

export const NAV: NavEntry[] = []

/** What a screen function answers. */
export interface ScreenView {
  title?: Called
  sub?: string | Html
  /** Of the title band, where it isn't that of the module. */
  color?: string
  /** Buttons of the title band: the thing to do first. Markup for whatever isn't a plain button. */
  acts?: (Act | Html | false)[]
  /** Something is typed here for long: all buttons of the title band are in sight. */
  stay?: boolean
  /** Other modules add no buttons to the title band. */
  own?: true
  /** Large buttons below the menu bar, for what the screen shows. */
  tools?: Html
  html: Html
  /** The first card takes the window's height and scrolls inside. */
  fill?: boolean
  /** Runs after each draw. */
  after?: () => void
}

export interface Act {
  label: string
  /** What it does: `onClick(…)`. */
  on: Html
  look?: 'pri' | 'quiet'
  title?: string
  /** The keys that press it while it is in sight. */
  keys?: string
  /** Seldom needed: it stands under "More", and has no keys. */
  rare?: true
}

export const VIEWS: Record<string, () => ScreenView> = {}

/** Screens without an entry, and the one that they belong to. */
export const VIEW_PARENT: Record<string, string | (() => string)> = { bin: 'sales' }

/** The menu key that a screen counts as. */
export function viewMod(view: string): string {
  const parent = VIEW_PARENT[view] ?? view
  return typeof parent === 'function' ? parent() : parent
}

/** Screens that open as a part of another one: they prepare that one and answer its key. */
export const REDIRECTS: Record<string, () => string> = {}

export const navEntry = (key: string) => NAV.find(({ k }) => k === key)

const isOn = ({ f }: NavEntry) => !f || (typeof f === 'string' ? F(f) : f())

export const navOk = (entry: NavEntry) => isOn(entry) && can(entry.perm ?? entry.k, 'view')

/** Whether the user may see what belongs to a screen, even before that exists. */
export function mayView(key: string): boolean {
  const owner = viewMod(key)
  const entry = navEntry(owner)
  return entry ? navOk(entry) : can(owner, 'view')
}

/** Whether a screen is there, and open to the user. */
export const mayOpen = (view: string) => VIEWS[view] !== undefined && mayView(view)

export const mayEdit = (key: string) => can(navEntry(key)?.perm ?? key, 'edit')

const entriesOf = (keys: readonly string[]) =>
  keys.flatMap(key => NAV.filter(entry => entry.k === key && !entry.hide && navOk(entry)))

/** The menu as the user sees it: heads with what they hold. */
export const menu = () =>
  MENU.map(({ sec, keys }) => ({ sec, entries: entriesOf(keys) })).filter(({ entries }) => entries.length)

/** The same as most layouts group it. */
export const lHeads = () =>
  LH.map(({ keys, ...head }) => ({ ...head, entries: entriesOf(keys) })).filter(({ entries }) => entries.length)

export type Head = ReturnType<typeof lHeads>[number]

/** The key of the head that a screen belongs to. */
export const lHeadOf = (view: string) => LH.find(({ keys }) => keys.includes(viewMod(view)))?.key ?? 'home'

/** The Tools Box as the user sees it: groups of tiles. What none of them names stands in the last one. */
export function toolGroups(): { title: string; entries: NavEntry[] }[] {
  const left = new Map(
    NAV.filter(({ k, hide }) => !hide && !EB_HIDE.includes(k) && mayView(k)).map(entry => [entry.k, entry]),
  )
  function take(keys: readonly string[]) {
    const entries = keys.flatMap(key => left.get(key) ?? [])
    for (const { k } of entries) left.delete(k)
    return entries
  }
  const groups = EB_GROUPS.map(({ title, keys }) => ({ title, entries: take(keys) }))
  return [...groups, { title: 'Other', entries: [...left.values()] }].filter(({ entries }) => entries.length)
}

/** The screens that the side panel offers now. */
export const shownEntries = () => (ebOn() ? toolGroups() : menu()).flatMap(({ entries }) => entries)

/** Hear that another screen was opened, and which one was there before. */
export const screenChanged: ((before: string) => void)[] = []

/** What the user needs to open a screen. */
const entering = (view: string) => {
  const entry = navEntry(viewMod(view))
  return entry ? { view: entry.perm ?? entry.k, called: entry.n } : {}
}

/** Opens a screen. */
export const go = action('go', entering, (wanted: string) => {
  const view = REDIRECTS[wanted]?.() ?? wanted
  const entry = navEntry(viewMod(view))
  if (entry && !navOk(entry))
    throw new Refusal(
      isAdmin()
        ? `${entry.n} is switched off – turn it on in Settings → Features on / off`
        : `You do not have access to ${entry.n}`,
    )
  const before = S.view
  S.view = view
  renewForms()
  for (const step of screenChanged) attempt(() => step(before))
})

/** The screen that the program begins with: the user's own choice, or else what his layout begins with. */
export function startScreen(): string {
  const { start } = UIP()
  const wanted = start === '' ? 'dash' : start
  if (wanted && mayOpen(wanted)) return wanted
  if (ebOn() && mayOpen('ebdocs')) return 'ebdocs'
  return menu()[0]?.entries[0]?.k ?? ''
}
