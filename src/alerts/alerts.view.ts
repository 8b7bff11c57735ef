/*
 * Draws today's alerts as one card and adds it to `biCards` at install. The alerts come from
 * `myAlerts`, already cut down to what the user may see and sorted by severity. The button of a
 * row carries only `keyOf` its alert, so a click looks the alert up again through `findAlert`,
 * first for the right to act and then inside `checkAlert`.
 */
import { plain } from '../core/money/money'
import { action, onClick } from '../core/ui/actions'
import { linked } from '../core/ui/figures'
import { CO } from '../core/ui/state'
import { type Html, html } from '../core/values/html'
import { biCards } from '../reports/insights/insights.view'
import type { RowLink } from '../reports/report'
import { opened } from '../reports/table.view'
import { onReport } from '../shell/reportlinks.view'
import type { IntelAlert } from './alert'
import { checkAlert, findAlert, keyOf, myAlerts } from './alerts'
import { LEVELS } from './reports'

const MOST = 8

const COLORS = { high: '#dc2626', medium: '#b45309', low: '#2563eb' }

/** Whoever looks after the records of an alert may say that he has looked at it. */
const intelDismiss = action(
  'intelDismiss',
  (key: string) => ({ edit: findAlert(CO(), key)?.view }),
  (key: string) => checkAlert(CO(), key),
)

/**
 * A link with `rep` names a report, and all its other fields become the filter; any other link
 * names a record by `of` and `id`. Where nothing can be opened the result is falsy, and
 * `drawAlert` then shows the kind as plain text.
 */
function leadsTo(link: RowLink): Html | false | undefined {
  if (!('rep' in link)) return opened(link.of, link.id)
  const { rep, ...filter } = link
  return onReport(rep, filter)
}

function drawAlert(alert: IntelAlert): Html {
  const { sev, kind, what, why, amt, link } = alert
  const on = leadsTo(link)
  return html`
    <li>
      <div>
        <b>${on ? linked(html`${kind}`, on) : kind}</b> <bdi>${what}</bdi>
        <span class="pill" style="--c: ${COLORS[sev]}">${LEVELS[sev]}</span><br>
        <bdi class="muted small">${why}</bdi>
      </div>
      <b class="n push">${amt !== undefined && plain(CO(), amt)}</b>
      <button class="btn low" ${onClick(intelDismiss, keyOf(alert))}>Checked</button>
    </li>`
}

/** What is worth a second look today. */
function drawAlerts(): Html {
  const alerts = myAlerts(CO())
  // Eight alerts need no button. With nine, the first eight are drawn and the button says “All 9”,
  // provided that `onReport` gives something to click.
  const toAll = alerts.length > MOST && onReport('alerts')
  return html`
    <section class="card" id="alerts">
      <header>
        <h2>Alerts – things to check</h2>
        ${alerts.length > 0 && html`<span class="pill" style="--c: ${COLORS.high}">${alerts.length}</span>`}
        ${toAll && html`<button class="btn quiet low push" ${toAll}>All ${alerts.length}</button>`}
      </header>
      <div class="in">
        ${
          alerts.length
            ? html`<ul class="rows">${alerts.slice(0, MOST).map(drawAlert)}</ul>`
            : html`<p class="muted">Nothing unusual found.</p>`
        }
      </div>
    </section>`
}

export function install() {
  biCards.push(drawAlerts)
}
