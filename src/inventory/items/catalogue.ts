/*
 * Lays out the items of one category, or all of them, as printable pages of cards. The heading and
 * the order number are worked out once and shared by the cards and pages. Items keep the order
 * they have in the company and are cut into runs of equal length, one run for each page.
 */
import type { Company } from '../../core/company'
import { money } from '../../core/money/money'
import type { Item } from '../../core/stock/items'
import { fdate, today } from '../../core/values/dates'
import { type Html, html, pictureOf } from '../../core/values/html'
import { waNum } from '../../documents/output/messages'
import { ofCategory } from './bulkprices'

export interface Catalogue {
  /** Empty for all items. */
  category: string
  /** The number that customers order by. */
  phone: string
  /**
   * When false, the whole price line is left out, unit included.
   */
  showPrices: boolean
}

/**
 * Sets both the number of pages and where each one starts: 20 items give pages of 9, 9 and 2.
 */
const ON_PAGE = 9

/** Pages with a card for each item, to be shared with customers. */
export function cataloguePages(company: Company, { category, phone, showPrices }: Catalogue): Html[] {
  const { name, logo, color } = company.settings
  const items = ofCategory(company, category)
  // An empty result leaves the order link off the cards.
  const number = waNum(company, phone)
  // Empty parts are filtered out before joining, so without a category the line has no doubled
  // separator.
  const head = html`
    <header>
      ${pictureOf(logo) && html`<img src="${pictureOf(logo)}" alt="">`}
      <div>
        <h1 dir="auto">${name}</h1>
        ${['Product catalogue', category, fdate(company, today())].filter(Boolean).join(' · ')}
      </div>
    </header>`
  // The name here is that of the item and hides the company's name from above. Without a usable
  // photo its first character stands in; spreading the string keeps a character outside the basic
  // plane, such as an emoji, in one piece, and an empty name gives a question mark.
  const drawItem = ({ name, photo, spec, code, price, unit }: Item) => html`
    <section>
      ${pictureOf(photo) ? html`<img class="photo" src="${pictureOf(photo)}" alt="">` : html`<div class="photo">${[...name][0] ?? '?'}</div>`}
      <b dir="auto">${name}</b>
      <span class="spec" dir="auto">${spec || code}</span>
      ${showPrices && html`<span class="price"><b>${money(company, price)}</b> / ${unit || 'pc'}</span>`}
      ${number && html`<a class="order" href="https://wa.me/${number}">Order: https://wa.me/${number}</a>`}
    </section>`
  // No items would mean zero pages, so at least one is made. That page stays blank, as the heading
  // needs both the first page and an item.
  return Array.from(
    { length: Math.ceil(items.length / ON_PAGE) || 1 },
    (_, page) => html`
      <div class="paper catalogue" style="--c: ${color}">
        ${!page && items.length > 0 && head}
        ${items.slice(page * ON_PAGE, (page + 1) * ON_PAGE).map(drawItem)}
      </div>`,
  )
}
