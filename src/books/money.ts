/*
 * Turns payments, credit notes taken off invoices, expenses and transfers into journal entries.
 * Payments and expenses are posted record by record, so that the journal can make single days
 * again; the other two go through their whole list. An expense credits its supplier or the shared
 * payable ledger, and its payment finds that same ledger through the same function, so the debt
 * closes where it was opened. Exchange differences go to FX.
 */
import type { Company } from '../core/company'
import { differences } from '../core/records/lists'
import { allBy, byId } from '../core/records/records'
import { recordsThat } from '../core/records/those'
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
import { credit, debit, type JournalSource, type RecordSource, withAmounts } from './entries'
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
  // An advance: the payment names a party but no document. Any type other than 's' counts as a
  // customer's.
  if (partyId && !docId) {
    const ledger = (ptype === 's' ? 'S:' : 'C:') + partyId
    return { ledger, ref: 'ADV', name: `${ledgerInfo(company, ledger).name} (advance)` }
  }
  const doc = byId(company.docs, docId)
  return doc && { ledger: partyLedger(company, doc), ref: doc.number, name: doc.partyName ?? '' }
}

export const payments: RecordSource<'payments'> = {
  of: 'payments',
  day: payDate,
  // The journal finds changed payments by itself. These are unchanged ones whose entries may still
  // differ: an advance, for one, carries the name of its party.
  *touched(company, before) {
    const { payments, docs, customers, suppliers, accounts } = company
    yield* withOtherPurpose(company, before)
    for (const { id } of [...differences(before.customers, customers), ...differences(before.suppliers, suppliers)]) {
      yield* allBy(payments, 'partyId', id)
      for (const doc of allBy(docs, 'partyId', id)) yield* allBy(payments, 'docId', doc.id)
    }
    // What names no account counts in the first one.
    if (accounts[0] !== before.accounts[0]) yield* payments.filter(({ accountId }) => !accountId)
  },
  post(company, payment, post) {
    // What has cnApp is left to appliedNotes, unless it comes out of an opening balance.
    if (!payOk(payment) || (payment.cnApp && !isFromOpening(payment))) return
    const settled = settles(company, payment)
    if (!settled) return
    const way = payDir(company, payment)
    // The sign tells the direction: below zero money went out, and the entry becomes a “Payment”.
    const moved = way * payCash(company, payment)
    // The party's debt was worth what the document's rate says.
    const owed = way * payBase(company, payment)
    // Out of an opening balance nothing moves but an exchange difference.
    const paid = isFromOpening(payment)
      ? [debit(settled.ledger, moved - owed)]
      : [debit(moneyLedger(company, payment.accountId), moved), credit(settled.ledger, owed)]
    // FX takes what keeps the entry even. If 370 comes in for a debt booked at 360, the account
    // gets 370, the party 360 and FX 10. Out of an opening balance, only the 10 moves, from the
    // party's ledger to FX.
    post({
      date: payDate(payment),
      ref: settled.ref,
      type: moved < 0 ? 'Payment' : 'Receipt',
      narr: settled.name + (payment.chqNo ? ` · chq ${payment.chqNo}` : '') + (payment.bounceOf ? ' · bounced' : ''),
      lines: withAmounts([...paid, credit('FX', moved - owed)]),
      src: { k: 'pay', id: payment.id },
    })
  },
}

const applied = recordsThat('payments', ({ cnApp }) => cnApp)

/** A credit note may have had another rate than the invoice that it was taken off. */
export const appliedNotes: JournalSource = (company, post) => {
  for (const payment of applied(company)) {
    const invoice = byId(company.docs, payment.docId)
    const note = invoice && isPayable(invoice) && appliedTo(company, invoice, payment)
    if (!note) continue
    // For an incoming 100 with the invoice at 3.7 and the note at 3.6, 10 is lost: FX is debited
    // and the party credited. Equal rates give 0.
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

export const expenses: RecordSource<'expenses'> = {
  of: 'expenses',
  day: ({ date }) => date,
  // No other days to add: only those of changed expenses are made again.
  touched: () => [],
  post(company, expense, post) {
    const { net, tax, total } = expTotals(company, expense)
    // The entry is even only while net and tax add up to the total: 100 and 5 against 105.
    post({
      date: expense.date,
      ref: expense.number,
      type: 'Expense',
      narr: payee(expense),
      lines: [debit(expenseLedger(expense), net), debit('VAT_IN', tax), credit(expenseParty(expense), total)],
      src: { k: 'exp', id: expense.id },
      cc: expense.cc,
    })
  },
}

/**
 * The receiving account is debited and the giving one credited with the same amount. A side that
 * names no account falls to the first one.
 */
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
