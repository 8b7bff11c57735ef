/*
 * Tests tax from the rate on a line to the ledgers, the tax summary and the return. Most tests
 * open a fresh company in one country with `companyIn`, then either store through the program's
 * own functions or use `put` to place a record without their checks and additions. The second way
 * serves to set up records that those functions would have changed or refused. Expected rates hang
 * on the day of the document, so the dates lie on both sides of a change of rate.
 */
import { beforeAll, expect, test } from 'vitest'
import { newEntry, runRecurring, storeSchedule } from '../automation/schedules'
import { balances } from '../books/balances'
import { allLedgers } from '../books/ledgers'
import { vatFigures } from '../books/taxreturn'
import { type Company, newCompany } from '../core/company'
import { byId, put } from '../core/records/records'
import { changeSettings } from '../core/settings/changesettings'
import type { Settings } from '../core/settings/settings'
import { openStore, storeWith } from '../core/store'
import type { Doc, DocLine, RecurringRule } from '../core/trade/documents'
import { docTotals } from '../core/trade/documents'
import type { Party } from '../core/trade/parties'
import { today } from '../core/values/dates'
import { dateChanged } from '../documents/changes/changing'
import { duplicate } from '../documents/changes/copying'
import { itemToLine } from '../documents/lines'
import { makeDocument } from '../documents/making'
import { docChecks, storeDocument } from '../documents/storing'
import { newExpense, storeExpense } from '../finance/expenses/expenses'
import { newFund, newPettyVoucher, storeFund, storePettyVoucher } from '../finance/petty/petty'
import { taxRows } from '../printing/sums'
import { coState, docPos, GST_PARTS, install, TAX_LEDGERS } from './gst'
import { addTaxCode, checkTaxes, deleteTaxCode, endTaxCode, lineCode, taxCodes, taxWarnings } from './taxcodes'
import { taxSummary } from './taxsummary'

// The `install` called here is that of `gst`, not that of the settings card, so `checkTaxes` has
// to be added by hand. Without it, storing a zero-rated line with 5% tax would not be refused.
beforeAll(() => {
  install()
  docChecks.push(checkTaxes)
})

/** A company that works in a country since its first day. */
function companyIn(country: string, settings: Partial<Settings> = {}): Company {
  const company = newCompany({})
  openStore(storeWith(company))
  changeSettings(company, { country, ...settings })
  return company
}

/** A document with one line at the usual tax of its day. */
function trade(company: Company, type: string, date: string, price: number, more: Partial<Doc> = {}): Doc {
  const doc = makeDocument(company, type, { date, partyName: 'Amal', ...more })
  // Fills the line that `makeDocument` made instead of replacing it, because that line already
  // bears the usual tax of the day. Lines that the caller gives stay untouched.
  if (!more.lines) Object.assign(doc.lines[0] as DocLine, { desc: 'Work', price })
  return storeDocument(company, doc)
}

/**
 * Wide enough for the fixed dates below and, until the end of 2030, for what is dated today.
 */
const ALL = { from: '2000-01-01', to: '2030-12-31' }

// Each row has the last day before a change of rate, or before a new period, and the day after it,
// then the percent expected on each. The rows with equal rates show that nothing moves where no
// change is due.
test.each([
  ['AE', '2025-12-31', '2026-01-01', 5, 5],
  ['SA', '2020-06-30', '2020-07-01', 5, 15],
  ['BH', '2021-12-31', '2022-01-01', 5, 10],
  ['IN', '2026-03-31', '2026-04-01', 18, 18],
  ['PK', '2026-06-30', '2026-07-01', 18, 18],
  ['GB', '2026-03-31', '2026-04-01', 20, 20],
  ['KW', '2025-12-31', '2026-01-01', 0, 0],
])(
  'in %s, what is sold and bought on %s and %s bears %d and %d percent, and summary, return and books agree',
  (country, before, after, old, now) => {
    const company = companyIn(country, { taxId: country === 'IN' ? '27AAPFU0939F1ZV' : '' })
    for (const date of [before, after]) {
      trade(company, 'TI', date, 1000)
      trade(company, 'PB', date, 400)
    }
    // The odd price makes a tax with more than two decimals, so that rounding has something to do
    // in all three sums.
    put(company, 'expenses', {
      id: 'x',
      number: 'X',
      date: after,
      category: 'Rent',
      lines: [{ price: 100.1, tax: now }],
    })
    // On each day 1000 is sold and 400 bought, which leaves tax on 600, or 6 for each percent. The
    // expense takes off 1.001 for each percent of the later rate. In SA this is 6 × 20 − 15.015 =
    // 104.985.
    const due = 6 * (old + now) - 1.001 * now
    const rows = taxSummary(company, ALL)
    const net = rows.reduce((sum, { side, tax }) => sum + (side === 'Sales' ? tax : -tax), 0)
    const ledgers = balances(company)
    // Tax on sales stands in the ledgers as a negative balance and tax on purchases as a positive
    // one. Subtracting both gives the tax due with the same sign as `net`.
    const booked = [...TAX_LEDGERS.out, ...TAX_LEDGERS.in].reduce((sum, id) => sum - (ledgers.get(id) ?? 0), 0)
    expect(rows.filter(({ code }) => code.startsWith('?'))).toEqual([])
    // One decimal is enough here, since `due` is not rounded while the booked tax is. Summary,
    // return and books must agree far more closely with each other.
    expect(net).toBeCloseTo(due, 1)
    expect(vatFigures(company, ALL).net).toBeCloseTo(net, 6)
    expect(booked).toBeCloseTo(net, 6)
  },
)

const MAHARASHTRA = '27AAPFU0939F1ZV'
const KARNATAKA = '29AAPFU0939F1ZR'

// 18% of 555.61 is 100.0098, rounded to 100.01. That cannot be halved in whole hundredths, so CGST
// takes 50.01 and the other half 50, while IGST takes it whole. A `pos` that is no state code
// leaves the place unknown: the tax is split as in the home state, and no place is printed.
test.each<[string, string, Partial<Doc>, string[], string[]]>([
  [
    'in its state',
    MAHARASHTRA,
    { partyTax: MAHARASHTRA },
    ['OUT_CGST 50.01', 'OUT_SGST 50'],
    ['CGST 9%', 'SGST 9%', 'Place of supply: 27 Maharashtra'],
  ],
  ['to nobody knows where', MAHARASHTRA, { pos: true }, ['OUT_CGST 50.01', 'OUT_SGST 50'], ['CGST 9%', 'SGST 9%']],
  [
    'to another state',
    MAHARASHTRA,
    { partyTax: KARNATAKA.toLowerCase() },
    ['OUT_IGST 100.01'],
    ['IGST 18%', 'Place of supply: 29 Karnataka'],
  ],
  [
    'where the user says',
    MAHARASHTRA,
    { partyTax: MAHARASHTRA, pos: '29' },
    ['OUT_IGST 100.01'],
    ['IGST 18%', 'Place of supply: 29 Karnataka'],
  ],
  [
    'in a union territory',
    '04AAPFU0939F1ZV',
    { pos: '04' },
    ['OUT_CGST 50.01', 'OUT_UTGST 50'],
    ['CGST 9%', 'UTGST 9%', 'Place of supply: 04 Chandigarh'],
  ],
])('an Indian company that sells %s books and prints the parts of its tax', (_, taxId, content, booked, printed) => {
  const company = companyIn('IN', { taxId })
  const doc = trade(company, 'TI', '2026-01-05', 555.61, content)
  const taxes = [...balances(company)].filter(([id]) => /^(OUT|IN|VAT)_/.test(id))
  // Turns the sign so that tax on sales reads as positive, drops the dust of floating point, and
  // sorts, so that the order of the ledgers does not matter.
  expect(taxes.map(([id, balance]) => `${id} ${-Number(balance.toFixed(6))}`).sort()).toEqual(booked)
  expect(taxRows(company, doc, docTotals(company, doc), 'GST').map(({ label }) => label)).toEqual(printed)
})

test('books in India follow a customer who moves, and a state that is set later', () => {
  const company = companyIn('IN')
  put(company, 'customers', { id: 'amal', name: 'Amal', gstState: '29' })
  trade(company, 'TI', '2026-01-05', 1000, { partyId: 'amal' })
  const igst = () => balances(company).get('OUT_IGST') ?? 0
  const seen = [igst()]
  changeSettings(company, { gstState: '27' })
  seen.push(igst())
  put(company, 'customers', { id: 'amal', name: 'Amal', gstState: '27' })
  // The invoice is never stored again, so the books must work out its parts anew each time.
  // Without a home state there is no IGST; with home 27 and customer 29 it is 18% of 1000, booked
  // as −180; once the customer is in 27 too, it is gone. The last `igst()` runs after that move.
  expect([...seen, igst()]).toEqual([0, -180, 0])
})

test('the tax on an expense follows the number that its supplier had when it was saved, whoever makes it', () => {
  const company = companyIn('IN', { taxId: MAHARASHTRA })
  // `near` shares the company's state, 27, and `far` is in 29, so a purchase from `far` should
  // bear IGST.
  const [near, far] = [MAHARASHTRA, '29AAPFU0939F1ZR'].map(taxId => ({ id: taxId, name: taxId, taxId })) as [
    Party,
    Party,
  ]
  put(company, 'suppliers', [near, far])
  const booked = () => {
    // The figures come in the order of `GST_PARTS`: the first two are the halves of a purchase in
    // the home state, the last is IGST.
    const parts = GST_PARTS.map(part => Math.round(balances(company).get(`IN_${part}`) ?? 0))
    const summary = taxSummary(company, ALL)
    expect(GST_PARTS.map(part => Math.round(summary.reduce((sum, row) => sum + (row.parts[part] ?? 0), 0)))).toEqual(
      parts,
    )
    return parts
  }
  const lines = [{ desc: 'Rent', price: 1000, tax: 18 }]
  const expense = { ...newExpense(company), lines, supplierId: far.id }
  // An older version stored it.
  put(company, 'expenses', { ...expense, id: 'old', number: 'old' })
  // `put` goes past `storeExpense`, so the supplier's number was not kept with the expense. Its
  // 180 is therefore split into 90 and 90, although `far` is in another state.
  expect(booked()).toEqual([90, 90, 0, 0])

  storeExpense(company, expense)
  const fund = { ...newFund(), float: 9000 }
  storeFund(company, fund)
  storePettyVoucher(company, { ...newPettyVoucher(company, fund.id), payee: far.name, amount: 100, tax: 18 })
  // Due today, so that `runRecurring` makes the expense at once.
  const rent = { ...newEntry(company, 'exp', 'Rent'), payee: far.name, amount: 1000, tax: 18, next: today() }
  storeSchedule(company, rent)
  const rule = byId(company.recurring, rent.id) as RecurringRule
  put(company, 'recurring', { ...rule, snap: { ...rule.snap, supplierId: far.id } })
  runRecurring()
  // The stored expense adds 180 of IGST, the petty voucher 18 and the recurring rent 180, which
  // makes 378. The old expense keeps its halves.
  expect(booked()).toEqual([90, 90, 0, 378])

  // He moves, and somebody corrects what was bought before.
  put(company, 'suppliers', { ...far, taxId: MAHARASHTRA })
  // Only the description changes, so the expense keeps the number that `far` had before, and stays
  // with IGST although `far` is now in 27.
  storeExpense(company, { ...expense, desc: 'Rent of March' })
  expect(booked()).toEqual([90, 90, 0, 378])
  storeExpense(company, { ...expense, supplierId: near.id })
  // Another supplier does count: the 180 of this expense leaves IGST, 378 − 180 = 198, and adds 90
  // to each half.
  expect(booked()).toEqual([180, 180, 0, 198])
})

test('only Indian companies see ledgers for the parts of the tax, and whoever has booked on them', () => {
  const offered = (company: Company) =>
    allLedgers(company)
      .filter(({ id }) => /GST$/.test(id))
      .map(({ id }) => id)
  // Four parts, each with one ledger for sales and one for purchases.
  expect(offered(companyIn('IN'))).toHaveLength(8)
  const company = companyIn('AE')
  expect(offered(company)).toEqual([])
  const lines = [
    { acc: 'IN_IGST', dr: 5, cr: 0 },
    { acc: 'SUSP', dr: 0, cr: 5 },
  ]
  // A voucher that books on a single part brings back that ledger alone, so its balance does not
  // vanish from the list in a company outside India.
  put(company, 'vouchers', { id: 'v', type: 'JV', number: '1', date: '2026-01-01', narr: '', cc: '', lines })
  expect(offered(company)).toEqual(['IN_IGST'])
})

// Without a category, a rate above 0 is looked up among the standard-rated codes, and 0 among
// those that bear no tax, where the first in the list wins: ZR before EX. The old 12% slab still
// gives GST12 on the day after its end, because `lineCode` falls back to a code that is not valid
// that day.
test.each<[string, string, Partial<DocLine>, string | undefined]>([
  ['AE', '2026-01-01', { tax: 5 }, 'SR'],
  ['AE', '2026-01-01', { tax: 0 }, 'ZR'],
  ['AE', '2026-01-01', { tax: '0', taxCat: 'E' }, 'EX'],
  ['AE', '2026-01-01', { tax: 5, taxCat: 'AE' }, 'RC'],
  ['AE', '2026-01-01', { tax: 7 }, undefined],
  ['SA', '2020-06-30', { tax: 5 }, 'SR'],
  ['GB', '2026-01-01', { tax: 5 }, 'R5'],
  ['KW', '2026-01-01', { tax: 0 }, 'NT'],
  ['IN', '2025-09-21', { tax: 12 }, 'GST12'],
  ['IN', '2025-09-22', { tax: 12 }, 'GST12'],
])('in %s on %s, the code of %j is %s', (country, day, line, code) => {
  expect(lineCode(companyIn(country), line, day)?.code).toBe(code)
})

test('odd taxes are told after saving, and tax where there can be none is refused', () => {
  const warned = (country: string, line: Partial<DocLine>, more: Partial<Doc> = {}) => {
    const company = companyIn(country)
    // The first day on which the old Indian slabs are no longer valid.
    const doc = makeDocument(company, 'TI', {
      date: '2025-09-22',
      lines: [{ qty: 1, price: 100, desc: 'Work', ...line }],
      ...more,
    })
    return taxWarnings(company, doc)
  }
  expect(warned('AE', { tax: 5 })).toEqual([])
  expect(warned('AE', { tax: 7 })).toEqual(['Line 1: 7% is not a VAT rate in force on 22 Sep 2025'])
  expect(warned('IN', { tax: 12 })).toEqual([
    'Line 1: code GST12 is only valid until 21 Sep 2025 – Most items moved to 5% / 18% / 40% from 22 Sep 2025',
    'Place of supply is not set – CGST + SGST assumed. Set it under the customer GSTIN.',
  ])
  expect(warned('IN', { tax: 18 }, { pos: '27' })).toEqual([])

  const company = companyIn('AE')
  const doc = makeDocument(company, 'TI', {
    partyName: 'Amal',
    lines: [{ qty: 1, price: 100, desc: 'Work', tax: 5, taxCat: 'Z' }],
  })
  // `checkTaxes` lets everything pass when it gets no `gave`, so this also shows that
  // `storeDocument` hands one over here.
  expect(() => storeDocument(company, doc, doc)).toThrow('Line 1: Zero-rated cannot have 5% tax')
})

test('a company adds codes of its own, which end but stay where they are used', () => {
  const company = companyIn('AE')
  const code = { code: ' r10 ', name: 'Tourism', cat: 'S' as const, rate: 10, from: '', to: '' }
  // Gives back a function, so that `toThrow` can run it and catch the Refusal; a plain addition
  // therefore needs the second pair of brackets.
  const add =
    (change = {}) =>
    () =>
      addTaxCode(company, { ...code, ...change })
  add()()
  // The code was given as " r10 " and is stored trimmed and in capitals, after the codes of the
  // country.
  expect(taxCodes(company).at(-1)).toMatchObject({ code: 'R10', rate: 10 })
  expect(add({ code: 'SR' })).toThrow('That code already exists')
  expect(add({ code: 'ZZ', cat: 'Z' })).toThrow('Zero-rated must be 0%')
  expect(add({ code: 'a b' })).toThrow('Give a short code (letters / numbers) and a name')
  expect(add({ code: 'X', from: '2026-02-01', to: '2026-01-01' })).toThrow('“Until” is before “from”')
  // The line names no code. It counts as a use of R10 because `lineCode` finds that code from the
  // rate of 10%.
  put(company, 'docs', makeDocument(company, 'TI', { lines: [{ qty: 1, price: 100, desc: 'Tour', tax: 10 }] }))
  expect(() => deleteTaxCode(company, 'R10')).toThrow('Used on documents')
  // Ending a code is allowed while documents use it, even with a day in the past.
  endTaxCode(company, 'R10', '2020-12-31')
  expect(taxCodes(company).at(-1)).toMatchObject({ code: 'R10', to: '2020-12-31' })
  // Without lines the document uses no code any more, so the deletion goes through.
  put(company, 'docs', { ...(company.docs[0] as Doc), lines: [] })
  deleteTaxCode(company, 'R10')
  expect(taxCodes(company).some(({ code }) => code === 'R10')).toBe(false)
})

test('items and copies are taxed as on the day of their document, but what comes back as it was', () => {
  const company = companyIn('SA')
  put(company, 'items', [
    { id: 'pen', name: 'Pen', price: 10, tax: 15 },
    { id: 'book', name: 'Book', price: 10, tax: 0 },
  ])
  const doc = makeDocument(company, 'TI', { date: '2020-06-30', partyName: 'Amal' })
  // The pen carries 15%, but the document is from the last day of the 5% rate, so its line must
  // get 5. The book's 0% is no standard rate and stays.
  doc.lines = company.items.map(item => {
    const line: DocLine = { qty: 1 }
    itemToLine(company, doc, line, item)
    return line
  })
  const stored = storeDocument(company, doc)
  const taxes = ({ lines }: Doc) => lines.map(({ tax }) => tax)
  expect(taxes(stored)).toEqual([5, 0])
  // A copy is a new sale and takes the rate of today, 15%. A credit note made from the invoice
  // keeps the 5% that was charged.
  expect(taxes(duplicate(company, stored))).toEqual([15, 0])
  expect(taxes(duplicate(company, { ...stored, type: 'CN' }))).toEqual([5, 0])
})

test('a new document is taxed anew when it gets another day, and a stored one stays', () => {
  const company = companyIn('SA')
  const doc = makeDocument(company, 'TI', { date: '2020-07-01', partyName: 'Amal' })
  doc.lines = [
    { qty: 1, tax: 15 },
    { qty: 1, tax: 15, taxCat: 'AE' },
    { qty: 1, tax: 5 },
    { qty: 1, tax: 0, taxCat: 'Z' },
  ]
  // Changes the draft itself, so each call goes on from the day and the taxes that the one before
  // left.
  const onDay = (draft: Doc, date: string) => {
    const before = draft.date
    draft.date = date
    return [dateChanged(company, draft, before), ...draft.lines.map(({ tax }) => tax)]
  }
  // Only the first line follows the day, from 15% to 5%, hence the 1. Reverse charge keeps its 15,
  // the 5% was not the standard rate of the old day, and the zero-rated line stays at 0.
  expect(onDay(doc, '2020-06-30')).toEqual([1, 5, 15, 5, 0])
  // Stores a clone, so that later changes to the draft do not reach the stored document. From here
  // on a new day changes no tax, although the rate of 1 July is 15% again.
  put(company, 'docs', structuredClone(doc))
  expect(onDay(doc, '2020-07-01')).toEqual([0, 5, 15, 5, 0])
})

test('a state is known from tax numbers, however they are typed', () => {
  const company = companyIn('IN', { taxId: ` ${MAHARASHTRA}` })
  const doc = { type: 'TI', date: '2026-01-01', lines: [] }
  // Spaces and small letters do no harm, and the start of a number is enough for "29". Two leading
  // digits alone are not: "100123" tells no state.
  expect([
    coState(company),
    docPos(company, { ...doc, partyTax: ' 29aa' }),
    docPos(company, { ...doc, partyTax: '100123' }),
  ]).toEqual(['27', '29', ''])
})
