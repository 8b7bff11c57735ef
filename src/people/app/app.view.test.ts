import { beforeAll, expect, test, vi } from 'vitest'
import { signInAs } from '../../core/access/access'
import { newUser } from '../../core/access/users'
import { addCompany } from '../../core/companies'
import type { ProxyRequest } from '../../core/host'
import { chooseMeta, ST } from '../../core/store'
import { listen } from '../../core/ui/page'
import { CO, openCompany, S, SET } from '../../core/ui/state'
import { run, said, texts } from '../../core/ui/testing'
import { install } from '../../modules'
import { approveRun, ensureRun } from '../../payroll/pay/runs'
import { firm } from '../../payroll/sheet/testing'

beforeAll(() => {
  install()
  listen()
})

test('each company has its own secret, sealed on this computer, and sends once salaries are final', async () => {
  const asked: unknown[] = []
  const sent: string[] = []
  // Base64 protects nothing, but it changes the text, which is enough to see whether a secret is
  // stored as typed.
  vi.stubGlobal('desktop', {
    seal: async (text: string) => btoa(text),
    unseal: async (text: string) => atob(text),
    // push answers the new length, so the first request is refused and each later one allowed.
    allowHost: async (...args: unknown[]) => Boolean(asked.push(args)) && asked.length > 1,
    async http({ body = '' }: ProxyRequest) {
      sent.push(JSON.parse(body).p_secret)
      return { status: 204, headers: {}, text: '' }
    },
  })
  const company = firm({ ali: { basic: 3000 } })
  const set = (key: string, value: unknown) => run('empappSet', key, value)
  for (const secret of ['first secret', 'other secret']) {
    for (const [key, value] of Object.entries({ url: ' https://firm.test ', key: 'public', secret }))
      await set(key, value)
    // After the first round a second company is opened, so the other secret is kept for that one.
    if (secret.startsWith('first')) openCompany(addCompany(CO(), 'Other'))
  }
  expect(`${JSON.stringify(ST)} ${localStorage.getItem('ql-conn')}`).not.toMatch(/(first|other) secret/)
  expect(SET().empApp.url).toBe('https://firm.test')

  await run('eaPush')
  expect([said(), asked, sent]).toEqual(['Not allowed – nothing sent', [['https://firm.test', 'staff']], []])
  // The company open now has no employees, so the update succeeds without a single request.
  await run('eaPush')
  expect([said(), sent]).toEqual(['0 employees updated in the app', []])

  openCompany(Object.keys(ST.cos)[0] ?? '')
  await set('auto', true)
  // Whoever approves salaries needn't be one of those who look after people.
  chooseMeta({ login: true, users: [{ ...newUser('Payroll Manager'), id: 'pay' }] })
  signInAs('pay')
  ensureRun(company, '2026-05')
  approveRun(company, '2026-05')
  // The update starts 300 ms after the approval, so the test has to wait for it. It uses the
  // secret of the approved company.
  await expect.poll(() => sent).toEqual(['first secret'])
  await run('eaPush')
  expect(said()).toContain('You can only view HR management')

  // Editing people and settings is not enough: without Payroll, neither the PINs nor the tab can
  // be reached.
  chooseMeta({ users: [{ ...newUser('HR Manager'), id: 'hr', perms: { hr: 'edit', set: 'edit', payroll: 'none' } }] })
  signInAs('hr')
  Object.assign(S, { view: 'set', setTab: 'empapp' })
  await run('eaPins')
  expect(said()).toContain('You do not have access to Payroll')
  expect(texts('[role="tab"]')).not.toContain('Employee app')
})
