/*
 * Turns a company's books into the sheets of one workbook. `SHEETS` pairs each sheet's name with
 * the modules that open it and a generator of its rows, and `rawSheets` keeps those of which the
 * user may view at least one module. The generators do their work as the rows are read, so each
 * can be gone through once and shows the company as it is by then. Heads are yielded first, and
 * cells belong to them by position alone.
 */
import { can } from '../core/access/access'
import type { Company } from '../core/company'
import { taxNoName } from '../core/money/region'
import { amountCell, type LongSheet, priceCell, type SheetRow } from '../core/output/sheets'
import { byId } from '../core/records/records'
import { stockMoves } from '../core/stock/stock'
import { isSale, typeName } from '../core/trade/doctypes'
import { docTotals, lineCalc } from '../core/trade/documents'
import { docStatus, paidFor, payDir } from '../core/trade/payments'
import { num } from '../core/values/values'
import { isLocked } from '../documents/files/password'
import { sheetRows } from './importing'

type Rows = (company: Company) => Generator<SheetRow>

/**
 * Checked per document, since either module opens the sheets: whoever may view sales but not
 * purchases gets both sheets with just the sales documents in them.
 */
const docsSeen = ({ docs }: Company) =>
  docs.filter(doc => can(isSale(doc) ? 'sales' : 'purch', 'view') && !isLocked(doc))

function* documents(company: Company): Generator<SheetRow> {
  yield [
    ...['Number', 'Type', 'Date', 'Due', 'Party', taxNoName(company), 'Address', 'Email', 'Reference', 'Status'],
    ...['Currency', 'Rate', 'Total', 'Paid', 'Notes', 'Terms', 'Private note'],
  ]
  for (const doc of docsSeen(company)) {
    const { number, type, date, due, partyName, partyTax, partyAddr, partyEmail, ref, cur, notes, terms, priv } = doc
    // 17 cells for 17 heads, in the same order. A rate that is missing or zero is written as 1.
    yield [
      ...[number, typeName(company, type), date, due, partyName, partyTax, partyAddr, partyEmail, ref],
      ...[docStatus(company, doc), cur, num(doc.rate) || 1],
      ...[docTotals(company, doc).total, paidFor(company, doc)].map(amount => amountCell(company, amount, cur)),
      ...[notes, terms, priv],
    ]
  }
}

function* lines(company: Company): Generator<SheetRow> {
  yield [
    ...['Doc number', 'Type', 'Date', 'Party', 'Currency', 'Line', 'Item code', 'Description', 'Spec', 'Unit'],
    ...['Price by', 'Qty', 'L', 'W', 'H', 'Weight', 'Price', 'Disc %', 'Tax %', 'Net', 'Tax amount'],
  ]
  for (const doc of docsSeen(company))
    for (const [at, line] of doc.lines.entries()) {
      const { itemId, desc, spec, unit, mode = 'qty', qty, l, w, h, weight, price, disc, tax } = line
      const { net, tax: taxed } = lineCalc(line, doc.taxInc)
      // 21 cells for 21 heads. Lines count from 1, and a line whose item isn't found keeps its
      // description and has an empty code.
      yield [
        ...[doc.number, typeName(company, doc.type), doc.date, doc.partyName, doc.cur, at + 1],
        ...[byId(company.items, itemId)?.code, desc, spec, unit, mode, num(qty), l, w, h, weight],
        ...[
          priceCell(company, price, doc.cur),
          num(disc),
          num(tax),
          amountCell(company, net, doc.cur),
          amountCell(company, taxed, doc.cur),
        ],
      ]
    }
}

function* payments(company: Company): Generator<SheetRow> {
  yield ['Date', 'Direction', 'Document', 'Amount', 'Method', 'Account', 'Note']
  for (const payment of company.payments) {
    const { date, docId, expId, amount, method, accountId, note } = payment
    const doc = byId(company.docs, docId)
    // The document comes first; the expense stands in where there is none. An expense brings no
    // currency here, so `priceCell` below gets `undefined` for it.
    const paid = doc ?? byId(company.expenses, expId)
    const account = byId(company.accounts, accountId)?.name
    yield [
      date,
      payDir(company, payment) > 0 ? 'In' : 'Out',
      paid?.number,
      priceCell(company, amount, doc?.cur),
      method,
      account,
      note,
    ]
  }
}

function* expenses(company: Company): Generator<SheetRow> {
  yield ['Date', 'No.', 'Paid to', 'Category', 'Item', 'Qty', 'Price', 'Tax %']
  // One row for each line, with the expense's own fields repeated; an expense without lines gives
  // no row.
  for (const { date, number, payee, category, lines } of company.expenses)
    for (const { desc, qty, price, tax } of lines)
      yield [date, number, payee, category, desc, num(qty), priceCell(company, price), num(tax)]
}

function* moves(company: Company): Generator<SheetRow> {
  yield ['Date', 'Item', 'Ref', 'Movement', 'Party', 'Qty']
  for (const { id, name, track } of company.items)
    if (track)
      for (const { date, ref, type, party, qty } of stockMoves(company, id)) yield [date, name, ref, type, party, qty]
}

/**
 * The order here is the order in the workbook. The last three call `sheetRows` without figures, so
 * what follows from other records isn't in them.
 */
const SHEETS: [name: string, modules: string[], rows: Rows][] = [
  ['Documents', ['sales', 'purch'], documents],
  ['Lines', ['sales', 'purch'], lines],
  ['Payments', ['pay'], payments],
  ['Expenses', ['exp'], expenses],
  ['Stock moves', ['stock'], moves],
  ['Customers', ['cust'], company => sheetRows(company, 'customers')],
  ['Suppliers', ['supp'], company => sheetRows(company, 'suppliers')],
  ['Items', ['items'], company => sheetRows(company, 'items')],
]

/** Whoever sees none of these has nothing to take away. */
export const rawModules = SHEETS.flatMap(([, modules]) => modules)

/** Everything that a company holds and the user may see, to go on working with. */
export const rawSheets = (company: Company): LongSheet[] =>
  SHEETS.flatMap(([name, modules, rows]) =>
    modules.some(module => can(module, 'view')) ? [[name, rows(company)] as const] : [],
  )
