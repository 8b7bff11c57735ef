/*
 * Checks approvals from entry to booking against a small company with a clerk, two accountants and
 * an Admin. A clerk enters something, a rule holds it back, and others approve, reject or delegate
 * it while ledgers, stock and numbers are compared before and after. The company is shared by all
 * helpers and made anew before each test, with the clerk signed in. The last test mixes these
 * actions by chance and checks after each step that the books still agree.
 */
import { beforeEach, expect, test } from 'vitest'
import { balances } from '../books/balances'
import { install as keepClosed } from '../books/closing/closed'
import { storeVoucher } from '../books/vouchers'
import { byItself, Refusal, signInAs } from '../core/access/access'
import { newUser } from '../core/access/users'
import { type Company, newCompany } from '../core/company'
import { waitingOf, waitingRecord } from '../core/kinds/newrecords'
import { binRecord } from '../core/kinds/recordbin'
import { byId, choose } from '../core/records/records'
import { chance } from '../core/sample/chance'
import type { Settings } from '../core/settings/settings'
import { stockSummary } from '../core/stock/costing'
import { stockQty } from '../core/stock/stock'
import { chooseMeta, openStore, storeWith } from '../core/store'
import { type Doc, docTotals, live, rate } from '../core/trade/documents'
import type { Expense } from '../core/trade/expenses'
import { nextNumber } from '../core/trade/numbering'
import { custBalance, type Party, suppBalance } from '../core/trade/parties'
import { docBalance, type Payment } from '../core/trade/payments'
import { addDays, today } from '../core/values/dates'
import { makeDocument } from '../documents/making'
import { partySnap } from '../documents/parties'
import { storeDocument } from '../documents/storing'
import { newExpense, storeExpense } from '../finance/expenses/expenses'
import { correctedPayment, newEntry, payDocument } from '../finance/payments/payments'
import { withReceipt } from '../finance/payments/receipts'
import { refund } from '../finance/payments/refunds'
import { adjustStock } from '../inventory/entries'
import { delegate } from './approvers'
import { correctWaiting, install } from './holding'
import {
  apprFind,
  apprItems,
  approve,
  approveDoc,
  reject,
  resubmit,
  sentBack,
  waitingForMe,
  withdraw,
} from './requests'
import { type ApprovalRule, apprRuleFor } from './rules'

// Both hooks are set once for all tests: the first holds entries back for approval, the second
// refuses changes in closed periods, which some tests below rely on.
install()
keepClosed()

/**
 * Unless told otherwise, it asks from 1000 upwards for the agreement of any one Accountant. The id
 * comes from the kind, so a test with several rules of one kind gives them ids of its own.
 */
const rule = (kind: string, more: Partial<ApprovalRule> = {}): ApprovalRule => ({
  id: `ar-${kind}`,
  name: `Big ${kind}`,
  kind,
  min: 1000,
  disc: 0,
  esc: 0,
  steps: [{ who: ['role:Accountant'], mode: 'any' }],
  ...more,
})

/**
 * Set again by open, so helpers read it when they are called and no test may keep the company of
 * an earlier one.
 */
let company: Company

/** Everybody who is needed, with the clerk signed in. */
function open(settings: Partial<Settings> = {}) {
  // The given settings are spread last: a test that passes apprRules replaces the whole list, it
  // doesn't add to it.
  company = newCompany({
    settings: { apprRules: ['sale', 'purch', 'exp', 'pay', 'jv', 'adj', 'supp'].map(kind => rule(kind)), ...settings },
    items: [{ id: 'pen', name: 'Pen', track: true, cost: 10, price: 15, openQty: 500 }],
    customers: [{ id: 'amal', name: 'Amal' }],
    suppliers: [{ id: 'dana', name: 'Dana' }],
  })
  openStore(storeWith(company))
  // The clerk enters, sara and badr approve as Accountants, and boss is the Admin. All get the
  // same edit permissions below, so that a refusal comes from the approval rules and not from a
  // missing permission.
  const roles = { clerk: 'Store', sara: 'Accountant', badr: 'Accountant', boss: 'Admin' }
  chooseMeta({
    login: true,
    users: Object.entries(roles).map(([id, role]) => ({
      ...newUser(role),
      id,
      name: id,
      perms: { sales: 'edit', purch: 'edit', exp: 'edit', pay: 'edit', books: 'edit', stock: 'edit' },
    })),
  })
  signInAs('clerk')
}
beforeEach(() => open())

/**
 * Runs something as another user and goes back to the clerk even if it throws, which the checks
 * with toThrow need. It goes back to the clerk, not to whoever was signed in before, and it
 * doesn't wait for a promise.
 */
const as = <Result>(user: string, run: () => Result): Result => {
  signInAs(user)
  try {
    return run()
  } finally {
    signInAs('clerk')
  }
}

/** A document as a user saves it in the editor. */
const save = (doc: Doc) => storeDocument(company, doc, doc)
/**
 * The price is that of the whole document: 5000 becomes ten pens at 500. What is passed in more is
 * laid over the finished document, so it can replace the lines or the date as well. Bills go to
 * the supplier, all other types to the customer.
 */
const make = (type: string, price: number, more: Partial<Doc> = {}) => {
  const party = (type === 'PB' ? company.suppliers : company.customers)[0] as Party
  const lines = [{ itemId: 'pen', desc: 'Pen', qty: 10, price: price / 10 }]
  return save({ ...makeDocument(company, type, { ...partySnap(today(), party), lines }), ...more })
}

/** All that anybody reckons with. */
const figures = () => [...balances(company)].filter(([, balance]) => Math.abs(balance) > 1e-6).sort()

// Each case names an entry, makes it as the clerk, and gives a ledger that has to move once it is
// approved. Several amounts are exactly 1000, which shows that the limit itself already needs
// approval.
test.each<[string, () => string | Doc | undefined, changed: string]>([
  ['an invoice', () => make('TI', 5000), 'SALES'],
  ['a bill', () => make('PB', 5000), 'S:dana'],
  ['a payment', () => payDocument(company, company.docs[0] as Doc, newEntry(company, 1000)), 'A:acBank'],
  [
    'an expense with its payment',
    () =>
      storeExpense(company, { ...newExpense(company), category: 'Rent', lines: [{ desc: 'Rent', price: 1000 }] }, true),
    'X:Rent',
  ],
  [
    'a voucher',
    () =>
      storeVoucher(company, {
        type: 'JV',
        number: '',
        date: today(),
        narr: 'Wages',
        cc: '',
        lines: [
          { acc: 'X:Salaries', dr: 1000, cr: 0 },
          { acc: 'SUSP', dr: 0, cr: 1000 },
        ],
      }),
    'X:Salaries',
  ],
  [
    'a stock adjustment',
    () => {
      // 100 pens at a cost of 10 come to 1000, just enough for the rule on adjustments.
      const correction = { itemId: 'pen', way: 'out', qty: 100, date: '', reason: 'Lost / stolen', cost: '' } as const
      return adjustStock(company, { ...correction, wh: '', batch: '', exp: '' })
    },
    'STOCK',
  ],
])('nothing of %s counts before it is approved', (_, enter, changed) => {
  // Below 1000, so it counts at once. The payment case needs it as the first document of the
  // company.
  make('TI', 900)
  const [before, pens] = [figures(), stockQty(company, 'pen')]
  // Some entries answer with a message and some with a document, so the text is only checked where
  // there is one.
  const told = enter()
  if (typeof told === 'string') expect(told).toContain('it reaches the books after approval')
  expect([figures(), stockQty(company, 'pen')]).toEqual([before, pens])
  const [item] = apprItems(company)
  const id = item?.id ?? ''
  expect(() => approve(company, id)).toThrow('You cannot approve your own entry')
  // True means that the last step was done and the entry is now in the books.
  expect(as('sara', () => approve(company, id))).toBe(true)
  // A ledger that didn't exist before is compared with undefined, so it counts as moved too.
  const moved = figures().filter(([ledger, balance]) => balance !== before.find(([id]) => id === ledger)?.[1])
  expect(moved.map(([ledger]) => ledger)).toContain(changed)
  // Not even the Admin can approve it a second time, which would book it twice.
  expect(() => as('boss', () => approve(company, id))).toThrow('You are not an approver for this step')
})

test('the strictest rule holds, and what an Admin enters passes only where that one says so', () => {
  // Same limit as the rule "high" but with one step more, which is what makes it the stricter of
  // the two.
  const two = { steps: [1, 2].map(() => ({ who: ['admin'], mode: 'any' as const })) }
  const rules = [
    rule('exp', { id: 'low', exemptAdmin: false }),
    rule('exp', { id: 'high', min: 5000 }),
    rule('exp', { id: 'long', min: 5000, ...two }),
    rule('exp', { id: 'off', min: 5500, on: false }),
    rule('sale', { id: 'discount', min: 0, disc: 10 }),
  ]
  choose(company, { apprRules: rules })
  const found = (kind: string, amount: number, discount = 0) => apprRuleFor(company, kind, amount, discount)?.id
  // 999 is below every limit and 4999 reaches only "low". At 6000, "low", "high" and "long" fit
  // and "long" wins; "off" would have the highest limit but is switched off.
  expect([found('exp', 999), found('exp', 4999), found('exp', 6000)]).toEqual([undefined, 'low', 'long'])
  // The amount of 5 plays no part here, as the rule starts at 0: its discount limit of 10 decides,
  // and 9.99 stays below it.
  expect([found('sale', 5, 9.99), found('sale', 5, 10)]).toEqual([undefined, 'discount'])
  // At 6000 the strictest rule lets an Admin pass, and "low", which wouldn't, is not asked in its
  // place. At 2000 "low" is the strictest and holds him.
  expect(as('boss', () => [found('exp', 6000), found('exp', 2000)])).toEqual([undefined, 'low'])
  expect(make('TI', 100, { discount: 10 }).appr).toBe('pending')
  // The same discount in a sale with pos set isn't held back.
  expect(make('TI', 100, { discount: 10, pos: true }).appr).toBeUndefined()
})

test('steps follow each other, and whoever is away has a delegate', () => {
  // The first step needs both of them, the second needs badr alone.
  const steps = [
    { who: ['user:sara', 'user:badr'], mode: 'all' as const },
    { who: ['user:badr'], mode: 'any' as const },
  ]
  choose(company, { apprRules: [rule('sale', { steps })] })
  // The request of a document has the document's id with "d:" in front, which is cut off again
  // further down to find the document.
  const id = `d:${make('TI', 2000).id}`
  const state = () => apprFind(company, id)?.approval
  // False, because the first step still lacks badr. What is kept in got is the place of sara among
  // the approvers, 0.
  expect(as('sara', () => approve(company, id, 'Fine'))).toBe(false)
  expect(state()).toMatchObject({ step: 0, got: [0] })
  // Having agreed already, she can't fill the place of badr with a second approval of her own.
  expect(() => as('sara', () => approve(company, id))).toThrow('You are not an approver for this step')
  expect(() => as('badr', () => delegate(company, { to: 'badr', from: '', until: '' }))).toThrow('another person')
  // From and until are both today, so the delegation holds on its first and on its last day.
  as('badr', () => delegate(company, { to: 'sara', from: today(), until: today() }))
  expect(as('sara', () => waitingForMe(company))).toHaveLength(1)
  as('sara', () => approve(company, id))
  // The next step starts with an empty list, or the places from the first step would count for
  // other approvers.
  expect(state()).toMatchObject({ step: 1, got: [] })
  // Nobody approves his own document through somebody else.
  as('badr', () => delegate(company, { to: 'clerk', from: today(), until: '' }))
  expect(() => approve(company, id)).toThrow('You cannot approve your own entry')
  // Takes the place of the earlier delegation but starts tomorrow, so today sara can't act for
  // badr.
  as('badr', () => delegate(company, { to: 'sara', from: addDays(today(), 1), until: '' }))
  expect(() => as('sara', () => approve(company, id))).toThrow('not an approver')
  // The Admin is no approver of this step, yet he can finish it. The history below marks that as
  // an override.
  expect(as('boss', () => approve(company, id))).toBe(true)
  expect(state()?.hist.map(({ act }) => act)).toEqual([
    'Sent for approval',
    'Approved – step 1 of 2',
    'Approved – step 1 of 2 (for badr)',
    'Approved – step 2 of 2 (Admin override)',
  ])
  expect(byId(company.docs, id.slice(2))?.apprOk).toBe(`boss · ${today()}`)
})

test('a document that changes begins anew, unless it was approved for the same amount', () => {
  const doc = make('TI', 2000)
  const id = `d:${doc.id}`
  const stored = () => byId(company.docs, doc.id) as Doc
  as('sara', () => reject(company, id, 'Too much'))
  expect(stored()).toMatchObject({ appr: 'rejected', approval: { state: 'rejected' } })
  // A discount of 100 brings 2000 down to 1900, still over the limit, so the rejected invoice
  // waits again.
  save({ ...stored(), discount: 100 })
  as('sara', () => approve(company, id))
  // Only the notes change and the amount stays at 1900, so the approval holds and nothing waits.
  expect(save({ ...stored(), notes: 'Thanks' }).appr).toBeUndefined()
  // Nobody brings his own approval along.
  expect(save({ ...stored(), discount: 0, appr: undefined, approval: undefined }).appr).toBe('pending')
  // The history goes on through both restarts instead of beginning again with each request.
  expect(stored().approval?.hist.map(({ act }) => act)).toEqual([
    'Sent for approval',
    'Rejected',
    'Changed and resubmitted',
    'Approved – step 1 of 1',
    'Changed – approval restarted',
  ])
  // With 1500 off, 500 are left, which no rule asks about: the document counts at once and carries
  // no approval any longer.
  const { appr, approval } = save({ ...stored(), discount: 1500 })
  expect([appr, approval]).toEqual([undefined, undefined])
  expect(live(stored())).toBe(true)
})

test('a rejected expense is corrected and judged anew: its payment with it, under its number', () => {
  const expense = { ...newExpense(company), category: 'Rent', lines: [{ desc: 'Rent', price: 1500 }] }
  storeExpense(company, expense, true)
  const [{ id = '' } = {}] = apprItems(company)
  const state = () => apprFind(company, id)?.approval
  const before = figures()
  // Read while the expense waits, so its own number is already taken. The end of the test compares
  // with this to show that the corrections used up no other.
  const next = nextNumber(company, 'EXP')
  as('sara', () => reject(company, id, 'Too much'))
  // Only the person who made it finds it among what was sent back, not the one who rejected it.
  expect(as('sara', () => sentBack(company))).toEqual([])
  expect(sentBack(company)).toHaveLength(1)
  const correct = (price: number, paidNow: boolean) => {
    // Until it is approved the expense is found among what waits, not among the company's
    // expenses, so the correction has to start from there.
    const held = waitingRecord(company, 'expenses', expense.id) as Expense
    return storeExpense(company, { ...held, lines: [{ desc: 'Rent', price }] }, paidNow)
  }
  expect(() => as('badr', () => correct(1, true))).toThrow('Only the person who made it')
  expect(correct(1200, false)).toContain('Big exp')
  // The correction replaces what was in the request: there is still one, now for 1200, and the
  // books haven't moved.
  expect([apprItems(company).length, state()?.amount, state()?.state, figures()]).toEqual([1, 1200, 'pending', before])
  // Corrected as not paid yet, the expense stands alone in the request, and the payment that first
  // came with it is gone.
  expect(apprFind(company, id)?.request?.recs.map(({ arr }) => arr)).toEqual(['expenses'])
  as('sara', () => reject(company, id, 'Still too much'))
  // So little needs nobody.
  expect(correct(900, true)).toBeUndefined()
  // 900 is below the limit, so the expense is booked at once together with its payment, and the
  // request is closed as approved.
  expect([state()?.state, company.expenses.length, company.payments.map(({ amount }) => amount)]).toEqual([
    'approved',
    1,
    [900],
  ])
  expect(balances(company).get('X:Rent')).toBe(900)
  // It keeps the number it was first given, and the next free one is the same as before the
  // corrections.
  expect([company.expenses[0]?.number, nextNumber(company, 'EXP')]).toEqual([expense.number, next])
  expect(state()?.hist.map(({ act }) => act)).toEqual([
    'Sent for approval',
    'Rejected',
    'Changed and resubmitted',
    'Rejected',
    'Changed – needs no approval',
  ])
})

test('a corrected payment takes its receipt along', () => {
  const doc = make('TI', 900)
  // 1000 for an invoice of 900 makes two payments: 900 for the invoice and 100 on account.
  payDocument(company, doc, newEntry(company, 1000), { receipt: true })
  const [{ id = '' } = {}] = apprItems(company)
  as('sara', () => reject(company, id, 'Not so much'))
  // Picks the part that belongs to the invoice, as the one on account has no docId.
  const held = waitingOf(company, 'payments').find(({ docId }) => docId) as Payment
  const receipt = waitingOf(company, 'docs')[0]?.number
  correctWaiting(company, 'payments', correctedPayment(held, { amount: 400 }), withReceipt)
  // The other 100 stay on account.
  expect([docBalance(company, doc), custBalance(company, 'amal')]).toEqual([500, 400])
  const made = company.docs.find(({ type }) => type === 'RC') as Doc
  // The receipt follows the correction, 400 and 100 making 500, and keeps the number it had while
  // it waited.
  expect([made.number, docTotals(company, made).total]).toEqual([receipt, 500])
})

test('a draft asks nobody, and a cancelled invoice no longer', () => {
  const { id } = make('TI', 2000, { status: 'draft', draftOnly: true })
  const stored = () => byId(company.docs, id) as Doc
  expect(apprItems(company)).toEqual([])
  // Sending the draft is what starts the request. Cancelling it below takes it from the approvers,
  // and sending it again brings it back as pending.
  save({ ...stored(), draftOnly: undefined, status: 'sent' })
  expect([stored().appr, as('sara', () => waitingForMe(company)).length]).toEqual(['pending', 1])
  save({ ...stored(), status: 'cancelled' })
  expect(as('sara', () => waitingForMe(company))).toEqual([])
  save({ ...stored(), status: 'sent' })
  expect([stored().appr, stored().approval?.state]).toEqual(['pending', 'pending'])
  // What it takes out of stock is looked at before it may count.
  choose(company, { allowNeg: false })
  // One pen more than the 500 in stock, so it is refused on saving already, and the stored invoice
  // keeps its ten.
  const lines = [{ itemId: 'pen', desc: 'Pen', qty: 501, price: 1 }]
  expect(() => save({ ...stored(), lines })).toThrow('Not enough Pen in stock')
  // Comes to 495 and so counts at once, leaving five pens. The waiting invoice needs ten, which is
  // why its approval is refused afterwards although it could be saved before.
  make('TI', 100, { lines: [{ ...lines[0], qty: 495 } as never] })
  expect(() => as('sara', () => approve(company, `d:${id}`))).toThrow('Not enough Pen in stock')
})

test('the same money isn’t paid back twice', () => {
  payDocument(
    company,
    as('boss', () => make('TI', 900)),
    newEntry(company, 900),
  )
  const advance = { ptype: 'c', partyId: 'amal' } as const
  // The invoice was fully paid, so cancelling it leaves 900 that can be paid back to the customer.
  save({ ...(company.docs[0] as Doc), status: 'cancelled' })
  // From 0 upwards every payment waits, so both refunds can be entered: neither has used up the
  // 900 yet.
  choose(company, { apprRules: [rule('pay', { min: 0 })] })
  for (let i = 0; i < 2; i++) refund(company, advance, newEntry(company, 900))
  const [first, second] = apprItems(company).map(({ id }) => id)
  as('sara', () => approve(company, first as string))
  // What can be paid back is worked out again on approval, and the first refund has left nothing
  // of it.
  expect(() => as('sara', () => approve(company, second as string))).toThrow('No more than AED 0.00 can be paid back')
  expect(custBalance(company, 'amal')).toBe(0)
})

test('what is closed by then stays closed, and the request stays pending', () => {
  // 40 days back, so that closing the books up to 10 days ago takes it in.
  const day = addDays(today(), -40)
  choose(company, { lockDate: '' })
  const { id } = as('boss', () => {
    const draft = makeDocument(company, 'TI', { ...partySnap(day, company.customers[0] as Party), date: day })
    // Entered through byItself it has to wait, though the boss is signed in, whose own entries
    // this rule would let pass.
    return byItself(() => storeDocument(company, { ...draft, lines: [{ desc: 'Pen', qty: 1, price: 3000 }] }))
  })
  const before = figures()
  as('sara', () => reject(company, `d:${id}`, 'Not yet'))
  choose(company, { closedTo: addDays(today(), -10) })
  // Sending it again is allowed in a closed period, since it books nothing yet. Only the approval
  // is refused.
  as('boss', () => resubmit(company, `d:${id}`))
  expect(() => as('sara', () => approve(company, `d:${id}`))).toThrow('is in a closed period')
  expect([byId(company.docs, id)?.approval?.state, figures()]).toEqual(['pending', before])
  // An approver who may enter nothing old may still approve it.
  choose(company, { closedTo: '' })
  // These users replace the earlier ones. With the right to backdate at 0, sara couldn't enter a
  // document of that day herself, but approving one is no entry of hers.
  chooseMeta({
    users: [
      { ...newUser('Store'), id: 'clerk' },
      { ...newUser('Sales'), id: 'sara', role: 'Accountant', rights: { backdate: 0 } },
    ],
  })
  expect(as('sara', () => approve(company, `d:${id}`))).toBe(true)
})

test('while a payment waits, its receipt does; what it paid may be gone by then', () => {
  const doc = make('TI', 900)
  const pay = () => payDocument(company, doc, newEntry(company, 1000), { receipt: true })
  const number = nextNumber(company, 'RC')
  expect(pay()).toContain('Big pay')
  expect([company.payments, company.docs.map(({ type }) => type)]).toEqual([[], ['TI']])
  // The receipt that waits has reserved its number, so another one made in the meantime can't get
  // the same.
  expect(nextNumber(company, 'RC')).not.toBe(number)
  const id = apprItems(company)[0]?.id ?? ''
  // The invoice can still change while its payment waits, so the approval has to look at it as it
  // is by then.
  save({ ...doc, status: 'cancelled' })
  expect(() => as('sara', () => approve(company, id))).toThrow('This document is cancelled')
  // A refused approval leaves nothing half done: no payment is booked and the request can be
  // approved later.
  expect([company.payments, apprFind(company, id)?.approval.state]).toEqual([[], 'pending'])
  save({ ...doc, status: 'sent' })
  as('sara', () => approve(company, id))
  expect(company.docs.find(({ type }) => type === 'RC')?.number).toBe(number)
  // The invoice is settled by 900 of the 1000, and the other 100 stand in the customer's favour,
  // hence the minus.
  expect([docBalance(company, doc), custBalance(company, 'amal')]).toEqual([0, -100])
})

test('what waits keeps what it needs, until it is withdrawn', () => {
  payDocument(company, make('TI', 900), { ...newEntry(company, 1000), accountId: 'acBank' })
  const id = apprItems(company)[0]?.id ?? ''
  const del = () => as('boss', () => binRecord(company, 'accounts', 'acBank'))
  // The account is used by no booked payment, only by the one that waits. Without this check the
  // approval would book to an account that is gone.
  expect(del).toThrow('still used by 1 approval request')
  expect(() => as('sara', () => withdraw(company, id))).toThrow('Only the person who made it')
  withdraw(company, id)
  // Withdrawn, the request no longer holds on to the account, and nobody can approve it either.
  del()
  expect(() => as('sara', () => approve(company, id))).toThrow('not an approver')
})

test('without rules, documents of others than Admins can wait for one', () => {
  // Starts over with no rules at all but with the approve feature switched on, which asks for an
  // Admin whatever the amount.
  open({ apprRules: [], features: { approve: true } })
  const [invoice, offer] = [make('TI', 100), make('QT', 100)]
  // The clerk's invoice waits. His quotation doesn't, and neither does an invoice that the Admin
  // makes himself.
  expect([invoice.appr, offer.appr, as('boss', () => make('TI', 100)).appr]).toEqual(['pending', undefined, undefined])
  // An Admin who edits a waiting invoice doesn't approve it by that; he has to do so by
  // approveDoc.
  expect(as('boss', () => save({ ...invoice, notes: 'Hello' })).appr).toBe('pending')
  expect(() => approveDoc(company, invoice.id)).toThrow('Only an Admin can approve')
  as('boss', () => approveDoc(company, invoice.id))
  expect(byId(company.docs, invoice.id)).toMatchObject({ apprOk: `boss · ${today()}` })
  expect(live(byId(company.docs, invoice.id) as Doc)).toBe(true)
})

test('whatever is approved, rejected, closed and reopened, balances and books agree and closed days stay', () => {
  // With a limit of 300 and amounts up to 900, some entries wait and others count at once, so both
  // ways get mixed.
  choose(company, { apprRules: ['sale', 'purch', 'pay'].map(kind => rule(kind, { min: 300 })) })
  const draw = chance()
  const pick = <Value>(values: readonly Value[]) => values[draw(0, values.length - 1)] as Value
  const item = () => pick(apprItems(company))?.id ?? ''
  const steps: Record<string, () => unknown> = {
    // Invoices are listed twice to make them more frequent. Dates go up to three days back, so
    // that some fall into the days that the close step has closed.
    make: () => make(pick(['TI', 'TI', 'PB', 'CN']), draw(1, 900), { date: addDays(today(), -draw(0, 3)) }),
    edit: () => save({ ...pick(company.docs), discount: draw(0, 5) }),
    cancel: () => save({ ...pick(company.docs), status: pick(['sent', 'cancelled']) }),
    pay: () => payDocument(company, pick(company.docs), newEntry(company, draw(1, 900)), { receipt: true }),
    approve: () => as(pick(['sara', 'boss']), () => approve(company, item())),
    reject: () => as('sara', () => reject(company, item(), 'No, sorry')),
    resubmit: () => resubmit(company, item()),
    withdraw: () => withdraw(company, item()),
    close: () => choose(company, { closedTo: pick(['', '', addDays(today(), -1), addDays(today(), -2)]) }),
  }
  make('TI', 100)
  let done = 0
  for (let i = 0; i < 500; i++) {
    // The names given in front make these steps more likely: of twelve entries, approve has three
    // and make has two.
    const name = pick(['make', 'approve', 'approve', ...Object.keys(steps)])
    const { closedTo } = company.settings
    // Taken before the step with the closing date of that moment, to be compared with the same
    // days afterwards.
    const closed = balances(company, '', closedTo)
    const isWaiting = apprItems(company).some(({ approval }) => approval.state === 'pending')
    try {
      steps[name]?.()
      // Reached only if the step didn't throw, so a refused approval isn't counted.
      if (isWaiting && name === 'approve') done++
    } catch (error) {
      // A refusal is a normal outcome for steps drawn by chance, such as approving with nothing
      // waiting. Any other error fails the test.
      if (!(error instanceof Refusal)) throw error
    }
    const ledgers = balances(company)
    const ledger = (id: string) => ledgers.get(id) ?? 0
    const message = `step ${i}, ${name}`
    // The close step is left out because it changes what is closed; after any other one, each
    // ledger must stand as it did on the closed days.
    if (closedTo && name !== 'close')
      for (const [id, balance] of balances(company, '', closedTo))
        expect(balance, `${message}, ${id}`).toBeCloseTo(closed.get(id) ?? 0, 6)
    expect(custBalance(company, 'amal'), message).toBeCloseTo(ledger('C:amal'), 6)
    // What is owed to a supplier is a credit in his ledger, so the sign is turned for the
    // comparison.
    expect(suppBalance(company, 'dana'), message).toBeCloseTo(-ledger('S:dana'), 6)
    expect(ledger('STOCK'), message).toBeCloseTo(stockSummary(company)[0]?.value ?? 0, 6)
    // No document may be paid beyond its total, give or take half a cent in the company's
    // currency. Receipts are left out of this check.
    for (const doc of company.docs)
      if (live(doc) && doc.type !== 'RC')
        expect(docBalance(company, doc) * rate(company, doc), `${message}, ${doc.number}`).toBeGreaterThan(-0.005)
  }
  // Makes sure that the run really approved something, since 500 steps that were mostly refused
  // would pass the checks above too.
  expect(done).toBeGreaterThan(10)
})
