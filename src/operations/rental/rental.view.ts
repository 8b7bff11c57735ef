/*
 * Shows rentals and rental equipment in two lists, with dialogs to edit equipment, rent it out,
 * take it back and look at a rental with its invoices. Renting out and taking back each need two
 * actions: the first fills a form and opens the dialog, the second reads the form and hands it to
 * rentStart or rentReturn, which check it and write the invoices. Each form is one shared object,
 * so it has to be started afresh before it is drawn, or it would keep earlier entries.
 */
import { Refusal } from '../../core/access/access'
import { writing } from '../../core/kinds/collections'
import { stored } from '../../core/kinds/references'
import { shortFor } from '../../core/language/language'
import { derivedFor } from '../../core/records/derived'
import { allBy, byId } from '../../core/records/records'
import { totalsOf } from '../../core/trade/figures'
import { action, onClick, ROW } from '../../core/ui/actions'
import { cancelButton, closeModal, mainButton, openModal, toast } from '../../core/ui/dialogs'
import { drawFacts } from '../../core/ui/facts'
import { linked } from '../../core/ui/figures'
import { form } from '../../core/ui/forms/form'
import { deletion, recordDialog } from '../../core/ui/forms/records'
import { list } from '../../core/ui/list/list'
import { CO, fdate, money } from '../../core/ui/state'
import { addDays, monthStart, today } from '../../core/values/dates'
import { html, typed } from '../../core/values/html'
import { num } from '../../core/values/values'
import { preview } from '../../documents/output/preview.view'
import {
  isOverdue,
  newRentalAsset,
  type Rental,
  type RentalAsset,
  type RentalReturn,
  type RentalStart,
  RN_PER,
  rentDocs,
  rentReturn,
  rentStart,
  rentUtil,
  storeRentalAsset,
} from './rental'

const dialog = recordDialog('rentAssets', {
  key: 'ra',
  blank: newRentalAsset,
  store: storeRentalAsset,
  // A new draft already has an id, so that alone says nothing. Only an id found among the stored
  // equipment means editing.
  title: ({ id }) => (byId(CO().rentAssets, id) ? 'Edit equipment' : 'New equipment'),
  fields: [
    { key: 'name', label: 'Name', width: 'full' },
    { key: 'serial', label: 'Serial no.' },
    { key: 'rate', label: 'Rate', kind: 'money' },
    { key: 'per', label: 'Per', options: () => Object.entries(RN_PER).map(([key, { label }]) => [key, label]) },
    { key: 'deposit', label: 'Deposit', kind: 'money' },
  ],
})

const rateText = ({ rate, per }: Pick<RentalAsset, 'rate' | 'per'>) => `${money(rate)} ${RN_PER[per].label}`

const startForm = form<RentalStart>('rent', [
  {
    key: 'assetId',
    label: 'Equipment',
    of: ['rentAssets'],
    width: 'full',
    // Shows the rate of the equipment that is chosen at the moment, and nothing while none is.
    beside: ({ assetId }) => {
      const asset = byId(CO().rentAssets, assetId)
      return html`${asset && rateText(asset)}`
    },
  },
  { key: 'customerId', label: 'Customer', of: ['customers'], width: 'full' },
  { key: 'from', label: 'From', kind: 'date' },
  { key: 'to', label: 'To', kind: 'date' },
])

/**
 * The order matters: when rentStart refuses, it throws before closeModal, so the dialog is not
 * closed and no success is announced.
 */
const start = action('rentSave', writing('rentals'), () => {
  rentStart(CO(), startForm.read())
  closeModal(true)
  toast('Rented out and invoiced', 'ok')
})

/**
 * Comes with an id from a row of the equipment list, and without one from the add button above the
 * rentals.
 */
const rentModal = action('rentModal', writing('rentals'), (assetId = '') => {
  const [first, ...others] = CO().rentAssets
  if (!first) throw new Refusal('Add equipment first')
  // A single piece of equipment is chosen at once. With several the field stays empty, and
  // rentStart refuses until one is chosen, so none is rented out by oversight.
  const chosen = assetId || (others.length ? '' : first.id)
  // Both ends count, so today plus 6 makes a week of 7 days.
  startForm.start({ assetId: chosen, customerId: '', from: today(), to: addDays(today(), 6) })
  const body = () => html`
    ${startForm.draw()}
    <p class="muted">The rental is invoiced at once for the booked period. Late return and damage are invoiced on return.</p>`
  openModal('Rent out', body, { footer: mainButton('Rent out', onClick(start)) })
})

const returnForm = form<RentalReturn>('rentRet', [
  { key: 'date', label: 'Returned on', kind: 'date' },
  { key: 'charge', label: 'Damage charge', kind: 'money' },
  { key: 'note', label: 'Damage note', width: 'full' },
])

/**
 * The answer holds only what the return added. Back in time and undamaged it is empty, and the
 * message is just "Returned".
 */
const takeBack = action('rentRet', writing('rentals'), (id: string) => {
  const docs = rentReturn(CO(), id, returnForm.read())
  closeModal(true)
  toast(docs.length ? `Returned – invoiced: ${docs.map(({ number }) => number).join(', ')}` : 'Returned', 'ok')
})

const returnModal = action('rentRetModal', writing('rentals'), (id: string) => {
  const rental = stored(CO(), 'rentals', id)
  // An empty charge means no damage invoice. If the date is cleared, rentReturn takes today.
  returnForm.start({ date: today(), charge: '', note: '' })
  openModal(html`Return · ${typed(nameOf(rental))}`, returnForm.draw, {
    footer: mainButton('Save', onClick(takeBack, id)),
  })
})

/**
 * All three texts are made before the status picks one, so fdate is also called for a rental that
 * has not come back, with returned still undefined.
 */
const statusText = ({ status, returned }: Rental) =>
  ({ out: shortFor('Out', 'Rented out'), returned: `Returned ${fdate(returned)}`, cancelled: 'Cancelled' })[status]

/** A rental with its invoices. */
const open = action('rentOpen', { view: 'sales' }, (id: string) => {
  // Keeps only the id and reads rental and invoices on each call, so drawing again shows them as
  // they are by then.
  const body = () => {
    const rental = stored(CO(), 'rentals', id)
    const docs = rentDocs(CO(), rental).map(
      doc => html`<div>${linked(doc.number, onClick(preview, doc.id))} ${money(totalsOf(CO(), doc).total)}</div>`,
    )
    // A deposit or a list of invoices that is not there gives false in place of a text. The
    // deposit is shown but never invoiced.
    return drawFacts([
      ['Equipment', typed(nameOf(rental))],
      ['Customer', typed(customerOf(rental))],
      ['Days', `${fdate(rental.from)} – ${fdate(rental.to)}`],
      ['Rate', rateText(rental)],
      ['Deposit', num(rental.deposit) > 0 && money(rental.deposit)],
      ['Status', statusText(rental)],
      ['Invoices', docs.length > 0 && html`${docs}`],
    ])
  }
  openModal('Rental', body, { footer: () => cancelButton('Close') })
})

/**
 * A rental with an invoice that counts is refused here, with the number of the invoice to cancel
 * first.
 */
const del = deletion('rentals', 'rentDel')

/**
 * Has to stand above the lists, which take nameOf and customerOf as values while this module
 * loads. The dialogs further up may use them all the same, as they run only later, on a click.
 */
const nameOf = ({ assetId }: Pick<Rental, 'assetId'>) => byId(CO().rentAssets, assetId)?.name ?? '?'
const customerOf = ({ customerId }: Rental) => byId(CO().customers, customerId)?.name ?? '?'

export const rentals = list<Rental>({
  key: 'rentals',
  title: 'Rentals',
  of: 'rentals',
  rows: () => CO().rentals,
  // The latest start stands on top.
  order: () => ({ by: 'from', down: true }),
  columns: [
    { key: 'asset', label: 'Equipment', value: nameOf },
    { key: 'customer', label: 'Customer', value: customerOf },
    { key: 'from', label: 'From', kind: 'date', value: ({ from }) => from },
    {
      key: 'to',
      label: 'To',
      kind: 'date',
      value: ({ to }) => to,
      // Marks only what is still out after its last day. Due back today is not late yet, and what
      // has come back is no longer marked.
      draw: (text, rental) => html`<span class="${isOverdue(rental) && 'bad'}">${text}</span>`,
    },
    { key: 'status', label: 'Status', kind: 'code', value: statusText, words: true },
  ],
  actions: [
    {
      key: 'return',
      label: 'Return',
      icon: 'undo-2',
      on: onClick(returnModal, ROW),
      // The same condition as in rentReturn, which would refuse any other rental.
      when: ({ status }) => status === 'out',
    },
    { key: 'view', label: 'View', icon: 'eye', on: onClick(open, ROW) },
    { key: 'del', label: 'Delete', icon: 'trash-2', on: onClick(del, ROW) },
  ],
  open: 'view',
  // Without equipment, there is nothing to rent out.
  add: () =>
    CO().rentAssets.length
      ? { label: '+ Rent out', on: onClick(rentModal) }
      : { label: '+ Equipment', on: onClick(dialog.open) },
  // A function, since the text changes as soon as there is equipment, just as the add button does.
  empty: () => (CO().rentAssets.length ? 'No rentals' : 'Add equipment first'),
})

/** How equipment is used this month. */
const usage = derivedFor(
  (company, from: string, to: string) => new Map(rentUtil(company, { from, to }).map(each => [each.asset.id, each])),
)
/**
 * Runs from the first of the month to today, not to its end, so the share is of the days gone by:
 * on the 10th, 5 days out are 50 %. The map is keyed by equipment, so each cell finds its own
 * figures.
 */
const usageOf = ({ id }: RentalAsset) => usage(CO(), monthStart(today()), today()).get(id)

/** The rental on which equipment is out. */
const outOn = ({ id }: RentalAsset) => allBy(CO().rentals, 'assetId', id).find(({ status }) => status === 'out')

export const equipment = list<RentalAsset>({
  key: 'rentAssets',
  title: 'Rental equipment',
  of: 'rentAssets',
  rows: () => CO().rentAssets,
  columns: [
    { key: 'name', label: 'Equipment', value: ({ name }) => name, room: 2 },
    { key: 'serial', label: 'Serial no.', value: ({ serial }) => serial, behind: 'name' },
    { key: 'rate', label: 'Rate', kind: 'money', value: ({ rate }) => num(rate), text: rateText, words: true },
    {
      key: 'now',
      label: 'Now',
      // The customer and the last day come from the rental itself; equipment holds no state of its
      // own that could disagree with it.
      value(asset) {
        const rental = outOn(asset)
        return rental ? `Out to ${customerOf(rental)} until ${fdate(rental.to)}` : 'Available'
      },
      words: true,
      // Adds the warning only to what is drawn, so the plain text from value stays without it.
      draw(text, asset) {
        const rental = outOn(asset)
        return html`${text} ${rental && isOverdue(rental) && html`<b class="bad">overdue</b>`}`
      },
      room: 2,
    },
    {
      key: 'used',
      label: 'Used this month',
      kind: 'number',
      value: asset => usageOf(asset)?.share,
      // Rounds for display only, 29.6 to 30%, while value keeps the exact share. Equipment without
      // figures reads 0%.
      text: asset => `${Math.round(usageOf(asset)?.share ?? 0)}%`,
    },
    {
      key: 'income',
      label: 'Rental income this month',
      kind: 'money',
      // An invoice counts in full on its date: ten days rented out on the 28th bring all their
      // income this month, while the share beside it grows only day by day.
      value: asset => usageOf(asset)?.income,
      total: true,
    },
  ],
  actions: [
    { key: 'out', label: 'Rent out', icon: 'hand-coins', on: onClick(rentModal, ROW), when: asset => !outOn(asset) },
  ],
  add: () => ({ label: '+ Equipment', on: onClick(dialog.open) }),
  empty: 'Add equipment first',
})
