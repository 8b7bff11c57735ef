import type { PrintRequest } from '../../host'
import { inPixels, paperSize } from '../../output/pages'
import { type Html, html, raw } from '../../values/html'
import fonts from '../looks/fonts.css?url'
import { breakPapers } from './breaks'
import looks from './paper.css?raw'

/** Looks of the papers that other parts of the program make. */
export const paperLooks = [looks]

/** Papers as a page of its own. */
export const standaloneHTML = (
  papers: readonly Html[],
  title: string,
  { receipt }: PrintRequest = {},
) => html`<!doctype html>
<html lang="en">
  <head>
    <meta charset="utf-8">
    <title>${title}</title>
    <link rel="stylesheet" href="${fonts}">
    <style>${raw(paperLooks.join('\n'))}</style>
  </head>
  <body>${papers.map(paper => html`<main class="${receipt && 'receipt'}">${paper}</main>`)}</body>
</html>`

/** Lays papers out as wide as a page, where nothing of the window's looks reaches them. Remove the frame in the end. */
export async function openPapers(papers: readonly Html[], title: string, request: PrintRequest) {
  const frame = document.createElement('iframe')
  frame.className = 'backstage'
  frame.ariaHidden = 'true'
  // A scroll bar would take room from the paper, and everything on it would come out smaller.
  frame.scrolling = 'no'
  frame.sandbox.add('allow-same-origin', 'allow-modals')
  frame.style.width = `${paperSize(request)[0]}mm`
  frame.srcdoc = standaloneHTML(papers, title, request).text
  await new Promise(loaded => {
    frame.onload = loaded
    // Outside the body, which is redrawn.
    document.documentElement.append(frame)
  })
  const page = frame.contentDocument
  // Measuring it asks for the fonts it needs.
  if (!page?.body.offsetHeight) throw new Error('nothing to draw')
  await page.fonts.ready
  breakPapers(page, inPixels(paperSize(request)[1]))
  return { frame, page }
}
