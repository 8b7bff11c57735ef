/*
 * Shows requests for quotation as a list and as a dialog in which suppliers' quotes are entered,
 * compared and turned into an order. One form holds the goods to ask for, the other both a
 * supplier's quote and the reason for an award. There is a single draft of the second, so rfqOpen
 * has to set it up with begin before the dialog draws it. The checks and writes lie in the
 * functions of quotations, which throw on a refusal, so what follows such a call runs only after
 * success.
 */
import { refusal } from '../core/access/access'
import { stored } from '../core/kinds/references'
import { plain, qfmt } from '../core/money/money'
import { byId } from '../core/records/records'
import { action, onClick, ROW } from '../core/ui/actions'
import { cancelButton, closeModal, mainButton, openModal, toast, typedIsOut } from '../core/ui/dialogs'
import { inRow } from '../core/ui/facts'
import { form, tableOf } from '../core/ui/forms/form'
import { deletion } from '../core/ui/forms/records'
import { list } from '../core/ui/list/list'
import { showList } from '../core/ui/list/tabs'
import { CO, fdate } from '../core/ui/state'
import { type Html, html, typed } from '../core/values/html'
import type { Figure } from '../core/values/values'
import { BUYING, blankWanted, type WantedLine } from './buying'
import {
  type QuoteEntry,
  type QuoteRequest,
  type RfqEntry,
  rfqAward,
  rfqBest,
  rfqQuote,
  rfqSave,
  rfqTotal,
  type SupplierQuote,
} from './quotations'
import { tellOrder } from './requisitions.view'
import { wantedTable } from './wanted.view'

/**
 * Gives a question mark for a missing id or a supplier who isn't found, so that tables still have
 * something to draw.
 */
export const supplierName = (id: string | undefined) => byId(CO().suppliers, id)?.name ?? '?'

interface Asked extends RfqEntry {
  lines: WantedLine[]
}

const asking = form<Asked>('rfqNew', [
  { key: 'title', label: 'Title', hint: 'e.g. Steel for Marina Tower', width: 'full' },
  { key: 'lines', label: 'What to quote', table: wantedTable(false) },
])

const saveRfq = action('rfqSave', BUYING, () => {
  const rfq = rfqSave(CO(), asking.read())
  closeModal(true)
  showRfq(rfq.id)
})

export const rfqModal = action('rfqModal', BUYING, (id = '') => {
  const rfq = id ? stored(CO(), 'rfqs', id) : undefined
  // Stored lines have no price, as rfqSave takes it off, so an empty one is added to fit the form.
  // Each line is a copy, which keeps typing out of the stored request until it is saved.
  const lines = rfq?.lines.map(line => ({ ...line, price: '' })) ?? [blankWanted()]
  asking.start({ id, title: rfq?.title ?? '', lines })
  openModal(rfq ? `Edit ${rfq.number}` : 'New request for quotation', asking.draw, {
    wide: true,
    footer: mainButton('Save', onClick(saveRfq)),
  })
})

interface QuoteLine {
  desc: string
  price: Figure
}

interface QuoteDraft extends Omit<QuoteEntry, 'prices'> {
  /** The request. */
  id: string
  lines: QuoteLine[]
  /** Why somebody gets the order who isn't the lowest. */
  why: string
}

const quoting = form<QuoteDraft>('rfqQuote', [
  { key: 'supplierId', label: 'Supplier', of: ['suppliers'], part: 'quote', changed: fillIn },
  { key: 'leadDays', label: 'Delivery (days)', kind: 'number', part: 'quote' },
  { key: 'validTill', label: 'Valid until', kind: 'date', part: 'quote' },
  { key: 'note', label: 'Note', part: 'quote' },
  {
    key: 'lines',
    label: 'Unit prices',
    part: 'quote',
    table: tableOf<QuoteLine, QuoteDraft>(() => ({
      fields: [
        { key: 'desc', label: 'Item', draw: ({ desc }) => html`<bdi>${typed(desc)}</bdi>` },
        { key: 'price', label: 'Unit price', kind: 'money', letters: 14 },
      ],
    })),
  },
  {
    key: 'why',
    label: 'Reason, if you order from a supplier who is not the lowest',
    width: 'full',
    part: 'why',
  },
])

/**
 * The place of a line in the request is the place of its price in a quote. A price of 0 means that
 * none was told and becomes an empty field: with prices [5, 0] the first line shows 5 and the
 * second nothing.
 */
const linesOf = ({ lines }: QuoteRequest, quote?: SupplierQuote): QuoteLine[] =>
  lines.map(({ desc, qty }, at) => ({ desc: `${desc} × ${qfmt(CO(), qty)}`, price: quote?.prices[at] || '' }))

/** Whoever quoted before changes what he said then. */
function fillIn(draft: QuoteDraft) {
  const rfq = stored(CO(), 'rfqs', draft.id)
  const quote = rfq.quotes.find(({ supplierId }) => supplierId === draft.supplierId)
  // For a supplier without a quote the draft stays untouched, so prices typed before he was chosen
  // are kept. A stored quote has no id, so the draft keeps that of the request.
  if (quote) Object.assign(draft, { ...quote, leadDays: quote.leadDays || '', lines: linesOf(rfq, quote) })
}

/**
 * Empties the form for the next supplier, the reason included. The lines come from the stored
 * request, so that each of them gets one price field.
 */
function begin(id: string) {
  const lines = linesOf(stored(CO(), 'rfqs', id))
  quoting.start({ id, supplierId: '', leadDays: '', validTill: '', note: '', lines, why: '' })
}

/**
 * rfqQuote reads the prices by place, so they are passed in the order of the lines, blanks
 * included. If it refuses the quote, begin isn't reached and the typed values stay.
 */
const saveQuote = action('rfqQuote', BUYING, (id: string) => {
  const { lines, ...entry } = quoting.read()
  rfqQuote(CO(), id, { ...entry, prices: lines.map(({ price }) => price) })
  begin(id)
  typedIsOut()
  toast('Quote saved', 'ok')
})

const award = action('rfqAward', BUYING, (id: string, supplierId: string) => {
  // The reason comes from the draft even where its field isn't drawn. That is so with a single
  // quote, for which rfqAward needs none: either it is the lowest complete one, or no complete one
  // exists.
  const order = rfqAward(CO(), id, supplierId, quoting.draft().why)
  typedIsOut()
  tellOrder(order)
})

function drawQuotes(rfq: QuoteRequest): Html {
  const { id, lines, quotes, status } = rfq
  const best = rfqBest(CO(), rfq)
  // A quote with gaps is summed as well, so the smallest total need not bear the star. For
  // quantities 10 and 2, prices [5, 0] give 50 with one line missing, and rfqBest passes over it.
  const sums = quotes.map(quote => rfqTotal(CO(), rfq, quote))
  // Prices of 0 are dropped, or a line that somebody left out would count as the cheapest: 5, 6
  // and 0 give 5. Without any price Math.min gives Infinity, which equals none of them, so no cell
  // is marked. Equal lowest prices are all marked.
  const lowest = lines.map((_, at) => Math.min(...quotes.flatMap(({ prices }) => prices[at] || [])))
  return html`
    <div class="tbl">
      <table>
        <thead>
          <tr><th>Item</th><th class="n">Qty</th>${quotes.map(({ supplierId }) => html`<th class="n" dir="auto">${typed(supplierName(supplierId))}${supplierId === best && ' ★'}</th>`)}</tr>
        </thead>
        <tbody>${lines.map(
          ({ desc, qty }, at) => html`
            <tr>
              <td dir="auto">${typed(desc)}</td><td class="n">${qfmt(CO(), qty)}</td>
              ${quotes.map(({ prices }) => {
                const price = prices[at]
                const text = price ? plain(CO(), price) : '–'
                return html`<td class="n">${price === lowest[at] ? html`<b class="good">${text}</b>` : text}</td>`
              })}
            </tr>`,
        )}</tbody>
        ${
          quotes.length > 0 &&
          html`<tfoot>
          <tr>
            <td>Total</td><td></td>
            ${sums.map(({ total, missing }) => html`<td class="n">${plain(CO(), total)}${missing > 0 && ` (${missing} not quoted)`}</td>`)}
          </tr>
          <tr>
            <td>Delivery · valid until</td><td></td>
            ${quotes.map(({ leadDays, validTill }) => html`<td class="n">${leadDays ? `${leadDays} days` : '–'} · ${fdate(validTill) || '–'}</td>`)}
          </tr>
          ${
            status === 'open' &&
            html`
              <tr>
                <td></td><td></td>
                ${quotes.map(({ supplierId }) => html`<td class="n"><button class="btn low" ${onClick(award, id, supplierId)}>Order from this one</button></td>`)}
              </tr>`
          }
        </tfoot>`
        }
      </table>
    </div>`
}

/**
 * Takes its shape from the status: an open request has the entry form, for those who may buy, and
 * an awarded one shows its outcome instead.
 */
function drawRfq(rfq: QuoteRequest): Html {
  const { id, quotes, status, awarded, poId, why } = rfq
  const order = byId(CO().docs, poId)?.number
  const outcome = [html`Awarded to ${typed(supplierName(awarded))}`, order, why && html`reason: ${typed(why)}`]
  return html`
    ${drawQuotes(rfq)}
    <p class="muted">${quotes.length ? '★ lowest complete quote · green = lowest price for the line' : 'No quotes yet – add each supplier’s prices below.'}</p>
    ${
      status === 'open'
        ? !refusal(BUYING) &&
          html`
          ${quotes.length > 1 && quoting.draw('why')}
          <section class="stack">
            <h3>Add / change a supplier’s quote</h3>
            ${quoting.draw('quote')}
            <div><button class="btn" ${onClick(saveQuote, id)}>Save quote</button></div>
          </section>`
        : html`<p>${inRow(outcome)}</p>`
    }`
}

export const rfqOpen = action('rfqOpen', { view: 'purch' }, (id: string) => {
  const { number, title } = stored(CO(), 'rfqs', id)
  begin(id)
  // The body reads the request anew whenever it is drawn, so a quote just saved shows up in the
  // table.
  openModal(html`${number} · ${typed(title)}`, () => drawRfq(stored(CO(), 'rfqs', id)), {
    wide: true,
    nofocus: true,
    footer: () => cancelButton('Close'),
  })
})

/** Leads to a request that was just made. */
export function showRfq(id: string) {
  showList('proc', 'rfqs')
  rfqOpen(id)
}

const delRfq = deletion('rfqs', 'delRfq')

/**
 * Only complete quotes count, so a request whose quotes all leave something out shows a dash, just
 * like one without quotes. rfqBest gives the supplier alone, so his quote is looked up again for
 * the total.
 */
function bestOf(rfq: QuoteRequest): string {
  const best = rfqBest(CO(), rfq)
  const quote = rfq.quotes.find(({ supplierId }) => supplierId === best)
  return quote ? `${supplierName(best)} · ${plain(CO(), rfqTotal(CO(), rfq, quote).total)}` : '–'
}

export const quotations = list<QuoteRequest>({
  key: 'rfqs',
  title: 'Supplier quotations',
  of: 'rfqs',
  rows: () => CO().rfqs,
  order: () => ({ by: 'number', down: true }),
  columns: [
    { key: 'number', label: 'No.', kind: 'code', value: ({ number }) => number },
    { key: 'date', label: 'Date', kind: 'date', value: ({ date }) => date },
    { key: 'title', label: 'For', value: ({ title }) => title, room: 2 },
    { key: 'quotes', label: 'Quotes', kind: 'number', value: ({ quotes }) => quotes.length },
    { key: 'best', label: 'Lowest complete quote', value: bestOf },
    {
      key: 'status',
      label: 'Status',
      value: ({ status, awarded }) => (status === 'open' ? 'Open' : `Awarded: ${supplierName(awarded)}`),
      words: true,
      draw: (text, { status }) =>
        html`<span class="pill" style="--c: ${status === 'open' ? '#b45309' : '#15803d'}">${text}</span>`,
    },
  ],
  add: () => ({ label: '+ Request for quotation', on: onClick(rfqModal) }),
  actions: [
    {
      key: 'open',
      label: 'Quotes & compare',
      icon: 'clipboard-list',
      on: onClick(rfqOpen, ROW),
      // This action and the next lead to the same dialog. Their conditions exclude each other, so
      // a row has exactly one of them.
      when: ({ status }) => status === 'open',
    },
    { key: 'view', label: 'View', icon: 'eye', on: onClick(rfqOpen, ROW), when: ({ status }) => status !== 'open' },
    { key: 'edit', label: 'Edit', icon: 'pencil', on: onClick(rfqModal, ROW), when: ({ quotes }) => !quotes.length },
    { key: 'del', label: 'Delete', icon: 'trash-2', on: onClick(delRfq, ROW) },
  ],
  buttons: ['open', 'view'],
  empty:
    'None yet. Ask several suppliers for prices on the same list, compare, and turn the best into a purchase order.',
})
