import { learn, speak } from '../language/language'
import { runEach } from '../records/lists'
import { renderSoon } from './page'
import { forgetShown } from './redraw'

/** What belongs to this computer instead of the data: how the screens look, and where the user was. */
export interface UiPrefs {
  mode?: 'light' | 'dark' | 'auto'
  /** The menu key of the first screen. */
  start?: string
  /** Screens opened last, newest first. */
  recent?: string[]
  rdocs?: RecentDocRef[]
  fav?: string[]
  views?: SavedView[]
  /** The company whose getting-started list is hidden. */
  setupHidden?: string
  flat3d?: boolean
  motion?: boolean
  /** A key of `FONTS`. */
  font?: string
  layout?: string
  shell?: 'eb'
  lang?: 'en' | 'ar' | 'ur'
  theme?: 'simple' | 'clean' | 'vivid'
  /** Size in percent. */
  scale?: number
}

/** A document opened lately. What it says stays in the data: here, it would outlive it, and lie open beside an encrypted file. */
export interface RecentDocRef {
  id: string
  /** Id of its company. */
  co: string
}

/** A screen with its filters, under a name. */
export interface SavedView {
  n: string
  st: Record<string, unknown>
}

/** Something that this computer keeps under a name, in no data file. */
export function keptHere<Kept extends object>(name: string) {
  function read(): Partial<Kept> {
    try {
      return { ...JSON.parse(localStorage.getItem(name) ?? '{}') }
    } catch {
      return {}
    }
  }
  /** What other versions of the program keep there stays. */
  function set(change: (kept: Partial<Kept>) => void): Partial<Kept> {
    const kept = read()
    change(kept)
    try {
      localStorage.setItem(name, JSON.stringify(kept))
    } catch {
      // A browser that keeps nothing shows everything all the same.
    }
    return kept
  }
  return { read, set }
}

export const { read: UIP, set: UIPset } = keptHere<UiPrefs>('ql-ui')

const systemDark = globalThis.matchMedia?.('(prefers-color-scheme: dark)')
const systemCalm = globalThis.matchMedia?.('(prefers-reduced-motion: reduce)')

export const darkWanted = ({ mode } = UIP()) => mode === 'dark' || (mode === 'auto' && Boolean(systemDark?.matches))

export const motionOn = ({ motion = true } = UIP()) => motion

/** Without a graphics card, all that lies behind a dialog would be blurred again at every key. */
function hasGraphicsCard(): boolean {
  const drawn = document.createElement('canvas').getContext('webgl')
  const card = drawn?.getExtension('WEBGL_debug_renderer_info')
  const name = card ? String(drawn?.getParameter(card.UNMASKED_RENDERER_WEBGL)) : ''
  return name !== '' && !/swiftshader|llvmpipe|softpipe|software|basic render/i.test(name)
}

/** What screens can be written in. The first is the usual one, which the stylesheet names. */
export const FONTS: { key: string; label: string; stack?: string }[] = [
  { key: 'system', label: 'Standard (Segoe UI)' },
  {
    key: 'tahoma',
    label: 'Tahoma (Tools Box style)',
    stack: 'Tahoma, "Segoe UI", Verdana, Arial, sans-serif',
  },
  { key: 'arial', label: 'Arial', stack: 'Arial, "Helvetica Neue", Helvetica, sans-serif' },
  { key: 'verdana', label: 'Verdana (wide, easy to read)', stack: 'Verdana, Tahoma, Arial, sans-serif' },
  { key: 'calibri', label: 'Calibri', stack: 'Calibri, Carlito, "Segoe UI", Arial, sans-serif' },
  { key: 'georgia', label: 'Georgia (serif)', stack: 'Georgia, "Times New Roman", serif' },
]

export const fontOf = ({ font } = UIP()) => FONTS.find(({ key }) => key === font) ?? FONTS[0]

/** Shows the page as this computer's user likes it. */
export function applyUI() {
  const { theme = 'simple', scale = 100, flat3d, lang = 'en', ...prefs } = UIP()
  const { classList, style } = document.body
  classList.toggle('th-clean', theme !== 'vivid')
  classList.toggle('th-simple', theme === 'simple')
  classList.toggle('th-dark', darkWanted(prefs))
  classList.toggle('ql3d', !flat3d)
  classList.toggle('qlmo', motionOn(prefs) && !systemCalm?.matches)
  style.zoom = scale === 100 ? '' : String(scale / 100)
  document.documentElement.style.setProperty('--font-body', fontOf(prefs)?.stack ?? '')
  const spoken = speak(lang)
  document.documentElement.lang = spoken
  document.documentElement.dir = spoken === 'en' ? 'ltr' : 'rtl'
  forgetShown()
  // Another window may have chosen a language that this one doesn't know yet.
  if (spoken !== lang) learn(lang).then(isNew => isNew && runEach([applyUI, renderSoon]), console.error)
  // To ask takes a moment, and no dialog is open yet.
  globalThis.requestIdleCallback?.(() => classList.toggle('blurs', hasGraphicsCard()))
}

for (const system of [systemDark, systemCalm]) system?.addEventListener('change', applyUI)
