/*
 * Builds the sample company when run and prints its documents by type, the balances of customers
 * and suppliers, its stock and the value of that in words. Each part makes rows of finished text
 * and hands them to table, which only lines them up.
 */
import { fmtNumber, money, qfmt } from './core/money/money'
import { words } from './core/money/words'
import { sampleCo } from './core/sample/sample'
import { stockSummary } from './core/stock/costing'
import { T, typeName } from './core/trade/doctypes'
import { baseTotal, live } from './core/trade/documents'
import { custBalance, suppBalance } from './core/trade/parties'

// Prints what the sample company's records come to.

const company = sampleCo()

function table(title: string, rows: (readonly string[])[]) {
  // The first row tells how many columns there are, and each is as wide as its longest cell: "Ann"
  // and "Robert" give 6. No rows give no widths, and only the title is printed.
  const widths = (rows[0] ?? []).map((_, column) => Math.max(...rows.map(row => row[column]?.length ?? 0)))
  // The first column is a name and fills up on the right; the others fill up on the left, so
  // figures end in line.
  const line = (row: readonly string[]) =>
    row.map((cell, i) => (i ? cell.padStart(widths[i] ?? 0) : cell.padEnd(widths[i] ?? 0))).join('   ')
  console.log(`\n${title}\n${rows.map(row => `  ${line(row)}`).join('\n')}`)
}

console.log(company.settings.name)

table(
  'Documents',
  Object.keys(T).flatMap(type => {
    const docs = company.docs.filter(doc => doc.type === type && live(doc))
    const total = docs.reduce((sum, doc) => sum + baseTotal(company, doc), 0)
    // A type without live documents gets no row, and one without prices shows a dash instead of a
    // sum.
    return docs.length
      ? [[typeName(company, type), String(docs.length), T[type]?.prices ? money(company, total) : '–']]
      : []
  }),
)
table(
  'Customers owe',
  company.customers.map(({ id, name }) => [name, money(company, custBalance(company, id))]),
)
table(
  'Owed to suppliers',
  company.suppliers.map(({ id, name }) => [name, money(company, suppBalance(company, id))]),
)

const stock = stockSummary(company)
const value = stock.reduce((sum, row) => sum + row.value, 0)
table(
  'In stock',
  stock.map(({ it, qty, cost, value }) => [
    it.name,
    `${qfmt(company, qty)} ${it.unit}`,
    `at ${fmtNumber(company, cost)}`,
    money(company, value),
  ]),
)
console.log(`\nStock value ${money(company, value)}: ${words(company, value)}`)
