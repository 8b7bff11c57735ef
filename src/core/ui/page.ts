import { currentUser, Refusal } from '../access/access'
import type { User } from '../access/users'
import { changeListeners } from '../store'
import { type Html, html } from '../values/html'
import { A } from './actions'
import { attempt, reason } from './attempt'
import {
  closeLeftDialogs,
  drawOver,
  isFrontShown,
  openDialogs,
  overChanged,
  showDialogs,
  toast,
  touchDialog,
} from './dialogs'
import { enter, keepFocus } from './focus'
import { iconShapes } from './icons'
import { forSheets } from './output/copytext'
import { forgetShown, redraw, touch } from './redraw'

/** Stand before everything else: while one answers a card, there is no screen, no key and no dialog but its own. */
export const gates: (() => Html | undefined)[] = []

export function gateCard(): Html | undefined {
  for (const gate of gates) {
    const card = gate()
    if (card) return card
  }
}

/** What fills the window below dialogs and messages, in parts: a change in one leaves a long list in another alone. */
export const frame = { draw: (card?: Html): Html[] => [card ?? html``] }

/** Run before each draw: what was changed on the page by hand says again what was drawn. */
export const drawingSteps: (() => void)[] = []

/** Run after each draw, for what has to be measured. */
export const drawnSteps: (() => void)[] = []

let asked = 0
/** Whose rights the page was drawn with. */
let drawnFor: User | undefined

/** A field that is drawn away while somebody types there is left, too. That is meant for nobody any more. */
let isDrawing = false

/** Each holds a part of the page. */
const boxes = () => [...document.body.children].filter(child => child.matches('.part')) as HTMLElement[]

function show(parts: readonly Html[]) {
  isDrawing = true
  try {
    closeLeftDialogs()
    keepFocus(() => {
      if (boxes().length !== parts.length)
        redraw(document.body, html`${parts.map(() => html`<div class="part" data-own></div>`)}`)
      for (const [i, box] of boxes().entries()) redraw(box, parts[i] ?? html``)
    })
  } finally {
    isDrawing = false
  }
}

/** Draws the whole page from the data. Runs by itself after every action. */
export function render() {
  cancelAnimationFrame(asked)
  asked = 0
  const card = gateCard()
  const user = currentUser()
  // Which buttons there are follows from his rights.
  if (user !== drawnFor) forgetShown()
  drawnFor = user
  for (const step of drawingSteps) attempt(step)
  show([...frame.draw(card), drawOver(openDialogs().filter(({ signedOut }) => !card || signedOut))])
  showDialogs()
  showWork()
  for (const step of drawnSteps) attempt(step)
}

/** For what happens without an action: draws once before the browser shows the page next, however many ask. */
export function renderSoon() {
  // A message may outlive the page of a test.
  asked ||= globalThis.requestAnimationFrame?.(render) ?? 0
}

/** A slow page doesn't fall behind a fast typist: it is drawn when no more keys wait. */
const renderInTime = () => (navigator.scheduling?.isInputPending() ? renderSoon() : render())

declare global {
  interface Navigator {
    /** Not in every browser. */
    scheduling?: { isInputPending(): boolean }
  }
}

/** The dialog in front, or else the screen. */
export const front = () => [...document.querySelectorAll('dialog')].at(-1) ?? document.querySelector('#main')

/** Where something of a record is filled in. Of several lines, the first one that lacks it. */
function fieldOf(key: string) {
  const fields = front()?.querySelectorAll<HTMLInputElement>(`:is(input, select, textarea)[id$="-${key}"]`) ?? []
  return [...fields].find(({ value }) => Number(value) === 0) ?? fields[0]
}

/** Runs what the user started, by click, key or menu, and tells him when it fails. */
export async function perform(run: () => unknown) {
  try {
    const done = run()
    if (done instanceof Promise) {
      render()
      await done
    }
  } catch (error) {
    toast(reason(error), 'bad')
    if (error instanceof Refusal && error.field) enter(fieldOf(error.field))
  }
  // Work may outlive the page of a test.
  if (globalThis.document) renderInTime()
}

/** What happens to one of these inside a clickable row isn't meant for the row. */
const OWN = 'a, button, input, label, select, summary, textarea, [popover]'

/** What somebody started by click or Enter, until it is done. */
const running = new Set<string>()
export const isWorking = () => running.size > 0

/** The button that started something tells that it isn't done yet. What lies behind a question waits for the answer. */
function showWork() {
  for (const button of document.querySelectorAll('.btn[aria-busy]')) button.removeAttribute('aria-busy')
  if (!running.size) return
  const front = [...document.querySelectorAll('dialog')].at(-1) ?? document
  for (const element of front.querySelectorAll('.btn[data-onclick], .btn > [data-onchange]')) {
    const call = element.getAttribute('data-onclick') ?? element.getAttribute('data-onchange')
    if (running.has(call ?? '')) element.closest('.btn')?.setAttribute('aria-busy', 'true')
  }
}

/** Work that goes on by itself counts, too: until it is done, no other store takes the place of the open one. */
export function untilDone<Result>(call: string, work: Promise<Result>): Promise<Result> {
  running.add(call)
  return work.finally(() => running.delete(call))
}

/** Where something happens: the pointer in the window, or the column of a board. */
interface At {
  point?: readonly [x: number, y: number]
  place?: string
}

/** Runs the action that an element names for an event. Answers whether there is one. */
export function trigger(event: string, target: Element, at: At = {}): boolean {
  const element = target.closest<HTMLInputElement>(`[data-on${event}], ${OWN}`)
  const call = element?.getAttribute(`data-on${event}`)
  if (!element || !call) return false
  const { value, checked } = element
  const row = target.closest<HTMLElement>('[data-rid]')?.dataset.rid
  const started = row ? `${row} ${call}` : call
  // A second click or Enter while the first still works or asks would save twice.
  if (running.has(started)) return true
  const [key, ...args] = JSON.parse(call)
  const held = { value, checked, row, place: undefined, point: undefined, ...at, files: [...(element.files ?? [])] }
  const filled = args.map((arg: { $?: keyof typeof held } | null) => (arg?.$ ? held[arg.$] : (arg ?? undefined)))
  // The same file can be chosen again.
  if (element.type === 'file') element.value = ''
  perform(() => {
    const done = A[key]?.(...(filled as never[]))
    const isButton = event === 'click' || event === 'enter' || element.type === 'file'
    return done instanceof Promise && isButton ? untilDone(started, done) : done
  })
  return true
}

/** What the mouse pressed last. */
let pressed: Element | null = null

/**
 * Whether a double click meets two things, because the first half changed the page: nobody meant the second one. Nor is
 * the same meant once more, where the first half opened or closed a dialog and a slow page still shows what was before.
 */
function isStray({ detail }: UIEvent, target: Element): boolean {
  const before = pressed
  pressed = target.closest(`[data-onclick], ${OWN}`)
  return detail === 2 && (pressed !== before || !isFrontShown())
}

/** Listens once for the whole page: drawn elements name their actions and have no listeners of their own. */
export function listen() {
  document.documentElement.insertAdjacentHTML('beforeend', `<svg hidden>${iconShapes().text}</svg>`)
  overChanged.push(renderSoon)
  changeListeners.push(renderSoon)
  // A larger window has room for more.
  addEventListener('resize', renderSoon)
  for (const event of ['click', 'dblclick', 'change', 'input'] as const)
    document.addEventListener(event, happened => {
      const { target } = happened
      if (isDrawing || !(target instanceof Element)) return
      if (happened instanceof MouseEvent && isStray(happened, target)) return
      if (event === 'input' || event === 'change') touch(target)
      // What was sought is no loss.
      if (event === 'input' && !target.matches('[type=search]')) touchDialog(target.closest('dialog')?.id ?? '')
      // A menu closes when something is chosen from it.
      if (event === 'click' && target.closest('button')) target.closest<HTMLElement>('.menu')?.hidePopover()
      // What was refused while it was typed goes back when its field is left.
      if (!trigger(event, target) && event === 'change') renderSoon()
    })
  // Keys that choose or open something mean what is drawn.
  addEventListener('keydown', ({ key }) => asked && key.length > 1 && render(), true)
  document.addEventListener('contextmenu', event => {
    const { target, clientX, clientY, buttons } = event
    if (!(target instanceof Element)) return
    if (!target.closest(`[data-oncontextmenu], ${OWN}`)?.matches('[data-oncontextmenu]')) return
    event.preventDefault()
    // Whatever is placed there grows with the text size that the user chose.
    const zoom = document.body.currentCSSZoom ?? 1
    const open = () => trigger('contextmenu', target, { point: [clientX / zoom, clientY / zoom] })
    // Some browsers close a menu as soon as the button that opened it is up.
    if (buttons) addEventListener('mouseup', open, { once: true })
    else open()
  })
  document.addEventListener(
    'scroll',
    ({ target }) => {
      if (!(target instanceof Element) || !target.matches('[data-onend]')) return
      if (target.scrollHeight - target.scrollTop < 2 * target.clientHeight) trigger('end', target)
    },
    // Scrolling is only heard on the way down.
    true,
  )
  document.addEventListener('copy', event => {
    const text = String(getSelection())
    if (event.defaultPrevented || forSheets(text) === text) return
    event.preventDefault()
    event.clipboardData?.setData('text/plain', forSheets(text))
  })
  // A number or date that is clicked on is replaced by what is typed, also where a dialog began with it. Once something
  // was typed or clicked there, a click sets the caret.
  let begun: EventTarget | null = null
  for (const event of ['focusin', 'change'])
    document.addEventListener(event, () => {
      begun = null
    })
  document.addEventListener('input', ({ target }) => {
    begun = target
  })
  document.addEventListener('click', ({ target }) => {
    if (!(target instanceof HTMLInputElement) || target === begun || !target.matches('.n, .day')) return
    begun = target
    // At once: a scanner or a fast typist doesn't wait.
    if (target.selectionStart === target.selectionEnd) target.select()
  })
  // Into a text that is selected, the browser would set its caret only after the click.
  document.addEventListener('mousedown', ({ target, shiftKey }) => {
    if (target instanceof HTMLInputElement && target.matches('.n, .day, [role="combobox"]') && !shiftKey)
      target.setSelectionRange(0, 0)
  })
  document.addEventListener('mousedown', event => {
    // What lies around a dialog belongs to it.
    if (!(event.target instanceof HTMLDialogElement)) return
    // The press isn't meant for what lies behind it either.
    event.preventDefault()
    // The second half of a double click on the button that opened it isn't meant for it either.
    if (event.detail < 2) leaveFront()
  })
}

/** Closes the dialog in front, unless something typed in it would get lost. */
export const leaveFront = () => perform(() => A.leaveModal?.())
