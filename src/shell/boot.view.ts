import { firstCompany } from '../core/access/signin'
import { type DesktopBridge, isDesktop } from '../core/host'
import { runJobs } from '../core/jobs'
import { learn } from '../core/language/language'
import { normalize } from '../core/normalize'
import { workAhead, workUnseen } from '../core/records/ahead'
import { runEach } from '../core/records/lists'
import { freshState } from '../core/sample/sample'
import { watchUnsent } from '../core/saving/account'
import { connectCloud } from '../core/saving/account.view'
import { browserCopy, browserLoad, forgetAll } from '../core/saving/browser'
import { isDateOdd, watchDate } from '../core/saving/clock'
import { keepSaved, type Rest } from '../core/saving/cycle'
import { dataFile } from '../core/saving/desktop'
import { readStore, storeLoaded, upgradeV3 } from '../core/saving/loading'
import { saveMessages, setSync } from '../core/saving/state'
import { claimData } from '../core/saving/tab'
import { parseText } from '../core/saving/text'
import { QL_WEBDEMO } from '../core/saving/webdemo'
import { chooseMeta, openStore, ST, type Store } from '../core/store'
import { action, onClick } from '../core/ui/actions'
import { closeAllModals, openDialogs, toast } from '../core/ui/dialogs'
import { renewForms } from '../core/ui/forms/standing'
import { unfinished } from '../core/ui/forms/unfinished'
import { gates, isWorking, listen, render, renderSoon } from '../core/ui/page'
import { applyUI, UIP } from '../core/ui/prefs'
import { CO, companyOpened, forgetScreen, openCompany, S } from '../core/ui/state'
import { type Html, html } from '../core/values/html'
import { chooseFolder } from './data/datafolder.view'
import { dateIsRight } from './data/date.view'
import { startScreen } from './menu/menu.view'
import { brand } from './window.view'

const loadAgain = action('loadAgain', { signedOut: true }, () => location.reload())

const drawWait = () => html`
  <section class="card late"><div class="in stack">
    <h1>${brand()}</h1>
    <p class="loading" role="status">Loading your data…</p>
  </div></section>`

const drawReason = (head: string, text: string) => html`
  <section class="card"><div class="in stack">
    <h1>${brand()}</h1>
    <h2>${head}</h2>
    <p>${text}</p>
    <div class="row">
      <button class="btn pri" ${onClick(loadAgain)}>Try again</button>
      ${isDesktop() && html`<button class="btn" ${onClick(chooseFolder)}>Choose folder</button>`}
    </div>
  </div></section>`

const ONE_TAB = 'Go on there, or close that tab and load this one again. Two tabs would overwrite each other’s changes.'

/** Stands in place of everything until the data is there, or tells why it isn't. */
let card: Html | undefined

export const hasData = () => !card

/** Leaves the data alone, and tells the user why. */
function stop(head: string, text: string) {
  card = drawReason(head, text)
  setSync('err', 'Not loaded')
  render()
}

/** Saves what is left before the page goes. */
let rest: Rest = { now: () => true, soon: async () => {}, renew: async () => false, end: async () => {} }

/** Settles when every change is kept, and fails when it can't be. */
export const allSaved = () => rest.soon()

/** Forgets all that this browser keeps, and begins as in a new one. */
export async function beginAnew() {
  // A page that closes writes what it still has.
  await rest.end()
  card = drawWait()
  await forgetAll()
  location.reload()
}

/** What is being typed is work, too. */
const isTyping = () => !card && (openDialogs().some(({ touched }) => touched) || unfinished().length > 0)

/** How long the last save may keep a closing window, in ms. */
const LAST_SAVE = 15_000

let isLeaving = false

/** The program holds its window until everything is kept, or the user gives it up. */
async function leave(desktop: DesktopBridge) {
  // Whoever closes it twice is asked once.
  if (isLeaving) return
  isLeaving = true
  const late = new Promise<never>((_, fail) =>
    setTimeout(fail, LAST_SAVE, new Error('Your last changes are still being saved')),
  )
  const problem = await Promise.race([rest.soon(), late]).then(
    () => '',
    error => `${error.message}.`,
  )
  await desktop.leave(problem || (isTyping() ? 'What you are typing isn’t saved yet.' : '')).finally(() => {
    isLeaving = false
  })
}

/** Tells the benchmark when the window shows what was drawn. */
const markShown = (name: string) => requestAnimationFrame(() => setTimeout(() => performance.mark(name)))

/** Works out the figures of the company that was opened, and shows what waited for them. */
async function prepare() {
  const company = CO()
  await workAhead(company)
  renderSoon()
  markShown('prepared')
  await workUnseen(company)
}

/** Turns the loaded page into a working window. */
export async function boot() {
  card = drawWait()
  // Also while it waits for the answer to a question about the date.
  gates.unshift(() => (isDateOdd() ? undefined : card))
  saveMessages.push(toast)
  for (const steps of [storeLoaded, companyOpened]) steps.push(() => void prepare())
  // Without its words, the window speaks English.
  await learn(UIP().lang).catch(console.error)
  runEach([applyUI, listen, render])
  addEventListener('beforeunload', event => {
    if (rest.now() && !isTyping()) return
    event.preventDefault()
    // If the page is still there by then, somebody held it.
    if (globalThis.desktop) setTimeout(leave, 0, globalThis.desktop)
  })
  addEventListener('pagehide', () => rest.now())
  addEventListener('focus', takeNewer)
  // A phone may end a page that nobody sees without another word.
  addEventListener('visibilitychange', () => document.hidden && rest.now())
  try {
    if (globalThis.desktop) await openDataFile(globalThis.desktop)
    else if (await claimData()) await openBrowserCopy()
    else return stop('Open in another tab', ONE_TAB)
  } catch (error) {
    console.error(error)
    return stop('Your data can’t be read now', `Nothing was changed. ${(error as Error).message}.`)
  }
  await dateIsRight()
  watchDate()
  runEach(storeLoaded)
  // What the program did until now, it would do to the account's data as well: only the user's work counts.
  if (!globalThis.desktop) watchUnsent()
  card = undefined
  runEach([openStartScreen, render, runJobs])
  markShown('usable')
}

function openStartScreen() {
  S.view = startScreen()
}

/** Works with a store that was just read. Answers whether it had to be upgraded. */
function startWith(store: Store): boolean {
  const upgraded = upgradeV3(store)
  normalize(store)
  openStore(store)
  const news =
    'New sample company “Crescent Hardware Trading” added. Your earlier data is in the company box at the top.'
  if (upgraded) setTimeout(toast, 800, news, 'ok')
  return upgraded
}

async function openDataFile(desktop: DesktopBridge) {
  const [text, path] = await Promise.all([desktop.load(), desktop.dataPath()])
  const stored = readStore(text)
  if (text && !stored) throw new Error(`${path} holds no company`)
  const upgraded = startWith(stored ?? freshState())
  rest = keepSaved(dataFile(desktop, text, path), stored !== undefined && !upgraded)
  setSync('ok', 'Saved on this computer')
}

/** Puts what others saved in the place of the open store, unless the user is in the middle of something. */
function openNewer(text: string): boolean {
  if (openDialogs().length || unfinished().length || isWorking()) return false
  const store = readStore(text, text => parseText(text, ST))
  if (!store) return false
  // The others have a company of their own open.
  const { current } = ST.meta
  startWith(store.cos[current] ? { ...store, meta: { ...store.meta, current } } : store)
  return true
}

/** Whoever comes back to the window finds what others have saved to the same file meanwhile. */
export async function takeNewer() {
  renderSoon()
  if (card || isDateOdd() || !(await rest.renew(openNewer))) return
  await dateIsRight()
  renewForms()
  runEach([...storeLoaded, ...companyOpened, render])
  toast('What others have saved is loaded')
}

/** How long the account may keep the user waiting, in ms. */
const PATIENCE = 12_000

async function openBrowserCopy() {
  const stored = await browserLoad()
  const upgraded = startWith(stored ?? freshState())
  if (!stored && QL_WEBDEMO()) chooseMeta({ webDemo: true })
  rest = keepSaved(browserCopy, stored !== undefined && !upgraded)
  // Else the browser may throw everything away when the disk gets full.
  navigator.storage?.persist().catch(console.warn)
  const late = new Promise(tooLong => setTimeout(tooLong, PATIENCE, 'late'))
  if ((await Promise.race([connectCloud(globalThis.pageHost, openAccountStore), late])) === 'late')
    setSync('wait', 'Still loading your account data… you can work, we will ask before mixing')
}

function openAccountStore(store: Store) {
  return replaceStore({ ...store, meta: { ...store.meta, devId: ST.meta.devId } })
}

/** Puts another store in the place of the open one. */
export async function replaceStore(store: Store) {
  startWith(store)
  // Nothing is on the screen yet.
  if (card) return
  await dateIsRight()
  runEach([...storeLoaded, closeAllModals, forgetScreen, () => openCompany(firstCompany())])
  render()
}
