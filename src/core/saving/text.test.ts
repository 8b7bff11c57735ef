/*
 * Holds the text that is made in pieces against plain JSON: joined, the pieces must equal it, and
 * read back they must give the same values. Pieces are remembered by their first record from one
 * call to the next, so the order of the steps within a test counts: each text builds on the pieces
 * that the one before left.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { newCompany } from '../company'
import { put, remove } from '../records/records'
import { storeWith } from '../store'
import type { Party } from '../trade/parties'
import { cut, parseText, snapshot, storeText } from './text'

// If an expectation in `records` throws, its spy would otherwise stay on `JSON.stringify` for the
// tests behind it.
afterEach(() => vi.restoreAllMocks())

const party = (i: number, letters: number): Party => ({ id: `cu${i}`, name: 'x'.repeat(letters) })
const parties = (count: number, letters: number) => Array.from({ length: count }, (_, i) => party(i, letters))

test('the text in pieces is the text of the store, whatever changed since the last one', () => {
  const company = newCompany({ customers: parties(1000, 900), salespersons: [{ id: 'sp', name: '“Amal”\n' } as never] })
  const store = { later: { kept: [1] }, ...storeWith(company) }
  const steps = [
    () => {},
    () => put(company, 'customers', party(300, 905)),
    () => put(company, 'customers', [party(0, 100_000), party(2000, 5)]),
    () => remove(company, 'customers', ['cu0', 'cu500']),
    () =>
      remove(
        company,
        'customers',
        company.customers.map(({ id }) => id),
      ),
  ]
  // The first step changes nothing and only fills the memory of pieces; the last leaves an empty
  // list, which has to become `[]`.
  for (const step of steps) {
    step()
    expect([...storeText(store)].join('') === JSON.stringify(store)).toBe(true)
  }
})

test('after a change, only the pieces around it are made anew', () => {
  const company = newCompany({ customers: parties(3000, 900) })
  const store = storeWith(company)
  const records = () => {
    const made = vi.spyOn(JSON, 'stringify')
    expect([...storeText(store)]).not.toEqual([])
    const count = made.mock.calls.filter(([value]) => value?.id).length
    made.mockRestore()
    return count
  }
  expect(records()).toBeGreaterThan(3000)
  put(company, 'customers', [party(1500, 950), party(9999, 5)])
  // A piece stands only while its records and the one behind it are the same objects. So the piece
  // around cu1500 is made anew, and the last one, too, as cu9999 now follows it.
  expect(records()).toBeLessThan(1000)
  remove(company, 'customers', 'cu0')
  // No piece is known by cu1, the new first record. The one made from there ends with cu71 as
  // before, since the character codes of that id add up to 320, a multiple of 16: the next piece
  // fits again.
  expect(records()).toBeLessThan(1000)
})

test('what others saved is read whole, and gives the records that stand here, too', () => {
  const name = 'x\n"y", [1]'
  const company = newCompany({ customers: parties(1000, 900), salespersons: [{ id: 'sp', name } as never] })
  const store = { later: { kept: [1] }, ...storeWith(company) }
  const theirs = { ...company, odd: 5, more: [], unreadable: { docs: [[1, 2], 'a'] } }
  put(theirs, 'customers', [party(500, 5), party(2000, 9)])
  remove(theirs, 'customers', 'cu0')
  const sync = { after: 7, lists: { 'co:a:docs': [{ id: 'd1', ver: 1 }, { id: 'd2' }], 'meta:cfg': [] } } as never
  const saved = { ...store, cos: { ...store.cos, other: newCompany({}), theirs }, sync }
  // Only the first text has a line break right after `"cos":{` and is read line by line; the other
  // two go through plain `JSON.parse`, which makes every record a new object.
  for (const text of [[...storeText(saved)].join('\n'), JSON.stringify(saved), JSON.stringify(saved, null, 1)]) {
    const read = parseText(text, { ...store, cos: { a: company } }) as typeof saved
    expect(read).toEqual(JSON.parse(JSON.stringify(saved)))
    const same = read.cos.theirs.customers.filter(row => company.customers.includes(row)).length
    expect(same > 700).toBe(text.startsWith('{"later"') && text.includes('\n'))
  }
})

test('a piece ends before the record that would make it too long', () => {
  const { customers } = newCompany({ customers: [...parties(3, 100_000), party(4, 200_000), party(5, 9), party(6, 9)] })
  const pieces = [...cut(customers)].map(text => JSON.parse(`[${text}]`).length)
  // Two records of 100,000 letters would exceed 180,000, so each stands alone. One of 200,000 is
  // too long by itself, but a piece takes at least one record. The two short ones share the last.
  expect(pieces).toEqual([1, 1, 1, 1, 2])
})

test('what the user changes while the text is made comes with the next one', () => {
  const company = newCompany({ customers: parties(3, 100_000) })
  const store = storeWith(company)
  const before = JSON.stringify(store)
  const text = storeText(snapshot(store))
  // The generator has only come to the company's id here and reads its lists after the removal:
  // without `snapshot`, cu2 would be missing.
  const begin = [text.next().value, text.next().value]
  remove(company, 'customers', 'cu2')
  expect([...begin, ...text].join('') === before).toBe(true)
})
