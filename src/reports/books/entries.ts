/*
 * Builds two views of the same bookings: the statement of one ledger with a running balance, and
 * the journal with the lines of each entry across ledgers. The statement takes its rows from
 * ledgerRows, opening balance first; the journal walks the entries by date and adds up debits and
 * credits as it goes. Rows link back to the source of the entry or to a ledger.
 */
import { OPENING } from '../../books/entries'
import { journal, usedLedgers } from '../../books/journal'
import { ledgerInfo } from '../../books/ledgers'
import { ledgerRows } from '../../books/statements'
import type { Company } from '../../core/company'
import { LEDGER, type ReportFilter } from '../filter'
import {
  amounts,
  codes,
  dates,
  ledgerNames,
  type Report,
  type ReportRow,
  texts,
  toLedger,
  toSource,
  totals,
  words,
} from '../report'
import { OF_LEDGERS, report } from '../reports'

/** What was there before the first record has no day. */
const dayOf = (date: string) => (date === OPENING ? 'Opening' : date)

function ledgerStatement(company: Company, { acc = '', from, to }: ReportFilter): Report {
  // The first row is the opening balance and is split off, because it is drawn differently and
  // must not count among the movements.
  const [opening, ...lines] = ledgerRows(company, acc, from, to)
  const rows: ReportRow[] = lines.map(({ date, ref, type, particulars, dr, cr, balance, src }) => ({
    cells: [dayOf(date), ref, type, particulars, dr || undefined, cr || undefined, balance],
    link: toSource(src),
  }))
  const first = ['', 'Opening balance', '', undefined, undefined, opening?.balance ?? 0]
  // Totals are taken before the opening row is put in front, so they cover the movements of the
  // range. The closing balance is then appended: that of the last line, or the opening balance
  // when nothing moved.
  const foot = totals(rows, [4, 5], 3)
  return {
    title: `Ledger – ${ledgerInfo(company, acc).name}`,
    cols: [
      ...dates('Date'),
      ...codes('Ref'),
      ...words('Type', 'Particulars'),
      ...amounts('Debit', 'Credit', 'Balance (Dr+)'),
    ],
    rows: [{ cells: [dayOf(from), ...first] }, ...rows],
    foot: [...foot, (lines.at(-1) ?? opening)?.balance],
  }
}

function entries(company: Company, { from, to }: ReportFilter): Report {
  // Names and links are looked up once per ledger and kept by id, as the loop below meets the same
  // ledgers again and again.
  const ledgers = new Map(
    [...usedLedgers(company).keys()].map(id => [id, { name: ledgerInfo(company, id).name, link: toLedger(id) }]),
  )
  const rows: ReportRow[] = []
  let [debits, credits] = [0, 0]
  for (const { date, ref, type, narr, lines, src } of journal(company)) {
    // This relies on the journal being in date order: earlier entries are skipped, and the first
    // one past the range ends the walk. Out of order, later entries that belong in the range would
    // be lost.
    if (date < from) continue
    if (date > to) break
    const link = toSource(src)
    // What a voucher says was written by hand.
    const isOurs = src?.k === 'vch' ? undefined : true
    let isFirst = true
    // Ten years have hundreds of thousands of lines.
    for (const { a, dr, cr } of lines) {
      const ledger = ledgers.get(a)
      // Date, reference, type and narration stand on the first line of an entry alone; further
      // lines show an indented ledger name. A zero debit or credit becomes an empty cell.
      const cells = isFirst
        ? [dayOf(date), ref, type, ledger?.name, dr || undefined, cr || undefined, narr]
        : ['', '', '', `   ${ledger?.name}`, dr || undefined, cr || undefined, '']
      rows.push({ cells, words: isOurs, link: isFirst ? link : ledger?.link })
      isFirst = false
      debits += dr
      credits += cr
    }
  }
  return {
    title: 'Journal',
    cols: [
      ...dates('Date'),
      ...codes('Ref'),
      ...words('Type'),
      ...ledgerNames(company, 'Ledger'),
      ...amounts('Debit', 'Credit'),
      ...texts('Narration'),
    ],
    rows,
    foot: ['', '', '', 'Total', debits, credits],
  }
}

export function install() {
  report({
    ...OF_LEDGERS,
    key: 'ledger_acc',
    group: 'Accounts',
    title: 'Ledger statement',
    description: 'Every entry of one ledger with its balance',
    feature: 'acct',
    picks: [LEDGER],
    build: ledgerStatement,
  })
  report({
    ...OF_LEDGERS,
    key: 'journal',
    group: 'Accounts',
    title: 'Journal / day book (entries)',
    description: 'Every entry with its debits and credits',
    feature: 'acct',
    build: entries,
  })
}
