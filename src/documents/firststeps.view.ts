/*
 * Draws a card on the dashboard that leads a new company through its first entries. `steps` works
 * out from the current company what is done, and `drawSteps` numbers the steps and highlights the
 * next one. Nothing about progress is stored, so a step opens again when its data goes.
 */
import { type Html, html } from '../core/html'
import { mayClick, onClick } from '../core/ui/actions'
import { CO, SET } from '../core/ui/state'
import { num } from '../core/values'
import { dashCards } from '../shell/dashboard.view'
import { go } from '../shell/menu.view'
import { openSettings } from '../shell/settings.view'
import { newDoc } from './editor/draft.view'
import { defSale } from './making'

interface Step {
  name: string
  why: string
  on: Html
  done: boolean
}

/** What a new company needs, in the order in which it is easiest. */
function steps(): Step[] {
  const { accounts, items, customers, docs } = CO()
  // The company counts as done only with both address and tax number, and the money only once some
  // account has an opening balance other than zero. Steps that the user may not click are left out
  // at the end, so the numbers on the card have no gaps.
  return [
    {
      name: 'Your company',
      why: 'Address, tax number and logo stand on every paper',
      on: onClick(openSettings, 'company'),
      done: Boolean(SET().address && SET().taxId),
    },
    {
      name: 'Your money',
      why: 'What is in the till and at the bank today',
      on: onClick(go, 'acc'),
      done: accounts.some(({ opening }) => num(opening)),
    },
    {
      name: 'What you sell',
      why: 'Type your items in, or bring them from Excel',
      on: onClick(go, 'items'),
      done: items.length > 0,
    },
    {
      name: 'Your customers',
      why: 'With what they owe you already',
      on: onClick(go, 'cust'),
      done: customers.length > 0,
    },
    {
      name: 'Your first invoice',
      why: 'Ready to print or send in a minute',
      on: onClick(newDoc, defSale(CO())),
      done: docs.length > 0,
    },
  ].filter(({ on }) => mayClick(on))
}

function drawSteps(): Html | false {
  const left = steps()
  // The first document ends the card, even if other steps are still open.
  if (CO().docs.length || !left.length) return false
  // The first open step in order, not the one after the last done: with company and items done but
  // no money, it is "Your money".
  const next = left.find(({ done }) => !done)
  return html`
    <ol class="rows">${left.map(
      (step, at) => html`
        <li>
          <span class="mark" style="${step.done && '--c: #15803d'}">${step.done ? '✓' : at + 1}</span>
          <span>${step.name}<br><span class="muted small">${step.why}</span></span>
          <button class="btn ${step === next && 'pri'}" ${step.on}>${step.done ? 'Open' : 'Begin'}</button>
        </li>`,
    )}</ol>`
}

export function install() {
  dashCards.unshift({ key: 'start', of: 'dash', width: 8, title: 'Start here', draw: drawSteps })
}
