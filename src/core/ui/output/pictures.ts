import { Refusal } from '../../access/access'

/** Makes a picture small enough to be kept among the records: at most `max` pixels long. Answers a data URL. */
export async function shrink(file: File, max: number, type: string, quality = 0.82): Promise<string> {
  const picture = new Image()
  picture.src = URL.createObjectURL(file)
  try {
    await picture.decode()
  } catch {
    throw new Refusal(`${file.name} is no picture that this browser can read`)
  } finally {
    URL.revokeObjectURL(picture.src)
  }
  const { naturalWidth, naturalHeight } = picture
  const scale = Math.min(1, max / Math.max(naturalWidth, naturalHeight))
  const canvas = document.createElement('canvas')
  canvas.width = Math.max(1, Math.round(naturalWidth * scale))
  canvas.height = Math.max(1, Math.round(naturalHeight * scale))
  const context = canvas.getContext('2d')
  if (!context) throw new Error('out of memory')
  if (type === 'image/jpeg') {
    // It knows no transparency, and would make it black.
    context.fillStyle = '#fff'
    context.fillRect(0, 0, canvas.width, canvas.height)
  }
  context.imageSmoothingQuality = 'high'
  context.drawImage(picture, 0, 0, canvas.width, canvas.height)
  return canvas.toDataURL(type, quality)
}
