/*
 * Runs the built program twice on one home, to see that what was entered in the first run holds in
 * the second. `end` sends SIGTERM and waits for the exit, so the second `start` can only know what
 * reached the disk. The results are then read where a customer would see them: in a saved HTML
 * invoice, or in the paper on the screen.
 */
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { newHome, start, TAKE_OFFERED } from './desktop'

const LOGO = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNkYPj/HwADBwIAMCbHYQAAAABJRU5ErkJggg==',
  'base64',
)

test('from an empty folder to a tax invoice with the user’s own name, tax number and logo', async () => {
  const { home, path, write, replace } = newHome()
  // The program's search path begins with the home's `bin`, so this script answers in the place of
  // the file dialog and saves under the offered name.
  replace('zenity', TAKE_OFFERED)
  write(path('logo.png'), LOGO)
  const { page, end } = await start(home)
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  await button('Make my company').click()
  await page.keyboard.type('Gulf Tools LLC\n')
  await page.getByLabel('TRN / tax number').fill('100123456700003')
  await page.locator('#up_logo').setInputFiles(path('logo.png'))
  // The address of the picture is kept as text, and the saved invoice must contain the very same
  // one.
  const logo = await page.getByRole('img', { name: 'Logo' }).getAttribute('src')
  await page.getByRole('tab', { name: 'Numbering' }).click()
  await page.locator('#number-TI-prefix').fill('GT/')
  await page.keyboard.press('Tab')
  await page.getByText('GT/0001').waitFor()
  await end()

  const { page: next } = await start(home)
  await next.locator('#nav').waitFor()
  await next.keyboard.press('Alt+n')
  await next.getByLabel('Name', { exact: true }).fill('Walk-in Builder')
  await next.getByLabel('Description').first().fill('Bracket')
  await next.getByLabel('Price', { exact: true }).fill('100')
  await next.getByRole('button', { name: 'Save', exact: true }).click()
  await next.getByRole('button', { name: 'View' }).click()
  await next.getByRole('dialog').getByText('More').click()
  await next.getByText('HTML', { exact: true }).click()
  // The number is GT/0001, but a slash can't stand in a file name, so the file has an underscore.
  await next.getByText(/^Saved GT_0001.html/).waitFor()
  const paper = readFileSync(path('Documents', 'GT_0001.html'), 'utf8')
  // 100 and 5 % tax make 105.00.
  for (const part of ['Gulf Tools LLC', '100123456700003', logo, 'AED 105.00']) expect(paper).toContain(part)
})

test('what was chosen for papers and for the screen holds after a restart', async () => {
  const { home } = newHome()
  const { page, end } = await start(home)
  await page.locator('#nav .tile').getByText('Settings', { exact: true }).click()
  await page.getByRole('tab', { name: 'Layout & colours' }).click()
  await page.getByRole('button', { name: 'Side stripe' }).click()
  await page.getByLabel('Footer text').fill('See you soon')
  await page.getByLabel('Text & button size').selectOption('125%')
  await page.getByLabel('Start page').selectOption('Item List')
  await page.getByRole('button', { name: 'Dark', exact: true }).click()
  await page.getByRole('tab', { name: 'Document checklist' }).click()
  await page.locator('#opt-tSub').getByLabel('Tax Invoice').uncheck()
  await end()

  const { page: next } = await start(home)
  await next.getByRole('heading', { name: 'Item List', level: 1 }).waitFor()
  const { className, style } = await next.evaluate(() => ({
    className: document.body.className,
    style: document.body.style.zoom,
  }))
  // The size of 125% arrives as a zoom of 1.25 on the body.
  expect([className.includes('th-dark'), style]).toEqual([true, '1.25'])
  await next.locator('#nav .tile').getByText('Documents', { exact: true }).click()
  await next.locator('tr[data-rid]').filter({ hasText: 'TI-2026-0038' }).getByRole('button', { name: 'View' }).click()
  const paper = next.locator('dialog .paper')
  // `count` doesn't wait. Only once the footer is there does a count of 0 mean that the subtotal
  // was left out, and not that the paper is still being drawn.
  await paper.getByText('See you soon').waitFor()
  expect([await paper.getAttribute('class'), await paper.getByText('Subtotal').count()]).toEqual([
    expect.stringContaining('l2'),
    0,
  ])
})
