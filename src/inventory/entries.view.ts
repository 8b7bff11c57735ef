/*
 * Draws the dialogs that change stock by hand: adjusting an item, moving goods between godowns and
 * assembling kits, and lets saved changes be corrected or deleted. Each dialog goes the same way:
 * an exported action picks defaults and starts its form, the modal draws its body from that form's
 * draft, and the save action reads the form and hands the result to `./entries`. The forms belong
 * to the module and hold one draft each, so a form has to be started before its modal opens.
 * Corrections go through the shared entry editor instead, and work only after `install` has
 * registered the fields there.
 */
import { Refusal, refusal } from '../core/access/access'
import { saidWithin, shortFor } from '../core/language/language'
import { curDec, moneyRound, qfmt } from '../core/money/money'
import { byId } from '../core/records/records'
import { avgCost } from '../core/stock/costing'
import type { Item } from '../core/stock/items'
import { type StockAdjustment, stockQty } from '../core/stock/stock'
import { FIRST_WAREHOUSE, whName } from '../core/stock/warehouses'
import { action, onClick } from '../core/ui/actions'
import { askForGood, closeModal, mainButton, openModal, toast } from '../core/ui/dialogs'
import { type Field, form } from '../core/ui/forms/form'
import { choicesOf, named } from '../core/ui/forms/options'
import { CO, F, fdate, money } from '../core/ui/state'
import { today } from '../core/values/dates'
import { type Html, html, typed } from '../core/values/html'
import { type Figure, num } from '../core/values/values'
import { entryEditor } from '../finance/entries.view'
import {
  type Assembly,
  adjustStock,
  assemble,
  assembled,
  type Correction,
  changeEntry,
  deleteEntry,
  demandFree,
  expected,
  isGrouped,
  isMoved,
  needed,
  REASONS,
  type StockTransfer,
  transferStock,
} from './entries'
import { godowns, offeredBatches, shownGodown, whereabouts } from './godowns/godowns.view'

/**
 * Falls back step by step, so that there is an id even for a company whose list of godowns is
 * empty: the one on the stock screen, the first in the list, then the constant.
 */
const likelyGodown = () => shownGodown() ?? CO().warehouses[0]?.id ?? FIRST_WAREHOUSE

/**
 * Only a quantity above zero gets a sign here. Zero stays bare, and the minus of a negative one
 * has to come from `qfmt`.
 */
export const signed = (qty: number) => `${qty > 0 ? '+' : ''}${qfmt(CO(), qty)}`

/** What an item has, with its unit. */
const inUnits = (itemId: string, qty: number) => `${qfmt(CO(), qty)} ${byId(CO().items, itemId)?.unit ?? ''}`

/** The search box for an item whose stock changes. */
const TRACKED = {
  key: 'itemId',
  label: 'Item',
  of: ['items'],
  only: ({ track }) => track === true,
  width: 'wide',
  next: 'qty',
} satisfies Field<{ itemId: string; qty: Figure }>

/** Whole cents would change what cheap goods are worth. */
function costNow(itemId: string): number {
  const cost = avgCost(CO(), itemId)
  // With a currency of two decimals, a cost of 0.0375 is rounded to four and stays 0.0375, where
  // two would make it 0.04. From 1 upwards the usual decimals do: 12.346 becomes 12.35.
  return moneyRound(cost, curDec(CO()) + (cost < 1 ? 2 : 0))
}

/** The reason that is usual for a change. */
const USUAL = { in: 'Stock received (no bill)', out: 'Damaged / expired', count: 'Count correction' } as const

/**
 * `qty` means two things, depending on `way`: the amount that comes or goes for `in` and `out`,
 * but the amount that is there afterwards for `count`. `adjModal` refers to the quantity field as
 * `adj-qty`, so that name and the `adj` given here change together.
 */
const adjustForm = form<Correction>('adj', [
  {
    ...TRACKED,
    // `before` is the item chosen until now. If the cost is still what `costNow` gives for it, it
    // counts as untouched and follows the new item: a prefilled 4 becomes 7, while a typed 4.5
    // stays. Both sides must be rounded alike for this, which is why the comparison goes through
    // `costNow` too.
    changed(draft, before) {
      // Unless somebody typed another cost.
      if (num(draft.cost) === costNow(String(before))) draft.cost = costNow(draft.itemId)
    },
  },
  {
    key: 'way',
    label: 'Change',
    options: () => [
      ['in', 'Add (+) stock in'],
      ['out', 'Remove (−) stock out'],
      ['count', 'Set to counted quantity'],
    ],
    changed(draft, before) {
      // The reason follows only while it is still the usual one of the former way. From `in` to
      // `out`, “Stock received (no bill)” turns into “Damaged / expired”; a reason that somebody
      // picked is kept.
      if (draft.reason === USUAL[before as Correction['way']]) draft.reason = USUAL[draft.way]
    },
  },
  { key: 'qty', label: 'Quantity', kind: 'number' },
  { key: 'date', label: 'Date', kind: 'date' },
  { key: 'reason', label: 'Reason', options: () => named(REASONS) },
  {
    key: 'cost',
    label: 'Unit cost (for stock in)',
    kind: 'money',
    access: { right: 'cost' },
    // A count can raise the stock too, so the cost is hidden only when goods are taken out.
    when: ({ way }) => way !== 'out',
  },
  { key: 'wh', label: 'Godown', options: godowns, when: () => F('wh') },
  { key: 'batch', label: 'Batch (if any)', when: () => F('batch') },
  { key: 'exp', label: 'Expiry', kind: 'date', when: () => F('batch') },
])

const saveAdj = action('saveAdj', { edit: 'stock' }, () => {
  // Storing comes before closing: if `adjustStock` throws, the modal stays open with what was
  // typed. What it returns, if anything, takes the place of the usual message.
  const held = adjustStock(CO(), adjustForm.read())
  closeModal(true)
  toast(held ?? 'Stock updated', 'ok')
})

function drawAdjustment(): Html {
  // Read anew at each drawing, so that the stock line below the form follows the item and the
  // quantity as they are edited.
  const draft = adjustForm.draft()
  const item = byId(CO().items, draft.itemId)
  return html`${adjustForm.draw()}${item && drawStock(item, draft)}`
}

/** What is there, and what a count would change. */
function drawStock(item: Item, draft: Correction): Html {
  const places = whereabouts(item, undefined, saidWithin)
  const there = expected(CO(), draft)
  // A count of 12 where 15 are expected gives a change of −3, and 18 gives +3. It is worked out
  // for every way but shown only for a count, as elsewhere `qty` is itself the change.
  const change = signed(num(draft.qty) - there)
  return html`
    <p class="muted">Now in stock: <b>${typed(inUnits(item.id, stockQty(CO(), item.id)))}</b> ${places && typed(`(${places})`)}</p>
    ${
      draft.way === 'count' &&
      html`<p class="muted">This count replaces <b>${typed(inUnits(item.id, there))}</b>: change <b>${change}</b></p>`
    }`
}

/** `way` is -1 to take stock out. */
export const adjModal = action('adjModal', { edit: 'stock' }, (itemId = '', way = 1) => {
  // Called without an item, the dialog starts with the first one that is tracked. If there is none
  // either, it can't open.
  const item = byId(CO().items, itemId) ?? CO().items.find(({ track }) => track)
  if (!item) throw new Refusal('Tick “Track stock” on an item first')
  adjustForm.start({
    itemId: item.id,
    way: way < 0 ? 'out' : 'in',
    qty: 1,
    date: today(),
    reason: USUAL[way < 0 ? 'out' : 'in'],
    cost: costNow(item.id),
    wh: likelyGodown(),
    batch: '',
    exp: '',
  })
  // An item named by the caller is settled already, so typing starts at the quantity.
  openModal('Adjust stock', drawAdjustment, {
    start: itemId && 'adj-qty',
    footer: mainButton('Save', onClick(saveAdj)),
  })
})

const transferForm = form<StockTransfer>('wt', [
  TRACKED,
  { key: 'qty', label: 'Quantity', kind: 'number' },
  { key: 'from', label: 'From', options: godowns },
  { key: 'to', label: () => shortFor('To', 'Into'), options: godowns },
  { key: 'date', label: 'Date', kind: 'date' },
  {
    key: 'batch',
    label: 'Batch (if any)',
    // Depends on the draft's item and on the godown the goods leave, since a batch can only be
    // taken from where it lies.
    suggested: ({ itemId, from }) => offeredBatches(itemId, from),
    when: () => F('batch'),
  },
  { key: 'note', label: 'Note', width: 'wide' },
])

const saveWhTrf = action('saveWhTrf', { edit: 'stock' }, () => {
  transferStock(CO(), transferForm.read())
  closeModal(true)
  toast('Transferred', 'ok')
})

/**
 * An argument that is `undefined` counts as left out. Callers such as `whRelease` and `consSend`
 * rely on this when there is no godown for normal sale to pass on.
 */
export const whTrfModal = action('whTrfModal', { edit: 'stock' }, (from = likelyGodown(), to = '') => {
  const tracked = CO().items.filter(({ track }) => track)
  // Prefers an item that can be moved at all, one with stock in `from`. With nothing there, the
  // first tracked item lets the dialog open all the same, and another godown can be chosen in it.
  const item = tracked.find(({ id }) => stockQty(CO(), id, undefined, from) > 0) ?? tracked[0]
  if (!item) throw new Refusal('Tick “Track stock” on an item first')
  // Without a given target, the first godown other than `from` is proposed. Where there is just
  // one, both ends start as the same.
  transferForm.start({
    itemId: item.id,
    qty: 1,
    from,
    to: to || (CO().warehouses.find(({ id }) => id !== from)?.id ?? from),
    date: today(),
    batch: '',
    note: '',
  })
  const body = () => {
    // This `from` hides the parameter on purpose of the draft: another godown may have been chosen
    // since the dialog opened, and the stock shown must be that one's.
    const { itemId, from, qty } = transferForm.draft()
    const there = stockQty(CO(), itemId, undefined, from)
    // Moving 10 where 4 are left turns the figure red, but doesn't block the button. Whether the
    // transfer goes through is up to `transferStock`.
    return html`${transferForm.draw()}<p class="muted">In ${typed(whName(CO(), from))}: <b class="${there < num(qty) && 'bad'}">${typed(inUnits(itemId, there))}</b></p>`
  }
  openModal('Godown transfer', body, {
    footer: mainButton('Transfer', onClick(saveWhTrf)),
  })
})

const assemblyForm = form<Assembly>('kit', [
  {
    key: 'itemId',
    label: 'Kit to make',
    options: () => choicesOf(assembled(CO())),
    width: 'wide',
  },
  { key: 'qty', label: 'How many', kind: 'number' },
  { key: 'wh', label: 'Godown', options: godowns, when: () => F('wh') },
  { key: 'date', label: 'Date', kind: 'date' },
])

const saveBom = action('saveBom', { edit: 'stock' }, () => {
  // Kept in a constant because the message still needs the kit and the count after the modal has
  // closed.
  const assembly = assemblyForm.read()
  assemble(CO(), assembly)
  closeModal(true)
  toast(`${num(assembly.qty)} × ${byId(CO().items, assembly.itemId)?.name} assembled`, 'ok')
})

function drawAssembly(): Html {
  const count = num(assemblyForm.draft().qty)
  const parts = needed(CO(), assemblyForm.draft())
  // The cost of each part is for all the kits together, so the cost of one is the total divided by
  // the count: parts of 12 and 6 for 3 kits make 18 in total and 6 each. A count of 0 shows 0
  // instead of dividing by it.
  const total = parts.reduce((sum, { cost }) => sum + cost, 0)
  // Decides on the heading, the cells and the sum below alike. The heading and the cells must go
  // together, or the columns shift.
  const seesCost = !refusal({ right: 'cost' })
  return html`
    <div class="stack">
    ${assemblyForm.draw()}
    <div class="tbl">
      <table>
        <thead>
          <tr><th>Component</th><th class="n">Needed</th><th class="n">In stock</th>${seesCost && html`<th class="n">Cost</th>`}</tr>
        </thead>
        <tbody>
          ${parts.map(
            ({ item, qty, left, cost }) => html`
              <tr>
                <td dir="auto">${typed(item?.name ?? '?')}</td>
                <td class="n">${qfmt(CO(), qty)}</td>
                <td class="n ${left < qty && 'bad'}">${qfmt(CO(), left)}</td>
                ${seesCost && html`<td class="n">${money(cost)}</td>`}
              </tr>`,
          )}
        </tbody>
      </table>
    </div>
    ${seesCost && html`<p class="muted">Kit cost: <b>${money(count ? total / count : 0)}</b> each · total <b>${money(total)}</b></p>`}
    </div>`
}

export const bomModal = action('bomModal', { edit: 'stock' }, () => {
  const [kit] = assembled(CO())
  if (!kit) throw new Refusal('Add components to an item first (Items → Edit → Kit components)')
  assemblyForm.start({ itemId: kit.id, qty: 1, wh: likelyGodown(), date: today() })
  openModal('Assemble kits', drawAssembly, {
    footer: mainButton('Assemble', onClick(saveBom)),
  })
})

export const delAdj = action('delAdj', { right: 'del', edit: 'stock' }, async (id: string) => {
  // One company for the whole action: the answer comes later, and the deletion has to hit the
  // company that the question was about.
  const company = CO()
  const entry = byId(company.stockAdj, id)
  if (!entry) return
  // Only one id is passed on, so the question must say when a whole group is meant.
  const what = isGrouped(entry) ? `every line of ${entry.ref}` : 'this adjustment'
  const item = byId(company.items, entry.itemId)?.name
  if (await askForGood(`Delete ${what}?`, item, qfmt(company, entry.qty), fdate(entry.date))) deleteEntry(company, id)
})

/**
 * The opposite of `isGrouped`, so that of the two fields for `reason` exactly one is shown: as the
 * reason of a single entry or as the note of a group.
 */
const isAlone = (entry: StockAdjustment) => !isGrouped(entry)

/** What can be corrected of a saved entry. Of what belongs together, only what is the same for all of it. */
const entryFields: Field<StockAdjustment>[] = [
  { key: 'date', label: 'Date', kind: 'date' },
  {
    key: 'qty',
    label: 'Quantity moved',
    kind: 'number',
    when: isMoved,
  },
  { key: 'qty', label: 'Quantity (+ add, − remove)', kind: 'number', when: isAlone },
  { key: 'reason', label: 'Reason', when: isAlone },
  { key: 'reason', label: 'Note', when: isGrouped },
  { key: 'cost', label: 'Unit cost (for additions)', kind: 'money', when: isAlone, access: { right: 'cost' } },
  { key: 'wh', label: 'Godown', options: godowns, when: entry => F('wh') && isAlone(entry) },
  { key: 'batch', label: 'Batch', when: entry => F('batch') && isAlone(entry) },
  { key: 'exp', label: 'Expiry', kind: 'date', when: entry => F('batch') && isAlone(entry) },
]

export function install() {
  const nameOf = ({ itemId }: StockAdjustment) => byId(CO().items, itemId)?.name ?? 'item'
  entryEditor('stockAdj', {
    module: 'stock',
    title: entry =>
      isGrouped(entry) ? `Edit ${entry.kind} ${entry.ref}` : html`Edit stock adjustment · ${typed(nameOf(entry))}`,
    note: entry =>
      isGrouped(entry) &&
      html`<p class="note"><b>${typed(nameOf(entry))}</b> — this changes every line of ${entry.ref}.</p>`,
    fields: entryFields,
    // The check runs before a draft exists, so an entry that may not be changed is refused before
    // anybody types.
    begin(entry) {
      demandFree(entry)
      // A moved line is edited as a plain amount: −5 is shown as 5. The copy leaves the stored
      // entry alone, and `changeEntry` gets the amount without its direction.
      return isMoved(entry) ? { ...entry, qty: Math.abs(num(entry.qty)) } : entry
    },
    change: changeEntry,
  })
}
