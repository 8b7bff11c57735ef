/*
 * Puts a card with the first steps of a new company on the dashboard. setupSteps() works out from
 * the company's data and the program's own which steps are done, so nothing is ticked by hand.
 * drawSetup() shows them with their progress, or gives false where the card has no place.
 * install() hands it to the dashboard.
 */
import { isAdmin } from '../core/access/access'
import { isDemoCo, isSample } from '../core/companies'
import { ST } from '../core/store'
import { T } from '../core/trade/doctypes'
import { action, onClick } from '../core/ui/actions'
import { UIP, UIPset } from '../core/ui/prefs'
import { CO, SET } from '../core/ui/state'
import { type Html, html } from '../core/values/html'
import { newDoc } from '../documents/editor/draft.view'
import { defSale } from '../documents/making'
import { dashTop } from '../shell/dashboard.view'
import { backup } from '../shell/data/backup.view'
import { go } from '../shell/menu/menu.view'
import { openSettings } from '../shell/settings.view'

interface SetupStep {
  label: string
  /**
   * Worked out at each drawing, so a step can open again: if the only customer is deleted, "First
   * customer" is no longer done.
   */
  done: boolean
  on: Html
}

/** What a company needs at first, in the order in which it is easiest. */
function setupSteps(): SetupStep[] {
  const { customers, items, docs } = CO()
  const { name, address, logo, country } = SET()
  return [
    {
      label: 'Company details and logo',
      done: Boolean(name && (address || logo)) && !isSample(CO()),
      on: onClick(openSettings, 'company'),
    },
    { label: 'Country and tax', done: country !== '', on: onClick(openSettings, 'region') },
    { label: 'First customer', done: customers.length > 0, on: onClick(go, 'cust') },
    { label: 'First item or service', done: items.length > 0, on: onClick(go, 'items') },
    {
      label: 'First invoice',
      done: docs.some(({ type }) => T[type]?.sale === 1),
      on: onClick(newDoc, defSale(CO())),
    },
    { label: 'A user for each person', done: ST.meta.users.length > 1, on: onClick(openSettings, 'users') },
    { label: 'First backup', done: Boolean(ST.meta.lastBackup), on: onClick(backup) },
  ]
}

/**
 * Keeps which company it was hidden for, not just that it was, so the card can still appear in
 * another company.
 */
const setupHide = action('setupHide', {}, () => {
  UIPset(kept => {
    kept.setupHidden = ST.meta.current
  })
})

function drawSetup(): Html | false {
  const steps = setupSteps()
  const done = steps.filter(step => step.done).length
  // Only an administrator sees the card, as several steps lead to settings and users.
  if (!isAdmin() || isDemoCo(CO()) || done === steps.length || UIP().setupHidden === ST.meta.current) return false
  // There is such a step, because the card is already left out when all are done. It alone is
  // drawn as the primary button.
  const next = steps.find(step => !step.done)
  // With 3 of the 7 steps done, the bar is 43% wide.
  return html`
    <section class="card" id="setup">
      <header>
        <h2>Getting started · ${done} of ${steps.length}</h2>
        <span class="progress"><i style="width: ${Math.round((100 * done) / steps.length)}%"></i></span>
        <button class="btn low quiet push" ${onClick(setupHide)}>Hide</button>
      </header>
      <div class="in row">${steps.map(
        step => html`
          <button class="btn low ${step.done ? 'quiet' : step === next && 'pri'}" ${step.done && html`aria-label="${step.label} – done"`} ${step.on}>
            ${step.done ? '✓' : '○'} ${step.label}
          </button>`,
      )}</div>
    </section>`
}

export function install() {
  dashTop.push(drawSetup)
}
