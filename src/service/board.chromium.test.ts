/*
 * Drives the dispatch board in a real browser, because dragging and keyboard focus are what it
 * checks. The store must be open before the helpers run, since they write to the current company,
 * and the listeners must be on before the first event. The first half moves two jobs between two
 * technicians; the second fills the next day with 5001 jobs and looks at how much is drawn.
 */
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { newCompany } from '../core/company'
import { byId, put } from '../core/records/records'
import { openStore, storeWith } from '../core/store'
import { listenToCards } from '../core/ui/board'
import { frame, listen, render } from '../core/ui/page'
import { CO, S } from '../core/ui/state'
import { addDays, today } from '../core/values/dates'
import { html } from '../core/values/html'
import { board } from './board.view'
import { newJob, type ServiceJob } from './jobs'
import '../core/ui/looks/base.css'

test('a job goes to another technician by the mouse and by the keys, which stay with it, also among thousands', async () => {
  await page.viewport(1440, 900)
  listen()
  listenToCards()
  openStore(storeWith(newCompany({ customers: [{ id: 'amal', name: 'Amal' }] })))
  const hire = (...ids: string[]) =>
    put(CO(), 'employees', ids.map(id => ({ id, name: id, status: 'active' })) as never[])
  // `more` is spread last and so overrides the defaults of a new job. The id doubles as the
  // number, which is the text that finds a card below.
  const plan = (ids: string[], more: Partial<ServiceJob>) =>
    put(
      CO(),
      'svcJobs',
      ids.map(id => ({ ...newJob(CO()), id, number: id, customerId: 'amal', ...more })),
    )
  const techOf = (id: string) => byId(CO().svcJobs, id)?.tech
  hire('Ali', 'Ben')
  plan(['one', 'two'], { date: today() })
  frame.draw = () => [board.draw(html``) as never]
  render()
  await userEvent.dragAndDrop(page.getByRole('button', { name: 'one' }), page.getByRole('row', { name: 'Ben' }))
  expect(techOf('one')).toBe('Ben')
  document.getElementById('sb-two')?.focus()
  // From the unassigned row the job goes to Ali, to Ben and back to Ali. Keys reach the focused
  // card, so the second and third press work only if focus survives the redraw.
  await userEvent.keyboard('{Shift>}{ArrowDown}{ArrowDown}{ArrowUp}{/Shift}')
  expect([techOf('two'), document.activeElement?.id]).toEqual(['Ali', 'sb-two'])
  // Without Shift the arrow moves the focus, here down to Ben's card.
  await userEvent.keyboard('{ArrowDown}')
  expect(document.activeElement?.id).toBe('sb-one')

  const next = addDays(today(), 1)
  const many = Array.from({ length: 5000 }, (_, at) => `many${at}`)
  hire(...many.slice(0, 300))
  plan(many, { date: next })
  // The 300th of those hired is far beyond the 50 rows shown at first.
  plan(['last'], { date: next, tech: 'many299' })
  S.sbD = next
  render()
  // Expected are 51 cards: 50 of the 5000 that nobody took, and the one of many299.
  expect(document.querySelectorAll('.board .btn').length).toBeLessThan(100)
  // Whoever works that day is there, also at the end of a long list.
  expect(document.getElementById('sb-rowmany299')?.textContent).toContain('last')
})
