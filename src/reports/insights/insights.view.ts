/*
 * Draws the insights screen: the choice of period and company, a line that says what is shown, the
 * figures, and the sections below them. `figures` calculates the chosen period and the one it is
 * compared with, and both the context line and the tiles read from it. A tile then leads to its
 * report, to the books of the group, or to a hint to switch companies. Nothing is calculated until
 * the companies concerned are ready; until then a placeholder stands in. `install` puts the screen
 * into the shared tables of views.
 */
import { goToBooks } from '../../books/accounting/books.view'
import { coName } from '../../books/group/group'
import { refusal } from '../../core/access/access'
import { plain } from '../../core/money/money'
import { action, onClick } from '../../core/ui/actions'
import { attempt } from '../../core/ui/attempt'
import { toast } from '../../core/ui/dialogs'
import { inRow } from '../../core/ui/facts'
import { drawFigures, type Figures } from '../../core/ui/figures'
import { CO, F, money, S, SET } from '../../core/ui/state'
import { type Html, html, typed } from '../../core/values/html'
import { mayOpen, mayView, type ScreenView, VIEW_PARENT, VIEWS } from '../../shell/menu/menu.view'
import { onReport, reportAct } from '../../shell/reportlinks.view'
import { during } from '../periods'
import { homeTab } from '../reports.view'
import { biCompareRange, GROUP } from './choice'
import { answering, areReady, biState, drawChoice, shownCompanies } from './choosing.view'
import { BI_TILES, behind, biCalc } from './figures'
import { ACCESS, biCustom, biLayout } from './layout.view'
import { BI_SECTIONS, biDelta, said } from './sections.view'

/**
 * The choice serves as both period and filter. For the earlier period only the dates are replaced,
 * so company, cost centre and currency stay the same and the two can be compared. Without a range,
 * `before` is undefined and the tiles show their hints instead.
 */
const figures = answering(choice => {
  const range = biCompareRange(choice, choice.cmp)
  return { now: biCalc(CO(), choice, choice), before: range && biCalc(CO(), range, choice), range }
})

/** The figures of others stand in their own books. */
const biDrill = action('biDrill', ACCESS, () => {
  const { ent = '', from, to } = biState()
  if (ent !== GROUP) return toast(`Switch to ${coName(ent)} to see the report behind this figure`)
  // Set before the books open, so that they show the same days as the figure.
  S.grpDays = { from, to }
  goToBooks('group')
})

/**
 * False leaves the tile without a click. For another company there is still one, which just tells
 * the user to switch; for the group it takes the right to open the books.
 */
function leadsTo(tile: (typeof BI_TILES)[number]): Html | false {
  const { ent, from, to, cc } = biState()
  // An empty `ent` is the company that is open. `behind` comes last, so its empty account replaces
  // one left from an earlier report.
  if (!ent) return onReport(tile.rep, { from, to, ...behind(tile, { cc }) })
  return (ent !== GROUP || mayOpen('books')) && onClick(biDrill)
}

function figureOf(tile: (typeof BI_TILES)[number]): Figures {
  const { now, before } = figures()
  const { key, label, hint, falls } = tile
  const value = now.f[key]
  // The code of another currency is read everywhere, its sign isn't.
  const told = (amount: number) => (now.cur === SET().currency ? money(amount) : `${now.cur} ${plain(CO(), amount)}`)
  // Also decides the title, so that a click is promised only where it leads somewhere.
  const on = leadsTo(tile)
  return {
    label,
    value: told(value),
    title: on ? `${hint} – click for details` : hint,
    note: html`
      ${before ? html`${biDelta(value, before.f[key], falls)} vs ${told(before.f[key])}` : hint}
      ${now.f.incl[key]?.map(({ what, amount }) => html`<br>incl. ${told(amount)} ${what}`)}`,
    on,
  }
}

interface Part {
  key: string
  view?: string
  feature?: string
}

/** Parts in the user's order, without those that he hides or may not see. */
function shownOf<P extends Part>(parts: readonly P[], order: readonly string[], hidden: readonly string[]): P[] {
  // A part without a view of its own needs the right to `rep`; one with a feature also needs that
  // switched on.
  const isOpen = ({ key, view = 'rep', feature }: Part) =>
    !hidden.includes(key) && mayView(view) && (!feature || F(feature))
  // The order leads: a part whose key isn't in it is not drawn, and a key that no longer has a
  // part is passed over.
  return order.flatMap(key => parts.filter(part => part.key === key && isOpen(part)))
}

function drawContext(): Html {
  const { now, before, range } = figures()
  const { ent, cc, from, to } = biState()
  const whose = ent === GROUP ? 'Whole group, consolidated' : typed(ent ? coName(ent) : CO().settings.name)
  const compared = range && `compared with ${range.lbl} (${during(CO(), range)})`
  const told = inRow([whose, now.cur, during(CO(), { from, to }), compared])
  // Both periods can lack the same rate. The set shows such a warning once.
  const warnings = new Set([...now.warn, ...(before?.warn ?? [])])
  return html`
    ${warnings.size > 0 && html`<p class="note warn">${[...warnings].map(text => html`<span>${text}</span><br>`)}</p>`}
    ${cc && said('Branch filter applies to income and profit; cash, receivables, payables and stock are for the whole company.')}
    <p class="muted">${told}. <span>Click a figure to see the report behind it.</span></p>`
}

/** Stand between the figures and what follows: things to look at. */
export const biCards: (() => Html | false)[] = []

function drawAnswers(): Html {
  const { tiles, hide, secs, hideSec } = biLayout()
  return html`
    ${drawFigures(shownOf(BI_TILES, tiles, hide).map(figureOf), 'five')}
    ${biCards.map(attempt)}
    <div class="cards">${shownOf(BI_SECTIONS, secs, hideSec).map(
      ({ key, label, draw, width }) => html`
        <section class="card w${width}" id="bi-part-${key}">
          <header><h2>${label}</h2></header>
          <div class="in"><div class="stack">${attempt(draw)}</div></div>
        </section>`,
    )}</div>`
}

function drawInsights(): ScreenView {
  const choice = biState()
  // The report gets the dates themselves, without the name of the preset they came from.
  const { preset: _, ...filter } = choice
  // While this is false, neither the context nor the answers are drawn, so `figures` isn't asked
  // too early. The choice stays on screen and can still be changed.
  const isReady = areReady(shownCompanies(choice))
  return {
    acts: [reportAct('Export / print', 'kpi', filter), { label: '⚙ Customize', on: onClick(biCustom) }],
    html: html`
      <section class="card"><div class="in stack">${drawChoice()}${isReady && drawContext()}</div></section>
      ${isReady ? drawAnswers() : html`<div aria-busy="true"><i class="skel"></i></div>`}`,
  }
}

export function install() {
  VIEW_PARENT.bi = 'rep'
  // A function, so that the right is checked at each call rather than once at start. The tab and
  // the screen share it; whoever reaches the screen without the right gets an empty page.
  const when = () => !refusal(ACCESS)
  VIEWS.bi = () => (when() ? drawInsights() : { html: html`` })
  homeTab({ key: 'bi', title: 'Insights', view: 'bi', when })
}
