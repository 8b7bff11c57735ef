/*
 * Builds the part of a settings screen that edits a list: one row of fields per entry, with
 * buttons to add and remove. settingsRows registers three actions under names made from the key,
 * and returns the function that draws the rows. Each action makes a new array from the stored one
 * and hands it to changeSettings. Entries have no id, their position in the array identifies them.
 */
import { changeSettings } from '../../core/settings/changesettings'
import type { Settings } from '../../core/settings/settings'
import { action, onClick, ROW } from '../../core/ui/actions'
import { enter } from '../../core/ui/focus'
import { fill, type Input, inputDrawer } from '../../core/ui/forms/input'
import { drawButton } from '../../core/ui/list/table'
import { render } from '../../core/ui/page'
import { CO, SET } from '../../core/ui/state'
import { type Html, html } from '../../core/values/html'
import { lockable } from '../settings.view'

const EDIT = { edit: 'set' }

interface RowsOptions<Row> {
  fields: readonly Input<Row>[]
  /**
   * This same object is stored for each added row, so it must not be changed in place.
   */
  blank: Row
  /** What the button below them says. */
  add: string
}

/** Settings that the user has any number of, one below the other. Each field is saved as soon as it is left. */
export function settingsRows<Key extends 'customFields' | 'noteLib'>(
  key: Key,
  { fields, blank, add: label }: RowsOptions<Settings[Key][number]>,
): () => Html {
  type Row = Settings[Key][number]
  const rows = () => SET()[key] as readonly Row[]
  const store = (changed: Row[]) => changeSettings(CO(), { [key]: changed })
  const set = action(`${key}Set`, EDIT, (at: string, name: string, given: string | boolean) => {
    // Works on a copy, which keeps the stored row, and the blank it may share, as they were.
    const row = { ...rows()[Number(at)] } as Row
    fill(fields, row, name, given)
    store(rows().map((other, i) => (i === Number(at) ? row : other)))
  })
  const add = action(`${key}Add`, EDIT, () => {
    store([...rows(), blank])
    // The new row must be on the page before its first field can be entered. With three rows after
    // adding, the id looked for has the position 2 in it.
    render()
    enter(document.getElementById(`${key}-${rows().length - 1}-${fields[0]?.key}`))
  })
  // Later rows move up: after removing 0 out of three, the former 1 and 2 are 0 and 1.
  const del = action(`${key}Del`, EDIT, (at: string) => store(rows().filter((_, i) => i !== Number(at))))
  const inputs = fields.map(field => ({
    name: field.key,
    draw: inputDrawer(field, { set, args: [ROW], late: true, alone: true }),
  }))
  const drawRow = (row: Row, at: number) => html`
    <div class="row fields" data-rid="${at}">
      ${inputs.map(({ name, draw }) => draw(row, `${key}-${at}-${name}`))}
      ${drawButton('Remove', 'x', onClick(del, ROW))}
    </div>`
  return () =>
    lockable(html`
    ${rows().map(drawRow)}
    <div><button class="btn" ${onClick(add)}>${label}</button></div>`)
}
