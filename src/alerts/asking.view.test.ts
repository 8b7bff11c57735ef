/*
 * Drives the question dialog as an admin would, over a company with one invoice of 70 and two
 * users. The steps of the test share one screen state and build on each other: asking, pushing the
 * first question out, opening a report and signing out.
 */
import { beforeAll, expect, test } from 'vitest'
import { signInAs } from '../core/access/access'
import { newUser } from '../core/access/users'
import { newCompany } from '../core/company'
import { chooseMeta, openStore, storeWith } from '../core/store'
import { openDialogs } from '../core/ui/dialogs'
import { listen, render } from '../core/ui/page'
import { forgetScreen, S } from '../core/ui/state'
import { run, texts } from '../core/ui/testing'
import { today } from '../core/values/dates'
import { install } from '../modules'

beforeAll(() => {
  install()
  listen()
  const invoice = { id: 'd', type: 'TI', number: 'TI-1', date: '2026-01-01', due: '2026-02-01', partyId: 'amal' }
  const docs = [{ ...invoice, partyName: 'Amal', lines: [{ desc: 'Pen', qty: 1, price: 70 }] }]
  openStore(storeWith(newCompany({ docs, customers: [{ id: 'amal', name: 'Amal' }] })))
  chooseMeta({ login: true, users: ['Admin', 'Cashier'].map(role => ({ ...newUser(role), id: role, name: role })) })
  signInAs('Admin')
  forgetScreen([])
  render()
})

test('a question is answered with the report behind it, and nobody finds what another one asked', async () => {
  await run('askOpen')
  await run('askType', 'Who is late?')
  await run('ask')
  expect(texts('#asked0')[0]).toMatch(
    /^Who is late\? 1 customer has overdue invoices, .*70\.00 in total\. Amal: .*70\.00 Actual figures/,
  )
  // The list holds eight answers, so eight more questions push out the first one about who is
  // late.
  for (let count = 0; count < 8; count++) await run('ask', 'bank balance')
  expect(texts('[id^=asked]').filter(text => /late/.test(text ?? ''))).toEqual([])
  await run('ask', 'late')
  // `#asked0` is the newest answer, here the one to “late”.
  document.querySelector<HTMLElement>('#asked0 .link')?.click()
  await run('askType', '')
  expect([openDialogs().length, S.view, S.repTab, S.repOwn]).toEqual([0, 'rep', 'aging', { to: today() }])

  // Signing out has to empty the list, or the next user would read these answers.
  await run('logout')
  expect(S.asked).toBeUndefined()
})
