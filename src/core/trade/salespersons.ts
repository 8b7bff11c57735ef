/*
 * Registers salespersons as a collection when the module loads, so importing it is enough to make
 * them known.
 */
import { collection } from '../kinds/collections'

export interface Salesperson {
  id: string
  name: string
  phone: string
  email: string
  /** Percent of sales. */
  commission: number
}

collection('salespersons', {
  loose: true,
  one: 'Salesperson',
  many: 'Salespersons',
  modules: 'sp sales',
  refs: ['spId'],
  tell: ['phone'],
})
