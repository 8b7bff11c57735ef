/*
 * Makes the sample employees, two timesheets for each of them and two advances in cash. `staff`
 * turns the day counts of `PEOPLE` into dates, and `timesheet` asks `attendance` about each day of
 * a month up to a given one. Nothing is random: the pattern follows from the date, the employee's
 * place in the list and the month's offset, so the same today gives the same result.
 */
import { ibanFor } from '../money/iban'
import type { Employee, StaffTransaction, Timesheet, TimesheetDay } from '../staff'
import { addDays, daysBetween, monthStart, p2, today, weekStart } from '../values/dates'
import { OFFICE, PROJECT } from './books'

/** Days count from today. */
type Person = Pick<Employee, 'name' | 'designation' | 'dept' | 'nationality'> &
  Partial<Employee> & { bank: string; joined: number; eid: number; passport: number; visa: number }

/**
 * The order matters: the first person becomes `em0`, the advances go to `em0` and `em4`, and only
 * the first three can have leave.
 */
const PEOPLE: Person[] = [
  {
    name: 'Imran Shahid',
    designation: 'Storekeeper',
    dept: 'Warehouse',
    nationality: 'Pakistan',
    basic: 2200,
    housing: 800,
    transport: 300,
    installment: 300,
    bank: '033',
    joined: -2100,
    eid: 400,
    passport: 900,
    visa: 380,
  },
  {
    name: 'Lakshmi Nair',
    designation: 'Accountant',
    dept: 'Office',
    nationality: 'India',
    basic: 3500,
    housing: 1200,
    transport: 500,
    bank: '033',
    joined: -1500,
    eid: 25,
    passport: 600,
    visa: 20,
  },
  {
    name: 'Bikram Thapa',
    designation: 'Installer',
    dept: 'Projects',
    nationality: 'Nepal',
    payType: 'hourly',
    hourlyRate: 22,
    cc: PROJECT,
    bank: '020',
    joined: -900,
    eid: 200,
    passport: 40,
    visa: 190,
  },
  {
    name: 'Nadia Farouk',
    designation: 'Sales manager',
    dept: 'Sales',
    nationality: 'Egypt',
    basic: 5000,
    housing: 1500,
    transport: 500,
    bank: '033',
    joined: -2900,
    eid: 700,
    passport: 1200,
    visa: 690,
  },
  {
    name: 'Jomar Reyes',
    designation: 'Driver',
    dept: 'Warehouse',
    nationality: 'Philippines',
    payType: 'daily',
    dailyRate: 85,
    fine: 50,
    bank: '086',
    joined: -450,
    eid: 55,
    passport: 800,
    visa: 50,
  },
]

/** The employees, their attendance since the beginning of last month, and what they were paid in advance. */
export function staff() {
  // The values taken out by name become dates and bank details and do not reach the employee as
  // they are. The rest, `person`, is spread last, so that an hourly `payType` or another `cc`
  // replaces the default.
  const employees = PEOPLE.map(
    ({ bank, joined, eid, passport, visa, ...person }, i): Employee => ({
      id: `em${i}`,
      code: `E-${11 + i}`,
      payType: 'monthly',
      basic: 0,
      housing: 0,
      transport: 0,
      joinDate: addDays(today(), joined),
      status: 'active',
      contract: 'unlimited',
      cc: OFFICE,
      molId: `1000000000001${i}`,
      emiratesId: `784-1990-000001${i}-1`,
      passportNo: `XX000001${i}`,
      eidExpiry: addDays(today(), eid),
      passportExpiry: addDays(today(), passport),
      visaExpiry: addDays(today(), visa),
      routing: `9${bank}10101`,
      iban: ibanFor(bank, `10100000000000${50 + i}`),
      ...person,
    }),
  )
  // The day before the first of this month is the last of the previous one: 2027-01-03 gives
  // 2026-12-31, so `timesheet` covers that month in full.
  const lastMonth = addDays(monthStart(today()), -1)
  const timesheets = employees.flatMap((employee, i) => [
    timesheet(employee, i, lastMonth, -1),
    timesheet(employee, i, today(), 0),
  ])
  const advance = { type: 'advance', accountId: 'acCash', note: '' } as const
  const empTx: StaffTransaction[] = [
    { id: 'et0', empId: 'em0', date: addDays(today(), -50), amount: 1500, ...advance },
    { id: 'et1', empId: 'em4', date: addDays(today(), -20), amount: 200, ...advance },
  ]
  return { employees, timesheets, empTx }
}

/** The month of a day, up to that day. `i` and `offset` spread absences and overtime over different days. */
function timesheet({ id, cc }: Employee, i: number, upto: string, offset: number): Timesheet {
  const month = upto.slice(0, 7)
  const days: Timesheet['days'] = {}
  for (let day = 1; day <= Number(upto.slice(8)); day++) {
    const date = `${month}-${p2(day)}`
    // 7 and 37 share no factor, so no value comes twice in a month, and an absence occurs at most
    // once. With `i` and `offset` at 0, day 11 gives 77 % 37 = 3. The smallest sum is 7 - 5 = 2,
    // so the remainder is never negative.
    const attended = attendance(date, (7 * day + 13 * i + 5 * offset) % 37, i < 3)
    // A project is noted only on days marked `P`, and only for those whose cost centre is that
    // project.
    days[p2(day)] = attended.s === 'P' && cc === PROJECT ? { ...attended, proj: cc } : attended
  }
  return { id: `${id}_${month}`, empId: id, month, days }
}

/** `chance` is a number below 37. */
function attendance(date: string, chance: number, onLeave: boolean): TimesheetDay {
  // The weekly day off is settled first, so it wins over an absence or leave that the number would
  // give.
  const sunday = daysBetween(weekStart(date), date) === 6
  if (sunday) return { s: 'W', h: 0, ot: 0 }
  if (chance === 3) return { s: 'A', h: 0, ot: 0 }
  if (chance === 11) return { s: 'H', h: 4, ot: 0 }
  // For the others, 19 falls through to the last step, and as 19 % 6 is 1, it becomes a day with
  // overtime.
  if (chance === 19 && onLeave) return { s: 'L', h: 0, ot: 0 }
  // From 08:00 to 19:00 is eleven hours, of which 8 + 2 count; from 08:00 to 17:00 is nine, of
  // which 8 count. One hour is left out either way.
  return chance % 6 === 1
    ? { s: 'P', h: 8, ot: 2, in: '08:00', out: '19:00' }
    : { s: 'P', h: 8, ot: 0, in: '08:00', out: '17:00' }
}
