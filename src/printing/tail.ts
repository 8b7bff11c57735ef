/*
 * Gathers what stands below the sums of a printed document: notes, places for stamp and signature,
 * and the footer. tailOf takes notes and terms from the document but pictures and footer from the
 * company's settings. Most parts appear only if the options of the type allow them.
 */
import type { Company } from '../core/company'
import { docOpt } from '../core/settings/docoptions'
import type { Doc } from '../core/trade/documents'
import { type Html, pictureOf } from '../core/values/html'
import { L } from '../documents/settings/labels'
import { fillTokens } from '../documents/tokens'
import { formatNotes } from './notes'

/** The lower part of a printed document. */
export interface Tail {
  notes: Note[]
  signs: Sign[]
  footer: string
}

export interface Note {
  label: string
  text: Html | string
}

/** Room for a signature or a stamp. */
export interface Sign {
  key: 'chop' | 'sign'
  label: string
  /** Without one, somebody signs by hand. */
  picture: string
}

/** They are signed by whoever receives the goods. */
const SIGNED_BY_HAND = ['DN', 'PS', 'PO']

export function tailOf(company: Company, doc: Doc): Tail {
  const { settings } = company
  const { type, cnReason, notes, terms } = doc
  const shows = (key: string) => docOpt(company, type, key)
  const label = (key: string) => L(company, key) ?? ''
  const texts: Note[] = []
  // The reason of a credit note has no option of its own and is printed whenever it is filled in.
  if (type === 'CN' && cnReason) texts.push({ label: 'Reason', text: cnReason })
  // Tokens are filled in first, so formatNotes works on the finished text. Terms are not
  // formatted.
  if (shows('notes') && notes) texts.push({ label: label('notes'), text: formatNotes(fillTokens(company, notes, doc)) })
  if (shows('terms') && terms) texts.push({ label: label('terms'), text: fillTokens(company, terms, doc) })

  const signs: Sign[] = []
  const [chop, signature] = [pictureOf(settings.chop), pictureOf(settings.signature)]
  if (doc.showSign && shows('chop') && chop) signs.push({ key: 'chop', label: label('chop'), picture: chop })
  // A stamp needs a picture, but a signature may be an empty space on the types that are signed by
  // hand.
  if (doc.showSign && shows('sign') && (signature || SIGNED_BY_HAND.includes(type)))
    signs.push({ key: 'sign', label: label('signature'), picture: signature })
  return { notes: texts, signs, footer: shows('footer') ? fillTokens(company, settings.footer, doc) : '' }
}
