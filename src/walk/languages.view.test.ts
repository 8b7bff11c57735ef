import { expect, test } from 'vitest'
import { learn, wordLists } from '../core/ui/language/language'
import { applyUI, UIPset } from '../core/ui/prefs'
import { eachScreen } from './screens.view'

test('every text that people read on a screen or in a dialog is there in their language', async () => {
  const missing = new Set<string>()
  const list = wordLists.get('ar')
  if (list) list.missed = text => /[a-z]{2}/.test(text) && missing.add(text)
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
