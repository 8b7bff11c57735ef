/*
 * Shows the order lines of the last 12 months beside what was received and billed, as a list with
 * a filter by result. Rows come ready from rowsToCheck, problems included; here they are only
 * drawn, counted and filtered. Clicking the action on a row leads back from the line to a preview
 * of its order.
 */
import { action, onClick, ROW } from '../core/ui/actions'
import { list } from '../core/ui/list/list'
import { CO, counted, SET } from '../core/ui/state'
import { addMonths, today } from '../core/values/dates'
import { html } from '../core/values/html'
import { preview } from '../documents/output/preview.view'
import { MATCH_ST, type MatchRow, rowsToCheck } from './matching'

const lastYear = () => rowsToCheck(CO(), addMonths(today(), -12), today())

/**
 * A row's id is the order's id, a space and the position of the line, so "po7 2" opens po7. An
 * order id with a space in it would be cut short.
 */
const showOrder = action('matchOrder', { view: 'purch' }, (id: string) => preview(id.split(' ')[0]))

export const matching = list<MatchRow>({
  key: 'match',
  title: 'Three-way matching',
  view: 'purch',
  rows: lastYear,
  columns: [
    { key: 'order', label: 'Order', kind: 'code', value: ({ order }) => order.number },
    { key: 'supplier', label: 'Supplier', value: ({ order }) => order.partyName, extra: true },
    { key: 'item', label: 'Item', value: ({ line }) => line.desc },
    { key: 'unit', label: 'Unit', value: ({ line }) => line.unit, behind: 'item' },
    { key: 'ord', label: 'Ordered', kind: 'number', value: ({ ord }) => ord },
    { key: 'rec', label: 'Received', kind: 'number', value: ({ rec }) => rec },
    { key: 'bil', label: 'Billed', kind: 'number', value: ({ bil }) => bil },
    { key: 'poUnit', label: 'Order price', kind: 'money', value: ({ poUnit }) => poUnit, extra: true },
    { key: 'bUnit', label: 'Bill price', kind: 'money', value: ({ bil, bUnit }) => bil > 0 && bUnit, extra: true },
    {
      key: 'st',
      label: 'Result',
      kind: 'code',
      value: ({ st }) => st,
      words: true,
      draw: (text, { st }) => html`<span class="pill" style="--c: ${MATCH_ST[st]}">${text}</span>`,
    },
    { key: 'iss', label: 'Problems', value: ({ iss }) => iss.join(' · '), words: true, room: 2 },
  ],
  filters: [
    {
      key: 'st',
      label: 'Result',
      chips: true,
      // Counts come from all rows of the period, so they stay the same whichever chip is chosen.
      options: () => [
        ['', 'All', lastYear().length],
        ...Object.keys(MATCH_ST).map(
          state => [state, state, lastYear().filter(({ st }) => st === state).length] as const,
        ),
      ],
      keeps: state => row => row.st === state,
    },
  ],
  actions: [{ key: 'order', label: 'Show the order', icon: 'move-up-right', on: onClick(showOrder, ROW) }],
  summary(_, all) {
    const count = all.filter(({ st }) => st === 'Problem').length
    // The setting decides about the warning when a bill is saved, not about this list: problem
    // lines are found and counted here even while it is off.
    return html`${counted(count, 'problem line')} in the last 12 months · warning when saving a bill: <b>${SET().threeWay ? 'on' : 'off'}</b> (Settings tab)`
  },
  empty: 'No purchase orders in the last 12 months',
})
