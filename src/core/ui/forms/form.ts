import type { Access } from '../../access/access'
import { type Html, html } from '../../values/html'
import { action, onClick, onEnter } from '../actions'
import { enter } from '../focus'
import { wordsOf } from '../state'
import { forgetTyped } from './choose'
import { demandFilled, fill, type Input, inputDrawer, maySee, type Place, tellDoubt, toCheck } from './input'
import { type LinesOptions, lines } from './lines'

export interface Field<Row> extends Input<Row> {
  /** Takes two columns, or the whole row. */
  width?: 'wide' | 'full'
  /** Drawn apart from the others, with those that name the same part. */
  part?: string
  /** The head of its card says its name already. */
  headed?: true
  /** Where fields are saved as they are left: this one already while somebody types. */
  live?: true
  /** Small buttons at the end of the label: `<button class="link">`. */
  beside?: (draft: Row) => Html
  /** The field that Enter leads on to, where that doesn't press the dialog's button. */
  next?: keyof Row & string
  /** Where one input isn't enough. */
  draw?: (draft: Row) => Html
  /** Holds a list that is typed into as a table: the units of an item, or its parts. */
  table?: TableOf<Row>
  /** Stands for several fields, as many as the company has in its settings: one for each salary component. */
  each?: () => readonly Field<Row>[]
}

export const eachOf = <Row>(fields: readonly Field<Row>[]): readonly Field<Row>[] =>
  fields.flatMap(field => field.each?.() ?? field)

/** A table in the form with this key. */
type TableOf<Row> = (key: string, lines: () => object[], draft: () => Row) => { draw(): Html; read(): void }

interface TableField<Line> extends Pick<LinesOptions<Line>, 'blank' | 'fields'> {
  /** What the button below it says that adds a line. */
  add?: string
}

/** What `table` of a field takes. `draft` is the record around the lines. */
export const tableOf =
  <Line extends object, Row>(describe: (draft: () => Row) => TableField<Line>): TableOf<Row> =>
  (key, given, draft) => {
    const { add, ...described } = describe(draft)
    const rows = given as () => Line[]
    const table = lines<Line>({ key, lines: rows, ...described })
    return {
      draw: () => html`
        ${rows().length > 0 && table.draw()}
        ${add && html`<div><button class="btn" ${onClick(table.add)}>${add}</button></div>`}`,
      read: table.read,
    }
  }

const shownIn = <Row>(fields: readonly Field<Row>[], row: Row, all?: Access) =>
  eachOf(fields).filter(({ access = all, when }) => maySee({ access }) && when?.(row) !== false)

/** Enter leads on to the field with this id, or to the first one of a table. */
export const goOn = action('goOn', {}, (id: string) => {
  const field = document.getElementById(id)
  enter(field?.matches('div') ? field.querySelector('input, select') : field)
})

interface FormPlace<Row> extends Place<[]> {
  tables?: (field: Field<Row>) => ReturnType<TableOf<Row>> | undefined
  /** Who may see its fields. */
  access?: Access
}

function drawField<Row extends object>(
  field: Field<Row>,
  row: Row,
  idOf: (name: string) => string,
  { tables, ...place }: FormPlace<Row>,
): Html {
  const { key, kind, width, headed, live, beside, next, draw } = field
  const id = idOf(key)
  if (draw) return draw(row)
  const table = tables?.(field)
  if (table) return html`<div id="${id}" class="stack full"><h3>${wordsOf(field.label)}</h3>${table.draw()}</div>`
  const label = wordsOf(field.label)
  const input = inputDrawer(field, { ...place, late: place.late && !live, more: next && onEnter(goOn, idOf(next)) })(
    row,
    id,
  )
  if (kind === 'checkbox') return html`<label class="tick ${width}">${input} <span>${label}</span></label>`
  if (kind === 'ticks') return html`<div class="stack full"><h3>${label}</h3>${input}</div>`
  const check = toCheck(row).has(key) && html`<span class="warn small">check this</span>`
  return html`<div class="field ${width}"><label for="${id}" class="${headed && 'said'}">${label}</label>${(check || beside) && html`<span>${check}${beside?.(row)}</span>`}${input}</div>`
}

const drawFields = <Row extends object>(
  fields: readonly Field<Row>[],
  row: Row,
  part: string | undefined,
  idOf: (name: string) => string,
  place: FormPlace<Row>,
) =>
  html`
    <div class="form">
      ${shownIn(fields, row, place.access).map(field => field.part === part && drawField(field, row, idOf, place))}
    </div>`

export type Form<Row extends object> = ReturnType<typeof form<Row>>

/** Draws the fields of a record and holds what is typed until it is saved. `access` tells for whom it is. */
export function form<Row extends object>(key: string, fields: readonly Field<Row>[], access: Access = {}) {
  let before: Row
  let draft: Row
  const idOf = (name: string) => `${key}-${name}`
  const set = action(`${key}Set`, access, (name: string, given: string | boolean) =>
    fill(eachOf(fields), draft, name, given),
  )
  const made = new Map<Field<Row>, ReturnType<TableOf<Row>>>()
  function tables(field: Field<Row>) {
    const table =
      made.get(field) ??
      field.table?.(
        idOf(field.key),
        () => draft[field.key] as object[],
        () => draft,
      )
    if (table) made.set(field, table)
    return table
  }
  const place: FormPlace<Row> = { set, args: [], tables, access }
  return {
    /** The id of a field's element. */
    idOf,
    /** Takes over what was filled in. Where something else follows from it or speaks against it, others wrap it. */
    set,
    /** Begins with a copy, so that closing without saving changes nothing. Answers it. */
    start(record: Row): Row {
      const lists = fields.filter(({ key, table }) => table && !Array.isArray(record[key]))
      before = lists.length ? { ...record, ...Object.fromEntries(lists.map(({ key }) => [key, []])) } : record
      draft = structuredClone(before)
      forgetTyped(idOf(''))
      return draft
    },
    draft: () => draft,
    /** The record as it was when the user got it. */
    before: () => before,
    /** What is to be saved. Refuses what is no number where one belongs. */
    read(): Row {
      const shown = shownIn(fields, draft, access)
      demandFilled(shown, draft, idOf)
      for (const field of shown) tables(field)?.read()
      return draft
    },
    /** What the user changed: anything else may have become another meanwhile. A copy, because what is stored is frozen. */
    changes(): Partial<Row> {
      return structuredClone(changed(before, this.read()))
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

/** Whether two values say the same. Whole files are in some of them: those are compared without being written anew. */
function isLike(one: unknown, other: unknown): boolean {
  if (one === other) return true
  if (typeof one === 'string' && typeof other === 'string') return false
  if (typeof one !== 'object' || typeof other !== 'object' || !one || !other)
    return JSON.stringify(one) === JSON.stringify(other)
  const [left, right] = [one, other] as Record<string, unknown>[]
  const keys = new Set([...Object.keys(one), ...Object.keys(other)])
  return Array.isArray(one) === Array.isArray(other) && [...keys].every(key => isLike(left?.[key], right?.[key]))
}

function changed<Row extends object>(before: Row, row: Row): Partial<Row> {
  const names = Object.keys(row) as (keyof Row)[]
  const others = names.filter(name => !isLike(row[name], before[name]))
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
    const all = eachOf(fields)
    fill(all, row, name, given)
    const filled = all.filter(({ key }) => key === name)
    demandFilled(filled, row, idOf)
    const [doubt] = filled.flatMap(({ doubt }) => doubt?.(row) ?? [])
    if (doubt) tellDoubt(doubt)
    return save(changed(stored(), row))
  })
  return (part?: string) => drawFields(fields, stored(), part, idOf, { set, args: [], late: true })
}
