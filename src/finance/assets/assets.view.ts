/*
 * Puts fixed assets on screen: a tab in the books with the list, a dialog to enter or edit one,
 * and small dialogs to sell, impair or move it. The rows of the list call actions with the asset's
 * id, and each action looks the record up by that id. Changes go through the functions of
 * `./changes`, while book values are worked out by `assetSchedule` whenever they are drawn. The
 * three small dialogs share a single form, `event`, which `openEvent` resets before it shows one
 * of its parts. `install` hooks the tab, the record editor, the choice of payers and the warranty
 * dates into the rest of the program.
 */
import { BOOK_TABS, goToBooks } from '../../books/accounting/books.view'
import { ledgerInfo } from '../../books/ledgers'
import { calendarSources } from '../../calendar/events.view'
import type { Company } from '../../core/company'
import { type AnyRecord, stored } from '../../core/kinds/references'
import { taxName } from '../../core/money/region'
import { derived } from '../../core/records/derived'
import { action, onClick, ROW } from '../../core/ui/actions'
import { closeModal, mainButton, openModal, toast } from '../../core/ui/dialogs'
import { otherChoices } from '../../core/ui/forms/choose'
import { form } from '../../core/ui/forms/form'
import { shownName } from '../../core/ui/forms/options'
import { recordDialog, recordEditors } from '../../core/ui/forms/records'
import { list } from '../../core/ui/list/list'
import { CO, fdate, money } from '../../core/ui/state'
import { addMonths, monthStart, monthText, today } from '../../core/values/dates'
import { given, isGiven } from '../../core/values/given'
import { type Html, html, typed } from '../../core/values/html'
import { type Figure, num } from '../../core/values/values'
import { accountOptions } from '../payments/payment.view'
import { drawSchedule, showSchedule } from '../schedule.view'
import { assetSchedule, type FixedAsset } from './assets'
import { assetDispose, assetImpair, assetMove, assetUndispose, newAsset, storeAsset } from './changes'

/**
 * Makes `payer` a known key for the `of` of a field. The declaration is for types alone; `install`
 * supplies the choice itself.
 */
declare module '../../core/ui/forms/choose' {
  interface OtherChoices {
    /** What can have paid for an asset. */
    payer: true
  }
}

const CATEGORIES = [
  ...['Furniture & fixtures', 'Computers & IT', 'Vehicles', 'Machinery & equipment', 'Office equipment'],
  ...['Building & improvements', 'Software', 'Other'],
].map(given)

/**
 * The keys are the values of `method` in `FixedAsset`, on which the schedule, the fields of the
 * dialog and `methodOf` depend.
 */
const METHODS = [
  ['slm', 'Straight line (same every month)'],
  ['wdv', 'Reducing balance (% of book value)'],
  ['none', 'No depreciation (land)'],
] as const

/** How an asset was paid, by the ledger that did. */
function payer(company: Company, id: string): AnyRecord {
  // The one payer without a prefix, so it must be handled before the ledger is looked up.
  if (id === 'OPEN_EQ') return { id, name: 'Already owned (opening balance)' }
  return { id, name: `${id.startsWith('S:') ? 'On credit from' : 'Paid from'} ${ledgerInfo(company, id).name}` }
}

/**
 * Builds the ids that `payFrom` stores: `A:` before an account's, `S:` before a supplier's. A
 * supplier `su` becomes `S:su` and reads "On credit from", followed by the name of that ledger.
 */
const payers = derived((company): readonly AnyRecord[] =>
  ['OPEN_EQ', ...company.accounts.map(({ id }) => `A:${id}`), ...company.suppliers.map(({ id }) => `S:${id}`)].map(id =>
    payer(company, id),
  ),
)

const dialog = recordDialog('assets', {
  key: 'asset',
  wide: true,
  blank: newAsset,
  start: 'name',
  save: 'Save asset',
  told: () => 'Asset saved',
  question: ({ name }) => `Delete asset ${name} and all its depreciation?`,
  // `storeAsset` does the checking and throws when it refuses, for instance without a name or
  // cost, or when more was depreciated than the asset cost.
  store(company, draft, changes) {
    storeAsset(company, draft, changes)
    return undefined
  },
  fields: [
    { key: 'name', label: 'Asset name', width: 'wide' },
    { key: 'code', label: 'Asset code' },
    {
      key: 'cat',
      label: 'Category',
      shown: shownName,
      suggested: () => CATEGORIES.map(category => [category, category]),
    },
    { key: 'date', label: 'Purchase date', kind: 'date' },
    { key: 'cost', label: () => `Cost (excl. ${taxName(CO())})`, kind: 'money' },
    { key: 'payFrom', label: 'How was it paid?', width: 'wide', of: ['payer'] },
    { key: 'method', label: 'Depreciation method', width: 'wide', options: () => METHODS },
    { key: 'life', label: 'Useful life (years)', kind: 'number', when: ({ method }) => method === 'slm' },
    { key: 'rate', label: 'Rate % per year', kind: 'number', when: ({ method }) => method === 'wdv' },
    { key: 'salvage', label: 'Value at end of life', kind: 'money', when: ({ method }) => method !== 'none' },
    {
      key: 'openDep',
      label: 'Depreciation already charged before (opening)',
      width: 'wide',
      kind: 'money',
      // The schedule starts from the purchase date even if there is opening depreciation. With a
      // cost of 12000 over five years, bought on 10 January 2025 and 1000 entered as opening, by
      // 20 January 2026 another 11 × 200 = 2200 has been charged on top. A date in the current
      // month raises no doubt, because the month of purchase is free.
      doubt: ({ openDep, date }) =>
        num(openDep) && date < monthStart(today())
          ? 'The months since the purchase date are charged once more. Let that date be the day until which it was depreciated'
          : undefined,
    },
    { key: 'loc', label: 'Location / user' },
    { key: 'serial', label: 'Serial / plate no.' },
    { key: 'warranty', label: 'Warranty until', kind: 'date' },
    { key: 'notes', label: 'Notes', width: 'wide' },
  ],
})

/**
 * The actions keep the id and not the record, so what they draw or save starts from the asset as
 * it is stored at that moment.
 */
const assetOf = (id: string) => stored(CO(), 'assets', id)
/**
 * Depreciation counts only for months that have ended by today, impairments up to and including
 * today.
 */
const now = (asset: FixedAsset) => assetSchedule(CO(), asset, today())
/**
 * Asked by the actions that change an asset. The schedule can be opened with the right to view.
 */
const EDIT = { edit: 'books' }

/** What happens to an asset on some day. */
interface AssetEvent {
  date: string
  /**
   * The price in a sale; 0 writes the asset off.
   */
  amount: Figure
  accountId: string
  /**
   * Kept apart from `amount`, since both parts live in one form. It becomes the `amount` of the
   * impairment on saving.
   */
  loss: Figure
  why: string
  to: string
  /**
   * Left empty, it doesn't change who keeps the asset.
   */
  keeper: string
}

/**
 * `date` is listed three times under one key, once for each part. Only one part is drawn at a
 * time, so the three fields fill the same value.
 */
const event = form<AssetEvent>('assetEvent', [
  { key: 'date', label: 'Date', kind: 'date', part: 'sale' },
  { key: 'amount', label: 'Sold for', kind: 'money', part: 'sale' },
  { key: 'accountId', label: 'Money received in', width: 'wide', options: accountOptions, part: 'sale' },
  { key: 'date', label: 'Date', kind: 'date', part: 'loss' },
  { key: 'loss', label: 'Impairment loss', kind: 'money', part: 'loss' },
  { key: 'why', label: 'Reason', width: 'full', hint: 'e.g. flood damage; valuation report', part: 'loss' },
  { key: 'date', label: 'Date', kind: 'date', part: 'move' },
  { key: 'to', label: 'New location / branch', width: 'wide', part: 'move' },
  { key: 'keeper', label: 'Kept by (person)', width: 'wide', part: 'move' },
])

/**
 * Resets the form before the dialog opens, or it would show what was typed for the asset before.
 * `body` is run inside the drawing function and gets the record looked up anew.
 */
function openEvent(title: string, id: string, save: Html, body: (asset: FixedAsset) => Html) {
  // Without any account this is empty, and the form starts with none chosen.
  const accountId = CO().accounts[0]?.id ?? ''
  event.start({ date: today(), amount: 0, accountId, loss: '', why: '', to: '', keeper: '' })
  openModal(`${title} · ${assetOf(id).name}`, () => body(assetOf(id)), { footer: mainButton('Save', save) })
}

/**
 * The whole event is handed over, of which a sale needs the date, the amount and the account. If
 * `assetDispose` throws, say for a day in a closed period, the lines after it don't run: the
 * dialog isn't closed and no success is told.
 */
const assetDisposeSave = action('assetDisposeSave', EDIT, (id: string) => {
  assetDispose(CO(), id, event.read())
  closeModal(true)
  toast('Saved – gain or loss posted', 'ok')
})

const disposeModal = action('assetDispose', EDIT, (id: string) =>
  openEvent('Sell or write off', id, onClick(assetDisposeSave, id), asset => {
    // Today's value is a guide only. The gain or loss is measured on the date of the sale, which
    // may be earlier.
    const { nbv } = now(asset)
    return html`
      <p>Book value today: <b>${money(nbv)}</b>. Enter 0 to write it off (scrapped / lost).</p>
      ${event.draw('sale')}`
  }),
)

const assetImpairSave = action('assetImpairSave', EDIT, (id: string) => {
  // The form's own `amount` is the sale price, so it is left out here and `loss` takes its name.
  const { date, loss: amount, why } = event.read()
  assetImpair(CO(), id, { date, amount, why })
  closeModal(true)
})

const impairModal = action('assetImpairModal', EDIT, (id: string) =>
  openEvent('Impairment', id, onClick(assetImpairSave, id), asset => {
    // Shows the losses as they were entered. The schedule may count less of one where the book
    // value didn't suffice. Without earlier losses this is undefined or an empty text, and the
    // paragraph is left out.
    const earlier = asset.impair?.map(({ date, amount }) => `${fdate(date)} ${money(amount)}`).join(' · ')
    return html`
      <p>Book value now: <b>${money(now(asset).nbv)}</b>. Use this when the asset is damaged or worth less than its book value.</p>
      ${event.draw('loss')}
      ${earlier && html`<p>Earlier: ${earlier}</p>`}
      <p class="muted">Posts: Impairment of fixed assets (expense) → Accumulated impairment. Later depreciation is worked out on the lower book value.</p>`
  }),
)

const assetMoveSave = action('assetMoveSave', EDIT, (id: string) => {
  assetMove(CO(), id, event.read())
  closeModal(true)
})

/**
 * The history shows the keeper named in each move, which may be empty, while the line above it
 * shows the keeper the asset has now.
 */
const moveModal = action('assetMoveModal', EDIT, (id: string) =>
  openEvent(
    'Move',
    id,
    onClick(assetMoveSave, id),
    ({ loc, keeper, moves = [] }) => html`
      <p>Now at: <b>${typed(loc || '–')}</b>${keeper && html` · kept by ${typed(keeper)}`}</p>
      ${event.draw('move')}
      ${
        moves.length > 0 &&
        html`
          <h3>History</h3>
          <ul class="rows">
            ${moves.map(({ date, from, to, keeper }) => html`<li>${fdate(date)}: ${typed(from || '–')} → ${typed(to)}${keeper && html` (${typed(keeper)})`}</li>`)}
          </ul>`
      }`,
  ),
)

/**
 * Its button stands in the schedule, so closing the dialog here closes the schedule.
 */
const undispose = action('assetUndispose', EDIT, (id: string) => {
  assetUndispose(CO(), id)
  closeModal(true)
})

const assetSched = action('assetSched', { view: 'books' }, (id = '') => {
  const { name } = assetOf(id)
  showSchedule(`Depreciation schedule · ${name}`, () => {
    // Read again at each drawing, whereas the title keeps the name from when the schedule was
    // opened.
    const asset = assetOf(id)
    // How far ahead of today the rows reach. No life counts as 10 years and less than one year as
    // 1; 2.5 years give 30 months. A reducing balance needs such a bound, as it could otherwise
    // fill 600 rows.
    const years = num(asset.life) ? Math.max(1, num(asset.life)) : 10
    const { rows } = assetSchedule(CO(), asset, addMonths(today(), Math.ceil(years * 12)))
    // A month counts as posted from its last day on, the same day on which its depreciation is
    // booked.
    const steps = rows.map(({ date, dep, acc, nbv }) => ({
      date,
      cells: [monthText(date.slice(0, 7)), dep, acc, nbv, date > today() ? 'future' : 'posted'],
    }))
    // The button comes before the check for rows, so a sale can be undone even where nothing was
    // ever depreciated, as with land.
    return html`
      ${asset.disposed && html`<div><button class="btn" ${onClick(undispose, id)}>Undo sale / write-off</button></div>`}
      ${
        steps.length
          ? drawSchedule(['Month', 'Depreciation', 'Total depreciated', 'Book value', 'Status'], steps)
          : html`<p class="empty">Nothing to depreciate</p>`
      }`
  })
})

/**
 * Makes all three texts and picks the one that belongs to the method.
 */
const methodOf = ({ method, rate, life }: FixedAsset) =>
  ({ slm: `${life} yrs straight`, wdv: `${rate}% reducing`, none: 'No depreciation' })[method]
const isUsed = ({ disposed }: FixedAsset) => !disposed
/**
 * A sold asset still shows its figures in its own row, but is worth 0 to the total, which is why
 * that row is labelled "In use". Of two assets that cost 12000 and 600, with the first one sold,
 * the total is 600.
 */
const ofUsed = (value: (asset: FixedAsset) => number) => ({
  kind: 'money' as const,
  value,
  total: true as const,
  worth: (asset: FixedAsset) => (isUsed(asset) ? value(asset) : 0),
})

/**
 * Impairing, moving and selling are offered only while the asset is in use. Schedule, editing and
 * deleting stay after the sale, and the schedule is where the sale can be undone.
 */
const assets = list<FixedAsset>({
  key: 'assets',
  title: 'Fixed assets',
  of: 'assets',
  rows: () => CO().assets,
  columns: [
    { key: 'code', label: 'Code', kind: 'code', value: ({ code }) => code, sums: 'In use' },
    { key: 'name', label: 'Asset', value: ({ name }) => name, draw: text => html`<b>${text}</b>` },
    { key: 'cat', label: 'Category', value: ({ cat }) => cat, words: ({ cat }) => isGiven(cat), extra: true },
    { key: 'loc', label: 'Location', value: ({ loc }) => loc, extra: true },
    { key: 'date', label: 'Bought', kind: 'date', value: ({ date }) => date, extra: true },
    { key: 'cost', label: 'Cost', ...ofUsed(({ cost }) => num(cost)) },
    { key: 'method', label: 'Method', kind: 'code', value: methodOf, words: true, extra: true },
    { key: 'acc', label: 'Depreciated', ...ofUsed(asset => now(asset).acc) },
    { key: 'nbv', label: 'Book value', ...ofUsed(asset => now(asset).nbv) },
    {
      key: 'status',
      label: 'Status',
      kind: 'code',
      // Tells a write-off as "Sold", too, since both are kept in `disposed`.
      value: ({ disposed }) => (disposed ? `Sold ${fdate(disposed.date)}` : 'In use'),
      words: true,
      draw: (text, { disposed }) => html`<span class="pill ${!disposed && 'st-active'}">${text}</span>`,
    },
  ],
  actions: [
    { key: 'sched', label: 'Schedule', icon: 'calendar-days', on: onClick(assetSched, ROW) },
    { key: 'edit', label: 'Edit', icon: 'pencil', on: onClick(dialog.open, ROW) },
    { key: 'impair', label: 'Impair', icon: 'arrow-down', on: onClick(impairModal, ROW), when: isUsed },
    { key: 'move', label: 'Move', icon: 'truck', on: onClick(moveModal, ROW), when: isUsed },
    { key: 'sell', label: 'Sell / write off', icon: 'banknote', on: onClick(disposeModal, ROW), when: isUsed },
    { key: 'del', label: 'Delete', icon: 'trash-2', on: onClick(dialog.del, ROW) },
  ],
  buttons: ['sched', 'edit', 'sell'],
  foot: 'Depreciation posts by itself at each month end (Depreciation → Accumulated depreciation).',
  add: () => ({ label: '+ Add fixed asset', on: onClick(dialog.open) }),
  empty: 'No fixed assets yet – add furniture, computers, vehicles or machines you own.',
})

/**
 * Meant to run once: the editor and the payers would merely be set again, but the calendar source
 * and the tab are appended and would appear twice.
 */
export function install() {
  // Whoever meets an asset in the books reads what became of it.
  recordEditors.set('assets', { open: assetSched, del: dialog.del, fields: [] })
  // `find` names a payer directly from its id, without searching `list`.
  otherChoices.payer = {
    field: 'payFrom',
    list: payers,
    find: payer,
    note: () => '',
    isOurs: () => true,
  }
  calendarSources.push({
    kind: 'Warranty',
    color: '#0f766e',
    of: 'books',
    feature: 'assets',
    // Dates are compared as text, which works because they are written year first. Both ends of
    // the range count. An asset without a warranty has an empty text, which sorts before any real
    // date and so drops out.
    events: (from, to) =>
      CO()
        .assets.filter(({ warranty, disposed }) => !disposed && warranty >= from && warranty <= to)
        .map(({ warranty: date, name }) => ({
          date,
          title: 'Warranty ends',
          about: name,
          on: onClick(goToBooks, 'assets'),
        })),
  })
  BOOK_TABS.push({
    key: 'assets',
    title: 'Fixed assets',
    feature: 'assets',
    draw: assets.draw,
    fill: true,
    add: assets.add,
  })
}
