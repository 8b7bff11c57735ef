/*
 * Compares the books of a bank account with its statement: the user picks account and day, types
 * the closing balance, and ticks entries by hand or by importing the statement. The choice is kept
 * in `S.recon` and completed by `shown`, which every action and drawing asks. Ticks are stored
 * through `setCleared`; the balances come from `reconciled` and the rows from `toReconcile`. The
 * account is reconciled when the typed balance equals the cleared sum.
 */
import { Refusal, refusal } from '../../core/access/access'
import { inCoins, qfmt } from '../../core/money/money'
import { derivedFor } from '../../core/records/derived'
import { byId } from '../../core/records/records'
import { action, CHECKED, FILES, onChange, onFiles, VALUE } from '../../core/ui/actions'
import { toast } from '../../core/ui/dialogs'
import { dayTool } from '../../core/ui/list/days'
import { list } from '../../core/ui/list/list'
import { CO, fdate, money, S } from '../../core/ui/state'
import { addMonths, today } from '../../core/values/dates'
import { called } from '../../core/values/given'
import { type Html, html } from '../../core/values/html'
import { readNumber } from '../../core/values/values'
import { readStatement } from '../../finance/bank/reading'
import { BOOK_TABS, inCard } from './books.view'
import { setCleared } from './clearing'
import { drawNarration } from './ledger.view'
import { matchStatement, type ReconLine, reconciled, toReconcile } from './reconciliation'

declare module '../../core/ui/state' {
  interface ScreenState {
    /** The statement that the books are compared with: its account, its day, and its balance as typed. */
    recon?: { acc?: string; from?: string; to?: string; stmt?: number }
  }
}

/**
 * Any account that isn't cash counts as a bank here.
 */
const banks = () => CO().accounts.filter(({ type }) => type !== 'cash')

/** What is compared now; nothing where the company has no bank. */
function shown() {
  const { acc, from, to, stmt } = S.recon ?? {}
  // An account that is no longer among the banks falls back to the first one. If there is none,
  // the result is undefined, and callers have to handle that.
  const account = byId(banks(), acc) ?? banks()[0]
  const day = to || today()
  // The start follows the chosen day, not today: a statement of 31 March is shown from two months
  // before it. An emptied day counts as not chosen.
  return account && { acc: account.id, from: from || addMonths(day, -2), to: day, stmt }
}

/**
 * `from` only decides which rows are listed. The cleared sum depends on account and day alone, so
 * the typed balance stays valid when the start moves.
 */
const setRecon = action('setRecon', {}, (key: 'acc' | 'from' | 'to', value: string) => {
  S.recon = { ...S.recon, [key]: value }
  // Another statement has another balance.
  if (key !== 'from') delete S.recon.stmt
})

const setStatement = action('setStatement', {}, (typed: string) => {
  // An emptied field means that the balance is unknown, which differs from a balance of 0.
  // Undefined passes the check below, since `Number.isNaN` is true for NaN alone.
  const stmt = typed.trim() ? readNumber(typed) : undefined
  if (Number.isNaN(stmt)) throw new Refusal(`“${typed}” is no number`)
  S.recon = { ...S.recon, stmt }
})

const clearTx = action('clearTx', { edit: 'books' }, (k: string, id: string, part: string, on: boolean) => {
  const { acc, to } = shown() ?? {}
  // A tick is stored with the day of the statement, not the day of the click; taking it away
  // stores an empty day. The source is enough to name the entry, so no whole line is passed.
  if (acc) setCleared(CO(), acc, [[{ src: { k, id, part } }, (on && to) || '']])
})

const reconImport = action('reconImport', { right: 'import', edit: 'books' }, async ([file]: File[]) => {
  const company = CO()
  // Account and day are read before the file is awaited, so a change on the screen during the
  // reading can't send the marks to another account.
  const { acc, to } = shown() ?? {}
  if (!file || !acc || !to) return
  const { lines, unread } = await readStatement(file)
  const matched = matchStatement(company, acc, to, lines)
  // Rows that couldn't be read are counted too. With 18 lines read, 2 unread and 15 matched, the
  // toast says 15 of 20.
  const read = qfmt(company, lines.length + unread.length)
  toast(`${qfmt(company, matched)} entries matched and cleared from ${read} statement rows`, 'ok')
  // One toast covers all unread rows: the first is quoted and the others are only counted, so
  // three give the first "and 2 more".
  if (unread.length) toast(`Not read: ${unread[0]}${unread[1] ? ` – and ${unread.length - 1} more` : ''}`, 'bad')
})

interface Row extends ReconLine {
  id: string
}

/**
 * The id is the position in the list. It can shift with a tick, because an entry from before the
 * start disappears once it is cleared.
 */
const rowsOf = derivedFor((company, acc: string, from: string, to: string): readonly Row[] =>
  toReconcile(company, acc, from, to).map((line, at) => ({ ...line, id: String(at) })),
)

/**
 * The box hands on the source of the entry instead of the row's id, which may belong to another
 * entry after the next tick. `CHECKED` brings in the new state of the box. Without the right to
 * edit the books it is shown but disabled.
 */
const drawTick = (_: Html, { id, src, isCleared, ref }: Row) => html`
  <input type="checkbox" id="recon-${id}-tick" aria-label="Cleared: ${ref}" ${isCleared && 'checked'}
    ${refusal({ edit: 'books' }) && 'disabled'} ${src && onChange(clearTx, src.k, src.id, src.part ?? '', CHECKED)}>`

function drawTools(): Html | false {
  const now = shown()
  if (!now) return false
  return html`
    <select id="recon-acc" aria-label="Account" title="${called(byId(banks(), now.acc)?.name)}" ${onChange(setRecon, 'acc', VALUE)}>
      ${banks().map(({ id, name }) => html`<option value="${id}" ${id === now.acc && 'selected'}>${called(name)}</option>`)}
    </select>
    ${dayTool('Show from', 'recon-from', now.from, setRecon, 'from')}
    ${dayTool('Statement date', 'recon-to', now.to, setRecon, 'to')}`
}

function drawBalances(): Html | false {
  const now = shown()
  if (!now) return false
  const { books, cleared } = reconciled(CO(), now.acc, now.to)
  // Without the bank's own figure, nobody knows.
  const difference = now.stmt === undefined ? undefined : inCoins(CO(), now.stmt - cleared)
  return html`
    <div class="listline balances" id="recon-balances">
      <span>Balance in books <b>${money(books)}</b></span>
      <span>Cleared in bank <b>${money(cleared)}</b></span>
      <label>Statement balance
        <input id="recon-stmt" class="n" size="10" inputmode="decimal" autocomplete="off" value="${now.stmt}"
          placeholder="${cleared}" ${onChange(setStatement, VALUE)}>
      </label>
      <span class="most">Difference vs statement
        <b class="${difference && 'bad'}">${difference === undefined ? '–' : money(difference)}</b>
      </span>
      ${
        difference === 0
          ? html`<p class="good">Reconciled ✓</p>`
          : html`<p class="muted">${now.stmt === undefined ? 'Enter the balance of your statement' : 'Tick the entries that appear on your statement'}</p>`
      }
      <label class="btn push">Import bank statement (CSV)
        <input type="file" class="said" id="recon-file" accept=".csv,.xlsx" ${onFiles(reconImport, FILES)}>
      </label>
    </div>`
}

const table = list<Row>({
  key: 'recon',
  title() {
    const now = shown()
    return `Bank reconciliation · ${byId(banks(), now?.acc)?.name} · ${fdate(now?.to)}`
  },
  view: 'books',
  // Rows can lie outside the chosen days: older entries that the bank hadn't moved, and later ones
  // that it had moved already.
  rows() {
    const now = shown()
    return now ? rowsOf(CO(), now.acc, now.from, now.to) : []
  },
  order: () => ({ by: 'date', down: true }),
  columns: [
    { key: 'cleared', label: 'Cleared', kind: 'code', value: ({ isCleared }) => isCleared, draw: drawTick },
    { key: 'date', label: 'Date', kind: 'date', value: ({ date }) => date },
    { key: 'ref', label: 'Ref', kind: 'code', value: ({ ref }) => ref, extra: true },
    {
      key: 'details',
      label: 'Details',
      // Empty parts are dropped first, so no dot is left over when type or narration is missing.
      // The drawing below keeps the same rule.
      value: ({ type, narr }) => [type, narr].filter(Boolean).join(' · '),
      words: true,
      draw: (_, row) => html`${row.type}${row.type && row.narr && ' · '}${drawNarration(row)}`,
    },
    { key: 'in', label: 'Money in', kind: 'money', value: ({ amt }) => amt > 0 && amt },
    { key: 'out', label: 'Money out', kind: 'money', value: ({ amt }) => amt < 0 && -amt },
    { key: 'day', label: 'Bank date', kind: 'date', value: ({ cleared }) => cleared },
  ],
  tools: [drawTools],
  bars: [drawBalances],
  empty: 'Nothing was booked in this account in these days',
})

export function install() {
  BOOK_TABS.push({
    key: 'recon',
    title: 'Bank reconciliation',
    feature: 'recon',
    // Without a bank there is nothing to compare, so the table gives way to a hint and its title
    // never has to name a missing account.
    draw: tabs => (shown() ? table.draw(tabs) : inCard(tabs, html`<p class="muted">Add a bank account first</p>`)),
    fill: true,
  })
}
