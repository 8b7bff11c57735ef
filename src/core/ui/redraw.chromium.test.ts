import { expect, test } from 'vitest'
import { html } from '../html'
import { redraw } from './redraw'

test('what is being typed, its caret and a scrolled list survive a redraw', () => {
  const page = (rows: number, sought: string) => html`
    <input id="seek" value="${sought}" placeholder="Search ${rows} rows">
    <div id="list" style="height: 50px; overflow: auto">${Array.from({ length: rows }, (_, i) => html`<p id="r${i}">${i}</p>`)}</div>`
  redraw(document.body, page(50, ''))
  const field = document.querySelector('input') as HTMLInputElement
  const list = document.querySelector('div') as HTMLElement
  field.focus()
  field.value = 'steel'
  field.setSelectionRange(2, 3)
  list.scrollTop = 120
  // One redraw from before the text was known, and one that has it.
  for (const known of ['', 'steel']) {
    redraw(document.body, page(40, known))
    expect([document.activeElement, field.value, field.selectionStart, field.selectionEnd]).toEqual([
      field,
      'steel',
      2,
      3,
    ])
    expect([list.isConnected, list.scrollTop]).toEqual([true, 120])
  }
})
