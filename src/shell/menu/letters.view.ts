import { changeSettings } from '../../core/settings/changesettings'
import { firstSettings } from '../../core/settings/settings'
import { doClick, mayClick, onClick } from '../../core/ui/actions'
import { openDialogs } from '../../core/ui/dialogs'
import { storedForm } from '../../core/ui/forms/form'
import { CO, S, SET } from '../../core/ui/state'
import { type Html, html } from '../../core/values/html'
import { ebOn } from '../layout.view'
import { lockable, SET_CARDS } from '../settings.view'
import { SHORTCUTS } from './keys.view'
import { go, mayOpen } from './menu.view'

declare module '../../core/settings/settings' {
  interface Settings {
    /** The letters that do something together with Ctrl; an empty text means none. */
    ebKeys: Record<string, string>
  }
}
firstSettings({ ebKeys: {} })

/** Something that a letter does together with Ctrl, in the Tools Box. */
export interface LetterKey {
  code: string
  label: string
  /** Where the company chose none. */
  letter?: string
  /** `onClick(…)` */
  on: Html
  when?: () => boolean
}

const toScreen = (view: string, label: string, letter?: string): LetterKey => ({
  code: `@${view}`,
  label,
  letter,
  on: onClick(go, view),
  when: () => mayOpen(view),
})

export const LETTERS: LetterKey[] = [
  toScreen('cust', 'Customer List'),
  toScreen('supp', 'Supplier List', 'S'),
  toScreen('items', 'Item List', 'I'),
  toScreen('rep', 'Report', 'R'),
  toScreen('bin', 'Recycle Bin', 'B'),
  toScreen('ebdocs', 'Documents'),
]

export const ebKey = ({ code, letter = '' }: LetterKey): string => SET().ebKeys[code] ?? letter

/** K searches, whatever else a company may have chosen for it. */
const ALPHABET = [...'ABCDEFGHIJLMNOPQRSTUVWXYZ']
const keyFor = (letter: string) =>
  LETTERS.find(key => ebKey(key) === letter && mayClick(key.on) && key.when?.() !== false)

/** While a document is open, Ctrl+S saves it. */
const isFree = (target: Element) =>
  ebOn() && !openDialogs().length && S.view !== 'edit' && !target.closest('input, textarea, select, [contenteditable]')

/** One letter never does two things. */
function setLetter([code = '', letter = '']: readonly (string | undefined)[]) {
  const others = letter ? LETTERS.filter(key => ebKey(key) === letter).map(({ code }) => [code, '']) : []
  changeSettings(CO(), { ebKeys: { ...SET().ebKeys, ...Object.fromEntries(others), [code]: letter } })
}

let drawn: (() => Html) | undefined
/** Other modules have added theirs by the time it is drawn. */
const drawFields = () => {
  drawn ??= storedForm<Record<string, string>>(
    'ebKeys',
    LETTERS.map(({ code, label, when }) => ({
      key: code,
      label,
      when,
      options: () => [['', '(not set)'], ...ALPHABET.map(letter => [letter, letter] as const)],
    })),
    () => Object.fromEntries(LETTERS.map(key => [key.code, ebKey(key)])),
    changes => setLetter(Object.entries(changes).flat()),
  )
  return drawn()
}

const drawLetters = () => html`
  <section class="topic" id="letters">
    <div>
      <h2>Shortcut keys (Ctrl + letter)</h2>
      <p class="muted">They work on the lists (not while a document is open – Ctrl + S saves there – and not while you type in a box).</p>
    </div>
    ${lockable(drawFields())}
  </section>`

export function install() {
  SHORTCUTS.unshift(
    ...ALPHABET.map(letter => ({
      keys: `Ctrl+${letter}`,
      when: (target: Element) => isFree(target) && keyFor(letter) !== undefined,
      run: () => doClick(keyFor(letter)?.on ?? html``, ''),
    })),
  )
  SET_CARDS.push({ tab: 'look', draw: drawLetters })
}
