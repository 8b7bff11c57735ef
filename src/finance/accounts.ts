import { Refusal } from '../core/access/access'
import { audit } from '../core/audit'
import type { Company } from '../core/company'
import { today } from '../core/dates'
import { storeEdited } from '../core/kinds/fields'
import { filledIn } from '../core/kinds/filled'
import { binRecord, demandDeletable } from '../core/kinds/recordbin'
import { demandOpen } from '../core/lock'
import type { CashAccount, MoneyTransfer } from '../core/money/accounts'
import { money } from '../core/money/money'
import { allBy, byId, put, remove, whole } from '../core/records'
import { gid, num } from '../core/values'

export const newAccount = (): CashAccount => ({ id: `ac${gid()}`, name: '', type: 'bank', number: '', opening: 0 })

export const storeAccount = (company: Company, draft: CashAccount, changes: Partial<CashAccount>) =>
  put(company, 'accounts', filledIn(company, 'accounts', draft, changes))

/** Refuses to delete an account that anything in the books names. */
export function demandUnused(company: Company, id: string) {
  if (company.accounts.length < 2) throw new Refusal('Keep at least one account')
  if (allBy(company.payments, 'accountId', id).length) throw new Refusal('This account has payments. Move them first.')
  demandDeletable(company, 'accounts', id)
}

export function deleteAccount(company: Company, id: string) {
  demandUnused(company, id)
  binRecord(company, 'accounts', id)
}

export const newTransfer = ({ accounts: [first, second] }: Company): MoneyTransfer => ({
  id: `tr${gid()}`,
  date: today(),
  from: first?.id ?? '',
  to: (second ?? first)?.id ?? '',
  amount: 0,
  note: '',
})

/** Refuses a transfer that moves nothing. */
export function demandMoving({ from, to, amount }: MoneyTransfer) {
  if (from === to) throw new Refusal('Pick two different accounts')
  if (!(num(amount) > 0)) throw new Refusal('Enter an amount')
}

export function storeTransfer(company: Company, draft: MoneyTransfer) {
  const transfer = { ...draft, date: draft.date || today() }
  demandMoving(transfer)
  demandOpen(company, transfer.date)
  whole(company, () => {
    put(company, 'transfers', transfer)
    audit(company, 'Money transferred', money(company, transfer.amount))
  })
}

export function deleteTransfer(company: Company, id: string) {
  const transfer = byId(company.transfers, id)
  if (!transfer) return
  demandOpen(company, transfer.date)
  whole(company, () => {
    remove(company, 'transfers', id)
    audit(company, 'Transfer deleted', money(company, transfer.amount))
  })
}

export function changeTransfer(company: Company, id: string, changes: Partial<MoneyTransfer>) {
  const transfer = byId(company.transfers, id)
  if (!transfer) return
  const edited = { ...transfer, ...changes }
  demandMoving(edited)
  storeEdited(company, 'transfers', id, edited)
}
