import { inCoins, isForeign, isOwed } from '../../core/money/money'
import { fxRateOn } from '../../core/money/rates'
import { byId } from '../../core/records/records'
import { isSale } from '../../core/trade/doctypes'
import { type Doc, rate } from '../../core/trade/documents'
import { demandPosted, docBalance, typeDir } from '../../core/trade/payments'
import { action, onClick } from '../../core/ui/actions'
import { attempt } from '../../core/ui/attempt'
import { askConfirm, closeModal, mainButton, openModal, toast } from '../../core/ui/dialogs'
import { type Field, form } from '../../core/ui/forms/form'
import { choicesOf, named } from '../../core/ui/forms/options'
import { CO, F, fdate, money, SET } from '../../core/ui/state'
import { type Html, html } from '../../core/values/html'
import { type Figure, num } from '../../core/values/values'
import { getD, viewing } from '../../documents/access.view'
import { itemFromAccount, partyWith, payerOf } from './onaccount'
import { docItem, type OpenItem } from './openitems'
import { accountFor, excess, METHODS, newEntry, type PayEntry, type PayOptions, payDocument, payRate } from './payments'

export interface PayDraft extends PayEntry {
  /** Whether a Receipt is made over it. */
  receipt: boolean
  /** Whether the party's account pays first. */
  fromAccount: boolean
  /** What the currency of a foreign document is worth on the day. */
  rate?: Figure
}

/** What differs between the dialogs of payments. */
interface Words {
  /** What the amount is called. */
  amount: string
  /** The tick for a Receipt, if there is one. */
  receipt?: string
  /** What the party's account can pay, in words, and what is left to pay then or without it. */
  account?: () => string | false
  due?: (draft: Pick<PayDraft, 'fromAccount' | 'date'>) => number
  /** The document that is paid, or paid back. */
  doc?: () => Doc | undefined
}

let words: Words
/** Whether the user has chosen the account: the method doesn't then. */
let hasAccount = false

function methodChosen(draft: PayDraft) {
  if (!hasAccount) draft.accountId = accountFor(CO(), draft.method, draft.accountId)
}

/** What is due follows another choice. An amount that somebody typed is what was paid. */
function follow(draft: PayDraft, before: Partial<PayDraft>) {
  if (num(draft.amount) === words.due?.({ ...draft, ...before })) draft.amount = words.due(draft)
}

/** The document that is paid, while it is in another currency. */
function foreignDoc(): Doc | undefined {
  const doc = words.doc?.()
  return isForeign(CO(), doc?.cur) ? doc : undefined
}

const mayBeCheque = () => F('pdc')

export const accountOptions = () => choicesOf(CO().accounts)

/** The same for every payment, whatever it is for. */
export const payFields: Field<PayDraft>[] = [
  {
    key: 'fromAccount',
    label: () => words.account?.() || '',
    kind: 'checkbox',
    width: 'full',
    when: () => Boolean(words.account?.()),
    changed: (draft, before) => follow(draft, { fromAccount: before === true }),
  },
  { key: 'amount', label: () => words.amount, kind: 'money' },
  {
    key: 'date',
    label: 'Date',
    kind: 'date',
    changed(draft, before) {
      const doc = foreignDoc()
      const found = doc && fxRateOn(CO(), doc.cur, draft.date)
      if (found) draft.rate = found.rate
      follow(draft, { date: String(before) })
    },
  },
  { key: 'method', label: 'Method', options: () => named(METHODS), changed: methodChosen },
  {
    key: 'accountId',
    label: 'Account',
    options: accountOptions,
    changed() {
      hasAccount = true
    },
  },
  { key: 'note', label: 'Note / transfer ref.', width: 'wide' },
  {
    key: 'chqNo',
    label: 'Cheque no.',
    when: mayBeCheque,
    changed(draft) {
      if (!draft.chqNo) return
      draft.method = 'Cheque'
      methodChosen(draft)
    },
  },
  { key: 'chqDate', label: 'Cheque date (future = post-dated)', kind: 'date', when: mayBeCheque },
  { key: 'bank', label: 'Cheque bank', when: mayBeCheque },
  {
    key: 'receipt',
    label: () => words.receipt ?? '',
    kind: 'checkbox',
    width: 'full',
    when: () => words.receipt !== undefined,
  },
  {
    key: 'rate',
    label: () => `Rate on payment date: 1 ${foreignDoc()?.cur} = ? ${SET().currency}`,
    kind: 'number',
    part: 'rate',
    when: () => foreignDoc() !== undefined,
    missing: ({ amount, rate }) =>
      num(amount) && !(num(rate) > 0) ? 'Enter the exchange rate on the payment date' : undefined,
  },
]
export const payForm = form('py', payFields)

/** Begins a payment of an amount in some currency. */
export function beginPayment(amount: number, cur: string | undefined, called: Words, more: Partial<PayDraft> = {}) {
  words = called
  hasAccount = false
  const entry = newEntry(CO(), inCoins(CO(), amount, cur), more.accountId)
  const doc = foreignDoc()
  const own = doc && { rate: payRate(CO(), doc, entry.date).worth }
  payForm.start({ ...entry, ...own, receipt: false, fromAccount: called.account !== undefined, ...more })
}

/** Begins a payment of one item, less what its party has on account. */
export function payItem(item: () => OpenItem, called: Words, more?: Partial<PayDraft>) {
  const cur = item().doc?.cur
  const left = (fromAccount: boolean) => inCoins(CO(), itemFromAccount(CO(), item(), fromAccount).item.balance, cur)
  const due: Words['due'] = ({ fromAccount }) => left(fromAccount)
  const account = () => {
    const used = left(false) - left(true)
    return isOwed(CO(), used, cur) && `Use ${money(used, cur)} on account first`
  }
  beginPayment(left(true), cur, { ...called, account, due, doc: () => item().doc }, more)
}

/** What a payment gains or loses because its day has another rate than its document. */
function fxPayHint(doc: Doc): Html | false {
  const { amount, rate: worth, fromAccount } = payForm.draft()
  const paid = num(amount) - excess(CO(), itemFromAccount(CO(), docItem(CO(), doc), fromAccount).item, amount)
  if (!paid || !num(worth)) return false
  const gain = typeDir(doc.type) * paid * (num(worth) - rate(CO(), doc))
  return html`<b>${gain < 0 ? 'Exchange loss' : 'Exchange gain'} on this payment: ${money(Math.abs(gain))}</b>`
}

/** What a foreign document was worth, and is on the day of its payment. */
export function fxPayBox(): Html | false {
  const doc = foreignDoc()
  if (!doc) return false
  const found = fxRateOn(CO(), doc.cur, payForm.draft().date)
  const source = found
    ? `From the rate table (${fdate(found.date)}, ${found.src}).`
    : 'No rate in the table for today – check it.'
  return html`
    ${payForm.draw('rate')}
    <dl class="totals"><dt>Invoice rate</dt><dd>${rate(CO(), doc)} (${fdate(doc.rateDate || doc.date)})</dd></dl>
    <p class="muted">${source} The difference to the invoice rate is booked as exchange gain / loss.</p>
    <p>${fxPayHint(doc)}</p>`
}

/** What was typed, apart from what is to be done with it. */
export function readPayment(): { entry: PayEntry; options: PayOptions } {
  const { receipt, fromAccount, rate, ...entry } = payForm.read()
  return { entry, options: { receipt, fromAccount, rate } }
}

/** Whether the user wants to save more than is open. */
export function agrees(of: OpenItem, { amount }: PayEntry, { fromAccount }: PayOptions): boolean | Promise<boolean> {
  const { doc, expense } = of
  const over = excess(CO(), itemFromAccount(CO(), of, fromAccount).item, amount)
  if (!over) return true
  const more = `${money(over, doc?.cur)} more than is open of ${(doc ?? expense)?.number}.`
  const party = partyWith(CO(), payerOf(of))
  return party
    ? askConfirm(`${more} Keep that on account of ${party.name}?`, 'Keep on account')
    : askConfirm(`${more} Save it all the same?`, 'Save anyway')
}

const savePay = action(
  'savePay',
  (id: string) => ({ ...viewing(id), edit: 'pay' }),
  async (id: string) => {
    const { entry, options } = readPayment()
    if (!(await agrees(docItem(CO(), getD(id)), entry, options))) return
    const doc = getD(id)
    const held = payDocument(CO(), doc, entry, options)
    closeModal(true)
    const paid = num(entry.amount) ? `Payment of ${money(entry.amount, doc.cur)}` : 'Payment with money on account'
    toast(held ?? `${paid} saved`, 'ok')
  },
)

/** Pays a document only with what its party has on account. */
export const useAccount = action(
  'useAccount',
  (id: string) => ({ ...viewing(id), edit: 'pay' }),
  (id: string, isInDialog = false) => {
    const doc = getD(id)
    const before = docBalance(CO(), doc)
    payDocument(CO(), doc, newEntry(CO(), 0), { fromAccount: true })
    if (isInDialog) closeModal(true)
    toast(`${money(before - docBalance(CO(), doc), doc.cur)} on account used for ${doc.number}`, 'ok')
  },
)

/** Other ways to pay a document. They stand below its payment. */
export const payLinks: ((doc: Doc) => Html | false)[] = []

export const payModal = action(
  'payModal',
  (id: string) => ({ ...viewing(id), edit: 'pay' }),
  (id: string) => {
    const doc = getD(id)
    demandPosted(doc)
    payItem(() => docItem(CO(), getD(id)), {
      amount: `Amount (${doc.cur || SET().currency})`,
      receipt: isSale(doc) ? 'Also create a Receipt document' : undefined,
    })
    const body = () => {
      const paid = byId(CO().docs, id) ?? doc
      return html`
        ${payForm.draw()}
        ${fxPayBox()}
        <p class="muted">Balance before this payment: <b>${money(docBalance(CO(), paid), paid.cur)}</b></p>
        ${payLinks.map(link => attempt(() => link(paid)))}`
    }
    const save = mainButton('Save payment', onClick(savePay, id))
    openModal(`${isSale(doc) ? 'Record payment' : 'Pay bill'} · ${doc.number}`, body, {
      footer: () => html`
        ${words.account?.() && html`<button class="btn" ${onClick(useAccount, id, true)}>Pay with money on account</button>`}
        ${save()}`,
    })
  },
)
