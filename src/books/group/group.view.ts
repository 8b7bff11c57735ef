/*
 * Draws the tab of the books where a group is set up, parties are linked to its companies and the
 * consolidated figures are shown. What is filled in or chosen goes into the screen state and is
 * read back from there at each drawing; only saving the set-up or linking a party changes records.
 * The set-up is for the Admin, while the figures need at least two companies and access to all of
 * them. Install adds the tab, and a notice on document previews for an invoice whose bill is
 * missing.
 */
import { isAdmin, refusal } from '../../core/access/access'
import { plain } from '../../core/money/money'
import { derivedFor } from '../../core/records/derived'
import { ST } from '../../core/store'
import { partyList } from '../../core/trade/doctypes'
import type { Party } from '../../core/trade/parties'
import { action, onChange, onClick, VALUE } from '../../core/ui/actions'
import { toast } from '../../core/ui/dialogs'
import { storedForm } from '../../core/ui/forms/form'
import { choicesOf } from '../../core/ui/forms/options'
import { icon } from '../../core/ui/icons'
import { dayTool } from '../../core/ui/list/days'
import { CO, fdate, S } from '../../core/ui/state'
import { today } from '../../core/values/dates'
import { given } from '../../core/values/given'
import { type Html, html, typed } from '../../core/values/html'
import { fyRange, type Period } from '../../core/values/periods'
import { inOrder } from '../../core/values/values'
import { previewNotices } from '../../documents/output/preview.view'
import { BOOK_TABS, inCard } from '../accounting/books.view'
import { calledLedger, GRP, inProfit } from '../ledgers'
import { type ConsolidationResult, type ConsolidationRow, consolidate, icRecon, LEAST } from './consolidation'
import {
  ADMIN_GROUP,
  companyOf,
  coName,
  GRP_CFG,
  type GroupConfig,
  grpAccess,
  grpMembers,
  icOf,
  linkParty,
  saveGroup,
} from './group'
import { missingBill } from './mirror'

/**
 * The currency is left out because saveGroup takes it from the settings of the parent.
 */
type Setup = Omit<GroupConfig, 'cur'>

declare module '../../core/ui/state' {
  interface ScreenState {
    /** The days of the consolidated books. */
    grpDays?: Partial<Period>
    /** The set-up of the group as it was filled in, until it is saved. */
    grpSetup?: Setup
  }
}

/**
 * What was filled in goes before what is saved. With neither, the current company is the parent
 * and only member. The same happens when the saved parent is gone, since GRP_CFG gives nothing
 * then.
 */
const setup = (): Setup =>
  S.grpSetup ?? GRP_CFG() ?? { name: '', parent: ST.meta.current, members: [ST.meta.current], mirror: true }

/**
 * Makes a new object each time, so the saved group stays as it is until saveGroup replaces it. The
 * first change copies the whole set-up, and from then on the form no longer follows the saved
 * group.
 */
const fill = (changes: Partial<Setup>) => {
  S.grpSetup = { ...setup(), ...changes }
}

const setupForm = storedForm<Setup>(
  'grp',
  [
    { key: 'name', label: 'Group name' },
    {
      key: 'parent',
      label: 'Parent company (its currency = group currency)',
      // A function, so that the companies and their currencies are read when the options are asked
      // for and not while the module loads.
      options: () =>
        ST.meta.companies.map(({ id, name }) => [id, typed(`${name} · ${companyOf(id).settings.currency}`)] as const),
    },
    { key: 'members', label: 'Companies', kind: 'ticks', options: () => choicesOf(ST.meta.companies) },
    {
      key: 'mirror',
      label: 'An invoice to a group company makes the matching purchase bill in that company',
      kind: 'checkbox',
      width: 'full',
    },
  ],
  setup,
  fill,
)

/**
 * The order matters: saveGroup throws when it refuses, for example without a parent, and then the
 * line that drops the filled-in set-up isn't reached and nothing has to be typed again.
 */
const save = action('grpSave', { admin: ADMIN_GROUP }, () => {
  saveGroup(CO(), setup())
  delete S.grpSetup
  toast('Group saved', 'ok')
})

/**
 * The box starts open as long as there is no group. Once there is one it has another id and starts
 * closed.
 */
const drawSetup = () =>
  isAdmin() &&
  html`
    <details id="grp-setup${GRP_CFG() && '-done'}" ${!GRP_CFG() && 'open'}>
      <summary>${icon('chevron-down')} Group set-up</summary>
      <div class="stack">
        ${setupForm()}
        <div><button class="btn" ${onClick(save)}>Save group</button></div>
      </div>
    </details>`

/**
 * Each end falls back on its own: with only a first day chosen, the last day is still today. A day
 * that was cleared to an empty string falls back as well, which ?? would not do. The year is that
 * of the open company, not of the parent.
 */
const days = (): Period => ({ from: S.grpDays?.from || fyRange(CO()).from, to: S.grpDays?.to || today() })

const setDays = action('grpDays', {}, (key: keyof Period, day: string) => {
  S.grpDays = { ...S.grpDays, [key]: day }
})

/**
 * The arguments have to come in the order of linkParty, as drawLinks passes them: company, side,
 * party, and VALUE in the place of icCo. The empty option takes the link away. Access to the whole
 * group is checked in linkParty itself.
 */
const link = action('grpLink', { edit: 'books' }, linkParty)

/** Parties of a company that are shown to be linked. */
const MOST = 40

/** How companies are called; people seldom are. */
const LIKE_COMPANY = /llc|ltd|fz|group|trading|\bco\b/i

/** The parties that may stand for a company of the group: those first that do, or are called like one. */
const partiesToLink = derivedFor((company, _members: string, names: string) => {
  // The names come as one string with a line for each. Case doesn't count, and both sides are
  // trimmed before they are compared.
  const called = new Set(names.toLowerCase().split('\n'))
  const all = (['c', 's'] as const).flatMap(side => company[partyList(side)].map(party => ({ side, party })))
  // The answer of icOf also depends on the members of the group, which are no part of this
  // company's own records.
  const isKnown = ({ party }: { party: Party }) =>
    icOf(party) !== undefined || called.has(party.name.trim().toLowerCase())
  // Up to 40 customers and suppliers together, all are offered. From 41 on, a party that isn't
  // known needs one of the words of the pattern in its name.
  const isLikely = ({ party }: { party: Party }) => all.length <= MOST || LIKE_COMPANY.test(party.name)
  // Known parties come first, so the cut at 40 takes the merely likely ones before it takes a
  // linked one.
  return [...all.filter(isKnown), ...all.filter(one => !isKnown(one) && isLikely(one))].slice(0, MOST)
})

/**
 * The names include that of the company itself, so a party called like it is listed too. It is not
 * offered as a choice, though, and linkParty would refuse it.
 */
function drawLinks(id: string) {
  const names = grpMembers().map(member => coName(member).trim())
  const parties = partiesToLink(companyOf(id), grpMembers().join(), names.join('\n'))
  return html`
    <h3>${typed(coName(id))}</h3>
    ${!parties.length && html`<p class="muted">No customers / suppliers to link yet (a supplier for each group company is made automatically with the first intercompany invoice).</p>`}
    <ul class="rows low">
      ${parties.map(({ side, party }) => {
        const called = html`${side === 'c' ? 'Customer' : 'Supplier'}: ${typed(party.name)}`
        return html`
          <li id="grp-${id}-${party.id}">
            <span title="${called}">${called}</span>
            <select class="low" id="grp-link-${id}-${party.id}" aria-label="${called}" ${refusal({ edit: 'books' }) && 'disabled'}
              ${onChange(link, id, side, party.id, VALUE)}>
              <option value="">— not a group company —</option>
              ${grpMembers()
                .filter(other => other !== id)
                .map(
                  other =>
                    html`<option value="${other}" ${icOf(party) === other && 'selected'}>${typed(coName(other))}</option>`,
                )}
            </select>
          </li>`
      })}
    </ul>`
}

/** In the currency of the group: the head of the screen names it. */
const money = (amount: number) => plain(companyOf(GRP_CFG()?.parent ?? ''), amount)

function drawRecon(to: string) {
  // Nothing known and zero are different here: undefined reads "no rate", while 0 is shown as
  // money. The second company's figure is shown with its sign turned, so -100 reads 100 next to
  // the 100 of the first; the && there keeps undefined from becoming NaN.
  const side = (amount: number | undefined) => (amount === undefined ? 'no rate' : money(amount))
  return html`
    <section class="stack">
      <h3>Intercompany reconciliation at ${fdate(to)} (${GRP_CFG()?.cur})</h3>
      <div class="tbl"><table>
        <thead><tr>
          <th>Between</th><th class="n">First company's books</th><th class="n">Second company's books</th>
          <th class="n">Difference</th>
        </tr></thead>
        <tbody>
          ${icRecon(to).map(({ a, b, aSays, bSays, diff }) => {
            const isMatched = diff !== undefined && Math.abs(diff) < 0.01
            return html`
              <tr id="recon-${a}-${b}">
                <td>${typed(coName(a))} ↔ ${typed(coName(b))}</td>
                <td class="n">${side(aSays)}</td>
                <td class="n">${side(bSays && -bSays)}</td>
                <td class="n ${isMatched ? 'good' : 'bad'}">${diff === undefined ? '' : isMatched ? '✓ matched' : money(diff)}</td>
              </tr>`
          })}
        </tbody>
      </table></div>
    </section>`
}

/**
 * Goes by the group of the ledger alone, so each row stands by itself in exactly one of the two
 * statements.
 */
const isIncome = ({ group }: ConsolidationRow) => inProfit(group)

/** Adds up rows as one. */
function sumOf(rows: readonly ConsolidationRow[], label: string): ConsolidationRow {
  // The group counts where the profit becomes a row of the balance sheet: it is sorted and
  // labelled among the reserves. For the totals at the foot it isn't read.
  const sum: ConsolidationRow = { key: label, label, group: 'reserves', by: {}, elim: 0, total: 0 }
  for (const { by, elim, total } of rows) {
    // A row need not have an amount for each company. { a: 5 } and { a: -2, b: 3 } add up to { a:
    // 3, b: 3 }.
    for (const id in by) sum.by[id] = (sum.by[id] ?? 0) + (by[id] ?? 0)
    sum.elim += elim
    sum.total += total
  }
  return sum
}

/** The profit and loss, or the balance sheet. */
function grpTable({ rows, mem }: ConsolidationResult, of: 'profit' | 'balance') {
  // Debits are positive in the rows and credits negative. The profit and loss turns that round, so
  // sales of -120 read 120 and an expense of 40 reads -40.
  const sign = of === 'profit' ? -1 : 1
  const income = rows.filter(isIncome)
  // The balance sheet takes the whole profit as one row, since without it the total at its foot
  // could not come to 0. A row stays if any of its amounts counts: 50 in one company and -50 in
  // another are shown although their total is 0.
  const shown = (
    of === 'profit' ? income : [...rows.filter(row => !isIncome(row)), sumOf(income, given('Profit for the period'))]
  )
    .filter(({ by, elim, total }) => [total, elim, ...Object.values(by)].some(amount => Math.abs(amount) >= LEAST))
    .sort((a, b) => inOrder(a.group, b.group) || inOrder(a.label, b.label))
  // Amounts below LEAST leave the cell empty, and so does a company without an amount in the row.
  const amount = (value = 0) => html`<td class="n">${Math.abs(value) >= LEAST && money(sign * value)}</td>`
  const cells = ({ by, elim, total }: ConsolidationRow) => html`
    ${mem.map(id => amount(by[id]))}${amount(elim)}
    <td class="n"><b>${Math.abs(total) >= LEAST && money(sign * total)}</b></td>`
  return html`
    <div class="tbl"><table>
      <thead><tr>
        <th>${of === 'profit' ? 'Income (+) / expenses (−)' : 'Debit (+) / credit (−)'}</th>
        ${mem.map(id => html`<th class="n">${typed(coName(id))}</th>`)}
        <th class="n">Eliminations</th><th class="n">Consolidated</th>
      </tr></thead>
      <tbody>
        ${shown.map(
          row => html`
            <tr id="grp-${of}-${row.key}">
              <td>${calledLedger(CO(), row.label)} <small class="muted">${GRP.get(row.group)?.n}</small></td>${cells(row)}
            </tr>`,
        )}
      </tbody>
      <tfoot><tr>
        <td>${of === 'profit' ? 'Profit for the period' : 'Total (should be 0)'}</td>${cells(sumOf(shown, ''))}
      </tr></tfoot>
    </table></div>`
}

function drawBooks() {
  const { from, to } = days()
  const group = GRP_CFG()
  const result = consolidate({ from, to })
  return html`
    <div class="row">
      ${dayTool('From', 'grp-from', from, setDays, 'from')} ${dayTool('To', 'grp-to', to, setDays, 'to')}
    </div>
    ${
      result.miss.length > 0 &&
      html`<p class="note warn">Missing exchange rates in ${coName(group?.parent ?? '')}: ${result.miss.join(', ')} – add them in its Settings → Country &amp; tax → Exchange rates.</p>`
    }
    <details id="grp-links">
      <summary>${icon('chevron-down')} Intercompany links – which customer / supplier is a group company</summary>
      <div class="stack">${grpMembers().map(drawLinks)}</div>
    </details>
    ${drawRecon(to)}
    <section class="stack"><h3>Consolidated profit &amp; loss · ${fdate(from)} – ${fdate(to)}</h3>${grpTable(result, 'profit')}</section>
    <section class="stack"><h3>Consolidated balance sheet at ${fdate(to)}</h3>${grpTable(result, 'balance')}</section>
    ${
      Math.abs(result.check) < 0.01
        ? html`<p class="good">✓ Consolidation balances.</p>`
        : html`<p class="bad">Consolidation does not balance by ${money(result.check)}</p>`
    }
    <p class="muted">
      Each company is translated to ${group?.cur}: balance sheet at the closing rate, profit &amp; loss at the average rate
      of the period; the difference is the currency translation reserve. Intercompany balances and intercompany sales /
      purchases are removed. Simplified: equity at the closing rate, unrealised profit on intercompany goods still in stock
      and minority interests are not handled.
    </p>`
}

function drawGroup(tabs: Html) {
  const group = GRP_CFG()
  // Companies that are gone don't count, so a saved group of two is no group any more when one of
  // them is removed.
  const isGroup = grpMembers().length > 1
  const content = () => {
    // The Admin gets no text here because the set-up form stands right above.
    if (!isGroup) return !isAdmin() && html`<p>Ask the Admin to set up a group of at least two companies.</p>`
    // Asked before anything is worked out, since the consolidated figures show the books of every
    // member.
    return grpAccess() ? drawBooks() : html`<p>You need access to every company of the group.</p>`
  }
  return inCard(
    tabs,
    html`
      <h2>Group &amp; consolidation${isGroup && group && html` · ${typed(group.name)} (${group.cur})`}</h2>
      ${drawSetup()}${content()}`,
  )
}

export function install() {
  BOOK_TABS.push({ key: 'group', title: 'Group & consolidation', draw: drawGroup })
  // The company is asked for at each notice, not once at the start, so it is the one that is open
  // at that moment.
  previewNotices.push(doc => missingBill(CO(), doc))
}
