/*
 * Checks when remembered values are made again and when they are kept. The tests wrap makers in
 * counting mocks or compare results, change the company through `put`, `choose` or `whole`, and
 * ask again. A table of ways sends the same maker through each kind of derivation, so that one set
 * of expectations holds for them all. Outer values built on inner ones show that a change gets
 * through even where the inner value was remembered first.
 */
import { expect, test, vi } from 'vitest'
import { type Company, newCompany } from '../company'
import { derived, derivedById, derivedFor, derivedFrom } from './derived'
import { differences } from './lists'
import { thisDay } from './noticed'
import { byId, choose, put, whole } from './records'

const pen = { id: 'pen', name: 'Pen', price: 2 }
const cap = { id: 'cap', name: 'Cap', price: 5 }

test('a value is made again only when a list has changed that it was made from, by itself or through another', () => {
  const company = newCompany({ items: [pen, cap] })
  const sum = vi.fn(({ items }: Company) => items.reduce((sum, { price }) => sum + Number(price), 0))
  const priced = derived(sum)
  // Building on `before` makes the history visible: a changed list gives "7 8 ", while a changed
  // setting starts afresh with "0 ".
  const text = vi.fn((of: Company, before = '') => `${before}${of.settings.taxRate && priced(of)} `)
  const told = derived(text)
  // Known already when it is asked for in another's place.
  expect([priced(company), told(company)]).toEqual([7, '7 '])
  put(company, 'customers', { id: 'amal', name: 'Amal' })
  // The text reads `taxRate` alone, so new values for these settings must not run it again.
  choose(company, { numbering: { ...company.settings.numbering }, docOpt: {}, footer: 'Thank you' })
  expect([told(company), sum.mock.calls.length, text.mock.calls.length]).toEqual(['7 ', 1, 1])
  put(company, 'items', { ...pen, price: 3 })
  expect(told(company)).toBe('7 8 ')
  // With a rate of 0 the maker stops before it asks for the sum, whose count stays at 2.
  choose(company, { taxRate: 0 })
  expect([told(company), sum.mock.calls.length]).toEqual(['0 ', 2])
  // A copy of the company with another list gets its own sum, not the remembered 8.
  expect(priced({ ...company, items: [pen] })).toBe(2)
})

test('what follows from records is made again with them, also for another value and after a failure', () => {
  const company = newCompany({ items: [pen, cap] })
  const make = vi.fn((company: Company, id: string) => {
    const item = byId(company.items, id)
    if (!item) throw new Error('It is gone')
    return `${item.name} ${company.settings.currency}`
  })
  // The first function names the records that a label follows from. The currency isn't among them,
  // yet a change of it must be noticed too.
  const label = derivedFrom(({ items }, id) => [byId(items, id)], make)
  const labels = derived(company => ['pen', 'cap'].map(id => label(company, id)).join())
  expect(labels(company)).toBe('Pen AED,Cap AED')
  put(company, 'items', { ...pen, name: 'Pencil' })
  // Two calls made the first labels and one made the new pen's; the cap's label is kept.
  expect([labels(company), make.mock.calls.length]).toEqual(['Pencil AED,Cap AED', 3])
  choose(company, { currency: 'KWD' })
  expect(labels(company)).toBe('Pencil KWD,Cap KWD')
  const lose = () =>
    whole(company, () => {
      put(company, 'items', { ...pen, name: 'Lost' })
      // No item has this id, so the maker throws and `whole` puts the old list back. The name
      // "Lost" must not survive in any label.
      label(company, 'gone')
    })
  expect(lose).toThrow('gone')
  expect(labels(company)).toBe('Pencil KWD,Cap KWD')
})

/** Reads one of two settings, as a third one says. */
const thanks = ({ settings }: Company) => (settings.bilingual ? settings.titles.TI : settings.footer)

const ways: Record<string, (make: typeof thanks) => typeof thanks> = {
  derived,
  derivedFor: make => derivedFor(make),
  derivedFrom(make) {
    const known = derivedFrom(({ items }, id: string) => [byId(items, id)], make)
    return company => known(company, 'pen')
  },
  derivedById(make) {
    // Gives the ids of items that differ between two states. In the tests below the items stay the
    // same, so only settings or the day can cause a new value.
    const known = derivedById(
      (company, before) => differences(before.items, company.items).map(({ id }) => id),
      company => make(company) ?? '',
    )
    return company => known(company, 'pen')
  },
  'derived from another': make => derived(derived(make)),
}

test.each(Object.entries(ways))('%s: a value follows those settings that it read, and no others', (_, keep) => {
  const company = newCompany({ items: [pen], settings: { bilingual: false, footer: 'Thanks', titles: { TI: 'BILL' } } })
  const make = vi.fn(thanks)
  const value = keep(make)
  // Known already when it is asked for in another's place.
  const outer = derived(company => [value(company), value(company)].join())
  const told = () => [value(company), outer(company), make.mock.calls.length]
  expect(told()).toEqual(['Thanks', 'Thanks,Thanks', 1])
  // While `bilingual` is false the titles aren't read, so the new one costs no call. It shows up
  // only once `bilingual` is switched on.
  choose(company, { titles: { TI: 'INVOICE' }, numbering: {}, dueDays: 3 })
  expect(told()).toEqual(['Thanks', 'Thanks,Thanks', 1])
  choose(company, { footer: 'Come again' })
  expect(told()).toEqual(['Come again', 'Come again,Come again', 2])
  choose(company, { bilingual: true })
  expect(told()).toEqual(['INVOICE', 'INVOICE,INVOICE', 3])
  const fail = () => {
    choose(company, { titles: {} })
    // Has a value made from the half-done change, which must be forgotten when the settings are
    // put back.
    value(company)
    throw new Error('Half of it')
  }
  expect(() => whole(company, fail)).toThrow('Half of it')
  expect(told().slice(0, 2)).toEqual(['INVOICE', 'INVOICE,INVOICE'])
})

test.each(Object.entries(ways))('%s: a value that asked for the day is made again on another one', (_, keep) => {
  // Only `Date` is faked. The time has no zone and so is local, one second before midnight.
  vi.useFakeTimers({ now: new Date('2026-02-28T23:59:59'), toFake: ['Date'] })
  const company = newCompany({ items: [pen] })
  const make = vi.fn(thisDay)
  const value = keep(make)
  const outer = derived(company => `till ${value(company)}`)
  expect([value(company), outer(company), outer(company)]).toEqual(['2026-02-28', 'till 2026-02-28', 'till 2026-02-28'])
  vi.setSystemTime('2026-03-01T00:00:00')
  // The outer value is asked first and must notice the new day by itself. Two calls mean one for
  // each day.
  expect([outer(company), value(company), make.mock.calls.length]).toEqual(['till 2026-03-01', '2026-03-01', 2])
  vi.useRealTimers()
})

test('settings are noticed when all of them are copied, and when one comes that nobody knew', () => {
  const company = newCompany({ settings: { footer: 'Thanks' } })
  const copy = derived(({ settings }) => ({ ...settings }))
  const seats = derived(({ settings }) => ('seats' in settings ? settings.seats : 'none'))
  const before = company.settings
  expect([copy(company).footer, seats(company)]).toEqual(['Thanks', 'none'])
  choose(company, { footer: 'Come again' })
  // `structuredClone` throws on a proxy, so the company's own settings must still be a plain
  // object after they were read.
  expect([copy(company), structuredClone(company.settings)]).toEqual([company.settings, company.settings])
  // The key was absent when `seats` looked for it, and that look alone must count as reading it.
  choose(company, { seats: 4 } as object)
  expect([copy(company), seats(company)]).toEqual([{ ...before, footer: 'Come again', seats: 4 }, 4])
  expect(before.footer).toBe('Thanks')
  expect(() => Object.assign(company.settings, { footer: '' })).toThrow(TypeError)
})
