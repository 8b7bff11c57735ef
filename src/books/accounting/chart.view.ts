/*
 * Draws the chart of accounts as a tree of natures, groups and ledgers with today's balances in
 * debit and credit columns, and exports the same tree to Excel. The actions keep the search text,
 * the closed groups and the zero tick in S.chart, and the drawing functions read them back from
 * there. A group in which a search finds nothing returns false, and a nature whose groups have all
 * done so disappears with them. Neither the export nor the totals look at S.chart.
 */
import { audit } from '../../core/audit'
import { plain, qfmt } from '../../core/money/money'
import { amountCell, type SheetRow, xlsxBlob } from '../../core/output/sheets'
import { plainLetters, seeker } from '../../core/records/find'
import { action, CHECKED, onChange, onClick, onInput, VALUE } from '../../core/ui/actions'
import { drawButton, isNarrow } from '../../core/ui/list/table'
import { saveFile } from '../../core/ui/output/save'
import { CO, S } from '../../core/ui/state'
import { today } from '../../core/values/dates'
import { type Html, html } from '../../core/values/html'
import { toggled } from '../../core/values/values'
import { calledLedger, GROUPS } from '../ledgers'
import { bothSides, yearBalances } from '../statements'
import { BOOK_TABS } from './books.view'
import { type ChartGroup, type ChartLedger, type ChartNature, chart } from './chart'
import { openLedger } from './ledger.view'
import { ledgerDialog, saidLedger } from './ledgers.view'

declare module '../../core/ui/state' {
  interface ScreenState {
    /** What is sought in the chart of accounts, which groups are closed there, and whether all parties are shown. */
    chart?: { sought?: string; shut?: readonly string[]; zero?: boolean }
  }
}

/**
 * The old state is spread first, here and in the next two actions, so that typing a search leaves
 * the closed groups and the tick as they were.
 */
const coaSeek = action('coaSeek', {}, (sought: string) => {
  S.chart = { ...S.chart, sought }
})
const coaZero = action('coaZero', {}, (zero: boolean) => {
  S.chart = { ...S.chart, zero }
})
/**
 * Takes the whole list of closed groups and not a change to it: an empty list opens them all, the
 * ids of GROUPS close them, and coaToggle hands in the present list with one group switched.
 */
const coaShut = action('coaShut', {}, (shut: string[]) => {
  S.chart = { ...S.chart, shut }
})
const coaToggle = action('coaToggle', {}, (group: string) => coaShut(toggled(S.chart?.shut ?? [], group)))

const coaExcel = action('coaExcel', { right: 'export', view: 'books' }, async () => {
  // The sign of a balance picks the column and is then dropped: 250 gives a debit of 250, -80 a
  // credit of 80, and 0 leaves both cells empty.
  const sides = (balance: number) => [
    balance > 0 ? amountCell(CO(), balance) : null,
    balance < 0 ? amountCell(CO(), -balance) : null,
  ]
  // Each row has five cells in the order of the head below, so null holds the place of the type
  // that a nature lacks. Ledgers that the screen hides through a search, a closed group or a zero
  // balance are exported too.
  const rows = chart(CO(), today()).flatMap((nature): SheetRow[] => [
    [nature.code, nature.name.toUpperCase(), null, ...sides(nature.balance)],
    ...nature.groups.flatMap(({ code, n, ledgers, balance }) => [
      [code, `  ${n}`, 'Group', ...sides(balance)],
      ...ledgers.map(ledger => [ledger.code, `      ${ledger.name}`, ledger.kind, ...sides(ledger.balance)]),
    ]),
  ])
  const head = ['Code', 'Account', 'Type', 'Debit', 'Credit']
  // Held before the first await, so that the audit entry goes to the company that was open then,
  // even if the user has switched by the time the file is saved.
  const company = CO()
  const sheet = await xlsxBlob([['Chart of accounts', [head, ...rows]]])
  if (await saveFile(`Chart-of-accounts-${today()}.xlsx`, sheet)) audit(company, 'Chart of accounts exported', '')
})

/** More of one group would hold up the page: a search finds the others. */
const MOST = 200

/**
 * Goes by the start of the id and not by the kind. Ledgers that match are the ones drawGroup may
 * hide at a zero balance.
 */
const isParty = ({ id }: ChartLedger) => /^[CSE]:/.test(id)

const drawSides = (balance: number) => html`
  <td class="n">${balance > 0 && plain(CO(), balance)}</td>
  <td class="n">${balance < 0 && plain(CO(), -balance)}</td>`

const drawLedger = ({ id, code, name, kind, balance }: ChartLedger) => {
  const called = calledLedger(CO(), name)
  return html`
  <tr id="coa-${id}" data-rid="${id}">
    <td>${code}</td>
    <td title="${called}"><button class="link" dir="auto" ${onClick(openLedger, id)}>${called}</button></td>
    ${!isNarrow() && html`<td class="muted">${kind}</td>`}
    ${drawSides(balance)}
    <td class="rowacts">
      ${
        kind === 'Own ledger' &&
        html`${drawButton('Edit', 'pencil', onClick(ledgerDialog.open, id))}${drawButton('Delete', 'trash-2', onClick(ledgerDialog.del, id))}`
      }
    </td>
  </tr>`
}

function drawGroup({ id, code, n, sec, ledgers, balance }: ChartGroup): Html | false {
  const { sought = '', shut = [], zero } = S.chart ?? {}
  const isSought = sought.trim() !== ''
  const fits = seeker(sought)
  // A search looks through the whole group, whatever the tick says. Without one, a party whose
  // balance is exactly 0 is left out until the tick is set.
  const found = ledgers.filter(ledger =>
    isSought
      ? fits(plainLetters(`${ledger.name} ${saidLedger(ledger.name)} ${ledger.code}`))
      : zero || ledger.balance !== 0 || !isParty(ledger),
  )
  if (isSought && !found.length) return false
  // A search opens the groups in which it finds something but leaves the list of closed ones
  // alone, so clearing it brings back the tree as the user had it.
  const isOpen = isSought || !shut.includes(id)
  // Counted after the filter: of 230 found, 200 are drawn and the last row speaks of 30 more; of
  // 150 found, this is -50 and that row is not drawn. The heading counts the hidden ledgers as
  // well.
  const left = found.length - MOST
  return html`
    <tr id="coa-${id}" class="head">
      <td>${code}</td>
      <td>
        <button class="link" aria-expanded="${String(isOpen)}" ${onClick(coaToggle, id)}>${isOpen ? '▾' : '▸'} ${n}</button>
        <span class="muted small">(${qfmt(CO(), ledgers.length)})${sec && !isNarrow() && ` · ${sec}`}</span>
      </td>
      ${!isNarrow() && html`<td class="muted">Group</td>`}
      ${drawSides(balance)}
      <td class="rowacts"></td>
    </tr>
    ${isOpen && found.slice(0, MOST).map(drawLedger)}
    ${isOpen && left > 0 && html`<tr id="coa-${id}-more"><td></td><td colspan="${isNarrow() ? 4 : 5}" class="muted">${qfmt(CO(), left)} more: search for them</td></tr>`}`
}

function drawNature({ code, name, groups, balance }: ChartNature): Html | false {
  const drawn = groups.map(drawGroup)
  return (
    drawn.some(Boolean) &&
    html`
      <tr id="coa-${code}" class="head">
        <td><b>${code}</b></td><td colspan="${isNarrow() ? 1 : 2}"><b>${name.toUpperCase()}</b></td>${drawSides(balance)}<td class="rowacts"></td>
      </tr>
      ${drawn}`
  )
}

function drawChart(tabs: Html): Html {
  const natures = chart(CO(), today())
  const { sought = '', zero } = S.chart ?? {}
  // The totals come from the balances of the books and not from the rows drawn, so searching or
  // hiding parties does not change them.
  const [debits, credits] = bothSides(yearBalances(CO(), today()))
  const hint = 'Search account name or code'
  return html`
    <section class="card" id="coa">
      ${tabs}
      <div class="listline">
        <input class="search" type="search" id="coa-seek" value="${sought}" placeholder="${hint}" aria-label="${hint}" ${onInput(coaSeek, VALUE)}>
        <button class="btn quiet" ${onClick(coaShut, [])}>Expand all</button>
        <button class="btn quiet" ${onClick(
          coaShut,
          GROUPS.map(({ id }) => id),
        )}>Collapse all</button>
        <label class="tick"><input type="checkbox" id="coa-zero" ${zero && 'checked'} ${onChange(coaZero, CHECKED)}> Show parties with zero balance</label>
        <span class="push"><button class="btn" ${onClick(coaExcel)}>Excel</button></span>
      </div>
      <div class="tbl" role="tabpanel">
        <table class="tree">
          <thead>
            <tr>
              <th>Code</th><th>Account</th>${!isNarrow() && html`<th>Type</th>`}<th class="n">Debit</th><th class="n">Credit</th>
              <th class="rowacts"><span class="said">Actions</span></th>
            </tr>
          </thead>
          <tbody>${natures.map(drawNature)}</tbody>
          <tfoot>
            <tr>
              <td></td><td colspan="${isNarrow() ? 1 : 2}">Total (trial balance today)</td>
              <td class="n">${plain(CO(), debits)}</td><td class="n">${plain(CO(), credits)}</td><td class="rowacts"></td>
            </tr>
          </tfoot>
        </table>
      </div>
      ${
        !isNarrow() &&
        html`
          <p class="listfoot">
            Codes: 1 Assets · 2 Liabilities · 3 Equity · 4 Income · 5 Expenses → group (e.g. 1-02 Cash-in-hand) → account
            (1-02-001). Customers, suppliers, employees, cash / bank accounts and expense categories become accounts by
            themselves. Click a group to open or close it.
          </p>`
      }
    </section>`
}

export function install() {
  // The same dialog as for Edit, but called without the id of a ledger.
  const add = () => ({ label: '+ New ledger', on: onClick(ledgerDialog.open) })
  BOOK_TABS.push({ key: 'coa', title: 'Chart of accounts', draw: drawChart, fill: true, add })
}
