/*
 * Turns a company's books into one JSON text for assistants: totals, customers and suppliers,
 * tracked items, documents and account balances. `aiSnapshot` leads: it picks the rows, and
 * `textOf` makes the text of a list step by step, calling an entry function for each row. The
 * totals of sales and stock are added up while those lists are made, so the lists have to be
 * finished before the totals are written. Sums are rounded with `inCoins` at the end, not on the
 * way.
 */
import { accBalance } from '../books/balances'
import { isPayLedger, ledgerInfo } from '../books/ledgers'
import { yearBalances } from '../books/statements'
import type { AiSnapshot, SummaryAccount, SummaryDoc, SummaryItem, SummaryParty } from '../connector/summary'
import type { Company } from '../core/company'
import { inCoins } from '../core/money/money'
import { byId } from '../core/records/records'
import { inSteps } from '../core/saving/steps'
import { avgCost, isLow } from '../core/stock/costing'
import type { Item } from '../core/stock/items'
import { stockQty } from '../core/stock/stock'
import { isNote, isPayable, partyList, type Side, T } from '../core/trade/doctypes'
import { type Doc, inTurnover, live, rate } from '../core/trade/documents'
import { baseTotalOf, dueDate, lineNet, openAmount, statusOf, totalsOf } from '../core/trade/figures'
import { partyBalance, payable, receivable } from '../core/trade/parties'
import { purchNet, salesNet } from '../core/trade/turnover'
import { monthStart, today } from '../core/values/dates'
import { num } from '../core/values/values'

/** How many documents are told of. */
const MOST = 20_000

/**
 * A type that `T` doesn't know counts as no sale.
 */
const countsInSales = ({ type }: Doc) => Boolean(T[type]?.sale)

/** What a document comes to before tax. Money that is given back is below zero; what was taken over was sold before. */
function netOf(company: Company, doc: Doc): number {
  if (countsInSales(doc)) return salesNet(company, doc)
  // `totalsOf` is in the document's own currency, so the rate has to be applied here.
  return T[doc.type]?.buy ? purchNet(company, doc) : totalsOf(company, doc).net * rate(company, doc)
}

function linesOf(company: Company, doc: Doc): SummaryDoc['lines'] {
  // `JSON.stringify` drops a key whose value is undefined, so these documents have no `lines` in
  // the text at all.
  if (!countsInSales(doc) || !inTurnover(doc)) return
  // Notes are told below zero: 2 pieces at 50, with nothing else on the line, become −2 and −100.
  const sign = isNote(doc) ? -1 : 1
  return doc.lines
    .filter(({ desc, itemId }) => desc || itemId)
    .map(line => ({
      item: byId(company.items, line.itemId)?.name ?? line.desc ?? '',
      qty: sign * num(line.qty),
      net: inCoins(company, sign * lineNet(company, doc, line)),
    }))
}

/**
 * `total` has no sign where `net` has one: a credit note of 100 has a total of 100 and a net of
 * −100. Types that aren't payable have a balance of 0. At most 8 descriptions are listed, and
 * empty ones don't use up a place.
 */
const docEntry = (company: Company, doc: Doc): SummaryDoc => ({
  type: T[doc.type]?.n ?? doc.type,
  number: doc.number,
  date: doc.date,
  due: dueDate(company, doc) || doc.due || '',
  party: doc.partyName ?? '',
  ref: doc.ref ?? '',
  total: inCoins(company, baseTotalOf(company, doc)),
  net: inCoins(company, netOf(company, doc)),
  balance: isPayable(doc) ? inCoins(company, openAmount(company, doc)) : 0,
  sale: countsInSales(doc),
  status: statusOf(company, doc),
  items: doc.lines.flatMap(({ desc }) => desc || []).slice(0, 8),
  lines: linesOf(company, doc),
})

/**
 * Not rounded, so that the stock value doesn't gather the rounding of many items.
 */
const worthOf = (company: Company, { id }: Item) => stockQty(company, id) * avgCost(company, id)

function itemEntry(company: Company, item: Item): SummaryItem {
  const { id, code = '', name, category = '', price } = item
  const qty = stockQty(company, id)
  const value = inCoins(company, worthOf(company, item))
  return { code, name, category, qty, value, price: num(price), low: isLow(item, qty) }
}

/** Income and expenses are those of this financial year, as in every statement. */
function accountEntries(company: Company, day: string): SummaryAccount[] {
  // The sign doesn't matter for the limit: 0.004 is left out, −25 stays. Ledgers that tell of pay
  // are held back here, before an entry is made of them.
  const told = [...yearBalances(company, day)].filter(([id, balance]) => Math.abs(balance) > 0.009 && !isPayLedger(id))
  return told.map(([id, balance]) => {
    const { name, group } = ledgerInfo(company, id)
    return { name, group, balance: inCoins(company, balance) }
  })
}

/** The text of a list, made a little at a time: in between the page answers its user. */
async function textOf<Row>(rows: readonly Row[], entry: (row: Row) => object): Promise<string> {
  // Rows become text one by one and in order, and `join` puts commas between them; an empty list
  // gives `[]`.
  const texts: string[] = []
  for await (const row of inSteps(rows)) texts.push(JSON.stringify(entry(row)))
  return `[${texts.join()}]`
}

/** What AI assistants on this computer read of a company. Documents with a password are none of their business. */
export async function aiSnapshot(company: Company): Promise<string> {
  // Taken once, so that the whole summary speaks of the same day even if midnight passes while it
  // is made.
  const day = today()
  const { accounts, settings } = company
  const parties = (side: Side) =>
    textOf(company[partyList(side)], ({ id, name, email = '', phone = '' }): SummaryParty => {
      return { name, balance: inCoins(company, partyBalance(company, side, id)), email, phone }
    })
  // Filled by the entry functions below as a side effect, and complete only once both lists have
  // been awaited.
  let [sales, stock] = [0, 0]
  // The limit comes after the filter, so documents that are left out don't use up places. `sales`
  // is summed over these alone.
  const open = company.docs.filter(doc => live(doc) && !doc.pw).slice(-MOST)
  const docs = await textOf(open, doc => {
    if (countsInSales(doc) && doc.date >= monthStart(day)) sales += netOf(company, doc)
    return docEntry(company, doc)
  })
  // Items that aren't tracked are neither listed nor part of the stock value.
  const tracked = company.items.filter(({ track }) => track)
  const items = await textOf(tracked, item => {
    stock += worthOf(company, item)
    return itemEntry(company, item)
  })
  const totals: AiSnapshot['totals'] = {
    sales_this_month: inCoins(company, sales),
    receivables: inCoins(company, receivable(company)),
    payables: inCoins(company, payable(company)),
    stock_value: inCoins(company, stock),
    cash_and_bank: inCoins(
      company,
      accounts.reduce((sum, { id }) => sum + accBalance(company, id), 0),
    ),
  }
  // The values are JSON already. The type demands a text for each key of `AiSnapshot`, so a new
  // key without one doesn't compile.
  const texts: Record<keyof AiSnapshot, string> = {
    company: JSON.stringify(settings.name),
    currency: JSON.stringify(settings.currency),
    at: JSON.stringify(new Date()),
    totals: JSON.stringify(totals),
    customers: await parties('c'),
    suppliers: await parties('s'),
    items,
    docs,
    accounts: await textOf(accountEntries(company, day), entry => entry),
  }
  // An array in a template is joined with commas, which gives
  // `{"company":"First","currency":"AED",…}`. Stringifying `texts` instead would turn the lists
  // into quoted strings.
  return `{${Object.entries(texts).map(([name, text]) => `"${name}":${text}`)}}`
}
