/*
 * Gives a file to the user by the first way that is there: the desktop host, then a page around
 * the program, then a plain browser link. Before the last two, a file whose ending is not in KNOWN
 * is packed into a ZIP. False means that the user didn't take it; failures of the host or page
 * become a Refusal with a text to show.
 */
import { Refusal } from '../../access/access'
import { makeZip } from '../../output/zip'
import type { PageServices } from '../../pagehost'
import { wrappable } from '../../wrappable'
import { toast } from '../dialogs'

/** Kinds that get through everywhere. Browsers and pages stop others, unless they are inside an archive. */
const KNOWN = /(^|\.)(gif|png|jpe?g|webp|txt|json|md|docx|pptx|csv|html|svg|pdf|xlsx|zip)$/i

/** Hands a file to the user. Answers whether he took it: he may change his mind. */
export const saveFile = wrappable(async (name: string, data: BlobPart, type?: string): Promise<boolean> => {
  const file = new Blob([data], { type: type ?? (data instanceof Blob ? data.type : 'application/octet-stream') })
  // The desktop gets files of any kind as they are, so this stands before the check of the ending.
  if (globalThis.desktop) return saveOnDesktop(name, file)
  if (KNOWN.test(name)) return download(name, file)
  const bytes = new Uint8Array(await file.arrayBuffer())
  const taken = await download(`${name}.zip`, makeZip([{ name, data: bytes }]))
  if (taken) toast(`Saved inside a ZIP – unzip it to get ${name}`)
  return taken
})

async function saveOnDesktop(name: string, file: Blob): Promise<boolean> {
  const bytes = new Uint8Array(await file.arrayBuffer())
  const saved = await globalThis.desktop?.saveFile(name, bytes).catch(error => {
    throw new Refusal(`Could not save: ${error.message}`)
  })
  if (saved) toast(`Saved ${saved}`, 'ok')
  return Boolean(saved)
}

/**
 * Asked for once and shared by later downloads. A failed request is kept as undefined, so links
 * are used from then on; without a page host nothing is kept.
 */
let downloads: Promise<PageServices['downloads'] | undefined> | undefined

async function download(name: string, file: Blob): Promise<boolean> {
  downloads ??= globalThis.pageHost?.use('downloads').catch(() => undefined)
  const page = await downloads
  if (!page) return startDownload(name, file)
  try {
    await page.save(name, file)
  } catch (error) {
    const { code, message } = error as { code?: string; message?: string }
    if (code !== 'declined') throw new Refusal(`Download not available here: ${message || code}`)
    toast('Download cancelled')
    return false
  }
  toast(`Saved ${name}`, 'ok')
  return true
}

/**
 * True means only that the download was started: a link doesn't tell whether it was finished.
 */
function startDownload(name: string, file: Blob): true {
  const link = document.createElement('a')
  link.download = name
  link.href = URL.createObjectURL(file)
  link.click()
  // The browser may still be asking where to put it.
  setTimeout(() => URL.revokeObjectURL(link.href), 600_000)
  toast(`Downloading ${name}`, 'ok')
  return true
}
