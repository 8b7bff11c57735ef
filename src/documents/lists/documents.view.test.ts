/*
 * Runs the document list, conversions, the recycle bin and access rights through the installed
 * modules and a rendered page. Before each test a fresh store with one item, one customer and one
 * supplier is opened, so documents and numbers start anew. The tests put documents straight into
 * that store, start actions by their key as a press would, and then compare the page, the dialogs
 * and the company's records.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { signInAs } from '../../core/access/access'
import { newUser } from '../../core/access/users'
import { newCompany } from '../../core/company'
import { byId, choose, put, remove } from '../../core/records/records'
import { chooseMeta, openStore, storeWith } from '../../core/store'
import { closeAllModals, openDialogs } from '../../core/ui/dialogs'
import { listen, render } from '../../core/ui/page'
import { CO, S } from '../../core/ui/state'
import { run, said, texts } from '../../core/ui/testing'
import { today } from '../../core/values/dates'
import { install } from '../../modules'
import { makeDocument } from '../making'
import { storeDocument } from '../storing'

const listed = () => texts('.list tbody b')

/**
 * Comes to 47.25: 10 × 5 is 50, less 10 % is 45, plus 5 % tax of 2.25.
 */
const line = { itemId: 'pen', desc: 'Pen', qty: 10, price: 5, disc: 10, tax: 5 }
const store = (type: string, content = {}) =>
  storeDocument(
    CO(),
    makeDocument(CO(), type, { partyId: 'amal', partyName: 'Amal', lines: [line], date: '2026-03-31', ...content }),
  )

// Once for the whole file, because install adds to shared lists such as the menu and a second call
// would add the entries again.
beforeAll(() => {
  install()
  listen()
})
beforeEach(() => {
  const company = newCompany({
    items: [{ id: 'pen', name: 'Pen', price: 5, cost: 2, tax: 5 }],
    customers: [{ id: 'amal', name: 'Amal' }],
    suppliers: [{ id: 'dana', name: 'Dana' }],
  })
  // The store has to be open before signing in and drawing, as both work on what is in it.
  openStore(storeWith(company))
  closeAllModals()
  signInAs('')
  // S outlives a test, so the draft and the filters of the one before must go, or they would
  // narrow the next list.
  delete S.draft
  delete S.lists
  S.view = 'sales'
  localStorage.setItem('ql-ui', '{"layout":"classic"}')
  render()
})

test('the list shows what was asked for, and what it is worth', async () => {
  store('TI', { cur: 'USD', rate: 4 })
  store('DN')
  store('QT', { date: '2026-04-01' })
  store('PO', { partyId: 'dana', partyName: 'Dana' })
  const { id } = store('TI', { date: '2026-04-01' })
  store('PB', { partyId: 'dana' })
  render()
  // What the company itself has to pay isn't among them.
  await expect.poll(() => texts('.entry[title="Sales"] .count')).toEqual(['2'])
  // Turns the second invoice into a draft, which the status filter further down has to find.
  put(CO(), 'docs', { ...byId(CO().docs, id), draftOnly: true, status: 'draft' } as never)
  render()
  // Sales orders and credit notes aren't offered, since none is stored, and the purchase papers
  // belong to the other side.
  expect(texts('#docs-type option')).toEqual(['Type: All', 'Quotation · 1', 'Tax Invoice · 2', 'Delivery Note · 1'])
  // 47.25 dollars, and dirhams twice.
  expect(texts('.listfoot [dir]').at(-1)).toBe('4 documents · AED 283.50')
  await run('listFilter', 'docs', 'to', '2026-03-31')
  expect(listed()).toEqual(['DN-2026-0001', 'TI-2026-0001'])
  await run('listClear', 'docs')
  await run('listFilter', 'docs', 'status', 'draft')
  expect(listed()).toEqual(['TI-2026-0002'])
  await run('listClear', 'docs')
  // No such type on the other side.
  await run('listFilter', 'docs', 'type', 'TI')
  // Found by the item's description, which sits in a hidden column. The search still holds on the
  // purchase side and both papers there contain a pen, while the type filter falls away.
  await run('listSeek', 'docs', 'pen')
  await run('go', 'purch')
  expect(listed()).toEqual(['PB-2026-0001', 'PO-2026-0001'])
})

test('a quotation becomes an order, a delivery and an invoice, and each is done once the next is saved', async () => {
  // Moves on to the newly saved document at the end of each turn, so every step converts the
  // result of the one before.
  let { id } = store('QT', { ref: 'LPO 7' })
  for (const type of ['SO', 'DN', 'TI', 'CN']) {
    const source = byId(CO().docs, id)
    await run('convertModal', id)
    expect(texts('.types .btn')).toHaveLength(14)
    await run('doConvert', id, type)
    // The source is compared with its state before the conversion: opening a draft must not change
    // it, only saving does.
    expect([openDialogs(), S.view, byId(CO().docs, id)]).toEqual([[], 'edit', source])
    expect(S.draft).toMatchObject({ type, from: id, partyId: 'amal', date: today(), status: 'draft' })
    // A credit note refers to the invoice it corrects; the other papers carry the customer's own
    // reference along.
    expect(S.draft?.ref).toBe(type === 'CN' ? source?.number : 'LPO 7')
    // The delivery note has no tax, yet the invoice made from it has the 5 % again.
    expect(S.draft?.lines).toMatchObject([{ ...line, tax: type === 'DN' ? 0 : 5 }])
    await run('saveDoc')
    id = CO().docs.at(-1)?.id ?? ''
  }
  // The invoice stays as sent, because a credit note doesn't use it up.
  expect(CO().docs.map(({ type, status }) => `${type} ${status}`)).toEqual([
    ...['QT converted', 'SO converted', 'DN converted', 'TI sent', 'CN sent'],
  ])
  // The second document is the sales order. A purchase order made from it has no party yet, and
  // takes the item's cost of 2 in place of the selling price of 5, without the discount.
  await run('doConvert', CO().docs[1]?.id, 'PO')
  expect(S.draft).toMatchObject({ partyId: '', partyName: '', lines: [{ price: 2, disc: 0 }] })
})

test('a deleted document waits in the bin and comes back with its payments', async () => {
  const { id, number } = store('TI')
  const payment = { id: 'p', docId: id, date: '2026-03-31', amount: 20 }
  put(CO(), 'payments', payment)
  // Not awaited here: the action ends only when its question is answered, which happens further
  // down.
  const deleting = run('delDoc', id)
  await expect
    .poll(() => texts('dialog .in p'))
    .toEqual([
      `Move Tax Invoice ${number} to the recycle bin? Its payments go with it and come back if you restore it.`,
    ])
  await run('closeModal', true)
  await deleting
  expect([CO().docs, CO().payments]).toEqual([[], []])
  expect(texts('.band .menu button')).toContain('Recycle bin (1)')

  // Sets up both obstacles to restoring: the customer is gone, and another invoice has taken the
  // number.
  remove(CO(), 'customers', 'amal')
  storeDocument(CO(), { ...makeDocument(CO(), 'TI', { partyName: 'Badr' }), number })
  await run('openBin')
  expect(listed()).toEqual([number])
  await run('restoreDoc', id)
  expect(texts('.toast')).toEqual([`Restored ${number}-R`, 'Amal was deleted: restore it as well'])
  expect([CO().docs.at(-1)?.number, CO().payments, CO().bin]).toEqual([`${number}-R`, [payment], []])
})

test('only those delete and restore who may, and nothing where the books are closed', async () => {
  const [sale, purchase, old] = [store('TI'), store('PB', { partyId: 'dana', partyName: 'Dana' }), store('QT')]
  // Put into the bin directly, so that there is one entry of each side without deleting anything
  // first.
  put(CO(), 'bin', { ...old, id: 'old', deletedAt: today(), _payments: [] })
  put(CO(), 'bin', { ...purchase, id: 'bought', deletedAt: today(), _payments: [] })
  // May delete, but edits sales only, so each refusal below comes from the module and not from the
  // right to delete.
  const user = { ...newUser('Custom role'), id: 'u', perms: { sales: 'edit', purch: 'none' }, rights: { del: 1 } }
  chooseMeta({ login: true, users: [user as never, { ...newUser('Admin'), id: 'a' }] })
  signInAs('u')
  render()
  expect(texts('.band .menu button')).toContain('Recycle bin (1)')
  for (const [key, id] of [
    ['delDoc', purchase.id],
    ['restoreDoc', 'bought'],
    ['purgeDoc', 'bought'],
    ['setHl', purchase.id],
  ]) {
    await run(key as string, id, '')
    expect(said()).toBe('You can only view Purchases. Ask an Admin for edit rights.')
  }
  // The purchase remains although emptying was confirmed, since it isn't this user's to delete.
  const emptying = run('emptyBin')
  await run('closeModal', true)
  await emptying
  expect(CO().bin.map(({ id }) => id)).toEqual(['bought'])

  signInAs('a')
  // The same day as the documents' date, which shows that the lock date itself counts as closed.
  choose(CO(), { lockDate: '2026-03-31' })
  for (const [key, id] of [
    ['delDoc', sale.id],
    ['restoreDoc', 'bought'],
  ]) {
    await run(key as string, id)
    expect(said()).toMatch(/^Books are locked/)
  }
  // No dialog is open either: the refusal comes before the question.
  expect([openDialogs(), CO().docs.length, CO().bin.length]).toEqual([[], 3, 1])
})

test('a row that is pressed twice opens the editor, or the preview for those who may only look', async () => {
  const { id } = store('TI')
  // Each user's id is also the access to sales, so signing in as 'view' or 'edit' says what is
  // allowed.
  const users = ['edit', 'view'].map(sales => ({
    ...newUser('Custom role'),
    id: sales,
    perms: { sales },
    rights: { editSaved: 1 },
  }))
  chooseMeta({ login: true, users: [...users, { ...newUser('Admin'), id: 'a' }] as never })
  signInAs('view')
  await run('listOpen', 'docs', id)
  expect([openDialogs().length, S.view]).toEqual([1, 'sales'])
  closeAllModals()
  signInAs('edit')
  await run('listOpen', 'docs', id)
  expect([openDialogs().length, S.view, S.draft?.id]).toEqual([0, 'edit', id])
})
