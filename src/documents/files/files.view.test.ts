/*
 * Drives attachments, internal notes and PDF output by the names of their actions, as the screen
 * would, and checks what is stored, shown, shared or saved. The modules are installed once, and
 * each test starts with a new company that has one stored invoice. The printing of the document
 * itself is replaced by a single page 100 wide, so every other width in a result comes from an
 * attachment.
 */
import { PDFDocument } from '@cantoo/pdf-lib'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { newCompany } from '../../core/company'
import type { DesktopBridge } from '../../core/host'
import { put } from '../../core/records/records'
import { openStore, storeWith } from '../../core/store'
import type { Doc } from '../../core/trade/documents'
import { closeAllModals } from '../../core/ui/dialogs'
import { htmlToPDF, pdfBlob } from '../../core/ui/output/pdf'
import { saveFile } from '../../core/ui/output/save'
import { listen, render } from '../../core/ui/page'
import { CO, forgetScreen, S } from '../../core/ui/state'
import { run, said } from '../../core/ui/testing'
import { install } from '../../modules'
import { makeDocument } from '../making'
import { storeDocument } from '../storing'

/** A PDF whose pages are so wide. */
async function pdf(...widths: number[]): Promise<Blob> {
  const made = await PDFDocument.create()
  for (const width of widths) made.addPage([width, 100])
  return new Blob([(await made.save()).slice()], { type: 'application/pdf' })
}
/**
 * Takes shared files as well as saved bytes, and answers undefined where nothing arrived, so that
 * the comparison fails instead of the loading.
 */
const widths = async (file?: Blob | Uint8Array) => {
  const bytes = file instanceof Blob ? await file.arrayBuffer() : file
  return bytes && (await PDFDocument.load(bytes)).getPages().map(page => page.getWidth())
}

// Only a real browser lays papers out.
vi.mock('../../core/ui/output/pdf', () => ({
  pdfBlob: vi.fn(() => pdf(100)),
  htmlToPDF: vi.fn(async (_: unknown, name: string, { save = saveFile }) => save(name, await pdf(100))),
}))

const file = (name: string, content: BlobPart) => new File([content], name)
let id: string

// Once for all tests, since installing adds to shared lists: a second time would give every fold
// and badge twice.
install()
listen()
beforeEach(async () => {
  closeAllModals()
  // The A5 paper matters to the last test, which looks for it in both ways of making a PDF.
  openStore(storeWith(newCompany({ settings: { docLook: { TI: { paper: 'A5' } } } })))
  forgetScreen([])
  S.view = 'sales'
  id = storeDocument(
    CO(),
    makeDocument(CO(), 'TI', { partyName: 'Amal', lines: [{ desc: 'Pen', qty: 1, price: 1 }] }),
  ).id
  render()
  // The last test puts a desktop in place, which must not reach another.
  globalThis.desktop = undefined
})

test('files are added to a document until it has five, in the order that its writer wants', async () => {
  await run('editDoc', id)
  const drawings = await Promise.all([1, 2, 3, 4].map(async at => file(`${at}.pdf`, await pdf(at * 100))))
  await run('ebxAdd', 'pdfs', drawings)
  // Four are attached, so there is room for one. The text file fails without using it, 1.pdf
  // becomes the fifth, and 2.pdf meets the limit.
  await run('ebxAdd', 'pdfs', [file('notes.pdf', 'text'), ...drawings.slice(0, 2)])
  expect(said()).toBe('notes.pdf is not a valid PDF · Up to 5 files')
  // The first file has none before it, so this changes nothing.
  await run('ebxMove', 'pdfs', 0, -1)
  await run('ebxMove', 'pdfs', 0, 1)
  // After the swap the list is 2, 1, 3, 4, 1, and this removes the second copy of 1.pdf.
  await run('ebxDel', 'pdfs', 4)
  await run('ebxAdd', 'files', [file('quote.txt', 'cheap')])
  await run('ebxPriv', 'status', 'DONE')
  await run('saveDoc')
  const [doc] = CO().docs
  expect(doc?.pdfs?.map(({ name }) => name)).toEqual(['2.pdf', '1.pdf', '3.pdf', '4.pdf'])
  // The status was set after the file and must not displace it. Nobody is signed in, so the name
  // of who changed it is empty.
  expect(doc).toMatchObject({ intl: { status: 'DONE', files: [{ name: 'quote.txt', size: 5 }] }, modifiedBy: '' })

  await run('editDoc', id)
  await run('ebxDel', 'files', 0)
  await run('ebxPriv', 'status', '')
  await run('saveDoc')
  // With neither a status nor a file left, the whole internal part goes.
  expect(CO().docs[0]?.intl).toBeUndefined()
  // Earlier versions don't hold the same files once more.
  expect(JSON.stringify(CO().docs[0]?.versions ?? [])).not.toContain('JVBER')
})

test('a document tells when it was changed on the clock of its user', async () => {
  // Dubai is four hours ahead of UTC, so 21:00 on 9 May is 01:00 on the 10th: the day has to
  // change with the hour.
  vi.stubEnv('TZ', 'Asia/Dubai')
  onTestFinished(() => void vi.unstubAllEnvs())
  // Put straight into the records, because saving in the editor would stamp the present time.
  put(CO(), 'docs', { ...(CO().docs[0] as Doc), modified: '2026-05-09T21:00:00.000Z', modifiedBy: 'Sana' })
  await run('editDoc', id)
  await run('setFold', 'intl', id)
  expect(document.body.textContent).toContain('Last changed 10 May 2026 01:00 by Sana')
})

test('what is shared, saved and exported has the attached pages; only what reached its folder is noted', async () => {
  await run('editDoc', id)
  await run('ebxAdd', 'pdfs', [file('plan.pdf', await pdf(300, 400))])
  await run('saveDoc')
  const shared: File[] = []
  // Stands in for the sharing of the browser and keeps the files that it is given.
  Object.assign(navigator, {
    canShare: () => true,
    share: async ({ files }: ShareData) => shared.push(...(files ?? [])),
  })
  await run('docShare', id)
  expect(await widths(shared[0])).toEqual([100, 300, 400])

  const saved: [string, Uint8Array][] = []
  // While this is empty, exportFile answers with an empty path, which means that the folder was
  // not found.
  let folder = ''
  globalThis.desktop = {
    quickExport: async () => ({ dir: '/exports' }),
    saveFile: async (...given: [string, Uint8Array]) => {
      saved.push(given)
      return given[0]
    },
    async exportFile(name: string, bytes: Uint8Array) {
      // Something else that is saved meanwhile goes its own way.
      await saveFile('report.pdf', await pdf(700))
      saved.push([folder + name, bytes])
      return folder && folder + name
    },
  } as unknown as DesktopBridge
  const noted = () => CO().audit.filter(({ action }) => action === 'Quick export').length
  await run('quickExport', id)
  expect([said(), noted()]).toEqual(['Quick Export folder not found – choose it again', 0])
  folder = '/exports/'
  await run('quickExport', id)
  expect([said(), noted()]).toEqual([`Saved to /exports/${CO().docs[0]?.number}.pdf`, 1])
  // Each export adds two entries, the report saved meanwhile and then the document. The first two
  // belong to the failed attempt, so the successful one starts at index 2.
  expect(saved.map(([name]) => name).slice(2)).toEqual(['report.pdf', `/exports/${CO().docs[0]?.number}.pdf`])
  expect(await widths(saved[3]?.[1])).toEqual([100, 300, 400])
  expect(await widths(saved[2]?.[1])).toEqual([700])

  await run('docPDFpw', id)
  await run('pdfpwSet', 'password', 'falcon 7')
  await run('pdfPwSave', id)
  // Index 4 is the next save after the four entries of the exports.
  expect(saved[4]?.[0]).toMatch(/-protected.pdf$/)
  // Both have the paper of their type.
  expect(vi.mocked(pdfBlob).mock.lastCall?.[2]).toMatchObject({ paper: 'A5' })
  expect(vi.mocked(htmlToPDF).mock.lastCall?.[2]).toMatchObject({ paper: 'A5', password: 'falcon 7' })
})
