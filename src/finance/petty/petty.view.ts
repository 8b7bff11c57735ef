import { accBalance } from '../../books/balances'
import type { CashAccount } from '../../core/money/accounts'
import { taxName } from '../../core/money/region'
import { type Expense, expTotals } from '../../core/trade/expenses'
import { action, onChange, onClick, ROW, VALUE } from '../../core/ui/actions'
import { drawFigures } from '../../core/ui/figures'
import { dayTool } from '../../core/ui/list/days'
import { list } from '../../core/ui/list/list'
import { drawListTabs, type ListTab } from '../../core/ui/list/tabs'
import { CO, F, fdate, money, S } from '../../core/ui/state'
import { monthStart, monthText, today } from '../../core/values/dates'
import { called, isGiven } from '../../core/values/given'
import { type Html, html, typed } from '../../core/values/html'
import { num } from '../../core/values/values'
import { go, NAV, VIEWS } from '../../shell/menu/menu.view'
import { bandActs } from '../../shell/window.view'
import { receiptAction } from '../expenses/expense.view'
import { funds, needed, type PettyRow, type PettySum, pettyBook, pettySums, pettyVouchers } from './petty'
import { openFund, pcFundModal, pcTopup, pcVoucher } from './pettydialogs.view'
import { pcPrint } from './pettypaper.view'

declare module '../../core/ui/state' {
  interface ScreenState {
    /** The fund whose vouchers are shown. */
    pcFund?: string
    /** The days of its book. */
    pcB?: { from?: string; to?: string }
  }
}

/** The chosen fund, or else the first one. */
const shownFund = (): CashAccount | undefined => {
  const all = funds(CO())
  return all.find(({ id }) => id === S.pcFund) ?? all[0]
}

const period = () => {
  const day = today()
  return { from: S.pcB?.from || monthStart(day), to: S.pcB?.to || day }
}

const setFund = action('pcFund', {}, (fund: string) => {
  S.pcFund = fund
})

const setDays = action('pcDays', {}, (key: 'from' | 'to', day: string) => {
  S.pcB = { ...S.pcB, [key]: day }
})

const drawFunds = (): Html | false =>
  funds(CO()).length > 1 &&
  html`
    <select id="pc-fund" aria-label="Fund" ${onChange(setFund, VALUE)}>
      ${funds(CO()).map(({ id, name }) => html`<option value="${id}" ${id === shownFund()?.id && 'selected'}>${called(name)}</option>`)}
    </select>`

/** What was taken out of it since it was full. */
const dueText = (fund: CashAccount) => {
  const due = needed(CO(), fund)
  return `Float ${money(fund.float)}${due ? ` · top-up due ${money(due)}` : ''}`
}

const drawBoxes = () =>
  drawFigures(
    funds(CO()).map(fund => ({
      label: typed([fund.name, fund.custodian].filter(Boolean).join(' · ')),
      value: money(accBalance(CO(), fund.id)),
      note: dueText(fund),
      on: onClick(openFund, fund.id),
    })),
  )

const fundList = list<CashAccount>({
  key: 'funds',
  title: 'Petty cash funds',
  view: 'exp',
  rows: () => funds(CO()),
  columns: [
    { key: 'name', label: 'Fund', value: ({ name }) => name, words: ({ name }) => isGiven(name) },
    { key: 'custodian', label: 'Kept by', value: ({ custodian }) => custodian },
    { key: 'float', label: 'Float', kind: 'money', value: ({ float }) => num(float) },
    {
      key: 'balance',
      label: 'Balance now',
      kind: 'money',
      value: ({ id }) => accBalance(CO(), id),
      draw: (text, { id }) => html`<span class="${accBalance(CO(), id) < 0 && 'bad'}">${text}</span>`,
    },
    { key: 'spent', label: 'Spent since last top-up', kind: 'money', value: fund => needed(CO(), fund) },
  ],
  actions: [
    { key: 'voucher', label: '+ Voucher', icon: 'plus', on: onClick(pcVoucher, ROW) },
    { key: 'topup', label: 'Top-up', icon: 'hand-coins', on: onClick(pcTopup, ROW) },
    { key: 'edit', label: 'Edit', icon: 'pencil', on: onClick(pcFundModal, ROW) },
  ],
  empty: 'No petty cash fund yet.',
})

const voucherList = list<Expense>({
  key: 'pcv',
  title: 'Petty cash vouchers',
  of: 'expenses',
  view: 'exp',
  rows: () => pettyVouchers(CO(), shownFund()?.id ?? ''),
  order: () => ({ by: 'date', down: true }),
  columns: [
    { key: 'date', label: 'Date', kind: 'date', value: ({ date }) => date },
    { key: 'number', label: 'Voucher', kind: 'code', value: ({ number }) => number },
    { key: 'payee', label: 'Paid to', value: ({ payee }) => payee },
    { key: 'desc', label: 'For', value: ({ desc }) => desc },
    {
      key: 'category',
      label: 'Category',
      value: ({ category }) => category,
      words: ({ category }) => isGiven(category),
      extra: true,
    },
    {
      key: 'tax',
      label: () => taxName(CO()),
      kind: 'money',
      value: expense => expTotals(CO(), expense).tax,
      total: true,
      extra: true,
    },
    { key: 'total', label: 'Amount', kind: 'money', value: expense => expTotals(CO(), expense).total, total: true },
    { key: 'receipt', label: 'Receipt', kind: 'code', value: ({ receipt, recNo }) => recNo || (receipt ? '📎' : '') },
  ],
  tools: [drawFunds],
  actions: [{ key: 'print', label: 'Print', icon: 'printer', on: onClick(pcPrint, ROW) }, receiptAction],
  buttons: ['print', 'receipt', 'edit'],
  empty: 'No petty cash vouchers yet',
})

const bookTitle = () => {
  const { from, to } = period()
  return `Petty cash book · ${shownFund()?.name} · ${fdate(from)} to ${fdate(to)}`
}

const book = list<PettyRow>({
  key: 'pcbook',
  title: bookTitle,
  view: 'exp',
  rows() {
    const { from, to } = period()
    return pettyBook(CO(), shownFund()?.id ?? '', from, to)
  },
  columns: [
    { key: 'date', label: 'Date', kind: 'date', value: ({ date }) => date },
    { key: 'ref', label: 'Ref', kind: 'code', value: ({ ref }) => ref },
    {
      key: 'details',
      label: 'Details',
      value: ({ details }) => details,
      // Vouchers name who was paid.
      words: ({ id, ref }) => id === 'opening' || ref === 'TRF',
    },
    { key: 'received', label: 'Received', kind: 'money', value: ({ received }) => received || false, total: true },
    { key: 'paid', label: 'Paid', kind: 'money', value: ({ paid }) => paid || false, total: true },
    { key: 'balance', label: 'Balance', kind: 'money', value: ({ balance }) => balance },
  ],
  tools: [
    drawFunds,
    () => {
      const { from, to } = period()
      return html`${dayTool('From', 'pcb-from', from, setDays, 'from')} ${dayTool('To', 'pcb-to', to, setDays, 'to')}`
    },
  ],
  summary: (_, all) => html`Balance <b>${money(all.at(-1)?.balance)}</b>`,
  empty: '',
})

const sums = list<PettySum>({
  key: 'pcsum',
  title: 'Petty cash by category',
  view: 'exp',
  rows: () => pettySums(CO(), shownFund()?.id ?? ''),
  columns: [
    {
      key: 'month',
      label: 'Month',
      kind: 'code',
      value: ({ month }) => month,
      text: ({ month }) => monthText(month),
      words: true,
    },
    {
      key: 'category',
      label: 'Category',
      value: ({ category }) => category,
      words: ({ category }) => isGiven(category),
    },
    { key: 'count', label: 'Vouchers', kind: 'number', value: ({ count }) => count, total: true },
    { key: 'tax', label: () => taxName(CO()), kind: 'money', value: ({ tax }) => tax, total: true },
    { key: 'total', label: 'Total', kind: 'money', value: ({ total }) => total, total: true },
  ],
  tools: [drawFunds],
  empty: 'Nothing spent yet',
})

const tabs: ListTab[] = [
  { key: 'funds', title: 'Funds', list: fundList },
  { key: 'vch', title: 'Vouchers', list: voucherList },
  { key: 'book', title: 'Petty cash book', list: book },
  { key: 'sum', title: 'By category', list: sums },
]

const drawNone = () => html`
  <section class="card">
    <div class="empty">
      <p>No petty cash fund yet.</p>
      <button class="btn" ${onClick(pcFundModal)}>+ Create a petty cash fund</button>
      <p class="muted">
        A fund is a cash box with a fixed float (e.g. ${money(2000)}) kept by one person. Spend with cash vouchers, then top it
        up from the bank back to its float.
      </p>
    </div>
  </section>`

export function install() {
  NAV.push({
    k: 'petty',
    n: 'Petty cash',
    ic: '👛',
    c: '#be185d',
    f: 'petty',
    perm: 'exp',
    sub: 'Petty cash funds, cash vouchers with receipts and tax, top-up to the fixed float, petty cash book',
  })
  VIEWS.petty = () => {
    const fund = shownFund()
    const add = { label: '+ New fund', on: onClick(pcFundModal) }
    if (!fund) return { acts: [{ ...add, look: 'pri' }], html: drawNone() }
    return {
      fill: true,
      acts: [
        { label: '+ Petty cash voucher', look: 'pri', on: onClick(pcVoucher, fund.id) },
        { label: 'Top-up fund', on: onClick(pcTopup, fund.id) },
        add,
      ],
      html: html`${drawBoxes()}${drawListTabs('petty', tabs)}`,
    }
  }
  bandActs.push({
    view: 'acc',
    act: () => F('petty') && funds(CO()).length > 0 && { label: 'Petty cash', on: onClick(go, 'petty') },
  })
}
