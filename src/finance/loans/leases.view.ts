/*
 * Puts a Leases tab into the books, with a list, a dialog for terms, a schedule window and a
 * dialog for ending early. Row buttons pass the id of their row to an action, which looks the
 * lease up again in the current company. The figures come from leasePV, leaseSchedule and
 * leaseState, and changes go through leaseSave and leaseEnd, so the accounting rules stay in that
 * module. The tab appears once install has run.
 */
import { BOOK_TABS } from '../../books/accounting/books.view'
import { stored } from '../../core/kinds/references'
import { inCoins } from '../../core/money/money'
import { action, onClick, ROW } from '../../core/ui/actions'
import { closeModal, mainButton, openModal } from '../../core/ui/dialogs'
import { form } from '../../core/ui/forms/form'
import { recordDialog, recordEditors } from '../../core/ui/forms/records'
import { list } from '../../core/ui/list/list'
import { CO, fdate, money } from '../../core/ui/state'
import { today } from '../../core/values/dates'
import { html } from '../../core/values/html'
import { num } from '../../core/values/values'
import { accountOptions } from '../payments/payment.view'
import { drawSchedule, showSchedule } from '../schedule.view'
import { type Lease, lastDay, leaseEnd, leasePV, leaseSave, leaseSchedule, leaseState, newLease } from './leases'

/** What the books will carry for it. */
function drawWorth(lease: Lease) {
  // With 12 payments of 1000 and a present value of 11618.93, the interest shown is 12000 −
  // 11618.93 = 381.07. Direct costs of 500 raise the asset to 12118.93 but leave liability and
  // interest alone.
  const pv = leasePV(CO(), lease)
  const total = inCoins(CO(), num(lease.payment) * Math.round(num(lease.months)))
  // Unless the present value is above zero this yields false in place of the paragraph, so a draft
  // without a payment shows no figures.
  return (
    pv > 0 &&
    html`
      <p>
        Lease liability at the start <b>${money(pv)}</b> · right-of-use asset <b>${money(pv + num(lease.direct))}</b> ·
        total payments ${money(total)} · interest over the term ${money(total - pv)}
      </p>`
  )
}

const dialog = recordDialog('leases', {
  key: 'lease',
  wide: true,
  blank: newLease,
  question: ({ name }) => `Delete the lease ${name}? All its postings are removed.`,
  // The worth is worked out from the draft and not from the stored lease, so it shows what saving
  // would bring.
  draw: form => html`${form.draw()}${drawWorth(form.draft())}`,
  store(company, draft, changes) {
    // A refused draft, such as one with a term of 601 months, throws here, so the return below is
    // reached only after a save.
    leaseSave(company, draft, changes)
    return undefined
  },
  fields: [
    { key: 'name', label: 'What is leased', width: 'wide', hint: 'e.g. Warehouse at the harbour' },
    { key: 'lessor', label: 'Lessor (landlord / leasing company)', width: 'wide' },
    { key: 'start', label: 'Start date', kind: 'date' },
    { key: 'months', label: 'Term (months)', kind: 'number' },
    { key: 'payment', label: 'Payment each month', kind: 'money' },
    { key: 'rate', label: 'Discount rate (% a year – your borrowing rate)', width: 'wide', kind: 'number' },
    { key: 'direct', label: 'Costs paid at the start (fees, commission)', width: 'wide', kind: 'money' },
    { key: 'accountId', label: 'Payments leave from', width: 'wide', options: accountOptions },
    { key: 'advance', label: 'Paid at the start of each month (in advance)', width: 'wide', kind: 'checkbox' },
  ],
})

const leaseOf = (id: string) => stored(CO(), 'leases', id)

/**
 * Asks for the right to view, where ending a lease asks for the right to edit.
 */
const leaseSched = action('leaseSched', { view: 'books' }, (id = '') =>
  showSchedule(`Schedule · ${leaseOf(id).name}`, () => {
    // Computed inside the callback, so a redraw takes the lease as it is stored by then.
    const { pv, rou, rows } = leaseSchedule(CO(), leaseOf(id))
    // The date stays raw beside the cells, which hold it formatted. The seven cells must keep the
    // order of the seven heads below.
    const steps = rows.map(({ k, end, pay, int, bal, dep, nbv }) => ({
      date: end,
      cells: [String(k), fdate(end), pay, int, bal, dep, nbv],
    }))
    const heads = ['#', 'Month end', 'Payment', 'Interest', 'Liability after', 'Depreciation', 'Asset after']
    return html`
      <p>Liability at the start <b>${money(pv)}</b> · asset <b>${money(rou)}</b></p>
      ${drawSchedule(heads, steps)}
      <p class="muted">Greyed rows are in the future and are not posted yet.</p>`
  }),
)

/**
 * Shared by the two actions below: endModal fills and draws it, end reads it.
 */
const ending = form<{ date: string }>('leaseEnd', [{ key: 'date', label: 'Last day of the lease', kind: 'date' }])

const end = action('leaseEnd', { edit: 'books' }, (id: string) => {
  // If leaseEnd throws, as it does for a lease that has ended already, closeModal is not reached.
  leaseEnd(CO(), id, ending.read().date)
  closeModal(true)
})

const endModal = action('leaseEndModal', { edit: 'books' }, (id: string) => {
  // Must come before the dialog opens, or the form would still hold the date of the lease ended
  // before.
  ending.start({ date: today() })
  const body = () => html`
    ${ending.draw()}
    <p class="muted">The asset and the liability left at that date are removed; the difference is a gain or loss. A penalty you pay is entered as an expense.</p>`
  openModal(`End lease early · ${leaseOf(id).name}`, body, { footer: mainButton('End lease', onClick(end, id)) })
})

/**
 * Takes Edit and End early away from an ended lease, since leaseSave and leaseEnd refuse it.
 * Schedule and Delete stay.
 */
const goesOn = ({ ended }: Lease) => !ended
const now = (lease: Lease) => leaseState(CO(), lease, today())

const leases = list<Lease>({
  key: 'leases',
  title: 'Leases',
  of: 'leases',
  rows: () => CO().leases,
  columns: [
    { key: 'name', label: 'Lease', value: ({ name }) => name, draw: text => html`<b>${text}</b>` },
    { key: 'lessor', label: 'Lessor', value: ({ lessor }) => lessor, behind: 'name' },
    { key: 'start', label: 'From', kind: 'date', value: ({ start }) => start, extra: true },
    { key: 'end', label: 'To', kind: 'date', value: lastDay },
    { key: 'payment', label: 'Payment / month', kind: 'money', value: ({ payment }) => payment },
    { key: 'rate', label: 'Rate', kind: 'code', value: ({ rate }) => `${num(rate)}%`, extra: true },
    { key: 'rou', label: 'Asset at start', kind: 'money', value: lease => leaseSchedule(CO(), lease).rou, extra: true },
    { key: 'nbv', label: 'Asset book value', kind: 'money', value: lease => now(lease).nbv, total: true },
    { key: 'liab', label: 'Liability', kind: 'money', value: lease => now(lease).liab, total: true },
  ],
  badges: [
    ({ advance }) => advance && html`<span class="pill">in advance</span>`,
    ({ ended }) => ended !== undefined && html`<span class="pill">ended early</span>`,
  ],
  actions: [
    { key: 'sched', label: 'Schedule', icon: 'calendar-days', on: onClick(leaseSched, ROW) },
    { key: 'edit', label: 'Edit', icon: 'pencil', on: onClick(dialog.open, ROW), when: goesOn },
    { key: 'end', label: 'End early', icon: 'ban', on: onClick(endModal, ROW), when: goesOn },
    { key: 'del', label: 'Delete', icon: 'trash-2', on: onClick(dialog.del, ROW) },
  ],
  foot: 'A lease puts a right-of-use asset and a lease liability in the books (present value of the payments). Each month: interest, depreciation and the payment post by themselves – do not also enter the rent as an expense.',
  // The same dialog as Edit, but without ROW no id is passed, so it is for a new lease.
  add: () => ({ label: '+ Add lease', on: onClick(dialog.open) }),
  empty: 'No leases yet. Add office, shop, vehicle or equipment leases longer than 12 months.',
})

export function install() {
  // Opening a lease through recordEditors leads to its schedule, not to the edit dialog.
  recordEditors.set('leases', { open: leaseSched, del: dialog.del, fields: [] })
  // This appends, so a second call of install would show the tab twice.
  BOOK_TABS.push({ key: 'leases', title: 'Leases', draw: leases.draw, fill: true, add: leases.add })
}
