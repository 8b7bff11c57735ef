/*
 * Runs a month's salaries for three employees: fines are typed into the sheet, the sheet is saved
 * to Excel, changed outside the program and uploaded again, and the month is approved and paid.
 * The C3 file is read back to check that both ways of entering reached the net salaries. The
 * upload has to come before the approval, and the pay file after it.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { openXlsx, saveXlsx } from 'hucre/xlsx'
import { expect, test } from 'vitest'
import { newCompany } from '../src/core/company'
import { readSheets } from '../src/core/output/sheets'
import { newEmployee } from '../src/payroll/employees'
import { newHome, start, storeOf, TAKE_OFFERED } from './desktop'
import { openScreen } from './screens'

/** Changes cells of the first sheet as somebody does in a spreadsheet program. */
async function edit(file: string, changes: Record<string, string | number>) {
  // Works on a copy in memory: the saved file stays as it is, and the result goes straight into
  // the upload.
  const book = await openXlsx(readFileSync(file))
  for (const [place, value] of Object.entries(changes)) {
    // Places are "row,column", both counted from 0, so "5,8" is the ninth cell of the sixth row.
    const [row = 0, column = 0] = place.split(',').map(Number)
    const cells = book.sheets[0]?.rows[row]
    if (cells) cells[column] = value
    // The workbook holds a cell in its rows and may also hold it in this map, so both get the new
    // value and can't disagree when it's saved.
    book.sheets[0]?.cells?.set(place, { value, type: typeof value === 'number' ? 'number' : 'string' })
  }
  return Buffer.from(await saveXlsx(book))
}

test('a month of salaries is typed, goes through a spreadsheet, and is paid by file', async () => {
  const { home, path, dataFile, write, replace } = newHome()
  replace('zenity', TAKE_OFFERED)
  // Everybody has the same basic salary of 3000, so differences in the pay file come from the
  // fines and the upload alone.
  const employees = ['Ali', 'Bo', 'Cem'].map((name, at) => ({
    ...newEmployee(newCompany({})),
    id: name,
    code: `E-${at + 1}`,
    name,
    basic: 3000,
    joinDate: '2020-01-01',
    payChannel: 'c3',
  }))
  const accounts = [{ id: 'acCash', name: 'Cash', type: 'cash', openBal: 0 }]
  write(dataFile, storeOf(['Gulf Crest'], {}, { employees, accounts }))
  const { page } = await start(home)
  const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
  const inMenu = async (menu: string, name: string) => {
    await button(menu).click()
    await button(name).click()
  }
  await openScreen(page, 'Payroll Management')
  await page.getByRole('tab', { name: 'Salary sheet' }).click()
  await button(/^Start .* salary$/).click()
  await page.getByRole('columnheader', { name: 'FINES' }).waitFor()
  // Read before the sheet scrolls, while both REMARKS and FINES are among the drawn columns.
  const heads = (await page.getByRole('columnheader').allTextContents()).map(text => text.trim())
  await page.getByRole('row', { name: 'Ali' }).getByText('Active').click()
  // The sheet scrolls on the way, and draws other columns then.
  for (let at = heads.indexOf('REMARKS'); at < heads.indexOf('FINES'); at++) await page.keyboard.press('ArrowRight')
  // Enter goes down a row, so Ali is fined 100 and Bo 1,050.50, the latter with a thousands
  // separator as people type it.
  await page.keyboard.type('100\n1,050.50\n')
  await button('Sheet ▾').waitFor()
  await inMenu('Sheet ▾', 'Excel (full sheet)')
  await page.getByText(/^Saved Master.*xlsx/).waitFor()

  const saved = (mark: RegExp) => path('Documents', readdirSync(path('Documents')).find(name => mark.test(name)) ?? '')
  // Cem gets a fine, too, and another basic salary.
  const buffer = await edit(saved(/^Master/), { '5,8': 3500, '5,10': 25 })
  await inMenu('Sheet ▾', 'Upload Excel')
  await page.locator('dialog [type=file]').setInputFiles({ name: 'June.xlsx', mimeType: '', buffer })
  // The new basic salary counts as the employee to update and the fine as the amount. Ali and Bo
  // come back unchanged and aren't counted.
  await page.getByText('1 employees to update, 0 new, 0 day entries, 1 amounts').waitFor()
  await button('Apply').click()
  await button('Approve (final)').click()
  await inMenu('Pay files ▾', 'C3 file')
  await page.getByText(/^Saved C3.*xls/).waitFor()
  // Takes the rows of the first sheet; the defaults stand in if there is none, and the comparison
  // then fails.
  const [[, rows] = ['', []]] = await readSheets(new Blob([readFileSync(saved(/^C3/))]))
  // The first two rows aren't employees. The net salaries are 3000 − 100 = 2900, 3000 − 1050.50 =
  // 1949.50 and 3500 − 25 = 3475.
  expect(rows.slice(2).map(row => row.slice(0, 2))).toEqual([
    ['E-1', '2900'],
    ['E-2', '1949.5'],
    ['E-3', '3475'],
  ])
  await button(/^Pay ticked/).click()
  await button('Pay ticked employees').click()
  await page.getByText('3 salaries paid').waitFor()
})
