/*
 * Runs the window in which the columns and rules of the salary sheet are set. Opening it turns the
 * stored settings, with defaults filled in, into one flat draft, which the form draws in parts.
 * Saving goes the other way: the draft is split into the extra columns and the nested payroll
 * settings, and both are handed on in one call. The two conversions mirror each other, so a
 * setting added to one needs its counterpart in the other.
 */
import type { PayrollSettings } from '../../core/staff'
import { action, CHECKED, onChange, onClick } from '../../core/ui/actions'
import { closeModal, mainButton, openModal, toast } from '../../core/ui/dialogs'
import { type Field, form, tableOf } from '../../core/ui/forms/form'
import { CO, SET } from '../../core/ui/state'
import { type Html, html } from '../../core/values/html'
import { num, readNumber } from '../../core/values/values'
import { fineTable } from '../pay/calc'
import { type SheetRules, saveColumns } from '../pay/changeformula'
import { type PayHead, payHeads } from '../pay/components'
import { UNIFORM } from '../pay/settings'
import { fineMode, headShown, uniformFields } from '../screens/payfields.view'
import { sheetMonth } from './chosen.view'
import { COLUMN_NOTES, headOf, MS_MUST, MS_TAILK, msColsAll, msPct, msShown } from './columns'

type HeadLine = Pick<PayHead, 'k' | 'n' | 'type'>

/** The rules of the sheet as one record. */
interface Draft
  extends Omit<PayrollSettings, 'uniform' | 'fineLadder' | 'lulu' | 'heads'>,
    NonNullable<PayrollSettings['uniform']> {
  columns: HeadLine[]
  /**
   * Keys of the ticked columns, with those of MS_TAILK among them, though the settings keep the
   * two groups apart.
   */
  shown: string[]
  /**
   * The fines for one absent day, two days and so on as one text. The entry for no absence is left
   * out.
   */
  ladder: string
  person: string
  mobile: string
  tel: string
  email1: string
  email2: string
}

/**
 * Puts a new array into the draft instead of changing the old one. The order of the keys has no
 * meaning, as they are only looked up.
 */
const showColumn = action('shShow', {}, (key: string, on: boolean) => {
  const draft = rules.draft()
  draft.shown = on ? [...draft.shown, key] : draft.shown.filter(other => other !== key)
})

/**
 * A column without a name, such as gap, gets no tick box. Those in MS_MUST get a disabled one, so
 * their keys stay in the draft as they were at the start.
 */
const drawShown = ({ shown }: Draft): Html => html`
  <div class="stack full">
    <h3>Columns shown</h3>
    <p class="muted">Hidden ones still count in NET SALARY and totals. In Excel they are only hidden.</p>
    <div class="ticks two">
      ${msColsAll(CO(), sheetMonth()).map(column => {
        const { key, name } = column
        return (
          name &&
          html`<label class="tick" title="${COLUMN_NOTES[key]}"><input type="checkbox" id="show-${key}" ${shown.includes(key) && 'checked'} ${MS_MUST.includes(key) && 'disabled'} ${onChange(showColumn, key, CHECKED)}> <span>${headOf(column)}</span></label>`
        )
      })}
    </div>
  </div>`

const LADDER = 'Absent-days fine table (1, 2, 3 … days)'
/**
 * Spaces, commas and semicolons all separate, so “50, 100;150” gives three fines and an empty text
 * none. A comma can't stand for a decimal point: “1,5” is two fines.
 */
const finesIn = (ladder: string) => ladder.split(/[\s,;]+/).filter(Boolean)

const fields: Field<Draft>[] = [
  {
    key: 'columns',
    label: 'Extra columns',
    table: tableOf<HeadLine, Draft>(() => ({
      add: '+ Add column',
      // A new line has no key yet, and is a deduction until another type is chosen.
      blank: () => ({ k: '', n: '', type: 'ded' }),
      fields: [
        { key: 'n', label: 'Name', hint: 'e.g. Room rent', shown: headShown },
        {
          key: 'type',
          label: 'Type',
          letters: 16,
          options: () => [
            ['ded', 'Deduction (−)'],
            ['earn', 'Earning (+)'],
          ],
        },
      ],
    })),
  },
  { key: 'payPct', label: 'Pay now % column (e.g. 95)', kind: 'number', part: 'rules' },
  { ...fineMode, part: 'rules' },
  {
    key: 'ladder',
    label: LADDER,
    hint: 'More days than listed = no fine, as in the sheet',
    width: 'wide',
    part: 'rules',
    // This fineMode is the value in the draft. It hides the imported field of the same name, which
    // is spread into the list above.
    when: ({ fineMode }) => fineMode === 'ladder',
    missing({ ladder }) {
      // Asked as “not zero or more” because NaN fails every comparison: a plain test for less than
      // zero would let it through.
      const wrong = finesIn(ladder).find(fine => !(readNumber(fine) >= 0))
      return wrong && `“${wrong}” is no fine: ${LADDER}`
    },
  },
  ...uniformFields.map(field => ({ ...field, part: 'rules' })),
  {
    key: 'tailFrom',
    kind: 'number',
    part: 'rules',
    label: 'Show last days of previous month from (0 = hide)',
  },
  {
    key: 'hourlyOT',
    kind: 'checkbox',
    width: 'full',
    part: 'rules',
    label: 'Hourly staff: pay overtime premium (off = all hours × hour rate, like the Master Sheet)',
  },
  {
    key: 'advThisAuto',
    kind: 'checkbox',
    width: 'full',
    part: 'rules',
    label: 'ADVANCES column: take back advances given this month automatically',
  },
  { key: 'shown', label: 'Columns shown', draw: drawShown, part: 'shown' },
  { key: 'person', label: 'Contact person', part: 'lulu' },
  { key: 'mobile', label: 'Mobile', part: 'lulu' },
  { key: 'tel', label: 'Telephone', part: 'lulu' },
  { key: 'email1', label: 'Lulu e-mail 1', part: 'lulu' },
  { key: 'email2', label: 'Lulu e-mail 2', part: 'lulu' },
]

const rules = form<Draft>('shRules', fields)

function begin(): Draft {
  const { payroll } = SET()
  const { months, amount, mode } = payroll.uniform ?? UNIFORM
  const { person = '', mobile = '', tel = '', email1 = '', email2 = '' } = payroll.lulu ?? {}
  // The order matters. Stored settings override the defaults above them, and the derived values
  // below override the stored ones: a payPct of 100 that nobody chose is shown as 95, as msPct has
  // it.
  return {
    fineMode: 'manual',
    tailFrom: 25,
    hourlyOT: false,
    advThisAuto: true,
    ...payroll,
    person,
    mobile,
    tel,
    email1,
    email2,
    mode,
    payPct: msPct(CO()),
    months: num(months) || UNIFORM.months,
    amount: num(amount),
    columns: payHeads(CO()).map(({ k, n, type }) => ({ k, n, type })),
    ladder: fineTable(CO()).slice(1).join(', '),
    shown: msColsAll(CO(), sheetMonth()).flatMap(({ key }) => (msShown(CO(), key) ? key : [])),
  }
}

/** What is saved of it. */
function read(): SheetRules {
  // The fields named here are taken out because they are saved in another shape. Of the rest, only
  // the five named next are passed on, not everything that begin spread into the draft.
  const { columns, shown, ladder, months, amount, mode, person, mobile, tel, email1, email2, ...draft } = rules.read()
  const { payPct, fineMode, tailFrom, hourlyOT, advThisAuto } = draft
  // Both lists lack the entry for no absence, so they can be compared, and the 0 goes back in
  // front when saving: “50, 100” becomes [0, 50, 100]. An empty list, or one equal to what
  // fineTable gives, writes no fineLadder.
  const [fines, usual] = [finesIn(ladder).map(readNumber), fineTable(CO()).slice(1)]
  const keys = msColsAll(CO(), sheetMonth()).map(({ key }) => key)
  // _pctSet goes with every save, so that a 100 entered here stays 100; without it msPct would
  // read 95. A percentage that num reads as zero becomes 100. msShow holds true or false for each
  // key of MS_TAILK, while msOff lists just the other columns that are unticked. gap is kept out
  // of it, since without a tick box nobody could bring it back.
  return {
    columns,
    payroll: {
      payPct: num(payPct) || 100,
      _pctSet: 1,
      fineMode,
      tailFrom,
      hourlyOT,
      advThisAuto,
      ...(fines.length && fines.join() !== usual.join() && { fineLadder: [0, ...fines] }),
      uniform: { months: num(months) || UNIFORM.months, amount, mode },
      lulu: { person, mobile, tel, email1, email2 },
      msShow: Object.fromEntries(MS_TAILK.map(key => [key, shown.includes(key)])),
      msOff: Object.fromEntries(
        keys.flatMap(key =>
          MS_TAILK.includes(key) || shown.includes(key) || key === 'gap' ? [] : [[key, true as const]],
        ),
      ),
    },
  }
}

/**
 * Closing comes after saving, so if reading or saving throws, the window stays open with the
 * draft.
 */
const shColsSave = action('shColsSave', { edit: 'payroll' }, () => {
  saveColumns(CO(), read())
  closeModal(true)
  toast('Saved', 'ok')
})

export const shCols = action('shCols', { edit: 'payroll' }, () => {
  // The draft has to exist before the window draws the form, and is made once per opening: making
  // it inside body would drop what was typed at each new drawing.
  rules.start(begin())
  const body = () => html`
    <p class="muted">Fines, Deduction, Bonus and Advance recovery are always there. Add your own (e.g. Gas charges, Room rent, Transport, Food allowance).</p>
    ${rules.draw()}
    <h3>Rules</h3>
    ${rules.draw('rules')}
    <p class="muted">Overtime is set for each employee (employee window → Overtime). Nothing is added on its own: by default overtime hours of hourly staff are working hours × hour rate.</p>
    ${rules.draw('shown')}
    <h3>Lulu Exchange file details</h3>
    ${rules.draw('lulu')}
    <p class="muted">The employer’s MOL ID comes from “Employer MOHRE establishment ID” in the payroll settings. The C3 employee id is the employee code without spaces, unless one is set on the employee.</p>`
  openModal('Salary sheet columns & rules', body, { wide: true, footer: mainButton('Save', onClick(shColsSave)) })
})
