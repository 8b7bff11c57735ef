/*
 * Checks what happens when a document is saved: what is refused, what the user is asked first, and
 * what follows from it. Storing refuses by throwing and must then leave the company as it was. The
 * doubts are a separate step before it, which compares a document with the one the editor was
 * given and either throws or returns questions. Most tests build a small shop, change one thing
 * and look at the message, so the numbers of that shop decide where the limits lie.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { signInAs } from '../core/access/access'
import { rolePreset } from '../core/access/roles'
import { newUser, type User } from '../core/access/users'
import { type Company, newCompany } from '../core/company'
import { fxAdd } from '../core/money/rates'
import { normalize } from '../core/normalize'
import { byId, put } from '../core/records/records'
import type { Settings } from '../core/settings/settings'
import { stockQty } from '../core/stock/stock'
import { chooseMeta, openStore, storeWith } from '../core/store'
import type { Doc, DocLine } from '../core/trade/documents'
import { type NumberingSeries, newSeries } from '../core/trade/numbering'
import { addDays, today } from '../core/values/dates'
import { addItems } from './changes/adding'
import { convert, duplicate, fillFrom } from './changes/copying'
import { makeDocument } from './making'
import { beforeSaving, docNews } from './news'
import { priceByRate } from './prices'
import { docStored, doubtsAbout, storeDocument } from './storing'

beforeEach(() => openStore(storeWith(newCompany({}))))
// Whoever is signed in outlives a test. Without this, the limits of a restricted user would apply
// to the tests that come after.
afterEach(() => signInAs(''))

/**
 * It lies after the lock date used below, so a document is in the open period unless a test says
 * otherwise.
 */
const date = '2026-05-10'
const pens = (qty: number, more: Partial<DocLine> = {}): DocLine => ({ itemId: 'pen', qty, price: 10, ...more })
/**
 * The number is the same as the id. A test that stores a second document has to change both, or
 * the number counts as used.
 */
const doc = (id: string, type: string, line: DocLine, more: Partial<Doc> = {}): Doc => ({
  id,
  type,
  number: id,
  date,
  partyId: 'amal',
  partyName: 'Amal',
  status: 'sent',
  lines: [line],
  ...more,
})
/**
 * The stock begins with 24 pens, and a set takes 6 of them. Amal owes 900 of the 1000 he may, so
 * another 100 is the most he can buy without a question.
 */
const shop = (settings: Partial<Settings>, ...docs: Doc[]) =>
  newCompany({
    items: [
      { id: 'pen', name: 'Pen', track: true, openQty: 24 },
      { id: 'set', name: 'Set', kit: [{ itemId: 'pen', qty: 6 }] },
    ],
    customers: [{ id: 'amal', name: 'Amal', creditLimit: '1000', openBal: 900 }],
    docs,
    settings,
  })

const old = doc('old', 'TI', pens(5))
const locked = { lockDate: '2026-04-30' }
const noNegatives = { allowNeg: false }
/**
 * Here delivery notes move the stock, so an invoice for 99 pens passes while a delivery of 25
 * doesn't.
 */
const onDelivery = { allowNeg: false, stockOn: 'delivery' as const }

// Each row changes the stored invoice “old” and names the refusal, or undefined where storing must
// succeed. The quantities sit at the edge of what there is: 3 boxes of 12 are 36 pens, 4 sets and
// a pen are 4 × 6 + 1 = 25, and a return of 20 is one more than the 19 left.
test.each<[string, Partial<Settings>, Partial<Doc>, string | undefined]>([
  ['no date', {}, { date: '' }, 'Enter the date'],
  ['a date in a closed period', locked, { date: '2026-04-30' }, 'Books are locked up to 30 Apr 2026. '],
  ['no customer', {}, { partyName: ' ' }, 'Add the customer name first'],
  ['no supplier', {}, { type: 'PB', partyName: '' }, 'Add the supplier name first'],
  ['no number', {}, { number: ' ' }, 'Give the document a number'],
  ['a number that is used', {}, { id: 'new', number: ' old ' }, 'Number old is already used. Change it.'],
  ['the number of another type', {}, { id: 'new', type: 'INV' }, undefined],
  // 19 are left, and the document itself holds 5.
  ['all pens there are', noNegatives, { lines: [pens(24)] }, undefined],
  ['one pen too many', noNegatives, { lines: [pens(25)] }, 'Not enough Pen in stock'],
  ['too many on several lines', noNegatives, { lines: [pens(12), pens(13)] }, 'Not enough Pen in stock'],
  ['too many in boxes', noNegatives, { lines: [pens(3, { uf: 12 })] }, 'Not enough Pen in stock'],
  ['too many in kits', noNegatives, { lines: [pens(4, { itemId: 'set' }), pens(1)] }, 'Not enough Pen in stock'],
  [
    'too many returned',
    noNegatives,
    { id: 'new', number: 'R', type: 'PR', lines: [pens(20)] },
    'Not enough Pen in stock',
  ],
  ['a sale at the counter', noNegatives, { id: 'new', number: 'P', pos: true, lines: [pens(99)] }, undefined],
  ['a draft', noNegatives, { lines: [pens(99)], draftOnly: true }, undefined],
  ['an invoice where deliveries move stock', onDelivery, { lines: [pens(99)] }, undefined],
  ['a delivery there', onDelivery, { type: 'DN', lines: [pens(25)] }, 'Not enough Pen in stock'],
])('%s: %j', (_, settings, change, refusal) => {
  const company = shop(settings, old)
  const store = () => storeDocument(company, { ...old, ...change })
  // The copy keeps the collections as they were before, so the comparison notices if a refused
  // document replaced one.
  const before = { ...company }
  if (!refusal) return expect(store).not.toThrow()
  expect(store).toThrow(refusal)
  expect(company).toEqual(before)
})

test('nothing leaves a closed period, and users reach back as far as they may', () => {
  const company = shop(locked, doc('old', 'TI', pens(1), { date: '2026-04-30' }))
  // The new date is open, but the stored one is in the closed period, and that is enough to
  // refuse.
  expect(() => storeDocument(company, doc('old', 'TI', pens(1)))).toThrow('Books are locked')
  const user = { id: 'u', name: 'Huda', role: 'Sales', pw: '', ...rolePreset('Sales'), cos: [], backDays: 2 }
  chooseMeta({ login: true, users: [user] })
  signInAs('u')
  // The days count from today because the user's limit does: with 2 days back, the third is
  // refused and the second is still allowed.
  const sale = (days: number) => makeDocument(company, 'TI', { date: addDays(today(), days), partyName: 'Amal' })
  expect(() => storeDocument(company, sale(-3))).toThrow('Your user can only enter')
  expect(storeDocument(company, sale(-2)).status).toBe('sent')
})

test('who paid in a closed period stays the same, and what it was worth', () => {
  // The document itself is dated in the open period. Only its payment is in the closed one, so the
  // refusals below come from the payment.
  const company = shop({ lockDate: '2026-04-30' }, doc('old', 'TI', pens(1), { cur: 'USD', rate: 3.6725 }))
  put(company, 'payments', { id: 'early', docId: 'old', date: '2026-04-30', amount: 4 })
  const change = (parts: Partial<Doc>) => () =>
    storeDocument(company, { ...(byId(company.docs, 'old') as Doc), ...parts })
  // Without the customer the money would belong to nobody. With a rate of 4, the 4 dollars would
  // have been worth 16 instead of 14.69.
  for (const parts of [{ partyId: '' }, { rate: 4 }]) expect(change(parts)).toThrow('Books are locked')
  expect(change({ notes: 'Thank you' })).not.toThrow()
})

test('a foreign document needs a rate, unless it was stored without one before', () => {
  // The stored document has no rate, which is why it may be saved again without one.
  const company = shop({}, { ...old, cur: 'USD' })
  expect(storeDocument(company, { ...old, cur: 'USD', notes: 'Thank you' }).notes).toBe('Thank you')
  const dollars = makeDocument(company, 'TI', { cur: 'USD', partyName: 'Amal' })
  expect(() => storeDocument(company, dollars)).toThrow('Enter the exchange rate for USD')
  // A new currency needs a rate of its own, even on a document that was stored without one.
  expect(() => storeDocument(company, { ...old, cur: 'EUR', rate: 0 })).toThrow('Enter the exchange rate for EUR')
})

test('prices and discounts of a sale are only changed by those who may', () => {
  // The agreed price of 7 and discount of 30% both lie outside what the user may give, as the item
  // costs 10 and his limit is 10%. They pass only as long as they come from an earlier document.
  const company = shop({}, doc('old', 'TI', pens(1, { price: 7, disc: 30 })))
  put(company, 'items', { id: 'pen', name: 'Pen', price: 10 })
  put(company, 'customers', { id: 'amal', name: 'Amal', disc: 5 })
  const user = { id: 'u', name: 'Huda', role: 'Sales', pw: '', ...rolePreset('Sales'), cos: [], maxDisc: '10' }
  chooseMeta({ login: true, users: [user] })
  signInAs('u')
  const copy = duplicate(company, byId(company.docs, 'old') as Doc)
  const fresh = makeDocument(company, 'TI', { partyId: 'amal', partyName: 'Amal' })
  addItems(company, fresh, new Map([['pen', 2]]))
  // A price that the program proposed stays his when the item gets another one meanwhile.
  put(company, 'items', { id: 'pen', name: 'Pen', price: 11 })
  // Lays the change over the lines the editor was given, and passes those as the state to compare
  // with. What was already there isn't counted as the user's doing.
  const store = (gave: Doc, line: Partial<DocLine>, more: Partial<Doc> = {}) => {
    const lines = gave.lines.map(known => ({ ...known, ...line }))
    doubtsAbout(company, { ...gave, ...more, lines }, gave)
  }
  const bill = doc('bill', 'PB', pens(1, { price: 2 }), { date: today() })
  expect(() => store(copy, { qty: 5 })).not.toThrow()
  // The line is entered into an empty document at 10, the price proposed before the item went up
  // to 11.
  expect(() => store(makeDocument(company, 'TI'), { ...fresh.lines[0] }, { partyName: 'Amal' })).not.toThrow()
  const filled = makeDocument(company, 'TI', { partyName: 'Amal' })
  fillFrom(company, filled, byId(company.docs, 'old') as Doc)
  expect(() => doubtsAbout(company, filled, makeDocument(company, 'TI'))).not.toThrow()
  expect(() => store(copy, { price: 6 })).toThrow('Your user cannot change prices')
  // The figure 7 stays, but in yen at 0.02 it is worth only 0.14, so this counts as another price.
  expect(() => store(copy, {}, { cur: 'JPY', rate: 0.02 })).toThrow('Your user cannot change prices')
  // A supplier's bill may have any price, but turning it into a sale would make its 2 a selling
  // price.
  expect(() => store(bill, {}, { type: 'TI' })).toThrow('Your user cannot change prices')
  expect(() => store(bill, { price: 1 })).not.toThrow()
  expect(() => store(copy, { disc: 31 })).toThrow('Your discount limit is 10%')
  expect(() => store(copy, {}, { discount: 4 })).toThrow('Your discount limit is 10%')
  // The discount of 25% is above the user's limit and still passes, because it comes with the
  // item.
  put(company, 'items', { id: 'offer', name: 'Offer', price: 10, disc: 25 })
  const offered = makeDocument(company, 'TI', { partyName: 'Amal' })
  addItems(company, offered, new Map([['offer', 2]]))
  expect(offered.lines[0]?.disc).toBe(25)
  expect(() => doubtsAbout(company, offered, makeDocument(company, 'TI'))).not.toThrow()
  // What the program makes by itself has the prices that were agreed.
  expect(storeDocument(company, { ...copy, lines: [pens(1, { price: 3 })] }).lines[0]?.price).toBe(3)
})

// The old invoice takes a visit of 50, a discount and negative shipping off ten pens. Its copies
// show that such reductions may be kept but not made to weigh more.
test('whoever may not sells nothing for less, whichever way the price comes down', () => {
  const lines = [pens(10, { price: 10, tax: 5 }), pens(-1, { price: 50, itemId: 'visit' })]
  const company = shop({}, doc('old', 'TI', pens(0), { discount: 5, shipping: -5, lines }))
  put(company, 'items', [
    { id: 'pen', name: 'Pen', price: 10, track: true },
    { id: 'visit', name: 'Visit', price: 50 },
  ])
  fxAdd(company, { cur: 'USD', date, rate: 3.67 })
  // Signs in a user with exactly these rights, where 0 forbids and 1 allows. A later call replaces
  // the user, so the expectations between two calls share the same rights.
  const user = (rights: User['rights']) => {
    chooseMeta({ login: true, users: [{ ...newUser('Sales'), id: 'u', rights }] })
    signInAs('u')
  }
  /** Writes a new invoice over ten pens and a visit, and changes it. */
  const sell = (change: (doc: Doc) => unknown, cur = 'AED') => {
    // The document is cloned before it is changed, because the doubts need the untouched one to
    // compare with.
    const gave = makeDocument(company, 'TI', { partyName: 'Amal', cur })
    const written = structuredClone(gave)
    addItems(
      company,
      written,
      new Map([
        ['pen', 10],
        ['visit', 1],
      ]),
    )
    change(written)
    return () => doubtsAbout(company, written, gave)
  }
  // The prices are worked out again after the rate is set, as they would otherwise still be those
  // of the old rate.
  const rated = (rate: number) => (doc: Doc) => {
    doc.rate = rate
    priceByRate(company, doc)
  }
  const first =
    (change: Partial<DocLine>) =>
    ({ lines }: Doc) =>
      Object.assign(lines[0] as DocLine, change)
  const second =
    (change: Partial<DocLine>) =>
    ({ lines }: Doc) =>
      Object.assign(lines[1] as DocLine, change)
  const refund = { desc: 'Thank you', qty: -1, price: 50 }
  const [price, discount] = ['Your user cannot change prices', 'Your user cannot give discounts']

  user({ price: 0, discount: 0 })
  // At 367 a dollar would seem worth a hundred times the 3.67 of the table, and prices in dollars
  // would shrink accordingly.
  expect(sell(rated(367), 'USD')).toThrow(`${price} – 1 USD is worth 3.67 AED`)
  // The same figure with tax included leaves less for the goods, so it counts as a lower price.
  expect(sell(doc => Object.assign(doc, { taxInc: true }))).toThrow(`${price} – they don’t include VAT`)
  expect(sell(first({ mode: 'weight', weight: 0.1 }))).toThrow(price)
  // A visit with a negative quantity takes 50 off the pens, which is a discount by another name.
  expect(sell(second({ qty: -1 }))).toThrow(discount)
  expect(sell(doc => Object.assign(doc, { shipping: -1 }))).toThrow(discount)
  // What an Admin took off a large invoice isn't taken off a small one.
  const copy = (change: (doc: Doc) => unknown) => {
    const gave = duplicate(company, byId(company.docs, 'old') as Doc)
    const written = structuredClone(gave)
    change(written)
    return () => doubtsAbout(company, written, gave)
  }
  // The reductions stay the same while the pens fall from 100 to 70, so they take a larger share.
  expect(copy(first({ qty: 7 }))).toThrow(discount)
  expect(copy(second({ qty: -2 }))).toThrow(discount)

  // These pass: a rate about 6% above the table's, a size of 2 by 3 that raises the amount, a pen
  // taken back at its own price, and a copy with more pens than before.
  for (const fine of [
    sell(rated(3.9), 'USD'),
    sell(first({ mode: 'dim', l: 2, w: 3 })),
    sell(first({ qty: -1 })),
    copy(first({ qty: 11 })),
  ])
    expect(fine).not.toThrow()
  user({ price: 1, discount: 0 })
  // The right to change prices doesn't cover a line that gives 50 back, while the odd rate below
  // needs nothing more than that right.
  expect(sell(({ lines }) => lines.push(refund))).toThrow(discount)
  expect(sell(rated(367), 'USD')).not.toThrow()
})

test('the user is asked before somebody owes more than he may', () => {
  // The 900 he owes and 11 pens at 10 make 1,010. Ten pens end at exactly 1,000, which is still
  // within the limit.
  const asked = 'Amal would be over the credit limit (AED 1,010.00 of AED 1,000.00).'
  const sale = doc('new', 'TI', pens(11))
  const company = shop({})
  const doubts = (change: Partial<Doc>) => doubtsAbout(company, { ...sale, ...change })
  expect(doubts({})).toEqual([asked])
  expect(doubts({ lines: [pens(10)] })).toEqual([])
  // Five pens are 50 dollars, and at 2.2 that is 110 again. The limit is checked in the company's
  // currency, with a rate given as text.
  expect(doubts({ lines: [pens(5)], cur: 'USD', rate: '2.2' })).toEqual([asked])
  for (const type of ['QT', 'CN', 'PB']) expect(doubts({ type })).toEqual([])
  // Whoever stores it all the same may correct it later, but not raise it.
  storeDocument(company, sale)
  // The stored sale is already part of what he owes, so saving it with a note adds nothing,
  // whereas a twelfth pen does.
  expect(doubts({ notes: 'Thank you' })).toEqual([])
  expect(doubts({ lines: [pens(12)] })).toHaveLength(1)
  // Cancelling brings him back to 900, so the same sale would take him over the limit once more.
  storeDocument(company, { ...sale, status: 'cancelled' })
  expect(doubts({})).toEqual([asked])
})

test('a paid document keeps what its payments mean, and is cancelled only with somebody who gets the money', () => {
  const foreign = doc('old', 'TI', pens(1), { cur: 'USD', rate: 3.6725 })
  // The first document belongs to Amal's account and the second to nobody's, which decides what
  // can become of the money when it is cancelled.
  const company = shop({}, foreign, doc('cash', 'TI', pens(1), { partyId: '' }))
  for (const docId of ['old', 'cash']) put(company, 'payments', { id: docId, docId, date, amount: 4 })
  const change = (id: string, parts: Partial<Doc>) => () =>
    storeDocument(company, { ...(byId(company.docs, id) as Doc), ...parts })
  // The payment of 4 is in dollars and would turn into 4 dirhams.
  expect(change('old', { cur: 'AED' })).toThrow('This document has payments')
  expect(change('old', { type: 'CN' })).toThrow('This document has payments')
  // An invoice of either type is paid in the same direction, so this change of type is allowed. A
  // credit note isn't.
  expect(change('old', { type: 'INV' })).not.toThrow()
  // There is no account on which the 4 could stay as an advance.
  expect(change('cash', { status: 'cancelled' })).toThrow('refund them before you cancel it')
})

test('the user is told what is missing in stock, and whose money is left of a cancelled document', () => {
  const company = shop({}, old)
  put(company, 'payments', { id: 'p', docId: 'old', date, amount: 40 })
  const news = (change: Partial<Doc>) => {
    // The state has to be taken before storing, because the news is the difference between it and
    // what was stored.
    const before = beforeSaving(company, old)
    const stored = storeDocument(company, { ...old, ...change })
    return docNews.flatMap(tell => tell(company, stored, before)?.text ?? [])
  }
  // There are 24 pens and 25 are sold. Nothing forbids negative stock here, so the document is
  // saved and the user is only told.
  expect(news({ lines: [pens(25)] })).toEqual(['Tax Invoice old saved', 'Heads up: Pen now below zero in stock'])
  const advance = (what: string, amount: number) => `old ${what} – ${amount}.00 paid on it is now Amal's advance`
  // One pen costs 10, so 30 of the 40 paid are left over.
  expect(news({ lines: [pens(1)] })).toEqual(['Tax Invoice old saved', advance('changed', 30)])
  // Those 30 are an advance already. Cancelling frees just the 10 that still paid for the
  // document, and saving it again below frees nothing more.
  expect(news({ status: 'cancelled' })).toEqual(['Tax Invoice old saved', advance('cancelled', 10)])
  expect(news({ status: 'cancelled', notes: 'Sorry' })).toEqual(['Tax Invoice old saved'])
})

test('a document is stored without empty lines, as sent, and marks what it came from', () => {
  const offer = doc('offer', 'QT', pens(30))
  const company = shop({}, offer)
  const invoice = convert(company, offer, 'TI')
  // The first line has neither a description nor a price and is dropped. The second has no price
  // either, but its text is worth keeping.
  invoice.lines.push({ qty: 1, price: '0' }, { qty: 1, spec: 'Deliver by noon' })
  const stored = storeDocument(company, invoice)
  expect(stored).toMatchObject({ status: 'sent', lines: [{ itemId: 'pen' }, { spec: 'Deliver by noon' }] })
  expect(byId(company.docs, 'offer')?.status).toBe('converted')
  // An offer is used up by its invoice, but an invoice keeps its status when a delivery note is
  // made from it.
  storeDocument(company, convert(company, stored, 'DN'))
  expect(byId(company.docs, stored.id)?.status).toBe('sent')

  // A draft keeps its blank line, so there is still one to fill in later.
  const draft = storeDocument(company, { ...makeDocument(company, 'TI'), partyName: 'Badr', draftOnly: true })
  expect(draft).toMatchObject({ status: 'draft', draftOnly: true, lines: [{ itemId: '', qty: 1 }] })
  expect(storeDocument(company, { ...stored, status: 'lost' }).status).toBe('lost')
})

test('many documents in one run, for this year and the last one', () => {
  // The series stands in 2025 while TI-2026-0002 is already taken. The dates jump between the
  // years, so each change has to find the right count again: 2026 skips from 0001 to 0003, and
  // 2025 goes on with 0002.
  const yearly: NumberingSeries = { ...newSeries('TI'), reset: 'yearly', period: '2025', next: 8 }
  const company = shop({ numbering: { TI: yearly } }, doc('x', 'TI', pens(1), { number: 'TI-2026-0002' }))
  const dates = ['2026-01-01', '2025-12-31', '2026-01-31', '2026-02-01', '2025-11-30']
  const numbers = dates.map(
    date => storeDocument(company, makeDocument(company, 'TI', { date, partyName: 'Amal' })).number,
  )
  expect(numbers).toEqual(['TI-2026-0001', 'TI-2025-0001', 'TI-2026-0003', 'TI-2026-0004', 'TI-2025-0002'])
})

test('where something that follows fails, nothing was stored', () => {
  const company = shop({})
  const before = { ...company }
  const fail = () => {
    throw new Error('No paper')
  }
  // The failing step runs as part of storing, so its error has to undo the document as well. It is
  // taken out again afterwards, since the list is shared by the whole module.
  docStored.push(fail)
  expect(() => storeDocument(company, makeDocument(company, 'TI', { partyName: 'Amal' }))).toThrow('No paper')
  docStored.pop()
  expect(company).toEqual(before)
})

test('documents of older versions are edited like any other', () => {
  // One document has no lines at all, the other has its figures as text. Loading gives the first a
  // line, and the 5 counts as a number in the stock.
  const bare = { id: 'a', type: 'TI', number: 'A-1', date, partyName: 'Amal' }
  const typed = { ...bare, id: 'b', number: 'B-1', lines: [{ itemId: 'pen', qty: '5', price: '2.5' }] }
  const company = {
    settings: { allowNeg: false },
    items: [{ id: 'pen', name: 'Pen', track: true }],
    docs: [bare, typed],
  }
  const store = storeWith(company as unknown as Company)
  normalize(store)
  const loaded = Object.values(store.cos)[0] as Company
  // Saving the second one passes although negative stock is forbidden, because its 5 pens were
  // already taken and no more are.
  for (const stored of loaded.docs) expect(storeDocument(loaded, stored).lines).toHaveLength(1)
  expect(stockQty(loaded, 'pen')).toBe(-5)
})

// Three states are compared: what the editor was given, what is stored now and what is about to be
// saved.
test('whoever began before somebody else saved is asked before he writes over that', () => {
  const gave = doc('TI-1', 'TI', pens(1), { notes: 'old' })
  const company = shop({}, gave)
  put(company, 'docs', { ...gave, notes: 'theirs', terms: 'theirs' })
  const stored = byId(company.docs, 'TI-1') as Doc
  // The other user's notes and terms are kept and only the lines are new, so nothing of his would
  // be lost.
  expect(doubtsAbout(company, { ...stored, lines: [pens(2)] }, gave)).toEqual([])
  const question = 'Somebody else has changed this meanwhile: Notes. Yours would take its place.'
  // Only the notes are named, because the terms are still those that the other user stored.
  expect(doubtsAbout(company, { ...stored, notes: 'mine' }, gave)).toEqual([question])
})
