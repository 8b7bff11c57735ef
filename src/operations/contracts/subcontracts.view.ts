import { writing } from '../../core/kinds/collections'
import { stored } from '../../core/kinds/references'
import { plain } from '../../core/money/money'
import { taxName } from '../../core/money/region'
import { addAfter } from '../../core/records/lists'
import { byId } from '../../core/records/records'
import { action, onClick } from '../../core/ui/actions'
import { askConfirm, closeModal, mainButton, openModal, toast } from '../../core/ui/dialogs'
import { form } from '../../core/ui/forms/form'
import { recordDialog } from '../../core/ui/forms/records'
import { list } from '../../core/ui/list/list'
import { CO, F, fdate, money } from '../../core/ui/state'
import { addDays, today } from '../../core/values/dates'
import { html, typed } from '../../core/values/html'
import { num } from '../../core/values/values'
import { partyFields } from '../../parties/partydialog.view'
import { contractActions, PROJECT, projectColumn } from './contract.view'
import {
  type Certified,
  newSubcontract,
  type Subcontract,
  storeSubcontract,
  subconBill,
  subconClaim,
  subconClaimed,
  subconHeld,
  subconRelease,
} from './subcontracts'

const dialog = recordDialog('subcons', {
  key: 'sc',
  blank: newSubcontract,
  store: storeSubcontract,
  fields: [
    { key: 'title', label: 'Work', width: 'full', hint: 'e.g. Electrical works' },
    { key: 'supplierId', label: 'Subcontractor', of: ['suppliers'], width: 'full' },
    { key: 'value', label: 'Contract value', kind: 'money' },
    { key: 'retPct', label: 'Retention %', kind: 'number' },
    PROJECT,
  ],
})

const contract = (id: string) => stored(CO(), 'subcons', id)
const supplierOf = ({ supplierId }: Subcontract) => byId(CO().suppliers, supplierId)

const claimForm = form<Certified>('scClaim', [
  { key: 'amount', label: () => `Certified amount (before ${taxName(CO())})`, kind: 'money' },
  { key: 'date', label: 'Date', kind: 'date' },
  { key: 'note', label: 'Note', width: 'full' },
])

const claim = action('scClaim', writing('subcons'), (id: string) => {
  const made = subconClaim(CO(), id, claimForm.read())
  closeModal(true)
  toast(`Bill ${subconBill(CO(), made)?.number} made (retention ${money(made.ret)})`, 'ok')
})

const claimModal = action('scClaimModal', writing('subcons'), (id: string) => {
  const { title } = contract(id)
  claimForm.start({ amount: '', date: today(), note: '' })
  openModal(html`Progress claim · ${typed(title)}`, claimForm.draw, {
    footer: mainButton('Make bill', onClick(claim, id)),
  })
})

const release = action('scRelease', writing('subcons'), async (id: string) => {
  const found = contract(id)
  const held = money(subconHeld(CO(), found))
  const name = supplierOf(found)?.name ?? '?'
  if (await askConfirm(`Release the retention of ${held} to ${name}?`, 'Release')) {
    subconRelease(CO(), id)
    toast('Retention released', 'ok')
  }
})

/** Papers of a subcontractor that run out within a month, or have. */
function expiring(contract: Subcontract): string {
  const { licenceExp, insuranceExp } = supplierOf(contract) ?? {}
  const last = addDays(today(), 30)
  return [
    ['Trade licence', licenceExp],
    ['Insurance', insuranceExp],
  ]
    .flatMap(([name, day]) => (day && day < last ? `${name} ${fdate(day)}` : []))
    .join(' · ')
}

export const subcontracts = list<Subcontract>({
  key: 'subcons',
  title: 'Subcontractors',
  of: 'subcons',
  rows: () => CO().subcons,
  columns: [
    { key: 'title', label: 'Subcontract', value: ({ title }) => title, draw: text => html`<b>${text}</b>`, room: 2 },
    projectColumn,
    { key: 'supplier', label: 'Subcontractor', value: contract => supplierOf(contract)?.name ?? '?' },
    { key: 'value', label: 'Value', kind: 'money', value: ({ value }) => value, total: true },
    {
      key: 'claimed',
      label: 'Claimed',
      kind: 'money',
      value: contract => subconClaimed(CO(), contract),
      text: contract => {
        const claimed = subconClaimed(CO(), contract)
        return `${plain(CO(), claimed)} · ${num(contract.value) ? Math.round((claimed / num(contract.value)) * 100) : 0}%`
      },
      total: true,
    },
    {
      key: 'held',
      label: 'Retention held',
      kind: 'money',
      value: contract => subconHeld(CO(), contract),
      total: true,
    },
    {
      key: 'papers',
      label: 'Papers',
      value: contract => expiring(contract) || 'OK',
      words: true,
      draw: (text, contract) => (expiring(contract) ? html`<span class="bad">${text}</span>` : html`${text}`),
    },
  ],
  actions: contractActions(claimModal, release, contract => subconHeld(CO(), contract)),
  buttons: ['claim', 'release', 'edit'],
  open: 'edit',
  foot: 'Each certified claim becomes a supplier bill. Retention is held back from the payable into “Retention payable” and released when the work is accepted.',
  add: () => ({ label: '+ Subcontract', on: onClick(dialog.open) }),
  empty: 'No subcontracts',
})

export function install() {
  const when = () => F('ops2')
  addAfter(
    partyFields.s,
    'taxId',
    { key: 'licenceExp', label: 'Trade licence valid until', kind: 'date', when },
    { key: 'insuranceExp', label: 'Insurance valid until', kind: 'date', when },
  )
}
