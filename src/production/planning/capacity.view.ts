/*
 * Lists the work centres with their weekly hours and, for each of the coming weeks, the hours that
 * open orders still need there. Both figures come from the capacity module, and each week's column
 * picks its own place in the array kept for a centre. Nothing is changed here; new centres are
 * added through the list of centres.
 */
import { qfmt } from '../../core/money/money'
import type { Column } from '../../core/ui/list/columns'
import { list } from '../../core/ui/list/list'
import { CO, fdate } from '../../core/ui/state'
import { today } from '../../core/values/dates'
import { html } from '../../core/values/html'
import { r2 } from '../../core/values/values'
import type { WorkCenter } from '../bom/centres'
import { centres } from '../bom/centres.view'
import { capacity, capWeeks, WEEKS, weekHours } from './capacity'

function week(at: number): Column<WorkCenter> {
  const needed = ({ id }: WorkCenter) => r2(capacity(CO(), today()).get(id)?.[at] ?? 0)
  return {
    key: `week${at}`,
    // A function, so that the date follows the current day although the column itself is built
    // only once.
    label: () => `Week of ${fdate(capWeeks(today())[at])}`,
    kind: 'number',
    value: needed,
    text(centre) {
      if (!needed(centre)) return '–'
      const hours = weekHours(centre)
      // With 30 hours needed of 40 this adds 75%. A centre without hours gets no share, which
      // avoids dividing by zero.
      const share = hours ? ` · ${Math.round((100 * needed(centre)) / hours)}%` : ''
      return `${qfmt(CO(), needed(centre))} h${share}`
    },
    words: true,
    // Compares the hours and not the rounded share: 40.1 of 40 hours reads 100% and is red all the
    // same.
    draw: (text, centre) =>
      html`<span class="${weekHours(centre) > 0 && needed(centre) > weekHours(centre) && 'bad'}">${text}</span>`,
    unsought: true,
  }
}

export const load = list<WorkCenter>({
  key: 'cap',
  title: 'Capacity',
  view: 'stock',
  rows: () => CO().workCenters,
  columns: [
    { key: 'name', label: 'Work centre', value: ({ name }) => name, room: 2 },
    {
      key: 'hours',
      label: 'Hours per week',
      // No hours count as an empty value here, though the text still says 0 h/week.
      value: centre => weekHours(centre) || '',
      text: centre => `${qfmt(CO(), weekHours(centre))} h/week`,
      words: true,
      behind: 'name',
    },
    ...Array.from({ length: WEEKS }, (_, at) => week(at)),
  ],
  foot:
    'Hours needed by open work orders in the week they are due, against each work centre’s hours. Red = more work than ' +
    'time. Orders that are late already are not counted.',
  add: centres.add,
  empty: 'Add work centres first',
})
