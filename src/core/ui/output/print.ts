import { Refusal } from '../../access/access'
import { isDesktop, type PrintRequest } from '../../host'
import type { Html } from '../../html'
import { paperSize } from '../../output/pages'
import { openPapers } from './paper'

/** Prints papers, and nothing of the program around them. paper.css tells what they can be made of. */
export async function printHTML(
  papers: Html,
  title: string,
  request: PrintRequest = {},
): Promise<'desktop' | 'browser'> {
  const { frame, main } = await openPapers(papers, title, request)
  // Some browsers go on reading it after the dialog has closed.
  setTimeout(() => frame.remove(), 60_000)
  fitPage(main, request)
  try {
    frame.contentWindow?.print()
  } catch {
    throw new Refusal('Printing is blocked here – use Download PDF')
  }
  return isDesktop() ? 'desktop' : 'browser'
}

/** Makes the page as large as the paper, and what is too wide for it smaller. */
function fitPage(main: HTMLElement, request: PrintRequest) {
  const [width, height] = paperSize(request)
  const page = main.ownerDocument.documentElement.clientWidth
  // Lines don't become thinner than a pixel, so the first try may still be too wide.
  for (let tries = 0, zoom = 1; tries < 3; tries++) {
    const { width } = main.getBoundingClientRect()
    if (width <= page) break
    zoom *= page / width
    main.style.zoom = String(zoom)
  }
  const length = Number.isFinite(height) ? `${height}mm` : `${Math.ceil(main.getBoundingClientRect().height) + 1}px`
  const rules = document.createElement('style')
  rules.textContent = `@page { size: ${width}mm ${length}; margin: 0 }`
  main.before(rules)
}
