import arrowRightLeft from 'lucide-static/icons/arrow-right-left.svg?raw'
import arrowUp from 'lucide-static/icons/arrow-up.svg?raw'
import banknote from 'lucide-static/icons/banknote.svg?raw'
import bell from 'lucide-static/icons/bell.svg?raw'
import chevronDown from 'lucide-static/icons/chevron-down.svg?raw'
import copy from 'lucide-static/icons/copy.svg?raw'
import download from 'lucide-static/icons/download.svg?raw'
import ellipsis from 'lucide-static/icons/ellipsis.svg?raw'
import eye from 'lucide-static/icons/eye.svg?raw'
import filePlus from 'lucide-static/icons/file-plus.svg?raw'
import highlighter from 'lucide-static/icons/highlighter.svg?raw'
import keyRound from 'lucide-static/icons/key-round.svg?raw'
import minus from 'lucide-static/icons/minus.svg?raw'
import paperclip from 'lucide-static/icons/paperclip.svg?raw'
import pencil from 'lucide-static/icons/pencil.svg?raw'
import plus from 'lucide-static/icons/plus.svg?raw'
import printer from 'lucide-static/icons/printer.svg?raw'
import receipt from 'lucide-static/icons/receipt.svg?raw'
import rotateCcw from 'lucide-static/icons/rotate-ccw.svg?raw'
import search from 'lucide-static/icons/search.svg?raw'
import stickyNote from 'lucide-static/icons/sticky-note.svg?raw'
import trash2 from 'lucide-static/icons/trash-2.svg?raw'
import triangleAlert from 'lucide-static/icons/triangle-alert.svg?raw'
import x from 'lucide-static/icons/x.svg?raw'
import { type Html, html, raw } from '../html'

const files = {
  'arrow-right-left': arrowRightLeft,
  'arrow-up': arrowUp,
  banknote,
  bell,
  'chevron-down': chevronDown,
  copy,
  download,
  ellipsis,
  eye,
  'file-plus': filePlus,
  highlighter,
  'key-round': keyRound,
  minus,
  paperclip,
  pencil,
  plus,
  printer,
  receipt,
  'rotate-ccw': rotateCcw,
  search,
  'sticky-note': stickyNote,
  'trash-2': trash2,
  'triangle-alert': triangleAlert,
  x,
}

export type IconName = keyof typeof files

/** A line icon. Next to no words, the button needs a name for those who can't see it. */
export const icon = (name: IconName): Html => html`<svg class="ic" aria-hidden="true"><use href="#i-${name}"/></svg>`

const shapeIn = (svg: string) => svg.slice(svg.indexOf('>', svg.indexOf('<svg')) + 1, svg.lastIndexOf('</svg>'))

/** The shapes, once for the whole page. */
export const iconShapes = () =>
  raw(
    Object.entries(files)
      .map(([name, svg]) => `<symbol id="i-${name}" viewBox="0 0 24 24">${shapeIn(svg)}</symbol>`)
      .join(''),
  )
