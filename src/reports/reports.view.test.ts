/*
 * Drives the Reports screen through the page as a user does: it opens reports, types, clicks and
 * reads what was drawn. One small report, `prices`, is registered for the whole run, and before
 * each test a fresh store is opened and that report is drawn. Tests change the shared state `S`,
 * by hand or through the screen's own actions, and call `render` where they want the document to
 * show a change they made directly. `openReport()` is asked for the report and its filter, which
 * needs no drawing first.
 */
import { beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { learn } from '../core/language/language'
import { choose, put } from '../core/records/records'
import { freshState } from '../core/sample/sample'
import { openStore } from '../core/store'
import type { Payment } from '../core/trade/payments'
import { closeAllModals } from '../core/ui/dialogs'
import { listen, render, trigger } from '../core/ui/page'
import { applyUI, UIPset } from '../core/ui/prefs'
import { CO, forgetScreen, S } from '../core/ui/state'
import { run, texts as said } from '../core/ui/testing'
import { addDays, today } from '../core/values/dates'
import { install } from '../modules'
import { openRep } from '../shell/reportlinks.view'
import { repRange, repSet, repTab } from './open.view'
import { openReport } from './page.view'
import { amounts, texts, words } from './report'
import { report, wholeReport } from './reports'

install()

beforeAll(() => {
  listen()
  report({
    key: 'prices',
    group: 'Stock',
    title: 'Prices',
    description: 'What things cost',
    // The heading row has no link and each item has one, so the report has one row more than there
    // are items: the total in “Showing 1 of …” counts on that.
    build: ({ items }) => ({
      cols: [...texts('Item'), ...amounts('Price')],
      rows: [
        { cells: ['GOODS'], bold: true },
        ...items.map(({ id, name, price }) => ({
          cells: [`   ${name}`, Number(price)],
          link: { of: 'items' as const, id },
        })),
      ],
    }),
  })
})
beforeEach(() => {
  openStore(freshState())
  forgetScreen([])
  openRep('prices')
  render()
})

const cells = () => [...document.querySelectorAll('#rep-rows tbody tr')].map(row => row.textContent?.trim())
/**
 * Setting `value` from code fires no event, so the `input` event has to be triggered by hand
 * afterwards.
 */
function type(selector: string, value: string) {
  const field = document.querySelector(selector) as HTMLInputElement
  field.value = value
  trigger('input', field)
}
const click = (selector: string) => trigger('click', document.querySelector(selector) as Element)

test('a row that was sought leads to its record', () => {
  // The test needs an item whose name fits no other row, since exactly one row has to be left.
  const item = CO().items.at(-1)
  expect(cells()[0]).toBe('GOODS')
  type('#rep-seek', item?.name ?? '')
  expect(openReport().report.sub).toContain(`Showing 1 of ${CO().items.length + 1} rows`)
  expect(cells()).toHaveLength(1)
  click('#rep-rows .link')
  expect(document.querySelector('dialog')?.textContent).toContain(item?.name)
})

test('what is ours is said in the language of the user, and what somebody typed stays', async () => {
  report({
    key: 'named',
    group: 'Stock',
    title: 'Names',
    description: 'Of customers and kinds',
    // In the first row only the cell of the `words` column is translated, and “Total” under Name
    // stays as if somebody had typed it. The second row is marked `words`, so its first cell is
    // translated as well, and in “Total · Amal” the name after the dot stays.
    build: () => ({
      cols: [...texts('Name'), ...words('Kind')],
      rows: [{ cells: ['Total', 'Total'] }, { cells: ['Total', 'Total · Amal'], words: true }],
    }),
  })
  await learn('ar')
  const speakIn = (lang: string) => {
    UIPset(prefs => Object.assign(prefs, { lang }))
    applyUI()
  }
  // Registered before the switch, so that English comes back even if an expectation fails: later
  // tests look for English words.
  onTestFinished(() => speakIn('en'))
  speakIn('ar')
  openRep('named')
  render()
  expect(said('#rep-rows td')).toEqual(['Total', 'الإجمالي', 'الإجمالي', 'الإجمالي · Amal'])
})

test('a report that was refused leaves the open one as it is', () => {
  // The refusal has to come before anything in `S` is changed. The report expected below is the
  // one that `beforeEach` opened.
  expect(() => openRep('gone')).toThrow('This report is no longer there')
  expect([S.view, S.repTab]).toEqual(['rep', 'prices'])
})

test('an entry leads to what it was made from, and a payment to what it paid', async () => {
  closeAllModals()
  S.rep = { from: '2000-01-01', acc: 'A:acCash' }
  openRep('ledger_acc')
  render()
  const seen: unknown[] = []
  // One round each for an invoice, an expense and a transfer, told apart by how the text of their
  // links begins.
  for (const ref of [/^TI-/, /^EXP-/, /^TRF/]) {
    const links = [...document.querySelectorAll('#rep-rows .link')]
    // The links are collected again in each round from the rows as they stand then. `click` takes
    // a selector, so the link is reached through the id of its row.
    click(`#${links.find(({ textContent }) => ref.test(textContent ?? ''))?.closest('tr')?.id} .link`)
    // Lets work that is still waiting finish before the heading of the dialog is read.
    await new Promise(later => setTimeout(later))
    seen.push(document.querySelector('dialog h2')?.textContent)
    // `querySelector` finds the first dialog in the page, so one left open would be read again in
    // the next round.
    closeAllModals()
  }
  expect(seen).toEqual([expect.stringContaining('TI-'), 'Expense – details', 'Edit money transfer'])
})

test('a report that is switched off makes room for the first one', () => {
  openRep('tb')
  // The present features are spread first, so that only `acct` changes. The open report `tb` is
  // lost while it is on the screen, and another has to take its place.
  choose(CO(), { features: { ...CO().settings.features, acct: false } })
  render()
  expect(S.repTab).not.toBe('tb')
  expect(document.querySelector('#rep-tab')).toBeTruthy()
})

test('other screens lead to what is owed today, and on 1 January one period is marked', () => {
  // On this day the year, the month and the day all begin at once, so several periods in the list
  // could fit the same dates. The test wants exactly one of them marked.
  vi.setSystemTime(new Date(2027, 0, 1, 12))
  onTestFinished(() => void vi.useRealTimers())
  const marked = () => [...document.querySelectorAll('#rep-range option[selected]')].map(option => option.textContent)
  // A period in the past is chosen first: the `aging` report opened from elsewhere must still tell
  // of 1 January and not of 30 November.
  S.rep = { from: '2026-11-01', to: '2026-11-30' }
  openRep('aging')
  expect(openReport().report.title).toContain('01 Jan 2027')
  openRep('pl')
  render()
  expect(marked()).toEqual(['This year'])
  repRange('today')
  render()
  expect(marked()).toEqual(['Today'])
})

test('the register of cheques begins with a period that reaches to the last one, and leaves others their own', () => {
  const [cheque] = CO().payments.filter(({ chqNo }) => chqNo)
  const last = addDays(today(), 90)
  // A copy of a cheque under a new id, dated 90 days ahead, lies beyond both today and the period
  // chosen below.
  put(CO(), 'payments', { ...(cheque as Payment), id: 'late', chqDate: last })
  const period = () => [openReport().filter.from, openReport().filter.to]
  const before = { from: '2026-01-05', to: '2026-01-31' }
  S.rep = before
  openRep('pdcreg')
  // The report brings a last day of its own but no first one, so `from` is still the 5th of
  // January that was chosen for all.
  expect(period()).toEqual([before.from, last])
  expect(openReport().report.rows.at(-1)?.link).toEqual({ of: 'payments', id: 'late' })
  // A day that the user sets himself goes before the report's own. After that, `prices` must still
  // have the whole period from before, untouched by either.
  repSet('to', today())
  expect(period()).toEqual([before.from, today()])
  openRep('prices')
  expect(period()).toEqual(Object.values(before))
  // Asked without the screen and with an empty filter, the report still reaches to the late
  // cheque, because `filterFor` fills in its own days.
  expect(wholeReport(CO(), 'pdcreg', {}).rows.at(-1)?.link).toEqual({ of: 'payments', id: 'late' })
})

test('a link brings a period for its own report, and the others keep what was chosen', () => {
  const period = () => [openReport().filter.from, openReport().filter.to]
  const [january, march] = [
    ['2026-01-01', '2026-01-31'],
    ['2026-03-01', '2026-03-31'],
  ] as const
  repSet('from', january[0])
  repSet('to', january[1])
  // The days of March come with the link and hold for `stmt` alone, so going to `prices` shows
  // January again.
  openRep('stmt', { from: march[0], to: march[1], party: CO().customers[1]?.id })
  expect(period()).toEqual(march)
  repTab('prices')
  expect(period()).toEqual(january)
  // What is chosen in it is meant for all.
  openRep('stmt', { from: march[0], to: march[1] })
  // Only the last day is set here, yet both days are taken over for all reports: `prices` then
  // runs from 1 March to 15 March, not from 1 January.
  repSet('to', '2026-03-15')
  repTab('prices')
  expect(period()).toEqual([march[0], '2026-03-15'])
})

test('a row leads into another report, and back to where it was', () => {
  openRep('tb', { to: '2026-01-31' })
  // Takes the place of the real ledger, and keeps it for the tests after this one, because the
  // registered kinds are not reset between tests. The test above that reads real ledger entries
  // has to run before.
  report({
    key: 'ledger_acc',
    group: 'Accounts',
    title: 'Ledger statement',
    description: '',
    // The account goes into the title, so the heading shows that the row led to this report.
    build: (_, { acc }) => ({ title: `Ledger – ${acc}`, cols: texts('Date'), rows: [] }),
  })
  render()
  const name = document.querySelector('#rep-rows .link')?.textContent?.trim()
  click('#rep-rows .link')
  expect(document.querySelector('h1')?.textContent).toMatch(/^Ledger – /)
  expect(openReport().filter.to).toBe('2026-01-31')
  // Changes the period inside the ledger, so that the way back has to restore 31 January rather
  // than keep today.
  repRange('today')
  click('[data-onclick*="repBack"]')
  expect(document.querySelector('#rep-rows .link')?.textContent?.trim()).toBe(name)
  expect(openReport().filter.to).toBe('2026-01-31')
})

test('whom one report on employees is limited to holds for the next, until somebody clears it', () => {
  // The inner default keeps the destructuring from failing where the company has no employees.
  const [{ dept } = { dept: '' }] = CO().employees
  const seen = (key: string) => {
    run('repTab', key)
    render()
    return document.querySelector('#rep .listfoot')?.textContent ?? ''
  }
  run('repTab', 'p_emp')
  run('repSet', 'dept', dept)
  // Drafts are chosen beside the department. `h_sum` has no box for them, but the choice has to
  // outlast the visit there.
  run('repSet', 'drafts', true)
  expect(seen('h_sum')).toContain(`Filter: department ${dept}.`)
  expect(document.querySelector('#rep-drafts')).toBe(null)
  // Clears the limit to a department but not the drafts: the foot of `p_sum` has to begin with
  // them, with no filter named before.
  run('repEverybody')
  expect(seen('p_sum')).toMatch(/^\s*Includes draft pay runs\./)
})
