/*
 * Drives a real Chromium page through render and listen, to check what typing, clicking and
 * leaving a field do while the page is drawn anew. The page is set up once, since listen adds its
 * listeners to the whole document. Tests share the form and the frame, so those that use the form
 * start it again with their own values, and the one that swaps the drawing puts it back.
 */
import { beforeAll, expect, test } from 'vitest'
import { cdp, userEvent } from 'vitest/browser'
import { Refusal } from '../access/access'
import { newCompany } from '../company'
import { openStore, storeWith } from '../store'
import { html } from '../values/html'
import { action, CHECKED, onChange, VALUE } from './actions'
import { enter } from './focus'
import { form } from './forms/form'
import { frame, listen, render } from './page'

const note = form<{ name: string; text: string; day: string; who?: string; sum?: number }>('note', [
  { key: 'name', label: 'Name' },
  { key: 'text', label: 'Text', kind: 'area' },
  { key: 'day', label: 'Day', kind: 'date' },
  { key: 'who', label: 'Who', of: ['customers'] },
  { key: 'sum', label: 'Sum', kind: 'money' },
])
/**
 * Each change ends in a refusal, so the controls that use it have to fall back to what was drawn.
 */
const refuse = action('refuse', {}, (_: string | boolean) => {
  throw new Refusal('Not now')
})

const field = (id: string) => document.querySelector(`#${id}`) as HTMLInputElement

beforeAll(() => {
  openStore(storeWith(newCompany({})))
  frame.draw = () => [
    html`
    ${note.draw()} <p>${JSON.stringify(note.draft())}</p>
    <select id="choice" ${onChange(refuse, VALUE)}><option>a</option><option selected>b</option></select>
    <input id="tick" type="checkbox" ${onChange(refuse, CHECKED)}>
    <input id="one" type="radio" name="way" checked ${onChange(refuse, VALUE)}>
    <input id="other" type="radio" name="way" ${onChange(refuse, VALUE)}>
    <input id="late" value="before" ${onChange(refuse, VALUE)}>`,
  ]
  listen()
})

test.each(['name', 'text'] as const)('no letter gets lost while the page is drawn again and again: %s', async key => {
  note.start({ name: '', text: '', day: '' })
  render()
  const box = field(`note-${key}`)
  box.focus()
  // Draws keep coming between the keys and in the middle of a composition.
  const drawing = setInterval(render, 1)
  // Four steps to the left put the caret before “pipe”, so the rest lands in the middle: “Steel 34
  // mm pipe”.
  await userEvent.keyboard('Steel pipe{ArrowLeft}{ArrowLeft}{ArrowLeft}{ArrowLeft}34 mm ')
  // A word that an input method puts together from several keys.
  for (const text of ['م', 'مر', 'مرح']) {
    await cdp().send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length })
    expect(note.draft()[key]).toBe(`Steel 34 mm ${text}pipe`)
  }
  // Ends the composition with the whole word. The caret belongs right behind it: 12 characters up
  // to the space after “mm” and 5 letters make 17.
  await cdp().send('Input.insertText', { text: 'مرحبا' })
  clearInterval(drawing)
  expect([note.draft()[key], box.value, box.selectionStart]).toEqual([
    'Steel 34 mm مرحباpipe',
    'Steel 34 mm مرحباpipe',
    17,
  ])
})
test('a date is typed over, and what is none isn’t taken for an empty one', async () => {
  note.start({ name: '', text: '', day: '2026-12-31' })
  render()
  const day = field('note-day')
  await userEvent.click(day)
  await userEvent.keyboard('15/2/27{Tab}')
  expect([note.draft().day, day.value, field('note-day-calendar').value]).toEqual([
    '2027-02-15',
    '15 Feb 2027',
    '2027-02-15',
  ])
  await userEvent.click(day)
  // February has no 31st, so the text stays as typed, and reading the form throws instead of
  // giving an empty day.
  await userEvent.keyboard('31/2{Tab}')
  expect(() => note.read()).toThrow('“31/2” is no date: Day')
  expect([document.activeElement, day.value]).toEqual([day, '31/2'])
  // Something else may set the day meanwhile.
  note.draft().day = '2027-03-01'
  render()
  // Leaving the field must not bring “31/2” back: the day that was set meanwhile wins.
  await userEvent.tab()
  expect([note.read().day, day.value]).toEqual(['2027-03-01', '01 Mar 2027'])
  await userEvent.fill(field('note-day-calendar'), '2027-02-28')
  expect([note.read().day, day.value]).toEqual(['2027-02-28', '28 Feb 2027'])
})

test('what was refused goes back', async () => {
  render()
  await userEvent.selectOptions(field('choice'), 'a')
  await userEvent.click(field('tick'))
  await userEvent.click(field('other'))
  // Refusing the second radio button has to check the first one again, not just clear the second.
  expect(field('one').checked).toBe(true)
  // Filling causes input but no change yet, so the refused text stays until Tab leaves the field.
  await userEvent.fill(field('late'), 'after')
  expect(field('late').value).toBe('after')
  await userEvent.tab()
  expect([field('choice').value, field('tick').checked, field('late').value]).toEqual(['b', false, 'before'])
})

test('a name that is clicked on is replaced by what is typed, also where it was selected already', async () => {
  const names = ['Amal', 'Badr'].map(name => ({ id: name, name }))
  openStore(storeWith(newCompany({ customers: names })))
  note.start({ name: '', text: '', day: '', who: 'Amal' })
  render()
  field('note-who').select()
  // Added after the listeners of listen, so it types “B” once the click has been handled. If the
  // name were selected any later, “adr” would overwrite the “B”.
  document.addEventListener('click', () => document.execCommand('insertText', false, 'B'), { once: true })
  await userEvent.click(field('note-who'))
  await userEvent.keyboard('adr')
  expect(field('note-who').value).toBe('Badr')
})

test('a number that is clicked on is replaced by what is typed, also where a dialog began with it', async () => {
  note.start({ name: '', text: '', day: '', sum: 1768.14 })
  render()
  const sum = field('note-sum')
  enter(sum)
  // A scanner, or who types fast, doesn't wait for the page.
  document.addEventListener('click', () => document.execCommand('insertText', false, '1'), { once: true })
  await userEvent.click(sum)
  await userEvent.keyboard('000')
  expect(note.draft().sum).toBe(1000)
  // Now the caret stays where it is set.
  await userEvent.click(sum, { position: { x: sum.clientWidth - 3, y: 5 } })
  await userEvent.keyboard('5')
  expect(note.draft().sum).toBe(10005)
})

test('what is typed into a field goes with it', async () => {
  note.start({ name: '', text: '', day: '' })
  render()
  await userEvent.type(field('note-day'), '5/1')
  const { draw } = frame
  // The field is drawn away with “5/1” still in it. Change events during a draw are ignored, so no
  // day comes of it.
  frame.draw = () => [html`<p id="other">${note.draft().day}</p>`]
  render()
  expect([field('other').textContent, note.draft().day]).toEqual(['', ''])
  frame.draw = draw
  render()
})
