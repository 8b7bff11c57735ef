/*
 * Packs two files and has fflate unpack them, so that makeZip isn't judged by its own reading.
 */
import { unzipSync } from 'fflate'
import { expect, test } from 'vitest'
import { crc32, makeZip } from './zip'

test('any program can unpack the archive', async () => {
  expect(crc32(new TextEncoder().encode('abc'))).toBe(0x352441c2)
  // The Arabic name has more bytes than characters.
  const files = {
    'TI-0001.qldoc': new TextEncoder().encode('{"number":"TI-0001"}'),
    'فاتورة.bin': Uint8Array.of(0, 255, 1),
  }
  const zip = makeZip(Object.entries(files).map(([name, data]) => ({ name, data })))
  expect(unzipSync(new Uint8Array(await zip.arrayBuffer()))).toEqual(files)
})
