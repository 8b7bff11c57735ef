/*
 * Draws the reviews tab: a list, a dialog for drafts and a window for reading reviews that were
 * submitted. Drafts are edited in the dialog, which either keeps them or submits them through
 * `revSave`. Later ones open read-only, with a field and a button for the employee's answer while
 * it is awaited. The rules themselves are in `revSave` and `revAck`; the screens only decide what
 * is offered.
 */
import { stored } from '../../core/kinds/references'
import { shortFor } from '../../core/language/language'
import { qfmt } from '../../core/money/money'
import { byId } from '../../core/records/records'
import { action, onClick, ROW } from '../../core/ui/actions'
import { cancelButton, closeModal, openModal, toast } from '../../core/ui/dialogs'
import { drawFacts } from '../../core/ui/facts'
import { form, tableOf } from '../../core/ui/forms/form'
import { recordDialog } from '../../core/ui/forms/records'
import { list } from '../../core/ui/list/list'
import { CO, fdate } from '../../core/ui/state'
import { type Html, html, typed } from '../../core/values/html'
import { num } from '../../core/values/values'
import { STAFF_TABS } from '../../payroll/screens/staff.view'
import {
  newGoal,
  newReview,
  type PerformanceReview,
  type ReviewGoal,
  revAck,
  revSave,
  revScore,
  revWord,
} from './reviews'

/**
 * One entry for each status of a review; the list looks up both the label and the colour here, so
 * a new status needs an entry too.
 */
const STATES = {
  draft: { label: 'Draft', color: '#64748b' },
  submitted: { label: 'Submitted – waiting for the employee', color: '#b45309' },
  acknowledged: { label: 'Acknowledged', color: '#15803d' },
} as const

/**
 * Shows a question mark where the employee can't be found, so that titles and the list can still
 * be drawn.
 */
const nameOf = ({ empId }: PerformanceReview) => byId(CO().employees, empId)?.name ?? '?'
const called = () => shortFor('Review', 'Performance review')
const titleOf = (review: PerformanceReview) => `${called()} · ${nameOf(review)} · ${review.period}`

/**
 * The keys are text, and '0' is the choice for a goal that nobody scored yet.
 */
const SCORES = [['0', '–'] as const, ...[1, 2, 3, 4, 5].map(score => [String(score), `${score} ★`] as const)]

const goals = tableOf<ReviewGoal, PerformanceReview>(() => ({
  blank: newGoal,
  add: '+ Goal',
  fields: [
    { key: 't', label: 'Goal / competence' },
    { key: 'w', label: 'Weight %', kind: 'number', letters: 10 },
    { key: 'score', label: 'Score', options: () => SCORES, letters: 8 },
  ],
}))

/** "Overall 3.60 – Exceeds expectations" */
const drawOverall = (overall: number | undefined) =>
  overall !== undefined && html`<p class="note">Overall <b>${overall.toFixed(2)}</b> – ${revWord(overall)}</p>`

const dialog = recordDialog('reviews', {
  key: 'rev',
  wide: true,
  blank: newReview,
  // A new review has no employee yet, so a title made from his name would show a question mark.
  title: review => (review.empId ? titleOf(review) : 'New performance review'),
  fields: [
    { key: 'empId', label: 'Employee', of: ['employees'], only: ({ status }) => status !== 'left' },
    { key: 'period', label: 'Period' },
    { key: 'goals', label: 'Goals (weight %, score 1–5)', table: goals },
    { key: 'strengths', label: 'Strengths', kind: 'area', width: 'full' },
    { key: 'improve', label: 'To improve', kind: 'area', width: 'full' },
  ],
  // Worked out from what the form holds now and not from the stored score, so it can show a result
  // before anything is saved.
  draw: form => html`${form.draw()} ${drawOverall(revScore(form.draft()))}`,
  save: 'Submit',
  keep: 'Save draft',
  // Both buttons end up here. `isKept` is the opposite of the `isDone` that `revSave` expects:
  // keeping a draft passes false, submitting passes true.
  store(company, draft, changes, isKept) {
    revSave(company, draft, !isKept, changes)
    return isKept ? 'Review saved' : 'Review submitted'
  },
})

const answer = form<{ comment: string }>('revAnswer', [
  { key: 'comment', label: 'Employee’s comment', kind: 'area', width: 'full' },
])

/**
 * If `revAck` refuses, it throws before the window is closed, so the comment is not lost and no
 * success is announced.
 */
const acknowledge = action('revAck', { edit: 'hr' }, (id: string) => {
  revAck(CO(), id, answer.read().comment)
  closeModal(true)
  toast('Review acknowledged', 'ok')
})

function drawReview(review: PerformanceReview): Html {
  // Here `overall` is the score stored with the review; nothing is worked out anew.
  const { goals, strengths, improve, overall, status, ack } = review
  return html`
    <div class="tbl">
      <table>
        <thead><tr><th>Goal / competence</th><th class="n">Weight %</th><th class="n">Score</th></tr></thead>
        <tbody>${goals.map(
          ({ t, w, score }) => html`
            <tr><td dir="auto">${typed(t)}</td><td class="n">${qfmt(CO(), num(w))}</td><td class="n">${num(score)} ★</td></tr>`,
        )}</tbody>
      </table>
    </div>
    ${drawOverall(overall)}
    ${drawFacts([
      ['Strengths', typed(strengths)],
      ['To improve', typed(improve)],
      [
        'Acknowledged',
        ack && html`${fdate(ack.d)} by ${typed(ack.by)}${ack.comment && html`: “${typed(ack.comment)}”`}`,
      ],
    ])}
    ${status === 'submitted' && answer.draw()}`
}

const open = action('revOpen', { view: 'hr' }, (id: string) => {
  // The form is shared by all reviews, so it is emptied first; otherwise a comment typed for one
  // could turn up under the next.
  answer.start({ comment: '' })
  // The body is a function that looks the review up again, so a redraw shows its present state and
  // not the one at opening.
  openModal(titleOf(stored(CO(), 'reviews', id)), () => drawReview(stored(CO(), 'reviews', id)), {
    wide: true,
    // The button is there only while the answer is awaited, matching what `revAck` accepts.
    footer: () => html`
      ${cancelButton('Close')}
      ${stored(CO(), 'reviews', id).status === 'submitted' && html`<button class="btn pri" ${onClick(acknowledge, id)}>Employee acknowledges</button>`}`,
  })
})

/**
 * Splits the row actions: drafts can be edited and deleted, the others can only be opened, so each
 * row offers either Edit or Open.
 */
const isDraft = ({ status }: PerformanceReview) => status === 'draft'

const reviews = list<PerformanceReview>({
  key: 'reviews',
  title: 'Reviews',
  of: 'reviews',
  rows: () => CO().reviews,
  // The latest created come first.
  order: () => ({ by: 'created', down: true }),
  columns: [
    { key: 'created', label: 'Begun', kind: 'date', value: ({ created }) => created, extra: true },
    { key: 'employee', label: 'Employee', value: nameOf },
    { key: 'period', label: 'Period', kind: 'code', value: ({ period }) => period },
    {
      key: 'overall',
      label: 'Overall',
      kind: 'number',
      // A review without a score gives false and not 0, which would look like a real and very low
      // result.
      value: ({ overall }) => overall ?? false,
      // Always two decimals, so 3.6 reads 3.60; without a score the cell stays empty.
      text: ({ overall }) => overall?.toFixed(2) ?? '',
    },
    { key: 'result', label: 'Result', value: ({ overall }) => revWord(overall), words: true },
    {
      key: 'status',
      label: 'Status',
      kind: 'code',
      // The value is the label and not the status key, so `draw` below receives the words ready to
      // show.
      value: ({ status }) => STATES[status].label,
      words: true,
      // The colour is handed to the style sheet as the variable `--c`.
      draw: (label, { status }) => html`<span class="pill" style="--c: ${STATES[status].color}">${label}</span>`,
    },
  ],
  add: () => ({ label: `+ ${called()}`, on: onClick(dialog.open) }),
  actions: [
    { key: 'edit', label: 'Edit', icon: 'pencil', on: onClick(dialog.open, ROW), when: isDraft },
    {
      key: 'view',
      label: 'Open',
      icon: 'eye',
      on: onClick(open, ROW),
      when: review => !isDraft(review),
    },
    { key: 'del', label: 'Delete', icon: 'trash-2', on: onClick(dialog.del, ROW), when: isDraft },
  ],
  buttons: ['edit', 'view'],
  foot: 'Goals with weights (total 100%) scored 1–5; the overall score is the weighted average.',
  empty: 'No reviews yet',
})

/**
 * Each call pushes the tab once more, so it has to be called just once.
 */
export function install() {
  STAFF_TABS.push({
    key: 'rev',
    title: 'Reviews',
    area: 'hr',
    order: 50,
    draw: reviews.draw,
    fill: true,
    list: reviews,
  })
}
