/*
 * Adds the card for copies, blank lines, taxable charges and the watermark to the tab 'docopt'.
 * Most of its forms are bound to a settings group by name, but the copy labels and colours sit two
 * levels deep in copyCfg and are saved through setCopy. Number fields are brought into their range
 * by limited when they change.
 */
import { changeSettings } from '../../core/settings/changesettings'
import { action, onChange, VALUE } from '../../core/ui/actions'
import { type Field, storedForm } from '../../core/ui/forms/form'
import { CO, SET } from '../../core/ui/state'
import { html } from '../../core/values/html'
import { type Figure, num, PALETTE } from '../../core/values/values'
import { COPY_NAMES } from '../../documents/output/copies.view'
import { lockable, SET_CARDS, settingsForm, settingsGroup } from '../../shell/settings.view'

/** Keeps what was typed between two numbers. */
const limited =
  <Key extends string>(key: Key, least: number, most: number) =>
  (row: Record<Key, Figure>) => {
    // The row is changed in place. For a shift between −5 and 20, a typed 25 becomes min(max(25,
    // −5), 20) = 20, and −9 becomes −5. NaN is left as it is, since clamping would turn a missing
    // number into a real one.
    if (!Number.isNaN(row[key])) row[key] = Math.min(Math.max(num(row[key]), least), most)
  }

type CopyMap = Record<string, string>

/**
 * Merges at both levels: a change to one copy's label keeps the labels of the other copies, and
 * the colours and the rest of copyCfg stay too. Passing only the changed part to changeSettings
 * without these spreads would drop them.
 */
function setCopy(part: 'labels' | 'colors', changes: CopyMap) {
  const { copyCfg } = SET()
  changeSettings(CO(), { copyCfg: { ...copyCfg, [part]: { ...copyCfg[part], ...changes } } })
}

const copyColor = action('copyColor', { edit: 'set' }, (copy: string, color: string) =>
  setCopy('colors', { [copy]: color }),
)

const labelField = ([copy, name]: [string, string]): Field<CopyMap> => ({
  key: copy,
  label: `${name} copy label`,
  hint: copy,
  // The label comes from the row of the form, with the key of the copy standing in while it is
  // empty. The colour is no field of that row: it is read from the settings, falls back to the
  // first of the palette, and is saved by its own action.
  beside: ({ [copy]: label }) => html`
    <input type="color" aria-label="Colour of “${label || copy}”" value="${SET().copyCfg.colors[copy] ?? PALETTE[0]}"
      ${onChange(copyColor, copy, VALUE)}>`,
})

const labels = storedForm<CopyMap>(
  'copyLabels',
  Object.entries(COPY_NAMES).map(labelField),
  () => SET().copyCfg.labels,
  changes => setCopy('labels', changes as CopyMap),
)

const place = settingsGroup('copyCfg', [
  {
    key: 'side',
    label: 'Label position',
    options: () => [
      ['right', 'Top right'],
      ['left', 'Top left'],
    ],
  },
  { key: 'shift', label: 'Move label down (mm, −5 to 20)', kind: 'number', changed: limited('shift', -5, 20) },
])

const rows = settingsForm('blankRows', [
  {
    key: 'blankLines',
    label: 'Extra blank lines under the items',
    kind: 'number',
    changed: limited('blankLines', 0, 30),
  },
])

const charges = settingsGroup('chargeTax', [
  { key: 'ins', label: 'Insurance line is taxable', kind: 'checkbox', width: 'full' },
  { key: 'pack', label: 'Packaging line is taxable', kind: 'checkbox', width: 'full' },
])

const watermark = settingsGroup('wmStyle', [
  {
    key: 'color',
    label: 'Watermark colour',
    options: () => [
      ['gray', 'Grey'],
      ['red', 'Red'],
      ['blue', 'Blue'],
    ],
  },
  {
    key: 'dir',
    label: 'Direction',
    options: () => [
      ['slant', 'Slanted'],
      ['flat', 'Horizontal'],
    ],
  },
  { key: 'size', label: 'Size %', kind: 'number', changed: limited('size', 40, 150) },
  { key: 'opacity', label: 'Strength % (3–30)', kind: 'number', changed: limited('opacity', 3, 30) },
])

export function install() {
  SET_CARDS.push({
    tab: 'docopt',
    draw: () => html`
      <section class="topic">
        <h2>Copies, blank lines and charges</h2>
        ${lockable(labels())} ${place()} ${rows()} ${charges()}
      </section>
      <section class="topic"><h2>Watermark look</h2>${watermark()}</section>`,
  })
}
