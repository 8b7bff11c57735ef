/*
 * Builds the running account of one customer or supplier and offers it as two reports. Moves of
 * the party become worded lines in date order, then those before the first day are folded into an
 * opening balance, and the rest get the balance after them. The last step lays these lines out as
 * cells with links and totals. Both reports share this path: side 'c' or 's' picks the party list
 * and the wording. Amounts keep one sign throughout: above zero raises what is owed, below zero
 * settles it.
 */
import type { Company } from '../../core/company'
import { isOwed } from '../../core/money/money'
import { taxNoName } from '../../core/money/region'
import { byId } from '../../core/records/records'
import { partyList, type Side, typeName } from '../../core/trade/doctypes'
import type { Party } from '../../core/trade/parties'
import { type PartyMove, partyMoves } from '../../core/trade/partymoves'
import { groupBy, inOrder, num } from '../../core/values/values'
import { CUSTOMER, type ReportFilter, SUPPLIER } from '../filter'
import { amounts, codes, dates, hint, type Report, type ReportRow, totals, words } from '../report'
import { report } from '../reports'
import { chequeNote } from './balances'

interface StatementLine extends PartyMove {
  number: string
  text: string
}

/** What a party reads of a move. */
function lineFor(company: Company, side: Side, move: PartyMove): StatementLine {
  // An `other` move brings its own number and text, which overwrite the rest, so it leaves before
  // any wording is chosen. Held amounts come next, as their text depends on the sign alone.
  const { amount, doc, expense, payment, held, other } = move
  if (other) return { ...move, ...other }
  const number = doc?.number ?? expense?.number ?? 'On account'
  const settles = amount < 0
  if (held) return { ...move, number, text: settles ? 'Held back, not due yet' : 'Released, due now' }
  // The sign picks between the pair: on side 'c' a payment of -500 reads "Payment received" and
  // one of 500 "Refund paid". A payment wins over a document in the text, though the number is
  // still the document's.
  const [paid, back] = side === 'c' ? ['Payment received', 'Refund paid'] : ['Payment made', 'Refund received']
  const what = payment ? (settles ? paid : back) : doc ? typeName(company, doc.type) : 'Expense'
  const more = payment ? payment.method : expense?.category
  // Nobody has paid back what he never got.
  if (payment?.bounceOf) return { ...move, number, text: ['Cheque bounced', payment.chqNo].filter(Boolean).join(' · ') }
  return { ...move, number, text: more ? `${what} · ${more}` : what }
}

/**
 * The statement of a party in its order. A credit that was taken off an invoice changes nothing but what the two were
 * worth in another currency.
 */
function linesOf(company: Company, side: Side, id: string): StatementLine[] {
  // Both filters below read this array: payments with `cnApp` are netted by date, and the others
  // become lines of their own.
  const moves = [...partyMoves(company, side, id)]
  const credits = groupBy(
    moves.filter(({ payment }) => payment?.cnApp),
    ({ date }) => date,
  )
  // The moves of one date cancel out unless rates differed: -100 and 100 give 0 and no line, -100
  // and 102.5 give one line of 2.5. The limit of 1e-6 drops what is merely rounding noise of the
  // sum.
  const differences = [...credits]
    .map(([date, moves]) => ({ date, amount: moves.reduce((sum, { amount }) => sum + amount, 0) }))
    .filter(({ amount }) => Math.abs(amount) > 1e-6)
    .map(move => ({ ...move, number: '', text: 'Exchange difference of credits' }))
  // Sorting is stable, so differences, appended last, stand below the other moves of their date.
  return [
    ...moves.filter(({ payment }) => !payment?.cnApp).map(move => lineFor(company, side, move)),
    ...differences,
  ].sort((a, b) => inOrder(a.date, b.date))
}

/**
 * A document goes before a payment here, so a move that has both opens the document. The opening
 * line and exchange differences have none of these fields and end up without a link.
 */
const linkOf = ({ doc, expense, payment, other }: PartyMove): ReportRow['link'] => {
  if (other) return { of: other.of, id: other.id }
  if (doc) return { of: 'docs', id: doc.id }
  if (expense) return { of: 'expenses', id: expense.id }
  return payment && { of: 'payments', id: payment.id }
}

/** What a party reads of its account from a day on, each line with what was open after it; first, what it began with. */
export function partyStatement(company: Company, side: Side, { id, openBal }: Party, from: string, to?: string) {
  const lines = linesOf(company, side, id)
  // Starts from the party's own opening balance and adds what came before `from`. With 100 there,
  // an earlier move of 50 and a later one of -30, the lines show 150 and then 120.
  let balance = num(openBal)
  for (const { date, amount } of lines) if (date < from) balance += amount
  const first = { date: from, number: '', text: 'Opening balance', amount: 0 }
  // The map changes `balance` as it goes, so the lines must already be in date order. The opening
  // line has amount 0 and therefore shows the balance carried forward. Both end days are included;
  // without `to` the lines run to the last move.
  return [first, ...lines.filter(({ date }) => date >= from && !(to && date > to))].map((line: StatementLine) => {
    balance += line.amount
    return { ...line, balance }
  })
}

function statement(company: Company, side: Side, id: string | undefined, { from, to }: ReportFilter): Report {
  const party = byId(company[partyList(side)], id)
  const isCustomer = side === 'c'
  if (!party) return hint(`Add a ${isCustomer ? 'customer' : 'supplier'} first`)
  const lines = partyStatement(company, side, party, from, to)
  // The opening line is there even when nothing moved, so this is the balance at the end of the
  // period.
  const balance = lines.at(-1)?.balance ?? 0
  const rows = lines.map((line): ReportRow => {
    const { date, number, text, amount, balance } = line
    // Splits the signed amount over two columns: 200 gives 200 and a blank, -80 gives a blank and
    // 80, 0 leaves both blank. They become cells 3 and 4, the indexes that the foot adds up, so a
    // new column before them must shift those too.
    const sides = [amount > 0 ? amount : undefined, amount < 0 ? -amount : undefined]
    return { cells: [date, number, text, ...sides, balance], link: linkOf(line) }
  })
  const owes = isCustomer ? 'Customer owes' : 'You owe'
  return {
    title: `${isCustomer ? 'Customer' : 'Supplier'} Statement – ${party.name}`,
    sub: [party.address, party.taxId && `${taxNoName(company)}: ${party.taxId}`].filter(Boolean).join('\n'),
    cols: [
      ...dates('Date'),
      ...codes('Document'),
      ...words('Description'),
      ...amounts(...(isCustomer ? ['Debit', 'Credit'] : ['Billed', 'Paid']), 'Balance'),
    ],
    rows,
    foot: [...totals(rows, [3, 4], 2, isOwed(company, -balance) ? 'In credit' : owes), balance],
    note: chequeNote(company, side, party.id, to),
  }
}

export function install() {
  report({
    key: 'stmt',
    group: 'Receivables',
    title: 'Customer statement',
    description: 'Statement to send a customer',
    picks: [CUSTOMER],
    // The customer comes from `filter.party`, the supplier below from `filter.supp`, so one filter
    // can hold a choice for both.
    build: (company, filter) => statement(company, 'c', filter.party, filter),
  })
  report({
    key: 'sstmt',
    group: 'Purchases & payables',
    title: 'Supplier statement',
    description: 'What a supplier billed and what was paid',
    picks: [SUPPLIER],
    build: (company, filter) => statement(company, 's', filter.supp, filter),
  })
}
