import { beforeEach, expect, test } from 'vitest'
import { signInAs } from '../core/access/access'
import { newUser } from '../core/access/users'
import { newCompany } from '../core/company'
import { choose, put } from '../core/records/records'
import { chooseMeta, openStore, storeWith } from '../core/store'
import type { Doc } from '../core/trade/documents'
import { closeAllModals } from '../core/ui/dialogs'
import { listen, render } from '../core/ui/page'
import { CO, forgetScreen, S } from '../core/ui/state'
import { run, said, texts } from '../core/ui/testing'
import { addDays, today } from '../core/values/dates'
import { makeDocument } from '../documents/making'
import { storeDocument } from '../documents/storing'
import { install } from '../modules'
import { navEntry, navOk } from '../shell/menu/menu.view'

install()
listen()

const ROLES = { lina: 'Sales', omar: 'Accountant', sara: 'Accountant', nora: 'HR', huda: 'Admin' }

beforeEach(() => {
  closeAllModals()
  openStore(storeWith(newCompany({})))
  chooseMeta({ login: true, users: Object.entries(ROLES).map(([id, role]) => ({ ...newUser(role), id, name: id })) })
  forgetScreen([])
  S.view = 'appr'
})

/** What somebody reads on the screen, and the buttons of the first request. */
function see(user: string, tab = 'me') {
  signInAs(user)
  S.apprTab = tab
  render()
  const buttons = [...document.querySelectorAll('#screen-appr header .row button:not([hidden])')]
  return { tabs: texts('[role="tab"]'), buttons: buttons.map(({ textContent }) => textContent?.trim()) }
}

test('a rule from Settings holds an invoice until those agree who are asked', async () => {
  const entry = () => navOk(navEntry('appr') as never)
  see('huda')
  expect(entry()).toBe(false)
  S.view = 'set'
  S.setTab = 'users'
  render()
  await run('apprRuleSet', 'name', 'Big sales')
  await run('apprRuleSave')
  expect(said()).toBe('Tick at least one approver in step 1')
  // The first step that names anybody is the first one.
  await run('apprWho', 2, 'user:omar', true)
  await run('apprRuleSave')
  expect([said(), entry(), CO().settings.apprRules[0]?.steps.length]).toEqual(['Rule saved', true, 1])

  S.view = 'appr'
  signInAs('lina')
  const draft = { ...makeDocument(CO(), 'TI'), partyName: 'Amal', lines: [{ desc: 'Pen', qty: 1, price: 50 }] }
  const { id } = storeDocument(CO(), draft, draft)
  expect(see('lina', 'pend').buttons).toEqual(['View', 'Withdraw'])
  expect(see('omar').buttons).toEqual(['View', 'Approve', 'Reject'])
  // Whoever sees no sales doesn't hear of them here.
  expect(see('nora', 'pend').tabs).toEqual(['Waiting for me (0)', 'All pending (0)', 'Rejected (0)', 'Decided (0)'])
  put(CO(), 'apprDeleg', { id: 'omar', to: 'sara', from: today(), until: '' })
  expect(see('sara').buttons).toEqual(['View', 'Approve (for omar)', 'Reject'])

  const doc = CO().docs[0] as Doc
  const last = `${addDays(today(), -3)}T08:00:00.000Z`
  put(CO(), 'docs', { ...doc, approval: { ...(doc.approval as never as object), esc: 3, last } as never })
  see('omar')
  expect(texts('#screen-appr .pill')).toEqual(['pending', 'overdue – escalated to Admin'])
  await run('apprNo', `d:${id}`, 'No')
  expect(said()).toBe('Write the reason for rejecting')
  await run('apprNo', `d:${id}`, 'Too cheap')
  expect(see('lina', 'rej').buttons).toEqual(['View', 'Change', 'Send again', 'Withdraw'])
  await run('apprResubmit', `d:${id}`)
  see('omar')
  await run('apprOk', `d:${id}`)
  expect([said(), see('omar', 'done').tabs[3]]).toEqual(['Approved – now in the books', 'Decided (1)'])
  choose(CO(), { apprRules: [] })
  expect(entry()).toBe(false)
})
