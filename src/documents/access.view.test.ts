/*
 * Runs document actions by their key, as a user whose levels, rights or discount limit are cut
 * back, and checks that a refused action changes nothing. Before each test a new company is opened
 * and given one sale and one bill, whose ids the tests share. What happened is read from the
 * message in `said`, the open dialogs, the draft in `S` and the stored documents, so traces of an
 * earlier action must not linger.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { signInAs } from '../core/access/access'
import type { Levels, UserRights } from '../core/access/roles'
import { newUser } from '../core/access/users'
import { newCompany } from '../core/company'
import { chooseMeta, openStore, storeWith } from '../core/store'
import { closeAllModals, openDialogs } from '../core/ui/dialogs'
import { listen, render } from '../core/ui/page'
import { CO, forgetScreen, S } from '../core/ui/state'
import { run, said } from '../core/ui/testing'
import { rawSheets } from '../imports/rawdata'
import { install } from '../modules'
import { withoutLocked } from './access.view'
import { forgetPasswords, setDocPassword } from './files/password'
import { makeDocument } from './making'
import { storeDocument } from './storing'

const ALL: UserRights = { del: 1, editSaved: 1, backdate: 1, price: 1, discount: 1, cost: 1, export: 1, print: 1 }

/** Goes on as a user who may do all that isn't taken from him. */
function signIn(perms: Levels, rights: UserRights = {}, maxDisc = '') {
  // `rights` is laid over `ALL`, so a test names just what it takes away: `{ editSaved: 0 }`
  // leaves the other seven at 1.
  const user = { ...newUser('Custom role'), id: 'u', perms, rights: { ...ALL, ...rights }, maxDisc }
  chooseMeta({ login: true, users: [user, { ...newUser('Admin'), id: 'a' }] as never })
  signInAs('u')
  render()
}

const lines = [{ itemId: 'pen', desc: 'Pen', qty: 10, price: 100 }]
const store = (type: string) => storeDocument(CO(), makeDocument(CO(), type, { partyName: 'Amal', lines })).id
let sale: string
let bill: string

beforeAll(() => {
  install()
  listen()
})
// The company has to be open before the sale and the bill are stored, since `store` puts them into
// whatever `CO()` answers at that moment.
beforeEach(() => {
  closeAllModals()
  signInAs('')
  openStore(storeWith(newCompany({ items: [{ id: 'pen', name: 'Pen', price: 100, cost: 60 }] })))
  forgetScreen([])
  S.view = 'sales'
  sale = store('TI')
  bill = store('PB')
})

test('nothing of a document leaves through a button for whoever may not see it', async () => {
  signIn({ sales: 'edit', purch: 'none' })
  const keys = ['preview', 'editDoc', 'docPrint', 'docPDF', 'docHTML', 'docXLS', 'docShare', 'emailModal', 'addrLabel']
  for (const key of [...keys, 'reminder', 'convertModal', 'doConvert', 'doGenFrom']) {
    await run(key, bill, 'TI')
    expect([said(), openDialogs(), S.draft], key).toEqual(['You do not have access to Purchases', [], undefined])
    // The rounds expect the same text, so a toast left over from the last one could hide an action
    // that says nothing.
    for (const toast of document.querySelectorAll('.toast')) toast.remove()
  }
})

test('nothing of a document with a password leaves without it, alone or together with others', async () => {
  setDocPassword(CO(), sale, 'rose')
  forgetPasswords()
  const before = CO().docs
  const keys = ['preview', 'editDoc', 'docPrint', 'docPDF', 'docHTML', 'docXLS', 'docShare', 'emailModal', 'addrLabel']
  for (const key of [...keys, 'reminder', 'dupDoc', 'doConvert', 'doGenFrom', 'delDoc', 'batchFrom', 'posReceipt']) {
    // Not awaited yet: the action waits for its password dialog, which is answered further down,
    // so awaiting it here would never end.
    const asked = key === 'batchFrom' ? run(key, 'd', sale) : run(key, sale, 'INV')
    expect(
      openDialogs().map(({ title }) => title),
      key,
    ).toEqual(['Password'])
    // One capital letter is enough to make the password wrong, and the dialog stays open for
    // another try.
    await run('openpwSet', 'password', 'Rose')
    await run('docPwOk', sale)
    expect([said(), openDialogs().length], key).toEqual(['Wrong password', 1])
    // Closing the dialog gives up and lets the waiting action finish. Whether it left everything
    // alone can be told only after that.
    closeAllModals()
    await asked
    expect([S.draft, openDialogs(), CO().docs], key).toEqual([undefined, [], before])
  }
  const [documents, lines] = rawSheets(CO()).map(([, rows]) => [...rows].flat())
  // A missing sheet would give undefined here and not false, so it fails the test instead of
  // passing unnoticed.
  expect([documents?.includes('TI-0001'), lines?.includes('TI-0001')]).toEqual([false, false])
  expect(withoutLocked(CO().docs).map(({ id }) => id)).toEqual([bill])

  const opening = run('editDoc', sale)
  await run('openpwSet', 'password', 'rose')
  await run('docPwOk', sale)
  await opening
  expect(S.draft?.id).toBe(sale)
  // What is saved keeps its password, and so does a copy.
  await run('dSet', 'ref', 'LPO 7')
  await run('saveDoc')
  expect(CO().docs.find(({ id }) => id === sale)).toMatchObject({ ref: 'LPO 7', pw: { salt: expect.any(String) } })
  await run('dupDoc', sale)
  expect(S.draft?.pw).toEqual(CO().docs.find(({ id }) => id === sale)?.pw)
})

test('what somebody just saved is no longer his to change without the right to it', async () => {
  signIn({ sales: 'edit' }, { editSaved: 0 })
  await run('newDoc', 'TI')
  await run('dSet', 'partyName', 'Badr')
  // A draft is there to be finished.
  await run('saveDraftDoc')
  await run('editDoc', CO().docs.at(-1)?.id)
  await run('saveDoc', true)
  expect(CO().docs.at(-1)?.status).toBe('sent')
  closeAllModals()
  // The editor still holds the document just saved, so this changes a saved one without opening it
  // again.
  await run('dSet', 'partyName', 'Dana')
  for (const key of ['saveDoc', 'saveDraftDoc']) {
    await run(key)
    expect(said()).toBe('Not allowed for your user: change documents & entries after saving. Ask an Admin.')
  }
  expect(CO().docs.at(-1)?.partyName).toBe('Badr')
})

test('a discount has its limit wherever it is given', async () => {
  signIn({ sales: 'edit', purch: 'edit' }, {}, '10')
  await run('editDoc', sale)
  // The sale comes to 10 × 100 = 1000, so a limit of 10% allows 100: 101 is refused, and 100 is
  // saved below.
  await run('dSet', 'discount', '101')
  await run('saveDoc')
  expect(said()).toBe('Your discount limit is 10%')
  await run('dSet', 'discount', '100')
  await run('saveDoc')
  expect(CO().docs[0]?.discount).toBe(100)

  signIn({ sales: 'edit', purch: 'edit' }, { discount: 0, price: 0 })
  await run('editDoc', sale)
  // A negative charge lowers the total as a discount would, so it needs the same right, and the
  // shipping stays at 0.
  await run('dSet', 'shipping', '-50')
  expect([said(), S.draft?.shipping]).toEqual(['Your user cannot give discounts', 0])
  // What an Admin allowed stays.
  await run('dSet', 'ref', 'LPO 7')
  await run('saveDoc')
  expect(CO().docs[0]).toMatchObject({ ref: 'LPO 7', discount: 100 })

  await run('doConvert', bill, 'TI')
  expect(said()).toBe('Not allowed for your user: change selling prices on invoices. Ask an Admin.')
})
