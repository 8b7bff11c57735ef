import { ownCompanies } from '../core/companies'
import { saveState, saveStateChanged } from '../core/saving/state'
import { APP_NAME } from '../core/settings/features'
import { ST } from '../core/store'
import { action, byKeys, mayClick, onChange, onClick, VALUE } from '../core/ui/actions'
import { attempt, reason } from '../core/ui/attempt'
import { toast } from '../core/ui/dialogs'
import { mayDrop } from '../core/ui/forms/unfinished'
import { isNarrow } from '../core/ui/list/table'
import { drawnSteps, frame, renderSoon } from '../core/ui/page'
import { openCompany, S, SET } from '../core/ui/state'
import { Html, html, typed } from '../core/values/html'
import { ebOn, type Layout, layoutNow, layouts } from './layout.view'
import { countSoon, drawCount } from './menu/counts.view'
import {
  type Act,
  go,
  lHeads,
  mayEdit,
  menu,
  type NavEntry,
  navEntry,
  navOk,
  type ScreenView,
  startScreen,
  VIEWS,
  viewMod,
} from './menu/menu.view'
import { drawMenuBar } from './menu/menubar.view'
import { drawSearchBox } from './menu/search.view'
import { drawToolsBox } from './menu/toolsbox.view'

export const switchCo = action('switchCo', {}, async (id: string) => {
  if (!(await mayDrop())) return
  openCompany(id)
  toast(`Opened ${SET().name}`, 'ok')
})

/** Something that modules add to the window, in module order. */
type Extra = () => Html | false
const drawAll = (extras: Extra[]) => extras.map(draw => attempt(draw))

/** Above everything else in the window, from edge to edge. */
export const topBars: Extra[] = []
/** At the foot of the side panel: who is signed in, for one. */
export const sideFoot: Extra[] = []
/** Above everything else in the main area, until it is settled. */
export const notices: Extra[] = []
/** Small buttons beside the title of every screen. */
export const titleTools: Extra[] = []
/** Buttons that modules add to the title band of others, behind the main one. */
export const bandActs: { view: string; act: () => Act | false }[] = []

const LOGO = html`
  <svg viewBox="0 0 24 24" aria-hidden="true">
    <rect width="24" height="24" rx="6" fill="#0f766e"/>
    <path d="M15.8 15.8 19 19M17.5 11.5a6 6 0 1 1-12 0 6 6 0 0 1 12 0Z" fill="none" stroke="#fff" stroke-width="2.6" stroke-linecap="round"/>
  </svg>`

export const brand = () => html`<span class="brand">${LOGO} ${typed(APP_NAME)}</span>`

const drawSaved = () => html`
  <div class="saved row muted small"><i id="syncDot" class="dot ${saveState.mode}"></i><span id="syncTxt">${saveState.text}</span></div>`

export const drawEntry = (entry: NavEntry) => html`
  <button class="entry" title="${entry.n}" style="--c: ${entry.c}" ${entry.k === viewMod(S.view) && html`aria-current="page"`} ${onClick(go, entry.k)}>
    <i aria-hidden="true">${entry.ic}</i><span dir="auto">${entry.n}</span>${drawCount(entry)}
  </button>`

/** One long menu, for narrow windows and for those who like it. */
const drawMenu = () => html`
  <nav class="toolsbox" id="nav" aria-label="Screens">
    ${menu().map(({ sec, entries }) => html`<h2 class="group">${sec}</h2>${entries.map(drawEntry)}`)}
  </nav>`

const drawCompany = () => html`
  <div class="company">
    <select id="wsSel" aria-label="Company workspace" title="${typed(SET().name)}" ${onChange(switchCo, VALUE)}>
      ${ownCompanies().map(
        ({ id, name }) => html`<option value="${id}" ${id === ST.meta.current && 'selected'}>${typed(name)}</option>`,
      )}
    </select>
  </div>`

const drawSide = ({ side, top }: Layout) => html`
  <aside class="side" tabindex="-1">
    ${!top && html`${brand()}${drawCompany()}${!ebOn() && drawSearchBox('Search')}`}
    ${side?.()}
    ${!top && html`${drawAll(sideFoot)}${drawSaved()}`}
  </aside>`

/** Where the side panel has no room for them: the company, its user, and the state of saving. */
const drawOwn = () => html`
  <button class="btn quiet own" popovertarget="own">
    <i class="dot ${saveState.mode}" title="${saveState.text}"></i><span dir="auto" title="${typed(SET().name)}">${typed(SET().name)}</span>
    <b class="said">Company, user and saving</b> ▾
  </button>
  <div class="menu" id="own" popover>${drawCompany()}${!layoutNow().side && drawBesideHome()}${drawAll(sideFoot)}${drawSaved()}</div>`

/** Without a side panel, no other menu has the screens that stand under one head with the home page. */
const drawBesideHome = () => {
  const home = lHeads().find(({ key }) => key === 'home')
  return home?.entries.filter(({ k }) => k !== 'dash').map(drawEntry)
}

const drawTop = (rows: readonly Html[]) =>
  html`<header class="bar">${rows.map((ways, at) => html`<div class="ways">${ways}${at === 0 && drawOwn()}</div>`)}</header>`

function drawAct(act: Act | Html) {
  if (act instanceof Html) return act
  const { label, on, look, title, keys } = act
  return html`<button class="btn ${look}" ${keys ? byKeys(keys, title) : html`title="${title}"`} ${on}>${label}</button>`
}

/**
 * The buttons of a title band, and a menu for those that are seldom needed. Where one works for long, all are in sight.
 * Elsewhere, a narrow window shows the first two: a second row of buttons would take the room of two records.
 */
function drawActs(all: readonly (Act | Html | false | undefined)[], stay = false): Html {
  const acts = all.filter(act => act && (act instanceof Html || mayClick(act.on)))
  const plain = acts.filter((act): act is Act => Boolean(act && !(act instanceof Html) && !act.rare))
  const tucked = isNarrow() && !stay ? plain.slice(2).filter(({ keys }) => !keys) : []
  const isRare = (act: (typeof acts)[number]): act is Act =>
    Boolean(act && !(act instanceof Html) && (act.rare || tucked.includes(act)))
  const rare = acts.filter(isRare)
  // One alone takes no more room than the button that leads to it.
  const hasMenu = rare.length > 1
  return html`
    <div class="acts">
      ${acts.map(act => act && !isRare(act) && drawAct(act))}
      ${!hasMenu && rare.map(drawAct)}
      ${
        hasMenu &&
        html`
          <button class="btn" popovertarget="band-more">More ▾</button>
          <div class="menu" id="band-more" popover>
            ${rare.map(({ label, title, on }) => html`<button title="${title}" ${on}>${label}</button>`)}
          </div>`
      }
    </div>`
}

/** A screen that fails leaves the menu and all others in use. */
export function drawScreen(view: string): ScreenView {
  try {
    return VIEWS[view]?.() ?? { html: html`` }
  } catch (error) {
    return { html: html`<section class="card"><div class="empty"><p>${reason(error)}</p></div></section>` }
  }
}

let shown: ScreenView | undefined

function drawMain(view: ScreenView): Html {
  const key = viewMod(S.view)
  const entry = navEntry(key)
  const { title = entry?.n, sub = entry?.sub, acts: [main, ...others] = [], tools, html: body, fill, stay, own } = view
  const added = bandActs.filter(({ view }) => view === S.view && !own).map(({ act }) => attempt(act))
  return html`
    <main class="main${!mayEdit(key) && ' ro'}" id="main" tabindex="-1">
      ${ebOn() && html`<div class="bar">${drawMenuBar()}${drawSearchBox()}${tools}</div>`}
      ${drawAll(notices)}
      <header class="band${stay && ' stay'}">
        <div><div class="title"><h1 tabindex="-1">${title}</h1>${drawAll(titleTools)}</div><p class="muted small">${sub}</p></div>
        ${drawActs([main, ...added, ...others], stay)}
      </header>
      <div class="body${fill && ' fill'}" id="screen-${S.view}">${body}</div>
    </main>`
}

/** Nothing but a card: before the data is there, or somebody has signed in. */
const drawGate = (card?: Html) => [
  html`<aside class="side"><div class="toolsbox"></div>${drawSaved()}</aside>`,
  html`<main class="main gate" id="main">${card}</main>`,
]

/** What was open may be switched off, or closed to the user, by now. */
function leaveClosedScreen() {
  const entry = navEntry(viewMod(S.view))
  if (!S.view || (entry && !navOk(entry))) S.view = startScreen()
}

function drawFrame(card?: Html): Html[] {
  if (!card) leaveClosedScreen()
  shown = card ? undefined : drawScreen(S.view)
  const layout = layoutNow()
  const { side, top, width = side ? null : '0px' } = layout
  const { style } = document.body
  style.setProperty('--mod', (shown && (shown.color ?? navEntry(viewMod(S.view))?.c)) || null)
  style.setProperty('--side', shown ? width : null)
  const bars = html`<div class="topbars">${drawAll(topBars)}${shown && top && drawTop(top())}</div>`
  return [bars, ...(shown ? [side ? drawSide(layout) : html``, drawMain(shown)] : drawGate(card))]
}

let lastView = ''

/**
 * Another screen begins at its top, with its entry in sight. The keys go to its heading, which is read aloud; from a screen
 * without an entry, such as the editor of documents, they go back to the row that was chosen.
 */
function showNewScreen() {
  if (!shown || S.view === lastView) return
  const isBack = lastView !== '' && !navEntry(lastView)
  lastView = S.view
  const main = document.querySelector<HTMLElement>('#main')
  main?.scrollTo(0, 0)
  const row = isBack && main?.querySelector<HTMLElement>('tr[aria-selected="true"]')
  if (row) row.focus()
  else main?.querySelector('h1')?.focus({ preventScroll: true })
  document.querySelector('#nav [aria-current]')?.scrollIntoView({ block: 'nearest' })
}

export function install() {
  layouts.eb = { side: drawToolsBox }
  layouts.classic = { side: drawMenu }
  frame.draw = drawFrame
  saveStateChanged.push(renderSoon)
  drawnSteps.push(showNewScreen, () => shown?.after?.(), countSoon)
}
