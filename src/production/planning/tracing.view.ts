/*
 * Draws the screen that traces a batch or serial number backwards to its materials and forwards to
 * its buyers. What is typed is kept apart from what is traced: only Enter or the button copies it
 * over, and the result is worked out from that copy on drawing. The lists nest as deep as the
 * results of traceBack and traceFwd do, with each order opening by a click.
 */
import { qfmt } from '../../core/money/money'
import { typeName } from '../../core/trade/doctypes'
import { action, onClick, onEnter, onInput, VALUE } from '../../core/ui/actions'
import { CO, fdate, S } from '../../core/ui/state'
import { type Html, html, typed } from '../../core/values/html'
import { woOpen } from '../orders/order.view'
import { itemName, type WorkOrder } from '../orders/orders'
import { batchesNamed, type Made, traceBack, traceFwd, type Went } from './tracing'

declare module '../../core/ui/state' {
  interface ScreenState {
    /** The batch or serial number that is traced, and what is typed in its field. */
    trQ?: string
    trTyped?: string
  }
}

const type = action('trType', {}, (code: string) => {
  S.trTyped = code
})
/**
 * Spaces around the number are cut off, since the search compares whole numbers. If nothing is
 * left, draw shows the hint instead of a result.
 */
const trace = action('trGo', { view: 'stock' }, () => {
  S.trQ = S.trTyped?.trim()
})

const drawOrder = ({ id, number }: WorkOrder) => html`<button class="link" ${onClick(woOpen, id)}>${number}</button>`

/**
 * Gives false, not an empty list, when nothing was found, so that drawFound can put a sentence in
 * its place. It calls itself for the orders behind each part and ends at parts that were not made
 * here.
 */
const drawMade = (found: readonly Made[]): Html | false =>
  found.length > 0 &&
  html`
    <ul>
      ${found.map(
        ({ order, entry, parts }) => html`
          <li>
            ${drawOrder(order)} · <bdi>${typed(itemName(CO(), entry.itemId))}</bdi> · ${fdate(entry.date)} · ${qfmt(CO(), entry.qty)} made
            <ul>
              ${parts.map(
                ({ itemId, qty, batch, from }) => html`
                  <li><bdi>${typed(itemName(CO(), itemId))}</bdi> × ${qfmt(CO(), qty)}${batch && html` · batch <bdi>${typed(batch)}</bdi>`}${drawMade(from)}</li>`,
              )}
            </ul>
          </li>`,
      )}
    </ul>`

/**
 * Each batch that an order made is followed by its own list, drawn by the same function. A batch
 * that went nowhere adds nothing after its name.
 */
const drawWent = ({ orders, docs }: Went): Html | false =>
  orders.length + docs.length > 0 &&
  html`
    <ul>
      ${orders.map(
        ({ order, made }) => html`
          <li>
            Used in ${drawOrder(order)} · <bdi>${typed(itemName(CO(), order.itemId))}</bdi>
            ${made.map(({ batch, went }) => html` → batch <bdi>${typed(batch)}</bdi>${drawWent(went)}`)}
          </li>`,
      )}
      ${docs.map(
        ({ type, number, date, partyName }) => html`
          <li>Sold: ${typeName(CO(), type)} ${number} · ${fdate(date)} · <bdi>${typed(partyName)}</bdi></li>`,
      )}
    </ul>`

function drawFound(code: string): Html {
  const made = traceBack(CO(), code)
  const batches = batchesNamed(CO(), code)
  // Batches that went nowhere are dropped, so the length tells below whether anything was used or
  // sold.
  const went = batches.map(batch => drawWent(traceFwd(CO(), batch))).filter(Boolean)
  // Something was made under this number, but no batch bears it, so it must be that of a single
  // piece. Serial T-2 of batch P1 is such a case: batchesNamed answers with P1, and the sales
  // shown are those of the whole batch, which the text then says.
  const isSerial = made.length > 0 && !batches.some(({ batch }) => batch === code)
  // Undefined when the piece belongs to no batch. Its way can't be followed then, and the sentence
  // that it was not used or sold yet is left out as well, because nobody could know.
  const wholeBatch = batches[0] && html`: this is where all of batch <bdi>${typed(batches[0].batch)}</bdi> went`
  return html`
    <h2>Made from (backwards)</h2>
    ${drawMade(made) || html`<p class="muted">Not produced here.</p>`}
    <h2>Went into / sold to (forwards)</h2>
    ${isSerial && html`<p class="muted">Documents name no serial numbers${wholeBatch}.</p>`}
    ${went}
    ${!went.length && (!isSerial || wholeBatch) && html`<p class="muted">Not used in production or sold yet.</p>`}`
}

export const tracing = {
  draw: (head: Html) => html`
    <section class="card">
      ${head}
      <div class="in stack trace">
        <div class="row">
          <label for="trCode">Batch or serial no.</label>
          <input type="search" class="search" id="trCode" value="${S.trTyped}" ${onInput(type, VALUE)} ${onEnter(trace)}>
          <button class="btn" ${onClick(trace)}>Trace</button>
        </div>
        ${
          S.trQ
            ? drawFound(S.trQ)
            : html`
              <p class="muted">
                Enter a batch or serial number to see which component batches it was made from and which customers received it –
                for recalls and quality issues.
              </p>`
        }
      </div>
    </section>`,
}
