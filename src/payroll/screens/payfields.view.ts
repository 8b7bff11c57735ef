import { said } from '../../core/language/language'
import type { PayrollSettings } from '../../core/staff'
import type { Field } from '../../core/ui/forms/form'
import { isOurHead } from '../pay/components'

// Rules of pay that the payroll settings ask for, and the window of the salary sheet, too.

export const fineMode: Field<Pick<PayrollSettings, 'fineMode'>> = {
  key: 'fineMode',
  label: 'Fines from absent days',
  options: () => [
    ['manual', 'Suggest – accountant applies'],
    ['auto', 'Add automatically (absent days × fine)'],
    ['ladder', 'By absent-days table (Master Sheet)'],
  ],
}

export const uniformFields: readonly Field<NonNullable<PayrollSettings['uniform']>>[] = [
  { key: 'months', label: 'Uniform every (months)', kind: 'number' },
  { key: 'amount', label: 'Uniform charge', kind: 'money' },
  {
    key: 'mode',
    label: 'When uniform is due',
    options: () => [
      ['remind', 'Only remind me'],
      ['deduct', 'Add charge to salary automatically'],
    ],
  },
]

/** In a field, too, the names that we gave are in the user's language until he changes them. */
export const headShown = (name: string) => (isOurHead(name) ? said(name) : name)
