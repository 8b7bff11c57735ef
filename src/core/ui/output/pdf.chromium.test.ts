/*
 * Makes PDFs by both ways of drawing, pictures in the browser and text from a desktop bridge, and
 * loads them again to check page counts, sizes, titles and locks. Which way is taken depends on
 * globalThis.desktop at the time of the call, so the test that sets it must also clear it. The
 * store is opened first, because the company's name and its wishes for locking are read from
 * there.
 */
import { PDFDocument } from '@cantoo/pdf-lib'
import { beforeAll, expect, onTestFinished, test } from 'vitest'
import { commands } from 'vitest/browser'
import type { DesktopBridge } from '../../host'
import { choose } from '../../records/records'
import { freshState } from '../../sample/sample'
import { openStore } from '../../store'
import { _unb64 } from '../../values/base64'
import { html } from '../../values/html'
import { CO } from '../state'
import { htmlToPDF, pdfBlob } from './pdf'
import type { PdfRequest } from './pdfpages'

const rows = Array.from({ length: 90 }, (_, at) => html`<tr><td>${at}</td></tr>`)
const list = html`<h1>Items</h1><table>${rows}</table>`

async function saved(request: PdfRequest & { password?: string }) {
  let file = new Blob()
  // With its own save function the finished file lands in a variable instead of going to saveFile.
  // This path also seals the PDF, which pdfBlob doesn't.
  await htmlToPDF(list, 'Items.pdf', {
    ...request,
    save: (_, pdf) => {
      file = pdf
    },
  })
  return file.arrayBuffer()
}

beforeAll(() => openStore(freshState()))

test('a long list takes several pages of the chosen paper', async () => {
  const pdf = await PDFDocument.load(await saved({ paper: 'A5', landscape: true, pageNums: true }))
  const { width, height } = pdf.getPage(0).getSize()
  // 148 mm are 419.5 points. Here the height follows from the whole dots of a canvas and ends just
  // below that, so it rounds to 419; the desktop's pages round to 420.
  expect([pdf.getPageCount(), Math.round(width), Math.round(height)]).toEqual([5, 595, 419])
  expect([pdf.getTitle(), pdf.getAuthor()]).toEqual(['Items', CO().settings.name])

  // Only one row stands in the markup, and all 90 come separately to be filled in. The page count
  // must be the same as for the list laid out at once.
  const widest = html`<h1>Items</h1><table><tbody>${rows[89]}</tbody></table>`
  const laid = await pdfBlob(widest, 'Items', { paper: 'A5', landscape: true, rows })
  expect((await PDFDocument.load(await laid.arrayBuffer())).getPageCount()).toBe(5)
})

declare module 'vitest/browser' {
  interface BrowserCommands {
    drawPDF(page: string): Promise<string>
  }
}

test('the desktop program gives each paper its size, numbers all pages, and locks them', async () => {
  globalThis.desktop = { pdf: async (page: string) => _unb64(await commands.drawPDF(page)) } as DesktopBridge
  // Without this, the next test would draw through the bridge as well.
  onTestFinished(() => {
    globalThis.desktop = undefined
  })
  const sizes = async (file: Blob, password?: string) =>
    (await PDFDocument.load(await file.arrayBuffer(), { password }))
      .getPages()
      .map(page => `${Math.round(page.getWidth())}x${Math.round(page.getHeight())}`)

  const receipt = html`<p>Thank you</p>`
  // 80 mm are 227 points. Cutting off the four characters "227x" leaves the height, which must
  // grow with the text of each receipt.
  const [short, long] = await sizes(await pdfBlob([receipt, html`${receipt}${receipt}`], 'Receipts', { receipt: '80' }))
  expect(short).toMatch(/^227x/)
  expect(Number(long?.slice(4))).toBeGreaterThan(Number(short?.slice(4)))

  const locked = await saved({ paper: 'A5', landscape: true, pageNums: true, password: 'camel 7' })
  await expect(PDFDocument.load(locked)).rejects.toThrow('encrypted')
  expect(await sizes(new Blob([locked]), 'camel 7')).toEqual(Array(5).fill('595x420'))
})

test('a password and the wishes of the company lock what is saved, and nothing else', async () => {
  const locked = await saved({ password: 'camel 7' })
  await expect(PDFDocument.load(locked)).rejects.toThrow('encrypted')
  expect((await PDFDocument.load(locked, { password: 'camel 7' })).getPageCount()).toBe(2)

  // No password is given this time: the company's wish alone has to lock the file.
  choose(CO(), { pdfSec: { noEdit: true } })
  await expect(PDFDocument.load(await saved({}))).rejects.toThrow('encrypted')
  const open = await pdfBlob(list, 'Items')
  expect((await PDFDocument.load(await open.arrayBuffer())).getPageCount()).toBe(2)
})
