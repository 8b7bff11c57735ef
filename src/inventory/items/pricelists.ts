/*
 * Adds, changes and deletes the price lists in a company's settings. Each of these builds a new
 * array and hands it to one function, which demands the right to prices before storing it.
 * Deleting also clears the list from the customers that have it.
 */
import { demand } from '../../core/access/access'
import type { Company } from '../../core/company'
import { allBy, byId, put, whole } from '../../core/records/records'
import { changeSettings } from '../../core/settings/changesettings'
import type { PriceList } from '../../core/settings/settings'
import { gid } from '../../core/values/values'

function store(company: Company, priceLists: PriceList[]) {
  demand({ right: 'price' })
  changeSettings(company, { priceLists })
}

export function addPriceList(company: Company) {
  const list = { id: `pl${gid()}`, name: 'New price list', pct: 0, items: {} }
  store(company, [...company.settings.priceLists, list])
  return list
}

/**
 * An id that matches no list leaves all lists as they were.
 */
export const changePriceList = (company: Company, id: string, changes: Partial<PriceList>) =>
  store(
    company,
    company.settings.priceLists.map(list => (list.id === id ? { ...list, ...changes } : list)),
  )

/** Gives an item its own price in a list, or none. */
export function fixPrice(company: Company, id: string, itemId: string, price?: number) {
  // Takes the item out first, which serves both cases below. A list that isn't found counts as one
  // without prices.
  const { [itemId]: _, ...others } = byId(company.settings.priceLists, id)?.items ?? {}
  changePriceList(company, id, { items: price === undefined ? others : { ...others, [itemId]: price } })
}

export const customersOf = (company: Company, id: string) => allBy(company.customers, 'priceList', id)

/** Its customers go back to normal prices. */
export const deletePriceList = (company: Company, id: string) =>
  whole(company, () => {
    // Comes first because it demands the right to prices: without it, the customers stay untouched
    // too.
    store(
      company,
      company.settings.priceLists.filter(list => list.id !== id),
    )
    put(
      company,
      'customers',
      customersOf(company, id).map(customer => ({ ...customer, priceList: '' })),
    )
  })
