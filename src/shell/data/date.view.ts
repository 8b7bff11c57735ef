import { isDateOdd, trustDate } from '../../core/saving/clock'
import { ST } from '../../core/store'
import { action, onClick } from '../../core/ui/actions'
import { gates, renderSoon } from '../../core/ui/page'
import { html } from '../../core/values/html'
import { brand } from '../window.view'

const dateRight = action('dateRight', { signedOut: true }, trustDate)

const dayOf = (time: number) => new Date(time).toLocaleDateString(undefined, { dateStyle: 'full' })

const drawQuestion = () => html`
  <section class="card" id="askDate"><div class="in stack">
    <h1>${brand()}</h1>
    <h2>Is the date right?</h2>
    <p>This computer says that today is <b>${dayOf(Date.now())}</b>. Your data was last changed on <b>${dayOf(ST.meta.changedAt ?? 0)}</b>.</p>
    <p class="muted">If the date is wrong, set it in the settings of this computer: the program goes on by itself. Until then it makes and deletes nothing.</p>
    <div class="row"><button class="btn pri" ${onClick(dateRight)}>Yes, the date is right</button></div>
  </div></section>`

/** Settles as soon as the date is right, or the user says so. */
export async function dateIsRight() {
  for (; isDateOdd(); await new Promise(goOn => setTimeout(goOn, 500))) renderSoon()
}

export function install() {
  // Whoever signs in has documents made that are due: the question comes before.
  gates.unshift(() => (isDateOdd() ? drawQuestion() : undefined))
}
