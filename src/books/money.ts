import type { Company } from '../core/company'
import { derivedById } from '../core/records/derived'
import { differences } from '../core/records/lists'
import { allBy, byId } from '../core/records/records'
import { isPayable, typeName } from '../core/trade/doctypes'
import { rate } from '../core/trade/documents'
import { type Expense, expTotals } from '../core/trade/expenses'
import {
  appliedTo,
  isFromOpening,
  type Payment,
  payBase,
  payCash,
  payDate,
  payDir,
  payOk,
  withOtherPurpose,
} from '../core/trade/payments'
import { num } from '../core/values/values'
import { credit, debit, type JournalEntry, type JournalSource, withAmounts } from './entries'
import { ledgerInfo, moneyLedger } from './ledgers'
import { partyLedger } from './trade'

/** The ledger in which an expense is booked. */
export const expenseLedger = ({ category }: Expense) => `X:${category || 'Other'}`

const expenseParty = ({ supplierId }: Expense) => (supplierId ? `S:${supplierId}` : 'AP_EXP')
const payee = ({ payee, category }: Expense) => payee || category

/** What a payment settles; nothing when that is gone. */
function settles(company: Company, { docId, expId, partyId, ptype }: Payment) {
  if (expId) {
    const expense = byId(company.expenses, expId)
    return expense && { ledger: expenseParty(expense), ref: expense.number, name: payee(expense) }
  }
  if (partyId && !docId) {
    const ledger = (ptype === 's' ? 'S:' : 'C:') + partyId
    return { ledger, ref: 'ADV', name: `${ledgerInfo(company, ledger).name} (advance)` }
  }
  const doc = byId(company.docs, docId)
  return doc && { ledger: partyLedger(company, doc), ref: doc.number, name: doc.partyName ?? '' }
}

/** The payments whose entries may say something else than before. */
function* touched(company: Company, before: Company) {
  const { payments, docs, customers, suppliers, accounts } = company
  const changed = [...differences(before.payments, payments), ...withOtherPurpose(company, before)]
  for (const { id } of [...differences(before.customers, customers), ...differences(before.suppliers, suppliers)]) {
    changed.push(...allBy(payments, 'partyId', id))
    for (const doc of allBy(docs, 'partyId', id)) changed.push(...allBy(payments, 'docId', doc.id))
  }
  // What names no account counts in the first one.
  if (accounts[0] !== before.accounts[0]) changed.push(...payments.filter(({ accountId }) => !accountId))
  for (const { id } of changed) yield id
}

const entryOf = derivedById(touched, (company, id): JournalEntry | null => {
  const payment = byId(company.payments, id)
  if (!payment || !payOk(payment) || (payment.cnApp && !isFromOpening(payment))) return null
  const settled = settles(company, payment)
  if (!settled) return null
  const way = payDir(company, payment)
  const moved = way * payCash(company, payment)
  // The party's debt was worth what the document's rate says.
  const owed = way * payBase(company, payment)
  // Out of an opening balance nothing moves but an exchange difference.
  const paid = isFromOpening(payment)
    ? [debit(settled.ledger, moved - owed)]
    : [debit(moneyLedger(company, payment.accountId), moved), credit(settled.ledger, owed)]
  return {
    date: payDate(payment),
    ref: settled.ref,
    type: moved < 0 ? 'Payment' : 'Receipt',
    narr: settled.name + (payment.chqNo ? ` · chq ${payment.chqNo}` : '') + (payment.bounceOf ? ' · bounced' : ''),
    lines: withAmounts([...paid, credit('FX', moved - owed)]),
    src: { k: 'pay', id: payment.id },
  }
})

export const payEntry = (company: Company, { id }: Payment) => entryOf(company, id)

export const payments: JournalSource = (company, post) => {
  for (const payment of company.payments) {
    const entry = payEntry(company, payment)
    if (entry) post(entry)
  }
}

/** A credit note may have had another rate than the invoice that it was taken off. */
export const appliedNotes: JournalSource = (company, post) => {
  for (const payment of company.payments) {
    const invoice = payment.cnApp ? byId(company.docs, payment.docId) : undefined
    const note = invoice && isPayable(invoice) && appliedTo(company, invoice, payment)
    if (!note) continue
    const lost = payDir(company, payment) * num(payment.amount) * (rate(company, invoice) - rate(company, note))
    post({
      date: payDate(payment),
      ref: invoice.number,
      type: 'Exchange difference',
      narr: `${typeName(company, note.type)} ${note.number}`,
      lines: [debit('FX', lost), credit(partyLedger(company, invoice), lost)],
      src: { k: 'pay', id: payment.id },
    })
  }
}

export const expenses: JournalSource = (company, post) => {
  for (const expense of company.expenses) {
    const { net, tax, total } = expTotals(company, expense)
    post({
      date: expense.date,
      ref: expense.number,
      type: 'Expense',
      narr: payee(expense),
      lines: [debit(expenseLedger(expense), net), debit('VAT_IN', tax), credit(expenseParty(expense), total)],
      src: { k: 'exp', id: expense.id },
      cc: expense.cc,
    })
  }
}

export const transfers: JournalSource = (company, post) => {
  for (const { id, date, from, to, amount, note } of company.transfers)
    post({
      date,
      ref: 'TRF',
      type: 'Contra',
      narr: note || 'Transfer',
      lines: [debit(moneyLedger(company, to), num(amount)), credit(moneyLedger(company, from), num(amount))],
      src: { k: 'trf', id },
    })
}
