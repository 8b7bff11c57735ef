/*
 * Checks the report and its letters through the rendered page, with one customer in credit and one
 * supplier who is owed an opening balance. The PDF module is mocked, so `letter` reads the HTML
 * and the file name that were handed to it. A new store is opened and the report is shown before
 * each test.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { signInAs } from '../../core/access/access'
import { newUser } from '../../core/access/users'
import { newCompany } from '../../core/company'
import { chooseMeta, openStore, storeWith } from '../../core/store'
import { htmlToPDF } from '../../core/ui/output/pdf'
import { listen, render } from '../../core/ui/page'
import { forgetScreen } from '../../core/ui/state'
import { run, texts } from '../../core/ui/testing'
import type { Html } from '../../core/values/html'
import { install } from '../../modules'

vi.mock('../../core/ui/output/pdf')

beforeAll(() => {
  install()
  listen()
})
beforeEach(async () => {
  signInAs('')
  // There is no invoice for this payment, so the company owes Amal 250, which the report shows as
  // −250.00.
  const paid = { id: 'p', date: '2026-03-01', amount: 250, partyId: 'amal', ptype: 'c' as const, accountId: 'acBank' }
  openStore(
    storeWith(
      newCompany({
        customers: [{ id: 'amal', name: 'Amal' }],
        suppliers: [{ id: 'dana', name: 'Dana', openBal: 1000 }],
        payments: [paid],
      }),
    ),
  )
  forgetScreen([])
  render()
  await run('go', 'rep')
  await run('repTab', 'balconf')
})

/** What the letter to somebody says of the balance. */
async function letter(acc: string, to = '2026-12-31') {
  await run('repInto', 'balconf', { acc, to })
  await run('balConf')
  const [paper, name] = vi.mocked(htmlToPDF).mock.lastCall ?? []
  // Tags go first, then each run of white space becomes one space. The pattern needs this, since
  // the amount stands in another element than the words before it.
  const text = (paper as Html).text.replace(/<[^>]*>/g, '').replace(/\s+/g, ' ')
  return [name, / (you owed us|we owed you): (\S+ \S+)/.exec(text)?.slice(1).join(' ')]
}

test('each party is asked to confirm its balance of a day', async () => {
  expect(texts('#rep-rows tbody tr')).toEqual(['Customer Amal −250.00', 'Supplier Dana 1,000.00'])
  expect(await letter('C:amal')).toEqual(['Balance_confirmation_Amal.pdf', 'we owed you AED 250.00'])
  expect(await letter('S:dana')).toEqual(['Balance_confirmation_Dana.pdf', 'we owed you AED 1,000.00'])
  // This is the day before the payment, so the balance is nil, which is worded as owed to the
  // company for a customer.
  expect(await letter('C:amal', '2026-02-28')).toEqual(['Balance_confirmation_Amal.pdf', 'you owed us AED 0.00'])
})

test('what suppliers are owed stays with those who may see it', async () => {
  // The clerk may see reports and sales, but has no permission for purchases.
  chooseMeta({ login: true, users: [{ ...newUser('Store'), id: 'clerk', perms: { rep: 'view', sales: 'view' } }] })
  signInAs('clerk')
  render()
  expect(texts('#rep-rows tbody tr')).toEqual(['Customer Amal −250.00'])
  // The first one that he may see takes its place.
  expect(await letter('S:dana')).toEqual(['Balance_confirmation_Amal.pdf', 'we owed you AED 250.00'])
})
