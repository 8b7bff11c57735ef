/*
 * Adds two settings cards: the subject and text of the email message, and a library of saved notes
 * that starts new entries as “New note” with no text.
 */
import { html } from '../../core/values/html'
import { settingsRows } from '../../shell/settings/rows.view'
import { SET_CARDS, settingsForm } from '../../shell/settings.view'

const message = settingsForm('mailTexts', [
  { key: 'mailSubject', label: 'Subject', width: 'full' },
  { key: 'mailBody', label: 'Message', kind: 'area', width: 'full' },
])

const notes = settingsRows('noteLib', {
  fields: [
    { key: 'name', label: 'Name' },
    { key: 'text', label: 'Text', kind: 'area' },
  ],
  blank: { name: 'New note', text: '' },
  add: '+ Add saved note',
})

/**
 * The tokens have no dollar sign before the brace, so the template leaves them as plain text for
 * the user to read.
 */
const drawMessage = () => html`
  <section class="topic">
    <h2>Email message</h2>
    ${message()}
    <p class="muted">Tokens: {type} {number} {customer} {date} {due} {total} {company}</p>
  </section>`

const drawNotes = () => html`
  <section class="topic">
    <div><h2>Saved notes</h2><p class="muted">insert into any document with one click</p></div>
    <div class="stack">${notes()}</div>
  </section>`

export function install() {
  SET_CARDS.push({ tab: 'qr', draw: drawMessage }, { tab: 'lists', draw: drawNotes })
}
