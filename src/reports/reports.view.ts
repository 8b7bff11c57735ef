/*
 * Draws the Reports screen: the open report, or a home whose first tab is the menu and whose other
 * tabs are screens added through `homeTab`. The state `S` decides which: `repOpen` chooses between
 * report and home, `repHome` names the tab, and `repFind` and `repRecent` shape the menu.
 * `install` ties all this to the window and gives the shell its ways to ask for and open a report.
 * Tabs and `menuRows` are read at each drawing, so other modules can add theirs in their own
 * `install`.
 */
import { taxName } from '../core/money/region'
import { plainLetters, seeker } from '../core/records/find'
import { action, onClick, onInput, VALUE } from '../core/ui/actions'
import { attempt } from '../core/ui/attempt'
import { CO, S } from '../core/ui/state'
import { drawTabs } from '../core/ui/tabs'
import { type Html, html } from '../core/values/html'
import { mayOpen, NAV, REDIRECTS, type ScreenView, VIEWS } from '../shell/menu/menu.view'
import { reports } from '../shell/reportlinks.view'
import { drawScreen } from '../shell/window.view'
import { openFrom, repHome, repTab } from './open.view'
import { drawPage } from './page.view'
import { describe, hasReport, type ReportKind, reportMenu } from './reports'

/** Stand above the groups of the menu: ways to what somebody opens often. */
export const menuRows: (() => Html | false)[] = []

/** A screen that stands beside the menu, as a part of the Reports screen. */
interface HomeTab {
  /**
   * Compared with `S.repHome`. It must not be `all`, which stands for the menu itself.
   */
  key: string
  title: string
  /**
   * The view that is drawn inside the tab. The right to open it also decides whether the tab is
   * there.
   */
  view: string
  /** Who may see more than the screen that it belongs to. */
  when?: () => boolean
}

const homeTabs: HomeTab[] = []

/** Whatever leads to the screen leads to its tab. */
export function homeTab(tab: HomeTab) {
  homeTabs.push(tab)
  // Sets the tab first and then sends the window to `rep`, so old ways to the view keep working
  // and end up inside the Reports screen.
  REDIRECTS[tab.view] = () => {
    repHome(tab.key)
    return 'rep'
  }
}

const repFind = action('repFind', { view: 'rep' }, (text: string) => {
  S.repFind = text
})

const drawEntry = (kind: ReportKind): Html => html`
  <li><button class="entry" ${onClick(repTab, kind.key)}><b>${kind.title}</b> <small class="muted">${describe(CO(), kind)}</small></button></li>`

interface Chip {
  key: string
  title: string
  /** Of its group. */
  color: string
}

/** Opens a report, above the groups of the menu. */
export const drawChip = ({ key, title, color }: Chip): Html => html`
  <button class="chip" ${onClick(repTab, key)}><span class="kind" style="--c: ${color}">${title}</span></button>`

function drawMenu(): ScreenView {
  const menu = reportMenu(CO())
  // Taken from the menu before the search is applied: the recent reports stay while somebody
  // types, and an empty result can be told from a user who may open no report at all.
  const all = menu.flatMap(({ color, reports }) => reports.map(report => ({ ...report, color })))
  const fits = seeker(S.repFind ?? '')
  // The title of the group is searched too, so typing its name keeps all its reports. Groups with
  // nothing left are dropped.
  const groups = menu
    .map(group => ({
      ...group,
      reports: group.reports.filter(kind => fits(plainLetters(`${kind.title} ${describe(CO(), kind)} ${group.title}`))),
    }))
    .filter(({ reports }) => reports.length)
  // Keeps the order of `repRecent`. A key whose report the user can't have now gives an empty
  // list, which `flatMap` drops.
  const recent = (S.repRecent ?? []).flatMap(key => all.find(report => report.key === key) ?? [])
  const hint = `Find a report – e.g. ${taxName(CO())}, ledger, stock, salary, statement`
  return {
    html: html`
      <div class="row">
        <input class="search find" type="search" id="rep-find" value="${S.repFind}" placeholder="${hint}" aria-label="${hint}"
          ${onInput(repFind, VALUE)}>
        ${recent.length > 0 && html`<span class="muted">Recent:</span>`}
        ${recent.map(drawChip)}
      </div>
      ${menuRows.map(attempt)}
      ${
        groups.length
          ? html`
          <div class="reports">
            ${groups.map(
              ({ title, color, reports }) => html`
              <section class="card">
                <header><h2 class="kind" style="--c: ${color}">${title}</h2></header>
                <ul class="rows">${reports.map(drawEntry)}</ul>
              </section>`,
            )}
          </div>`
          : html`<div class="empty"><p>${all.length ? 'No report matches' : 'Reports only tell of what you may open. Ask an Admin.'}</p></div>`
      }`,
  }
}

/** Those that the user may open. */
export const openTabs = () => homeTabs.filter(({ view, when }) => mayOpen(view) && when?.() !== false)

function drawHome(): ScreenView {
  const tabs = openTabs()
  // Searched among the tabs that the user may open: a remembered tab that he has lost finds
  // nothing, and the menu is drawn instead with “All reports” marked.
  const open = tabs.find(({ key }) => key === S.repHome)
  const shown = open ? drawScreen(open.view) : drawMenu()
  const all = [{ key: 'all', title: 'All reports' }, ...tabs]
  // What the inner screen returns is kept, except that its title and subtitle are taken out and
  // the tabs go above its drawing.
  return {
    ...shown,
    title: undefined,
    sub: undefined,
    html: html`${drawTabs(all, open?.key ?? 'all', repHome)}${shown.html}`,
  }
}

export function install() {
  // `CO()` is asked at each call, so the answer follows the company that is open then.
  reports.has = key => hasReport(CO(), key)
  reports.open = openFrom
  NAV.push({
    k: 'rep',
    n: 'Reports',
    ic: '▥',
    c: '#0f766e',
    sub: 'Every figure of the company, on screen, paper and in Excel',
  })
  VIEWS.rep = () => (S.repOpen ? drawPage() : drawHome())
  // The menu of the window leads to that of the reports.
  REDIRECTS.rep = () => {
    // Without this, `VIEWS.rep` would draw the open report again. `repHome` is left alone, so the
    // tab that was last open comes back.
    S.repOpen = false
    return 'rep'
  }
}
