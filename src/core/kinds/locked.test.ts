/*
 * Checks what a lock date stops and what it lets pass. The first test runs over the dates of each
 * registered kind and tries to add, change, move and remove records on a locked day. The next ones
 * go through the calls of other modules: marks that may still change on such a day, and a payment
 * that stays but gets its receipt. The last one is about a limit per user, not about the lock
 * date. All share `company`, which `open` replaces before each test and again where a test needs
 * its own records.
 */
import { beforeEach, expect, test } from 'vitest'
import { install as holdRecords } from '../../approvals/holding'
import { apprItems, approve, reject } from '../../approvals/requests'
import type { ApprovalRule } from '../../approvals/rules'
import { newEntry as newSchedule, runRecurring, storeSchedule } from '../../automation/schedules'
import { subBill } from '../../automation/subscriptions/billing'
import { subStart } from '../../automation/subscriptions/changes'
import { newPlan, storePlan } from '../../automation/subscriptions/plans'
import { snapOf } from '../../automation/templates'
import { setCleared } from '../../books/accounting/clearing'
import { purgeDocuments } from '../../documents/changes/binning'
import { convert } from '../../documents/changes/copying'
import { setDocPassword } from '../../documents/files/password'
import { addFolder, renameFolder } from '../../documents/folders/folders'
import { renameDocField } from '../../documents/settings/docfields'
import { storeDocument } from '../../documents/storing'
import { stampAsReminder } from '../../finance/late/reminders'
import { deletePayment, newEntry, payDocument } from '../../finance/payments/payments'
import { makeReceipt } from '../../finance/payments/receipts'
import { withUuid } from '../../tax/einvoices/document'
import { noteState } from '../../tax/einvoices/sending'
import { signInAs } from '../access/access'
import { newUser } from '../access/users'
import { type Company, newCompany } from '../company'
import { byId, choose, put, remove } from '../records/records'
import { quietly } from '../saving/cycle'
import { chooseMeta, openStore, storeWith } from '../store'
import type { Doc } from '../trade/documents'
import type { Payment } from '../trade/payments'
import { addDays, today } from '../values/dates'
import { kindOf, type Name, TABLES } from './collections'
import { recordsOf } from './references'

// Every module brings its kinds of records: none is forgotten here.
import.meta.glob(['../../*/**/*.ts', '!../../{core,host,connector}/**', '!**/*.{view,test,walk}.ts'], { eager: true })

/**
 * The lock date itself is still closed, so 1 April is the first open day below.
 */
const LOCKED = '2026-03-31'
const REFUSED = 'Books are locked up to 31 Mar 2026'

let company: Company
/**
 * The company has to be the one in the open store: `keepLocked` passes over any other, and no
 * change would be refused.
 */
function open(parts: Parameters<typeof newCompany>[0] = {}) {
  company = newCompany(parts)
  openStore(storeWith(company))
}
beforeEach(() => open())

/** Records whose day lies deeper than in a field. */
const DEEPER: Partial<Record<Name, (date: string) => object>> = {
  apprQueue: date => ({ recs: [{ arr: 'payments', rec: { id: 'p', date } }] }),
  claims: date => ({ status: 'approved', decided: { d: date } }),
}

/** Each date that keeps a record as it is. Where a kind names none, what a field is called decides. */
const dated = TABLES.flatMap(name => {
  // Three samples of what the pattern in `bookDates` takes for a date where a kind names none:
  // `date` and `closeDate` contain the word, `to` counts as a whole name.
  const { dates = ['date', 'to', 'closeDate'] } = kindOf(name)
  // A function has no field names to give, so 'its day' is only a title for the test; `DEEPER`
  // then builds a record in which the function finds the date.
  return (typeof dates === 'function' ? ['its day'] : dates).map(field => [name, field] as const)
})

test.each(dated)('nothing is added to a locked day, changed on it, moved or deleted: %s, %s', (name, field) => {
  const record = (id: string, date: string, more = {}) =>
    ({ id, ...(DEEPER[name]?.(date) ?? { [field]: date }), ...more }) as never
  const [old, fresh] = [record('old', LOCKED), record('fresh', '2026-04-01')]
  // Both go in before the lock date is chosen, for the old one would be refused afterwards.
  put(company, name, [old, fresh])
  choose(company, { lockDate: LOCKED })
  const before = recordsOf(company, name)
  // In turn: a new record on a locked day, a list with one open and one locked entry, a move out
  // of the locked days, a move into them, and a deletion of both. The moves are refused either way
  // because `keepLocked` looks at the day before and the day after the change.
  for (const change of [
    () => put(company, name, record('new', LOCKED)),
    () => put(company, name, [record('new', '2026-04-01'), record('old', LOCKED, { note: 'Mine' })]),
    () => put(company, name, record('old', '2026-04-01')),
    () => put(company, name, record('fresh', LOCKED)),
    () => remove(company, name, ['fresh', 'old']),
  ])
    expect(change).toThrow(REFUSED)
  // The same array, not just an equal one: the open record in the second and the last change
  // wasn't stored or removed either.
  expect(recordsOf(company, name)).toBe(before)
  put(company, name, record('fresh', '2026-04-02', { note: 'Mine' }))
  remove(company, name, 'fresh')
  // What another computer did has happened.
  quietly(() => remove(company, name, 'old'))
  expect(recordsOf(company, name)).not.toContain(old)
})

const offer: Doc = {
  id: 'offer',
  type: 'QT',
  number: 'QT-1',
  date: LOCKED,
  partyId: 'amal',
  partyName: 'Amal',
  status: 'sent',
  lines: [{ desc: 'Pen', qty: 1, price: 100 }],
  folder: 'Pens',
  extra: { Colour: 'Blue' },
}
const invoice: Doc = { ...offer, id: 'invoice', type: 'TI', number: 'TI-1' }
const cash: Payment = { id: 'cash', docId: 'invoice', date: LOCKED, amount: 40, accountId: 'acCash' }

// Each row has a title, the change, and the list, id and fields in which it must show. The records
// are dated 31 March, so `put` lets a change pass only where each field that differs was named
// with `marks`.
test.each<[string, () => unknown, name: Name, id: string, changes: object]>([
  [
    'an offer that became an invoice',
    () => storeDocument(company, convert(company, offer, 'TI')),
    'docs',
    'offer',
    { status: 'converted' },
  ],
  ['the name of a folder', () => renameFolder(company, 'Pens', 'Ink'), 'docs', 'offer', { folder: 'Ink' }],
  ['the name of a field', () => renameDocField(company, 'Colour', 'Ink'), 'docs', 'offer', { extra: { Ink: 'Blue' } }],
  ['a colour', () => put(company, 'docs', { ...(company.docs[0] as Doc), hl: 'red' }), 'docs', 'offer', { hl: 'red' }],
  ['a stamp', () => stampAsReminder(company, 'invoice'), 'docs', 'invoice', { stamp: 'REMINDER' }],
  ['a password', () => setDocPassword(company, 'invoice', 'secret'), 'docs', 'invoice', { pw: expect.anything() }],
  ['the number of an e-invoice', () => withUuid(company, 'invoice'), 'docs', 'invoice', { uuid: expect.anything() }],
  [
    'the answer to an e-invoice',
    () => noteState(company, 'invoice', { status: 'accepted' } as never),
    'docs',
    'invoice',
    { einv: { status: 'accepted' } },
  ],
  [
    'a tick of the bank',
    () => setCleared(company, '', [[{ src: { k: 'pay', id: 'cash' } }, today()]]),
    'payments',
    'cash',
    { cleared: today() },
  ],
  [
    'what a deleted document was made from',
    () => purgeDocuments(company, 'gone'),
    'docs',
    'invoice',
    { from: 'offer' },
  ],
])('what may still change on a locked day: %s', (_, change, name, id, changes) => {
  // The records come in with the company itself: put one by one, they would meet the lock date
  // that is set here from the start. The invoice was made from `gone`, and that from `offer`: once
  // `gone` is purged, the invoice points at `offer`.
  open({
    docs: [offer, { ...invoice, from: 'gone' }],
    bin: [{ ...offer, id: 'gone', type: 'DN', from: 'offer', deletedAt: today(), _payments: [] }],
    payments: [cash],
    customers: [{ id: 'amal', name: 'Amal' }],
    settings: { lockDate: LOCKED, docFields: ['Colour'] },
  })
  if (!company.settings.docFolders?.length) addFolder(company, 'Pens')
  change()
  expect(byId(recordsOf(company, name), id)).toMatchObject(changes)
})

test('a payment of a locked day stays and gets its receipt; nobody enters another', () => {
  open({ docs: [invoice], payments: [cash], settings: { lockDate: LOCKED } })
  // The receipt takes the day of its payment, 31 March, and is stored although that day is locked.
  expect(makeReceipt(company, [cash])).toMatchObject({ type: 'RC', date: LOCKED })
  const pay = () => payDocument(company, invoice, { ...newEntry(company, 10), date: LOCKED }, { receipt: true })
  for (const change of [pay, () => deletePayment(company, 'cash')]) expect(change).toThrow(REFUSED)
  // Two documents are the invoice and the one receipt: the refused payment had asked for a
  // receipt, too, and left none behind.
  expect([company.docs.length, company.payments]).toEqual([2, [cash]])
})

test('how far back a user may go stops what he enters, also for approval, but no schedule, no subscription and no approval', () => {
  const old = addDays(today(), -10)
  const steps: ApprovalRule['steps'] = [{ who: ['role:Sales'], mode: 'any' }]
  const customers = [{ id: 'amal', name: 'Amal' }]
  // Lets payments that fall under an approval rule wait instead of being stored.
  holdRecords()
  open({ docs: [{ ...invoice, date: old }], customers })
  const users = ['ali', 'huda'].map(id => ({ ...newUser('Sales'), id, name: id }))
  const pay = (date: string) => payDocument(company, invoice, { ...newEntry(company, 10), date })
  const approving = { apprRules: [{ id: 'r', name: 'All', kind: 'pay', min: 0, disc: 0, esc: 0, steps }] }

  // Schedule and subscription both start ten days back and are stored while nobody is signed in.
  storeSchedule(company, { ...newSchedule(company, 'doc', 'Rent'), next: old }, snapOf(invoice))
  storePlan(company, { ...newPlan(company), id: 'plan', name: 'Plan', price: 100 }, {})
  subStart(company, 'amal', 'plan', old)
  choose(company, approving)
  // Two requests, sent before the login is turned on: one to approve and one to reject later.
  pay(old)
  pay(old)
  chooseMeta({ login: true, users })
  signInAs('huda')
  // Without rules the payment would be stored at once, with them it would wait: both ways are
  // refused. The list ends with `approving`, so the rule holds again for what follows.
  for (const settings of [{ apprRules: [] }, approving]) {
    choose(company, settings)
    expect(() => pay(old)).toThrow('Your user can only enter or change dates from')
  }
  // huda is still signed in, yet what the program makes by itself may carry the old date.
  expect([runRecurring(), subBill(company).made.length]).toEqual([{ count: 1, waiting: [] }, 1])
  const [first, second] = apprItems(company).map(({ id }) => id) as [string, string]
  approve(company, first)
  reject(company, second, 'Not ours')
  // Three documents: the invoice, one from the schedule, one from the subscription. Of the two
  // requested payments only the approved one is in the books, with its old date.
  expect([company.docs.map(({ date }) => date), company.payments.map(({ date }) => date)]).toEqual([
    [old, old, old],
    [old],
  ])
  // `beforeEach` only opens a new store, so huda is signed out here.
  signInAs('')
})
