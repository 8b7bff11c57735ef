/*
 * Holds the answers of the assistant against the reports they refer to, and checks who is told
 * what. Every test starts from a new company on the same faked day, with records added that give
 * the questions something to find. Expected texts are worked out from the rows of the report, so
 * answer and report have to agree whatever the figures of the mixed company are.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { mixedCompany } from '../../bench/mixed'
import { signInAs } from '../core/access/access'
import { newUser } from '../core/access/users'
import type { Company } from '../core/company'
import { money, qfmt } from '../core/money/money'
import { choose, put } from '../core/records/records'
import { chooseMeta, openStore, storeWith } from '../core/store'
import { html } from '../core/values/html'
import { projSave } from '../projects/projects'
import { install as projects } from '../projects/reports'
import { install as cash } from '../reports/books/cash'
import { install as statements } from '../reports/books/statements'
import type { ReportRow } from '../reports/report'
import { buildReport } from '../reports/reports'
import { install as ageing } from '../reports/trade/ageing'
import { install as spending } from '../reports/trade/expenses'
import { install as items } from '../reports/trade/items'
import { myAlerts } from './alerts'
import { ASK_Q, askAnswer } from './questions'
import { install as alerts } from './reports'

let company: Company
// The reports have to be installed before `buildReport` can find them.
beforeAll(() => {
  for (const install of [cash, statements, ageing, spending, items, projects, alerts]) install()
})
beforeEach(() => {
  // Only `Date` is faked; timers go on as usual. The day fixes which month is “this month” and
  // what is overdue.
  vi.useFakeTimers({ now: new Date('2025-12-20T12:00'), toFake: ['Date'] })
  company = mixedCompany('INR')
  openStore(storeWith(company))
  choose(company, { fyStart: 4 })
  const rent = (id: string, date: string, price: number) => ({
    id,
    number: id,
    date,
    category: 'Rent',
    lines: [{ price }],
  })
  // Rent goes from 900 to 9,000,000 within a month, so there is an increase for `expup` to name.
  put(company, 'expenses', [rent('nov', '2025-11-03', 900), rent('dec', '2025-12-03', 9e6)])
  // All eleven hats are sold in the month before, so none are left. The forecast is 11 / 6, about
  // 1.83 a month, and six weeks need 2.75, rounded up to 3. With 0 days of stock this is an alert,
  // too.
  put(company, 'items', { id: 'hat', name: 'Hat', track: true, openQty: 11 })
  const sale = {
    id: 'hats',
    type: 'TI',
    number: 'TI-H',
    date: '2025-11-30',
    lines: [{ itemId: 'hat', qty: 11, price: 1 }],
  }
  // `cc` ties the invoice `alpha` below to this project and gives it an income of 700. The other
  // project gets none.
  const { cc } = projSave(company, { name: 'Project Alpha' })
  projSave(company, { name: 'Project Beta' })
  // `alpha` takes over type, number and date of `sale`. Its line names no item, so it adds nothing
  // to the forecast of the hats.
  put(company, 'docs', [
    sale,
    { ...sale, id: 'alpha', due: '2025-12-01', cc, lines: [{ desc: 'Plan', qty: 1, price: 700 }] },
  ])
})

/**
 * Cells that are empty or hold text count as 0 instead of spoiling the sum with `NaN`.
 */
const amount = (cell: unknown) => Number(cell) || 0
const last = ({ cells }: ReportRow) => amount(cells.at(-1))
/**
 * The end of `slice` is left out, so these are the four cells 2 to 5.
 */
const late = ({ cells }: ReportRow) => cells.slice(2, 6).reduce<number>((sum, cell) => sum + amount(cell), 0)
/**
 * Balances below zero are left out and don't lower the total: 500, -200 and 300 make 800.
 */
const above = (rows: readonly ReportRow[], of: (row: ReportRow) => number) =>
  money(
    company,
    rows.map(of).reduce((sum, amount) => sum + Math.max(0, amount), 0),
  )

/** What the report says that the answer has to say, too. */
test.each<[key: string, question: string, expected: (rows: readonly ReportRow[]) => string]>([
  ['recv', 'What is our outstanding receivable?', rows => above(rows, last)],
  ['overdue', 'Which customers have overdue invoices?', rows => above(rows, late)],
  [
    'top',
    'What were our top-selling products?',
    ([best]) => `${best?.cells[0]}: ${qfmt(company, best?.cells[2])} sold, ${money(company, best?.cells[5])}`,
  ],
  [
    'expup',
    'Which expenses increased this month?',
    rows => {
      // Sorts by the increase, cell 2 less cell 1, the largest first. `toSorted` leaves the rows
      // of the report in their order.
      const { cells } = rows.toSorted(
        ({ cells: a }, { cells: b }) => amount(b[2]) - amount(b[1]) - amount(a[2]) + amount(a[1]),
      )[0] as ReportRow
      return `${cells[0]}: ${money(company, cells[2])} vs ${money(company, cells[1])}`
    },
  ],
  ['cash', 'What is our current cash position?', rows => money(company, rows.at(-1)?.cells[6])],
  [
    'reorder',
    'Which products need replenishment?',
    ([first]) => `Hat: about ${first?.cells[10]} days left – order about ${qfmt(company, first?.cells[11])}`,
  ],
  [
    'proj',
    'How profitable are our projects?',
    ([first]) => `Project Alpha: income ${money(company, 700)}, profit ${money(company, first?.cells[7])}`,
  ],
  [
    'profit',
    'What is our profit?',
    rows => money(company, rows.find(({ cells }) => /^NET/.test(String(cells[0])))?.cells[1]),
  ],
  ['payable', 'How much do we owe?', rows => above(rows, last)],
  ['alerts', 'Is anything unusual?', rows => `${rows.length} things to check`],
])('%s: %s', (key, question, expected) => {
  const { txt, list = [], rep: [report, filter] = ['', {}] } = askAnswer(company, question)
  // `find` takes the first pattern that fits. A new question placed too early in `ASK_Q` could
  // take over the words of a later one, and this line would show it.
  expect(ASK_Q.find(({ re }) => re.test(question))?.k).toBe(key)
  // Tags are cut out, so that markup around an amount or a name doesn't break up the expected
  // text.
  const text = html`${[txt, ...list]}`.text.replace(/<.*?>/g, '')
  expect(text).toContain(expected(buildReport(company, report, filter).rows))
})

/** What a user is told who may look at one part of the program. */
function toldTo(module: string, rights = {}) {
  // The user has the right to view a single module and nothing else but `rights`. He stays signed
  // in afterwards, and what follows in a test is seen with his eyes.
  const user = { ...newUser('Employee'), id: 'u', name: 'Ali', perms: { [module]: 'view' as const }, rights }
  chooseMeta({ login: true, users: [{ ...newUser('Admin'), id: 'a', name: 'Amal' }, user] })
  signInAs('u')
  const asked = [
    'receivable',
    'late',
    'best item',
    'expenses up',
    'cash',
    'restock',
    'project profit',
    'profit',
    'we owe',
    'alert',
  ]
  // Only an answer with figures has a `kind`, so this keeps the questions that were really
  // answered, in the order above.
  return asked.filter(question => askAnswer(company, question).kind)
}

test('nobody is told what he may not see, and only answers are written down', () => {
  const before = company.audit.length
  expect(toldTo('dash')).toEqual([])
  // Ten questions were asked and refused, and none of them left an entry.
  expect(company.audit.length).toBe(before)
  expect(toldTo('cust')).toEqual(['receivable', 'late'])
  // “late” is the last entry although more was asked after it, as the later questions were
  // refused.
  expect(company.audit.at(-1)).toMatchObject({ action: 'Assistant question', detail: 'late' })
  expect(toldTo('sales')).toEqual(['best item'])
  expect(toldTo('acc')).toEqual(['cash'])
  expect(toldTo('supp')).toEqual(['we owe'])
  // The right `cost` makes the difference: with it the profit is told, and without it, in the next
  // line, only the alerts are.
  expect(toldTo('rep', { cost: 1 })).toEqual(['profit', 'alert'])
  expect(toldTo('rep')).toEqual(['alert'])
  // Each of today's alerts is about records of another part.
  expect(askAnswer(company, 'alert').txt.text).toBe('Nothing unusual found.')
  expect(buildReport(company, 'alerts').rows).toEqual([])
  // Called just to sign in a user who sees the stock. The alert about the hats is open to `stock`
  // and `items`.
  toldTo('stock')
  expect(myAlerts(company).map(({ what }) => what)).toEqual(['Hat'])
})
