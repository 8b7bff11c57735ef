import { type BankLine, bankLines, ledgerBal, srcRec } from '../../books/balances'
import type { Company } from '../../core/company'
import { byId } from '../../core/records/records'
import { addDays } from '../../core/values/dates'
import { ACCOUNT, type ReportFilter } from '../filter'
import { amounts, codes, dates, hint, type Report, type ReportRow, texts, toSource, totals } from '../report'
import { OF_LEDGERS, report } from '../reports'

/** The other side of what an account received or gave, and what was noted about it. */
function told(company: Company, { src, narr, type, amt }: BankLine): string[] {
  // The method of an asset is that of its depreciation.
  const record = src?.k === 'asset' ? undefined : srcRec(company, src)
  const { method, note, from, to } = (record ?? {}) as Record<string, string | undefined>
  const isTransfer = src?.k === 'trf'
  const other = isTransfer && byId(company.accounts, amt < 0 ? to : from)?.name
  const details = [method, note].filter(Boolean).join(' · ') || (isTransfer ? 'Transfer' : type)
  return [other ? `${amt < 0 ? 'To' : 'From'} ${other}` : narr, details]
}

/** Everything that the books say of an account, so that it ends at the account's balance. */
function cashBook(company: Company, { account: id, from, to }: ReportFilter): Report {
  const account = byId(company.accounts, id)
  if (!account) return { title: 'Cash & Bank Book', ...hint('Add an account first') }
  let balance = ledgerBal(company, `A:${account.id}`, addDays(from, -1))
  const rows: ReportRow[] = [{ cells: [from, '', 'Opening balance', '', undefined, undefined, balance] }]
  for (const line of bankLines(company, account.id, from, to)) {
    const { date, ref, src, type, amt } = line
    balance += amt
    const sides = amt > 0 ? [amt, undefined] : [undefined, -amt]
    const cells = (texts: readonly string[]) => [date, ref, ...texts, ...sides, balance]
    // Whoever looks after the cash doesn't have to know what each employee gets.
    const isPay = src?.k === 'emp' && { ...OF_LEDGERS, instead: cells(['Employee', type]) }
    rows.push({ cells: cells(told(company, line)), link: toSource(src), ...isPay })
  }
  return {
    title: `${account.name} – Book`,
    cols: [
      ...dates('Date'),
      ...codes('Ref'),
      ...texts('Party', 'Details'),
      ...amounts('Money in', 'Money out', 'Balance'),
    ],
    rows,
    foot: [...totals(rows, [4, 5], 3, 'Closing'), balance],
  }
}

export function install() {
  report({
    view: ['acc', ...OF_LEDGERS.view],
    key: 'cash',
    group: 'Accounts',
    title: 'Cash & bank book',
    description: 'What came into an account and left it',
    picks: [ACCOUNT],
    build: cashBook,
  })
}
