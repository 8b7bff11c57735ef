/*
 * Exercises the counter from cart to closed shift and checks that documents, stock, ledgers, gift
 * cards, points and the drawer still agree. Before each test `begin` makes a new company, opens
 * the store on it, signs in and opens a shift with 100. `sell` builds a sale and completes it, and
 * `giftCard` sells a card. Both work on the shared `company`, so the order of steps within a test
 * matters and nothing carries over to the next one. Most sums are small enough to check by hand,
 * and the comments trace them.
 */
import { beforeEach, expect, test } from 'vitest'
import { accBalance, bankLines, ledgerBal } from '../books/balances'
import { storeVoucher } from '../books/vouchers'
import { signInAs } from '../core/access/access'
import { newUser, type User } from '../core/access/users'
import { type Company, newCompany } from '../core/company'
import { binRecord } from '../core/kinds/recordbin'
import type { Voucher } from '../core/money/ledgers'
import { runEach } from '../core/records/lists'
import { allBy, byId, choose, put } from '../core/records/records'
import type { Settings } from '../core/settings/settings'
import { scannedInto } from '../core/stock/codes'
import { stockQty } from '../core/stock/stock'
import { chooseMeta, openStore, storeWith } from '../core/store'
import { docTotals } from '../core/trade/documents'
import { docStatus } from '../core/trade/payments'
import { addDays, today } from '../core/values/dates'
import { binDocument, restoreDocument } from '../documents/changes/binning'
import { makeDocument } from '../documents/making'
import { storeDocument } from '../documents/storing'
import { changeMoney, deletePayment, moneyMoved, newEntry } from '../finance/payments/payments'
import { refund } from '../finance/payments/refunds'
import { addToCart, newSale, type PosSale, posTotals } from './cart'
import * as giftCards from './giftcards'
import { type GiftSale, gcBal, gcFind, gcSell } from './giftcards'
import * as points from './points'
import { loyBal, loyEarned } from './points'
import { completeSale, type Tender } from './selling'
import { closeShift, install as installShifts, openShift, type PosShift, posShift, shiftSums } from './shifts'
import { payWithCards, prepaid } from './spending'

// Runs once, ahead of every test. The gift card part names the ledger behind GIFT payments and
// adds the check on corrected payments; without it the refusals of corrections below would not
// come.
runEach([giftCards.install, points.install, installShifts])

/**
 * The helpers read this variable when they are called, so a test that calls `begin` again works on
 * the new company from then on.
 */
let company: Company

/**
 * Settings are merged at the top level only: a `loyalty` or `pos` given here replaces the whole
 * group. Callers therefore spread the existing group and change single fields.
 */
const begin = (settings: Partial<Settings> = {}) => {
  company = newCompany({
    customers: [{ id: 'amal', name: 'Amal' }],
    items: [
      { id: 'pen', name: 'Pen', sku: '6291000000012', price: 10, cost: 4, track: true, openQty: 2 },
      { id: 'tea', name: 'Tea', code: 'T-1', price: 20, tax: 0 },
    ],
    settings: {
      loyalty: { on: true, earnPer: 10, value: 0.05, min: 10, from: points.ALWAYS },
      allowNeg: false,
      ...settings,
    },
  })
  openStore(storeWith(company))
  signInAs('')
  // The 100 is the cash the drawer starts with. It counts in what a shift expects, but not in the
  // balance of acCash.
  openShift(company, 100)
}
beforeEach(() => begin())

/**
 * Starts from a new sale on each call, so a refused sale leaves nothing in the next cart. The cast
 * hides that `byId` may find nothing: the ids given must exist.
 */
const saleOf = (quantities: Record<string, number>, more: Partial<PosSale> = {}): PosSale => {
  const sale = { ...newSale(), ...more }
  for (const [id, qty] of Object.entries(quantities)) addToCart(company, sale, byId(company.items, id) as never, qty)
  return sale
}
/**
 * Pays nothing, in cash. A test names only the fields it is about, and has to say so when the
 * method is not Cash.
 */
const NOTHING: Tender = { method: 'Cash', given: 0, cash: 0, card: 0, approval: '', code: '', gift: '', points: '' }
const sell = (quantities: Record<string, number>, tender: Partial<Tender> = {}, more?: Partial<PosSale>) =>
  completeSale(company, saleOf(quantities, more), { ...NOTHING, ...tender })
/**
 * The code is stored as GIFT1, without the space and in capitals. A second card in the same
 * company needs a code of its own, or it is refused as used.
 */
const giftCard = (more: Partial<GiftSale> = {}) =>
  gcSell(company, { amount: 50, accountId: 'acCash', buyer: '', expires: '', code: 'gift 1', ...more })

test('a sale leaves with goods that the stock lacks, is paid at once, and books, stock and shift agree', () => {
  // 5 × 10 and 5 % on it, and 20 without tax.
  const { doc, change } = sell({ pen: 5, tea: 1 }, { given: 100 })
  expect([docTotals(company, doc).total, change, doc.partyName, doc.pos]).toEqual([
    72.5,
    27.5,
    'Walk-in customer',
    true,
  ])
  // The pens open with 2 pieces and 5 are sold, so −3 is left although `allowNeg` is off.
  expect([docStatus(company, doc), stockQty(company, 'pen')]).toEqual(['paid', -3])
  // One pen comes to 10.50 with tax, which the two parts meet exactly.
  sell({ pen: 1 }, { method: 'Split', cash: 0.5, card: 10 })
  expect(allBy(company.payments, 'method', 'Card').map(({ accountId, note }) => [accountId, note])).toEqual([
    ['acBank', 'POS'],
  ])
  // Cash is 72.50 + 0.50, and only the card part of the split sale reaches the bank.
  expect([accBalance(company, 'acCash'), accBalance(company, 'acBank')]).toEqual([73, 10])
  // Credits are negative: sales of 50 + 20 + 10 and tax of 2.50 + 0.50. The walk-in ledger ends at
  // 0 because both sales were paid in full.
  expect([ledgerBal(company, 'CASH_CUST'), ledgerBal(company, 'SALES'), ledgerBal(company, 'VAT_OUT')]).toEqual([
    0, -80, -3,
  ])
  // No delivery follows.
  choose(company, { stockOn: 'delivery' })
  // 2 less 5 less 1. Counter sales take the stock out themselves, even where stock otherwise moves
  // on delivery.
  expect(stockQty(company, 'pen')).toBe(-4)
  // Expected are 100 + 72.50 + 0.50 = 173, so a count of 168 is 5 short.
  expect(closeShift(company, 168)).toBe(-5)
  expect(company.posShifts[0]).toMatchObject({
    counted: 168,
    diff: -5,
    sales: [{ cash: 72.5 }, { cash: 0.5, card: 10 }],
  })
  expect(() => sell({ tea: 1 }, { given: 20 })).toThrow('Open a shift')
})

test('the drawer is expected to hold what went through it, as long as that stands in the books', () => {
  // Works the sum out again on every call, so later corrections and deletions show. The cast needs
  // an open shift.
  const expected = () => shiftSums(company, posShift(company) as PosShift).expected
  const { doc } = sell({ tea: 2 }, { given: 40 })
  giftCard()
  const bank = { accountId: 'acBank', code: 'gift 2' }
  giftCard(bank)
  giftCard({ ...bank, accountId: 'acCash', date: addDays(today(), -1), code: 'yesterday' })
  // 100 + 40 for the tea + 50 for the first card. The card paid into the bank and the one dated
  // yesterday leave the drawer alone.
  expect(expected()).toBe(190)
  const back = (amount: number, accountId = 'acCash') =>
    refund(company, { docId: doc.id }, { ...newEntry(company, amount, accountId) })
  back(15)
  back(5, 'acBank')
  const note = storeDocument(company, {
    ...makeDocument(company, 'CN', { partyId: 'amal', partyName: 'Amal', lines: [{ desc: 'Tea', qty: 1, price: 20 }] }),
  })
  refund(company, { docId: note.id }, newEntry(company, 20, 'acCash'))
  // 190 less the 15 and the 20 handed out in cash. The 5 refunded through the bank does not count.
  expect(expected()).toBe(155)
  // Refunds are stored with a negative amount, yet the correction below gives the new amount as a
  // positive 10.
  const [first] = company.payments.filter(({ amount }) => amount === -15)
  changeMoney(company, 'payments', first?.id ?? '', { amount: 10 })
  binRecord(company, 'vouchers', company.vouchers[0]?.id ?? '')
  // The drawer holds 100 + 40 − 10 − 20, as the voucher of the first card is gone. The account
  // lacks the opening 100 but has the 50 from yesterday's card, hence 60.
  expect([expected(), accBalance(company, 'acCash')]).toEqual([110, 60])
  expect(closeShift(company, 110)).toBe(0)
})

// Two pens come to 21.00. The split of −10 and 31 adds up to that too, so the sum alone is not
// enough: a negative part is refused as well.
test.each<[string, Partial<Tender>, string]>([
  ['too little cash', { given: 20 }, 'Cash given is less than the total'],
  ['a barcode in place of cash', { given: 6291000000012 }, 'This is the code of Pen'],
  ['parts that come to less', { method: 'Split', cash: 10, card: 10 }, 'Cash + card must equal AED 21.00'],
  ['cash out of the drawer', { method: 'Split', cash: -10, card: 31 }, 'Cash + card must equal AED 21.00'],
  ['more points than there are', { method: 'Card', points: 10 }, 'Choose the customer to use points'],
  ['a card that nobody sold', { method: 'Card', code: 'GC', gift: 5 }, 'No gift card with this code'],
])('%s: nothing is sold', (_, tender, refusal) => {
  const before = { ...company }
  expect(() => sell({ pen: 2 }, tender)).toThrow(refusal)
  expect(company).toEqual(before)
})

test('amounts have the coins of the currency, and stored receipts post a sale', () => {
  // With three decimals the price of 0.125 survives as it is; two decimals could not hold it.
  begin({ currency: 'KWD', decimals: 3, country: 'KW', taxRate: 0, pos: { ...company.settings.pos, type: 'RC' } })
  put(company, 'items', { id: 'gum', name: 'Gum', price: 0.125 })
  const { doc } = sell({ gum: 1 }, { given: 1 })
  expect([doc.type, company.payments[0]?.amount, accBalance(company, 'acCash')]).toEqual(['INV', 0.125, 0.125])
})

test('a cashier gives the discounts that he may', () => {
  // Each call replaces the list of users and signs in again, so the rights given last are the ones
  // that apply.
  const clerk = (more: Partial<User>) => {
    chooseMeta({ login: true, users: [{ ...newUser('Cashier'), id: 'u', name: 'Omar', ...more }] })
    signInAs('u')
  }
  clerk({ rights: { discount: 0 } })
  expect(() => sell({ tea: 1 }, { given: 20 }, { disc: 5 })).toThrow('Your user cannot give discounts')
  clerk({ rights: { discount: 1 }, maxDisc: 10 })
  expect(() => sell({ tea: 1 }, { given: 20 }, { disc: 20 })).toThrow('Your discount limit is 10%')
  // 20 less 10 % is 18, which leaves 2 of the 20 given. A discount equal to the limit is allowed.
  expect(sell({ tea: 1 }, { given: 20 }, { disc: 10 }).change).toBe(2)
  // The 20 given would cover this cart, so it is the negative quantity that is refused and not the
  // payment.
  expect(() => sell({ tea: 1, pen: -1 }, { given: 20 })).toThrow('This is no quantity')
})

test('a scanner types wherever the cursor stands', () => {
  const scanned = (text: string) => {
    const { item, before } = scannedInto(company, text) ?? {}
    return item && [item.id, before]
  }
  // A barcode is recognised at the end of the text, and what stands ahead of it comes back as
  // `before`. Neither the tail of a barcode nor the short code T-1 counts as a scan.
  expect([scanned('36291000000012'), scanned('6291000000012'), scanned('12'), scanned('T-1')]).toEqual([
    ['pen', '3'],
    ['pen', ''],
    undefined,
    undefined,
  ])
})

// A row without a refusal must succeed: 100 000 is the last value allowed. GIFT is what card
// payments carry as their account, but it is no account of the company that could receive money.
test.each<[string, Partial<GiftSale>, string | undefined]>([
  ['the largest', { amount: 100_000 }, undefined],
  ['a larger one', { amount: 100_000.01 }, 'The value is too large'],
  ['one of nothing', { amount: 0 }, 'Give the gift card value'],
  ['a code in other letters', { code: ' Used  1' }, 'This code is already used'],
  ['no account', { accountId: 'GIFT' }, 'Choose where the money was received'],
  ['a locked day', { date: '2026-01-01' }, 'This date is in a closed period'],
])('selling a gift card, %s', (_, sale, refusal) => {
  giftCard({ code: 'used1' })
  choose(company, { lockDate: '2026-01-31' })
  // Read after the first card was sold, since that sale used a number itself.
  const { numbering } = company.settings
  if (refusal) expect(() => giftCard(sale)).toThrow(refusal)
  else expect(giftCard({ ...sale, code: '' }).code).toMatch(/^GC([A-HJ-NP-Z2-9]{4}-){2}[A-HJ-NP-Z2-9]{4}$/)
  // Compares identity. A refused sale must leave the very same numbering behind, so no voucher
  // number is lost; a sale that succeeds replaces it.
  expect(company.settings.numbering === numbering).toBe(refusal !== undefined)
})

test('a gift card and points pay first, and only the rest goes into the drawer', () => {
  const card = giftCard()
  // 50 × 20 = 1000, and one point for each 10 gives the 100 points used next.
  sell({ tea: 50 }, { method: 'Card' }, { cust: 'amal' })
  expect(loyBal(company, 'amal')).toBe(100)
  // 80 less 50 and 100 × 0.05.
  const paid = { code: 'Gift 1', gift: 50, points: 100 }
  const { doc, change } = sell({ tea: 4 }, { ...paid, given: 30 }, { cust: 'amal' })
  expect([change, docStatus(company, doc), gcBal(company, card)]).toEqual([5, 'paid', 0])
  // The shift notes the 25 that was still to pay, neither the whole 80 nor the 30 handed over.
  expect(posShift(company)?.sales.at(-1)).toMatchObject({ cash: 25, card: 0, total: 25 })
  // The debt of 50 for the card is settled, the points cost 5, and the customer owes nothing.
  expect([ledgerBal(company, 'GIFT_LIAB'), ledgerBal(company, 'LOYAL_EXP'), ledgerBal(company, 'C:amal')]).toEqual([
    0, 5, 0,
  ])
  expect(bankLines(company, 'GIFT', '1900-01-01', today())).toEqual([])
  // What a card pays came in when it was sold.
  expect(moneyMoved(company, { from: today(), to: today() }).map(({ amount }) => amount)).toEqual([1000, 25])
  expect(() => sell({ tea: 1 }, { method: 'Card', code: 'gift1', gift: 0.01 })).toThrow(
    'Only 0.00 left on this gift card',
  )
})

test('what a gift card and points pay is the same in fils at the counter and on an invoice', () => {
  // Taken from the first company before `begin` replaces it. The minimum drops to 1 so that 7
  // points may be used.
  const loyalty = { ...company.settings.loyalty, min: 1, value: 0.0333 }
  begin({ currency: 'KWD', decimals: 3, country: 'KW', loyalty })
  const card = giftCard({ amount: 10 })
  sell({ tea: 10 }, { method: 'Card' }, { cust: 'amal' })
  // 1.235 and 7 × 0.0333.
  const given = { code: 'GIFT1', gift: '1.2345', points: 7 }
  // 1.2345 becomes 1.235, and 7 × 0.0333 = 0.2331 becomes 0.233. Each is rounded before they are
  // added, so the sum equals the payments stored later.
  expect(prepaid(company, given)).toEqual({ gift: 1.235, points: 7, worth: 1.468 })
  const { doc } = sell({ tea: 1 }, { ...given, method: 'Card' }, { cust: 'amal' })
  const amounts = (id: string) => allBy(company.payments, 'docId', id).map(({ amount }) => amount)
  // The rest comes first: 20 − 1.468 = 18.532 on the bank card, then the gift card, then the
  // points.
  expect(amounts(doc.id)).toEqual([18.532, 1.235, 0.233])
  const content = { partyId: 'amal', partyName: 'Amal', lines: [{ desc: 'Third', qty: 1 / 3, price: 10, tax: 0 }] }
  const invoice = storeDocument(company, makeDocument(company, 'INV', content))
  // Nothing below zero makes room for more.
  expect(() => payWithCards(company, invoice.id, { ...given, gift: 4, points: -100 })).toThrow(
    'More than is due (3.333)',
  )
  // A third of 10 is 3.333, which 3.1 and 0.233 pay to the last fils. The card then holds 10 −
  // 1.235 − 3.1 = 5.665.
  payWithCards(company, invoice.id, { ...given, gift: 3.1 })
  expect([amounts(invoice.id), docStatus(company, invoice), gcBal(company, card)]).toEqual([
    [3.1, 0.233],
    'paid',
    5.665,
  ])
  expect([ledgerBal(company, 'GIFT_LIAB'), ledgerBal(company, 'LOYAL_EXP')]).toEqual([-5.665, 0.466])
})

test('a gift card never pays more than it holds, whatever is corrected or comes back', () => {
  // A card can still be used on the day it expires.
  const card = giftCard({ expires: today() })
  const invoice = () =>
    storeDocument(
      company,
      makeDocument(company, 'INV', {
        partyId: 'amal',
        partyName: 'Amal',
        lines: [{ desc: 'Goods', qty: 1, price: 80 }],
      }),
    )
  const [one, other] = [invoice(), invoice()]
  const pay = (id: string, gift: number) => payWithCards(company, id, { code: 'GIFT1', gift, points: '' })
  expect(() => pay(one.id, 50.01)).toThrow('Only 50.00 left on this gift card')
  // This exceeds both the invoice and the card, and the invoice is what the refusal speaks of.
  expect(() => pay(one.id, 80.01)).toThrow('More than is due (80.00)')
  pay(one.id, 30)
  const [payment] = allBy(company.payments, 'docId', one.id)
  // 60 is within the invoice of 80 but 10 over the card, so 50 is the most this payment could
  // become.
  expect(() => changeMoney(company, 'payments', payment?.id ?? '', { amount: 60 })).toThrow('Only 50.00 left')
  // The payment goes to the bin with its invoice, which frees the 30 on the card.
  binDocument(company, one.id)
  expect(gcBal(company, card)).toBe(50)
  pay(other.id, 40)
  // With 40 used meanwhile, the returning 30 would bring the card to 70 of 50. The whole restoring
  // is refused, so one document remains.
  expect(() => restoreDocument(company, one.id)).toThrow('Only 10.00 left on this gift card')
  expect([company.docs.length, gcBal(company, card), ledgerBal(company, 'GIFT_LIAB')]).toEqual([1, 10, -10])
  // The voucher and the card are worth the same, or neither is there.
  const [voucher] = company.vouchers
  expect(() => storeVoucher(company, { ...(voucher as Voucher), narr: 'Other' })).toThrow(
    'This voucher sold a gift card',
  )
  expect(() => binRecord(company, 'vouchers', card.voucherId)).toThrow('has paid something')
  // Once nothing is paid with the card, its voucher may go. That cancels the card and takes the
  // debt off the books together.
  deletePayment(company, allBy(company.payments, 'docId', other.id)[0]?.id ?? '')
  binRecord(company, 'vouchers', card.voucherId)
  expect([gcBal(company, card), ledgerBal(company, 'GIFT_LIAB')]).toEqual([0, 0])
  expect(() => pay(other.id, 1)).toThrow('This gift card was cancelled')
  // An empty `voucherId` does not count as cancelled, so this card gets as far as the check of its
  // last day.
  put(company, 'giftCards', { ...card, id: 'old', code: 'OLD', voucherId: '', expires: addDays(today(), -1) })
  expect(() => payWithCards(company, other.id, { code: 'old', gift: 1, points: '' })).toThrow(
    'This gift card expired on',
  )
  expect(gcFind(company, ' o L d')?.id).toBe('old')
})

test('each invoice earns whole points by itself, and only so many can be used', () => {
  const invoice = (price: number) =>
    storeDocument(
      company,
      makeDocument(company, 'INV', {
        partyId: 'amal',
        partyName: 'Amal',
        lines: [{ desc: 'Goods', qty: 1, price, tax: 0 }],
      }),
    )
  for (const price of [99.99, 15, 15]) invoice(price)
  // 9 + 1 + 1. Rounding down only the sum of 129.99 would give 12.
  expect(loyEarned(company, 'amal')).toBe(11)
  // It was earned in the program before, if at all.
  put(company, 'docs', { ...invoice(100), opening: true })
  expect(loyEarned(company, 'amal')).toBe(11)
  // 9 is too little to earn a point, so the customer still has 11.
  const { id } = invoice(9)
  const use = (points: number) => payWithCards(company, id, { code: '', gift: '', points })
  expect(() => use(9)).toThrow('At least 10 points must be used at a time')
  expect(() => use(12)).toThrow('The customer has only 11 points')
  // 11 × 0.05 = 0.55, with no point left over.
  use(11)
  expect([loyBal(company, 'amal'), company.payments[0]?.amount]).toEqual([0, 0.55])
  expect(() => changeMoney(company, 'payments', company.payments[0]?.id ?? '', { amount: 5 })).toThrow('follows from')
  expect(posTotals(company, newSale()).total).toBe(0)
})
