/*
 * Stores invoices between companies of a group and checks the bills that mirror them and the
 * consolidated books. `open` makes companies that are each other's customers, `sell` stores an
 * invoice in one of them, and `billOf` follows its link to the bill in the other. The tests cover
 * equal amounts, reasons why no bill is made, translation between currencies and the linking of
 * parties.
 */
import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import { type Company, newCompany } from '../../core/company'
import { fxAdd } from '../../core/money/rates'
import { byId, choose, put, remove } from '../../core/records/records'
import { chooseMeta, openStore, ST } from '../../core/store'
import { type Doc, type DocContent, docTotals } from '../../core/trade/documents'
import { makeDocument } from '../../documents/making'
import { docNews } from '../../documents/news'
import { storeDocument } from '../../documents/storing'
import { install as extraTaxes } from '../../tax/extrataxes'
import { ledgerBal } from '../balances'
import { type ConsolidationResult, consolidate, icRecon } from './consolidation'
import { type GroupConfig, linkParty, saveGroup } from './group'
import { install, missingBill } from './mirror'

// Once for all tests, since nothing here takes out again what these install.
beforeAll(() => {
  extraTaxes()
  install()
})
// One test silences `console.error`; later ones should show their errors again.
afterEach(() => vi.restoreAllMocks())

const DAY = '2026-03-10'
const YEAR = { from: '2026-01-01', to: '2026-12-31' }

/** A group whose companies know each other as customers. Each keeps its books in a currency of its own. */
function open(currencies: Record<string, string>, group: Partial<GroupConfig> = {}): Record<string, Company> {
  const ids = Object.keys(currencies)
  const cos = Object.fromEntries(
    ids.map(id => {
      // A customer has the id of the company it stands for, so `sell(sur, 'ibri')` names both. No
      // suppliers are given: the first bill has to bring its own.
      const customers = ids.filter(other => other !== id).map(other => ({ id: other, name: other, icCo: other }))
      return [id, newCompany({ settings: { name: id, currency: currencies[id] }, customers })]
    }),
  )
  const companies = ids.map(id => ({ id, name: id }))
  // The group is kept in the meta of the store, so the store has to be open before `saveGroup`.
  // The first company is both the current one and the parent.
  openStore({ v: 3, meta: { companies, current: ids[0] ?? '', users: [], audit: [] }, cos })
  saveGroup(cos[ids[0] ?? ''] as Company, { name: '', parent: ids[0] ?? '', members: ids, mirror: true, ...group })
  return cos
}

/**
 * Comes to 1000 before tax unless `content` brings other lines, which replace these altogether.
 */
const sell = (company: Company, partyId: string, content: Partial<DocContent> = {}): Doc => {
  const lines = [{ desc: 'Cement', qty: 4, price: 250, tax: 5 }]
  return storeDocument(
    company,
    makeDocument(company, 'TI', { date: DAY, partyId, partyName: partyId, lines, ...content }),
  )
}
/**
 * Only for an invoice that has a link: the cast hides that there is no bill without one.
 */
const billOf = ({ icLink }: Doc) => byId(ST.cos[icLink?.co ?? '']?.docs ?? [], icLink?.id) as Doc
/**
 * Takes the last text that any teller gives, and undefined where none has something to say.
 */
const newsOf = (company: Company, doc: Doc) =>
  docNews.flatMap(tell => tell(company, doc, { free: 0 })?.text ?? []).at(-1)
/**
 * A row that was never made counts as 0, just like one whose amounts cancel out.
 */
const totalOf = ({ rows }: ConsolidationResult, key: string) => rows.find(row => row.key === key)?.total ?? 0

test('an invoice to a company of the group is a bill there, over the same money', () => {
  const { sur, ibri } = open({ sur: 'AED', ibri: 'AED' }) as { sur: Company; ibri: Company }
  choose(sur, { tax2n: 'Municipality fee', tax2base: 'sub' })
  // Each content reaches the total another way. In the third, 0.99 includes 5 % tax, which leaves
  // 0.942857… before tax, so rounding would show.
  const contents: Partial<DocContent>[] = [
    {},
    { shipping: 35.5, discount: 12.25, round: true },
    { taxInc: true, lines: [1, 2, 3].map(n => ({ desc: 'Rope', qty: n, price: 0.99, tax: 5, disc: 3 })) },
    { tax2on: true, tax2r: 10 },
    { lines: [{ desc: 'Glass', mode: 'dim', qty: 3, l: 1.2, w: 0.8, price: 77.7, tax: 5 }] },
  ]
  for (const content of contents) {
    const invoice = sell(sur, 'ibri', content)
    const bill = billOf(invoice)
    expect(bill).toMatchObject({ type: 'PB', ref: invoice.number, date: DAY, icLink: { co: 'sur', id: invoice.id } })
    // Nine digits allow a difference below 5e-10, far less than any rounding to hundredths.
    expect(docTotals(ibri, bill).total).toBeCloseTo(docTotals(sur, invoice).total, 9)
    expect(newsOf(sur, invoice)).toBe(`Matching bill ${bill.number} made in ibri`)
  }
  // The list must match in length too: five bills share the one supplier.
  expect(ibri.suppliers).toMatchObject([{ name: 'sur', icCo: 'sur' }])
  // Members are compared in sorted order, so `ibri` comes first. What it owes counts as negative
  // there and positive in `sur`, and the sum is 0.
  expect(icRecon(DAY)).toMatchObject([{ a: 'ibri', b: 'sur', diff: expect.closeTo(0, 6) }])
  const result = consolidate(YEAR)
  expect(result.icTx.sur?.sales).toBeCloseTo(result.icTx.ibri?.purchases ?? 0, 6)
  // What was still open in the program before was sold there, and each company brings its own side of it.
  const old = { ...sell(sur, 'ibri', { draftOnly: true } as Partial<DocContent>), draftOnly: undefined, opening: true }
  const bills = ibri.docs.length
  put(sur, 'docs', old)
  expect([storeDocument(sur, { ...old, ref: 'changed' }).icLink, ibri.docs.length]).toEqual([undefined, bills])
  expect(consolidate(YEAR).icTx).toEqual(result.icTx)
  remove(sur, 'docs', old.id)
  for (const key of ['L:sales:Sales', 'IC:C:sur:ibri', 'ICDIFF', 'ICPLDIFF'])
    expect(totalOf(result, key)).toBeCloseTo(0, 6)
  // Where one rounds otherwise, both still mean the same money.
  choose(sur, { taxRound: 'line' })
  const rounded = sell(sur, 'ibri', contents[2])
  expect(docTotals(ibri, billOf(rounded)).total).toBeCloseTo(docTotals(sur, rounded).total, 9)
})

test('whatever speaks against the bill, the invoice stays and the user is told', () => {
  const { sur, ibri } = open({ sur: 'AED', ibri: 'AED' }) as { sur: Company; ibri: Company }
  const invoice = sell(sur, 'ibri')
  const bills = () => ibri.docs.length
  // An invoice that has its bill gets no second one, and a quote gets none at all, even under a
  // new id and without a link.
  storeDocument(sur, { ...invoice, ref: 'changed' })
  storeDocument(sur, { ...invoice, id: 'offer', type: 'QT', icLink: undefined })
  expect(bills()).toBe(1)

  const draft = sell(sur, 'ibri', { draftOnly: true } as Partial<DocContent>)
  expect([draft.icLink, bills()]).toEqual([undefined, 1])
  expect(storeDocument(sur, { ...draft, draftOnly: undefined }).icLink).toBeDefined()

  // The rate that the invoice carries doesn't help: `ibri` needs a USD rate of its own.
  const foreign = sell(sur, 'ibri', { cur: 'USD', rate: 3.67 })
  expect([foreign.icLink, newsOf(sur, foreign)]).toEqual([undefined, 'Matching bill not made: no USD rate in ibri'])
  const save = (doc: Doc) => {
    // Read before storing, while the earlier version is still the one in the list.
    const previous = byId(sur.docs, doc.id)
    const saved = storeDocument(sur, doc)
    return [bills(), docNews.flatMap(tell => tell(sur, saved, { previous, free: 0 })?.text ?? []).at(-1)]
  }
  expect(save(foreign)).toEqual([2, 'Matching bill not made: no USD rate in ibri'])
  fxAdd(ibri, { cur: 'USD', date: DAY, rate: 3.67 })
  // A new rate makes no bill by itself. Only saving the invoice again does, which takes the count
  // from 2 to 3.
  expect(missingBill(sur, foreign)).toBe('Matching bill not made. Save the invoice again to make it.')
  expect(save(foreign)).toEqual([3, `Matching bill ${ibri.docs.at(-1)?.number} made in ibri`])
  // Even what somebody began to write before, or an earlier version, makes no other bill.
  for (const _ of [1, 2]) expect(save(foreign)[0]).toBe(3)
  expect([missingBill(sur, byId(sur.docs, foreign.id) as Doc), save({ ...invoice, icLink: undefined })[0]]).toEqual([
    false,
    3,
  ])

  choose(ibri, { closedTo: '2026-03-31' })
  const late = sell(sur, 'ibri')
  expect([late.icLink, newsOf(sur, late)]).toEqual([undefined, 'Matching bill not made: 10 Mar 2026 is closed in ibri'])

  // Opened again, so that the next failure can only come from the broken settings.
  choose(ibri, { closedTo: '' })
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // A shallow copy still holds the same `docs` list, so the last line of this test can tell by
  // identity that the failed bill left nothing in it.
  const before = { ...ibri }
  Object.defineProperty(ibri, 'settings', { value: { ...ibri.settings, numbering: undefined }, configurable: true })
  const odd = sell(sur, 'ibri')
  expect([byId(sur.docs, odd.id), odd.icLink]).toEqual([odd, undefined])
  expect(newsOf(sur, odd)).toBe('Matching bill not made: ibri could not store it')
  expect(ibri.docs).toBe(before.docs)
})

test('three companies in three currencies are one, and nothing is left over', () => {
  const cos = open({ dubai: 'AED', texas: 'USD', delhi: 'INR' })
  const { dubai, texas, delhi } = cos as { dubai: Company; texas: Company; delhi: Company }
  const rate = (company: Company, cur: string, date: string, rate: number) => fxAdd(company, { cur, date, rate })
  // The consolidation takes its rates from `dubai`. For USD, 3.8 replaces 3.7 on the same day, so
  // the closing rate is 3.8 and the average (3.6 + 3.8) / 2 = 3.7.
  rate(dubai, 'USD', '2026-01-01', 3.6)
  rate(dubai, 'USD', '2026-07-01', 3.7)
  rate(dubai, 'USD', '2026-07-01', 3.8)
  rate(dubai, 'INR', '2026-01-01', 0.044)
  // The other companies need rates to take in bills in foreign currencies. These aren't exact
  // inverses: 0.27 × 3.8 is 1.026, so both sides of a sale differ and the difference rows have
  // something to absorb.
  rate(texas, 'INR', '2026-01-01', 0.012)
  rate(texas, 'AED', '2026-01-01', 0.27)
  rate(delhi, 'USD', '2026-01-01', 83.5)
  rate(delhi, 'AED', '2026-01-01', 22.7)
  for (const [id, company] of Object.entries(cos)) {
    put(company, 'accounts', { id: 'acCash', name: 'Cash', type: 'cash', number: '', opening: 777.77 })
    put(company, 'customers', { id: 'out', name: 'Outside', openBal: 33.1 })
    // A sale before the period belongs to earlier earnings and must stay out of the sales row.
    sell(company, 'out', { date: '2025-05-05' })
    sell(company, 'out')
    for (const other of Object.keys(cos)) if (other !== id) sell(company, other, { shipping: 10 })
  }
  const result = consolidate(YEAR)
  expect([result.mem, result.miss]).toEqual([['dubai', 'texas', 'delhi'], []])
  expect(result.check).toBeCloseTo(0, 9)
  // Each company has to balance alone too, or errors of two could cancel out in the total.
  for (const id of result.mem)
    expect(
      result.rows.reduce((sum, { by }) => sum + (by[id] ?? 0), 0),
      id,
    ).toBeCloseTo(0, 9)
  // Cash at the rate of the last day, sales at the mean of the days that have one: the last entry of each.
  const cash = result.rows.find(({ key }) => key === 'L:cash')
  expect(cash?.by.texas).toBeCloseTo(777.77 * 3.8, 6)
  const sales = result.rows.find(({ key }) => key === 'L:sales:Sales')
  // Three of the four sales fall in 2026: one outside and two within the group. The ledger, asked
  // without dates, has all four, thus -4000. Shipping isn't part of either.
  expect(sales?.by.texas).toBeCloseTo(-3000 * 3.7, 6)
  expect(ledgerBal(texas, 'SALES')).toBe(-4000)
  // What each company owes the others is gone, and only what was sold outside is left.
  expect(result.rows.filter(({ key }) => key.startsWith('IC:')).every(({ total }) => Math.abs(total) < 1e-9)).toBe(true)
  // One outside sale of 1000 for each company is left, at average rates of 1, 3.7 and 0.044: 4744
  // in all, negative because it is a credit.
  expect(sales?.total).toBeCloseTo(-1000 * (1 + 3.7 + 0.044), 6)

  // Without rates only the company that already keeps its books in the group's currency remains.
  // The rates that the others hold aren't used instead.
  choose(dubai, { fxRates: [] })
  expect(consolidate(YEAR)).toMatchObject({ mem: ['dubai'], miss: ['USD → AED', 'INR → AED'] })
})

test('only who may change the books of every company links its parties', () => {
  const { sur } = open({ sur: 'AED', ibri: 'AED' }) as { sur: Company }
  // From here on the customer stands for no company, so a sale to it makes no bill.
  linkParty('sur', 'c', 'ibri', '')
  expect(sell(sur, 'ibri').icLink).toBeUndefined()
  // A company can't be a party of its own.
  expect(() => linkParty('sur', 'c', 'ibri', 'sur')).toThrow()
  chooseMeta({ group: undefined })
  // The same link that could be made within a group is refused once there is none.
  expect(() => linkParty('sur', 'c', 'ibri', 'ibri')).toThrow('You need access to every company of the group.')
})
