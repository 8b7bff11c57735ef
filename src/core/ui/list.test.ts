/*
 * Runs one list of customers through a real page: the tests type, press and choose as a user
 * would, then read the row ids, buttons and files that result. The list is made once, while the
 * store and the screen are new before each test. Saving is replaced, so that a file ends up in
 * `taken`.
 */
import { readXlsx } from 'hucre'
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { newCompany } from '../company'
import { today } from '../dates'
import { put } from '../records'
import { openStore, storeWith } from '../store'
import type { Party } from '../trade/parties'
import { onClick } from './actions'
import { closeModal } from './dialogs'
import { list } from './list'
import { saveFile } from './output/save'
import { frame, listen, render } from './page'
import { CO, forgetScreen, S } from './state'

const parties = list<Party>({
  key: 'parties',
  title: 'Customers: all/new',
  // Asks for the company at each call, because the list outlives the store of a single test.
  rows: () => CO().customers,
  columns: [
    { key: 'name', label: 'Name', value: ({ name }) => name },
    { key: 'code', label: 'Code', value: ({ code }) => code, kind: 'code' },
    { key: 'since', label: 'Since', value: ({ notes }) => notes, kind: 'date' },
    { key: 'owed', label: 'They owe', value: ({ openBal }) => openBal, kind: 'money', total: true },
    { key: 'region', label: 'Region', value: ({ region }) => region, when: () => false },
  ],
  actions: ['a', 'b', 'c', 'd', 'e'].map(key => ({
    key,
    label: key,
    icon: 'eye',
    on: onClick(closeModal),
    // `p1` gets only `a` and `b`, the other rows all five.
    when: ({ id }) => id !== 'p1' || key < 'c',
  })),
  filters: [
    { key: 'group', label: 'Group', options: () => [['x', 'X']], keeps: ({ group }, chosen) => group === chosen },
    { key: 'own', label: '', keeps: ({ name }) => name !== 'Hidden' },
  ],
  empty: 'Nobody yet',
})

let taken = (_name: string, _data: Blob) => {}

beforeAll(() => {
  listen()
  frame.draw = () => [parties.draw()]
  // Looks `taken` up at each save, so a test can put its own function there later.
  saveFile.wrap(() => async (name, data) => {
    taken(name, data as Blob)
    return true
  })
})
beforeEach(() => {
  const customers: Party[] = [
    { id: 'p0', name: 'Amal', code: '0071', notes: '2026-03-01', openBal: '1200.505', region: 'Sur', group: 'x' },
    { id: 'p1', name: '<b>Badr', code: '9', openBal: 30, region: 'Sur' },
    { id: 'p2', name: 'Dana', code: '10', notes: '2025-12-31' },
    { id: 'p3', name: 'Hidden', openBal: 5 },
  ]
  // The store comes first, since drawing reads the company. Forgetting the screen drops the search
  // a former test left.
  openStore(storeWith(newCompany({ customers, settings: { numFmt: 'de-DE' } })))
  forgetScreen()
  render()
})

const page = (css: string) => document.querySelector<HTMLElement>(css)
const all = (css: string) => [...document.querySelectorAll<HTMLElement>(css)]
const ids = () =>
  all('tr[data-rid]')
    .map(row => row.dataset.rid)
    .join()

async function press(text: string) {
  all('button')
    .find(({ textContent }) => textContent === text)
    ?.click()
  await vi.waitFor(() => undefined)
}
/**
 * Setting `value` fires no event by itself, so one is sent, and it has to bubble to reach a
 * listener further up.
 */
function seek(text: string) {
  const field = page('#parties-seek') as HTMLInputElement
  field.value = text
  field.dispatchEvent(new Event('input', { bubbles: true }))
}

test('rows are found by what the user sees of them, and added up', async () => {
  expect([ids(), page('tfoot')?.textContent]).toEqual(['p0,p1,p2', expect.stringContaining('1.230,51')])
  // An amount is found as shown (`1.200,51`) and as stored, a date likewise. `sur` finds nothing
  // because the region's column is hidden.
  for (const [typed, found] of [
    ['1.200', 'p0'],
    ['1200.5', 'p0'],
    ['31 dec', 'p2'],
    ['2025-12', 'p2'],
    ['sur', ''],
    ['<b>', 'p1'],
  ] as const) {
    seek(typed)
    expect([typed, ids()]).toEqual([typed, found])
  }
  await press('Show all')
  // Added after the list has been searched, so rows prepared earlier must not be used again.
  put(CO(), 'customers', { id: 'p4', name: 'Eman' })
  seek('eman')
  expect(ids()).toBe('p4')
})

test('sorting reads the records; what has no value comes last', async () => {
  await press('They owe')
  // As text, `1200.505` would come before `30`. `p2` owes nothing known and stays last in both
  // directions.
  expect(ids()).toBe('p1,p0,p2')
  await press('They owe')
  expect(ids()).toBe('p0,p1,p2')
  await press('Code')
  // Codes sort by number: 9, 10, 71.
  expect(ids()).toBe('p1,p2,p0')
})

test('a spreadsheet holds what was found: numbers, dates, and codes with their zeros', async () => {
  const group = page('#parties-group') as HTMLSelectElement
  group.value = 'x'
  group.dispatchEvent(new Event('change', { bubbles: true }))
  const [name, data] = await new Promise<[string, Blob]>(done => {
    // Has to be set before the press, or the file would go to the former function.
    taken = (...file) => done(file)
    press('Excel')
  })
  expect(name).toBe(`Customers_all_new_${today()}.xlsx`)
  const { sheets } = await readXlsx(new Uint8Array(await data.arrayBuffer()))
  // Colon and slash, which a sheet's name can't hold, each became a blank; hence the two in a row.
  expect(sheets[0]).toMatchObject({ name: 'Customers  all new' })
  expect(sheets[0]?.rows).toEqual([
    ['Name', 'Code', 'Since', 'They owe'],
    ['Amal', '0071', new Date('2026-03-01T00:00Z'), 1200.51],
  ])
})

test('a row shows three buttons and the others in its menu', async () => {
  expect(all('#parties-p1 .rowacts button')).toHaveLength(2)
  page('#parties-p2 [title="More actions"]')?.click()
  expect(all('#parties-menu button').map(({ textContent }) => textContent?.trim())).toEqual(['d', 'e'])
})

test('a badge that fails is left out, and another company shows nothing of this one', () => {
  const error = vi.spyOn(console, 'error').mockImplementation(() => {})
  // Drawing reads this same array, so it is changed in place here and emptied below.
  parties.badges.push(({ name }) => {
    throw new Error(name)
  })
  seek('badr')
  expect([ids(), error.mock.calls.length > 0]).toEqual(['p1', true])
  parties.badges.length = 0
  forgetScreen()
  render()
  expect([ids(), S.picked]).toEqual(['p0,p1,p2', undefined])
})
