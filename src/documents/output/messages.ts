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

/** A number as it is dialled from abroad. Mobile numbers of the Emirates are often written without their country. */
export function waNum(phone: string): string {
  const digits = phone.replace(/\D/g, '').replace(/^00/, '')
  return /^(05\d{8}|5\d{8})$/.test(digits) ? `971${digits.replace(/^0/, '')}` : digits
}

/** Opens a chat with a number; without one, the user chooses somebody. */
export const chatLink = (phone: string, text: string) =>
  `https://wa.me/${waNum(phone)}?text=${encodeURIComponent(text)}`
