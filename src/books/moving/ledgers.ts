import type { Company } from '../../core/company'
import type { CashAccount } from '../../core/money/accounts'
import type { UserLedger } from '../../core/money/ledgers'
import { allBy } from '../../core/records/records'
import { openingValue } from '../../core/stock/items'
import { partyList, type Side, T } from '../../core/trade/doctypes'
import { baseTotal, live } from '../../core/trade/documents'
import type { Party } from '../../core/trade/parties'
import { gid } from '../../core/values/values'
import { migNorm } from '../../imports/cells'
import { IMPORT_COLS } from '../../imports/columns'
import type { Check, ImportField, ImportKind, ImportRow, Written } from '../../imports/kind'
import { CURRENCY, called } from '../../imports/lists'
import { ledgerInfo } from '../ledgers'
import { migFindLedger, migGroup } from './groups'

declare module '../../core/money/ledgers' {
  interface UserLedger {
    /** The ledger of the program whose opening balance this one holds. */
    sysOpen?: string
  }
}

const NAME: ImportField = {
  key: 'name',
  name: 'Name',
  label: 'Ledger name',
  required: true,
  also: ['Ledger', 'Ledger name', 'Account', 'Account name', 'Particulars', 'Description'],
}
const DRCR: ImportField = { key: 'drcr', name: 'Dr / Cr', also: ['Side', 'Dr Cr', 'Debit Credit'], kind: 'side' }
const TODAY = ['Balance', 'Closing balance', 'Balance total', 'Current balance']

/** What all customers owe, or all suppliers get, as a ledger of its own. */
const ALL_PARTIES =
  /^(all|total|trade|sundry)?(accounts?|trade)?(receivables?|debtors|payables?|creditors)(control)?(accounts?|ar|ap)?$/

/** Why a ledger stays out that other records bring along. */
function whyOut({ items }: Company, name: string, group: string | undefined): string | undefined {
  if (ALL_PARTIES.test(migNorm(name)))
    return `“${name}” adds up all customers or suppliers – it comes with their own balances and open invoices`
  const isStock = group === 'stock' || (group === 'advances' && /inventory|stock/.test(migNorm(name)))
  if (isStock && items.some(item => openingValue(item)))
    return `“${name}” stays out – the stock comes with the opening stock of items`
}

/** What open documents from the old books already say of a party's balance there. */
const takenOver = (company: Company, side: Side, id: string) =>
  allBy(company.docs, 'partyId', id)
    .filter(doc => doc.opening && live(doc) && T[doc.type]?.party === side)
    .reduce((sum, doc) => sum + ((T[doc.type]?.sale || T[doc.type]?.buy) ?? 0) * baseTotal(company, doc), 0)

/** The balance that a party begins with, where the old books say what was open in all. Above zero it is a debit. */
const partyOpening = (company: Company, side: Side, id: string, debit: number) =>
  (side === 's' ? -debit : debit) - takenOver(company, side, id) || 0

type Opened = { id: string; name: string }

/** Adds a ledger with what comes with it, or changes the one that is there. */
function write<Row extends Opened>(
  row: ImportRow,
  { dup, known, last }: Check,
  list: 'customers' | 'suppliers' | 'accounts' | 'ledgers',
  stored: Row | undefined,
  fresh: () => Row,
  changes: (id: string) => Partial<Row>,
) {
  const key = `${list} ${migNorm(row.given.name)}`
  const found = (last(list, stored?.id) ?? last(list, known.get(key))) as Row | undefined
  const told = dup === 'update' ? 'updated' : row.given.opening ? 'skipped, and its opening balance, too' : 'skipped'
  if (found) row.warns.push(`Already exists (${found.name}) – will be ${told}`)
  if (found && dup !== 'update') return
  const record = found ? { ...found, ...changes(found.id) } : fresh()
  row.act = found ? 'update' : 'new'
  row.writes = [[list, record] as unknown as Written]
  known.set(key, record.id)
}

function checkLedger(company: Company, row: ImportRow, check: Check) {
  const { given, errs } = row
  const [name, opening] = [String(given.name ?? ''), Number(given.opening ?? 0)]
  const group = migGroup(given.group)
  if (given.group !== undefined && !group)
    errs.push(`Group “${given.group}” is not known – rename it to a Quarlo group`)
  const reason = whyOut(company, name, group)
  if (reason) errs.push(reason)
  if (errs.length || !group) return
  const hasOpening = given.opening !== undefined
  if (group === 'debtors' || group === 'creditors') {
    const side = group === 'debtors' ? 'c' : 's'
    const list = partyList(side)
    const { taxId = '', address = '', phone = '' } = given as Partial<Party>
    const party = (): Party => ({
      ...{ ...IMPORT_COLS[list].blank(company), name, taxId, address, phone },
      ...{ openBal: partyOpening(company, side, '', opening), notes: 'Imported from ledger list' },
    })
    const changes = (id: string) => (hasOpening ? { openBal: partyOpening(company, side, id, opening) } : {})
    write<Party>(row, check, list, called(company, list, name)[0], party, changes)
  } else if (group === 'bank' || group === 'cash') {
    const stored = company.accounts.find(account => migNorm(account.name) === migNorm(name))
    const account = (): CashAccount => ({ id: `ac${gid()}`, name, type: group, number: '', opening })
    write(row, check, 'accounts', stored, account, () => (hasOpening ? { opening } : {}))
  } else {
    const stored = company.ledgers.find(ledger => migNorm(ledger.name) === migNorm(name))
    const ledger = (): UserLedger => ({ id: `L:${gid()}`, name, group, opening, note: '' })
    write(row, check, 'ledgers', stored, ledger, () => ({ group, ...(hasOpening && { opening }) }))
  }
}

/** The chart of accounts of another program, with opening balances. */
export const ledgers: ImportKind = {
  name: 'Chart of accounts (Tally ledger list)',
  sheets: /ledger|account|chart/i,
  fields: () => [
    NAME,
    {
      key: 'group',
      name: 'Group',
      label: 'Group (Under)',
      required: true,
      also: ['Under', 'Parent', 'Account type', 'Type', 'Parent group', 'Group name'],
    },
    {
      ...{ key: 'opening', name: 'Opening balance', also: ['Opening', ...TODAY], kind: 'number' },
      ...{ isPrice: true, above: 'dr', sided: true },
    },
    DRCR,
    { key: 'taxId', name: 'Tax number', also: ['GSTIN', 'GSTIN/UIN', 'TRN', 'VAT number'] },
    { key: 'address', name: 'Address', kind: 'lines' },
    { key: 'phone', name: 'Phone', also: ['Mobile'] },
    CURRENCY,
  ],
  check: checkLedger,
}

function checkBalance(company: Company, row: ImportRow, check: Check) {
  const { given, errs, warns } = row
  const { last, known } = check
  const { debit, credit, amount } = given
  const name = String(given.name ?? '')
  const id = migFindLedger(company, name)
  const reason = whyOut(company, name, id && ledgerInfo(company, id).group)
  if (reason) errs.push(reason)
  else if (!id && name) errs.push(`No ledger / account / party called “${name}” – import the chart of accounts first`)
  if (errs.length || !id) return
  if (debit === undefined && credit === undefined && amount === undefined) {
    warns.push('No amount – row will be skipped')
    return
  }
  const opening = Number(debit ?? 0) - Number(credit ?? 0) + Number(amount ?? 0)
  const rest = id.slice(2)
  row.act = 'update'
  if (id.startsWith('C:') || id.startsWith('S:')) {
    const side = id.startsWith('C:') ? 'c' : 's'
    const list = partyList(side)
    const party = { ...(last(list, rest) as Party), openBal: partyOpening(company, side, rest, opening) }
    row.writes = [[list, party]]
  } else if (id.startsWith('A:')) row.writes = [['accounts', { ...(last('accounts', rest) as CashAccount), opening }]]
  else {
    // What the program books itself has no opening balance: a ledger beside it holds that.
    const own = company.ledgers.find(ledger => ledger.id === id || ledger.sysOpen === id)
    const found = last('ledgers', own?.id ?? known.get(id))
    const info = ledgerInfo(company, id)
    const fresh = { id: `L:${gid()}`, name: `${info.name} (opening)`, group: info.group, note: '', sysOpen: id }
    const ledger: UserLedger = { ...(found ?? fresh), opening }
    if (!found) row.act = 'new'
    known.set(id, ledger.id)
    row.writes = [['ledgers', ledger]]
  }
}

/** The balances of ledgers that are there already: a trial balance, for one. */
export const openbal: ImportKind = {
  name: 'Opening balances',
  sheets: /trial|balance/i,
  fields: () => [
    { ...NAME, label: 'Ledger / account' },
    { key: 'debit', name: 'Debit', also: ['Dr', 'Debit amount'], kind: 'number', isPrice: true, above: 'dr' },
    { key: 'credit', name: 'Credit', also: ['Cr', 'Credit amount'], kind: 'number', isPrice: true, above: 'cr' },
    {
      ...{ key: 'amount', name: 'Amount', label: 'Amount (+ debit / − credit)', also: ['Opening balance', ...TODAY] },
      ...{ kind: 'number', isPrice: true, above: 'dr', sided: true },
    },
    DRCR,
    CURRENCY,
  ],
  check: checkBalance,
}
