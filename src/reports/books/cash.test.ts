/*
 * Checks that the cash book shows single advances to one role and daily sums to another, while the
 * balances come out the same for both.
 */
import { expect, test } from 'vitest'
import { signInAs } from '../../core/access/access'
import { newUser } from '../../core/access/users'
import { chooseMeta } from '../../core/store'
import { storeEntry } from '../../payroll/pay/entries'
import { firm } from '../../payroll/sheet/testing'
import { buildReport } from '../reports'
import { install } from './cash'

test('whoever looks after the cash sees what went out of it, but not which employee got what', () => {
  install()
  const company = firm({ ali: {}, sam: {} })
  const pay = (empId: string, day: string, amount: number) =>
    storeEntry(company, empId, 'advance', { date: `2026-06-${day}`, amount, accountId: 'acBank', note: '' })
  pay('ali', '10', 500)
  pay('sam', '10', 200)
  pay('ali', '11', 50)
  const users = ['Admin', 'HR officer'].map(role => ({ ...newUser(role), id: role }))
  // Both roles may view the accounts, so the difference has to come from their other rights.
  chooseMeta({ login: true, users: users.map(user => ({ ...user, perms: { ...user.perms, acc: 'view' } })) })
  const seen = (user: string) => {
    signInAs(user)
    const { rows, foot } = buildReport(company, 'cash', { from: '2026-06-01', to: '2026-06-30', account: 'acBank' })
    // Balances are told from the opening one, so the figures expected below don't depend on what
    // the account began with.
    const opening = Number(rows[0]?.cells[6])
    const told = rows.slice(1).map(({ cells }) => [cells[2], cells[5], Number(cells[6]) - opening].join(' '))
    return [...told, `${foot?.[5]} ${Number(foot?.[6]) - opening}`]
  }
  expect(seen('Admin')).toEqual(['ali Khan 500 -500', 'sam Khan 200 -700', 'ali Khan 50 -750', '750 -750'])
  // The 500 and 200 of the 10th become one line of 700; the 50 of the 11th is another day and
  // stays apart.
  expect(seen('HR officer')).toEqual(['Employees 700 -700', 'Employees 50 -750', '750 -750'])
  signInAs('')
})
