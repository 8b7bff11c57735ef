import { beforeAll, vi } from 'vitest'
import { signInAs } from '../core/access/access'
import { newUser } from '../core/access/users'
import type { Company } from '../core/company'
import { freshState } from '../core/sample/sample'
import { chooseMeta, openStore } from '../core/store'
import { closeAllModals } from '../core/ui/dialogs'
import { htmlFile } from '../core/ui/output/htmlfile'
import { htmlToPDF } from '../core/ui/output/pdf'
import { pagesOf, printHTML } from '../core/ui/output/print'
import { listen, render } from '../core/ui/page'
import { CO, forgetScreen, S } from '../core/ui/state'
import type { Html } from '../core/values/html'
import { install } from '../modules'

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

/** What an element calls, as it stands in the page. */
export const callOf = (element: Element, event = 'click') => element.getAttribute(`data-on${event}`) ?? ''

/** The action that it calls. */
export const actionOf = (element: Element, event = 'click'): string => JSON.parse(callOf(element, event))[0]
