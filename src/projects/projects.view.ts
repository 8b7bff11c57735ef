/*
 * Draws the Projects screen and hooks it into the rest of the program. The screen shows a single
 * project when `S.projId` finds one, and otherwise two tabs: the list of projects and the team's
 * open hours by week. The sums come from projFigures and projLoad, while this code decides how
 * they look and who sees them. install adds the menu entry and the view, a field on expenses, and
 * the billing of retainers, which runs on a timer and when a company is opened.
 */
import { can, STAND_INS } from '../core/access/access'
import { JOBS, making } from '../core/jobs'
import { qfmt } from '../core/money/money'
import { addAfter } from '../core/records/lists'
import { byId } from '../core/records/records'
import type { Project } from '../core/trade/projects'
import { onClick, ROW } from '../core/ui/actions'
import { list } from '../core/ui/list/list'
import { stateOf } from '../core/ui/list/state'
import { drawListTabs, type ListTab, toAddTo } from '../core/ui/list/tabs'
import { CO, companyOpened, F, fdate, S } from '../core/ui/state'
import { type Html, html, typed } from '../core/values/html'
import { r2 } from '../core/values/values'
import { expenseFields } from '../finance/expenses/expense.view'
import { NAV, VIEWS } from '../shell/menu/menu.view'
import { retainerRun } from './billing'
import { projEdit, projOpen } from './dialogs.view'
import { projFigures, projLoad } from './figures'
import { drawProjectPage, seeLabour } from './project.view'
import { PJ_TYPE, statusLook } from './projects'
import './older'

/**
 * Keeps no result: each cell asks again, so a row calls this several times.
 */
const figures = (project: Project) => projFigures(CO(), project)
/**
 * Spread into the columns that need the right to see costs.
 */
const COST = { access: { right: 'cost' } } as const

const projects = list<Project>({
  key: 'projects',
  title: 'Projects',
  of: 'projects',
  // A function, not a fixed list, because another company may be open at the next drawing.
  rows: () => CO().projects,
  columns: [
    { key: 'name', label: 'Project', value: ({ name }) => name, draw: name => html`<b>${name}</b>`, room: 2 },
    { key: 'code', label: 'Code', value: ({ code }) => code, behind: 'name' },
    { key: 'client', label: 'Client', value: ({ customerId }) => byId(CO().customers, customerId)?.name ?? '–' },
    { key: 'type', label: 'Type', value: ({ type }) => PJ_TYPE[type], words: true, extra: true },
    {
      key: 'status',
      label: 'Status',
      kind: 'code',
      value: project => statusLook(project).label,
      words: true,
      draw: (label, project) => html`<span class="pill" style="--c: ${statusLook(project).color}">${label}</span>`,
    },
    {
      key: 'done',
      label: 'Done',
      kind: 'number',
      // The value keeps its decimals and only the text is rounded, so 66.4 and 65.6 both read 66%
      // yet remain different values.
      value: project => figures(project).pct,
      text: project => `${Math.round(figures(project).pct)}%`,
    },
    { key: 'hours', label: 'Hours', kind: 'number', value: project => r2(figures(project).hours), total: true },
    { key: 'rev', label: 'Revenue', kind: 'money', value: project => figures(project).rev, total: true, ...COST },
    {
      key: 'profit',
      label: 'Profit',
      kind: 'money',
      // Whoever may not see labour gets false here. Profit next to revenue and the other costs
      // would let them work out the labour by subtraction.
      value: project => seeLabour(project) && figures(project).profit,
      draw: (text, project) => html`<span class="${figures(project).profit < 0 && 'bad'}">${text}</span>`,
      total: true,
      ...COST,
    },
    {
      key: 'unbilled',
      label: 'Unbilled',
      kind: 'money',
      // Zero becomes false, so a project with nothing to bill has no value here instead of an
      // amount of 0.
      value: project => figures(project).unbilledVal || false,
      total: true,
    },
  ],
  filters: [
    {
      key: 'status',
      label: 'Show',
      chips: true,
      options: () => [
        ['', 'Active'],
        ['hold', 'On hold'],
        ['done', 'Completed'],
        ['all', 'All'],
      ],
      // A status that isn't among the chips can be found only under All.
      keeps: chosen => project => chosen === 'all' || project.status === chosen,
    },
    {
      key: 'active',
      label: '',
      // Makes Active the default: with no status chosen, only active projects pass. Once a chip
      // such as On hold is chosen, this lets every project through and the filter above decides
      // alone.
      keeps: () => project => project.status === 'active' || Boolean(stateOf('projects').chosen.status),
    },
  ],
  actions: [{ key: 'open', label: 'Open', icon: 'folder-open', on: onClick(projOpen, ROW) }],
  buttons: ['open', 'edit'],
  open: 'open',
  add: () => ({ label: '+ Project', on: onClick(projEdit) }),
  empty: 'No projects. Use “+ Project”.',
})

/**
 * The hours in `need` follow the order of the weeks in `W`, so cells and headings match by
 * position. A person with 50 hours due against a `cap` of 40 reads 125% and is marked; exactly 40
 * reads 100% and is not. A week without hours shows a dash.
 */
function drawLoad(): Html {
  const { W, rows } = projLoad(CO())
  if (!rows.length)
    return html`<p class="empty">Give tasks a person, an estimate and a due date to see who is overloaded.</p>`
  return html`
    <table>
      <thead><tr><th>Person</th>${W.map(week => html`<th class="n">Week of ${fdate(week)}</th>`)}</tr></thead>
      <tbody>${rows.map(
        ({ name, need, cap }) => html`
          <tr>
            <td dir="auto">${typed(name)}</td>
            ${need.map(hours => html`<td class="n ${hours > cap && 'bad'}">${hours ? `${qfmt(CO(), r2(hours))} h · ${Math.round((100 * hours) / cap)}%` : '–'}</td>`)}
          </tr>`,
      )}</tbody>
    </table>`
}

/**
 * Not built with `list`: a tab needs only something that can draw itself, and the head with the
 * tabs is handed in.
 */
const load = {
  draw: (head: Html) => html`
    <section class="card">
      ${head}
      <p class="listline muted"><span>Open task hours by due week</span></p>
      <div class="tbl">${drawLoad()}</div>
    </section>`,
}

const TABS: ListTab[] = [
  { key: 'projects', title: 'Projects', list: projects },
  { key: 'load', title: 'Team load', list: load },
]

/** An hour, in seconds. */
const HOUR = 3600

/** The open company's retainers are invoiced without anybody thinking of it. */
const billOpen = making('sales', () => F('proj') && can('sales', 'edit') && retainerRun(CO()))

export function install() {
  STAND_INS.proj = ['sales', 'books']
  JOBS.push({ key: 'retainers', every: HOUR, run: billOpen })
  // Bills on opening as well, so that due retainers don't depend on the hourly job alone.
  companyOpened.push(billOpen)
  addAfter(expenseFields, 'cc', {
    key: 'billable',
    label: "Re-charge to the project's client",
    kind: 'checkbox',
    part: 'more',
    // The tick box appears only when the expense's cost centre is that of a project, since
    // otherwise there would be no client to charge.
    when: ({ cc }) => F('cc') && F('proj') && CO().projects.some(project => project.cc === cc),
  })
  NAV.push({
    k: 'proj',
    n: 'Projects',
    ic: '◫',
    c: '#4f46e5',
    f: 'proj',
    sub: 'Projects, tasks, milestones, time, budgets, billing, retainers and profitability',
    lists: () => TABS,
  })
  VIEWS.proj = () => {
    // An id that isn't found, say of a deleted project, falls through to the tabs.
    const project = byId(CO().projects, S.projId)
    if (project) return drawProjectPage(project)
    return { acts: [toAddTo('proj', TABS)], fill: true, html: drawListTabs('proj', TABS) }
  }
}
