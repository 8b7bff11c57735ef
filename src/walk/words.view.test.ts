import { expect, test } from 'vitest'
import { changeSettings } from '../core/settings/changesettings'
import { CO, SET } from '../core/ui/state'
import { eachScreen } from './screens.view'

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
  function read() {
    // A button may have opened the demo.
    if (SET().country !== 'IN') return
    for (const text of texts()) if (FOREIGN.test(text) && !KNOWN.test(text.trim())) found.add(text.trim())
  }
  await eachScreen(read, () => changeSettings(CO(), { country: 'IN' }))
  expect([...found]).toEqual([])
})
