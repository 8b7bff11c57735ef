/*
 * Lists what customers owe and what suppliers are owed at present, each with an extra row for
 * dealings that belong to no listed party. The largest balance comes first, and a note below tells
 * how much of the sum is owed and how much is in credit. The notes are shared with other reports.
 * As `balanceNote` reads the last cell of each row, the balance has to stay in the last column.
 */
import type { Company } from '../../core/company'
import { isOwed, money } from '../../core/money/money'
import { byId } from '../../core/records/records'
import { postDatedText } from '../../core/trade/cheques'
import type { Side } from '../../core/trade/doctypes'
import { openAmount, overdueSales } from '../../core/trade/figures'
import {
  balanceIn,
  custBalance,
  otherAccount,
  type PartyAccount,
  partyAccount,
  suppBalance,
} from '../../core/trade/parties'
import { today } from '../../core/values/dates'
import { num, sumsBy } from '../../core/values/values'
import { amounts, codes, type Report, type ReportRow, sentences, texts, totals } from '../report'
import { report } from '../reports'

const LEDGERS_LATER = 'The ledgers take it off on their dates.'

/** What the last column of a report of balances doesn't tell by itself: who is in credit, and which cheques are in it. */
export function balanceNote(company: Company, side: Side, rows: readonly ReportRow[], day?: string) {
  // Both sums are kept positive. Balances of 500, −200 and 300 give 800 owed and 200 in credit,
  // where the foot of the table only shows 600.
  let [owed, credit] = [0, 0]
  for (const { cells } of rows) {
    const balance = Number(cells.at(-1))
    if (balance > 0) owed += balance
    else credit -= balance
  }
  const [due, left] = [owed, credit].map(sum => money(company, sum))
  const whose =
    side === 'c' ? `Customers owe ${due}, and ${left} is in credit.` : `You owe ${due}, and have ${left} in credit.`
  const cheques = chequeNote(company, side, undefined, day)
  // The remark on the ledgers says "it" of the cheques, so it only follows a sentence about them.
  return sentences(isOwed(company, credit) && whose, cheques, cheques && LEDGERS_LATER)
}

/** Tells of cheques that can't be cashed yet, in words that a party may read, too. */
export function chequeNote(company: Company, side: Side, id?: string, day?: string): string {
  // Without such cheques the empty text is passed on, which lets `balanceNote` test the result.
  const text = postDatedText(company, side, id, day)
  return text && `${text} is taken off already.`
}

function receivables(company: Company): Report {
  // Sales whose party isn't among the customers are summed under the empty key. That is the key
  // which `cellsOf` looks up when it gets no id, as for the walk-in row.
  const late = new Map(
    sumsBy(
      overdueSales(company, today()),
      ({ partyId }) => byId(company.customers, partyId)?.id ?? '',
      doc => openAmount(company, doc),
    ),
  )
  // These two flags decide on the optional columns. `cellsOf` and `columns` must test them at the
  // same places, or amounts would stand under the wrong headings.
  const hasOpenings = company.customers.some(({ openBal }) => num(openBal))
  const hasHeld = company.customers.some(({ id }) => partyAccount(company, 'c', id).held)
  const cellsOf = ({ opening, billed, returned, paid, held }: PartyAccount, balance: number, id = '') => [
    ...(hasOpenings ? [opening] : []),
    ...[billed, returned, paid],
    ...(hasHeld ? [held] : []),
    ...[late.get(id) ?? 0, balance],
  ]
  const others = otherAccount(company, 'c')
  // A row stays if one of its numbers isn't zero, so a customer who was billed 500 and paid 500 is
  // still listed with a balance of 0. Phone numbers are strings and don't count.
  const rows = [
    ...company.customers.map(
      ({ id, name, phone }): ReportRow => ({
        cells: [name, phone, ...cellsOf(partyAccount(company, 'c', id), custBalance(company, id), id)],
        link: { rep: 'stmt', party: id },
      }),
    ),
    { cells: ['Walk-in customers', '', ...cellsOf(others, balanceIn(others))], words: true as const },
  ]
    .filter(({ cells }) => cells.some(cell => typeof cell === 'number' && cell))
    .sort((a, b) => Number(b.cells.at(-1)) - Number(a.cells.at(-1)))
  const columns = [
    ...(hasOpenings ? ['Opening'] : []),
    ...['Invoiced', 'Credit notes', 'Received'],
    ...(hasHeld ? ['Held back'] : []),
    ...['Overdue', 'Balance'],
  ]
  // Amounts start at column 2, behind name and phone. With both optional columns there are seven
  // of them, and the foot covers columns 2 to 8.
  return {
    title: 'Customer Balances (Receivable)',
    cols: [...texts('Customer'), ...codes('Phone'), ...amounts(...columns)],
    rows,
    foot: totals(
      rows,
      columns.map((_, at) => at + 2),
    ),
    note: balanceNote(company, 'c', rows),
  }
}

function payables(company: Company): Report {
  // Here the balance alone decides, so a supplier who has been paid in full is left out.
  // `Math.abs` keeps those with a negative balance in the list.
  const rows = [
    ...company.suppliers.map(
      ({ id, name, phone, group }): ReportRow => ({
        cells: [name, phone, group, suppBalance(company, id)],
        link: { rep: 'sstmt', supp: id },
      }),
    ),
    {
      cells: ['Bills and expenses without a supplier', '', '', balanceIn(otherAccount(company, 's'))],
      words: true as const,
    },
  ]
    .filter(({ cells }) => isOwed(company, Math.abs(Number(cells[3]))))
    .sort((a, b) => Number(b.cells[3]) - Number(a.cells[3]))
  return {
    title: 'Supplier Balances (Payable)',
    cols: [...texts('Supplier'), ...codes('Phone'), ...texts('Group'), ...amounts('You owe')],
    rows,
    foot: totals(rows, [3]),
    note: balanceNote(company, 's', rows),
  }
}

export function install() {
  report({
    key: 'recv',
    group: 'Receivables',
    title: 'Customer balances',
    description: 'Who owes you how much',
    now: true,
    build: receivables,
  })
  report({
    key: 'payb',
    group: 'Purchases & payables',
    title: 'Supplier balances',
    description: 'Whom you owe how much',
    now: true,
    build: payables,
  })
}
