import type { Company } from '../../core/company'
import { inCoins } from '../../core/money/money'
import type { PayRun, PayRunRow } from '../../core/staff'
import { num } from '../../core/values/values'
import { type PayHead, payHeads } from './components'

// What a salary is added up from: each column of the salary sheet adds to it, is taken off it, or is only shown.

export type Sign = '+' | '-' | '0'
export type Signs = Readonly<Record<string, Sign>>

declare module '../../core/staff' {
  interface PayrollSettings {
    /** Where the company wants another sign than the usual one: by column, components as "h:" and their key. */
    msSign?: Signs
  }
}

declare module '../../core/staff' {
  interface PayRun {
    /** The signs that a final month was paid with. */
    signs?: Signs
  }
}

/** Advances move what the employee owes, whatever the company chooses. */
const FIXED: Signs = { gross: '+', advDed: '-', advPay: '+' }
const USUAL: Signs = { ...FIXED, ot: '+', bonus: '+', fine: '-', ded: '-' }

/** A final month keeps the components that it was paid with. */
export const headsOf = (company: Company, run?: PayRun): readonly Pick<PayHead, 'k' | 'n' | 'type'>[] =>
  run?.heads ?? payHeads(company)

export function msSgnDef(heads: readonly Pick<PayHead, 'k' | 'type'>[], key: string): Sign {
  if (!key.startsWith('h:')) return USUAL[key] ?? '0'
  return heads.find(({ k }) => `h:${k}` === key)?.type === 'earn' ? '+' : '-'
}

/** Whether a column adds to the salary, is taken off, or is only shown. */
export function msSgn(company: Company, key: string, run?: PayRun): Sign {
  const chosen = run?.heads ? run.signs : company.settings.payroll.msSign
  return FIXED[key] ?? chosen?.[key] ?? msSgnDef(headsOf(company, run), key)
}

export interface FormulaPart {
  key: string
  name: string
  sign: Sign
  fixed: boolean
}

/** All that a salary can be made of, in the order of the sheet. `signs` are those that aren't the usual ones. */
export function msfItems(heads: readonly Pick<PayHead, 'k' | 'n' | 'type'>[], signs: Signs = {}): FormulaPart[] {
  const parts: [key: string, name: string][] = [
    ['gross', 'SALARY AMOUNT'],
    ['ot', 'OVERTIME PAY'],
    ['bonus', 'BONUS'],
    ['fine', 'FINES'],
    ...heads.map(({ k, n }): [string, string] => [`h:${k}`, n.toUpperCase()]),
    ['ded', 'SALARY SETTLEMENT'],
    ['advDed', 'DEDUCTION ADVANCES'],
    ['advPay', 'ADVANCE'],
  ]
  return parts.map(([key, name]) => ({
    key,
    name,
    fixed: key in FIXED,
    sign: FIXED[key] ?? signs[key] ?? msSgnDef(heads, key),
  }))
}

/** "NET SALARY = SALARY AMOUNT + BONUS − FINES" */
export function msfText(items: readonly FormulaPart[]): string {
  const [first, ...others] = items.filter(({ sign }) => sign !== '0')
  return `NET SALARY = ${first?.name}${others.map(({ sign, name }) => ` ${sign === '+' ? '+' : '−'} ${name}`).join('')}`
}

type Amounts = Pick<
  PayRunRow,
  'gross' | 'absentDed' | 'otPay' | 'bonus' | 'fine' | 'ded' | 'heads' | 'advThis' | 'advRec' | 'advPay' | 'statEmp'
>

/** Adds a salary up. Whatever the signs are, what is earned less what is taken off is what is paid. */
export function addUp(company: Company, amounts: Amounts) {
  const { gross, absentDed, otPay, bonus, fine, ded, heads = {}, advThis, advRec, advPay, statEmp } = amounts
  const round = (amount: number) => inCoins(company, amount)
  const own = Object.entries(heads).map(([key, amount]) => [`h:${key}`, amount] as const)
  const sumOf = (sign: Sign, parts: readonly (readonly [string, number | undefined])[]) =>
    parts.reduce((sum, [key, amount]) => sum + (msSgn(company, key) === sign ? num(amount) : 0), 0)
  const usual = [
    ['ot', otPay],
    ['bonus', bonus],
    ['fine', fine],
    ['ded', ded],
  ] as const
  const hEarn = round(sumOf('+', own))
  const taken = sumOf('-', [...usual, ...own])
  const earned = round(num(gross) - num(absentDed) + sumOf('+', usual) + hEarn)
  // The books take off fines and other deductions by themselves.
  const hDed = round(taken - num(fine) - num(ded))
  const afterDed = round(earned - taken - num(statEmp))
  return { hEarn, hDed, earned, afterDed, net: round(afterDed - num(advRec) - num(advThis) + num(advPay)) }
}

/** Keeps those signs that aren't the usual ones. Columns that are gone have none. */
export function ownSigns(heads: readonly Pick<PayHead, 'k' | 'type'>[], signs: Signs): Signs {
  const isThere = (key: string) => !key.startsWith('h:') || heads.some(({ k }) => key === `h:${k}`)
  return Object.fromEntries(
    Object.entries(signs).filter(([key, sign]) => !(key in FIXED) && isThere(key) && sign !== msSgnDef(heads, key)),
  )
}
