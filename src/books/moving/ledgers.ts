import type { Company } from '../../core/company'
import type { CashAccount } from '../../core/money/accounts'
import type { UserLedger } from '../../core/money/ledgers'
import { derived } from '../../core/records/derived'
import { allBy } from '../../core/records/records'
import { openingValue } from '../../core/stock/items'
import { partyList, type Side, T } from '../../core/trade/doctypes'
import { baseTotal, live } from '../../core/trade/documents'
import type { Party } from '../../core/trade/parties'
import { gid, num } from '../../core/values/values'
import { migNorm } from '../../imports/cells'
import { IMPORT_COLS } from '../../imports/columns'
import type { Check, ImportField, ImportKind, ImportRow, Written } from '../../imports/kind'
import { CURRENCY, called, listKind } from '../../imports/lists'
import { TITLE } from '../../imports/tables'
import { ledgerInfo } from '../ledgers'
import { withImported } from './documents'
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

/** What stood on one side at last. A trial balance may also tell how it began, and what moved it. */
const sideField = (key: 'debit' | 'credit', label: string, short: string): ImportField => ({
  ...{ key, name: `Closing ${key}`, label, kind: 'number', isPrice: true, above: key === 'debit' ? 'dr' : 'cr' },
  also: [
    ...[`Closing ${short}`, `Closing balance ${key}`, `End balance ${key}`, label, short, `${label} amount`],
    `Opening balance ${key}`,
  ],
  exact: true,
})
const SIDES = [sideField('debit', 'Debit', 'Dr'), sideField('credit', 'Credit', 'Cr')]

/** The balance in a row, above zero for a debit; nothing where it has none. */
function balanceIn({ given }: ImportRow, { today }: Check, key: 'opening' | 'amount'): number | undefined {
  const { debit, credit, [key]: said } = given
  if (debit === undefined && credit === undefined) return said as number | undefined
  const sides = Number(debit ?? 0) - Number(credit ?? 0)
  if (said === undefined) return sides
  const balance = Number(said)
  // An opening balance was moved by what stands beside it. One of today says it all, though maybe not on which side.
  if (!today.has(key)) return balance + sides
  return Math.abs(balance) === Math.abs(sides) ? sides : balance
}

/** What all customers owe, or all suppliers get, as a ledger of its own. */
const ALL_PARTIES =
  /^(all|total|trade|sundry)?(accounts?|trade)?(receivables?|debtors|payables?|creditors)(control)?(accounts?|ar|ap)?$/

const isStock = (name: string, group?: string) =>
  group === 'stock' || (group === 'advances' && /inventory|stock/.test(migNorm(name)))

/** Why a ledger stays out that other records bring along. */
function whyOut({ items }: Company, name: string, group: string | undefined): string | undefined {
  if (ALL_PARTIES.test(migNorm(name)))
    return `“${name}” adds up all customers or suppliers – it comes with their own balances and open invoices`
  if (isStock(name, group) && items.some(item => openingValue(item)))
    return `“${name}” stays out – the stock comes with the opening stock of items`
}

/** Ledgers of other books that say what the stock was worth. */
const stockLedgers = derived((company: Company) =>
  company.ledgers.filter(({ id, name, group }) => isStock(name, group) && withImported(company).has(id)),
)

const listed = listKind('items', 'Items & opening stock')

/** Items bring what the stock was worth, also where the list of ledgers came first. */
export const items: ImportKind = {
  ...listed,
  check(company, row, check) {
    listed.check(company, row, check)
    if (!row.writes.some(([list, item]) => list === 'items' && openingValue(item))) return
    for (const { id } of stockLedgers(company)) {
      const ledger = check.last('ledgers', id)
      if (!ledger || !num(ledger.opening)) continue
      row.warns.push(`The stock comes with its items now: “${ledger.name}” begins with 0`)
      row.writes = [...row.writes, ['ledgers', { ...ledger, opening: 0 }]]
    }
  },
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
  const { opening, debit, credit } = row.given
  const told =
    dup === 'update' ? 'updated' : opening || debit || credit ? 'skipped, and its opening balance, too' : 'skipped'
  if (found) row.warns.push(`Already exists (${found.name}) – will be ${told}`)
  if (found && dup !== 'update') return
  const record = found ? { ...found, ...changes(found.id) } : fresh()
  row.act = found ? 'update' : 'new'
  row.writes = [[list, record] as unknown as Written]
  known.set(key, record.id)
}

function checkLedger(company: Company, row: ImportRow, check: Check) {
  const { given, errs } = row
  const name = String(given.name ?? '')
  const balance = balanceIn(row, check, 'opening')
  const [hasOpening, opening] = [balance !== undefined, balance ?? 0]
  const group = migGroup(given.group)
  if (given.group !== undefined && !group)
    errs.push(`Group “${given.group}” is not known – rename it to a Quarlo group`)
  const reason = whyOut(company, name, group)
  if (reason) errs.push(reason)
  if (errs.length || !group) return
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
      also: ['Under', 'Parent', 'Account type', 'Type', 'Parent group', 'Group name', TITLE],
    },
    {
      ...{ key: 'opening', name: 'Opening balance', also: ['Opening', ...TODAY], kind: 'number' },
      ...{ isPrice: true, above: 'dr', sided: true },
    },
    ...SIDES,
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
  const name = String(given.name ?? '')
  const id = migFindLedger(company, name)
  const reason = whyOut(company, name, id && ledgerInfo(company, id).group)
  if (reason) errs.push(reason)
  else if (!id && name) errs.push(`No ledger / account / party called “${name}” – import the chart of accounts first`)
  if (errs.length || !id) return
  const balance = balanceIn(row, check, 'amount')
  if (balance === undefined) {
    warns.push('No amount – row will be skipped')
    return
  }
  const earlier = check.before(id)
  if (earlier) warns.push(`Same as row ${earlier} in the file – both are added up`)
  const opening = balance + Number(known.get(`sum ${id}`) ?? 0)
  known.set(`sum ${id}`, String(opening))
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
    ...SIDES,
    {
      ...{ key: 'amount', name: 'Amount', label: 'Amount (+ debit / − credit)', also: ['Opening balance', ...TODAY] },
      ...{ kind: 'number', isPrice: true, above: 'dr', sided: true },
    },
    DRCR,
    CURRENCY,
  ],
  check: checkBalance,
}
