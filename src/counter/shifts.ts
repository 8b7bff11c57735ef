import { currentUser, Refusal } from '../core/access/access'
import { audit } from '../core/audit'
import type { Company } from '../core/company'
import { collection } from '../core/kinds/collections'
import { inCoins, plain } from '../core/money/money'
import { put, whole } from '../core/records/records'
import { gid, num } from '../core/values/values'

/** The time between two counts of the cash drawer, and what was sold in it. */
export interface PosShift {
  id: string
  /** ISO time. */
  open: string
  openCash: number
  user: string
  sales: ShiftSale[]
  /** ISO time; none while it is open. */
  closed?: string
  counted?: number
  /** What was counted, less what should have been there. */
  diff?: number
}

/** What one sale brought in at the counter. Gift cards and points had been paid before. */
export interface ShiftSale {
  doc: string
  cash: number
  card: number
  total: number
}

declare module '../core/company' {
  interface Collections {
    posShifts: PosShift
  }
}

collection('posShifts', {
  one: 'POS shift',
  many: 'POS shifts',
  modules: 'pos',
  unbooked: true,
  apart: true,
  binds: true,
  lacking: { open: '', sales: [] },
})

/** The shift that is open. */
export const posShift = ({ posShifts }: Company) => posShifts.find(({ closed }) => !closed)

export function openShift(company: Company, cash: unknown): PosShift {
  if (posShift(company)) throw new Refusal('A shift is open already')
  if (num(cash) < 0) throw new Refusal('The drawer cannot hold less than nothing')
  const openCash = inCoins(company, num(cash))
  const user = currentUser()?.name ?? ''
  const shift = { id: `sh${gid()}`, open: new Date().toISOString(), openCash, user, sales: [] }
  put(company, 'posShifts', shift)
  return shift
}

/** What a shift took in, and the cash that should be in the drawer. */
export function shiftSums(company: Company, { sales, openCash }: PosShift) {
  const sumOf = (part: 'cash' | 'card') =>
    inCoins(
      company,
      sales.reduce((sum, sale) => sum + num(sale[part]), 0),
    )
  const [cash, card] = [sumOf('cash'), sumOf('card')]
  return { cash, card, expected: inCoins(company, num(openCash) + cash) }
}

/** Ends the open shift. Answers by how much the drawer differs from what it should hold. */
export function closeShift(company: Company, cash: unknown): number {
  const shift = posShift(company)
  if (!shift) throw new Refusal('No shift is open')
  const counted = inCoins(company, num(cash))
  const diff = inCoins(company, counted - shiftSums(company, shift).expected)
  whole(company, () => {
    put(company, 'posShifts', { ...shift, closed: new Date().toISOString(), counted, diff })
    audit(company, 'POS shift closed', `diff ${plain(company, diff)}`)
  })
  return diff
}
