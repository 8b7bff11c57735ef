/*
 * Draws the panel of tool tiles, narrowed by what is typed in its field, and handles folding,
 * searching and opening. The text sought lives in the screen state and the folded groups in what
 * `keptHere` keeps; the actions only change these, and `drawToolsBox` reads both anew each time.
 * Favourites are picked from the tiles that are left after the search, so they shrink with it.
 */
import { spoken } from '../../core/language/language'
import { plainLetters, seeker } from '../../core/records/find'
import { action, onClick, onEnter, onInput, onMenu, VALUE } from '../../core/ui/actions'
import { icon, picture } from '../../core/ui/icons'
import { keptHere, UIP } from '../../core/ui/prefs'
import { S } from '../../core/ui/state'
import { html } from '../../core/values/html'
import { toggled } from '../../core/values/values'
import { drawCount } from './counts.view'
import { favToggle } from './favourites.view'
import { go, type NavEntry, navEntry, toolGroups, viewMod } from './menu.view'
import { EB_HIDE, TILES } from './order'

declare module '../../core/ui/state' {
  interface ScreenState {
    /** What is sought in the Tools Box. */
    toolSought?: string
  }
}

/** How the panel looks on this computer. */
const panel = keptHere<{
  /** The titles of folded groups. */
  fold: string[]
}>('ql-tb')

const tbFold = action('tbFold', {}, (title: string) => {
  // `fold` is missing until a group was folded for the first time.
  panel.set(kept => {
    kept.fold = toggled(kept.fold ?? [], title)
  })
})

const tbFind = action('tbFind', {}, (sought: string) => {
  S.toolSought = sought
})

/** Opens the first tile, and shows all others again. */
const tbOpen = action('tbOpen', {}, () => {
  // Enter in an empty field, or one with only spaces, opens nothing.
  if (!S.toolSought?.trim()) return
  S.toolSought = undefined
  // Takes the first tile on the page, which is a favourite when one fits, as these stand on top.
  document.querySelector<HTMLElement>('#nav .tile')?.click()
})

/** The tile that a screen belongs to. All documents have one. */
function tileOf(view: string): string {
  // A screen without an entry of its own counts for the one that `viewMod` names. `sales` and
  // `purch` have no tile here, so either of them marks `ebdocs` as the current page.
  const key = navEntry(view) ? view : viewMod(view)
  return EB_HIDE.includes(key) ? 'ebdocs' : key
}

/**
 * The name in `TILES` wins over that of the menu: `proc` reads “Purchase Requests & RFQ”.
 */
const nameOf = ({ k, n }: NavEntry) => TILES[k]?.n ?? n

/**
 * Serves as the tile's title and as text for the search, so a word added to `holds` changes both.
 */
export const tipOf = ({ k, sub }: NavEntry) => [sub, TILES[k]?.holds].filter(Boolean).join(' · ')

function drawTile(entry: NavEntry) {
  const { k, ic } = entry
  return html`
    <button class="tile" title="${tipOf(entry)} · right-click: add to / remove from favourites"
      ${k === tileOf(S.view) && html`aria-current="page"`} ${onClick(go, k)} ${onMenu(favToggle, k)}>
      ${picture(TILES[k]?.ic ?? ic)}<span dir="auto">${nameOf(entry)}</span>${drawCount(entry)}
    </button>`
}

const drawTiles = (entries: readonly NavEntry[]) => html`<div class="tiles">${entries.map(drawTile)}</div>`

/** All tools in groups that fold, with the user's favourites on top. */
export function drawToolsBox() {
  const { fav = [] } = UIP()
  const { fold = [] } = panel.read()
  const sought = S.toolSought?.trim() ?? ''
  const fits = seeker(sought)
  // Name and tip are joined into one plain text before they are compared, so the words sought may
  // be spread over both. Groups with no tile left drop out with their heads.
  const groups = toolGroups()
    .map(({ title, entries }) => ({
      title,
      entries: entries.filter(entry => fits(plainLetters([nameOf(entry), tipOf(entry)].flatMap(spoken).join(' ')))),
    }))
    .filter(({ entries }) => entries.length)
  const found = groups.flatMap(({ entries }) => entries)
  // Keeps the order of the user's own list. A key that has no tile among those found gives an
  // empty list, which `flatMap` drops.
  const favourites = fav.flatMap(key => found.find(({ k }) => k === key) ?? [])
  return html`
    <nav class="toolsbox" id="nav" aria-label="Tools Box">
      <h2>Tools Box</h2>
      <input id="toolSeek" class="search" type="search" placeholder="Find a tool…" aria-label="Find a tool" value="${sought && S.toolSought}" ${onInput(tbFind, VALUE)} ${onEnter(tbOpen)}>
      ${favourites.length > 0 && html`<h2 class="group">★ Favourites</h2>${drawTiles(favourites)}`}
      ${groups.map(({ title, entries }) => {
        // What is sought may stand in a folded group.
        const isOpen = sought !== '' || !fold.includes(title)
        return html`
          <button class="group" aria-expanded="${String(isOpen)}" ${onClick(tbFold, title)}>${title}${icon('chevron-down')}</button>
          ${isOpen && drawTiles(entries)}`
      })}
      ${!groups.length && html`<p class="muted small">No tool found</p>`}
    </nav>`
}
