/*
 * Lays out the corporate tax computation as a worksheet, from revenue through add-backs and
 * reliefs to the tax payable. The figures come from one call of corporateTax for the asked range;
 * the code here arranges, labels and links them and computes no tax itself. The definition is
 * exported as a constant, which the view spreads into its own registration together with the
 * buttons.
 */
import type { Company } from '../../core/company'
import { plain } from '../../core/money/money'
import { inEmirates } from '../../core/money/region'
import { fdate } from '../../core/values/dates'
import { num } from '../../core/values/values'
import { corporateTax, ctRange, SBR_MOST } from '../../tax/corporate'
import type { ReportFilter } from '../filter'
import { amounts, type Report, type ReportRow, type RowLink, words } from '../report'

function worksheet(company: Company, { from, to }: ReportFilter): Report {
  const figures = corporateTax(company, { from, to })
  const { added, expenses, entertainment, noRelief, final } = figures
  const { entPct } = company.settings.ct
  // Links carry the same range as the worksheet. The empty cost centre is passed along, so the
  // report that opens is told explicitly not to narrow by one.
  const days = { from, to, cc: '' }
  const head = (name: string, amount?: number): ReportRow => ({ cells: [name, amount], bold: true })
  const row = (name: string, amount?: number, link?: RowLink): ReportRow => ({ cells: [`   ${name}`, amount], link })
  const profitAndLoss: RowLink = { rep: 'pl_acc', ...days }
  const ledger = (acc: string): RowLink => ({ rep: 'ledger_acc', acc, ...days })
  /** What was booked in one ledger leads there; several of them stand in the schedule. */
  function addBack(name: string, kind: keyof typeof added) {
    // Taking two items is enough to tell one match from several. With one 'fines' expense the row
    // links to its ledger; with two, or with none, the row has no link.
    const [only, another] = expenses.filter(expense => expense.kind === kind)
    return row(name, added[kind], only && !another ? ledger(only.id) : undefined)
  }
  // The label of the entertainment line turns the deductible share round: a setting of 50 reads as
  // 50% non-deductible, one of 30 as 70%. Deductions are written as 0 minus the figure, which
  // gives a plain 0 for nothing, where a bare minus sign would give -0. The relief line shows the
  // reason in noRelief, and its 'Elected' text stands when there is none.
  return {
    title: `UAE Corporate Tax Return Worksheet · ${fdate(company, from)} – ${fdate(company, to)}`,
    cols: [...words('Line'), ...amounts('Amount')],
    rows: [
      head('A. REVENUE'),
      row('Total revenue (sales & other income)', figures.revenue, profitAndLoss),
      row('Small Business Relief threshold', SBR_MOST),
      head('B. ACCOUNTING PROFIT'),
      row('Net profit / (loss) per books', figures.profit, profitAndLoss),
      head('C. ADJUSTMENTS (add back)'),
      addBack(
        `Client entertainment – non-deductible ${100 - num(entPct)}% of ${plain(company, entertainment)}`,
        'entertainment',
      ),
      addBack('Fines & penalties', 'fines'),
      addBack('Donations (non-qualifying)', 'donations'),
      row('Other non-deductible items', added.other),
      head('D. LESS'),
      row('Exempt income', 0 - figures.exempt),
      row('Tax losses used (max 75%)', 0 - figures.lossesUsed),
      head('E. TAXABLE INCOME', figures.taxable),
      row(`Small Business Relief: ${noRelief ?? 'Elected – taxable income treated as nil'}`),
      row('Taxable income after relief', final),
      row('0% band', 0 - figures.free),
      row('Taxable at 9%', figures.above),
      head('F. CORPORATE TAX PAYABLE', figures.tax),
      row('Losses carried forward', figures.lossesLeft),
      head('EXPENSE SCHEDULE'),
      ...expenses.map(({ id, name, amount, share }) => row(`${name} (deductible ${share}%)`, amount, ledger(id))),
    ],
    note: 'Prepared from your books for the EmaraTax return. Use “⚙ CT settings” for relief, exempt income, losses and add-backs. 9% above AED 375,000; Small Business Relief for revenue ≤ AED 3m on tax periods ending by 31 Dec 2029. Review with a registered tax agent before filing.',
  }
}

/**
 * The constant type keeps key, group and right as literals instead of widening them to string, so
 * they still fit the narrower types that a report definition may ask for.
 */
export const CORPORATE_TAX = {
  key: 'ct',
  group: 'Accounts',
  title: 'UAE Corporate Tax return',
  description: 'Full CT worksheet for EmaraTax',
  feature: 'acct',
  right: 'cost',
  isFor: inEmirates,
  own: ctRange,
  build: worksheet,
} as const
