/*
 * Makes ledgers available to forms in two ways: a dialog that creates and changes the company's
 * own ones, and an entry in `otherChoices` that lets a field ask for `of: ['ledger']`. The voucher
 * lines and the ledger statement depend on that entry, so `install` has to run before their
 * choices are drawn.
 */
import { said } from '../../core/language/language'
import type { UserLedger } from '../../core/money/ledgers'
import { byId } from '../../core/records/records'
import { otherChoices } from '../../core/ui/forms/choose'
import { recordDialog } from '../../core/ui/forms/records'
import { CO } from '../../core/ui/state'
import { gid } from '../../core/values/values'
import { allLedgers, GROUPS, GRP, isOurs, ledgerInfo } from '../ledgers'
import { storeLedger } from '../userledgers'

declare module '../../core/ui/forms/choose' {
  interface OtherChoices {
    /** Every ledger that an entry can name. */
    ledger: true
  }
}

/** The name of a ledger as the window shows it. */
export const saidLedger = (name: string) => (isOurs(CO(), name) ? said(name) : name)

const groups = GROUPS.map(({ id, n }) => [id, n] as const)

/** Where the company's own ledgers are made and changed. */
export const ledgerDialog = recordDialog('ledgers', {
  key: 'ledger',
  // The prefix `L:` is part of the id and keeps these ledgers apart from others, such as accounts
  // under `A:`.
  blank: (): UserLedger => ({ id: `L:${gid()}`, name: '', group: 'fixed', opening: 0, note: '', code: '' }),
  fields: [
    {
      key: 'name',
      label: 'Ledger name',
      width: 'wide',
      hint: 'e.g. Office furniture, Owner drawings, Rent received',
    },
    { key: 'group', label: 'Under group', options: () => groups },
    { key: 'opening', label: 'Opening balance (+ Dr / − Cr)', kind: 'money' },
    { key: 'code', label: 'Account code (optional)', hint: 'e.g. 5-03-010' },
    { key: 'note', label: 'Note', width: 'wide' },
  ],
  store(company, draft, changes) {
    // A draft whose id isn't stored yet is a new ledger and is saved whole. For a known one only
    // the changes are laid over the stored record, so fields that the dialog left alone keep their
    // present values.
    const stored = byId(company.ledgers, draft.id)
    storeLedger(company, stored ? { ...stored, ...changes } : draft)
    return undefined
  },
})

export function install() {
  otherChoices.ledger = {
    field: 'acc',
    list: company => allLedgers(company) as never,
    find: (company, id) => ledgerInfo(company, id) as never,
    // A ledger whose group isn't known gets an empty note.
    note: ({ group }) => GRP.get(String(group))?.n ?? '',
    isOurs: ({ name }) => isOurs(CO(), String(name)),
  }
}
