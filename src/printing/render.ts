import type { Company } from '../core/company'
import { inPixels, paperSize } from '../core/output/pages'
import { runEach } from '../core/records/lists'
import { docLook, docOpt } from '../core/settings/docoptions'
import { typeName } from '../core/trade/doctypes'
import type { Doc } from '../core/trade/documents'
import { type Html, html, pictureOf } from '../core/values/html'
import { isColor, num, PALETTE } from '../core/values/values'
import { withSerials } from '../documents/serials'
import { type DocLayout, layApply, layFor } from './designed/layout'
import { drawPaper, paperStyle, SECTIONS, sizeClass } from './draw'
import { goodsOf } from './goods'
import { headOf } from './head'
import { type Paper, paperPasses } from './paper'
import { isTaxInvoice } from './settings/layouts'
import { sumsOf } from './sums'
import { tailOf } from './tail'
import { invoiceColor, toTaxInvoice } from './taxinvoice/taxinvoice'

/** The paper that documents of a type are printed on. */
export const paperFor = (company: Company, type: string) => ({
  paper: docLook(company, type, 'paper') || company.settings.paper,
  landscape: (docLook(company, type, 'orient') || company.settings.orient) === 'landscape',
})

/** Its width and height in pixels. */
export const paperSizeFor = (company: Company, type: string) =>
  paperSize(paperFor(company, type)).map(mm => Math.round(inPixels(mm))) as [width: number, height: number]

/** The main colour of a type's documents. */
export function colorOf(company: Company, type: string): string {
  const colors = [docLook(company, type, 'color'), company.settings.color]
  return colors.find(isColor) ?? PALETTE[0]
}

/** The layout of a document: its own, that of its type, or the company's. */
export const layoutOf = (company: Company, { type, layout }: Doc): number =>
  num(layout || docLook(company, type, 'layout') || company.settings.layout) || 1

function colorFor(company: Company, doc: Doc): string {
  const layout = layoutOf(company, doc)
  return isTaxInvoice(layout) ? invoiceColor(company, doc.type, layout) : colorOf(company, doc.type)
}

/** A document as it is printed; `copy` tells which of several. `designed` is a layout in place of the saved one. */
export const renderPaper = (company: Company, doc: Doc, copy = '', designed = layFor(doc.type)): Html =>
  drawPaper(paperOf(company, doc, copy, designed))

/** What a document says on paper, without a saved layout unless one is given. */
export function paperOf(company: Company, doc: Doc, copy = '', designed?: DocLayout): Paper {
  const { type } = doc
  const [width, height] = paperSizeFor(company, type)
  const layout = layoutOf(company, doc)
  const paper: Paper = {
    company,
    doc,
    width,
    height,
    layout,
    color: colorFor(company, doc),
    sections: [...SECTIONS],
    caption: text => text,
    ...headOf(company, doc),
    ...goodsOf(company, isTaxInvoice(layout) ? doc : withSerials(company, doc)),
    ...sumsOf(company, doc),
    ...tailOf(company, doc),
    stamp: docOpt(company, type, 'stamp') ? (doc.stamp ?? '') : '',
    watermark: docOpt(company, type, 'watermark') ? (doc.watermark ?? '') : '',
    copy,
  }
  if (isTaxInvoice(layout)) toTaxInvoice(paper)
  runEach(paperPasses, paper)
  if (designed) layApply(paper, designed)
  return paper
}

/** All pages of a document: one for each copy, then its photos. */
export const docPages = (company: Company, doc: Doc, copies: readonly string[] = []): Html[] => [
  ...(copies.length ? copies : ['']).map(copy => renderPaper(company, doc, copy)),
  ...photoPages(company, doc),
]

function photoPages(company: Company, doc: Doc): Html[] {
  const { type, number, photos = [], photoLayout } = doc
  const [width, height] = paperSizeFor(company, type)
  const perPage = Math.max(Math.floor(num(photoLayout)), 0) || 4
  const columns = perPage === 1 ? 1 : perPage <= 8 ? 2 : 3
  const grid = `--columns: ${columns}; --rows: ${Math.ceil(perPage / columns)}`
  const shown = photos.filter(({ src }) => pictureOf(src))
  const pages = Array.from({ length: Math.ceil(shown.length / perPage) }, (_, at) =>
    shown.slice(at * perPage, (at + 1) * perPage),
  )
  return pages.map(
    page => html`
      <article
        class="paper doc photos ${sizeClass(width)}"
        style="${paperStyle(width, height, colorFor(company, doc))}; --height: ${height}px; ${grid}"
      >
        <h1>${typeName(company, type)} ${number} · Photos</h1>
        ${page.map(
          ({ src, caption }) =>
            html`<figure><img src="${src}" alt=""><figcaption dir="auto">${caption}</figcaption></figure>`,
        )}
      </article>`,
  )
}
