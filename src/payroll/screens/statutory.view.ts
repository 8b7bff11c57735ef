/*
 * Lets payroll staff record what the law makes different for one employee, and shows the
 * company-wide statutory rules as a card among the payroll settings. The dialog turns the stored
 * record into a draft of plain ticks, and saving turns it back, so statModal and statSave must
 * stay mirror images. Which choices appear depends on the company's country, through OF_COUNTRY.
 * install() hooks the card into the settings and the button into the employee dialog.
 */
import { refusal } from '../../core/access/access'
import { COUNTRIES } from '../../core/money/countries'
import type { PayrollSettings } from '../../core/staff'
import { action, onClick } from '../../core/ui/actions'
import { closeModal, dialogButtons, mainButton, openModal, toast } from '../../core/ui/dialogs'
import { type Field, form, storedForm } from '../../core/ui/forms/form'
import { CO, fdate, SET } from '../../core/ui/state'
import { type Html, html } from '../../core/values/html'
import { canPay, employeeOf } from '../employees'
import { changePayroll } from '../pay/settings'
import { OF_COUNTRY, storeStatutory } from '../statutory/choices'
import { PAYROLL_CHECKED } from '../statutory/packs'
import { countryOf, payrollPack, type StatutoryChoices } from '../statutory/statutory'
import { MIN_WAGE, taxCode } from '../statutory/taxed'
import { employeeDialog, isStored } from './employee.view'
import { payrollCards } from './settings.view'

/** Ticks say what is taken; records keep what isn't. */
interface Draft extends StatutoryChoices {
  /**
   * Stands for taxRegime 'old'; unticked, it is stored as an empty text.
   */
  isOld: boolean
  /**
   * The opposite of niOff, so an employee without that mark counts as insured.
   */
  insured: boolean
}

/**
 * Gives a function, so the country is looked up when the form asks and a changed country takes
 * effect. A country without an entry in OF_COUNTRY has none of these choices.
 */
const inCountry = (key: keyof StatutoryChoices) => () => Boolean(OF_COUNTRY[countryOf(CO())]?.includes(key))

/** Of a country whose pension one may have. What was typed once, such as "UAE", is none. */
const NATIONS = COUNTRIES.map(({ iso, n }) => [iso, `${n} (${iso})`] as const)
/**
 * 'AE' stays 'AE', while 'UAE' becomes empty, because a select can only show a value that is among
 * its options.
 */
const nationOf = (nat = '') => (NATIONS.some(([iso]) => iso === nat) ? nat : '')

/** A choice that only some countries have. */
const own = (field: Field<Draft>, key = field.key as keyof StatutoryChoices): Field<Draft> => ({
  width: 'full',
  ...field,
  when: inCountry(key),
})

/**
 * The form's name is part of its field ids and of its action: stat-nat, statSet. isOld and insured
 * exist only in the draft, so own() gets the stored key, taxRegime or niOff, to look up their
 * country.
 */
const choices = form<Draft>('stat', [
  { key: 'nat', label: 'Nationality', options: () => [['', '—'], ...NATIONS], width: 'wide' },
  { key: 'ssJoin', label: 'Social insurance / pension start date', kind: 'date' },
  { key: 'ssWage', label: 'Contribution salary (empty = from salary)', kind: 'money' },
  { key: 'statOff', label: 'No statutory contributions for this employee', kind: 'checkbox', width: 'full' },
  own({ key: 'pf', label: 'EPF', kind: 'checkbox' }),
  own({ key: 'pfFull', label: 'PF on full basic (above ₹15,000)', kind: 'checkbox' }),
  own({ key: 'esi', label: 'ESI (if gross ≤ ₹21,000)', kind: 'checkbox' }),
  own({ key: 'isOld', label: 'Old tax regime (the employee chose it)', kind: 'checkbox' }, 'taxRegime'),
  own({
    key: 'itDed',
    kind: 'money',
    label: 'Old regime: yearly deductions declared (80C, 80D, HRA exemption, home-loan interest…) ₹',
  }),
  own({ key: 'eobi', label: 'EOBI', kind: 'checkbox' }),
  own({ key: 'taxCode', label: 'Tax code (from HMRC, e.g. 1257L, BR, 0T)' }),
  own({ key: 'insured', label: 'National Insurance', kind: 'checkbox' }, 'niOff'),
  own({ key: 'taxOff', label: 'No salary tax (exempt / handled elsewhere)', kind: 'checkbox' }),
])

const statSave = action('statSave', { edit: 'payroll' }, (id: string) => {
  // The two draft-only ticks are taken out here, so they never reach the record under their own
  // names.
  const { isOld, insured, ...given } = choices.read()
  // Has to come before closing: when a tax code is refused, the lines below don't run, and the
  // dialog stays open with what was typed.
  storeStatutory(CO(), id, { ...given, taxRegime: isOld ? 'old' : '', niOff: !insured })
  closeModal(true)
  toast('Saved', 'ok')
})

const statModal = action('statModal', { edit: 'payroll' }, (id: string) => {
  const employee = employeeOf(CO(), id)
  // These ticks have two kinds of default. pf, esi and eobi are on unless stored as false, so a
  // missing value shows a tick; statOff, pfFull and taxOff are passed as they are, so a missing
  // one shows none.
  const { nat, ssJoin, ssWage, statOff, pf, pfFull, esi, itDed, eobi, taxOff } = employee
  choices.start({
    nat: nationOf(nat),
    ssJoin,
    ssWage,
    statOff,
    pfFull,
    itDed,
    taxOff,
    taxCode: taxCode(employee.taxCode),
    pf: pf !== false,
    esi: esi !== false,
    eobi: eobi !== false,
    isOld: employee.taxRegime === 'old',
    insured: !employee.niOff,
  })
  // Looked up once on opening, while body is a function that draws the fields from the current
  // draft each time. Without a pack, the form is still offered below the note.
  const pack = payrollPack(CO())
  const body = () => html`
    ${
      pack
        ? html`<p class="muted">${pack.name} – rules checked ${fdate(PAYROLL_CHECKED)}.</p>`
        : html`<p class="note">No payroll pack for this country yet – use pay heads for contributions.</p>`
    }
    ${choices.draw()}`
  openModal(`Statutory · ${employee.name}`, body, { footer: mainButton('Save', onClick(statSave, id)) })
})

/**
 * Decides only whether the card's fields can be used; whoever may see the card can still read the
 * rules.
 */
const EDIT = { edit: ['payroll', 'set'] }

/**
 * Reads its values from the settings and hands changes to changePayroll. The tick is turned round
 * on both ways: isOn false is stored as statOff true. If isOn isn't among the changes, statOff is
 * left out too, so it keeps its value.
 */
const drawRules = storedForm<PayrollSettings & { isOn?: boolean }>(
  'payStat',
  [
    { key: 'isOn', label: 'Calculate them in payroll', kind: 'checkbox', width: 'full' },
    {
      key: 'minWage',
      label: 'Minimum wage for EOBI (Rs / month)',
      kind: 'number',
      when: () => countryOf(CO()) === 'PK',
    },
    {
      key: 'ssPct',
      label: 'Provincial social security – employer % (0 = off)',
      kind: 'number',
      width: 'wide',
      when: () => countryOf(CO()) === 'PK',
    },
  ],
  () => {
    // A minimum wage of 0 or none falls back to MIN_WAGE, hence ||. The percentage uses ??,
    // because 0 is a real choice there and means off.
    const { payroll } = SET()
    return { ...payroll, isOn: !payroll.statOff, minWage: payroll.minWage || MIN_WAGE, ssPct: payroll.ssPct ?? 0 }
  },
  ({ isOn, ...changes }) => changePayroll(CO(), { ...changes, ...(isOn !== undefined && { statOff: !isOn }) }),
)

/** What the law takes in the company's country. */
function statCard(): Html {
  // A disabled fieldset locks every control inside it, so drawRules needs no check of its own for
  // that.
  const pack = payrollPack(CO())
  return html`
    <h2>Statutory contributions & salary tax</h2>
    ${
      pack
        ? html`
          <p><b>${pack.name}</b> · checked ${fdate(PAYROLL_CHECKED)}</p>
          <ul>${pack.notes.map(note => html`<li>${note}</li>`)}</ul>
          <p>Sources: ${pack.sources.map(([title, address], at) => html`${at > 0 && ' · '}<a href="${address}" target="_blank" rel="noreferrer">${title}</a>`)}</p>`
        : html`<p>No payroll pack for this country yet. Use pay heads for any contributions.</p>`
    }
    <fieldset ${refusal(EDIT) && 'disabled'}>${drawRules()}</fieldset>
    <p class="muted">Set nationality and start dates per employee (Employees → open → Statutory). These are payroll calculations, not tax advice – check with your adviser and file on the official portal.</p>`
}

export function install() {
  payrollCards.push(statCard)
  dialogButtons.push({
    dialog: 'emp',
    // Reads the draft on each drawing. An employee who isn't stored yet gets no button, as
    // statModal looks the record up by its id; neither does a user who may not see pay.
    draw() {
      const employee = employeeDialog.draft()
      return (
        isStored(employee) &&
        canPay() &&
        html`<button class="btn" ${onClick(statModal, employee.id)}>Statutory</button>`
      )
    },
  })
}
