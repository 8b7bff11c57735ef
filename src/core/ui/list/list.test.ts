/*
 * Works a list of customers through clicks, typed text and other events, and reads the result from
 * the page. `press`, `seek` and `pick` use the controls, and `ids` tells which rows are left and
 * in what order. The list is made once, so the variables that its callbacks read, the company and
 * the screen are set afresh before each test. Printing is mocked, and files to be saved end up in
 * `taken`.
 */
import { readXlsx } from 'hucre'
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { newCompany } from '../../company'
import { choose, put } from '../../records/records'
import { openStore, storeWith } from '../../store'
import type { Party } from '../../trade/parties'
import { today } from '../../values/dates'
import { action, onClick } from '../actions'
import { closeModal, openDialogs, toast } from '../dialogs'
import { printHTML } from '../output/print'
import { saveFile } from '../output/save'
import { frame, listen, render } from '../page'
import { CO, forgetScreen, S } from '../state'
import { list } from './list'

vi.mock('../output/print', () => ({ printHTML: vi.fn() }))

let groups: [value: string, name: string, count?: number][] = []

let kind: 'customers' | 'suppliers' = 'customers'
let begin = { by: '', down: false }
const opened = action('opened', {}, (id: string) => toast(`Opened ${id}`))

const parties = list<Party>({
  key: 'parties',
  title: 'Customers: all/new',
  view: [],
  rows: () => CO()[kind],
  order: () => begin,
  columns: [
    { key: 'name', label: 'Name', value: ({ name }) => name },
    { key: 'code', label: 'Code', value: ({ code }) => code, kind: 'code' },
    { key: 'since', label: 'Since', value: ({ notes }) => notes, kind: 'date' },
    { key: 'owed', label: 'They owe', value: ({ openBal }) => openBal, kind: 'money', total: true },
    { key: 'region', label: 'Region', value: ({ region }) => region, when: () => false },
    { key: 'city', label: 'City', value: ({ city }) => city, hidden: true, seekBy: 'By City' },
  ],
  actions: ['a', 'b', 'c', 'd', 'e'].map(key => ({
    key,
    label: key,
    icon: 'eye',
    on: onClick(opened, key),
    when: ({ id }) => id !== 'p1' || key < 'c',
  })),
  filters: [
    { key: 'group', label: 'Group', options: () => groups, keeps: chosen => row => row.group === chosen },
    { key: 'from', label: 'From', date: true, keeps: from => row => (row.notes ?? '') >= from },
    { key: 'own', label: '', keeps: () => row => row.name !== 'Hidden' },
  ],
  open: 'b',
  color: ({ group }) => group && '#fde047',
  empty: 'Nobody yet',
})

let taken = (_name: string, _data: Blob) => {}

beforeAll(() => {
  listen()
  frame.draw = () => [parties.draw()]
  saveFile.wrap(() => async (name, data) => {
    taken(name, data as Blob)
    return true
  })
})
beforeEach(() => {
  const customers: Party[] = [
    {
      id: 'p0',
      name: 'Amal',
      code: '0071',
      notes: '2026-03-01',
      openBal: '1200.505',
      region: 'Sur',
      city: 'Muscat',
      group: 'x',
    },
    { id: 'p1', name: '<b>Badr', code: '9', openBal: 30, region: 'Sur' },
    { id: 'p2', name: 'Dana', code: '10', notes: '2025-12-31' },
    { id: 'p3', name: 'Hidden', openBal: 5 },
  ]
  kind = 'customers'
  begin = { by: '', down: false }
  groups = [
    ['', 'All'],
    ['x', 'X'],
  ]
  openStore(storeWith(newCompany({ customers, settings: { numFmt: 'de-DE' } })))
  // What was typed, chosen or sorted in the test before would otherwise still limit the rows.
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
function seek(text: string) {
  const field = page('#parties-seek') as HTMLInputElement
  field.value = text
  field.dispatchEvent(new Event('input', { bubbles: true }))
}
function pick(filter: string, value: string) {
  const field = page(`#parties-${filter}`) as HTMLSelectElement
  field.value = value
  field.dispatchEvent(new Event('change', { bubbles: true }))
}

test('an empty list says so and has no heads', () => {
  kind = 'suppliers'
  render()
  expect([all('thead').length, page('.empty')?.textContent]).toEqual([0, expect.stringContaining('Nobody yet')])
})

test('rows are found by what the user sees of them, and added up', async () => {
  // The 5 of `p3` stays out of the sum because the `own` filter drops it: 1200.505 and 30 come to
  // 1.230,51 in German writing.
  expect([ids(), page('tfoot')?.textContent]).toEqual(['p0,p1,p2', expect.stringContaining('1.230,51')])
  // An amount is found as it is shown, `1.200`, and as a plain number, `1200.5`; a date as `31 Dec
  // 2025` and as it is stored. `sur` finds nothing, since `when` turns the region column off.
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
  // No render is asked for after the new record: the search itself must see it.
  put(CO(), 'customers', { id: 'p4', name: 'Eman' })
  seek('eman')
  expect(ids()).toBe('p4')
})

test('what is found follows the data and the screen', () => {
  seek('1,200')
  expect(ids()).toBe('')
  // The same record now reads 1,200.51, so texts kept for the search must not outlive a change of
  // settings.
  choose(CO(), { numFmt: 'en-US' })
  render()
  expect(ids()).toBe('p0')
  put(
    CO(),
    'suppliers',
    CO().customers.map(({ id }) => ({ id: `s${id}`, name: id })),
  )
  seek('')
  kind = 'suppliers'
  render()
  expect(ids()).toBe('sp0,sp1,sp2,sp3')
})

test('a search can be limited to one column, shown or not', () => {
  seek('a')
  expect(ids()).toBe('p0,p1,p2')
  // All three names have an "a", but only Amal has a city with one, Muscat. `am` is in the name
  // and not in the city, and without a search text the limit does nothing.
  pick('seekBy', 'city')
  expect(ids()).toBe('p0')
  seek('am')
  expect(ids()).toBe('')
  seek('')
  expect(ids()).toBe('p0,p1,p2')
})

test('filters work together; a choice that is no longer offered counts for nothing', () => {
  // `p0` is later and `p2` falls on the day itself. `p1` has no date, which counts as an empty
  // text and so comes before the day.
  pick('from', '2025-12-31')
  expect([ids(), parties.found().length]).toEqual(['p0,p2', 2])
  pick('group', 'x')
  expect(ids()).toBe('p0')
  // The choice `x` was not taken back, but `openFilters` reads it as empty once it isn't offered.
  groups = [['', 'All']]
  render()
  expect(ids()).toBe('p0,p2')
})

test('sorting reads the records; what has no value comes last', async () => {
  await press('They owe')
  expect(ids()).toBe('p1,p0,p2')
  // The two amounts change places, while `p2` stays last in both directions because it has none.
  await press('They owe')
  expect(ids()).toBe('p0,p1,p2')
  // Codes go by their number: 9, 10, 71. As plain text, 0071 would come first.
  await press('Code')
  expect(ids()).toBe('p1,p2,p0')
})

test('a list begins in its own order, and so does each other column', async () => {
  begin = { by: 'since', down: true }
  forgetScreen()
  render()
  expect([ids(), all('th[aria-sort]').length]).toEqual(['p0,p2,p1', 1])
  // The direction in `order` also holds for a column pressed for the first time: names run down
  // from Dana, where a list that begins upwards would end with her.
  await press('Name')
  expect(ids()).toBe('p2,p0,p1')
})

test('a spreadsheet holds what was found: numbers, dates, and codes with their zeros', async () => {
  // The group lets this record through the filter, and "soon" is no date, so `sheetCell` leaves it
  // as it was typed.
  put(CO(), 'customers', { id: 'p4', name: 'Eman', notes: 'soon', group: 'x' })
  pick('group', 'x')
  const [name, data] = await new Promise<[string, Blob]>(done => {
    taken = (...file) => done(file)
    press('Excel')
  })
  expect(name).toBe(`Customers_all_new_${today()}.xlsx`)
  const { sheets } = await readXlsx(new Uint8Array(await data.arrayBuffer()))
  // The colon and the slash each give way to a space, hence two in a row.
  expect(sheets[0]).toMatchObject({ name: 'Customers  all new' })
  // City is hidden on the screen but written here, while Region is missing. The amount is a
  // number, rounded to 1200.51.
  expect(sheets[0]?.rows).toEqual([
    ['Name', 'Code', 'Since', 'They owe', 'City'],
    ['Amal', '0071', new Date('2026-03-01T00:00Z'), 1200.51, 'Muscat'],
    ['Eman', null, 'soon', null, null],
  ])
})

test('what was found is printed with its filter and sums; before thousands of pages somebody has to agree', async () => {
  const print = vi.mocked(printHTML)
  pick('from', '2025-12-31')
  seek('a')
  await press('Print')
  /** Its rows are drawn one after another. */
  const printed = async (times: number) => {
    await expect.poll(() => print).toHaveBeenCalledTimes(times)
    await new Promise(later => setTimeout(later))
    return new DOMParser().parseFromString(print.mock.lastCall?.[0].text ?? '', 'text/html')
  }
  // The first paragraph holds the company and the day, so `p + p` is the note with the limits.
  expect((await printed(1)).querySelector('p + p')?.textContent).toBe('Search: a · From: 31 Dec 2025')
  await press('Clear')
  await press('Print')
  const paper = await printed(2)
  expect(paper.querySelectorAll('p')).toHaveLength(1)
  const rows = [...paper.querySelectorAll('tr')].map(({ cells }) => [...cells].map(cell => cell.textContent).join('|'))
  expect([rows[0], rows[1], rows.at(-1)]).toEqual([
    'Name|Code|Since|They owe',
    'Amal|0071|01 Mar 2026|1.200,51',
    'Total|||1.230,51',
  ])
  // With the three rows shown before, this makes 5003, more than the 5000 of `MANY`. Closing the
  // dialog counts as a no, so the calls stay at two.
  put(
    CO(),
    'customers',
    Array.from({ length: 5000 }, (_, i) => ({ id: `x${i}`, name: 'x' })),
  )
  await press('Print')
  expect(openDialogs()).toHaveLength(1)
  closeModal()
  expect(print).toHaveBeenCalledTimes(2)
})

const offered = () => all('#parties-menu button').map(({ textContent }) => textContent?.trim())

test('a row shows three buttons and the others in its menu; the right button of the mouse offers all', async () => {
  // `p1` has two actions and so two buttons; `p2` has five, shows three and leaves `d` and `e` to
  // the menu.
  expect(all('#parties-p1 .rowacts button')).toHaveLength(2)
  page('#parties-p2 [title="More actions"]')?.click()
  expect(offered()).toEqual(['d', 'e'])
  const asked = new MouseEvent('contextmenu', { bubbles: true, cancelable: true, clientX: 40, clientY: 50 })
  page('#parties-p2 td')?.dispatchEvent(asked)
  expect([offered(), asked.defaultPrevented, S.picked?.id]).toEqual([['a', 'b', 'c', 'd', 'e'], true, 'p2'])
  expect(page('.point')?.getAttribute('style')).toBe('left: 40px; top: 50px')
})

test('a row shows the colour that the user gave it, and opens when it is pressed twice', () => {
  // Only `p0` is in a group; for the others `color` gives nothing, and the row has no style at
  // all.
  expect(all('tr[data-rid]').map(row => row.getAttribute('style'))).toEqual(['--hl: #fde047', null, null])
  page('#parties-p1 td')?.dispatchEvent(new MouseEvent('dblclick', { bubbles: true }))
  expect(page('#toast')?.textContent).toContain('Opened b')
})

test('a badge that fails is left out, and another company shows nothing of this one', () => {
  const error = vi.spyOn(console, 'error').mockImplementation(() => {})
  parties.badges.push(({ name }) => {
    throw new Error(name)
  })
  seek('badr')
  expect([ids(), error.mock.calls.length > 0]).toEqual(['p1', true])
  // The tests share the list and its badges, so the failing one has to go before the next drawing.
  parties.badges.length = 0
  forgetScreen()
  render()
  expect([ids(), S.picked]).toEqual(['p0,p1,p2', undefined])
})

test('two lists can’t share a key: each would search and print the other', () => {
  expect(() => list({ key: 'parties', title: 'Others', view: [], rows: () => [], columns: [], empty: '' })).toThrow(
    'two lists',
  )
})

test('a column is there as soon as a row says something in it, found or not', () => {
  const heads = () => all('th').map(({ textContent }) => textContent)
  seek('Dana')
  expect(heads()).toContain('Code')
  const codeless = CO().customers.map(party => ({ ...party, code: '' }))
  put(CO(), 'customers', codeless)
  render()
  expect(heads()).not.toContain('Code')
  // `p0` gets a code while the search still shows Dana: the column follows the records of the
  // list, not those found.
  put(CO(), 'customers', { ...(codeless[0] as Party), code: '7' })
  render()
  expect(heads()).toContain('Code')
})
