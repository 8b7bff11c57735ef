import { liveChecks } from '../../books/closing/checks'
import { closeFixes } from '../../books/closing/closing.view'
import { can, mayAll, signedOut } from '../../core/access/access'
import { firstCompany, goOnAs, userSignedIn, userSignedOut } from '../../core/access/signin'
import { JOBS, makeLate, making, mayMake } from '../../core/jobs'
import { byId } from '../../core/records/records'
import { savedSteps } from '../../core/saving/cycle'
import { storeLoaded } from '../../core/saving/loading'
import { snapshot } from '../../core/saving/text'
import { CLOUD, type ServerLink } from '../../core/serverlink'
import { JV_VER, ST } from '../../core/store'
import { action, onClick } from '../../core/ui/actions'
import { askConfirm, openModal, toast } from '../../core/ui/dialogs'
import { renewForms } from '../../core/ui/forms/standing'
import { CO, openCompany } from '../../core/ui/state'
import { ftime } from '../../core/values/dates'
import { html, typed } from '../../core/values/html'
import { renewDrafts, renewRows } from '../../payroll/pay/runs'
import { renewCosts } from '../../projects/time'
import { takeNewer } from '../../shell/boot.view'
import { SET_CARDS } from '../../shell/settings.view'
import { CS, cloudRPC, connect, keepSession, keptSession, linkIn, setCloud, setTok } from '../link/link'
import { cloudModal } from '../users/cloud.view'
import { drawInstall } from '../users/install.view'
import { conflictLabel, conflictTexts, keepTheirs, openConflicts, useMine } from './conflicts'
import { type Duplicate, dupNumbers, renumber } from './duplicates'
import { cloudSync, tellSynced } from './run'
import { watchChanges } from './state'

// When the computers meet ---------------------------------------------------------------------------------------------

const isOn = () => CLOUD()?.on === true

/** How long after a save the server gets it, in ms: a burst of them goes at once. */
const WAIT = 1500
const EVERY = 20

let timer: ReturnType<typeof setTimeout> | undefined

export function syncSoon(wait = WAIT) {
  clearTimeout(timer)
  if (isOn()) timer = setTimeout(sync, wait)
}

/** The companies as salaries and costs followed them last: a run that was cut off brought days, too. */
let followed: typeof ST.cos | undefined

const isOther = (name: 'timesheets' | 'projTime' | 'employees') =>
  Object.entries(ST.cos).some(([id, company]) => company[name] !== followed?.[id]?.[name])

/** Several computers may also have one data file. Whoever comes second goes on with what the first one received. */
async function isNewest(): Promise<boolean> {
  await takeNewer()
  return !(await globalThis.desktop?.newer())
}

/** Answers whether this computer and the others now have the same. */
export async function sync(): Promise<boolean> {
  // What changes while a run is under way has a run of its own.
  if (CS.busy) syncSoon()
  if (CS.busy || !(await isNewest())) return false
  const before = JV_VER
  followed ??= snapshot(ST).cos
  const { current } = ST.meta
  const isDone = await cloudSync()
  // Somebody has deleted the company that was open. What is on the screen belongs to none of the others.
  if (ST.meta.current !== current) openCompany(firstCompany())
  if (!isDone) return false
  if (isOther('timesheets')) renewSalaries()
  if (isOther('projTime') || isOther('employees')) renewHours()
  followed = undefined
  makeLate()
  if (JV_VER !== before) renewForms()
  return true
}

/** Who keeps the days needn't know what they pay: drafts follow them where somebody does who may write them. */
const knowsPay = () => !isOn() || can('payroll', 'edit')
const renewSalaries = making('payroll', () => Object.values(ST.cos).forEach(renewDrafts))
const renewHours = making('hr', () => {
  if (!can('payroll', 'view')) return
  for (const [id, company] of Object.entries(ST.cos)) renewCosts(company, followed?.[id]?.projTime ?? [])
})

/** Two computers would make the same invoice: each looks first whether another one has, and whether its user may. */
function mayMakeNow(module: string): boolean {
  if (!isOn()) return true
  const since = Date.now() - Date.parse(CLOUD()?.lastSync ?? '')
  return CS.token !== null && since < 60_000 && !signedOut() && can(module, 'edit')
}

// Conflicts and numbers used twice ------------------------------------------------------------------------------------

const confKeep = action('confKeep', {}, keepTheirs)
const confMine = action('confMine', {}, useMine)

function drawConflicts() {
  const found = openConflicts()
  if (!found.length) return html`<p>No conflicts. Everything is in step with the company server.</p>`
  return html`
    <p>These records were changed on two devices at the same time (or deleted on one and changed on another). The company server's version is in use now. Nothing is deleted until you decide.</p>
    <div class="tbl"><table>
      <thead><tr><th>Record</th><th>Other change by</th><th>Server version</th><th>My version</th><th><span class="said">Actions</span></th></tr></thead>
      <tbody>
        ${found.map(conflict => {
          const { theirs, mine } = conflictTexts(conflict)
          const others = conflict.rows.length - 1
          return html`
            <tr id="conf-${conflict.id}">
              <td dir="auto">${conflictLabel(conflict)}${others > 0 && html` <span class="muted small">and ${others} more that changed with it</span>`}<br><span class="muted small">${ftime(CO(), conflict.at)}</span></td>
              <td dir="auto">${typed(conflict.by || '—')}</td>
              <td dir="auto" class="wrap">${theirs}</td>
              <td dir="auto" class="wrap">${mine}</td>
              <td class="row">
                <button class="btn low" ${onClick(confKeep, conflict.id)}>Keep server</button>
                <button class="btn low" ${onClick(confMine, conflict.id)}>Use mine</button>
              </td>
            </tr>`
        })}
      </tbody>
    </table></div>`
}

export const conflicts = action('conflicts', {}, () => openModal('Sync conflicts', drawConflicts, { wide: true }))

const renumberDoc = action('renumber', { edit: ['sales', 'purch'] }, (companyId: string, id: string) => {
  const company = ST.cos[companyId]
  if (!company) return
  const { number } = byId(company.docs, id) ?? {}
  toast(`${number} is now ${renumber(company, id)}`, 'ok')
})

const drawDuplicate = ({ cid, a, b }: Duplicate) => html`
  <li class="row">
    <span dir="auto">${b.number} – ${typed(a.partyName)} / ${typed(b.partyName)}</span>
    <button class="btn low" ${onClick(renumberDoc, cid, b.id)}>Give the second one a new number</button>
  </li>`

const drawOff = () => html`
  <section class="topic" id="syncCard">
    <div>
      <h2>Web portal & cloud</h2>
      <p>Data is on this device only.</p>
    </div>
    <div class="row"><button class="btn" ${onClick(cloudModal)}>Set up web portal</button> ${drawInstall()}</div>
  </section>`

/** Whether the computers work together, and what somebody has to decide after they were offline. */
function drawState() {
  if (!isOn()) return drawOff()
  const open = openConflicts().length
  const twice = dupNumbers()
  return html`
    <section class="topic" id="syncCard">
      <div>
        <h2>Web portal & cloud</h2>
        <p><b class="good">● Online</b> – company code <b>${CLOUD()?.cid}</b>. Desktop, web portal and phones share the same data.</p>
        ${
          open
            ? html`<p class="row"><b class="warn">${open} sync conflict(s)</b> <button class="btn low" ${onClick(conflicts)}>Check</button></p>`
            : html`<p>No sync conflicts.</p>`
        }
        ${
          twice.length > 0 &&
          html`<p><b>Same document number used twice</b> (made on two devices while offline):</p><ul>${twice.map(drawDuplicate)}</ul>`
        }
      </div>
      <div class="row"><button class="btn" ${onClick(cloudModal)}>Settings</button> ${drawInstall()}</div>
    </section>`
}

/** Gives the token back. Where the server can't be reached, it ends there by itself. */
export function signOutOnline() {
  const { token } = CS
  const link = CLOUD()
  if (link && token) cloudRPC(link, 'ql_signout', { p_token: token }).catch(() => {})
  setTok(null)
}

function checkConflicts() {
  const count = openConflicts().length
  const found = count ? ({ lvl: 'warn', n: `${count} to check` } as const) : ({ lvl: 'ok' } as const)
  return isOn() && { key: 'sync', t: 'No sync conflicts', ...found }
}

// Connections and sign-ins that the page's address and window bring -----------------------------------------------------

let brought: ServerLink | undefined

/** Takes a connection out of the page's address, so that it stays neither there nor in the history. */
function readAddress() {
  if (!location.hash.includes('qlc=')) return
  brought = linkIn(location.hash)
  history.replaceState(null, '', location.pathname + location.search)
}

/** Where there is a connection or somebody's data, it is an Admin who decides: a link could lead all of it elsewhere. */
async function useBrought() {
  const link = brought
  if (!link) return
  const before = CLOUD()
  // Whoever joins finds it filled in, and nothing is sent before he does.
  const isFree = !before?.on && !ST.meta.users.length
  if (!isFree && !mayAll()) return
  brought = undefined
  if (isFree) return setCloud({ ...link, on: false })
  if (before?.url === link.url && before?.cid === link.cid) return
  const question = `Connect this computer to the company server ${link.url}?`
  const about = before && `It takes the place of ${before.url}.`
  if (!(await askConfirm(question, 'Connect', about || 'All data on this computer goes there.'))) return
  // Another server has no use for it.
  signOutOnline()
  await connect(link)
}

export function install() {
  readAddress()
  watchChanges()
  mayMake.push(mayMakeNow)
  renewRows.wrap(
    inner =>
      (...args) =>
        knowsPay() && inner(...args),
  )
  // Whoever loads the window again is still signed in.
  storeLoaded.unshift(() => goOnAs(keptSession() ?? ''))
  storeLoaded.push(() => void useBrought())
  userSignedIn.push(user => {
    if (isOn()) renewSalaries()
    if (keptSession() !== user.id) keepSession(user.id)
    void useBrought()
  })
  userSignedOut.push(() => {
    keepSession()
    // Nobody goes on in the name of whoever was there before.
    signOutOnline()
    CS.pw = null
  })
  savedSteps.push(({ quiet }) => (quiet ? tellSynced() : syncSoon()))
  JOBS.push({ key: 'companyServer', every: EVERY, run: () => void (document.hidden || !isOn() || sync()) })
  for (const event of ['focus', 'online']) addEventListener(event, () => syncSoon(0))
  SET_CARDS.push({ tab: 'data', draw: drawState })
  liveChecks.push(checkConflicts)
  closeFixes.sync = { view: 'set', open: conflicts }
}
