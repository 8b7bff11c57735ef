/*
 * Offers the choices that belong to the device instead of the company: size, theme, light or dark,
 * font, 3D look and start page. They all go through prefer, which merges the change into the
 * stored preferences and applies the result. The drawing functions read the preferences anew each
 * time, so a redraw shows the present choice. install adds three cards to the look tab and one
 * entry to the menu.
 */
import { action, onClick } from '../../core/ui/actions'
import { toast } from '../../core/ui/dialogs'
import { storedForm } from '../../core/ui/forms/form'
import { applyUI, FONTS, fontOf, UIP, UIPset, type UiPrefs } from '../../core/ui/prefs'
import { html } from '../../core/values/html'
import { mayOpen, menu, NAV, startScreen } from '../menu/menu.view'
import { MENU_ITEMS } from '../menu/menubar.view'
import { SET_CARDS } from '../settings.view'

// They belong to this computer, so whoever sits there may choose them.

function prefer(changes: Partial<UiPrefs>) {
  // Storing comes first because applyUI is given nothing and can't know of a change that is not
  // stored yet. Preferences that are not in changes keep their values.
  UIPset(prefs => Object.assign(prefs, changes))
  applyUI()
}

/**
 * The stored preferences are spread over the defaults, so a stored scale of 125 wins, while
 * somebody who never chose sees 100 and the simple theme.
 */
const shown = storedForm<UiPrefs>(
  'screen',
  [
    {
      key: 'scale',
      label: 'Text & button size',
      kind: 'number',
      options: () => [90, 100, 110, 125, 150].map(size => [String(size), `${size}%`] as const),
    },
    {
      key: 'theme',
      label: 'Theme',
      options: () => [
        ['simple', 'Simple (white, few colours)'],
        ['clean', 'Clean (coloured cards)'],
        ['vivid', 'Vivid (full colour)'],
      ],
    },
  ],
  () => ({ scale: 100, theme: 'simple', ...UIP() }),
  prefer,
)

const fontSet = action('fontSet', {}, (font: string) => {
  prefer({ font })
  // fontOf is asked after the change and therefore names the new font.
  toast(`Font: ${fontOf()?.label}`, 'ok')
})

export const setMode = action('setMode', {}, (mode: UiPrefs['mode']) => prefer({ mode }))

const ui3dToggle = action('ui3dToggle', {}, () => {
  // The flag says that 3D is off. While it has never been stored it counts as false, so the first
  // use turns the look flat.
  const flat3d = !UIP().flat3d
  prefer({ flat3d })
  toast(flat3d ? '3D look off – flat screen' : '3D look on', 'ok')
})

/** The dashboard is kept as an empty text. */
const asStart = (key: string) => (key === 'dash' ? '' : key)

/** The Documents list stands in no menu. */
const screens = () => [
  ...NAV.filter(({ k }) => k === 'ebdocs' && mayOpen(k)),
  ...menu().flatMap(({ entries }) => entries),
]

/**
 * Both the options and the present value go through asStart. If only one of them did, the
 * dashboard would not match its own option and would not show as selected.
 */
const start = storedForm<UiPrefs>(
  'start',
  [
    {
      key: 'start',
      label: 'Start page',
      options: () => screens().map(({ k, n }) => [asStart(k), n] as const),
    },
  ],
  () => ({ start: asStart(startScreen()) }),
  changes => {
    prefer(changes)
    toast('Saved', 'ok')
  },
)

const MODES = [
  ['light', 'Light'],
  ['dark', 'Dark'],
  ['auto', 'Same as this device'],
] as const

const drawScreen = () => html`
  <section class="topic mine" id="screenCard">
    <div><h2>Screen</h2><p class="muted">Saved on this computer only.</p></div>
    ${shown()}
  </section>`

function drawMode() {
  // Light is shown as pressed until a mode has been stored.
  const { mode = 'light' } = UIP()
  return html`
    <section class="topic mine" id="modeCard">
      <div><h2>Light or dark</h2><p class="muted">Saved on this device.</p></div>
      <div class="seg">
        ${MODES.map(([key, label]) => html`<button aria-pressed="${String(key === mode)}" ${onClick(setMode, key)}>${label}</button>`)}
      </div>
      ${start()}
    </section>`
}

function drawFonts() {
  // The buttons are compared with this by identity, so a button shows as pressed only if fontOf
  // returns the very entry of FONTS.
  const now = fontOf()
  return html`
    <section class="topic mine" id="fontCard">
      <div>
        <h2>Font</h2>
        <p class="muted">One font for every screen. Your choice is kept on this computer for you. Printed documents use the font of their layout.</p>
      </div>
      <div class="row">
        ${FONTS.map(
          font =>
            html`<button class="btn" style="font-family: ${font.stack}" aria-pressed="${String(font === now)}" ${onClick(fontSet, font.key)}>${font.label}</button>`,
        )}
      </div>
    </section>`
}

export function install() {
  MENU_ITEMS.push({ key: 'look3d', label: '3D look on / off', on: onClick(ui3dToggle) })
  for (const draw of [drawScreen, drawMode, drawFonts]) SET_CARDS.push({ tab: 'look', draw })
}
