/*
 * Draws a row of formatting buttons for a text box and puts the chosen marks into its text. Each
 * button passes the id of the box and its pair of marks to `noteWrap`.
 */
import { action, onClick } from '../../core/ui/actions'
import { icon } from '../../core/ui/icons'
import { type Html, html } from '../../core/values/html'

/** Puts marks around what is selected in a text box, or around a word to be replaced. */
const noteWrap = action('noteWrap', {}, (id: string, open: string, close: string) => {
  const box = document.querySelector<HTMLTextAreaElement>(`textarea#${CSS.escape(id)}`)
  if (!box || box.disabled) return
  const { selectionStart: from, selectionEnd: to, value } = box
  const text = value.slice(from, to) || 'text'
  box.setRangeText(open + text + close, from, to)
  box.focus()
  // Selects the text inside the marks, so typing replaces it. With "now" selected in "Pay now",
  // bold gives "Pay **now**" and selects 6 to 9.
  box.setSelectionRange(from + open.length, from + open.length + text.length)
  // `setRangeText` fires no input event, so without this the listeners would miss the change.
  box.dispatchEvent(new Event('input', { bubbles: true }))
})

/**
 * Without a closing mark, the opening one is used at both ends.
 */
const MARKS: [title: string, face: Html, open: string, close?: string][] = [
  ['Bold', html`<b>B</b>`, '**'],
  ['Italic', html`<i>I</i>`, '*'],
  ['Underline', html`<u>U</u>`, '__'],
  ['Red', html`<b style="--c: #dc2626">A</b>`, '[red]', '[/red]'],
  ['Blue', html`<b style="--c: #1d4ed8">A</b>`, '[blue]', '[/blue]'],
  ['Green', html`<b style="--c: #15803d">A</b>`, '[green]', '[/green]'],
  ['Bigger', icon('a-arrow-up'), '[big]', '[/big]'],
]

/** Buttons that format the text in a box. */
export const drawNoteBar = (id: string): Html => html`
  <span class="seg" role="toolbar" aria-label="Note formatting">
    ${MARKS.map(
      ([title, face, open, close = open]) =>
        html`<button title="${title}" aria-label="${title}" ${onClick(noteWrap, id, open, close)}>${face}</button>`,
    )}
  </span>`
