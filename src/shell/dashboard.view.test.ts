/*
 * Opens small made-up companies on the dashboard, with the date held at 15 March 2026, and
 * compares the texts on the page with figures worked out by hand. The first test draws tiles,
 * alert and lists from one set of books. The others cover alerts that compete for places, what
 * permissions hide, and the setup card. Each test begins with open, which replaces the store and
 * draws, and afterEach brings back the real clock and signs the user out.
 */
import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import { signInAs } from '../core/access/access'
import { newUser, type User } from '../core/access/users'
import { type Company, newCompany } from '../core/company'
import { sampleCo } from '../core/sample/sample'
import { chooseMeta, openStore, ST, storeWith } from '../core/store'
import type { Doc } from '../core/trade/documents'
import { listen, render } from '../core/ui/page'
import { forgetScreen, S } from '../core/ui/state'
import { run, texts } from '../core/ui/testing'
import { install } from '../modules'
import { NAV } from './menu/menu.view'

beforeAll(() => {
  install()
  listen()
})
afterEach(() => {
  vi.useRealTimers()
  signInAs('')
})

function open(company: Company) {
  // Only Date is faked: real timers go on, so awaited actions can still settle.
  vi.useFakeTimers({ now: new Date('2026-03-15T12:00'), toFake: ['Date'] })
  openStore(storeWith(company))
  forgetScreen([])
  S.view = 'dash'
  render()
}
const tiles = () => texts('.kpi').map(text => text?.replace('KWD ', ''))

const doc = (type: string, id: string, lines: Doc['lines'], more: Partial<Doc> = {}): Doc => ({
  id,
  type,
  number: id,
  date: '2026-03-10',
  partyId: 'amal',
  partyName: 'Amal',
  lines,
  ...more,
})
const bolts = { itemId: 'bolt', desc: 'Bolt' }

/**
 * The draft, the cancelled invoice and the one from February must stay out of the sales of March.
 * A box is 12 pcs and a Set takes 2 bolts, so stock has to be counted in pcs.
 */
const factory = () =>
  newCompany({
    settings: { currency: 'KWD', currencySymbol: 'KWD', decimals: 3 },
    customers: [{ id: 'amal', name: 'Amal', creditLimit: 100 }],
    suppliers: [{ id: 'badr', name: 'Badr' }],
    items: [
      { id: 'bolt', name: 'Bolt', unit: 'pcs', track: true, cost: 2, openQty: 100 },
      { id: 'set', name: 'Set', unit: 'set', kit: [{ itemId: 'bolt', qty: 2 }] },
    ],
    docs: [
      doc('TI', 'box', [{ ...bolts, qty: 1, uf: 12, unit: 'box', price: 60, tax: 5 }], { due: '2026-03-12' }),
      doc('INV', 'dollars', [{ itemId: 'set', desc: 'Set', qty: 2, price: 100 }], { cur: 'USD', rate: 0.3 }),
      doc('CN', 'back', [{ ...bolts, qty: 3, price: 10 }]),
      doc('INV', 'counter', [{ desc: 'Cutting', qty: 1, price: 10 }], { partyId: '', partyName: '' }),
      doc('TI', 'draft', [{ ...bolts, qty: 9, price: 100 }], { draftOnly: true }),
      doc('TI', 'void', [{ ...bolts, qty: 9, price: 100 }], { status: 'cancelled' }),
      doc('TI', 'before', [{ desc: 'Visit', qty: 1, price: 40 }], { date: '2026-02-28' }),
      doc(
        'PB',
        'bill',
        [
          { ...bolts, qty: 10, price: 2 },
          { desc: 'Rags', qty: 1, price: 20, tax: 5 },
        ],
        { partyId: 'badr' },
      ),
    ],
    expenses: [{ id: 'e', number: 'E', date: '2026-03-02', category: '', lines: [{ price: 5, tax: 5 }] }],
    payments: [{ id: 'p', docId: 'box', date: '2026-03-11', amount: 13 }],
  })

test('the figures of a month, in dinars', async () => {
  open(factory())
  // Sales include tax: 63 + 60 (200 dollars at 0.3) − 30 + 10 = 103. Profit leaves it out: 100 −
  // 25 of expenses − 26 for bolts = 49. Bolts sold are 12 + 4 − 3 = 13, which leaves 100 + 10 − 13
  // = 97 at 2, or 194. Customers owe 103 + 40 from February − 13 paid = 130. The bill of 41 and
  // the expense of 5.250 make 46.250.
  expect(tiles()).toEqual([
    'Sales103.0004 invoices & notes',
    'Expenses25.0001 entry',
    'Net profit49.00049% margin · after cost of goods',
    'Money received13.000from customers',
    'Customers owe you130.000receivable · 1 overdue',
    'You owe46.250payable to suppliers & bills',
    'Cash & bank13.0002 accounts',
    'Stock value194.0001 item · 0 low',
  ])
  // These 120 are the 130 above without the counter sale of 10, which names no customer.
  expect(texts('.alert')).toEqual(['Amal is over credit limit (KWD 120.000 / KWD 100.000)'])
  // Without tax, and with the credit note taken off: Bolt is 12 − 3 = 9 pcs for 60 − 30.
  expect(texts('#dash-items li')).toEqual(['1 Set2 set 60', '2 Bolt9 pcs 30', '3 Cutting1 10'])
  // With the credit note that wasn't taken off yet, they come to what customers owe.
  expect(texts('#dash-ages b')).toEqual(['110', '50', '0', '0', '0', '−30'])
  await run('dashP', 'last')
  expect(texts('.kpi .v').slice(0, 3)).toEqual(['KWD 40.000', 'KWD 0.000', 'KWD 40.000'])
})

const employee = (name: string, visaExpiry: string) => ({ id: name, name, visaExpiry }) as Company['employees'][number]
const cheque = (chqNo: string) => ({ id: chqNo, chqNo, date: '2026-03-17', amount: 5, partyId: 'amal' })

test('alerts of single records share their places; they lead to screens that exist', () => {
  const { settings, customers } = factory()
  open(
    newCompany({
      settings,
      customers,
      employees: ['03-01', '03-15', '03-16', '04-14', '04-15', '03-20'].map((day, i) =>
        employee(`E${i}`, `2026-${day}`),
      ),
      payments: ['1', '2', '3', '4', '5'].map(cheque),
    }),
  )
  // Four visas leave four of the eight places, so cheque 5 is dropped. E3 and E4, 30 and 31 days
  // away, aren't told.
  expect(texts('.alert')).toEqual([
    'Visa of E0 expired',
    'Visa of E1 expires in 0 days',
    'Visa of E2 expires in 1 day',
    'Visa of E5 expires in 5 days',
    ...['1', '2', '3', '4'].map(number => `Cheque ${number} for KWD 5.000 due 17 Mar 2026`),
  ])
  expect(texts('button.alert')).toEqual(texts('.alert'))
})

const titles = () => [...texts('.kpi > :first-child'), ...texts('#screen-dash h2')]

test.each<[string, User['perms'], string[]]>([
  ['only sales', { dash: 'view', sales: 'view' }, ['Sales']],
  ['purchases', { dash: 'view', purch: 'view' }, []],
  ['stock without its cost', { dash: 'view', stock: 'view', rep: 'view', acc: 'view' }, ['Cash & bank']],
])('whoever may see %s', (_, perms, figures) => {
  open(sampleCo())
  // With empty rights, nothing that tells a cost is drawn, even for screens the user may see: that
  // keeps Stock value out of the third row.
  const user = { ...newUser('Custom role'), id: 'u', name: 'Sara', perms, rights: {} }
  chooseMeta({ login: true, users: [user, { ...newUser('Admin'), id: 'a' }] })
  signInAs('u')
  render()
  expect(texts('.kpi > :first-child')).toEqual(figures)
  expect(titles().filter(title => /profit|Stock value/.test(title ?? ''))).toEqual([])
  // Quick create leaves out what the user may not click, which here is all of it. The period
  // buttons have no btn class, so they aren't found.
  const buttons = [...document.querySelectorAll(':is(.band, .body) .btn:not([hidden])')]
  // Reminders are for everybody, and so are the star and the help beside the title.
  expect(
    buttons.filter(button => !button.closest('#dash-tasks, .title')).map(({ textContent }) => textContent),
  ).toEqual(['Ask'])
  // Nobody here may see expenses, and only who sees invoices is told how many are overdue.
  expect(document.body.textContent).not.toContain('EXP-')
  // By then open invoices of the sample are overdue, so a count of 0 comes from the missing
  // permission.
  vi.setSystemTime('2099-01-01')
  const overdue = NAV.find(({ k }) => k === 'ebdocs')?.count?.() ?? 0
  expect(overdue > 0).toBe(perms?.sales !== undefined)
})

test('an Admin sees what a new company still needs, until he hides it there', async () => {
  open(newCompany({ settings: { name: 'Noor', address: 'Souk 4' }, customers: [{ id: 'amal', name: 'Amal' }] }))
  expect(texts('#setup h2')).toEqual(['Getting started · 3 of 7'])
  expect(texts('#setup .pri')).toEqual(['○ First item or service'])
  await run('setupHide')
  expect(texts('#setup')).toEqual([])
  // Hiding belongs to one company: another still shows its card. The new current is set first,
  // because the store opened next copies meta and holds only that company.
  chooseMeta({ current: 'other' })
  openStore({ ...ST, cos: { other: sampleCo() } })
  render()
  expect(texts('#setup .pri')).toEqual(['○ Company details and logo'])
})
