/*
 * Holds redraw to two promises: what the user has under way outlasts it, and the page still ends
 * up as the markup says. One field and one list are followed by hand, the same markup is shown in
 * three languages, and 700 random draws are compared with a plain parse. Redraw remembers what it
 * showed in each root, so the rounds of a test build on each other.
 */
import { expect, test } from 'vitest'
import { learn, wordLists } from '../language/language'
import { chance } from '../sample/chance'
import { html } from '../values/html'
import { applyUI } from './prefs'
import { redraw, touch } from './redraw'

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
    // With '' the field's default is as before, so the focused field is left alone. With 'steel'
    // only its attribute is set: the text agrees already, and nothing is written to `value` that
    // could move the caret.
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

test('another language changes what is on the page already, and English comes back', async () => {
  const root = document.createElement('div')
  for (const [lang, said] of [
    ['ar', 'الإجمالي'],
    ['ur', 'کل'],
    ['en', 'Total'],
  ] as const) {
    if (lang !== 'en') wordLists.set(lang, { language: lang, read: async () => ({ Total: said }) })
    await learn(lang)
    localStorage.setItem('ql-ui', JSON.stringify({ lang }))
    applyUI()
    // The markup is the same in each round, and redraw skips what it has shown already, unless its
    // memory of `root` was dropped in between.
    redraw(root, html`<p>Total</p>`)
    expect([document.documentElement.dir, root.textContent]).toEqual([lang === 'en' ? 'ltr' : 'rtl', said])
  }
})

test('whatever comes, goes, moves or is typed, the page shows what was drawn', () => {
  const root = document.body.appendChild(document.createElement('div'))
  const draw = chance()
  const field = (id: string) =>
    draw(0, 9)
      ? html`<input id="${id}" value="${draw(0, 1)}">`
      : html`<select id="${id}"><option>a</option><option ${draw(0, 1) > 0 && 'selected'}>b</option></select>`
  const row = (id: string) => html`
    <tr id="${`r${id}`}"><td>${field(`f${id}`)}</td><td>${!draw(0, 20) && html`<table><tr id="${`in${id}`}"><td></td></tr></table>`}</td></tr>`
  const said = (within: Element) =>
    [...within.querySelectorAll<HTMLInputElement>('input, select')].map(({ value }) => value)
  for (let i = 0; i < 700; i++) {
    const ids = Array.from({ length: 9 }, (_, id) => ({ id: String(id), at: draw(0, 3) ? id : draw(0, 99) }))
    const rows = ids
      .sort((a, b) => a.at - b.at)
      .slice(draw(0, 3) && draw(0, 9))
      .map(({ id }) => row(id))
    // A row may so change tables while its markup stays: redraw can't leave it out where it never
    // stood.
    const cut = draw(0, 2)
    const drawn = html`
      <p title="${draw(0, 1)}">${field('top')}</p>
      <table><tbody>${rows.slice(cut)}</tbody></table><table><tbody>${rows.slice(0, cut)}</tbody></table>`
    redraw(root, drawn)
    const wanted = document.createElement('div')
    wanted.innerHTML = drawn.text
    expect(root.innerHTML).toBe(wanted.innerHTML)
    expect(said(root)).toEqual(said(wanted))
    for (const typed of root.querySelectorAll<HTMLInputElement>('input, select')) {
      if (draw(0, 4)) continue
      // No draw gives 'refused', so the next round must remove it. Without `touch`, redraw would
      // pass over a field whose markup stays the same.
      typed.value = typed.matches('select') ? 'b' : 'refused'
      touch(typed)
    }
  }
  root.remove()
})
