/*
 * Puts the second and third tax into the document editor and the settings. For each, `install`
 * registers the fields, the defaults of new drafts, a card in the editor and a settings card.
 * Name, rate and base are copied from the settings into the document, either when a draft begins
 * or when the box is ticked.
 */
import { taxName } from '../core/money/region'
import type { Settings } from '../core/settings/settings'
import { hasPrices } from '../core/trade/doctypes'
import { type Doc, docTotals } from '../core/trade/documents'
import type { Field } from '../core/ui/forms/form'
import { CO, money, SET } from '../core/ui/state'
import { type Html, html } from '../core/values/html'
import { draftDefaults } from '../documents/editor/draft.view'
import { editorCards } from '../documents/editor/editor.view'
import { docFields, docForm } from '../documents/editor/fields.view'
import { SET_CARDS, settingsForm } from '../shell/settings.view'

const TAXES = [
  { n: 2, color: '#7c3aed' },
  { n: 3, color: '#9333ea' },
] as const
type N = (typeof TAXES)[number]['n']

const nameOf = (n: N) => SET()[`tax${n}n`] || `Tax ${n}`

/** A document keeps the tax as it was agreed, whatever the settings say later. */
function agree(doc: Doc, n: N) {
  // Fills only what is missing. A document that has 2% keeps it when the settings say 9% and the
  // box is ticked again.
  const settings = SET()
  doc[`tax${n}r`] ??= settings[`tax${n}r`]
  doc[`tax${n}n`] ??= nameOf(n)
  doc[`tax${n}base`] ??= settings[`tax${n}base`]
}

const fieldsOf = (n: N): Field<Doc>[] => [
  {
    key: `tax${n}on`,
    label: 'Add it to this document',
    kind: 'checkbox',
    part: `tax${n}`,
    changed: doc => agree(doc, n),
  },
  { key: `tax${n}r`, label: 'Rate %', kind: 'number', part: `tax${n}`, beside: doc => drawAmount(doc, n) },
]

function drawAmount(doc: Doc, n: N): Html {
  // There is no such row without a tick or a rate above zero; then 0 is taken.
  const amount = docTotals(CO(), doc).extra.find(({ key }) => key === `T${n}`)?.amount ?? 0
  return html`${doc[`tax${n}on`] && `= ${money(amount, doc.cur)}`}`
}

function drawCard(doc: Doc, n: N, color: string): Html | false {
  // Switching the tax off in the settings only hides the card. A document that is ticked is still
  // charged.
  if (!hasPrices(doc) || !SET()[`tax${n}Use`]) return false
  const base = doc[`tax${n}base`] ?? SET()[`tax${n}base`]
  const note =
    n === 2
      ? `Extra tax on ${base === 'sub' ? 'the amount before tax' : `the total with ${taxName(CO())}`}`
      : 'Third tax'
  return html`
    <section class="card w6">
      <header>
        <span class="pill" style="--c: ${color}">${doc[`tax${n}n`] ?? nameOf(n)}</span>
        <span class="muted small">${note} – goes to the same tax payable account</span>
      </header>
      <div class="in">${docForm.draw(`tax${n}`)}</div>
    </section>`
}

const settingsOf = (n: N): Field<Settings>[] => {
  // The other fields depend on this box, so they show only while the tax is in use.
  const isUsed = (settings: Settings) => settings[`tax${n}Use`]
  return [
    {
      key: `tax${n}Use`,
      label: n === 2 ? 'Use a second tax (box in every priced document)' : 'Use a third tax',
      kind: 'checkbox',
      width: 'full',
    },
    { key: `tax${n}n`, label: 'Name', hint: `Tax ${n}`, when: isUsed },
    { key: `tax${n}r`, label: 'Rate %', kind: 'number', when: isUsed },
    {
      key: `tax${n}base`,
      label: 'Calculated on',
      options: () => [
        ['total', `Total with ${taxName(CO())}`],
        ['sub', 'Amount before tax'],
      ],
      when: isUsed,
    },
    { key: `tax${n}Def`, label: 'Ticked in new documents', kind: 'checkbox', when: isUsed },
  ]
}

export function install() {
  for (const { n, color } of TAXES) {
    docFields.push(...fieldsOf(n))
    // The settings are read when a draft begins, not on installing. Terms are agreed even if the
    // box starts unticked, so a later tick in that draft uses the terms of its beginning.
    draftDefaults.push(doc => {
      if (!SET()[`tax${n}Use`]) return
      doc[`tax${n}on`] = SET()[`tax${n}Def`]
      agree(doc, n)
    })
    editorCards.push(doc => drawCard(doc, n, color))
    const fields = settingsForm(`tax${n}`, settingsOf(n))
    const title = n === 2 ? 'Tax 2 (extra tax)' : 'Tax 3'
    SET_CARDS.push({ tab: 'look', draw: () => html`<section class="topic"><h2>${title}</h2>${fields()}</section>` })
  }
}
