/*
 * Puts two cards on the Company tab of Settings, the details above the pictures, both saved and
 * locked by settingsForm.
 */
import { regCheck } from '../../core/money/taxnumbers'
import { SET } from '../../core/ui/state'
import { pictureField, SET_CARDS, settingsForm } from '../settings.view'

const details = settingsForm('company', [
  { key: 'name', label: 'Company name', width: 'wide' },
  { key: 'phone', label: 'Phone' },
  { key: 'email', label: 'Email' },
  { key: 'website', label: 'Website' },
  {
    key: 'taxId',
    // A function, so that the label follows the settings of the company that is open when it is
    // drawn. Without a trnLabel it reads "TRN / tax number".
    label: () => `${SET().trnLabel || 'TRN'} / tax number`,
    doubt: ({ taxId, country }) => regCheck(country, taxId),
  },
  { key: 'address', label: 'Address', kind: 'area', width: 'wide' },
])

const pictures = settingsForm('pictures', [
  pictureField('logo', 'Logo', 'square or wide'),
  pictureField('signature', 'Signature', 'shown above “Authorised Signature”', 360),
  pictureField('chop', 'Company stamp / chop', 'round or square seal', 360),
])

export function install() {
  SET_CARDS.push({ tab: 'company', draw: details }, { tab: 'company', draw: pictures })
}
