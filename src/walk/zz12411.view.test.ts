/*
 * Walks the screens in Arabic and writes the texts reported as missed to the file named by OUT,
 * with view and dialog heading. It expects nothing of them.
 */
import { writeFileSync } from 'node:fs'
import { test } from 'vitest'
import { learn, wordLists } from '../core/ui/language/language'
import { applyUI, UIPset } from '../core/ui/prefs'
import { S } from '../core/ui/state'
import { eachScreen } from './screens.view'
test('x', async () => {
  const missing: string[] = []
  const list = wordLists.get('ar')
  // Two small Latin letters in a row are needed: 'Save' is noted, 'AED' isn't.
  if (list) list.missed = text => /[a-z]{2}/.test(text) && missing.push(S.view + '\t' + ([...document.querySelectorAll('dialog h1, dialog h2')].at(-1)?.textContent ?? '').trim() + '\t' + JSON.stringify(text))
  await learn('ar')
  UIPset(prefs => Object.assign(prefs, { lang: 'ar' }))
  applyUI()
  // Without V, `undefined` lets `eachScreen` fall back to all views.
  await eachScreen(() => {}, () => {}, process.env.V ? process.env.V.split(' ') : undefined)
  writeFileSync(process.env.OUT ?? '', missing.join('\n') + '\n')
})
