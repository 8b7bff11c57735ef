import { spoken } from '../../core/language/language'
import { plainLetters, sortedBy } from '../../core/records/find'
import { A, action, byKeys, byWay, mayClick, onClick, onInput, VALUE } from '../../core/ui/actions'
import { attempt } from '../../core/ui/attempt'
import { closeModal, leaveModal, openDialogs, openModal } from '../../core/ui/dialogs'
import type { Called } from '../../core/ui/forms/options'
import { icon } from '../../core/ui/icons'
import { showList } from '../../core/ui/list/tabs'
import { drawnSteps } from '../../core/ui/page'
import { S } from '../../core/ui/state'
import { type Html, html, typed } from '../../core/values/html'
import { SHORTCUTS } from './keys.view'
import { go } from './menu.view'

declare module '../../core/ui/state' {
  interface ScreenState {
    /** What is typed in the search of the whole program. */
    seek?: string
  }
}

/** A screen, and one of the lists on it. */
type Place = readonly [view: string, list?: string]

/** What somebody may mean by a text. */
export interface Found {
  name: Called
  /** A character in front of it. */
  mark?: string
  /** What it does: `onClick(…)`. Who may not do it doesn't find it. */
  on: Html
  /** What shows the result of it, and opens first. */
  at?: Place
  /** What it is, in its colour. */
  kind?: readonly [name: string, color: string]
  /** Tells it from others, and finds it as well. */
  note?: Called
  /** Stands at its end. */
  amount?: string
  /** Do the same. */
  keys?: string
  /** Takes it out of its list. */
  drop?: { label: string; on: Html }
}

/** What is found under one head. */
export interface Finder {
  title: string
  /** Gets an empty text while nobody has typed two letters, for what is needed often. */
  find(typed: string): readonly Found[]
  /** How many are shown at most. While nothing is typed, there is room for a few. */
  most?: number
  /** What it says when a text finds nothing. */
  none?: string
}

/** In the order in which they are shown. What several of them find stands where it comes first. */
export const finders: Finder[] = []

const FEW = 5

/** Ours are found by the words that the window shows, and by the English ones. */
const namesOf = (text: Called = '') => (typeof text === 'string' ? spoken(text) : [String(text)]).map(plainLetters)

/** How well a text fits: 0 for what is called so, 3 for what only says something of it. */
function rankOf(typed: string, { name }: Pick<Found, 'name'>): number {
  const sought = plainLetters(typed)
  const words = sought.split(/\s+/)
  const ranks = namesOf(name).map(called => {
    if (called.startsWith(sought)) return 0
    if (words.every(word => ` ${called}`.includes(` ${word}`))) return 1
    return words.every(word => called.includes(word)) ? 2 : 3
  })
  return Math.min(...ranks)
}

/** Those whose name holds every word, or whose note has one that begins so. What is called so comes first. */
export function fitting(typed: string, all: readonly Found[]): readonly Found[] {
  const words = plainLetters(typed).split(/\s+/)
  const fits = ({ name, note }: Found) => {
    const [called, told] = [namesOf(name).join(' '), ` ${namesOf(note).join(' ')}`]
    return words.every(word => called.includes(word) || told.includes(` ${word}`))
  }
  return sortedBy(all.filter(fits), found => rankOf(typed, found), false)
}

/** Everything that fits, each once, under its head. The head of what fits best comes first, so that Enter opens that. */
function look(typed: string) {
  const known = new Set<string>()
  const isNew = ({ on }: Found) => !known.has(on.text) && known.add(on.text)
  const heads = finders.map(({ title, find, most, none }) => {
    const found = (attempt(() => find(typed)) ?? []).filter(found => mayClick(found.on) && isNew(found))
    return { title, found: found.slice(0, most && (typed ? most : FEW)), none: typed && none }
  })
  return sortedBy(heads, ({ found: [first] }) => first && rankOf(typed, first), false)
}

/** Does what was found. Dialogs that are open are left as by Escape: nothing typed there gets lost without a question. */
const searchOpen = action('searchOpen', {}, async (at: Place | undefined, key: string, ...args: unknown[]) => {
  closeModal()
  for (const dialog of openDialogs().toReversed()) {
    await leaveModal()
    if (openDialogs().includes(dialog)) return
  }
  const [view, list] = at ?? []
  if (view) go(view)
  if (view && list) showList(view, list)
  return A[key]?.(...(args as never[]))
})

/** The first thing that is found is marked. */
const searchRun = action('searchRun', {}, (text: string) => {
  S.seek = text
  S.choosing = { id: 'seek', at: 0 }
})

function drawFound(
  { name, mark, note, on, at, kind, amount, keys, drop }: Found,
  place: number,
  isMarked: boolean,
): Html {
  return html`
    <div role="row" id="seek-${place}" aria-selected="${String(isMarked)}" ${byWay(on, searchOpen, at)}>
      <span role="gridcell">
        ${kind && html`<span class="kind" style="--c: ${kind[1]}">${kind[0]}</span>`}
        ${mark && html`<span>${mark}</span>`}
        <span dir="auto" title="${name}">${name}</span>
        <span class="muted small" dir="auto">${note}</span>
        ${amount && html`<span class="push n">${amount}</span>`}
        ${keys && html`<kbd class="push">${typed(keys)}</kbd>`}
      </span>
      ${drop && html`<span role="gridcell"><button class="btn quiet icon low" aria-label="${drop.label}" title="${drop.label}" ${drop.on}>${icon('x')}</button></span>`}
    </div>`
}

function drawSearch(): Html {
  const typed = S.seek?.trim() ?? ''
  const heads = look(typed.length > 1 ? typed : '')
  const marked = S.choosing?.id === 'seek' ? S.choosing.at : -1
  let count = 0
  const hint = 'Search records, screens and actions'
  const drawn = heads.map(
    ({ title, found, none }) =>
      (found.length > 0 || none) &&
      html`
        <div role="rowgroup" aria-label="${title}">
          <p aria-hidden="true">${title}</p>
          ${found.map(one => drawFound(one, count, count++ === marked))}
          ${!found.length && html`<span class="muted">${none}</span>`}
        </div>`,
  )
  return html`
    <div class="choose seek">
      <input id="seek" class="search" type="search" value="${S.seek}" placeholder="${hint}…" aria-label="${hint}" autocomplete="off" autofocus
        role="combobox" aria-haspopup="grid" aria-autocomplete="list" aria-expanded="${String(count > 0)}" aria-controls="seek-list"
        ${marked >= 0 && marked < count && html`aria-activedescendant="seek-${marked}"`}
        ${onInput(searchRun, VALUE)} ${onClick(searchRun, VALUE)}>
      <div class="found" id="seek-list" role="${count > 0 && 'grid'}" aria-label="Found">${drawn}</div>
      ${!typed && html`<p class="muted small">Type to search invoices, customers, items, employees… <kbd>Ctrl</kbd> + <kbd>K</kbd></p>`}
      ${typed.length === 1 && html`<p class="muted small">Type at least 2 letters</p>`}
    </div>`
}

const isOpen = () => openDialogs().at(-1)?.key === 'search'

/** Finds anything: records, screens and what can be done. */
export const search = action('search', {}, () => {
  if (isOpen()) return
  searchRun('')
  openModal('Search & commands', drawSearch, { key: 'search', color: '#0f172a', start: 'seek' })
})

/** The way to the search, for whatever place: it looks like the field that it opens. Without words, it is a picture. */
export const drawSearchBox = (words = 'Search & commands'): Html => html`
  <button class="btn seekbox ${!words && 'icon'}" ${!words && html`aria-label="Search"`} ${byKeys('Ctrl+K')} ${onClick(search)}>
    ${icon('search')}${words && html`<span>${words}</span> <kbd>Ctrl K</kbd>`}
  </button>`

let shown: typeof S.choosing

/** What the arrows lead to is in sight. */
function showMarked() {
  if (S.choosing === shown || !isOpen()) return
  shown = S.choosing
  document.querySelector('#seek-list [aria-selected="true"]')?.scrollIntoView({ block: 'nearest' })
}

export function install() {
  // A question waits for its answer first.
  SHORTCUTS.unshift({ keys: 'Ctrl+K', says: 'search everything', when: () => !openDialogs().at(-1)?.asks, run: search })
  drawnSteps.push(showMarked)
}
