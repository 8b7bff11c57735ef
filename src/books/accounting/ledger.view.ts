/*
 * Shows the statement of one ledger over a period as a tab of the books. The choice lives in
 * `S.led`, which `openLedger` and the tools above the list write; `shown` fills its gaps, and
 * title, rows and report link all read it from there, so they agree on ledger and days. The rows
 * come from `ledgerRows` with their running balance. Other screens can reuse `openLedger` and
 * `drawNarration`.
 */
import { plain } from '../../core/money/money'
import { derivedFor } from '../../core/records/derived'
import { action } from '../../core/ui/actions'
import { choose } from '../../core/ui/forms/choose'
import { dayTool } from '../../core/ui/list/days'
import { list } from '../../core/ui/list/list'
import { isNarrow } from '../../core/ui/list/table'
import { CO, fdate, S } from '../../core/ui/state'
import { type Html, html, typed } from '../../core/values/html'
import { lately } from '../../core/values/periods'
import { OPENING } from '../entries'
import { calledLedger, ledgerInfo } from '../ledgers'
import { type BookRow, ledgerRows } from '../statements'
import { BOOK_TABS, drawToReport, goToBooks } from './books.view'

declare module '../../core/ui/state' {
  interface ScreenState {
    /** The ledger that is open in the books, and its period. */
    led?: { acc?: string; from?: string; to?: string }
  }
}

/** Shows a ledger in the books. */
export const openLedger = action('openLedger', { view: 'books' }, (acc: string) => {
  // Only the ledger is replaced, so a period chosen before stays when another ledger is opened.
  S.led = { ...S.led, acc }
  goToBooks('ledger')
})

const setLed = action('setLed', {}, (key: 'acc' | 'from' | 'to', value: string) => {
  S.led = { ...S.led, [key]: value }
})

/** What is shown now. An emptied day is the usual one. */
function shown() {
  const { acc, from, to } = S.led ?? {}
  const usual = lately(CO())
  // The days use `||` because an emptied day is stored as an empty string, which `??` would let
  // through. The ledger falls back only while none was chosen, and then to the first account, with
  // the prefix `A:` before its id.
  return { acc: acc ?? `A:${CO().accounts[0]?.id}`, from: from || usual.from, to: to || usual.to }
}

interface Row extends BookRow {
  id: string
}

/**
 * Ledger rows have no id of their own, so each gets its position. It is unique within one
 * statement but names another row once the ledger or the period changes, so it must not be kept.
 */
const rowsOf = derivedFor((company, acc: string, from: string, to: string): readonly Row[] =>
  ledgerRows(company, acc, from, to).map((row, at) => ({ ...row, id: String(at) })),
)

/** Entries of vouchers, transfers, documents, expenses and employees say what somebody typed, all others what they are. */
const TYPED = ['vch', 'trf', 'doc', 'exp', 'emp']
/**
 * An entry without a source counts as not typed, since the empty string isn't in the list.
 */
export const drawNarration = ({ narr, src }: Pick<BookRow, 'narr' | 'src'>) =>
  TYPED.includes(src?.k ?? '') ? typed(narr) : narr

export function drawParticulars(row: BookRow): Html {
  const others = row.others.map((name, at) => html`${at > 0 && ', '}${calledLedger(CO(), name)}`)
  const narr = drawNarration(row)
  // The arrow needs something on both sides; with one side missing, the other stands alone. A
  // narration "Rent" against two ledgers reads "Rent → Bank, Cash", and each `bdi` keeps text
  // written right to left from reordering the other side.
  if (!row.narr || !others.length) return html`${narr}${others}`
  return html`<bdi>${narr}</bdi> → <bdi>${others}</bdi>`
}

/** An amount with its side: "1,200.00 Cr". */
function withSide(balance: number): string {
  const text = plain(CO(), Math.abs(balance))
  // The printed text decides, not the number: a rest of -0.001 that prints as 0.00 gets no side,
  // where the sign alone would have made it "0.00 Cr".
  return /[1-9]/.test(text) ? `${text} ${balance < 0 ? 'Cr' : 'Dr'}` : text
}

function limits(): Html {
  const { acc, from, to } = shown()
  return html`
    ${choose({ id: 'led-acc', of: ['ledger'], chosen: acc, label: 'Ledger' }, setLed, 'acc')}
    ${dayTool('From', 'led-from', from, setLed, 'from')} ${dayTool('To', 'led-to', to, setLed, 'to')}
    ${!isNarrow() && drawToReport('Open as report (PDF / Excel)', 'ledger_acc', { acc, from, to })}`
}

const statement = list<Row>({
  key: 'ledger',
  title() {
    const { acc, from, to } = shown()
    return `${ledgerInfo(CO(), acc).name} · ${fdate(from)} to ${fdate(to)}`
  },
  view: 'books',
  rows() {
    const { acc, from, to } = shown()
    return rowsOf(CO(), acc, from, to)
  },
  columns: [
    {
      key: 'date',
      label: 'Date',
      kind: 'date',
      value: ({ date }) => date,
      // The opening row carries `OPENING` in place of a day. Only its drawing is changed to a
      // word; the value of the column stays.
      draw: (text, { date }) => html`${date === OPENING ? 'Opening' : text}`,
    },
    { key: 'ref', label: 'Ref', kind: 'code', value: ({ ref }) => ref },
    { key: 'type', label: 'Type', kind: 'code', value: ({ ref, type }) => ref && type, words: true, extra: true },
    {
      key: 'particulars',
      label: 'Particulars',
      value: ({ particulars, type }) => particulars || type,
      words: true,
      draw: (_, row) => (row.particulars ? drawParticulars(row) : html`${row.type}`),
    },
    { key: 'dr', label: 'Debit', kind: 'money', value: ({ dr }) => dr || false, total: true },
    { key: 'cr', label: 'Credit', kind: 'money', value: ({ cr }) => cr || false, total: true },
    {
      key: 'balance',
      label: 'Balance',
      kind: 'money',
      value: ({ balance }) => balance,
      // The value stays a signed number, credit below zero, and just the text turns -1200 into
      // "1,200.00 Cr".
      text: ({ balance }) => withSide(balance),
      words: true,
    },
  ],
  tools: [limits],
  // The balance runs on from row to row, so the last of all rows holds the closing one. Without
  // rows it is 0, which is shown without a side.
  summary: (_, all) => html`Balance <b>${withSide(all.at(-1)?.balance ?? 0)}</b>`,
  empty: 'Nothing was booked here yet',
})

export function install() {
  BOOK_TABS.push({ key: 'ledger', title: 'Ledger', draw: statement.draw, fill: true })
}
