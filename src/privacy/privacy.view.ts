/*
 * Hooks the privacy screen into the program: a menu entry, a view made of tabs, and a warning for
 * the dashboard. The lists and pages behind the tabs come from the neighbouring modules; decided
 * here is when to warn and which tab to open. The warning hands a tab key to openPrivacy, which
 * goes to the screen and then shows that tab, so the keys it picks must match those in tabs.
 * Nothing is hooked in until install runs.
 */
import { isAdmin, STAND_INS } from '../core/access/access'
import { userSignedIn } from '../core/access/signin'
import { shortFor } from '../core/language/language'
import { action, onClick } from '../core/ui/actions'
import { drawListTabs, type ListTab, showList, toAddTo } from '../core/ui/list/tabs'
import { CO, S } from '../core/ui/state'
import { type Html, html } from '../core/values/html'
import { go, NAV, VIEWS } from '../shell/menu/menu.view'
import { notices } from '../shell/window.view'
import { noteDevice, secAlerts } from './alerts'
import { consents } from './consent.view'
import { breachLate } from './incidents'
import { drawNotice, drawProcessing } from './processing.view'
import { isLate } from './requests'
import { requests } from './requests.view'
import { overdue } from './retention.view'
import { events, incidents } from './security.view'

/**
 * A function rather than a fixed list, so that the ● on the security tab is worked out anew at
 * each call.
 */
const tabs = (): ListTab[] => [
  { key: 'req', title: 'Requests', list: requests },
  { key: 'consent', title: 'Consent', list: consents },
  { key: 'ret', title: shortFor('Retention', 'Retention period'), list: overdue },
  { key: 'ropa', title: 'Processing records', list: { draw: drawProcessing } },
  { key: 'sec', title: `Security events${secAlerts(CO(), 30).length ? ' ●' : ''}`, list: events },
  { key: 'inc', title: 'Incidents & breaches', list: incidents },
  { key: 'notice', title: 'Privacy notice', list: { draw: drawNotice } },
]

/** Opens the screen on one of its tabs. */
const openPrivacy = action('openPrivacy', { view: 'set' }, (tab: string) => {
  go('privacy')
  showList('privacy', tab)
})

/**
 * A count of 0 would get the singular, but drawWarnings leaves a part out when its count is 0.
 */
const several = (count: number, one: string, many: string) => html`<b>${count} ${count > 1 ? many : one}</b>`

/** What an Admin has to look at before anything else, whatever his dashboard looks like. */
function drawWarnings(): Html | false {
  if (S.view !== 'dash' || !isAdmin()) return false
  const alerts = secAlerts(CO())
  const breaches = CO().incidents.filter(breachLate).length
  const late = CO().dsr.filter(isLate).length
  if (!alerts.length && !breaches && !late) return false
  // Alerts go before breaches, and breaches before requests: with 0 alerts, 2 late breaches and 3
  // late requests the button opens 'inc'.
  const tab = alerts.length ? 'sec' : breaches ? 'inc' : 'req'
  return html`
    <p class="note warn row" id="privacyNews">
      ${alerts.length > 0 && html`<span>${several(alerts.length, 'security alert', 'security alerts')} (${alerts[0]?.kind})</span>`}
      ${breaches > 0 && html`<span>${several(breaches, 'data breach', 'data breaches')} not yet reported</span>`}
      ${late > 0 && html`<span>${several(late, 'privacy request', 'privacy requests')} past due</span>`}
      <button class="btn low push" ${onClick(openPrivacy, tab)}>Open</button>
    </p>`
}

/**
 * Has to run just once: each push appends, so a second run would add the menu entry, the warning
 * and the sign-in handler again.
 */
export function install() {
  STAND_INS.privacy = ['set']
  NAV.push({
    k: 'privacy',
    n: 'Privacy & security',
    ic: '⛨',
    c: '#0f766e',
    sub: 'Requests from people, consent, retention, processing records, security events and incidents',
    lists: tabs,
  })
  VIEWS.privacy = () => ({
    acts: [toAddTo('privacy', tabs())],
    html: html`
      ${drawListTabs('privacy', tabs())}
      <p class="muted small">Privacy laws differ by country (for example GDPR / UK GDPR, the UAE PDPL, India DPDP Act, Saudi PDPL). Quarlo gives you the tools; it is not legal advice.</p>`,
  })
  notices.push(drawWarnings)
  userSignedIn.push(noteDevice)
}
