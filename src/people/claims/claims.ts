import { currentUser, demand, levelOf, myName, Refusal, refusal } from '../../core/access/access'
import { locked } from '../../core/access/lock'
import type { User } from '../../core/access/users'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { stays } from '../../core/kinds/collections'
import { stored } from '../../core/kinds/references'
import { inCoins, plain } from '../../core/money/money'
import { taxName } from '../../core/money/region'
import { allBy, byId, choose, put, whole } from '../../core/records/records'
import { firstSettings } from '../../core/settings/settings'
import { ST } from '../../core/store'
import type { ClaimLine, ExpenseClaim } from '../../core/trade/claims'
import { today } from '../../core/values/dates'
import { gid, num } from '../../core/values/values'
import { keepWith } from '../../payroll/employees'
import { renewRows } from '../../payroll/pay/runs'

// What employees paid for the company: somebody enters it, another one agrees, and it is owed to them.

declare module '../../core/settings/settings' {
  interface Settings {
    /** Count of the next expense claim. */
    claimNext: number
  }
}
firstSettings({ claimNext: 1 })

/** Who may enter them. */
export const CLAIMING = { edit: ['hr', 'exp'] }

/** Who may approve and reject them. */
export const DECIDING = { edit: 'hr' }

keepWith('claims')
stays('claims', (_, { no, status }) =>
  status === 'approved' ? `${no} is approved: it is in the books and stays.` : undefined,
)

export const newClaimLine = ({ settings }: Company): ClaimLine => ({
  date: today(),
  cat: settings.expCats[0] ?? '',
  desc: '',
  amount: 0,
  vat: 0,
  receipt: '',
})

export const newClaim = (company: Company): ExpenseClaim => ({
  id: `ec${gid()}`,
  no: '',
  status: 'draft',
  created: today(),
  empId: '',
  purpose: '',
  lines: [newClaimLine(company)],
  total: 0,
})

/** Whether a claim can still be changed, and sent in. */
export const isOpen = ({ status }: ExpenseClaim) => status === 'draft' || status === 'rejected'

function checked(company: Company, drafts: readonly ClaimLine[]): ClaimLine[] {
  const tax = taxName(company)
  if (drafts.some(({ amount }) => num(amount) < 0)) throw new Refusal('An amount cannot be below zero')
  const lines = drafts
    .map(line => ({
      ...line,
      date: line.date || today(),
      desc: line.desc.trim(),
      amount: inCoins(company, num(line.amount)),
      vat: inCoins(company, num(line.vat)),
    }))
    .filter(({ amount }) => amount > 0)
  if (!lines.length) throw new Refusal('Add at least one cost with an amount', { field: 'amount' })
  for (const { cat, desc, amount, vat } of lines) {
    if (!company.settings.expCats.includes(cat)) throw new Refusal('Choose the expense category for every line')
    if (!desc) throw new Refusal('Describe every cost', { field: 'desc' })
    if (vat > amount) throw new Refusal(`${tax} cannot be more than the amount`)
    if (vat < 0) throw new Refusal(`${tax} cannot be below zero`)
  }
  return lines
}

/** Stores a claim, and sends it in if it `isDone`. A rejected one stays so until then. */
export function claimSave(company: Company, draft: ExpenseClaim, isDone = false): ExpenseClaim {
  demand(CLAIMING)
  const { empId, purpose } = draft
  if (!byId(company.employees, empId)) throw new Refusal('Choose the employee', { field: 'empId' })
  const lines = checked(company, draft.lines)
  const before = byId(company.claims, draft.id)
  if (before && !isOpen(before)) throw new Refusal('A submitted claim cannot be changed')
  const total = inCoins(
    company,
    lines.reduce((sum, { amount }) => sum + amount, 0),
  )
  return whole(company, () => {
    const known = before ?? { ...draft, status: 'draft' as const, created: today(), no: nextNo(company) }
    const claim = { ...known, empId, purpose: purpose.trim(), lines, total }
    put(company, 'claims', claim)
    if (isDone) return claimSubmit(company, claim.id)
    audit(company, 'Expense claim saved', told(company, claim))
    return claim
  })
}

/** No number comes twice, whatever was deleted, and whoever counted before. */
function nextNo(company: Company): string {
  let { claimNext } = company.settings
  const next = () => `EC-${String(claimNext).padStart(4, '0')}`
  while (allBy(company.claims, 'no', next()).length) claimNext++
  choose(company, { claimNext: claimNext + 1 })
  return next()
}

const told = (company: Company, { no, total }: ExpenseClaim) => `${no} · ${plain(company, total)}`

/** A claim to which something happened. */
function withStep(claim: ExpenseClaim, s: 'Submitted' | 'Approved' | 'Rejected', note = ''): ExpenseClaim {
  return { ...claim, hist: [...(claim.hist ?? []), { d: today(), s, by: myName(), note }] }
}

/** Sends a claim to those who decide. */
export function claimSubmit(company: Company, id: string): ExpenseClaim {
  demand(CLAIMING)
  const claim = stored(company, 'claims', id)
  if (!isOpen(claim)) throw new Refusal('Already submitted')
  return whole(company, () => {
    const sent: ExpenseClaim = { ...withStep(claim, 'Submitted'), status: 'submitted', submitted: today() }
    put(company, 'claims', sent)
    audit(company, 'Expense claim submitted', told(company, claim))
    return sent
  })
}

const decides = (user: User) => !user.off && (user.role === 'Admin' || levelOf(user, 'hr') === 'edit')

/** Whether the signed-in user would get the money himself, though another one could decide. */
function isOwn(company: Company, { empId }: ExpenseClaim): boolean {
  const user = currentUser()
  const { email } = byId(company.employees, empId) ?? {}
  const known = (address = '') => address.trim().toLowerCase()
  if (!user || !known(email) || known(email) !== known(user.email)) return false
  return ST.meta.users.some(other => other.id !== user.id && decides(other))
}

/** Refuses who may not decide on a claim, before he is asked whether he is sure. */
export function demandDecidable(company: Company, id: string): ExpenseClaim {
  if (refusal(DECIDING)) throw new Refusal('Only an Admin or an HR manager can approve claims')
  const claim = stored(company, 'claims', id)
  if (claim.status !== 'submitted') throw new Refusal('This claim is not waiting for approval')
  if (isOwn(company, claim)) throw new Refusal('You cannot approve your own claim')
  return claim
}

/** Agrees to a claim, so that the company owes it to the employee, or says why not. */
export function claimDecide(company: Company, id: string, yes: boolean, reason = ''): ExpenseClaim {
  const claim = demandDecidable(company, id)
  const why = yes ? '' : reason.trim()
  if (!yes && !why) throw new Refusal('Write why the claim is rejected')
  if (yes && locked(company, today())) throw new Refusal('This date is in a closed period')
  return whole(company, () => {
    const decided: ExpenseClaim = {
      ...withStep(claim, yes ? 'Approved' : 'Rejected', why),
      status: yes ? 'approved' : 'rejected',
      decided: { d: today(), by: myName(), why },
    }
    put(company, 'claims', decided)
    // What he is owed is taken off what he owes, before an advance is taken back of his salary.
    if (yes) renewRows(company, '', new Set([claim.empId]))
    audit(company, `Expense claim ${decided.status}`, told(company, claim))
    return decided
  })
}

/** Claims that wait for a decision. */
export const toDecide = ({ claims }: Company) => allBy(claims, 'status', 'submitted')
