import { type Access, demand, mayAll, refusal } from '../access/access'
import { esc, Html, html, raw, typed } from '../values/html'
import { type Fn, type Wrappable, wrappable } from '../wrappable'

export type Action<F extends Fn = Fn> = Wrappable<F> & {
  readonly key: string
  readonly access: Access | ((...args: Parameters<F>) => Access)
}

/** What the user needs to run an action with these arguments. */
const accessTo = <F extends Fn>({ access }: Pick<Action<F>, 'access'>, args: Parameters<F>): Access =>
  typeof access === 'function' ? access(...args) : access

/** Every screen operation under its name. */
export const A: Record<string, Action> = {}

/** `access` is worked out from the arguments where it depends on them. */
export function action<F extends Fn>(key: string, access: Action<F>['access'], run: F): Action<F> {
  if (A[key]) throw new Error(`There are two actions "${key}"`)
  const inner = wrappable(run)
  // Outside every wrapper, so that none of them acts for a user who may not.
  const guarded = ((...args: Parameters<F>) => {
    demand(accessTo({ access }, args))
    return inner(...args)
  }) as F
  const made = Object.assign(guarded, { key, access, wrap: inner.wrap })
  A[key] = made as unknown as Action
  return made
}

/** Stand for what the element holds when the event happens. */
export const VALUE = { $: 'value' } as unknown as string
export const CHECKED = { $: 'checked' } as unknown as boolean
export const FILES = { $: 'files' } as unknown as File[]
/** Stands for the id of the record in whose row the event happens. */
export const ROW = { $: 'row' } as unknown as string
/** Stands for the column of a board into which a card goes. */
export const PLACE = { $: 'place' } as unknown as never
/** Stands for the place of the pointer in the window. */
export const POINT = { $: 'point' } as unknown as readonly [x: number, y: number]

/** The arguments travel through the page as text: ids and plain values, never records. */
const nameIn = (event: string, { key }: Pick<Action, 'key'>, args: readonly unknown[]) =>
  `data-on${event}="${esc(JSON.stringify([key, ...args]))}"`

const handler =
  (event: string) =>
  <F extends Fn>(run: Action<F>, ...args: Parameters<F>): Html =>
    raw(nameIn(event, run, args))

/** What a button does. Whoever may not do it doesn't see the button. */
class Press extends Html {
  constructor(
    event: string,
    readonly run: Pick<Action, 'key' | 'access'>,
    readonly args: readonly unknown[],
  ) {
    super([nameIn(event, run, args)])
  }

  override write() {
    return mayClick(this) ? super.write() : `${super.write()} hidden`
  }
}

export const onClick = <F extends Fn>(run: Action<F>, ...args: Parameters<F>): Html =>
  new Press('click', run as unknown as Action, args)

/** Tells the keys that press a button, and what else there is to say of it. They work wherever it is in front. */
export const byKeys = (keys: string, title = '') =>
  html`data-keys="${keys}" title="${title ? `${title} (${keys})` : typed(keys)}"`

/** For a button that chooses files: what it does with them. */
export const onFiles = <F extends Fn>(run: Action<F>, ...args: Parameters<F>): Html =>
  new Press('change', run as unknown as Action, args)

/** Whether the user may do what a button does, in the row of a record if that counts. */
export const mayClick = (on: Html, row: unknown = ROW) =>
  !(on instanceof Press) ||
  // A page has hundreds of buttons.
  mayAll() ||
  !refusal(accessTo(on.run, on.args.map(arg => (arg === ROW ? row : arg)) as never[]))

/** Does what a click does in the row of a record. */
export const doClick = (on: Html, row: string) =>
  on instanceof Press && A[on.run.key]?.(...(on.args.map(arg => (arg === ROW ? row : arg)) as never[]))

/** Lets a click go another way first, which learns what the click would do. */
export const byWay = <Args extends readonly unknown[]>(
  on: Html,
  way: Action<(...args: [...Args, key: string, ...args: unknown[]]) => unknown>,
  ...args: Args
) => (on instanceof Press ? onClick(way, ...args, on.run.key, ...on.args) : on)

export const onDouble = handler('dblclick')
export const onChange = handler('change')
/** Runs at every key, so that the data has it at once. */
export const onInput = handler('input')
export const onEnter = handler('enter')
/** In place of the browser's own menu: for the right mouse button, or the menu key. */
export const onMenu = handler('contextmenu')
/** For a card that goes into another column of its board (board.ts). */
export const onMove = handler('move')
/** Runs when somebody scrolls near the end of the element. */
export const onEnd = handler('end')
/** Opens what somebody chose: at a double click, or at Enter. */
export const onOpen = <F extends Fn>(run: Action<F>, ...args: Parameters<F>): Html =>
  html`${onDouble(run, ...args)} ${onEnter(run, ...args)}`
