/*
 * Checks contracts with customers and subcontractors from claim to release, against a real company
 * whose records, ledgers and reports work together. Short helpers at the top make claims, bills,
 * payments and cancellations, and the tests read the contract again after each step. One long
 * story compares each figure of what is owed across the reports, others try the limits of claims
 * and taxes, and the last makes random changes and looks for figures that no longer agree.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { ledgerBal } from '../../books/balances'
import { journal } from '../../books/journal'
import { bsFigures } from '../../books/statements'
import { Refusal } from '../../core/access/access'
import { type Company, newCompany } from '../../core/company'
import { normalize } from '../../core/normalize'
import { byId, choose, put } from '../../core/records/records'
import { chance } from '../../core/sample/chance'
import { openStore, storeWith } from '../../core/store'
import type { Doc } from '../../core/trade/documents'
import { openDocs, overdueSales, statusOf, totalsOf } from '../../core/trade/figures'
import { custBalance, suppBalance } from '../../core/trade/parties'
import { addDays } from '../../core/values/dates'
import { install as billing } from '../../documents/billing'
import { binDocument, restoreDocument } from '../../documents/changes/binning'
import { aged, ageing, install as dues, duesBetween, owedMoney, toPay } from '../../finance/payments/dues'
import { dueOf } from '../../finance/payments/onaccount'
import { openItems } from '../../finance/payments/openitems'
import { newProject } from '../../projects/projects'
import * as progress from './progress'
import { newContract, pbBilled, pbClaim, pbDone, pbHeld, pbInvoice, pbRelease, pbSave } from './progress'
import * as subcontracts from './subcontracts'
import {
  newSubcontract,
  storeSubcontract,
  subconBill,
  subconClaim,
  subconClaimed,
  subconHeld,
  subconRelease,
} from './subcontracts'

beforeAll(() => {
  // Installed once for the whole run, before any company exists. The one of `progress` also names
  // the ledger RET_REC, whose balance the tests read.
  for (const module of [{ install: billing }, { install: dues }, progress, subcontracts]) module.install()
})

/**
 * Together 100,000, so that shares are easy to follow: 50% of the first and 25% of the second are
 * 30,000 + 10,000 = 40,000.
 */
const LINES = [
  { id: 'a', desc: 'Foundations', value: 60_000 },
  { id: 'b', desc: 'Walls', value: 40_000 },
]
let company: Company
beforeEach(() => {
  // Blank dates and statuses depend on the clock, so it stands still until a test moves it.
  vi.setSystemTime(new Date('2026-03-01T12:00'))
  // Tax and the usual retention are both 5%, so they cancel out in what is due: 40,000 + 2,000 tax
  // - 2,000 held = 40,000. Terms of 30 days decide the due dates below.
  company = newCompany({
    customers: [{ id: 'amal', name: 'Amal', terms: 30 }],
    suppliers: [{ id: 'badr', name: 'Badr', terms: 30 }],
    accounts: [{ id: 'bank', name: 'Bank', type: 'bank', number: '', opening: 0 }],
    settings: { taxRate: 5, taxRateManual: true },
  })
  openStore(storeWith(company))
  // Vitest runs a function returned here after each test, which gives the real clock back.
  return () => vi.useRealTimers()
})

/**
 * Read anew at each call, so that a test sees what was stored last and not an object from before a
 * claim.
 */
const contract = () => company.progBills[0] as progress.ProgressContract
const subcontract = () => company.subcons[0] as subcontracts.Subcontract
const begin = (more: Partial<progress.ProgressContract> = {}) =>
  pbSave(company, { ...newContract(company), title: 'Villa 9', customerId: 'amal', lines: LINES, ...more })
/**
 * Gives the figures of the claim together with its invoice, which tests then pay, cancel or edit.
 */
const claim = (date: string, a: number, b: number) => {
  const made = pbClaim(company, contract().id, { pct: { a, b }, date, note: '' })
  return { ...made, doc: pbInvoice(company, made) as Doc }
}
const order = () => {
  const draft = { ...newSubcontract(), title: 'Electrical', supplierId: 'badr', value: 100_000 }
  storeSubcontract(company, draft, draft)
}
const certify = (amount: number, date = '2026-03-01') => {
  const made = subconClaim(company, subcontract().id, { amount, date, note: '' })
  return { ...made, doc: subconBill(company, made) as Doc }
}
/**
 * Goes straight through `put`, so the tests rely on the checks and figures that follow from a
 * stored record, not on those of a screen.
 */
const cancel = ({ id }: Doc) => put(company, 'docs', { ...(byId(company.docs, id) as Doc), status: 'cancelled' })
/**
 * The id is made of document and date: another payment of the same document on the same day takes
 * the place of the first.
 */
const pay = (docId: string, amount: number, date: string) =>
  put(company, 'payments', { id: `${docId}${date}`, docId, amount, date, accountId: 'bank' })

/** Every screen has to give the same answer to what Amal owes now, and what we owe Badr. */
function expectAgreed(day: string, amal: number, badr: number, held: [theirs: number, ours: number]) {
  const sum = (amounts: readonly number[]) => amounts.reduce((total, amount) => total + amount, 0)
  const of = (side: 'c' | 's') => {
    const partyId = side === 'c' ? 'amal' : 'badr'
    // Ledgers carry what we owe as a negative balance, so the supplier's side is turned round to
    // compare it with positive amounts.
    const sign = side === 'c' ? 1 : -1
    const docs = openDocs(company).filter(doc => doc.partyId === partyId)
    return {
      ledger: sign * ledgerBal(company, `${side.toUpperCase()}:${partyId}`),
      balance: (side === 'c' ? custBalance : suppBalance)(company, partyId),
      'open items': sum(openItems(company, side, partyId).map(({ worth }) => worth)),
      reminders: sum(docs.map(doc => dueOf(company, doc))),
      'ages in the report': sum(aged(company, side, day).flatMap(({ ages }) => ages)),
      calendar: sum(
        duesBetween(company, '2026-01-01', '2028-01-01')
          .filter(({ item }) => item.doc?.partyId === partyId)
          .map(({ item }) => item.worth),
      ),
      forecast: sum(owedMoney(company, day).flatMap(({ amount }) => (amount * sign > 0 ? amount * sign : []))),
    }
  }
  // The message names side and report, which tells at once which of them disagrees.
  for (const [side, owed] of [['c', amal] as const, ['s', badr] as const])
    for (const [where, amount] of Object.entries(of(side))) expect(amount, `${side} ${where}`).toBeCloseTo(owed, 5)
  // These two cover one side each, customers here and bills to pay below, so they stand outside
  // the loop.
  expect(sum(ageing(company, day))).toBeCloseTo(amal, 5)
  expect(sum(toPay(company, 'bills').map(({ left }) => left))).toBeCloseTo(badr, 5)
  // Written as `0 - …` because a plain minus would turn an empty ledger into -0, which `toEqual`
  // tells apart from 0.
  expect([ledgerBal(company, 'RET_REC'), 0 - ledgerBal(company, 'RET_PAY')]).toEqual(held)
  // The contracts must hold exactly what the ledgers say. Without a subcontract, our side is 0.
  expect([pbHeld(company, contract()), subcontract() ? subconHeld(company, subcontract()) : 0]).toEqual(held)
  const { tot, pl } = bsFigures(company, day)
  // The bank opens at 0 and nobody pays in capital, so what is left of assets after debts has to
  // be the profit.
  expect(tot('debtors') - tot('creditors') - tot('curliab') - tot('duties') + tot('bank')).toBeCloseTo(pl, 5)
}

test('a building contract: four claims, one cancelled and claimed again, and retention on both sides', () => {
  begin()
  order()
  const first = claim('2026-03-01', 50, 25)
  expect(first).toMatchObject({ cum: 40_000, gross: 40_000, ret: 2000, n: 1 })
  expect(first.doc.lines[0]?.desc).toBe(
    'Villa 9 – progress claim 1: work done to date 40,000.00 (40.0%) less previous claims 0.00',
  )
  certify(40_000)
  // Amal owes 42,000 with tax less 2,000 held. Badr's 40,000 also carry 5% tax, but 10% is held:
  // 42,000 - 4,000 = 38,000.
  expectAgreed('2026-03-01', 40_000, 38_000, [2000, 4000])

  // Work to date is 60,000 + 10,000 = 70,000, so this claim bills 30,000 and holds 1,500 of it.
  const second = claim('2026-03-20', 100, 25)
  expectAgreed('2026-03-20', 70_000, 38_000, [3500, 4000])
  // All that is due was paid. Nobody is late with the rest.
  pay(first.doc.id, 40_000, '2026-03-25')
  pay(second.doc.id, 30_000, '2026-03-25')
  expectAgreed('2026-06-01', 0, 38_000, [3500, 4000])
  // By now the terms of both invoices have run out, but only retention is open on them. It must
  // make neither of them late.
  vi.setSystemTime(new Date('2026-06-01T12:00'))
  expect(overdueSales(company, '2026-06-01')).toEqual([])
  expect(statusOf(company, byId(company.docs, second.doc.id) as Doc)).toBe('partial')

  const third = claim('2026-06-01', 100, 50)
  // Work to date is 60,000 + 20,000 = 80,000, less the 70,000 billed before.
  expect(third.gross).toBe(10_000)
  cancel(third.doc)
  expect([pbDone(company, contract()), pbBilled(company, contract())]).toEqual([70_000, 70_000])
  expectAgreed('2026-06-01', 0, 38_000, [3500, 4000])
  // Numbers count cancelled claims too, so this is the fourth, yet it bills 100,000 - 70,000, as
  // if the third had never been.
  const fourth = claim('2026-06-02', 100, 100)
  expect(fourth).toMatchObject({ n: 4, gross: 30_000, ret: 1500 })
  expectAgreed('2026-06-02', 30_000, 38_000, [5000, 4000])
  // What was cancelled can't come back: its work is billed.
  expect(() => put(company, 'docs', { ...third.doc, status: 'sent' })).toThrow('than the work of “Villa 9” comes to')

  // 4,000 of 5,000: all of the first two claims, and 500 of the last. It is due from now on, not from March.
  expect(pbRelease(company, contract().id, '2026-06-10', 4000)).toBe(4000)
  expect(subconRelease(company, subcontract().id, '2026-06-10')).toBe(4000)
  // Each side grows by the 4,000 released: 30,000 to 34,000, and 38,000 to 42,000. Of the
  // customer's 5,000, 1,000 stay held.
  expectAgreed('2026-06-10', 34_000, 42_000, [1000, 0])
  // The oldest claims are freed first. The 500 left over join the 30,000 of the fourth claim and
  // share its due date, 30 days after 2 June.
  const items = openItems(company, 'c', 'amal').map(({ worth, due }) => [worth, due])
  expect(items).toEqual([
    [2000, '2026-06-10'],
    [1500, '2026-06-10'],
    [30_500, '2026-07-02'],
  ])
  // Two days after the release, its 2,000 and 1,500 are late, while the 30,500 aren't due yet.
  expect(ageing(company, '2026-06-12').slice(0, 2)).toEqual([30_500, 3500])
  expect(overdueSales(company, '2026-06-12').map(({ id }) => id)).toEqual([first.doc.id, second.doc.id])
  expect(() => pbRelease(company, contract().id, '2026-06-11', 1001)).toThrow('Release between 0 and 1,000.00')
  expect(() => subconRelease(company, subcontract().id)).toThrow('No retention to release')

  // A release counts only as far as the claims that it freed still do.
  cancel(second.doc)
  // Claims one and four hold 2,000 + 1,500 = 3,500, less than the 4,000 released. The result stops
  // at 0 instead of -500.
  expect([pbHeld(company, contract()), ledgerBal(company, 'RET_REC')]).toEqual([0, 0])
  expect(custBalance(company, 'amal')).toBeCloseTo(ledgerBal(company, 'C:amal'), 5)
})

test('claims stay within their contract, and it stays with them', () => {
  begin()
  // Returns a function instead of saving at once, so that `toThrow` can run it. The last pair of
  // brackets below is where a save really happens.
  const again = (more: Partial<progress.ProgressContract>) => () => pbSave(company, { ...contract(), ...more })
  const { doc } = claim('2026-03-01', 50, 25)
  expect(() => claim('2026-03-02', 50, 25)).toThrow('Nothing more to claim – raise the % complete')
  // In total this would be more work than before, 64,000 against 40,000, but each line is checked
  // by itself.
  expect(() => claim('2026-03-02', 40, 100)).toThrow('Foundations: % complete cannot go down (50% certified before)')
  const [a, b] = LINES as [progress.ContractLine, progress.ContractLine]
  // Half of 60,000 is certified, so one less than 30,000 is already too little.
  expect(again({ lines: [{ ...a, value: 29_999 }, b] })).toThrow('certified work (30,000.00) cannot be removed')
  expect(again({ customerId: '' })).toThrow('Choose a customer')
  again({ lines: [a, { ...b, value: 50_000 }] })()
  // The percentages are the same, but 25% of the raised line is 12,500 instead of 10,000, and the
  // difference can be claimed.
  expect(claim('2026-03-02', 50, 25).gross).toBe(2500)
  // The closed day itself belongs to the closed period: 2 March is refused and 3 March works.
  choose(company, { closedTo: '2026-03-02' })
  expect(() => claim('2026-03-02', 60, 25)).toThrow('closed period')
  expect(() => pbRelease(company, contract().id, '2026-03-02')).toThrow('closed period')
  expect(() => cancel(doc)).toThrow('closed period')
  // More than 100% is cut to 100, not refused.
  expect(claim('2026-03-03', 120, 25).pct).toEqual({ a: 100, b: 25 })

  order()
  put(company, 'projects', { ...newProject(), id: 'villa', name: 'Villa 9', cc: 'P-1 Villa 9' })
  put(company, 'subcons', { ...subcontract(), projectId: 'villa' })
  // The bill takes its cost centre from the project that was put on the subcontract just before.
  expect(certify(90_000, '2026-03-03').doc.cc).toBe('P-1 Villa 9')
  expect(() => certify(10_001, '2026-03-03')).toThrow(
    'Claims would exceed the contract value 100,000.00 (already 90,000.00)',
  )
  const last = certify(10_000, addDays('2026-03-03', 1))
  // A bill in the bin frees its 10,000 to be certified again. Once that is done, restoring it
  // would bring the claims to 110,000.
  binDocument(company, last.doc.id)
  expect([subconClaimed(company, subcontract()), subconHeld(company, subcontract())]).toEqual([90_000, 9000])
  certify(10_000, '2026-03-04')
  expect(() => restoreDocument(company, last.doc.id)).toThrow('than the work of “Electrical” comes to')
  const other = { ...subcontract(), supplierId: '' }
  expect(() => storeSubcontract(company, other, { supplierId: '' })).toThrow('Choose the subcontractor')
})

// An empty rate means the usual 5%, while 0 is a rate of its own and means no tax.
test.each([
  ['', 42_000],
  [0, 40_000],
])('work under a contract whose tax is “%s” comes to %i', (tax, total) => {
  begin({ tax })
  expect(totalsOf(company, claim('2026-03-01', 50, 25).doc).total).toBe(total)
})

test('what an invoice doesn’t bill any more can be claimed, and what older versions claimed counts', () => {
  begin()
  const { doc } = claim('2026-03-01', 50, 25)
  // The invoice now bills 5,000 less than the work certified, so the same percentages leave 5,000
  // to claim.
  const lines = doc.lines.map(line => ({ ...line, price: 35_000 }))
  put(company, 'docs', { ...doc, lines })
  expect(claim('2026-03-02', 50, 25).gross).toBe(5000)
  // Takes `bills` off every line. Without it no invoice counts for its claim, and the contract
  // seems to have billed nothing.
  put(
    company,
    'docs',
    company.docs.map(old => ({ ...old, lines: old.lines.map(({ bills, ...line }) => line) })),
  )
  expect([pbBilled(company, contract()), pbHeld(company, contract())]).toEqual([0, 0])
  // Works on a deep copy, so `company` keeps its stripped lines. Loading finds the claims again:
  // 35,000 + 5,000 billed, and 2,000 + 250 held.
  const store = storeWith(structuredClone(company))
  normalize(store)
  const [loaded] = Object.values(store.cos) as [Company]
  expect([pbBilled(loaded, contract()), pbHeld(loaded, contract())]).toEqual([40_000, 2250])
})

test('after any change, what is due is what a company says that is seen for the first time', () => {
  put(company, 'customers', { id: 'cara', name: 'Cara' })
  begin()
  begin({ customerId: 'cara', retPct: 10 })
  order()
  // Claims rise to 20, 50 and 90%, dated 12, 15 and 19 March. The second contract stays ten points
  // lower on its second line.
  for (const [at, { id }] of company.progBills.entries())
    for (const share of [20, 50, 90])
      pbClaim(company, id, { pct: { a: share, b: share - 10 * at }, date: `2026-03-${share / 10 + 10}`, note: '' })
  for (const amount of [10_000, 20_000, 30_000]) certify(amount)
  const draw = chance()
  const pick = <Value>(values: readonly Value[]) => values[draw(0, values.length - 1)] as Value
  // Many of these are refused, depending on what came before. Binning needs more than six
  // documents, so `pick` doesn't run out of them.
  const steps = [
    () => cancel(pick(company.docs)),
    () => put(company, 'docs', { ...pick(company.docs), status: 'sent' }),
    () => put(company, 'docs', { ...pick(company.docs), partyId: pick(company.customers).id }),
    () => pay(pick(company.docs).id, draw(1, 9000), '2026-04-01'),
    () => pbRelease(company, pick(company.progBills).id, `2026-04-${draw(10, 30)}`, draw(1, 900)),
    () => subconRelease(company, subcontract().id, `2026-04-${draw(10, 30)}`),
    () => company.docs.length > 6 && binDocument(company, pick(company.docs).id),
    () => company.bin[0] && restoreDocument(company, company.bin[0].id),
  ]
  const told = (each: Company) => [
    journal(each),
    each.customers.map(({ id }) => [custBalance(each, id), openItems(each, 'c', id)]),
    each.docs.map(doc => [dueOf(each, doc), statusOf(each, doc)]),
    [openDocs(each), overdueSales(each, '2026-05-20'), ageing(each, '2026-05-20'), toPay(each, 'bills')],
  ]
  for (let i = 0; i < 300; i++) {
    try {
      pick(steps)()
    } catch (error) {
      // A refusal is a fair answer to a random step. Any other error is a failure of the test.
      if (!(error instanceof Refusal)) throw error
    }
    // The copy is a new object with the same records, so nothing remembered for `company` applies
    // to it. A difference means that a remembered figure outlived a change.
    expect(JSON.stringify(told(company)), `change ${i}`).toBe(JSON.stringify(told({ ...company })))
    for (const { id } of company.customers)
      expect(custBalance(company, id)).toBeCloseTo(ledgerBal(company, `C:${id}`), 5)
    expect(suppBalance(company, 'badr')).toBeCloseTo(-ledgerBal(company, 'S:badr'), 5)
    // However cancellations and releases are mixed, a contract never holds less than nothing, and
    // the ledger holds the sum of all.
    for (const each of company.progBills) expect(pbHeld(company, each)).toBeGreaterThanOrEqual(0)
    const held = company.progBills.reduce((sum, each) => sum + pbHeld(company, each), 0)
    expect(ledgerBal(company, 'RET_REC')).toBeCloseTo(held, 5)
  }
})
