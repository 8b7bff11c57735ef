import { ORIGIN } from './bridge'
import { findBrowser } from './browser'
import type { DevTools } from './devtools'
import { fulfill, pageFile, startBrowser, type WindowWishes } from './window'

/** Where the page to be drawn is. What it needs of the program's files lies beside it. */
const ADDRESS = `${ORIGIN}/paper`

/** Texts from outside get into papers: they run nothing, and load nothing but the program's files. */
const POLICY = "default-src 'none'; style-src 'self' 'unsafe-inline'; font-src 'self' data:; img-src 'self' data:"

/** A browser that nobody sees, as long as it lives, and what it draws in each of its tabs. */
let printer: { browser: DevTools; papers: Map<string, string> } | undefined

function startPrinter({ profile, pages }: Pick<WindowWishes, 'profile' | 'pages'>) {
  const papers = new Map<string, string>()
  const browser = startBrowser(findBrowser(), profile, '--headless=new', '--host-resolver-rules=MAP * ~NOTFOUND')
  browser.on('Fetch.requestPaused', async ({ requestId, request: { url } }, session = '') => {
    const tell = (method: string, parameters: object) => browser.send(method, parameters, session).catch(() => {})
    if (new URL(url).origin !== ORIGIN) return tell('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
    const response =
      url === ADDRESS
        ? {
            status: 200,
            headers: { 'content-type': 'text/html', 'content-security-policy': POLICY },
            body: Buffer.from(papers.get(session) ?? ''),
          }
        : await pageFile(pages, new URL(url).pathname)
    tell('Fetch.fulfillRequest', fulfill(requestId, response))
  })
  const started = { browser, papers }
  browser.closed.then(() => {
    if (printer === started) printer = undefined
  })
  return started
}

/** What is drawn later may still need its fonts. */
const READY = `new Promise(done => document.readyState === 'complete' ? done() : addEventListener('load', done))
  .then(() => document.body.offsetHeight && document.fonts.ready)
  .then(() => {})`

/** Draws a page as a PDF. Its own rules tell how large the paper is. */
export async function drawPDF(page: string, place: Pick<WindowWishes, 'profile' | 'pages'>): Promise<Uint8Array> {
  printer ??= startPrinter(place)
  const { browser, papers } = printer
  const { targetId } = await browser.send('Target.createTarget', { url: 'about:blank' })
  const { sessionId } = await browser.send('Target.attachToTarget', { targetId, flatten: true })
  const tell = (method: string, parameters?: object) => browser.send(method, parameters, sessionId)
  papers.set(sessionId, page)
  try {
    await tell('Fetch.enable', { patterns: [{ urlPattern: '*' }] })
    await tell('Page.navigate', { url: ADDRESS })
    await tell('Runtime.evaluate', { expression: READY, awaitPromise: true })
    const { data } = await tell('Page.printToPDF', {
      preferCSSPageSize: true,
      printBackground: true,
      generateTaggedPDF: false,
    })
    return new Uint8Array(Buffer.from(data, 'base64'))
  } finally {
    papers.delete(sessionId)
    browser.send('Target.closeTarget', { targetId }).catch(() => {})
  }
}
