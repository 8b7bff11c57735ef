/*
 * Builds the payments screen: figures on top, then one list of documents that are still open and
 * one of the money that moved. Rows and figures are read from the current company through CO()
 * when they are needed, not when the module loads. Recording, allocating, crediting and refunding
 * are handed to dialogs of neighbouring modules, while deleting a payment and making its receipt
 * are done here. Nothing of this shows until install has run: it registers the menu entry and the
 * view, and adds payment buttons to the document list, the preview and the bands of other screens.
 */
import type { Company } from '../../core/company'
import { accountOf } from '../../core/money/accounts'
import { inCoins, isForeign, isOwed, qfmt } from '../../core/money/money'
import { derived } from '../../core/records/derived'
import { addAfter, differences } from '../../core/records/lists'
import { byId } from '../../core/records/records'
import { recordsThat } from '../../core/records/those'
import { applications, hasCredit } from '../../core/trade/crediting'
import { isNote, isSale } from '../../core/trade/doctypes'
import type { Doc } from '../../core/trade/documents'
import {
  dueDate,
  isOpen,
  openAmount,
  openDocs,
  owedOf,
  statusOf,
  sumOf,
  totalsOf,
  touchedDocs,
} from '../../core/trade/figures'
import { wasOnAccount } from '../../core/trade/onaccount'
import { owedBack } from '../../core/trade/parties'
import {
  hasBounced,
  isFromOpening,
  type Payment,
  payMoved,
  purposeOf,
  withOtherPurpose,
} from '../../core/trade/payments'
import { action, onClick, ROW } from '../../core/ui/actions'
import { askConfirm, askForGood } from '../../core/ui/dialogs'
import { drawFigures } from '../../core/ui/figures'
import type { Field } from '../../core/ui/forms/form'
import { named } from '../../core/ui/forms/options'
import { dashRange } from '../../core/ui/forms/period'
import type { Column } from '../../core/ui/list/columns'
import { inDates } from '../../core/ui/list/filters'
import { list, toAdd } from '../../core/ui/list/list'
import { drawListTabs, type ListTab } from '../../core/ui/list/tabs'
import { stateColumn } from '../../core/ui/pills'
import { CO, counted, F, fdate, money } from '../../core/ui/state'
import { isGiven } from '../../core/values/given'
import { html } from '../../core/values/html'
import { num } from '../../core/values/values'
import { docNext } from '../../documents/editor/draft.view'
import { amountIn, numberColumn, typeColumn } from '../../documents/lists/columns.view'
import { docs } from '../../documents/lists/documents.view'
import { preview, previewButtons } from '../../documents/output/preview.view'
import { refundable } from '../../documents/refundable'
import { go, mayEdit, NAV, VIEWS } from '../../shell/menu/menu.view'
import { bandActs } from '../../shell/window.view'
import { editRec, entryEditor } from '../entries.view'
import { reminder } from '../late/reminder.view'
import { paySuppModal, receiveModal } from './allocating.view'
import { chequeFromPay } from './cheque.view'
import { applyCN, offerCredit } from './crediting.view'
import { payFile } from './payfile.view'
import { accountOptions, payModal } from './payment.view'
import { cashFlow, changePayment, correctedPayment, deletePayment, isTakenBack, METHODS } from './payments'
import { makeReceipt, withReceipt } from './receipts'
import { refundDoc, refundPay } from './refund.view'
import { refundOf } from './refunds'

/**
 * Whatever is not a sale counts as a bill, so a document is on exactly one of the two sides.
 */
const isBill = (doc: Doc) => !isSale(doc)

const openFor = (key: string, label: string, isOurs: (doc: Doc) => boolean): Column<Doc> => ({
  key,
  label,
  kind: 'money',
  // A document of the other side gives false and not an amount, which keeps it out of this side's
  // sum.
  value: doc => isOurs(doc) && openAmount(CO(), doc),
})
/**
 * These two are not among the columns of the list below. They exist for its summary, which adds up
 * each side by itself.
 */
const [COLLECT, OWED] = [openFor('collect', 'To collect', isSale), openFor('owed', 'To pay', isBill)]

const open = list<Doc>({
  key: 'open',
  title: 'Awaiting payment',
  view: 'pay',
  rows: () => openDocs(CO()),
  touches: touchedDocs,
  // What falls due first stands on top.
  order: () => ({ by: 'due', down: false }),
  hint: 'Search number or party',
  columns: [
    { ...numberColumn, label: 'Document' },
    { ...typeColumn, extra: true },
    { key: 'party', label: 'Party', value: ({ partyName }) => partyName },
    { key: 'due', label: 'Due', kind: 'date', value: doc => dueDate(CO(), doc) },
    {
      key: 'total',
      label: 'Total',
      kind: 'money',
      value: doc => totalsOf(CO(), doc).total,
      // The value stays a bare number, while the text is written for the document it belongs to,
      // since documents can be in different currencies.
      text: doc => amountIn(doc, totalsOf(CO(), doc).total),
      extra: true,
    },
    {
      key: 'balance',
      label: 'Balance',
      kind: 'money',
      value: doc => owedOf(CO(), doc),
      text: doc => amountIn(doc, owedOf(CO(), doc)),
    },
    stateColumn(doc => statusOf(CO(), doc)),
  ],
  filters: [
    {
      key: 'side',
      label: 'Side',
      options: () => [
        ['', 'In and out'],
        ['c', 'To collect'],
        ['s', 'To pay'],
      ],
      // For 'c' this keeps the sales, and for 's' both sides of the comparison are false for a
      // bill, which keeps the bills.
      keeps: side => doc => isSale(doc) === (side === 'c'),
    },
  ],
  actions: [
    { key: 'pay', label: 'Record payment', icon: 'banknote', on: onClick(payModal, ROW), when: isSale },
    { key: 'bill', label: 'Pay bill', icon: 'banknote', on: onClick(payModal, ROW), when: isBill },
    { key: 'view', label: 'View', icon: 'eye', on: onClick(preview, ROW) },
    { key: 'reminder', label: 'Reminder', icon: 'bell', on: onClick(reminder, ROW), when: isSale },
  ],
  summary(found, _, sum) {
    // Adds up only the documents that were found, so a search or filter changes the sums too. A
    // side without anything open is left out: invoices of 100 and 50 and no bills give 2 open and
    // 150 to collect.
    const [collect, owed] = [sum(COLLECT), sum(OWED)]
    return html`
      <b>${qfmt(CO(), found.length)}</b> open
      ${collect > 0 && html`· <b>${money(collect)}</b> to collect`}
      ${owed > 0 && html`· <b>${money(owed)}</b> to pay`}`
  },
  // An empty list does not mean that all is settled. If invoices of 100 and 50 are paid and a
  // credit note of 100 follows, nothing is open but the customer is owed 100, so that is told
  // instead of the praise.
  empty() {
    const back = owedBack(CO())
    return isOwed(CO(), back)
      ? `Nothing is left to collect or to pay, but customers are owed ${money(back)}: refund it, or take it off their next invoices.`
      : 'Everything is paid. Well done!'
  },
})

/**
 * makeReceipt takes a list because one receipt can cover several payments; here it is a single
 * one. With an unknown id, or when no receipt comes back, nothing opens.
 */
const receiptFrom = action('receiptFrom', { edit: 'pay' }, (id: string) => {
  const payment = byId(CO().payments, id)
  const receipt = payment && makeReceipt(CO(), [payment])
  if (receipt) return preview(receipt.id)
})

/**
 * Asks before deleting, with a question that fits the kind of payment. The company is read once
 * before the wait, so the answer applies to the company that was asked about. An unknown id ends
 * without a question.
 */
const delPay = action('delPay', { right: 'del', edit: 'pay' }, async (id: string) => {
  const company = CO()
  const payment = byId(company.payments, id)
  if (!payment) return
  const { number, party } = purposeOf(company, payment)
  // The amount is told in the currency of the document it paid. A payment without a document
  // passes no currency.
  const amount = money(payment.amount, byId(company.docs, payment.docId)?.cur)
  // Money that was on account before does not vanish with the payment: removing the record only
  // frees it again. That is why this case gets a plain confirmation and the other a warning with
  // all its details. Both end in deletePayment.
  const isUsed = wasOnAccount(payment)
  const sure = isUsed
    ? await askConfirm(`Take this payment off ${number}? The money is on account again.`, 'Take off')
    : await askForGood('Delete this payment?', amount, party, number, fdate(payment.date))
  if (sure) deletePayment(company, id)
})

/** Credit notes taken off invoices moved no money, and are taken back where they were used. */
const moneyMoved = recordsThat('payments', payment => !payment.cnApp || isFromOpening(payment))

/** The payments that look different after a change: also cheques that bounced meanwhile. */
function* touched(company: Company, before: Company) {
  yield* withOtherPurpose(company, before)
  // When a cheque bounces, a new payment points to it through bounceOf while the cheque's own
  // record may stay as it was. Its row gains a badge all the same, so it has to be named here to
  // be drawn again.
  for (const { bounceOf } of differences(before.payments, company.payments)) yield byId(company.payments, bounceOf)
}

/** What a party had with us before came into no account now. */
const isMoney = (payment: Payment) => !isFromOpening(payment)

/** What came in, below zero for what went out. */
const cash = (payment: Payment) => payMoved(CO(), payment)
/**
 * The direction comes from the sign and not from the party: a refund to a customer is out. A
 * payment that moves exactly zero counts as out as well.
 */
const isIn = (payment: Payment) => cash(payment) > 0

const all = list<Payment>({
  key: 'payments',
  title: 'Payments',
  view: 'pay',
  // Applied credit notes are left out here, but what was brought in from an opening stays in the
  // list.
  rows: () => moneyMoved(CO()),
  touches: touched,
  // The latest payments stand on top, the other way round than in the list of open documents.
  order: () => ({ by: 'date', down: true }),
  hint: 'Search document, party, method or note',
  columns: [
    { key: 'date', label: 'Date', kind: 'date', value: ({ date }) => date },
    {
      key: 'way',
      label: 'In / out',
      kind: 'code',
      value: payment => (isIn(payment) ? 'In' : 'Out'),
      words: true,
      draw: (way, payment) => html`<span class="pill ${isIn(payment) ? 'st-paid' : 'st-overdue'}">${way}</span>`,
    },
    {
      key: 'document',
      label: 'Document',
      value: payment => purposeOf(CO(), payment).number,
      // A payment for neither a document nor an expense has no number of its own to show, so its
      // entry is treated as words.
      words: ({ docId, expId }) => !docId && !expId,
    },
    { key: 'kind', label: 'Kind', value: payment => purposeOf(CO(), payment).kind, words: true, behind: 'document' },
    { key: 'party', label: 'Party', value: payment => purposeOf(CO(), payment).party },
    {
      key: 'method',
      label: 'Method',
      kind: 'code',
      value: ({ method }) => method,
      // Only methods from METHODS count as words; one that a payment brought along itself is shown
      // as it is. ownMethod is declared further down, which works because this function runs after
      // the module has loaded.
      words: payment => !ownMethod(payment).length,
      extra: true,
    },
    {
      key: 'account',
      label: 'Account',
      // Opening amounts came into no account, so the column stays empty for them even if the
      // record names one.
      value: payment => (isMoney(payment) ? accountOf(CO(), payment.accountId)?.name : ''),
      words: ({ accountId }) => isGiven(accountOf(CO(), accountId)?.name),
      extra: true,
    },
    { key: 'note', label: 'Note', value: ({ note }) => note, extra: true },
    { key: 'amount', label: 'Amount', kind: 'money', value: cash },
  ],
  badges: [
    payment =>
      (payment.bounceOf !== undefined || hasBounced(CO(), payment)) &&
      html`<span class="pill st-overdue">Bounced</span>`,
  ],
  filters: [...inDates],
  actions: [
    {
      key: 'receipt',
      label: 'Receipt',
      icon: 'receipt',
      on: onClick(receiptFrom, ROW),
      // A receipt needs money that really came in and a document that still exists, so an advance
      // without a document offers none.
      when: payment => isMoney(payment) && isIn(payment) && byId(CO().docs, payment.docId) !== undefined,
    },
    {
      key: 'refund',
      label: 'Refund',
      icon: 'rotate-ccw',
      on: onClick(refundPay, ROW),
      when: payment => refundOf(CO(), payment) !== undefined,
    },
    {
      key: 'cheque',
      label: 'Cheque',
      icon: 'printer',
      on: onClick(chequeFromPay, ROW),
      // A cheque is written only for money that goes out, and only where that feature is switched
      // on.
      when: payment => F('cheque') && isMoney(payment) && !isIn(payment),
    },
    {
      key: 'edit',
      label: 'Edit',
      icon: 'pencil',
      on: onClick(editRec, 'payments', ROW),
      // Opening amounts cannot be edited here, though the next action still lets them be deleted.
      // A payment that was taken back allows neither.
      when: payment => isMoney(payment) && !isTakenBack(CO(), payment),
    },
    {
      key: 'del',
      label: 'Delete',
      icon: 'trash-2',
      on: onClick(delPay, ROW),
      when: payment => !isTakenBack(CO(), payment),
    },
  ],
  open: 'edit',
  // The same entry serves as the first button of the screen, which install fetches with toAdd.
  add: () => ({ label: '+ Receive from customer', on: onClick(receiveModal) }),
  empty: 'No payments yet',
})

/** The lists of the screen. */
export const payTabs: ListTab[] = [
  { key: 'open', title: 'Awaiting payment', list: open },
  { key: 'all', title: 'All payments', list: all },
]

/**
 * Makes a figure for one side: how many documents are open and what they add up to. It takes the
 * company as its argument and does not read CO(), so the result depends on that company alone.
 */
const openOf = (fits: (doc: Doc) => boolean) =>
  derived((company: Company) => {
    const found = openDocs(company).filter(fits)
    return { count: found.length, sum: sumOf(company, found, openAmount) }
  })
const [invoices, bills] = [openOf(isSale), openOf(isBill)]

/**
 * The period applies to the first two figures only. What is left to collect and to pay is the
 * state of now, whatever period is chosen.
 */
function drawSums() {
  const company = CO()
  const period = dashRange()
  const { received, paid } = cashFlow(company, period)
  // The name of the period stands in the middle of a label, hence the small letters.
  const when = period.lbl.toLowerCase()
  return drawFigures([
    { label: `Received · ${when}`, value: money(received), color: '#15803d' },
    { label: `Paid out · ${when}`, value: money(paid), color: '#b91c1c' },
    {
      label: 'Still to collect',
      value: money(invoices(company).sum),
      note: counted(invoices(company).count, 'open invoice'),
    },
    {
      label: 'Bills to pay',
      value: money(bills(company).sum),
      note: counted(bills(company).count, 'open bill'),
      color: '#7c3aed',
    },
  ])
}

/**
 * Returns a list of none or one, so that it can be spread into the options: a method known to
 * METHODS gives an empty list, any other gives itself.
 */
const ownMethod = ({ method = '' }: Payment) => (METHODS.some(name => name === method) ? [] : [method])

/** What can be corrected of a saved payment. What it was for stays. */
const paymentFields: Field<Payment>[] = [
  { key: 'date', label: 'Date', kind: 'date' },
  {
    key: 'amount',
    label: 'Amount',
    kind: 'money',
    // The amount is in the currency of the document, so that currency stands next to the field.
    // Without a document there is nothing to show.
    beside: ({ docId }) => html`${byId(CO().docs, docId)?.cur}`,
  },
  {
    key: 'rate',
    label: 'Rate on payment date',
    kind: 'number',
    // A rate matters only if the document is in a foreign currency; a payment without a document
    // has none to ask about.
    when: ({ docId }) => isForeign(CO(), byId(CO().docs, docId)?.cur),
  },
  {
    key: 'method',
    label: 'Method',
    // The payment's own method is added to the known ones. Otherwise a method missing from METHODS
    // could not be shown as chosen when the payment is edited.
    options: payment => named([...METHODS, ...ownMethod(payment)]),
  },
  {
    key: 'accountId',
    label: 'Account',
    options: accountOptions,
    // Hidden when the account cannot be found. A payment saved without an account still shows the
    // field, because the editor fills in the first account before this is asked.
    when: ({ accountId }) => accountOf(CO(), accountId) !== undefined,
  },
  { key: 'note', label: 'Note / reference', width: 'wide' },
  { key: 'chqNo', label: 'Cheque no.', when: () => F('pdc') },
  { key: 'chqDate', label: 'Cheque date', kind: 'date', when: () => F('pdc') },
  { key: 'bank', label: 'Cheque bank', when: () => F('pdc') },
]

/**
 * Hooks payments into the rest of the program by adding to lists that other modules own. It adds
 * again on every call, so it must run just once. The new buttons are placed behind the entries
 * 'convert' and 'edit', and so rely on those keys.
 */
export function install() {
  NAV.push({
    k: 'pay',
    n: 'Payments',
    ic: '$',
    c: '#15803d',
    f: 'pay',
    sub: 'Money received from customers and paid to suppliers',
    lists: () => payTabs,
  })
  // A function, so that the buttons and figures follow the company, its features and the user's
  // rights each time the screen is drawn.
  VIEWS.pay = () => ({
    fill: true,
    acts: [
      toAdd(all),
      { label: 'Pay supplier', on: onClick(paySuppModal) },
      F('exp') && mayEdit('pay') && { label: 'Pay expense', on: onClick(go, 'exp') },
      { label: 'Pay suppliers (bank file)', on: onClick(payFile) },
    ],
    html: html`${drawSums()}${drawListTabs('pay', payTabs)}`,
  })
  // Lets a credit note be offered against its invoice right after it was saved.
  docNext.push(offerCredit)
  const isDue = (doc: Doc) => isOpen(CO(), doc)
  // A note that is used up still qualifies as long as it is applied somewhere, because the same
  // dialog takes it back. A note of 60 applied in full has no credit left but one application, so
  // the button stays.
  const canCredit = (doc: Doc) => hasCredit(CO(), doc) || (isNote(doc) && applications(CO(), doc).length > 0)
  const canRefund = ({ id }: Doc) => refundable(CO(), { docId: id }) > 0
  addAfter(
    docs.actions,
    'convert',
    { key: 'pay', label: 'Pay', icon: 'banknote', on: onClick(payModal, ROW), when: isDue },
    {
      key: 'credit',
      label: 'Apply to invoice',
      icon: 'receipt',
      on: onClick(applyCN, ROW),
      // This entry and the next run the same action and differ only in their label. The side of
      // the document decides which one shows, so both never appear together.
      when: doc => isSale(doc) && canCredit(doc),
    },
    {
      key: 'return',
      label: 'Apply to bill',
      icon: 'receipt',
      on: onClick(applyCN, ROW),
      when: doc => isBill(doc) && canCredit(doc),
    },
    { key: 'refund', label: 'Refund', icon: 'rotate-ccw', on: onClick(refundDoc, ROW), when: canRefund },
  )
  // The list actions above get their id from the clicked row. A preview shows a single document,
  // so here the handler is made from its id.
  const paying = { stored: true, on: (id: string) => onClick(payModal, id) } as const
  const crediting = { stored: true, on: (id: string) => onClick(applyCN, id) } as const
  const refunding = { stored: true, on: (id: string) => onClick(refundDoc, id) } as const
  // Refunding appears under two keys with opposite conditions: for a note it is an ordinary
  // button, for other documents it is marked as rare.
  addAfter(
    previewButtons,
    'edit',
    { key: 'pay', label: 'Record payment', ...paying, when: doc => isDue(doc) && isSale(doc) },
    { key: 'bill', label: 'Pay bill', ...paying, when: doc => isDue(doc) && isBill(doc) },
    { key: 'credit', label: 'Apply to invoice', ...crediting, when: doc => isSale(doc) && canCredit(doc) },
    { key: 'return', label: 'Apply to bill', ...crediting, when: doc => isBill(doc) && canCredit(doc) },
    { key: 'payout', label: 'Refund', ...refunding, when: doc => isNote(doc) && canRefund(doc) },
    { key: 'refund', label: 'Refund', ...refunding, rare: true, when: doc => !isNote(doc) && canRefund(doc) },
  )
  // The feature is asked inside act, not during installation, so switching payments on or off
  // later still counts.
  bandActs.push(
    { view: 'sales', act: () => F('pay') && { label: 'Receive payment', on: onClick(receiveModal) } },
    { view: 'purch', act: () => F('pay') && { label: 'Pay supplier', on: onClick(paySuppModal) } },
  )
  // Supplies the editor behind the edit action of the payments list. The amount is shown without
  // its sign, so a refund stored as -100 begins as 100, and changePayment and correctedPayment
  // deal with what was entered. withReceipt is passed as the step that follows.
  entryEditor('payments', {
    module: 'pay',
    title: () => 'Edit payment',
    fields: paymentFields,
    // Money that was paid back is below zero, but nobody writes it so. Money on account may pay a part of a foreign coin.
    begin: payment => ({
      ...payment,
      amount: inCoins(CO(), Math.abs(num(payment.amount)), byId(CO().docs, payment.docId)?.cur),
      accountId: payment.accountId || CO().accounts[0]?.id,
    }),
    change: changePayment,
    correct: correctedPayment,
    follow: withReceipt,
  })
}
