/*
 * Makes up fourteen employees and their attendance for three months. PEOPLE holds what differs
 * between them, employees() fills in the rest from the position in that list, and attendance()
 * later walks over the stored employees and lets dayOf() decide on each day. Position and id must
 * stay in step, because the absences here and the salaries name people by number. Dates are
 * reckoned from today, so the demo looks current whenever it is made.
 */
import type { Company } from '../core/company'
import { ibanFor } from '../core/money/iban'
import { OFFICE } from '../core/sample/books'
import { chance } from '../core/sample/chance'
import type { Employee, Salary, TimesheetDay } from '../core/staff'
import { addDays, dayOfWeek, monthEnd, p2, stepMonth, today } from '../core/values/dates'
import { type DayChange, isEmployedOn, noteMonth, writeDays } from '../payroll/attendance/days'

/** The months that the demo has days and salaries of: this one, the last one and the one before. */
export const monthBack = (back: number) => stepMonth(today().slice(0, 7), -back)

const monthly = (basic: number, housing: number, transport: number, otherAllow = 0): Salary => ({
  ...{ payType: 'monthly', basic, housing, transport, otherAllow },
})
const hourly = (hourlyRate: number): Salary => ({ payType: 'hourly', hourlyRate })
const daily = (dailyRate: number): Salary => ({ payType: 'daily', dailyRate })

type Row = [
  ...[name: string, designation: string, dept: string, site: string, joinDate: string, pay: Salary],
  ...[payChannel: Employee['payChannel'], more?: Partial<Employee>],
]

/**
 * A function and not a constant, because the leaver's last day and the newest joining date depend
 * on today and must be reckoned afresh at each call.
 */
const PEOPLE = (): Row[] => {
  const [admin, sales, stores] = [
    ['Admin', 'Head office'],
    ['Sales', 'Showroom'],
    ['Stores', 'Warehouse'],
  ] as const
  const workshop = ['Workshop', 'Workshop'] as const
  const drivers = ['Drivers', 'Warehouse'] as const
  // The field name is h_ and the key of the accommodation head in salaries.ts; without that match
  // the deduction would find no amount.
  const room = (amount: number) => ({ h_accommodation: amount })
  // The leaver goes on the 20th of last month, which the note at the end of attendance() repeats
  // in words.
  const left = `${monthBack(1)}-20`
  const gone = { status: 'left', statusDate: left, leaveDate: left } as const
  return [
    ['Khalid Demo', 'General manager', ...admin, '2019-03-01', monthly(14000, 5000, 1500, 1000), 'bank', mobile(300)],
    [
      'Anita Example',
      'Accountant',
      'Accounts',
      'Head office',
      '2021-06-15',
      monthly(7500, 2500, 800),
      'bank',
      mobile(150),
    ],
    ['Tariq Sample', 'Sales manager', ...sales, '2020-01-10', monthly(9000, 3000, 1000, 500), 'bank', mobile(200)],
    ['Maria Test', 'Sales executive', ...sales, '2023-09-01', monthly(4500, 1500, 600), 'c3'],
    ['Bilal Placeholder', 'Sales executive', ...sales, '2024-02-12', monthly(4200, 1500, 600), 'c3'],
    ['Joseph Fictional', 'Store keeper', ...stores, '2022-04-04', monthly(3200, 1000, 400), 'c3', room(400)],
    ['Samuel Demo', 'Store assistant', ...stores, '2024-07-01', monthly(2200, 0, 300), 'lulu', room(400)],
    ['Imran Example', 'Technician', ...workshop, '2021-11-20', monthly(3800, 1200, 400), 'c3', room(400)],
    ['Ravi Sample', 'Technician', ...workshop, '2023-03-05', hourly(18), 'lulu', room(400)],
    ['Rico Test', 'Helper', ...workshop, '2025-01-15', hourly(12), 'lulu', room(300)],
    ['Huda Placeholder', 'HR officer', ...admin, '2022-08-08', monthly(6000, 2000, 700), 'bank'],
    ['Nasser Fictional', 'Driver', ...drivers, '2020-05-25', daily(140), 'cash'],
    ['Leila Demo', 'Receptionist', ...admin, `${monthBack(1)}-03`, monthly(3500, 1000, 400), 'c3'],
    ['Peter Example', 'Driver', ...drivers, '2018-10-01', daily(130), 'cash', gone],
  ]
}

/**
 * Declared after PEOPLE, which works because PEOPLE is called only once the module has loaded.
 */
const mobile = (amount: number) => ({ h_mobile_allowance: amount })

/**
 * Dealt out in turn, so the eighth person is from the same country as the first.
 */
const NATIONS = ['UAE', 'India', 'Philippines', 'Pakistan', 'Egypt', 'Jordan', 'Kenya']
/** Days until somebody's papers run out: some have, others will soon. */
const PAPERS = [400, 25, 180, -10, 300, 55, 700, 90, 15, 365, 240, 500, 600, 45]

/** Nobody has these numbers, and no bank is number 000. */
export const employees = (): Employee[] =>
  PEOPLE().map(([name, designation, dept, site, joinDate, pay, payChannel, more], i) => {
    // Pads the position with zeros: for the person at 3, code(4) gives 0003.
    const code = (digits: number) => String(i).padStart(digits, '0')
    const nationality = NATIONS[i % NATIONS.length] ?? ''
    // One date serves for the ID, the visa and the labour card. The person at 3 has -10, so those
    // ran out ten days ago, while passports last at least 900 days more.
    const papers = addDays(today(), PAPERS[i] ?? 0)
    // The pay channel decides which numbers somebody has: bank people get an IBAN and an unlimited
    // contract, card people a card number, and those paid in cash neither.
    const isFixed = payChannel === 'bank'
    const hasCard = payChannel === 'c3' || payChannel === 'lulu'
    return {
      id: `dem${i}`,
      code: `D-${101 + i}`,
      name,
      designation,
      trade: designation,
      dept,
      site,
      cc: site === 'Showroom' ? site : OFFICE,
      nationality,
      nat: nationality === 'UAE' ? 'AE' : '',
      joinDate,
      status: 'active',
      contract: isFixed ? 'unlimited' : 'limited',
      ...pay,
      otRate: 0,
      otMode: pay.payType === 'hourly' ? 'none' : 'paid',
      payChannel,
      iban: isFixed ? ibanFor('000', String(i)) : '',
      routing: isFixed ? '000000000' : '',
      cardNo: hasCard ? `TEST-CARD-${code(4)}` : '',
      c3Id: payChannel === 'c3' ? `C3T${code(5)}` : '',
      phone: `+971 50 000 ${1000 + i}`,
      phone2: `+971 50 000 ${1000 + i}`,
      email: `${name.split(' ')[0]?.toLowerCase()}@demo.example`,
      wpNo: String(90_000_000 + i),
      molId: String(1_000_000_000_000 + i).padStart(14, '0'),
      emiratesId: `784-0000-${code(7)}-0`,
      passportNo: `TEST${code(5)}`,
      eidExpiry: papers,
      visaExpiry: papers,
      lcExpiry: papers,
      passportExpiry: addDays(today(), 900 + 30 * i),
      notes: 'Fictional demo employee',
      ...more,
    }
  })

/** Who wasn't there as usual, on which days of the month so many months back. */
const AWAY: [back: number, employee: number, days: number[], code: string][] = [
  [1, 1, [10, 11, 12, 13, 14, 15, 16], 'L'],
  [1, 4, [5, 6], 'S'],
  [1, 6, [8], 'A'],
  [1, 6, [20, 21], 'U'],
  [2, 5, [14], 'A'],
  [2, 9, [3, 4], 'S'],
]

/**
 * The order of the checks matters. Sundays come first, then the holiday on the 2nd of last month,
 * then absences, half days and at last a normal day. The person at 6 is down for the 20th and
 * 21st; where the 21st is a Sunday it stays a day off, and only the 20th is unpaid leave.
 */
function dayOf(i: number, { payType }: Employee, back: number, date: string, draw: ReturnType<typeof chance>) {
  const day = Number(date.slice(8))
  const free = (s: string): TimesheetDay => ({ s, h: 0, ot: 0 })
  if (!dayOfWeek(date)) return free('W')
  if (back === 1 && day === 2) return free('HO')
  const away = AWAY.find(([month, employee, days]) => month === back && employee === i && days.includes(day))
  if (away) return free(away[3])
  if (i === 3 && (day === 12 || day === 26)) return { s: 'H', h: 4, ot: 0, in: '08:00', out: '12:00' }
  // Monthly staff work no overtime, save for the people at 5 and 7, who have two hours on days
  // that divide by four. For hourly and daily staff the hours are drawn.
  const usual = (i === 5 || i === 7) && day % 4 === 0 ? 2 : 0
  const ot = payType === 'monthly' ? usual : draw(0, 3)
  const isLate = (i === 4 && day % 5 === 1) || (i === 8 && day % 7 === 3)
  // The minutes start at 12 or 50, so they have two digits already; those of leaving can be below
  // ten and need p2. Overtime moves the end: two hours give 19 instead of 17.
  const came = isLate ? `08:${12 + draw(0, 25)}` : `07:${50 + draw(0, 9)}`
  return { s: 'P', h: 8, ot, in: came, out: `${17 + ot}:${p2(draw(0, 9))}` }
}

/** Writes down who worked when, until yesterday. */
export function attendance(company: Company) {
  // One draw is shared by the whole walk, so the order of the loops settles which number falls on
  // whom.
  const draw = chance(11)
  const yesterday = addDays(today(), -1)
  const changes: DayChange[] = []
  for (const back of [2, 1, 0]) {
    const first = `${monthBack(back)}-01`
    const last = back ? monthEnd(first) : yesterday < first ? first : yesterday
    // The index i must be the place in PEOPLE, as dayOf() matches it against AWAY. Days before
    // somebody joined or after they left are skipped, so dem12 starts on the 3rd of last month.
    for (const [i, employee] of company.employees.entries())
      for (let date = first; date <= last; date = addDays(date, 1))
        if (isEmployedOn(employee, date))
          changes.push({ empId: employee.id, date, day: dayOf(i, employee, back, date, draw) })
  }
  writeDays(company, changes)
  // These texts repeat what AWAY and the leaving date say, so a change there needs one here too.
  noteMonth(company, 'dem1', monthBack(1), 'Annual leave 10–16')
  noteMonth(company, 'dem6', monthBack(1), 'Absent 8th, unpaid leave 20–21')
  noteMonth(company, 'dem13', monthBack(1), 'Last working day 20th')
}
