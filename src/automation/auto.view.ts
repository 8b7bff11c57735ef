/*
 * Puts the screen for templates and repeating documents into the menu, and makes the due schedules
 * run once a store has loaded. Nothing is registered until install is called, which also adds the
 * older list `repeating` as a view of its own. The rows of that list are read from the current
 * company through CO() when they are asked for, so no copy of the rules is held here.
 */
import { making } from '../core/jobs'
import { storeLoaded } from '../core/saving/loading'
import { hasPrices, typeName } from '../core/trade/doctypes'
import { docTotals, type RecurringRule } from '../core/trade/documents'
import { onClick, ROW } from '../core/ui/actions'
import { list, toAdd } from '../core/ui/list/list'
import { tPill } from '../core/ui/pills'
import { CO } from '../core/ui/state'
import { html } from '../core/values/html'
import { NAV, VIEW_PARENT, VIEWS } from '../shell/menu/menu.view'
import { documentIn, isForExpenses, runRecurring } from './schedules'
import { recurEdit, rhythm, runRecurNow, schedules, tellMade } from './schedules.view'
import { templates } from './templates.view'

/** The older list of documents that repeat. It opens where its key is named. */
const repeating = list<RecurringRule>({
  key: 'ebtpl',
  title: 'Template',
  view: 'auto',
  // Rules for expenses are left out, because the columns for type, customer, item and total read a
  // document out of the rule.
  rows: () => CO().recurring.filter(rule => !isForExpenses(rule)),
  columns: [
    { key: 'name', label: 'Name', value: ({ name }) => name },
    {
      key: 'type',
      label: 'Type',
      kind: 'code',
      value: rule => typeName(CO(), documentIn(rule).type),
      words: true,
      draw: (_, rule) => tPill(documentIn(rule).type),
    },
    { key: 'party', label: 'Customer', value: rule => documentIn(rule).partyName },
    { key: 'item', label: 'Item', value: rule => documentIn(rule).lines?.[0]?.desc },
    {
      key: 'total',
      label: 'Total',
      kind: 'money',
      // A type without prices or a document without lines gives false instead of a sum. Where
      // lines is missing altogether, undefined > 0 is false too, so docTotals isn't reached.
      value(rule) {
        const snap = documentIn(rule)
        return hasPrices(snap) && snap.lines?.length > 0 && docTotals(CO(), snap).total
      },
    },
    { key: 'end', label: 'Valid Until', kind: 'date', value: ({ end }) => end },
    { key: 'active', label: 'Auto Create', kind: 'code', value: ({ active }) => Boolean(active) },
    { key: 'schedule', label: 'Schedule', kind: 'code', value: rhythm, words: true },
  ],
  actions: [{ key: 'edit', label: 'Edit', icon: 'pencil', on: onClick(recurEdit, ROW) }],
  empty: 'No schedules yet',
})

export function install() {
  storeLoaded.push(making('auto', () => tellMade(runRecurring())))
  NAV.push({
    k: 'auto',
    n: 'Templates & Auto',
    ic: '↻',
    c: '#a16207',
    f: 'auto',
    sub: 'Saved templates and documents or expenses that repeat automatically',
  })
  VIEWS.auto = () => ({
    acts: [toAdd(schedules), { label: 'Run due schedules now', on: onClick(runRecurNow) }],
    html: html`${templates.draw()}${schedules.draw()}`,
  })
  // The older list has no menu entry of its own, so it names the auto view as its parent.
  VIEW_PARENT.ebtpl = 'auto'
  VIEWS.ebtpl = () => ({
    title: 'Template',
    sub: 'Documents made again and again automatically',
    fill: true,
    html: repeating.draw(),
  })
}
