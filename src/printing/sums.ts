/*
 * Works out the figures below the lines of a printed document: total rows, the amount in words, a
 * tax summary, bank details and a payment code. Types without prices get quantities only. For the
 * others sumsOf calculates the totals once and hands them on, so that steps (from subtotal to
 * rounding), outcome (the total and what is paid, held or due) and taxesOf work from the same
 * figures. What is printed depends largely on the options of the document's type.
 */
import type { Company } from '../core/company'
import { inCoins, isForeign, money, qfmt } from '../core/money/money'
import { TAX_CATS, type TaxCat } from '../core/money/packs'
import { words } from '../core/money/words'
import { byId } from '../core/records/records'
import { docOpt } from '../core/settings/docoptions'
import { T } from '../core/trade/doctypes'
import { type Doc, type DocumentTotals, docTotals, usualTax } from '../core/trade/documents'
import { heldOf } from '../core/trade/held'
import { paidFor } from '../core/trade/payments'
import { num } from '../core/values/values'
import { wrappable } from '../core/wrappable'
import { L } from '../documents/settings/labels'
import { hasTax, hasWeights } from './goods'
import { type Detail, isBilingual } from './head'
import { type PaymentCode, paymentQR } from './payqr'

/** What a printed document comes to. */
export interface Sums {
  totals: Total[]
  words?: Detail
  taxes: TaxSum[]
  bank: string
  qr?: PaymentCode & { label: string }
}

export interface Total extends Detail {
  key: string
  /** What it says as a number, and in which currency. Quantities have neither. */
  amount?: number
  cur?: string
  /** The same in Arabic. */
  ar?: string
  /**
   * Marks the rows that stand out: 'grand' is the total and 'due' the balance.
   */
  look?: 'grand' | 'due'
}

export interface TaxSum {
  category: string
  /** Percent. */
  rate: string
  taxable: string
  tax: string
}

/** The rows in which the total shows its tax. What has no amount only says something about it. */
export const taxRows = wrappable(
  (_company: Company, _doc: Doc, { tax }: DocumentTotals, name: string): { label: string; amount?: number }[] => [
    { label: name, amount: tax },
  ],
)

/**
 * The amount in words is left out for a total of 0. The tax summary also appears when the tax is
 * 0, provided hasTax finds some on the document. Bank details need a type whose party is 'c',
 * besides their option.
 */
export function sumsOf(company: Company, doc: Doc): Sums {
  const { type, cur } = doc
  const { prices, party, pay } = T[type] ?? {}
  if (!prices) return { totals: quantities(company, doc), taxes: [], bank: '' }

  const sums = docTotals(company, doc)
  // Payments count only for a type that takes them and a document found among the company's own. A
  // sample or an unsaved draft has 0 paid.
  const paid = pay && byId(company.docs, doc.id) ? paidFor(company, doc) : 0
  const shows = (key: string) => docOpt(company, type, key)
  const { bankDetails, currency } = company.settings
  const code = paymentQR(company, doc, sums.total - paid)
  return {
    totals: [...steps(company, doc, sums), ...outcome(company, doc, sums, paid)],
    ...(shows('tWords') &&
      sums.total && {
        words: { label: L(company, 'words') ?? '', value: `${cur || currency} ${words(company, sums.total, cur)}` },
      }),
    taxes: shows('tTaxSum') && (sums.tax || hasTax(doc)) ? taxesOf(company, doc, sums) : [],
    bank: shows('bank') && party === 'c' ? bankDetails : '',
    qr: code && { ...code, label: L(company, 'scan') ?? '' },
  }
}

function quantities(company: Company, doc: Doc): Total[] {
  const { qty, wt } = docTotals(company, doc)
  const totals = [{ key: 'qty', label: L(company, 'totalQty') ?? '', value: qfmt(company, qty) }]
  if (hasWeights(company, doc))
    totals.push({ key: 'weight', label: L(company, 'totalWeight') ?? '', value: `${qfmt(company, wt)} kg` })
  return totals
}

const taxName = (company: Company) => company.settings.taxLabel || (L(company, 'taxTotal') ?? '')

/** An amount as a row; in the company's currency where none is given. */
function rowOf(company: Company, key: string, label: string | undefined, amount: number, cur?: string): Total {
  // The written value goes through inCoins, while amount keeps the figure as it was given. Without
  // a currency both are in the company's.
  return {
    key,
    label: label ?? '',
    value: money(company, inCoins(company, amount, cur), cur),
    amount,
    cur: cur || company.settings.currency,
  }
}

/** From the lines to the total. */
function steps(company: Company, doc: Doc, sums: DocumentTotals): Total[] {
  const { sub, disc, tax, rc, extra } = sums
  // Brought to coins before it is tested below, so that the row depends on the amount that would
  // be printed.
  const round = inCoins(company, sums.round, doc.cur)
  const shows = (key: string) => docOpt(company, doc.type, key)
  const name = taxName(company)
  const shipping = num(doc.shipping)
  const isTaxed = tax || hasTax(doc)
  const rows: Total[] = []
  // The condition is often the amount itself, so a 0 leaves the row out.
  const add = (when: unknown, key: string, label: string | undefined, amount: number) => {
    if (when) rows.push(rowOf(company, key, label, amount, doc.cur))
  }
  // A subtotal is worth a row only if something lies between it and the total. Without discount,
  // tax, shipping, rounding or reverse charge it would merely repeat the total.
  const hasSteps = disc || isTaxed || shipping || round || rc
  add(shows('tSub') && hasSteps, 'sub', `${L(company, 'subtotal')}${doc.taxInc ? ` (excl. ${name})` : ''}`, sub)
  add(shows('tDisc') && disc, 'disc', L(company, 'discount'), -disc)
  if (shows('tTax') && isTaxed) {
    // The rows come from taxRows, which others may wrap to split the tax. A row labelled with the
    // tax's own name gets the key 'tax', any other with an amount 'part', and one without an
    // amount is plain text under 'about'. The test is for undefined, so an amount of 0 still
    // prints.
    for (const { label, amount } of taxRows(company, doc, { ...sums, tax: usualTax(sums) }, name))
      if (amount === undefined) rows.push({ key: 'about', label, value: '' })
      else add(true, label === name ? 'tax' : 'part', label, amount)
    // The name here is that of the extra tax and hides the outer one.
    for (const { name, amount } of extra) add(true, 'extra', name, amount)
  }
  add(rc, 'rc', `Reverse charge ${name} (paid by buyer)`, rc)
  add(shows('tShip') && shipping, 'ship', L(company, 'shipping'), shipping)
  add(shows('tRound') && round, 'round', L(company, 'rounding'), round)
  return rows
}

/** The total, and what follows from it. */
function outcome(company: Company, doc: Doc, sums: DocumentTotals, paid: number): Total[] {
  const { total } = sums
  const { currency } = company.settings
  const { cur, rate, deposit } = doc
  const shows = (key: string) => docOpt(company, doc.type, key)
  const row = (key: string, label: string | undefined, amount: number) => rowOf(company, key, label, amount, cur)
  const rows: Total[] = []
  if (shows('tTotal'))
    rows.push({
      ...row('total', L(company, 'total'), total),
      look: 'grand',
      ...(isBilingual(company, doc) && { ar: 'الإجمالي' }),
    })
  // Only a foreign document with a rate other than 0 gets these rows. They pass no currency to
  // rowOf and so print in the company's: a total of 100 at a rate of 3.5 gives 350.
  if (shows('tBase') && isForeign(company, cur) && num(rate))
    rows.push(
      rowOf(company, 'base', `In ${currency} @ ${num(rate)}`, total * num(rate)),
      rowOf(company, 'baseTax', `${taxName(company)} in ${currency}`, usualTax(sums) * num(rate)),
    )
  // The deposit is a percentage of the total: 25 on a total of 400 gives 400 × 25 / 100 = 100. It
  // is not taken off the balance.
  if (shows('tDeposit') && num(deposit))
    rows.push(row('deposit', `${L(company, 'deposit')} (${num(deposit)}%)`, (total * num(deposit)) / 100))
  const held = heldOf(company, doc)
  // The balance appears as soon as something is paid or held back. With a total of 1000, 300 paid
  // and 50 held, 650 is due.
  if (shows('tPaid') && (paid > 0 || held))
    rows.push(
      ...(paid > 0 ? [row('paid', L(company, 'paid'), paid)] : []),
      ...(held ? [row('held', 'Held back, not due yet', held)] : []),
      { ...row('balance', L(company, 'balance'), total - paid - held), look: 'due' },
    )
  return rows
}

/** Headings of groups and free goods are taxed with nothing. */
const taxesOf = (company: Company, { cur }: Doc, { byRate, extra }: DocumentTotals): TaxSum[] =>
  Object.entries(byRate)
    .filter(([, { net, tax }]) => net || tax)
    .map(([key, { net, tax }]) => {
      // The keys of byRate join category and rate with a bar, so a key ending in '|5' gives '5%'.
      // The category is written with its short name from TAX_CATS, else with the name of the extra
      // tax under that key, else as it stands.
      const [category = '', rate] = key.split('|')
      return {
        category: TAX_CATS[category as TaxCat]?.short ?? extra.find(({ key }) => key === category)?.name ?? category,
        rate: `${rate}%`,
        taxable: money(company, net, cur),
        tax: money(company, tax, cur),
      }
    })
