/*
 * Checks that look-ups by id, by field and by worked-out key answer as a plain search through the
 * list would, while records are stored, replaced and removed. Several tests look things up before
 * a change as well: an index exists only once somebody has looked, and only then can a change
 * carry it on wrongly.
 */
import { expect, test } from 'vitest'
import { type Company, newCompany } from '../company'
import { chance } from '../sample/chance'
import type { Doc, DocLine } from '../trade/documents'
import { allBy, byId, grouped, parted, put, remove, whole } from './records'

/**
 * Made once for all tests, since an index is kept under its key function: one made anew for each
 * call would never find its index again.
 */
const withItem = grouped(({ lines }: Doc) => lines.map(({ itemId }) => itemId))
const linesWith = parted(
  ({ id, lines }: Doc) => lines.map(({ itemId, qty }) => ({ itemId, text: `${id}${qty}` })),
  ({ itemId }) => itemId,
)
const doc = (id: string, partyId: string, ...items: string[]): Doc => ({
  id,
  partyId,
  type: 'TI',
  number: id,
  date: '2026-01-01',
  lines: items.map(itemId => ({ itemId, qty: 1 })),
})
const ids = (found: readonly Doc[]) => found.map(({ id }) => id).join('')

test('look-ups follow every change and keep the order of the list', () => {
  const company = newCompany({ docs: [doc('a', 'sur', 'tea', 'tea'), doc('b', 'ibri'), doc('c', 'sur')] })
  const found = () => [
    ids(company.docs),
    ids(allBy(company.docs, 'partyId', 'sur')),
    ids(withItem(company.docs, 'tea')),
    linesWith(company.docs, 'tea')
      .map(({ text }) => text)
      .join(''),
  ]
  // a has tea on two lines. Its place is noted once for that key, so `withItem` answers it once,
  // but `linesWith` gives both lines.
  expect(found()).toEqual(['abc', 'ac', 'a', 'a1a1'])
  // The second d finds the place that the first has just taken, so one d remains, with ibri and
  // tea.
  put(company, 'docs', [doc('b', 'sur', 'tea'), doc('d', 'sur'), doc('d', 'ibri', 'tea')])
  expect(found()).toEqual(['abcd', 'abc', 'abd', 'a1a1b1d1'])
  const tea = linesWith(company.docs, 'tea')
  // This touches only the key "salt", so the lines kept for tea must stay the very same array.
  put(company, 'docs', doc('c', 'ibri', 'salt'))
  expect(linesWith(company.docs, 'tea')).toBe(tea)
  // b keeps place 1 in the indexes though it now stands first: one removed place lies before it,
  // and 1 - 1 = 0.
  remove(company, 'docs', 'a')
  expect(found()).toEqual(['bcd', 'b', 'bd', 'b1d1'])
})

test('look-ups find the same as a search through the list, however many records came and went', () => {
  const company = newCompany({ docs: Array.from({ length: 900 }, (_, i) => doc(`d${i}`, `p${i % 7}`, `i${i % 5}`)) })
  const draw = chance()
  for (let i = 0; i < 300; i++) {
    const some = Array.from({ length: draw(0, 5) }, () => `d${draw(0, 1200)}`)
    // Two rounds of three remove, the third stores. Ids from d900 on aren't there at first:
    // removing such a one does nothing, storing it adds a record at the end.
    if (i % 3) remove(company, 'docs', some)
    else
      put(
        company,
        'docs',
        some.map(id => doc(id, `p${draw(0, 7)}`, `i${draw(0, 5)}`, `i${draw(0, 5)}`)),
      )
    const { docs } = company
    const [id, party, item] = [`d${draw(0, 1200)}`, `p${draw(0, 7)}`, `i${draw(0, 5)}`]
    expect(byId(docs, id)).toBe(docs.find(doc => doc.id === id))
    // Some indexes begin only when many are gone.
    if (i > 200) expect(allBy(docs, 'number', id)).toEqual(docs.filter(({ number }) => number === id))
    expect(allBy(docs, 'partyId', party)).toEqual(docs.filter(({ partyId }) => partyId === party))
    const lines = docs.flatMap(({ id, lines }) => lines.filter(({ itemId }) => itemId === item).map(() => `${id}1`))
    expect(linesWith(docs, item).map(({ text }) => text)).toEqual(lines)
  }
})

test('a list of any length is stored and removed at once', () => {
  const company = newCompany({})
  const docs = Array.from({ length: 200_000 }, (_, i) => doc(`d${i}`, 'sur'))
  // Beyond 500 records, `placed` carries on only the index by id, and `remove` none at all: they
  // are made anew when somebody looks.
  put(company, 'docs', docs)
  expect([company.docs.length, byId(company.docs, 'd199999')]).toEqual([200_000, docs.at(-1)])
  remove(
    company,
    'docs',
    docs.slice(1).map(({ id }) => id),
  )
  expect(ids(company.docs)).toBe('d0')
})

test('look-ups tell texts from numbers, find the first of two records with one id, and nothing for no id', () => {
  const stored = [
    doc('a', 'sur'),
    doc('a', 'ibri'),
    { ...doc('', 'sur'), discount: '5' },
    { ...doc('c', ''), discount: 5 },
  ]
  const { docs } = newCompany({ docs: stored })
  expect(byId(docs, 'a')?.partyId).toBe('sur')
  expect([byId(docs, undefined), byId(docs, 'z'), allBy(docs, 'partyId', 'z')]).toEqual([undefined, undefined, []])
  expect(ids(allBy(docs, 'discount', 5))).toBe('c')
})

test('a change that fails halfway leaves nothing behind', () => {
  const company = newCompany({ docs: [doc('a', 'sur', 'tea')] })
  const found = () => [ids(company.docs), ids(withItem(company.docs, 'tea')), byId(company.docs, 'b')]
  const before = found()
  const changeInPlace = () =>
    whole(company, () => {
      put(company, 'docs', [doc('a', 'ibri'), doc('b', 'sur', 'tea')])
      // Stored lines are frozen, so this throws after `put` has gone through, and `whole` has to
      // bring back the list from before.
      byId(company.docs, 'b')?.lines.push({ qty: 1 })
    })
  expect(changeInPlace).toThrow(TypeError)
  expect(found()).toEqual(before)

  // The second couldn't be written to a file, and nothing after it.
  for (const unfit of [{ lines: undefined as unknown as DocLine[] }, { ref: 1n as unknown as string }]) {
    // `withItem` can't work out keys without lines. That stops `placed` when c is already in its
    // indexes, so these must not be found under the old list any more.
    expect(() => put(company, 'docs', [doc('c', 'sur', 'tea'), { ...doc('b', 'sur'), ...unfit }])).toThrow(TypeError)
    expect(found()).toEqual(before)
  }
})

test('a snapshot keeps what it held', () => {
  const company = newCompany({ docs: [doc('a', 'sur')] })
  // The copy shares the array with the company. `put` leaves that array as it is but hands its
  // indexes on to the new list, so a look-up in the old one has to build its own.
  const before: Company = { ...company }
  put(company, 'docs', [doc('a', 'ibri'), doc('b', 'sur')])
  expect([ids(allBy(before.docs, 'partyId', 'sur')), ids(allBy(company.docs, 'partyId', 'sur'))]).toEqual(['a', 'b'])
})
