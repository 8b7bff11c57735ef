import { type Html, html } from '../html'
import { action, onEnter } from './actions'
import { enter } from './cells'
import { forgetTyped } from './choose'
import { demandFilled, fill, type Input, inputDrawer, maySee, type Place } from './input'
import { wordsOf } from './state'

export interface Field<Row> extends Input<Row> {
  /** Takes two columns, or the whole row. */
  width?: 'wide' | 'full'
  /** Drawn apart from the others, with those that name the same part. */
  part?: string
  /** The head of its card says its name already. */
  headed?: true
  /** Small buttons at the end of the label: `<button class="link">`. */
  beside?: (draft: Row) => Html
  /** The field that Enter leads on to, where that doesn't press the dialog's button. */
  next?: keyof Row & string
  /** Where one input isn't enough. */
  draw?: (draft: Row) => Html
}

const shownIn = <Row>(fields: readonly Field<Row>[], row: Row) =>
  fields.filter(field => maySee(field) && field.when?.(row) !== false)

/** Enter leads on to the field with this id. */
export const goOn = action('goOn', {}, (id: string) => enter(document.getElementById(id)))

function drawField<Row extends object>(
  field: Field<Row>,
  row: Row,
  idOf: (name: string) => string,
  place: Place<[]>,
): Html {
  const { key, kind, width, headed, beside, next, draw } = field
  const id = idOf(key)
  if (draw) return draw(row)
  const label = wordsOf(field.label)
  const input = inputDrawer(field, { ...place, more: next && onEnter(goOn, idOf(next)) })(row, id)
  if (kind === 'checkbox') return html`<label class="tick ${width}">${input} ${label}</label>`
  return html`<div class="field ${width}"><label for="${id}" class="${headed && 'said'}">${label}</label>${beside && html`<span>${beside(row)}</span>`}${input}</div>`
}

const drawFields = <Row extends object>(
  fields: readonly Field<Row>[],
  row: Row,
  part: string | undefined,
  idOf: (name: string) => string,
  place: Place<[]>,
) =>
  html`
    <div class="form">
      ${shownIn(fields, row).map(field => field.part === part && drawField(field, row, idOf, place))}
    </div>`

/** Draws the fields of a record and holds what is typed until it is saved. */
export function form<Row extends object>(key: string, fields: readonly Field<Row>[]) {
  let before: Row
  let draft: Row
  const idOf = (name: string) => `${key}-${name}`
  const set = action(`${key}Set`, {}, (name: string, given: string | boolean) => fill(fields, draft, name, given))
  const place: Place<[]> = { set, args: [] }
  return {
    /** Takes over what was filled in. Where something else follows from it or speaks against it, others wrap it. */
    set,
    /** Begins with a copy, so that closing without saving changes nothing. Answers it. */
    start(record: Row): Row {
      before = record
      draft = structuredClone(record)
      forgetTyped(idOf(''))
      return draft
    },
    draft: () => draft,
    /** The record as it was when the user got it. */
    before: () => before,
    /** What is to be saved. Refuses what is no number where one belongs. */
    read(): Row {
      demandFilled(shownIn(fields, draft), draft, idOf)
      return draft
    },
    /** What the user changed: anything else may have become another meanwhile. */
    changes(): Partial<Row> {
      return changed(before, this.read())
    },
    /** Whether closing now would lose something. */
    isChanged: () => Object.keys(changed(before, draft)).length > 0,
    draw: (part?: string) => drawFields(fields, draft, part, idOf, place),
    /** One field alone, where the place itself tells what it is. */
    drawInput(name: keyof Row & string) {
      const field = fields.find(({ key }) => key === name)
      return field && inputDrawer(field, { ...place, alone: true })(draft, idOf(name))
    },
  }
}

function changed<Row extends object>(before: Row, row: Row): Partial<Row> {
  const names = Object.keys(row) as (keyof Row)[]
  const others = names.filter(name => JSON.stringify(row[name]) !== JSON.stringify(before[name]))
  return Object.fromEntries(others.map(name => [name, row[name]])) as Partial<Row>
}

/** Fields of something stored: each is saved as soon as it is left. Draws them. */
export function storedForm<Row extends object>(
  key: string,
  fields: readonly Field<Row>[],
  stored: () => Row,
  save: (changes: Partial<Row>) => unknown,
) {
  const idOf = (name: string) => `${key}-${name}`
  const set = action(`${key}Set`, {}, (name: string, given: string | boolean) => {
    const row = { ...stored() }
    fill(fields, row, name, given)
    demandFilled(
      fields.filter(({ key }) => key === name),
      row,
      idOf,
    )
    return save(changed(stored(), row))
  })
  return (part?: string) => drawFields(fields, stored(), part, idOf, { set, args: [], late: true })
}
