import { type Html, html } from '../../core/values/html'

/** Drawn after a classic tax invoice: the first has head and foot on every page. */
export const [FULL, SIMPLE, GRID] = [8, 9, 10] as const

export const isTaxInvoice = (layout: number) => layout >= FULL && layout <= GRID

/** A title at the right, above a rule. */
const TITLE = html`<path class="black" d="M46 8h26v8H46zM8 21h64v1.5H8z"/>`

/** The layouts of printed documents, under their numbers. */
export const PAPER_LAYOUTS: { no: number; name: string; draw: Html }[] = [
  { no: 1, name: 'Colour band', draw: html`<path d="M3 3h74v18H3z"/>` },
  { no: 2, name: 'Side stripe', draw: html`<path d="M3 3h5v94H3zM54 8h20v9H54z"/>` },
  { no: 3, name: 'Clean line', draw: html`<path d="M3 9h74v2H3z"/>` },
  { no: 4, name: 'Elegant', draw: html`<path d="M29 7h22v7H29zM8 18h64v1H8zM8 22h16v5H8z"/>` },
  { no: 5, name: 'Bold split', draw: html`<path class="dark" d="M3 3h49v18H3z"/><path d="M52 3h25v18H52z"/>` },
  { no: 6, name: 'Boxed table', draw: html`<path class="frame" d="M8 8h64v15H8z"/><path d="M50 8h22v7H50z"/>` },
  { no: 7, name: 'Minimal', draw: TITLE },
  { no: FULL, name: 'Quarlo Tax Invoice', draw: TITLE },
  { no: SIMPLE, name: 'Quarlo Simple', draw: TITLE },
  { no: GRID, name: 'Quarlo Full grid', draw: TITLE },
]

/** Those whose lines have a frame, whose table has a light head, and whose last sum is black. */
const [FRAMED, LIGHT, BLACK] = [[6, FULL, GRID], [3, 4, 7], [7]]

/** A small picture of a layout in a colour. */
export function laySvg(no: number, color: string): Html {
  const tone = BLACK.includes(no) ? 'black' : ''
  const head = LIGHT.includes(no) ? `frame ${tone}` : no === 5 ? 'dark' : tone
  return html`
    <svg class="laypic" viewBox="0 0 80 100" style="--c: ${color}" aria-hidden="true">
      <path class="sheet" d="M.5.5h79v99H.5z"/>
      ${PAPER_LAYOUTS.find(layout => layout.no === no)?.draw}
      <path class="pale" d="M12 30h26v9H12z"/>
      <path class="${head}" d="M12 44h60v5H12z"/>
      ${[53, 59, 65, 71].map(top => html`<path class="${FRAMED.includes(no) ? 'frame' : 'pale'}" d="M12 ${top}h60v3H12z"/>`)}
      <path class="${tone}" d="M48 80h24v8H48z"/>
    </svg>`
}
