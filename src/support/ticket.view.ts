/*
 * Shows one ticket in a window, with its talk, its rating and the buttons that move it on, and
 * supplies the dialog for adding or editing one. Each button runs an action that hands the typed
 * text to a function of `./tickets`, which checks and stores it; only then is the typed field
 * emptied. The window's parts look the ticket up by id each time they are drawn, because a change
 * stores a new object in place of the old one. Both text fields live in the one form `answer`,
 * shared by all tickets and started afresh whenever a ticket is opened.
 */
import { refusal } from '../core/access/access'
import { stored } from '../core/kinds/references'
import { said } from '../core/language/language'
import { byId } from '../core/records/records'
import { ST } from '../core/store'
import { action, onClick } from '../core/ui/actions'
import { leaveModal, openModal, toast, typedIsOut } from '../core/ui/dialogs'
import { inRow } from '../core/ui/facts'
import { form } from '../core/ui/forms/form'
import { typedNames } from '../core/ui/forms/options'
import { recordDialog } from '../core/ui/forms/records'
import { CO, ftime } from '../core/ui/state'
import { type Html, html, typed } from '../core/values/html'
import {
  askedBy,
  isSolved,
  newTicket,
  type Said,
  type SupportTicket,
  type TicketStatus,
  TK_PRI,
  TK_ST,
  tkCsat,
  tkDue,
  tkLate,
  tkReply,
  tkSave,
  tkStatus,
} from './tickets'

export const COLOR = '#7c3aed'
const EDIT = { edit: 'support' }
const CATEGORIES = ['Delivery', 'Billing', 'Product fault', 'Installation', 'Other']

export const tkPill = ({ status }: SupportTicket): Html =>
  html`<span class="pill" style="--c: ${TK_ST[status].color}">${TK_ST[status].name}</span>`

const ticketOf = (id: string) => stored(CO(), 'tickets2', id)

const dialog = recordDialog('tickets2', {
  key: 'tk',
  color: COLOR,
  blank: newTicket,
  // A ticket gets its number when it is first stored, so an empty `no` marks a new one.
  title: ({ no }) => (no ? `Edit ${no}` : 'New ticket'),
  fields: [
    { key: 'subject', label: 'Subject', width: 'full' },
    { key: 'custId', label: 'Customer', of: ['customers'], hint: '– not a customer yet –', width: 'wide' },
    { key: 'contact', label: 'Contact (name / phone)' },
    {
      key: 'pri',
      label: 'Priority',
      // The hours are part of the label, so "Urgent (2 h)" follows `TK_PRI` when a target is
      // changed there.
      options: () => Object.entries(TK_PRI).map(([key, { name, hours }]) => [key, `${name} (${hours} h)`]),
    },
    {
      key: 'assignee',
      label: 'Assigned to',
      // Whoever was blocked since still has it.
      options: ({ assignee }) => [
        ['', '–'],
        ...typedNames(ST.meta.users.flatMap(({ name, off }) => (off && name !== assignee ? [] : name))),
      ],
      // Without users there is nobody to choose, so the field is left out.
      when: () => ST.meta.users.length > 0,
    },
    {
      key: 'cat',
      label: 'Category',
      // Categories already used come first, then the built-in ones in the user's language. The set
      // drops repeats, and `cat || []` makes `flatMap` skip tickets without a category.
      suggested: () =>
        [...new Set([...CO().tickets2.flatMap(({ cat }) => cat || []), ...CATEGORIES.map(said)])].map(
          cat => [cat, ''] as const,
        ),
    },
    { key: 'itemId', label: 'Product (optional)', of: ['items'], width: 'wide' },
    { key: '_desc', label: 'What the customer said', kind: 'area', width: 'full', when: ({ no }) => !no },
  ],
  store: (company, draft, changes) => void tkSave(company, draft, changes),
  // A new ticket is opened right after it is stored, so that work on it can go on in its own
  // window.
  added: ({ id }) => tkOpen(id),
})
export const tkModal = dialog.open

/** What is typed in the window of a ticket. */
const answer = form<{ txt: string; comment: string }>('ticket', [
  { key: 'txt', label: 'Message', kind: 'area', width: 'full', part: 'txt' },
  { key: 'comment', label: 'Comment', hint: 'Comment (optional)', width: 'full', part: 'comment' },
])

/** What was typed there is in the ticket now. */
function taken(field: 'txt' | 'comment') {
  // The draft is changed in place. `typedIsOut` is called only when both fields are empty: after
  // sending a message, a half-written comment still counts as typed text.
  const draft = answer.draft()
  draft[field] = ''
  if (!draft.txt && !draft.comment) typedIsOut()
}

/**
 * The order matters: `tkReply` throws on an empty message or a closed ticket, and then `taken`
 * isn't reached and the text stays in the field.
 */
const tkMsg = action('tkMsg', EDIT, (id: string, kind: Said) => {
  tkReply(CO(), id, answer.read().txt, kind)
  taken('txt')
})

/**
 * The message box doubles as the account of the solution. `tkStatus` refuses an empty one, which
 * leaves the ticket unsolved and skips both the clearing and the toast.
 */
const tkResolve = action('tkResolve', EDIT, (id: string) => {
  tkStatus(CO(), id, 'resolved', answer.read().txt)
  taken('txt')
  toast(`${ticketOf(id).no} solved`, 'ok')
})

const tkSt = action('tkSt', EDIT, (id: string, status: TicketStatus) => tkStatus(CO(), id, status))

/**
 * Uses the comment field only; a message typed in `txt` stays where it is.
 */
const tkRate = action('tkRate', EDIT, (id: string, score: number) => {
  tkCsat(CO(), id, score, answer.read().comment)
  taken('comment')
})

const KINDS: Record<Said, string> = { note: 'note', in: 'customer', out: 'reply' }

const drawLog = ({ log }: SupportTicket) => html`
  <div class="talk">
    <ol>${log.map(
      ({ t, by, txt, kind }) => html`
        <li data-kind="${kind}"><span class="muted small">${inRow([typed(by), ftime(t), KINDS[kind]])}</span><p dir="auto">${typed(txt)}</p></li>`,
    )}</ol>
  </div>`

const drawMessage = ({ id }: SupportTicket) => html`
  ${answer.draw('txt')}
  <div class="row">
    <button class="btn" ${onClick(tkMsg, id, 'out')}>Reply sent to customer</button>
    <button class="btn" ${onClick(tkMsg, id, 'in')}>Customer wrote</button>
    <button class="btn" ${onClick(tkMsg, id, 'note')}>Internal note</button>
  </div>`

/**
 * A rating that exists is shown to everybody who can open the ticket; the buttons to give one need
 * the right to edit. A score of 3 is drawn as three full and two empty stars, with the number in
 * the label for screen readers.
 */
function drawRating({ id, csat }: SupportTicket, mayChange: boolean): Html | false {
  if (csat)
    return html`
      <h3>Customer satisfaction</h3>
      <p dir="auto"><span role="img" aria-label="${csat.score} of 5">${'★'.repeat(csat.score)}${'☆'.repeat(5 - csat.score)}</span> ${typed(csat.comment)}</p>`
  return (
    mayChange &&
    html`
      <h3>Customer satisfaction</h3>
      <div class="row">${[1, 2, 3, 4, 5].map(score => html`<button class="btn" ${onClick(tkRate, id, score)}>${score} ★</button>`)}</div>
      ${answer.draw('comment')}
      <p class="muted">Ask the customer how happy they are (phone or message) and record it.</p>`
  )
}

function drawTicket(ticket: SupportTicket): Html {
  const { pri, assignee, status, custId, contact, cat, itemId } = ticket
  // `EDIT` is also what the actions themselves require, so the fields and rating buttons are shown
  // by the same rule that governs their use.
  const mayChange = !refusal(EDIT)
  // The contact is listed only beside a customer: without one, `askedBy` already shows the contact
  // in the line above. Empty parts are dropped, so no stray separators appear.
  const about = [custId && contact, cat, byId(CO().items, itemId)?.name].filter(Boolean)
  return html`
    <p>
      <bdi>${typed(askedBy(CO(), ticket))}</bdi> · ${TK_PRI[pri].name} · ${tkPill(ticket)}${assignee && html` · <bdi>${typed(assignee)}</bdi>`} · target ${ftime(tkDue(ticket))}
      ${tkLate(ticket) && html`<b class="bad">late</b>`}
    </p>
    ${about.length > 0 && html`<p class="muted"><bdi>${typed(about.join(' · '))}</bdi></p>`}
    ${drawLog(ticket)}
    ${status !== 'closed' && mayChange && drawMessage(ticket)}
    ${isSolved(ticket) && drawRating(ticket, mayChange)}`
}

/**
 * Which buttons appear follows the status: open and waiting offer solving, resolved offers
 * reopening and closing, closed offers reopening alone.
 */
const drawButtons = (ticket: SupportTicket): Html => html`
  <button class="btn out" ${onClick(leaveModal)}>Done</button>
  <button class="btn" ${onClick(tkModal, ticket.id)}>Edit</button>
  ${isSolved(ticket) && html`<button class="btn" ${onClick(tkSt, ticket.id, 'open')}>Reopen</button>`}
  ${ticket.status === 'resolved' && html`<button class="btn pri" ${onClick(tkSt, ticket.id, 'closed')}>Close</button>`}
  ${!isSolved(ticket) && html`<button class="btn pri" ${onClick(tkResolve, ticket.id)}>Mark solved…</button>`}`

/**
 * Starting `answer` empty keeps text typed for one ticket from being sent to the next. The number
 * is read once, as it is fixed, but subject, body and footer are looked up at each drawing, so
 * they show what the last action stored.
 */
export const tkOpen = action('tkOpen', { view: 'support' }, (id: string) => {
  const { no } = ticketOf(id)
  answer.start({ txt: '', comment: '' })
  openModal(
    () => typed(`${no} · ${ticketOf(id).subject}`),
    () => drawTicket(ticketOf(id)),
    {
      wide: true,
      color: COLOR,
      footer: () => drawButtons(ticketOf(id)),
    },
  )
})
