/*
 * Checks service jobs from saving to billing: what a job costs, when its parts leave the stock,
 * who pays for them, and how equipment, warranties and planned maintenance feed into it. Each test
 * gets a fresh company in a shared variable, which the helpers read. Where money is at stake,
 * finished() completes a job, billed() stores its invoice, and standing() is compared with BEFORE
 * or BILLED. standing() is a check in itself: it fails when ledger, stock value, customer balance
 * and reports disagree.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import './older'
import { install as holdBack } from '../approvals/holding'
import { apprItems, approve } from '../approvals/requests'
import { balances, ledgerBal } from '../books/balances'
import { signInAs } from '../core/access/access'
import { newUser } from '../core/access/users'
import { type Company, newCompany } from '../core/company'
import { binRecord, demandDeletable, restoreRecord } from '../core/kinds/recordbin'
import { loadSteps } from '../core/normalize'
import { byId, choose, put, remove } from '../core/records/records'
import { stockSummary } from '../core/stock/costing'
import { stockByWarehouse, stockQty } from '../core/stock/stock'
import { chooseMeta, openStore, storeWith } from '../core/store'
import { type Doc, docTotals } from '../core/trade/documents'
import { custBalance } from '../core/trade/parties'
import { install as billOnce } from '../documents/billing'
import { binDocument, restoreDocument } from '../documents/changes/binning'
import { convert } from '../documents/changes/copying'
import { makeDocument } from '../documents/making'
import { storeDocument } from '../documents/storing'
import { deleteEntry } from '../inventory/entries'
import { buildReport } from '../reports/reports'
import { jobInvoice, partPrices } from './billing'
import { install as bookFree, jobComplete } from './completing'
import { assetSave, assetsFromSales, newEquipment, type ServiceEquipment, underWarranty } from './equipment'
import { jobCancel, jobSave, jobStatus, jobWarranty, partAdd, type ServiceJob } from './jobs'
import { pmCreate, pmDue } from './maintenance'
import { install as reports } from './reports'

// These run once for the whole file, while company and store are made anew for each test.
beforeAll(() => {
  billOnce()
  bookFree()
  reports()
  holdBack()
})

let company: Company
beforeEach(() => {
  // Only Date is faked, so real timers go on. A time without a zone is local, so today is 20 May
  // 2026 wherever the tests run.
  vi.useFakeTimers({ now: new Date('2026-05-20T12:00'), toFake: ['Date'] })
  // The opening stock is worth 5 × 80 + 20 × 2.5 = 450. A set has no opening stock of its own: it
  // stands for two pumps and two seals.
  company = newCompany({
    customers: [
      { id: 'amal', name: 'Amal', disc: 10 },
      { id: 'omar', name: 'Omar', vatTreat: 'export' },
    ],
    items: [
      { id: 'pump', name: 'Pump', price: 200, tax: 5, track: true, cost: 80, openQty: 5, openDate: '2026-01-01' },
      { id: 'seal', name: 'Seal', price: 10, tax: 5, track: true, cost: 2.5, openQty: 20, openDate: '2026-01-01' },
      { id: 'set', name: 'Pump set', price: 230, tax: 5, kit: ['pump', 'seal'].map(itemId => ({ itemId, qty: 2 })) },
    ],
    employees: ['ali', 'ben'].map(id => ({ id, name: id, status: 'active' }) as never),
    settings: { svcRate: 150, svcCallout: 50 },
  })
  openStore(storeWith(company))
})

/**
 * Looks the job up by its id again, so that a test sees what completing or a load step made of it,
 * whichever object it still holds.
 */
const asIs = ({ id }: Pick<ServiceJob, 'id'>) => byId(company.svcJobs, id) as ServiceJob
const equip = (more: Partial<ServiceEquipment> = {}) => {
  const asset = { ...newEquipment(), customerId: 'amal', name: 'Chiller', ...more }
  assetSave(company, asset)
  return asset
}
/** A job with two pumps that is done. */
function finished(more: Partial<ServiceJob> = {}, itemId = 'pump') {
  const job = jobSave(company, { customerId: 'amal', ...more })
  // Parts must be on the job before it is completed: completing is what moves those that are free
  // or leave with a delivery note.
  partAdd(company, job.id, itemId, 2)
  jobComplete(company, job.id, { fix: 'New pumps', hours: 3 })
  return asIs(job)
}
/**
 * Making the invoice doesn’t count as billing yet, storing it does.
 */
const billed = (job: ServiceJob) => storeDocument(company, jobInvoice(company, job.id))

/** What it all comes to, after it was found that the books agree with themselves, the stock and the customers. */
function standing() {
  const books = balances(company)
  const value = stockSummary(company).reduce((sum, { value }) => sum + value, 0)
  // Debits are positive and credits negative, so all balances together come to zero, but for
  // rounding.
  expect([...books.values()].reduce((sum, amount) => sum + amount, 0)).toBeCloseTo(0, 6)
  expect(books.get('STOCK')).toBeCloseTo(value, 6)
  expect(ledgerBal(company, 'C:amal')).toBeCloseTo(custBalance(company, 'amal'), 6)
  const pumps = stockQty(company, 'pump')
  const free = ledgerBal(company, 'WARR_EXP')
  const year = { from: '2026-01-01', to: '2026-12-31' }
  // The last cell in the foot of each report must equal what the ledger holds for sales and for
  // free service.
  const [invoiced, given] = ['svcrep', 'warrep'].map(key => buildReport(company, key, year).foot?.at(-1))
  // Sales are a credit, hence the minus. Without any sales that gives -0, which toEqual tells
  // apart from 0, so || 0 straightens it.
  expect([invoiced, given]).toEqual([-ledgerBal(company, 'SALES') || 0, free])
  return { pumps, value, owed: custBalance(company, 'amal'), free }
}
const BEFORE = { pumps: 5, value: 450, owed: 0, free: 0 }
// Two pumps less 10 %, three hours and the way, with 5 % tax: (360 + 450 + 50) × 1.05.
const BILLED = { pumps: 3, value: 290, owed: 903, free: 0 }

test('a paid repair costs the customer’s price, his discount and tax, and moves stock and books with its invoice', () => {
  const job = finished()
  // Completing a job that is to be billed moves nothing here: the pumps leave with the invoice.
  expect(standing()).toEqual(BEFORE)
  expect(partPrices(company, job)).toEqual([360])
  const invoice = billed(job)
  expect(standing()).toEqual(BILLED)
  // Two pumps at a cost of 80 each.
  expect(ledgerBal(company, 'COGS')).toBe(160)
  expect(jobStatus(company, job)).toBe('invoiced')
  expect(() => jobInvoice(company, job.id)).toThrow('Already invoiced')
  expect(() => demandDeletable(company, 'svcJobs', job.id)).toThrow(`is on ${invoice.number}`)
  // Customers abroad pay no tax, neither on parts nor on work.
  expect(docTotals(company, jobInvoice(company, finished({ customerId: 'omar' }).id)).total).toBe(900)
})

test.each<[string, (doc: Doc) => unknown, (doc: Doc) => unknown]>([
  ['deleted', ({ id }) => binDocument(company, id), ({ id }) => restoreDocument(company, id)],
  ['cancelled', doc => storeDocument(company, { ...doc, status: 'cancelled' }), doc => storeDocument(company, doc)],
  ['rejected', doc => put(company, 'docs', { ...doc, appr: 'rejected' }), doc => put(company, 'docs', doc)],
])('a job whose invoice is %s is billed again, and only once', (_, leave, back) => {
  // Each way of leaving has its way back. Between the two, the job must be open for billing and
  // the books must look as if there had been no invoice.
  const job = finished()
  const first = billed(job)
  leave(first)
  // The same job object gives another status now, as jobStatus goes by the documents of the
  // company.
  expect([jobStatus(company, job), standing()]).toEqual(['done', BEFORE])
  back(first)
  expect([jobStatus(company, job), standing()]).toEqual(['invoiced', BILLED])
  leave(first)
  const second = billed(job)
  // A second invoice has taken the place of the first, so bringing that back would bill the job
  // twice. The refusal must also leave stock and books as they are.
  expect(() => back(first)).toThrow(`Already billed on ${second.number}`)
  expect(standing()).toEqual(BILLED)
})

test('while its invoice waits for an approval, a job isn’t billed again', () => {
  const job = finished()
  // Put in directly, the invoice is pending without any approval rule. It moves neither stock nor
  // books, yet it holds its job.
  put(company, 'docs', { ...billed(job), appr: 'pending' })
  expect(standing()).toEqual(BEFORE)
  expect(() => jobInvoice(company, job.id)).toThrow('Already invoiced')
})

test.each([
  ['pump', 160, 3],
  // Each set holds two pumps and two seals.
  ['set', 330, 1],
])('a warranty repair gives a %s away, and nothing takes that out of the books', (itemId, free, pumps) => {
  // The job falls on the last day of the warranty, which still counts.
  const asset = equip({ warrantyTo: '2026-05-20' })
  const job = finished({ assetId: asset.id, date: '2026-05-20' }, itemId)
  // Two sets take four pumps and four seals: 4 × 80 + 4 × 2.5 = 330, and one pump of five is left.
  // The loss is booked at cost, and the customer owes nothing.
  expect(standing()).toEqual({ pumps, value: 450 - free, owed: 0, free })
  expect(() => jobInvoice(company, job.id)).toThrow('nothing to bill')
  expect(() => demandDeletable(company, 'svcJobs', job.id)).toThrow('have left the stock')
  // The first stock entry is the one that completing made. Deleting it alone would leave the job
  // with parts that came from nowhere.
  expect(() => deleteEntry(company, company.stockAdj[0]?.id ?? '')).toThrow(`belongs to ${job.number}`)
})

test('parts that somebody gives away wait for an approval, where stock entries do', () => {
  // The two pumps cost 160, which is over the minimum of 100, and the user who completes the job
  // isn’t the one who approves.
  const steps = [{ who: ['user:boss'], mode: 'any' as const }]
  choose(company, { apprRules: [{ id: 'big', name: '', kind: 'adj', min: 100, disc: 0, esc: 0, steps }] })
  const roles = { sam: 'Accountant', boss: 'Admin' }
  chooseMeta({ login: true, users: Object.entries(roles).map(([id, role]) => ({ ...newUser(role), id, name: id })) })
  signInAs('sam')
  const job = finished({ charge: 'free' })
  expect(standing()).toEqual(BEFORE)
  // The parts still wait, but the job can’t be deleted any more, or the approval would lose what
  // it belongs to.
  expect(() => demandDeletable(company, 'svcJobs', job.id)).toThrow('have left the stock')
  signInAs('boss')
  approve(company, apprItems(company)[0]?.id ?? '')
  expect(standing()).toEqual({ pumps: 3, value: 290, owed: 0, free: 160 })
})

test('parts are taken from the godowns where they are, and nothing moves when one is missing', () => {
  // Of the five pumps, one stays in wh1 and four are in wh2. A job that needs two takes the last
  // one from wh1 and the other from wh2.
  put(company, 'stockAdj', [
    { id: 'out', date: '2026-02-01', itemId: 'pump', qty: -4, wh: 'wh1', kind: 'transfer', ref: 'T' },
    { id: 'in', date: '2026-02-01', itemId: 'pump', qty: 4, wh: 'wh2', kind: 'transfer', ref: 'T' },
  ])
  finished({ charge: 'free' })
  expect([...stockByWarehouse(company, 'pump')]).toEqual([
    ['wh1', 0],
    ['wh2', 3],
  ])
  const job = jobSave(company, { customerId: 'amal', charge: 'free' })
  partAdd(company, job.id, 'seal', 1)
  // Three pumps are left, so 3.1 are too many. The seal comes first and is there, but it must stay
  // in stock as well, and the job stays open.
  partAdd(company, job.id, 'pump', 3.1)
  expect(() => jobComplete(company, job.id, { fix: 'x' })).toThrow('Not enough Pump in stock')
  expect([stockQty(company, 'seal'), asIs(job).status]).toEqual([20, 'new'])
})

test('where stock moves on delivery notes, billed parts leave with one, once', () => {
  choose(company, { stockOn: 'delivery' })
  const job = finished()
  // Completing already made the delivery note: the pumps are gone, but the customer owes nothing
  // before the invoice.
  expect(standing()).toEqual({ ...BILLED, owed: 0 })
  // Deleting the invoice leaves the delivery note alone, so billing again must not take the pumps
  // a second time.
  binDocument(company, billed(job).id)
  billed(job)
  expect(standing()).toEqual(BILLED)
  expect(company.docs.map(({ type }) => type)).toEqual(['DN', 'TI'])
})

test('parts that were invoiced with their delivery note cost the same, and aren’t billed with the job once more', () => {
  choose(company, { stockOn: 'delivery' })
  const job = finished()
  // The first document is the delivery note from completing the job. Its own invoice comes to 360
  // × 1.05 = 378.
  const parts = storeDocument(company, convert(company, company.docs[0] as Doc, 'TI'))
  expect(docTotals(company, parts).total).toBe(378)
  // What remains is the work at 150 an hour and the call-out at 50. With tax that is 500 × 1.05 =
  // 525, and 378 + 525 = 903, as if all had been on one invoice.
  expect(jobInvoice(company, job.id).lines.map(({ price }) => price)).toEqual([150, 50])
  billed(job)
  expect([standing(), partPrices(company, job)]).toEqual([BILLED, [360]])
})

test('a delivery note takes parts from the godowns where they are, and charges no tax on top of prices that include it', () => {
  choose(company, { stockOn: 'delivery', taxInclusive: true })
  put(company, 'stockAdj', [
    { id: 'out', date: '2026-02-01', itemId: 'pump', qty: -4, wh: 'wh1', kind: 'transfer', ref: 'T' },
    { id: 'in', date: '2026-02-01', itemId: 'pump', qty: 4, wh: 'wh2', kind: 'transfer', ref: 'T' },
  ])
  const job = finished()
  expect([...stockByWarehouse(company, 'pump')]).toEqual([
    ['wh1', 0],
    ['wh2', 3],
  ])
  const parts = storeDocument(company, convert(company, company.docs[0] as Doc, 'TI'))
  // Two pumps at 200 less 10 % are 360 with the tax already inside, while partPrices gives the
  // amount without it, about 342.86.
  expect(docTotals(company, parts).total).toBe(360)
  expect(partPrices(company, job)[0]).toBeCloseTo(360 / 1.05)
})

test('a job can’t be billed without prices, or with a part that nobody knows any more', () => {
  const job = finished()
  // The rate is read when the job is billed, not when it is completed, so clearing it afterwards
  // still counts.
  choose(company, { svcRate: 0 })
  expect(() => jobInvoice(company, job.id)).toThrow('Set the service hourly rate')
  // The rate is still 0 here, so the unknown part is reported before the missing rate.
  remove(company, 'items', 'pump')
  expect(() => jobInvoice(company, job.id)).toThrow('Unknown part: Pump')
})

test('a job is free by the warranty of its day, unless somebody says otherwise', () => {
  const { id: assetId } = equip({ warrantyTo: '2026-05-20' })
  const isFree = (job: Partial<ServiceJob>) => jobWarranty(company, jobSave(company, { customerId: 'amal', ...job }))
  expect(isFree({ assetId, date: '2026-05-20' })).toBe(true)
  expect(isFree({ assetId, date: '2026-05-21' })).toBe(false)
  // Without a date the job counts as of today, 20 May, the last day of the warranty.
  expect(isFree({ assetId })).toBe(true)
  // What somebody chose as charge goes before the warranty, in both directions: the next job is
  // free without any equipment.
  expect(isFree({ assetId, charge: 'bill' })).toBe(false)
  expect(isFree({ charge: 'free' })).toBe(true)
  expect(isFree({})).toBe(false)
})

test('nobody is at two places at once, and no number comes twice', () => {
  const at = (time: string, more: Partial<ServiceJob> = {}) =>
    jobSave(company, { customerId: 'amal', date: '2026-05-21', tech: 'ali', time, ...more })
  const first = at('09:00')
  expect(first).toMatchObject({ number: 'SJ-2026-0001', status: 'sched', dur: 60 })
  // The first job takes 60 minutes and ends at 10:00, so the next may begin right then. One at
  // 9:30 would overlap it.
  at('10:00')
  expect(() => at('9:30')).toThrow('ali already has SJ-2026-0001 at 09:00 on 21 May 2026')
  // The refused job used up no number. Without a time there is nothing to overlap, however long
  // the job takes.
  expect(at('', { dur: 600 }).number).toBe('SJ-2026-0003')
  expect(at('09:30', { tech: 'ben' }).number).toBe('SJ-2026-0004')
  // A cancelled job frees its time, so 09:00 can be given away again, but it keeps its number and
  // takes no more changes.
  jobCancel(company, first.id)
  const last = at('09:00')
  expect(() => jobSave(company, { id: first.id, problem: 'x' })).toThrow('This job is closed')
  binRecord(company, 'svcJobs', last.id)
  // The binned job had number 5. It isn’t given out again, so the job can come back without a
  // double.
  expect(at('09:00').number).toBe('SJ-2026-0006')
  restoreRecord(company, company.binRec[0]?.id ?? '')
  expect(new Set(company.svcJobs.map(({ number }) => number)).size).toBe(6)
  // Numbers start over with the year of the clock: the job itself is still dated 2026.
  vi.setSystemTime('2027-01-01T12:00')
  expect(at('').number).toBe('SJ-2027-0001')
})

test('maintenance is planned once for each time that it is due, and counts on from the day on which it was done', () => {
  // Six months after 31 August would be 31 February, so the due day is the last of that month. The
  // interval may be stored as text.
  const asset = equip({ every: '6', installed: '2025-08-31' })
  // Its customer doesn’t exist, so no job can be made for it: pmCreate names it among those left
  // instead of failing.
  put(company, 'svcAssets', { ...asset, id: 'lost', name: 'Lost', customerId: 'gone' })
  expect(pmDue(company).map(({ due }) => due)).toEqual(['2026-02-28', '2026-02-28'])
  expect(pmCreate(company)).toEqual({ made: 1, left: ['Lost'] })
  // The job just made covers this due day, so a second run makes none.
  expect(pmCreate(company).made).toBe(0)
  const [job] = company.svcJobs
  expect(job).toMatchObject({ type: 'maint', date: '2026-02-28', status: 'new', callout: 0 })
  jobComplete(company, job?.id ?? '', { fix: 'Cleaned' })
  // Done on 20 May, late as it was, the next is due six months from there and not from February.
  expect(pmDue(company, '2026-11-19').map(({ asset }) => asset.name)).toEqual(['Lost'])
  expect(pmDue(company, '2026-11-20')[0]?.due).toBe('2026-11-20')
  finished({ assetId: asset.id })
  // A month later the due day is the same: it hangs on the day of the work, not on the day of
  // asking.
  vi.setSystemTime('2026-06-20T12:00')
  expect(pmDue(company, '2026-11-20')[0]?.due).toBe('2026-11-20')
})

test('what was sold with a serial number becomes equipment, with the warranty of its item', () => {
  put(company, 'items', [{ ...company.items[0], warrantyM: 12 } as never, { id: 'jan', name: 'Fan', warrantyM: '1' }])
  const sell = (type: string, date: string, partyId: string, serial: string, more = {}) =>
    storeDocument(company, {
      ...makeDocument(company, type, {
        ...{ date, partyId, partyName: partyId },
        lines: [{ itemId: 'pump', desc: '', qty: 1, price: 1, serial, ...more }],
      }),
    })
  // A quotation sells nothing, so Q1 must not turn up below.
  sell('QT', '2025-01-01', 'amal', 'Q1')
  sell('TI', '2025-03-10', 'amal', 'A1, A2; A3')
  // A3 was sold before and stays with its first customer, and B1 is registered by hand below, so
  // this invoice adds nothing.
  sell('TI', '2025-04-10', 'omar', 'A3\nB1', { itemId: 'seal' })
  sell('TI', '2025-01-31', 'omar', 'C1', { itemId: 'jan' })
  put(company, 'docs', { ...sell('TI', '2025-03-10', 'amal', 'X1'), status: 'cancelled' })
  equip({ serial: 'B1' })
  expect(() => equip({ serial: 'B1' })).toThrow('Serial B1 is already registered')
  // A1, A2, A3 and C1 are new. The second run finds all of them registered and adds none.
  expect([assetsFromSales(company), assetsFromSales(company)]).toEqual([4, 0])
  const told = company.svcAssets.map(({ serial, customerId, warrantyTo }) => `${serial} ${customerId} ${warrantyTo}`)
  // Twelve months from 10 March end on 9 March, the day before. One month from 31 January is cut
  // to 28 February, so C1 is covered up to the 27th.
  expect(told).toEqual(['B1 amal ', ...['A1', 'A2', 'A3'].map(no => `${no} amal 2026-03-09`), 'C1 omar 2025-02-27'])
  const asset = company.svcAssets[1]
  expect(['2026-03-09', '2026-03-10'].map(day => underWarranty(asset, day))).toEqual([true, false])
  // B1 has no end of warranty, which means none and not an endless one.
  expect(underWarranty(company.svcAssets[0])).toBe(false)
})

test('what older versions noted as invoiced stays so', () => {
  const job = finished()
  const doc = billed(job)
  // Older data has no bills on the lines of the invoice; there the job itself holds the status and
  // the document. The load steps must carry that over to what jobStatus reads.
  put(company, 'docs', { ...doc, lines: doc.lines.map(({ bills, ...line }) => line) })
  put(company, 'svcJobs', { ...job, status: 'invoiced', docId: doc.id } as never)
  for (const step of loadSteps) step(company)
  expect(jobStatus(company, asIs(job))).toBe('invoiced')
})
