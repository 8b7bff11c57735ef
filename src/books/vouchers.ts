/*
 * Turns a company's vouchers into journal entries, and prepares, checks and stores the vouchers
 * themselves. A new voucher starts with blank lines and the next number of its type. On storing,
 * the lines are rounded and the empty ones dropped before the totals are compared, so what is
 * checked is exactly what is kept. Posting reads the stored vouchers later and relies on that
 * balance.
 */
import { demand, Refusal } from '../core/access/access'
import { audit } from '../core/audit'
import type { Company } from '../core/company'
import { writing } from '../core/kinds/collections'
import { addRecords, waitingRecord } from '../core/kinds/newrecords'
import type { Voucher, VoucherLine } from '../core/money/ledgers'
import { curDec, money, moneyRound } from '../core/money/money'
import { byId, put, whole } from '../core/records/records'
import { bumpNumber, nextNumber } from '../core/trade/numbering'
import { today } from '../core/values/dates'
import { gid, num } from '../core/values/values'
import { debit, type JournalSource } from './entries'

export const VOUCHER_TYPES: Record<Voucher['type'], string> = {
  JV: 'Journal',
  PAY: 'Payment',
  RCV: 'Receipt',
  CON: 'Contra',
}

export const vouchers: JournalSource = (company, post) => {
  for (const { id, type, number, date, narr, cc, lines, memo, revDate } of company.vouchers) {
    // A memo stays in the list but reaches no ledger.
    if (memo) continue
    // Each line becomes one signed debit: a credit of 40 is a debit of -40, and the sign -1 turns
    // it round for the reversal. A line without a ledger goes to SUSP, so that the entry still
    // balances.
    const posted = (sign: 1 | -1) => lines.map(({ acc, dr, cr }) => debit(acc || 'SUSP', sign * (num(dr) - num(cr))))
    const src = { k: 'vch', id }
    post({ src, cc, date, ref: number, type: VOUCHER_TYPES[type] ?? 'Journal', narr, lines: posted(1) })
    if (!revDate) continue
    const reason = `Auto reversal of ${number}${narr ? ` · ${narr}` : ''}`
    // The reversal shares the voucher's id, and the part tells the two entries apart.
    const back = { src: { ...src, part: 'R' }, cc, date: revDate, ref: `${number}-R` }
    post({ ...back, type: 'Reversal', narr: reason, lines: posted(-1) })
  }
}

/** What the lines of a voucher add up to. As long as there is a difference, it can't be stored. */
export function voucherTotals(company: Company, lines: readonly VoucherLine[]) {
  const decimals = curDec(company)
  // Lines are rounded before they are added, so the sums match the amounts that get stored.
  const total = (side: 'dr' | 'cr') => lines.reduce((sum, line) => sum + moneyRound(line[side], decimals), 0)
  const [dr, cr] = [total('dr'), total('cr')]
  // Rounded once more, as 100 - 99.99 leaves slightly more than 0.01 in binary, and equal sides
  // could differ by such a trace.
  return { dr, cr, difference: moneyRound(dr - cr, decimals) }
}

/** A new voucher with the lines that its type usually has. */
export function newVoucher(company: Company, type: Voucher['type']): Voucher {
  const date = today()
  const account = `A:${company.accounts[0]?.id}`
  const [first, second] = { PAY: [`X:${company.settings.expCats[0] ?? ''}`, account], RCV: [account], JV: [], CON: [] }[
    type
  ]
  // Two lines for each type: where the type suggests no ledger, the line starts without one.
  const lines = [first, second].map(acc => ({ ...newLine(), acc: acc ?? '' }))
  return { id: `v${gid()}`, type, number: nextNumber(company, type, date), date, narr: '', cc: '', lines }
}

export const newLine = (): VoucherLine => ({ acc: '', dr: '', cr: '' })

/** Stores a voucher, as a new one when it has no id yet. Answers what the user is told when it has to wait. */
export function storeVoucher(company: Company, draft: Omit<Voucher, 'id'> & { id?: string }): string | undefined {
  demand(writing('vouchers'))
  const decimals = curDec(company)
  // Rounding comes before the filter: with two decimals 0.004 becomes 0, and its line is dropped.
  const lines = draft.lines
    .map(({ acc, dr, cr }) => ({ acc, dr: moneyRound(dr, decimals), cr: moneyRound(cr, decimals) }))
    .filter(({ acc, dr, cr }) => acc && (dr || cr))
  const { dr, difference } = voucherTotals(company, lines)
  if (lines.length < 2 || dr <= 0) throw new Refusal('Add at least two ledgers with amounts', { field: 'acc' })
  if (difference) throw new Refusal(`Debit and credit must be equal (difference ${money(company, difference)})`)
  const { date } = draft
  if (!date) throw new Refusal('Enter the date', { field: 'date' })
  // The check looks at the stored voucher and not at the draft, which might lack the mark.
  const stored = byId(company.vouchers, draft.id)
  if (stored?.giftSale) throw new Refusal('This voucher sold a gift card. Delete it, and sell the card again.')
  const number = draft.number.trim() || nextNumber(company, draft.type, date)
  const voucher = { ...draft, id: draft.id ?? `v${gid()}`, number, lines }
  return whole(company, () => {
    audit(company, 'Voucher saved', number)
    if (!stored) {
      // Numbers move on for a new voucher, but not for one that already waits under this id.
      if (!waitingRecord(company, 'vouchers', voucher.id)) bumpNumber(company, voucher.type, date, number)
      return addRecords(company, { vouchers: [voucher] })
    }
    put(company, 'vouchers', voucher)
    return undefined
  })
}
