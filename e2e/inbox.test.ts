/*
 * Two invoices, one English and one Arabic, are printed to PDF by the running program and put into
 * a folder that its folder picker will return. The program then reads that folder, and the table
 * must show what the papers say. Making a bill leaves the paper where it is, and only saving the
 * bill moves it away.
 */
import { mkdirSync, readdirSync } from 'node:fs'
import { expect, test } from 'vitest'
import type { DesktopBridge } from '../src/core/host'
import { newHome, start } from './desktop'
import { openScreen } from './screens'

/**
 * Exists only in the page, so it may be used only inside functions given to page.evaluate.
 */
declare const desktop: DesktopBridge

const { home, path, write, replace } = newHome()
const folder = path('Invoices')
mkdirSync(folder)
// Answers the folder dialog by printing the path, so no window has to be clicked.
replace('zenity', `echo "${folder}"`)
const { page } = await start(home)
await page.locator('#wsSel').waitFor()

const row = (cells: string[]) => `<tr>${cells.map(cell => `<td>${cell}</td>`).join('')}</tr>`
const PAPERS = {
  'fix.pdf': `
    <h1>Smart Fix Maintenance</h1><p>Tax Invoice No. SF-301</p><p>Date 01/10/2026</p>
    <table width="100%">${[
      ['Description', 'Qty', 'Amount'],
      ['AC service', '4', '600.00'],
      ['Gas refill', '', '240.00'],
      ['', 'Total excl. VAT', '840.00'],
      ['', 'VAT 5%', '42.00'],
      ['', 'Total AED', '882.00'],
    ]
      .map(row)
      .join('')}</table>`,
  'arabic.pdf': `
    <div dir="rtl"><h1>شركة الواحة</h1><p>رقم الفاتورة: 2207</p><p>التاريخ: 2026/06/11</p>
    <table width="100%">${[
      ['البيان', 'الكمية', 'السعر', 'المبلغ'],
      ['أرز بسمتي', '15', '182.00', '2,730.00'],
      ['', '', 'ضريبة القيمة المضافة 15%', '409.50'],
      ['', '', 'الإجمالي', '3,139.50 ر.س'],
    ]
      .map(row)
      .join('')}</table></div>`,
}

test('suppliers’ papers in the folder become bills, and leave it when these are saved', async () => {
  for (const [name, paper] of Object.entries(PAPERS)) {
    // The bytes cross from the page as a plain list of numbers and become a Uint8Array again
    // before writing.
    const bytes = await page.evaluate(async paper => [...(await desktop.pdf(`<meta charset="utf-8">${paper}`))], paper)
    write(`${folder}/${name}`, Uint8Array.from(bytes))
  }
  await openScreen(page, 'Purchase Requests & RFQ')
  await page.getByRole('tab', { name: 'Supplier bills from email' }).click()
  await page.getByRole('button', { name: 'Choose email folder' }).click()
  await page.getByRole('button', { name: 'Read new files' }).click()
  const rows = page.locator('#screen-proc tbody tr')
  await expect.poll(() => rows.allInnerTexts()).toHaveLength(2)
  // The s flag lets .* run over the line breaks between cells. 2026/06/11 must be read as 11 June.
  expect(await rows.filter({ hasText: 'شركة الواحة' }).innerText()).toMatch(/2207.*11 Jun 2026.*3,139\.50/s)

  await rows.filter({ hasText: 'SF-301' }).getByRole('button', { name: 'Make bill' }).click()
  // The gas refill has no quantity on paper, so a quantity field must be marked as doubtful.
  await page.locator('input.doubt[id$="qty"]').waitFor()
  expect(readdirSync(folder).sort()).toEqual(['arabic.pdf', 'fix.pdf'])
  await page.getByRole('button', { name: 'Save', exact: true }).click()
  // Capitals sort before small letters, so Processed comes first.
  await expect.poll(() => readdirSync(folder).sort()).toEqual(['Processed', 'arabic.pdf'])
})
