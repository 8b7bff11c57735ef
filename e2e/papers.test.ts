import { existsSync, readFileSync } from 'node:fs'
import { pathToFileURL } from 'node:url'
import { PDFDocument } from '@cantoo/pdf-lib'
import { expect, test } from 'vitest'
import { newHome, start, storeOf, TAKE_OFFERED } from './desktop'
import { newBrowser } from './program'
import { openScreen } from './screens'

const TRAP = '</title></style><img src=x onerror="document.title=1"><script>document.title=1</script>'
const PHOTO =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNkYPj/HwADBwIAMCbHYQAAAABJRU5ErkJggg=='

test('a document leaves the program as a PDF, a page of its own, a mail and a chat', async () => {
  const { home, path, dataFile, write, replace } = newHome()
  const opened = path('opened')
  replace('xdg-open', `echo "$1" >> "${opened}"`)
  replace('zenity', TAKE_OFFERED)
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
  const pdf = await PDFDocument.load(readFileSync(path('Documents', 'TI_7.pdf')))
  expect(pdf.getPageCount()).toBe(5)

  await dialog.getByText('More').click()
  await dialog.getByText('HTML', { exact: true }).click()
  await page.getByText(/^Saved TI_7.html/).waitFor()
  const reader = await (await newBrowser({ offline: true })).newPage()
  await reader.goto(pathToFileURL(path('Documents', 'TI_7.html')).href)
  expect(await reader.title()).toBe('TI/7')
  expect(await reader.locator('.copy').allTextContents()).toEqual(['ORIGINAL', 'ORIGINAL', 'TRIPLICATE', 'TRIPLICATE'])
  expect(await reader.locator('.paper').last().textContent()).toContain('Photos')
  expect(await reader.getByText(TRAP).count()).toBe(2)
  expect(await reader.evaluate(() => [...document.fonts].every(({ status }) => status === 'loaded'))).toBe(true)

  await dialog.getByText('Email').click()
  await page.getByLabel('Subject').fill('Pipes & more')
  await page.getByLabel('Message').fill('50%\n?')
  await page.getByText('Copy message').click()
  await page.getByText('Message copied').waitFor()
  await page.getByText('Open mail app').click()
  await page.getByRole('dialog').last().getByLabel('Close').click()
  await dialog.getByText('Share').click()
  await page.getByLabel('Message').fill('مرحبا')
  await page.getByText('WhatsApp', { exact: true }).click()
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
