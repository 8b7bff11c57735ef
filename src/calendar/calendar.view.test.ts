/*
 * Draws the calendar in a page with a fixed date and checks what a user sees and can do there.
 * Before each test a company is built whose records mostly fall due on 2027-02-12, so that one day
 * holds more than its cell can show. The tests then click, run actions by name and read the texts
 * back. The amounts expected depend on how the payments below are spread over the invoices.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { signInAs } from '../core/access/access'
import { newUser } from '../core/access/users'
import { newCompany } from '../core/company'
import { choose, put, remove } from '../core/records/records'
import { chooseMeta, openStore, storeWith } from '../core/store'
import { closeAllModals } from '../core/ui/dialogs'
import { listen, render, trigger } from '../core/ui/page'
import { CO, forgetScreen, S } from '../core/ui/state'
import { run, said, texts } from '../core/ui/testing'
import { install } from '../modules'
import { newEmployee } from '../payroll/employees'
import { newTask } from './tasks'

beforeAll(() => {
  install()
  listen()
})

beforeEach(() => {
  // Just the date is faked. Timers run as usual, so whatever waits for one still goes on.
  vi.useFakeTimers({ now: new Date('2027-02-10T12:00'), toFake: ['Date'] })
  const doc = (id: string, type: string, date: string, due: string, party: string) => ({
    ...{ id, type, date, due, number: id, partyId: party, partyName: party },
    lines: [{ qty: 1, price: 100 }],
  })
  // The 140 on account pays the 100 of TI-2 first, and its other 40 leave 60 of TI-1. The cheques
  // of 12 and 8 leave 80 of PB-1. The bounced 9 neither shows as an event nor lowers what amal
  // owes.
  const company = newCompany({
    customers: [{ id: 'amal', name: 'amal' }],
    suppliers: [{ id: 'dana', name: 'dana' }],
    docs: [
      doc('TI-1', 'TI', '2027-01-05', '2027-02-12', 'amal'),
      doc('TI-2', 'TI', '2027-01-04', '', 'amal'),
      doc('PB-1', 'PB', '2027-01-05', '2027-02-12', 'dana'),
    ],
    expenses: [{ id: 'ex', number: 'ex', date: '2027-02-12', category: 'Fuel', lines: [{ price: 30 }] }],
    payments: [
      { id: 'early', partyId: 'amal', ptype: 'c', date: '2027-01-01', amount: 140 },
      // One cheque is one event, whatever it paid.
      ...[12, 8].map(amount => ({
        ...({ id: `chq${amount}`, partyId: 'dana', ptype: 's', date: '2027-01-01' } as const),
        ...{ chqDate: '2027-02-12', chqNo: '7', amount },
      })),
      {
        id: 'back',
        partyId: 'amal',
        ptype: 'c',
        date: '2027-01-01',
        chqDate: '2027-02-12',
        amount: 9,
        status: 'bounced',
      },
    ],
  })
  openStore(storeWith(company))
  // Added afterwards, because a new employee is made from the company.
  put(company, 'employees', { ...newEmployee(company), name: 'Ali', eidExpiry: '2027-02-12' })
  forgetScreen([])
  S.view = 'cal'
  render()
})
// Dialogs, the signed-in user and the faked date outlive a test, so they are put back here.
afterEach(() => {
  closeAllModals()
  signInAs('')
  vi.useRealTimers()
})

const day = (date: string) => texts(`#cal-${date} .event`)
const DUE = [
  'Collect AED 60.00 · amal · TI-1',
  'Pay AED 80.00 · dana · PB-1',
  'Pay AED 30.00 · Fuel',
  'Cheque 7 · AED 20.00',
  'Emirates ID expires · Ali',
]

test('a day shows what is due, and the rest of it one click away', async () => {
  // Five events are due and four have room in the cell.
  expect([day('2027-02-12'), texts('#cal-2027-02-12 .link')]).toEqual([DUE.slice(0, 4), ['+1 more']])
  trigger('click', document.querySelector('#cal-2027-02-12 .link') as Element)
  expect(texts('#cal-side .event')).toEqual(DUE)
  await run('calKind', 'Invoice due')
  // Hiding a kind clears it from the month, which makes room for the fifth event. The card of the
  // chosen day still lists all five.
  expect([day('2027-02-12'), texts('#cal-side .event')]).toEqual([DUE.slice(1), DUE])
  await run('calKind', 'Invoice due')
  // Money on account pays the oldest first. Without it, an invoice that names no day is due at once.
  await run('calMonth', '2027-01')
  expect(day('2027-01-04')).toEqual([])
  // Without the 140, TI-2 is open again and stands on its own date. The record is removed directly
  // and not by an action, so the page is drawn anew by hand.
  remove(CO(), 'payments', 'early')
  render()
  expect(day('2027-01-04')).toEqual(['Collect AED 100.00 · amal · TI-2'])
})

test('nobody sees what belongs to a screen that he can’t open', () => {
  chooseMeta({
    login: true,
    users: [{ ...newUser('Custom role'), id: 'u1', perms: { sales: 'view', hr: 'view', payroll: 'none' } }],
  })
  signInAs('u1')
  render()
  // Sales lets him see the invoice and HR the expiring ID; the bill, the expense and the cheque
  // are missing.
  expect(day('2027-02-12')).toEqual([DUE[0], DUE[4]])
  expect(day('2027-02-28')).toEqual([])
  choose(CO(), { country: 'IN' })
  render()
  expect(day('2027-02-12')[1]).toBe('National ID expires · Ali')
})

test('a reminder is begun on its day, and deleted in its dialog', async () => {
  trigger('dblclick', document.querySelector('#cal-2027-02-20') as Element)
  await run('saveTask')
  expect(said()).toBe('Write what to do')
  const title = document.querySelector('#task-title') as HTMLInputElement
  title.value = 'Call Amal'
  // Setting a value from code fires no event, so the page has to be told of it.
  trigger('input', title)
  await run('saveTask')
  // Saving a reminder writes nothing to the audit.
  expect([day('2027-02-20'), CO().audit]).toEqual([['Call Amal'], []])
  // The default satisfies the type; with an empty list the id would match nothing.
  const [task = newTask()] = CO().tasks
  await run('taskModal', task.id)
  trigger('click', document.querySelector('dialog .del') as Element)
  expect([CO().tasks, document.querySelector('dialog')]).toEqual([[], null])
})
