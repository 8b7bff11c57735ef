import { said } from '../../language/language'
import { type Html, html } from '../../values/html'
import { action, onChange, onClick, ROW } from '../actions'
import { farRows, fieldWith, rowWith } from '../far'
import { enter } from '../focus'
import { boldWidthOf, digitWidth } from '../list/letters'
import { drawButton, type RowAction } from '../list/table'
import { render } from '../page'
import { wordsOf } from '../state'
import { unchosen } from './choose'
import { demandFilled, fill, type Input, inputDrawer, isNumber, maySee } from './input'

/** What follows from the rest of a line. */
interface Told<Line> extends Pick<Input<Line>, 'label' | 'kind' | 'access' | 'when'> {
  key: string
  draw: (line: Line) => Html | false
}

/** A column is there while any line has it. */
export type LineField<Line> = (Input<Line> | Told<Line>) & {
  /** How many letters it has room for. Where none is given, it shares the rest. */
  letters?: number
  /** How many times the room of others that share it takes. */
  room?: number
  /** Stands in small letters below another field, and has no column of its own. */
  below?: string
  /** The same, where there isn't room for all columns. */
  tucked?: string
  /** The Tab key passes it by: it is seldom filled in by hand. The arrow keys lead there. */
  aside?: true
  /** What stands there on lines that don't have it. */
  instead?: (line: Line) => Html | false
  /** The field that Enter leads on to. Where it names none, that is the next line. */
  next?: (line: Line) => string | undefined
  /** Whether Enter leads there before it leaves the line: a price that is still 0 isn't saved unseen. */
  asked?: (line: Line) => boolean
  /** What follows when it is left with another text. */
  left?: (line: Line) => void
}

/** What other languages call it may be longer than what is typed there. Heads have smaller letters. */
const lettersOf = <Line>({ letters, label }: LineField<Line>) =>
  letters && Math.max(letters, 0.93 * boldWidthOf(said(wordsOf(label))))

const isInput = <Line>(field: LineField<Line>): field is Input<Line> => !('draw' in field)

export interface LinesOptions<Line> {
  /** Begins the names of its actions and the ids of all that is in it. */
  key: string
  /** Those of a draft: they change in place. */
  lines: () => Line[]
  /** A new line. Without it, the lines stay those that are there. */
  blank?: () => Line
  fields: LineField<Line>[]
  /** Buttons of each line, besides the one that deletes it. */
  actions?: RowAction<Line>[]
}

/** Lines have no ids of their own. These follow them when they move. */
const ids = new WeakMap<object, string>()
let last = 0
function idOf(line: object): string {
  const id = ids.get(line) ?? `l${++last}`
  ids.set(line, id)
  return id
}

/** These are always drawn: few tables have more. */
const FIRST = 20

/** How much narrower columns get where not even that is enough; the stylesheet does the same. */
const TIGHT = 0.95

/** A table that is typed into: the lines of a document or of a voucher. */
export function lines<Line extends object>({ key, lines, blank, fields, actions = [] }: LinesOptions<Line>) {
  const inputs = () => fields.filter(isInput)
  const rowOf = (line: Line) => `${key}-${idOf(line)}`
  const at = (id: string) => lines().findIndex(line => idOf(line) === id)

  const set = action(`${key}Set`, {}, (id: string, name: string, given: string | boolean) => {
    const line = lines()[at(id)]
    if (line) fill(inputs(), line, name, given)
  })
  const left = action(`${key}Left`, {}, (id: string, name: string) => {
    const line = lines()[at(id)]
    if (line) fields.find(({ key }) => key === name)?.left?.(line)
  })
  function begin(line?: Line) {
    const row = line && rowWith(rowOf(line))
    enter(row?.querySelector('[role="combobox"]') ?? row?.querySelector('input, select'))
  }
  const add = action(`${key}Add`, {}, () => {
    const line = blank?.()
    if (!line) return
    lines().push(line)
    render()
    begin(line)
  })
  const next = action(`${key}Next`, {}, (row: string, name: string) => {
    const here = at(row)
    const line = lines()[here]
    const field = fields.find(({ key }) => key === name)
    if (!line || !field) return
    const id = `${rowOf(line)}-${name}`
    if (unchosen(id)) {
      if (!(isInput(field) && field.free)) return
      // Where it leads depends on what was written.
      document.getElementById(id)?.blur()
    }
    // In a dialog, an empty line at the end leads on to its button.
    const isDone = here === lines().length - 1 && (!blank || JSON.stringify(line) === JSON.stringify(blank()))
    const button = isDone && document.getElementById(id)?.closest('dialog')?.querySelector('footer .btn.pri')
    if (button) return enter(button)
    const isAsked = (other: LineField<Line>) =>
      other !== field && maySee(other) && other.when?.(line) !== false && other.asked?.(line)
    const more = field.next?.(line) ?? fields.find(isAsked)?.key
    if (more) return enter(fieldWith(`${rowOf(line)}-${more}`))
    const following = lines()[here + 1]
    if (following) begin(following)
    else add()
  })
  const del = action(`${key}Del`, {}, (id: string) => {
    const all = lines()
    all.splice(0, all.length, ...all.filter(line => idOf(line) !== id))
    if (!all.length && blank) all.push(blank())
  })
  const offered = (): RowAction<Line>[] => [
    ...actions,
    ...(blank ? [{ key: 'del', label: 'Delete line', icon: 'x' as const, on: onClick(del, ROW) }] : []),
  ]

  /** Draws a field of any line. */
  function drawerOf(field: LineField<Line>): (line: Line) => Html | string | false {
    const { when, below, instead } = field
    const draw = isInput(field)
      ? inputDrawer(field, {
          set,
          args: [ROW],
          alone: true,
          aside: field.aside,
          more: field.left && onChange(left, ROW, field.key),
        })
      : field.draw
    return line => {
      if (when?.(line) === false) return instead ? instead(line) : !below && html`<b class="muted">–</b>`
      return draw(line, `${rowOf(line)}-${field.key}`)
    }
  }

  /** Which fields have columns, and what stands below each of them. `acts` is the room for buttons. */
  function arrange(acts: number) {
    const isOn = ({ when, instead }: LineField<Line>) => !when || lines().some(line => when(line) || instead?.(line))
    const seen = fields.filter(field => maySee(field) && isOn(field))
    const places = new Map(seen.map(({ key, below }) => [key, below]))
    const inRow = () => seen.filter(({ key }) => !places.get(key))
    const letter = digitWidth()
    const least = (most = 9) =>
      inRow().reduce((sum, field) => sum + (lettersOf(field) ?? most * (field.room ?? 1)) * letter + 20, 0)
    // Beside the table there are the edges of the page and of its card.
    const room = (document.querySelector<HTMLElement>('#main')?.offsetWidth || Number.POSITIVE_INFINITY) - 36
    for (const { key, tucked } of seen)
      if (tucked && places.has(tucked) && least() + acts > room)
        for (const { key: other, below } of seen) if (other === key || below === key) places.set(other, tucked)
    const isTight = least() + acts > room
    return {
      columns: inRow(),
      under: ({ key }: LineField<Line>) => seen.filter(field => places.get(field.key) === key),
      isTight,
      // Where there is less room than this, the table scrolls sideways.
      least: Math.ceil(isTight ? TIGHT * least(5) : least() + acts),
    }
  }

  function lookOf(field: LineField<Line>): Html {
    const letters = lettersOf(field)
    const width = letters ? `width: calc(${letters} * var(--ch) + 20px)` : `flex: ${field.room ?? 1}`
    return html`class="${isNumber(field) && 'n'} ${isInput(field) && field.of && !field.into && 'lead'}" style="${width}"`
  }

  function draw(): Html {
    const buttons = offered().map(({ label, icon, on, when }) => ({
      when,
      drawn: drawButton(label, icon, html`${on} tabindex="-1"`),
    }))
    const acts = 24 * buttons.length + 16
    const { columns, under, isTight, least } = arrange(acts)
    const cells = columns.map(field => ({
      look: lookOf(field),
      draw: drawerOf(field),
      // A date alone doesn't say what it is.
      under: under(field).map(field => ({
        name: isInput(field) && field.kind === 'date' && html`<span>${wordsOf(field.label)}</span>`,
        draw: drawerOf(field),
      })),
    }))
    const drawFar = (line: Line) => html`<tr id="${rowOf(line)}" data-rid="${idOf(line)}" class="far"></tr>`
    const drawLine = (line: Line) => html`
      <tr id="${rowOf(line)}" data-rid="${idOf(line)}">
        ${cells.map(({ look, draw, under }) => html`<td ${look}>${draw(line)}${under.map(({ name, draw }) => html`<div class="under" dir="auto">${name}${draw(line)}</div>`)}</td>`)}
        <td class="rowacts" style="width: ${acts}px">${buttons.map(({ when, drawn }) => (when?.(line) === false ? html`<i></i>` : drawn))}</td>
      </tr>`
    const isFar = farRows(document.querySelector(`[data-next="${next.key}"]`), lines().length, FIRST)
    const below = Math.max(...cells.map(({ under }) => under.length))
    return html`
      <div class="tbl">
        <table class="lines${isTight && ' tight'}" data-next="${next.key}" style="min-width: ${least}px; --below: ${below}">
          <thead>
            <tr>
              ${columns.map(field => html`<th ${lookOf(field)}>${wordsOf(field.label)}</th>`)}
              <th style="width: ${acts}px"><span class="said">Actions</span></th>
            </tr>
          </thead>
          <tbody>${lines().map((line, at) => (isFar(at) ? drawFar(line) : drawLine(line)))}</tbody>
        </table>
      </div>`
  }

  return {
    draw,
    /** Takes over what was filled in on a line, like that of a form. */
    set,
    /** For a button below the table. */
    add,
    /** Goes to the first field of a line. */
    begin,
    /** Where the line stands that an action was started on. */
    at,
    /** Refuses what means nothing on any line. */
    read() {
      for (const line of lines()) demandFilled(inputs(), line, name => `${rowOf(line)}-${name}`)
    },
  }
}
