/*
 * Checks how preferences get from local storage to the page: what is read and written back, and
 * which classes, zoom and font applyUI makes of them.
 */
import { beforeEach, expect, test } from 'vitest'
import { applyUI, UIP, UIPset, type UiPrefs } from './prefs'

beforeEach(() => localStorage.clear())

test('a change keeps what it does not know; unreadable preferences count as none', () => {
  localStorage.setItem('ql-ui', '{"fav":["dash"],"newer":1}')
  UIPset(prefs => {
    prefs.scale = 125
  })
  expect(UIP()).toEqual({ fav: ['dash'], newer: 1, scale: 125 })
  // The first can't be parsed, and the other two parse to values without keys to copy. Each leaves
  // an empty start, which the change then fills.
  for (const text of ['{', 'null', '5']) {
    localStorage.setItem('ql-ui', text)
    UIPset(prefs => {
      prefs.mode = 'dark'
    })
    expect(localStorage.getItem('ql-ui')).toBe('{"mode":"dark"}')
  }
})

test.each<[UiPrefs, string, string]>([
  [{}, 'th-clean th-simple ql3d qlmo', ''],
  [{ theme: 'clean', scale: 125 }, 'th-clean ql3d qlmo', '1.25'],
  [{ theme: 'vivid', flat3d: true, motion: false, scale: 100 }, '', ''],
  [{ mode: 'dark' }, 'th-clean th-simple th-dark ql3d qlmo', ''],
])('looks: %o', (prefs, classes, zoom) => {
  localStorage.setItem('ql-ui', JSON.stringify(prefs))
  // Leftovers of an earlier look: applyUI has to take classes away as well as add them.
  document.body.className = 'th-simple th-dark'
  applyUI()
  expect([...document.body.classList].sort()).toEqual(classes.split(' ').filter(Boolean).sort())
  expect(document.body.style.zoom ?? '').toBe(zoom)
})

test('a font holds on the whole page, and one that is not known is the usual one', () => {
  const { style } = document.documentElement
  // The unknown font follows a known one, so the empty value shows that Georgia was removed again.
  const shown = ['georgia', 'gone'].map(font => {
    localStorage.setItem('ql-ui', JSON.stringify({ font }))
    applyUI()
    return style.getPropertyValue('--font-body')
  })
  expect(shown).toEqual(['Georgia, "Times New Roman", serif', ''])
})
