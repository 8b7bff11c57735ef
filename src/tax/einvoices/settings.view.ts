/*
 * Adds a card to the settings tab "peppol" with the seller's details for e-invoices and a note on
 * what customers and lines need. The form is built once on loading, but the card is drawn anew
 * whenever the tab calls `draw`, and it appears only after `install` has run.
 */
import { named } from '../../core/ui/forms/options'
import { html } from '../../core/values/html'
import { onReport } from '../../shell/reportlinks.view'
import { SET_CARDS, settingsForm } from '../../shell/settings.view'
import { PINT_CUST } from './document'

const EMIRATES = ['Abu Dhabi', 'Dubai', 'Sharjah', 'Ajman', 'Umm Al Quwain', 'Ras Al Khaimah', 'Fujairah']

const seller = settingsForm('peppol', [
  { key: 'taxId', label: 'TRN (15 digits)' },
  { key: 'endpoint', label: 'Peppol endpoint / TIN (10 digits, usually first 10 of TRN)', width: 'wide' },
  { key: 'tradeLicence', label: 'Trade licence number' },
  { key: 'licenceAuthority', label: 'Licence issuing authority' },
  { key: 'street', label: 'Street / building' },
  { key: 'city', label: 'City' },
  { key: 'emirate', label: 'Emirate', options: () => named(EMIRATES) },
])

function draw() {
  // What it answers goes into the button's tag. If that is empty, the note names the report as
  // plain text instead of a button that leads nowhere.
  const toReport = onReport('peppolready')
  return html`
    <p class="muted">Details used in the PINT-AE e-invoice XML (UBL 2.1, ${PINT_CUST}). Your accredited service provider (ASP) validates, signs and sends it to the buyer and the FTA.</p>
    ${seller()}
    <p class="note">Each customer needs a TRN, a Peppol endpoint (10 digits), emirate and city. Each line needs a tax category: S standard, Z zero rated, E exempt, O out of scope, AE reverse charge. Credit notes need the original invoice number and a reason. Check any period in ${toReport ? html`<button class="link" ${toReport}>Reports → Peppol e-invoice readiness</button>` : 'Reports → Peppol e-invoice readiness'}.</p>`
}

export function install() {
  SET_CARDS.push({ tab: 'peppol', draw })
}
