/*
 * Draws a barcode as a short film, gives it to Chromium as its camera, and follows the scan into a
 * tax invoice. The stream that the page gets is kept on `globalThis`, so that the test can ask at
 * the end whether the camera still runs.
 */
import { chromium } from 'playwright'
import { expect, onTestFinished, test } from 'vitest'
import { findBrowser } from '../src/host/window/browser'
import { barcodeSVG } from '../src/printing/code128'
import { newHome } from './desktop'
import { ORIGIN } from './program'

/** A film of one picture, for a browser that takes it for what its camera sees. */
function filmOf(code: string) {
  const [width, height] = [640, 480]
  const row = Buffer.alloc(width, 235)
  // Each module becomes three pixels after a margin of 60: a bar at 10 that is 2 wide blackens
  // bytes 90 to 95. Bars must end by module 193, as `fill` throws beyond 640.
  for (const [, x, bar] of barcodeSVG(code, 1).text.matchAll(/x="(\d+)" y="0" width="(\d+)"/g))
    row.fill(16, 60 + 3 * Number(x), 60 + 3 * (Number(x) + Number(bar)))
  const colours = Buffer.alloc((width * height) / 2, 128)
  const picture = [Buffer.from('FRAME\n'), ...Array<Buffer>(height).fill(row), colours]
  return Buffer.concat([Buffer.from(`YUV4MPEG2 W${width} H${height} F10:1 Ip A1:1 C420jpeg\n`), ...picture, ...picture])
}

test('a barcode before the camera adds its item, and the camera ends with its window', async () => {
  const { path, write } = newHome()
  write(path('code.y4m'), filmOf('6291000999'))
  const browser = await chromium.launch({
    executablePath: findBrowser(),
    args: [
      '--no-sandbox',
      '--use-fake-ui-for-media-stream',
      '--use-fake-device-for-media-stream',
      `--use-file-for-fake-video-capture=${path('code.y4m')}`,
    ],
  })
  onTestFinished(() => browser.close())
  const page = await browser.newPage({ baseURL: ORIGIN })
  await page.addInitScript(() => {
    const { mediaDevices } = navigator
    // `getUserMedia` fails without its own `this`, hence the `bind`.
    const ask = mediaDevices.getUserMedia.bind(mediaDevices)
    mediaDevices.getUserMedia = async wanted => Object.assign(globalThis, { seen: await ask(wanted) }).seen
  })
  await page.goto('/')
  await page.getByRole('button', { name: 'New Document' }).click()
  await page
    .getByRole('menuitem', { name: 'Tax Invoice' })
    .or(page.getByRole('button', { name: 'Tax Invoice', exact: true }))
    .click()
  // The same code scanned again raises the quantity of its line. The message may still be there
  // from the first scan, so the quantity is what tells them apart.
  for (const count of ['1', '2']) {
    await page.getByTitle('Scan with the camera').click()
    await page.getByText('Scanned 6291000999').first().waitFor()
    await expect.poll(() => page.locator('.lines input[id$="-qty"]').first().inputValue()).toBe(count)
  }
  expect(await page.evaluate(() => (globalThis as unknown as { seen: MediaStream }).seen.active)).toBe(false)
})
