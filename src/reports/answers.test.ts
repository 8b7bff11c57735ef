/*
 * Checks that figures shown on several screens agree, however the records are changed. A mixed
 * company is put through sixty random changes, and after each of them the same three questions are
 * put to every report or function that answers them. The test doesn't know the right figure; it
 * only demands that all answers to a question equal the first. Changes build on one another, so a
 * difference may come from an earlier state than the change named in the message.
 */
import { beforeAll, expect, test } from 'vitest'
import { mixedCompany } from '../../bench/mixed'
import { balances } from '../books/balances'
import { install as closedMonths } from '../books/closing/closed'
import { bsFigures, netProfit } from '../books/statements'
import { Refusal } from '../core/access/access'
import type { Company } from '../core/company'
import { type Name, TABLES } from '../core/kinds/collections'
import { recordsOf } from '../core/kinds/references'
import { choose, put, remove } from '../core/records/records'
import { chance } from '../core/sample/chance'
import { openStore, storeWith } from '../core/store'
import { addMonths } from '../core/values/dates'
import type { Period } from '../core/values/periods'
import { install as extraTaxes } from '../tax/extrataxes'
import { install as ledgers } from './books/balances'
import { install as statementsOfLedgers } from './books/entries'
import { install as plans } from './books/plans'
import { install as statements } from './books/statements'
import { buildReport } from './reports'
import { install as items } from './trade/items'
import { install as profit } from './trade/profit'

// Run once before the tests, because `buildReport` is asked for these reports by key further down.
beforeAll(() => {
  for (const install of [extraTaxes, closedMonths, ledgers, statementsOfLedgers, plans, statements, items, profit])
    install()
})

/** Some change, as somebody makes it or another computer brings it. What closed months refuse doesn't happen. */
function change(company: Company, draw: ReturnType<typeof chance>, removed: [Name, never][]) {
  // Tables with fewer than two records are passed over, so a removal never empties one. If the
  // drawn place lies beyond the end of the filtered list, documents are changed instead.
  const name = TABLES.filter(name => recordsOf(company, name).length > 1)[draw(0, 9)] ?? 'docs'
  const records = recordsOf(company, name)
  const [one, other] = [0, 1].map(() => records[draw(0, records.length - 1)]) as [never, { id: string }]
  try {
    // 0 removes a record, 1 puts the last removed one back, and the rest overwrite one record with
    // the contents of another while keeping its id. Drawing 1 while nothing has been removed also
    // overwrites. A removal is noted only after it succeeded, so a refused one is never put back.
    const way = draw(0, 3)
    if (way === 0) {
      remove(company, name, other.id)
      removed.push([name, other as never])
    } else if (way === 1 && removed.length) put(company, ...(removed.pop() as [Name, never]))
    else put(company, name, { ...(one as object), id: other.id } as never)
  } catch (error) {
    // Only a refusal is an expected outcome; any other error must fail the test.
    if (!(error instanceof Refusal)) throw error
  }
}

/** What is asked on several screens, with all of their answers. */
function answers(company: Company, { from, to }: Period) {
  // Finds a row by the text in its first cell. A missing row gives no cells, so `last` becomes
  // NaN, which is close to nothing, and the test fails instead of passing silently.
  const cells = (key: string, name: RegExp) =>
    buildReport(company, key, { from, to }).rows.find(({ cells }) => name.test(String(cells[0])))?.cells ?? []
  const last = (key: string, name: RegExp) => Number(cells(key, name).at(-1))
  const foot = (key: string, at: number) => Number(buildReport(company, key, { from, to }).foot?.[at])
  const { tot, pl } = bsFigures(company, to)
  // Each list holds one figure reached in different ways. The cost of goods is negated for the
  // profit report, as it stands there with the opposite sign.
  return {
    // The last one stands on the dashboard.
    profit: [last('pl_acc', /^NET/), last('pl', /^NET/), foot('ccpl', 3), netProfit(company, { from, to })],
    'cost of goods': [
      balances(company, from, to).get('COGS') ?? 0,
      -last('pl', /^Cost of goods/),
      foot('itemprofit', 3),
    ],
    'net worth': [tot('capital') + tot('reserves') + pl, last('fin', /^NET WORTH/)],
  }
}

test.each(['AED', 'KWD', 'INR'] as const)('in %s, all screens answer alike, whatever changed', currency => {
  const company = mixedCompany(currency, 120)
  openStore(storeWith(company))
  // The three currencies also cover different settings: a year from April for INR, and stock moved
  // by delivery for KWD.
  choose(company, { fyStart: currency === 'INR' ? 4 : 1, stockOn: currency === 'KWD' ? 'delivery' : 'invoice' })
  // Half of it happened a year later.
  put(
    company,
    'docs',
    company.docs.map((doc, i) => (i % 2 ? doc : { ...doc, date: addMonths(doc.date, 12) })),
  )
  const draw = chance()
  const removed: [Name, never][] = []
  for (let i = 0; i < 60; i++) {
    // The first forty changes meet open books; from then on, those that touch closed months can be
    // refused. The closing date lies within both periods.
    if (i === 40) choose(company, { closedTo: '2025-09-30' })
    change(company, draw, removed)
    // One period covers two full years, the other starts and ends in mid-month.
    for (const period of [
      { from: '2025-01-01', to: '2026-12-31' },
      { from: '2025-08-12', to: '2026-02-20' },
    ])
      for (const [question, found] of Object.entries(answers(company, period)))
        for (const answer of found) expect(answer, `${question}, change ${i}`).toBeCloseTo(found[0] ?? 0, 5)
  }
})
