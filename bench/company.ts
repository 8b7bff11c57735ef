/*
 * Builds a company of any size out of repeatable draws: first items and parties, then documents
 * that refer to them, then payments and expenses whose amounts come from the totals of what they
 * pay. All draws come from one sequence, so an added, removed or moved draw changes everything
 * drawn after it.
 */
import { newCompany } from '../src/core/company'
import { put } from '../src/core/records/records'
import { chance } from '../src/core/sample/chance'
import type { Item } from '../src/core/stock/items'
import { type Doc, type DocLine, docTotals } from '../src/core/trade/documents'
import { type Expense, expTotals } from '../src/core/trade/expenses'
import { bumpNumber, nextNumber } from '../src/core/trade/numbering'
import type { Party } from '../src/core/trade/parties'
import type { Payment } from '../src/core/trade/payments'
import { addDays } from '../src/core/values/dates'

/** Ten years of typical trade: per document four lines, half a payment, a tenth of an expense. The same size gives the same company. */
export function tradingCompany(documents: number) {
  const drawn = chance()
  // Both bounds of drawn are included, hence the minus one: draw(200) gives 0 to 199, and a cost
  // from 5 to 204.
  const draw = (below: number) => drawn(0, below - 1)
  const many = <Row>(count: number, make: (i: number) => Row) => Array.from({ length: count }, (_, i) => make(i))

  // 5,000 documents make 200 items. The kits are numbers 49, 99 and so on, and their parts are the
  // two items before them, such as 48 and 47, so no kit contains another.
  const items = many(documents / 25, (i): Item => {
    const cost = 5 + draw(200)
    const basics = { id: `it${i}`, code: `P-${1000 + i}`, name: `Item ${i}`, unit: 'pcs', cost, price: cost * 1.4 }
    // Every fiftieth is a kit of two others.
    if (i % 50 === 49) return { ...basics, kit: [i - 1, i - 2].map(part => ({ itemId: `it${part}`, qty: 2 })) }
    return { ...basics, track: true, openQty: 500, openDate: '2015-12-31', reorder: 20 }
  })
  const party =
    (prefix: string) =>
    (i: number): Party => ({ id: `${prefix}${i}`, name: `Party ${i}`, openBal: draw(900) })
  const company = newCompany({
    items,
    customers: many((documents / 100) * 0.7, party('cu')),
    suppliers: many((documents / 100) * 0.3, party('su')),
  })

  const line = (): DocLine => {
    const { id, name, price } = items[draw(items.length)] as Item
    return { itemId: id, desc: name, unit: 'pcs', mode: 'qty', qty: 1 + draw(12), price, disc: draw(3) * 2.5, tax: 5 }
  }
  const document = (i: number): Doc => {
    // Of ten documents five are "TI", three "PB", one "QT" and one "CN".
    const type = ['TI', 'PB', 'TI', 'QT', 'TI', 'PB', 'TI', 'CN', 'TI', 'PB'][i % 10] as string
    const parties = type === 'PB' ? company.suppliers : company.customers
    const { id, name } = parties[draw(parties.length)] as Party
    // Dates rise with the index, from day 0 to day 3,649, so the last document is also the latest.
    // Of 5,000, number 2,500 falls on day 1,825.
    const date = addDays('2016-01-01', Math.floor((i / documents) * 3650))
    const number = nextNumber(company, type, date)
    // Has to follow each nextNumber, before the next document asks for its own.
    bumpNumber(company, type, date, number)
    // Every ninth document, beginning with the first, is in dollars.
    const currency = i % 9 ? { cur: 'AED', rate: 1 } : { cur: 'USD', rate: 3.6725 }
    return {
      id: `d${i}`,
      type,
      number,
      date,
      due: addDays(date, 30),
      partyId: id,
      partyName: name,
      wh: 'wh1',
      status: 'sent',
      ...currency,
      discount: 0,
      shipping: 0,
      notes: company.settings.notes,
      terms: company.settings.terms,
      extra: {},
      photos: [],
      stamp: '',
      watermark: '',
      priv: '',
      hl: '',
      cc: '',
      lines: many(4, line),
    }
  }
  put(company, 'docs', many(documents, document))

  // Four in five documents qualify, so of 5,000 the oldest 2,500 are paid and the newest 1,500
  // stay open.
  const paid = company.docs.filter(({ type }) => type === 'TI' || type === 'PB').slice(0, documents / 2)
  put(
    company,
    'payments',
    paid.map(
      (doc, i): Payment => ({
        id: `pm${i}`,
        docId: doc.id,
        date: doc.due as string,
        method: 'Bank Transfer',
        accountId: 'acBank',
        amount: docTotals(company, doc).total,
      }),
    ),
  )

  const expense = (i: number): Expense => {
    // There are a tenth as many expenses as documents, so the factor is ten times that above and
    // they too spread over ten years.
    const date = addDays('2016-01-01', Math.floor((i / documents) * 36500))
    const category = company.settings.expCats[i % 7] as string
    const lines = [{ desc: category, qty: 1, price: 100 + draw(900), tax: 5 }]
    return { id: `ex${i}`, number: `EXP-${i}`, date, due: date, category, payee: `Shop ${i % 50}`, lines }
  }
  put(company, 'expenses', many(documents / 10, expense))
  // The newest are still to be paid.
  const spent = company.expenses.slice(0, -20)
  put(
    company,
    'payments',
    spent.map(
      (expense): Payment => ({
        id: `pe${expense.id}`,
        expId: expense.id,
        date: expense.date,
        method: 'Cash',
        accountId: 'acCash',
        amount: expTotals(company, expense).total,
      }),
    ),
  )
  return company
}
