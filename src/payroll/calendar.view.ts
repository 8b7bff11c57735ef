/*
 * Calling `install` adds two sources to the shared calendar list: papers of employees that expire
 * in the asked range, and salaries, which stand on the last day of each month that has somebody to
 * pay. Both work out their events when the calendar asks for them. A click leads to the staff
 * screen, to its papers or to the salary sheet of that month.
 */
import { calendarSources } from '../calendar/events.view'
import { action, onClick } from '../core/ui/actions'
import { CO } from '../core/ui/state'
import { monthEnd, monthsBetween, nameOfMonth } from '../core/values/dates'
import { empsForMonth } from './employees'
import { paperName, papersOf } from './papers'
import { RUN_ST, runOf, runState } from './pay/runs'
import { goToStaff } from './screens/staff.view'
import { setSheetMonth } from './sheet/chosen.view'

/** Opens the salaries of a month. */
const calPay = action('calPay', { view: 'payroll' }, (month: string) => {
  setSheetMonth(month)
  goToStaff('sheet')
})

export function install() {
  calendarSources.push(
    {
      kind: 'Expiry',
      color: '#c026d3',
      of: 'hr',
      events: (from, to) =>
        papersOf(CO(), from)
          .filter(({ expiry }) => expiry >= from && expiry <= to)
          .map(found => ({
            date: found.expiry,
            title: `${paperName(CO(), found)} expires`,
            about: found.employee.name,
            on: onClick(goToStaff, 'docs'),
          })),
    },
    {
      kind: 'Payroll',
      color: '#c026d3',
      of: 'payroll',
      feature: 'hr',
      // Salaries stand at the month's end, so a range up to 2026-07-15 leaves July out: its 31st
      // comes later.
      events: (from, to) =>
        monthsBetween(from, to)
          .filter(month => monthEnd(month) <= to && empsForMonth(CO(), month).length)
          .map(month => {
            const run = runOf(CO(), month)
            // Without a run there is no state: the title is the month alone, and the event isn't
            // done.
            const state = run && runState(CO(), run)
            return {
              date: monthEnd(month),
              title: [`Salaries for ${nameOfMonth(`${month}-01`)}`, state && RUN_ST[state]].filter(Boolean).join(' · '),
              on: onClick(calPay, month),
              done: state === 'paid',
            }
          }),
    },
  )
}
