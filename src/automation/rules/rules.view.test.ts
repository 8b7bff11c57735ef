/*
 * Tests when rules start by themselves and what a signed-in user may do with the messages they
 * prepare. Each test begins with two rules, an employee whose visa expires today and no documents,
 * so a sale adds the one overdue case. Fake timers hold back the delayed runs until a test moves
 * the clock.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { signInAs } from '../../core/access/access'
import { newUser } from '../../core/access/users'
import { newCompany } from '../../core/company'
import { JOBS } from '../../core/jobs'
import { put } from '../../core/records/records'
import { chooseMeta, openStore, ST, storeWith } from '../../core/store'
import { listen, render } from '../../core/ui/page'
import { CO, forgetScreen, openCompany, S } from '../../core/ui/state'
import { run, said, texts } from '../../core/ui/testing'
import { addDays, today } from '../../core/values/dates'
import { makeDocument } from '../../documents/making'
import { storeMade } from '../../documents/storing'
import { install } from '../../modules'
import { newEmployee } from '../../payroll/employees'
import { newRule } from './rules'

beforeAll(() => {
  install()
  listen()
})

beforeEach(() => {
  vi.useFakeTimers()
  // Both keep `every` at 0 from newRule, so a case they have handled doesn't come back in a later
  // run.
  const rules = [{ ...newRule(), name: 'Late', n: 1 }, { ...newRule(), name: 'Papers', when: 'expiry', n: 5 } as const]
  const company = newCompany({ customers: [{ id: 'amal', name: 'Amal', phone: '0501234567' }], autoRules: rules })
  openStore(storeWith(company))
  forgetScreen([])
  put(company, 'employees', { ...newEmployee(company), id: 'omar', name: 'Omar', visaExpiry: today() })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  signInAs('')
})

/**
 * Three days late is past the one day of the rule “Late”, so each call adds one case for it.
 */
const sell = () => {
  const content = { partyId: 'amal', partyName: 'Amal', lines: [{ desc: 'Pen', qty: 1, price: 5 }] }
  return storeMade(CO(), { ...makeDocument(CO(), 'TI', content), due: addDays(today(), -3) })
}

// The first run logs the invoice and the visa, which makes 2. Opening the company replaces the 50
// ms timer of the second sale with one of 8000 ms, so 9000 ms are needed. Only the new invoice is
// added then, which makes 3.
test('rules run after a save and after a company was opened; no other job waits for them', async () => {
  sell()
  await vi.advanceTimersByTimeAsync(60)
  expect(CO().autoLog).toHaveLength(2)
  sell()
  openCompany(ST.meta.current)
  await vi.advanceTimersByTimeAsync(9000)
  expect(CO().autoLog).toHaveLength(3)
  expect(JOBS.find(({ key }) => key === 'rules')?.run()).toBeUndefined()
})

// The messages stand in the order of the rules: first the invoice reminder, then the one about the
// employee. Without access to HR the user sees one row, and sending the other by its id is refused
// before a window opens.
test('one click sends a message, and only those who look after people see theirs', async () => {
  const open = vi.fn()
  vi.stubGlobal('open', open)
  sell()
  await run('autoRunNow')
  expect(said()).toBe('2 action(s) done')
  const [first, second] = CO().outbox.map(({ id }) => id)
  chooseMeta({ login: true, users: [{ ...newUser('Sales'), id: 'u1', perms: { sales: 'edit', auto: 'edit' } }] })
  signInAs('u1')
  S.view = 'autor'
  await run('showList', 'autor', 'outbox')
  render()
  expect(texts('#outbox tbody tr')).toHaveLength(1)
  await run('obSend', second)
  expect([said(), open.mock.calls.length]).toEqual([
    'You do not have access to HR management (staff, attendance, leave)',
    0,
  ])
  await run('obSend', first)
  expect(open.mock.calls[0]?.[0]).toContain('https://wa.me/971501234567?text=Dear%20Amal')
  expect(CO().outbox.map(({ id }) => id)).toEqual([second])
})
