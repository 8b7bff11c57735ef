import { type BankLine, bankLines, ledgerBal, srcRec } from '../../books/balances'
import type { Company } from '../../core/company'
import { byId } from '../../core/records/records'
import { addDays } from '../../core/values/dates'
import { inOrder } from '../../core/values/values'
import { ACCOUNT, type ReportFilter } from '../filter'
import { amounts, codes, dates, hint, type Report, type ReportRow, texts, toSource, totals, words } from '../report'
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

/** What happened in an account. */
interface Line extends BankLine {
  account: string
}

const kindOf = (line?: Line) => line && [line.account, line.src?.k, line.type, line.date].join()

/** Everything that the books say of an account, or of all together, so that it ends at their balance. */
function cashBook(company: Company, { account: id, from, to }: ReportFilter): Report {
  const accounts = company.accounts.filter(account => !id || account.id === id)
  const [account] = accounts
  if (!account) return { title: 'Cash & Bank Book', ...hint('Add an account first') }
  let balance = accounts.reduce((sum, { id }) => sum + ledgerBal(company, `A:${id}`, addDays(from, -1)), 0)
  const rows: ReportRow[] = [{ cells: [from, '', 'Opening balance', '', undefined, undefined, balance], words: true }]
  const lines = accounts
    .flatMap(({ id, name }) => bankLines(company, id, from, to).map((line): Line => ({ ...line, account: name })))
    .sort((a, b) => inOrder(a.date, b.date))
  let together = 0
  for (const [at, line] of lines.entries()) {
    const { date, ref, src, type, amt, account } = line
    balance += amt
    together += amt
    const cells = ([party, details]: readonly string[], amount: number) => {
      const sides = amount > 0 ? [amount, undefined] : [undefined, -amount]
      return [date, ref, party, id ? details : `${account} · ${details}`, ...sides, balance]
    }
    const row: ReportRow = {
      cells: cells(told(company, line), amt),
      words: src?.k === 'vch' ? undefined : true,
      link: toSource(src),
    }
    // Whoever looks after the cash doesn't have to know what each employee gets: a day's salaries are one amount.
    const isLast = kindOf(lines[at + 1]) !== kindOf(line)
    const instead = isLast ? cells(['Employees', type], together) : undefined
    rows.push(src?.k === 'emp' ? { ...row, ...OF_LEDGERS, instead } : row)
    if (isLast) together = 0
  }
  return {
    title: `${id ? account.name : 'All accounts'} – Book`,
    cols: [
      ...dates('Date'),
      ...codes('Ref'),
      ...texts('Party'),
      ...words('Details'),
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
