/*
 * Shows the demo company in the user interface and lets people create, open and reset it.
 * install() hands the drawing functions to the window, the dashboard and the settings, and their
 * buttons run the actions here, which leave the making of data to createDemo and resetDemo. What
 * is drawn depends on whether the open company is the demo and whether one exists already.
 */
import { isAdmin } from '../core/access/access'
import { demoCoId, isDemoCo } from '../core/companies'
import { changeSettings } from '../core/settings/changesettings'
import { ST } from '../core/store'
import { action, onClick } from '../core/ui/actions'
import { askText, toast } from '../core/ui/dialogs'
import { mayDrop } from '../core/ui/forms/unfinished'
import { CO, openCompany, SET } from '../core/ui/state'
import { html } from '../core/values/html'
import { paperPasses } from '../printing/paper'
import { dashTop } from '../shell/dashboard.view'
import { go } from '../shell/menu/menu.view'
import { openSettings, SET_CARDS } from '../shell/settings.view'
import { notices } from '../shell/window.view'
import { createDemo, DEMO_NAME, demandDemo, resetDemo, TO_CREATE, TO_RESET } from './demo'

declare module '../core/settings/settings' {
  interface Settings {
    /** False once the company doesn't want to hear of the demo any more. */
    demoHint?: boolean
  }
}

const demoCreate = action('demoCreate', TO_CREATE, async () => {
  if (!(await mayDrop())) return
  // Looked up before createDemo(), since afterwards the new company would be found too and the
  // message would say that it was already there.
  const known = demoCoId()
  openCompany(known ?? createDemo())
  go('dash')
  toast(known ? 'The demo company is already there – opened it' : `${DEMO_NAME} created – all data is fictional`, 'ok')
})

const demoReset = action('demoReset', TO_RESET, async () => {
  const id = ST.meta.current
  // Checked before anything is asked. The id is kept from before the question, so the company
  // asked about is the one that is reset.
  demandDemo(id)
  const about = html`<p>This deletes every change in “${DEMO_NAME}” and loads fresh demo data.</p>`
  const answer = await askText('Reset the demo company', 'Type RESET to continue.', 'Reset', { about })
  // The answer must match exactly: “reset” in small letters cancels as well.
  if (answer !== 'RESET') return toast('Reset cancelled', 'ok')
  resetDemo(id)
  openCompany(id)
  toast('Demo company reset with fresh test data', 'ok')
})

const demoHide = action('demoHide', { edit: 'set' }, () => changeSettings(CO(), { demoHint: false }))

const drawBand = () =>
  isDemoCo(CO()) &&
  html`
    <p class="note warn row" role="status" id="demo">
      <span><b>TEST COMPANY</b> · fictional data only – nothing here is real</span>
      <button class="btn low" ${onClick(openSettings, 'ws')}>Demo settings</button>
    </p>`

/**
 * A missing setting still shows the hint; only a stored false, which demoHide writes to the open
 * company, hides it.
 */
const drawHint = () =>
  isAdmin() &&
  !demoCoId() &&
  SET().demoHint !== false &&
  html`
    <section class="card" id="demoHint">
      <header>
        <h2>Try every module with test data</h2>
        <button class="btn low quiet push" ${onClick(demoHide)}>Hide</button>
      </header>
      <div class="in row">
        <p>${DEMO_NAME} is a separate test company with employees, timesheets, payroll, invoices, stock, CRM, projects and POS already filled. Your own company is not touched.</p>
        <button class="btn pri" ${onClick(demoCreate)}>Create demo company</button>
      </div>
    </section>`

/**
 * Inside the demo the card offers the reset. Elsewhere the same action either opens the demo or
 * creates it, and only the label differs.
 */
function drawCard() {
  const label = demoCoId() ? 'Open demo company' : 'Create demo company'
  return html`
    <section class="topic" id="demoCard">
      <div>
        <h2>Demo / test company</h2>
        <p class="muted">“${DEMO_NAME}” – UAE, AED, fictional employees, customers, suppliers, bank accounts, stock and payroll across every module. It is a separate company: your real companies are never changed.</p>
      </div>
      ${
        isDemoCo(CO())
          ? html`<button class="btn" ${onClick(demoReset)}>Reset demo data…</button>`
          : html`<button class="btn" ${onClick(demoCreate)}>${label}</button>`
      }
    </section>`
}

export function install() {
  notices.push(drawBand)
  dashTop.push(drawHint)
  SET_CARDS.push({ tab: 'ws', draw: drawCard })
  // Fills in an empty watermark only: a paper marked “DRAFT” keeps its word.
  paperPasses.push(paper => {
    if (isDemoCo(paper.company)) paper.watermark ||= 'TEST DATA'
  })
}
