/*
 * Draws the recruitment tab: a table of openings, and below it a board with a column of applicants
 * for each stage. Clicking a card opens a dialog where the applicant can be moved, hired, edited
 * or deleted. The actions pass what was typed to the functions of hiring.ts, which check it again
 * and store it. The chosen opening and the length of the columns are kept in the screen state S,
 * while one step form is shared by all applicants and has to be started anew for each.
 */
import { refusal } from '../../core/access/access'
import { stored } from '../../core/kinds/references'
import { said, shortFor } from '../../core/language/language'
import { plain } from '../../core/money/money'
import { allBy, byId } from '../../core/records/records'
import { action, onClick } from '../../core/ui/actions'
import { cancelButton, closeAllModals, openModal, toast } from '../../core/ui/dialogs'
import { drawFacts } from '../../core/ui/facts'
import { choose } from '../../core/ui/forms/choose'
import { form } from '../../core/ui/forms/form'
import { named, textsIn } from '../../core/ui/forms/options'
import { recordDialog } from '../../core/ui/forms/records'
import { list } from '../../core/ui/list/list'
import { CO, fdate, S } from '../../core/ui/state'
import { today } from '../../core/values/dates'
import { type Html, html, typed } from '../../core/values/html'
import { num } from '../../core/values/values'
import { employeeDialog } from '../../payroll/screens/employee.view'
import { STAFF_TABS } from '../../payroll/screens/staff.view'
import {
  type Applicant,
  appHire,
  appMove,
  appSave,
  HIRE_STAGES,
  type Hiring,
  hrJobSave,
  isInPlay,
  type JobOpening,
  newApplicant,
  newOpening,
  offered,
  openings,
  type Stage,
} from './hiring'

declare module '../../core/ui/state' {
  interface ScreenState {
    /** The opening whose applicants are shown, and how many of each stage. */
    hireJob?: string
    /**
     * One limit for all columns of the board; unset means the usual number.
     */
    hireRows?: number
  }
}

/** That of a book is something else. */
const called = () => shortFor('Opening', 'Job opening')

/**
 * The same right that hiring.ts demands; here it guards the actions and decides whether the forms
 * are drawn.
 */
const HIRING = { edit: 'hr' }
/**
 * Its keys have to be the statuses of JobOpening, because the table looks up label and colour by
 * status.
 */
const STATES = {
  open: { label: 'Open', color: '#15803d' },
  filled: { label: 'Filled', color: '#2563eb' },
  closed: { label: 'Closed', color: '#64748b' },
} as const

const applied = ({ id }: JobOpening) => allBy(CO().applicants, 'jobId', id)
const hired = (opening: JobOpening) => applied(opening).filter(({ stage }) => stage === 'Hired')
/**
 * A new opening has no status to choose yet; the dialog shows that field once the record exists.
 */
const isStored = ({ id }: JobOpening) => byId(CO().jobs, id) !== undefined

const jobDialog = recordDialog('jobs', {
  key: 'job',
  blank: newOpening,
  fields: [
    { key: 'title', label: 'Job title', width: 'wide' },
    { key: 'dept', label: 'Department', suggested: () => textsIn(CO().employees, 'dept').map(name => [name, '']) },
    { key: 'slots', label: 'Places', kind: 'number' },
    { key: 'salary', label: 'Salary offered (monthly)', kind: 'money' },
    {
      key: 'status',
      label: 'Status',
      options: () => Object.entries(STATES).map(([key, { label }]) => [key, label]),
      when: isStored,
    },
    { key: 'desc', label: 'Description', kind: 'area', width: 'full' },
  ],
  store(company, draft, changes) {
    hrJobSave(company, draft, changes)
    return undefined
  },
})

const SOURCES = ['Referral', 'LinkedIn', 'Job board', 'Walk-in', 'Agency']

const appDialog = recordDialog('applicants', {
  key: 'app',
  // Begins with the opening chosen on the board, provided that it is still open.
  blank: company => newApplicant(company, S.hireJob),
  fields: [
    { key: 'jobId', label: called, of: ['jobs'], only: ({ status }) => status === 'open', width: 'wide' },
    { key: 'name', label: 'Name' },
    { key: 'email', label: 'E-mail' },
    { key: 'phone', label: 'Phone' },
    { key: 'source', label: 'Source', suggested: () => SOURCES.map(name => [said(name), '']) },
    { key: 'expect', label: 'Salary expected', kind: 'money' },
    { key: 'score', label: 'Rating (0–5)', kind: 'number' },
    { key: 'notes', label: 'Notes', kind: 'area', width: 'full' },
  ],
  draw: form => html`
    ${form.draw()}
    <p class="muted">Keep CVs in Documents. Delete applicants who were not taken when you no longer need them (privacy).</p>`,
  store(company, draft, changes) {
    appSave(company, draft, changes)
    return undefined
  },
})

/**
 * Both parts of the dialog, moving and hiring, share this draft. The field from is not typed: it
 * holds the present stage, from which the choices are worked out.
 */
interface Step extends Hiring {
  from: Stage
  stage: Stage
  note: string
}

/** Where an applicant can be moved, beginning with what comes next. */
function following(stage: Stage): Stage[] {
  const at = HIRE_STAGES.indexOf(stage)
  // Later stages come first, then the earlier ones; the present one is left out, and Hired has its
  // own button. From Interview this gives Offer, Rejected, Applied, Screening.
  return [...HIRE_STAGES.slice(at + 1), ...HIRE_STAGES.slice(0, at)].filter(other => other !== 'Hired')
}

/**
 * The parts are drawn under separate headings. The basic salary asks for the payroll right, as
 * appHire does.
 */
const step = form<Step>('hire', [
  { key: 'stage', label: 'Move to', options: ({ from }) => named(following(from)), part: 'move' },
  { key: 'note', label: 'Note (needed for Rejected)', part: 'move' },
  { key: 'joinDate', label: 'Joining date', kind: 'date', part: 'hire' },
  { key: 'basic', label: 'Basic salary', kind: 'money', part: 'hire', access: { edit: 'payroll' } },
])

/**
 * Fills the shared form for one applicant. It has to run before his dialog is drawn, or the form
 * would still hold the draft of the one before.
 */
function begin(id: string) {
  const applicant = stored(CO(), 'applicants', id)
  const { stage: from } = applicant
  // The first choice is preset: after Applied that is Screening, but after Offer it is Rejected,
  // which needs a note.
  const [stage = from] = following(from)
  // An offer of 0 is shown as an empty box.
  step.start({ from, stage, note: '', joinDate: today(), basic: offered(CO(), applicant) || '' })
}

const move = action('appMove', HIRING, (id: string) => {
  const { stage, note } = step.draft()
  appMove(CO(), id, stage, note)
  // Starts over from the new stage, so that the choices fit it and the note is empty again.
  begin(id)
})

const hire = action('appHire', HIRING, (id: string) => {
  const { id: empId, name, code } = appHire(CO(), id, step.read())
  // Has to come before the employee's dialog opens, or that one would be closed as well.
  closeAllModals()
  employeeDialog.open(empId)
  toast(`${name} added as employee ${code} – complete the details`, 'ok')
})

const remove = action('appRemove', { right: 'del', ...HIRING }, async (id: string) => {
  await appDialog.del(id)
  // If the applicant is still there after the deletion was asked for, his dialog stays open.
  if (!byId(CO().applicants, id)) closeAllModals()
})

/**
 * Empty when the opening is not found.
 */
const jobOf = ({ jobId }: Applicant) => byId(CO().jobs, jobId)?.title ?? ''

/**
 * Shows the facts and the history to whoever may view; the forms are added while the applicant is
 * in play and the user may edit HR.
 */
function drawApplicant(applicant: Applicant): Html {
  const { id, email, phone, source, expect, notes, hist, empId } = applicant
  return html`
    ${drawFacts([
      ['E-mail', typed(email)],
      ['Phone', typed(phone)],
      ['Source', typed(source)],
      ['Salary expected', num(expect) > 0 && plain(CO(), expect)],
      ['Notes', typed(notes)],
      ['Employee record', empId && typed(byId(CO().employees, empId)?.name ?? '?')],
    ])}
    <section>
      <h3>History</h3>
      ${hist.map(({ d, s, by, note }) => html`<p class="muted" dir="auto">${fdate(d)} · ${s} · ${typed(by)}${note && html` – ${typed(note)}`}</p>`)}
    </section>
    ${
      isInPlay(applicant) &&
      !refusal(HIRING) &&
      html`
        ${step.draw('move')}
        <div><button class="btn" ${onClick(move, id)}>Move</button></div>
        <h3>Hire</h3>
        ${step.draw('hire')}`
    }`
}

const open = action('appOpen', { view: 'hr' }, (id: string) => {
  const applicant = stored(CO(), 'applicants', id)
  begin(id)
  // The applicant is fetched anew at each drawing, so a move or an edit shows up in the open
  // dialog. The title is worked out once, on opening.
  openModal([applicant.name, jobOf(applicant)].join(' · '), () => drawApplicant(stored(CO(), 'applicants', id)), {
    nofocus: true,
    // Also worked out anew, so the button for hiring goes away once the applicant is hired or
    // rejected.
    footer: () => html`
      <button class="btn quiet" ${onClick(remove, id)}>Delete</button>
      <button class="btn" ${onClick(appDialog.open, id)}>Edit</button>
      ${cancelButton('Done')}
      ${isInPlay(stored(CO(), 'applicants', id)) && html`<button class="btn pri" ${onClick(hire, id)}>Hire – make employee</button>`}`,
  })
})

/**
 * Keeps just the id; the board looks the opening up at each drawing.
 */
const showJob = action('hireJob', { view: 'hr' }, (id: string) => {
  S.hireJob = id
})

const MORE = 50
const showMore = action('hireMore', { view: 'hr' }, () => {
  // The first click goes from 50 to 100, the next to 150, in every column at once.
  S.hireRows = (S.hireRows ?? MORE) + MORE
})

/**
 * The rating is shown as stars: 3.6 gives four, and 0 or none gives nothing.
 */
const drawCard = (applicant: Applicant) => {
  const { id, name, score } = applicant
  return html`
    <button class="btn" ${onClick(open, id)}>
      <b dir="auto">${typed(name)}</b>
      <span class="muted small" dir="auto">${typed(jobOf(applicant))}${num(score) > 0 && ` · ${'★'.repeat(Math.round(num(score)))}`}</span>
    </button>`
}

/**
 * Answers false, which leaves the board out, as long as the company has no applicants.
 */
function drawBoard(): Html | false {
  // When nothing is chosen, or the opening is not found, the applicants of all openings are shown.
  const opening = byId(CO().jobs, S.hireJob)
  const { applicants } = CO()
  const shown = opening ? applied(opening) : applicants
  const most = S.hireRows ?? MORE
  // Each stage gets its column even if nobody is in it. Its heading counts everybody found, also
  // those beyond the limit.
  const stages = HIRE_STAGES.map(stage => ({ stage, found: shown.filter(applicant => applicant.stage === stage) }))
  return (
    applicants.length > 0 &&
    html`
      <section class="card">
        <header>
          <h2>Applicants</h2>
          ${choose({ id: 'hire-job', of: ['jobs'], chosen: opening?.id, hint: 'All openings', label: called() }, showJob)}
        </header>
        <div class="in board">${stages.map(
          ({ stage, found }) => html`
            <section>
              <h3>${stage} (${found.length})</h3>
              ${found.toReversed().slice(0, most).map(drawCard)}
              ${found.length > most && html`<button class="btn quiet" ${onClick(showMore)}>Show more</button>`}
            </section>`,
        )}</div>
      </section>`
  )
}

const jobs = list<JobOpening>({
  key: 'jobs',
  title: 'Openings',
  of: 'jobs',
  rows: () => CO().jobs,
  columns: [
    { key: 'title', label: called, value: ({ title }) => title },
    { key: 'dept', label: 'Department', value: ({ dept }) => dept },
    { key: 'slots', label: 'Places', kind: 'number', value: ({ slots }) => num(slots) },
    { key: 'applied', label: 'Applicants', kind: 'number', value: opening => applied(opening).length },
    { key: 'hired', label: 'Hired', kind: 'number', value: opening => hired(opening).length },
    {
      key: 'status',
      label: 'Status',
      kind: 'code',
      // The label is the value, so the cell is handed the word to draw, while the colour comes
      // from the status itself.
      value: ({ status }) => STATES[status].label,
      words: true,
      draw: (label, { status }) => html`<span class="pill" style="--c: ${STATES[status].color}">${label}</span>`,
    },
  ],
  add: () => ({ label: `+ ${called()}`, on: onClick(jobDialog.open) }),
  buttons: ['edit'],
  empty: 'No openings yet.',
})

export function install() {
  // Adds to a shared list, so a second call would add the tab twice.
  STAFF_TABS.push({
    key: 'hire',
    title: 'Recruitment',
    area: 'hr',
    order: 40,
    draw: tabs => html`${jobs.draw(tabs)} ${drawBoard()}`,
    list: jobs,
    // Offered while some opening is open, because the dialog lets no other be chosen and appSave
    // refuses an applicant without one.
    acts: () => [openings(CO()).length > 0 && { label: '+ Applicant', on: onClick(appDialog.open) }],
  })
}
