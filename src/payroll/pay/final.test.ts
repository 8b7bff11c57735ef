/*
 * Checks how money paid from an employee's own ledger is spread over his final monthly salaries,
 * and how debts, reopened months and deleted entries change what is left. The tests build a
 * company with one employee through shop, then enter and approve step by step. The order of those
 * steps is part of each case, because months settle in the order in which they became final.
 */
import { expect, test, vi } from 'vitest'
import type { Employee, PayRun } from '../../core/staff'
import { firm } from '../sheet/testing'
import { empBalance } from './calc'
import { deleteEntry, storeEntry } from './entries'
import { approveRun, ensureRun, leftToPay, payRun, reopenRun, runOf, runState } from './runs'

const [MAY, JUNE, JULY] = ['2026-05', '2026-06', '2026-07'] as const

/** Ali has 3,000 a month. He is paid from his own ledger, or together with everybody. */
function shop(person: Partial<Employee> = {}) {
  const company = firm({ ali: { basic: 3000, ...person } })
  const enter = (type: 'salary' | 'loan' | 'repay' | 'bonus', amount: number, date: string, installment?: number) =>
    storeEntry(company, 'ali', type, { date, amount, accountId: 'acCash', note: '', installment })
  const approve = (...months: string[]) => {
    for (const month of months) {
      ensureRun(company, month)
      approveRun(company, month)
    }
  }
  const left = (...months: string[]) =>
    months.map(month => {
      const run = runOf(company, month) as PayRun
      // Adds up all rows of the month. payRest then pays this sum to Ali alone, so it fits only
      // while nobody else has something left.
      return run.rows.reduce((sum, row) => sum + leftToPay(company, run, row), 0)
    })
  const payRest = (month: string) =>
    payRun(company, month, new Map([['ali', left(month)[0] ?? 0]]), { date: '2026-07-05' })
  return { company, enter, approve, left, payRest }
}

test('more than one month’s salary settles final months in their turn, and the rest counts for the next', () => {
  const { company, enter, approve, left, payRest } = shop()
  approve(MAY, JUNE)
  enter('salary', 4500, '2026-07-01')
  // May takes its 3,000 first and June gets the other 1,500, so half of June stays open.
  expect(left(MAY, JUNE)).toEqual([0, 1500])
  expect([MAY, JUNE].map(month => runState(company, runOf(company, month) as PayRun))).toEqual(['paid', 'part'])
  enter('salary', 2000, '2026-07-02')
  approve(JULY)
  // Together 6,500 was paid: 3,000 each for May and June, and 500 ahead, which leaves 2,500 of
  // July.
  expect([left(MAY, JUNE, JULY), empBalance(company, 'ali')]).toEqual([[0, 0, 2500], 2500])
  payRest(JULY)
  expect(empBalance(company, 'ali')).toBe(0)
})

test('what somebody got before his salary was final counts for it, but not what he was owed besides', () => {
  const { company, enter, approve, left, payRest } = shop({ openBal: 400, installment: 50 })
  // Of these 1,000, 400 settle the opening balance and 600 count for May: 3,000 − 600 = 2,400.
  enter('salary', 1000, '2026-05-20')
  approve(MAY)
  // It isn’t a debt that is recovered month by month either.
  expect([left(MAY), runOf(company, MAY)?.rows[0]?.advRec]).toEqual([[2400], 0])
  payRest(MAY)
  expect(empBalance(company, 'ali')).toBe(0)
})

test('a bonus that settled a debt isn’t paid again out of the next salary', () => {
  const { company, enter, approve, left } = shop()
  enter('loan', 500, '2026-05-01', 500)
  enter('bonus', 200, '2026-05-02')
  approve(MAY)
  // The bonus brought the loan down to 300, so May recovers only that: 3,000 − 300 = 2,700.
  expect([left(MAY), empBalance(company, 'ali')]).toEqual([[2700], 2700])
  enter('salary', 2700, '2026-06-01')
  expect([left(MAY), empBalance(company, 'ali')]).toEqual([[0], 0])
})

test('a salary that was paid twice and given back is due again, once debts are paid', () => {
  const { company, enter, approve, left } = shop()
  approve(MAY)
  enter('loan', 500, '2026-06-01', 100)
  for (const day of ['02', '03']) enter('salary', 3000, `2026-06-${day}`)
  // Of these 3,200, 500 clear the loan and 2,700 are salary given back: 6,000 − 2,700 = 3,300, of
  // which May needs 3,000.
  enter('repay', 3200, '2026-06-04')
  approve(JUNE)
  // 300 of the second payment are left.
  expect([left(MAY, JUNE), empBalance(company, 'ali')]).toEqual([[0, 2700], 2700])
})

test('a month that goes back to draft keeps what was paid from the ledger, and loses it only when it is deleted', () => {
  const { company, enter, approve, left, payRest } = shop()
  approve(MAY)
  enter('salary', 1000, '2026-06-01')
  payRest(MAY)
  // Reopening removes the 2,000 paid through the run, while the 1,000 from the ledger stay and
  // count again at the next approval.
  reopenRun(company, MAY)
  expect(company.empTx.map(({ amount }) => amount)).toEqual([1000])
  approve(MAY)
  expect(left(MAY)).toEqual([2000])
  deleteEntry(company, company.empTx[0]?.id ?? '')
  expect(left(MAY)).toEqual([3000])
})

test('a month that goes back to draft takes nothing of what was paid for later ones', () => {
  vi.useFakeTimers({ now: new Date('2026-07-01'), toFake: ['Date'] })
  const { company, enter, approve, left, payRest } = shop()
  approve(MAY, JUNE)
  payRest(MAY)
  enter('salary', 3000, '2026-07-01')
  reopenRun(company, MAY)
  // The clock must move on before May is approved again. With equal times the earlier month goes
  // first, and May would take the 3,000 that June already has.
  vi.setSystemTime('2026-07-02')
  approve(MAY)
  expect(left(MAY, JUNE)).toEqual([3000, 0])
})

test('a loan is recovered month by month from its first month on, an advance at once', () => {
  const { company, enter } = shop()
  enter('loan', 1200, '2026-05-02', 300)
  ensureRun(company, MAY)
  expect(runOf(company, MAY)?.rows[0]).toMatchObject({ advThis: 0, advRec: 300, net: 2700 })
  // Without an installment the whole 500 are due at once. The draft follows the new entry though
  // ensureRun isn't called again: 3,000 − 500 − 300 = 2,200.
  enter('loan', 500, '2026-05-03')
  expect(runOf(company, MAY)?.rows[0]).toMatchObject({ advThis: 500, advRec: 300, net: 2200 })
})
