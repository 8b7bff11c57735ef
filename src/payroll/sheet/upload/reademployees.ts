import { refusal } from '../../../core/access/access'
import type { Company } from '../../../core/company'
import type { ReadSheet } from '../../../core/output/sheets'
import type { Employee } from '../../../core/staff'
import { monthText, p2, xDate } from '../../../core/values/dates'
import { num } from '../../../core/values/values'
import { toChange } from '../../access'
import { monthDays } from '../../attendance/days'
import { payHeads } from '../../pay/components'
import { runOf } from '../../pay/runs'
import { statusTxt } from '../../status'
import { codeKey, sameCodes } from '../columns'
import { readStatus } from '../typing'
import { EMP_COLS, type EmpKey } from './empcolumns'
import {
  amountReader,
  figureIn,
  isSame,
  type PlanRow,
  personIn,
  type SheetCells,
  textIn,
  type UploadPlan,
  whoIs,
} from './plan'
import { dayReader } from './readdays'

// A list of employees, and a time sheet with a column for each day: two sheets of one file.

const AMOUNTS = [
  ...(['hourlyRate', 'dailyRate', 'basic', 'housing', 'transport', 'otherAllow', 'installment', 'openBal'] as const),
]
const DATES = ['statusDate', 'eidExpiry', 'passportExpiry', 'visaExpiry', 'joinDate'] as const
const isOf = (keys: readonly string[], key: string) => keys.includes(key)

/** "Lulu card", "C3", "cash"; all else is a bank. */
const normCh = (typed: string) =>
  (['c3', 'lulu', 'cash'] as const).find(key => typed.toLowerCase().includes(key)) ?? (typed && 'bank')

const normType = (typed: string) => (/^h/i.test(typed) ? 'hourly' : /^d/i.test(typed) ? 'daily' : 'monthly')

/** What a cell says of an employee that isn't so already. */
function fieldIn(
  employee: Employee | undefined,
  key: EmpKey,
  cell: SheetCells[number],
  amount: () => number | undefined,
): Partial<Employee> {
  const text = textIn(cell)
  if (!text) return {}
  if (key === 'status') return employee && isSame(statusTxt(employee), text) ? {} : readStatus(text)
  if (isOf(AMOUNTS, key)) {
    const read = amount()
    return read === undefined || read === num(employee?.[key]) ? {} : { [key]: read }
  }
  const value = isOf(DATES, key)
    ? xDate(cell)
    : key === 'payType'
      ? normType(text)
      : key === 'payChannel'
        ? normCh(text)
        : text
  const usual = key === 'payType' ? 'monthly' : key === 'payChannel' ? 'bank' : ''
  return value === (employee?.[key] || (employee && usual)) || !value ? {} : { [key]: value }
}

/** Reads a list of employees. */
export function readEmployees(company: Company, sheets: readonly ReadSheet[], warnings: string[]): PlanRow[] {
  const [, [head = [], ...lines]] = sheets.find(([name]) => /employee/i.test(name)) ?? sheets[0] ?? ['', []]
  const titles = head.map(textIn)
  const mayPay = !refusal({ edit: 'payroll' })
  const places = EMP_COLS.flatMap(([key, name]) => {
    const start = name.split(' (')[0]?.toLowerCase() ?? ''
    const place = titles.findIndex(title => title.toLowerCase().startsWith(start))
    return place < 0 ? [] : [{ key, place, isOpen: !refusal(toChange(key)) }]
  })
  const placeOf = (wanted: EmpKey) => places.find(({ key }) => key === wanted)?.place ?? -1
  if (placeOf('name') < 0) return []
  const twice = sameCodes(lines.map(row => ({ code: textIn(row[placeOf('code')]) })))
  return lines.flatMap(row => {
    const [code, name] = [textIn(row[placeOf('code')]), textIn(row[placeOf('name')])]
    if (!name) return []
    const person = [code, name].filter(Boolean).join(' ')
    const found = personIn(company, { code, name }, twice, warnings)
    if (!found) return []
    const { employee } = found
    const amountAt = amountReader(row, titles, person, warnings)
    const fields: Partial<Employee> = Object.assign(
      {},
      ...places.map(
        ({ key, place, isOpen }) => isOpen && fieldIn(employee, key, row[place] ?? null, () => amountAt(place)),
      ),
    )
    if (!employee && mayPay && !fields.payType)
      fields.payType = fields.hourlyRate ? 'hourly' : fields.dailyRate ? 'daily' : 'monthly'
    return [{ empId: employee?.id, code, name, fields, days: {}, amounts: {} }]
  })
}

/** Reads a time sheet with a row for each employee. `added` are those that the file brings. */
function readTimes(
  company: Company,
  month: string,
  sheets: readonly ReadSheet[],
  added: readonly PlanRow[],
): Pick<UploadPlan, 'rows' | 'warnings'> {
  const [, [head = [], ...lines]] = sheets.find(([name]) => /time/i.test(name)) ?? ['', []]
  const titles = head.map(textIn)
  const placeOf = (name: string) => titles.findIndex(title => isSame(title, name))
  const dayPlaces = titles.flatMap((title, place) => {
    const day = Number(/^(\d{1,2})(\s|$)/.exec(title)?.[1])
    return day >= 1 && day <= monthDays(month) ? [{ place, date: `${month}-${p2(day)}` }] : []
  })
  const run = runOf(company, month)
  const isOpen = !refusal({ edit: 'payroll' }) && (!run || run.status === 'draft')
  const amountPlaces = isOpen
    ? [
        ...[
          ['fine', 'Fines'],
          ['ded', 'Deduction'],
          ['bonus', 'Bonus'],
          ['advRec', 'Advance recovery'],
        ],
        ...payHeads(company).map(({ k, n }) => [`h:${k}`, n]),
      ].flatMap(([key = '', name = '']) => (placeOf(name) < 0 ? [] : [{ key, place: placeOf(name) }]))
    : []
  const warnings: string[] = []
  const days = dayReader(company)
  const rows = lines.flatMap((row): PlanRow[] => {
    const [code, name] = [textIn(row[placeOf('Code')]), textIn(row[placeOf('Employee name')])]
    const person = [code, name].filter(Boolean).join(' ')
    if (!person) return []
    const [employee, other] = whoIs(company, { code, name }, new Set())
    const fresh = added.find(one => !one.empId && (code ? codeKey(one.code) === codeKey(code) : isSame(one.name, name)))
    if (other || !(employee || fresh)) {
      warnings.push(
        `${person} is not loaded: ${other ? 'several employees have' : 'no employee has'} this ${code ? 'code' : 'name'}`,
      )
      return []
    }
    const stored = run?.rows.find(({ empId }) => empId === employee?.id)
    const amountAt = amountReader(row, titles, person, warnings)
    const amounts = amountPlaces.flatMap(({ key, place }) => {
      const amount = amountAt(place)
      return amount === undefined || amount === figureIn(stored, key) ? [] : [[key, amount] as const]
    })
    return [
      {
        empId: employee?.id,
        code,
        name: fresh?.name ?? name,
        fields: {},
        amounts: Object.fromEntries(amounts),
        days: days.read(
          person,
          employee,
          dayPlaces.map(({ place, date }) => [date, textIn(row[place])] as const),
        ),
      },
    ]
  })
  return { rows, warnings: [...days.warnings(), ...warnings] }
}

/** What a list of employees would change, with its time sheet. */
export function readTwoSheets(company: Company, sheets: readonly ReadSheet[], month: string): UploadPlan {
  const warnings: string[] = []
  const employees = readEmployees(company, sheets, warnings)
  const times = readTimes(company, month, sheets, employees)
  return {
    month,
    found: `Employees and timesheet of ${monthText(month)}`,
    notes: [],
    rows: [...employees, ...times.rows],
    warnings: [...warnings, ...times.warnings],
  }
}
