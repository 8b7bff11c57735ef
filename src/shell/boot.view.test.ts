/*
 * Starts the whole program in a page and checks what it does with stored data: which copy it
 * opens, when it writes, and when it must keep its hands off. Each test first sets up its
 * surroundings, be it browser storage, a desktop host or an account, and then calls start().
 * Modules are read anew for each test, so a test that needs one imports it itself, and gets the
 * same instance as the program.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { DesktopBridge } from '../core/host'
import type { PageHost } from '../core/pagehost'

// The whole program takes a while to be read for the first time.
beforeAll(() => Promise.all([import('../modules'), import('./boot.view')]), 60_000)

beforeEach(() => {
  // Without this, state and hooks of one program would live on in the next.
  vi.resetModules()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})

afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
  // Must come after the globals are back: one test replaces localStorage with an object that has
  // no clear().
  localStorage.clear()
})

/** Starts the program like the page does. */
async function start() {
  const [{ install }, { boot }] = await Promise.all([import('../modules'), import('./boot.view')])
  // Modules register themselves first, since boot draws from what they registered.
  install()
  await boot()
}

const stored = (name: string) =>
  JSON.stringify({
    v: 3,
    meta: { v: 3, companies: [{ id: name, name }], current: name, users: [], audit: [] },
    cos: { [name]: { settings: { name } } },
  })

/** A host whose data file holds a text. */
const hostWith = (text: string, save: DesktopBridge['save'] = async () => true): Partial<DesktopBridge> => ({
  load: async () => text,
  dataPath: async () => '',
  leave: async () => {},
  save,
})

/**
 * Undefined while the page has no company to choose, as when the start was stopped.
 */
const openCompany = () => document.querySelector<HTMLSelectElement>('#wsSel')?.value

// Comes first: programs that other tests started would hear its clicks, too.
test('the user chooses between the account and changes that never got there', async () => {
  // Browser and account hold different companies, and the browser’s copy is marked as not sent
  // yet.
  localStorage.setItem('quarlo-erp', stored('Browser'))
  localStorage.setItem('quarlo-erp-t', '1')
  localStorage.setItem('quarlo-erp-unsent', '1')
  const account = JSON.parse(stored('Account'))
  const written: string[] = []
  const db = {
    get: async (path: string) => ({ exists: true, data: path.endsWith('/meta') ? account.meta : account.cos.Account }),
    list: async () => [],
    // Keeps the paths, so the test can tell whether anything was written to the account.
    set: async (path: string) => written.push(path),
    delete: async () => {},
  }
  vi.stubGlobal('pageHost', {
    use: async name => (name === 'db' ? db : { id: async () => 'amal' }) as never,
  } satisfies PageHost)
  await start()
  const button = (label: string) =>
    [...document.querySelectorAll('button')].find(({ textContent }) => textContent === label)
  // Closing the question answers nothing: it comes again.
  document.querySelector<HTMLElement>('[aria-label=Close]')?.click()
  await expect.poll(() => button('Use account data')).toBeTruthy()
  // Until there is an answer, the browser’s copy stays open and the account untouched.
  expect([openCompany(), written]).toEqual(['Browser', []])
  button('Use account data')?.click()
  await expect.poll(() => openCompany()).toBe('Account')
  // The account’s data must also replace the stored copy and clear its mark, or the question would
  // come again at the next start.
  await expect.poll(() => localStorage.getItem('quarlo-erp')).toContain('Account')
  await expect.poll(() => localStorage.getItem('quarlo-erp-unsent')).toBeNull()
})

test('the first start on a computer writes the data file, whatever else fails', async () => {
  const save = vi.fn<DesktopBridge['save']>(async () => true)
  vi.stubGlobal('desktop', hostWith('', save))
  const { storeLoaded } = await import('../core/saving/loading')
  // One failing hook must not keep the rest of the start from saving.
  storeLoaded.push(() => {
    throw new Error('no')
  })
  await start()
  const company = openCompany()
  expect(company).toBeTruthy()
  await expect.poll(() => save).toHaveBeenCalled()
  // A save hands over the numbers of all lines in their order, and the text of the new ones. At
  // the first save all are new, so together they give the whole file.
  const [numbers, news] = save.mock.calls[0] ?? []
  const lines = new Map(news)
  expect(JSON.parse(numbers?.map(number => lines.get(number)).join('') ?? '').meta.current).toBe(company)
})

test('a data file that can’t be read is left alone', async () => {
  const [save, chooseFolder] = [vi.fn(), vi.fn()]
  // The text breaks off in the middle, so it is no valid JSON.
  vi.stubGlobal('desktop', { ...hostWith('{"meta":', save), chooseFolder })
  await start()
  expect(document.body.textContent).toContain('Nothing was changed')
  // Nobody can sign in.
  await (await import('../core/ui/actions')).A.chooseFolder?.()
  expect(chooseFolder).toHaveBeenCalled()
  // Leaving the page and half a second of real time give a pending save its chance, and still none
  // may come.
  dispatchEvent(new Event('beforeunload'))
  await new Promise(wait => setTimeout(wait, 500))
  expect(save).not.toHaveBeenCalled()
})

test('while the date may be wrong, nothing makes or deletes itself, and the answer is remembered', async () => {
  const store = JSON.parse(stored('Amal'))
  // The last change lies 61 days back, far enough for the program to doubt the clock.
  store.meta.changedAt = Date.now() - 61 * 86_400_000
  const save = vi.fn<DesktopBridge['save']>(async () => true)
  vi.stubGlobal('desktop', hostWith(JSON.stringify(store), save))
  const [{ storeLoaded }, { JOBS }, { gateCard }, { A }] = await Promise.all([
    import('../core/saving/loading'),
    import('../core/jobs'),
    import('../core/ui/page'),
    import('../core/ui/actions'),
  ])
  const made = vi.fn()
  storeLoaded.push(made)
  JOBS.push({ key: 'made', every: 0, run: made })
  // Not awaited yet: the start goes on only after the question is answered, so waiting here would
  // hang.
  const started = start()
  await expect.poll(() => gateCard()?.text).toContain('Is the date right?')
  await new Promise(wait => setTimeout(wait, 1500))
  expect([made.mock.calls, save.mock.calls]).toEqual([[], []])
  await A.dateRight?.()
  await started
  // Once as a hook after loading and once as a job.
  await expect.poll(() => made.mock.calls.length).toBe(2)
  await expect.poll(() => save).toHaveBeenCalled()
})

test('what a newer version saved in this browser is neither changed nor taken for damaged', async () => {
  // Its version is above the 3 of the other data here, and its shape is different. The text must
  // stay the same to the letter.
  const newer = '{"v":4,"meta":{"v":4},"companies":{}}'
  localStorage.setItem('quarlo-erp', newer)
  localStorage.setItem('quarlo-erp-t', '1')
  await start()
  expect(document.body.textContent).toContain('saved by a newer version')
  expect(localStorage.getItem('quarlo-erp')).toBe(newer)
})

test('the program runs where the browser keeps nothing, and says so', async () => {
  // Browsers that block storage throw this at each access, so reading fails as well as writing.
  const refuse = () => {
    throw new DOMException('denied', 'SecurityError')
  }
  vi.stubGlobal('localStorage', { getItem: refuse, setItem: refuse })
  vi.spyOn(navigator, 'locks', 'get').mockReturnValue({ request: async () => refuse() } as never)
  await start()
  expect(openCompany()).toBeTruthy()
  const { chooseMeta } = await import('../core/store')
  // Any change will do: it calls for a save, which can’t succeed here.
  chooseMeta({ login: false })
  await expect.poll(() => document.querySelector('#syncTxt')?.textContent).toContain('NOT SAVED')
  // A message in passing is soon gone: this stays until it is settled.
  await expect.poll(() => document.querySelector('#unsaved')?.textContent).toContain('could NOT be saved')
})

test('whoever leaves the page in the middle of typing is asked', async () => {
  vi.stubGlobal('desktop', hostWith(stored('Amal')))
  await start()
  // dispatchEvent gives false when a listener prevented the default, which is how a page asks the
  // browser to hold the user back.
  const asks = () => !dispatchEvent(new Event('beforeunload', { cancelable: true }))
  const [{ askText }, { render }] = await Promise.all([import('../core/ui/dialogs'), import('../core/ui/page')])
  askText('New group', 'Name')
  render()
  // An open question without any input is nothing to lose, even after the page was drawn again.
  expect(asks()).toBe(false)
  // It has to bubble to reach listeners further up in the page.
  document.querySelector('#answer')?.dispatchEvent(new Event('input', { bubbles: true }))
  expect(asks()).toBe(true)
})
