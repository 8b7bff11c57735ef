/*
 * Shows the salespersons with their sales and commission, and the dialog to add one. `install`
 * puts the menu entry and the view in place, and nothing appears in the menu before it has run.
 * The figures aren't stored with the person: the columns work them out from the company's
 * documents.
 */
import type { Salesperson } from '../core/trade/salespersons'
import { onClick } from '../core/ui/actions'
import { recordDialog } from '../core/ui/forms/records'
import { list, toAdd } from '../core/ui/list/list'
import { CO } from '../core/ui/state'
import { binAct } from '../shell/bin.view'
import { NAV, VIEWS } from '../shell/menu/menu.view'
import { commissionOf, newSalesperson, soldBy } from './salespersons'

const dialog = recordDialog('salespersons', {
  key: 'sp',
  blank: newSalesperson,
  fields: [
    { key: 'name', label: 'Name', width: 'wide' },
    { key: 'phone', label: 'Phone' },
    { key: 'email', label: 'Email', width: 'wide' },
    { key: 'commission', label: 'Commission %', kind: 'number' },
  ],
})

const salespersons = list<Salesperson>({
  key: 'salespersons',
  title: 'Salespersons',
  of: 'salespersons',
  // The company is asked for inside functions, here and in the columns, so drawing uses the one
  // that is current then.
  rows: () => CO().salespersons,
  columns: [
    { key: 'name', label: 'Name', value: ({ name }) => name, room: 2 },
    { key: 'phone', label: 'Phone', kind: 'code', value: ({ phone }) => phone, extra: true },
    { key: 'email', label: 'Email', value: ({ email }) => email, room: 2, extra: true },
    {
      key: 'docs',
      label: 'Documents',
      kind: 'number',
      value: ({ id }) => soldBy(CO(), id).docs,
      total: true,
      extra: true,
    },
    { key: 'sales', label: 'Sales', kind: 'money', value: ({ id }) => soldBy(CO(), id).sales, total: true },
    { key: 'rate', label: 'Commission %', kind: 'number', value: ({ commission }) => commission },
    { key: 'commission', label: 'Commission', kind: 'money', value: sp => commissionOf(CO(), sp), total: true },
  ],
  // The same dialog takes its blank record from `newSalesperson`, so a new one starts with that
  // function's commission rate.
  add: () => ({ label: '+ Add salesperson', on: onClick(dialog.open) }),
  empty: 'No salespersons yet',
})

export function install() {
  // The key `sp` is also the name of the view below and of the feature in `f`; the three have to
  // agree.
  NAV.push({ k: 'sp', n: 'Salespersons', ic: '★', c: '#a21caf', f: 'sp', sub: 'Sales team and commission' })
  VIEWS.sp = () => ({
    fill: true,
    acts: [toAdd(salespersons), binAct('salespersons')],
    html: salespersons.draw(),
  })
}
