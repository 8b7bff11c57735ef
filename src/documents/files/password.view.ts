/*
 * Asks for the passwords of documents and lets users set, change or remove them. The gate added in
 * `install` holds a locked document back while `docPwAsk` shows its dialog, where `docPwOk` tries
 * what was typed. `docPwSet` opens the dialog for a new password and `docPwSave` stores it, while
 * Admin has a way of his own to remove one. Which passwords count as known is kept in
 * `./password`, and is forgotten whenever a user signs in or out.
 */
import { Refusal } from '../../core/access/access'
import { userSignedIn, userSignedOut } from '../../core/access/signin'
import { addAfter } from '../../core/records/lists'
import { byId } from '../../core/records/records'
import { typeName } from '../../core/trade/doctypes'
import type { Doc } from '../../core/trade/documents'
import { action, onClick, ROW } from '../../core/ui/actions'
import { askConfirm, closeModal, mainButton, openModal, toast } from '../../core/ui/dialogs'
import { form } from '../../core/ui/forms/form'
import { icon } from '../../core/ui/icons'
import { CO } from '../../core/ui/state'
import { html } from '../../core/values/html'
import { docGates, editing, getD, getFor, viewing } from '../access.view'
import { editorItems } from '../editor/options.view'
import { allDocs } from '../lists/alldocs.view'
import { docs } from '../lists/documents.view'
import { forgetPasswords, isLocked, install as keepSecret, setDocPassword, unlock } from './password'

const typed = form<{ password: string }>('openpw', [
  { key: 'password', label: 'Password', kind: 'password', width: 'full' },
])

const docPwOk = action('docPwOk', viewing, (id: string) => {
  // One in the recycle bin is there, too.
  unlock(CO(), byId(CO().bin, id) ?? getD(id), typed.read().password)
  // Reached only if `unlock` didn't throw. After a wrong password the dialog stays open, and the
  // promise of `docPwAsk` goes on waiting.
  closeModal(true)
})

/** Answers whether the user knows the password of a document. */
const docPwAsk = ({ id, type, number }: Doc) =>
  new Promise<boolean>(answer => {
    typed.start({ password: '' })
    openModal('Password', () => html`<p>${typeName(CO(), type)} <b>${number}</b> has a password.</p>${typed.draw()}`, {
      footer: mainButton('Open', onClick(docPwOk, id)),
      closed: answer,
    })
  })

interface NewPassword {
  password: string
  again: string
}

const chosen = form<NewPassword>('newpw', [
  { key: 'password', label: 'New password (empty = remove)', kind: 'password', width: 'full' },
  { key: 'again', label: 'Again', kind: 'password', width: 'full' },
])

const docPwSave = action('docPwSave', editing, async (id: string) => {
  if (!(await getFor('edit', id))) return
  const { password, again } = chosen.read()
  // Two empty fields are equal and pass, which removes the password. "abc" typed twice passes as
  // well, but `setDocPassword` then refuses it as too short, before the dialog closes.
  if (password !== again) throw new Refusal('The two passwords are not the same', { field: 'again' })
  setDocPassword(CO(), id, password)
  closeModal(true)
  toast('Saved', 'ok')
})

const docPwSet = action('docPwSet', editing, async (id: string) => {
  const doc = await getFor('edit', id)
  if (!doc) return
  chosen.start({ password: '', again: '' })
  const note = 'Anyone who opens, prints or deletes this document must type it. Admin can remove it.'
  openModal(
    doc.pw ? 'Change / remove password' : 'Set password',
    () => html`<p class="muted">${note}</p>${chosen.draw()}`,
    { footer: mainButton('Save', onClick(docPwSave, id)) },
  )
})

const docPwAdminRemove = action('docPwAdminRemove', { admin: 'Only Admin' }, async (id: string) => {
  // `getD` answers at once and can't wait for a dialog, so Admin removes a password without having
  // to know it.
  const { number } = getD(id)
  if (await askConfirm(`Remove the password of ${number}?`, 'Remove')) setDocPassword(CO(), id, '', ' by Admin')
})

export function install() {
  keepSecret()
  // Goes before the gates already in the list. It is asynchronous because the answer may have to
  // wait for the user; a document without a password, or with one typed already, passes without a
  // dialog.
  docGates.unshift(async doc => !isLocked(doc) || docPwAsk(doc))
  userSignedIn.push(forgetPasswords)
  userSignedOut.push(forgetPasswords)
  for (const { badges } of [docs, allDocs])
    badges.unshift(
      ({ pw }) => pw !== undefined && html`<span class="muted" title="Has a password">${icon('lock')}</span>`,
    )
  addAfter(docs.actions, 'hl', {
    key: 'pwoff',
    label: 'Remove password',
    icon: 'lock-open',
    on: onClick(docPwAdminRemove, ROW),
    // Asks whether there is a password, not whether the document is locked, so one that was opened
    // already can lose it too.
    when: ({ pw }) => pw !== undefined,
  })
  const head = 'This document'
  const on = ({ id }: Doc) => onClick(docPwSet, id)
  // Looks at the stored record, which is where `setDocPassword` writes, and not at the `pw` of the
  // document handed in.
  const hasOne = ({ id }: Doc) => byId(CO().docs, id)?.pw !== undefined
  editorItems.push(
    { head, label: 'Set password', stored: true, on, when: doc => !hasOne(doc) },
    { head, label: 'Password set', stored: true, on, when: hasOne },
  )
}
