/*
 * Decides which documents go out as e-invoices and tells what still stands in the way of one.
 * `peppolCheck` gathers the parties, the totals and the sold lines, and pairs each message with a
 * condition that is true when the rule is broken. It returns the messages of the broken rules, so
 * an empty list means that none was.
 */
import type { Company } from '../../core/company'
import { bearsNoTax } from '../../core/money/packs'
import { type Doc, docTotals } from '../../core/trade/documents'
import { num } from '../../core/values/values'
import { categoryOf, soldLines, toDirhams } from './figures'
import { peppolParties } from './parties'

const TYPES = ['TI', 'INV', 'CN', 'DBN']

/** Whether a document goes out as an e-invoice. One that was taken over did so, if at all, from the program before. */
export const isEinvoice = ({ type, opening }: Doc) => TYPES.includes(type) && !opening

/**
 * Anchored at both ends: fifteen digits and nothing else, so a space or a prefix fails.
 */
const isTrn = (text: string) => /^\d{15}$/.test(text)
const isEndpoint = (text: string) => /^\d{10}$/.test(text)

/** What has to be put right before a provider accepts a document. */
export function peppolCheck(company: Company, doc: Doc): string[] {
  const { seller, buyer } = peppolParties(company, doc)
  const { type, due, ref, cnReason, ptx, opening } = doc
  const { total, extra } = docTotals(company, doc)
  const isCredit = type === 'CN'
  // The order of the rows is the order of the messages. Some rules wait for another value: a
  // missing licence is told once, without a second message about its authority, and a credit note
  // is asked for a reference and a reason but for no due date.
  const problems: [fails: boolean, text: string][] = [
    [!TYPES.includes(type), 'Only Tax Invoice, Invoice, Credit Note and Debit Note are sent as e-invoices'],
    [opening === true, 'It was taken over from another program: its e-invoice belongs there'],
    [!isTrn(seller.trn), 'Your TRN must be 15 digits (Settings → Company)'],
    [!isEndpoint(seller.endpoint), 'Your Peppol endpoint (TIN) must be 10 digits (Settings → Peppol)'],
    [!seller.licence, 'Your trade licence number is missing (Settings → Peppol)'],
    [Boolean(seller.licence && !seller.authority), 'Licence issuing authority is missing (Settings → Peppol)'],
    [!seller.emirate, 'Your emirate is missing (Settings → Peppol)'],
    [!seller.city, 'Your city is missing (Settings → Peppol)'],
    [!buyer.name, 'Buyer name is missing'],
    [!isEndpoint(buyer.endpoint), 'Buyer Peppol endpoint must be 10 digits (customer record)'],
    [Boolean(buyer.trn) && !isTrn(buyer.trn), 'Buyer TRN must be 15 digits'],
    [!buyer.emirate && buyer.country === 'AE', 'Buyer emirate is missing (customer record → Emirate)'],
    [!buyer.city, 'Buyer city is missing'],
    [Boolean(buyer.licence && !buyer.authority), 'Buyer licence issuing authority is missing (customer record)'],
    [!due && !isCredit, 'Payment due date is missing'],
    [isCredit && !ref, 'Credit note must refer to the original invoice number (Reference field)'],
    [isCredit && !cnReason, 'Credit note reason is missing'],
    [!/^[01]{8}$/.test(ptx || '00000000'), 'Transaction type flags must be 8 digits of 0 / 1'],
    [total < 0, 'Negative totals are not allowed in the UAE'],
    ...soldLines(company, doc).flatMap((line): typeof problems => {
      const [no, category] = [doc.lines.indexOf(line) + 1, categoryOf(line)]
      return [
        [!line.desc?.trim(), `Line ${no}: item name is missing`],
        [category === 'S' && !num(line.tax), `Line ${no}: standard-rated line needs a tax rate`],
        [bearsNoTax(category) && num(line.tax) !== 0, `Line ${no}: category ${category} must have 0% tax`],
      ]
    }),
    [toDirhams(company, doc) === undefined, 'Tax amounts must be reported in AED'],
    ...extra.map(({ name }): [boolean, string] => [true, `${name} can’t be sent: an e-invoice carries no tax but VAT`]),
  ]
  // An empty array adds nothing to the result of `flatMap`, which drops the rules that hold.
  return problems.flatMap(([fails, text]) => (fails ? text : []))
}
