import { UNTAGGED } from '../books/balances'
import { costCentres } from '../books/costcentres'
import { everyLedger } from '../books/years'
import type { Company } from '../core/company'
import type { Name } from '../core/kinds/collections'
import { type AnyRecord, recordsOf } from '../core/kinds/references'
import { byId } from '../core/records/records'
import { F } from '../core/settings/features'
import { called } from '../core/values/given'
import { type Typed, typed } from '../core/values/html'
import { type Period, periodOf } from '../core/values/periods'
import type { Grouping } from './periods'

/** What a report is limited to. All reports share it, so that the next one shows the same customer and period. */
export interface ReportFilter extends Period {
  grp: Grouping
  /** A customer. */
  party?: string
  supp?: string
  item?: string
  /** A bank or cash account. */
  account?: string
  emp?: string
  /** A ledger. */
  acc?: string
  /** A cost centre, or `UNTAGGED`. */
  cc?: string
  /** Of employees: a department, a site, a status, and what is sought in names and codes. */
  dept?: string
  site?: string
  status?: string
  who?: string
  /** Whether salaries count that aren't final. */
  drafts?: boolean
}

/** What a report may be about. Without a choice it is about the first one, or about all where `all` says so. */
export interface ReportPick {
  /** Where the filter keeps it. */
  key: Exclude<keyof ReportFilter, keyof Period | 'grp' | 'drafts'>
  label: string
  /** Chosen among records of a kind, */
  of?: Name
  only?(record: AnyRecord): boolean
  /** or among other things: ids and names. */
  options?(company: Company): readonly (readonly [id: string, name: string | Typed])[]
  /** These are too many to read through: they are sought by this name. */
  sought?: 'ledger'
  all?: string
  /** The one that comes first, if it isn't the first in the list. */
  first?(company: Company): string | undefined
}

export const CUSTOMER: ReportPick = { key: 'party', label: 'Customer', of: 'customers' }
export const SUPPLIER: ReportPick = { key: 'supp', label: 'Supplier', of: 'suppliers' }
export const ITEM: ReportPick = { key: 'item', label: 'Item', of: 'items', only: ({ track }) => Boolean(track) }
export const ACCOUNT: ReportPick = {
  key: 'account',
  label: 'Account',
  options: ({ accounts }) => accounts.map(({ id, name }) => [id, called(name)]),
  all: 'All accounts',
}
export const EMPLOYEE: ReportPick = { key: 'emp', label: 'Employee', of: 'employees' }

export const LEDGER: ReportPick = {
  key: 'acc',
  label: 'Ledger account',
  options: company => everyLedger(company).map(({ id, name }) => [id, name]),
  sought: 'ledger',
  first: ({ accounts: [account] }) => account && `A:${account.id}`,
}
/** What is said where entries have no cost centre. */
export const NOT_TAGGED = '(not tagged)'
/** Names the cost centre that a report is limited to, behind its title. */
export const ofCentre = (cc?: string) => (cc ? ` · ${cc === UNTAGGED ? NOT_TAGGED : cc}` : '')
export const COST_CENTRE: ReportPick = {
  key: 'cc',
  label: 'Cost centre / project',
  options(company) {
    const centres = (F(company, 'cc') ? costCentres(company) : []).map(name => [name, typed(name)] as const)
    return centres.length ? [...centres, [UNTAGGED, NOT_TAGGED]] : []
  },
  all: 'All',
}

/** The ids that can be chosen. */
export const idsOf = (company: Company, { of, only, options }: ReportPick): string[] =>
  options?.(company).map(([id]) => id) ??
  (of ? recordsOf(company, of) : []).filter(record => only?.(record) ?? true).map(({ id }) => id)

/** Whether a company has something to choose from, besides all of it. */
export const isOffered = (company: Company, { all, options }: ReportPick) =>
  !all || !options || options(company).length > 0

function chosenOf(company: Company, pick: ReportPick, chosen = ''): string {
  const isKnown = pick.of ? byId(recordsOf(company, pick.of), chosen) : idsOf(company, pick).includes(chosen)
  if (isKnown) return chosen
  return pick.all ? '' : (pick.first?.(company) ?? idsOf(company, pick)[0] ?? '')
}

/** What a report is made for: this year so far, unless somebody chose something else. */
export function filled(
  company: Company,
  chosen: Partial<ReportFilter>,
  picks: readonly ReportPick[] = [],
): ReportFilter {
  const year = periodOf(company, 'year')
  return {
    ...chosen,
    from: chosen.from || year.from,
    to: chosen.to || year.to,
    grp: chosen.grp ?? 'month',
    ...Object.fromEntries(picks.map(pick => [pick.key, chosenOf(company, pick, chosen[pick.key])])),
  }
}
