/*
 * Lists the vouchers of the books and provides the dialog in which they are written. `begin`
 * prepares a voucher for the form, `fields` and `lineTable` describe its input and where Enter
 * leads, `drawTotals` shows whether the sides agree, and `store` passes the result to
 * `storeVoucher`. The same dialog serves all types; the type decides its title, its number and the
 * ledgers it offers. `install` adds the tab and a shortcut in the band of another screen.
 */
import { shortFor } from '../../core/language/language'
import type { Voucher, VoucherLine } from '../../core/money/ledgers'
import { plain } from '../../core/money/money'
import { byId } from '../../core/records/records'
import { nextNumber } from '../../core/trade/numbering'
import { offeredCentres } from '../../core/trade/projects'
import { action, CHECKED, onChange, onClick, ROW } from '../../core/ui/actions'
import { type Field, tableOf } from '../../core/ui/forms/form'
import { orNone } from '../../core/ui/forms/options'
import { recordDialog } from '../../core/ui/forms/records'
import { list } from '../../core/ui/list/list'
import { CO, F } from '../../core/ui/state'
import { addDays } from '../../core/values/dates'
import { html } from '../../core/values/html'
import { num } from '../../core/values/values'
import { bandActs } from '../../shell/window.view'
import { calledLedger, ledgerInfo } from '../ledgers'
import { newLine, newVoucher, storeVoucher, VOUCHER_TYPES, voucherTotals } from '../vouchers'
import { BOOK_TABS } from './books.view'

type Type = Voucher['type']

/**
 * The table gets the draft as a function, so the filter on ledgers sees the type of the voucher at
 * the moment of choosing.
 */
const lineTable = tableOf<VoucherLine, Voucher>(draft => ({
  add: '+ Line',
  blank: newLine,
  fields: [
    {
      key: 'acc',
      label: 'Ledger',
      of: ['ledger'],
      // Money that only changes its place.
      only: ({ group }) => draft().type !== 'CON' || group === 'cash' || group === 'bank',
      hint: '— choose ledger —',
      // From the ledger Enter goes to the debit. With an amount there, the line needs no credit
      // and the focus moves on past it; an empty or zero debit leads to the credit.
      next: () => 'dr',
    },
    { key: 'dr', label: 'Debit', kind: 'money', letters: 13, next: ({ dr }) => (num(dr) ? undefined : 'cr') },
    { key: 'cr', label: 'Credit', kind: 'money', letters: 13 },
  ],
}))

/**
 * Undefined means no reversal, and then the day field is hidden. Ticking proposes the day after
 * the voucher: 31 March gives 1 April.
 */
const reverseVch = action('reverseVch', {}, (on: boolean) => {
  const draft = voucherDialog.draft()
  draft.revDate = on ? addDays(draft.date, 1) : undefined
})

const fields: Field<Voucher>[] = [
  { key: 'number', label: 'Number' },
  {
    key: 'date',
    label: 'Date',
    kind: 'date',
    next: 'narr',
    changed(draft, before) {
      // A number that was proposed follows its year.
      const isNew = !byId(CO().vouchers, draft.id)
      // The number is replaced only if it is still the one proposed for the former date. A number
      // typed by hand differs from that and stays. Moving an untouched journal to 2031 proposes
      // JV-2031-0001 if that year has none yet.
      if (isNew && draft.number === nextNumber(CO(), draft.type, String(before)))
        draft.number = nextNumber(CO(), draft.type, draft.date)
    },
  },
  { key: 'cc', label: 'Cost centre', options: () => orNone(offeredCentres(CO())), when: () => F('cc') },
  { key: 'narr', label: 'Narration', width: 'full', next: 'lines' },
  { key: 'lines', label: 'Ledgers', table: lineTable },
  { key: 'memo', label: 'Memo only (not posted – a note for later)', kind: 'checkbox', width: 'full', part: 'more' },
  {
    key: 'revDate',
    label: 'Reverse automatically on',
    part: 'more',
    draw: ({ revDate }) => html`
      <label class="tick wide">
        <input id="vch-reverse" type="checkbox" ${revDate !== undefined && 'checked'} ${onChange(reverseVch, CHECKED)}>
        Reverse automatically on
      </label>`,
  },
  {
    key: 'revDate',
    label: 'Reverse on',
    kind: 'date',
    part: 'more',
    // An emptied day is an empty string, not undefined, so the field stays visible and `missing`
    // can ask for a day.
    when: ({ revDate }) => revDate !== undefined,
    missing: ({ revDate }) => (revDate ? undefined : 'Enter the day on which it is reversed'),
  },
]

/**
 * A difference is shown in place of the tick. While both sides are zero there is neither, so an
 * empty voucher isn't marked as good.
 */
function drawTotals({ lines }: Voucher) {
  const { dr, cr, difference } = voucherTotals(CO(), lines)
  return html`
    <p class="row" id="vch-totals">
      <span class="push">Debit <b>${plain(CO(), dr)}</b></span>
      <span>Credit <b>${plain(CO(), cr)}</b></span>
      ${difference ? html`<span class="bad">Difference <b>${plain(CO(), difference)}</b></span>` : dr > 0 && html`<span class="good">✓</span>`}
    </p>`
}

const voucherName = (type: Type) => `${VOUCHER_TYPES[type]} voucher`

export const voucherDialog = recordDialog('vouchers', {
  key: 'vch',
  wide: true,
  fields,
  // An unknown type, or none, starts a journal voucher.
  blank: (company, type) => newVoucher(company, type in VOUCHER_TYPES ? (type as Type) : 'JV'),
  title: ({ type }) => voucherName(type),
  // The side without an amount is empty.
  begin: voucher => ({
    ...voucher,
    revDate: voucher.revDate || undefined,
    lines: voucher.lines.map(({ acc, dr, cr }) => ({ acc, dr: dr || '', cr: cr || '' })),
  }),
  draw: form => html`${form.draw()}${drawTotals(form.draft())}${form.draw('more')}`,
  start: 'date',
  save: 'Save voucher',
  // The stored voucher is fetched at the moment of saving, not when the dialog opened. Fields
  // changed elsewhere meanwhile, such as bank ticks, are kept unless the dialog changed them too.
  // What `storeVoucher` answers is handed back to the dialog.
  store(company, draft, changes) {
    const stored = byId(company.vouchers, draft.id)
    return storeVoucher(company, stored ? { ...stored, ...changes } : draft)
  },
})

/**
 * A line is a debit if it has a debit amount, otherwise a credit; a line with no amounts at all
 * therefore reads "Cr".
 */
const sideOf = ({ acc, dr }: VoucherLine) => `${ledgerInfo(CO(), acc).name} ${num(dr) ? 'Dr' : 'Cr'}`

/**
 * The drawn form of `sideOf`, which gives the column its plain value. Both must choose the side in
 * the same way, or the text behind the column would differ from what is seen. `bdi` keeps a ledger
 * name from changing the order of the text around it.
 */
const drawSide = ({ acc, dr }: VoucherLine, at: number) => html`
  ${at > 0 && '· '}<bdi>${calledLedger(CO(), ledgerInfo(CO(), acc).name)}</bdi> ${num(dr) ? 'Dr' : 'Cr'}`

/** Beside the journal voucher, which the band of the screen begins. */
const NEW = { PAY: '+ Payment', RCV: '+ Receipt', CON: '+ Contra' }

export const vouchers = list<Voucher>({
  key: 'vouchers',
  title: 'Vouchers',
  view: 'books',
  rows: () => CO().vouchers,
  // The newest vouchers come first.
  order: () => ({ by: 'date', down: true }),
  columns: [
    { key: 'date', label: 'Date', kind: 'date', value: ({ date }) => date },
    { key: 'number', label: 'No.', kind: 'code', value: ({ number }) => number },
    {
      key: 'type',
      label: 'Type',
      kind: 'code',
      // The full name of the voucher goes along with the short type, as in "… voucher" in the
      // title of the dialog.
      value: ({ type }) => shortFor(VOUCHER_TYPES[type], voucherName(type)),
      words: true,
      extra: true,
    },
    { key: 'narr', label: 'Narration', value: ({ narr }) => narr },
    {
      key: 'ledgers',
      label: 'Ledgers',
      value: ({ lines }) => lines.map(sideOf).join(' · '),
      words: true,
      // Every line is drawn, so a voucher with three lines shows three ledgers with their sides,
      // parted by dots.
      draw: (_, { lines }) => html`${lines.map(drawSide)}`,
      room: 2,
    },
    { key: 'amount', label: 'Amount', kind: 'money', value: ({ lines }) => voucherTotals(CO(), lines).dr },
  ],
  badges: [({ memo }) => memo === true && html`<span class="pill">memo</span>`],
  tools: [
    () =>
      html`${Object.entries(NEW).map(([type, label]) => html`<button class="btn" ${onClick(voucherDialog.open, '', type)}>${label}</button>`)}`,
  ],
  foot: 'Journal = adjustments · Payment = money out · Receipt = money in · Contra = between cash & bank',
  actions: [
    { key: 'edit', label: 'Edit', icon: 'pencil', on: onClick(voucherDialog.open, ROW) },
    { key: 'del', label: 'Delete', icon: 'trash-2', on: onClick(voucherDialog.del, ROW) },
  ],
  empty: 'No vouchers yet',
})

export function install() {
  BOOK_TABS.push({ key: 'vch', title: 'Vouchers', draw: vouchers.draw, fill: true })
  bandActs.push({
    view: 'acc',
    // An empty id asks for a new voucher, and `RCV` makes it a receipt. The condition is tested on
    // each call, so the button follows the setting without another install.
    act: () => F('acct') && { label: '+ Other income', on: onClick(voucherDialog.open, '', 'RCV') },
  })
}
