import { ST } from '../../core/store'
import { html, raw } from '../../core/values/html'
import { type Figure, num } from '../../core/values/values'
import { fillTokens } from '../../documents/tokens'
import type { Paper, Section } from '../paper'
import { isClosed, laySafeCSS } from './safecss'

declare module '../../core/store' {
  interface StoreMeta {
    /** By type of document; "*" is for all types without one of their own. */
    readonly layouts?: LayoutSet
  }
}

export type LayoutSet = Readonly<Record<string, DocLayout>>

/** What a company's printed documents have other than usual. Their figures stay as they are. */
export interface DocLayout {
  /** Keys of sections and ids of text blocks, from top to bottom. */
  order: string[]
  /** Sections and parts that aren't printed. */
  hide: Record<string, boolean>
  /** Without one, the document has its usual title. */
  title: string
  /** What the paper's own words are replaced with. */
  labels: [old: string, now: string][]
  /** Heads of columns that aren't printed. */
  colsHide: string[]
  blocks: TextBlock[]
  style: LayoutStyle
  css: string
  /** ISO time of the last save. */
  saved?: string
}

export interface TextBlock {
  id: string
  text: string
  align: string
  /** In pixels, as the room above and below. */
  size: Figure
  gap?: Figure
  bold: boolean
  box: boolean
}

/** Whatever is empty stays as usual. */
export interface LayoutStyle {
  font: string
  color: string
  /** In pixels. */
  pad: Figure
  line: Figure
  grid: string
  thBg: string
  thColor: string
}

export const LAY_SECS: Record<string, string> = {
  headtext: 'Header text (Settings)',
  head: 'Company header, logo, title & details',
  party: 'Bill to / ship to',
  lines: 'Item table',
  totals: 'Totals, amount in words, tax summary, bank, QR',
  notes: 'Notes, terms & signature',
  footer: 'Footer text (Settings)',
}

/** Parts of sections: their names, and how a paper is without them. */
export const LAY_PARTS: Record<string, { name: string; without: (paper: Paper) => Partial<Paper> }> = {
  logo: {
    name: 'Logo',
    without: ({ numbered }) => ({ logo: '', ...(numbered && { numbered: { ...numbered, logo: '' } }) }),
  },
  coname: { name: 'Company name & address', without: () => ({ sender: { name: '', lines: [] } }) },
  title: { name: 'Document title', without: () => ({ title: { text: '', ar: '' } }) },
  meta: { name: 'Number / date / due box', without: () => ({ details: [] }) },
  words: { name: 'Amount in words', without: () => ({ words: undefined }) },
  taxsum: { name: 'Tax summary table', without: () => ({ taxes: [] }) },
  bank: { name: 'Bank details', without: () => ({ bank: '' }) },
  qr: { name: 'Payment QR', without: () => ({ qr: undefined }) },
  totbox: { name: 'Totals box', without: () => ({ totals: [] }) },
  sign: { name: 'Signature & stamp boxes', without: () => ({ signs: [] }) },
}

export const LAY_FONTS = [
  ['', 'Standard'],
  ['Arial, Helvetica, sans-serif', 'Arial'],
  ['"Segoe UI", Roboto, sans-serif', 'Segoe UI'],
  ['Georgia, "Times New Roman", serif', 'Georgia'],
  ['"Times New Roman", Times, serif', 'Times New Roman'],
  ['"Courier New", monospace', 'Courier'],
  ['"Noto Naskh Arabic", Tahoma, sans-serif', 'Arabic friendly (Noto Naskh)'],
] as const

export const GRIDS = [
  ['', 'Standard'],
  ['rows', 'Rows only'],
  ['grid', 'Full grid'],
  ['none', 'No lines'],
] as const

export const blankLayout = (): DocLayout => ({
  order: Object.keys(LAY_SECS),
  hide: {},
  title: '',
  labels: [],
  colsHide: [],
  blocks: [],
  style: { font: '', color: '', pad: '', line: '', grid: '', thBg: '', thColor: '' },
  css: '',
})

/** A layout to go on with: with all that this version knows, each section and block in its order. */
export function wholeLayout(given?: Partial<DocLayout>): DocLayout {
  const blank = blankLayout()
  const layout = { ...blank, ...structuredClone(given), style: { ...blank.style, ...given?.style } }
  layout.order = [...new Set([...layout.order, ...blank.order, ...layout.blocks.map(({ id }) => id)])]
  return layout
}

export const savedLayouts = (): LayoutSet => ST?.meta.layouts ?? {}

export const layFor = (type: string): DocLayout | undefined => savedLayouts()[type] ?? savedLayouts()['*']

export const isFullColor = (color: string) => /^#[0-9a-f]{6}$/i.test(color)

const between = (least: number, value: Figure | undefined, most: number) => Math.min(Math.max(num(value), least), most)

/** Lays a document out as its company wants it. A layout that can't be read stops no print. */
export function layApply(paper: Paper, layout: DocLayout) {
  try {
    Object.assign(paper, laidOut(paper, wholeLayout(layout)))
  } catch (error) {
    console.warn('layout not applied', error)
  }
}

function laidOut(paper: Paper, layout: DocLayout): Partial<Paper> {
  const { hide, style, title } = layout
  const { caption, totals } = paper
  const usual = paper.title
  const rename = renaming(layout)
  const css = laySafeCSS(layout.css)
  const parts = Object.entries(LAY_PARTS).filter(([key]) => hide[key])
  return {
    columns: columnsOf(paper, layout),
    caption: text => caption(rename(text)),
    // What has Arabic beside it is drawn as it is, without `caption`.
    title: { ...usual, text: title.trim() || (usual.ar ? rename(usual.text) : usual.text) },
    totals: totals.map(total => (total.ar ? { ...total, label: rename(total.label) } : total)),
    sections: sectionsOf(paper, layout),
    ...(isFullColor(style.color) && { color: style.color }),
    tones: [paper.tones, ...tonesOf(style)].filter(Boolean).join('; '),
    look: looksOf(style),
    css: isClosed(css) ? css : '',
    ...Object.assign({}, ...parts.map(([, { without }]) => without(paper))),
  }
}

/** A label keeps the colon behind it, whether it was given with one or not. */
function renaming({ labels }: DocLayout) {
  const keyOf = (text: string) => text.trim().replace(/\s*:$/, '').toLowerCase()
  const names = new Map(
    labels.map(([old, now]) => [keyOf(old), old.trim().endsWith(':') ? now.replace(/\s*:$/, '') : now]),
  )
  return (text: string) => (text.trim() && names.get(keyOf(text))) ?? text
}

/** What a column is called, whatever the currency of the document. */
export const columnName = (label: string) => label.trim().replace(/ \([A-Z]{3}\)$/, '')

function columnsOf({ columns }: Paper, { colsHide }: DocLayout) {
  const hidden = new Set(colsHide.map(label => columnName(label).toLowerCase()))
  const shown = columns.filter(({ label }) => !hidden.has(columnName(label).toLowerCase()))
  return shown.length ? shown : columns
}

/** What comes back on every page stays at its edge. */
const EDGES: Partial<Record<string, number>> = { headtext: -2, head: -1, footer: 1 }

function sectionsOf({ sections, every }: Paper, { order, hide, blocks }: DocLayout): Section[] {
  const all = [...sections, ...blocks.map(drawnBlock)].filter(({ key }) => !hide[key])
  const placeOf = ({ key }: Section) => (order.includes(key) ? order.indexOf(key) : order.length)
  const edgeOf = ({ key }: Section) => (every && EDGES[key]) || 0
  return all.sort((one, other) => edgeOf(one) - edgeOf(other) || placeOf(one) - placeOf(other))
}

function drawnBlock({ id, text, align, size, gap, bold, box }: TextBlock): Section {
  const look = [
    `text-align: ${['center', 'right'].includes(align) ? align : 'left'}`,
    `font-size: ${between(7, size || 12, 40)}px`,
    `margin-block: ${between(0, gap ?? 8, 200)}px`,
  ]
  return {
    key: id,
    draw: ({ company, doc }) =>
      html`<p class="block ${bold && 'bold'} ${box && 'box'}" data-sec="${id}" dir="auto" style="${look.join('; ')}">${fillTokens(company, text, doc)}</p>`,
  }
}

function tonesOf({ font, pad, line, thBg, thColor }: LayoutStyle): string[] {
  const tones: string[] = []
  if (font && LAY_FONTS.some(([known]) => known === font))
    tones.push(`--classic: "Paper Arabic", ${font}`, 'font-family: var(--classic)')
  if (String(pad).trim()) tones.push(`--pad: ${between(0, pad, 120)}px`, 'padding: var(--pad)')
  if (num(line)) tones.push(`line-height: ${between(1, line, 2.2)}`)
  if (isFullColor(thBg)) tones.push(`--th: ${thBg}`)
  if (isFullColor(thBg) && isFullColor(thColor)) tones.push(`--on-th: ${thColor}`)
  return tones
}

const looksOf = ({ grid, thBg }: LayoutStyle) =>
  [grid && GRIDS.some(([known]) => known === grid) && `lines-${grid}`, isFullColor(thBg) && 'heads']
    .filter(Boolean)
    .join(' ')

/** Its rules find nothing but the paper that they stand in, and count before the usual ones. */
export const drawRules = ({ css }: Paper) =>
  css && html`<style data-every>@scope { :scope:is(.doc, #_) { ${raw(css)} } }</style>`
