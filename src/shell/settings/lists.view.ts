/*
 * Draws the lists of choices side by side on the Lists & stock tab. One form holds them all, but
 * each field is a part of its own, so that drawLists can put it under its own heading and note.
 */
import { changeSettings } from '../../core/settings/changesettings'
import type { Settings } from '../../core/settings/settings'
import { toast } from '../../core/ui/dialogs'
import { CO } from '../../core/ui/state'
import { html } from '../../core/values/html'
import { SET_CARDS, settingsForm } from '../settings.view'

/** What fields all over the program offer. */
const LISTS = [
  { key: 'expCats', label: 'Expense categories', note: 'used on expenses and the P&L' },
  { key: 'payTerms', label: 'Payment terms', note: 'shown on documents' },
  { key: 'shipTerms', label: 'Shipping terms', note: 'Incoterms or your own' },
] as const

/**
 * Takes the place of the usual save of settingsForm to add the message, which comes last so that a
 * change that throws isn't reported as saved.
 */
function save(changes: Partial<Settings>) {
  changeSettings(CO(), changes)
  toast('Saved', 'ok')
}

const lists = settingsForm(
  'lists',
  LISTS.map(({ key, label }) => ({
    key,
    label,
    kind: 'list',
    headed: true,
    width: 'full',
    part: key,
    hint: 'One per line',
  })),
  save,
)

const drawLists = () => html`
  <div class="halves" style="--half: 200px">
    ${LISTS.map(({ key, label, note }) => html`<section><h2>${label}</h2><p class="muted">${note}</p>${lists(key)}</section>`)}
  </div>`

export function install() {
  SET_CARDS.push({ tab: 'lists', draw: drawLists })
}
