/*
 * Saves ledgers that a company adds itself, and tells why one can't go yet. A ledger may leave
 * once its opening balance is zero and no entry of the books names it.
 */
import { demand, Refusal } from '../core/access/access'
import { audit } from '../core/audit'
import type { Company } from '../core/company'
import { stays, writing } from '../core/kinds/collections'
import type { UserLedger } from '../core/money/ledgers'
import { byId, put, whole } from '../core/records/records'
import { gid, num } from '../core/values/values'
import { entriesOf } from './balances'

/** Stores a ledger of the company's own, as a new one when it has no id yet. */
export function storeLedger(company: Company, draft: Omit<UserLedger, 'id'> & { id?: string }): UserLedger {
  demand(writing('ledgers'))
  const name = draft.name.trim()
  if (!name) throw new Refusal('Name the ledger', { field: 'name' })
  // The draft goes over what is stored, so fields it leaves out survive. The trimmed name comes
  // last, or the untrimmed one would win.
  const ledger = { ...byId(company.ledgers, draft.id), ...draft, id: draft.id ?? `L:${gid()}`, name }
  whole(company, () => {
    put(company, 'ledgers', ledger)
    audit(company, 'Ledger saved', name)
  })
  return ledger
}

stays('ledgers', (company, { id, opening }) => {
  if (num(opening)) return 'This ledger has an opening balance'
  // One entry is enough to hold the ledger.
  const [entry] = entriesOf(company, id)
  if (entry) return `This ledger is used in ${entry.src?.k === 'vch' ? 'vouchers' : 'the books'}`
})
