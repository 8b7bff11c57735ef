import { can, refusal } from '../core/access/access'
import { reading } from '../core/kinds/collections'
import { recordsThat } from '../core/records/those'
import { action, onClick } from '../core/ui/actions'
import { showList } from '../core/ui/list/tabs'
import { CO } from '../core/ui/state'
import { html } from '../core/values/html'
import { dashAlerts } from '../shell/dashboard.view'
import { go } from '../shell/menu/menu.view'
import { mpDue } from './maintenance/plans'
import { isOverdue } from './rental/rental'

const COLOR = '#0369a1'

/** Opens one of the tabs of Operations. */
const opsOpen = action('opsOpen', {}, (tab: string) => {
  showList('ops2', tab)
  go('ops2')
})

const out = recordsThat('rentals', ({ status }) => status === 'out')

export function install() {
  dashAlerts.push({
    when: () => can('sales', 'view'),
    text() {
      const { length } = out(CO()).filter(isOverdue)
      return length > 0 && html`<b>${length}</b> rental${length > 1 && 's'} overdue`
    },
    place: 'ops2',
    on: () => onClick(opsOpen, 'rent'),
    priority: 30,
    color: COLOR,
  })
  dashAlerts.push({
    when: () => !refusal(reading('mPlans')),
    text() {
      const { length } = mpDue(CO(), 7)
      return length > 0 && html`<b>${length}</b> maintenance job${length > 1 && 's'} due this week`
    },
    place: 'ops2',
    on: () => onClick(opsOpen, 'maint'),
    priority: 30,
    color: COLOR,
  })
}
