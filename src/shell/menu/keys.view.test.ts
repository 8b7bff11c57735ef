/*
 * Sends key events to a small page of its own and checks what runs and whether the browser still
 * gets the key. The `tell` action and the two added shortcuts report to `heard`, so its calls show
 * what answered. Listeners are installed once; dialogs, gates and recorded calls are cleared
 * before each test. The last test replaces `frame.draw` for good, so tests that need `#field` have
 * to come before it.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { newCompany } from '../../core/company'
import { openStore, storeWith } from '../../core/store'
import { action, byKeys, onClick, onEnter, VALUE } from '../../core/ui/actions'
import { closeAllModals, openDialogs, openModal } from '../../core/ui/dialogs'
import { frame, gates, listen, render } from '../../core/ui/page'
import { html } from '../../core/values/html'
import * as keys from './keys.view'

openStore(storeWith(newCompany({})))
const heard = vi.fn()
/**
 * With `VALUE`, the text of the field arrives as `more`: "scanned " and "628" are heard as one.
 */
const tell = action('tell', { signedOut: true }, (what: string, more = '') => heard(what + more))

// A card from a gate takes the place of the whole page.
frame.draw = card => [card ?? html`<main id="main"><input id="field"><input type="search" id="seek"></main>`]
// Neither has a `when`, so both work only while no dialog is open.
keys.SHORTCUTS.push({ keys: 'Alt+D', run: () => heard('dashboard') }, { keys: '?', run: () => heard('keys') })
keys.install()
listen()

beforeEach(() => {
  closeAllModals()
  gates.length = 0
  heard.mockClear()
  render()
})

/** Answers whether the key is left to the browser. */
const press = (key: string, on = 'body', more: KeyboardEventInit = {}) =>
  document
    .querySelector(on)
    ?.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...more }))

/**
 * Two main buttons and one that deletes show which of them Enter picks; `#line` stands in
 * `.lines`, where Enter isn't for the dialog.
 */
function openDialog() {
  const body = () => html`
    <input id="name"><textarea id="note"></textarea><select id="choice"></select>
    <input id="scan" value="628" ${onEnter(tell, 'scanned ', VALUE)}>
    <table class="lines"><tr><td><input id="line"></td></tr></table>`
  const footer = () => html`
    <button class="btn pri" ${onClick(tell, 'preview')}></button><button class="btn pri" ${onClick(tell, 'save')}></button>
    <button class="btn del" ${onClick(tell, 'delete')}></button>`
  openModal('Item', body, { footer })
  render()
}

test('Enter presses the main button of a dialog, unless the field has an Enter of its own', () => {
  openDialog()
  const heardIn = (field: string, more?: KeyboardEventInit) => {
    heard.mockClear()
    press('Enter', `#${field}`, more)
    return heard.mock.calls.flat()
  }
  // The last `.btn.pri` of the footer counts, so it is save and not preview.
  expect(heardIn('name')).toEqual(['save'])
  expect(heardIn('scan')).toEqual(['scanned 628'])
  for (const field of ['note', 'choice', 'line']) expect(heardIn(field)).toEqual([])
  // Held down since it opened the dialog, or part of a word that an input method puts together.
  expect(heardIn('name', { repeat: true })).toEqual([])
  expect(heardIn('name', { isComposing: true })).toEqual([])
  // On a button, a held Enter would click again, so it is kept from the browser: `dispatchEvent`
  // answers false.
  expect(press('Enter', 'dialog .del', { repeat: true })).toBe(false)
})

test('Escape closes the dialog in front', () => {
  openDialog()
  openModal('Please confirm', () => html`Sure?`)
  press('Escape')
  expect(openDialogs().map(({ title }) => title)).toEqual(['Item'])
})

test('keys work by their place on every keyboard, and not behind a dialog', () => {
  // The place of the key stays `KeyD` while the letter it gives changes: Latin, Arabic, then a
  // capital.
  const alt = { altKey: true, code: 'KeyD' }
  press('d', 'body', alt)
  press('ي', 'body', alt)
  press('D', 'body', { ...alt, shiftKey: true })
  expect(heard).toHaveBeenCalledTimes(3)
  press('؟', 'body', { code: 'Slash', shiftKey: true })
  expect(heard).toHaveBeenLastCalledWith('keys')
  // AltGr types letters.
  press('d', 'body', { ...alt, ctrlKey: true })
  openDialog()
  press('d', 'body', alt)
  // Three calls for Alt+D and one for the question mark: neither AltGr nor the key pressed behind
  // the dialog added a fifth.
  expect(heard).toHaveBeenCalledTimes(4)
})

test('a slash leads to the search box, but can be typed', () => {
  // In a field a single character is typing, so it is left to the browser; elsewhere it moves the
  // focus and is prevented.
  expect(press('/', '#field')).toBe(true)
  expect(press('/')).toBe(false)
  expect(document.activeElement?.id).toBe('seek')
})

test('while a card stands before everything else, only its own keys work', () => {
  gates.push(() => html`<input id="password" ${onEnter(tell, 'login')}>`)
  render()
  press('d', 'body', { altKey: true, code: 'KeyD' })
  press('Enter', '#password')
  // An `onEnter` is asked before the check for a card, so the login is heard; Alt+D comes after
  // that check and is dropped.
  expect(heard.mock.calls).toEqual([['login']])
})

test('Ctrl+F goes to the search box; Ctrl+P and other keys press the button in front that tells them', () => {
  frame.draw = () => [
    html`
      <main id="main">
        <input type="search" id="seek"><button ${byKeys('Ctrl+P', 'All of it')} ${onClick(tell, 'print')}></button>
      </main>`,
  ]
  render()
  expect(press('f', 'body', { ctrlKey: true })).toBe(false)
  expect(document.activeElement?.id).toBe('seek')
  press('p', 'body', { ctrlKey: true })
  openModal('Invoice', () => html`<button ${byKeys('Alt+Y')} ${onClick(tell, 'yes')}></button>`)
  render()
  // No shortcut in the list names Alt+Y: it is found by the `data-keys` of the button in front.
  press('y', 'body', { altKey: true })
  // What lies behind isn't printed, and the browser doesn't print the window.
  expect(press('p', 'body', { ctrlKey: true })).toBe(false)
  // The second Ctrl+P found no button in the dialog, so "print" is heard once, though the key
  // counted as handled.
  expect(heard.mock.calls.flat()).toEqual(['print', 'yes'])
  expect(document.querySelector('#main button')?.getAttribute('title')).toBe('All of it (Ctrl+P)')
})
