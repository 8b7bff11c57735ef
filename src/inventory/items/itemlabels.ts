import type { Company } from '../../core/company'
import { money } from '../../core/money/money'
import { feature } from '../../core/settings/features'
import { findByCode } from '../../core/stock/codes'
import type { Item } from '../../core/stock/items'
import { type Html, html } from '../../core/values/html'
import { barcodeSVG, scannable } from '../../printing/code128'

feature('barcode', { group: 'More tools', label: 'Barcode labels for items' })

/** What stands on the label of an item: its barcode, or else its code. */
export const labelCode = ({ barcode, sku, code, id }: Item) => barcode || sku || code || id

/** What its bars say. Whoever scans them finds this item: not every code can be printed, and two items may have the same. */
export const scannedCode = (company: Company, item: Item) =>
  [labelCode(item), item.sku, item.code].find(
    code => code && scannable(code) === code && findByCode(company, code)?.item.id === item.id,
  ) ?? item.id

export interface LabelSheet {
  /** How many stand side by side on an A4 page. */
  columns: number
  showPrice: boolean
  showCompany: boolean
}

/** Nobody wants more of one item. */
const MOST = 500
// In pixels of a screen.
const [WIDTH, HEIGHT, MARGIN, GAP] = [794, 1123, 24, 8]

/** Pages with labels: of each item as many as were asked for, in the order of the items. */
export function labelPages(company: Company, counts: ReadonlyMap<string, number>, sheet: LabelSheet): Html[] {
  const labels = company.items.flatMap(item =>
    Array.from({ length: Math.min(Math.max(Math.floor(counts.get(item.id) ?? 0), 0), MOST) }, () => item),
  )
  const { columns } = sheet
  const width = (WIDTH - 2 * MARGIN - GAP * (columns - 1)) / columns
  const height = columns === 5 ? 90 : columns === 4 ? 104 : 118
  const rows = Math.floor((HEIGHT - 2 * MARGIN + GAP) / (height + GAP))
  const onPage = rows * columns
  const drawn = new Map<Item, Html>()
  const draw = (item: Item) => {
    const label = drawn.get(item) ?? drawLabel(company, item, sheet)
    drawn.set(item, label)
    return label
  }
  return Array.from({ length: Math.ceil(labels.length / onPage) }, (_, page) => {
    const place = (at: number) => {
      const [left, top] = [(at % columns) * (width + GAP), Math.floor(at / columns) * (height + GAP)]
      return `left: ${(MARGIN + left).toFixed(2)}px; top: ${MARGIN + top}px; width: ${width.toFixed(2)}px; height: ${height}px`
    }
    return html`
      <div class="paper labels wares" style="height: 297mm">
        ${labels.slice(page * onPage, (page + 1) * onPage).map((item, at) => html`<div style="${place(at)}">${draw(item)}</div>`)}
      </div>`
  })
}

const drawLabel = (company: Company, item: Item, { columns, showPrice, showCompany }: LabelSheet): Html => html`
  ${showCompany && html`<small>${company.settings.name}</small>`}
  <b dir="auto">${item.name}</b>
  ${barcodeSVG(scannedCode(company, item), columns === 5 ? 30 : 38)}
  <span>${labelCode(item)}</span>
  ${showPrice && html`<b>${money(company, item.price)}</b>`}`
