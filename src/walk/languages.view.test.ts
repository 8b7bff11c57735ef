import { expect, test } from 'vitest'
import { learn, wordLists } from '../core/language/language'
import { ST } from '../core/store'
import { applyUI, UIPset } from '../core/ui/prefs'
import { eachScreen } from './screens.view'

/** Of what is shown, these are no words: addresses, names of fields, and what stands in the records of the store. */
function isWritten(text: string): boolean {
  if (!/\s/.test(text) && /[/_:\d]|[a-z][A-Z]/.test(text)) return true
  const records = JSON.stringify(ST)
  return text.split(/ · |, /).every(part => records.includes(JSON.stringify(part).slice(1, -1)))
}

test('every text that people read on a screen or in a dialog is there in their language', async () => {
  const missing = new Set<string>()
  const list = wordLists.get('ar')
  if (list) list.missed = text => /[a-z]{2}/.test(text) && !isWritten(text) && missing.add(text)
  await learn('ar')
  UIPset(prefs => Object.assign(prefs, { lang: 'ar' }))
  applyUI()
  const options = new Set<string>()
  await eachScreen(() => {
    for (const { outerHTML } of document.querySelectorAll('option:not([value])')) options.add(outerHTML)
  })
  // What is chosen would be stored in the language.
  expect([...options]).toEqual([])
  expect([...missing]).toEqual([])
})
