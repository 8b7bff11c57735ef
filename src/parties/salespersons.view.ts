import { moveToBin } from '../core/kinds/recordbin'
import { byId } from '../core/records'
import type { Salesperson } from '../core/trade/parties'
import { action, onClick, ROW } from '../core/ui/actions'
import { askConfirm, closeModal, mainButton, openModal, toast } from '../core/ui/dialogs'
import { type Field, form } from '../core/ui/form'
import { list } from '../core/ui/list/list'
import { CO } from '../core/ui/state'
import { binAct } from '../shell/bin.view'
import { NAV, VIEWS } from '../shell/menu.view'
import { commissionOf, newSalesperson, soldBy, storeSalesperson } from './salespersons'

const fields: Field<Salesperson>[] = [
  { key: 'name', label: 'Name', width: 'wide' },
  { key: 'phone', label: 'Phone' },
  { key: 'email', label: 'Email', width: 'wide' },
  { key: 'commission', label: 'Commission %', kind: 'number' },
]
const spForm = form('sp', fields)

const saveSp = action('saveSp', { edit: 'sp' }, () => {
  storeSalesperson(CO(), spForm.read(), spForm.changes())
  closeModal(true)
})

const spModal = action('spModal', { edit: 'sp' }, (id = '') => {
  const stored = byId(CO().salespersons, id)
  spForm.start(stored ?? newSalesperson())
  openModal(`${stored ? 'Edit' : 'New'} salesperson`, () => spForm.draw(), {
    footer: mainButton('Save', onClick(saveSp)),
  })
})

const delSp = action('delSp', { right: 'del', edit: 'sp' }, async (id: string) => {
  const company = CO()
  if (!(await askConfirm('Delete this salesperson?'))) return
  moveToBin(company, 'salespersons', id)
  toast('Moved to recycle bin', 'ok')
})

const salespersons = list<Salesperson>({
  key: 'salespersons',
  title: 'Salespersons',
  of: 'salespersons',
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
  actions: [
    { key: 'edit', label: 'Edit', icon: 'pencil', on: onClick(spModal, ROW) },
    { key: 'del', label: 'Delete', icon: 'trash-2', on: onClick(delSp, ROW) },
  ],
  empty: 'No salespersons yet',
})

export function install() {
  NAV.push({ k: 'sp', n: 'Salespersons', ic: '★', c: '#a21caf', f: 'sp', sub: 'Sales team and commission' })
  VIEWS.sp = () => ({
    fill: true,
    acts: [{ label: '+ Add salesperson', look: 'pri', on: onClick(spModal) }, binAct('salespersons')],
    html: salespersons.draw(),
  })
}
