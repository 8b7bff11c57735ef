/*
 * Keeps a set of Lucide icons as SVG text and draws each by reference: `iconShapes` writes one
 * symbol per entry, and `icon` points to it by the id `i-` plus its name, so the symbols must be
 * in the same page.
 */
import {
  ArrowRightLeft,
  ArrowUp,
  Banknote,
  Bell,
  ChevronDown,
  Copy,
  Download,
  Ellipsis,
  Eye,
  FilePlus,
  Highlighter,
  KeyRound,
  Minus,
  Paperclip,
  Pencil,
  Plus,
  Printer,
  Receipt,
  RotateCcw,
  Search,
  StickyNote,
  Trash2,
  TriangleAlert,
  X,
} from 'lucide-static'
import { type Html, html, raw } from '../html'

const files = {
  'arrow-right-left': ArrowRightLeft,
  'arrow-up': ArrowUp,
  banknote: Banknote,
  bell: Bell,
  'chevron-down': ChevronDown,
  copy: Copy,
  download: Download,
  ellipsis: Ellipsis,
  eye: Eye,
  'file-plus': FilePlus,
  highlighter: Highlighter,
  'key-round': KeyRound,
  minus: Minus,
  paperclip: Paperclip,
  pencil: Pencil,
  plus: Plus,
  printer: Printer,
  receipt: Receipt,
  'rotate-ccw': RotateCcw,
  search: Search,
  'sticky-note': StickyNote,
  'trash-2': Trash2,
  'triangle-alert': TriangleAlert,
  x: X,
}

export type IconName = keyof typeof files

/** A line icon. Next to no words, the button needs a name for those who can't see it. */
export const icon = (name: IconName): Html => html`<svg class="ic" aria-hidden="true"><use href="#i-${name}"/></svg>`

/**
 * From `<svg class="a"><path/></svg>` it keeps `<path/>`. The search for `>` starts at `<svg`, so
 * a comment before the tag does no harm. The tag's own attributes, stroke included, are lost.
 */
const shapeIn = (svg: string) => svg.slice(svg.indexOf('>', svg.indexOf('<svg')) + 1, svg.lastIndexOf('</svg>'))

/** The shapes, once for the whole page. */
export const iconShapes = () =>
  raw(
    Object.entries(files)
      .map(([name, svg]) => `<symbol id="i-${name}" viewBox="0 0 24 24">${shapeIn(svg)}</symbol>`)
      .join(''),
  )
