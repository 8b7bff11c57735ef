import { Refusal } from '../core/access/access'
import type { Company } from '../core/company'
import { decode } from '../core/output/bytes'
import { UNKNOWN } from '../core/output/pdf/fonts'
import { pdfText } from '../core/output/pdf/pdf'
import { LARGEST } from '../core/output/sheets'
import { feature } from '../core/settings/features'
import { _hex, sha256Bytes } from '../core/values/sha256'
import { docDuplicates, suggestCategory } from './bills'
import { type PaperReading, readPaper } from './paper'
import { aiRead, type ReadingService } from './service'
import { matchSupplier } from './suppliers'
import { readUBL } from './ubl'

feature('docread', { group: 'Buying & spending', label: 'Read supplier invoices & receipts (XML, PDF, photo)' })

/** What a supplier's file says, and what the company knows of it. */
export interface DocumentReading extends PaperReading {
  src: 'xml' | 'text' | 'ai'
  file: File
  /** The SHA-256 of the file. */
  hash: string
  dups: string[]
  cat: { cat: string; why: string }
  supplierId: string
}

/** A PDF with less than that is a scan. */
const LEAST = 30

async function readFile(
  company: Company,
  file: File,
  bytes: Uint8Array,
  service?: Partial<ReadingService>,
): Promise<PaperReading & Pick<DocumentReading, 'src'>> {
  const is = (type: RegExp, name: RegExp) => type.test(file.type) || name.test(file.name)
  if (is(/xml/i, /\.xml$/i)) return { ...readUBL(decode(bytes)), unsure: [], src: 'xml' }
  if (is(/pdf/i, /\.pdf$/i)) {
    const lines = await pdfText(file).catch(() => [])
    const text = lines.flatMap(cells => cells.map(cell => cell.text)).join('')
    if (text.replaceAll(UNKNOWN, '').replace(/\s/g, '').length > LEAST)
      return { ...readPaper(company, lines), src: 'text' }
  } else if (!is(/^image\//i, /\.(jpe?g|png|webp)$/i))
    throw new Refusal('Use an XML e-invoice, a PDF or a photo (JPG / PNG)')
  if (!service) throw new Refusal('A photo or a scan: it is sent to the reading service when you press “Read”')
  return { ...(await aiRead(company, file, service)), src: 'ai' }
}

/** What the company knows of a document by now. */
export function lookUp(company: Company, reading: PaperReading, hash: string) {
  const supplier = matchSupplier(company, reading)
  return {
    dups: docDuplicates(company, reading, hash, supplier),
    cat: suggestCategory(company, reading, supplier),
    supplierId: supplier?.id ?? '',
  }
}

/** Reads a supplier's e-invoice, PDF or photo. Only what isn't text goes to the service, if there is one. */
export async function readDocument(
  company: Company,
  file: File,
  service?: Partial<ReadingService>,
): Promise<DocumentReading> {
  if (file.size > LARGEST) throw new Refusal('This file is larger than 15 MB')
  const bytes = new Uint8Array(await file.arrayBuffer())
  const reading = await readFile(company, file, bytes, service)
  const hash = _hex(sha256Bytes(bytes))
  return { ...reading, file, hash, ...lookUp(company, reading, hash) }
}
