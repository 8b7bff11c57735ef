import { expect, test, vi } from 'vitest'
import { type Company, newCompany } from '../company'
import { derived, derivedFrom } from './derived'
import { byId, choose, put, whole } from './records'

const pen = { id: 'pen', name: 'Pen', price: 2 }
const cap = { id: 'cap', name: 'Cap', price: 5 }

test('a value is made again only when a list has changed that it was made from, by itself or through another', () => {
  const company = newCompany({ items: [pen, cap] })
  const sum = vi.fn(({ items }: Company) => items.reduce((sum, { price }) => sum + Number(price), 0))
  const priced = derived(sum)
  const text = vi.fn((of: Company, before = '') => `${before}${of.settings.taxRate && priced(of)} `)
  const told = derived(text)
  // Known already when it is asked for in another's place.
  expect([priced(company), told(company)]).toEqual([7, '7 '])
  put(company, 'customers', { id: 'amal', name: 'Amal' })
  choose(company, { numbering: { ...company.settings.numbering }, docOpt: {}, footer: 'Thank you' })
  expect([told(company), sum.mock.calls.length, text.mock.calls.length]).toEqual(['7 ', 1, 1])
  put(company, 'items', { ...pen, price: 3 })
  expect(told(company)).toBe('7 8 ')
  choose(company, { taxRate: 0 })
  expect([told(company), sum.mock.calls.length]).toEqual(['0 ', 2])
  expect(priced({ ...company, items: [pen] })).toBe(2)
})

test('what follows from records is made again with them, also for another value and after a failure', () => {
  const company = newCompany({ items: [pen, cap] })
  const make = vi.fn((company: Company, id: string) => {
    const item = byId(company.items, id)
    if (!item) throw new Error('It is gone')
    return `${item.name} ${company.settings.currency}`
  })
  const label = derivedFrom(({ items }, id) => [byId(items, id)], make)
  const labels = derived(company => ['pen', 'cap'].map(id => label(company, id)).join())
  expect(labels(company)).toBe('Pen AED,Cap AED')
  put(company, 'items', { ...pen, name: 'Pencil' })
  expect([labels(company), make.mock.calls.length]).toEqual(['Pencil AED,Cap AED', 3])
  choose(company, { currency: 'KWD' })
  expect(labels(company)).toBe('Pencil KWD,Cap KWD')
  const lose = () =>
    whole(company, () => {
      put(company, 'items', { ...pen, name: 'Lost' })
      label(company, 'gone')
    })
  expect(lose).toThrow('gone')
  expect(labels(company)).toBe('Pencil KWD,Cap KWD')
})
