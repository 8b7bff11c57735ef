/*
 * Checks in a real browser what dialogs do with focus, layers and the pointer, by means of genuine
 * clicks and keys. One page serves all the tests: a main area that is itself clickable, a search
 * field, and two ways to open the same long dialog. That dialog can put a question on top of
 * itself. Since the page is shared, each test has to end with no dialog left open.
 */
import { beforeAll, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { newCompany } from '../company'
import { openStore, storeWith } from '../store'
import { html } from '../values/html'
import { action, onClick } from './actions'
import { askConfirm, cancelButton, closeAllModals, openDialogs, openModal, toast } from './dialogs'
import { frame, listen, render } from './page'
import './looks/base.css'

const under = vi.fn()
const pressUnder = action('pressUnder', {}, under)
/**
 * A hundred paragraphs make the dialog longer than the window, without which the check of the
 * footer's place in the last test would prove nothing.
 */
const lines = Array.from({ length: 100 }, (_, i) => html`<p>${i}</p>`)
const edit = action('edit', {}, () =>
  openModal(
    'Item',
    () => html`<input type="checkbox"> <input id="name"> <button id="ask" ${onClick(ask)}>Delete</button>${lines}`,
    {
      footer: () => cancelButton(),
    },
  ),
)
/**
 * The dialog above names this action before it is defined. That works because its content is drawn
 * only when it is open, after the whole module has run.
 */
const ask = action('ask', {}, async () => {
  await askConfirm('Sure?')
})

const find = (selector: string) => document.querySelector(selector) as HTMLElement
const focused = () => document.activeElement?.id || document.activeElement?.textContent?.trim()

beforeAll(() => {
  openStore(storeWith(newCompany({})))
  frame.draw = () => [
    html`
    <main class="main" style="grid-column: 1 / -1" ${onClick(pressUnder)}>
      <input id="search"> <button id="open" ${onClick(edit)}>Open</button>
      <button id="more" popovertarget="menu">More</button>
      <div class="menu" id="menu" popover><button ${onClick(edit)}>Edit</button></div>
    </main>`,
  ]
  listen()
  render()
})

test('the cursor goes into the first field, and back where it was', async () => {
  await userEvent.click(find('#more'))
  await userEvent.click(find('#menu button'))
  expect(focused()).toBe('name')
  await userEvent.click(find('#ask'))
  // A question waits for a button that is pressed on purpose.
  expect(document.activeElement).toBe(find('dialog:last-of-type'))
  await userEvent.click(find('dialog:last-of-type footer .btn'))
  expect(focused()).toBe('ask')
  await userEvent.click(find('dialog footer .btn'))
  // The entry that was pressed stands inside the menu, yet the cursor returns to the button that
  // opens the menu.
  expect(focused()).toBe('more')
})

test('a double click opens one dialog', async () => {
  await userEvent.dblClick(find('#open'))
  expect(openDialogs()).toHaveLength(1)
  closeAllModals()
  render()
})

test('what is typed after a dialog goes on where it was', async () => {
  // The arrow leaves the cursor before the last letter, so the x typed later gives "drilxl". Had
  // only the field been focused again with the cursor at its end, it would be "drillx".
  await userEvent.type(find('#search'), 'drill{ArrowLeft}')
  edit()
  render()
  closeAllModals()
  render()
  await userEvent.keyboard('x')
  expect((find('#search') as HTMLInputElement).value).toBe('drilxl')
})

test('a press beside a dialog closes it, and nothing behind it is pressed', async () => {
  edit()
  render()
  // Presses counted in earlier tests must not enter the figures below.
  under.mockClear()
  const beside = () => userEvent.click(document.documentElement, { position: { x: 5, y: 300 } })
  await beside()
  expect([openDialogs().length, under.mock.calls.length]).toEqual([0, 0])
  await beside()
  expect(under).toHaveBeenCalledTimes(1)
})

test('messages lie in front of every dialog and can be pressed there; long dialogs keep their buttons in sight', async () => {
  // On a busy machine the message would be gone before it is pressed.
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  toast('Saved')
  // The message's timer stays with the fake clock, which is never moved on, so only a press can
  // remove the message.
  vi.useRealTimers()
  edit()
  // Not awaited, because it ends only with an answer, and the question has to stay open above the
  // first dialog.
  ask()
  render()
  const message = find('.toast')
  await userEvent.click(message)
  expect(message.isConnected).toBe(false)
  const { bottom } = find('dialog footer').getBoundingClientRect()
  expect(bottom).toBeLessThan(innerHeight)
  closeAllModals()
  render()
})
