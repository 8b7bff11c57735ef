/*
 * Reports on exchange differences from two sides: what open foreign documents would gain or lose
 * at the closing rate, and what has been booked as gain or loss in a range. The first starts from
 * the open items, the second from the entries of the ledgers FX and FX_UNR, and explains each
 * entry through the payment, document or voucher behind it. Differences too small to show are
 * gathered into one rounding row, so that the footer still agrees with the ledgers.
 */
import { amountIn, entriesOf } from '../../books/balances'
import type { JournalEntry } from '../../books/entries'
import type { Company } from '../../core/company'
import { halfCoin } from '../../core/money/money'
import { byId } from '../../core/records/records'
import { rate } from '../../core/trade/documents'
import { payCash } from '../../core/trade/payments'
import { fdate } from '../../core/values/dates'
import { inOrder, num } from '../../core/values/values'
import { fxOpenItems } from '../../finance/exchange/revaluation'
import type { ReportFilter } from '../filter'
import { amounts, type Cell, codes, dates, numbers, type Report, rates, texts, toSource, totals } from '../report'
import { report } from '../reports'

function revaluation(company: Company, { to }: ReportFilter): Report {
  // The booked rate is worked back from the amounts: an open 100 booked at 367 gives 3.67. Where
  // no closing rate is known, the cell says so in words.
  const rows = fxOpenItems(company, to).map(({ document, bal, booked, closing, rate, diff }) => ({
    cells: [
      ...[document.number, document.partyName, document.cur, bal, booked / bal, rate ?? 'no rate'],
      ...[booked, closing, diff],
    ],
    link: { of: 'docs', id: document.id } as const,
  }))
  return {
    title: `Foreign currency revaluation at ${fdate(company, to)}`,
    cols: [
      ...codes('Document'),
      ...texts('Party', 'Currency'),
      ...numbers('Open (foreign)'),
      ...rates('Booked rate', 'Closing rate'),
      ...amounts(`Booked ${company.settings.currency}`, 'At closing rate', 'Gain / (loss)'),
    ],
    rows,
    foot: totals(rows, [6, 8]),
    note: 'Receivables and payables in foreign currency are revalued at the closing rate (IAS 21). Post it from Accounting → FX revaluation; it reverses the next day.',
  }
}

/** What an entry says of the payment, the credit note or the voucher that it follows from. */
function about(company: Company, { ref, narr, src }: JournalEntry): Cell[] {
  const payment = src?.k === 'pay' ? byId(company.payments, src.id) : undefined
  const doc = byId(company.docs, payment?.docId)
  // Without both a payment and its document there are no rates to compare, so two cells are
  // returned and the caller pads the rest.
  if (!payment || !doc) {
    // The flag on the voucher tells a revaluation from other entries, and a reference ending in
    // '-R' marks its reversal. Anything else keeps its own narration.
    const isRevaluation = byId(company.vouchers, src?.id)?.fxReval
    return [ref, isRevaluation ? `Unrealised revaluation${ref.endsWith('-R') ? ' – reversal' : ''}` : narr]
  }
  const note = byId(company.docs, payment.cnApp)
  const amount = num(payment.amount)
  // A payment made by applying a credit note takes the rate of that note. Otherwise the rate
  // follows from the cash: 367 for a foreign amount of 100 gives 3.67.
  const paid = note ? rate(company, note) : payCash(company, payment) / amount
  return [ref, doc.partyName, doc.cur, amount, rate(company, doc), paid]
}

/** Goes by the books, so that it explains whatever moved the two ledgers. */
function gains(company: Company, { from, to }: ReportFilter): Report {
  // The sign is turned, so that a negative amount in the ledger reads as a gain. An entry that
  // touches both ledgers gives two moves, one for each.
  const moves = ['FX', 'FX_UNR'].flatMap(ledger =>
    entriesOf(company, ledger)
      .filter(({ date }) => date >= from && date <= to)
      .map(entry => ({ entry, gain: -amountIn(entry, ledger) })),
  )
  const isShown = ({ gain }: { gain: number }) => Math.abs(gain) >= halfCoin(company)
  const rows = moves
    .filter(isShown)
    .sort((a, b) => inOrder(a.entry.date, b.entry.date))
    .map(({ entry, gain }) => {
      // Cells are padded to six between the date and the gain. The gain then stands at index 7
      // whether the entry was explained with two cells or six, and the footer depends on that
      // place.
      const cells = about(company, entry)
      return {
        cells: [entry.date, ...cells, ...Array(6 - cells.length).fill(undefined), gain],
        link: toSource(entry.src),
      }
    })
  // Less than a coin each, but not always together.
  const rest = moves.reduce((sum, move) => sum + (isShown(move) ? 0 : move.gain), 0)
  // With half a coin at 0.005, three gains of 0.004 are each hidden, but their sum of 0.012 gets a
  // row dated at the end of the range. If they cancel out, there is no such row.
  if (isShown({ gain: rest }))
    rows.push({ cells: [to, '', 'Rounding of payments', ...Array(4).fill(undefined), rest], link: undefined })
  const foot = totals(rows, [7])
  // The sum of the visible rows is replaced by that of all moves, so that a rest too small for a
  // row of its own is still counted.
  foot[7] = moves.reduce((sum, { gain }) => sum + gain, 0)
  const { currency } = company.settings
  return {
    title: `Exchange gains & losses · ${fdate(company, from)} – ${fdate(company, to)}`,
    cols: [
      ...dates('Date'),
      ...codes('Document'),
      ...texts('Party', 'Currency'),
      ...numbers('Amount (foreign)'),
      ...rates('Invoice rate', 'Payment rate'),
      ...amounts(`Gain / (loss) ${currency}`),
    ],
    rows,
    foot,
  }
}

export function install() {
  report({
    key: 'fxreval',
    group: 'Accounts',
    title: 'Foreign currency revaluation',
    description: 'Open foreign invoices & bills at the closing rate',
    asOf: true,
    build: revaluation,
  })
  report({
    key: 'fxgl',
    group: 'Accounts',
    title: 'Exchange gains & losses',
    description: 'Realised and unrealised exchange differences',
    build: gains,
  })
}
