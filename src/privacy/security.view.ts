/*
 * Draws two lists for the current company: the incidents that were recorded, and the latest
 * security events under a box of alerts. One dialog serves both of them, since the list opens it
 * from its add button and the alert box offers it beside the button that marks alerts as reviewed.
 * Records and alerts are fetched through CO() while drawing, so nothing is kept here between two
 * drawings. Texts about a breach come from two small helpers, and breachLate decides both the
 * wording and the colour.
 */
import type { AuditEntry } from '../core/audit'
import { byId } from '../core/records/records'
import { action, onClick } from '../core/ui/actions'
import { recordDialog } from '../core/ui/forms/records'
import { list } from '../core/ui/list/list'
import { CO, fdate, ftime } from '../core/ui/state'
import { ymd } from '../core/values/dates'
import { html } from '../core/values/html'
import { num } from '../core/values/values'
import { secAck as acknowledge, secAlerts, secEvents } from './alerts'
import { breachLate, INC_ST, newIncident, type SecurityIncident, storeIncident } from './incidents'

/**
 * The words are stored as they stand and also shown as labels. Renaming one leaves incidents that
 * already hold the old word without a matching option.
 */
const RISKS = ['low', 'medium', 'high'] as const

const incidentDialog = recordDialog('incidents', {
  key: 'inc',
  blank: newIncident,
  wide: true,
  color: '#c8102e',
  // A draft counts as new until its id is found among the stored incidents.
  title: ({ id }) => (byId(CO().incidents, id) ? 'Incident' : 'New incident'),
  fields: [
    { key: 'title', label: 'What happened', width: 'full' },
    { key: 'found', label: 'Found on', kind: 'date' },
    { key: 'status', label: 'Status', options: () => Object.entries(INC_ST) },
    { key: 'personal', label: 'Personal data affected (a data breach)', kind: 'checkbox', width: 'full' },
    { key: 'people', label: 'People affected (about)', kind: 'number' },
    { key: 'risk', label: 'Risk to people', options: () => RISKS.map(risk => [risk, risk]) },
    { key: 'authority', label: 'Authority told on', kind: 'date' },
    { key: 'told', label: 'People told on', kind: 'date' },
    {
      key: 'actions',
      label: 'What was done (contain, fix, rotate passwords / keys)',
      kind: 'area',
      width: 'full',
    },
  ],
  draw: form => html`
    ${form.draw()}
    <p class="muted small">Many laws require telling the authority quickly when personal data is at risk (for example within 72 hours under the GDPR). Check the law that applies.</p>`,
  store: (company, draft) => {
    storeIncident(company, draft)
    // Whatever storeIncident returns is dropped here, so the dialog gets no text from it.
    return undefined
  },
})

/**
 * The number of people counts only for a breach: with personal data and 12 people it gives "Yes ·
 * 12 people", with 0 just "Yes", and without personal data "No" whatever the number says.
 */
const breachText = ({ personal, people }: SecurityIncident) => {
  const count = num(people)
  return personal ? `Yes${count > 0 ? ` · ${count} people` : ''}` : 'No'
}

/**
 * The order of the tests matters. A date wins even where no personal data was affected, a dash
 * stands for incidents that need no report, and only an unreported breach gets as far as the
 * question of being late.
 */
function authorityText(incident: SecurityIncident): string {
  const { authority, personal } = incident
  if (authority) return fdate(authority)
  if (!personal) return '–'
  return breachLate(incident) ? 'not yet – more than 72 h' : 'not yet'
}

export const incidents = list<SecurityIncident>({
  key: 'incidents',
  title: 'Incidents & breaches',
  of: 'incidents',
  rows: () => CO().incidents,
  order: () => ({ by: 'found', down: true }),
  columns: [
    { key: 'found', label: 'Found', kind: 'date', value: ({ found }) => found },
    { key: 'title', label: 'What', value: ({ title }) => title, room: 2 },
    { key: 'breach', label: 'Breach', kind: 'code', words: true, value: breachText },
    { key: 'risk', label: 'Risk', kind: 'code', words: true, value: ({ risk }) => risk },
    {
      key: 'authority',
      label: 'Authority told',
      kind: 'code',
      words: true,
      value: authorityText,
      draw: (text, incident) => html`<span class="${breachLate(incident) && 'bad'}">${text}</span>`,
    },
    { key: 'status', label: 'Status', kind: 'code', words: true, value: ({ status }) => INC_ST[status] },
  ],
  add: () => ({ label: '+ Incident', on: onClick(incidentDialog.open) }),
  open: 'edit',
  empty: 'No incidents recorded',
})

/**
 * Asks for the right to edit, while the list that carries its button asks only for the right to
 * view. The import is renamed because the action takes the name itself.
 */
const secAck = action('secAck', { edit: 'set' }, () => acknowledge(CO()))

function drawAlerts() {
  // Fetched once for each drawing, so that the number in the heading and the lines below it agree.
  const alerts = secAlerts(CO(), 30)
  if (!alerts.length) return html`<p class="listline"><span class="good">No security alerts.</span></p>`
  return html`
    <div class="note warn stack">
      <b>${alerts.length} security alert${alerts.length > 1 && 's'}</b>
      ${alerts.map(({ t, kind, why }) => html`<span>${fdate(ymd(new Date(t)))} · <b>${kind}</b> – ${why}</span>`)}
      <span class="row">
        <button class="btn" ${onClick(secAck)}>Mark as reviewed</button>
        <button class="btn" ${onClick(incidentDialog.open)}>Record an incident</button>
      </span>
    </div>`
}

/** Security events that are shown. */
const MOST = 200

export const events = list<AuditEntry>({
  key: 'secEvents',
  title: 'Security events (30 days)',
  view: 'set',
  // Cuts after the first 200 in the order that secEvents gives them, before the list sees them;
  // that order decides which ones drop out.
  rows: () => secEvents(CO()).slice(0, MOST),
  columns: [
    { key: 't', label: 'When', kind: 'code', words: true, value: ({ t }) => t, text: ({ t }) => ftime(t) },
    { key: 'user', label: 'User', value: ({ user }) => user },
    { key: 'action', label: 'Event', words: true, value: ({ action }) => action },
    { key: 'detail', label: 'Detail', value: ({ detail }) => detail, room: 2 },
  ],
  bars: [drawAlerts],
  foot: 'Sign-ins to the web portal are also limited and logged on the server (5 wrong passwords lock the name for 15 minutes).',
  empty: 'None',
})
