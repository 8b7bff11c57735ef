/*
 * Finds where names from another program belong here: `migGroup` maps the name of a group to one
 * of the account groups, and `migFindLedger` maps a name to a party, account or ledger. Both
 * compare normalised text and take the first kind of match that succeeds, so the order of the
 * tables and of the steps decides. Undefined means that nothing fits, and the ledger checks report
 * that to the user.
 */
import type { Company } from '../../core/company'
import { grouped } from '../../core/records/records'
import { migNorm } from '../../imports/cells'
import { called } from '../../imports/lists'
import { GROUPS, ledgerInfo, SYS } from '../ledgers'

/** What the groups of other programs are called, where they have no name of ours. The first that fits counts. */
const CLEAR: readonly (readonly [RegExp, string])[] = [
  [/debtor|receivable|customer/, 'debtors'],
  [/creditor|payable|supplier|vendor/, 'creditors'],
  [/bankaccount|bankod|bankoverdraft|^bank/, 'bank'],
  [/cashinhand|^cash/, 'cash'],
]
/**
 * Narrow patterns stand before wide ones: “Cost of Goods Sold” has to meet `direxp` before plain
 * “cost” makes it `indexp`.
 */
const LIKELY: readonly (readonly [RegExp, string])[] = [
  [/dut|tax|vat|gst/, 'duties'],
  [/fixed|noncurrentasset/, 'fixed'],
  [/capital|equity/, 'capital'],
  [/reserve|surplus/, 'reserves'],
  [
    /(loan|borrow).*(asset|advance)|(asset|advance).*(loan|borrow)|other(current)?asset|expensesasset|prepa/,
    'advances',
  ],
  [/loan|borrow/, 'loans'],
  [/provision/, 'provisions'],
  [/stock|inventory/, 'stock'],
  [/deposit/, 'deposits'],
  [/costof(goods|sales)/, 'direxp'],
  [/(income|revenue|sale).*(indirect|other)|(indirect|other).*(income|revenue|sale)/, 'indinc'],
  [/directincome|revenue|sale|^income/, 'sales'],
  [/directexp/, 'direxp'],
  [/indirect.*(expense|cost)|(expense|cost).*indirect/, 'indexp'],
  [/direct.*(expense|cost)|(expense|cost).*direct/, 'direxp'],
  [/expense|cost/, 'indexp'],
  [/purchase/, 'purch'],
  [/longtermliabilit|noncurrentliabilit/, 'loans'],
  [/liabilit|creditcard/, 'curliab'],
  [/overhead|depreciation/, 'indexp'],
  // Only earlier profit stands outside all groups there.
  [/^primary$/, 'reserves'],
]

const names = GROUPS.map(({ id, n }) => ({ id, name: migNorm(n), stem: migNorm(n).replace(/accounts?$/, '') }))

/** The account group that another program's group means. */
export function migGroup(text: unknown): string | undefined {
  const name = migNorm(text)
  const clear = CLEAR.find(([fits]) => fits.test(name))?.[1] ?? names.find(group => group.name === name)?.id
  if (clear || !name) return clear
  // Part of a name is enough, either way round, and the longest stem wins. Stems of up to three
  // letters would turn up in too many words.
  const [longest] = names
    .filter(({ stem }) => stem.length > 3 && (name.includes(stem) || stem.includes(name)))
    .sort((a, b) => b.stem.length - a.stem.length)
  // “indirect” contains “direct”, so a direct or indirect group counts only where the text agrees
  // with it; otherwise the patterns decide.
  const isOther = longest && /^(dir|ind)/.test(longest.id) && longest.id.startsWith('ind') !== name.includes('indirect')
  return (isOther ? undefined : longest?.id) ?? LIKELY.find(([fits]) => fits.test(name))?.[1]
}

const byName = grouped<{ id: string; name: string }>(({ name }) => [migNorm(name)])

/** The ledger that goes by a name, whoever or whatever it belongs to. */
export function migFindLedger(company: Company, text: unknown): string | undefined {
  const name = migNorm(text)
  if (!name) return
  const [customer] = called(company, 'customers', text)
  if (customer) return `C:${customer.id}`
  const [supplier] = called(company, 'suppliers', text)
  if (supplier) return `S:${supplier.id}`
  const [account] = byName(company.accounts, name)
  if (account) return `A:${account.id}`
  // Ledgers of the user's own go before built-in ones, and those hidden from this company don't
  // count.
  const isCalled = (id: string) => !SYS[id]?.hidden?.(company) && migNorm(ledgerInfo(company, id).name) === name
  return byName(company.ledgers, name)[0]?.id ?? Object.keys(SYS).find(isCalled)
}
