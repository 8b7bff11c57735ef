/*
 * Adds four tabs to the developer console: companies, maintenance, system health and the log.
 * Loading a tab asks the server once and returns a function that draws the answer, so drawing
 * makes no calls. Actions that change something send it within asOperator and then run devPanel.
 * The companies last loaded and the records of the open support window stay in this module,
 * because the buttons pass on an id at most.
 */
import { qfmt } from '../../core/money/money'
import { action, onClick } from '../../core/ui/actions'
import { askConfirm, askText, closeModal, openModal, toast } from '../../core/ui/dialogs'
import { drawFacts } from '../../core/ui/facts'
import { form } from '../../core/ui/forms/form'
import { saveFile } from '../../core/ui/output/save'
import { CO, fdate, ftime } from '../../core/ui/state'
import { type Html, html, typed } from '../../core/values/html'
import { groupBy } from '../../core/values/values'
import { asOperator, DEV_TABS, devPanel, timeOf } from './console.view'
import { type CompanyRow, devCompanies, devRPC } from './operator'

// Companies -----------------------------------------------------------------------------------------------------------

let companies: readonly CompanyRow[] = []
/**
 * Looks only in the list that was loaded last. The actions do nothing for an id that is not in it.
 */
const companyOf = (id: string) => companies.find(company => company.id === id)
/**
 * An empty name falls back to the id, so a row, a question or a window title never stays blank.
 */
const nameOf = ({ name, id }: CompanyRow) => name || id

/**
 * The first button passes on the state to reach, not the present one: for an active company
 * devSuspend gets true. Support view is disabled as long as support is null or empty. The day of
 * creation is cut from the first ten characters, and the note shows only while the company is
 * suspended.
 */
const drawCompany = (company: CompanyRow): Html => {
  const { id, created, users, records, last, support, suspended, note } = company
  return html`
    <tr id="devco-${id}">
      <td class="wrap" dir="auto"><b>${typed(nameOf(company))}</b><div class="muted small">${typed(id)}</div></td>
      <td>${fdate(created.slice(0, 10))}</td>
      <td class="n">${users}</td>
      <td class="n">${records}</td>
      <td>${last && ftime(last)}</td>
      <td>${support ? `until ${timeOf(support)}` : 'not allowed'}</td>
      <td class="wrap">${suspended ? html`<b class="bad">Suspended</b><div class="muted small" dir="auto">${typed(note)}</div>` : 'Active'}</td>
      <td class="rowacts">
        <button class="btn low" ${onClick(devSuspend, id, !suspended)}>${suspended ? 'Activate' : 'Suspend'}</button>
        <button class="btn low" ${!support && html`disabled title="The company Admin has not allowed support access"`} ${onClick(devSupport, id)}>Support view</button>
      </td>
    </tr>`
}

const drawCompanies = () => html`
  <div class="tbl"><table>
    <thead>
      <tr>
        <th>Company</th><th>Created</th><th class="n">Users</th><th class="n">Records</th><th>Last activity</th>
        <th>Support access</th><th>Status</th><th><span class="said">Actions</span></th>
      </tr>
    </thead>
    <tbody>${companies.map(drawCompany)}</tbody>
  </table></div>
  <p class="muted">Names and counts only – customer, invoice, salary and ledger data stay hidden unless the company Admin allows support access (Settings → Users & permissions).</p>`

const devSuspend = action('devSuspend', {}, async (id: string, suspended: boolean) => {
  const company = companyOf(id)
  if (!company) return
  const name = nameOf(company)
  const about = html`<p>Suspend ${name}? Its users are signed out and cannot sign in until you activate it.</p>`
  // Only suspending asks for a reason. Activating goes on at once with an empty note.
  const note = suspended
    ? await askText('Please confirm', `Why is “${name}” suspended? (shown to the developer team only)`, 'Suspend', {
        about,
      })
    : ''
  // Undefined means that the question was left without an answer. The check must not be for any
  // falsy value, since the empty note of an activation would then end the action here.
  if (note === undefined) return
  // An activation sends no note at all, rather than an empty one.
  const data = suspended ? { suspended, note } : { suspended }
  await asOperator(() => devRPC('ql_dev_company_set', { p_company: id, p_data: data }))
  toast(suspended ? 'Company suspended' : 'Company active again', 'ok')
  await devPanel()
})

// Support -------------------------------------------------------------------------------------------------------------

interface Pulled {
  until: string
  rows: readonly { c: string; id: string; v: unknown }[]
}

const devSupport = action('devSupport', {}, async (id: string) => {
  const company = companyOf(id)
  if (!company) return
  const { until, rows } = await asOperator(() => devRPC<Pulled>('ql_dev_support_pull', { p_company: id, p_after: 0 }))
  // Records are counted by what follows the last colon of c, so meta:companies counts under
  // companies, and a text without a colon counts as it is. Each name occurs once after grouping,
  // so the sorting needs no case for equal names.
  const tables = [...groupBy(rows, ({ c }) => c.split(':').at(-1) ?? '')].sort(([one], [other]) =>
    one < other ? -1 : 1,
  )
  // Compares the rows with the count from the companies list: with 500 rows for a company of 800
  // records, the window says that these are the first 500. The table shows counts only, while the
  // download holds the rows themselves.
  const body = () => html`
    <p>Allowed by the company Admin until ${ftime(until)}. This read was logged on the server. Nothing can be changed from here.</p>
    <div class="tbl"><table>
      <thead><tr><th>Table</th><th class="n">Records</th></tr></thead>
      <tbody>${tables.map(([table, own]) => html`<tr><td>${typed(table)}</td><td class="n">${own.length}</td></tr>`)}</tbody>
    </table></div>
    ${rows.length < company.records && html`<p>First ${qfmt(CO(), rows.length)} records.</p>`}`
  // Set before the window opens, since devDownload takes its rows from here and not from the
  // button.
  pulled = { id, rows }
  openModal(`Support view · ${nameOf(company)} (read-only)`, body, {
    nofocus: true,
    footer: () => html`
      <button class="btn out" ${onClick(closeModal)}>Back</button>
      <button class="btn pri" ${onClick(devDownload)}>Download for support</button>`,
    // Lets go of the company's records with the window, after which devDownload has nothing to
    // save.
    closed: () => {
      pulled = undefined
    },
  })
})

/** What the window in front shows. */
let pulled: { id: string; rows: Pulled['rows'] } | undefined

const devDownload = action('devDownload', {}, async () => {
  if (!pulled) return
  // Each run of other characters becomes one underscore, so the id "acme: 1" gives
  // support-acme_1.json.
  const name = `support-${pulled.id.replace(/[^\w-]+/g, '_')}.json`
  await saveFile(name, JSON.stringify(pulled.rows, null, 2), 'application/json')
})

// Maintenance ---------------------------------------------------------------------------------------------------------

interface Platform {
  maintenance: boolean
  message: string
}

const platform = form<Platform>('devPlatform', [
  {
    key: 'maintenance',
    label: 'Maintenance mode – nobody can sign in or save; the message is shown on every sign-in',
    kind: 'checkbox',
    width: 'full',
  },
  { key: 'message', label: 'Message', width: 'full', hint: 'e.g. Upgrade until 22:00 UAE time' },
])

async function loadPlatform() {
  // The same server function reads and saves: with empty data it only tells the present state. The
  // time is taken out, so that the form holds just the two fields that devPlat sends back.
  const { at, ...now } = await devRPC<Platform & { at: string | null }>('ql_dev_platform', { p_data: {} })
  // What the form starts with is also what before() returns, and devPlat compares with it to see
  // whether maintenance is being turned on.
  platform.start(now)
  return () => html`
    ${platform.draw()}
    <div class="row">
      <button class="btn pri" ${onClick(devPlat)}>Save</button>
      ${at && html`<span class="muted">Changed ${ftime(at)}</span>`}
    </div>`
}

const devPlat = action('devPlat', {}, async () => {
  const data = { ...platform.read() }
  // Asks only when maintenance goes from off to on. Turning it off, or changing the message while
  // it is on, is saved without a question.
  const isNew = data.maintenance && !platform.before().maintenance
  const question = 'Turn maintenance mode ON? Nobody can sign in or save until you turn it off.'
  if (isNew && !(await askConfirm(question, 'Turn on'))) return
  await asOperator(() => devRPC('ql_dev_platform', { p_data: data }))
  toast('Saved', 'ok')
  await devPanel()
})

// Health and log ------------------------------------------------------------------------------------------------------

type Health = Record<'version' | 'time', string> &
  Record<'companies' | 'suspended' | 'users' | 'sessions' | 'records' | 'size' | 'wrong', number> & {
    maintenance: boolean
  }

/**
 * The figures are those of the moment of loading, however often they are drawn. The size comes in
 * bytes and is divided by 1024 × 1024, so 5,767,168 shows as 5.5 MB.
 */
async function loadHealth() {
  const health = await devRPC<Health>('ql_dev_health')
  const { version, time, companies, suspended, users, sessions, records, size, wrong, maintenance } = health
  return () =>
    drawFacts([
      ['Server version', version],
      ['Server time', ftime(time, true)],
      ['Companies', `${companies}`],
      ['Suspended', `${suspended}`],
      ['Active users', `${users}`],
      ['Signed-in sessions', `${sessions}`],
      ['Records', `${records}`],
      ['Database size', `${(size / 1_048_576).toFixed(1)} MB`],
      ['Wrong passwords (24 h)', `${wrong}`],
      ['Maintenance', maintenance ? 'ON' : 'off'],
    ])
}

interface Logged {
  at: string
  who: string
  what: string
  company: string
  detail: object
}

/**
 * Asks for 200 entries at most. A detail without keys leaves its cell empty, and a longer one is
 * cut to 140 characters. The cut comes before typed, so it can't split anything that typed
 * produces.
 */
async function loadLog() {
  const lines = await devRPC<readonly Logged[]>('ql_dev_log_list', { p_limit: 200 })
  return () => html`
    <div class="tbl"><table>
      <thead><tr><th>When</th><th>Developer</th><th>What</th><th>Company</th><th>Detail</th></tr></thead>
      <tbody>
        ${lines.map(
          ({ at, who, what, company, detail }) => html`
            <tr><td>${ftime(at, true)}</td><td dir="auto">${typed(who)}</td><td>${typed(what)}</td><td>${typed(company)}</td><td class="wrap" dir="auto">${Object.keys(detail).length > 0 && typed(JSON.stringify(detail).slice(0, 140))}</td></tr>`,
        )}
      </tbody>
    </table></div>`
}

export function install() {
  DEV_TABS.push(
    {
      key: 'cos',
      title: 'Companies',
      async load() {
        // Fills the shared list before the rows are drawn, because the buttons in them find their
        // company there by its id.
        companies = await devCompanies()
        return drawCompanies
      },
    },
    { key: 'plat', title: 'Maintenance', load: loadPlatform },
    { key: 'health', title: 'System health', load: loadHealth },
    { key: 'log', title: 'Developer log', load: loadLog },
  )
}
