/*
 * Draws the leads as a board with one column per stage and joins that screen to the menu, the
 * dialogs and the dashboard. Drawing reads the current company through CO(), while the search text
 * and the number of cards per column are kept in the shared state S, where the actions leadSeek
 * and leadMore change them. A card opens the editing dialog or, for somebody who may not edit, a
 * dialog that only shows the lead. Saving, moving and quoting go through the functions of
 * leads.ts, which also write the history.
 */
import { PERM_MODULES } from '../core/access/roles'
import { stored } from '../core/kinds/references'
import { plainLetters, seeker } from '../core/records/find'
import { byId } from '../core/records/records'
import { action, mayClick, onClick, onInput, onMove, PLACE, ROW, VALUE } from '../core/ui/actions'
import { cancelButton, dialogButtons, leaveModal, openDialogs, openModal } from '../core/ui/dialogs'
import { drawFigures, linked } from '../core/ui/figures'
import { named } from '../core/ui/forms/options'
import { recordDialog } from '../core/ui/forms/records'
import { CO, F, fdate, money, S } from '../core/ui/state'
import { type Html, html, typed } from '../core/values/html'
import { inOrder, num } from '../core/values/values'
import { draftDefaults, openDraft } from '../documents/editor/draft.view'
import { dashAlerts } from '../shell/dashboard.view'
import { go, NAV, VIEWS } from '../shell/menu/menu.view'
import { drawDetails } from '../shell/records.view'
import {
  dueLeads,
  isDue,
  isOpen,
  isStep,
  type Lead,
  type LeadStage,
  newLead,
  leadQuote as quoteFor,
  STAGES,
  leadStage as setStage,
  stageOf,
  storeLead,
} from './leads'

declare module '../core/ui/state' {
  interface ScreenState {
    /** What is sought among leads, and how many of each stage are shown. */
    leadSought?: string
    leadRows?: number
  }
}

const EDIT = { edit: 'crm' }
const COLOR = '#0369a1'
const SOURCES = ['Phone', 'Walk-in', 'WhatsApp', 'Website', 'Referral', 'Exhibition', 'Other']
/**
 * The order of STAGES is the order of the columns and of the choices in the dialog. Object.entries
 * gives its keys as plain strings, hence the cast.
 */
const stages = Object.entries(STAGES) as [LeadStage, (typeof STAGES)[LeadStage]][]
/**
 * The value of a new lead is '', and adding that as it is would turn the sum into text, so each
 * value passes through num first.
 */
const sumOf = (leads: readonly Lead[]) => money(leads.reduce((sum, { value }) => sum + num(value), 0))

const called = ({ name }: Pick<Lead, 'name'>) => html`Lead · ${typed(name)}`
/**
 * A blank lead has an id from the start, so only looking it up in the company tells whether it was
 * ever saved.
 */
const isStored = ({ id }: Lead) => byId(CO().leads, id) !== undefined

/**
 * The log is kept oldest first and shown newest first. toReversed works on a copy, so the lead's
 * own log keeps its order. Without entries this answers false instead of an empty section.
 */
const drawHistory = ({ log = [] }: Lead) =>
  log.length > 0 &&
  html`
    <section>
      <h3>History</h3>
      ${log.toReversed().map(({ d, t, by }) => html`<p class="muted" dir="auto">${fdate(d)} · ${isStep(t) ? t : typed(t)}${by && html` · ${typed(by)}`}</p>`)}
    </section>`

const dialog = recordDialog('leads', {
  key: 'lead',
  color: COLOR,
  blank: newLead,
  title: lead => (isStored(lead) ? called(lead) : 'New lead'),
  fields: [
    { key: 'name', label: 'Contact name', missing: ({ name }) => (name.trim() ? undefined : 'Enter a name') },
    { key: 'company', label: 'Company' },
    { key: 'phone', label: 'Phone / WhatsApp' },
    { key: 'email', label: 'E-mail' },
    { key: 'need', label: 'What do they need?', width: 'wide' },
    { key: 'value', label: 'Expected value', kind: 'money' },
    { key: 'stage', label: 'Stage', options: () => stages.map(([key, { name }]) => [key, name]) },
    { key: 'next', label: 'Next follow-up', kind: 'date' },
    { key: 'source', label: 'Source', options: () => named(SOURCES) },
    {
      key: '_note',
      label: 'Add a note (call result, next step)',
      width: 'wide',
      hint: 'e.g. Called – wants samples first',
    },
  ],
  draw: form => html`${form.draw()} ${drawHistory(form.draft())}`,
  // storeLead turns _note into a line of the history and removes it from the lead, and also notes
  // a changed stage.
  store: (company, draft, changes) => void storeLead(company, draft, changes),
})

const leadQuote = action('leadQuote', { edit: 'sales' }, async (id: string) => {
  await leaveModal()
  // What was typed there is still to be saved.
  if (openDialogs().length) return
  // quoteFor already changes data: it may store a new customer, and it moves the lead to “quoted”.
  // It is therefore called in here, after the check that no dialog is left open.
  await openDraft(() => {
    const doc = quoteFor(CO(), id)
    for (const fill of draftDefaults) fill(doc)
    return doc
  })
})

const leadDel = action('leadDel', { right: 'del', ...EDIT }, async (id: string) => {
  await dialog.del(id)
  // The lead may still be there after del, and then its dialog stays open.
  if (!byId(CO().leads, id)) leaveModal()
})

/** Opens a lead on its screen, from anywhere. */
const leadOpen = action('leadOpen', EDIT, (id: string) => {
  go('crm')
  dialog.open(id)
})

const leadStage = action('leadStage', EDIT, (id: string, stage: LeadStage) => setStage(CO(), id, stage))

const leadSeek = action('leadSeek', {}, (typed: string) => {
  S.leadSought = typed
})

const MORE = 50
const leadMore = action('leadMore', {}, () => {
  // One number serves all columns, so a click in one lengthens the others too: from 50 cards each
  // to 100, then 150.
  S.leadRows = (S.leadRows ?? MORE) + MORE
})

const leadView = action('leadView', { view: 'crm' }, (id: string) => {
  // The log is taken out so that it is drawn as a history and not among the details. What remains
  // is a copy made at the click, and the dialog goes on showing that.
  const { log, ...lead } = stored(CO(), 'leads', id)
  openModal(called(lead), () => html`${drawDetails('leads', { ...lead }, true)} ${drawHistory({ ...lead, log })}`, {
    footer: () => cancelButton('Close'),
  })
})

/** Who may change nothing reads what there is. */
function opening(id: string): Html {
  // The click is built first because mayClick judges by it. Without the right, the card gets
  // neither the dragging nor the move, only leadView.
  const open = onClick(dialog.open, id)
  if (!mayClick(open)) return onClick(leadView, id)
  return html`draggable="true" ${open} ${onMove(leadStage, ROW, PLACE)}`
}

/**
 * Empty parts are left out, and the need is cut after 60 characters. The follow-up appears only
 * while the lead is open: one for today or earlier is marked “bad”, one for tomorrow is muted.
 */
function drawCard(lead: Lead): Html {
  const { id, name, company, need, value, next } = lead
  return html`
    <button id="lead-${id}" class="btn" data-rid="${id}" ${opening(id)}>
      <b dir="auto">${typed(name)}</b>
      ${company && html`<span class="small" dir="auto">${typed(company)}</span>`}
      ${need && html`<span class="muted small" dir="auto">${typed(need.slice(0, 60))}</span>`}
      ${num(value) > 0 && html`<span>${money(value)}</span>`}
      ${next && isOpen(lead) && html`<span class="small ${isDue(lead) ? 'bad' : 'muted'}"><span class="said">Follow-up</span> ${fdate(next)}</span>`}
    </button>`
}

/** In open stages, whoever is to be called first stands at the top; what is settled begins with the latest. */
const inTurn = (a: Lead, b: Lead) =>
  isOpen(a) ? inOrder(a.next || '9999', b.next || '9999') : inOrder(b.updated, a.updated)

/**
 * Columns go by stageOf, so a lead with an unknown stage appears under “New enquiry” instead of
 * nowhere. Sorting happens on the arrays that filter made, which leaves the company's own list in
 * its order.
 */
function drawBoard(): Html {
  const fits = seeker(S.leadSought ?? '')
  const found = CO().leads.filter(({ name, company, phone, need }) =>
    fits(plainLetters([name, company, phone, need].join(' '))),
  )
  // This limits the cards, not the count in the heading. With 120 leads found in a stage, the
  // heading says 120 above 50 cards, and “Show more” goes away after the second click, when the
  // limit is 150.
  const most = S.leadRows ?? MORE
  return html`
    <div class="tbl in board">${stages.map(([key, { name, color }]) => {
      const leads = found.filter(lead => stageOf(lead) === key).sort(inTurn)
      return html`
        <section data-place="${key}" aria-label="${name}">
          <h3><span class="kind" style="--c: ${color}">${name}</span> (${leads.length})</h3>
          ${leads.slice(0, most).map(drawCard)}
          ${!leads.length && html`<p class="muted">—</p>`}
          ${leads.length > most && html`<button class="btn quiet" ${onClick(leadMore)}>Show more</button>`}
        </section>`
    })}</div>`
}

/**
 * The figures count all leads of the company, whatever is being searched; only the board follows
 * the search. Lost leads are in none of them.
 */
function drawLeads(): Html {
  const { leads } = CO()
  const hint = 'Search leads'
  const won = leads.filter(({ stage }) => stage === 'won')
  const open = leads.filter(isOpen)
  return html`
    ${drawFigures([
      { label: 'Open leads', value: String(open.length) },
      { label: 'Pipeline value', value: sumOf(open) },
      { label: 'Follow-ups due', value: String(dueLeads(CO()).length) },
      { label: 'Won', value: `${won.length} · ${sumOf(won)}` },
    ])}
    <section class="card" aria-labelledby="lead-board">
      <h2 class="said" id="lead-board">Leads</h2>
      <div class="listline">
        <input class="search" type="search" id="lead-seek" value="${S.leadSought}" placeholder="${hint}" aria-label="${hint}" ${onInput(leadSeek, VALUE)}>
      </div>
      ${drawBoard()}
      <div class="listfoot row">Drag cards between columns, or open a card to change it. With the keys, Shift and ← or → moves a card. “Make quotation” turns a lead into a customer and a quotation.</div>
    </section>`
}

/**
 * dueLeads puts the longest waiting first, so those are the five named here. With seven due, the
 * text counts 7 and links five names; with none, the answer is false.
 */
function drawDue(): Html | false {
  const due = dueLeads(CO())
  const names = due.slice(0, 5).map(({ id, name }, at) => html`${at > 0 && ', '}${linked(name, onClick(leadOpen, id))}`)
  return due.length > 0 && html`<b>${due.length}</b> lead follow-up${due.length > 1 && 's'} due today: ${names}`
}

/**
 * Each push adds to a list shared with other modules, so this is to run once: a second run would
 * add the entries again.
 */
export function install() {
  PERM_MODULES.push({ key: 'crm', name: 'Leads & follow-ups', like: 'sales' })
  NAV.push({
    k: 'crm',
    n: 'Leads & follow-ups',
    ic: '◎',
    c: COLOR,
    f: 'crm',
    sub: 'Enquiries from first call to won order – with follow-up dates',
    count: () => dueLeads(CO()).length,
    counted: 'follow-ups due',
  })
  VIEWS.crm = () => ({
    acts: [{ label: '+ New lead', on: onClick(dialog.open), look: 'pri' }],
    fill: true,
    html: drawLeads(),
  })
  dialogButtons.push({
    dialog: 'lead',
    // Deleting and quoting both look the lead up by its id in the company, so a lead that was
    // never saved gets neither button.
    draw() {
      const lead = dialog.draft()
      return (
        isStored(lead) &&
        html`
          <button class="btn del" ${onClick(leadDel, lead.id)}>Delete</button>
          <button class="btn" ${onClick(leadQuote, lead.id)}>Make quotation</button>`
      )
    },
  })
  dashAlerts.push({ when: () => F('crm'), text: drawDue, links: true, place: 'crm', priority: 45, color: COLOR })
}
