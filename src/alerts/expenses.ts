/*
 * Compares the spending of each category with its own past and reports what stands out. The
 * spending up to the day is grouped by category and then by month; the monthly sums serve to find
 * jumps, the single amounts to find large expenses. The current month counts only as far as it has
 * gone.
 */
import type { Company } from '../core/company'
import { reading } from '../core/kinds/collections'
import { plain } from '../core/money/money'
import { derivedFor } from '../core/records/derived'
import { spendingIn } from '../core/trade/turnover'
import { stepMonth } from '../core/values/dates'
import { periodOf } from '../core/values/periods'
import { groupBy } from '../core/values/values'
import { toLedger } from '../reports/report'
import { type IntelAlert, mean, median, sd } from './alert'

/** Categories that cost far more this month than usual, and single expenses far above the others of their kind. */
export const intelExpenses = derivedFor((company: Company, day: string): readonly IntelAlert[] => {
  const month = day.slice(0, 7)
  const before = [6, 5, 4, 3, 2, 1].map(back => stepMonth(month, -back))
  const jumps: IntelAlert[] = []
  const large: IntelAlert[] = []
  const spent = spendingIn(company, periodOf(company, 'all').from, day)
  for (const [category, all] of groupBy(spent, ({ category }) => category || 'Other')) {
    const months = groupBy(all, ({ date }) => date.slice(0, 7))
    // A month without spending counts as 0 and so lowers the average.
    const spentIn = (month: string) => (months.get(month) ?? []).reduce((sum, { net }) => sum + net, 0)
    const [now, history] = [spentIn(month), before.map(spentIn)]
    const usual = mean(history)
    // With spending in fewer than three of the six months, there is no usual amount to compare
    // with.
    const isKnown = history.filter(sum => sum > 0).length >= 3
    // Both tests must pass. With 200 in each of the six months, 301 is a jump: it is above 300 and
    // 101 more than usual. With 40 each, 130 is none, as 90 more is below 100.
    if (isKnown && now > 1.5 * usual && now - usual > Math.max(2 * sd(history), 100))
      jumps.push({
        kind: 'Expense jump',
        sev: now > 2.5 * usual ? 'high' : 'medium',
        what: category,
        amt: now,
        why: `${category} this month ${plain(company, now)} vs a 6-month average of ${plain(company, usual)} (+${Math.round((now / usual - 1) * 100)}%)`,
        link: toLedger(`X:${category}`),
        view: reading('expenses').view,
      })

    const newest = (months.get(month) ?? []).filter(({ net }) => net > 500)
    if (!newest.length || all.length < 5) continue
    // The median is hardly moved by the large expense itself. For 100, 100, 120, 150 and 700 it is
    // 120, and 700 is above 4 × 120 = 480.
    const bill = median(all.map(({ net }) => net))
    for (const { of, id, number, payee, net } of newest)
      if (net > 4 * bill)
        large.push({
          kind: 'Unusually large expense',
          sev: 'medium',
          what: `${number} ${payee}`.trim(),
          amt: net,
          why: `${plain(company, net)} is more than 4× the usual ${category} bill (${plain(company, bill)})`,
          link: { of, id },
          view: reading(of).view,
        })
  }
  return [...jumps, ...large]
})
