/*
 * Gives the desktop app a menu bar with File and View that stays hidden until Alt is pressed
 * alone. `install` fills the two lists and adds the listeners; `show` is the one place that opens
 * or closes the bar, draws the page again and moves the focus. Alt, Escape and clicks all go
 * through it. In a browser nothing is set up.
 */
import { isDesktop, type WindowLook } from '../core/host'
import { type Html, html } from '../core/html'
import { action, mayClick, onClick } from '../core/ui/actions'
import { openDialogs } from '../core/ui/dialogs'
import { gateCard, render } from '../core/ui/page'
import { bkMirror, bkNow, restoreFile } from './data/copies.view'
import { openFolder } from './data/datafolder.view'
import { topBars } from './window.view'

export interface MenuItem {
  key: string
  label: string
  /** What it does: `onClick(…)`. */
  on: Html
  /** The keys that do the same. */
  keys?: string
  /** Stands apart from those above it. */
  apart?: true
  /** Also works before anybody signed in, and when the data can't be read. */
  always?: true
}

/**
 * Empty until `install` runs on the desktop. The order of the entries is the order on screen.
 */
export const FILE_MENU: MenuItem[] = []
export const VIEW_MENU: MenuItem[] = []

const reload = action('reload', { signedOut: true }, () => globalThis.desktop?.reload())
const quit = action('quit', { signedOut: true }, () => globalThis.desktop?.quit())
const look = action('look', { signedOut: true }, (change: WindowLook) => globalThis.desktop?.look(change))
const createShortcut = action('createShortcut', {}, () => globalThis.desktop?.createShortcut())
const installHere = action('installHere', {}, () => globalThis.desktop?.install())

function drawMenu(name: string, items: MenuItem[]) {
  // While a gate card covers the page, only items marked `always` can be used. The others are
  // still drawn, but disabled, and the first usable one gets the focus when the menu opens.
  const usable = items.filter(({ always, on }) => (always || !gateCard()) && mayClick(on))
  const drawItem = (item: MenuItem) => html`
    ${item.apart && html`<hr>`}
    <button id="menu-${item.key}" role="menuitem" ${item === usable[0] && 'autofocus'} ${!usable.includes(item) && 'disabled'} ${item.on}>
      ${item.label}${item.keys && html` <kbd>${item.keys}</kbd>`}
    </button>`
  return html`
    <button role="menuitem" aria-haspopup="menu" popovertarget="menu${name}">${name}</button>
    <div class="menu" id="menu${name}" role="menu" aria-label="${name}" popover>${items.map(drawItem)}</div>`
}

let shown = false
/** What had the keys before. */
let before: Element | null = null

const drawBar = () =>
  shown &&
  html`<div class="bar menubar topbar" id="fileMenu" role="menubar">${drawMenu('File', FILE_MENU)}${drawMenu('View', VIEW_MENU)}</div>`

const bar = () => document.querySelector<HTMLElement>('#fileMenu')

function show(wanted: boolean) {
  // Clicks and Escape call this with `false` all the time. Without this line they would draw the
  // page again and pull the focus back to an old element.
  if (shown === wanted) return
  shown = wanted
  // Must be noted before `render`, as the focus moves to the bar afterwards.
  if (shown) before = document.activeElement
  render()
  // Looked up only after `render`, because the bar isn't in the page while hidden. Closing gives
  // the focus back to where it was.
  const next = shown ? bar()?.querySelector('button') : before
  if (next instanceof HTMLElement) next.focus({ preventScroll: true })
}

/** Alt opens and closes the menu when it is pressed alone: with others it means something else. */
function listenToAlt() {
  let alone = false
  const forget = () => {
    alone = false
  }
  addEventListener(
    'keydown',
    ({ key, ctrlKey, shiftKey, metaKey, repeat }) => {
      // A held key repeats and is skipped. Alt followed by F sets this to true and then to false,
      // so letting go of Alt does nothing.
      if (!repeat) alone = key === 'Alt' && !ctrlKey && !shiftKey && !metaKey
    },
    true,
  )
  // Alt with a click or the wheel is a gesture of its own, and after a change of window the
  // release of the key may never arrive here.
  for (const event of ['blur', 'pointerdown', 'wheel'])
    addEventListener(event, forget, { capture: true, passive: true })
  addEventListener('keyup', event => {
    // With a dialog open the bar stays as it is, so the focus isn't taken out of the dialog.
    if (event.key !== 'Alt' || !alone || openDialogs().length) return
    // Else the browser's own menu gets the keys.
    event.preventDefault()
    show(!shown)
  })
}

export function install() {
  if (!isDesktop()) return
  FILE_MENU.push(
    { key: 'folder', label: 'Open data folder', on: onClick(openFolder) },
    { key: 'backup', label: 'Make a backup now', on: onClick(bkNow) },
    { key: 'restore', label: 'Restore a backup…', on: onClick(restoreFile) },
    { key: 'mirror', label: 'Second backup folder (USB / cloud drive)…', on: onClick(bkMirror) },
  )
  if (navigator.userAgent.includes('Windows'))
    FILE_MENU.push(
      { key: 'shortcut', label: 'Create Desktop shortcut', on: onClick(createShortcut) },
      { key: 'install', label: 'Install on this computer', on: onClick(installHere) },
    )
  // Added after the items that only Windows gets, so that it stays last.
  FILE_MENU.push({ key: 'quit', label: 'Quit', on: onClick(quit), apart: true, always: true })
  // The first entry in a row is both the item's key and the change that `look` passes to the host.
  const looks = [
    ['larger', 'Zoom in', 'Ctrl +'],
    ['smaller', 'Zoom out', 'Ctrl −'],
    ['actualSize', 'Actual size', 'Ctrl 0'],
    ['fullScreen', 'Toggle full screen', 'F11'],
    ['developerTools', 'Toggle developer tools', undefined],
  ] as const
  VIEW_MENU.push(
    { key: 'reload', label: 'Reload', on: onClick(reload), keys: 'Ctrl R', always: true },
    ...looks.map(([key, label, keys]) => ({ key, label, on: onClick(look, key), keys, always: true as const })),
  )
  topBars.push(drawBar)
  listenToAlt()
  addEventListener('keydown', ({ key }) => {
    // While one of the menus is open, Escape is left to that menu; the bar goes with the next
    // press.
    if (key === 'Escape' && !document.querySelector('.menu:popover-open')) show(false)
  })
  // What was chosen is done by then.
  addEventListener('click', ({ target }) => {
    // Only File and View themselves keep the bar open: they are direct children of it, while the
    // items lie one level deeper and so close it after their click.
    if (!(target instanceof Element && target.matches('#fileMenu > button'))) show(false)
  })
}
