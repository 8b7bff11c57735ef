import type { Company } from '../core/company'
import { taxName } from '../core/money/region'
import { derived } from '../core/records/derived'
import { byId } from '../core/records/records'
import { firstSettings } from '../core/settings/settings'
import { given, isGiven } from '../core/values/given'
import { typed } from '../core/values/html'

declare module '../core/settings/settings' {
  interface Settings {
    /** Categories of expenses that count as direct ones. */
    directCats: string[]
  }
}
firstSettings({ directCats: [] })

export interface AccountGroup {
  id: string
  /** Name. */
  n: string
  /** Nature: asset, liability or capital, income, expense. */
  nat: 'A' | 'L' | 'I' | 'E'
  /** Section of the balance sheet. */
  sec?: string
}

/** What belongs to the owners. */
export const CAPITAL = 'Capital & reserves'
const [CURRENT, LIABILITIES] = ['Current assets', 'Current liabilities']

/** In the order of every statement. */
export const GROUPS: readonly AccountGroup[] = [
  { id: 'fixed', n: 'Fixed assets', nat: 'A', sec: 'Fixed assets' },
  { id: 'cash', n: 'Cash-in-hand', nat: 'A', sec: CURRENT },
  { id: 'bank', n: 'Bank accounts', nat: 'A', sec: CURRENT },
  { id: 'debtors', n: 'Sundry debtors (customers)', nat: 'A', sec: CURRENT },
  { id: 'stock', n: 'Stock-in-hand', nat: 'A', sec: CURRENT },
  { id: 'advances', n: 'Loans & advances (asset)', nat: 'A', sec: CURRENT },
  { id: 'deposits', n: 'Deposits (asset)', nat: 'A', sec: CURRENT },
  { id: 'capital', n: 'Capital account', nat: 'L', sec: CAPITAL },
  { id: 'reserves', n: 'Reserves & surplus', nat: 'L', sec: CAPITAL },
  { id: 'loans', n: 'Loans (liability)', nat: 'L', sec: 'Long-term liabilities' },
  { id: 'creditors', n: 'Sundry creditors (suppliers)', nat: 'L', sec: LIABILITIES },
  { id: 'duties', n: 'Duties & taxes', nat: 'L', sec: LIABILITIES },
  { id: 'emp', n: 'Employee payables', nat: 'L', sec: LIABILITIES },
  { id: 'provisions', n: 'Provisions', nat: 'L', sec: LIABILITIES },
  { id: 'curliab', n: 'Other current liabilities', nat: 'L', sec: LIABILITIES },
  { id: 'sales', n: 'Sales accounts', nat: 'I' },
  { id: 'dirinc', n: 'Direct incomes', nat: 'I' },
  { id: 'indinc', n: 'Indirect incomes', nat: 'I' },
  { id: 'purch', n: 'Purchase accounts', nat: 'E' },
  { id: 'direxp', n: 'Direct expenses', nat: 'E' },
  { id: 'indexp', n: 'Indirect expenses', nat: 'E' },
]

export const GRP: ReadonlyMap<string, AccountGroup> = new Map(GROUPS.map(group => [group.id, group]))

/** Whether the ledgers of a group are part of the profit and loss. Those of an unknown group aren't. */
export const inProfit = (group: string) => ['I', 'E'].includes(GRP.get(group)?.nat ?? '')

export interface SystemLedger {
  name: string | ((company: Company) => string)
  /** Account group. */
  group: string
  /** The group with which it counts where money moved: what was gained by a sale is part of its price. */
  moves?: string
  /** Where it isn't offered. */
  hidden?(company: Company): boolean
}

/** What was earned before this financial year. */
export const RETAINED = 'RETAINED'

/** The ledgers that every company has, by id. Each module adds its own. */
export const SYS: Record<string, SystemLedger> = {
  SALES: { name: 'Sales', group: 'sales' },
  SHIP_INC: { name: 'Freight & delivery charged', group: 'indinc' },
  VAT_OUT: { name: company => `${taxName(company)} output`, group: 'duties' },
  VAT_IN: { name: company => `${taxName(company)} input (recoverable)`, group: 'duties' },
  STOCK: { name: 'Stock-in-hand', group: 'stock' },
  COGS: { name: 'Cost of goods sold', group: 'direxp' },
  PURCH: { name: 'Purchases – non-stock', group: 'purch' },
  STOCK_ADJ: { name: 'Stock adjustments & write-offs', group: 'indexp' },
  ROUND: { name: 'Rounding off', group: 'indexp' },
  OPEN_EQ: { name: 'Opening balance equity', group: 'capital' },
  AP_EXP: { name: 'Expenses payable', group: 'curliab' },
  PAY_FINES: { name: 'Employee fines & deductions (gas, uniform…)', group: 'indinc' },
  STAT_PAY: { name: 'Social security payable', group: 'duties' },
  GRAT_DUE: { name: 'End of service gratuity (accrued)', group: 'provisions' },
  STAT_EXP: { name: 'Employer social security & pension', group: 'indexp' },
  TAX_WH: { name: 'Salary tax withheld (payable)', group: 'duties' },
  CASH_CUST: { name: 'Walk-in / cash customers', group: 'debtors' },
  SUSP: { name: 'Suspense', group: 'curliab' },
  FX: { name: 'Exchange gain / loss (realised)', group: 'indinc' },
  FX_UNR: { name: 'Exchange gain / loss (unrealised)', group: 'indinc' },
  TAX_OTH: { name: 'Other taxes payable (Tax 2 / Tax 3)', group: 'duties' },
  // Nobody books there: statements work it out.
  [RETAINED]: { name: 'Retained earnings (earlier years)', group: 'reserves', hidden: () => true },
}

export interface LedgerInfo {
  id: string
  name: string
  /** Account group. */
  group: string
}

/** Ledgers that come with records: all whose ids begin alike. */
export interface LedgerKind {
  prefix: string
  /** `rest` is what follows the prefix. What was deleted keeps its ledger. */
  info(company: Company, rest: string): { name: string | undefined; group: string }
  /** Their names begin with our words: "Loan · Van". */
  isOurs?: true
  /** The ids of those that can be chosen. */
  list(company: Company): string[]
}

const ids = (prefix: string, records: readonly { id: string }[]) => records.map(({ id }) => prefix + id)

export const SALARIES = `X:${given('Salaries & wages')}`
export const GRATUITY = `X:${given('End of service gratuity')}`

/** What the company spends on pay, and keeps of it. */
export const PAY_COSTS: readonly string[] = [SALARIES, GRATUITY, 'STAT_EXP', 'PAY_FINES']

/** Whether the balance of a ledger tells what people earn, or have to get. */
export const isPayLedger = (id: string) =>
  id.startsWith('E:') || [...PAY_COSTS, 'STAT_PAY', 'GRAT_DUE', 'TAX_WH'].includes(id)

/** The last one that fits an id counts. */
export const ledgerKinds: LedgerKind[] = [
  {
    prefix: 'A:',
    info({ accounts }, id) {
      const account = byId(accounts, id)
      return { name: account?.name ?? '(account)', group: account?.type === 'cash' ? 'cash' : 'bank' }
    },
    list: ({ accounts }) => ids('A:', accounts),
  },
  {
    prefix: 'C:',
    info: ({ customers }, id) => ({ name: byId(customers, id)?.name ?? '(customer)', group: 'debtors' }),
    list: ({ customers }) => ids('C:', customers),
  },
  {
    prefix: 'S:',
    info: ({ suppliers }, id) => ({ name: byId(suppliers, id)?.name ?? '(supplier)', group: 'creditors' }),
    list: ({ suppliers }) => ids('S:', suppliers),
  },
  {
    prefix: 'E:',
    info: ({ employees }, id) => ({ name: byId(employees, id)?.name ?? '(employee)', group: 'emp' }),
    list: ({ employees }) => ids('E:', employees),
  },
  {
    prefix: 'X:',
    info: ({ settings }, name) => ({ name, group: settings.directCats.includes(name) ? 'direxp' : 'indexp' }),
    list: ({ settings }) => [...settings.expCats.map(category => `X:${category}`), SALARIES, GRATUITY],
  },
  {
    prefix: 'L:',
    info({ ledgers }, id) {
      const ledger = byId(ledgers, `L:${id}`)
      return { name: ledger?.name ?? '(ledger)', group: ledger?.group ?? '' }
    },
    list: ({ ledgers }) => ids('', ledgers),
  },
]

/** What a ledger is called, and where it belongs. Without a known group its balance would be missing in statements. */
export function ledgerInfo(company: Company, id: string): LedgerInfo {
  const kind = ledgerKinds.findLast(({ prefix }) => id.startsWith(prefix))
  const info = Object.hasOwn(SYS, id) ? SYS[id] : kind?.info(company, id.slice(kind.prefix.length))
  const group = info?.group ?? ''
  const name = typeof info?.name === 'function' ? info.name(company) : info?.name
  return { id, name: name ?? id, group: GRP.has(group) ? group : 'curliab' }
}

/** How we call ledgers that have no name of their own, and their groups. */
const ourNames = derived((company: Company) => {
  const ids = [...Object.keys(SYS), ...ledgerKinds.flatMap(({ isOurs, list }) => (isOurs ? list(company) : []))]
  return new Set([...ids.map(id => ledgerInfo(company, id).name), ...GROUPS.map(({ n }) => n)])
})

/** Whether we gave a ledger its name: then it is shown in the user's language. All others were typed. */
export const isOurs = (company: Company, name: string) => isGiven(name) || ourNames(company).has(name)

/** What a ledger is called on a screen. */
export const calledLedger = (company: Company, name: string) => (isOurs(company, name) ? name : typed(name))

const place = new Map(GROUPS.map(({ id }, at) => [id, at]))
const { compare } = new Intl.Collator()

/** Ledgers by group and name. */
export const inGroups = (company: Company, ids: Iterable<string>): readonly LedgerInfo[] =>
  Array.from(ids, id => ledgerInfo(company, id)).sort(
    (a, b) => (place.get(a.group) ?? 0) - (place.get(b.group) ?? 0) || compare(a.name, b.name),
  )

/** Every ledger that can be chosen, by group and name. */
export const allLedgers = derived((company: Company): readonly LedgerInfo[] => {
  const system = Object.keys(SYS).filter(id => !SYS[id]?.hidden?.(company))
  return inGroups(company, new Set([...system, ...ledgerKinds.flatMap(({ list }) => list(company))]))
})

/** The ledgers of means of payment that are no accounts of their own, by the id that payments name. */
export const PAID_BY: Record<string, string> = {}

/** Where money is booked that came into an account, or left it. What names none counts in the first one. */
export const moneyLedger = ({ accounts }: Company, accountId: string | undefined) => {
  const id = accountId || (accounts[0]?.id ?? '')
  return PAID_BY[id] ?? `A:${id}`
}
