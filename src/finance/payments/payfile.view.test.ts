/*
 * Runs the window for paying suppliers from opening to recording, through its actions by name, and
 * checks the drawn rows, the messages and the stored company. Before each test a new store gets
 * four purchase bills that differ in due day, supplier and password, so that each bill stands for
 * one case. Files go to a mock, which shows what would have been saved.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { signInAs } from '../../core/access/access'
import { rolePreset } from '../../core/access/roles'
import { newCompany } from '../../core/company'
import { ibanFor } from '../../core/money/iban'
import { byId, choose, put } from '../../core/records/records'
import { chooseMeta, openStore, storeWith } from '../../core/store'
import { closeAllModals } from '../../core/ui/dialogs'
import { saveFile } from '../../core/ui/output/save'
import { render } from '../../core/ui/page'
import { CO } from '../../core/ui/state'
import { run, said, texts } from '../../core/ui/testing'
import { addDays, today } from '../../core/values/dates'
import { forgetPasswords, setDocPassword } from '../../documents/files/password'
import { makeDocument } from '../../documents/making'
import { storeDocument } from '../../documents/storing'
import { install } from '../../modules'

/**
 * Answers true, as a save that succeeded. Its calls add up over the tests, and the first test
 * compares the whole list.
 */
const saved = vi.fn(async () => true)
beforeAll(() => {
  install()
  saveFile.wrap(() => saved)
})

const IBAN = ibanFor('033', '1234567890')

beforeEach(() => {
  const suppliers = [
    { id: 'known', name: 'Known', iban: IBAN },
    { id: 'new', name: 'New' },
  ]
  const accounts = [{ id: 'bank', name: 'Bank', type: 'bank' as const, number: IBAN, opening: 0 }]
  openStore(storeWith(newCompany({ suppliers, accounts })))
  choose(CO(), { dueDays: 0 })
  // Days from today. The limit is a week: 7 is still ticked and 8 isn't. The other two are due at
  // once, but one supplier has no IBAN and one bill gets a password.
  const due = { soon: 7, later: 8, other: 0, secret: 0 }
  for (const [id, days] of Object.entries(due)) {
    const partyId = id === 'other' ? 'new' : 'known'
    const content = { partyId, partyName: partyId, due: addDays(today(), days), lines: [{ qty: 1, price: 100 }] }
    // The given id replaces the generated one, so that elements such as payfile-soon-on can be
    // found by name.
    storeDocument(CO(), { ...makeDocument(CO(), 'PB', content), id })
  }
  setDocPassword(CO(), 'secret', 'abcd')
  // Has to come after the password is set, or the bill would still be open to this session.
  forgetPasswords()
  closeAllModals()
  render()
})

/**
 * Reads the attribute, so it tells what was drawn as ticked and not what was clicked since.
 */
const ticked = () => Array.from(document.querySelectorAll('dialog [checked]'), ({ id }) => id)

test('bills that are due soon are ticked, and what is missing is filled in beside them', async () => {
  // It names no document, so the 30 lie on account and show beside the supplier's bill.
  put(CO(), 'payments', { id: 'adv', partyId: 'known', ptype: 's', date: today(), amount: 30 })
  await run('payFile')
  expect(texts('#payfile-soon td')[2]).toBe('known AED 30.00 on account')
  expect(said()).toBe('1 document with a password is left out')
  expect(ticked()).toEqual(['payfile-soon-on'])
  // The checkboxes have a type and the IBAN fields have none, which tells them apart.
  expect(Array.from(document.querySelectorAll('dialog td input:not([type])'), ({ id }) => id)).toEqual([
    'payfile-other-iban',
  ])
  await run('payFileTick', 'other', true)
  await run('payFileMake', 'xml')
  // One ticked bill without an IBAN stops the whole file, though the other bill is complete.
  expect([said(), saved.mock.calls]).toEqual(['IBAN missing for new', []])
  await run('supIban', 'new', 'de89 3704 0044 0532 0130 00')
  expect(byId(CO().suppliers, 'new')?.iban).toBe('DE89370400440532013000')
  await run('payFileMake', 'xml')
  expect(saved.mock.calls).toEqual([
    [`supplier-payments_${today()}.xml`, expect.stringContaining(IBAN), 'application/xml'],
  ])
})

test('payments that have to be approved together wait together, and their bills aren’t offered again', async () => {
  // One bill of 100 stays below 200; the two together reach it.
  const rule = { id: 'r', name: 'All', kind: 'pay', min: 200, disc: 0, esc: 0, on: true }
  choose(CO(), { apprRules: [{ ...rule, steps: [{ who: ['admin'], mode: 'any' }] }] })
  const perms = { pay: 'edit', purch: 'view', supp: 'view' } as const
  const user = { id: 'u', name: 'Huda', role: 'Accountant', pw: '', ...rolePreset('Accountant'), perms, cos: [] }
  // Without the export right no file can be made, yet recording needs only the right to edit
  // payments.
  chooseMeta({ login: true, users: [{ ...user, rights: { ...user.rights, export: 0 } }] })
  signInAs('u')
  await run('payFile')
  // Suppliers may only be viewed here, so the missing IBAN is plain text and no field.
  expect(document.querySelector('dialog [id$=-iban]')).toBeNull()
  await run('payFileMake', 'csv')
  expect(said()).toMatch('Not allowed for your user')
  await run('payFileTick', 'later', true)
  // Isn't awaited yet: it goes on only when the question is answered, which happens two steps
  // below.
  const recording = run('payFileDone')
  expect(texts('dialog p')).toContainEqual(expect.stringContaining('Record 2 bill(s) as paid from the bank on'))
  await run('closeModal', true)
  await recording
  expect([said(), CO().payments]).toEqual([expect.stringMatching('^Sent for approval'), []])
  expect(CO().apprQueue.map(({ label }) => label)).toEqual([expect.stringMatching('· known · and 1 more ·')])
  await run('payFile')
  // Two of the three bills without a password wait for approval, which leaves the one without an
  // IBAN.
  expect(texts('dialog tbody td:nth-child(2)')).toHaveLength(1)
  signInAs('')
  chooseMeta({ login: false })
})
