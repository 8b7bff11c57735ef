/*
 * Checks in which order `matches` puts items whose name or sku fits a typed text.
 */
import { expect, test } from 'vitest'
import { newCompany } from '../../company'
import { openStore, storeWith } from '../../store'
import { matches } from './choose'

const items = [
  ['Safety helmet', '6291000002'],
  ['Bicycle lamp 2', '777'],
  ['Safety helmet 2', '6291000548'],
  ['Helmet lamp', '888'],
  ['Lamp', 'HEL-1'],
  ['Michelin tyre', '999'],
]

// `hel` ranks a name's start first, then a later word's, then the sku HEL-1, and last Michelin,
// where it is inside a word.
test.each([
  ['helmet 2', 'Safety helmet 2, Safety helmet'],
  ['hel', 'Helmet lamp, Safety helmet, Safety helmet 2, Lamp, Michelin tyre'],
  ['lamp', 'Lamp, Bicycle lamp 2, Helmet lamp'],
  ['2', 'Bicycle lamp 2, Safety helmet 2, Safety helmet'],
  ['lamp hel', 'Helmet lamp, Lamp'],
])('what is called so comes first: %s', (text, names) => {
  // The name doubles as the id, so ids compare with the expected names.
  openStore(storeWith(newCompany({ items: items.map(([name = '', sku]) => ({ id: name, name, sku })) })))
  expect(matches(['items'], text).map(({ record }) => record.id)).toEqual(names.split(', '))
})
