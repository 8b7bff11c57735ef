/*
 * Puts the production screen together from lists that other modules define and hooks it into the
 * shell. Importing it only builds the table of tabs; the shared registries change when install
 * runs. The menu entry, the view and the add button all work from that one table, so a tab added
 * there reaches all three.
 */
import { recordEditors } from '../core/ui/forms/records'
import { drawListTabs, type ListTab, toAddTo } from '../core/ui/list/tabs'
import { NAV, VIEWS } from '../shell/menu/menu.view'
import { materials } from './bom/bom.view'
import { centres } from './bom/centres.view'
import { changes } from './bom/changes.view'
import { daily } from './floor/daily.view'
import { floor } from './floor/floor.view'
import { oee } from './floor/oee.view'
import { woDel, woOpen } from './orders/order.view'
import { workOrders } from './orders/orders.view'
import { board } from './planning/board.view'
import { load } from './planning/capacity.view'
import { schedule } from './planning/mps.view'
import { planning } from './planning/mrp.view'
import { tracing } from './planning/tracing.view'

/** The parts of the screen, in their order. */
export const MFG_TABS: ListTab[] = [
  { key: 'daily', title: 'Daily production', list: daily },
  { key: 'wo', title: 'Work orders', list: workOrders },
  { key: 'plan', title: 'Planning (MRP)', list: planning },
  { key: 'bom', title: 'BOM & routing', list: materials },
  { key: 'wc', title: 'Work centres', list: centres },
  { key: 'cap', title: 'Capacity', list: load },
  { key: 'trace', title: 'Traceability', list: tracing },
  { key: 'floor', title: 'Shop floor', list: floor },
  { key: 'oee', title: 'Downtime & OEE', list: oee },
  { key: 'gantt', title: 'Planning board', list: board },
  { key: 'mps', title: 'Production plan (MPS)', list: schedule },
  { key: 'eco', title: 'Engineering changes', list: changes },
]

export function install() {
  // Work orders open and delete through their own functions, so no fields are given here.
  recordEditors.set('workOrders', { open: woOpen, del: woDel, fields: [] })
  // The push appends, so a second install would list the entry twice, while the editor and the
  // view would just be replaced.
  NAV.push({
    k: 'mfg',
    n: 'Production',
    ic: '⚒',
    c: '#b45309',
    f: 'mfg',
    perm: 'stock',
    sub: 'Daily production entry, bills of materials, work orders, planning (MRP), capacity and traceability',
    lists: () => MFG_TABS,
  })
  // Built anew at each call. The key 'mfg' is the one the menu entry carries.
  VIEWS.mfg = () => ({ fill: true, acts: [toAddTo('mfg', MFG_TABS)], html: drawListTabs('mfg', MFG_TABS) })
}
