import { beforeAll, expect, test, vi } from 'vitest'
import { signInAs } from '../core/access/access'
import { newUser } from '../core/access/users'
import type { Company } from '../core/company'
import { TABLES } from '../core/kinds/collections'
import { freshState } from '../core/sample/sample'
import { chooseMeta, openStore } from '../core/store'
import { A } from '../core/ui/actions'
import { closeAllModals } from '../core/ui/dialogs'
import { htmlFile } from '../core/ui/output/htmlfile'
import { htmlToPDF } from '../core/ui/output/pdf'
import { pagesOf, printHTML } from '../core/ui/output/print'
import { listen, render, trigger } from '../core/ui/page'
import { CO, forgetScreen, S } from '../core/ui/state'
import type { Html } from '../core/values/html'
import { install } from '../modules'
import { NAV, VIEWS, viewMod } from '../shell/menu/menu.view'
import { MENU } from '../shell/menu/order'

// These need a real page.
vi.mock('../core/ui/output/print', { spy: true })
vi.mock('../core/ui/output/pdf', { spy: true })
vi.mock('../core/ui/output/htmlfile', { spy: true })

/** The ways of a paper out of the program. */
export const ways = [printHTML, htmlToPDF, htmlFile].map(way => vi.mocked<(paper: Html) => unknown>(way as never))

/** What modules add to the sample company, so that their screens have something to show: `fleet.walk.ts` beside `fleet.ts`. */
const added = Object.values(
  import.meta.glob<(company: Company) => unknown>('../**/*.walk.ts', { eager: true, import: 'default' }),
)

install()

beforeAll(() => {
  // One row stands for all others.
  Object.assign(window, { innerHeight: 300 })
  listen()
  vi.mocked(printHTML).mockResolvedValue('browser')
  vi.mocked(pagesOf).mockResolvedValue([])
  vi.mocked(htmlToPDF).mockResolvedValue(undefined)
  vi.mocked(htmlFile).mockResolvedValue(new Blob())
})

/** A company in which every screen has something to show, with its Admin signed in. */
export function begin(view: string) {
  closeAllModals()
  openStore(freshState())
  chooseMeta({
    login: true,
    users: ['Admin', 'Sales', 'Viewer'].map((role, i) => ({ ...newUser(role), id: `u${i}`, name: role })),
  })
  signInAs('u0')
  for (const add of added) add(CO())
  forgetScreen([])
  S.view = view
  render()
}

/** All that the company holds, apart from the notes of who did what. */
export const books = () => Object.values({ ...CO(), audit: undefined })

const EVENTS = ['click', 'dblclick', 'change', 'input', 'enter', 'contextmenu', 'end']
const handlers = (event: string) => [...document.querySelectorAll(`[data-on${event}]`)]
const callOf = (element: Element, event: string) => element.getAttribute(`data-on${event}`) ?? ''

/** The action that an element calls. */
export const actionOf = (element: Element, event = 'click'): string => JSON.parse(callOf(element, event))[0]

function expectWhole(path: string) {
  for (const event of EVENTS)
    for (const element of handlers(event)) expect(A, `${path}: on ${event}`).toHaveProperty(actionOf(element, event))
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
    const button = handlers('click').find(element => callOf(element, 'click') === call)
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

  // The dashboard belongs to the other half, and so does what stands around every screen.
  if (half === 'others')
    beforeAll(() => {
      begin('dash')
      for (const element of handlers('click')) pressed.add(marked(callOf(element, 'click')))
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
      // Another screen of the menu is walked through on its own.
      const isElsewhere = S.view !== view && NAV.some(({ k }) => k === S.view)
      const calls = isElsewhere ? [] : handlers('click').map(element => callOf(element, 'click'))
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
