/*
 * Lets the user ask about the books in a dialog and shows the last answers, the newest on top. The
 * text typed and the answers given live in the screen state `S`: `askType` fills `askQ`, `ask`
 * turns it into an entry of `asked`, and `drawAsking` reads both. Buttons that open the dialog are
 * put into `bandActs` at install.
 */
import { action, onClick, onEnter, onInput, VALUE } from '../core/ui/actions'
import { cancelButton, closeModal, openModal, typedIsOut } from '../core/ui/dialogs'
import { CO, S } from '../core/ui/state'
import { type Html, html } from '../core/values/html'
import type { ReportFilter } from '../reports/filter'
import { onReport, openRep } from '../shell/reportlinks.view'
import { bandActs } from '../shell/window.view'
import { type AssistantAnswer, askAnswer } from './questions'

/**
 * The answer is kept as it was given. Drawing the dialog again doesn't ask again, so an older
 * entry still shows the figures of its own moment.
 */
interface Asked {
  question: string
  answer: AssistantAnswer
}

declare module '../core/ui/state' {
  interface ScreenState {
    /** What is being asked, and what was asked last, the newest first. */
    askQ?: string
    asked?: readonly Asked[]
  }
}

const MOST = 8

const SAMPLES = [
  'What is our outstanding receivable?',
  'Which customers have overdue invoices?',
  'What were our top-selling products?',
  'Which expenses increased this month?',
  'What is our current cash position?',
  'Which products need replenishment?',
  'How profitable are our projects?',
]

/** Answers what stands in the field, or one of the samples. */
const ask = action('ask', {}, (sample?: string) => {
  // A sample goes before the field. The button and the Enter key pass none, so they ask what
  // `askType` has kept.
  const question = sample ?? S.askQ ?? ''
  // The ninth question drops the oldest. Places shift by one each time, so `asked0` is the id of
  // the newest entry and not of a certain question.
  S.asked = [{ question, answer: askAnswer(CO(), question) }, ...(S.asked ?? [])].slice(0, MOST)
  S.askQ = ''
  typedIsOut()
})

const askType = action('askType', {}, (text: string) => {
  S.askQ = text
})

/**
 * The dialog is closed first, so that it doesn't stay open over the report.
 */
const askRep = action('askRep', { view: 'rep' }, (key: string, filter: Partial<ReportFilter>) => {
  closeModal()
  openRep(key, filter)
})

/**
 * `kind` decides on the whole last row: an answer without it shows just its text and list, with
 * neither pill nor report button, even if `rep` is there.
 */
function drawAnswer({ question, answer: { txt, list = [], kind, forecast, rep } }: Asked, at: number): Html {
  return html`
    <section class="stack" id="asked${at}">
      <div>
        <p class="muted small" dir="auto">${question}</p>
        <p>${txt}</p>
      </div>
      ${list.length > 0 && html`<ul>${list.map(line => html`<li dir="auto">${line}</li>`)}</ul>`}
      ${
        kind &&
        html`
          <p class="row">
            <span class="pill" style="--c: ${forecast ? '#92400e' : '#166534'}">${kind}</span>
            ${rep && onReport(...rep) && html`<button class="link" ${onClick(askRep, ...rep)}>Open the report</button>`}
          </p>`
      }
    </section>`
}

const drawAsking = () => html`
  <div class="stack">
    <p class="muted">Answers come straight from your books, within your user's rights. The assistant never posts, approves or changes anything.</p>
    <div class="row fields">
      <input id="ask-q" aria-label="Question" placeholder="e.g. Which customers have overdue invoices?" dir="auto" value="${S.askQ}" ${onInput(askType, VALUE)} ${onEnter(ask)}>
      <button class="btn pri" ${onClick(ask)}>Ask</button>
    </div>
    <p class="small">${SAMPLES.map((sample, at) => html`${at > 0 && ' · '}<button class="link" ${onClick(ask, sample)}>${sample}</button>`)}</p>
    <div class="stack" aria-live="polite">${S.asked?.map(drawAnswer)}</div>
  </div>`

export const askOpen = action('askOpen', { view: ['dash', 'rep'] }, () =>
  openModal('Ask about your business', drawAsking, {
    wide: true,
    color: '#0f766e',
    start: 'ask-q',
    footer: () => cancelButton('Close'),
  }),
)

const askAct = () => ({ label: 'Ask', on: onClick(askOpen), title: 'Ask about your business' })

export function install() {
  // `unshift` puts both before the buttons that are already there. Among the reports the button
  // shows only while no report is open and `repHome` is `bi`.
  bandActs.unshift(
    { view: 'dash', act: askAct },
    { view: 'rep', act: () => !S.repOpen && S.repHome === 'bi' && askAct() },
  )
}
