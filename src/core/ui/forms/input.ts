import { type Access, Refusal, refusal } from '../../access/access'
import { inText, kindOf } from '../../kinds/collections'
import { targetsOf } from '../../kinds/references'
import { tongue } from '../../language/language'
import { curDec } from '../../money/money'
import { type Html, html } from '../../values/html'
import { num, readNumber, toggled } from '../../values/values'
import { type Action, action, CHECKED, onChange, onInput, VALUE } from '../actions'
import { toast } from '../dialogs'
import { fieldWith } from '../far'
import { enter } from '../focus'
import { readIn } from '../list/letters'
import { CO, S, wordsOf } from '../state'
import { type Choice, type Choosable, choose, unchosen } from './choose'
import { dayField, monthField, noDay, timeField } from './day'
import type { Called } from './options'

/** Holds a list of texts, one a line. Empty lines go. */
type TextList = 'list'

/** The browser goes by the first choice. From right to left, a chosen Latin name would lose its beginning. */
const wayOf = (chosen?: Called) =>
  tongue() && chosen ? (/^\P{L}*[a-z]/iu.test(readIn(html`${chosen}`)) ? 'ltr' : 'rtl') : 'auto'

/** Something of a record that a user fills in, in a form or on a line. */
export interface Input<Row> {
  key: keyof Row & string
  label: string | (() => string)
  /** A time is "HH:MM". "ticks" holds a list of those options that are ticked. */
  kind?: 'text' | 'number' | 'money' | 'date' | 'month' | 'time' | 'checkbox' | 'ticks' | 'password' | 'area' | TextList
  /** Offers a choice: value and name. */
  options?: (draft: Row) => readonly (readonly [value: string, name: Called])[]
  /** Holds the id of a record of these kinds, to be chosen in a search box. */
  of?: readonly Choosable[] | ((draft: Row) => readonly Choosable[])
  only?: Choice['only']
  /** It holds a text, which finds such records as well. One that is chosen goes into this field. */
  into?: keyof Row & string
  /** It also hears of a text that isn't in the list: `changed` puts it where it belongs. */
  free?: true
  hint?: string
  /** More about it, for the pointer. */
  about?: (draft: Row) => string | undefined
  /** How people read what is stored, where that differs. */
  shown?: (value: string) => string
  /** Offers texts while somebody types, each with a note; any other text is as good. */
  suggested?: (draft: Row) => readonly (readonly [text: string, note: string])[]
  /** What follows from it for the rest of the record, and for what it was before. A Refusal takes the change back. */
  changed?: (draft: Row, before: unknown) => void
  /** What the user is told while it has to be filled in and isn't, or can't be saved as it is. */
  missing?: (draft: Row) => string | undefined
  /** What seems wrong with it. The user is told when he leaves it, and may save it all the same. */
  doubt?: (draft: Row) => string | undefined
  /** Who may see it. Saved by anybody else, the record keeps its value. */
  access?: Access
  /** Who may fill it in. For others it is shut. */
  open?: Access
  when?: (draft: Row) => boolean
}

export const tellDoubt = action('tellDoubt', {}, (doubt: string) => toast(`${doubt} (you can still save)`, 'bad'))

export const isNumber = ({ kind }: Pick<Input<never>, 'kind'>) => kind === 'number' || kind === 'money'

export const maySee = ({ access }: Pick<Input<never>, 'access'>) => !refusal(access ?? {})

/** Numbers and lists as they were typed: drawn back while somebody types, "1.505" would turn into "1.55". */
const typed = new WeakMap<object, Partial<Record<string, { text: string; value: unknown }>>>()

/** Fields that were filled in for the user and may be wrong, until he changes them. */
const doubtful = new WeakMap<object, Set<string>>()

/** Marks fields of a draft, or of one of its lines, that its user has to check. */
export const askToCheck = (draft: object, ...names: string[]) => doubtful.set(draft, new Set(names))

export const toCheck = (draft: object): ReadonlySet<string> => doubtful.get(draft) ?? new Set()

const linesIn = (text: string) =>
  text
    .split('\n')
    .map(line => line.trim())
    .filter(Boolean)

function readGiven<Row>({ kind }: Input<Row>, before: unknown, given: string | boolean): unknown {
  if (isNumber({ kind })) return readNumber(given)
  if (kind === 'ticks') return toggled(before as readonly unknown[], given)
  return kind === 'list' ? linesIn(String(given)) : given
}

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
  doubtful.get(draft)?.delete(key)
  const value = readGiven(input, before, given)
  if (typeof value === 'number' || input.kind === 'list')
    typed.set(draft, { ...typed.get(draft), [key]: { text: String(given), value } })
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
  // Something else may have changed it since.
  if (own && Object.is(own.value, value)) return own.text
  if (kind === 'list') return (value as string[] | undefined)?.join('\n') ?? ''
  if (kind !== 'money' || value == null || value === '') return String(value ?? '')
  const amount = num(value).toFixed(curDec(CO()))
  return num(amount) === num(value) ? amount : String(value)
}

const DAYS = { date: dayField, month: monthField, time: timeField }
const isDay = <Field extends Pick<Input<never>, 'kind'>>(input: Field): input is Field & { kind: keyof typeof DAYS } =>
  input.kind !== undefined && input.kind in DAYS

/** Why a field can't be saved as it was filled in. */
function faultIn<Row extends object>(input: Input<Row>, draft: Row, sought: string | undefined): string | undefined {
  if (isNumber(input) && Number.isNaN(draft[input.key])) return `“${textIn(input, draft)}” is no number`
  if (sought) return isDay(input) ? `“${sought}” is no ${input.kind}` : `Nothing is chosen for “${sought}”`
}

/** Refuses what was typed but means nothing, or what is missing, and leads the user there. */
export function demandFilled<Row extends object>(
  inputs: readonly Input<Row>[],
  draft: Row,
  idOf: (name: string) => string,
) {
  for (const input of inputs) {
    const id = idOf(input.key)
    const sought = isDay(input) ? noDay(id, draft[input.key]) : unchosen(id)
    const fault = faultIn(input, draft, sought)
    const reason = fault ? `${fault}: ${wordsOf(input.label)}` : input.missing?.(draft)
    if (!reason) continue
    enter(fieldWith(id))
    // What fits is shown again, and Enter takes the first.
    if (sought && input.of) S.choosing = { id, at: 0 }
    throw new Refusal(reason)
  }
}

/** What people read of a choice that is gone: the id of a deleted record tells them nothing. */
function heldText(field: string, value: string): string {
  const [kind] = targetsOf(field)
  return value && kind ? `Deleted ${inText(kindOf(kind).one)}` : value
}

/** The action that hears of an input, and how the input stands there. */
export interface Place<Args extends unknown[]> {
  set: Action<(...args: [...Args, name: string, given: string | boolean]) => unknown>
  args: Args
  /** Hears of texts when they are left, instead of at every key. */
  late?: boolean
  /** Has no label beside it. */
  alone?: boolean
  /** The Tab key passes it by. */
  aside?: boolean
  /** What else it hears of. */
  more?: Html
}

/** More options than these stand side by side. */
const IN_COLUMN = 6

/** `none` is said where there is nothing to tick. */
const drawTicks = (
  id: string,
  offered: readonly (readonly [value: string, name: Called])[],
  ticked: readonly string[],
  on: (value: string) => Html,
  none = '',
) => html`
  <div id="${id}" class="ticks ${offered.length > IN_COLUMN && 'two'}">
    ${offered.map(
      ([value, name], at) => html`
        <label class="tick">
          <input type="checkbox" id="${id}-${at}" ${ticked.includes(value) && 'checked'} ${on(value)}> <span dir="auto">${name}</span>
        </label>`,
    )}
    ${!offered.length && html`<p class="muted">${none}</p>`}
  </div>`

/** Draws what is typed into, ticked or chosen from. All that is the same for each record is made once. */
export function inputDrawer<Row extends object, Args extends unknown[]>(
  input: Input<Row>,
  { set, args, late, alone, aside, more: heard }: Place<Args>,
): (draft: Row, id: string) => Html {
  const { key, kind = 'text', options, of, only, into, free, hint, about, label, shown, suggested, doubt, open } = input
  const name = alone ? wordsOf(label) : undefined
  const shut = open && refusal(open) !== undefined && html`disabled`
  const named = html`${name && html`aria-label="${name}"`} ${aside && html`tabindex="-1"`} ${shut}`
  if (of) {
    const choice = { only, hint, label: name, free, text: into && [...args, key], more: html`${heard} ${shut}` }
    const kindsOf = (draft: Row) => (typeof of === 'function' ? of(draft) : of)
    return (draft, id) =>
      choose({ ...choice, id, of: kindsOf(draft), chosen: textIn(input, draft) }, set, ...args, into ?? key)
  }
  if (kind === 'checkbox') {
    const more = html`type="checkbox" ${named} ${onChange(set, ...args, key, CHECKED)}`
    return (draft, id) => html`<input id="${id}" ${more} ${draft[key] === true && 'checked'}>`
  }
  if (kind === 'ticks') {
    const on = (value: string) => html`${onChange(set, ...args, key, value)} ${shut}`
    return (draft, id) => drawTicks(id, options?.(draft) ?? [], draft[key] as readonly string[], on, hint)
  }
  if (options) {
    const more = html`${named} ${onChange(set, ...args, key, VALUE)}`
    return (draft, id) => {
      const text = textIn(input, draft)
      const offered = options(draft)
      // What is no longer offered still shows: the record holds it.
      const choices = offered.some(([value]) => value === text)
        ? offered
        : [[text, heldText(key, text)] as const, ...offered]
      const chosen = choices.find(([value]) => value === text)?.[1]
      return html`
        <select id="${id}" dir="${wayOf(chosen)}" title="${chosen}" ${more}>
          ${choices.map(([value, words]) => html`<option value="${value}" ${value === text && 'selected'}>${words}</option>`)}
        </select>`
    }
  }
  if (isDay(input)) {
    const draw = DAYS[input.kind](set, [...args, key], html`${named} ${heard}`)
    return (draft, id) => draw(id, textIn(input, draft))
  }
  const on = (late ? onChange : onInput)(set, ...args, key, VALUE)
  const more = html`${hint && html`placeholder="${hint}"`} ${named} ${on} ${heard}`
  if (kind === 'area' || kind === 'list')
    return (draft, id) => html`<textarea id="${id}" rows="3" dir="auto" ${more}>${textIn(input, draft)}</textarea>`
  // Only the field itself shows a password, and no browser fills in what it remembers for another user.
  if (kind === 'password')
    return (_, id) => html`<input id="${id}" type="password" data-own autocomplete="new-password" ${more}>`
  const look = isNumber(input)
    ? html`inputmode="decimal" autocomplete="off" ${more}`
    : html`type="${kind}" dir="auto" ${more}`
  return (draft, id) => {
    const wrong = Number.isNaN(draft[key]) && html`aria-invalid="true"`
    const list = suggested && html`list="${id}-texts" autocomplete="off"`
    const text = textIn(input, draft)
    const odd = doubt?.(draft)
    const unsure = toCheck(draft).has(key) && 'Check this'
    const css = [isNumber(input) && 'n', (odd || unsure) && 'doubt'].filter(Boolean).join(' ')
    const told = odd || unsure || about?.(draft)
    const heard = odd && !late && onChange(tellDoubt, odd)
    const field = html`<input id="${id}" value="${shown?.(text) ?? text}" ${css && html`class="${css}"`} ${look} ${wrong} ${told && html`title="${told}"`} ${heard} ${list}>`
    if (!suggested) return field
    const offered = suggested(draft).map(([text, note]) => html`<option value="${text}">${note}</option>`)
    return html`${field}${offered.length > 0 && html`<datalist id="${id}-texts">${offered}</datalist>`}`
  }
}
