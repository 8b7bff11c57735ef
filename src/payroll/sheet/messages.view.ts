/*
 * Draws the window for sending salary messages by WhatsApp, and lets the texts be edited in it.
 * Rows come from the selection of the sheet, cut down to those with a paid amount in the month's
 * run, and each gets a link with its finished message. Changes to texts and languages are saved at
 * once, so the links follow them when the window is drawn again. Opening a link is noted twice: in
 * the screen state for the button, and in the audit.
 */
import { audit } from '../../core/audit'
import { byId } from '../../core/records/records'
import { changeSettings } from '../../core/settings/changesettings'
import type { PayrollSettings } from '../../core/staff'
import { action, CHECKED, onChange, onClick, VALUE } from '../../core/ui/actions'
import { openModal } from '../../core/ui/dialogs'
import { CO, money, S, SET } from '../../core/ui/state'
import { type Html, html, typed } from '../../core/values/html'
import { chatLink, waNum } from '../../documents/output/messages'
import { paidOf } from '../pay/final'
import { selRows, sheetMonth, sheetRun } from './chosen.view'
import { MSG_LANGS, type MsgLang, msgLangs, msgText, salaryMsg } from './messages'

declare module '../../core/ui/state' {
  interface ScreenState {
    /** Who was told of his salary since the window was opened. */
    told?: readonly string[]
  }
}

const EDIT = { edit: 'payroll' }
/**
 * Merges only the top level of the payroll settings: a nested record passed here replaces the
 * stored one whole.
 */
const save = (changes: Partial<PayrollSettings>) => changeSettings(CO(), { payroll: { ...SET().payroll, ...changes } })

const msgSet = action('msgSet', EDIT, (lang: MsgLang, text: string) => {
  // The other languages are spread in first, or saving one text would drop theirs.
  save({ msg: { ...SET().payroll.msg, [lang]: text } })
})

const msgLang = action('msgLang', EDIT, (lang: MsgLang, on: boolean) => {
  const chosen = msgLangs(CO())
  // Goes through MSG_LANGS rather than appending, so the languages keep one order in the message:
  // with English and Arabic chosen, adding Urdu gives English, Urdu, Arabic.
  save({ msgLangs: (Object.keys(MSG_LANGS) as MsgLang[]).filter(key => (key === lang ? on : chosen.includes(key))) })
})

/** The link itself opens the chat. */
const waOpen = action('waOpen', { view: 'payroll' }, (id: string) => {
  // A new array each time; an employee opened twice is in it twice, which does no harm as it is
  // only searched.
  S.told = [...(S.told ?? []), id]
  audit(CO(), 'Salary message', byId(CO().employees, id)?.name ?? '')
})

const drawText = (lang: MsgLang): Html => html`
  <div class="field">
    <label class="tick"><input type="checkbox" id="msg-${lang}-on" aria-label="Send ${MSG_LANGS[lang]}" ${msgLangs(CO()).includes(lang) && 'checked'} ${onChange(msgLang, lang, CHECKED)}> ${MSG_LANGS[lang]}</label>
    <textarea id="msg-${lang}" aria-label="${MSG_LANGS[lang]} text" rows="3" dir="${lang === 'en' ? 'ltr' : 'rtl'}" ${onChange(msgSet, lang, VALUE)}>${msgText(CO(), lang)}</textarea>
  </div>`

function drawMessages(): Html {
  const run = sheetRun()
  // Without a run for the month everybody counts as paid nothing, so the list is empty and the
  // hint to pay first is shown.
  const paidTo = (id: string) => (run ? paidOf(CO(), run, id) : 0)
  const rows = selRows().filter(({ id }) => paidTo(id) > 0)
  const drawRow = ({ id, e }: (typeof rows)[number]) => {
    // phone2 goes before phone. If waNum makes no number of it, the row says so and has no link.
    const phone = e.phone2 || e.phone || ''
    const number = waNum(CO(), phone)
    const amount = paidTo(id)
    // A function, so that the message is put together only for rows that have a number.
    const link = () =>
      html`<a class="btn" target="_blank" rel="noopener" href="${chatLink(CO(), phone, salaryMsg(CO(), e, amount, sheetMonth()))}" ${onClick(waOpen, id)}>${S.told?.includes(id) ? '✓ Opened' : 'Send'}</a>`
    return html`
      <tr id="msg-${id}">
        <td dir="auto">${typed(`${e.code} ${e.name}`)}</td>
        <td>${number || html`<span class="bad">no number</span>`}</td>
        <td class="n">${money(amount)}</td>
        <td>${number && link()}</td>
      </tr>`
  }
  return html`
    <div class="stack">
      ${
        rows.length
          ? html`
            <p>Tap each button – WhatsApp opens with the message ready in English, Urdu and Arabic. Numbers come from “WhatsApp number” (or Phone) in each employee.</p>
            <div class="tbl"><table>
              <thead><tr><th>Employee</th><th>Number</th><th class="n">Paid</th><th><span class="said">Actions</span></th></tr></thead>
              <tbody>${rows.map(drawRow)}</tbody>
            </table></div>`
          : html`<p>No salaries paid yet for this month / selection. Pay first, then send messages.</p>`
      }
      <details>
        <summary><b>Edit message text</b> – use {name} {month} {amount} {company} {code}</summary>
        <div class="stack">${(Object.keys(MSG_LANGS) as MsgLang[]).map(drawText)}</div>
      </details>
    </div>`
}

export const shMsgs = action('shMsgs', { view: 'payroll' }, () => {
  // Emptied at each opening, so “✓ Opened” speaks of this opening only.
  S.told = []
  openModal('Salary messages · WhatsApp', drawMessages, { wide: true, nofocus: true })
})
