import { fulfill, pageFile } from './answers'
import { ORIGIN } from './bridge'
import { findBrowser } from './browser'
import type { DevTools } from './devtools'
import { startBrowser, type WindowWishes } from './window'

/** Where the page to be drawn is. What it needs of the program's files lies beside it. */
const ADDRESS = `${ORIGIN}/paper`

/** Texts from outside get into papers: they run nothing, and load nothing but the program's files. */
const POLICY = "default-src 'none'; style-src 'self' 'unsafe-inline'; font-src 'self' data:; img-src 'self' data:"

type Place = Pick<WindowWishes, 'profile' | 'pages'>

/** A browser that nobody sees. It ends with the program. */
let printer: DevTools | undefined
/** What is drawn in each of its tabs. */
const papers = new Map<string, Buffer>()

function startPrinter({ profile, pages }: Place): DevTools {
  const browser = startBrowser(findBrowser(), profile, '--headless=new', '--host-resolver-rules=MAP * ~NOTFOUND')
  browser.on('Fetch.requestPaused', async ({ requestId, request: { url } }, session = '') => {
    const tell = (method: string, parameters: object) => browser.send(method, parameters, session).catch(() => {})
    const { origin, pathname } = new URL(url)
    if (origin !== ORIGIN) return tell('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
    const headers = { 'content-type': 'text/html; charset=utf-8', 'content-security-policy': POLICY }
    const paper = url === ADDRESS && { status: 200, headers, body: papers.get(session) ?? Buffer.alloc(0) }
    tell('Fetch.fulfillRequest', fulfill(requestId, paper || (await pageFile(pages, pathname))))
  })
  browser.closed.then(() => {
    if (printer === browser) printer = undefined
  })
  return browser
}

/** What is drawn later may still need its fonts. */
const READY = `new Promise(done => document.readyState === 'complete' ? done() : addEventListener('load', done))
  .then(() => document.body.offsetHeight && document.fonts.ready)
  .then(() => {})`

/** Draws a page as a PDF. Its own rules tell how large the paper is. */
export async function drawPDF(page: string, place: Place): Promise<Uint8Array> {
  printer ??= startPrinter(place)
  const browser = printer
  const { targetId } = await browser.send('Target.createTarget', { url: 'about:blank' })
  const { sessionId } = await browser.send('Target.attachToTarget', { targetId, flatten: true })
  const tell = (method: string, parameters?: object) => browser.send(method, parameters, sessionId)
  papers.set(sessionId, Buffer.from(page))
  try {
    await tell('Fetch.enable', { patterns: [{ urlPattern: '*' }] })
    await tell('Page.navigate', { url: ADDRESS })
    await tell('Runtime.evaluate', { expression: READY, awaitPromise: true })
    const { data } = await tell('Page.printToPDF', {
      preferCSSPageSize: true,
      printBackground: true,
      // Tags would make a long list twenty times as large.
      generateTaggedPDF: false,
    })
    return new Uint8Array(Buffer.from(data, 'base64'))
  } finally {
    papers.delete(sessionId)
    browser.send('Target.closeTarget', { targetId }).catch(() => {})
  }
}
