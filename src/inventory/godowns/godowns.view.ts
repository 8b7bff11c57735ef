/*
 * Offers what other stock screens need to know about godowns, and the dialog that renames and adds
 * them. The choices, the shown godown and the lists of batches are read from the company on the
 * screen at each call, while the short names and the held units go through `derived`. In the
 * dialog, `setWh` and `addWh` both store through `storeGodown`, which keeps names unique. A new
 * name waits in `S.newGodown` until it is added.
 */
import { can, Refusal } from '../../core/access/access'
import type { Company } from '../../core/company'
import { storeRecord } from '../../core/kinds/storing'
import { qfmt } from '../../core/money/money'
import { derived } from '../../core/records/derived'
import { byId } from '../../core/records/records'
import type { Item } from '../../core/stock/items'
import { batchList, stockQty } from '../../core/stock/stock'
import { type Warehouse, whName } from '../../core/stock/warehouses'
import { action, onChange, onClick, onEnter, onInput, ROW, VALUE } from '../../core/ui/actions'
import { cancelButton, openModal } from '../../core/ui/dialogs'
import { stateOf } from '../../core/ui/list/state'
import { CO, F, fdate, S } from '../../core/ui/state'
import { type Html, html, typed } from '../../core/values/html'
import { gid } from '../../core/values/values'

declare module '../../core/ui/state' {
  interface ScreenState {
    /** The name of a godown that is being added. */
    newGodown?: string
  }
}

/** To choose from. */
export const godowns = () => CO().warehouses.map(({ id }) => [id, typed(whName(CO(), id))] as const)

/** The godown whose stock is on the screen; none for all of them. */
export const shownGodown = () => (F('wh') && byId(CO().warehouses, stateOf('stock').chosen.wh)?.id) || undefined

/** Godowns by the first word of their name, unless another one begins with it too. */
const shortNames = derived((company: Company): readonly (readonly [id: string, name: string])[] => {
  const names = company.warehouses.map(({ id }) => whName(company, id))
  // A name without a space is its own first word.
  const words = names.map(name => name.split(' ')[0] ?? '')
  return company.warehouses.map(({ id }, at) => {
    const word = words[at] ?? ''
    // The word occurs once if its first and last places are the same. Of “Main store”, “Main yard”
    // and “Shop east”, the last becomes “Shop”, while the other two keep their full names because
    // “Main” would fit both.
    return [id, words.indexOf(word) === words.lastIndexOf(word) ? word : (names[at] ?? '')]
  })
})

/** What is there of an item in each godown, unless only one is meant, and of each batch. `say` puts our words for a day. */
export function whereabouts({ id: itemId, batchTrack }: Item, wh?: string, say = (until: string) => until): string {
  const company = CO()
  // Stays empty when one godown is meant, as its name would say nothing new. The batches below are
  // narrowed to that godown instead.
  const places = F('wh') && !wh ? shortNames(company) : []
  const batches = F('batch') && batchTrack ? batchList(company, itemId, wh) : []
  return [
    ...places.flatMap(([id, name]) => {
      // Godowns with exactly 0 are left out. One with a stock below zero is listed, so that it can
      // be noticed.
      const qty = stockQty(company, itemId, undefined, id)
      return qty ? [`${name} ${qfmt(company, qty)}`] : []
    }),
    ...batches.map(
      ({ batch, qty, exp }) => `${batch}: ${qfmt(company, qty)}${exp && ` ${say(`until ${fdate(exp)}`)}`}`,
    ),
  ].join(' · ')
}

/** The batches of an item in a godown, to choose from. */
export const offeredBatches = (itemId = '', wh?: string) =>
  batchList(CO(), itemId, wh).map(
    ({ batch, exp, qty }) => [batch, [qfmt(CO(), qty), fdate(exp)].filter(Boolean).join(' · ')] as const,
  )

/**
 * Used for new godowns as well as for changed ones. The godown's own id is left out of the
 * comparison, or storing a new address would fail on its own name. Names are compared letter by
 * letter, so “Shop” and “shop” count as two.
 */
function storeGodown(godown: Warehouse, changes: Partial<Warehouse>) {
  storeRecord(CO(), 'warehouses', godown, changes, ({ id, name }) => {
    // Nobody could tell them apart.
    if (CO().warehouses.some(other => other.name === name && other.id !== id))
      throw new Refusal(`There is a godown “${name}” already`)
  })
}

const setWh = action('setWh', { edit: 'stock' }, (id: string, field: 'name' | 'address', typed: string) => {
  const godown = byId(CO().warehouses, id)
  // Only the edited field is handed over. A godown that has gone in the meantime is passed over
  // silently.
  if (godown) storeGodown(godown, { [field]: typed })
})

const typeWh = action('typeWh', {}, (name: string) => {
  S.newGodown = name
})

const addWh = action('addWh', { edit: 'stock' }, () => {
  const name = S.newGodown?.trim()
  // A refusal rather than silence, so that whoever pressed the button or Enter learns why nothing
  // was added.
  if (!name) throw new Refusal('Type the name of the new godown first')
  // The whole record is given with no changes, as there is nothing stored yet to change. The
  // address has to be a text, because `drawGodown` calls `replace` on it.
  storeGodown({ id: `wh${gid()}`, name, address: '' }, {})
  // Reached only when the godown was stored. After a refusal, such as for a name already taken,
  // the text stays in the box to be corrected.
  S.newGodown = ''
})

/** The units that each godown holds. */
export const held = derived(
  (company: Company): ReadonlyMap<string, number> =>
    new Map(
      company.warehouses.map(({ id }) => [
        id,
        company.items.reduce((sum, item) => (item.track ? sum + stockQty(company, item.id, undefined, id) : sum), 0),
      ]),
    ),
)

/**
 * The address is drawn in a box of one line, which can't hold line breaks, so each break is shown
 * as a comma and a space. The units come from `held`, which covers all godowns in one map.
 */
const drawGodown = ({ id, name, address }: Warehouse): Html => html`
  <div class="form" id="wh-${id}" data-rid="${id}">
    <label>Name · ${qfmt(CO(), held(CO()).get(id))} units
      <input id="wh-${id}-name" value="${name}" dir="auto" ${onChange(setWh, ROW, 'name', VALUE)}>
    </label>
    <label class="wide">Address
      <input id="wh-${id}-address" placeholder="Address" value="${address.replace(/\n/g, ', ')}" dir="auto" ${onChange(setWh, ROW, 'address', VALUE)}>
    </label>
  </div>`

/**
 * Enter and the button run the same action. The box is filled from `S.newGodown`, so emptying that
 * after adding also empties the box.
 */
const drawNew = () => html`
  <div class="row">
    <input id="newGodown" placeholder="New godown name" aria-label="New godown name" value="${S.newGodown}" dir="auto"
      ${onInput(typeWh, VALUE)} ${onEnter(addWh)}>
    <button class="btn" ${onClick(addWh)}>+ Add</button>
  </div>`

/**
 * Seeing stock is enough to open this. Without the right to edit, the boxes are disabled and the
 * row for a new godown is missing.
 */
export const whModal = action('whModal', { view: 'stock' }, () => {
  // A name typed but not added last time doesn't come back.
  S.newGodown = ''
  openModal(
    'Godowns / warehouses',
    () => html`
      <div class="stack">
        <fieldset ${!can('stock', 'edit') && 'disabled'}>${CO().warehouses.map(drawGodown)}</fieldset>
        ${can('stock', 'edit') && drawNew()}
      </div>`,
    { footer: () => cancelButton('Done') },
  )
})
