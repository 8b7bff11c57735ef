import { coAllowed } from '../core/access/access'
import { APP_NAME } from '../core/features'
import { type Html, html } from '../core/html'
import { ST } from '../core/store'
import { action, onChange, onClick, VALUE } from '../core/ui/actions'
import { toast } from '../core/ui/dialogs'
import { drawnSteps, frame } from '../core/ui/page'
import { F, openCompany, S, SET } from '../core/ui/state'
import {
  type Act,
  go,
  mayEdit,
  menu,
  type NavEntry,
  navEntry,
  type ScreenView,
  screenChanged,
  VIEWS,
  viewMod,
} from './menu.view'

export const switchCo = action('switchCo', {}, (id: string) => {
  openCompany(id)
  toast(`Opened ${SET().name}`, 'ok')
})

const LOGO = html`
  <svg viewBox="0 0 24 24" aria-hidden="true">
    <rect width="24" height="24" rx="6" fill="#0f766e"/>
    <path d="M15.8 15.8 19 19M17.5 11.5a6 6 0 1 1-12 0 6 6 0 0 1 12 0Z" fill="none" stroke="#fff" stroke-width="2.6" stroke-linecap="round"/>
  </svg>`

export const brand = () => html`<div class="brand">${LOGO} ${APP_NAME}</div>`

const drawEntry = ({ k, n, ic, c, count }: NavEntry) => {
  const waiting = count?.() ?? 0
  return html`
    <button class="entry" style="--c: ${c}" ${k === viewMod(S.view) && html`aria-current="page"`} ${onClick(go, k)}>
      <i>${ic}</i>${n}${waiting > 0 && html`<span class="count">${waiting}</span>`}
    </button>`
}

/** What stands at the foot of the side panel, in module order: who is signed in, for one. */
export const sideFoot: (() => Html | false)[] = []

const drawSide = () => html`
  <aside class="side">
    ${brand()}
    <div class="company">
      <select id="wsSel" aria-label="Company workspace" ${onChange(switchCo, VALUE)}>
        ${ST.meta.companies
          .filter(({ id }) => coAllowed(id))
          .map(({ id, name }) => html`<option value="${id}" ${id === ST.meta.current && 'selected'}>${name}</option>`)}
      </select>
    </div>
    <nav class="toolsbox" id="nav">
      ${menu().map(({ sec, entries }) => html`<h2 class="sec">${sec}</h2>${entries.map(drawEntry)}`)}
    </nav>
    ${sideFoot.map(draw => draw())}
  </aside>`

const drawAct = ({ label, on, look, title }: Act) =>
  html`<button class="btn ${look}" title="${title}" ${on}>${label}</button>`

/** A screen that fails leaves the menu and all others in use. */
function currentScreen(): ScreenView {
  try {
    return VIEWS[S.view]?.() ?? { html: html`` }
  } catch (error) {
    console.error(error)
    return {
      html: html`<section class="card"><div class="empty"><p>This screen can't be shown: ${String(error)}</p></div></section>`,
    }
  }
}

let shown: ScreenView | undefined

function drawMain(): Html {
  const key = viewMod(S.view)
  const entry = navEntry(key)
  shown = currentScreen()
  const { title = entry?.n, sub = entry?.sub, acts = [], html: body, fill } = shown
  return html`
    <main class="main${F('login') && !mayEdit(key) && ' ro'}" id="main" tabindex="-1">
      <header class="band">
        <div><h1>${title}</h1><p class="muted small">${sub}</p></div>
        <div class="acts">${acts.map(drawAct)}</div>
      </header>
      <div class="body${fill && ' fill'}" id="screen-${S.view}">${body}</div>
    </main>`
}

/** Nothing but a card: before the data is there, or somebody has signed in. */
const drawGate = (card: Html) => html`<aside class="side"></aside><main class="main gate" id="main">${card}</main>`

export function install() {
  frame.draw = card => {
    const color = card ? undefined : navEntry(viewMod(S.view))?.c
    document.body.style.setProperty('--mod', color ?? '#0f766e')
    return card ? drawGate(card) : html`${drawSide()}${drawMain()}`
  }
  drawnSteps.push(() => shown?.after?.())
  screenChanged.push(() => document.querySelector('#main')?.scrollTo(0, 0))
}
