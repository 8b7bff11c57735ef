/*
 * Draws the carbon footprint screen and registers it as a view under expenses and as a tab of the
 * home screen. The chosen period lives in the screen state, while changed factors go to the
 * company's settings. Both feed the same calculation, whose rows supply the total, the figure for
 * each scope and the table.
 */
import { qfmt } from '../core/money/money'
import { changeSettings } from '../core/settings/changesettings'
import { drawFigures } from '../core/ui/figures'
import { storedForm } from '../core/ui/forms/form'
import { CO, S, SET } from '../core/ui/state'
import { type Html, html } from '../core/values/html'
import { type Period, periodOf } from '../core/values/periods'
import type { Figure } from '../core/values/values'
import { homeTab } from '../reports/reports.view'
import { VIEW_PARENT, VIEWS } from '../shell/menu/menu.view'
import { esgF, esgRows, SCOPES } from './carbon'

declare module '../core/ui/state' {
  interface ScreenState {
    esgQ?: Period
  }
}

/**
 * Until somebody picks a period, the company's current choice for a year applies.
 */
const chosen = (): Period => S.esgQ ?? periodOf(CO(), 'year')

const drawPeriod = storedForm<Period>(
  'esg',
  [
    { key: 'from', label: 'From', kind: 'date' },
    { key: 'to', label: 'To', kind: 'date' },
  ],
  chosen,
  changes => {
    // The form hands over only what changed. Merging it over the period in use keeps the other
    // end, so changing the start alone leaves the end in place.
    S.esgQ = { ...chosen(), ...changes }
  },
)

const drawFactors = storedForm<Record<string, Figure>>(
  'esgF',
  [
    {
      key: '',
      label: '',
      // Joins categories that have a factor with those in the settings, and the set drops
      // duplicates. A category without a factor thus gets a field, too.
      each: () =>
        [...new Set([...Object.keys(esgF(CO())), ...SET().expCats])].map(key => ({
          ...{ key, label: key, kind: 'number' as const, open: { edit: 'set' } },
        })),
    },
  ],
  () => esgF(CO()),
  changes => changeSettings(CO(), { esgF: { ...SET().esgF, ...(changes as Record<string, Figure>) } }),
)

/**
 * Rounds to hundredths of a tonne: 1234 kg become 123 tens of kilograms, shown as "1.23 t".
 */
const tonnes = (kg: number) => `${(Math.round(kg / 10) / 100).toFixed(2)} t`

function draw(): Html {
  const { currency } = SET()
  const rows = esgRows(CO(), chosen())
  // Without a scope it sums all rows. Scopes are compared as texts because the keys from
  // Object.entries are texts. Each sum is rounded by itself, so the scopes shown may differ from
  // the total by a hundredth.
  const sumOf = (wanted?: string) =>
    tonnes(rows.reduce((sum, { scope, kg }) => sum + (!wanted || String(scope) === wanted ? kg : 0), 0))
  const figures = Object.entries(SCOPES).map(([scope, name]) => ({
    label: `Scope ${scope} · ${name}`,
    value: sumOf(scope),
    note: 'CO₂e',
  }))
  return html`
    <section class="card" id="esg">
      <header><h2>Carbon footprint (ESG)</h2></header>
      <div class="in stack">
        <p class="muted">An estimate from what you spend (kg CO₂e per ${currency} for each expense category) and the fuel litres in Fleet. Change the factors to the ones your sustainability adviser gives you.</p>
        ${drawPeriod()}
        ${drawFigures([{ label: 'Total', value: sumOf(), note: 'CO₂e', main: true }, ...figures])}
      </div>
      <div class="tbl">
        <table>
          <thead><tr><th>Source</th><th>Scope</th><th>Basis</th><th class="n">kg CO₂e</th></tr></thead>
          <tbody>
            ${rows.map(
              ({ k, scope, basis, kg }) =>
                html`<tr><td dir="auto">${k}</td><td>${String(scope)}</td><td>${basis}</td><td class="n">${qfmt(CO(), Math.round(kg))}</td></tr>`,
            )}
          </tbody>
        </table>
        ${!rows.length && html`<p class="empty">No expenses with a factor in this period</p>`}
      </div>
      <details>
        <summary>Factors (kg CO₂e per ${currency} spent)</summary>
        <div class="in">${drawFactors()}</div>
      </details>
    </section>`
}

export function install() {
  VIEW_PARENT.esg = 'exp'
  VIEWS.esg = () => ({ html: draw() })
  homeTab({ key: 'esg', title: 'Carbon (ESG)', view: 'esg' })
}
