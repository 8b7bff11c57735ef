/*
 * Runs whole imports against a store that each test opens anew, and compares the records, the
 * refusals and the heads that were left out. A test opens a company, gives rows of cells with the
 * heads among them, and looks at the same company afterwards. `skip` and `overwrite` choose what
 * happens to records that are there already. Where a test imports several times, the order
 * matters, as each import goes on from what the one before stored.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { type Company, newCompany } from '../core/company'
import { type Cell, type ReadSheet, readSheets, xlsxBlob } from '../core/output/sheets'
import { openStore, storeWith } from '../core/store'
import { itemFinishers, storeItem } from '../inventory/items/items'
import type { SheetName } from './columns'
import { importList, listIn, sheetOf } from './importing'

beforeEach(() => {
  // Opening stock is dated with today's date, so the clock has to be set for the dates expected
  // below. The returned function brings the real clock back after each test.
  vi.setSystemTime('2026-05-10')
  return () => vi.useRealTimers()
})

function opened(content: Parameters<typeof newCompany>[0]): Company {
  const company = newCompany(content)
  openStore(storeWith(company))
  return company
}

type Rows = readonly (readonly Cell[])[]
const fileOf = (company: Company, name: SheetName, rows: Rows) =>
  listIn(company, name, [['Sheet1', rows as ReadSheet[1]]])
const importRows = async (company: Company, name: SheetName, rows: Rows, mode: { overwrite: boolean }) =>
  importList(company, name, await fileOf(company, name, rows), mode)
const unreadIn = async (company: Company, name: SheetName, rows: Rows) =>
  (await fileOf(company, name, rows)).unread.columns

const skip = { overwrite: false }
const overwrite = { overwrite: true }
/**
 * Row numbers are those of the sheet, counted from 1 with the heads and empty lines, so a record
 * right below heads in the first row is in row 2.
 */
const reasons = async (company: Company, name: SheetName, rows: Rows, mode = overwrite) =>
  (await importRows(company, name, rows, mode)).skipped.map(({ row, why }) => `${row}: ${why}`)

test('what was exported changes nothing when it is read again', async () => {
  const company = opened({
    items: [
      {
        id: 'a',
        code: '007',
        name: 'Bolt',
        price: '1.50',
        track: true,
        openQty: 10,
        openDate: '2025-01-01',
        mode: 'dim',
      },
      { id: 'b', code: '007', name: 'Nut', unit: '', weight: '0.5', spec: 'Steel\nM8', tax: 0 },
      // It isn't kept in stock any more.
      { id: 'c', name: ' Repair', track: false, openQty: 3, openDate: '2025-01-01' },
    ],
    customers: [
      { id: 'd', code: 'C-1', name: 'Cash sales', terms: '30', address: 'Street 1\r\nDubai' },
      { id: 'e', name: 'Walk-in', phone: '050' },
      { id: 'f', name: 'Walk-in', phone: '051' },
    ],
  })
  const { items, customers } = company
  for (const name of ['items', 'customers'] as const) {
    // The sheet goes through a real xlsx file, so what the format does to texts, numbers and line
    // breaks is tested too.
    const [sheet] = await readSheets(await xlsxBlob([sheetOf(company, name)]))
    await importRows(company, name, sheet?.[1] ?? [], overwrite)
  }
  // `toBe` asks for the very same arrays: replacing one with an equal copy would fail already.
  expect(company.items).toBe(items)
  expect(company.customers).toBe(customers)
})

test('items are completed before they are stored, by hand and from a file', async () => {
  const kit = [{ itemId: 'a', qty: 2 }]
  const company = opened({ items: [{ id: 'set', name: 'Set', kit }] })
  // The item handed to `storeItem` below has no kit, so the finisher has to find it in the
  // previous record.
  itemFinishers.push((_, item, previous) => {
    if (previous?.kit) item.track = false
  })
  const tracked = () => company.items[0]?.track
  storeItem(company, { id: 'set', name: 'Set', track: true }, { track: true })
  expect(tracked()).toBe(false)
  const rows = [
    ['Name', 'Price', 'TrackStock'],
    ['Set', 5, 'yes'],
  ]
  await importRows(company, 'items', rows, overwrite)
  expect(company.items).toEqual([{ id: 'set', name: 'Set', kit, track: false, price: 5 }])
  // The list belongs to the module and is shared, so a finisher left in it would still be there
  // for the tests that follow.
  itemFinishers.pop()
})

test('writes only the columns that the file has', async () => {
  const item = { id: 'a', code: 'P-1', name: 'Bolt', price: 5, cost: 3, track: true, mode: 'dim' as const }
  const company = opened({ items: [{ ...item, openQty: 10, openDate: '2025-01-01' }] })
  await importRows(
    company,
    'items',
    [
      ['Code', 'Name', 'Price AED'],
      ['P-1', 'Bolt M8', 6],
    ],
    overwrite,
  )
  await importRows(
    company,
    'items',
    [
      ['CODE', 'Name', 'Price'],
      ['P-1', 'Bolt M8', 7],
    ],
    overwrite,
  )
  // Cost, `mode` and the opening stock have no column in either file and have to come out as they
  // went in. The date stays too, as only a given opening stock renews it.
  expect(company.items).toEqual([{ ...item, name: 'Bolt M8', price: 7, openQty: 10, openDate: '2025-01-01' }])
  await importRows(
    company,
    'items',
    [
      ['Name', 'opening_stock 1'],
      ['Bolt M8', 12],
    ],
    overwrite,
  )
  expect(company.items).toMatchObject([{ code: 'P-1', openQty: 12, openDate: '2026-05-10', mode: 'dim' }])
})

test('a file can be read again after its faults were mended', async () => {
  const company = opened({ settings: { taxRate: 5 } })
  const rows = [
    ['Code', 'Name', 'Price', 'Tax', 'Opening Stock'],
    ['A', 'Bolt', 'twelve', '', 5],
    ['', 'Nut', '1.234,50', '0', ''],
    [],
    ['C', '', 1, '', ''],
    ['', 'Nut', 3, '', ''],
  ]
  // The empty line counts, so the record with code C is in row 5 and not 4. Row 3 passes: in
  // “1.234,50” the comma stands before the decimals, which makes it 1234.5.
  expect(await reasons(company, 'items', rows, skip)).toEqual([
    '2: Sale price: not a number (“twelve”)',
    '5: Name is missing',
  ])
  // One name and no code: these are two.
  const nut = { code: '', name: 'Nut', track: false }
  expect(company.items).toMatchObject([
    { ...nut, price: 1234.5, tax: 0 },
    { ...nut, price: 3, tax: 5 },
  ])
  // `with` gives a copy in which only the bolt's row differs. The two nuts are there already and
  // are left alone, and C still has no name, so just the bolt is added.
  const mended = rows.with(1, ['A', 'Bolt', '12', '', 5])
  expect(await importRows(company, 'items', mended, skip)).toMatchObject({ added: 1, updated: 0 })
  expect(company.items[2]).toMatchObject({ code: 'A', price: 12, tax: 5, track: true, openDate: '2026-05-10' })
})

test('takes cells for what people mean by them', async () => {
  const company = opened({ settings: { currency: 'INR', currencySymbol: '₹' } })
  const cells = ['INR 12.50', '₹ 1,23,456', 'Rs.40/-', ' - ', '٣٫٥', '1,200.00 inr']
  await importRows(company, 'items', [['Name', 'Price'], ...cells.map((cell, i) => [`Item\n${i}`, cell])], skip)
  expect(company.items.map(({ price }) => price)).toEqual([12.5, 123_456, 40, 0, 3.5, 1200])
  expect(company.items[0]?.name).toBe('Item 0')
  const unfit: Cell[][] = [
    ['Name', 'Barcode', 'Price'],
    ['a', '6.29E+12', 1],
    ['#N/A', '', 1],
    // Excel took 1.5 for a day in May.
    ['b', '', new Date('2026-05-01')],
    ['c', '', '1.111'.repeat(9999)],
    ['d', new Date('soon'), Number.POSITIVE_INFINITY],
    ['e'.repeat(40_000)],
    ['f', '', '$12'],
    ['g', '', '12 AED'],
  ]
  // At most 40 characters of a cell are shown: “1.111” has five, so eight of the 9999 remain.
  expect(await reasons(company, 'items', unfit)).toEqual([
    '2: Barcode “6.29E+12” lost its digits – make its column a text in Excel',
    '3: Name holds the error #N/A',
    '4: Sale price: not a number (“2026-05-01”)',
    `5: Sale price: not a number (“${'1.111'.repeat(8)}”)`,
    '6: Sale price: not a number (“Infinity”)',
    '7: Name is too long',
    '8: Sale price is in $, not in INR',
    '9: Sale price is in AED, not in INR',
  ])
})

test('understands everyday heads, and names those that it leaves out', async () => {
  const company = opened({})
  const rows = [
    ['Sr.', 'Item code', 'Description', 'UOM', 'Selling price (AED)', 'VAT %', 'InStock', 'Shelf'],
    [1, 'B-7', 'Bolt M8', 'box', '12.50', 5, 80, 'A3'],
  ]
  // “InStock” is found as the opening stock, since only letters count and “In stock” is among its
  // other heads.
  expect(await unreadIn(company, 'items', rows)).toEqual(['Sr.', 'Shelf'])
  await importRows(company, 'items', rows, skip)
  expect(company.items).toMatchObject([{ code: 'B-7', name: 'Bolt M8', unit: 'box', price: 12.5, tax: 5, openQty: 80 }])
  const people = [
    ['Customer Name', 'Contact No.', 'Contact Person', 'Company'],
    ['Amal', '050 1', 'Sana', 'Amal LLC'],
  ]
  // “Customer Name” scores 900 + 50 = 950 as the name and “Company” only 892 + 50 = 942, so the
  // latter finds its field taken.
  expect(await unreadIn(company, 'customers', people)).toEqual(['Company'])
  await importRows(company, 'customers', people, skip)
  expect(company.customers).toMatchObject([{ name: 'Amal', phone: '050 1', contact: 'Sana' }])
})

test('finds the heads below a title, and refuses a list without names', async () => {
  const company = opened({})
  await importRows(company, 'items', [['Price list 2026'], [], ['Code', 'Name'], ['A', 'Bolt']], skip)
  expect(company.items).toMatchObject([{ code: 'A', name: 'Bolt' }])
  await expect(fileOf(company, 'items', [['Code'], ['A']])).rejects.toThrow('no column “Name”')
})
