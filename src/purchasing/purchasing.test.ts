/*
 * Takes purchasing through its whole course against a company in memory: requisition, quotation,
 * order, goods received, bill, landed cost and blanket order. The helpers at the top build the
 * usual documents, so that a test states just what matters to it. Every test starts with a fresh
 * company in a fresh store, while the modules are installed once for all. Many tests run as one
 * long story in which each step relies on what the earlier ones stored, so their order can't be
 * changed freely.
 */
import { beforeEach, expect, test } from 'vitest'
import * as holding from '../approvals/holding'
import '../approvals/requests'
import { ledgerBal } from '../books/balances'
import { signInAs } from '../core/access/access'
import { newUser } from '../core/access/users'
import { type Company, newCompany } from '../core/company'
import { byId, choose, put } from '../core/records/records'
import { avgCost, stockSummary } from '../core/stock/costing'
import { chooseMeta, openStore, storeWith } from '../core/store'
import type { Doc } from '../core/trade/documents'
import type { Expense } from '../core/trade/expenses'
import { addDays, today } from '../core/values/dates'
import { binDocument, restoreDocument } from '../documents/changes/binning'
import { convert, duplicate } from '../documents/changes/copying'
import { makeDocument } from '../documents/making'
import { opsDoc } from '../documents/once'
import { partySnap } from '../documents/parties'
import { doubtsAbout, storeDocument } from '../documents/storing'
import { deleteExpense, newExpense, storeExpense } from '../finance/expenses/expenses'
import * as blankets from './blanket'
import { blanketOpen, callOff } from './blanket'
import * as buying from './buying'
import * as landing from './landing'
import { landable, landDel, landSave } from './landing'
import * as matching from './matching'
import { billMatchIssues, matchRows } from './matching'
import { rfqAward, rfqBest, rfqFromReq, rfqQuote, rfqSave } from './quotations'
import { grnSave, waitingOrders } from './receipts'
import { newReq, reqDecide, reqSave, reqToPO } from './requisitions'

// Installing stays outside beforeEach: matching, for one, pushes a check and a finisher onto
// shared arrays, and would add them again for every test.
for (const module of [holding, buying, matching, landing, blankets]) module.install()

const day = today()
const [helmet, gloves] = [
  { id: 'it1', name: 'Helmet', unit: 'pcs', track: true, cost: 10, uoms: [{ u: 'carton', f: 12 }] },
  { id: 'it2', name: 'Gloves', unit: 'pair', track: true, cost: 2 },
]
/**
 * Alfa, su0, is the one supplier with payment terms of its own, 45 days; the others have 0.
 */
const suppliers = ['Alfa', 'Beta', 'Gama'].map((name, at) => ({ id: `su${at}`, name, terms: at ? 0 : 45 }))

let company: Company
beforeEach(() => {
  company = newCompany({ items: [helmet, gloves], suppliers, settings: { taxRate: 5, dueDays: 30 } })
  openStore(storeWith(company))
})

const wanted = (desc: string, qty: number, price = 0, itemId = '') => ({ itemId, desc, qty, price })
const asked = (...lines: ReturnType<typeof wanted>[]) => reqSave(company, { ...newReq(), lines })
/**
 * Gives the id and not the requisition, because what reqSave returned was still pending at that
 * time.
 */
const approved = (...lines: ReturnType<typeof wanted>[]) => {
  const { id } = asked(...lines)
  reqDecide(company, id, true)
  return id
}
const quoted = (rfqId: string, supplier: number, prices: number[], validTill = '') =>
  rfqQuote(company, rfqId, { supplierId: `su${supplier}`, prices, validTill, leadDays: 0, note: '' })
/**
 * Orders go to Alfa unless the content names another party, as it is spread last.
 */
const order = (content: Partial<Doc>) =>
  storeDocument(company, makeDocument(company, 'PO', { ...partySnap(day, suppliers[0] as never), ...content }))
/**
 * The order is looked up by its id, so the bill is made from what is stored now, even where a test
 * holds an older object. The bill isn't stored yet: change can still alter it, and the caller
 * decides whether to save it or just ask about it.
 */
const bill = (from: Doc, change: (bill: Doc) => void = () => {}) => {
  const made = convert(company, byId(company.docs, from.id) as Doc, 'PB')
  change(made)
  return made
}
/**
 * The line is its position in the order, and the quantity is in that line's unit: cartons where
 * cartons were ordered.
 */
const receive = (poId: string, line: number, qty: number, more = false) =>
  grnSave(company, { poId, date: day, dn: '', more, lines: [{ line, qty }] })

test('a requisition is decided once and ordered once', () => {
  // One line names nothing and the other wants a quantity of 0, so no usable line is left.
  expect(() => asked(wanted('', 4), wanted('Tape', 0))).toThrow('at least one line')
  // Tape has no estimate and adds nothing, so the total is 3 × 10 = 30. Its name loses the spaces
  // around it, and the helmet gets its name from the item.
  const req = asked(wanted(' Tape ', 4), wanted('', 3, 10, 'it1'))
  // An item for which nobody estimates anything costs what it did.
  expect(asked(wanted('', 3, 0, 'it1'), wanted('Tape', 1)).lines).toMatchObject([{ price: 10 }, { price: 0 }])
  expect(req).toMatchObject({ total: 30, status: 'pending', lines: [{ desc: 'Tape' }, { desc: 'Helmet' }] })
  expect(() => reqToPO(company, req.id, 'su0')).toThrow('Approve the requisition first')
  // A reason made of spaces counts as none. The requisition stays pending, which the steps below
  // need.
  expect(() => reqDecide(company, req.id, false, '  ')).toThrow('Write the reason')
  // What somebody typed into a copy doesn't decide anything.
  expect(reqSave(company, { ...req, dept: 'Site 4', status: 'approved', number: 'X' })).toMatchObject({
    number: req.number,
    status: 'pending',
    dept: 'Site 4',
  })
  reqDecide(company, req.id, true)
  expect(() => reqSave(company, req)).toThrow('This requisition is already approved')
  const made = reqToPO(company, req.id, 'su0')
  expect(made).toMatchObject({ type: 'PO', due: req.needBy, partyName: 'Alfa', reqId: req.id, status: 'sent' })
  expect(made.lines).toMatchObject([
    { qty: 4, tax: 5 },
    { itemId: 'it1', unit: 'pcs', price: 10 },
  ])
  // Another supplier makes no difference: the requisition itself is used up.
  expect(() => reqToPO(company, req.id, 'su1')).toThrow('already made')
})

test('whoever may only look changes nothing', () => {
  // All that the changes below need is made before the viewer signs in, since the same calls would
  // be refused afterwards.
  const id = approved(wanted('Tape', 4))
  const rfq = rfqFromReq(company, id)
  const made = order({ lines: [{ itemId: 'it1', desc: 'Helmet', qty: 5, price: 9 }] })
  const bought = buy({ itemId: 'it1', desc: 'Helmet', qty: 5, price: 9 })
  chooseMeta({ login: true, users: [{ ...newUser('Viewer'), id: 'u1' }] })
  signInAs('u1')
  const changes = [
    () => asked(wanted('Tape', 4)),
    () => reqToPO(company, id, 'su0'),
    () => quoted(rfq.id, 0, [1]),
    () => rfqAward(company, rfq.id, 'su0'),
    () => receive(made.id, 0, 1),
    () => land(bought.id, 5),
  ]
  for (const change of changes) expect(change).toThrow('You can only view Purchases')
  expect(() => reqDecide(company, id, true)).toThrow('Only an Admin')
  // beforeEach opens a new store but signs nobody out, so the test does that itself.
  signInAs('')
})

test('numbers never come back, whatever is deleted', () => {
  const [first, second] = [asked(wanted('A', 1)), asked(wanted('B', 1))]
  // Puts a number 0003 in place without reqSave, which has given out two so far. The next one has
  // to be 0004, as 0003 would then exist twice.
  put(company, 'purchReqs', { ...first, id: 'other', number: second.number.replace('0002', '0003') })
  expect(asked(wanted('C', 1)).number).toBe(`REQ-${day.slice(0, 4)}-0004`)
})

test('one event makes one document, due as its party agreed', () => {
  const make = (partyId: string, key: string) =>
    opsDoc(company, 'PO', key, { partyId, date: '2027-01-01', lines: [{ desc: 'Rope', qty: 1, price: 3 }] })
  // The company's choice must not reach this order: its price of 3 stays a price without tax.
  choose(company, { taxInclusive: true })
  expect(make('su0', 'x1')).toMatchObject({ id: 'ops_x1', due: '2027-02-15', taxInc: false })
  const { numbering } = company.settings
  // The same key again makes nothing, and it doesn't use up a number either: numbering is still
  // the very same value.
  expect(make('su0', 'x1')).toBeUndefined()
  expect(company.settings.numbering).toBe(numbering)
  // Terms of 0 don't make it due on the day itself: the order is due 15 days after its date.
  expect(make('su1', 'x2')).toMatchObject({ due: '2027-01-16' })
})

test('an order that the program makes is approved like any other', () => {
  const rule = { id: 'r', name: 'Orders', kind: 'purch', min: 0, disc: 0, esc: 0, exemptAdmin: false, on: true }
  choose(company, { apprRules: [{ ...rule, steps: [{ who: ['admin'], mode: 'any' }] }] })
  // The order comes from reqToPO and not from somebody filling in a form, and still it waits for
  // approval.
  expect(reqToPO(company, approved(wanted('Crane', 1, 9)), 'su0').appr).toBe('pending')
})

test('the lowest complete quote gets the order, or somebody says why not', () => {
  const req = approved(wanted('Helmet', 10, 0, 'it1'), wanted('Tape', 5))
  const rfq = rfqFromReq(company, req)
  // As long as nobody has quoted, title and lines may change, while the number and the link to the
  // requisition stay.
  const { lines } = rfqSave(company, {
    id: rfq.id,
    title: 'Site 4',
    lines: [wanted('Helmet', 10, 0, 'it1'), wanted('Tape', 5)],
  })
  expect(byId(company.rfqs, rfq.id)).toMatchObject({ number: rfq.number, title: 'Site 4', reqId: req, lines })
  const best = () => rfqBest(company, byId(company.rfqs, rfq.id) as never)
  expect(() => quoted(rfq.id, 0, [0, 0])).toThrow('at least one price')
  quoted(rfq.id, 0, [8, 0])
  // Alfa gave no price for the tape. A quote with a gap is never the best, even when it is the
  // only one.
  expect(best()).toBeUndefined()
  expect(() => rfqSave(company, { id: rfq.id, title: '', lines: [] })).toThrow('A supplier has already quoted')
  quoted(rfq.id, 1, [9, 2])
  quoted(rfq.id, 2, [10, 0])
  // A second quote of the same supplier replaces the first. At 10 × 9 + 5 × 2 = 100 it equals
  // Beta's, but it ran out yesterday, so Beta stays the best.
  quoted(rfq.id, 2, [9, 2], addDays(day, -1))
  expect(best()).toBe('su1')
  expect(byId(company.rfqs, rfq.id)?.quotes.map(({ supplierId }) => supplierId)).toEqual(['su0', 'su1', 'su2'])
  // A reason doesn't help here: an expired quote can't be awarded at all.
  expect(() => rfqAward(company, rfq.id, 'su2', 'Faster')).toThrow('expired')
  expect(() => rfqAward(company, rfq.id, 'su0')).toThrow('write why')
  const made = rfqAward(company, rfq.id, 'su0', 'Tape is here')
  // Just the helmets are ordered, as the tape had no price in this quote. The requisition counts
  // as ordered all the same.
  expect(made.lines).toMatchObject([{ itemId: 'it1', qty: 10, price: 8 }])
  expect(byId(company.purchReqs, req)).toMatchObject({ status: 'ordered', poId: made.id })
  expect(() => rfqAward(company, rfq.id, 'su1')).toThrow('already awarded')
})

test('cartons and pieces are the same goods', () => {
  const made = order({ lines: [{ itemId: 'it1', desc: 'Helmet', unit: 'carton', uf: 12, qty: 3, price: 120 }] })
  // A function, because rows are worked out from the documents and have to be asked for again
  // after each step.
  const row = () => matchRows(company, day, day)[0]
  expect(row()).toMatchObject({ ord: 3, st: 'Open' })
  receive(made.id, 0, 1.6667)
  // Of 3 cartons 1.6667 have come, so 1.3333 are open and 1.4 is too much. The next line brings
  // exactly that rest, and the order waits for nothing more.
  expect(() => receive(made.id, 0, 1.4)).toThrow('more than the 1.333 still on order')
  receive(made.id, 0, 1.3333)
  expect(waitingOrders(company)).toEqual([])
  // 36 pieces are the 3 cartons of the order, at 12 to a carton.
  const inPieces = (price: number) => (bill: Doc) => {
    bill.lines = [{ itemId: 'it1', desc: 'Helmet', unit: 'pcs', qty: 36, price }]
  }
  // 10.10 a piece is 121.20 a carton, just the 120 of the order plus the 1 percent allowed. 10.20
  // makes 122.40 and lies above.
  expect(billMatchIssues(company, bill(made, inPieces(10.1)))).toEqual([])
  expect(billMatchIssues(company, bill(made, inPieces(10.2)))).toEqual([
    'Helmet: price 122.40 is above the order price 120.00',
  ])
  storeDocument(company, bill(made, inPieces(10.1)))
  // Billed in pieces, shown in cartons: (121.20 − 120) × 3 = 3.60 paid more than ordered. That is
  // within the tolerance, so the line still counts as matched.
  expect(row()).toMatchObject({ rec: 3, bil: 3, st: 'Matched', ppv: 3.6 })
})

test('each bill is checked together with those before it, and its note goes when the problem does', () => {
  // Off by default; without it no bill is doubted and none gets a note.
  choose(company, { threeWay: true })
  const lines = [5, 6].map(price => ({ itemId: 'it1', desc: 'Helmet', qty: 5, price }))
  const made = order({ lines })
  receive(made.id, 0, 5)
  receive(made.id, 1, 3)
  // Without its second line the bill asks for 5 helmets of which 5 came, so there is nothing to
  // note.
  const first = storeDocument(
    company,
    bill(made, ({ lines }) => lines.pop()),
  )
  expect(first.matchNote).toBeUndefined()
  // The second line has a price of its own: it isn't compared with the first.
  const second = bill(made)
  const issue = 'Helmet: billing 5 but only 3 received (goods received notes)'
  // Asking stores nothing. The bill below is saved in spite of the doubt, which leaves the note on
  // it and an entry in the audit log.
  expect(doubtsAbout(company, second)).toMatchObject([{ details: [issue] }])
  const stored = storeDocument(company, second)
  expect(stored.matchNote).toBe(issue)
  expect(company.audit.map(({ action }) => action)).toContain('Bill saved with matching problems')
  // A stored bill isn't counted among the others when it is checked again. Otherwise its 5 would
  // be taken twice and the note would speak of 10.
  expect(storeDocument(company, stored).matchNote).toBe(issue)
  receive(made.id, 1, 2)
  // Now 3 + 2 = 5 have come for the 5 billed, so saving the same bill once more removes its note.
  expect(storeDocument(company, stored).matchNote).toBeUndefined()
})

test('each line of a bill is compared with the order, and what came counts where it was entered', () => {
  const helmets = (qty: number, price: number) => ({ itemId: 'it1', desc: 'Helmet', qty, price })
  const made = order({ lines: [helmets(5, 10), helmets(5, 10)] })
  receive(made.id, 1, 5)
  // Both lines hold the same goods, yet the 5 don't fill up the first: they stay on the line they
  // were received for.
  expect(matchRows(company, day, day).map(({ rec }) => rec)).toEqual([0, 5])
  receive(made.id, 0, 5)
  const at = (...prices: number[]) => bill(made, doc => Object.assign(doc, { lines: prices.map(p => helmets(5, p)) }))
  // Together the two lines cost what was ordered, 10 on average. Each price is looked at by
  // itself, so the low one doesn't make up for the high one.
  expect(billMatchIssues(company, at(8, 12))).toEqual(['Helmet: price 12.00 is above the order price 10.00'])
  expect(billMatchIssues(company, at(10, 10))).toEqual([])
  // Where the line holds other goods by now, they count on the one that has them.
  put(company, 'docs', { ...made, lines: [{ itemId: 'it2', desc: 'Gloves', qty: 5, price: 1 }, helmets(10, 10)] })
  // The 5 helmets received on the first line join the 5 of the second, and the gloves that stand
  // there now get none of them.
  expect(matchRows(company, day, day).map(({ rec }) => rec)).toEqual([0, 10])
})

const inStock = () => stockSummary(company).reduce((sum, { value }) => sum + value, 0)
const buy = (...lines: Doc['lines']) =>
  storeDocument(company, makeDocument(company, 'PB', { ...partySnap(day, suppliers[0] as never), lines }))
const land = (billId: string, amount: number, basis: 'value' | 'qty' = 'value') =>
  landSave(company, { billId, amount, basis, ledger: 'X:Freight', note: '' })

test('landed cost follows its goods, and stays an expense where none are left', () => {
  choose(company, { expCats: ['Freight'], allowNeg: true })
  const goods = [
    { itemId: 'it1', desc: 'Helmet', qty: 2, price: 30 },
    { desc: 'Service', qty: 1, price: 500 },
    { itemId: 'it2', desc: 'Gloves', qty: 6, price: 10 },
  ]
  const bought = buy(...goods)
  // By quantity, 2 helmets and 6 gloves share 80 as 20 and 60. The service isn't stock and takes
  // no part.
  expect(land(bought.id, 80, 'qty').alloc.map(({ amt }) => amt)).toEqual([20, 60])
  const other = land(bought.id, 0.01)
  // By value both goods are worth 60, but one cent can't be halved. The first takes it whole, so
  // that the shares still add up to the amount.
  expect(other.alloc.map(({ amt }) => amt)).toEqual([0.01, 0])
  landDel(company, other.id)
  // Whatever the landed cost takes out of the expense has to lie in the stock, so the ledger must
  // agree with the value of the goods after each change.
  const check = (freight: number) => {
    expect(ledgerBal(company, 'X:Freight')).toBeCloseTo(freight)
    expect(ledgerBal(company, 'STOCK')).toBeCloseTo(inStock())
  }
  check(-80)
  // Two helmets for 60 and a share of 20 make 80, or 40 each.
  expect(avgCost(company, 'it1')).toBe(40)
  // Somebody corrects the bill: all of it lies on the gloves now.
  storeDocument(company, { ...bought, lines: goods.slice(1) })
  check(-80)
  expect(avgCost(company, 'it2')).toBeCloseTo(10 + 80 / 6)
  // Goods shipped straight to a customer never enter the stock, so there is nothing to carry the
  // 80 and it is an expense again.
  storeDocument(company, { ...bought, lines: goods.slice(1), dropShip: true })
  check(0)
  expect(() => land(bought.id, 5)).toThrow('This bill has no stock items')
  expect(landable(company)).toEqual([])
  storeDocument(company, { ...bought, status: 'cancelled' })
  check(0)
  storeDocument(company, bought)
  check(-80)
  // More gloves were sold than came.
  const sold = { partyName: 'Shop', lines: [{ itemId: 'it2', desc: 'Gloves', qty: 20, price: 20 }] }
  // Twenty gloves leave the day before the six arrive, so none of those six remain in stock. Their
  // share of 60 goes back to the expense and only the helmets' 20 stays in the goods.
  storeDocument(company, makeDocument(company, 'TI', { ...sold, date: addDays(day, -1) }))
  check(-20)
})

test('an expense stays while goods carry its amount', () => {
  choose(company, { expCats: ['Freight'] })
  const [freight, more] = ['f1', 'f2'].map(number => {
    const lines = [{ desc: 'Truck', price: 80 }]
    storeExpense(company, { ...newExpense(company), id: number, number, category: 'Freight', lines })
    return number
  }) as [string, string]
  const bought = buy({ itemId: 'it1', desc: 'Helmet', qty: 2, price: 30 })
  const { id } = land(bought.id, 80)
  // The two expenses make 160 and the goods carry 80, so one of them may go. After that the other
  // is needed in full.
  deleteExpense(company, more)
  expect(() => deleteExpense(company, freight)).toThrow(`part of what the goods on ${bought.number} cost`)
  expect(ledgerBal(company, 'X:Freight')).toBe(0)
  const stored = byId(company.expenses, freight) as Expense
  // Either change would leave less than 80 under Freight: nothing at all in another category, or
  // 79.
  for (const change of [{ category: 'Rent' }, { lines: [{ price: 79 }] }])
    expect(() => storeExpense(company, { ...stored, ...change })).toThrow('Remove their landed cost first')
  // More than the goods carry is fine, and so is going back to exactly 80.
  storeExpense(company, { ...stored, lines: [{ price: 90 }] })
  storeExpense(company, stored)
  // Neither a cancelled bill nor a deleted one needs it now, but both can come back.
  storeDocument(company, { ...bought, status: 'cancelled' })
  expect(() => deleteExpense(company, freight)).toThrow('Remove their landed cost first')
  binDocument(company, bought.id)
  expect(() => deleteExpense(company, freight)).toThrow('Remove their landed cost first')
  restoreDocument(company, bought.id)
  storeDocument(company, bought)
  expect(ledgerBal(company, 'X:Freight')).toBe(0)
  // The landed cost has to go first; only then does nothing hold the expense. The stock falls back
  // to what the bill alone says.
  landDel(company, id)
  deleteExpense(company, freight)
  expect([ledgerBal(company, 'X:Freight'), ledgerBal(company, 'STOCK')]).toEqual([0, inStock()])
})

test('a blanket order is called off piece by piece, and no copy is one', () => {
  const lines = [{ itemId: 'it1', desc: 'Helmet', qty: 100, price: 9 }]
  const blanket = order({ lines, blanket: true } as Partial<Doc>)
  const left = () => blanketOpen(company, blanket)[0]?.left
  // The key is the position of the line on the blanket order. A call-off counts once it is stored.
  storeDocument(company, callOff(company, blanket, { 0: 30 }))
  const second = storeDocument(company, callOff(company, blanket, { 0: 50 }))
  expect(second).toMatchObject({ from: blanket.id, partyName: 'Alfa', lines: [{ qty: 50, price: 9 }] })
  expect(left()).toBe(20)
  // After 30 and 50 of 100 there are 20 left, so 25 is refused.
  expect(() => callOff(company, blanket, { 0: 25 })).toThrow('More than is still open on Helmet')
  expect(() => callOff(company, blanket, {})).toThrow('Nothing to call off')
  storeDocument(company, { ...second, status: 'cancelled' })
  // The cancelled 50 are open again: 100 − 30 = 70.
  expect(left()).toBe(70)
  expect(duplicate(company, blanket).blanket).toBeUndefined()
  // Goods come for the call-offs.
  expect(waitingOrders(company)).toHaveLength(1)
})
