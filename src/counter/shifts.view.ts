/*
 * Lets the user open and close the shift of the cash drawer, and shows the counter's settings with
 * the shifts so far. Opening and closing take two actions each: the first fills the form and opens
 * a dialog, the second reads the form and hands the amount to `openShift` or `closeShift`, which
 * check and store it. Both dialogs use the same form. Totals are not kept with a shift but come
 * from `shiftSums` at each drawing, so they follow later corrections, while the difference shown
 * in the history is the one stored at closing.
 */
import { typeName } from '../core/trade/doctypes'
import { action, onClick } from '../core/ui/actions'
import { closeModal, mainButton, openModal, toast } from '../core/ui/dialogs'
import { type Field, form } from '../core/ui/forms/form'
import { list } from '../core/ui/list/list'
import { CO, ftime, money } from '../core/ui/state'
import { type Html, html } from '../core/values/html'
import { num } from '../core/values/values'
import { accountOptions } from '../finance/payments/payment.view'
import { SET_CARDS, settingsGroup } from '../shell/settings.view'
import { POS_TYPES, posType } from './cart'
import { closeShift, openShift, type PosShift, posShift, shiftSums } from './shifts'

interface Count {
  openCash: number
  counted: number
}
/**
 * The two conditions are opposites, so one field shows at a time: the opening cash while no shift
 * is open, the counted cash while one is.
 */
const fields: Field<Count>[] = [
  { key: 'openCash', label: 'Opening cash in drawer', kind: 'money', when: () => !posShift(CO()) },
  { key: 'counted', label: 'Counted cash', kind: 'money', when: () => posShift(CO()) !== undefined },
]
const countForm = form('shift', fields)

export const posOpen = action('posOpen', { edit: 'pos' }, () => {
  countForm.start({ openCash: 0, counted: 0 })
  openModal('Open shift', () => countForm.draw(), { footer: mainButton('Open shift', onClick(posOpenSave)) })
})

/**
 * `openShift` throws if a shift is open already or the amount is below zero. It runs before
 * `closeModal`, so the dialog then stays with what was typed.
 */
const posOpenSave = action('posOpenSave', { edit: 'pos' }, () => {
  openShift(CO(), countForm.read().openCash)
  closeModal(true)
})

/**
 * The counted cash starts as the expected sum. With 100 at opening, 250 in cash sales and -30 in
 * refunds that is 320; typing 315 instead gives a difference of -5.
 */
export const posClose = action('posClose', { edit: 'pos' }, () => {
  const shift = posShift(CO())
  if (!shift) return
  countForm.start({ openCash: 0, counted: shiftSums(CO(), shift).expected })
  openModal('Close shift · Z report', drawReport, { footer: mainButton('Close shift', onClick(posCloseSave)) })
})

/**
 * Handed to `openModal` as a function, so it looks for the shift again whenever it is drawn and
 * needs an answer for when there is none.
 */
function drawReport(): Html {
  const shift = posShift(CO())
  if (!shift) return html`<p>No shift is open</p>`
  const { cash, card, refunded, gifts, expected } = shiftSums(CO(), shift)
  return html`
    <dl class="totals">
      <dt>Sales</dt><dd>${shift.sales.length}</dd>
      <dt>Cash sales</dt><dd>${money(cash)}</dd>
      <dt>Card sales</dt><dd>${money(card)}</dd>
      <dt>Opening cash</dt><dd>${money(shift.openCash)}</dd>
      ${refunded !== 0 && html`<dt>Refunds</dt><dd>${money(refunded)}</dd>`}
      ${gifts !== 0 && html`<dt>Gift cards sold</dt><dd>${money(gifts)}</dd>`}
      <dt class="total">Expected cash in drawer</dt><dd class="total">${money(expected)}</dd>
    </dl>
    ${countForm.draw()}`
}

const posCloseSave = action('posCloseSave', { edit: 'pos' }, () => {
  // The expected cash is worked out again here, so a sale made while the report was showing still
  // counts.
  const diff = closeShift(CO(), countForm.read().counted)
  closeModal(true)
  // A surplus is reported as bad just like a shortage; only a difference of 0 is fine.
  toast(diff ? `Shift closed · difference ${money(diff)}` : 'Shift closed', diff ? 'bad' : 'ok')
})

const settings = settingsGroup('pos', [
  {
    key: 'type',
    label: 'POS sale creates',
    // A stored type that posts no sale shows as what it counts as.
    options: ({ type }) => POS_TYPES.map(key => [key === posType(CO()) ? type : key, typeName(CO(), key)] as const),
  },
  { key: 'cashAcc', label: 'Cash goes to', options: accountOptions },
  { key: 'cardAcc', label: 'Card goes to', options: accountOptions },
  {
    key: 'paper',
    label: 'Receipt width',
    options: () => [
      ['80', '80 mm'],
      ['58', '58 mm'],
    ],
  },
  { key: 'footer', label: 'Receipt footer', width: 'wide' },
  { key: 'autoPrint', label: 'Print receipt after each sale', kind: 'checkbox' },
  { key: 'photos', label: 'Show item photos', kind: 'checkbox' },
])

const history = list<PosShift>({
  key: 'shifts',
  title: 'Shift history',
  view: 'set',
  // The open shift is among the rows too, with its sums so far.
  rows: () => CO().posShifts,
  order: () => ({ by: 'open', down: true }),
  columns: [
    { key: 'open', label: 'Opened', kind: 'code', value: ({ open }) => open, text: ({ open }) => ftime(open) },
    {
      key: 'closed',
      label: 'Closed',
      kind: 'code',
      value: ({ closed }) => closed || 'open',
      text: ({ closed }) => (closed ? ftime(closed) : 'open'),
      words: true,
      draw: (text, { closed }) => (closed ? html`${text}` : html`<span class="pill st-partial">${text}</span>`),
    },
    { key: 'user', label: 'User', value: ({ user }) => user },
    { key: 'sales', label: 'Sales', kind: 'number', value: ({ sales }) => sales.length },
    { key: 'cash', label: 'Cash', kind: 'money', value: shift => shiftSums(CO(), shift).cash },
    { key: 'card', label: 'Card', kind: 'money', value: shift => shiftSums(CO(), shift).card },
    {
      key: 'diff',
      label: 'Difference',
      kind: 'money',
      // An open shift gives false instead of 0, which keeps it apart from one that closed with no
      // difference.
      value: ({ closed, diff }) => Boolean(closed) && num(diff),
      draw: (text, { diff }) => html`<span class="${num(diff) < 0 && 'bad'}">${text}</span>`,
    },
  ],
  empty: 'No shifts yet',
})

export function install() {
  SET_CARDS.push({
    tab: 'posset',
    draw: () => html`
      ${settings()}
      <section class="topic"><h2>Shift history</h2><div class="stack">${history.draw()}</div></section>`,
  })
}
