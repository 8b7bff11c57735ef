import type { Company } from '../company'
import { collection, stays } from '../kinds/collections'
import { byId } from '../records/records'
import { given } from '../values/given'
import { num } from '../values/values'

/** What names no godown counts in this one. */
export const FIRST_WAREHOUSE = 'wh1'

export interface Warehouse {
  id: string
  name: string
  address: string
  /** Its goods wait for an inspection, or are damaged: they are ours, but nobody sells them. */
  hold?: true
  /** The customer at whose place it is. The goods stay ours until he sells them. */
  consign?: string
}

export const whKind = ({ hold, consign }: Warehouse) => (hold ? 'hold' : consign ? 'consign' : 'normal')

collection('warehouses', {
  one: 'Godown',
  many: 'Godowns',
  modules: 'stock',
  refs: ['wh', 'whId', 'openWh'],
  first: [{ id: FIRST_WAREHOUSE, name: given('Main warehouse'), address: '' }],
})
stays('warehouses', ({ items }, { id }) => {
  if (id === FIRST_WAREHOUSE) return 'The first godown has to stay'
  if (items.some(({ openWh, openQty }) => openWh === id && num(openQty)))
    return 'Opening stock of items is in this godown. Change those first.'
})

export const whName = ({ warehouses }: Company, id?: string) => (id ? byId(warehouses, id)?.name || id : '—')
