import { Refusal } from '../access/access'
import { type Html, html } from '../html'
import { A } from './actions'
import {
  closeLeftDialogs,
  drawDialogs,
  drawToasts,
  openDialogs,
  showDialogs,
  toast,
  toastsChanged,
  touchDialog,
} from './dialogs'
import { iconShapes } from './icons'
import { redraw } from './redraw'

/** Stand before everything else: while one answers a card, there is no screen, no dialog and no key. */
export const gates: (() => Html | undefined)[] = []

export function gateCard(): Html | undefined {
  for (const gate of gates) {
    const card = gate()
    if (card) return card
  }
}

/** What fills the window below dialogs and messages. The shell draws it. */
export const frame = { draw: (card?: Html): Html => card ?? html`` }

/** Run after each draw, for what has to be measured. */
export const drawnSteps: (() => void)[] = []

/** Runs by itself after every action; only what happens without one has to call it. */
export function render() {
  closeLeftDialogs()
  const card = gateCard()
  redraw(document.body, html`${frame.draw(card)}${!card && drawDialogs()}${drawToasts()}`)
  showDialogs()
  for (const step of drawnSteps) step()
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
    if (!(error instanceof Refusal)) console.error(error)
    toast(error instanceof Refusal ? error.message : `Something went wrong: ${error}`, 'bad')
  }
  render()
}

/** A click on one of these inside a clickable row isn't meant for the row. */
const FIELDS = 'a, label, input, select, textarea'

const running = new Set<string>()

/** Runs the action that an element names for an event. Answers whether there is one. */
export function trigger(event: string, target: Element): boolean {
  const element = target.closest<HTMLInputElement>(`[data-on${event}], ${FIELDS}`)
  const call = element?.getAttribute(`data-on${event}`)
  if (!element || !call) return false
  // A second click while the first still works or asks would save twice.
  if (event === 'click' && running.has(call)) return true
  const [key, ...args] = JSON.parse(call)
  const { value, checked } = element
  const held = { value, checked, files: [...(element.files ?? [])] }
  const filled = args.map((arg: { $?: keyof typeof held } | null) => (arg?.$ ? held[arg.$] : (arg ?? undefined)))
  // The same file can be chosen again.
  if (element.type === 'file') element.value = ''
  running.add(call)
  perform(() => A[key]?.(...(filled as never[]))).finally(() => running.delete(call))
  return true
}

/** Listens once for the whole page: drawn elements name their actions and have no listeners of their own. */
export function listen() {
  document.documentElement.insertAdjacentHTML('beforeend', `<svg hidden>${iconShapes().text}</svg>`)
  toastsChanged.push(render)
  for (const event of ['click', 'dblclick', 'change', 'input'])
    document.addEventListener(event, ({ target }) => {
      if (!(target instanceof Element)) return
      if (event === 'input') touchDialog(target.closest('dialog')?.id ?? '')
      // A menu closes when something was chosen from it.
      const menu = event === 'click' && target.closest('button') && target.closest<HTMLElement>('.menu')
      trigger(event, target)
      if (menu) menu.hidePopover()
    })
  document.addEventListener('pointerdown', ({ target }) => {
    // What lies around a dialog belongs to it.
    if (target instanceof HTMLDialogElement) leaveFront()
  })
}

/** Closes the dialog in front, unless something typed in it would get lost. */
export function leaveFront(): boolean {
  if (!openDialogs().length) return false
  perform(() => A.leaveModal?.())
  return true
}
