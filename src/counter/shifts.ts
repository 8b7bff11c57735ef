import { bankLines } from '../books/balances'
import { currentUser, Refusal } from '../core/access/access'
import { audit } from '../core/audit'
import type { Company } from '../core/company'
import { collection } from '../core/kinds/collections'
import { inCoins, plain } from '../core/money/money'
import { byId, put, whole } from '../core/records/records'
import { today } from '../core/values/dates'
import { gid, num } from '../core/values/values'
import { refunded } from '../finance/payments/payments'

/** The time between two counts of the cash drawer, and what was sold in it. */
export interface PosShift {
  id: string
  /** ISO time. */
  open: string
  openCash: number
  user: string
  sales: ShiftSale[]
  /** Payments and vouchers besides, by id: money that was paid back, and gift cards that were sold. */
  moves?: readonly string[]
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
  // A gift card that was sold can be taken back.
  binds: ({ moves, ...shift }) => shift,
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

/** The account that takings go to: the chosen one, or else one of the first two. */
export function takingsTo({ accounts, settings }: Company, part: 'cashAcc' | 'cardAcc'): string {
  const [first, second = first] = accounts
  return byId(accounts, settings.pos[part])?.id ?? (part === 'cashAcc' ? first : second)?.id ?? ''
}

/** Notes what may have gone through the drawer besides sales: entries of a day don't tell when they were made. */
export function noteOnShift(company: Company, entries: readonly { id: string; date: string }[]) {
  const shift = posShift(company)
  const made = entries.filter(({ date }) => date === today()).map(({ id }) => id)
  if (shift && made.length) put(company, 'posShifts', { ...shift, moves: [...(shift.moves ?? []), ...made] })
}

/** What a shift took in, and the cash that should be in the drawer. */
export function shiftSums(company: Company, { sales, openCash, moves = [] }: PosShift) {
  const sumOf = (part: 'cash' | 'card') =>
    inCoins(
      company,
      sales.reduce((sum, sale) => sum + num(sale[part]), 0),
    )
  const [cash, card] = [sumOf('cash'), sumOf('card')]
  // As they are now: what was corrected or deleted since, or went through another account, wasn't in the drawer.
  const moved = moves.length ? bankLines(company, takingsTo(company, 'cashAcc'), '', '9999') : []
  const amountOf = (kind: 'pay' | 'vch') =>
    inCoins(
      company,
      moved.reduce((sum, { src, amt }) => (src?.k === kind && moves.includes(src.id) ? sum + amt : sum), 0),
    )
  const [refunded, gifts] = [amountOf('pay'), amountOf('vch')]
  return { cash, card, refunded, gifts, expected: inCoins(company, num(openCash) + cash + refunded + gifts) }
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

export function install() {
  refunded.push(noteOnShift)
}
