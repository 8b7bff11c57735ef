/*
 * Draws the bars above the screens for the different layouts. Each function gives a list with one
 * piece of markup for each bar; drawRoleBar() has two. Links come from ways, which openWays()
 * reduces to those that can be offered. The launchpad's bar shares S.lpSpace with its home page:
 * lpGo sets it, and the bar marks the head that is current.
 */
import { goToBooks } from '../../books/accounting/books.view'
import { action, onClick } from '../../core/ui/actions'
import { S, SET } from '../../core/ui/state'
import { windowWidth } from '../../core/ui/width'
import { html, typed } from '../../core/values/html'
import { newDocPick } from '../../documents/lists/documents.view'
import { go, lHeadOf, lHeads, navEntry, viewMod } from '../../shell/menu/menu.view'
import { drawSearchBox } from '../../shell/menu/search.view'
import { drawFlyout } from './sides.view'
import { openWays, toScreen, toWrite, type Way } from './ways.view'

// The bars above the screens.

declare module '../../core/ui/state' {
  interface ScreenState {
    /** The head whose screens the launchpad shows; its own page when there is none. */
    lpSpace?: string
  }
}

const drawLink = ({ label, on }: Pick<Way, 'label' | 'on'>, isCurrent = false) =>
  html`<button class="btn quiet" ${isCurrent && html`aria-current="true"`} ${on}>${label}</button>`

/**
 * The keys are only named here. Escape, K and G are bound in gateway.view and F1 in help.view, so
 * both places must change together.
 */
export const drawGatewayBar = () => [
  html`
  ${drawLink({ label: '◀ Gateway (Esc)', on: onClick(go, 'dash') })}
  <b class="co" dir="auto">${typed(SET().name)}</b>
  <span class="push muted small">K: Company · G: Go to (Ctrl+K) · F1: Help</span>`,
]

export function drawRoleBar() {
  // The home head gets no menu, since the company's button in front already leads to the
  // dashboard.
  const menus = lHeads().filter(({ key }) => key !== 'home')
  const begun = openWays([toWrite('TI', '', 'Invoice'), toWrite('PB', '', 'Bill'), toScreen('pay', '', 'Payment')])
  const links = openWays([
    toScreen('cust', '', 'Customers'),
    toScreen('supp', '', 'Suppliers'),
    toScreen('items', '', 'Items'),
    toScreen('acc', '', 'Bank accounts'),
    { of: 'books', ic: '', label: 'Chart of accounts', on: onClick(goToBooks, 'coa') },
  ])
  // Below 1200 pixels the search box goes without its hint, which leaves room for the menus. "+
  // New:" is drawn only if at least one document can be begun.
  return [
    html`
    <button class="btn quiet co" title="${typed(SET().name)}" ${onClick(go, 'dash')}><span dir="auto">${typed(SET().name || 'Quarlo')}</span></button>
    ${menus.map(head =>
      drawFlyout(
        html`<button class="btn quiet" aria-haspopup="true" ${head.key === lHeadOf(S.view) && html`aria-current="true"`}>${head.title} ▾</button>`,
        head,
      ),
    )}
    ${drawSearchBox(windowWidth() < 1200 ? '' : 'Tell me what you want to do')}`,
    html`
      ${links.map(link => drawLink(link))}
      ${begun.length > 0 && html`<span class="push">+ New:</span>${begun.map(way => drawLink(way))}`}`,
  ]
}

/**
 * Both fields are set before go(), so they are in place when the home page is drawn.
 */
const lpGo = action('lpGo', { view: 'dash' }, (space: string) => {
  S.lpSpace = space
  S.dashClassic = false
  go('dash')
})

export function drawSpaces() {
  const isHome = S.view === 'dash'
  // The chosen space counts only on the home page. On another screen the head of that screen is
  // marked, whatever was chosen before.
  const current = isHome ? S.lpSpace || 'home' : lHeadOf(S.view)
  // The first two links lead to the same page, but only the second can be marked as current, and
  // only on the home page itself.
  return [
    html`
    ${drawLink({ label: 'Quarlo', on: onClick(lpGo, 'home') })}
    ${drawLink({ label: 'My home', on: onClick(lpGo, 'home') }, isHome && current === 'home')}
    ${lHeads()
      .filter(({ key }) => key !== 'home')
      .map(({ key, title }) => drawLink({ label: title, on: onClick(lpGo, key) }, current === key))}
    ${drawSearchBox('')}`,
  ]
}

/**
 * A view within a module shows the module's name; on the dashboard there is none to show.
 */
export const drawAppsBar = () => [
  html`
  <button class="btn quiet" title="All apps" ${onClick(go, 'dash')}>▦ Apps</button>
  ${S.view !== 'dash' && html`<b>${navEntry(viewMod(S.view))?.n}</b>`}
  ${drawSearchBox('')}`,
]

export const drawCommandBar = () => [
  html`
  ${drawSearchBox('Type anything – “invoice Ali”, “salary”, “new item” …')}
  <button class="btn" ${onClick(newDocPick, 'sales')}>+ New</button>`,
]
