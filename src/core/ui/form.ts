import { type Access, Refusal, refusal } from '../access/access'
import type { Name } from '../collections'
import { type Html, html } from '../html'
import { readNumber } from '../values'
import { action, CHECKED, onChange, onInput, VALUE } from './actions'
import { choose, forgetTyped, unchosen } from './choose'

export interface Field<Row> {
  key: keyof Row & string
  label: string | (() => string)
  kind?: 'text' | 'number' | 'date' | 'checkbox' | 'password' | 'area'
  /** Offers a choice: value and name. */
  options?: (draft: Row) => readonly (readonly [value: string, name: string])[]
  /** Holds the id of a record of these kinds, to be chosen in a search box. */
  of?: readonly Name[]
  hint?: string
  /** Takes two columns, or the whole row. */
  width?: 'wide' | 'full'
  /** Who may see it. Saved by anybody else, the record keeps its value. */
  access?: Access
  when?: (draft: Row) => boolean
  /** Drawn apart from the others, with those that name the same part. */
  part?: string
  /** Where one input isn't enough. */
  draw?: (draft: Row) => Html
}

/** Draws the fields of a record and holds what is typed until it is saved. */
export function form<Row extends object>(key: string, fields: readonly Field<Row>[]) {
  let before: Row
  let draft: Row
  /** Texts as typed: a number drawn back while somebody types turns "1.505" into "1.55". */
  let typed: Partial<Record<string, unknown>> = {}

  const set = action(`${key}Set`, {}, (name: string, value: string | boolean) => {
    const isNumber = fields.find(field => field.key === name)?.kind === 'number'
    typed[name] = value
    Object.assign(draft, { [name]: isNumber ? readNumber(value) : value })
  })

  const shown = () => fields.filter(({ access, when }) => !refusal(access ?? {}) && when?.(draft) !== false)
  const labelOf = ({ label }: Field<Row>) => (typeof label === 'function' ? label() : label)

  function drawField(field: Field<Row>): Html {
    const { key: name, kind = 'text', options, of, hint, width, draw } = field
    if (draw) return draw(draft)
    const id = `${key}-${name}`
    const value = String(typed[name] ?? draft[name] ?? '')
    const label = labelOf(field)
    if (kind === 'checkbox')
      return html`
        <label class="tick ${width}">
          <input id="${id}" type="checkbox" ${draft[name] === true && 'checked'} ${onChange(set, name, CHECKED)}> ${label}
        </label>`
    if (of)
      return html`
        <div class="field ${width}">
          <label for="${id}">${label}</label>${choose({ id, of, chosen: value, hint }, set, name)}
        </div>`
    const invalid = kind === 'number' && Number.isNaN(draft[name])
    const control = options
      ? html`
        <select id="${id}" ${onChange(set, name, VALUE)}>
          ${options(draft).map(([key, text]) => html`<option value="${key}" ${key === value && 'selected'}>${text}</option>`)}
        </select>`
      : kind === 'area'
        ? html`<textarea id="${id}" rows="3" dir="auto" placeholder="${hint}" ${onInput(set, name, VALUE)}>${value}</textarea>`
        : html`<input id="${id}" ${kind === 'password' ? PASSWORD : html`value="${value}"`} placeholder="${hint}"
            ${kind === 'number' ? NUMBER : html`type="${kind}"`} ${invalid && html`aria-invalid="true"`} ${onInput(set, name, VALUE)}>`
    return html`<label class="${width}">${label} ${control}</label>`
  }

  return {
    /** Begins with a copy, so that closing without saving changes nothing. */
    start(record: Row) {
      before = record
      draft = structuredClone(record)
      typed = {}
      forgetTyped(`${key}-`)
    },
    draft: () => draft,
    /** What is to be saved. Refuses what is no number where one belongs. */
    read(): Row {
      const wrong = shown().find(({ key: name, kind }) => kind === 'number' && Number.isNaN(draft[name]))
      if (wrong) throw new Refusal(`“${typed[wrong.key]}” is no number: ${labelOf(wrong)}`)
      const open = shown().find(({ key: name }) => unchosen(`${key}-${name}`))
      if (open) throw new Refusal(`“${unchosen(`${key}-${open.key}`)}” is not in the list: ${labelOf(open)}`)
      return draft
    },
    /** What the user changed: anything else may have become another meanwhile. */
    changes(): Partial<Row> {
      const names = Object.keys(this.read()) as (keyof Row)[]
      const changed = names.filter(name => JSON.stringify(draft[name]) !== JSON.stringify(before[name]))
      return Object.fromEntries(changed.map(name => [name, draft[name]])) as Partial<Row>
    },
    draw(part?: string) {
      const fields = shown().filter(field => field.part === part)
      return html`<div class="form roomy">${fields.map(drawField)}</div>`
    },
  }
}

const NUMBER = html`class="n" inputmode="decimal" autocomplete="off"`
/** Only the field itself shows what was typed, and no browser fills in what it remembers for another user. */
const PASSWORD = html`data-own autocomplete="new-password"`
