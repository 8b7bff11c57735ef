/*
 * Draws the page of the open report: what it is limited to, its charts, its table and the buttons
 * for all that can be done with it. At its centre, openReport reads the screen state, completes
 * the filter, builds the report and narrows it to what is sought; the files and the printed paper
 * are made from the same call. The controls hold nothing themselves: they run actions that change
 * the state, and the next drawing reads it again. Which controls appear depends on the kind of
 * report.
 */
import { qfmt } from '../core/money/money'
import { onChange, onClick, onInput, VALUE } from '../core/ui/actions'
import { attempt } from '../core/ui/attempt'
import { choose } from '../core/ui/forms/choose'
import { dayField } from '../core/ui/forms/day'
import { rowFinder } from '../core/ui/list/rows'
import { stateOf } from '../core/ui/list/state'
import { isNarrow } from '../core/ui/list/table'
import { CO, S } from '../core/ui/state'
import { type Html, html } from '../core/values/html'
import { PERIODS, type PeriodKey, periodOf } from '../core/values/periods'
import { barChart, donut } from '../printing/charts'
import type { Act, ScreenView } from '../shell/menu/menu.view'
import { isOffered, type ReportFilter, type ReportPick } from './filter'
import { REPORT_GROUPS } from './groups'
import { repBack, repChosen, repHome, repPickStep, repRange, repSeek, repSet, repTab } from './open.view'
import { repOptModal } from './options.view'
import { repCSV, repPDF, repPrint, repXLS } from './output.view'
import { type Grouping, RANGES } from './periods'
import type { Report } from './report'
import { buildReport, describe, filterFor, hasReport, type ReportKind, reportKind, reportMenu } from './reports'
import { schedModal } from './schedules/schedules.view'
import { narrowed } from './shaping'
import { drawStaffFilter } from './staff/filter.view'
import { asListed, drawTable, isStatement, moreRows, repMore } from './table.view'

declare module './reports' {
  interface ReportKind {
    /** Buttons that only this report has, before those of all. Registered in a view, where actions are. */
    actions?(): Act[]
  }
}

/** What is sought in: the open report as a list, so that a long one is found through as fast. */
let sought: Report
/**
 * Reads the variable each time it looks, so openReport has to set it before it searches. Otherwise
 * the rows of the report before would be looked through.
 */
const find = rowFinder(() => sought.rows)

/** The open report as it is on the screen, on paper and in files. */
export function openReport() {
  const [company, typed = ''] = [CO(), S.repQ]
  // Throws where the user can't have the report, so whoever calls this needs a report that is open
  // to them. The page makes sure of that first.
  const kind = reportKind(company, S.repTab ?? '')
  const filter = filterFor(company, kind, repChosen(kind))
  const report = buildReport(company, kind.key, filter)
  sought = report
  // What was typed for this report comes last, so it wins over any search text in the list state.
  // The report is handed over as a list, with no further filters.
  const { rows } = find(asListed(report), [], { ...stateOf('rep'), sought: typed })
  // Blanks alone count as no search, and the report stays as it was built, with its own totals.
  // Otherwise the rows that were found go into a narrowed copy, which is what the table, the paper
  // and the files get.
  return { kind, filter, report: typed.trim() ? narrowed(company, report, rows, typed) : report }
}

const GROUPINGS: Record<Grouping, string> = { day: 'By day', week: 'By week', month: 'By month', year: 'By year' }

const drawOptions = (choices: readonly (readonly [string, string | Html])[], chosen = '') =>
  choices.map(([value, name]) => html`<option value="${value}" ${value === chosen && 'selected'}>${name}</option>`)

/**
 * A pick is drawn in one of two ways. Where it names a kind of record, it becomes a field to
 * search in; otherwise it is a plain select with its own options, led by an entry for all where
 * the pick has one. Both report to repSet under the same key, and the id made from that key is
 * what repPickStep clears typed text by.
 */
function drawPick(pick: ReportPick, filter: ReportFilter): Html {
  const { key, label, only, options, all } = pick
  const of = pick.of ?? pick.sought
  const id = `rep-${key}`
  const chosen = filter[key]
  const offered = of ? [] : (options?.(CO()) ?? [])
  const field = of
    ? choose({ id, of: [of], only, chosen, label }, repSet, key)
    : html`
      <select id="${id}" aria-label="${label}" title="${label}" ${onChange(repSet, key, VALUE)}>
        ${drawOptions(all ? [['', html`${label}: ${all}`], ...offered] : offered, chosen)}
      </select>`
  // The step is added to the place of the present choice and wraps around. With three choices,
  // going back from the first gives (0 - 1 + 3) % 3 = 2, the last one.
  const step = (by: 1 | -1, name: string, sign: string) =>
    html`<button class="btn quiet icon" title="${name}" aria-label="${name}" ${onClick(repPickStep, key, by)}>${sign}</button>`
  return html`<span class="row picked">${step(-1, 'Previous', '‹')}${field}${step(1, 'Next', '›')}</span>`
}

/**
 * Sets one end alone. As this counts as choosing a period, the other end stays as it was chosen,
 * and the new days hold for the other reports too.
 */
const drawDay = (key: 'from' | 'to', label: string, filter: ReportFilter) =>
  html`<label>${label} ${dayField(repSet, [key])(`rep-${key}`, filter[key])}</label>`

const drawGrouping = (chosen: Grouping) => html`
  <select id="rep-grp" aria-label="Group by" title="Group by" ${onChange(repSet, 'grp', VALUE)}>
    ${drawOptions(Object.entries(GROUPINGS), chosen)}
  </select>`

/** The days from which and to which it tells, and periods that are one click away. */
function drawPeriod({ grouped }: ReportKind, filter: ReportFilter): Html {
  // On 1 January, today is the whole month and year.
  const chosen = [S.repRange ?? 'year', ...RANGES].find(range => {
    // The name that was chosen last is tried before the others, since several may have the same
    // days: on 1 January, a click on the year would otherwise light up today.
    const { from, to } = periodOf(CO(), range)
    // Both ends have to match. Once a day is changed by hand, the name chosen before no longer
    // fits, and nothing is marked unless another range happens to have these days.
    return filter.from === from && filter.to === to
  })
  // The state is made a text because a plain false is left out of the markup, while aria-pressed
  // has to say it in words.
  const drawChip = (range: PeriodKey) =>
    html`<button class="chip" aria-pressed="${String(range === chosen)}" ${onClick(repRange, range)}>${PERIODS[range]}</button>`
  // For the select of a narrow window. While no range fits, an entry "Period" goes in front there,
  // because a browser shows the first option where none is selected, and that would name a range
  // that isn't in force.
  const ranges = RANGES.map(range => [range, PERIODS[range]] as const)
  return html`
    <div class="listline">
      ${drawDay('from', 'From', filter)} ${drawDay('to', 'To', filter)} ${grouped && drawGrouping(filter.grp)}
      ${
        isNarrow()
          ? html`
            <select id="rep-range" aria-label="Period" ${onChange(repRange, VALUE as PeriodKey)}>
              ${drawOptions([...(chosen ? [] : [['', 'Period'] as const]), ...ranges], chosen)}
            </select>`
          : RANGES.map(drawChip)
      }
    </div>`
}

/** What the report is, what it is about, and what is sought in it. */
function drawHead(kind: ReportKind, filter: ReportFilter): Html {
  const before = S.repBack?.at(-1)
  // The earlier report may no longer be open to the user, and looking it up then fails. That must
  // not stop this page, so the button is drawn only where a title comes back.
  const back = before && attempt(() => reportKind(CO(), before.key).title)
  return html`
    <div class="listline">
      <button class="btn quiet" ${onClick(repHome)}>← All reports</button>
      ${back && html`<button class="btn quiet" ${onClick(repBack)}>← Back to ${back}</button>`}
      <select id="rep-tab" aria-label="Report" title="${kind.title}" ${onChange(repTab, VALUE)}>
        ${reportMenu(CO()).map(
          ({ title, reports }) =>
            html`<optgroup label="${title}">${drawOptions(
              reports.map(({ key, title }) => [key, title]),
              kind.key,
            )}</optgroup>`,
        )}
      </select>
      ${kind.picks?.map(pick => isOffered(CO(), pick) && drawPick(pick, filter))}
      ${kind.asOf && drawDay('to', 'As of', filter)}
      <input class="search push" type="search" id="rep-seek" value="${S.repQ}" aria-label="Search in this report"
        placeholder="Search in this report" ${onInput(repSeek, VALUE)}>
    </div>`
}

/**
 * Gives false, which draws nothing, where there are no rows, or where there is neither a donut nor
 * more than one bar. With a donut beside them the bars get a width of 640 instead of 1000, as they
 * share the line.
 */
function drawCharts({ rows, chart, donut: parts, title }: Report): Html | false {
  // One bar alone compares nothing.
  const hasBars = chart !== undefined && chart.labels.length > 1
  // Where there is little room, its letters stay as large.
  const size = isNarrow() ? { h: 130, w: 640 } : { h: 200, w: parts ? 640 : 1000 }
  return (
    rows.length > 0 &&
    (hasBars || parts !== undefined) &&
    html`
      <div class="halves charts">
        ${hasBars && html`<div>${barChart(CO(), chart.labels, chart.series, { ...size, label: title, named: chart.named })}</div>`}
        ${parts && html`<div>${donut(CO(), parts, { label: title })}</div>`}
      </div>`
  )
}

/** With no more columns, figures would stand far from their names in a wide window. */
const FEW = 4

/**
 * Speaks of dates and a search, so a report about the present gets a shorter text as long as
 * nothing is sought in it.
 */
const EMPTY = 'Nothing to show for these dates / filters. Try “All time” or clear the search.'

/**
 * Settles which report is open before anything is built, as openReport would throw on one that is
 * gone; the first of the menu takes its place. The period line is left out for reports about the
 * present or as of a day, which have no beginning to choose.
 */
export function drawPage(): ScreenView {
  // By now it may be switched off, or closed to the user.
  if (!hasReport(CO(), S.repTab ?? '')) S.repTab = reportMenu(CO())[0]?.reports[0]?.key
  const { kind, filter, report } = openReport()
  const { table, drawn } = drawTable(report)
  // Counts the rows that the search has left, not those that were drawn. With 100 of 250 drawn,
  // the foot says so and offers more; with all of them drawn, it appears only for a note.
  const all = report.rows.length
  return {
    title: report.title,
    sub: `${kind.group} · ${describe(CO(), kind)}`,
    color: REPORT_GROUPS.find(({ title }) => title === kind.group)?.color,
    fill: true,
    acts: [
      { label: 'Download PDF', look: 'pri', on: onClick(repPDF) },
      ...(kind.actions?.() ?? []),
      { label: 'Export Excel', on: onClick(repXLS) },
      { label: 'CSV', on: onClick(repCSV) },
      { label: 'Schedule', on: onClick(schedModal) },
      { label: 'Print', on: onClick(repPrint), keys: 'Ctrl+P' },
      { label: '⚙ Columns', on: onClick(repOptModal) },
    ],
    html: html`
      <section class="card${report.cols.length <= FEW && ' slim'}" id="rep" aria-label="${report.title}">
        ${drawHead(kind, filter)}${!kind.asOf && !kind.now && drawPeriod(kind, filter)}
        ${kind.staff && drawStaffFilter(kind, filter)}
        <div class="tbl${isStatement(report) && ' statement'}" id="rep-rows" ${moreRows(drawn < all)}>
          ${report.sub && html`<p class="muted lead" dir="auto">${report.sub.split('\n').map(line => html`${line}\n`)}</p>`}
          ${drawCharts(report)}
          ${all ? table : html`<div class="empty"><p>${kind.now && !S.repQ ? 'Nothing to show' : EMPTY}</p></div>`}
        </div>
        ${
          (drawn < all || report.note) &&
          html`
          <div class="listfoot row">
            <span>${report.note}</span>
            ${
              drawn < all &&
              html`
              <span class="push">
                Showing the first <b>${qfmt(CO(), drawn)}</b> of <b>${qfmt(CO(), all)}</b>
                <button class="btn low" ${onClick(repMore)}>Show more</button>
              </span>`
            }
          </div>`
        }
      </section>`,
  }
}
