import { spawn } from 'node:child_process'
import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { WindowLook } from '../../core/host'
import { fulfill, hear, type Paused, pageFile, reply } from './answers'
import { HOST, ORIGIN } from './bridge'
import { connect, type DevTools } from './devtools'

export interface WindowWishes {
  /** The browser that draws it. */
  exe: string
  /** Where the browser keeps its own things. */
  profile: string
  /** The folder with the page and its files. */
  pages: string
  /** Answers a request of the page. */
  answer(name: string, args: unknown[]): unknown
  /** Opens what doesn't belong into the window. */
  openLink(address: string): void
}

const START = `data:text/html,<title>Quarlo ERP</title><body style="background:%23eef4f3">`

const flags = (profile: string) => [
  `--user-data-dir=${profile}`,
  '--remote-debugging-pipe',
  '--no-first-run',
  '--no-default-browser-check',
  '--disable-sync',
  '--disable-extensions',
  '--disable-background-mode',
  '--disable-component-update',
  '--disable-features=Translate',
  '--hide-crash-restore-bubble',
  '--password-store=basic',
  '--window-size=1440,900',
  // The browser's own walls don't stand for the administrator of a Linux computer.
  ...(process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []),
  ...(process.env.QUARLO_BROWSER_FLAGS?.split(' ') ?? []),
]

/** Starts the browser without a page, ready to be told more. */
export function startBrowser(exe: string, profile: string, ...more: string[]): DevTools {
  const browser = spawn(exe, [...flags(profile), ...more], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
    // Whoever ends the program in its terminal doesn't end the window with it: what isn't saved yet has to be.
    detached: process.platform !== 'win32',
  })
  // Its pipe closes, too, and whoever waits for an answer hears of it.
  browser.on('error', ({ message }) => console.error('The browser didn’t start:', message))
  const [, , , input, output] = browser.stdio
  return connect(input as never, output as never)
}

interface Opened {
  browser: DevTools
  sessionId: string
}

let setOpened: (opened: Opened) => void
const opened = new Promise<Opened>(done => {
  setOpened = done
})

/** Tells the browser's tools something about the window, as soon as it is there. */
export const inWindow: DevTools['send'] = async (method, parameters) => {
  const { browser, sessionId } = await opened
  return browser.send(method, parameters, sessionId)
}

/** The same without waiting: the window may be gone. */
const tell = (method: string, parameters?: object) => void inWindow(method, parameters).catch(() => {})

/** Whether the page may go although it holds on. */
let free = false
/** Hears whether the page went away, while somebody waits for that. */
let leaving: ((gone: boolean) => void) | undefined

/** Opens the window, still without its page. Settles when it is there, and tells when it is closed. */
export async function openWindow({
  exe,
  profile,
  pages,
  answer,
  openLink,
}: WindowWishes): Promise<{ closed: Promise<void> }> {
  const { browser, targetId } = await firstPage(exe, profile)
  const { sessionId } = await browser.send('Target.attachToTarget', { targetId, flatten: true })
  setOpened({ browser, sessionId })
  const on = (method: string, hear: (event: never) => void) =>
    browser.on(method, (event, session) => session === sessionId && hear(event as never))

  browser.on('Target.targetCreated', ({ targetInfo }) => {
    const { type, targetId: id } = targetInfo
    if (isTools(targetInfo) ? !hasTools : type === 'page' && id !== targetId) closeTarget(browser, targetInfo)
  })
  on('Page.windowOpen', ({ url }: { url: string }) => openLink(url))
  // Elsewhere than on Linux, the browser would go on without a window.
  browser.on('Target.targetDestroyed', ({ targetId: id }) => {
    if (id === targetId) browser.send('Browser.close').catch(() => {})
  })
  on('Page.javascriptDialogOpening', ({ type }: { type: string }) =>
    tell('Page.handleJavaScriptDialog', { accept: free || type !== 'beforeunload' }),
  )
  let isAway = true
  on('Page.frameNavigated', ({ frame: { url, parentId } }: { frame: { url: string; parentId?: string } }) => {
    if (!parentId) isAway = url.startsWith('data:')
  })
  on('Page.domContentEventFired', () => {
    free = false
    // Any sooner, the browser would drop the next page.
    if (isAway) left(true)
    // A page that nobody has touched yet can't hold on.
    tell('Runtime.evaluate', { expression: '0', userGesture: true })
    // There is nothing to go back to.
    tell('Page.resetNavigationHistory')
  })
  on('Fetch.requestPaused', async ({ requestId, frameId, request }: Paused) => {
    const { origin, pathname } = new URL(request.url)
    if (origin !== ORIGIN) {
      openLink(request.url)
      return tell('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
    }
    // What a link itself holds may be a page, too, but has no address.
    const isOwn = frameId === targetId && request.headers.Origin !== 'null'
    const asked = request.method === 'POST' && pathname.startsWith(HOST) && isOwn
    const response = asked ? await reply(pathname.slice(HOST.length), answer) : await pageFile(pages, pathname)
    tell('Fetch.fulfillRequest', fulfill(requestId, response))
  })
  on('Runtime.bindingCalled', ({ payload }: { payload: string }) => hear(payload))
  await Promise.all([
    browser.send('Target.setDiscoverTargets', { discover: true }),
    inWindow('Page.enable'),
    inWindow('Runtime.enable'),
    inWindow('Runtime.addBinding', { name: 'toHost' }),
    inWindow('Fetch.enable', {
      patterns: [
        { urlPattern: `${ORIGIN}/*` },
        { urlPattern: 'http*', resourceType: 'Document' },
        // The user may drop one on the window.
        { urlPattern: 'file:*', resourceType: 'Document' },
      ],
    }),
  ])
  return { closed: browser.closed }
}

/** Tells a new browser what no flag does. */
function setUp(profile: string) {
  const file = join(profile, 'Default', 'Preferences')
  if (existsSync(file)) return
  const settings = {
    // Passwords that it kept would be offered to whoever signs in next.
    credentials_enable_service: false,
    // So would addresses, over the program's own fields.
    autofill: { profile_enabled: false, credit_card_enabled: false },
    // Names and codes are no mistakes.
    browser: { enable_spellchecking: false },
  }
  mkdirSync(dirname(file), { recursive: true, mode: 0o700 })
  writeFileSync(file, JSON.stringify(settings))
}

/** How long the window of a program that was killed may take to disappear, in ms. */
const OLD_WINDOW = 10_000

/** While an older browser still ends, a new one gives up at once. */
async function firstPage(exe: string, profile: string) {
  setUp(profile)
  for (const end = Date.now() + OLD_WINDOW; ; ) {
    const browser = startBrowser(exe, profile, `--app=${START}`)
    try {
      const { targetInfos } = await browser.send('Target.getTargets')
      const { targetId } = targetInfos.find(({ type }: { type: string }) => type === 'page')
      return { browser, targetId }
    } catch (error) {
      if (Date.now() > end) throw error
    }
    await new Promise(goOn => setTimeout(goOn, 300))
  }
}

/** Loads the page anew, whatever the one before still wants. */
export function loadPage() {
  free = true
  return inWindow('Page.navigate', { url: `${ORIGIN}/index.html` })
}

/**
 * Takes the page away, so that nothing of it comes after what is done next. First it saves what isn't saved yet.
 * Answers false when the user would rather stay.
 */
export function leavePage(): Promise<boolean> {
  left(false)
  return new Promise(done => {
    leaving = done
    goAway()
  })
}

/** If the page holds on, it will say when it is done. */
const goAway = () => tell('Page.navigate', { url: START })

function left(gone: boolean) {
  leaving?.(gone)
  leaving = undefined
}

/** Asks the page to go, as the user does who closes the window. */
export const closeWindow = () => tell('Page.close')

/** Lets a page go that held on, if `mayGo` agrees, or leaves it where it is. */
export async function release(mayGo: () => Promise<boolean>) {
  // It may be on its way already.
  if (free) return
  free = await mayGo()
  if (!free) left(false)
  else if (leaving) goAway()
  else closeWindow()
}

/** The browser's own keys, each with its code. */
const LOOKS: Record<WindowLook, readonly [key: string, code: number, ctrl?: true]> = {
  larger: ['=', 187, true],
  smaller: ['-', 189, true],
  actualSize: ['0', 48, true],
  fullScreen: ['F11', 122],
  developerTools: ['F12', 123],
}

/** Presses the key that does it: there is no other way to zoom. */
export async function changeLook(change: WindowLook) {
  const [key, code, ctrl] = LOOKS[change]
  const pressed = { key, windowsVirtualKeyCode: code, nativeVirtualKeyCode: code, modifiers: ctrl ? 2 : 0 }
  await inWindow('Input.dispatchKeyEvent', { ...pressed, type: 'rawKeyDown' })
  await inWindow('Input.dispatchKeyEvent', { ...pressed, type: 'keyUp' })
}

/** Whether the browser's tools for developers may be open. Its own menu for text opens them, too. */
let hasTools = false

const isTools = ({ url }: { url: string }) => url.startsWith('devtools:')

const closeTarget = ({ send }: DevTools, { targetId }: { targetId: string }) =>
  void send('Target.closeTarget', { targetId }).catch(() => {})

export async function allowTools(allowed: boolean) {
  hasTools = allowed
  if (allowed) return
  const { browser } = await opened
  const { targetInfos } = await browser.send('Target.getTargets')
  for (const target of targetInfos.filter(isTools)) closeTarget(browser, target)
}

/** Fails when there is no window any more. */
export const showWindow = () => inWindow('Page.bringToFront')
