import { action, onClick } from '../../core/ui/actions'
import { picture } from '../../core/ui/icons'
import { S } from '../../core/ui/state'
import { type Html, html } from '../../core/values/html'
import { go, type Head, lHeadOf, lHeads } from '../../shell/menu/menu.view'
import { drawEntry } from '../../shell/window.view'

// The menus at the side of the screens.

declare module '../../core/ui/state' {
  interface ScreenState {
    /** The head that was opened in the side menu, besides that of the screen. Empty once it is closed again. */
    lzOpen?: string
  }
}

const isCurrent = ({ key }: Head) => key === lHeadOf(S.view)

/** One that belongs to the open screen is marked. */
const marked = (head: Head) => isCurrent(head) && html`aria-current="true"`

/** Everything in sight, under its heads. */
export const drawSections = () => html`
  <nav class="toolsbox" id="nav" aria-label="Screens">
    ${lHeads().map(({ title, entries }) => html`<h2 class="group">${title}</h2>${entries.map(drawEntry)}`)}
  </nav>`

/** Opens a head, or closes it. One with a single screen leads there. */
const headOpen = action('headOpen', {}, (key: string) => {
  S.lzOpen = (S.lzOpen ?? lHeadOf(S.view)) === key ? '' : key
  const [only, more] = lHeads().find(head => head.key === key)?.entries ?? []
  if (only && !more) go(only.k)
})

function drawFolded(head: Head) {
  const { key, title, ic, entries } = head
  const isOpen = isCurrent(head) || S.lzOpen === key
  const folds = entries.length > 1
  return html`
    <button class="entry" ${marked(head)} ${folds && html`aria-expanded="${String(isOpen)}"`} ${onClick(headOpen, key)}>
      ${picture(ic)}<span>${title}</span>${folds && html`<b class="push" aria-hidden="true">${isOpen ? '▾' : '▸'}</b>`}
    </button>
    ${folds && isOpen && html`<div class="within">${entries.map(drawEntry)}</div>`}`
}

/** Heads that open. */
export const drawFolding = () => html`
  <nav class="toolsbox folding" id="nav" aria-label="Screens">${lHeads().map(drawFolded)}</nav>`

/** A head as a picture, which leads to its first screen. */
const drawFace = (head: Head) => html`
  <button class="btn quiet icon face" title="${head.title}" aria-label="${head.title}" ${marked(head)} ${onClick(go, head.entries[0]?.k ?? '')}>
    ${picture(head.ic)}
  </button>`

/** Pictures of the heads, and the screens of the current one beside them. */
export function drawDock() {
  const heads = lHeads()
  const open = heads.find(isCurrent) ?? heads[0]
  return html`
    <div class="dock">
      <nav class="rail" aria-label="Modules">${heads.map(drawFace)}</nav>
      <nav class="toolsbox" id="nav" aria-label="Screens"><h2>${open?.title}</h2>${open?.entries.map(drawEntry)}</nav>
    </div>`
}

/** The screens of a head, in sight while the pointer or the keys are at its button. */
export const drawFlyout = (button: Html, { title, entries }: Head) => html`
  <div class="flyout">${button}<div class="menu" role="group" aria-label="${title}"><b>${title}</b>${entries.map(drawEntry)}</div></div>`

/** Pictures of the heads only. */
export const drawRail = () => html`
  <nav class="rail" id="nav" aria-label="Screens">${lHeads().map(head => drawFlyout(drawFace(head), head))}</nav>`
