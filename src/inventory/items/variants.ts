import { Refusal } from '../../core/access/access'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { addRecords } from '../../core/kinds/newrecords'
import { allBy, byId, put, whole } from '../../core/records/records'
import { type Item, kitOf } from '../../core/stock/items'
import { gid } from '../../core/values/values'
import { finishItem } from './items'

/** What belongs to one item alone. No variant takes it over; modules add fields of their own. */
export const OWN_FIELDS: (keyof Item)[] = [
  ...(['code', 'sku', 'barcode', 'kit', 'hasVariants', 'oldCosts', 'openBatch', 'openExp'] as const),
]

/** A size, a colour: what it is called, and the values as they were typed. */
export interface Attribute {
  name: string
  values: string
}

/** Whether others can be made of it: a kit and a variant stay what they are. */
export const mayVary = (item: Item) => !item.variantOf && !kitOf(item)

const valuesOf = ({ values }: Attribute) =>
  values
    .split(/[,،]/)
    .map(value => value.trim())
    .filter(Boolean)

/** Makes an item of its own of each combination that isn't there yet. Answers them, or what the user is told when they have to wait. */
export function varMake(company: Company, itemId: string, one: Attribute, other: Attribute): Item[] | string {
  const parent = byId(company.items, itemId)
  if (!parent || !mayVary(parent)) throw new Refusal('This item can’t have variants')
  const [values, others] = [valuesOf(one), valuesOf(other)]
  if (!values.length) throw new Refusal('Give at least one value', { field: 'values' })
  const [name, otherName] = [one.name.trim() || 'Option', other.name.trim() || 'Option 2']
  if (others.length && name === otherName) throw new Refusal('Give the attributes two names')

  const common = Object.fromEntries(Object.entries(parent).filter(([key]) => !OWN_FIELDS.includes(key as keyof Item)))
  const made = new Map<string, Item>()
  for (const combination of values.flatMap(value => (others.length ? others.map(next => [value, next]) : [[value]]))) {
    const called = `${parent.name} – ${combination.join(' / ')}`
    if (made.has(called) || allBy(company.items, 'name', called).length) continue
    const [value = '', next] = combination
    const item: Item = {
      ...structuredClone(common),
      id: `it${gid()}`,
      name: called,
      code: [parent.code || 'V', ...combination.map(short)].join('-'),
      sku: '',
      openQty: 0,
      variantOf: parent.id,
      attrs: { [name]: value, ...(next && { [otherName]: next }) },
    }
    // The barcode of a carton tells what is in it.
    if (item.uoms) item.uoms = item.uoms.map(({ sku, ...unit }) => unit)
    finishItem(company, item)
    made.set(called, item)
  }
  return whole(company, () => {
    const held = made.size ? addRecords(company, { items: [...made.values()] }) : undefined
    if (!parent.hasVariants) put(company, 'items', { ...parent, hasVariants: true })
    audit(company, 'Variants made', `${parent.name} · ${made.size}`)
    return held ?? [...made.values()]
  })
}

const short = (value: string) => value.replace(/\s/g, '').slice(0, 4).toUpperCase()
