/*
 * Shows, for each work centre with floor events in the chosen days, its running and stopped
 * minutes, the main reasons for stops and its OEE. The days live in the shared screen state:
 * `setDays` writes them, and `shown` lays them over a default that both the rows and the date
 * fields read. The figures come finished from `oeeRows`; here they are only rounded, put into
 * words and listed.
 */
import { byId } from '../../core/records/records'
import { action, onClick } from '../../core/ui/actions'
import type { Column } from '../../core/ui/list/columns'
import { dayTool } from '../../core/ui/list/days'
import { list } from '../../core/ui/list/list'
import { showList } from '../../core/ui/list/tabs'
import { CO, S } from '../../core/ui/state'
import { addDays, today } from '../../core/values/dates'
import { html } from '../../core/values/html'
import { type OeeRow, oeeRows } from './oee'
import { fmtMin } from './operations'

declare module '../../core/ui/state' {
  interface ScreenState {
    /** The days of which stops are listed. */
    oeeP?: { from?: string; to?: string }
  }
}

type Row = OeeRow & { id: string }

/**
 * Both ends count, so the default covers 31 days. A stored key replaces its default even when its
 * value is undefined.
 */
const shown = () => ({ from: addDays(today(), -30), to: today(), ...S.oeeP })

const setDays = action('oeeDays', {}, (end: 'from' | 'to', day: string) => {
  S.oeeP = { ...S.oeeP, [end]: day || undefined }
  // A key left as undefined would still override the default in `shown`; removing it brings the
  // default day back.
  if (!day) delete S.oeeP[end]
})

const minutes = (key: 'run' | 'down', label: string): Column<Row> => ({
  key,
  label,
  kind: 'number',
  value: row => Math.round(row[key]),
  text: row => fmtMin(row[key]),
  words: true,
})

const share = (key: 'A' | 'P' | 'Q' | 'oee', label: string): Column<Row> => {
  // Keeps one decimal: 8 / 9 becomes 888.9, rounds to 889 and shows as 88.9%.
  const percent = (row: Row) => Math.round(row[key] * 1000) / 10
  return { key, label, kind: 'number', value: percent, text: row => `${percent(row)}%` }
}

/**
 * The longest three. Sorting works on the fresh array of entries, so `downBy` keeps its order.
 */
const mainReasons = ({ downBy }: Row) =>
  Object.entries(downBy)
    .sort(([, one], [, other]) => other - one)
    .slice(0, 3)

const centres = list<Row>({
  key: 'oee',
  title: 'Downtime & OEE',
  view: 'stock',
  // `oeeRows` keeps one row per work centre, so `wc` is unique, "?" included.
  rows: () => oeeRows(CO(), shown().from, shown().to).map(row => ({ ...row, id: row.wc })),
  columns: [
    { key: 'wc', label: 'Work centre', value: ({ wc }) => byId(CO().workCenters, wc)?.name ?? '?' },
    minutes('run', 'Running'),
    minutes('down', 'Stopped'),
    {
      key: 'why',
      label: 'Main reasons',
      value: row =>
        mainReasons(row)
          .map(([reason, time]) => `${reason} ${fmtMin(time)}`)
          .join(' · '),
      draw: (_, row) =>
        html`${mainReasons(row).map(([reason, time], at) => html`${at > 0 && ' · '}${reason} ${fmtMin(time)}`)}`,
      room: 3,
    },
    share('A', 'Availability'),
    share('P', 'Performance'),
    share('Q', 'Quality'),
    share('oee', 'OEE'),
  ],
  tools: [
    () => html`
      ${dayTool('From', 'oee-from', shown().from, setDays, 'from')} ${dayTool('To', 'oee-to', shown().to, setDays, 'to')}`,
  ],
  add: () => ({ label: 'Shop floor', on: onClick(showList, 'mfg', 'floor') }),
  foot:
    'OEE = availability (running ÷ running + stopped) × performance (planned minutes for the quantity done ÷ running) × ' +
    'quality (good ÷ good + scrap). From the Shop floor screen.',
  empty: 'No shop floor times in these dates – use the Shop floor tab.',
})

/** Nothing is added to it here. */
export const oee = { draw: centres.draw }
