/*
 * Draws the sections that stand below the headline figures of the Insights screen, and lists them
 * in BI_SECTIONS with their widths and conditions. The trend, centres, companies and customers get
 * their rows from functions made with answering, which are handed the choice made on the screen.
 * Each drawing function first deals with the cases in which it has nothing to show, and returns a
 * sentence instead of a table. The buttons below a section carry the chosen days and centre on to
 * the full report.
 */
import { goToBooks } from '../../books/accounting/books.view'
import { UNTAGGED } from '../../books/balances'
import { GRP_CFG, grpAccess, grpMembers } from '../../books/group/group'
import { plain } from '../../core/money/money'
import { onClick } from '../../core/ui/actions'
import { CO, fdate, money } from '../../core/ui/state'
import { nameOfMonth } from '../../core/values/dates'
import { called } from '../../core/values/given'
import { type Html, html, typed } from '../../core/values/html'
import { barChart } from '../../printing/charts'
import { mayOpen, mayView } from '../../shell/menu/menu.view'
import { reportAct } from '../../shell/reportlinks.view'
import { hasReport, reportName } from '../reports'
import { SCHED_EVERY, SCHED_PER, schedList, schedNext } from '../schedules/schedules'
import { schedOpen } from '../schedules/schedules.view'
import { answering, areReady, biState } from './choosing.view'
import { biCcRows, biEntRows, biTrend } from './comparing'
import { custProfit } from './customers'
import { biPct } from './figures'

const amount = (value: number) => html`<td class="n ${value < 0 && 'bad'}">${plain(CO(), value)}</td>`
export const said = (text: string) => html`<p class="muted"><bdi>${text}</bdi></p>`

/** How a figure changed since another period. */
export function biDelta(now: number, before: number, falls = false): Html {
  // falls is for figures that are better when lower. With it set, a rise compares true with true
  // and is marked bad, while a drop compares false with true and is marked good.
  const percent = biPct(now, before)
  // Without a percentage the words depend on the present figure: 0.0002 is below the limit and
  // shows a dash, while 50 shows as new.
  if (percent === undefined) return html`<bdi>${Math.abs(now) < 0.0005 ? '–' : 'new'}</bdi>`
  // No change at all counts as up, so 0% gets the upward arrow.
  const isUp = percent >= 0
  return html`<bdi class="${isUp === falls ? 'bad' : 'good'}">${isUp ? '▲' : '▼'} ${Math.abs(percent).toFixed(1)}%</bdi>`
}

/** Buttons that lead to reports about the same days and cost centre. */
function drawReports(...links: [label: string, key: string][]): Html | false {
  const { from, to, cc } = biState()
  // A report for which reportAct gives nothing loses its button. If none is left, the function
  // returns false, so no empty row is drawn.
  const acts = links.flatMap(([label, key]) => reportAct(label, key, { from, to, cc }) || [])
  return (
    acts.length > 0 &&
    html`<div class="row">${acts.map(({ label, on }) => html`<button class="btn low" ${on}>${label}</button>`)}</div>`
  )
}

/**
 * Takes the end of the period but not its start, so a change of the first day alone leaves the
 * trend as it is.
 */
const trend = answering(({ to, cc }) => biTrend(CO(), to, cc))

function drawTrend(): Html {
  // Tested before trend() is called, so nothing is worked out for a group or another company.
  if (biState().ent) return said('The trend shows this company only.')
  const months = trend()
  const of = (key: 'rev' | 'revLy' | 'np') => months.map(month => month[key])
  // Both sums cover the same months, one from this year's revenue and one from last year's. An
  // empty list adds up to 0, and biDelta then shows a dash.
  const [now = 0, before = 0] = [of('rev'), of('revLy')].map(months => months.reduce((sum, rev) => sum + rev, 0))
  return html`
    ${barChart(
      CO(),
      months.map(({ m }) => nameOfMonth(m)),
      [
        { n: 'Revenue last year', v: of('revLy'), c: '#b6c4c0' },
        { n: 'Revenue', v: of('rev'), c: '#0f8a80' },
        { n: 'Net profit', v: of('np'), c: '#b45309', line: true },
      ],
      { w: 740, h: 220, label: 'Revenue and net profit of 12 months' },
    )}
    <p class="muted"><bdi>12-month revenue <b>${money(now)}</b> · a year earlier ${money(before)} · growth ${biDelta(now, before)}</bdi></p>
    ${drawReports(['Month by month', 'growth'])}`
}

const centres = answering(choice => biCcRows(CO(), choice))

/** So many are seen at a glance, those that sold most. The report has all. */
const MOST = 12

function drawCentres(): Html {
  if (biState().ent) return said('Shown for this company only.')
  const rows = centres()
  if (!rows.length)
    return html`
      ${said('Tag sales, expenses and vouchers with a cost centre (branch, department or project) to compare them.')}
      ${mayOpen('books') && html`<button class="link" ${onClick(goToBooks, 'cc')}>Set up cost centres</button>`}`
  // The longest bar belongs to the largest revenue, so 500 and -250 give widths of 100% and 50%.
  // Absolute values are needed because revenue can be negative and a width can't. The minimum of 1
  // avoids dividing by zero when no centre sold anything.
  const most = Math.max(1, ...rows.map(({ rev }) => Math.abs(rev)))
  const isLong = rows.length > MOST
  // Up to twelve rows keep the order in which biCcRows gave them, and a longer list is sorted
  // before it is cut. toSorted works on a copy, so the rows behind centres() stay in their own
  // order. Size counts without its sign, so a centre with a large negative revenue is kept.
  const shown = isLong ? rows.toSorted((a, b) => Math.abs(b.rev) - Math.abs(a.rev)).slice(0, MOST) : rows
  return html`
    <div class="tbl"><table>
      <thead><tr><th>Branch / department</th><th class="n">Revenue</th><th class="n">Gross profit</th><th class="n">Net profit</th></tr></thead>
      <tbody>${shown.map(
        ({ cc, name, rev, gp, np }) => html`
          <tr id="bi-cc-${cc}" class="tall">
            <td><span dir="auto">${cc === UNTAGGED ? name : typed(name)}</span><div class="progress"><i style="width: ${Math.round((100 * Math.abs(rev)) / most)}%"></i></div></td>
            ${[rev, gp, np].map(amount)}
          </tr>`,
      )}</tbody>
    </table></div>
    ${isLong && said(`The ${MOST} of ${rows.length} with the most revenue.`)}
    ${drawReports(['Profit by cost centre report', 'ccpl'])}`
}

const entities = answering(biEntRows)

/** The amounts of a company in their order, and who may know them. */
const AMOUNTS = [
  { label: 'Revenue' },
  { label: 'Net profit' },
  { label: 'Cash & bank', view: 'acc' },
  { label: 'Receivables', view: 'cust' },
]

function drawEntities(): Html {
  // Two different reasons end here: a group is set up but this user may not see it, or there is no
  // group yet and the text tells how to link one.
  if (!grpAccess())
    return said(
      GRP_CFG()
        ? 'Only for who may see the books of all companies.'
        : 'Link your companies as a group (Accounting → Group & consolidation) to compare them side by side in one currency.',
    )
  // While the companies of the group are not ready a placeholder is drawn, and entities() is not
  // called for them.
  if (!areReady(grpMembers())) return html`<div aria-busy="true"><i class="skel"></i></div>`
  const cur = GRP_CFG()?.cur
  // Heading and cells are matched by position alone, so AMOUNTS must keep the order of the amounts
  // in each row. Position 2, for example, needs the view acc, and positions 0 and 1 name none and
  // fall back to rep. The same test hides the heading and the cell, which keeps the columns
  // aligned.
  const isShown = (at: number) => mayView(AMOUNTS[at]?.view ?? 'rep')
  // A company whose figures can't be converted has no amounts. It still gets its row, with a
  // message about the missing rate in place of the numbers.
  return html`
    <div class="tbl"><table>
      <thead><tr><th>Company</th>${AMOUNTS.map(({ label }, at) => isShown(at) && html`<th class="n">${label}</th>`)}</tr></thead>
      <tbody>${entities().map(
        ({ name, cur: own, amounts }) => html`
          <tr>
            <td><span dir="auto">${typed(name)}</span> <small class="muted">${own}</small></td>
            ${amounts?.map((value, at) => isShown(at) && amount(value)) ?? html`<td colspan="4" class="muted">No exchange rate ${own} → ${cur}</td>`}
          </tr>`,
      )}</tbody>
    </table></div>
    ${said(`In ${cur}: income at the average rate, balances at the closing rate. Before intercompany eliminations – choose “Whole group” for consolidated figures.`)}`
}

/**
 * The first six in the order of custProfit. The button below leads to the report with all of them.
 */
const customers = answering(choice => custProfit(CO(), choice).slice(0, 6))

function drawCustomers(): Html {
  if (biState().ent) return said('Shown for this company only.')
  const rows = customers()
  // A chosen cost centre doesn't narrow this table, so a line above it says so.
  return html`
    ${biState().cc && said('Shown for the whole company.')}
    ${
      rows.length
        ? html`
          <div class="tbl"><table>
            <thead><tr><th>Customer</th><th class="n">Sales</th><th class="n">Gross profit</th><th class="n">Margin</th></tr></thead>
            <tbody>${rows.map(
              ({ id, name, sales, gp, margin }) => html`
                <tr id="bi-cust-${id}"><td dir="auto">${called(name)}</td>${[sales, gp].map(amount)}<td class="n">${margin.toFixed(1)}%</td></tr>`,
            )}</tbody>
          </table></div>`
        : said('No sales in this period.')
    }
    ${drawReports(['All customers', 'custprof'], ['Supplier performance', 'suppperf'])}`
}

function drawSchedules(): Html {
  // A schedule can outlast its report, for example when the report is hidden afterwards. Such
  // schedules are left out, and if no others remain the hint is shown.
  const schedules = schedList(CO()).filter(({ tab }) => hasReport(CO(), tab))
  if (!schedules.length) return said('Open any report and press “Schedule” to have it prepared every week or month.')
  // Empty parts are filtered out before joining, so a schedule with nothing ready ends without a
  // stray dot. The button to open the latest appears when at least one is ready.
  return html`
    <ul class="rows">${schedules.map(schedule => {
      const { id, tab, every, per, ready } = schedule
      const what = [reportName(tab), SCHED_EVERY[every], SCHED_PER[per], ready.length > 0 && `${ready.length} ready`]
      return html`
        <li id="bi-${id}">
          <span>${what.filter(Boolean).join(' · ')}<br><bdi class="muted small">next ${fdate(schedNext(schedule))}</bdi></span>
          ${ready.length > 0 && html`<button class="btn low" ${onClick(schedOpen, id)}>Open latest</button>`}
        </li>`
    })}</ul>`
}

interface Section {
  /**
   * Saved layouts refer to sections by this key. If it is renamed, layouts saved before no longer
   * find the section, and the customizing dialog leaves it out of their lists.
   */
  key: string
  label: string
  draw: () => Html
  /** Of the twelve columns of the screen. */
  width: 5 | 7
  /** The module that it belongs to, and the switch that it needs. */
  view?: string
  feature?: string
}

/** What stands below the figures. */
export const BI_SECTIONS: readonly Section[] = [
  { key: 'trend', label: 'Sales trend & growth · 12 months', draw: drawTrend, width: 7 },
  { key: 'cc', label: 'Branch / department comparison', draw: drawCentres, width: 5, feature: 'cc' },
  { key: 'ent', label: 'Entity comparison', draw: drawEntities, width: 7 },
  { key: 'cust', label: 'Most profitable customers', draw: drawCustomers, width: 5, view: 'sales' },
  { key: 'sched', label: 'Scheduled reports', draw: drawSchedules, width: 7 },
]
