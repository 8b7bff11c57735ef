/*
 * Adds freight, duty and similar charges to the cost of goods on a purchase bill, and shows or
 * removes what was added. `landModal` starts the form `fields` and `save` hands its content to
 * `landSave`, which checks it and spreads the amount over the lines. The list `landed` reads the
 * stored costs, and its row actions find theirs by id.
 */
import { calledLedger, isOurs, ledgerInfo } from '../books/ledgers'
import { Refusal } from '../core/access/access'
import { demandOpen } from '../core/access/lock'
import { stored } from '../core/kinds/references'
import { plain, qfmt } from '../core/money/money'
import { byId } from '../core/records/records'
import type { LandedCost } from '../core/stock/landed'
import { action, onClick, ROW } from '../core/ui/actions'
import { askForGood, cancelButton, closeModal, mainButton, openModal, toast } from '../core/ui/dialogs'
import { drawFacts } from '../core/ui/facts'
import { form } from '../core/ui/forms/form'
import { list } from '../core/ui/list/list'
import { CO, fdate } from '../core/ui/state'
import { html, typed } from '../core/values/html'
import { BUYING } from './buying'
import { CHARGES, type LandedEntry, landable, landDel, landSave } from './landing'
import { newest } from './receipts.view'

/**
 * The first of each pair is stored as `basis` and steers how the amount is spread. Take 100 on two
 * lines, one of quantity 1 and net 300, the other of quantity 4 and net 100: by value they get 75
 * and 25, by quantity 20 and 80.
 */
const BASES = [
  ['value', 'Value of each line'],
  ['qty', 'Quantity'],
] as const

const fields = form<LandedEntry>('land', [
  {
    key: 'billId',
    label: 'Purchase bill for the goods',
    width: 'full',
    options: () => newest(landable(CO())),
  },
  { key: 'amount', label: 'Amount to add to the stock cost', kind: 'money' },
  { key: 'basis', label: 'Spread by', options: () => BASES },
  {
    key: 'ledger',
    label: 'Expense ledger where the freight / duty was booked',
    width: 'full',
    of: ['ledger'],
    // `landSave` tests the chosen ledger against the same `CHARGES`, so the form offers no group
    // that would be refused on saving.
    only: ({ group }) => CHARGES.includes(String(group)),
  },
  { key: 'note', label: 'Note (e.g. clearing agent bill no.)', width: 'full' },
])

const save = action('landSave', BUYING, () => {
  // Throws where something is refused. The dialog then isn't closed from here and no success is
  // reported.
  landSave(CO(), fields.read())
  closeModal(true)
  toast('Landed cost added', 'ok')
})

const landModal = action('landModal', BUYING, () => {
  // `landable` has the newest bill first, so that one is proposed.
  const [bill] = landable(CO())
  if (!bill) throw new Refusal('No purchase bill with stock items yet')
  fields.start({ billId: bill.id, amount: '', basis: 'value', ledger: '', note: '' })
  openModal('Landed cost', fields.draw, {
    start: fields.idOf('amount'),
    footer: mainButton('Add to stock cost', onClick(save)),
  })
})

/**
 * Whatever isn't `qty` counts as value, just as when the amount is spread.
 */
const basisOf = ({ basis }: LandedCost) => (basis === 'qty' ? 'Quantity' : 'Value')
const takenFrom = ({ ledger }: LandedCost) => ledgerInfo(CO(), ledger).name
const itemName = (id: string) => byId(CO().items, id)?.name ?? '?'

/**
 * Looking needs no more than the view of purchases, while adding and deleting ask for `BUYING`.
 */
const open = action('landOpen', { view: 'purch' }, (id: string) => {
  const cost = stored(CO(), 'landCosts', id)
  const { date, billNo, amount, note, alloc } = cost
  // The total is the stored amount, not a sum of the rows. They agree because the last line takes
  // what rounding leaves: 10.00 over three equal lines gives 3.33, 3.33 and 3.34.
  const body = () => html`
    ${drawFacts([
      ['Date', fdate(date)],
      ['Bill', typed(billNo)],
      ['Spread by', basisOf(cost)],
      ['Taken from', calledLedger(CO(), takenFrom(cost))],
      ['Note', note && typed(note)],
    ])}
    <div class="tbl">
      <table>
        <thead><tr><th>Item</th><th class="n">Qty</th><th class="n">Added to its cost</th></tr></thead>
        <tbody>${alloc.map(
          ({ itemId, qty, amt }) => html`
            <tr><td dir="auto">${typed(itemName(itemId))}</td><td class="n">${qfmt(CO(), qty)}</td><td class="n">${plain(CO(), amt)}</td></tr>`,
        )}</tbody>
        <tfoot><tr><td>Total</td><td></td><td class="n">${plain(CO(), amount)}</td></tr></tfoot>
      </table>
    </div>`
  openModal('Landed cost', body, { footer: () => cancelButton('Close') })
})

const del = action('landDel', { right: 'del', ...BUYING }, async (id: string) => {
  const company = CO()
  const cost = byId(company.landCosts, id)
  if (!cost) return
  // Before he is asked whether he is sure.
  demandOpen(company, cost.date)
  const { amount, billNo } = cost
  // Passes the id on, not the record read above: `landDel` looks it up again after the wait and
  // does nothing if it has gone meanwhile. It also demands the same rights once more.
  if (await askForGood(`Remove this landed cost of ${plain(company, amount)} from ${billNo}?`)) landDel(company, id)
})

/**
 * Gives text such as "Helmet +75, Gloves +25", with the share of each line behind its item.
 */
const itemsOf = ({ alloc }: LandedCost) =>
  alloc.map(({ itemId, amt }) => `${itemName(itemId)} +${plain(CO(), amt)}`).join(', ')

export const landed = list<LandedCost>({
  key: 'land',
  title: 'Landed cost',
  of: 'landCosts',
  rows: () => CO().landCosts,
  // The date is that of the bill, not of the day of entry. A cost added today to an old bill
  // therefore stands further down, beside others of that time.
  order: () => ({ by: 'date', down: true }),
  columns: [
    { key: 'date', label: 'Date', kind: 'date', value: ({ date }) => date },
    { key: 'bill', label: 'Bill', kind: 'code', value: ({ billNo }) => billNo },
    { key: 'amount', label: 'Amount', kind: 'money', value: ({ amount }) => amount, total: true },
    { key: 'basis', label: 'Spread by', kind: 'code', value: basisOf, words: true },
    { key: 'ledger', label: 'Taken from', value: takenFrom, words: cost => isOurs(CO(), takenFrom(cost)) },
    { key: 'items', label: 'Items', value: itemsOf, room: 2 },
    { key: 'note', label: 'Note', value: ({ note }) => note, extra: true },
  ],
  add: () => ({ label: '+ Landed cost', on: onClick(landModal) }),
  actions: [
    { key: 'view', label: 'View', icon: 'eye', on: onClick(open, ROW) },
    { key: 'del', label: 'Delete', icon: 'trash-2', on: onClick(del, ROW) },
  ],
  foot: 'Landed cost moves the amount from the expense ledger into Stock-in-hand and raises the average cost of the items on that bill.',
  empty:
    'None yet. First enter the freight, customs duty or clearing bill as an expense; then add it here to put it into the cost of the goods.',
})
