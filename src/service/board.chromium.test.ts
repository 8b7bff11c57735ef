import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { newCompany } from '../core/company'
import { byId, put } from '../core/records/records'
import { openStore, storeWith } from '../core/store'
import { listenToCards } from '../core/ui/board'
import { frame, listen, render } from '../core/ui/page'
import { CO } from '../core/ui/state'
import { today } from '../core/values/dates'
import { html } from '../core/values/html'
import { board } from './board.view'
import { newJob } from './jobs'
import '../core/ui/looks/base.css'

test('among thousands of jobs, one goes to another technician by the mouse and by the keys, which stay with it', async () => {
  await page.viewport(1440, 900)
  listen()
  listenToCards()
  const customers = [{ id: 'amal', name: 'Amal' }]
  const employees = Array.from({ length: 300 }, (_, at) => ({ id: `t${at}`, name: `Tech ${at}`, status: 'active' }))
  openStore(storeWith(newCompany({ customers, employees: employees as never[] })))
  const job = { ...newJob(CO()), customerId: 'amal', date: today() }
  const jobs = Array.from({ length: 5000 }, (_, at) => ({ ...job, id: `j${at}`, number: `SJ-${at}` }))
  put(CO(), 'svcJobs', [...jobs, { ...job, id: 'late', number: 'SJ-late', tech: 't299' }])
  frame.draw = () => [board.draw(html``) as never]
  const start = performance.now()
  render()
  expect(performance.now() - start).toBeLessThan(500)
  expect(document.querySelectorAll('.board .btn').length).toBeLessThan(100)
  // Whoever works that day is there, also at the end of a long list.
  await expect.element(page.getByRole('row', { name: /Tech 299.*SJ-late/ })).toBeInTheDocument()

  const techOf = (id: string) => byId(CO().svcJobs, id)?.tech
  await userEvent.dragAndDrop(page.getByRole('button', { name: /SJ-0 / }), page.getByRole('row', { name: /Tech 1 / }))
  expect(techOf('j0')).toBe('t1')
  document.getElementById('sb-j1')?.focus()
  await userEvent.keyboard('{Shift>}{ArrowDown}{ArrowDown}{ArrowUp}{/Shift}')
  expect([techOf('j1'), document.activeElement?.id]).toEqual(['t0', 'sb-j1'])
  await userEvent.keyboard('{ArrowDown}')
  expect(document.activeElement?.id).toBe('sb-j0')
})
