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
  const company = firm({ ali: {} })
  storeEntry(company, 'ali', 'advance', { date: '2026-06-10', amount: 500, accountId: 'acBank', note: 'School' })
  const users = ['Admin', 'HR officer'].map(role => ({ ...newUser(role), id: role }))
  chooseMeta({ login: true, users: users.map(user => ({ ...user, perms: { ...user.perms, acc: 'view' } })) })
  const seen = (user: string) => {
    signInAs(user)
    const period = { from: '2026-06-01', to: '2026-06-30', account: 'acBank' }
    const { rows, foot } = buildReport(company, 'cash', period)
    return [rows[1]?.cells.slice(2, 4).join(' '), rows[1]?.cells.at(-1), foot?.at(-1)]
  }
  const balance = seen('Admin')[1]
  expect(seen('Admin')).toEqual(['ali Khan · School School', balance, balance])
  expect(seen('HR officer')).toEqual(['Employee Advance', balance, balance])
  signInAs('')
})
