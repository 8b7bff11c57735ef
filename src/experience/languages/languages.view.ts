/*
 * Lets people choose the language of the screens, from a window in the menu or from a card in the
 * settings. Both draw the same buttons, which run langSet. install() registers how the words of
 * Arabic and Urdu are read; English needs no list.
 */
import { learn, wordLists } from '../../core/language/language'
import type { Words } from '../../core/language/words'
import { COUNTRIES } from '../../core/money/countries'
import { action, onClick } from '../../core/ui/actions'
import { cancelButton, finish, openModal, toast } from '../../core/ui/dialogs'
import { applyUI, UIP, UIPset } from '../../core/ui/prefs'
import { html, typed } from '../../core/values/html'
import { MENU_ITEMS } from '../../shell/menu/menubar.view'
import { SET_CARDS } from '../../shell/settings.view'

/** Each under its own name. */
const LANGS = [
  ['en', 'English'],
  ['ar', 'العربية'],
  ['ur', 'اردو'],
] as const

/** In the files, phrases stand under the part of the program that they belong to. Countries are known to the browser. */
function wordsOf(code: 'ar' | 'ur', subjects: Record<string, Words>): Words {
  // For a region that it has no name for, the browser gives the code back. Those are left out
  // below, so the country has no entry here instead of showing two letters.
  const names = new Intl.DisplayNames(code, { type: 'region' })
  const countries = COUNTRIES.filter(({ iso }) => names.of(iso) !== iso).map(({ iso, n }) => [n, names.of(iso)])
  // Later sources win: a phrase from the files replaces the browser's name for a country.
  return Object.assign({}, Object.fromEntries(countries), ...Object.values(subjects))
}

/**
 * A missing or unknown choice counts as English, the first in the list.
 */
const langNow = () => LANGS.find(([code]) => code === UIP().lang) ?? LANGS[0]

/**
 * The words are learned before the choice is stored and applied, or the screens would be drawn
 * without them. The toast comes last, so langNow() already names the new language.
 */
const langSet = action('langSet', { signedOut: true }, async (code: (typeof LANGS)[number][0]) => {
  // Whatever else is open stays, with all that was typed there.
  await finish(learn(code))
  UIPset(prefs => Object.assign(prefs, { lang: code }))
  applyUI()
  toast(langNow()[1], 'ok')
})

const drawNames = (look = '') =>
  LANGS.map(
    ([code, name]) =>
      html`<button class="${look}" lang="${code}" aria-pressed="${String(code === langNow()[0])}" ${onClick(langSet, code)}>${typed(name)}</button>`,
  )

const drawPicker = () => html`
  <div class="types">${drawNames('btn')}</div>
  <p class="note">Screens only, on this computer. Printed documents keep their own layout language. A native speaker should check the wording before customers use it.</p>`

const langPick = action('langPick', { signedOut: true }, () =>
  openModal('Language', drawPicker, { nofocus: true, footer: () => cancelButton('Close') }),
)

const drawCard = () => html`
  <section class="topic mine" id="langCard">
    <div><h2>Language</h2><p class="muted">Screens on this computer. Printed documents keep their own layout language.</p></div>
    <div class="seg">${drawNames()}</div>
  </section>`

export function install() {
  // The import stands inside `read`, so a file of words is loaded only when its language is asked
  // for.
  wordLists.set('ar', { language: 'ar', read: async () => wordsOf('ar', (await import('./ar.json')).default) })
  wordLists.set('ur', { language: 'ur', read: async () => wordsOf('ur', (await import('./ur.json')).default) })
  MENU_ITEMS.push({ key: 'language', label: 'Language / اللغة / زبان', on: onClick(langPick) })
  SET_CARDS.unshift({ tab: 'look', draw: drawCard })
}
