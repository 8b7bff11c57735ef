/*
 * Builds a report that sets the headline figures of the chosen period beside those of another one.
 * kpis runs biCalc once for each period and then makes one row for each entry of BI_TILES, so that
 * list decides which figures appear and in what order. install makes the report known under its
 * key.
 */
import { UNTAGGED } from '../../books/balances'
import { coName } from '../../books/group/group'
import type { Company } from '../../core/company'
import { NOT_TAGGED, type ReportFilter } from '../filter'
import { during } from '../periods'
import { amounts, percent, percents, type Report, sentences, words } from '../report'
import { report } from '../reports'
import { biCompareRange, GROUP, PICKS } from './choice'
import { BI_TILES, behind, biCalc, biPct } from './figures'

/** All headline figures beside those of another period. */
function kpis(company: Company, filter: ReportFilter): Report {
  const { ent, cc, cmp } = filter
  // With no range to compare with, the period is set against itself, so the changes come out as 0.
  const range = biCompareRange(filter, cmp) ?? filter
  // Both runs get the same filter as their third argument, so nothing but the period can make the
  // two results differ.
  const [now, before] = [filter, range].map(period => biCalc(company, period, filter))
  if (!now || !before) throw new Error('Nothing to compare')
  const whose = ent === GROUP ? 'Whole group, consolidated.' : ent && `${coName(ent)}.`
  // A centre is named for a single company but not for the whole group.
  const centre =
    cc && ent !== GROUP && `Branch / department: ${cc === UNTAGGED ? NOT_TAGGED : cc} (profit figures only).`
  return {
    title: `Management KPIs · ${during(company, filter)}`,
    cols: [
      ...words('Figure'),
      ...amounts(`This period (${now.cur})`, `Compared (${during(company, range)})`, 'Change'),
      ...percents('Change %'),
    ],
    rows: BI_TILES.map(tile => {
      const [value, old] = [now.f[tile.key], before.f[tile.key]]
      return {
        cells: [tile.label, value, old, value - old, percent(biPct(value, old))],
        view: tile.view,
        link: ent ? undefined : behind(tile, filter),
      }
    }),
    note: sentences(whose, centre, 'Same figures as Profit & loss and Balance sheet.', ...now.warn),
  }
}

export function install() {
  report({
    key: 'kpi',
    group: 'Accounts',
    title: 'Management KPIs (compare periods)',
    description: 'Revenue, profit, cash, receivables vs another period',
    feature: 'acct',
    right: 'cost',
    picks: PICKS,
    wide: true,
    build: kpis,
  })
}
