import { right } from '../core/access/access'
import { isPrepared } from '../core/records/ahead'
import { action, mayClick, onClick } from '../core/ui/actions'
import { attempt } from '../core/ui/attempt'
import { drawFigures, type Figures } from '../core/ui/figures'
import { dashRange } from '../core/ui/forms/period'
import { CO, F, fdate, KEPT, S, SET } from '../core/ui/state'
import { type Html, html, typed } from '../core/values/html'
import { PERIODS, type PeriodKey } from '../core/values/periods'
import { inOrder } from '../core/values/values'
import { LAY, type Layout, layoutNow } from './layout.view'
import { SHORTCUTS } from './menu/keys.view'
import { type Act, go, mayOpen, mayView, NAV, type ScreenView, VIEWS } from './menu/menu.view'
import { labelOf, layoutPick } from './settings/layout.view'

declare module '../core/ui/state' {
  interface ScreenState {
    /** The figures were asked for, where the layout has a home page in their place. */
    dashClassic?: boolean
  }
}

// The screen that the day begins with. What it shows is put in by the modules that know of it.

interface DashPart {
  key: string
  /** The screen that its records belong to: it is only for those who may see that. */
  of: string
  /** It tells what goods cost, or what is earned. */
  cost?: true
}

export interface DashTile extends DashPart {
  draw: () => Figures
}

export interface DashCard extends DashPart {
  title: string | (() => string)
  /** Stands in its head: where there is more of it. */
  more?: () => Act | false
  /** Of the twelve columns of the screen; 4 when missing. */
  width?: 8
  /** Nothing where the card isn't needed. */
  draw: () => Html | false
}

/** Something that the user should know today. */
export interface DashAlert {
  when?: () => boolean
  /** One text for all there is, or one for each record, the most urgent first: those share eight places. */
  text: () => Html | false | readonly Html[]
  /** The screen where it is settled. Until that exists, the alert only tells. */
  place: string
  /** Where a click leads, if that isn't the screen itself: `onClick(…)`. */
  on?: () => Html | false
  /** Its text has links of its own. */
  links?: true
  /** Somebody can't begin to work before: the home pages of layouts tell it, too. */
  pressing?: true
  /** Higher ones come first. */
  priority: number
  color: string
}

export interface QuickButton extends Pick<Act, 'label' | 'on'> {
  color: string
}

/** Stand above the figures, until they are settled. */
export const dashTop: (() => Html | false)[] = []
export const dashTiles: DashTile[] = []
export const dashCards: DashCard[] = []
/** Cards that the company itself has chosen: they come last. */
export const ownCards: (() => readonly DashCard[])[] = []
export const dashAlerts: DashAlert[] = []
/** What somebody begins several times a day. */
export const quickCreate: (() => QuickButton[])[] = []

const OFFERED = ['today', 'month', 'last', 'year'] as const

const dashP = action('dashP', { view: 'dash' }, (period: PeriodKey) => {
  S.dashP = period
})

const drawPeriods = () => html`
  <span class="seg">${OFFERED.map(
    key => html`
      <button aria-pressed="${String(key === (S.dashP ?? 'month'))}" ${onClick(dashP, key)}>${PERIODS[key]}</button>`,
  )}</span>`

const isShown = ({ of, cost }: DashPart) => mayView(of) && (!cost || right('cost'))

const RECORD_ALERTS = 8

function drawAlerts(alerts: readonly DashAlert[]): Html | false {
  let places = RECORD_ALERTS
  const shown = alerts
    .toSorted((a, b) => b.priority - a.priority)
    .flatMap(({ when, text, place, on, links, color }) => {
      const told = mayView(place) && when?.() !== false && attempt(text)
      const texts = Array.isArray(told) ? told.slice(0, places) : [told || []].flat()
      if (Array.isArray(told)) places -= texts.length
      const leads = !links && (on?.() || (mayOpen(place) && onClick(go, place)))
      return texts.map(text =>
        leads
          ? html`<button class="alert" style="--c: ${color}" ${leads}>${text}</button>`
          : html`<span class="alert" style="--c: ${color}">${text}</span>`,
      )
    })
  return shown.length > 0 && html`<div class="alerts">${shown}</div>`
}

function drawCard({ key, title, more, width, draw }: DashCard): Html | false | undefined {
  const body = attempt(draw)
  const act = more?.()
  return (
    body &&
    html`
      <section class="card ${width && `w${width}`}" id="dash-${key}">
        <header>
          <h2>${typeof title === 'function' ? title() : title}</h2>
          ${act && html`<button class="btn quiet low push" ${act.on}>${act.label}</button>`}
        </header>
        <div class="in">${body}</div>
      </section>`
  )
}

/** So many documents can be gone through before anybody notices. */
const FEW = 3000

/** Stands there while the figures of a large company are worked out after the start. */
const drawWait = () => html`
  <div class="kpis" aria-busy="true">${dashTiles
    .filter(isShown)
    .map(() => html`<div class="kpi"><span>&nbsp;</span><i class="skel"></i><span>&nbsp;</span></div>`)}</div>`

const drawCards = (cards: readonly DashCard[]) =>
  cards.length > 0 && html`<div class="cards">${cards.filter(isShown).map(drawCard)}</div>`

const chosenCards = () => ownCards.flatMap(cards => attempt(cards) ?? [])

function drawFiguresPage(): Html {
  const tiles = dashTiles.filter(isShown).map(({ draw }) => attempt(draw) ?? false)
  return html`
    ${dashTop.map(attempt)}
    ${tiles.length > 0 && drawFigures(tiles, '')}
    ${drawAlerts(dashAlerts)}
    ${drawCards([...dashCards, ...chosenCards()])}`
}

const drawSoon = (page: () => Html) => (!isPrepared(CO()) && CO().docs.length > FEW ? drawWait() : page())

const dashClassic = action('dashClassic', { view: 'dash' }, (wanted: boolean) => {
  S.dashClassic = wanted
})

/** What some layouts begin with. */
const homePage = ({ title, draw }: NonNullable<Layout['home']>): ScreenView => ({
  title,
  sub: typed(SET().name),
  own: true,
  acts: [
    { label: 'Figures dashboard', on: onClick(dashClassic, true) },
    { label: 'Layout', on: onClick(layoutPick) },
  ],
  html: drawSoon(
    () => html`${drawAlerts(dashAlerts.filter(({ pressing }) => pressing))}${draw()}${drawCards(chosenCards())}`,
  ),
})

/** The schedules that make documents by themselves next. */
function drawComing(): Html | false {
  const next = CO()
    .recurring.filter(({ active }) => active)
    .sort((a, b) => inOrder(a.next, b.next))
    .slice(0, 3)
  if (!next.length || !F('auto') || !mayView('auto')) return false
  return html`<p class="muted small">Coming up automatically: ${next.map(({ name, next }, at) => html`${at > 0 && ' · '}${html`${typed(name)} on ${fdate(next)}`}`)}</p>`
}

function drawQuick(): Html | false {
  const buttons = quickCreate.flatMap(offer => attempt(offer) ?? []).filter(({ on }) => mayClick(on))
  if (!buttons.length) return false
  return html`
    <div class="row">${buttons.map(
      ({ label, on, color }) =>
        html`<button class="btn" ${on}><span class="kind" style="--c: ${color}">${label}</span></button>`,
    )}</div>
    ${drawComing()}`
}

export function install() {
  KEPT.push('dashP')
  NAV.push({
    k: 'dash',
    n: 'Dashboard',
    ic: '◆',
    c: '#c2410c',
    sub: 'Everything about your business on one screen',
  })
  VIEWS.dash = () => {
    const { home } = layoutNow()
    if (home && !S.dashClassic) return homePage(home)
    const { lbl, from, to } = dashRange()
    return {
      title: typed(SET().name.replace(/\s*\(Sample\)/, '')),
      sub: `${lbl} · ${fdate(from)}${from === to ? '' : ` – ${fdate(to)}`}`,
      acts: [...(home ? [{ label: `◀ ${labelOf(LAY())}`, on: onClick(dashClassic, false) }] : []), drawPeriods()],
      html: drawSoon(drawFiguresPage),
    }
  }
  SHORTCUTS.push({ keys: 'Alt+D', says: 'dashboard', run: () => go('dash') })
  dashCards.push({ key: 'quick', of: 'dash', title: 'Quick create', draw: drawQuick })
}
