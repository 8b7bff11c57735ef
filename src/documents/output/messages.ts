import type { Company } from '../../core/company'
import { money } from '../../core/money/money'
import { firstSettings } from '../../core/settings/settings'
import { typeName } from '../../core/trade/doctypes'
import { type Doc, docTotals } from '../../core/trade/documents'
import { fdate } from '../../core/values/dates'
import { fillTokens } from '../tokens'

declare module '../../core/settings/settings' {
  interface Settings {
    /** What goes with a document. */
    mailSubject: string
    mailBody: string
  }
}
firstSettings({
  mailSubject: '{type} {number} from {company}',
  mailBody:
    'Dear {customer},\n\nPlease find attached {type} {number} dated {date} for {total}.\n\nThank you,\n{company}',
})

/** An e-mail for the user's own mail program. */
export interface Message {
  to: string
  subj: string
  body: string
}

const totalOf = (company: Company, doc: Doc) => money(company, docTotals(company, doc).total, doc.cur)

/** What goes with a document, as the company's settings word it. */
export function messageFor(company: Company, doc: Doc): Message {
  const { mailSubject, mailBody } = company.settings
  // The paper says what the whole document comes to, even when some of it is paid.
  const fill = (text: string) =>
    fillTokens(
      company,
      text.replaceAll('{total}', () => totalOf(company, doc)),
      doc,
    )
  return { to: doc.partyEmail ?? '', subj: fill(mailSubject), body: fill(mailBody) }
}

/** What a document is, in one line. */
export function shareText(company: Company, doc: Doc): string {
  const { type, number, due } = doc
  const name = `${typeName(company, type)} ${number} – ${totalOf(company, doc)}`
  return [name, due && `due ${fdate(company, due)}`, company.settings.name].filter(Boolean).join(' · ')
}

/** Opens the user's mail program. Only the addresses themselves may say who else gets it. */
export const mailLink = ({ to, subj, body }: Message) =>
  `mailto:${encodeURIComponent(to).replace(/%(40|2C)/g, decodeURIComponent)}?subject=${encodeURIComponent(subj)}&body=${encodeURIComponent(body)}`

/** Mobile numbers as people write them at home, and what comes before them from abroad. */
const EMIRATES = ['971', /^0?(5\d{8})$/] as const
const MOBILES: Record<string, readonly [code: string, number: RegExp]> = {
  AE: EMIRATES,
  SA: ['966', /^0?(5\d{8})$/],
  BH: ['973', /^([36]\d{7})$/],
  OM: ['968', /^([79]\d{7})$/],
  QA: ['974', /^([3-7]\d{7})$/],
  KW: ['965', /^([4-69]\d{7})$/],
  IN: ['91', /^0?([6-9]\d{9})$/],
  PK: ['92', /^0?(3\d{9})$/],
  GB: ['44', /^0?(7\d{9})$/],
}

/** A number as it is dialled from abroad. One without a country is of the company's own. */
export function waNum({ settings }: Company, phone: string): string {
  const digits = phone.replace(/\D/g, '')
  if (/^\D*(\+|00)/.test(phone)) return digits.replace(/^00/, '')
  const [code, number] = MOBILES[settings.country] ?? EMIRATES
  return digits.replace(number, `${code}$1`)
}

/** Opens a chat with a number; without one, the user chooses somebody. */
export const chatLink = (company: Company, phone: string, text: string) =>
  `https://wa.me/${waNum(company, phone)}?text=${encodeURIComponent(text)}`
