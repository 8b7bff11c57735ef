/*
 * Gives small companies to the alerts and compares all that they report. The helpers build
 * documents, payments, expenses and vouchers from defaults, and each case changes only the fields
 * that it is about. `told` opens such a company and reduces its alerts to severity and kind, which
 * the large table compares. The tests after it look at the numbers behind the forecast of stock
 * and the risk of customers, and at what `checkAlert` puts away.
 */
import { expect, test, vi } from 'vitest'
import { newCompany } from '../core/company'
import type { Voucher } from '../core/money/ledgers'
import type { Settings } from '../core/settings/settings'
import { openStore, storeWith } from '../core/store'
import type { Doc } from '../core/trade/documents'
import type { Expense } from '../core/trade/expenses'
import type { Payment } from '../core/trade/payments'
import { addDays } from '../core/values/dates'
import { checkAlert, intelAll, keyOf, myAlerts } from './alerts'
import { demandForecast } from './demand'
import { custRisk } from './risk'

const DAY = '2026-06-30'
// `myAlerts` and `checkAlert` are given no day, so the clock has to stand on the same one that
// `intelAll` gets. Only the date is faked; timers run as usual.
vi.useFakeTimers({ now: new Date(`${DAY}T12:00`), toFake: ['Date'] })

type Lists = Parameters<typeof newCompany>[0]

const line = (price: number) => [{ desc: 'Pen', qty: 1, price }]
/**
 * An invoice over 100 that falls due after `DAY`, so that it is not overdue unless a case says so.
 */
const doc = (id: string, more: Partial<Doc> = {}): Doc => ({
  ...{ id, type: 'TI', number: id, date: '2026-06-01', due: '2026-07-30', partyId: 'amal', partyName: 'Amal' },
  lines: line(100),
  ...more,
})
/**
 * The space at the end of the reference is meant: a bill with "b-7" must still count as the same
 * one, whatever the case of its letters.
 */
const bill = (id: string, more: Partial<Doc> = {}) => doc(id, { type: 'PB', partyId: 'basim', ref: 'B-7 ', ...more })

/**
 * Gives each payment and expense an id of its own, across all cases.
 */
let count = 0
/** Money in the bank, on a day of June. */
const paid = (day: number, more: Partial<Payment>): Payment => ({
  ...{ id: `p${++count}`, date: addDays('2026-05-31', day), amount: 50, accountId: 'acBank' },
  ...more,
})
/**
 * Two invoices of one customer and one of another, so that a cheque number can come back with the
 * same customer or with a different one.
 */
const [sales, parties] = [
  [doc('TI-1'), doc('TI-2'), doc('TI-3', { partyId: 'basim', partyName: 'Basim' })],
  {
    customers: [
      { id: 'amal', name: 'Amal' },
      { id: 'basim', name: 'Basim' },
    ],
  },
]
/**
 * Each payment is 50 unless told otherwise, half of an invoice, so two of them don't pay more than
 * is owed.
 */
const money = (...payments: Payment[]): Lists => ({ docs: sales, ...parties, payments })

const spent = (date: string, price: number, more: Partial<Expense> = {}): Expense => ({
  ...{ id: `x${++count}`, number: `EXP-${count}`, date, category: 'Rent', lines: [{ price }] },
  ...more,
})
/** One expense in each month up to May, and one in June. */
const months = (before: readonly number[], now: number): Lists => ({
  expenses: [...before.map((price, at) => spent(`2026-0${5 - at}-10`, price)), spent('2026-06-10', now)],
})

/**
 * Keeps the date of the document and moves only the moment when it was entered: 46 days after 10
 * April is 26 May.
 */
const entered = (days: number, more: Partial<Doc> = {}) =>
  doc('TI-1', { date: '2026-04-10', created: Date.parse(`${addDays('2026-04-10', days)}T10:00`), ...more })

/**
 * Debit and credit are equal, so the voucher balances. The usual date is a Wednesday, which keeps
 * the alert for weekly holidays out of the cases about round amounts.
 */
const voucher = (dr: number, date = '2026-06-24', more: Partial<Voucher> = {}): Lists => ({
  vouchers: [
    {
      ...{ id: 'v', type: 'JV', number: 'JV-1', date, narr: '', cc: '' },
      lines: [
        { acc: 'CAP', dr, cr: 0 },
        { acc: 'SUSP', dr: 0, cr: dr },
      ],
      ...more,
    },
  ],
})

const inCountry = (country: string, lists: Lists): Lists => ({ ...lists, settings: { country } as Partial<Settings> })

/**
 * The sales of `sold` take 3 × 5 × 2 + 3 × 10 × 2 = 90 pens, as `uf` doubles each quantity. That
 * is why 90 are added to the opening stock: what is passed as `openQty` is what remains on `DAY`.
 */
const pen = { id: 'pen', name: 'Pen', unit: 'pcs', track: true, openDate: '2025-01-01' }
/** Ten pens in each of three months, then twenty, sold by the dozen; and what was there before. */
const sold = (openQty: number, more: Partial<Doc>[] = []): Lists => ({
  items: [{ ...pen, openQty: openQty + 90 }],
  docs: [
    ...['2025-12', '2026-01', '2026-02', '2026-03', '2026-04', '2026-05'].map((month, at) =>
      doc(month, { date: `${month}-15`, lines: [{ itemId: 'pen', qty: at < 3 ? 5 : 10, uf: 2, price: 1 }] }),
    ),
    ...more.map((more, at) => doc(`o${at}`, more)),
  ],
})

/**
 * Equal payments for one invoice count up to seven days apart: day 1 and day 8 do, day 1 and day 9
 * don't. Payments on account have only three days and a lower severity. One cheque number is
 * suspicious on two days, but not on a single day, where it may pay two invoices. Three equal
 * payments still give one alert.
 */
const DUPLICATE = 'Possible duplicate payment'
/**
 * The mean covers six months, and the one without an expense counts as zero: 5 × 240 / 6 = 200.
 * June with 501 is more than 2.5 times that and high, 500 is only medium. Exactly 1.5 times the
 * mean, 750 to 500, says nothing, nor does 150 to 50, where the difference is small, nor a history
 * of only two months.
 */
const JUMP = 'Expense jump'
/**
 * Measured against the median and not the mean: with bills of 300, 1,200 is just four times as
 * much and passes, 1,201 doesn't. A bill of 500 passes even where 40 is usual, as it is small in
 * itself.
 */
const LARGE = 'Unusually large expense'
/**
 * Up to 45 days pass, 46 to 120 are low, and more are high. Drafts, imported documents and the
 * sample company are left out, since their late entry is no sign of anything.
 */
const LATE = 'Entered late (back-dated)'
/**
 * A voucher of 5,000 counts where it is at least ten times the usual sale: with sales of 500 it
 * does, with 501 it would need 5,010.
 */
const ROUND = 'Large round manual voucher'
/**
 * The day depends on the country: a Friday counts in Saudi Arabia but not in the Emirates or
 * Pakistan, a Sunday in Pakistan but not in Saudi Arabia.
 */
const HOLIDAY = 'Manual voucher on a weekly holiday'
/**
 * At 22.5 pens a month, 3 last four days and are high, 5 last seven and are low, and 10.5 last
 * fourteen, which is enough. Pens that are ordered but not yet there count as well.
 */
const RUNS_OUT = 'Stock may run out (forecast)'

const told = (lists: Lists) => {
  const company = newCompany(lists)
  openStore(storeWith(company))
  return intelAll(company, DAY).map(({ sev, kind }) => `${sev}: ${kind}`)
}

// The whole list is compared, in its order. A row without expected alerts therefore means that
// nothing at all may be reported, and new data for a case must not set off another kind by
// accident.
test.each<[why: string, lists: Lists, ...expected: string[]]>([
  [
    'one invoice paid twice in a week',
    money(paid(1, { docId: 'TI-1' }), paid(8, { docId: 'TI-1' })),
    `high: ${DUPLICATE}`,
  ],
  ['a day later', money(paid(1, { docId: 'TI-1' }), paid(9, { docId: 'TI-1' }))],
  ['another amount', money(paid(1, { docId: 'TI-1' }), paid(2, { docId: 'TI-1', amount: 50.01 }))],
  ['three times in three days', money(...[1, 2, 3].map(day => paid(day, { docId: 'TI-1' }))), `high: ${DUPLICATE}`],
  ['a bounced one', money(paid(1, { docId: 'TI-1', status: 'bounced' }), paid(2, { docId: 'TI-1' }))],
  ['a credit note', money(paid(1, { docId: 'TI-1', cnApp: 'TI-2' }), paid(2, { docId: 'TI-1' }))],
  [
    'one cheque entered on two days',
    money(paid(1, { docId: 'TI-1', chqNo: '77' }), paid(2, { docId: 'TI-2', chqNo: '77' })),
    `high: ${DUPLICATE}`,
  ],
  [
    'one cheque for two invoices',
    money(paid(1, { docId: 'TI-1', chqNo: '77' }), paid(1, { docId: 'TI-2', chqNo: '77' })),
  ],
  ['cheques of two customers', money(paid(1, { docId: 'TI-1', chqNo: '77' }), paid(2, { docId: 'TI-3', chqNo: '77' }))],
  [
    'two cheques for one invoice',
    money(paid(1, { docId: 'TI-1', chqNo: '77' }), paid(1, { docId: 'TI-1', chqNo: '78' })),
  ],
  [
    'on account within three days',
    money(paid(1, { partyId: 'amal', ptype: 'c' }), paid(4, { partyId: 'amal', ptype: 'c' })),
    `medium: ${DUPLICATE}`,
  ],
  ['after four', money(paid(1, { partyId: 'amal', ptype: 'c' }), paid(5, { partyId: 'amal', ptype: 'c' }))],
  [
    'two small expenses',
    {
      expenses: [spent('2026-06-10', 20, { id: 'a' }), spent('2026-06-10', 20, { id: 'b' })],
      payments: [paid(10, { expId: 'a', amount: 20 }), paid(10, { expId: 'b', amount: 20 })],
    },
    'high: Cash / bank below zero',
  ],

  [
    'a bill entered twice',
    { docs: [bill('PB-1'), bill('PB-2', { ref: 'b-7' })] },
    'high: Same supplier invoice entered twice',
  ],
  ['one that is cancelled', { docs: [bill('PB-1'), bill('PB-2', { status: 'cancelled' })] }],
  ['one of another supplier', { docs: [bill('PB-1'), bill('PB-2', { partyId: 'dana' })] }],
  [
    'an expense entered twice',
    {
      expenses: [
        spent('2025-01-01', 9, { ref: 'K1', payee: 'DEWA' }),
        spent('2026-01-01', 9, { ref: 'k1', payee: 'Dewa' }),
      ],
    },
    'high: Same bill entered twice',
  ],
  [
    'no reference',
    { expenses: [spent('2025-01-01', 9, { payee: 'DEWA' }), spent('2025-01-01', 9, { payee: 'DEWA' })] },
  ],

  // A mean of 200, and 2.5 times as much.
  ['a dear month', months([240, 240, 240, 240, 240], 501), `high: ${JUMP}`],
  ['not quite so dear', months([240, 240, 240, 240, 240], 500), `medium: ${JUMP}`],
  ['less than 1.5 times the mean', months([600, 600, 600, 600, 600], 750)],
  ['hardly above it', months([60, 60, 60, 60, 60], 150)],
  ['only two months before', months([240, 240], 5000)],
  ['a large bill', months([300, 300, 300, 300, 300], 1201), `high: ${JUMP}`, `medium: ${LARGE}`],
  ['four times the median', months([300, 300, 300, 300, 300], 1200), `high: ${JUMP}`],
  ['a large one that is small', months([40, 40, 40, 40, 40], 500), `high: ${JUMP}`],

  ['entered 45 days late', { docs: [entered(45)] }],
  ['46 days', { docs: [entered(46)] }, `low: ${LATE}`],
  ['120 days', { docs: [entered(120)] }, `low: ${LATE}`],
  ['121 days', { docs: [entered(121)] }, `high: ${LATE}`],
  ['a draft', { docs: [entered(46, { draftOnly: true })] }],
  ['an imported one', { docs: [entered(46)], importLog: [{ id: 'i', added: [{ arr: 'docs', id: 'TI-1' }] } as never] }],
  ['a sample', { docs: [entered(46)], settings: { name: 'Shop (Sample) ' } as Partial<Settings> }],

  ['a round voucher', { ...voucher(5000), docs: [doc('TI-1', { lines: line(500) })] }, `medium: ${ROUND}`],
  ['less than ten usual sales', { ...voucher(5000), docs: [doc('TI-1', { lines: line(501) })] }],
  ['not round', voucher(5500)],
  ['smaller', voucher(4000)],
  ['a note', voucher(5000, undefined, { memo: true })],
  ['a gift card', voucher(5000, undefined, { giftSale: 1 })],
  ['a Friday in Saudi Arabia', inCountry('SA', voucher(10, '2026-06-26')), `low: ${HOLIDAY}`],
  ['in the Emirates', inCountry('AE', voucher(10, '2026-06-26'))],
  ['in Pakistan', inCountry('PK', voucher(10, '2026-06-26'))],
  ['a Sunday in Pakistan', inCountry('PK', voucher(10, '2026-06-28')), `low: ${HOLIDAY}`],
  ['in Saudi Arabia', inCountry('SA', voucher(10, '2026-06-28'))],

  [
    'an account below zero',
    { accounts: [{ id: 'b', name: 'Bank', type: 'bank', number: '', opening: -0.01 }] },
    'high: Cash / bank below zero',
  ],
  ['an empty one', { accounts: [{ id: 'b', name: 'Bank', type: 'bank', number: '', opening: 0 }] }],

  ['stock for four days', sold(3), `high: ${RUNS_OUT}`],
  ['for seven', sold(5), `low: ${RUNS_OUT}`],
  ['for fourteen', sold(10.5)],
  ['more on its way', sold(5, [{ type: 'PO', lines: [{ itemId: 'pen', qty: 29, price: 1 }] }])],
])('%s', (_, lists, ...expected) => expect(told(lists)).toEqual(expected))

test('stock lasts as long as the last months say, and kits take their parts', () => {
  const company = newCompany(sold(5))
  const [row] = demandForecast(company, DAY)
  // Sales doubled from 10 to 20, hence a trend of 1, yet the forecast is only one and a half times
  // the average: 22.5 to 15. In a month of 30 days, 5 pens then last 6.7 days, rounded to 7.
  expect(row).toMatchObject({ hist: [10, 10, 10, 20, 20, 20], avg: 15, trend: 1, fc: 22.5, st: 5, cover: 7, need: 29 })

  const { items = [], docs = [] } = sold(5)
  const set = { id: 'set', name: 'Set', kit: [{ itemId: 'pen', qty: 10 }] }
  const sets = doc('s', { date: '2026-05-01', lines: [{ itemId: 'set', qty: 1, price: 9 }] })
  // One set takes ten pens, so May rises from 20 to 30 and the stock falls from 5 to -5. Stock
  // below zero covers 0 days, not a negative number. The set has no row of its own.
  expect(demandForecast(newCompany({ items: [...items, set], docs: [...docs, sets] }), DAY)).toMatchObject([
    { id: 'pen', hist: [10, 10, 10, 20, 20, 30], st: -5, cover: 0 },
  ])
})

test('a customer is as risky as he owes, pays and bounces', () => {
  const due = '2026-05-01'
  const open = doc('TI-1', { due, lines: line(1000) })
  const before = doc('TI-0', { due, lines: line(500) })
  // The smaller invoice is paid in full, ten days after it was due. This alone makes the average
  // of 10 days; the larger one stays open and overdue.
  const late = paid(0, { docId: 'TI-0', amount: 500, date: addDays(due, 10) })
  const bounced = paid(0, { docId: 'TI-0', amount: 500, status: 'bounced' })
  // A credit note that is set off is no payment by the customer: it must not change the average of
  // days late, though its date is a month after the invoice was due.
  const note = paid(0, { docId: 'TI-1', amount: 0.01, cnApp: 'TI-0' })
  const riskOf = (payments: Payment[], creditLimit = 0) => {
    const company = newCompany({
      docs: [open, before],
      payments,
      customers: [{ id: 'amal', name: 'Amal', creditLimit }],
    })
    openStore(storeWith(company))
    const [{ bal, over, late, score, level }] = custRisk(company) as [ReturnType<typeof custRisk>[number]]
    return [bal, over, late, score, level, intelAll(company, DAY).map(({ why }) => why)]
  }
  // A score of 50 is only medium and raises no alert.
  expect(riskOf([late, note])).toEqual([1000, 1000, 10, 50, 'Medium', []])
  // The bounced payment adds 15 points, which makes the risk high and brings the alert. It pays
  // nothing, so the balance stays at 1,000.
  expect(riskOf([late, bounced])).toEqual([
    ...[1000, 1000, 10, 65, 'High'],
    ['Overdue 1,000.00 of 1,000.00, pays 10 days late on average, 1 bounced cheque(s)'],
  ])
  // Owing exactly the credit limit costs nothing; one more than the limit adds 15 points. The
  // limit of 0 in the cases above counts as no limit.
  expect(riskOf([late], 1000)[3]).toBe(50)
  expect(riskOf([late], 999)[3]).toBe(65)
})

test('what was checked stays away, but for stock that runs out in another month', () => {
  const company = newCompany({ ...sold(5), ...voucher(5000) })
  openStore(storeWith(company))
  // The voucher comes first, as its alert is medium and the one for the stock is low.
  const [large, stock] = myAlerts(company).map(keyOf) as [string, string]
  for (const key of [large, stock]) checkAlert(company, key)
  expect(myAlerts(company)).toEqual([])
  expect(company.audit.map(({ detail }) => detail)).toEqual([`${ROUND} · Journal JV-1`, `${RUNS_OUT} · Pen`])
  // A day later the month is another one, and so is the key of the stock alert, which makes it
  // new. The key of the voucher is the same as before, so it stays away.
  expect(intelAll(company, '2026-07-01').map(({ kind }) => kind)).toEqual([RUNS_OUT])
  // Only an alert that is still open can be checked, so a second time fails and can't add to the
  // audit.
  expect(() => checkAlert(company, large)).toThrow('no longer there')
})
