import type { Company } from '../company'
import { firstSettings } from '../settings/settings'

declare module '../settings/settings' {
  interface Settings {
    /** What nobody may do with the PDFs that the company saves. */
    pdfSec: { noPrint?: boolean; noCopy?: boolean; noEdit?: boolean }
  }
}
firstSettings({ pdfSec: {} })

export type PdfRight = 'print' | 'copy' | 'modify' | 'annot-forms'

/** What is left to the readers of a saved PDF; nothing when they may do everything. */
export function pdfSecPerms({ settings }: Company): PdfRight[] | undefined {
  const { noPrint, noCopy, noEdit } = settings.pdfSec
  if (!noPrint && !noCopy && !noEdit) return
  const left: PdfRight[] = []
  if (!noPrint) left.push('print')
  if (!noCopy) left.push('copy')
  if (!noEdit) left.push('modify', 'annot-forms')
  return left
}
