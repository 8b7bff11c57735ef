import { refusal } from '../../../core/access/access'
import type { Company } from '../../../core/company'
import { halfCoin, inCoins } from '../../../core/money/money'
import type { ReadSheet } from '../../../core/output/sheets'
import type { Employee, PayRunRow } from '../../../core/staff'
import { addMonths, monthText, nameOfMonth } from '../../../core/values/dates'
import { num } from '../../../core/values/values'
import { numberIn } from '../../../imports/importing'
import { calcPay } from '../../pay/calc'
import { allHeads, type PayHead } from '../../pay/components'
import { msfItems, msfText } from '../../pay/formula'
import { runOf } from '../../pay/runs'
import { salaryAt } from '../../pay/salaries'
import { statusTxt } from '../../status'
import { codeKey, sameCodes } from '../columns'
import { readStatus } from '../typing'
import { findMaster, type MasterLayout, type Places, placesOf } from './masterlayout'
import {
  amountReader,
  figureIn,
  isSame,
  type PlanRow,
  personIn,
  type SheetCells,
  textIn,
  type UploadPlan,
} from './plan'
import { dayReader } from './readdays'
import { bare, readFormula, refsIn } from './readformula'

const EVERYWHERE = { fine: /^fines?$/i, bonus: /^bonus/i }
/** Some sheets have one column for advances that are taken back, others two, and call another thing an advance. */
const OWN = { ...EVERYWHERE, advDed: /deduction\s*advances/i, ded: /salary\s*settlement/i, advPay: /^advance$/i }
const OTHER = { ...EVERYWHERE, ded: /^deduction$/i, advThis: /^advances$/i, advRec: /^advance$/i }

/** Where the amounts of a month stand, by figure. */
function amountPlaces(titles: readonly string[], heads: readonly PayHead[]): Places {
  const own = heads.flatMap(({ k, n, off }) => {
    const place = titles.findIndex(title => isSame(bare(title), n))
    return place < 0 || off ? [] : [[`h:${k}`, place]]
  })
  const isOwn = titles.some(title => OWN.advDed.test(title))
  return { ...placesOf(titles, isOwn ? OWN : OTHER), ...Object.fromEntries(own) }
}

/** The first late day of the month before, if its hours are part of the working hours. */
function countedFrom(
  { days, lines, places, first }: MasterLayout,
  formulas: readonly SheetCells[],
): number | undefined {
  const tail = days.filter(({ tail }) => tail)
  const isWorked = (hours: number) => hours > 0 && hours <= 24
  if (!lines.some(row => tail.some(({ place }) => isWorked(numberIn(row[place] ?? null))))) return
  // Where it says how the hours add up, that counts.
  const column = places.hrs ?? -1
  const at = formulas.findIndex(line => line[column])
  const refs = refsIn(String(formulas[at]?.[column] ?? ''), first + at)
  const isCounted = at < 0 || tail.some(({ place }) => refs.some(({ from, to }) => place >= from && place <= to))
  return isCounted ? Number(tail[0]?.date.slice(8)) : undefined
}

/** Texts of an employee that aren't in the sheet as he has them. */
function textsIn(employee: Employee | undefined, read: (key: string) => string): Partial<Employee> {
  const [name, rem, site, trade] = [read('name'), read('rem'), read('site'), read('trade')]
  return {
    ...(employee && name !== employee.name && { name }),
    ...(rem && !(employee && isSame(statusTxt(employee), rem)) && readStatus(rem)),
    ...(site && site !== employee?.site && { site }),
    ...(trade && trade !== (employee?.trade || employee?.designation) && { trade }),
  }
}

/** What the sheet says that somebody earns, where that is something else. */
function payIn(
  company: Company,
  month: string,
  employee: Employee | undefined,
  row: PayRunRow | undefined,
  read: (key: string) => number | undefined,
): Pick<PlanRow, 'fields' | 'amounts'> {
  const [rate = 0, amount = 0, installment, openBal] = [read('rate'), read('gross'), read('inst'), read('bal')]
  const own: Partial<Employee> = {
    ...(installment !== undefined && installment !== num(employee?.installment) && { installment }),
    ...(!employee && openBal && { openBal }),
  }
  const say = (fields: Partial<Employee>, amounts = {}) => ({ fields: { ...own, ...fields }, amounts })
  const { payType, dailyRate, hourlyRate, basic } = (employee ? salaryAt(employee, month) : {}) as Partial<Employee>
  if (rate > 0) {
    if (payType === 'daily') return say(rate === num(dailyRate) ? {} : { dailyRate: rate })
    return say(payType === 'hourly' && rate === num(hourlyRate) ? {} : { payType: 'hourly', hourlyRate: rate })
  }
  if (!(amount > 0) || payType === 'hourly') return say({})
  if (!row || payType === 'daily') return say({ payType: 'monthly', basic: amount })
  const more = amount - num(row.gross)
  if (Math.abs(more) <= halfCoin(company)) return say({})
  // What was typed for one month, or is paid for a part of it, says nothing about the others.
  const isUsual = !row.ed?.gross && Math.abs(num(row.gross) - num(row.fixed)) <= halfCoin(company)
  return isUsual ? say({ basic: inCoins(company, num(basic) + more) }) : say({}, { gross: amount })
}

/** What a filled salary sheet would change; nothing where a file has none. `formulas` are those of the same sheets. */
export function readMaster(
  company: Company,
  sheets: readonly ReadSheet[],
  formulas: readonly ReadSheet[],
  chosen: string,
): UploadPlan | undefined {
  const layout = findMaster(sheets, chosen)
  if (!layout) return
  const { month, titled, titles, places, lines, first } = layout
  const [mayPay, mayName] = ['payroll', 'hr'].map(edit => !refusal({ edit }))
  const run = runOf(company, month)
  const isFinal = run !== undefined && run.status !== 'draft'
  const worked = (formulas[layout.at]?.[1] ?? []).slice(first - 1)
  const tailFrom = mayPay && company.settings.payroll.hoursPeriod !== 'tail' ? countedFrom(layout, worked) : undefined
  const finesFollow = company.settings.payroll.fineMode === 'ladder'

  const warnings: string[] = []
  const days = dayReader(company)
  const seen = new Set<string>()
  const textAt = (row: SheetCells, key: string) => textIn(row[places[key] ?? -1])
  const isPerson = (row: SheetCells) =>
    /\p{L}/u.test(textAt(row, 'name')) && !/^total/i.test(textAt(row, 'name')) && !/^grand/i.test(textAt(row, 'code'))
  // The sums below everybody have formulas of their own.
  const ofPeople = worked.slice(0, 39).map((line, at) => (isPerson(lines[at] ?? []) ? line : []))
  const formula = mayPay ? readFormula(company, titles, ofPeople, first) : undefined
  const amountsAt = mayPay ? amountPlaces(titles, formula?.heads ?? allHeads(company)) : {}
  const twice = sameCodes(lines.filter(isPerson).map(row => ({ code: textAt(row, 'code') })))

  function readRow(row: SheetCells, at: number): PlanRow[] {
    if (!isPerson(row)) return []
    const [code, name] = [textAt(row, 'code'), textAt(row, 'name')]
    const person = [code, name].filter(Boolean).join(' ')
    const key = `${codeKey(code)} ${name.toUpperCase()}`
    if (seen.has(key)) {
      warnings.push(`Row ${first + at}: ${person} appears twice – only the first is used`)
      return []
    }
    seen.add(key)
    const found = personIn(company, { code, name }, twice, warnings)
    if (!found) return []
    const { employee } = found
    const amountAt = amountReader(row, titles, person, warnings)
    const stored =
      employee && (run?.rows.find(({ empId }) => empId === employee.id) ?? calcPay(company, employee, month))
    const amounts = Object.entries(amountsAt).flatMap(([key, place]) => {
      // A fine that the sheet works out by its table follows here, too.
      const amount = key === 'fine' && finesFollow && worked[at]?.[place] ? undefined : amountAt(place)
      return amount === undefined || Math.abs(amount - figureIn(stored, key)) <= halfCoin(company)
        ? []
        : [[key, amount] as const]
    })
    const pay = mayPay ? payIn(company, month, employee, stored, key => amountAt(places[key])) : undefined
    return [
      {
        empId: employee?.id,
        code,
        name,
        fields: { ...(mayName && textsIn(employee, key => textAt(row, key))), ...pay?.fields },
        days: days.read(
          person,
          employee,
          layout?.days.map(({ place, date }) => [date, textIn(row[place])] as const) ?? [],
        ),
        amounts: isFinal ? {} : { ...Object.fromEntries(amounts), ...pay?.amounts },
      },
    ]
  }

  const rows = lines.flatMap(readRow)
  const { msSign = {} } = company.settings.payroll
  const isOther =
    formula && Object.keys({ ...msSign, ...formula.signs }).some(key => formula.signs[key] !== msSign[key])
  return {
    month,
    rows,
    tailFrom,
    starts: mayPay,
    found: `Master Sheet found (“${layout.title}”, ${monthText(month)})`,
    ...((isOther || formula?.added.length) && { signs: formula?.signs, heads: formula?.heads }),
    notes: [
      ...(titled
        ? [
            `The dates in the sheet are for ${monthText(month)} – the attendance and salary are loaded into ${monthText(month)} (not ${monthText(titled)}).`,
          ]
        : []),
      ...(tailFrom ? [tailNote(month, tailFrom)] : []),
      ...days.notes(),
      ...(isOther
        ? [
            `Formula read from the sheet: ${msfText(
              msfItems(
                formula.heads.filter(({ off }) => !off),
                formula.signs,
              ),
            )}`,
          ]
        : []),
      ...(formula?.added.length ? [`New columns added: ${formula.added.join(', ')}`] : []),
    ],
    warnings: [
      ...(isFinal ? [`The salaries of ${monthText(month)} are ${run.status}: their amounts stay as they are`] : []),
      ...days.warnings(),
      ...warnings,
    ],
  }
}

const tailNote = (month: string, from: number) =>
  `This sheet adds the hours of ${from} – 31 ${nameOfMonth(addMonths(`${month}-01`, -1))} to the salary. When you apply, “Working hours of hourly staff are counted” is set to “from the ${from}th of the previous month”, as in the sheet.`
