/*
 * Makes blank accounts and transfers, and stores, changes and deletes transfers. Storing and
 * changing share demandMoving, which throws before anything is written. Storing and deleting wrap
 * the record and its audit line in one whole; changing leaves the writing to storeEdited.
 */
import { Refusal } from '../core/access/access'
import { audit } from '../core/audit'
import type { Company } from '../core/company'
import { storeEdited } from '../core/kinds/fields'
import type { CashAccount, MoneyTransfer } from '../core/money/accounts'
import { money } from '../core/money/money'
import { byId, put, remove, whole } from '../core/records/records'
import { today } from '../core/values/dates'
import { gid, num } from '../core/values/values'

export const newAccount = (): CashAccount => ({ id: `ac${gid()}`, name: '', type: 'bank', number: '', opening: 0 })

/**
 * With a single account both sides name it, and with none both are empty, so demandMoving refuses
 * the draft until two different ones are picked.
 */
export const newTransfer = ({ accounts: [first, second] }: Company): MoneyTransfer => ({
  id: `tr${gid()}`,
  date: today(),
  from: first?.id ?? '',
  to: (second ?? first)?.id ?? '',
  amount: 0,
  note: '',
})

function demandMoving({ from, to, amount }: MoneyTransfer, otherwise: string) {
  if (from === to) throw new Refusal('Pick two different accounts', { field: 'to' })
  // Put as "not above zero" so that NaN is refused too, which a test for zero or less would let
  // through.
  if (!(num(amount) > 0)) throw new Refusal(otherwise, { field: 'amount' })
}

/** `called` tells the audit log what it was for. */
export function storeTransfer(company: Company, draft: MoneyTransfer, called = 'Money transferred') {
  const transfer = { ...draft, date: draft.date || today() }
  demandMoving(transfer, 'Enter an amount')
  whole(company, () => {
    put(company, 'transfers', transfer)
    audit(company, called, money(company, transfer.amount))
  })
}

export function deleteTransfer(company: Company, id: string) {
  const transfer = byId(company.transfers, id)
  if (!transfer) return
  whole(company, () => {
    remove(company, 'transfers', id)
    audit(company, 'Transfer deleted', money(company, transfer.amount))
  })
}

export function changeTransfer(company: Company, id: string, changes: Partial<MoneyTransfer>) {
  const transfer = byId(company.transfers, id)
  if (!transfer) return
  // The changes are laid over the full record before the check, so changing only one side to the
  // account on the other is noticed.
  const edited = { ...transfer, ...changes }
  demandMoving(edited, 'Amount must be above zero')
  storeEdited(company, 'transfers', id, edited)
}
