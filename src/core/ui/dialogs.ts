import type { Access } from '../access/access'
import { dated } from '../language/language'
import { type Html, html, typed } from '../values/html'
import { action, onClick, onInput, VALUE } from './actions'
import { attempt, reason } from './attempt'
import { enter } from './focus'
import type { Called } from './forms/options'
import { icon } from './icons'
import { wordsOf } from './state'

export type ToastKind = 'ok' | 'bad' | ''

interface Toast {
  id: number
  text: string
  kind: ToastKind
  since: number
}

let toasts: Toast[] = []
let last = 0

/** Hears when messages come or go and when a dialog opens, to show them. */
export const overChanged: (() => void)[] = []

/** Tells the user something in passing. The two newest messages are shown. */
export function toast(text: string, kind: ToastKind = '') {
  const id = ++last
  const now = Date.now()
  // What worked in the end has no error any more. What is told together belongs together.
  const left = toasts.filter(shown => kind !== 'ok' || shown.kind !== 'bad' || now - shown.since < 500)
  setToasts([...left, { id, text, kind, since: now }].slice(-2))
  setTimeout(closeToast, kind === 'bad' ? 5000 : 3000, id)
}

function setToasts(now: Toast[]) {
  toasts = now
  for (const show of overChanged) show()
}

const closeToast = action('closeToast', { signedOut: true }, (id: number) =>
  setToasts(toasts.filter(shown => shown.id !== id)),
)

const drawToast = ({ id, text, kind }: Toast) => html`
  <p class="toast ${kind}" id="toast${id}" ${kind === 'bad' && html`role="alert"`} ${onClick(closeToast, id)}>${text}</p>`

/** The place is always there: a message that comes together with its place isn't read out. */
const drawToasts = (id: string, isFront: boolean) =>
  html`<div class="over toasts" id="${id}" role="status" popover="manual">${isFront && toasts.map(drawToast)}</div>`

export interface DialogOptions {
  /** Where others add buttons to it. */
  key?: string
  /** Its buttons. Enter presses the last one that is the thing to do. */
  footer?: () => Html
  wide?: boolean
  /** Of its head; the module's if none is given. */
  color?: string
  /** Id of the field where typing begins, if that isn't the first one. */
  start?: string
  /** Leaves the cursor where it was: nothing is typed here. */
  nofocus?: boolean
  /** Waits for an answer before anything else goes on, and is read out at once. */
  asks?: boolean
  /** Also stands before the card of a gate, where nobody has signed in yet. */
  signedOut?: true
  /** Hears of every way to close it; `yes` means its own button. */
  closed?: (yes: boolean) => void
}

interface Dialog extends DialogOptions {
  id: number
  title: string | Html | (() => string | Html)
  body: () => Html
  /** Whether something was typed that closing would lose. */
  touched?: boolean
}

/** The open dialogs, the last one in front. */
const dialogs: Dialog[] = []
export const openDialogs = (): readonly Dialog[] => dialogs

/** Buttons that modules add to dialogs of others. */
export const dialogButtons: { dialog: string; draw: () => Html | false }[] = []

/** Shows a dialog in front of those that are open. It is drawn anew whenever something changes. */
export function openModal(title: Dialog['title'], body: () => Html, options: DialogOptions = {}) {
  // A question about a dialog stands wherever that does.
  dialogs.push({ signedOut: dialogs.at(-1)?.signedOut, ...options, id: ++last, title, body })
  for (const show of overChanged) show()
}

const toFront = (): Access => ({ signedOut: dialogs.at(-1)?.signedOut })

export const closeModal = action('closeModal', toFront, (yes = false) => dialogs.pop()?.closed?.(yes))

/** Does what the dialog in front is for, and closes it, unless the work is refused. */
export async function finish(work: Promise<unknown>) {
  const front = dialogs.at(-1)
  await work
  const at = front ? dialogs.indexOf(front) : -1
  if (at < 0) return
  // A question whether to leave it has its answer.
  const [done, question] = dialogs.splice(at, dialogs[at + 1]?.asks ? 2 : 1)
  question?.closed?.(false)
  done?.closed?.(true)
}

export function closeAllModals() {
  while (dialogs.length) dialogs.pop()?.closed?.(false)
}

/** Escape or a press beside the dialog: nothing typed gets lost that way without a question. */
export const leaveModal = action('leaveModal', toFront, async () => {
  const front = dialogs.at(-1)
  if (front?.touched && !(await askConfirm('Close without saving what you typed?', 'Close'))) return
  if (dialogs.at(-1) === front) closeModal()
})

export function touchDialog(elementId: string) {
  const dialog = dialogs.find(({ id }) => `dialog${id}` === elementId)
  if (dialog && !dialog.nofocus) dialog.touched = true
}

/** What was typed in the dialog in front has left the program: closing it loses nothing. */
export const typedIsOut = action('typedIsOut', {}, () => {
  const front = dialogs.at(-1)
  if (front) front.touched = false
})

export const cancelButton = (label = 'Cancel') => html`<button class="btn out" ${onClick(closeModal)}>${label}</button>`

/** The footer of a dialog that does one thing, or nothing. `other` is a button for what is done less often. */
export const mainButton = (label: string, on: Html, other?: Html | '') => () =>
  html`${cancelButton()}${other}<button class="btn pri" title="Ctrl+S" ${on}>${label}</button>`

const RED = '#c8102e'

/** Answers whether the user agrees. The details tell what it is about: names, dates and amounts. */
export const askConfirm = (question: string, yes = 'Delete', ...details: Called[]) =>
  new Promise<boolean>(answer => {
    const body = () =>
      html`<p>${question}</p>${details.map(detail => String(detail) && html`<p class="muted" dir="auto">${detail}</p>`)}`
    openModal('Please confirm', body, {
      color: RED,
      nofocus: true,
      asks: true,
      footer: () => html`${cancelButton()}<button class="btn del" ${onClick(closeModal, true)}>${yes}</button>`,
      closed: answer,
    })
  })

/** Asks before something is deleted that no recycle bin takes. */
export const askForGood = (question: string, ...details: unknown[]) =>
  askConfirm(
    question,
    'Delete',
    typed(details.flatMap(detail => (detail ? dated(String(detail)) : [])).join(' · ')),
    'This cannot be undone.',
  )

interface Question {
  /** The text that it begins with. */
  given?: string
  /** What it is about: stands above the field. */
  about?: Html
  /** For a text of several lines. */
  long?: boolean
  /** Of its head. */
  color?: string
  /** Gets the text as it was typed. While it refuses that, the dialog stays open. */
  act?: (text: string) => void
}

let answered = ''
let act: Question['act']
const typeAnswer = action('typeAnswer', {}, (text: string) => {
  answered = text
})

const giveAnswer = action('giveAnswer', {}, () => {
  // While the text is refused, it can be typed anew.
  enter(document.getElementById('answer'))
  act?.(answered)
  closeModal(true)
})

/** Asks for a name, a reason or the like. Answers it without blanks around it; nothing when the user changes his mind. */
export const askText = (title: string, label: string, yes = 'OK', question: Question = {}) =>
  new Promise<string | undefined>(answer => {
    const { given = '', about, long, color } = question
    answered = given
    act = question.act
    const more = html`id="answer" dir="auto" ${onInput(typeAnswer, VALUE)}`
    const body = () => html`
      ${about}
      <div class="form">
        <label class="full">${label}
          ${long ? html`<textarea rows="3" ${more}>${answered}</textarea>` : html`<input value="${answered}" ${more}>`}
        </label>
      </div>`
    openModal(title, body, {
      color,
      footer: mainButton(yes, onClick(giveAnswer)),
      closed: given => answer(given ? answered.trim() : undefined),
    })
  })

function drawBody(body: () => Html) {
  try {
    return body()
  } catch (error) {
    return html`<p>${reason(error)}</p>`
  }
}

function drawDialog({ id, key, title, body, footer, wide, color, asks }: Dialog, isFront: boolean) {
  const added = dialogButtons.filter(({ dialog }) => dialog === key).map(({ draw }) => attempt(draw))
  const buttons = [...added, footer && attempt(footer)]
  return html`
    <dialog class="modal${wide && ' wide'}" id="dialog${id}" closedby="none" tabindex="-1" aria-labelledby="dialog${id}-title"
      ${asks && html`role="alertdialog" aria-describedby="dialog${id}-text"`} style="${color && `--c: ${color}`}">
      <header role="none">
        <h2 id="dialog${id}-title">${wordsOf(title)}</h2>
        <button class="btn quiet icon" aria-label="Close" ${onClick(leaveModal)}>${icon('x')}</button>
      </header>
      <div class="in" id="dialog${id}-text">${drawBody(body)}</div>
      ${buttons.some(Boolean) && html`<footer role="none">${buttons}</footer>`}
      ${drawToasts(`dialog${id}-toast`, isFront)}
    </dialog>`
}

/** Messages stand in the dialog in front, if there is one: nothing else can be pressed or is read out then. */
export const drawOver = (shown: readonly Dialog[] = dialogs) =>
  html`${drawToasts('toast', !shown.length)}${shown.map((dialog, at) => drawDialog(dialog, at === shown.length - 1))}`

const elementOf = ({ id }: Dialog) => document.querySelector<HTMLDialogElement>(`#dialog${id}`)

/** Whether the page shows the dialog that is in front by now, or none if there is none. */
export function isFrontShown() {
  const front = dialogs.at(-1)
  return [...document.getElementsByTagName('dialog')].at(-1)?.id === (front && `dialog${front.id}`)
}

/** Opens what was just drawn. */
export function showDialogs() {
  for (const dialog of dialogs) {
    const element = elementOf(dialog)
    if (!element || element.open) continue
    element.showModal()
    const field = dialog.start ? `#${dialog.start}` : FIRST_FIELD
    const start = (!dialog.nofocus && element.querySelector<HTMLElement>(field)) || element
    start.focus()
    // As the Tab key does.
    if (start instanceof HTMLInputElement) start.select()
  }
  // What is opened last is in front.
  for (const place of document.getElementsByClassName('over')) (place as HTMLElement).showPopover?.()
}

/** Before they are drawn away, so that the focus goes back where it was. */
export function closeLeftDialogs() {
  const left = dialogs.map(elementOf)
  // The browser remembers these, and would search the whole page for `dialog[open]` at every key.
  for (const element of [...document.getElementsByTagName('dialog')].reverse())
    if (element.open && !left.includes(element)) {
      element.close()
      takeCaret()
    }
}

/** A field gets the keys back from a dialog, but not the caret: what is typed next would go nowhere. */
function takeCaret() {
  const field = document.activeElement
  if (!(field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement)) return
  field.blur()
  field.focus({ preventScroll: true })
}

const FIRST_FIELD =
  '.in :is(input:not([type="checkbox"], [type="radio"], [type="file"]), select, textarea):not(:disabled)'
