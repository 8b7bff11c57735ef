/*
 * Fills the demo company with leads, assets, projects, monthly cash deposits and bank ticks.
 * Records are mostly made through the same functions that the modules offer for it, and dates are
 * counted from today, so the demo looks current whenever it is made. `deposits` and `reconcile`
 * work on what is booked already: they read balances and bank lines, so what they do depends on
 * the steps that ran before them.
 */
import { setCleared } from '../books/accounting/clearing'
import { accBalance, bankLines, srcRec } from '../books/balances'
import type { Company } from '../core/company'
import { put } from '../core/records/records'
import type { Project } from '../core/trade/projects'
import { addDays, dayOfWeek, today } from '../core/values/dates'
import { newTransfer, storeTransfer } from '../finance/accounts'
import type { FixedAsset } from '../finance/assets/assets'
import { newAsset, storeAsset } from '../finance/assets/changes'
import { type LeadStage, newLead } from '../leads/leads'
import { newTask, projSave, taskDone, taskSave } from '../projects/projects'
import { timeAdd } from '../projects/time'

const LEADS: [name: string, company: string, need: string, value: number, stage: LeadStage, source: string][] = [
  ['Salma Demo', 'Example Joinery LLC', 'Hand tools for 12 carpenters', 18000, 'quoted', 'Website'],
  ['Faisal Sample', 'Placeholder Contracting LLC', 'Safety gear for a new site', 42000, 'nego', 'Referral'],
  ['Grace Test', 'Fictional Garage', 'Two workbenches with tools', 9500, 'contacted', 'Walk-in'],
  ['Arjun Example', 'Sample Metal Works', 'Welding rods each month', 6500, 'new', 'Phone'],
  ['Noura Fictional', 'Demo Interiors LLC', 'Cordless drills', 12500, 'won', 'Exhibition'],
  ['Hamid Placeholder', 'Test Facilities LLC', 'Steel shelves', 7800, 'lost', 'Website'],
]

/**
 * Leads are five days apart, from 40 days ago for the first to 15 days ago for the sixth. Their
 * next steps lie ahead, from tomorrow to 16 days from now.
 */
export function leads(company: Company) {
  // Undefined if there are fewer than three employees; the log entry then names nobody.
  const by = company.employees[2]?.name
  put(
    company,
    'leads',
    LEADS.map(([name, firm, need, value, stage, source], i) => {
      const created = addDays(today(), 5 * i - 40)
      const email = `${name.split(' ')[0]?.toLowerCase()}@prospect.example`
      return {
        ...newLead(),
        ...{ id: `dld${i}`, name, company: firm, need, value, stage, source, email, created, updated: created },
        phone: `+971 55 000 ${2000 + i}`,
        next: addDays(today(), 3 * i + 1),
        log: [{ d: created, t: 'Enquiry received (demo)', by }],
      }
    }),
  )
}

const ASSETS: [daysAgo: number, asset: Partial<FixedAsset>][] = [
  [
    420,
    {
      ...{ name: 'Forklift, 2.5 tonnes', cat: 'Machinery', cost: 68000, life: 8, salvage: 8000 },
      ...{ loc: 'Warehouse', serial: 'TEST-FL-001' },
    },
  ],
  [200, { name: 'Laptops (6)', cat: 'IT equipment', cost: 21000, life: 3, loc: 'Head office' }],
  [
    700,
    {
      ...{ name: 'Showroom fit-out', cat: 'Furniture & fit-out', cost: 95000, salvage: 5000, loc: 'Showroom' },
      ...{ method: 'wdv', rate: 20 },
    },
  ],
]

/** What was paid for them before the first sales here was the owner's money. */
export const SPENT_BEFORE = 200_000

export function assets(company: Company) {
  for (const [i, [daysAgo, asset]] of ASSETS.entries()) {
    // The order of the spreads matters: defaults first, then what the table gives, then the fixed
    // id and the date.
    const bought = { ...newAsset(company), ...asset, id: `dfa${i}`, date: addDays(today(), -daysAgo) }
    storeAsset(company, { ...bought, payFrom: 'A:acBank', notes: 'Fictional' }, {})
  }
}

/** The days count from today. */
const PROJECTS: [project: Partial<Project>, from: number, to: number, work: Work[]][] = [
  [
    {
      ...{ name: 'Office fit-out', customerId: 'cu0', rate: 120, markup: 10 },
      budget: { rev: 85000, labour: 18000, mat: 30000, exp: 4000, hours: 220 },
    },
    ...([-45, 30] as const),
    [
      ['dem7', -12, 8, 'Site survey'],
      ['dem8', -11, 9, 'Install partitions'],
      ['dem9', -10, 6, 'Install partitions'],
      ['dem7', -5, 8, 'Snag list'],
    ],
  ],
  [
    {
      ...{ name: 'Racking installation', customerId: 'cu1', rate: 95 },
      budget: { rev: 26000, labour: 6000, mat: 9000, exp: 1000, hours: 80 },
    },
    ...([-20, 10] as const),
    [
      ['dem8', -6, 7, 'Racking'],
      ['dem9', -6, 7, 'Racking'],
      ['dem8', -3, 5, 'Load test'],
    ],
  ],
]
type Work = [empId: string, day: number, hours: number, what: string]

/** A day so far from today, or the one before where nobody worked. */
function workday(day: number): string {
  const date = addDays(today(), day)
  // Day 0 is the weekly day off in the demo's payroll settings. If six days ago was such a day,
  // the work moves to seven days ago.
  return dayOfWeek(date) ? date : addDays(date, -1)
}

export function projects(company: Company) {
  for (const [fields, from, to, work] of PROJECTS) {
    const [start, end] = [addDays(today(), from), addDays(today(), to)]
    // The project is saved first, since its tasks and hours need the id that `projSave` answers
    // with.
    const { id: projId } = projSave(company, { ...fields, start, end, created: start })
    for (const [empId, day, hours, name] of work) {
      const date = workday(day)
      // The task has its id from `newTask`, so the hours below can be booked on it.
      const task = { ...newTask(), name, who: empId, est: hours, due: date }
      taskSave(company, projId, task)
      timeAdd(company, { projId, empId, date, hours, task: task.id, note: 'Demo time' })
      // Goes by the day in the table, not the moved date: the tasks of day -5 and day -3 stay
      // open, the other five are done.
      if (day < -5) taskDone(company, projId, task.id, true)
    }
  }
}

/** Cash that the office needs for small expenses. What is more goes to the bank once a month. */
const IN_HAND = 20_000

export function deposits(company: Company) {
  // Twelve rounds, from 360 days ago to 30 days ago. The oldest comes first because each transfer
  // lowers the cash that the later rounds find.
  for (let back = 360; back > 0; back -= 30) {
    const date = addDays(today(), -back)
    // Rounded down to whole 500s: with 27,800 in cash, 7,800 is too much, 7,500 goes to the bank
    // and 20,300 stays.
    const amount = Math.floor((accBalance(company, 'acCash', date) - IN_HAND) / 500) * 500
    // Less than 500 too much gives 0, and a balance below the reserve gives a negative amount;
    // neither makes a transfer.
    if (amount > 0)
      storeTransfer(company, {
        ...newTransfer(company),
        ...{ date, amount, from: 'acCash', to: 'acBank', note: 'Cash deposit' },
      })
  }
}

/** Ticks what the bank has moved by now: cheques take longer. */
export function reconcile(company: Company) {
  // Takes lines up to a week ago. A line counts as cleared 2 days after its date, or 20 days after
  // it if its record has a cheque number. A cheque from 15 days ago would clear in 5 days, so it
  // gets no tick; a transfer from 10 days ago is ticked with the day 8 days ago. Lines whose
  // record is not found are left out.
  const marks = bankLines(company, 'acBank', '', addDays(today(), -7)).flatMap(line => {
    const record = srcRec(company, line.src)
    const days = record && 'chqNo' in record && record.chqNo ? 20 : 2
    const day = addDays(line.date, days)
    return record && day <= today() ? [[line, day] as const] : []
  })
  setCleared(company, 'acBank', marks)
}
