/*
 * Closes and reopens months of a small company that sells pens, and checks what the closed months
 * then refuse, keep or report. The company starts with 50 pens at a cost of 10 and gets invoices
 * dated on the 10th of the last three months, so the expected amounts can be worked out by hand.
 * Most tests build their company with shop and close months through closeMonth with the answers of
 * a user who has ticked and reviewed everything. What install registers and who is signed in is
 * shared between tests; the companies are not.
 */
import { beforeAll, expect, test } from 'vitest'
import { apprItems, approve } from '../../approvals/requests'
import type { ApprovalRule } from '../../approvals/rules'
import { signInAs } from '../../core/access/access'
import { newUser } from '../../core/access/users'
import { type Company, newCompany } from '../../core/company'
import { choose, put, remove } from '../../core/records/records'
import { quietly } from '../../core/saving/cycle'
import { changeSettings } from '../../core/settings/changesettings'
import type { Employee } from '../../core/staff'
import { stockSummary, stockWorth } from '../../core/stock/costing'
import type { Item } from '../../core/stock/items'
import { chooseMeta, openStore, storeWith } from '../../core/store'
import type { Doc } from '../../core/trade/documents'
import { addMonths, monthEnd, monthStart, monthText, today } from '../../core/values/dates'
import { storeItem } from '../../inventory/items/items'
import { install as stateTaxes } from '../../tax/gst'
import { ledgerBal } from '../balances'
import { closeChecks } from './checks'
import { install as keepClosed } from './closed'
import { askToReopen, closeDrift, closeMonth, install, setCloseItems, warningsIn } from './closing'

// Run once for all tests: install appends to shared lists, so a call before each test would
// register the lock date check and the approval kind again and again.
beforeAll(() => {
  install()
  keepClosed()
  stateTaxes()
})

/**
 * Counted back from the first of the month, because a day such as the 31st is missing in some
 * months. The cut to 7 characters leaves the form 2024-05.
 */
const monthAgo = (months: number) => addMonths(monthStart(today()), -months).slice(0, 7)
/**
 * Oldest first. They follow today's date, so they have ended whenever the tests run, as closeMonth
 * demands.
 */
const [FIRST, SECOND, THIRD] = [monthAgo(3), monthAgo(2), monthAgo(1)]

/**
 * Worth 2 × 30.25 = 60.50, and with 5% tax 63.525, booked as 63.53. The id joins number and month,
 * so two invoices may share a number and still be two records.
 */
const sale = (month: string, number = `TI-${month}`): Doc => ({
  id: number + month,
  number,
  type: 'TI',
  date: `${month}-10`,
  partyId: 'amal',
  partyName: 'Amal',
  status: 'sent',
  lines: [{ itemId: 'pen', desc: 'Pen', qty: 2, price: 30.25, tax: 5 }],
})

const pen: Item = { id: 'pen', name: 'Pen', track: true, cost: 10, openQty: 50 }

/**
 * Opens a new store with its own company, so that months closed in one test are open in the next.
 */
function shop(...docs: Doc[]): Company {
  const company = newCompany({ items: [pen], customers: [{ id: 'amal', name: 'Amal' }], docs })
  openStore(storeWith(company))
  return company
}

/**
 * Takes the checklist as it stands at the moment of closing, so it still fits after setCloseItems
 * has changed it.
 */
const ready = (company: Company) => ({ reviewed: true, ticked: company.settings.closeItems, note: '' })
const close = (company: Company, month: string) => closeMonth(company, month, ready(company))

test('a month closes once it is over and everything is checked, and those before close with it', () => {
  const company = shop(sale(FIRST))
  expect(() => close(company, monthAgo(0))).toThrow('You can close a month only after it ends')
  expect(() => closeMonth(company, SECOND, { ...ready(company), ticked: [] })).toThrow('Bank and card statements')
  // Blank items are dropped when the checklist is saved, which leaves it empty. From here on
  // closing needs no ticks.
  setCloseItems(company, [' '])
  // The number of the first month's invoice again, under another id: a failed check, which stops
  // the closing even for a user who has ticked and reviewed everything.
  put(company, 'docs', sale(SECOND, `TI-${FIRST}`))
  expect(() => close(company, SECOND)).toThrow(`Cannot close: No document number used twice – TI-${FIRST}`)
  remove(company, 'docs', `TI-${FIRST}${SECOND}`)
  // A repeating entry still due in the month is just a warning: closing goes on once the user says
  // that he reviewed it.
  put(company, 'recurring', {
    id: 'rent',
    kind: 'exp',
    name: 'Rent',
    freq: 'monthly',
    every: 1,
    next: `${SECOND}-01`,
    end: '',
    active: true,
    count: 0,
    log: [],
    snap: {},
  })
  expect(() => closeMonth(company, SECOND, { ...ready(company), reviewed: false })).toThrow('reviewed the warnings')
  close(company, SECOND)
  expect(company.settings.closedTo).toBe(monthEnd(SECOND))
  expect(company.closeLog).toMatchObject([{ act: 'close', ym: SECOND, from: '', warns: [/^Repeating invoices/] }])
  expect(() => close(company, FIRST)).toThrow('is already closed')
  // The second month is closed, so a lock date at the end of the first would lie before closedTo,
  // and keepLocked refuses it.
  expect(() => changeSettings(company, { lockDate: monthEnd(FIRST) })).toThrow('Books are closed up to')
})

test('reopening opens a month and those behind it, and none before', () => {
  const company = shop(sale(FIRST), sale(SECOND), sale(THIRD))
  close(company, THIRD)
  // The reason is trimmed before it is measured: 4 characters are left, and 5 are needed.
  expect(() => askToReopen(company, SECOND, ' typo ')).toThrow('at least 5 characters')
  askToReopen(company, SECOND, 'typo fix')
  expect(company.settings.closedTo).toBe(monthEnd(FIRST))
  // Reopening stores a snapshot for the new, earlier closing day. The comparison finds that one
  // and not the balances of the third month.
  expect(closeDrift(company)).toEqual([])
  // No entry but the opening ones lies before the first month, so closedTo becomes empty instead
  // of the day before it, and the opening balances are open again too.
  askToReopen(company, FIRST, 'typo fix')
  expect(company.settings.closedTo).toBe('')
  expect(company.closeLog.map(({ act, to }) => [act, to])).toEqual([
    ['close', monthEnd(THIRD)],
    ['reopen', monthEnd(FIRST)],
    ['reopen', ''],
  ])
})

test('a closed month refuses what has no date but changes it; the lock date leaves that free', () => {
  const changes: Record<string, (company: Company) => unknown> = {
    'an opening balance': company => put(company, 'customers', { id: 'amal', name: 'Amal', openBal: 100 }),
    'money in an account': company =>
      put(company, 'accounts', { id: 'acCash', name: 'Cash in hand', type: 'cash', number: '', opening: 5 }),
    'opening stock': company => storeItem(company, pen, { openQty: 51 }),
    'opening stock of a new item': company =>
      storeItem(company, { id: 'cap', name: 'Cap', track: true, openQty: 5 }, {}),
    'rounding of tax': company => changeSettings(company, { taxRound: 'none' }),
    'goods that leave with the delivery': company => changeSettings(company, { stockOn: 'delivery' }),
  }
  for (const [name, change] of Object.entries(changes)) {
    const company = shop(sale(FIRST))
    close(company, FIRST)
    // Copied one level deep, which is enough to notice a collection or settings that a refused
    // change has replaced all the same.
    const before = { ...company }
    expect(() => change(company), name).toThrow('This would change closed months')
    expect({ ...company }, name).toEqual(before)
    // The same day, now as lock date instead of closing. That the change then goes through shows
    // that the closing alone had stopped it.
    choose(company, { closedTo: '', lockDate: monthEnd(FIRST) })
    change(company)
  }
})

test('right after the start, too, closed months refuse a setting that they follow from, and no other', () => {
  for (const changes of [{ stockOn: 'delivery' }, { footer: 'Come again', dueDays: 3 }] as const) {
    // Closed by its settings from the start: closeMonth never ran here, so the refusal can't
    // depend on something worked out while closing.
    const company = newCompany({ items: [pen], docs: [sale(FIRST)], settings: { closedTo: monthEnd(FIRST) } })
    openStore(storeWith(company))
    const change = expect(() => changeSettings(company, changes))
    if ('stockOn' in changes) change.toThrow('This would change closed months')
    else change.not.toThrow()
    // Asked a second time on the same company, after a refused change as well as after an accepted
    // one.
    expect(() => changeSettings(company, { taxRound: 'none' })).toThrow('This would change closed months')
  }
})

test('the books of India follow the state: it stays while a month with it is closed', () => {
  const company = shop(sale(FIRST))
  // Company and customer share a state, so the sale carries state tax. Another state for the
  // company would book the tax of the closed sale differently.
  choose(company, { country: 'IN', gstState: '27' })
  put(company, 'customers', { id: 'amal', name: 'Amal', gstState: '27' })
  close(company, FIRST)
  expect(() => changeSettings(company, { gstState: '29' })).toThrow('This would change closed months')
  // Credits count as negative, so a balance below zero shows that the state tax was really booked.
  expect(ledgerBal(company, 'OUT_SGST', monthEnd(FIRST))).toBeLessThan(0)
})

test('an item may cost something else from now on, and closed months keep the old cost', () => {
  const company = shop(sale(FIRST), sale(THIRD))
  const worth = () => [monthEnd(FIRST), monthEnd(SECOND), today()].map(day => stockWorth(company, 'pen', day))
  const price = (cost: number) => storeItem(company, pen, { cost })
  close(company, FIRST)
  // 50 − 2 = 48 pens after the first sale, 46 after the second: 48 × 10 = 480 and 46 × 10 = 460.
  expect(worth()).toEqual([480, 480, 460])
  price(12)
  // The new cost holds from the day after the closed month: 48 × 12 = 576 and 46 × 12 = 552, while
  // the first month stays at 480.
  expect(worth()).toEqual([480, 576, 552])
  close(company, SECOND)
  price(15)
  // Of two costs set while the same months are open, the later one counts: 46 × 20 = 920.
  price(20)
  expect(worth()).toEqual([480, 576, 920])
  expect([ledgerBal(company, 'STOCK'), stockSummary(company)[0]?.value]).toEqual([920, 920])
  expect(ledgerBal(company, 'STOCK', monthEnd(SECOND))).toBe(576)
  askToReopen(company, FIRST, 'It never cost that')
  price(11)
  // With nothing closed any more, the one cost holds for all the time: 48 × 11 = 528 and 46 × 11 =
  // 506.
  expect(worth()).toEqual([528, 528, 506])
})

test('what another computer changed in a closed month is told', () => {
  const company = shop(sale(FIRST))
  close(company, FIRST)
  const late = { id: 'late', docId: sale(FIRST).id, date: `${FIRST}-12`, amount: 13.55, accountId: 'acCash' }
  expect(() => put(company, 'payments', late)).toThrow('is in a closed period')
  // Stored past the check that has just refused it, as a change coming from another device would
  // be.
  quietly(() => put(company, 'payments', late))
  // 63.53 − 13.55 = 49.98. The cash account had no balance at closing, and the snapshot leaves
  // such ledgers out, so its old value reads as 0.
  expect(closeDrift(company)).toEqual([
    { k: 'C:amal', name: 'Amal', was: 63.53, now: 49.98 },
    { k: 'A:acCash', name: 'Cash in hand', was: 0, now: 13.55 },
  ])
  // It has happened, and hinders nobody.
  put(company, 'customers', { id: 'badr', name: 'Badr' })
})

test('where a rule wants it, a month reopens once that is approved, and only once', () => {
  const company = shop(sale(FIRST), sale(SECOND))
  close(company, SECOND)
  const users = ['Accountant', 'Admin'].map(role => ({ ...newUser(role), id: role, name: role }))
  chooseMeta({ login: true, users })
  signInAs('Accountant')
  expect(() => askToReopen(company, SECOND, 'typo fix')).toThrow('Only the Admin can reopen a closed period')
  const steps: ApprovalRule['steps'] = [{ who: ['admin'], mode: 'any' }]
  choose(company, { apprRules: [{ id: 'r', name: 'Closing', kind: 'reopen', min: 0, disc: 0, esc: 0, steps }] })
  expect(askToReopen(company, SECOND, 'typo fix')).toBe('Reopening sent for approval')
  expect(company.settings.closedTo).toBe(monthEnd(SECOND))
  signInAs('Admin')
  const [request] = apprItems(company)
  // Approving runs the release of the approval kind, which opens the month and logs "approved" in
  // place of a name.
  approve(company, request?.id ?? '')
  expect(company.settings.closedTo).toBe(monthEnd(FIRST))
  expect(company.closeLog.at(-1)).toMatchObject({ act: 'reopen', by: 'approved', reason: 'typo fix' })
  close(company, SECOND)
  // The request is used up. Were it released twice, it would open the month that has been closed
  // again since.
  expect(() => approve(company, request?.id ?? '')).toThrow()
  expect(company.settings.closedTo).toBe(monthEnd(SECOND))
  // Signs out, so that later tests don't run as the Admin.
  signInAs('')
})

test('what waits for approval has to be settled before its month closes', () => {
  const company = shop(sale(FIRST), { ...sale(SECOND), appr: 'pending' })
  close(company, FIRST)
  const waiting = `waiting for approval – 1 waiting: Tax Invoice TI-${SECOND}`
  expect(() => close(company, SECOND)).toThrow(`No entries in this month ${waiting}`)
  // It would close with the next month, too.
  expect(() => close(company, THIRD)).toThrow(`No entries in these months ${waiting}`)
})

test('the checks look at all months that close together, and at none that is closed', () => {
  const paid = (month: string) => ({
    id: month,
    docId: sale(month).id,
    date: `${month}-12`,
    amount: 5,
    accountId: 'acBank',
  })
  const company = shop(sale(FIRST), sale(SECOND), sale(THIRD))
  put(company, 'payments', [paid(FIRST), paid(SECOND)])
  // An active employee makes the checks ask for payroll, and the one pay run covers the first
  // month alone.
  put(company, 'employees', { id: 'em', name: 'Em', status: 'active', joinDate: '' } as Employee)
  put(company, 'payruns', { id: 'run', month: FIRST, status: 'paid', rows: [] } as never)
  const warned = () => warningsIn(closeChecks(company, THIRD)).map(({ t, n }) => `${t}: ${n}`)
  const unpaid = [SECOND, THIRD].map(month => `Payroll for ${monthText(month)}: No payroll run for this month`)
  expect(warned()).toEqual([
    'Bank reconciled: Main bank account: 2 line(s) in these months not ticked as cleared',
    ...unpaid,
  ])
  close(company, FIRST)
  expect(warned()[0]).toMatch('1 line(s) in these months')
  close(company, SECOND)
  // The third month has no payment, so the bank warning is gone, and of the two payroll warnings
  // the later one is left.
  expect(warned()).toEqual(unpaid.slice(1))
})
