/*
 * Draws the payroll settings and saves each change through changePayroll or changeWps. Each stored
 * form pairs a function that reads the present values with one that takes the changes; the weekly
 * off days have an action of their own. Other modules can add cards through payrollCards, and
 * install() also puts a link to this tab among the company settings.
 */
import { refusal } from '../../core/access/access'
import { shortFor } from '../../core/language/language'
import { inEmirates } from '../../core/money/region'
import type { Settings } from '../../core/settings/settings'
import type { PayrollSettings } from '../../core/staff'
import { action, CHECKED, onChange, onClick } from '../../core/ui/actions'
import { type Field, storedForm } from '../../core/ui/forms/form'
import { CO, F, SET } from '../../core/ui/state'
import { WEEKDAYS } from '../../core/values/dates'
import { type Html, html } from '../../core/values/html'
import { num } from '../../core/values/values'
import { SET_CARDS } from '../../shell/settings.view'
import { canPay } from '../employees'
import { changePayroll, changeWps, UNIFORM } from '../pay/settings'
import { fineMode, uniformFields } from './payfields.view'
import { goToStaff, inCard, STAFF_TABS } from './staff.view'

const setWeekOff = action('weekOff', { edit: ['payroll', 'set'] }, (day: number, on: boolean) => {
  const { weekOff } = SET().payroll
  // Builds a new list, so the stored one isn't sorted in place: adding 0 to [5] gives [0, 5]. The
  // plain sort() compares as text, which is right for weekday numbers because they have a single
  // digit.
  changePayroll(CO(), { weekOff: on ? [...weekOff, day].sort() : weekOff.filter(other => other !== day) })
})

/**
 * A day is stored as its position in WEEKDAYS, so reordering that list would change the meaning of
 * saved off days.
 */
const drawWeekOff = ({ weekOff }: PayrollSettings): Html => html`
  <div class="field full">
    <span>Weekly off days</span>
    <div class="row">
      ${WEEKDAYS.map(
        (name, day) =>
          html`<label class="tick"><input type="checkbox" id="weekOff-${day}" ${weekOff.includes(day) && 'checked'} ${onChange(setWeekOff, day, CHECKED)}> ${shortFor(name.slice(0, 3), name)}</label>`,
      )}
    </div>
  </div>`

const rules: Field<PayrollSettings>[] = [
  {
    key: 'dayBasis',
    label: 'Daily rate =',
    options: () => [
      ['30', 'Monthly pay ÷ 30'],
      ['26', 'Monthly pay ÷ 26'],
      ['month', 'Monthly pay ÷ days in month'],
    ],
    // The options carry text, but 30 and 26 are kept as numbers: '30' becomes 30, while 'month'
    // stays a word.
    changed(draft) {
      if (draft.dayBasis !== 'month') draft.dayBasis = num(draft.dayBasis)
    },
  },
  { key: 'hoursPerDay', label: 'Normal hours per day', kind: 'number' },
  { key: 'otMult', label: 'Overtime multiplier (normal days)', kind: 'number' },
  { key: 'otHolidayMult', label: 'Overtime multiplier (holidays)', kind: 'number' },
  { key: 'fine', label: 'Default fine per absence', kind: 'number' },
  { key: 'halfDayFactor', label: 'Half day counts as (0.5 = half)', kind: 'number' },
  { key: 'leavePerYear', label: 'Annual leave days per year', kind: 'number' },
  fineMode,
  {
    key: 'hoursPeriod',
    label: 'Working hours of hourly staff are counted',
    // The 25 only fills the label when the settings hold no tailFrom; it isn't written to them
    // here.
    options: ({ tailFrom = 25 }) => [
      ['month', 'From the 1st to the end of the month'],
      ['tail', `From the ${tailFrom}th of the previous month to the end of the month`],
    ],
    width: 'wide',
  },
  { key: 'absentDeduct', label: 'Deduct pay for absent & unpaid days', kind: 'checkbox', width: 'full' },
  { key: 'weekOff', label: 'Weekly off days', draw: drawWeekOff },
]

/**
 * The defaults stand before the spread, so a stored value replaces them. They fill the form for
 * settings that lack these keys.
 */
const drawRules = storedForm<PayrollSettings>(
  'payRules',
  rules,
  () => ({ fineMode: 'manual', hoursPeriod: 'month', ...SET().payroll }),
  changes => changePayroll(CO(), changes),
)

type Uniform = NonNullable<PayrollSettings['uniform']>
/**
 * UNIFORM serves until the company has uniform settings of its own.
 */
const uniform = (): Uniform => SET().payroll.uniform ?? UNIFORM

/**
 * The uniform settings are saved as one object, so the changes are laid over the present ones.
 * Without that, a new amount could drop months and mode.
 */
const drawUniform = storedForm<Uniform>('payUniform', uniformFields, uniform, changes =>
  changePayroll(CO(), { uniform: { ...uniform(), ...changes } }),
)

/**
 * These two fields belong to the general settings, not to their payroll part; hence SET as the
 * reader and a separate function for saving.
 */
const drawWps = storedForm<Settings>(
  'wps',
  [
    { key: 'wpsEmployerId', label: 'Employer MOHRE establishment ID (13 digits)', width: 'wide' },
    { key: 'wpsBankCode', label: 'Employer bank routing code (9 digits)', width: 'wide' },
  ],
  SET,
  changes => changeWps(CO(), changes),
)

/** Further cards of the payroll settings. */
export const payrollCards: (() => Html)[] = []

/**
 * A refusal disables the fieldset, and with it every control inside. The further cards are drawn
 * outside it, so each must look after its own permissions.
 */
const drawSettings = (): Html => html`
  <fieldset ${refusal({ edit: ['payroll', 'set'] }) && 'disabled'}>
    <h2>How pay is worked out</h2>
    ${drawRules()}
    <p class="muted">Saved at once. Recalculate draft pay runs to use it; approved and paid pay runs never change.</p>
    <h2>Uniforms</h2>
    ${drawUniform()}
    ${inEmirates(CO()) && html`<h2>UAE WPS</h2>${drawWps()}`}
  </fieldset>
  ${payrollCards.map(draw => draw())}`

/** Where users look for them first. */
const drawWay = (): Html | false =>
  F('hr') &&
  canPay() &&
  html`<p>${inEmirates(CO()) ? 'Payroll settings (pay rules, WPS, statutory contributions)' : 'Payroll settings (pay rules, statutory contributions)'}: <button class="link" ${onClick(goToStaff, 'pset')}>Payroll Management → Payroll settings</button></p>`

export function install() {
  // drawWay gives false instead of a card unless both F('hr') and canPay() hold.
  SET_CARDS.push({ tab: 'company', draw: drawWay })
  STAFF_TABS.push({
    key: 'pset',
    title: 'Payroll settings',
    area: 'payroll',
    order: 90,
    draw: tabs => inCard(tabs, drawSettings()),
  })
}
