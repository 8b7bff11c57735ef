import { type Access, Refusal, refusal } from '../access/access'
import { type Html, html } from '../html'
import type { Name } from '../kinds/collections'
import { curDec } from '../money/money'
import { num, readNumber } from '../values'
import { type Action, CHECKED, onChange, onInput, VALUE } from './actions'
import { choose, unchosen } from './choose'
import { CO, wordsOf } from './state'

/** Something of a record that a user fills in, in a form or on a line. */
export interface Input<Row> {
  key: keyof Row & string
  label: string | (() => string)
  kind?: 'text' | 'number' | 'money' | 'date' | 'checkbox' | 'password' | 'area'
  /** Offers a choice: value and name. */
  options?: (draft: Row) => readonly (readonly [value: string, name: string])[]
  /** Holds the id of a record of these kinds, to be chosen in a search box. */
  of?: readonly Name[] | ((draft: Row) => readonly Name[])
  /** It also hears of a text that isn't in the list: `changed` puts it where it belongs. */
  free?: true
  hint?: string
  /** What follows from it for the rest of the record, and for what it was before. A Refusal takes the change back. */
  changed?: (draft: Row, before: unknown) => void
  /** Who may see it. Saved by anybody else, the record keeps its value. */
  access?: Access
  when?: (draft: Row) => boolean
}

export const isNumber = ({ kind }: Pick<Input<never>, 'kind'>) => kind === 'number' || kind === 'money'

export const maySee = ({ access }: Pick<Input<never>, 'access'>) => !refusal(access ?? {})

/** Numbers as they were typed: drawn back while somebody types, "1.505" would turn into "1.55". */
const typed = new WeakMap<object, Partial<Record<string, { text: string; value: number }>>>()

/** Takes over what was typed, ticked or chosen. */
export function fill<Row extends object>(
  inputs: readonly Input<Row>[],
  draft: Row,
  name: string,
  given: string | boolean,
) {
  const input = inputs.find(({ key }) => key === name)
  if (!input) return
  const { key, changed } = input
  const before = draft[key]
  const value = isNumber(input) ? readNumber(given) : given
  if (typeof value === 'number') typed.set(draft, { ...typed.get(draft), [key]: { text: String(given), value } })
  Object.assign(draft, { [key]: value })
  try {
    changed?.(draft, before)
  } catch (error) {
    draft[key] = before
    throw error
  }
}

function textIn<Row extends object>({ key, kind }: Input<Row>, draft: Row): string {
  const value = draft[key]
  const own = typed.get(draft)?.[key]
  // Something else may have changed the number since.
  if (own && Object.is(own.value, value)) return own.text
  if (kind !== 'money' || value == null || value === '') return String(value ?? '')
  const amount = num(value).toFixed(curDec(CO()))
  return num(amount) === num(value) ? amount : String(value)
}

/** Refuses what was typed but means nothing, and leads the user there. */
export function demandFilled<Row extends object>(
  inputs: readonly Input<Row>[],
  draft: Row,
  idOf: (name: string) => string,
) {
  for (const input of inputs) {
    const id = idOf(input.key)
    const sought = unchosen(id)
    const isWrong = isNumber(input) && Number.isNaN(draft[input.key])
    if (!sought && !isWrong) continue
    const field = document.getElementById(id)
    field?.closest('details')?.toggleAttribute('open', true)
    field?.focus()
    const fault = sought ? `“${sought}” is not in the list` : `“${textIn(input, draft)}” is no number`
    throw new Refusal(`${fault}: ${wordsOf(input.label)}`)
  }
}

/** Where an input stands, and the action that hears of it. */
export interface Place<Args extends unknown[]> {
  id: string
  set: Action<(...args: [...Args, name: string, given: string | boolean]) => unknown>
  args: Args
  /** Hears of texts when they are left, instead of at every key. */
  late?: boolean
  /** Has no label beside it. */
  alone?: boolean
}

/** What is typed into, ticked or chosen from. */
export function drawInput<Row extends object, Args extends unknown[]>(
  input: Input<Row>,
  draft: Row,
  { id, set, args, late, alone }: Place<Args>,
): Html {
  const { key, kind = 'text', options, of, free, hint, label } = input
  const name = alone ? wordsOf(label) : undefined
  const named = name && html`aria-label="${name}"`
  const text = textIn(input, draft)
  if (of)
    return choose(
      { id, of: typeof of === 'function' ? of(draft) : of, chosen: text, hint, label: name, free },
      set,
      ...args,
      key,
    )
  if (kind === 'checkbox')
    return html`<input id="${id}" type="checkbox" ${named} ${draft[key] === true && 'checked'} ${onChange(set, ...args, key, CHECKED)}>`
  if (options) {
    const offered = options(draft)
    // What is no longer offered still shows: the record holds it.
    const choices = offered.some(([value]) => value === text) ? offered : [[text, text] as const, ...offered]
    return html`
      <select id="${id}" ${named} ${onChange(set, ...args, key, VALUE)}>
        ${choices.map(([value, words]) => html`<option value="${value}" ${value === text && 'selected'}>${words}</option>`)}
      </select>`
  }
  const on = (late ? onChange : onInput)(set, ...args, key, VALUE)
  const more = html`${hint && html`placeholder="${hint}"`} ${named} ${on}`
  if (kind === 'area') return html`<textarea id="${id}" rows="3" dir="auto" ${more}>${text}</textarea>`
  // Only the field itself shows a password, and no browser fills in what it remembers for another user.
  if (kind === 'password') return html`<input id="${id}" type="password" data-own autocomplete="new-password" ${more}>`
  const look = isNumber(input)
    ? html`class="n" inputmode="decimal" autocomplete="off" ${Number.isNaN(draft[key]) && html`aria-invalid="true"`}`
    : html`type="${kind}" dir="auto"`
  return html`<input id="${id}" value="${text}" ${look} ${more}>`
}
