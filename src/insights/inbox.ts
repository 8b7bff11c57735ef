import { Refusal } from '../core/access/access'
import type { Company } from '../core/company'
import { firstSettings } from '../core/settings/settings'
import { _unb64 } from '../core/values/base64'
import { gid } from '../core/values/values'
import { type DocumentReading, readDocument } from './reading'
import type { ReadingService } from './service'

declare module '../core/settings/settings' {
  interface Settings {
    /** The folder where the e-mail program puts suppliers' invoices. */
    inboxDir: string
  }
}
firstSettings({ inboxDir: '' })

/** A supplier's document that waits until somebody makes a bill of it, or skips it. */
export interface InboxEntry {
  id: string
  file: File
  /** The file that it came in: itself, or an e-mail. */
  from: File
  /** Where that one lies, if it wasn't chosen by hand. */
  dir?: string
  reading?: DocumentReading
  /** Why it couldn't be read. */
  fault?: string
  /** Its user was told that it seems to be there already. */
  isWarned?: boolean
}

const TYPES: Readonly<Record<string, string>> = {
  pdf: 'application/pdf',
  xml: 'application/xml',
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
}
const typeOf = (name: string) => TYPES[/[^.]*$/.exec(name)?.[0].toLowerCase() ?? '']
const isMail = (name: string) => /\.eml$/i.test(name)

const fileOf = (name: string, content: BlobPart) =>
  new File([content], name, { type: typeOf(name) ?? 'message/rfc822' })
export const b64File = (name: string, content: string) => fileOf(name, _unb64(content))

/** The documents that are attached to an e-mail, also within others that it forwards. */
export async function emlParts(mail: Blob): Promise<File[]> {
  const { default: PostalMime } = await import('postal-mime')
  const { attachments } = await PostalMime.parse(mail)
  const files = await Promise.all(
    attachments.map(async ({ filename, mimeType, related, content }) => {
      const name = filename ?? ''
      // Pictures within the text are logos.
      if (related && mimeType.startsWith('image/')) return []
      if (isMail(name)) return emlParts(new Blob([content as BlobPart]))
      return typeOf(name) ? [fileOf(name, content as BlobPart)] : []
    }),
  )
  return files.flat()
}

/** Reads a document anew, where it couldn't be read before or somebody has to ask for it. */
export async function readEntry(
  company: Company,
  { reading, fault, ...entry }: InboxEntry,
  service?: Partial<ReadingService>,
): Promise<InboxEntry> {
  try {
    return { ...entry, reading: await readDocument(company, entry.file, service) }
  } catch (error) {
    if (!(error instanceof Refusal)) console.error(error)
    return { ...entry, fault: error instanceof Refusal ? error.message : 'This file can’t be read' }
  }
}

/** Reads files one after another: of an e-mail, what is attached to it. */
export async function inboxRead(
  company: Company,
  files: readonly File[],
  service?: Partial<ReadingService>,
  dir?: string,
): Promise<InboxEntry[]> {
  const entries: InboxEntry[] = []
  for (const from of files) {
    const entryOf = (file: File): InboxEntry => ({ id: `ib${gid()}`, file, from, dir })
    const parts = isMail(from.name) ? await emlParts(from).catch(() => []) : [from]
    if (!parts.length) entries.push({ ...entryOf(from), fault: 'No invoice is attached to this e-mail' })
    for (const file of parts) entries.push(await readEntry(company, entryOf(file), service))
  }
  return entries
}
