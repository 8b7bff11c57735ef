// @vitest-environment happy-dom
import { beforeEach, expect, test } from 'vitest'
import { makeBatch } from '../automation/batches'
import { genFromRecur, newEntry, storeSchedule } from '../automation/schedules'
import { billNow } from '../automation/subscriptions/billing'
import { subStart } from '../automation/subscriptions/changes'
import { saveGroup } from '../books/group/group'
import { install as mirror } from '../books/group/mirror'
import { byItself, signInAs } from '../core/access/access'
import { newUser } from '../core/access/users'
import { type Company, newCompany } from '../core/company'
import { byId, choose, put } from '../core/records/records'
import { chooseMeta, openStore } from '../core/store'
import type { DocContent } from '../core/trade/documents'
import { suppBalance } from '../core/trade/parties'
import { today } from '../core/values/dates'
import { makeDocument } from '../documents/making'
import { opsDoc } from '../documents/once'
import { storeDocument } from '../documents/storing'
import { importList, listIn } from '../imports/importing'
import { einvImportXML } from '../tax/einvoices/receiving'
import { install } from './holding'
import { apprItems, approve } from './requests'
import type { ApprovalRule } from './rules'

install()
mirror()

/**
 * With min 0 even a new supplier, whose amount is 0, falls under its rule. One Accountant is
 * enough for the single step, so badr can finish what sara sends.
 */
const rules = ['sale', 'purch', 'exp', 'supp'].map(
  (kind): ApprovalRule => ({
    id: kind,
    name: kind,
    kind,
    min: 0,
    disc: 0,
    esc: 0,
    steps: [{ who: ['role:Accountant'], mode: 'any' }],
  }),
)

let company: Company
let other: Company

beforeEach(() => {
  company = newCompany({
    customers: [
      { id: 'amal', name: 'Amal' },
      { id: 'sur', name: 'Sur', icCo: 'sur' },
    ],
    suppliers: [{ id: 'dana', name: 'Dana' }],
    settings: { apprRules: rules },
  })
  other = newCompany({ settings: { apprRules: rules } })
  const companies = ['ibri', 'sur'].map(id => ({ id, name: id }))
  openStore({ v: 3, meta: { companies, current: 'ibri', users: [], audit: [] }, cos: { ibri: company, sur: other } })
  saveGroup(company, { name: '', parent: 'ibri', members: ['ibri', 'sur'], mirror: true })
  const roles = { sara: 'Accountant', badr: 'Accountant', boss: 'Admin' }
  // The ids are the names themselves, so that signInAs and the expected byId can use them
  // directly.
  chooseMeta({ login: true, users: Object.entries(roles).map(([id, role]) => ({ ...newUser(role), id, name: id })) })
  signInAs('sara')
  // Vitest runs the returned function after each test, so no user stays signed in for the next
  // one.
  return () => signInAs('')
})

const lines = [{ desc: 'Cement', qty: 4, price: 250 }]
/**
 * Without a party, an invoice (TI) goes to the customer amal and any other type to the supplier
 * dana.
 */
const content = (type: string, partyId = type === 'TI' ? 'amal' : 'dana') =>
  ({ type, date: today(), partyId, partyName: partyId, lines }) as DocContent
const file = (supplier: string, number: string) => `
  <Invoice><ID>${number}</ID><LegalMonetaryTotal><TaxInclusiveAmount>50</TaxInclusiveAmount></LegalMonetaryTotal>
  <AccountingSupplierParty><Party><PartyName><Name>${supplier}</Name></PartyName></Party></AccountingSupplierParty></Invoice>`

const schedule = (kind: 'doc' | 'exp') => {
  const entry = { ...newEntry(company, kind, 'Rent'), amount: 100 }
  storeSchedule(company, entry, kind === 'doc' ? content('TI') : undefined)
  // Reads the schedule back from the company, so the tests run the stored record and not the entry
  // they built.
  return byId(company.recurring, entry.id) as (typeof company.recurring)[number]
}
function subscribe() {
  put(company, 'subPlans', { id: 'gold', name: 'Gold', price: 100, period: 'month', tax: 0 } as never)
  subStart(company, 'amal', 'gold', today())
  billNow(company)
}

/** An invoice to a company of the group. It has its bill there once it counts here. */
function sellToGroup() {
  // Only the selling company drops its rules: its invoice counts at once, and the bill this causes
  // in the other company still meets the rules there.
  choose(company, { apprRules: [] })
  storeDocument(company, makeDocument(company, 'TI', content('TI', 'sur')))
}

test.each<[string, () => unknown]>([
  ['typed', () => storeDocument(company, makeDocument(company, 'TI', content('TI')))],
  ['told by a supplier’s e-invoice', () => einvImportXML(company, file('Dana', '7'), 'asp')],
  ['billed in another company of the group', sellToGroup],
  ['made for many customers', () => makeBatch(company, content('TI'), ['amal'], today())],
  ['made by a schedule, now', () => genFromRecur(company, schedule('doc'), today())],
  ['spent by a schedule, now', () => genFromRecur(company, schedule('exp'), today())],
  ['invoiced for a new subscription', subscribe],
  ['ordered', () => opsDoc(company, 'PO', 'rq1', { partyId: 'dana', date: today(), lines })],
])('what is %s has a maker, who doesn’t approve it', (_, cause) => {
  cause()
  // The bill of a group sale waits in the other company, so both are searched. A supplier created
  // along the way has a request of its own, which isn't the one meant here.
  const item = [company, other].flatMap(apprItems).find(({ kind }) => kind !== 'supp')
  expect(item?.approval).toMatchObject({ state: 'pending', byId: 'sara' })
})

test('what a schedule makes in time is nobody’s, whoever is signed in', () => {
  signInAs('boss')
  const rule = schedule('doc')
  // Inside byItself the document has no maker although boss is signed in, so byId is empty and it
  // has to wait. Run directly afterwards, the same schedule must give a document without the mark.
  const made = byItself(() => genFromRecur(company, rule, today()))
  expect(made).toMatchObject({ appr: 'pending', approval: { byId: '' } })
  expect(genFromRecur(company, rule, today())).not.toHaveProperty('appr')
})

test('a new supplier waits once, whichever way he comes, and his bills reach his account', async () => {
  const list = await listIn(company, 'suppliers', [['New', [['Name'], ['Emad'], ['Farah']]]])
  const bring = (overwrite: boolean) => importList(company, 'suppliers', list, { overwrite })
  expect((await bring(false)).held).toContain('Sent for approval')
  // The position in the list serves as the invoice number, so the two files of Emad, and those of
  // Gul, are different bills of one supplier. Emad is already waiting from the import; Gul and
  // Hind first come with their bills.
  const names = ['Emad', 'Emad', 'Gul', 'Gul', 'Hind']
  for (const [at, name] of names.entries()) einvImportXML(company, file(name, `${at}`), 'file')
  // Emad and Farah are still waiting, so importing them again skips both, even with overwrite on.
  expect((await bring(true)).skipped).toHaveLength(2)
  sellToGroup()
  sellToGroup()
  // Nobody has approved yet, so Dana is the only supplier in either company, despite the import,
  // five files and two group sales.
  expect(company.suppliers.concat(other.suppliers).map(({ name }) => name)).toEqual(['Dana'])

  // sara made all of this and can't approve it, so the other Accountant has to.
  signInAs('badr')
  // apprItems puts documents before requests, so the bills are approved ahead of the suppliers
  // they belong to. The balances below show that they still meet.
  for (const books of [company, other]) for (const { id } of apprItems(books)) approve(books, id)
  const owed = (books: Company) => books.suppliers.map(({ id, name }) => `${name} ${suppBalance(books, id)}`)
  // Each file is a bill of 50: two make 100 for Emad and for Gul, one makes 50 for Hind. Farah
  // came by import only and is owed nothing.
  expect(owed(company)).toEqual(['Dana 0', 'Emad 100', 'Farah 0', 'Gul 100', 'Hind 50'])
  // Two sales of 4 × 250 make 2000, owed to one supplier who bears the selling company's name, not
  // to two.
  expect(owed(other)).toEqual([`${company.settings.name} 2000`])
  const [gul, hind] = company.suppliers.slice(-2)
  // Gul and Hind waited at the same time, so the code of a supplier in the queue must count as
  // taken before he reaches the list.
  expect(gul?.code).not.toBe(hind?.code)
})
