/*
 * Runs the approvals screen from end to end against a real store and page: the tests sign users
 * in, save entries, press actions by name and read the drawn text back. One test follows a single
 * invoice from the rule that holds it through delegation, rejection and sending again to approval.
 * The other takes five kinds of entry through rejection and correction, then compares the screen
 * with the pending report. The signed-in user, the open view and the open tab are shared state, so
 * the order of the steps matters.
 */
import { beforeEach, expect, test } from 'vitest'
import { newVoucher, storeVoucher } from '../books/vouchers'
import { signInAs } from '../core/access/access'
import { newUser } from '../core/access/users'
import { newCompany } from '../core/company'
import { storeRecord } from '../core/kinds/storing'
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
import { newExpense, storeExpense } from '../finance/expenses/expenses'
import { newEntry, payDocument } from '../finance/payments/payments'
import { adjustStock } from '../inventory/entries'
import { install } from '../modules'
import { newParty } from '../parties/parties'
import { buildReport } from '../reports/reports'
import { navEntry, navOk } from '../shell/menu/menu.view'
import { apprItems, reject } from './requests'

// Both run once for the whole file, because the hook below renews only the store, the users and
// the screen state. Neither test starts with a user signed in by that hook; each signs in its own.
install()
listen()

const ROLES = { lina: 'Sales', omar: 'Accountant', sara: 'Accountant', nora: 'HR', huda: 'Admin' }

beforeEach(() => {
  closeAllModals()
  openStore(storeWith(newCompany({})))
  // Lina may change nothing that was saved, unless it came back to her.
  const limits = (id: string) => id === 'lina' && { rights: { editSaved: 0 as const } }
  // For everybody but lina, limits gives false, and spreading false adds nothing. The key serves
  // as both id and name, which is why later checks can look for "omar" as the maker.
  const users = Object.entries(ROLES).map(([id, role]) => ({ ...newUser(role), ...limits(id), id, name: id }))
  chooseMeta({ login: true, users })
  forgetScreen([])
  S.view = 'appr'
})

/** What somebody reads on the screen, and the buttons of the first request. */
function see(user: string, tab = 'me') {
  // The sign-in outlasts the call: actions run afterwards act as this user until somebody else
  // signs in.
  signInAs(user)
  S.apprTab = tab
  render()
  // Only buttons in the header row of a card are read, so the Save button of the delegation card
  // doesn't get into the list.
  const buttons = [...document.querySelectorAll('#screen-appr header .row button:not([hidden])')]
  return { tabs: texts('[role="tab"]'), buttons: buttons.map(({ textContent }) => textContent?.trim()) }
}

test('a rule from Settings holds an invoice until those agree who are asked', async () => {
  // Asked anew each time, because the answer changes with the rules and the open requests.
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
  // The rule names omar himself and not his role, so sara, though also an accountant, gets her
  // buttons only through this delegation.
  put(CO(), 'apprDeleg', { id: 'omar', to: 'sara', from: today(), until: '' })
  expect(see('sara').buttons).toEqual(['View', 'Approve (for omar)', 'Reject'])

  const doc = CO().docs[0] as Doc
  const last = `${addDays(today(), -3)}T08:00:00.000Z`
  // With esc at 3 and the last move three days back, the request counts as overdue, which brings
  // up the second pill.
  put(CO(), 'docs', { ...doc, approval: { ...(doc.approval as never as object), esc: 3, last } as never })
  see('omar')
  expect(texts('#screen-appr .pill')).toEqual(['pending', 'overdue – escalated to Admin'])
  // A reason as short as "No" is refused and the request stays pending, so the same request can be
  // rejected properly two lines further on.
  await run('apprNo', `d:${id}`, 'No')
  expect(said()).toBe('Write the reason for rejecting')
  await run('apprNo', `d:${id}`, 'Too cheap')
  // Lina may not change saved entries, yet Change is offered here, since the invoice was sent back
  // to her.
  expect(see('lina', 'rej').buttons).toEqual(['View', 'Change', 'Send again', 'Withdraw'])
  await run('apprResubmit', `d:${id}`)
  see('omar')
  await run('apprOk', `d:${id}`)
  expect([said(), see('omar', 'done').tabs[3]]).toEqual(['Approved – now in the books', 'Decided (1)'])
  // The approved invoice is still in the list of requests, but with no rule left it doesn't keep
  // the menu entry alive.
  choose(CO(), { apprRules: [] })
  expect(entry()).toBe(false)
})

test('whoever made a rejected entry reads why on his dashboard, and corrects it where it is entered', async () => {
  const steps = [{ who: ['role:Accountant'], mode: 'any' as const }]
  // Each rule has a single step that any one accountant can settle, so one decision is enough for
  // each entry.
  const rule = (kind: string) => ({ id: kind, name: kind, kind, min: 0, disc: 0, esc: 0, steps })
  choose(CO(), { apprRules: ['exp', 'supp', 'jv', 'adj', 'pay'].map(rule) })
  put(CO(), 'accounts', { id: 'bank', name: 'Bank', type: 'bank' } as never)
  put(CO(), 'items', { id: 'pen', name: 'Pen', track: true, openQty: 9 } as never)
  // Put straight into the collection, and none of the five rules names its kind, so only the
  // payment made on it waits for approval.
  const doc = { ...makeDocument(CO(), 'TI'), id: 'd1', partyName: 'Amal', lines: [{ desc: 'Pen', qty: 1, price: 50 }] }
  put(CO(), 'docs', doc)
  signInAs('omar')
  storeExpense(CO(), { ...newExpense(CO()), payee: 'Mizan', lines: [{ desc: 'Rent', price: 900 }] })
  storeRecord(CO(), 'suppliers', { ...newParty(CO(), 's'), name: 'Dana' }, {})
  // The first line (at 0) gets a credit of 70 and the second (at 1) a debit of 70, so the voucher
  // balances.
  const lines = ['X:Rent', 'SUSP'].map((acc, at) => ({ acc, dr: at ? 0 : 70, cr: at ? 70 : 0 }))
  storeVoucher(CO(), { ...newVoucher(CO(), 'JV'), lines })
  const lost = { itemId: 'pen', way: 'out', qty: 2, reason: 'Lost / stolen', date: '', cost: '', wh: '' } as const
  adjustStock(CO(), { ...lost, batch: '', exp: '' })
  payDocument(CO(), doc, newEntry(CO(), 50))
  signInAs('sara')
  for (const { id } of apprItems(CO())) reject(CO(), id, 'Not like this')
  signInAs('omar')
  S.view = 'dash'
  render()
  expect(texts('.alert')).toEqual(
    expect.arrayContaining([expect.stringMatching(/Rejected: .*Mizan.* – Not like this/)]),
  )
  // Follows the link of the alert, which opens the approvals screen on the rejected list.
  await run('apprBack')
  render()
  expect(texts('#screen-appr header button').filter(name => name === 'Change')).toHaveLength(5)
  const titles: (string | undefined)[] = []
  for (const { request } of apprItems(CO())) {
    // Takes the first record that was saved with the request. The defaults only keep the
    // destructuring from failing on a request without records.
    const [{ arr = 'docs', rec = { id: '' } } = {}] = request?.recs ?? []
    await run('apprEdit', arr, rec.id)
    titles.push(texts('dialog h2').at(-1))
    // Three kinds have a save action of their own. For the stock adjustment and the payment the
    // lookup gives undefined, so saveRec is run with the collection and the id. The cast is there
    // for the type checker only.
    const own = { expenses: 'saveExp', suppliers: 'saveSupp', vouchers: 'saveVch' }[arr as 'expenses']
    await run(own ?? 'saveRec', ...(own ? [] : [arr, rec.id]))
    expect(said()).toContain('Sent for approval')
  }
  expect(titles).toEqual([
    expect.stringContaining('Edit expense'),
    'Edit supplier',
    'Journal voucher',
    'Edit stock adjustment · Pen',
    'Edit payment',
  ])
  // Saving a correction puts the same five requests back to pending and adds no new ones.
  expect(apprItems(CO()).map(({ approval }) => approval.state)).toEqual(Array(5).fill('pending'))
  // Everybody reads in the report what waits on this screen.
  const waiting = Object.keys(ROLES).map(user => {
    // Signing in through see also decides for whom the report below is built, so the tab and the
    // report are compared for the same person.
    const { tabs } = see(user, 'pend')
    const { rows } = buildReport(CO(), 'pendappr')
    expect(tabs[1], user).toBe(`All pending (${rows.length})`)
    return rows.map(({ cells }) => cells.slice(3))
  })
  // In the order of ROLES: lina 1, omar 5, sara 5, nora 0, huda 5.
  expect(waiting.map(({ length }) => length)).toEqual([1, 5, 5, 0, 5])
  expect(waiting[1]).toEqual([
    ['Mizan', 'omar', 900],
    [expect.stringContaining('Dana'), 'omar', 0],
    [expect.stringContaining('Journal voucher'), 'omar', 70],
    [expect.stringContaining('Pen -2'), 'omar', 0],
    ['Amal', 'omar', 50],
  ])
})
