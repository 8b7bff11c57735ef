import { can, refusal } from '../core/access/access'
import { reading } from '../core/kinds/collections'
import { recordsThat } from '../core/records/those'
import { action, onClick } from '../core/ui/actions'
import { showList } from '../core/ui/list/tabs'
import { CO } from '../core/ui/state'
import { type Html, html } from '../core/values/html'
import { dashAlerts } from '../shell/dashboard.view'
import { go } from '../shell/menu/menu.view'
import { dueForMe } from './library/library.view'
import { mpDue } from './maintenance/plans'
import { inspPending } from './quality/inspection'
import { isLate, openNcrs } from './quality/ncrs'
import { isOverdue } from './rental/rental'

/** Opens one of the tabs of Operations. */
const opsOpen = action('opsOpen', {}, (tab: string) => {
  showList('ops2', tab)
  go('ops2')
})

const out = recordsThat('rentals', ({ status }) => status === 'out')

/** Tells how many there are of something that somebody has to see to, and leads to its tab. */
const alert = (tab: string, when: () => boolean, count: () => number, text: (s: string) => Html) =>
  dashAlerts.push({
    when,
    text() {
      const found = count()
      return found > 0 && html`<b>${found}</b> ${text(found > 1 ? 's' : '')}`
    },
    place: 'ops2',
    on: () => onClick(opsOpen, tab),
    priority: 30,
    color: '#0369a1',
  })

export function install() {
  const sees = (of: 'docsLib' | 'ncrs' | 'mPlans' | 'inspections') => () => !refusal(reading(of))
  alert(
    'docs',
    sees('docsLib'),
    () => dueForMe(14).length,
    s => html`document${s} ${s ? 'expire' : 'expires'} within 14 days`,
  )
  alert(
    'rent',
    () => can('sales', 'view'),
    () => out(CO()).filter(isOverdue).length,
    s => html`rental${s} overdue`,
  )
  alert(
    'qa',
    sees('ncrs'),
    () => openNcrs(CO()).filter(isLate).length,
    s => html`quality action${s} late`,
  )
  alert(
    'maint',
    sees('mPlans'),
    () => mpDue(CO(), 7).length,
    s => html`maintenance job${s} due this week`,
  )
  alert(
    'insp',
    sees('inspections'),
    () => inspPending(CO()).length,
    s => html`delivery line${s} waiting for inspection`,
  )
}
