/*
 * Turns the placed text cells of a supplier's paper into the facts of an invoice or credit note,
 * with a list of what the user has to look at. readPaper joins the cells into one text for
 * patterns that need no place, such as tax numbers, and goes through behind for values that stand
 * near a label. Amounts, lines and currency marks come from sumsOf, which needs a currency's
 * decimals before the currency is settled, so a guess goes in first. Doubts gather in one set and
 * don't stop the reading.
 */
import type { Company } from '../core/company'
import { CURRENCIES, coinDec } from '../core/money/money'
import { UNKNOWN } from '../core/output/pdf/fonts'
import type { Cell } from '../core/output/pdf/lines'
import { xDate } from '../core/values/dates'
import { plainDigits, plainName } from '../core/values/values'
import { currenciesCalled } from '../imports/cells'
import { sumsOf } from './sums'
import { matchSupplier } from './suppliers'
import type { Reading } from './ubl'

/** What can be doubted of a reading. */
export type Doubt = 'supplier' | 'trn' | 'number' | 'date' | 'due' | 'cur' | 'total' | 'lines'

/** What a supplier's paper says. Where it is `unsure`, the user has to look: it is empty, or only likely. */
export interface PaperReading extends Reading {
  unsure: Doubt[]
}

const DAY =
  /\d{4}[-/.]\d{1,2}[-/.]\d{1,2}|\d{1,2}[-/.]\d{1,2}[-/.]\d{2,4}|\d{1,2}(?:st|nd|rd|th)?[-\s.]*\p{L}{3,9}[-\s.,']*\d{2,4}|\p{L}{3,9}\.?\s\d{1,2}(?:st|nd|rd|th)?,?\s\d{4}/giu
/**
 * Leaves out the g flag of DAY, because test() on a global pattern goes on from where its last
 * match ended.
 */
const IS_DAY = new RegExp(`^(?:${DAY.source})$`, 'iu')
const LABELS = {
  number:
    /(?:invoice|inv|bill|receipt|credit note|facture|rechnungs?|factura|fatura|avoir|gutschrifts?)[\s.-]*(?:(?:no|nr|num|number|nummer|id|ref|reference)(?!\p{L})|n[°º]|#)[.:]*|الفاتورة رقم|رقم الفاتورة|فاتورة (?:ضريبية )?رقم/iu,
  date: /(?:invoice|bill|issue|tax)[\s-]*date|date of issue|^date|\bdated?\b|rechnungsdatum|^datum|fecha|tarih|تاريخ الفاتورة|التاريخ|تاريخ/iu,
  due: /due date|date due|payment due|due (?:on|by)|pay by|fällig|échéance|vencimiento|تاريخ الاستحقاق|الاستحقاق/iu,
}
const OTHER_DAY =
  /due|deliver|order|p\.?o\.?\b|ship|print|supply|fällig|échéance|vencimiento|lieferdatum|استحقاق|الاستحقاق|التسليم/iu
/**
 * The number must hold a digit, but one short word in capitals may come before it: of ": MM 445"
 * the whole "MM 445" is taken.
 */
const NUMBER =
  /^[\s:#.-]*((?:(?!DATE|DUE|TRN|PAGE)\p{Lu}{1,6} )?(?=\S*\d)[\p{L}\d][\p{L}\d/._-]*(?: ?[/-] ?[\p{L}\d]+)*)/u

/** What stands behind a label: in its own cell, in the next one, or right below. */
function* behind(lines: readonly (readonly Cell[])[], label: RegExp, not?: RegExp): Generator<string> {
  for (const [at, line] of lines.entries())
    for (const [place, cell] of line.entries()) {
      const found = label.exec(cell.text)
      // Tests just the words up to the label's end, so "Delivery date" is passed over when the
      // invoice's date is wanted.
      if (!found || not?.test(cell.text.slice(0, found.index + found[0].length))) continue
      // Some papers say it in two languages.
      const rest = cell.text.slice(found.index + found[0].length).replace(label, '')
      yield rest
      // An unreadable character counts as content, too; otherwise a neighbour's text would be
      // taken for this value.
      if (/[\p{L}\p{N}\uFFFD]/u.test(rest)) continue
      yield line[place + 1]?.text ?? ''
      yield lines[at + 1]?.find(({ from, to }) => from < cell.to && to > cell.from)?.text ?? ''
      // Arabic papers have it to the left.
      if (/\p{Script=Arabic}/u.test(cell.text)) yield line[place - 1]?.text ?? ''
    }
}

/** The numbers of taxpayers on a paper: of the Gulf, of India, of Pakistan and of Europe. */
const TAX_NUMBERS =
  /(?<![\p{L}\d])(?:\d{15}|\d{3}[- ]\d{4}[- ]\d{4}[- ]\d{4}|\d{2}[A-Z]{5}\d{4}[A-Z][A-Z\d]{3}|\d{7}-\d|(?:DE|FR|ES|IT|NL|GB|AT|BE|PL|TR)[A-Z\d]{0,2}\d{8,11})(?![\p{L}\d])/gu

const CODES = new Set(CURRENCIES.map(({ code }) => code))

const WORDS = /invoice|receipt|tax|date|bill|page|credit|original|copy|facture|rechnung|factura|فاتورة|ضريبية|التاريخ/iu

/** Reads a supplier's invoice or credit note by the words and the places of its lines. */
export function readPaper(company: Company, lines: readonly (readonly Cell[])[]): PaperReading {
  const { settings } = company
  const unsure = new Set<Doubt>()
  const text = plainDigits(lines.map(line => line.map(cell => cell.text).join('  ')).join('\n'))
  /** The only answer; of several, none. */
  const only = (doubt: Doubt, values: Iterable<string | undefined>) => {
    // Repeats and blanks fall out first: one day printed twice is still one answer, two different
    // days give an empty string and a doubt.
    const [value, ...more] = new Set([...values].filter(Boolean))
    if (!value || more.length) unsure.add(doubt)
    return more.length ? '' : (value ?? '')
  }

  const digits = (number: string) => (/^\d{7}-\d$/.test(number) ? number : number.replace(/[\s-]/g, ''))
  // The buyer's own number may be printed as well and mustn't pass for the supplier's.
  const trns = (text.match(TAX_NUMBERS) ?? []).map(digits).filter(number => number !== digits(settings.taxId))
  const registered = trns.find(trn => matchSupplier(company, { trn, supplier: '' }))
  // Having no tax number at all isn't a doubt; several unknown ones are.
  const trn = registered ?? (trns.length ? only('trn', trns) : '')
  const words = (name: string) =>
    ` ${name
      .toLowerCase()
      .replace(/[^\p{L}\d]+/gu, ' ')
      .trim()} `
  const said = words(text)
  // The spaces that words puts at both ends make a name match whole words only: "Ace" isn't found
  // in "Palace".
  const known =
    matchSupplier(company, { trn, supplier: '' }) ??
    company.suppliers.find(({ name }) => name.length > 3 && said.includes(words(name)))
  if (!known) unsure.add('supplier')
  const own = plainName(settings.name)
  const first = lines
    .flat()
    .find(cell => /\p{L}{3}/u.test(cell.text) && !WORDS.test(cell.text) && plainName(cell.text) !== own)

  const numberIn = (after: string) => {
    // Typographic dashes become plain ones, so "MHP–0093" is read as "MHP-0093".
    const found = NUMBER.exec(plainDigits(after).replace(/[‐-―]/g, '-'))?.[1]?.replace(/[.]$/, '')
    return found && !after.includes(UNKNOWN) && !IS_DAY.test(found) ? [found] : []
  }
  // Some papers only say "No.", below their title.
  const bare = lines.flatMap(line =>
    line.flatMap(({ text }, at) => (/^(no|nr|n[°º]|رقم)[.:]*$/i.test(text) ? numberIn(line[at + 1]?.text ?? '') : [])),
  )
  const [number] = [...[...behind(lines, LABELS.number)].flatMap(numberIn), ...(bare.length === 1 ? bare : [])]
  if (!number) unsure.add('number')

  // One day tells the order of all.
  const days = text.match(DAY) ?? []
  // 02/28/2026 can only have the month first, so 02/03/2026 on the same paper is 3 February.
  const isAmerican = days.some(day => /^\d{1,2}[/-](1[3-9]|2\d|3[01])[/-]/.test(day))
  const dayIn = (after: string) =>
    xDate((plainDigits(after).match(DAY)?.[0] ?? '').replace(/(\d)(st|nd|rd|th)/i, '$1'), isAmerican ? 'mdy' : 'dmy')
  const dayBehind = (label: RegExp, not?: RegExp) => [...behind(lines, label, not)].map(dayIn).find(Boolean) ?? ''
  const date = dayBehind(LABELS.date, OTHER_DAY) || only('date', days.map(dayIn))

  const marked = [...new Set(text.match(/(?<!\p{L})[A-Z]{3}(?!\p{L})/gu)?.filter(code => CODES.has(code)))]
  // With two decimals sumsOf gets 0.01, with three 0.001.
  const guess = coinDec(marked[0] ?? settings.currency)
  const { agree, marks, ...sums } = sumsOf(lines, 10 ** -guess)
  const codeOf = (mark: string) => {
    const codes = currenciesCalled(mark.toUpperCase().replace(/\.$/, ''))
    // A mark that several currencies share counts only for the company's own.
    return codes.length === 1 ? codes : codes.filter(code => code === settings.currency)
  }
  // Marks from sumsOf outrank codes found elsewhere, such as in a line that converts the total.
  const near = new Set(marks.flatMap(codeOf))
  const cur = only('cur', near.size ? near : marked)
  if (!agree) unsure.add('total')
  if (!sums.lines.length || sums.lines.some(line => line.unsure)) unsure.add('lines')

  // Words for a credit note count only within the first 600 characters, so a mention in the terms
  // further down doesn't turn an invoice into one.
  return {
    ...sums,
    credit: /credit\s*(note|memo)|gutschrift|\bavoir\b|nota de crédito|اشعار دائن|إشعار دائن/i.test(text.slice(0, 600)),
    number: number ?? '',
    date,
    due: dayBehind(LABELS.due),
    cur,
    supplier: known?.name ?? first?.text.replace(/[\s,(-]+(TRN|GSTIN|NTN|VAT|Tel)\b.*/, '') ?? '',
    trn,
    unsure: [...unsure],
  }
}
