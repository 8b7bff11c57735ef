import type { BarcodeDetector } from 'barcode-detector/ponyfill'
import { Refusal } from '../access/access'
import { type Html, html } from '../values/html'
import { action, onClick } from './actions'
import { closeModal, openModal, toast } from './dialogs'
import { drawButton } from './list/table'
import { render, trigger } from './page'

/** Only over https, and where there may be one. */
export const hasCamera = () => Boolean(globalThis.navigator?.mediaDevices?.getUserMedia)

const FORMATS = [
  ...(['ean_13', 'ean_8', 'upc_a', 'upc_e', 'code_128', 'code_39', 'code_93'] as const),
  ...(['itf', 'codabar', 'qr_code', 'data_matrix'] as const),
]

let detector: Promise<BarcodeDetector> | undefined

/** Reads codes in pictures. It is large, and loaded when somebody scans. */
async function load(): Promise<BarcodeDetector> {
  const [{ BarcodeDetector, prepareZXingModule }, { default: wasm }] = await Promise.all([
    import('barcode-detector/ponyfill'),
    import('zxing-wasm/reader/zxing_reader.wasm?url'),
  ])
  prepareZXingModule({ overrides: { locateFile: () => wasm } })
  return new BarcodeDetector({ formats: FORMATS })
}

/** Between two looks, in ms. */
const PAUSE = 220

/** Looks at what the camera sees until there is a code, or until nobody waits for one any more. */
async function findCode(video: HTMLVideoElement, isOpen: () => boolean): Promise<string | undefined> {
  await video.play()
  detector ??= load().catch(() => {
    detector = undefined
    throw new Error('Barcode reader could not load')
  })
  const reader = await detector
  while (isOpen()) {
    // A picture that can't be read is like one without a code.
    const [found] = await reader.detect(video).catch(() => [])
    if (found?.rawValue) return found.rawValue
    await new Promise(goOn => setTimeout(goOn, PAUSE))
  }
}

const drawView = () => html`
  <div class="stack">
    <div data-own><video id="camera" muted playsinline aria-label="What the camera sees"></video></div>
    <p>Hold the barcode in front of the camera…</p>
  </div>`

/** Shows what the camera sees until there is a code. Answers nothing where the window was closed before. */
export async function scanCode(): Promise<string | undefined> {
  if (!hasCamera()) throw new Refusal('This device has no camera access')
  const failed = ({ message }: Error) => {
    throw new Refusal(`Camera: ${message}`)
  }
  const stream = await navigator.mediaDevices.getUserMedia({ video: { facingMode: 'environment' } }).catch(failed)
  let isOpen = true
  const closed = () => {
    isOpen = false
  }
  openModal('Scan with the camera', drawView, { nofocus: true, closed })
  render()
  const video = document.querySelector('#camera') as HTMLVideoElement
  video.srcObject = stream
  try {
    const code = await findCode(video, () => isOpen).catch(error => isOpen && failed(error))
    if (!code) return
    navigator.vibrate?.(60)
    toast(`Scanned ${code}`, 'ok')
    return code
  } finally {
    for (const track of stream.getTracks()) track.stop()
    if (isOpen) closeModal()
  }
}

/** Scans into a field, as a scanner would type there. */
const camScan = action('camScan', {}, async (id: string) => {
  const code = await scanCode()
  // Nothing can be typed behind a window.
  render()
  const field = document.getElementById(id)
  if (!code || !(field instanceof HTMLInputElement)) return
  field.focus()
  field.value = code
  for (const event of ['input', 'enter']) trigger(event, field)
})

/** Stands behind a field that codes are scanned into. */
export const drawCamera = (id: string): Html | false =>
  hasCamera() && drawButton('Scan with the camera', 'camera', onClick(camScan, id))
