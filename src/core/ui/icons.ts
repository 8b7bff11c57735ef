import { type Html, html, raw } from '../html'

const files = import.meta.glob<string>(
  '/node_modules/lucide-static/icons/{arrow-right-left,arrow-up,banknote,bell,chevron-down,copy,download,ellipsis,eye,file-plus,highlighter,key-round,minus,paperclip,pencil,plus,printer,receipt,rotate-ccw,search,sticky-note,trash-2,triangle-alert,x}.svg',
  { query: '?raw', import: 'default', eager: true },
)

const shapes = new Map(
  Object.entries(files).map(([path, svg]) => [
    path.replace(/.*\/|\.svg/g, ''),
    svg.slice(svg.indexOf('>', svg.indexOf('<svg')) + 1, svg.lastIndexOf('</svg>')),
  ]),
)

/** A line icon. Next to no words, the button needs a name for those who can't see it. */
export function icon(name: string): Html {
  if (!shapes.has(name)) throw new Error(`There is no icon "${name}"`)
  return html`<svg class="ic" aria-hidden="true"><use href="#i-${name}"/></svg>`
}

/** The shapes, once for the whole page. */
export const iconShapes = () =>
  raw([...shapes].map(([name, shape]) => `<symbol id="i-${name}" viewBox="0 0 24 24">${shape}</symbol>`).join(''))
