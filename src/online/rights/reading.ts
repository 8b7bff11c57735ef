import { journalSources } from '../../books/journal'
import { hasRight, isOpenFor } from '../../core/access/access'
import type { User } from '../../core/access/users'
import { kindOf, type Name } from '../../core/kinds/collections'
import { EMP_PAY_FIELDS } from '../../core/staff'
import { BUY_TYPES, SALES_TYPES } from '../../core/trade/doctypes'
import { PAY_NOTE } from '../../payroll/access'

/** What somebody sees of the records of a list: all that isn't kept from him. The server reads it as it stands here: `ql.seen`. */
export interface View {
  /** He doesn't see records in which a field fits a pattern. */
  never?: readonly [field: string, pattern: string]
  /** The only fields that he sees, or those that he doesn't. "h_*" are all that begin so. */
  show?: readonly string[]
  hide?: readonly string[]
  /** Of these types he sees all. */
  whole?: readonly string[]
  /** In place of the rows of a record, he sees the sums of these figures. */
  sums?: readonly string[]
}

const ALL: View = {}

/** What the books need of a month's salaries. */
const SALARY_SUMS = ['earned', 'fine', 'ded', 'hDed', 'statEmp', 'statTax', 'statEr']

/** What the books need of an employee, and his name, for those who write it on something. */
const IN_BOOKS = ['id', 'cc', 'status', 'statusDate', 'leaveDate', 'gratDays']
const NAMED = ['name', 'code', 'designation', 'dept', 'site', 'joinDate', 'billRate']

/** Files and private notes of a document, and what it said before. */
const FILES = ['photos', 'pdfs', 'intl', 'priv', 'versions']

const views = (user: User, modules: string) => modules.split(' ').some(module => isOpenFor(user, module, 'view'))

/** Lists of which not everybody who may open them sees all. */
const SPECIAL: { readonly [N in Name]?: (user: User) => View | undefined } = {
  employees(user) {
    if (views(user, 'payroll')) return ALL
    if (views(user, 'hr')) return { hide: [...EMP_PAY_FIELDS, 'h_*', 'pinSent'] }
    return { show: views(user, 'ts sales stock exp acc books rep') ? [...IN_BOOKS, ...NAMED] : IN_BOOKS }
  },
  payruns: user => (views(user, 'payroll acc books') ? ALL : { sums: SALARY_SUMS }),
  empTx: user => (views(user, 'payroll acc books') ? ALL : { hide: ['empId', 'note'] }),
  // What an hour costs tells what somebody earns, but the profit of a project follows from it.
  projTime(user) {
    if (views(user, kindOf('projTime').modules)) return hasRight(user, 'cost') ? ALL : { hide: ['cost'] }
  },
  hrImports: user => (views(user, 'payroll') ? ALL : views(user, 'hr') ? { hide: ['undo'] } : undefined),
  audit(user) {
    if (views(user, 'set')) return views(user, 'payroll') ? ALL : { never: ['action', PAY_NOTE.source] }
  },
  docsLib(user) {
    if (views(user, kindOf('docsLib').modules)) return views(user, 'hr') ? ALL : { never: ['link', '^e$'] }
  },
  docs: user => ({
    hide: FILES,
    whole: [...(views(user, 'sales pos') ? SALES_TYPES : []), ...(views(user, 'purch') ? BUY_TYPES : [])],
  }),
  // Whoever has the link of a party reads its account.
  customers: user => (views(user, 'cust') ? ALL : { hide: ['portal'] }),
  suppliers: user => (views(user, 'supp') ? ALL : { hide: ['portal'] }),
}

/** What a user sees of a list, if anything. What money and stock follow from goes to everybody, or sums would differ. */
export function viewOf(user: User, name: Name): View | undefined {
  const special = SPECIAL[name === 'bin' ? 'docs' : name]
  if (special) return special(user)
  const { unbooked, modules } = kindOf(name)
  const isBooked = !unbooked || journalSources.some(source => 'of' in source && source.of === name)
  return isBooked || views(user, modules) ? ALL : undefined
}
