/*
 * Presses arrow keys on drawn tabs and checks which one is open and which has the focus. The
 * presses build on each other: `open` keeps the last tab shown, and `frame.draw` reads it at each
 * draw.
 */
import { expect, test } from 'vitest'
import { newCompany } from '../company'
import { openStore, storeWith } from '../store'
import { action } from './actions'
import { listenToArrows } from './arrows'
import { frame, listen, render } from './page'
import { drawTabs } from './tabs'

test('arrows open the tab on their side, in either direction of reading', () => {
  openStore(storeWith(newCompany({})))
  const tabs = ['a', 'b', 'c'].map(key => ({ key, title: key }))
  let open = 'b'
  const show = action('show', {}, (key: string) => {
    open = key
  })
  frame.draw = () => [drawTabs(tabs, open, show)]
  listen()
  listenToArrows()
  render()
  document.querySelector<HTMLElement>('[aria-selected="true"]')?.focus()
  const openWith = (key: string) => {
    document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
    return [open, document.activeElement?.textContent]
  }
  // From b to c, where a second press changes nothing because no tab follows, then back to b.
  expect([openWith('ArrowRight'), openWith('ArrowRight'), openWith('ArrowLeft')]).toEqual([
    ['c', 'c'],
    ['c', 'c'],
    ['b', 'b'],
  ])
  document.dir = 'rtl'
  expect(openWith('ArrowRight')).toEqual(['a', 'a'])
})
