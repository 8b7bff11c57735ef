/*
 * Sends files through saveFile by the three ways they can take: a stubbed desktop host, a link
 * that the browser downloads, and a stubbed page host. Global stubs pick the way, and the outcome
 * is read from the answer and the newest toast. The page host comes last because save.ts keeps its
 * services once it has them, and taking the stub away doesn't clear them.
 */
import { unzipSync } from 'fflate'
import { afterEach, expect, test, vi } from 'vitest'
import { drawOver } from '../dialogs'
import { saveFile } from './save'

/** The newest message. */
const told = () =>
  drawOver()
    .text.match(/(?<=class="toast [^>]*>)[^<]*/g)
    ?.at(-1)

afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

test('on the desktop the user chooses the place, or changes his mind', async () => {
  const host = { saveFile: vi.fn(async () => 'invoice.qldoc') }
  vi.stubGlobal('desktop', host)
  expect(await saveFile('TI-1.qldoc', '{}')).toBe(true)
  expect(host.saveFile).toHaveBeenCalledWith('TI-1.qldoc', Uint8Array.of(123, 125))
  expect(told()).toBe('Saved invoice.qldoc')

  // An empty name from the host counts as a change of mind: the answer is false, without an error.
  host.saveFile.mockResolvedValue('')
  expect(await saveFile('a.pdf', 'x')).toBe(false)
  host.saveFile.mockRejectedValue(new Error('disk full'))
  await expect(saveFile('a.pdf', 'x')).rejects.toThrow('Could not save: disk full')
})

test('a browser gets unusual files inside an archive', async () => {
  const files: [name: string, file: Blob][] = []
  const offer = vi.spyOn(URL, 'createObjectURL')
  // Nothing is really downloaded: the click only notes the link's name and the blob that an
  // address was last made for.
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) {
    files.push([this.download, offer.mock.lastCall?.[0] as Blob])
  })
  await saveFile('Backup.JSON', '{}', 'application/json')
  expect(files[0]).toEqual(['Backup.JSON', new Blob(['{}'], { type: 'application/json' })])

  await saveFile('TI-1.qldoc', '{}')
  expect(told()).toBe('Saved inside a ZIP – unzip it to get TI-1.qldoc')
  const [name, archive] = files[1] ?? []
  expect(name).toBe('TI-1.qldoc.zip')
  const entries = unzipSync(new Uint8Array((await archive?.arrayBuffer()) ?? []))
  expect(entries).toEqual({ 'TI-1.qldoc': Uint8Array.of(123, 125) })
})

test('a page around the program takes files itself, if its user agrees', async () => {
  const save = vi.fn(async () => {})
  vi.stubGlobal('pageHost', { use: async () => ({ save }) })
  expect(await saveFile('a.pdf', 'x')).toBe(true)
  expect(told()).toBe('Saved a.pdf')

  // Only this code is a change of mind. Any other is a failure, and is named in the message when
  // the error brings no text.
  save.mockRejectedValue({ code: 'declined' })
  expect(await saveFile('a.pdf', 'x')).toBe(false)
  save.mockRejectedValue({ code: 'too_large' })
  await expect(saveFile('a.pdf', 'x')).rejects.toThrow('Download not available here: too_large')
})
