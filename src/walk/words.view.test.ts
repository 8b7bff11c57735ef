import { expect, test } from 'vitest'
import { changeSettings } from '../core/settings/changesettings'
import { closeAllModals } from '../core/ui/dialogs'
import { render, trigger } from '../core/ui/page'
import { CO, SET } from '../core/ui/state'
import { VIEWS } from '../shell/menu/menu.view'
import { begin } from './walk.view'

const FOREIGN = /\b(VAT|UAE|TRN|FTA|MOHRE|GCC|Emirates ID|[Ee]mirate)\b/

/**
 * Names of what was made for the Emirates, where the demo company is, too; examples of several countries, and the word in
 * place of a missing one.
 */
const KNOWN = /\(UAE\)$|– UAE, AED, fictional|^UAE WPS|\((VAT|TRN), |GDPR|^TRN$/

/** Every text on the page, also those that only show under the pointer. */
function* texts(): Generator<string> {
  for (const element of document.querySelectorAll('body *')) {
    for (const name of ['title', 'placeholder']) yield element.getAttribute(name) ?? ''
    for (const { nodeType, textContent } of element.childNodes) if (nodeType === Node.TEXT_NODE) yield textContent ?? ''
  }
}

test('a company in India reads the words of its own country on all screens and in their dialogs', async () => {
  const found = new Set<string>()
  const pressed = new Set<string>()
  function open(view: string) {
    begin(view)
    changeSettings(CO(), { country: 'IN', features: { ...SET().features, peppol: false } })
    render()
  }
  function read() {
    // A button may have opened the demo.
    if (SET().country !== 'IN') return
    for (const text of texts()) if (FOREIGN.test(text) && !KNOWN.test(text.trim())) found.add(text.trim())
  }
  const buttons = () => [...document.querySelectorAll('#main button[data-onclick]:not([hidden])')]
  const callOf = (button: Element) => button.getAttribute('data-onclick') ?? ''
  for (const view of Object.keys(VIEWS)) {
    open(view)
    read()
    for (const [at, call] of buttons().map(callOf).entries()) {
      // The records of a list have the same buttons.
      const [key, tab] = JSON.parse(call)
      const name = /tab$|^showList$/i.test(key) ? call : `${key} ${tab === undefined}`
      if (pressed.has(name)) continue
      pressed.add(name)
      // Only what led elsewhere takes a new beginning.
      if (callOf(buttons()[at] ?? document.body) !== call) open(view)
      trigger('click', buttons()[at] as Element)
      await new Promise(later => setTimeout(later))
      read()
      closeAllModals()
      render()
    }
  }
  expect([...found]).toEqual([])
})
