/*
 * Runs projects through the real books, documents, payroll and stock of a small company and checks
 * the outcome against sums worked out by hand. The modules are installed once, while each test
 * starts with a new company and the clock at 20 May 2026. The helpers add, log and asIs shorten
 * the steps, and the tests go on from there in order, each step building on what the one before
 * stored. Importing './older' matters for its side effect alone: it registers the load step that
 * the last test runs.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import './older'
import { balances } from '../books/balances'
import { centreProfits } from '../books/costcentres'
import { type Company, newCompany } from '../core/company'
import { binRecord, restoreRecord } from '../core/kinds/recordbin'
import { loadSteps } from '../core/normalize'
import { byId, choose, put, remove } from '../core/records/records'
import { stockSummary } from '../core/stock/costing'
import { stockByWarehouse } from '../core/stock/stock'
import { openStore, storeWith } from '../core/store'
import { type Doc, docTotals } from '../core/trade/documents'
import type { Project } from '../core/trade/projects'
import { addDays } from '../core/values/dates'
import { billedOn, install as billOnce } from '../documents/billing'
import { binDocument, restoreDocument } from '../documents/changes/binning'
import { convert } from '../documents/changes/copying'
import { makeDocument } from '../documents/making'
import { storeDocument } from '../documents/storing'
import { copyExpense, newExpense, storeExpense } from '../finance/expenses/expenses'
import { leadQuote, newLead, storeLead } from '../leads/leads'
import { newEmployee } from '../payroll/employees'
import { billExpenses, billMilestone, billTime, retainerRun, retPeriods, toRecharge } from './billing'
import { projFigures, projLoad } from './figures'
import { newTask, install as projects, projSave, taskDel, taskDone, taskSave } from './projects'
import { install as bookStock, projIssue, projReturn } from './stock'
import { empCostHr, newTime, renewCosts, timeAdd, timeImport, unbilledTime } from './time'

// Once for the whole file: these calls take no company, so they needn't be repeated when a new one
// is made.
beforeAll(() => {
  billOnce()
  bookStock()
  projects()
})

let company: Company
/**
 * Only Date is replaced, so real timers go on working. Noon is far enough from midnight that the
 * day stays the same in most time zones.
 */
const now = (day: string) => vi.useFakeTimers({ now: new Date(`${day}T12:00`), toFake: ['Date'] })
beforeEach(() => {
  now('2026-05-20')
  company = newCompany({
    customers: [{ id: 'amal', name: 'Amal', disc: 5 }],
    suppliers: [{ id: 'dana', name: 'Dana' }],
    items: [{ id: 'pipe', name: 'Pipe', track: true, cost: 12.5, openQty: 10 }],
    settings: { taxInclusive: true },
  })
  // The new company becomes the one in the store, so nothing of the last test stays behind.
  openStore(storeWith(company))
  // Adds up to 8320 a month, which the tests below meet again as 40 an hour, that is 8320 / 208.
  // Ben costs his hourly 22.
  const salary = { basic: 5000, housing: 2000, transport: 500, otherAllow: 820 }
  put(company, 'employees', [
    { ...newEmployee(company), id: 'ali', name: 'Ali', ...salary },
    { ...newEmployee(company), id: 'ben', name: 'Ben', payType: 'hourly', hourlyRate: 22, billRate: 80 },
  ])
})

/**
 * The rate of 120 is the project's own and goes before Ben's 80, as the invoice for his hours
 * shows.
 */
const add = (name: string, more: Partial<Project> = {}) =>
  projSave(company, { name, customerId: 'amal', rate: 120, ...more })
/**
 * Saving replaces the record, so a project taken earlier lacks later tasks and names. This reads
 * the present one.
 */
const asIs = ({ id }: Project) => byId(company.projects, id) as Project
const log = (project: Project, empId: string, hours: number, date = '2026-05-04', more = {}) =>
  timeAdd(company, { projId: project.id, empId, hours, date, ...more })
const net = (doc: Doc) => docTotals(company, doc).net

test('a project from its lead to four kinds of invoices agrees with the ledgers of its cost centre, to the last coin', () => {
  const lead = { ...newLead(), name: 'Amal', need: 'Fit-out', value: 9000 }
  storeLead(company, lead, {})
  const quotation = storeDocument(company, leadQuote(company, lead.id))
  const project = add('Fit-out', {
    markup: 10,
    retainer: { amount: 333.33, every: 'monthly', day: 1, from: '2026-04-01', to: '', desc: '' },
  })
  const { id, cc } = project
  // Prices in this company include tax, so taxInc is switched off here to make the 9000 a net
  // amount.
  storeDocument(company, { ...convert(company, quotation, 'TI'), cc, taxInc: false })

  log(project, 'ali', 7.25)
  log(project, 'ben', 3.1)
  // Not billable: these 2 hours count in hours and labour but must not turn up on the invoice.
  log(project, 'ben', 2, '2026-05-05', { billable: false })
  const bought = {
    partyId: 'dana',
    partyName: 'Dana',
    cc,
    taxInc: false,
    lines: [{ desc: 'Paint', qty: 3, price: 33.37, tax: 5 }],
  }
  // 3 tins at 33.37 are 100.11 of materials; the 5 % tax on top is no cost of the project.
  storeDocument(company, makeDocument(company, 'PB', bought))
  for (const price of [200, 13.37])
    storeExpense(company, { ...newExpense(company), cc, billable: true, payee: 'Taxi', lines: [{ price, tax: 5 }] })
  // 3 pipes at 12.5 add 37.5 to the materials.
  projIssue(company, project, 'pipe', 3, '')
  // Salary less fine gives 8320 - 100 = 8220 as pay. Profit must leave it out, since Ali's hours
  // are counted as labour already.
  put(company, 'payruns', {
    id: 'run',
    month: '2026-04',
    status: 'approved',
    rows: [{ empId: 'ali', earned: 8320, fine: 100, cc } as never],
  })
  const task = { ...newTask(), name: 'Handover', milestone: true, amount: 1500 }
  taskSave(company, id, task)
  const ways = [
    () => billTime(company, project),
    () => billExpenses(company, project),
    () => billMilestone(company, asIs(project), task.id),
  ]
  // Each invoice is stored before the next is made. The milestone needs asIs, because its task was
  // added after project was read.
  const made = ways.map(bill => storeDocument(company, bill()))
  projSave(company, { id, type: 'retainer' })
  // On 20 May the periods of 1 April and 1 May have both begun, which makes two invoices of
  // 333.33.
  expect(retainerRun(company)).toBe(2)

  // Hours at their rates, expenses with 10 % on top, neither with the client's discount nor with tax in it.
  expect(made.map(net)).toEqual([7.25 * 120 + 3.1 * 120, 220 + 14.71, 1500])
  const figures = projFigures(company, asIs(project))
  // 7.25 hours of Ali are 290, and 3.1 + 2 hours of Ben are 112.20, together 402.20.
  const labour = 7.25 * 40 + 5.1 * 22
  // 1242 is 10.35 hours at 120. 234.71 is 220 + 14.71, where 13.37 with 10 % is 14.707 and rounds
  // up.
  const rev = 9000 + 1242 + 234.71 + 1500 + 2 * 333.33
  expect(figures.rev).toBeCloseTo(rev, 6)
  expect(figures.mat).toBeCloseTo(100.11 + 3 * 12.5, 6)
  expect(figures.exp).toBeCloseTo(213.37, 6)
  expect([figures.labour, figures.pay, figures.hours]).toEqual([labour, 8220, 12.35])
  expect(figures.profit).toBeCloseTo(rev - 100.11 - 37.5 - 213.37 - labour, 6)
  expect([figures.unbilledHrs, figures.unbilledVal]).toEqual([0, 0])
  // Another way: what the cost centre earned and cost, where salaries count in place of hours.
  const centre = centreProfits(company, '', '9999').find(({ name }) => name === cc)
  // The books show the fine of 100 as income and the full 8320 as cost, where the figures net the
  // two in pay. Hence the 100 and the 8320 on top.
  expect(centre?.income).toBeCloseTo(figures.rev + 100, 6)
  expect(centre?.costs).toBeCloseTo(figures.mat + figures.exp + 8320, 6)
  // Debits and credits have to cancel out within one cost centre too, not only in the whole
  // company.
  expect([...balances(company, '', '', cc).values()].reduce((sum, amount) => sum + amount, 0)).toBeCloseTo(0, 6)
  // The stock ledger has to agree with the value of the goods after the pipes were taken.
  expect(balances(company).get('STOCK')).toBeCloseTo(
    stockSummary(company).reduce((sum, { value }) => sum + value, 0),
    6,
  )
})

test('hours, expenses, milestones and periods are billed once, whatever becomes of their invoices', () => {
  const project = add('Alpha', {
    type: 'retainer',
    retainer: { amount: 100, every: 'monthly', day: 1, from: '2026-05-01', to: '', desc: '' },
  })
  const hours = log(project, 'ali', 8)
  const expense = { ...newExpense(company), cc: 'Alpha', billable: true, lines: [{ price: 50 }] }
  storeExpense(company, expense)
  const task = { ...newTask(), name: 'Start', milestone: true, amount: 70 }
  taskSave(company, project.id, task)
  // Set after the hours were logged, so 4 May is now closed. Billing those hours must still work,
  // while changing them must not.
  choose(company, { lockDate: '2026-05-10' })
  const ways: [id: string, bill: () => Doc][] = [
    [hours.id, () => storeDocument(company, billTime(company, project))],
    [expense.id, () => storeDocument(company, billExpenses(company, project))],
    [task.id, () => storeDocument(company, billMilestone(company, asIs(project), task.id))],
  ]
  // Each kind goes the same round: billed once, refused a second time, free again when its invoice
  // is in the bin, then billed anew. After that the first invoice can't come back, or the same
  // work would be charged twice.
  for (const [id, bill] of ways) {
    const first = bill()
    expect(billedOn(company, id)?.id).toBe(first.id)
    expect(bill).toThrow(/No unbilled time|No billable expenses|Already invoiced/)
    binDocument(company, first.id)
    const second = bill()
    expect(() => restoreDocument(company, first.id)).toThrow(`Already billed on ${second.number}`)
  }
  // Refused for the closed day, 4 May.
  expect(() => timeAdd(company, { ...hours, hours: 9 })).toThrow('locked')
  expect(() => taskSave(company, project.id, { ...task, amount: 80 })).toThrow('Already invoiced – change the invoice')
  expect(() => taskDel(company, project.id, task.id)).toThrow('mark it done instead')
  // A copy is an expense of its own and may be charged, though the one it was copied from is on an
  // invoice.
  storeExpense(company, copyExpense(company, byId(company.expenses, expense.id) as never))
  expect(toRecharge(company, project)).toHaveLength(1)

  // May waits until somebody opens it. Then it is invoiced once, and again when that invoice was deleted.
  expect(retainerRun(company)).toBe(0)
  // Opening the books lets the invoice of 1 May through. The second run finds it and makes none.
  choose(company, { lockDate: '' })
  expect([retainerRun(company), retainerRun(company)]).toEqual([1, 0])
  const [may] = company.docs.slice(-1) as [Doc]
  // An invoice that waits for approval still counts as billing its period.
  put(company, 'docs', { ...may, appr: 'pending' })
  expect(retainerRun(company)).toBe(0)
  binDocument(company, may.id)
  expect(retainerRun(company)).toBe(1)
  // The new invoice keeps the date of the period, while its id gets an ending, as the old id is
  // still taken by the one in the bin.
  expect(company.docs.at(-1)).toMatchObject({ date: '2026-05-01', id: `${may.id}_2` })
  expect(() => restoreDocument(company, may.id)).toThrow('Already billed')
})

test('who logs how many hours, and what they cost', () => {
  const [alpha, beta] = [add('Alpha'), add('Beta')]
  // 20 hours at 40.
  expect(log(alpha, 'ali', 20).cost).toBe(800)
  // The limit holds for a person's day across projects: 20 hours on Alpha and 5 on Beta would make
  // 25.
  for (const [hours, message] of [
    [0, 'between 0 and 24'],
    [24.5, 'between 0 and 24'],
    [5, 'Ali already has 20 h on 04 May 2026'],
  ] as const)
    expect(() => log(beta, 'ali', hours)).toThrow(message)
  const entry = log(beta, 'ben', 2)
  put(company, 'employees', { ...(byId(company.employees, 'ben') as never as object), hourlyRate: 30 } as never)
  // A new note leaves the cost at 2 x 22 = 44, although Ben's rate is 30 by now. Only changed
  // hours are costed anew, at 3 x 30 = 90.
  expect(timeAdd(company, { ...entry, note: 'Roof' }).cost).toBe(44)
  expect(timeAdd(company, { ...entry, hours: 3 }).cost).toBe(90)
  // Somebody corrected one and logged another who doesn't know what Ben earns.
  const before = company.projTime
  // Put straight into the records, past timeAdd, with costs that don't fit: 4 hours still at 90,
  // and a new entry at 0.
  put(company, 'projTime', [
    { ...entry, hours: 4, cost: 90 },
    { ...entry, id: 'new', cost: 0 },
  ])
  renewCosts(company, before)
  // Ali's entry is unchanged and keeps 800. The others are renewed at 30 an hour: 4 hours give 120
  // and 2 give 60.
  expect(company.projTime.map(({ cost }) => cost)).toEqual([800, 120, 60])
  // A cost per hour set on the employee goes before his hourly rate of 30.
  expect(empCostHr(company, { ...(byId(company.employees, 'ben') as never as object), costHr: 50 } as never)).toBe(50)
})

test('a day of attendance comes in once, also on a locked day and after a deletion', () => {
  const project = add('Alpha')
  // Only the 4th belongs to Alpha. Its 8 hours and 2 of overtime make one entry of 10 hours, at 40
  // each.
  const days = { '04': { s: 'P', h: 8, ot: 2, proj: 'Alpha' }, '05': { s: 'P', h: 8, ot: 0, proj: 'Other' } }
  put(company, 'timesheets', { id: 'ali_2026-05', empId: 'ali', month: '2026-05', days })
  choose(company, { lockDate: '2026-05-10' })
  expect([timeImport(company, project), timeImport(company, project)]).toEqual([1, 0])
  const [entry] = company.projTime
  expect(entry).toMatchObject({ hours: 10, cost: 400, date: '2026-05-04', billable: true })
  choose(company, { lockDate: '' })
  remove(company, 'projTime', entry?.id ?? '')
  // Laid in the bin by hand, as deleting an entry would. The day may then be imported again, and
  // from there on the old entry has to stay where it is.
  put(company, 'binRec', { id: 'rb', tb: 'projTime', rec: entry as never, deletedAt: '', label: '' })
  expect(timeImport(company, project)).toBe(1)
  expect(() => restoreRecord(company, 'rb')).toThrow('stays in the bin')
})

test('a project keeps its cost centre, and no code comes twice', () => {
  const alpha = add('Alpha')
  // The new name is taken, the new cost centre is not: what the books have tagged with Alpha must
  // still find its project.
  projSave(company, { id: alpha.id, name: 'Beta', cc: 'Else' })
  expect(asIs(alpha)).toMatchObject({ name: 'Beta', cc: 'Alpha', code: 'PRJ-001' })
  expect(() => add(' Alpha ')).toThrow('already exists')
  const beta = add('Beta')
  remove(company, 'projects', beta.id)
  // PRJ-002 was Beta's and isn't given out again after its removal.
  expect(add('Gamma').code).toBe('PRJ-003')
  expect(() => add('  ')).toThrow('Give the project a name')
  // One that comes back would count the same money once more.
  binRecord(company, 'projects', alpha.id)
  // With the first Alpha in the bin its name is free, and the new one takes the same cost centre.
  // Only one of them can be there at a time.
  const other = add('Alpha')
  const back = () => restoreRecord(company, company.binRec[0]?.id ?? '')
  expect(back).toThrow('belongs to PRJ-004 Alpha')
  binRecord(company, 'projects', other.id)
  back()
  projSave(company, { id: alpha.id, name: 'Delta' })
  expect(asIs(alpha).cc).toBe('Alpha')
})

test('stock for a project leaves where it lies, and has to be there on its day and now', () => {
  const project = add('Alpha')
  const move = { kind: 'transfer', ref: 'T', itemId: 'pipe', date: '2026-05-02' }
  put(company, 'warehouses', { id: 'site', name: 'Site', address: '' })
  // 8 of the 10 pipes move to the site on 2 May and 5 more arrive there on the 10th. So 10 are in
  // stock on 5 May and 15 today, 2 of them in wh1.
  put(company, 'stockAdj', [
    { ...move, id: '1', qty: -8, wh: 'wh1' },
    { ...move, id: '2', qty: 8, wh: 'site' },
    { id: '3', itemId: 'pipe', date: '2026-05-10', qty: 5, cost: 12.5, wh: 'site' },
  ])
  const take =
    (qty: number, date = '') =>
    () =>
      projIssue(company, project, 'pipe', qty, date)
  expect(take(11, '2026-05-05')).toThrow('Not enough Pipe in stock')
  // Takes the 2 from wh1 and 12 of the 13 at the site, so one issue draws on two warehouses.
  take(14)()
  expect([...stockByWarehouse(company, 'pipe')]).toEqual([
    ['wh1', 0],
    ['site', 1],
  ])
  // On 5 May there were enough, but only 1 is left today.
  expect(take(2, '2026-05-05')).toThrow('Not enough')
  expect(projFigures(company, project).mat).toBeCloseTo(14 * 12.5, 6)
  // The issue touched two warehouses, so every adjustment that names a project is taken back, not
  // just the first.
  for (const { id, projId } of company.stockAdj) if (projId) projReturn(company, id)
  expect(projFigures(company, project).mat).toBe(0)
})

// A day that lies before the start waits for the next month, as in the first case. Day 31 falls
// back to the end of a short month and returns to 31 after it; 2028 has a 29 February. A day of -1
// is read as 1.
test.each([
  ['monthly', 1, '2026-01-20', '', ['2026-02-01', '2026-03-01', '2026-04-01', '2026-05-01']],
  ['monthly', 31, '2028-01-31', '', ['2028-01-31', '2028-02-29', '2028-03-31', '2028-04-30']],
  ['quarterly', 1, '2026-01-01', '', ['2026-01-01', '2026-04-01']],
  ['yearly', 5, '2024-05-01', '', ['2024-05-05', '2025-05-05', '2026-05-05']],
  ['monthly', 15, '2026-03-01', '2026-04-10', ['2026-03-15', '2026-04-15']],
  ['monthly', -1, '2026-05-01', '', ['2026-05-01']],
] as const)('a retainer that is %s on day %i from %s', (every, day, from, to, dates) => {
  const retainer = { amount: 1, every, day, from, to, desc: '' }
  // Today has to lie a few periods after the start, so the case that begins in 2028 gets a today
  // in 2028.
  expect(retPeriods({ retainer }, from > '2027' ? '2028-05-20' : '2026-05-20').map(({ date }) => date)).toEqual(dates)
})

test('the end of a contract is told once', () => {
  // 25 days after 20 May is 14 June, and the reminder falls due a week before that.
  const to = addDays('2026-05-20', 25)
  add('Care', { type: 'retainer', retainer: { amount: 1, every: 'yearly', day: 1, from: '2026-05-30', to, desc: '' } })
  retainerRun(company)
  expect(company.tasks).toMatchObject([{ title: 'Contract Care ends on 14 Jun 2026 – renew?', due: '2026-06-07' }])
  // The reminder isn't made again once somebody has removed it.
  remove(company, 'tasks', company.tasks[0]?.id ?? '')
  retainerRun(company)
  expect(company.tasks).toEqual([])
})

test('tasks load who does them, by the week in which they are due', () => {
  const project = add('Alpha')
  const task = (est: number, due: string, more = {}) => {
    const made = { ...newTask(), name: due, who: 'ali', est, due, ...more }
    taskSave(company, project.id, made)
    return made.id
  }
  // Overdue, so it counts in the first week, and with the 4 hours logged on it 10 - 4 = 6 remain.
  const late = task(10, '2026-04-01')
  task(30, '2026-05-31')
  // The first day after the four weeks, so it is left out. 31 May is a Sunday and still belongs to
  // the week of the 25th.
  task(20, '2026-06-15')
  taskDone(company, project.id, task(20, '2026-05-20'), true)
  log(project, 'ali', 4, '2026-05-04', { task: late })
  expect(projLoad(company)).toEqual({
    W: ['2026-05-18', '2026-05-25', '2026-06-01', '2026-06-08'],
    rows: [{ who: 'ali', name: 'Ali', need: [6, 30, 0, 0], cap: 40 }],
  })
  // By hours and not by number of tasks: 20 done of 10 + 30 + 20 + 20 = 80.
  expect(projFigures(company, asIs(project)).pct).toBe(25)
})

test('what older versions noted as billed stays so', () => {
  const project = add('Alpha')
  const doc = storeDocument(
    company,
    makeDocument(company, 'TI', { partyId: 'amal', partyName: 'Amal', lines: [{ desc: 'Work', qty: 1, price: 9 }] }),
  )
  // The casts let in fields of the old form, which the types no longer know.
  put(company, 'projTime', { ...newTime(project.id), id: 'old', empId: 'ali', billDoc: doc.id } as never)
  const retainer = { amount: 5, every: 'monthly', day: 1, from: '2026-05-01', billed: { '2026-05': doc.id } }
  put(company, 'projects', { ...project, type: 'retainer', retainer } as never)
  for (const step of loadSteps) step(company)
  // Neither the hours nor the period of May may be billed again, though the records themselves no
  // longer name the invoice.
  expect([unbilledTime(company, project), retainerRun(company)]).toEqual([[], 0])
  expect(JSON.stringify([company.projTime, company.projects])).not.toContain(doc.id)
})
