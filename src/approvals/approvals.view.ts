/*
 * Draws the approvals screen and carries out what is pressed on it. Each draw computes the four
 * lists for the signed-in user, shows the one named by S.apprTab, and builds a card for each
 * request with its buttons, current step, saved records and history. The buttons lead to actions
 * that hand the decision to the functions of ./requests and then report the result in a toast.
 * install connects the screen with the menu, the views and the dashboard, so it has to run before
 * the screen can be opened.
 */
import { currentUser, STAND_INS } from '../core/access/access'
import { roleTitle } from '../core/access/roles'
import type { Company } from '../core/company'
import { kindOf, type Name } from '../core/kinds/collections'
import type { AnyRecord } from '../core/kinds/references'
import { said, shortFor } from '../core/language/language'
import { ST } from '../core/store'
import { action, onClick } from '../core/ui/actions'
import { askConfirm, askText, toast } from '../core/ui/dialogs'
import type { Field } from '../core/ui/forms/form'
import { recordEditors } from '../core/ui/forms/records'
import { standingForm } from '../core/ui/forms/standing'
import { icon } from '../core/ui/icons'
import { CO, ftime, money, S } from '../core/ui/state'
import { drawTabs } from '../core/ui/tabs'
import { today } from '../core/values/dates'
import { type Html, html, typed } from '../core/values/html'
import { firstBy, groupBy, inOrder } from '../core/values/values'
import { editDoc } from '../documents/editor/draft.view'
import { preview } from '../documents/output/preview.view'
import { editRec } from '../finance/entries.view'
import { dashAlerts } from '../shell/dashboard.view'
import { go, NAV, VIEWS } from '../shell/menu/menu.view'
import { drawDetails, drawTable } from '../shell/records.view'
import { type ApprovalLine, isOpen } from './approval'
import { type ApprovalDelegation, apprActor, apprDeleg, delegate, whoLabel } from './approvers'
import { apprKind } from './kinds'
import {
  type ApprovalItem,
  type ApprovalRequest,
  apprFind,
  apprItems,
  apprOverdue,
  approve,
  concerns,
  demandWithdrawable,
  mayTakeBack,
  reject,
  resubmit,
  sentBack,
  waitingForMe,
  withdraw,
} from './requests'

/**
 * The key is optional because no list has been chosen at first; the view then falls back to the
 * first one.
 */
declare module '../core/ui/state' {
  interface ScreenState {
    /** The open list of approvals. */
    apprTab?: string
  }
}

/** Decisions that are shown, the newest first. */
const MOST = 100

/**
 * Takes the states first and the company later, so that the result fits the items field below.
 * Requests that don't concern the signed-in user are dropped, which makes the counts in the tabs
 * personal.
 */
const inState =
  (...states: string[]) =>
  (company: Company) =>
    apprItems(company).filter(item => states.includes(item.approval.state) && concerns(company, item))

/**
 * The order is that of the tabs, and the first list is the one shown when S.apprTab is unset or
 * unknown. The keys are also set from elsewhere: apprBack relies on "rej".
 */
const LISTS: { key: string; title: string; items: (company: Company) => readonly ApprovalItem[] }[] = [
  { key: 'me', title: 'Waiting for me', items: waitingForMe },
  { key: 'pend', title: 'All pending', items: inState('pending') },
  { key: 'rej', title: 'Rejected', items: inState('rejected') },
  {
    key: 'done',
    title: 'Decided',
    // The arguments are swapped in the comparison to put the latest decision first. The tab counts
    // what is left after the cut, so 130 decisions show as "Decided (100)".
    items: company =>
      firstBy(inState('approved', 'withdrawn')(company), MOST, (a, b) => inOrder(b.approval.last, a.approval.last)),
  },
]

const apprTab = action('apprTab', {}, (key: string) => {
  S.apprTab = key
})

// Who may act on a request is decided by the request itself.

const apprOk = action('apprOk', {}, (id: string, note = '') => {
  // True once no further step is left. With a rule of two steps, the first approval gives the
  // second message and the next one the first.
  const isLast = approve(CO(), id, note)
  toast(isLast ? 'Approved – now in the books' : 'Approved – waiting for the next approver', 'ok')
})

const apprNo = action('apprNo', {}, (id: string, reason: string) => {
  const maker = apprFind(CO(), id)?.approval.by
  // The reason is checked in here; one that is refused never gets as far as the toast below.
  reject(CO(), id, reason)
  toast(`Rejected – ${maker || 'whoever made it'} can change it and send it again`, 'ok')
})

const apprResubmit = action('apprResubmit', {}, (id: string) => {
  resubmit(CO(), id)
  toast('Sent again for approval', 'ok')
})

const apprWithdraw = action('apprWithdraw', {}, async (id: string) => {
  // Kept from before the question, so that the withdrawal goes to the same company even if another
  // one is open by the time of the answer.
  const company = CO()
  // Comes before the question, so that nobody is asked to confirm a withdrawal that isn't
  // possible.
  const item = demandWithdrawable(company, id)
  if (item && (await askConfirm(`Withdraw ${item.label}? It will not reach the books.`, 'Withdraw')))
    withdraw(company, id)
})

/**
 * One dialog serves both decisions: yes picks the wording, the colour and the action that receives
 * the text. Nothing is decided until the dialog is confirmed.
 */
const apprAsk = action('apprAsk', {}, (id: string, yes: boolean) => {
  const name = yes ? 'Approve' : 'Reject'
  askText(name, yes ? 'Comment (optional)' : 'Reason for rejecting (required)', name, {
    about: html`<p><b dir="auto">${apprFind(CO(), id)?.label}</b></p>`,
    long: true,
    color: yes ? '#15803d' : '#c8102e',
    act: text => (yes ? apprOk : apprNo)(id, text),
  })
})

function drawStep({ approval }: ApprovalItem) {
  const { steps, step, got, state } = approval
  // step counts from 0, and past the last step this is undefined, so the check below draws
  // nothing.
  const now = steps[step]
  if (state !== 'pending' || !now) return false
  const isAll = now.mode === 'all'
  // got holds positions in now.who. With "all", two approvers and got = [1], only the second name
  // gets a tick. With "any" there are no ticks, because one approval completes the step.
  const who = now.who.map((key, at) => `${isAll && got.includes(at) ? '✓ ' : ''}${said(whoLabel(key))}`).join(', ')
  return html`<p>Step ${step + 1} of ${steps.length}: ${isAll ? 'all of' : 'any one of'} <b dir="auto">${typed(who)}</b></p>`
}

const drawLine = ({ at, u, act, note }: ApprovalLine) => html`
  <tr>
    <td>${ftime(at)}</td>
    <td dir="auto">${typed(u)}</td>
    <td><b>${act}</b></td>
    <td class="rest" dir="auto">${typed(note)}</td>
  </tr>`

/** Opens an entry in the dialog of its kind, to be corrected. */
const apprEdit = action('apprEdit', {}, (name: Name, id: string) => {
  // An editor registered for the collection goes first; the general dialog serves the rest and
  // needs the collection's name as well as the id.
  const own = recordEditors.get(name)
  return own ? own.open(id) : editRec(name, id)
})

const drawChange = (name: Name, { id }: AnyRecord) =>
  html`<button class="btn low" ${onClick(apprEdit, name, id)}>Change</button>`

/** What was saved together, by its kind: the entry itself, and a payment or a receipt. */
const recordsOf = ({ recs }: ApprovalRequest) =>
  [...groupBy(recs, ({ arr }) => arr)].map(([name, all]) => ({ name, records: all.map(({ rec }) => rec) }))

/** The entries that its rule judges. */
const entriesOf = ({ kind, request }: ApprovalItem) =>
  request && recordsOf(request).find(({ name }) => name === apprKind(kind)?.list)

/**
 * Deciding and mending are separate rights: Approve and Reject depend on the actor for the current
 * step, while Change, Send again and Withdraw depend on mayTakeBack. Change and Send again need a
 * rejected request as well, Withdraw one that is still open.
 */
function drawButtons(item: ApprovalItem): Html {
  const { id, approval, doc } = item
  // Set when the signed-in user may decide now. Its as field names the person he stands in for,
  // and that name goes on the Approve button.
  const actor = apprActor(CO(), approval)
  const isRejected = approval.state === 'rejected'
  const mayMend = mayTakeBack(item)
  // Two records are taken out just to learn whether there is more than one.
  const { name, records: [record, another] = [] } = entriesOf(item) ?? {}
  // A single entry gets its Change button in the header. With several it would be unclear which
  // one is meant, so drawRecords puts a button on each row instead.
  const only = name && record && !another && { name, record }
  return html`
    ${doc && html`<button class="btn low" ${onClick(preview, doc.id)}>View</button>`}
    ${
      actor &&
      html`
        <button class="btn low" ${onClick(apprAsk, id, true)}>Approve${actor.as && ` (for ${actor.as.name})`}</button>
        <button class="btn low" ${onClick(apprAsk, id, false)}>Reject</button>`
    }
    ${isRejected && mayMend && doc && html`<button class="btn low" ${onClick(editDoc, doc.id)}>Change</button>`}
    ${isRejected && mayMend && only && drawChange(only.name, only.record)}
    ${isRejected && mayMend && html`<button class="btn low" ${onClick(apprResubmit, id)}>Send again</button>`}
    ${isOpen(approval) && mayMend && html`<button class="btn low quiet" ${onClick(apprWithdraw, id)}>Withdraw</button>`}`
}

/** All that was saved: whoever approves it sees it nowhere else. */
function drawRecords(item: ApprovalItem): Html {
  const mayChange = item.approval.state === 'rejected' && mayTakeBack(item)
  // Records of other collections saved along with these are shown too, but get no Change button.
  const main = entriesOf(item)
  // An item without a request gives no groups, so no records are drawn for it.
  const groups = item.request ? recordsOf(item.request) : []
  // One record is drawn as details, two or more as a table. A heading appears as soon as there are
  // several groups or several records, so a lone supplier has none.
  return html`${groups.map(({ name, records }) => {
    const [record, another] = records
    const change = (record: AnyRecord) => mayChange && name === main?.name && drawChange(name, record)
    return html`
      ${(groups.length > 1 || another) && html`<h3>${another ? kindOf(name).many : kindOf(name).one}</h3>`}
      ${another ? drawTable(name, records, change) : record && drawDetails(name, record, true)}`
  })}`
}

function drawItem(item: ApprovalItem): Html {
  const { id, kind, label, approval } = item
  const { state, amount, by, name, hist } = approval
  // Parts that are missing are filtered out before joining, so no separator is left standing
  // alone. The name is added apart from them because it is markup, not plain text.
  const about = html`${[apprKind(kind)?.label, money(amount), by && `by ${by}`].filter(Boolean).join(' · ')}${name && html` · ${typed(name)}`}`
  return html`
    <section class="card" id="appr-${id}">
      <header>
        <b dir="auto">${label}</b>
        <span class="pill st-${state}">${state}</span>
        ${apprOverdue(approval) && html`<span class="pill st-overdue">overdue – escalated to Admin</span>`}
        <span class="row push">${drawButtons(item)}</span>
      </header>
      <div class="in stack">
        <p class="muted" dir="auto">${about}</p>
        ${drawStep(item)}
        ${drawRecords(item)}
      </div>
      <details id="appr-${id}-hist">
        <summary>${icon('chevron-down')} History (${hist.length})</summary>
        <div class="tbl"><table><tbody>${hist.map(drawLine)}</tbody></table></div>
      </details>
    </section>`
}

/**
 * Leaves out users who are switched off and the signed-in user, who can't delegate to himself.
 */
const otherUsers = () => ST.meta.users.filter(({ id, off }) => !off && id !== currentUser()?.id)

const delegFields: Field<ApprovalDelegation>[] = [
  {
    key: 'to',
    label: () => shortFor('To', 'To whom'),
    // A function, so that the choice follows the current users and whoever is signed in. The empty
    // choice matches the empty "to" of a new delegation, so the form opens on "nobody" when none
    // is stored.
    options: () => [
      ['', '— nobody —'],
      ...otherUsers().map(({ id, name, role }) => [id, typed(`${name} · ${said(roleTitle(role))}`)] as const),
    ],
  },
  { key: 'from', label: 'From', kind: 'date' },
  { key: 'until', label: 'Until', kind: 'date' },
]
const delegForm = standingForm('deleg', delegFields, () => {
  const id = currentUser()?.id ?? ''
  return apprDeleg(CO(), id) ?? { id, to: '', from: today(), until: '' }
})

const apprDelegate = action('apprDelegate', {}, () => {
  delegate(CO(), delegForm.read())
  // Has to follow delegate, so that the form starts over from what has just been stored.
  delegForm.renew()
  toast('Saved', 'ok')
})

/**
 * With nobody signed in there is no one to delegate for, and the card is left out.
 */
const drawDelegation = () =>
  currentUser() !== undefined &&
  html`
    <section class="card">
      <header><h2>Away? Delegate your approvals</h2></header>
      <div class="in stack">
        ${delegForm.draw()}
        <div><button class="btn" ${onClick(apprDelegate)}>Save</button></div>
      </div>
    </section>`

/** Shown while there is a rule, or anything that isn't settled. */
function isUsed(): boolean {
  // A value set in features.apprnav wins, even false, since ?? passes over only null and
  // undefined. Otherwise one rule is enough, or one request in a state other than approved; a
  // withdrawn one counts too.
  const { apprRules, features } = CO().settings
  return (
    features.apprnav ?? (apprRules.length > 0 || apprItems(CO()).some(({ approval }) => approval.state !== 'approved'))
  )
}

/**
 * Counted anew at each call, so the menu and the dashboard alert show the same number.
 */
const waiting = () => waitingForMe(CO()).length

/**
 * The tab is set before going there, so that the screen opens on the rejected list and not on the
 * one last used.
 */
const showRejected = action('apprBack', {}, () => {
  S.apprTab = 'rej'
  go('appr')
})

/**
 * Meant to run once: each further call would add another menu entry and both alerts again.
 */
export function install() {
  // It is open to everybody: a request may be for anybody.
  STAND_INS.appr = []
  NAV.push({
    k: 'appr',
    n: 'Approvals',
    ic: '✓',
    c: '#7c3aed',
    sub: 'Entries waiting for approval, with full history',
    f: isUsed,
    count: waiting,
    counted: 'items waiting for your approval',
  })
  VIEWS.appr = () => {
    // All four lists are worked out at each draw, although one is shown, because each tab carries
    // its count.
    const lists = LISTS.map(({ key, title, items }) => ({ key, title, found: items(CO()) }))
    const open = lists.find(({ key }) => key === S.apprTab) ?? lists[0]
    const tabs = lists.map(({ key, title, found }) => ({ key, title: `${title} (${found.length})` }))
    return {
      html: html`
        ${drawTabs(tabs, open?.key, apprTab)}
        <div class="stack" role="tabpanel" aria-label="${open?.title}">
          ${open?.found.length ? open.found.map(drawItem) : html`<section class="card"><div class="empty"><p>Nothing here.</p></div></section>`}
          ${drawDelegation()}
        </div>`,
    }
  }
  // Gives one line for each request sent back to the user. An entry can be rejected more than
  // once, so findLast takes the note of the latest rejection.
  dashAlerts.push({
    text: () =>
      sentBack(CO()).map(
        ({ label, approval: { hist } }) =>
          html`Rejected: <b dir="auto">${label}</b> – <span dir="auto">${typed(hist.findLast(({ act }) => act.startsWith('Rejected'))?.note)}</span>`,
      ),
    place: 'appr',
    // Uses its own action instead of just the place, which alone wouldn't choose the rejected tab.
    on: () => onClick(showRejected),
    priority: 95,
    color: '#c8102e',
  })
  dashAlerts.push({
    // Keeps the dashboard from saying that 0 items are waiting.
    when: () => waiting() > 0,
    text: () => html`<b>${waiting()}</b> item(s) waiting for your approval`,
    place: 'appr',
    priority: 90,
    color: '#7c3aed',
  })
}
