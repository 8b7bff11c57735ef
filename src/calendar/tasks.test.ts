/*
 * Checks how reminders repeat, whom they are shown to and what a correction keeps. Before each
 * test a fresh company is opened and the clock is held at noon on 31 January 2027. The tests put
 * tasks straight into that company and then go through the functions of the tasks module.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { signInAs } from '../core/access/access'
import { newUser } from '../core/access/users'
import { type Company, newCompany } from '../core/company'
import { put } from '../core/records/records'
import { chooseMeta, openStore, storeWith } from '../core/store'
import { dueTasks, newTask, openTasks, storeTask, type Task, tickTask } from './tasks'

let company: Company
beforeEach(() => {
  // Without a zone the time is local, so today is the 31st wherever the tests run.
  vi.useFakeTimers({ now: new Date('2027-01-31T12:00'), toFake: ['Date'] })
  company = newCompany({})
  openStore(storeWith(company))
  // Vitest calls the returned function after each test.
  return () => void vi.useRealTimers()
})

const add = (id: string, more: Partial<Task> = {}) => put(company, 'tasks', { ...newTask(id), id, ...more })
const titles = (tasks: readonly Task[]) => tasks.map(({ title }) => title)

// Each date counts from the one before it: the 31st becomes 28 February, then 28 March.
test.each([
  ['weekly', '2027-01-31', ['2027-02-07', '2027-02-14']],
  ['monthly', '2027-01-31', ['2027-02-28', '2027-03-28']],
  ['yearly', '2028-02-29', ['2029-02-28', '2030-02-28']],
  ['', '2027-01-31', []],
  ['monthly', '', []],
] as const)('a reminder that is ticked off comes again: %s from %s', (repeat, due, next) => {
  // What another module added stays with it.
  add('Rent', { repeat, due, ...{ appt: 'a7' } })
  const came: string[] = []
  // A repeating reminder would go on forever, hence the stop at three.
  for (let task = openTasks(company)[0]; task && came.length < 3; task = openTasks(company)[0]) {
    came.push(task.due)
    tickTask(company, task.id, true)
  }
  expect(came).toEqual([due, ...next])
  expect(company.tasks.every(task => 'appt' in task)).toBe(true)
  // Ticked by mistake, it is open again, and comes no second time.
  const { length } = company.tasks
  // The ticked copy was stored with an empty repeat, so it has no next date.
  tickTask(company, 'Rent', false)
  tickTask(company, 'Rent', true)
  expect(company.tasks).toHaveLength(length)
})

test('each user is told what is for him and for everyone', () => {
  add('late', { due: '2027-01-01' })
  add('some day', { due: '' })
  add('later', { due: '2027-02-08' })
  add('his', { user: 'u2' })
  add('hers', { user: 'u1' })
  expect(titles(openTasks(company))).toEqual(['late', 'his', 'hers', 'later', 'some day'])
  // For u1, "his" belongs to someone else and "later" is one day past the limit.
  chooseMeta({ login: true, users: ['u1', 'u2'].map(id => ({ ...newUser('Sales'), id })) })
  signInAs('u1')
  expect(titles(dueTasks(company, '2027-02-07'))).toEqual(['some day', 'late', 'hers'])
  signInAs('')
})

test('a corrected reminder keeps what its dialog doesn’t show', () => {
  add('a', { done: true, ...{ doc: 'd1' } })
  storeTask(company, { ...newTask(), id: 'a' }, { title: '  Call Amal ' })
  expect(company.tasks).toMatchObject([{ title: 'Call Amal', done: true, doc: 'd1' }])
})
