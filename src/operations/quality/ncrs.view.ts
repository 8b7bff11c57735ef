/*
 * Puts non-conformances on screen: a dialog that edits one record, and a list of them all. The
 * list asks CO() for the open company, takes its rows in order from a derived function, and its
 * add button opens the dialog on a blank from newNcr. Saving goes through ncrSave, so the rules on
 * numbers and on closing are kept there and the fields here only collect what is entered.
 */
import { derived } from '../../core/records/derived'
import { byId } from '../../core/records/records'
import { onClick } from '../../core/ui/actions'
import { named } from '../../core/ui/forms/options'
import { recordDialog } from '../../core/ui/forms/records'
import { list } from '../../core/ui/list/list'
import { CO } from '../../core/ui/state'
import { html, typed } from '../../core/values/html'
import { inOrder } from '../../core/values/values'
import { isLate, NCR_SEV, NCR_SRC, NCR_ST, type NonConformance, ncrSave, newNcr } from './ncrs'

const dialog = recordDialog('ncrs', {
  key: 'ncr',
  wide: true,
  blank: newNcr,
  start: 'desc',
  // An empty number is the sign of a record that was not saved yet, since ncrSave is what gives
  // one.
  title: ({ number }) => number || 'New non-conformance',
  told: ({ number }) => `${number || 'Non-conformance'} saved`,
  // ncrSave answers the stored record, which void drops. What it throws still gets through, such
  // as its demand for a root cause on closing.
  store: (company, draft, changes) => void ncrSave(company, draft, changes),
  fields: [
    { key: 'src', label: 'From', options: () => Object.entries(NCR_SRC) },
    { key: 'supplierId', label: 'Supplier (if any)', of: ['suppliers'] },
    { key: 'sev', label: 'Severity', options: () => named(NCR_SEV) },
    { key: 'qty', label: 'Qty affected', kind: 'number' },
    { key: 'desc', label: 'Problem', kind: 'area', width: 'full' },
    { key: 'cause', label: 'Root cause', kind: 'area', width: 'full' },
    { key: 'action', label: 'Corrective / preventive action', kind: 'area', width: 'full' },
    { key: 'owner', label: 'Owner' },
    { key: 'due', label: 'Due', kind: 'date' },
    { key: 'status', label: 'Status', options: () => Object.entries(NCR_ST) },
  ],
})

/** Those that are open stand first, the newest on top. */
const inTurn = derived(({ ncrs }) => {
  // Gives 1 for closed and 0 for the rest, so an open one against a closed one is 0 - 1 = -1 and
  // comes first. Within either group the difference is 0 and the dates decide, with b before a for
  // the newest on top.
  const isClosed = ({ status }: NonConformance) => Number(status === 'closed')
  return ncrs.toSorted((a, b) => isClosed(a) - isClosed(b) || inOrder(b.date, a.date))
})

export const ncrs = list<NonConformance>({
  key: 'ncrs',
  title: 'Non-conformances',
  of: 'ncrs',
  view: ['stock', 'purch'],
  rows: () => inTurn(CO()),
  columns: [
    { key: 'number', label: 'No.', kind: 'code', value: ({ number }) => number },
    { key: 'date', label: 'Date', kind: 'date', value: ({ date }) => date, extra: true },
    {
      key: 'src',
      label: 'From',
      // Without a supplier the name is undefined, and the filter drops it so that no dot is left
      // hanging.
      value: ({ src, supplierId }) =>
        [NCR_SRC[src], byId(CO().suppliers, supplierId)?.name].filter(Boolean).join(' · '),
      words: true,
      // Same text as value, but the name stands in its own bdi, so that one written from right to
      // left does not reorder what is around it.
      draw: (_, { src, supplierId }) => {
        const supplier = byId(CO().suppliers, supplierId)
        return html`${NCR_SRC[src]}${supplier && html` · <bdi>${typed(supplier.name)}</bdi>`}`
      },
    },
    { key: 'desc', label: 'Problem', value: ({ desc }) => desc, room: 2 },
    { key: 'sev', label: 'Severity', kind: 'code', value: ({ sev }) => sev, words: true },
    { key: 'owner', label: 'Owner', value: ({ owner }) => owner, extra: true },
    {
      key: 'due',
      label: 'Due',
      kind: 'date',
      value: ({ due }) => due,
      draw: (text, ncr) => html`<span class="${isLate(ncr) && 'bad'}">${text}</span>`,
    },
    { key: 'status', label: 'Status', kind: 'code', value: ({ status }) => NCR_ST[status], words: true },
  ],
  buttons: ['edit'],
  add: () => ({ label: '+ Non-conformance', on: onClick(dialog.open) }),
  empty: 'No non-conformances',
})
