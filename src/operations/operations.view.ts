/*
 * Joins the lists of several subjects into one tabbed screen and hooks it into the menu when
 * install runs. Each tab pairs a list with the collection whose read permission decides whether
 * the tab is offered. The menu entry, the add button and the page share one array of tabs, so a
 * change there reaches them all. The bare import of ./operations registers the feature that the
 * menu entry names.
 */
import { refusal } from '../core/access/access'
import { type Name, reading } from '../core/kinds/collections'
import { drawListTabs, type ListTab, toAddTo } from '../core/ui/list/tabs'
import { NAV, VIEWS } from '../shell/menu/menu.view'
import './operations'
import { appointments } from './appointments/appointments.view'
import { contracts } from './contracts/progress.view'
import { subcontracts } from './contracts/subcontracts.view'
import { library } from './library/library.view'
import { plans } from './maintenance/plans.view'
import { inspections } from './quality/inspection.view'
import { ncrs } from './quality/ncrs.view'
import { equipment, rentals } from './rental/rental.view'

/** For whoever may see its records. */
const tab = (key: string, title: string, of: Name, list: ListTab['list']): ListTab => ({
  ...{ key, title, list },
  // A function, so that the permission is looked up when the tab is asked for and not once at
  // loading.
  when: () => !refusal(reading(of)),
})

/** The parts of the screen, in their order. */
export const OPS_TABS: ListTab[] = [
  tab('ap', 'Appointments', 'appts', appointments),
  tab('rent', 'Equipment rental', 'rentals', rentals),
  tab('equip', 'Equipment', 'rentAssets', equipment),
  tab('sub', 'Subcontractors', 'subcons', subcontracts),
  tab('docs', 'Documents', 'docsLib', library),
  tab('qa', 'Quality (NCR)', 'ncrs', ncrs),
  tab('prog', 'Progress billing', 'progBills', contracts),
  tab('insp', 'Inspection', 'inspections', inspections),
  tab('maint', 'Maintenance plans', 'mPlans', plans),
]

export function install() {
  NAV.push({
    k: 'ops2',
    n: 'Operations',
    ic: '▣',
    c: '#0369a1',
    f: 'ops2',
    sub: 'Appointments, equipment rental, subcontractors, documents and quality',
    lists: () => OPS_TABS,
  })
  VIEWS.ops2 = () => ({ fill: true, acts: [toAddTo('ops2', OPS_TABS)], html: drawListTabs('ops2', OPS_TABS) })
}
