/*
 * Reads a firm's filled salary sheet and works out what it would change: people's details, their
 * pay, the month's amounts, their days and the formula of the net salary. The layout is found
 * first, then people are matched to rows, and the formula is read from those rows because it may
 * bring new columns whose amounts must be read as well. Each figure is compared with the stored or
 * calculated one, so the plan holds just the differences. Nothing is written here; what the user
 * may edit limits what is read.
 */
import { refusal } from '../../../core/access/access'
import type { Company } from '../../../core/company'
import { halfCoin, inCoins } from '../../../core/money/money'
import type { ReadSheet } from '../../../core/output/sheets'
import type { Employee, PayRunRow } from '../../../core/staff'
import { addMonths, monthText, nameOfMonth } from '../../../core/values/dates'
import { num } from '../../../core/values/values'
import { numberIn } from '../../../imports/cells'
import { calcPay } from '../../pay/calc'
import { chOf } from '../../pay/channels'
import { allHeads, type PayHead } from '../../pay/components'
import { msfItems, msfText } from '../../pay/formula'
import { runOf } from '../../pay/runs'
import { salaryAt } from '../../pay/salaries'
import { statusTxt } from '../../status'
import { findMaster, type MasterLayout, type Places, placesOf } from './masterlayout'
import { cellReader, type Person, peopleIn, unreadIn } from './people'
import { figureIn, isSame, type PlanRow, type RowFault, type SheetCells, textIn, type UploadPlan } from './plan'
import { dayReader } from './readdays'
import { unreadNote } from './reademployees'
import { bare, readFormula, refsIn } from './readformula'

const EVERYWHERE = { fine: /^fines?$/i, bonus: /^bonus/i }
/** Some sheets have one column for advances that are taken back, others two, and call another thing an advance. */
const OWN = { ...EVERYWHERE, advDed: /deduction\s*advances/i, ded: /salary\s*settlement/i, advPay: /^advance$/i }
/**
 * The same title goes to another figure here: ADVANCE is `advRec`, but `advPay` in a sheet that
 * has DEDUCTION ADVANCES.
 */
const OTHER = { ...EVERYWHERE, ded: /^deduction$/i, advThis: /^advances$/i, advRec: /^advance$/i }

/** Columns that follow from others, or are there for paper. */
const FOLLOWS =
  /^(balance|absent\s*days|social\s*security|salary\s*after|net\s*salary|overtime|s(r|l)?\W*no\b|.*external\s*wps)/i

/** Where the amounts of a month stand, by figure. */
function amountPlaces(titles: readonly string[], heads: readonly PayHead[]): Places {
  const own = heads.flatMap(({ k, n, off }) => {
    const place = titles.findIndex(title => isSame(bare(title), n))
    return place < 0 || off ? [] : [[`h:${k}`, place]]
  })
  // That one title decides for the whole sheet, so patterns of the two kinds are never mixed.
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
  // With no believable hours in the late days there is nothing to count, and the company's setting
  // is left alone.
  if (!lines.some(row => tail.some(({ place }) => isWorked(numberIn(row[place] ?? null))))) return
  // Where it says how the hours add up, that counts.
  const column = places.hrs ?? -1
  // Finds the first row with a formula for its hours. Without such a column or formula this is -1,
  // and the late days are taken as counted.
  const at = formulas.findIndex(line => line[column])
  const refs = refsIn(String(formulas[at]?.[column] ?? ''), first + at)
  // One late day inside a range that the formula adds is enough.
  const isCounted = at < 0 || tail.some(({ place }) => refs.some(({ from, to }) => place >= from && place <= to))
  // Late days from 2026-05-30 on give 30.
  return isCounted ? Number(tail[0]?.date.slice(8)) : undefined
}

/** What the sheet says of somebody that isn't so already. */
function aboutIn({ employee, ...person }: Person, { titles, places }: MasterLayout): Partial<Employee> {
  const cell = cellReader(person, titles)
  const [name, site, trade] = [places.name, places.site, places.trade].map(cell.text)
  const isSameStatus = employee && isSame(statusTxt(employee), textIn(person.row[places.rem ?? -1]))
  // A new person's name is on the plan row already, so it is a field only for somebody known who
  // is called otherwise. Empty cells leave what is stored.
  return {
    ...(employee && name && name !== employee.name && { name }),
    ...(!isSameStatus && cell.status(places.rem)),
    ...(site && site !== employee?.site && { site }),
    ...(trade && trade !== (employee?.trade || employee?.designation) && { trade }),
  }
}

/** What the sheet says that somebody earns, where that is something else. */
function payIn(
  company: Company,
  month: string,
  { employee, ...person }: Person,
  row: PayRunRow | undefined,
  { titles, places }: MasterLayout,
): Pick<PlanRow, 'fields' | 'amounts'> {
  const cell = cellReader(person, titles)
  // Rate and amount fall back to 0, which means “not given” below. The installment stays undefined
  // when empty, so that a typed 0 can end one that is stored.
  const [rate = 0, amount = 0, installment] = [places.rate, places.gross, places.inst].map(place => cell.amount(place))
  // Taken for new people only; the balance of an employee who is known isn't touched.
  const openBal = employee ? undefined : cell.amount(places.bal, true)
  const payChannel = cell.channel(places.via)
  const own: Partial<Employee> = {
    ...(installment !== undefined && installment !== num(employee?.installment) && { installment }),
    ...(openBal && { openBal }),
    ...(payChannel && payChannel !== (employee ? chOf(employee) : 'bank') && { payChannel }),
  }
  const say = (fields: Partial<Employee>, amounts = {}) => ({ fields: { ...own, ...fields }, amounts })
  const { payType, dailyRate, hourlyRate, basic } = (employee ? salaryAt(employee, month) : {}) as Partial<Employee>
  // A rate outweighs an amount in the same row. Somebody paid by the day stays so and gets a new
  // daily rate; whoever else has a rate is paid by the hour from then on.
  if (rate > 0) {
    if (payType === 'daily') return say(rate === num(dailyRate) ? {} : { dailyRate: rate })
    return say(payType === 'hourly' && rate === num(hourlyRate) ? {} : { payType: 'hourly', hourlyRate: rate })
  }
  // For hourly staff an amount without a rate is no reason to change their pay.
  if (!(amount > 0) || payType === 'hourly') return say({})
  // With no row to compare with, or for daily staff without a rate, the whole amount becomes the
  // basic salary of somebody paid by the month.
  if (!row || payType === 'daily') return say({ payType: 'monthly', basic: amount })
  const more = amount - num(row.gross)
  // Up to half a coin is rounding, not a raise.
  if (Math.abs(more) <= halfCoin(company)) return say({})
  // What was typed for one month, or is paid for a part of it, says nothing about the others.
  const isUsual = !row.ed?.gross && Math.abs(num(row.gross) - num(row.fixed)) <= halfCoin(company)
  // Only the difference goes to the basic salary, so allowances stay: with basic 3000 and housing
  // 500, a sheet amount of 3700 is 200 more than the gross and gives basic 3200. Otherwise the
  // amount is kept for this month alone.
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
  const { month, titled, titles, places, first } = layout
  const [mayPay, mayName] = ['payroll', 'hr'].map(edit => !refusal({ edit }))
  const run = runOf(company, month)
  const isFinal = run !== undefined && run.status !== 'draft'
  // `first` counts rows from 1. Cutting off what stands above makes the index here the same as a
  // person's `at`.
  const worked = (formulas[layout.at]?.[1] ?? []).slice(first - 1)
  // Not asked where the company counts late days already, since there would be nothing to switch.
  const tailFrom = mayPay && company.settings.payroll.hoursPeriod !== 'tail' ? countedFrom(layout, worked) : undefined
  const finesFollow = company.settings.payroll.fineMode === 'ladder'

  const faults: RowFault[] = []
  const days = dayReader(company)
  const people = peopleIn(company, { ...layout, code: places.code, name: places.name }, faults)
  // The sums below everybody have formulas of their own.
  const ofPeople = worked.slice(0, 39).map((line, at) => (people.some(person => person.at === at) ? line : []))
  // Rows of nobody were emptied above, not removed: the row number is worked out as `first` plus
  // the index, and a shift would make every reference look like one to another row.
  const formula = mayPay ? readFormula(company, titles, ofPeople, first) : undefined
  // The formula's heads include new ones, so a column that it brings has its amounts read in the
  // same upload.
  const amountsAt = mayPay ? amountPlaces(titles, formula?.heads ?? allHeads(company)) : {}

  const rows = people.map((person): PlanRow => {
    const { at, code, name, employee } = person
    const cell = cellReader(person, titles)
    // Where the month has no row for him yet, the sheet is compared with what would be calculated,
    // so figures that agree with it aren't stored as typed.
    const stored =
      employee && (run?.rows.find(({ empId }) => empId === employee.id) ?? calcPay(company, employee, month))
    const amounts = Object.entries(amountsAt).flatMap(([key, place]) => {
      // A fine that the sheet works out by its table follows here, too.
      const amount = key === 'fine' && finesFollow && worked[at]?.[place] ? undefined : cell.amount(place)
      return amount === undefined || Math.abs(amount - figureIn(stored, key)) <= halfCoin(company)
        ? []
        : [[key, amount] as const]
    })
    const pay = mayPay ? payIn(company, month, person, stored, layout) : undefined
    return {
      empId: employee?.id,
      code,
      name,
      fields: { ...(mayName && aboutIn(person, layout)), ...pay?.fields },
      days: days.read(person, layout.days),
      amounts: isFinal ? {} : { ...Object.fromEntries(amounts), ...pay?.amounts },
    }
  })

  // Whatever was looked at counts as read, even where nobody's value differs.
  const read = [...Object.values(places), ...Object.values(amountsAt), ...layout.days.map(({ place }) => place)]
  const unread = unreadIn(titles, people, read).filter(title => !FOLLOWS.test(title))
  const { msSign = {} } = company.settings.payroll
  // Goes through the keys of both sides, so a sign that just one of them has counts as a
  // difference, too.
  const isOther =
    formula && Object.keys({ ...msSign, ...formula.signs }).some(key => formula.signs[key] !== msSign[key])
  // Built after the rows, because the day reader's notes and warnings are complete only then.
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
      ...unreadNote(layout.title, unread),
      ...(layout.others.length ? [`Only “${layout.title}” is read, not ${layout.others.join(', ')}`] : []),
    ],
    faults,
  }
}

const tailNote = (month: string, from: number) =>
  `This sheet adds the hours of ${from} – 31 ${nameOfMonth(addMonths(`${month}-01`, -1))} to the salary. When you apply, “Working hours of hourly staff are counted” is set to “from the ${from}th of the previous month”, as in the sheet.`
