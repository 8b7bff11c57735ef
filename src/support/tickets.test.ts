/*
 * Checks the life of a support ticket against a company made anew for every test, with the clock
 * under the tests' control. Tickets go in through `tkSave` and are changed by id, then read back
 * from the company, since each change stores a new object. The expected hours follow from the
 * times the clock is set to between the steps, so moving a `now` call changes the numbers after
 * it. The report test instead puts thousands of ready-made tickets straight into the company,
 * which allows states with chosen times.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { type Company, newCompany } from '../core/company'
import { binRecord, restoreRecord } from '../core/kinds/recordbin'
import { byId, put } from '../core/records/records'
import { openStore, storeWith } from '../core/store'
import { buildReport } from '../reports/reports'
import { install, tkStats } from './figures'
import {
  newTicket,
  type SupportTicket,
  tkCsat,
  tkDue,
  tkLate,
  tkReply,
  tkSave,
  tkStatus,
  touchedTickets,
  unsolved,
} from './tickets'

install()

let company: Company
/**
 * Only `Date` is faked, so timers keep running as usual. The times carry no zone and are read as
 * local time, which is why expected ISO texts are also built from local times.
 */
const now = (time: string) => vi.useFakeTimers({ now: new Date(time), toFake: ['Date'] })
beforeEach(() => {
  now('2026-03-01T09:00')
  company = newCompany({ customers: [{ id: 'amal', name: 'Amal' }], items: [{ id: 'pump', name: 'Pump' }] })
  openStore(storeWith(company))
})

/**
 * Returns the id and not the ticket, because the object returned here is outdated after the next
 * change.
 */
const add = (more: Partial<SupportTicket> = {}) =>
  tkSave(company, { ...newTicket(), subject: 'No water', custId: 'amal', ...more }).id
/**
 * Looks the ticket up again on every call, to see what is stored now.
 */
const ticket = (id: string) => byId(company.tickets2, id) as SupportTicket

test('a ticket goes from the first call over answers and a second visit to a rating', () => {
  const id = add({ subject: ' No water ', _desc: 'Since Monday\nno water', itemId: 'pump' })
  expect(ticket(id)).toMatchObject({ no: 'TCK-1001', subject: 'No water', status: 'open', by: 'Admin' })
  // `_desc` exists only while the ticket is filled in; its text becomes the first entry of the
  // log.
  expect(ticket(id)).not.toHaveProperty('_desc')
  now('2026-03-01T10:30')
  tkReply(company, id, 'Somebody comes', 'out')
  now('2026-03-01T11:00')
  tkReply(company, id, 'At four', 'out')
  // A note is logged but leaves the status alone, so the ticket still waits for the customer.
  tkReply(company, id, 'He likes tea', 'note')
  expect(ticket(id).status).toBe('waiting')
  tkReply(company, id, 'Good', 'in')
  expect(ticket(id).status).toBe('open')
  expect(() => tkCsat(company, id, 5, '')).toThrow('Rate a ticket after it is resolved')
  // A single blank is trimmed to nothing and counts as no explanation.
  expect(() => tkStatus(company, id, 'resolved', ' ')).toThrow('Write how it was solved')
  now('2026-03-01T16:00')
  tkStatus(company, id, 'resolved', 'New seal')
  tkCsat(company, id, 4.6, 'Quick')
  expect(ticket(id).csat).toMatchObject({ score: 5, comment: 'Quick' })
  // The first reply came at 10:30, 1.5 hours after 09:00; the second at 11:00 doesn't move it.
  // Solving at 16:00 makes 7 hours. The given score of 4.6 was rounded to 5.
  expect(tkStats(company, '2026-03-01', '2026-03-01')).toMatchObject({ firstH: 1.5, resH: 7, csat: 5, reopened: 0 })

  now('2026-03-02T08:00')
  tkStatus(company, id, 'open')
  expect(ticket(id)).toMatchObject({ status: 'open', reopened: 1 })
  // Reopening drops the rating and the time of solving, so neither counts for a ticket that is
  // being worked on again.
  expect(ticket(id)).not.toHaveProperty('csat')
  expect(ticket(id)).not.toHaveProperty('resolved')
  now('2026-03-02T09:00')
  tkStatus(company, id, 'resolved', 'New pump')
  tkReply(company, id, 'All well?', 'out')
  now('2026-03-03T09:00')
  tkStatus(company, id, 'closed')
  // Setting the status a ticket already has does nothing, which is why the log and the audit below
  // have just one entry for closing.
  tkStatus(company, id, 'closed')
  expect(() => tkReply(company, id, 'Hello', 'in')).toThrow('reopen it first')
  expect(() => tkCsat(company, id, 6, '')).toThrow('Score 1 to 5')
  // A closed ticket takes no more messages, yet it can still be rated.
  tkCsat(company, id, 3, '')
  // It was solved on the day before it was closed.
  expect(tkStats(company, '2026-03-01', '2026-03-01')).toMatchObject({ firstH: 1.5, resH: 24, csat: 3, reopened: 1 })
  expect(ticket(id).log.map(({ kind, txt }) => `${kind}: ${txt}`)).toEqual([
    ...['in: Since Monday\nno water', 'out: Somebody comes', 'out: At four', 'note: He likes tea', 'in: Good'],
    ...['note: Resolved: New seal', 'note: Open', 'note: Resolved: New pump', 'out: All well?', 'note: Closed'],
  ])
  // Replies and notes are absent here: they go into the ticket's log but not into the audit.
  expect(company.audit.map(({ action, detail }) => `${action} ${detail}`)).toEqual([
    ...['Ticket opened TCK-1001 · No water', 'Ticket solved TCK-1001', 'Ticket rated TCK-1001 · 5/5'],
    ...['Ticket open TCK-1001', 'Ticket solved TCK-1001', 'Ticket closed TCK-1001', 'Ticket rated TCK-1001 · 3/5'],
  ])
})

test('a ticket needs a subject and somebody who asked; correcting one leaves the rest of it alone', () => {
  expect(() => add({ subject: ' ' })).toThrow('Write the subject')
  expect(() => add({ custId: '', contact: ' ' })).toThrow('Choose the customer or write who asked')
  const id = add({ custId: '', contact: 'Sara' })
  // Holds the ticket as it was before the reply, like an edit dialog opened earlier.
  const before = ticket(id)
  tkReply(company, id, 'Hello', 'out')
  // Saving from that old copy must change the two given fields only. The log and the status are
  // among the fixed fields of the collection, so the reply and "waiting" survive.
  tkSave(company, before, { pri: 'urgent', custId: 'amal' })
  expect(ticket(id)).toMatchObject({ pri: 'urgent', status: 'waiting', log: [{}, { txt: 'Hello' }] })
})

test('no number comes twice, whatever was deleted', () => {
  const [first, , third] = [add(), add(), add()] as [string, string, string]
  expect(ticket(third).no).toBe('TCK-1003')
  // The highest number is in the bin when the next ticket comes. It still counts as used, so 1004
  // follows, and restoring both makes no duplicate.
  for (const id of [first, third]) binRecord(company, 'tickets2', id)
  expect(ticket(add()).no).toBe('TCK-1004')
  for (const { id } of company.binRec) restoreRecord(company, id)
  expect(company.tickets2.map(({ no }) => no).sort()).toEqual(['TCK-1001', 'TCK-1002', 'TCK-1003', 'TCK-1004'])
})

test('a ticket is late from its target on, and stays so if it was solved later', () => {
  const [open, quick, slow] = [add({ pri: 'urgent' }), add({ pri: 'urgent' }), add({ pri: 'urgent' })]
  // Urgent means 2 hours, counted from 09:00.
  expect(tkDue(ticket(open))).toBe(new Date('2026-03-01T11:00').toISOString())
  now('2026-03-01T10:30')
  tkStatus(company, quick, 'resolved', 'x')
  expect(company.tickets2.filter(tkLate)).toEqual([])
  now('2026-03-01T11:01')
  tkStatus(company, slow, 'resolved', 'x')
  // `quick` was solved at 10:30, before the target of 11:00, and never becomes late. `slow` was
  // solved at 11:01 and stays late; `open` is measured against the clock.
  expect(company.tickets2.filter(tkLate).map(({ id }) => id)).toEqual([open, slow])
  expect(unsolved(company).map(({ id }) => id)).toEqual([open])
  // Somebody sees that it isn't so urgent.
  tkSave(company, ticket(open), { pri: 'high' })
  // High allows 8 hours, which moves the target from 11:00 to 17:00, and it is 11:01 now.
  expect(tkLate(ticket(open))).toBe(false)
})

test('the report adds up to what was counted by hand, and goes on with the clock', () => {
  const HOUR = 3_600_000
  const start = new Date('2026-02-01T00:30').getTime()
  const cats = ['Delivery', '', 'Billing']
  // One ticket an hour from 00:30 on 1 February. Every fourth stays open; the others are solved
  // after 10, 20 or 30 hours, 20 on average. 5000 tickets reach far beyond February, so the report
  // has to leave most of them out.
  const made = Array.from({ length: 5000 }, (_, at): SupportTicket => {
    const time = (hours: number) => new Date(start + (at + hours) * HOUR).toISOString()
    const isSolved = at % 4 > 0
    return {
      ...{
        ...newTicket(),
        id: `t${at}`,
        no: `TCK-${1001 + at}`,
        subject: 'x',
        custId: 'amal',
        cat: cats[at % 3] ?? '',
      },
      ...{ created: time(0), status: isSolved ? 'resolved' : 'open' },
      ...(at % 2 && { firstReply: time(1) }),
      ...(isSolved && { resolved: time((at % 4) * 10) }),
      ...(at % 4 === 3 && { csat: { score: 1 + (at % 5), comment: '', t: '' }, reopened: 1 }),
    }
  })
  put(company, 'tickets2', made)
  const told = () => buildReport(company, 'tkrep', { from: '2026-02-01', to: '2026-02-28' })
  const { rows, foot, note } = told()
  // One for each hour of February. Three of the last day aren't solved, and still have time.
  expect(foot).toEqual(['Total', 672, 168, 333, 1, 20, expect.any(Number), 168])
  // The first 672 tickets are those of February: 28 days of 24 hours. A quarter of them, 168, have
  // a rating.
  const scores = made.slice(0, 672).flatMap(({ csat }) => csat?.score ?? [])
  expect(foot?.[6]).toBeCloseTo(scores.reduce((sum, score) => sum + score) / 168, 2)
  // Dividing by 1.68 is dividing by 168 ratings and multiplying by 100.
  const happy = scores.filter(score => score > 3).length / 1.68
  expect(note).toBe(`168 rated · ${happy.toFixed(0)}% gave 4 or 5 stars (CSAT).`)
  expect(rows.map(({ cells }) => cells[0])).toEqual(['Delivery', '(none)', 'Billing'])
  // Counts can be added up over the categories; the columns left out hold averages, which can't.
  for (const column of [1, 2, 3, 7])
    expect(rows.reduce((sum, { cells }) => sum + Number(cells[column]), 0)).toBe(foot?.[column])
  const none = buildReport(company, 'tkrep', { from: '2020-01-01', to: '2020-01-01' })
  expect([none.foot, none.note]).toEqual([
    ['Total', 0, 0, 0, ...[undefined, undefined, undefined], 0],
    'No ratings yet.',
  ])

  // This open ticket was late. Made at 09:30 on 28 February, its 24 hours end at 09:30 on 1 March,
  // so at 09:00 it drops out of the 333 late ones and at 09:31 it is back, with nothing stored in
  // between.
  put(company, 'tickets2', { ...(made[0] as SupportTicket), created: new Date('2026-02-28T09:30').toISOString() })
  expect(told().foot?.[3]).toBe(332)
  now('2026-03-01T09:31')
  expect(told().foot?.[3]).toBe(333)
})

test('what a customer is called shows in his tickets at once', () => {
  const id = add()
  // A shallow copy is enough: it keeps hold of the customer list from before `put`, which
  // `touchedTickets` compares with the present one.
  const before = { ...company }
  put(company, 'customers', { id: 'amal', name: 'Amal LLC' })
  expect([...touchedTickets(company, before)].map(touched => touched.id)).toContain(id)
})
