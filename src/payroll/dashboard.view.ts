/*
 * Adds one dashboard alert for papers of employees that expire soon or already have.
 */
import { onClick } from '../core/ui/actions'
import { CO, F } from '../core/ui/state'
import { today } from '../core/values/dates'
import { html, typed } from '../core/values/html'
import { dashAlerts } from '../shell/dashboard.view'
import { type ExpiringPaper, hrAlerts, paperName } from './papers'
import { goToStaff } from './screens/staff.view'

/**
 * Zero days still reads “expires in 0 days”; only a negative count is “expired”.
 */
const until = ({ days }: ExpiringPaper) => (days < 0 ? 'expired' : `expires in ${days} ${days === 1 ? 'day' : 'days'}`)

export function install() {
  dashAlerts.push({
    when: () => F('hr'),
    // hrAlerts comes sorted by days left, so these four are the most urgent.
    text: () =>
      hrAlerts(CO(), today())
        .slice(0, 4)
        .map(
          found => html`${paperName(CO(), found)} of <b dir="auto">${typed(found.employee.name)}</b> ${until(found)}`,
        ),
    place: 'hr',
    on: () => onClick(goToStaff, 'docs'),
    priority: 50,
    color: '#c026d3',
  })
}
