/*
 * Shrinks drawn pictures and decodes the data URLs again, to check size, transparency and the
 * refusal of a file that is no picture.
 */
import { expect, test } from 'vitest'
import { shrink } from './pictures'

async function drawing(width: number, height: number) {
  const canvas = new OffscreenCanvas(width, height)
  // Only the left half is filled, with the default black. The last pixel, which look reads, stays
  // transparent.
  canvas.getContext('2d')?.fillRect(0, 0, width / 2, height)
  return new File([await canvas.convertToBlob()], 'logo.png')
}

/** Its size and the red of its last pixel. */
async function look(url: string) {
  const picture = await createImageBitmap(await (await fetch(url)).blob())
  const context = new OffscreenCanvas(picture.width, picture.height).getContext('2d')
  context?.drawImage(picture, 0, 0)
  const [red, , , opaque] = context?.getImageData(picture.width - 1, picture.height - 1, 1, 1).data ?? []
  return [picture.width, picture.height, red, opaque]
}

test('pictures become smaller, never larger, and white where a JPEG knows no transparency', async () => {
  expect(await look(await shrink(await drawing(100, 50), 420, 'image/png'))).toEqual([100, 50, 0, 0])
  // The scale is 320 / 1000, so 501 becomes 160.32 and is rounded to 160. The empty half must come
  // out white and opaque.
  expect(await look(await shrink(await drawing(1000, 501), 320, 'image/jpeg'))).toEqual([320, 160, 255, 255])
  await expect(shrink(new File(['x'], 'notes.txt'), 320, 'image/png')).rejects.toThrow('notes.txt is no picture')
})
