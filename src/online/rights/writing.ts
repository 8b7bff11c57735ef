import { hasRight, isOpenFor } from '../../core/access/access'
import type { User } from '../../core/access/users'
import { kindOf, type Name } from '../../core/kinds/collections'
import type { Settings } from '../../core/settings/settings'
import { EMP_PAY_FIELDS } from '../../core/staff'
import { BUY_TYPES, SALES_TYPES } from '../../core/trade/doctypes'
import { toChange } from '../../payroll/access'

/** Changes that somebody may make. The server reads them as they stand here: `ql.allows` in supabase-setup.sql. */
export interface Grant {
  /** Only of records with one of these values in a field, before and after. */
  where?: Readonly<Record<string, readonly unknown[]>>
  /** The same for what it was before. */
  was?: Grant['where']
  ops?: readonly Op[]
  /** The only fields that change, or those that don't. "h_*" are all that begin so. */
  only?: readonly string[]
  but?: readonly string[]
  /** What a new record has in fields that somebody else fills in, where that isn't nothing. */
  first?: Readonly<Record<string, unknown>>
}

type Op = 'new' | 'change' | 'delete'
const OPS: readonly Op[] = ['new', 'change', 'delete']

/** For whoever may change one of the modules. */
interface Also extends Grant {
  to: string
}

/** The day on which a bank moved the money. */
const TICKS: Also = { to: 'books acc', ops: ['change'], only: ['cleared', 'clearedIn'] }

/**
 * What the work of a module changes besides the records that it is named for: a gift card is sold with a voucher, and
 * whoever ticks off a bank statement marks salaries that were paid.
 */
const ALSO: { readonly [N in Name]?: readonly Also[] } = {
  accounts: [{ to: 'exp set' }],
  assets: [TICKS],
  claims: [{ to: 'exp' }],
  customers: [{ to: 'crm set' }],
  docs: [
    { to: 'pay', where: { type: ['RC'] } },
    { to: 'auto', ops: ['new'] },
    { to: 'proj', ops: ['new'], where: { type: SALES_TYPES } },
    { to: 'set', ops: ['change'], only: ['folder'] },
  ],
  empTx: [TICKS],
  expenses: [{ to: 'purch auto', ops: ['new'] }],
  giftCards: [{ to: 'sales' }],
  items: [{ to: 'stock' }],
  leases: [TICKS],
  loans: [TICKS],
  payments: [{ to: 'sales purch pos exp books' }, TICKS],
  posShifts: [{ to: 'sales' }],
  projTime: [{ to: 'ts' }],
  purchReqs: [{ to: 'stock' }],
  recurring: [{ to: 'exp' }],
  stockAdj: [{ to: 'sales purch proj' }],
  timesheets: [{ to: 'ts payroll' }],
  transfers: [{ to: 'exp' }, TICKS],
  tsPeriods: [{ to: 'ts payroll' }],
  vouchers: [{ to: 'pos sales', ops: ['new'], where: { giftSale: [1] } }, TICKS],
  warehouses: [{ to: 'set' }],
}

/** Whatever their roles: to-dos, what waits for approval, deleted records, reports of one's own. */
const FOR_ALL: readonly Name[] = ['tasks', 'apprQueue', 'binRec', 'savedReps']

/** What goes without the right to delete: money that is put from one document on another, and what is restored. */
const PASSING: readonly Name[] = [...FOR_ALL, 'payments', 'bin']

/** What only stands there once somebody approved it. */
const UNAPPROVED: { readonly [N in Name]?: Grant['where'] } = {
  payruns: { status: ['draft'] },
  tsPeriods: { status: ['draft', 'submitted', 'rejected'] },
}

/** What a document says. Who may not change a saved one still sends it, files it and makes others from it. */
const CONTENT = ['type', 'number', 'date', 'partyId', 'partyName', 'lines', 'discount', 'cur', 'rate', 'taxInc']

/** Settings that follow everybody's work, also that of those who only read. */
const WITH_ALL: readonly (keyof Settings)[] = ['repFav', 'repOpt', 'secDevices', 'extras']

/** Settings that change with the work of some modules. Numbers go on with each. */
const SETTINGS: readonly { to: string; keys: readonly (keyof Settings | '*')[] }[] = [
  { to: 'set', keys: ['*'] },
  { to: 'cal crm', keys: ['numbering', 'lastNumbers', 'privStatuses'] },
  { to: 'sales', keys: ['einvCheck', 'einvFrom', 'svcRate', 'svcCallout', 'shopDoc', 'shopSince', 'shopLog', 'gln'] },
  { to: 'books', keys: ['bankRules', 'budgets', 'closedTo', 'costCentres', 'ct'] },
  { to: 'acc exp hr', keys: ['bankRules', 'claimNext', 'expCats', 'pcNext'] },
  { to: 'proj', keys: ['costCentres', 'projNext'] },
  { to: 'hr', keys: ['attCodes', 'empApp'] },
  { to: 'payroll', keys: ['payroll', 'wpsEmployerId', 'wpsBankCode'] },
]

const edits = (user: User, modules: string) => modules.split(' ').some(module => isOpenFor(user, module, 'edit'))

/** People and their pay are two matters, often of two users. */
function forEmployees(user: User): Grant[] {
  const may = (key: string) => [toChange(key).edit ?? []].flat().some(module => edits(user, module))
  // Whoever looks after people also gives them their PINs.
  const pay = [...EMP_PAY_FIELDS.filter(key => key !== 'pin'), 'payType', 'h_*']
  if (may('name')) return [may('basic') ? {} : { but: pay, first: { payType: 'monthly' } }]
  const only = ['otMode', 'molId', 'wpNo', 'c3Id', 'bioId'].filter(may)
  if (may('basic')) only.push(...pay, 'uniforms')
  return only.length ? [{ ops: ['change'], only }] : []
}

function byModules(user: User, name: Name): Grant[] {
  if (FOR_ALL.includes(name)) return [{}]
  if (name === 'employees') return forEmployees(user)
  if (name !== 'docs' && name !== 'bin') {
    const { modules, unbooked } = kindOf(name)
    // Money and stock are for those who have buttons for them.
    return edits(user, unbooked ? modules : (modules.split(' ')[0] ?? '')) ? [{}] : []
  }
  const types = [...(edits(user, 'sales pos') ? SALES_TYPES : []), ...(edits(user, 'purch') ? BUY_TYPES : [])]
  return types.length ? [{ where: { type: types } }] : []
}

/** What a user may do with the records of a list: whatever one of these allows. */
export function grantsFor(user: User, name: Name): readonly Grant[] {
  const also = ALSO[name]?.filter(({ to }) => edits(user, to)).map(({ to, ...grant }) => grant) ?? []
  let grants = [...byModules(user, name), ...also]
  // An e-invoice gets its number when somebody looks at it.
  if (name === 'docs' && isOpenFor(user, 'sales', 'view')) grants.push({ ops: ['change'], only: ['uuid'] })
  const unapproved = UNAPPROVED[name]
  if (unapproved && !hasRight(user, 'approve')) grants = grants.map(grant => ({ ...grant, where: unapproved }))
  else if (name === 'tsPeriods' && isOpenFor(user, 'ts', 'view')) grants = [{}]
  if (name === 'docs' && !hasRight(user, 'editSaved')) grants = grants.flatMap(onlyDrafts)
  const mayDelete = hasRight(user, 'del')
  if (!mayDelete && !PASSING.includes(name))
    grants = grants.map(grant => ({ ...grant, ops: (grant.ops ?? OPS).filter(op => op !== 'delete') }))
  // Whoever has the settings may clear a company.
  if (mayDelete && edits(user, 'set')) grants.push({ ops: ['delete'] })
  return grants
}

/** A draft is written until it counts. What another program wrote gets its number from whoever sells. */
function onlyDrafts(grant: Grant): Grant[] {
  const { ops = OPS } = grant
  if (!ops.includes('change')) return [grant]
  return [
    { ...grant, ops: ops.filter(op => op !== 'change') },
    { ...grant, ops: ['change'], but: CONTENT },
    { ...grant, ops: ['change'], was: { draftOnly: [true] } },
    { ...grant, ops: ['change'], was: { src: ['api'], created: [null] } },
  ]
}

/** The names of the settings that a user may change, "*" for all. */
export const settingsFor = (user: User): readonly string[] => [
  ...WITH_ALL,
  ...SETTINGS.flatMap(({ to, keys }) => (edits(user, to) ? keys : [])),
]
