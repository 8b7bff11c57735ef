/*
 * Presses Ctrl with a letter on the program's own screens and checks which screen or draft opens,
 * then how lists are sorted by the company's settings. Both tests change settings through actions,
 * as a user would, and start from a new store with the documents list drawn.
 */
import { beforeEach, expect, test } from 'vitest'
import { freshState } from '../../core/sample/sample'
import { openStore } from '../../core/store'
import { closeAllModals } from '../../core/ui/dialogs'
import { listen, render } from '../../core/ui/page'
import { S } from '../../core/ui/state'
import { run, texts } from '../../core/ui/testing'
import { install } from '../../modules'

install()
listen()

beforeEach(() => {
  closeAllModals()
  localStorage.clear()
  openStore(freshState())
  delete S.lists
  S.view = 'ebdocs'
  render()
})

/** Presses a letter with Ctrl. Answers the screen that is open then, and whether the browser may do something else. */
function press(letter: string, target: Element | null = document.body) {
  // Unless the event is cancelable, `preventDefault` does nothing and the answer would be true for
  // every key.
  const event = new KeyboardEvent('keydown', { key: letter, ctrlKey: true, bubbles: true, cancelable: true })
  const isLeft = target?.dispatchEvent(event)
  return [S.view, isLeft]
}

test('letters lead to lists and new documents, and each does one thing', async () => {
  expect(press('c')).toEqual(['ebdocs', true])
  // S leads to the suppliers by default, but not from inside a select.
  expect(press('s', document.querySelector('#ebdocs-type'))).toEqual(['ebdocs', true])
  expect(press('s')).toEqual(['supp', false])
  expect(press('b')).toEqual(['bin', false])
  await run('ebSet', 'look')
  await run('ebKeysSet', '@cust', 'C')
  expect(press('c')).toEqual(['cust', false])
  // Giving S to `TI` takes it from the supplier list, which shows "(not set)" below.
  await run('ebKeysSet', 'TI', 'S')
  press('s')
  await Promise.resolve()
  expect([S.view, S.draft?.type]).toEqual(['edit', 'TI'])
  await run('ebSet', 'look')
  expect(texts('#ebKeys-\\@supp [selected]')).toEqual(['(not set)'])
})

test('lists begin in the order that the company chose', async () => {
  const first = () => texts('tbody tr:first-child td:nth-child(2)')[0]
  const numbers = () => texts('tbody tr td:nth-child(2)')
  expect(texts('[aria-sort="descending"]')).toEqual(['Date'])
  await run('ebSortSet', 'docs sort', 'number')
  await run('ebSortSet', 'docs dir', '1')
  // `sort` compares the numbers as text, so the first row must hold the smallest text.
  expect([texts('[aria-sort="ascending"]'), first()]).toEqual([['Number'], numbers().sort()[0]])
  await run('ebSortSet', 'cust sort', 'name')
  await run('go', 'cust')
  expect(texts('[aria-sort="ascending"]')).toEqual(['Name'])
})
