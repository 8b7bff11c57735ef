import { Refusal } from '../../core/access/access'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { choose, put, whole } from '../../core/records/records'
import type { PayRunRow, PayrollSettings } from '../../core/staff'
import { num } from '../../core/values/values'
import { allHeads, newHead, type PayHead, payHeads, withHead } from './components'
import { msfItems, msfText, ownSigns, type Sign, type Signs } from './formula'
import { renewDrafts } from './runs'
import { choosePayroll } from './settings'

/** Changes what salaries are added up from. Drafts follow at once; final months stay as they were paid. */
export function saveFormula(company: Company, signs: Signs) {
  const msSign = ownSigns(allHeads(company), signs)
  whole(company, () => {
    choose(company, { payroll: { ...company.settings.payroll, msSign } })
    renewDrafts(company)
    if (Object.keys(msSign).length)
      audit(company, 'Salary sheet formula saved', msfText(msfItems(payHeads(company), msSign)))
    else audit(company, 'Salary sheet formula reset', 'standard')
  })
}

/** A new column that is typed each month. */
export const msfNewHead = (n: string, sign: Sign): PayHead => ({ ...newHead(sign === '+' ? 'earn' : 'ded'), n })

export function addColumn(company: Company, typed: string, sign: Sign) {
  const name = typed.trim()
  if (!name) throw new Refusal('Give the column name')
  const heads = withHead(allHeads(company), msfNewHead(name, sign))
  const { payroll } = company.settings
  const msSign = ownSigns(heads, { ...payroll.msSign, [`h:${heads.at(-1)?.k}`]: sign })
  whole(company, () => {
    choose(company, { payroll: { ...payroll, heads, msSign } })
    renewDrafts(company)
    audit(company, 'Salary column added', name)
  })
}

export interface SheetRules {
  /** The columns that are switched on, in their order. */
  columns: readonly Pick<PayHead, 'k' | 'n' | 'type'>[]
  payroll: Partial<PayrollSettings>
}

/** Changes the columns and rules of the salary sheet. Drafts follow at once. */
export function saveColumns(company: Company, { columns, payroll }: SheetRules) {
  const before = allHeads(company)
  let heads: readonly PayHead[] = before.filter(({ off }) => off)
  for (const { k, n, type } of columns) {
    const known = before.find(head => head.k === k) ?? newHead(type)
    if (n.trim()) heads = withHead(heads, { ...known, k, n, type }, before)
  }
  const msSign = ownSigns(heads, company.settings.payroll.msSign ?? {})
  whole(company, () => {
    choosePayroll(company, { ...payroll, heads, msSign })
    renewDrafts(company)
    audit(company, 'Salary sheet columns saved', heads.map(({ n }) => n).join(', '))
  })
}

/** Whether a final month was paid with amounts in a column. */
export const isPaidWith = ({ payruns }: Company, key: string) =>
  payruns.some(({ status, rows }) => status !== 'draft' && rows.some(({ heads }) => num(heads?.[key]) !== 0))

/** Deletes a column, with what was typed into it in drafts. Final months keep it. */
export function deleteColumn(company: Company, key: string) {
  const head = allHeads(company).find(({ k }) => k === key)
  if (!head) return
  const { payroll } = company.settings
  const { [`h:${key}`]: _, ...msSign } = payroll.msSign ?? {}
  whole(company, () => {
    choose(company, { payroll: { ...payroll, heads: allHeads(company).filter(({ k }) => k !== key), msSign } })
    const drafts = company.payruns.filter(({ status }) => status === 'draft')
    put(
      company,
      'payruns',
      drafts.map(run => ({ ...run, rows: run.rows.map(row => withoutHead(row, key)) })),
    )
    renewDrafts(company)
    audit(company, 'Salary column deleted', head.n)
  })
}

function withoutHead(row: PayRunRow, key: string): PayRunRow {
  const { [key]: _, ...heads } = row.heads ?? {}
  const { [`h:${key}`]: __, ...ed } = row.ed ?? {}
  return { ...row, heads, ed }
}
