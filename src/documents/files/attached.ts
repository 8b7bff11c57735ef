import { Refusal } from '../../core/access/access'
import type { Doc } from '../../core/trade/documents'
import { _b64, _unb64 } from '../../core/values/base64'

/** A file that belongs to a document, whole in its `data`. */
export interface AttachedFile {
  name: string
  /** Its media type, where that is known. */
  type: string
  /** In bytes. */
  size: number
  /** A data URL. */
  data: string
}

declare module '../../core/trade/documents' {
  interface DocContent {
    /** Joined to the end of its PDF, in this order. */
    pdfs?: AttachedFile[]
    /** What only the staff knows of it. */
    intl?: { status?: string; files?: AttachedFile[] }
  }
}

export type FileKind = 'pdfs' | 'files'

export const MOST_FILES = 5

/** In bytes. */
const LIMITS: Record<FileKind, number> = { pdfs: 2_097_152, files: 1_048_576 }

export const fmtSize = (bytes: number) =>
  bytes > 1_048_576 ? `${(bytes / 1_048_576).toFixed(1)} MB` : `${Math.max(1, Math.round(bytes / 1024))} KB`

/** "%PDF" as it stands in a data URL. */
const isPdf = (data: string) => data.startsWith('data:application/pdf;base64,JVBER')

export const bytesOf = ({ data }: Pick<AttachedFile, 'data'>) => _unb64(data.slice(data.indexOf(',') + 1))

/** A file as documents keep it. Refuses one that is too large, and what is no PDF where others can't be joined. */
export async function attachedFrom(file: File, kind: FileKind): Promise<AttachedFile> {
  const { name, type, size } = file
  if (size > LIMITS[kind]) throw new Refusal(`${name} is larger than ${fmtSize(LIMITS[kind])}`)
  if (kind === 'pdfs' && !/pdf$/i.test(type || name)) throw new Refusal(`${name} is not a PDF`)
  const media = kind === 'pdfs' ? 'application/pdf' : type || 'application/octet-stream'
  const data = `data:${media};base64,${_b64(new Uint8Array(await file.arrayBuffer()))}`
  if (kind === 'pdfs' && !isPdf(data)) throw new Refusal(`${name} is not a valid PDF`)
  return { name: name.slice(0, 120), type, size, data }
}

export const filesOf = ({ pdfs, intl }: Pick<Doc, 'pdfs' | 'intl'>, kind: FileKind): readonly AttachedFile[] =>
  (kind === 'pdfs' ? pdfs : intl?.files) ?? []

export function setFiles(doc: Doc, kind: FileKind, files: AttachedFile[]) {
  if (kind === 'pdfs') doc.pdfs = files
  else setInternal(doc, { files })
}

export function setInternal(doc: Doc, change: Doc['intl']) {
  const intl = { ...doc.intl, ...change }
  doc.intl = intl.status || intl.files?.length ? intl : undefined
}

/** A PDF from elsewhere, if it passes the same tests. */
export function knownPdf({ name, data }: Partial<AttachedFile>): AttachedFile | undefined {
  if (typeof data !== 'string' || !isPdf(data)) return
  const size = Math.floor(((data.length - data.indexOf(',') - 1) * 3) / 4)
  if (size <= LIMITS.pdfs + 2) return { name: String(name).slice(0, 120), type: 'application/pdf', size, data }
}
