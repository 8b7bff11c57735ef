/*
 * Checks dialogs, questions and messages by their content and their promises, with the clock under
 * the test's control. Most tests open something, render, press or type through the document, and
 * then read texts, open dialogs or calls. The store and the listeners are set up once for all of
 * them, so what a test leaves behind is cleared after it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Refusal } from '../access/access'
import { newCompany } from '../company'
import { openStore, storeWith } from '../store'
import { html } from '../values/html'
import { action } from './actions'
import { askConfirm, askText, closeAllModals, closeModal, finish, openDialogs, openModal, toast } from './dialogs'
import { leaveFront, listen, render } from './page'
import { texts } from './testing'

openStore(storeWith(newCompany({})))
listen()

const all = (selector: string) => [...document.querySelectorAll<HTMLElement>(selector)]
const typeInto = (selector: string, text: string) => {
  const field = document.querySelector(selector) as HTMLInputElement
  // Setting the value from code fires no event, so the input event is sent by hand. It bubbles to
  // reach listeners further up in the page.
  field.value = text
  field.dispatchEvent(new Event('input', { bubbles: true }))
}

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  // Dialogs close and pending timers run while the clock is still fake. With real timers back
  // first, leftover messages would stand on into the next test.
  closeAllModals()
  vi.runAllTimers()
  vi.useRealTimers()
})

test('the two newest messages stay for their time, or until they are pressed', () => {
  render()
  // Taken before there is any message, to show below that messages are put into this same element
  // and not into one that arrives with them.
  const place = all('.toasts')[0]
  toast('first')
  toast('saved', 'ok')
  toast('<b>no</b>', 'bad')
  vi.advanceTimersByTime(20)
  expect(texts('.toast')).toEqual(['saved', '<b>no</b>'])
  // Otherwise nobody would hear it.
  expect(all('.toast')[0]?.parentElement).toBe(place)
  // At 3020 ms the good message is gone, while the bad one of the same moment still stands.
  vi.advanceTimersByTime(3000)
  expect(texts('.toast')).toEqual(['<b>no</b>'])
  all('.toast')[0]?.click()
  expect(texts('.toast')).toEqual([])
  toast('late', 'bad')
  // A bad message still stands after 4900 ms and is gone by 5100.
  vi.advanceTimersByTime(4900)
  expect(texts('.toast')).toEqual(['late'])
  vi.advanceTimersByTime(200)
  expect(texts('.toast')).toEqual([])
})

test('a dialog hears once that it was closed, whichever way', async () => {
  // Each pair holds what the dialog should be told and a way to close it. Only an explicit
  // closeModal(true) counts as done; every other way tells it false.
  const ways: [boolean, () => unknown][] = [
    [true, () => closeModal(true)],
    [false, () => closeModal()],
    [false, closeAllModals],
    [false, leaveFront],
    [false, () => all('dialog header button')[0]?.click()],
  ]
  for (const [yes, close] of ways) {
    const closed = vi.fn()
    openModal('Title', () => html`text`, { closed })
    render()
    await close()
    // Nothing is open any more, so this second close must not tell the dialog again.
    closeModal()
    expect(closed.mock.calls).toEqual([[yes]])
  }
})

test('a success clears the errors before it, but no warning that came with it', () => {
  toast('Enter a name', 'bad')
  // When the success comes, the first error is 1000 ms old and the warning is of the same moment,
  // which is what tells them apart.
  vi.advanceTimersByTime(1000)
  toast('Below zero in stock', 'bad')
  toast('Saved', 'ok')
  vi.advanceTimersByTime(20)
  expect(texts('.toast')).toEqual(['Below zero in stock', 'Saved'])
})

test('what is done closes its dialog, also when somebody is asked whether to leave it', async () => {
  let saved = () => {}
  const work = new Promise<void>(done => {
    // Keeps the resolver, so that the test decides when the work ends.
    saved = done
  })
  const closed = vi.fn()
  openModal('User', () => html`<input id="name">`, { closed })
  render()
  typeInto('#name', 'Amal')
  // Neither call is awaited yet: the work is still pending, and the typed name makes leaving ask
  // first. Hence two dialogs are open until saved() runs, and then both go without an answer to
  // the question.
  const done = finish(work)
  const left = leaveFront()
  expect(openDialogs()).toHaveLength(2)
  saved()
  await Promise.all([done, left])
  expect([openDialogs().length, closed.mock.calls]).toEqual([0, [[true]]])
})

test('what was typed is lost only after a question; what was sought is no loss', async () => {
  openModal('Item', () => html`<input type="search" id="seek"><input id="name">`)
  render()
  typeInto('#seek', 'x')
  await leaveFront()
  expect(openDialogs()).toHaveLength(0)

  openModal('Item', () => html`<input id="name">`)
  render()
  typeInto('#name', 'Pipe')
  const left = leaveFront()
  expect(texts('dialog h2')).toEqual(['Item', 'Please confirm'])
  // The first button is Cancel: the dialog stays and what was typed still counts, so the next
  // attempt to leave asks again.
  all('dialog:last-of-type footer .btn')[0]?.click()
  await left
  expect(texts('dialog h2')).toEqual(['Item'])
  const gone = leaveFront()
  all('dialog:last-of-type .btn.del')[0]?.click()
  await gone
  expect(texts('dialog h2')).toEqual([])
})

test('questions are answered by their buttons', async () => {
  const sure = askConfirm('Delete <Pipe>?')
  render()
  expect(texts('dialog .in, dialog footer .btn')).toEqual(['Delete <Pipe>?', 'Cancel', 'Delete'])
  all('dialog .btn.del')[0]?.click()
  expect(await sure).toBe(true)

  const name = askText('New role', 'Name')
  render()
  typeInto('#answer', ' Driver ')
  all('dialog .btn.pri')[0]?.click()
  expect(await name).toBe('Driver')
  // Closing without an answer gives undefined, which a caller can tell from an empty text.
  const none = askText('New role', 'Name')
  closeModal()
  expect(await none).toBeUndefined()
})

test('a reason that is refused can be written anew', async () => {
  const act = vi.fn((text: string) => {
    if (!text) throw new Refusal('Write the reason')
  })
  askText('Reject', 'Reason', 'Reject', { act })
  render()
  // The field is still empty, so act throws. The dialog stays open and shows the refusal inside
  // itself, and the second press can succeed.
  all('dialog .btn.pri')[0]?.click()
  render()
  expect(texts('dialog h2, dialog .toast')).toEqual(['Reject', 'Write the reason'])
  typeInto('#answer', 'Too dear')
  all('dialog .btn.pri')[0]?.click()
  expect(act).toHaveBeenLastCalledWith('Too dear')
  expect(openDialogs()).toHaveLength(0)
})

test('a dialog that fails says why and can be closed', () => {
  // The unforeseen error is also logged, which is silenced here.
  vi.spyOn(console, 'error').mockImplementation(() => {})
  openModal('Broken', () => {
    throw new Error('no figures')
  })
  // The content is drawn only now, so the error arises here and not in openModal. It takes the
  // place of the content, while the header keeps its closing button.
  render()
  expect(texts('dialog .in')).toEqual(['Something went wrong: Error: no figures'])
  all('dialog header button')[0]?.click()
  expect(openDialogs()).toHaveLength(0)
})

test('a second click while the first still works does nothing', async () => {
  // Ends the save that was started last. Within this test it hides the imported function of the
  // same name.
  let finish = () => {}
  const save = vi.fn(
    () =>
      new Promise<void>(done => {
        finish = done
      }),
  )
  // Registered under its name, which is how the button below finds it: the attribute holds a JSON
  // list of the name and then any arguments, as onClick would write it.
  action('slowSave', {}, save)
  openModal('Item', () => html`<button data-onclick='["slowSave"]'>Save</button>`)
  render()
  const [button] = all('dialog .in button')
  button?.click()
  button?.click()
  expect(save).toHaveBeenCalledTimes(1)
  finish()
  // The end of a promise is noticed only in a later turn, so waiting here lets the button become
  // free before the third click.
  await vi.advanceTimersByTimeAsync(1)
  button?.click()
  expect(save).toHaveBeenCalledTimes(2)
})
