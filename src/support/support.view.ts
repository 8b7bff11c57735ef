/*
 * Draws a page of support tickets: a row of figures above a searchable list. Nothing is fetched
 * once and kept: rows, counts and alert texts are functions that read the current company through
 * `CO()` when they are called. `install` hooks the page into the menu, the views and the
 * dashboard, and the dashboard alert leads back here by switching to the page and setting the
 * list's status filter. That filter works in two halves, so its choices, `SHOWN` and the hidden
 * `now` filter have to be changed together.
 */
import { action, onClick, ROW } from '../core/ui/actions'
import { drawFigures } from '../core/ui/figures'
import { list, toAdd } from '../core/ui/list/list'
import { listFilter, stateOf } from '../core/ui/list/state'
import { CO, F, ftime } from '../core/ui/state'
import { addDays, today } from '../core/values/dates'
import { html } from '../core/values/html'
import { dashAlerts } from '../shell/dashboard.view'
import { go, NAV, VIEWS } from '../shell/menu/menu.view'
import { tkStats } from './figures'
import { COLOR, tkModal, tkOpen, tkPill } from './ticket.view'
import {
  askedBy,
  isSolved,
  priorityOf,
  type SupportTicket,
  statusOf,
  TK_ST,
  tkDue,
  tkLate,
  touchedTickets,
  unsolved,
} from './tickets'

/** What "Show" lets through besides single states. */
const SHOWN: Record<string, (ticket: SupportTicket) => boolean> = {
  '': ticket => !isSolved(ticket),
  late: tkLate,
  all: () => true,
}

const tickets = list<SupportTicket>({
  key: 'tickets2',
  title: 'Support tickets',
  of: 'tickets2',
  // A function, so that the list reads the tickets of the company in use at that moment and not
  // those present when this module was loaded.
  rows: () => CO().tickets2,
  touches: touchedTickets,
  // Newest first. ISO times in one format sort as plain text in the order of time.
  order: () => ({ by: 'created', down: true }),
  hint: 'Search tickets',
  columns: [
    { key: 'no', label: 'No.', kind: 'code', value: ({ no }) => no },
    { key: 'subject', label: 'Subject', value: ({ subject }) => subject, room: 2 },
    { key: 'customer', label: 'Customer', value: ticket => askedBy(CO(), ticket) },
    { key: 'contact', label: 'Contact', value: ({ contact }) => contact, hidden: true },
    { key: 'pri', label: 'Priority', kind: 'code', value: ticket => priorityOf(ticket).name, words: true, extra: true },
    {
      key: 'status',
      label: 'Status',
      kind: 'code',
      // `statusOf` gives the stored word itself as the name when the status isn't in `TK_ST`.
      value: ticket => statusOf(ticket).name,
      words: true,
      draw: (_, ticket) => tkPill(ticket),
    },
    { key: 'assignee', label: 'Assigned', value: ({ assignee }) => assignee },
    {
      key: 'created',
      label: 'Created',
      kind: 'code',
      // The raw ISO time is the value and `text` is what is read, so the two may differ in form: a
      // formatted time need not sort by date.
      value: ({ created }) => created,
      text: ({ created }) => ftime(created),
      words: true,
      hidden: true,
    },
    {
      key: 'due',
      label: 'Target',
      kind: 'code',
      value: tkDue,
      text: ticket => `${ftime(tkDue(ticket))}${tkLate(ticket) ? ' · late' : ''}`,
      words: true,
      draw: (text, ticket) => html`<span class="${tkLate(ticket) && 'bad'}">${text}</span>`,
    },
    {
      key: 'rating',
      label: 'Rating',
      kind: 'code',
      // Without a rating the value is undefined and the cell has no stars; a score of 4 gives four
      // of them.
      value: ({ csat }) => csat && '★'.repeat(csat.score),
      extra: true,
    },
  ],
  filters: [
    {
      key: 'status',
      label: 'Show',
      options: () => [
        ['', 'Not solved'],
        ['late', 'Past target'],
        ...Object.entries(TK_ST).map(([key, { name }]) => [key, name] as const),
        ['all', 'All'],
      ],
      // Choices found in `SHOWN` pass every row here, since the `now` filter below decides about
      // them. With "late", this half keeps all and `now` applies `tkLate`; with "waiting", this
      // half compares the status and `now` finds no entry and keeps all. A new choice that isn't a
      // plain status needs an entry in `SHOWN`, or it matches no ticket.
      keeps: chosen => ticket => chosen in SHOWN || ticket.status === chosen,
    },
    // A ticket gets late while nothing changes.
    { key: 'now', label: '', apart: true, keeps: () => SHOWN[stateOf('tickets2').chosen.status ?? ''] ?? (() => true) },
  ],
  actions: [{ key: 'view', label: 'Open', icon: 'eye', on: onClick(tkOpen, ROW) }],
  buttons: ['view', 'edit'],
  open: 'view',
  add: () => ({ label: '+ New ticket', on: onClick(tkModal) }),
  foot: 'Targets: urgent 2 h, high 8 h, normal 24 h, low 72 h to solve (clock hours). Tickets are entered by your staff; customers do not get e-mail updates from here (no mail provider).',
  empty: 'No tickets',
})

/**
 * Counts only tickets that still wait for a solution. The list's "Past target" choice uses
 * `tkLate` alone, which also holds for tickets solved after their target.
 */
const late = () => unsolved(CO()).filter(tkLate)

function drawSupport() {
  // The averages cover a moving window: on 31 March it starts on 1 March. An average that is
  // undefined shows as a dash, while a real 0 shows as "0.0". For `csat` a plain truth test is
  // enough, because scores start at 1.
  const { firstH, resH, csat } = tkStats(CO(), addDays(today(), -30), today())
  return html`
    ${drawFigures([
      { label: 'Open', value: String(unsolved(CO()).length) },
      { label: 'Past target', value: String(late().length) },
      { label: 'First reply (30 days, avg h)', value: firstH?.toFixed(1) ?? '–' },
      { label: 'Solved in (30 days, avg h)', value: resH?.toFixed(1) ?? '–' },
      { label: 'Satisfaction (30 days)', value: csat ? `${csat.toFixed(2)} / 5` : '–' },
    ])}
    ${tickets.draw()}`
}

/** Opens the tickets that took longer than they should. */
const tkLateOpen = action('tkLateOpen', {}, () => {
  go('support')
  listFilter('tickets2', 'status', 'late')
})

/**
 * Meant to run once: the menu entry and the alert are pushed, so a second call would add both
 * again, while the view would merely be replaced.
 */
export function install() {
  NAV.push({
    k: 'support',
    n: 'Support tickets',
    ic: '🎧',
    c: COLOR,
    f: 'support',
    sub: 'Customer requests, targets, satisfaction',
    count: () => unsolved(CO()).length,
    counted: 'open tickets',
  })
  // Built anew on each call, so the figures and the list show the tickets as they are then.
  VIEWS.support = () => ({ fill: true, acts: [toAdd(tickets)], html: drawSupport() })
  dashAlerts.push({
    when: () => F('support'),
    text() {
      // With no late ticket the text is `false` instead of markup. One gives "1 support ticket
      // past target", three give "3 support tickets past target".
      const { length } = late()
      return length > 0 && html`<b>${length}</b> support ticket${length > 1 && 's'} past target`
    },
    place: 'support',
    on: () => onClick(tkLateOpen),
    priority: 5,
    color: COLOR,
  })
}
