/*
 * Draws the settings card for the look of printed documents, with a live sample beside the
 * choices. The colour and layout buttons write through changeSettings, while the paper and text
 * forms come from settingsForm. Each drawing takes a sample document of the current company and
 * hands it to docPages and paperFor, so the sample shows the settings as they stand then. The card
 * appears under the tab 'look' once install has added it to SET_CARDS.
 */
import { refusal } from '../../core/access/access'
import { changeSettings } from '../../core/settings/changesettings'
import { action, onClick, onInput, VALUE } from '../../core/ui/actions'
import { named } from '../../core/ui/forms/options'
import { preview } from '../../core/ui/output/preview'
import { CO, SET } from '../../core/ui/state'
import { html } from '../../core/values/html'
import { PALETTE } from '../../core/values/values'
import { openSettings, pictureField, SET_CARDS, settingsForm } from '../../shell/settings.view'
import { docPages, paperFor } from '../render'
import { drawInvoiceLook } from '../taxinvoice/settings.view'
import { laySvg, PAPER_LAYOUTS } from './layouts'
import { sampleDocForPreview } from './sample'

export const PAPERS = ['A4', 'A5', 'Letter', 'Legal']
export const ORIENTATIONS = [
  ['portrait', 'Portrait'],
  ['landscape', 'Landscape'],
] as const

/**
 * The two actions and the check in drawLooks share this one condition, so the colour and layout
 * buttons are drawn only for somebody whom the actions would not refuse.
 */
const EDIT = { edit: 'set' }
const setColor = action('paperColor', EDIT, (color: string) => changeSettings(CO(), { color }))
const setLayout = action('paperLayout', EDIT, (layout: number) => changeSettings(CO(), { layout }))

const paper = settingsForm('paper', [
  {
    key: 'headerMode',
    label: 'Header',
    width: 'wide',
    options: () => [
      ['default', 'Logo + company details'],
      ['letterhead', 'My letterhead image'],
      ['blank', 'Blank space (pre-printed paper)'],
    ],
  },
  {
    key: 'blankHeight',
    label: 'Blank space height (mm)',
    kind: 'number',
    // The height matters only while the head is left blank, so the field goes by the header mode
    // of the same form.
    when: ({ headerMode }) => headerMode === 'blank',
  },
  { key: 'paper', label: 'Paper size', options: () => named(PAPERS) },
  { key: 'orient', label: 'Orientation', options: () => ORIENTATIONS },
  {
    ...pictureField('letterhead', 'Letterhead image', 'wide image, about 1600 × 300 px', 1600),
    // This stands after the spread so that it wins over a condition that pictureField might bring
    // along.
    when: ({ headerMode }) => headerMode === 'letterhead',
  },
])

const texts = settingsForm('paperTexts', [
  {
    key: 'headerText',
    label: 'Line above everything (tokens: {company} {number} {customer})',
    width: 'full',
    live: true,
  },
  { key: 'notes', label: 'Default notes', kind: 'area', width: 'wide', live: true },
  { key: 'terms', label: 'Default terms & conditions', kind: 'area', width: 'wide', live: true },
  { key: 'footer', label: 'Footer text', kind: 'area', width: 'wide', live: true },
  { key: 'bankDetails', label: 'Bank details (printed when ticked)', kind: 'area', width: 'wide', live: true },
])

/**
 * The default argument is evaluated at each call, so every drawing reads the present colour. A
 * custom colour that is not in the palette leaves all the palette buttons unpressed.
 */
const drawColors = ({ color } = SET()) => html`
  <section class="topic">
    <h2>Document colour</h2>
    <div class="row">
      ${PALETTE.map(
        (one, at) =>
          html`<button class="btn icon" style="--hl: ${one}" aria-label="Colour ${at + 1}" aria-pressed="${String(one === color)}" ${onClick(setColor, one)}></button>`,
      )}
      <label class="row">Custom colour <input id="paper-color" type="color" value="${color}" ${onInput(setColor, VALUE)}></label>
    </div>
  </section>`

/**
 * The stored layout goes through Number before it is compared, so a '2' held as text still marks
 * button 2. The pictures take the current colour and change along with it.
 */
const drawLayouts = ({ layout, color } = SET()) => html`
  <section class="topic">
    <h2>Layout format</h2>
    <div class="layouts">
      ${PAPER_LAYOUTS.map(
        ({ no, name }) =>
          html`<button class="btn" aria-pressed="${String(no === Number(layout))}" ${onClick(setLayout, no)}>${laySvg(no, color)}${name}</button>`,
      )}
    </div>
  </section>`

function drawLooks() {
  // One document serves both the pages and the paper, so the two agree on its type. The sample
  // carries layout 0 instead of one of its own, which lets the company's choice show.
  const doc = sampleDocForPreview(CO())
  return html`
    <div class="sampled">
      <div class="stack">
        ${!refusal(EDIT) && [drawColors(), drawLayouts()]}
        <section class="topic"><h2>Paper</h2>${paper()}</section>
        <p class="note">
          Columns, totals, footer items and which fields appear are set per document type in
          <button class="link" ${onClick(openSettings, 'docopt')}>Document checklist</button>.
        </p>
        <section class="topic"><h2>Texts</h2>${texts()}</section>
        ${drawInvoiceLook()}
      </div>
      <section class="sample"><h2>Live sample</h2>${preview('sample', docPages(CO(), doc), paperFor(CO(), doc.type))}</section>
    </div>`
}

export function install() {
  SET_CARDS.push({ tab: 'look', draw: drawLooks })
}
