import { qfmt } from '../../core/money/money'
import { type BinEntry, heldAs } from '../../core/trade/documents'
import { list } from '../../core/ui/list/list'
import { CO } from '../../core/ui/state'
import { VIEW_PARENT, VIEWS } from '../../shell/menu/menu.view'
import { allDocs } from './alldocs.view'
import { binList, binned } from './bin.view'

/** The older list of deleted documents, with all that the Documents list tells. It opens where its key is named. */
const deleted = list<BinEntry>({
  key: 'ebbin',
  title: 'Recycle Bin',
  view: ['sales', 'purch'],
  rows: binned,
  columns: [
    // What is still open of them says nothing any more.
    ...allDocs.columns.filter(({ key }) => key !== 'status'),
    { key: 'deletedAt', label: 'Recycle Date', kind: 'date', value: ({ deletedAt }) => deletedAt },
  ],
  actions: binList.actions,
  color: doc => (heldAs(doc) === 'cancelled' ? '#fca5a5' : undefined),
  empty: 'The recycle bin is empty',
  taken: binList.taken,
})

export function install() {
  VIEW_PARENT.ebbin = 'sales'
  VIEWS.ebbin = () => ({
    title: 'Recycle Bin',
    sub: `No. of documents : Total:${qfmt(CO(), binned().length)}`,
    fill: true,
    html: deleted.draw(),
  })
}
