import { drawnOn } from './drawn'
import { openFile } from './file'
import type { Font } from './fonts'
import { type Cell, linesOf } from './lines'
import type { Dict } from './syntax'

/** The lines of a PDF, page by page. None where it has a password, or consists of pictures. */
export function readPdf(bytes: Uint8Array): Cell[][] {
  const file = openFile(bytes)
  // Many pages share their fonts; two that have the same name on different pages are others.
  const fonts = new Map<Dict, Font>()
  return file.pages.flatMap(page => linesOf(drawnOn(file, page, fonts)))
}
