import axe from 'axe-core'
import { beforeAll, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { signInAs } from '../core/access/access'
import { TABLES } from '../core/kinds/collections'
import { A } from '../core/ui/actions'
import { trigger } from '../core/ui/page'
import { applyUI, UIPset } from '../core/ui/prefs'
import { S } from '../core/ui/state'
import { NAV, VIEWS, viewMod } from '../shell/menu/menu.view'
import { MENU } from '../shell/menu/order'
import { actionOf, begin, books, callOf } from './walk.view'
import '../core/ui/looks/base.css'
import '../core/ui/looks/themes.css'
import '../core/ui/looks/fonts.css'

const EVENTS = ['click', 'dblclick', 'change', 'input', 'enter', 'contextmenu', 'end']
const handlers = (event: string) => [...document.querySelectorAll(`[data-on${event}]`)]

function expectWhole(path: string) {
  for (const event of EVENTS)
    for (const element of handlers(event)) expect(A, `${path}: on ${event}`).toHaveProperty(actionOf(element, event))
}

/** Tells a screen or dialog from all others, whatever records it shows. */
const marksOf = (place: Element) => [...place.querySelectorAll('h1, h2, th, label, button')].map(textOf).join()
const textOf = ({ textContent }: Element) => textContent?.replace(/\d/g, '')

const read = new Set<string>()

/** What somebody can't read, or not hear. The dark look has other colours, and nothing else. */
async function flaws(): Promise<string[]> {
  const front = [...document.querySelectorAll('dialog')].at(-1) ?? document.documentElement
  const marks = marksOf(front)
  if (read.has(marks)) return []
  read.add(marks)
  const { classList } = document.body
  // The browser itself leads the keys to what scrolls.
  const light = await axe.run(front, { preload: false, rules: { 'scrollable-region-focusable': { enabled: false } } })
  classList.add('th-dark')
  const dark = await axe.run(front, { preload: false, runOnly: ['color-contrast'] })
  classList.remove('th-dark')
  return [...light.violations, ...dark.violations].flatMap(({ id, nodes }) => nodes.map(({ html }) => `${id}: ${html}`))
}

/** Fills in what is empty, so that the dialog in front can be saved. */
function fillIn() {
  const fields = [...document.querySelectorAll('dialog')].at(-1)?.querySelectorAll('[data-oninput]:not([role])') ?? []
  for (const field of fields as NodeListOf<HTMLInputElement>)
    if (/^[0.]*$/.test(field.value)) {
      field.value = '7'
      trigger('input', field)
    }
}

/** What the walk has met. Each action is pressed once for each kind of records, wherever it comes first. */
const pressed = new Set<string>()
const marked = (call: string) => {
  const [key, of] = JSON.parse(call)
  // Each tab has buttons of its own.
  if (key === 'setTab' || key === 'showList') return call
  // Lists are searched and sorted alike.
  return TABLES.includes(of) && !key.startsWith('list') ? `${key} ${of}` : key
}

/** Presses the buttons on the way to a dialog, the last one as somebody else. Answers whether that changed the books. */
async function goTo(view: string, path: string[], user = 'u0') {
  begin(view)
  let before = books()
  for (const [at, call] of path.entries()) {
    const isLast = at === path.length - 1
    if (isLast) fillIn()
    const button = handlers('click').find(element => callOf(element) === call)
    before = books()
    if (isLast) signInAs(user)
    if (button) trigger('click', button)
    await new Promise(later => setTimeout(later))
  }
  return books().some((list, at) => list !== before[at])
}

/** The screens under the first head of the menu, and those that belong to them: about a half of all. */
const isWork = (view: string) => MENU[0]?.keys.includes(viewMod(view)) === true

/**
 * Walks through a half of the screens, and through all dialogs that they lead to, so that both can run side by side.
 * `met` names some of what lies far from the beginning.
 */
export function walkThrough(half: 'work' | 'others', met: string[]) {
  const views = Object.keys(VIEWS).filter(view => isWork(view) === (half === 'work'))

  beforeAll(async () => {
    // What the Tools Box has around its screens belongs to the first half.
    UIPset(prefs => Object.assign(prefs, { layout: half === 'work' ? 'eb' : 'qlcc' }))
    await page.viewport(1440, 900)
    applyUI()
  })

  // The dashboard belongs to the other half, and so does what stands around every screen.
  if (half === 'others')
    beforeAll(() => {
      begin('dash')
      for (const element of handlers('click')) pressed.add(marked(callOf(element)))
    })

  test.each(views)('%s and its dialogs can be drawn, and their buttons do what they say', async view => {
    const failed = vi.spyOn(console, 'error').mockReset()
    const paths: string[][] = [[]]
    // Grows on the way: the shortest way to each button comes first.
    for (const path of paths) {
      const isChanged = await goTo(view, path)
      const name = [view, ...path].join(' > ')
      expectWhole(name)
      expect(failed.mock.calls, name).toEqual([])
      expect(await flaws(), name).toEqual([])
      // Another screen of the menu is walked through on its own.
      const isElsewhere = S.view !== view && NAV.some(({ k }) => k === S.view)
      const calls = isElsewhere ? [] : handlers('click').map(element => callOf(element))
      if (isChanged) expect(await goTo(view, path, 'u2'), `${name}, by somebody who may only look`).toBe(false)
      for (const call of calls) {
        if (pressed.has(marked(call))) continue
        pressed.add(marked(call))
        paths.push([...path, call])
      }
    }
  })

  test('the way led everywhere', () => {
    expect([...pressed]).toEqual(expect.arrayContaining(met))
  })
}
