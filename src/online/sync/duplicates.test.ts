/*
 * Checks how documents of one type with the same number are paired, and how renumbering dissolves
 * the pairs one by one.
 */
import { expect, test } from 'vitest'
import { newCompany } from '../../core/company'
import { openStore, ST, storeWith } from '../../core/store'
import { makeDocument } from '../../documents/making'
import { dupNumbers, renumber } from './duplicates'

test('documents with a number of another one are listed, and get the next of their series', () => {
  const blank = makeDocument(newCompany({}), 'TI')
  const numbers = { a: 'TI-1', b: 'TI-1', c: 'TI-1', d: '', e: '', f: 'TI-2' }
  const docs = [
    ...Object.entries(numbers).map(([id, number]) => ({ ...blank, id, number })),
    { ...blank, id: 'g', type: 'QT', number: 'TI-1' },
  ]
  openStore(storeWith(newCompany({ docs })))
  const company = Object.values(ST.cos)[0] ?? newCompany({})
  const twice = () => dupNumbers().map(({ a, b }) => a.id + b.id)
  // Three documents share TI-1, which gives two pairs, both with the first one, `a`. The empty
  // numbers of `d` and `e` make no pair, and `g` has another type.
  expect(twice()).toEqual(['ab', 'ac'])
  const number = renumber(company, 'b')
  expect(twice()).toEqual(['ac'])
  expect(renumber(company, 'c')).not.toBe(number)
  expect(twice()).toEqual([])
})
