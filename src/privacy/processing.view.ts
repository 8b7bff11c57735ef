/*
 * Draws two pages of the privacy screen, the processing records with the service providers and the
 * privacy notice, and lets the user save the records as CSV and copy the notice. The content comes
 * from the functions in processing at the moment of drawing or pressing, so no copy is kept here
 * that could fall behind the settings.
 */
import { action, onClick } from '../core/ui/actions'
import { toast } from '../core/ui/dialogs'
import { copyText } from '../core/ui/output/copytext'
import { saveFile } from '../core/ui/output/save'
import { CO } from '../core/ui/state'
import { type Html, html } from '../core/values/html'
import { csvOf, type ProcessingRecord, privacyNotice, ropaDefault, subprocessors } from './processing'
import { prvSettings } from './retention.view'

/**
 * Sets the order of the CSV columns and of the lines in each record on the screen. 'act' has to
 * stay first: drawProcessing shows it as the heading and skips it below with slice(1).
 */
const COLUMNS: readonly (readonly [key: keyof ProcessingRecord, title: string])[] = [
  ['act', 'Activity'],
  ['purpose', 'Purpose'],
  ['basis', 'Legal basis'],
  ['data', 'Data'],
  ['people', 'People'],
  ['keep', 'Kept'],
  ['to', 'Shared with'],
  ['transfer', 'Outside the country'],
]

const ropaExport = action('ropaExport', { edit: 'set', right: 'export' }, async () => {
  // Picks the fields by key in the order of COLUMNS, so that the cells line up with the titles put
  // in front as the first row.
  const rows = ropaDefault(CO()).map(record => COLUMNS.map(([key]) => record[key]))
  await saveFile('records-of-processing.csv', csvOf([COLUMNS.map(([, title]) => title), ...rows]), 'text/csv')
})

export function drawProcessing(head: Html): Html {
  const others = subprocessors(CO())
  return html`
    <section class="card">
      ${head}
      <div class="in stack" role="tabpanel">
        <div class="row">
          <button class="btn" ${onClick(ropaExport)}>Download as CSV</button>
          <button class="btn" ${onClick(prvSettings)}>Data region & settings</button>
        </div>
        ${ropaDefault(CO()).map(
          record => html`
            <section>
              <h2>${record.act}</h2>
              <dl class="details">${COLUMNS.slice(1).map(([key, title]) => html`<dt>${title}</dt><dd>${record[key]}</dd>`)}</dl>
            </section>`,
        )}
        <section>
          <h2>Service providers (sub-processors)</h2>
          ${others.map(({ name, role, region }) => html`<p><b>${name}</b> – ${role} · ${region}</p>`)}
          ${!others.length && html`<p>None – the data stays on this computer.</p>`}
        </section>
      </div>
    </section>`
}

/**
 * Builds the text again instead of reading the text area. The toast stands after the wait, so a
 * copy that throws is not reported as done.
 */
const copyNotice = action('copyNotice', { view: 'set' }, async () => {
  await copyText(privacyNotice(CO()))
  toast('Copied', 'ok')
})

export const drawNotice = (head: Html): Html => html`
  <section class="card">
    ${head}
    <div class="in stack" role="tabpanel">
      <p>A starting text made from your settings. Check it with your adviser before you publish it.</p>
      <textarea rows="14" readonly dir="auto" aria-label="Privacy notice">${privacyNotice(CO())}</textarea>
      <div><button class="btn" ${onClick(copyNotice)}>Copy</button></div>
    </div>
  </section>`
