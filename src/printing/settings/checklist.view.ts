/*
 * Draws two cards of the settings: a table of what each type of document shows, and one of the
 * paper, orientation, layout and colour of each type. Both read the current settings while
 * drawing, and their controls call the actions above them, which save a changed copy through
 * changeSettings. A table row carries its key in data-rid, and the actions get it by ROW: an
 * option in the first table, a type in the second.
 */
import { refusal } from '../../core/access/access'
import { changeSettings } from '../../core/settings/changesettings'
import { DOC_OPTS, docOpt } from '../../core/settings/docoptions'
import { T, typeName } from '../../core/trade/doctypes'
import { action, CHECKED, onChange, onClick, ROW, VALUE } from '../../core/ui/actions'
import { askConfirm } from '../../core/ui/dialogs'
import { type Input, inputDrawer } from '../../core/ui/forms/input'
import { orNone } from '../../core/ui/forms/options'
import { drawButton } from '../../core/ui/list/table'
import { tPill } from '../../core/ui/pills'
import { CO, SET, wordsOf } from '../../core/ui/state'
import { html } from '../../core/values/html'
import { lockable, SET_CARDS } from '../../shell/settings.view'
import { colorOf } from '../render'
import { PAPER_LAYOUTS } from './layouts'
import { ORIENTATIONS, PAPERS } from './looks.view'

/**
 * Shared by the actions and by refusal, so what is drawn as a button and what may be run follow
 * the same right.
 */
const EDIT = { edit: 'set' }
const TYPES = Object.keys(T)

/** Ticks or unticks something for some types of documents. */
function tick(types: readonly string[], option: string, on: boolean) {
  const before = SET().docOpt
  // Copies what the type has and replaces one option. A type without an entry starts from nothing,
  // and types that aren't named keep theirs through the spread below.
  const changed = types.map(type => [type, { ...before[type], [option]: on }])
  changeSettings(CO(), { docOpt: { ...before, ...Object.fromEntries(changed) } })
}

const docOptSet = action('docOptSet', EDIT, (type: string, option: string, on: boolean) => tick([type], option, on))

/**
 * Ticks the option for all types unless each has it already; only then does it untick them all.
 * With some ticked and some not, the first click ticks the rest and the second clears the row.
 * docOpt is asked rather than the saved entries, so defaults count too.
 */
const docOptRow = action('docOptRow', EDIT, (option: string) =>
  tick(TYPES, option, !TYPES.every(type => docOpt(CO(), type, option))),
)

const docOptReset = action('docOptReset', EDIT, async () => {
  // Taken before the question, so that the answer applies to the company it was asked about.
  const company = CO()
  if (await askConfirm('Reset every document checklist and per-type look to defaults?', 'Reset'))
    changeSettings(company, { docOpt: {}, docLook: {} })
})

/** An empty value gives the type back the company's own look. */
const docLookSet = action('docLookSet', EDIT, (type: string, field: string, value: string | boolean) => {
  // Takes the field out of the type's look. With an empty value it stays out, so that paperFor,
  // colorOf and layoutOf go on to the company's setting instead of finding an entry.
  const { [field]: _, ...others } = SET().docLook[type] ?? {}
  const look = value ? { ...others, [field]: String(value) } : others
  changeSettings(CO(), { docLook: { ...SET().docLook, [type]: look } })
})

/** Whoever may change nothing still has to read what it is. */
const drawName = (label: string) =>
  refusal(EDIT) ? label : html`<button class="link" ${onClick(docOptRow, ROW)}>${label}</button>`

/**
 * The type is given when the cell is drawn, while the option comes from data-rid of the row.
 * Changing that attribute would make ticks be saved under another key.
 */
const drawOption = ([key, label]: readonly [string, string], types: readonly [string, string][]) => html`
  <tr id="opt-${key}" data-rid="${key}">
    <th scope="row">${drawName(label)}</th>
    ${types.map(([type, name]) => html`<td><input type="checkbox" aria-label="${name}" ${docOpt(CO(), type, key) && 'checked'} ${onChange(docOptSet, type, ROW, CHECKED)}></td>`)}
  </tr>`

function drawChecklist() {
  const types = TYPES.map(type => [type, typeName(CO(), type)] as [string, string])
  return html`
    ${!refusal(EDIT) && html`<p class="muted">Tick what each document type shows. Side by side. Click a row name to switch it for all types.</p>`}
    ${lockable(html`
      <div class="checklist">
        <table>
          <thead>
            <tr>
              <th>Show on document</th>
              ${types.map(([type, name]) => html`<th class="kind" style="--c: ${T[type]?.c}" title="${name}">${type}</th>`)}
            </tr>
          </thead>
          ${DOC_OPTS.map(
            ({ title, options }) => html`
              <tbody>
                <tr><th colspan="${types.length + 1}" scope="rowgroup">${title}</th></tr>
                ${options.map(option => drawOption(option, types))}
              </tbody>`,
          )}
        </table>
      </div>`)}`
}

/**
 * All are texts, as docLookSet saves them; an empty one means that the type has none of its own.
 */
interface Look {
  paper: string
  orient: string
  layout: string
}

const looks: Input<Look>[] = [
  { key: 'paper', label: 'Paper', options: () => orNone(PAPERS) },
  { key: 'orient', label: 'Orientation', options: () => [['', '—'], ...ORIENTATIONS] },
  {
    key: 'layout',
    label: 'Layout',
    // The number of a layout becomes a text to match the saved value, and layoutOf turns it back
    // into a number.
    options: () => [['', '—'], ...PAPER_LAYOUTS.map(({ no, name }) => [String(no), name] as const)],
  },
]
/**
 * Made once and used for the rows of all types, which is why the type comes from ROW and each
 * drawing gets an id of its own, such as "look-TI-paper".
 */
const inputs = looks.map(field => ({
  ...field,
  draw: inputDrawer(field, { set: docLookSet, args: [ROW], late: true, alone: true }),
}))

function drawLook(type: string) {
  // Empty defaults make the dash the chosen option where nothing is saved. A colour input can't be
  // empty, so it shows the colour in effect, and look.color tells whether that is the type's own:
  // only then is there a button to drop it.
  const look = { paper: '', orient: '', layout: '', color: '', ...SET().docLook[type] }
  return html`
    <tr id="look-${type}" data-rid="${type}">
      <td>${tPill(type)}</td>
      ${inputs.map(({ key, draw }) => html`<td>${draw(look, `look-${type}-${key}`)}</td>`)}
      <td>
        <div class="row">
          <input type="color" id="look-${type}-color" aria-label="Colour" value="${colorOf(CO(), type)}" ${onChange(docLookSet, ROW, 'color', VALUE)}>
          ${look.color && drawButton('Company colour', 'x', onClick(docLookSet, ROW, 'color', ''))}
        </div>
      </td>
    </tr>`
}

const drawTypeLooks = () => html`
  <section class="topic">
    <h2>Per-type look (blank = company default)</h2>
    ${lockable(html`
      <div class="tbl"><table class="typed">
        <thead><tr><th>Document</th>${looks.map(({ label }) => html`<th>${wordsOf(label)}</th>`)}<th>Colour</th></tr></thead>
        <tbody>${TYPES.map(drawLook)}</tbody>
      </table></div>`)}
    <div class="row">
      ${lockable(html`<button class="btn" ${onClick(docOptReset)}>Reset all to defaults</button>`)}
      <span class="muted">Preview any document to see the result.</span>
    </div>
  </section>`

/**
 * Both cards go to the same tab, the checklist ahead of the looks.
 */
export function install() {
  SET_CARDS.push({ tab: 'docopt', draw: drawChecklist }, { tab: 'docopt', draw: drawTypeLooks })
}
