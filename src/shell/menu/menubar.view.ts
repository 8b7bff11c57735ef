import { mayAll } from '../../core/access/access'
import { isDesktop, type WindowLook } from '../../core/host'
import { action, mayClick, onClick } from '../../core/ui/actions'
import { openDialogs } from '../../core/ui/dialogs'
import { drawnSteps, gateCard, render } from '../../core/ui/page'
import { type Html, html, typed } from '../../core/values/html'
import { hasData } from '../boot.view'
import { ebOn } from '../layout.view'
import { topBars } from '../window.view'
import { go, mayOpen } from './menu.view'
import { MENU_BAR } from './order'

export interface MenuItem {
  /** Its place: `MENU_BAR` names it. */
  key: string
  label: string
  /** What it does: `onClick(…)`. Who may not do it doesn't see the item. */
  on: Html
  /** The keys that do the same. */
  keys?: string
  when?: () => boolean
  /** Also works before anybody signed in, and when the data can't be read. */
  always?: true
}

/** What stands in the menu bar, wherever the module comes. */
export const MENU_ITEMS: MenuItem[] = []

const reload = action('reload', { signedOut: true }, () => globalThis.desktop?.reload())
const quit = action('quit', { signedOut: true }, () => globalThis.desktop?.quit())
const look = action(
  'look',
  change =>
    change === 'developerTools' ? { admin: 'Only an Admin can open the developer tools' } : { signedOut: true },
  (change: WindowLook) => globalThis.desktop?.look(change),
)
const createShortcut = action('createShortcut', {}, () => globalThis.desktop?.createShortcut())
const installHere = action('installHere', {}, () => globalThis.desktop?.install())

/** What the user may choose now. */
export function usableItems(): MenuItem[] {
  const isIn = !gateCard()
  return MENU_ITEMS.filter(({ always, on, when }) => (always || isIn) && mayClick(on) && when?.() !== false)
}

const drawItem = ({ key, label, keys, on }: MenuItem) => html`
  <button id="menu-${key}" role="menuitem" ${on}>${label}${keys && html` <kbd>${typed(keys)}</kbd>`}</button>`

function drawMenu({ title, groups }: (typeof MENU_BAR)[number], at: number, items: readonly MenuItem[]) {
  const shown = groups
    .map(keys => keys.flatMap(key => items.find(item => item.key === key) ?? []))
    .filter(group => group.length)
  return (
    shown.length > 0 &&
    html`
      <button class="btn quiet" role="menuitem" aria-haspopup="menu" popovertarget="menu${at}">${title}</button>
      <div class="menu" id="menu${at}" role="menu" aria-label="${title}" popover>
        ${shown.map((group, part) => html`${part > 0 && html`<hr>`}${group.map(drawItem)}`)}
      </div>`
  )
}

export function drawMenuBar() {
  const items = usableItems()
  return html`<div class="menubar" id="menuBar" role="menubar">${MENU_BAR.map((menu, at) => drawMenu(menu, at, items))}</div>`
}

/** Whether the user asked for the menu bar with the Alt key. In the Tools Box layout it is there anyway. */
let asked = false
/** What had the keys before. */
let before: Element | null = null

const drawTopBar = () => asked && (!ebOn() || gateCard() !== undefined) && html`<div class="bar">${drawMenuBar()}</div>`

function show(wanted: boolean) {
  if (asked === wanted) return
  asked = wanted
  if (asked) before = document.activeElement
  render()
  const next = asked ? document.querySelector('#menuBar > button') : before
  if (next instanceof HTMLElement) next.focus({ preventScroll: true })
}

/** Alt leads to the menu bar and back when it is pressed alone: with others it means something else. */
function listenToAlt() {
  let alone = false
  const forget = () => {
    alone = false
  }
  addEventListener(
    'keydown',
    ({ key, ctrlKey, shiftKey, metaKey, repeat }) => {
      if (!repeat) alone = key === 'Alt' && !ctrlKey && !shiftKey && !metaKey
    },
    true,
  )
  for (const event of ['blur', 'pointerdown', 'wheel'])
    addEventListener(event, forget, { capture: true, passive: true })
  addEventListener('keyup', event => {
    if (event.key !== 'Alt' || !alone || openDialogs().length) return
    // Else the browser's own menu gets the keys.
    event.preventDefault()
    show(!asked)
  })
  addEventListener('keydown', ({ key }) => {
    if (key === 'Escape' && !document.querySelector('.menu:popover-open')) show(false)
  })
  // What was chosen is done by then.
  addEventListener('click', ({ target }) => {
    if (!(target instanceof Element && target.matches('#menuBar > button'))) show(false)
  })
}

/** An item that leads to a screen, once that is there and open to the user. */
const toScreen = (view: string, label: string, key = view): MenuItem => ({
  key,
  label,
  on: onClick(go, view),
  when: () => mayOpen(view),
})

function addDesktopItems() {
  MENU_ITEMS.push(
    { key: 'quit', label: 'Quit', on: onClick(quit), always: true },
    { key: 'reload', label: 'Reload', on: onClick(reload), keys: 'F5', always: true },
  )
  if (navigator.userAgent.includes('Windows'))
    MENU_ITEMS.push(
      { key: 'shortcut', label: 'Create Desktop shortcut', on: onClick(createShortcut) },
      { key: 'install', label: 'Install on this computer', on: onClick(installHere) },
    )
  const looks = [
    ['larger', 'Zoom in', 'Ctrl +'],
    ['smaller', 'Zoom out', 'Ctrl −'],
    ['actualSize', 'Actual size', 'Ctrl 0'],
    ['fullScreen', 'Toggle full screen', 'F11'],
  ] as const
  MENU_ITEMS.push(
    ...looks.map(([key, label, keys]) => ({ key, label, on: onClick(look, key), keys, always: true as const })),
    { key: 'developerTools', label: 'Toggle developer tools', on: onClick(look, 'developerTools') },
  )
}

let hasTools: boolean | undefined

/** The browser has other ways to its tools for developers, too: the program closes them to whoever isn't an Admin. */
function guardTools() {
  if (!hasData() || hasTools === mayAll()) return
  hasTools = mayAll()
  globalThis.desktop?.allowTools(hasTools)
}

export function install() {
  MENU_ITEMS.push(
    toScreen('cust', 'Address labels', 'addresses'),
    toScreen('sales', 'Sales Documents list'),
    toScreen('purch', 'Purchase Documents list'),
    toScreen('stock', 'Stock'),
    toScreen('mfg', 'Production'),
    toScreen('petty', 'Petty cash'),
    toScreen('books', 'Accounting'),
    toScreen('payroll', 'Payroll'),
  )
  topBars.push(drawTopBar)
  if (!isDesktop()) return
  addDesktopItems()
  drawnSteps.push(guardTools)
  listenToAlt()
}
