/*
 * Draws the card on which a company chooses its payment QR code, with a sample below the form. The
 * sample runs an invented invoice through qrData, the function that makes the code from the
 * company's settings, so it follows the chosen type and text. No sample is drawn while the type is
 * 'none'.
 */
import type { Company } from '../../core/company'
import { CO, SET } from '../../core/ui/state'
import { html } from '../../core/values/html'
import { makeDocument } from '../../documents/making'
import { SET_CARDS, settingsGroup } from '../../shell/settings.view'
import { qrData } from '../payqr'

const code = settingsGroup('qr', [
  {
    key: 'type',
    label: 'QR code type',
    width: 'wide',
    options: () => [
      ['none', 'No QR code'],
      ['paypal', 'PayPal.Me link'],
      ['link', 'Payment link (Stripe, Tabby, your website…)'],
      ['custom', 'Bank / wallet text'],
    ],
  },
  {
    key: 'show',
    label: 'Print as',
    when: ({ type }) => type !== 'none',
    options: () => [
      ['qr', 'QR code'],
      ['link', 'Text / link'],
    ],
  },
  { key: 'paypal', label: 'PayPal.Me username', live: true, when: ({ type }) => type === 'paypal' },
  {
    key: 'custom',
    // Links and free text share the key 'custom', so a text typed for one is still there after
    // switching to the other. The label is a function because it depends on the type chosen at the
    // time of drawing.
    label: () =>
      SET().qr.type === 'link' ? 'Link (use {amount} {number})' : 'QR content (use {amount}, {number}, {customer})',
    width: 'full',
    live: true,
    when: ({ type }) => type === 'link' || type === 'custom',
  },
])

/**
 * The number stands after the spread and so replaces the one from makeDocument. The amount of 1250
 * matches the single line, 1 × 1250 with a tax of 0.
 */
const sampleCode = (company: Company) =>
  qrData(
    company,
    {
      ...makeDocument(company, 'INV', { partyName: 'Sample', lines: [{ qty: 1, price: 1250, tax: 0 }] }),
      number: 'INV-0001',
    },
    1250,
  )

/**
 * Without a picture, or when the code is to be printed as a link, the text is shown instead.
 */
function drawSample() {
  const { img, text } = sampleCode(CO())
  return html`
    <div class="row">
      ${img && SET().qr.show !== 'link' ? html`<img src="${img}" alt="${text}" width="110">` : html`<bdi class="path">${text}</bdi>`}
      <span class="muted">Sample for 1,250.00 on INV-0001 · the real code carries each document's balance</span>
    </div>`
}

const drawCode = () => html`
  <section class="topic">
    <h2>Payment QR code</h2>
    ${code()}
    ${SET().qr.type !== 'none' && drawSample()}
  </section>`

export function install() {
  SET_CARDS.push({ tab: 'qr', draw: drawCode })
}
