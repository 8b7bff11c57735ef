/*
 * Drives the document editor the way a user does. Helpers find fields by id, set their values and
 * send events to the page, while assertions read the open draft in S.draft and the stored
 * documents in CO().docs. A test usually opens a draft with newDoc or editDoc, types into it and
 * ends with saveDoc. Before each test the store is replaced by a new company with three customers.
 * Tests about users switch on login themselves, and those about kept drafts also put a Map in
 * place of the desktop host.
 */
import { beforeAll, beforeEach, expect, onTestFinished, test } from 'vitest'
import { signedOut, signInAs } from '../../core/access/access'
import { userSignedIn } from '../../core/access/signin'
import { newUser, type User } from '../../core/access/users'
import { newCompany } from '../../core/company'
import { fxAdd } from '../../core/money/rates'
import { runEach } from '../../core/records/lists'
import { put } from '../../core/records/records'
import { changeSettings } from '../../core/settings/changesettings'
import type { Settings } from '../../core/settings/settings'
import { chooseMeta, openStore, ST, storeWith } from '../../core/store'
import { docTotals } from '../../core/trade/documents'
import { nextNumber } from '../../core/trade/numbering'
import { closeAllModals, openDialogs } from '../../core/ui/dialogs'
import { unfinished } from '../../core/ui/forms/unfinished'
import { listen, perform, render, trigger } from '../../core/ui/page'
import { CO, forgetScreen, openCompany, S } from '../../core/ui/state'
import { run } from '../../core/ui/testing'
import { park, till } from '../../counter/till.view'
import { install } from '../../modules'
import { go } from '../../shell/menu/menu.view'
import { getD } from '../access.view'
import { addItems } from '../changes/adding'
import { binDocument } from '../changes/binning'
import { dupDoc } from '../changes/copying.view'
import { makeDocument } from '../making'
import { closeDraft, editDoc, newDoc, saveDoc } from './draft.view'
import { keepDraft } from './kept.view'

beforeAll(() => {
  install()
  listen()
})

/**
 * The company has to be in the store before go and render, since both draw from it. The three
 * customers differ on purpose: c1 brings 30 days and a 10 % discount, c2 the export treatment, and
 * c3 nothing, so a test can see what a customer leaves behind.
 */
function begin(settings: Partial<Settings> = {}) {
  closeAllModals()
  signInAs('')
  const company = newCompany({
    settings: { taxRate: 5, ...settings },
    customers: [
      { id: 'c1', name: 'Falaj Interiors', taxId: '100', terms: 30, disc: 10 },
      { id: 'c2', name: 'Muscat Trading', vatTreat: 'export' },
      { id: 'c3', name: 'Corner Shop' },
    ],
  })
  openStore(storeWith(company))
  forgetScreen([])
  go('sales')
  render()
}
beforeEach(() => begin())

const field = (id: string) => document.getElementById(id) as HTMLInputElement
/**
 * Sets the whole text at once and sends one event: change for selects and .day fields, input for
 * the others. A test that needs a text box to be left as well triggers change itself.
 */
function type(id: string, text: string) {
  const box = field(id)
  box.value = text
  trigger(box.matches('select, .day') ? 'change' : 'input', box)
}
/**
 * A timer fires after the promise callbacks that are already waiting, so what a click set off can
 * go on before the test does.
 */
const settled = () => new Promise(later => setTimeout(later))
/**
 * Takes the last button with this exact label, so one in a dialog further down the page wins over
 * one drawn earlier. The button has to be there at the moment of the call; the waiting comes after
 * the click.
 */
const press = async (label: string, inside = 'body') => {
  const buttons = [...document.querySelectorAll(`${inside} button`)]
  trigger('click', buttons.findLast(({ textContent }) => textContent?.trim() === label) as Element)
  await settled()
}
/** The id of a field of the first line. */
const line = (key: string) => document.querySelector('.lines tbody tr')?.id.concat('-', key) ?? ''

test('what is typed is stored, and only what was typed', async () => {
  await newDoc('TI', 'c1')
  // The date is emptied first, as happens while someone retypes it. The due date must recover:
  // 2025-01-15 plus the customer's 30 days is 2025-02-14.
  for (const date of ['', '2025-01-15']) type('d-date', date)
  type('d-ref', 'PO-7')
  type(line('desc'), 'Bolts')
  type(line('price'), '100')
  type('d-discount', '10')
  await saveDoc(false)
  const [doc] = CO().docs
  if (!doc) throw new Error('nothing stored')
  // The total of 84 comes from 100 less the customer's 10 %, which is 90, less the typed discount
  // of 10, which is 80, plus 5 % tax.
  expect([doc.due, doc.partyName, doc.ref, doc.status, docTotals(CO(), doc).total]).toEqual([
    '2025-02-14',
    'Falaj Interiors',
    'PO-7',
    'sent',
    84,
  ])

  await editDoc(doc.id)
  type('d-ref', 'PO-8')
  // The stored record changes while the draft is open. Saving may write only the fields that were
  // edited, or the draft's older copy would wipe out hl.
  put(CO(), 'docs', { ...doc, hl: '#fde047' })
  await saveDoc(false)
  expect(CO().docs).toEqual([expect.objectContaining({ ref: 'PO-8', hl: '#fde047' })])
})

test('a name that is in no list is taken as it is, without what the party before brought along', async () => {
  await newDoc('TI', 'c1')
  type('d-partyId', 'Walk-in')
  trigger('change', field('d-partyId'))
  expect(S.draft).toMatchObject({ partyId: '', partyName: 'Walk-in', partyTax: '' })
})

test('what another customer brought along goes with him', async () => {
  await newDoc('TI', 'c1')
  // The discount and tax of the first line and the draft's ptx, which are the values that depend
  // on the chosen customer.
  const found = () => [S.draft?.lines[0]?.disc, S.draft?.lines[0]?.tax, S.draft?.ptx]
  expect(found()).toEqual([10, 5, '00000000'])
  const choose = (name: string) => {
    type('d-partyId', name)
    trigger('click', document.querySelector('#d-partyId-list li') as Element)
  }
  choose('Muscat')
  expect(found()).toEqual([0, 0, '00000001'])
  choose('Corner')
  expect(found()).toEqual([0, 5, '00000000'])
  // The export customer is chosen again so that the typed name has something to undo: the tax has
  // to return from 0 to 5.
  choose('Muscat')
  type('d-partyId', 'Walk-in')
  trigger('change', field('d-partyId'))
  expect(found()).toEqual([0, 5, '00000000'])
})

test('an invoice that is being written follows the country that its writer chooses meanwhile', async () => {
  await newDoc('TI', 'c3')
  // Both lines start at 5 %. The one added here carries its own taxCat and keeps its 5, while the
  // line that came with the draft moves to 18.
  getD().lines.push({ qty: 1, tax: 5, taxCat: 'S' })
  changeSettings(CO(), { country: 'PK' })
  expect(S.draft).toMatchObject({ cur: 'PKR', rate: 1, lines: [{ tax: 18 }, { tax: 5 }] })
})

test('item prices follow a rate that is typed later, and without one nothing is saved', async () => {
  put(CO(), 'items', [
    { id: 'pen', name: 'Pen', price: 36.725 },
    { id: 'cap', name: 'Cap', price: 36.725 },
  ])
  await newDoc('TI', 'c3')
  addItems(CO(), getD(), new Map(['pen', 'cap'].map(id => [id, 1])))
  render()
  // A price typed by hand belongs to the user, so the first line stays at 20 through the later
  // changes of currency and rate.
  type(line('price'), '20')
  const prices = () => S.draft?.lines.map(({ price }) => price)
  type('d-cur', 'USD')
  expect(field('d-rate').value).toBe('')
  // The async wrapper turns an error thrown at once into a rejection, so the check works whichever
  // way saveDoc fails.
  await expect(async () => saveDoc(false)).rejects.toThrow('Enter the exchange rate for USD')
  expect(document.activeElement?.id).toBe('d-rate')
  // The rate passes through a half-typed 3, which would give about 12.24. The second value must
  // still lead to 36.725 / 3.6725 = 10, so the conversion can't build on the price that was
  // converted before.
  for (const rate of ['3', '3.6725']) type('d-rate', rate)
  expect(prices()).toEqual([20, 10])
  type('d-cur', 'AED')
  expect([S.draft?.rate, prices()]).toEqual([1, [20, 36.725]])
  type('d-cur', 'USD')
  type('d-rate', '3.6725')
  await saveDoc(false)
  // What was agreed in a stored document stays.
  await editDoc(CO().docs[0]?.id ?? '')
  // At 4 the item price would come to about 9.18, yet the saved 10 remains.
  type('d-rate', '4')
  expect(prices()).toEqual([20, 10])
})

test('the rate follows currency and date, but one that is typed stays', async () => {
  fxAdd(CO(), { cur: 'USD', date: '2026-01-01', rate: 3.67 })
  fxAdd(CO(), { cur: 'USD', date: '2026-02-01', rate: 3.68 })
  await newDoc('TI', 'c3')
  const rateOn = (date: string) => {
    type('d-date', date)
    return field('d-rate').value
  }
  type('d-cur', 'USD')
  // The latest rate on or before the document's date counts: 31 January still uses that of 1
  // January, 1 February has its own, and the day before the first rate finds none and leaves the
  // field empty.
  expect([rateOn('2026-01-31'), rateOn('2026-02-01'), rateOn('2025-12-31')]).toEqual(['3.67', '3.68', ''])
  type('d-rate', '3.5')
  // The list would give 3.68 here. A typed rate outlasts the change of date, and it is stored as
  // manual with the document's date.
  expect(rateOn('2026-02-05')).toBe('3.5')
  await saveDoc(false)
  expect(CO().docs.at(-1)).toMatchObject({ rate: 3.5, rateDate: '2026-02-05', rateSrc: 'manual' })
})

test('changes are only dropped after a question, and found again until then', async () => {
  await newDoc('QT')
  // A new draft nobody has touched is not unfinished, so it can be replaced without a question.
  expect(unfinished()).toEqual([])
  type('d-partyName', 'Falaj')
  // Not awaited, because newDoc can't go on until the question is answered, and the answer is the
  // press that follows.
  perform(() => newDoc('TI'))
  await press('Cancel')
  expect(S.draft?.type).toBe('QT')
  // Closing puts a changed draft aside instead of dropping it. The page then offers the button
  // that brings it back.
  closeDraft()
  render()
  await press('Go on with it')
  expect(field('d-partyName').value).toBe('Falaj')
  perform(() => newDoc('TI'))
  await press('Drop changes', 'dialog')
  expect(S.draft).toMatchObject({ type: 'TI', partyName: '' })
  go('sales')
  expect(S.draft).toBe(undefined)

  put(CO(), 'docs', { ...makeDocument(CO(), 'TI', { lines: [{ desc: 'Bolts', qty: 1 }] }), id: 'd1', number: 'TI-1' })
  // A copy counts as unfinished before anything is typed in it, unlike the empty invoice that was
  // left just above.
  await dupDoc('d1')
  go('sales')
  expect(unfinished()).toEqual([expect.stringContaining('Tax Invoice')])
})

test('a sale that waits at the counter is in the way of no document', async () => {
  till().cart = [{ itemId: 'pen', name: 'Pen', price: 1, tax: 5, qty: 1, unit: 'pcs' }]
  park()
  await newDoc('TI')
  expect(S.draft?.type).toBe('TI')
  // Only a window that closes would lose it.
  expect(unfinished()).toEqual(['the sales at the counter'])
})

/** What the host keeps for users who write documents. */
function keeping(kept: Map<string, string>) {
  // Stands in for the two host functions used here, backed by the given Map. Empty text removes
  // the writer's entry, so the size of the Map tells whether something is still kept. The host is
  // taken away when the test ends, or later tests would run with it.
  globalThis.desktop = {
    keptUnsaved: async (writer: string) => kept.get(writer) ?? '',
    keepUnsaved: async (writer: string, text: string) => void (text ? kept.set(writer, text) : kept.delete(writer)),
  } as never
  onTestFinished(() => {
    globalThis.desktop = undefined
  })
  chooseMeta({ login: true, users: ['u0', 'u1'].map(id => ({ ...newUser('Admin'), id, name: id })) })
}

test('what was being written when the page ended comes back to its writer alone', async () => {
  const before = makeDocument(CO(), 'TI')
  const text = JSON.stringify({ before, doc: { ...before, ref: 'PO-7' } })
  // The key joins the company's id and the user's id with a space, so a draft is found by its
  // writer and in its company only.
  const kept = new Map([[`${ST.meta.current} u1`, text]])
  keeping(kept)
  const refs = []
  // The writer comes last, so the sign-ins before him also prove that looking for a draft doesn't
  // use it up.
  for (const user of ['u0', '', 'u1']) {
    signInAs(user)
    await keepDraft()
    refs.push(S.draft?.ref)
  }
  expect(refs).toEqual([undefined, undefined, 'PO-7'])
  expect(unfinished()).toEqual([`Tax Invoice ${before.number}`])
  // It is dropped with the changes.
  S.draft = undefined
  // With no draft left, the same call clears the entry.
  await keepDraft()
  expect(kept.size).toBe(0)
})

test('whoever signs out is asked nothing, and finds his document again, in its company', async () => {
  keeping(new Map())
  const own = ST.meta.current
  ST.cos.other = newCompany({})
  chooseMeta({ companies: [...ST.meta.companies, { id: 'other', name: 'Other' }] })
  // Goes through a whole sign-in: the user is set, the userSignedIn hooks run, and then the kept
  // draft is looked for. It returns the open company and the party of the draft, if there is one.
  const signIn = async (id: string) => {
    signInAs(id)
    runEach(userSignedIn, ST.meta.users.find(user => user.id === id) as User)
    await keepDraft()
    await settled()
    return [ST.meta.current, S.draft?.partyName]
  }
  await signIn('u1')
  await newDoc('TI')
  type('d-partyName', 'Walk-in Builder')
  await run('logout')
  expect([openDialogs(), S.draft, signedOut()]).toEqual([[], undefined, true])
  expect(await signIn('u0')).toEqual([own, undefined])
  // He takes the number that was proposed.
  await newDoc('TI', 'c1')
  await saveDoc(false)
  // Leaves another company open at sign-out, so the next sign-in has to lead the writer back to
  // the company of his draft.
  openCompany('other')
  await run('logout')
  expect(await signIn('u1')).toEqual([own, 'Walk-in Builder'])
  // The number first proposed to him has been used by the other user meanwhile, so the draft that
  // comes back needs the next free one.
  expect(S.draft?.number).toBe(nextNumber(CO(), 'TI'))
})

test('a document that was deleted while it was changed becomes one of its own', async () => {
  await newDoc('TI', 'c1')
  await saveDoc(false)
  const id = CO().docs[0]?.id ?? ''
  await editDoc(id)
  type('d-ref', 'PO-9')
  // The record disappears under the open draft. Saving then stores the draft under a new id
  // instead of bringing the deleted one back.
  binDocument(CO(), id)
  await saveDoc(false)
  expect(CO().docs).toEqual([expect.objectContaining({ ref: 'PO-9' })])
  expect(CO().docs[0]?.id).not.toBe(id)
})

test('whoever may only look at documents can change nothing in the editor', async () => {
  await newDoc('TI', 'c1')
  await saveDoc(false)
  await editDoc(CO().docs[0]?.id ?? '')
  // The document is made before this user signs in, since he could not have saved it himself.
  const user = { ...newUser('Sales'), id: 'u1', name: 'Sara', perms: { sales: 'view' as const } }
  chooseMeta({ login: true, users: [{ ...newUser('Admin'), id: 'u0', name: 'Admin' }, user] })
  signInAs('u1')
  render()
  expect(field('d-ref').matches('fieldset[disabled] *')).toBe(true)
  // Saving refuses by itself too, so the rule doesn't depend on the disabled fields alone.
  await expect(async () => saveDoc(false)).rejects.toThrow('You can only view Sales')
})

test('whoever may not change what is saved can’t do so right after saving it', async () => {
  const user = { ...newUser('Sales'), id: 'u1', name: 'Sara', rights: { editSaved: 0 as const } }
  chooseMeta({ login: true, users: [{ ...newUser('Admin'), id: 'u0', name: 'Admin' }, user] })
  signInAs('u1')
  await newDoc('TI', 'c1')
  // The draft stays open after this save, but it now stands for a stored document, so the right to
  // edit saved ones applies from here on. The preview is closed before the form is looked at.
  await saveDoc(true)
  closeAllModals()
  render()
  expect(field('d-ref').matches('fieldset[disabled] *')).toBe(true)
  await expect(async () => saveDoc(false)).rejects.toThrow('Not allowed for your user')
})
