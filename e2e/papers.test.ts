/*
 * Follows documents out of the program and checks what arrives outside it: PDF and HTML files,
 * links given to other programs, and a file that can be loaded again. Each test writes a company
 * with one invoice before starting the program, and replaces the desktop's dialog and opener
 * commands with scripts. The first test is about contents and escaping, the second about the
 * password on a document and on a PDF.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync } from 'node:fs'
import { pathToFileURL } from 'node:url'
import { PDFDocument } from '@cantoo/pdf-lib'
import { expect, test } from 'vitest'
import { docPwHash } from '../src/documents/files/password'
import { newHome, start, storeOf, TAKE_OFFERED } from './desktop'
import { newBrowser } from './program'
import { openScreen } from './screens'

/**
 * Closes the elements it might be put in and then tries to change the page's title, so markup that
 * slips through shows in the title.
 */
const TRAP = '</title></style><img src=x onerror="document.title=1"><script>document.title=1</script>'
const PHOTO =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNkYPj/HwADBwIAMCbHYQAAAABJRU5ErkJggg=='

test('a document leaves the program as a PDF, a page of its own, a mail and a chat', async () => {
  const { home, path, dataFile, write, replace } = newHome()
  const opened = path('opened')
  // Writes down each thing the program asks the desktop to open, one to a line, instead of opening
  // it.
  replace('xdg-open', `echo "$1" >> "${opened}"`)
  replace('zenity', TAKE_OFFERED)
  // Sixty lines don't fit on one page. The name mixes Arabic with an ampersand, and the second
  // photo is far too short to be a PNG, yet the document must still come out.
  const invoice = {
    id: 'd1',
    type: 'TI',
    number: 'TI/7',
    date: '2026-01-31',
    status: 'sent',
    partyName: 'شركة النخيل & Sons',
    partyEmail: 'sara@example.com',
    partyPhone: '00971 50 123 4567',
    notes: TRAP,
    lines: Array.from({ length: 60 }, (_, at) => ({ desc: `Pipe ${at + 1}`, qty: 1, price: 10 })),
    photos: [
      { src: PHOTO, caption: 'Front' },
      { src: 'data:image/png;base64,AAAA', caption: 'Damaged' },
    ],
  }
  write(dataFile, storeOf(['Amal'], {}, { docs: [invoice] }))
  const { page } = await start(home)
  await openScreen(page, 'Sales Documents list')
  await page.getByRole('button', { name: 'View' }).click()
  const dialog = page.getByRole('dialog')
  for (const copy of ['Triplicate', 'Original']) await dialog.getByLabel(copy).check()
  await dialog.getByText('Download PDF').click()
  await page.getByText(/^Saved TI_7.pdf/).waitFor()
  // The slash in the number can't stand in a file name and becomes an underscore.
  const pdf = await PDFDocument.load(readFileSync(path('Documents', 'TI_7.pdf')))
  // Two copies of two pages each, and one page of photos after them.
  expect(pdf.getPageCount()).toBe(5)
  // In other fonts, Arabic words can't be sought.
  expect(pdf.context.enumerateIndirectObjects().some(([, object]) => /\/BaseFont \/\w+\+Amiri/.test(`${object}`))).toBe(
    true,
  )

  await dialog.getByText('More').click()
  await dialog.getByText('HTML', { exact: true }).click()
  await page.getByText(/^Saved TI_7.html/).waitFor()
  // Without a network, the page can show only what the file itself carries.
  const reader = await (await newBrowser({ offline: true })).newPage()
  await reader.goto(pathToFileURL(path('Documents', 'TI_7.html')).href)
  // Still the number, so the markup in the notes has not run.
  expect(await reader.title()).toBe('TI/7')
  expect(await reader.locator('.copy').allTextContents()).toEqual(['ORIGINAL', 'ORIGINAL', 'TRIPLICATE', 'TRIPLICATE'])
  expect(await reader.locator('.paper').last().textContent()).toContain('Photos')
  // Feet are laid over the pages of a PDF.
  await reader.emulateMedia({ media: 'print' })
  expect(await reader.evaluate(() => getComputedStyle(document.querySelector('main') as Element).backgroundColor)).toBe(
    'rgba(0, 0, 0, 0)',
  )
  // The notes appear as plain text, once in each copy.
  expect(await reader.getByText(TRAP).count()).toBe(2)
  // The fonts have to be inside the file, as nothing can be fetched here.
  expect(await reader.evaluate(() => [...document.fonts].every(({ status }) => status === 'loaded'))).toBe(true)

  await dialog.getByText('Email').click()
  await page.getByLabel('Subject').fill('Pipes & more')
  // A percent sign, a line break and a question mark would each spoil a link if they were not
  // encoded.
  await page.getByLabel('Message').fill('50%\n?')
  await page.getByText('Copy message').click()
  await page.getByText('Message copied').waitFor()
  await page.getByText('Open mail app').click()
  await page.getByRole('dialog').last().getByLabel('Close').click()
  await dialog.getByText('Share').click()
  await page.getByLabel('Message').fill('مرحبا')
  await page.getByText('WhatsApp', { exact: true }).click()
  // The file comes into being with the first call, so it may not be there yet. Keeping lines with
  // a colon drops the empty last one and plain paths. In the chat link, the phone number loses its
  // spaces and the leading 00.
  await expect
    .poll(
      () =>
        existsSync(opened) &&
        readFileSync(opened, 'utf8')
          .split('\n')
          .filter(link => link.includes(':')),
    )
    .toEqual([
      'mailto:sara@example.com?subject=Pipes%20%26%20more&body=50%25%0A%3F',
      'https://wa.me/971501234567?text=%D9%85%D8%B1%D8%AD%D8%A8%D8%A7',
    ])
})

test('a locked document leaves only with its password, its drawing behind it, and comes back as a draft', async () => {
  const { home, path, settings, dataFile, write, replace } = newHome()
  replace('xdg-open', 'exit 0')
  replace('zenity', TAKE_OFFERED)
  const exports = path('USB stick')
  mkdirSync(exports)
  // Has to be written before the start for Quick Export to go to this folder without asking.
  write(`${settings}/config.json`, JSON.stringify({ quickExport: { dir: exports } }))
  const drawing = await PDFDocument.create()
  // Wider than the invoice's A4 page, so the two can be told apart by width.
  drawing.addPage([842, 1191])
  const data = `data:application/pdf;base64,${await drawing.saveAsBase64()}`
  const invoice = {
    id: 'd1',
    type: 'TI',
    number: 'TI/7',
    date: '2026-01-31',
    status: 'sent',
    partyName: 'Amal',
    lines: [{ desc: 'Pipe', qty: 2, price: 10 }],
    pdfs: [{ name: 'Roof.pdf', type: '', size: 900, data }],
    pw: { salt: 'salt', h: docPwHash('rose', 'salt') },
  }
  write(dataFile, storeOf(['Amal'], {}, { docs: [invoice] }))
  const { page } = await start(home)
  const choose = async (name: string) => {
    await page.getByRole('button', { name: 'More actions' }).click()
    await page.getByRole('dialog').getByRole('button', { name }).click()
  }
  await openScreen(page, 'Documents')
  await choose('Quick Export')
  const password = page.getByRole('textbox', { name: 'Password' })
  // Differs from the right password only in its capital, so case must count.
  await password.fill('Rose')
  await password.press('Enter')
  await page.getByText('Wrong password').waitFor()
  // A refused password must not leave even a part of a file behind.
  expect(readdirSync(exports)).toEqual([])
  await password.fill('rose')
  await password.press('Enter')
  await page.getByText(/^Saved to .*TI-7.pdf/).waitFor()
  const pages = (await PDFDocument.load(readFileSync(`${exports}/TI-7.pdf`))).getPages()
  // The invoice comes first, 595 points wide, then the attached drawing with 842.
  expect(pages.map(page => Math.round(page.getWidth()))).toEqual([595, 842])

  await choose('PDF with a password')
  // This password is for the new file. The document's own is not asked for again after it was
  // given once.
  await page.getByLabel(/^Password to open/).fill('falcon 7')
  await page.keyboard.press('Enter')
  await page.getByText(/^Saved TI_7-protected.pdf/).waitFor()
  const locked = readFileSync(path('Documents', 'TI_7-protected.pdf'))
  // Opening it without a password must fail, or the file would be protected in name only.
  await expect(PDFDocument.load(locked)).rejects.toThrow('encrypted')
  expect((await PDFDocument.load(locked, { password: 'falcon 7' })).getPageCount()).toBe(1)

  await choose('Save as file…')
  await page.getByText('Load it with').waitFor()
  // Waits for the chooser before the click that opens it, or the event could be missed.
  const chosen = page.waitForEvent('filechooser')
  await page.getByRole('menuitem', { name: 'File' }).click()
  await page.getByRole('menuitem', { name: 'Load a document from file' }).click()
  await (await chosen).setFiles(path('Documents', 'Tax_Invoice-TI_7.qldoc'))
  await page.getByText('Loaded Tax Invoice TI/7 as a new draft').waitFor()
  expect(await page.getByLabel('Name', { exact: true }).inputValue()).toBe('Amal')
  // The attached drawing has to survive saving and loading along with the fields.
  expect(await page.getByText('Roof.pdf').count()).toBeGreaterThan(0)
})
