/*
 * Builds the form for a document's own values as a list of field records, which `form` turns into
 * `docForm`. Each record ties a key of the document to a part of the editor. When a value changes,
 * a `changed` hook passes the document on to the code for tax, parties and prices, so that
 * dependent values follow. The small actions beside some fields write straight into the document
 * that `getD()` returns. Hooks get their document as a parameter, while labels that are functions
 * look at `S.draft` or the settings.
 */
import { CURRENCIES, isForeign } from '../../core/money/money'
import type { RateOn } from '../../core/money/rates'
import { defaultTaxRate, inGulf, taxName } from '../../core/money/region'
import { byId } from '../../core/records/records'
import { stockSign } from '../../core/stock/stock'
import { BUY_TYPES, hasPrices, isSale, partiesOf, SALES_TYPES, STAMPS, T, typeName } from '../../core/trade/doctypes'
import type { Doc } from '../../core/trade/documents'
import { offeredCentres } from '../../core/trade/projects'
import { action, onChange, onClick, onInput, VALUE } from '../../core/ui/actions'
import { toast } from '../../core/ui/dialogs'
import { type Field, form } from '../../core/ui/forms/form'
import { choicesOf, orNone } from '../../core/ui/forms/options'
import { statusName } from '../../core/ui/pills'
import { CO, F, fdate, S, SET } from '../../core/ui/state'
import { addDays, today } from '../../core/values/dates'
import { type Html, html, typed } from '../../core/values/html'
import { num } from '../../core/values/values'
import { partyDialog } from '../../parties/partydialog.view'
import { PAPER_LAYOUTS } from '../../printing/settings/layouts'
import { getD } from '../access.view'
import { dateChanged, partyChanged, payTermChanged, typeChanged } from '../changes/changing'
import { isExport } from '../lines'
import { drawColors } from '../lists/highlight.view'
import { partyOf } from '../parties'
import { demandDiscount, priceByRate, priceByTax } from '../prices'
import { rerate } from '../rates'
import { docFieldsOf } from '../settings/docfields'
import { missingRate } from '../storing'

/**
 * A document has an id before it is saved, so what counts is whether the open company already
 * stores one with that id.
 */
export const isNew = ({ id }: Doc) => !byId(CO().docs, id)

/**
 * Counts from the document's date, or from today when that is empty, and not from the present due
 * date. Pressing +15 twice on a document of 1 March gives 16 March both times.
 */
const dDue = action('dDue', {}, (days: number) => {
  const doc = getD()
  doc.due = addDays(doc.date || today(), days)
})

/**
 * Puts a new object in place of `extra`, which also works while the document has none, since
 * spreading undefined adds nothing. The text is stored under the label itself, so a renamed label
 * finds no text under its new name.
 */
const dExtra = action('dExtra', {}, (label: string, text: string) => {
  const doc = getD()
  doc.extra = { ...doc.extra, [label]: text }
})

/** The company's own fields, those that this type has. */
const drawExtra = ({ type, extra = {} }: Doc): Html =>
  html`${docFieldsOf(CO(), type).map(
    (label, at) => html`
      <div class="field">
        <label for="d-extra${at}"><bdi>${typed(label)}</bdi></label>
        <input id="d-extra${at}" dir="auto" value="${extra[label]}" ${onInput(dExtra, label, VALUE)}>
      </div>`,
  )}`

/**
 * The first choice, "pick saved…", has an empty value and must leave the address that is already
 * there.
 */
const dShip = action('dShip', {}, (text: string) => {
  if (text) getD().shipTo = text
})

/** Where a party has goods sent, if there is a choice. */
function drawAddresses(doc: Doc): Html {
  const { address, ship, ship2, ship3 } = partyOf(CO(), doc) ?? {}
  // An empty place becomes an empty list, which `flatMap` drops, and the Set removes repeats. With
  // address A, ship empty, ship2 A and ship3 B, the choice is A and B.
  const places = [...new Set([address, ship, ship2, ship3].flatMap(place => place || []))]
  if (places.length < 2) return html``
  return html`
    <select class="link" aria-label="Saved addresses" ${onChange(dShip, VALUE)}>
      <option value="">pick saved…</option>
      ${places.map(place => html`<option value="${place}">${typed(place.split('\n')[0])}</option>`)}
    </select>`
}

/**
 * `at` is the note's position as text. The empty first choice is falsy and stops here, but "0" is
 * a non-empty string, so the first note can be picked too.
 */
const insNote = action('insNote', {}, (at: string) => {
  const doc = getD()
  const note = at && SET().noteLib[Number(at)]
  // The note goes on a new line below what is there. Without the filter, empty notes would start
  // with a blank line.
  if (note) doc.notes = [doc.notes, note.text].filter(Boolean).join('\n')
})

const dHl = action('dHl', {}, (color: string) => {
  getD().hl = color
})

const drawHighlight = ({ hl }: Doc): Html => html`
  <div class="row full"><span class="muted small">Highlight in list:</span>${drawColors(hl, color => onClick(dHl, color))}</div>`

/**
 * The option values are positions in `noteLib`, which `insNote` turns back into a note, so both
 * must see the list in the same order.
 */
export const drawSavedNotes = (): Html | false =>
  SET().noteLib.length > 0 &&
  html`
    <select class="low push" aria-label="insert saved note…" ${onChange(insNote, VALUE)}>
      <option value="">insert saved note…</option>
      ${SET().noteLib.map(({ name }, at) => html`<option value="${at}">${typed(name)}</option>`)}
    </select>`

/**
 * Without a rate the user is asked to supply one. A rate that was found but has no id passes
 * without a message.
 */
function tellRate({ cur, date }: Doc, found?: RateOn) {
  const { currency } = SET()
  if (!found)
    toast(
      `No ${cur} rate on or before ${fdate(date)} – type the rate on the document or add it in Settings → Country & tax → Exchange rates`,
      'bad',
    )
  else if (found.id) toast(`1 ${cur} = ${found.rate} ${currency} (rate of ${fdate(found.date)}, ${found.src})`, 'ok')
}

const STATUSES = ['draft', 'sent', 'accepted', 'converted', 'cancelled']

/** Everything of a document besides its lines. Modules add their own, each to the part of the editor that it belongs to. */
export const docFields: Field<Doc>[] = [
  {
    key: 'type',
    label: 'Document type',
    part: 'doc',
    // A document can only become another type of its own side, sale or purchase.
    options: doc => (isSale(doc) ? SALES_TYPES : BUY_TYPES).map(key => [key, typeName(CO(), key)] as const),
    changed: (doc, before) => typeChanged(CO(), doc, String(before)),
  },
  { key: 'number', label: 'Number', part: 'doc' },
  {
    key: 'date',
    label: 'Date',
    kind: 'date',
    part: 'doc',
    // `dateChanged` tells how many lines got another tax rate, and with none there is no message.
    // An empty date is treated as today here, as in `dDue`.
    changed(doc, before) {
      const lines = dateChanged(CO(), doc, String(before))
      const day = doc.date || today()
      if (lines) toast(`Tax rate on ${fdate(day)} is ${defaultTaxRate(CO(), day)}% – ${lines} line(s) updated`, 'ok')
    },
  },
  {
    key: 'due',
    // While no draft is open, the empty key finds no type and the label is "Valid until".
    label: () => (T[S.draft?.type ?? '']?.pay || S.draft?.type === 'PO' ? 'Due date' : 'Valid until'),
    kind: 'date',
    part: 'doc',
    // The tabindex keeps these buttons out of the Tab order, so that Tab passes from the date to
    // the next field.
    beside: () =>
      html`${[7, 15, 30].map(days => html`<button class="link" tabindex="-1" ${onClick(dDue, days)}>+${days}</button>`)}`,
  },
  {
    key: 'ref',
    label: () => (S.draft?.type === 'PB' ? 'Supplier bill no.' : 'Reference / PO no.'),
    part: 'doc',
  },
  {
    key: 'payTerm',
    label: 'Payment terms',
    options: () => orNone(SET().payTerms),
    part: 'doc',
    // Without the fallback, a document that had no term before would pass on the word "undefined".
    changed: (doc, before) => payTermChanged(CO(), doc, String(before ?? '')),
  },
  {
    key: 'spId',
    label: 'Salesperson',
    part: 'doc',
    options: () => [['', '—'], ...choicesOf(CO().salespersons)],
    when: doc => isSale(doc) && F('sp'),
  },
  {
    key: 'cur',
    label: 'Currency',
    part: 'doc',
    options: () => CURRENCIES.map(({ code, sym }) => [code, typed(`${code} · ${sym}`)] as const),
    changed(doc) {
      // The order matters: `rerate` settles the rate for the new currency, and `priceByRate` then
      // works with the document as that left it.
      tellRate(doc, rerate(CO(), doc))
      priceByRate(CO(), doc)
    },
    when: () => F('multicur'),
  },
  {
    key: 'rate',
    // The rate is the worth of one unit of the document's currency in the company's own. For a USD
    // document of an AED company the label reads "1 USD = ? AED".
    label: () => `1 ${S.draft?.cur} = ? ${SET().currency}`,
    kind: 'number',
    part: 'doc',
    changed: doc => priceByRate(CO(), doc),
    missing: doc => missingRate(CO(), doc),
    when: doc => F('multicur') && isForeign(CO(), doc.cur),
  },
  {
    key: 'status',
    label: 'Status',
    options: () => STATUSES.map(status => [status, statusName(status)] as const),
    part: 'doc',
  },
  {
    key: 'wh',
    label: 'Godown',
    part: 'doc',
    options: () => choicesOf(CO().warehouses),
    // The copy with status "sent" asks whether the document would move stock once it is sent, so a
    // draft shows the field already. The listed types show it even when the sign is 0.
    when: doc =>
      F('wh') &&
      (stockSign(CO(), { ...doc, status: 'sent' }) !== 0 || ['DN', 'PS', 'PL', 'SO', 'PO'].includes(doc.type)),
  },
  {
    key: 'cc',
    label: 'Cost centre / project',
    options: () => orNone(offeredCentres(CO())),
    part: 'doc',
    when: () => F('cc'),
  },
  {
    key: 'cnReason',
    label: 'Reason for credit note',
    hint: 'e.g. Goods returned – damaged',
    part: 'doc',
    when: ({ type }) => type === 'CN',
  },
  { key: 'extra', label: 'Extra fields', part: 'doc', draw: drawExtra },

  {
    key: 'partyId',
    label: 'Choose from list',
    of: ({ type }) => [partiesOf(type)],
    free: true,
    hint: 'type details below or pick',
    part: 'party',
    beside: ({ type }) =>
      html`<button class="link" ${onClick(partyDialog[isSale({ type }) ? 'c' : 's'].open)}>+ New</button>`,
    changed(doc, before) {
      // This comes before the export check, which has to judge the document with its new party.
      partyChanged(CO(), doc, String(before))
      if (isExport(CO(), doc))
        toast(`${inGulf(CO()) ? 'Export / GCC customer' : 'Customer abroad'}: lines set to zero-rated`)
    },
  },
  { key: 'partyName', label: 'Name', part: 'party' },
  { key: 'partyTax', label: () => `${SET().trnLabel || 'TRN'} / tax no.`, part: 'party' },
  { key: 'partyEmail', label: 'Email', part: 'party' },
  { key: 'partyPhone', label: 'Phone', part: 'party' },
  { key: 'partyAddr', label: 'Address', kind: 'area', part: 'party' },

  { key: 'shipTo', label: 'Ship to', kind: 'area', width: 'wide', beside: drawAddresses, part: 'look' },
  { key: 'shipDate', label: 'Shipping / delivery date', kind: 'date', part: 'look' },
  { key: 'shipTerm', label: 'Shipping term', options: () => orNone(SET().shipTerms), part: 'look' },
  {
    key: 'dropShip',
    label:
      'Drop-ship – the supplier sends the goods straight to the customer (no stock movement; purchase cost goes to non-stock purchases)',
    kind: 'checkbox',
    width: 'full',
    part: 'look',
    when: ({ type }) => F('stock') && ['TI', 'INV', 'DN', 'SO', 'PO', 'PB'].includes(type),
  },
  { key: 'stamp', label: 'Stamp', options: () => STAMPS.map(stamp => [stamp, stamp || 'None'] as const), part: 'look' },
  { key: 'watermark', label: 'Watermark text', hint: 'e.g. ORIGINAL', part: 'look' },
  {
    key: 'layout',
    label: 'Layout',
    // The layout is kept as text, because that is what a select holds. An empty value leaves the
    // choice to the company's setting.
    options: () => [['', 'Company default'], ...PAPER_LAYOUTS.map(({ no, name }) => [String(no), name] as const)],
    part: 'look',
  },
  { key: 'deposit', label: 'Deposit required %', kind: 'number', part: 'look' },
  { key: 'showQR', label: 'Payment QR code', kind: 'checkbox', part: 'look' },
  { key: 'showSign', label: 'Signature & stamp', kind: 'checkbox', part: 'look' },
  {
    key: 'taxInc',
    label: () => `Prices include ${taxName(CO())}`,
    kind: 'checkbox',
    part: 'look',
    // Each line is priced again by itself, since lines can have different tax rates.
    changed(doc) {
      for (const line of doc.lines) priceByTax(CO(), doc, line)
    },
  },
  { key: 'round', label: 'Round total', kind: 'checkbox', part: 'look' },

  {
    key: 'discount',
    label: 'Discount (amount)',
    kind: 'money',
    part: 'totals',
    when: hasPrices,
    // Only an amount other than zero has to pass `demandDiscount`, so a discount can be cleared
    // without it.
    changed: doc => num(doc.discount) !== 0 && demandDiscount(doc),
  },
  {
    key: 'shipping',
    label: 'Shipping',
    kind: 'money',
    part: 'totals',
    when: hasPrices,
    // Less than nothing is a discount.
    changed: doc => num(doc.shipping) < 0 && demandDiscount(doc),
  },

  { key: 'notes', label: 'Notes', kind: 'area', headed: true, width: 'full', part: 'notes' },
  { key: 'terms', label: 'Terms & conditions', kind: 'area', headed: true, width: 'full', part: 'terms' },
  { key: 'priv', label: 'Private note', kind: 'area', headed: true, width: 'full', part: 'priv' },
  { key: 'hl', label: 'Highlight in list:', part: 'priv', draw: drawHighlight },
]

/**
 * The folds draw single parts of this form, such as "look" and "priv". Its `before()` values are
 * kept along with an unsaved draft and given back to `start` when the draft is restored.
 */
export const docForm = form<Doc>('d', docFields)
