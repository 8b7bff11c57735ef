import { plainLetters, seeker } from '../core/find'
import { type Html, html } from '../core/html'
import { action, onClick, onInput, VALUE } from '../core/ui/actions'
import { CO, S } from '../core/ui/state'
import { NAV, REDIRECTS, type ScreenView, VIEWS } from '../shell/menu.view'
import { repTab } from './open.view'
import { drawPage } from './page.view'
import { type ReportKind, reportMenu } from './reports'

const repFind = action('repFind', { view: 'rep' }, (text: string) => {
  S.repFind = text
})

const drawEntry = ({ key, title, description }: ReportKind): Html => html`
  <li><button class="entry report" ${onClick(repTab, key)}><span><b>${title}</b> <span class="muted">${description}</span></span></button></li>`

function drawMenu(): ScreenView {
  const menu = reportMenu(CO())
  const all = menu.flatMap(({ color, reports }) => reports.map(report => ({ ...report, color })))
  const fits = seeker(S.repFind ?? '')
  const groups = menu
    .map(group => ({
      ...group,
      reports: group.reports.filter(({ title, description }) =>
        fits(plainLetters(`${title} ${description} ${group.title}`)),
      ),
    }))
    .filter(({ reports }) => reports.length)
  const recent = (S.repRecent ?? []).flatMap(key => all.find(report => report.key === key) ?? [])
  const hint = 'Find a report – e.g. VAT, ledger, stock, salary, statement'
  return {
    html: html`
      <div class="row">
        <input class="search find" type="search" id="rep-find" value="${S.repFind}" placeholder="${hint}" aria-label="${hint}"
          ${onInput(repFind, VALUE)}>
        ${recent.length > 0 && html`<span class="muted">Recent:</span>`}
        ${recent.map(
          ({ key, title, color }) =>
            html`<button class="chip" ${onClick(repTab, key)}><span class="kind" style="--c: ${color}">${title}</span></button>`,
        )}
      </div>
      ${
        groups.length
          ? html`
          <div class="reports">
            ${groups.map(
              ({ title, color, reports }) => html`
              <section class="card">
                <header><h3 class="kind" style="--c: ${color}">${title}</h3></header>
                <ul class="rows">${reports.map(drawEntry)}</ul>
              </section>`,
            )}
          </div>`
          : html`<div class="empty"><p>No report matches</p></div>`
      }`,
  }
}

export function install() {
  NAV.push({
    k: 'rep',
    n: 'Reports',
    ic: '▥',
    c: '#0f766e',
    sub: 'Every figure of the company, on screen, paper and in Excel',
  })
  VIEWS.rep = () => (S.repOpen ? drawPage() : drawMenu())
  // The menu of the window leads to that of the reports.
  REDIRECTS.rep = () => {
    S.repOpen = false
    return 'rep'
  }
}
