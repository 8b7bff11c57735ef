/*
 * Lets a user turn two-factor sign-in on or off, and an Admin switch it off for others. The server
 * holds the state; `heard` keeps its last answer with the token it was given to. Drawing the card
 * or the dialog calls `ask` when that answer is too old or belongs to another token, and `ask`
 * draws again once it knows more. Turning it on takes two calls: `mfaSetup` fetches the key, and
 * `mfaConfirm` sends a code made with it and shows the recovery codes.
 */
import { currentUser } from '../../core/access/access'
import { audit } from '../../core/audit'
import { byId } from '../../core/records/records'
import { CLOUD } from '../../core/serverlink'
import { ST } from '../../core/store'
import { action, onClick } from '../../core/ui/actions'
import { askConfirm, closeModal, dialogButtons, finish, mainButton, openModal, toast } from '../../core/ui/dialogs'
import { form } from '../../core/ui/forms/form'
import { saveFile } from '../../core/ui/output/save'
import { renderSoon } from '../../core/ui/page'
import { CO, SET } from '../../core/ui/state'
import { type Html, html, typed } from '../../core/values/html'
import { qrImage } from '../../printing/payqr'
import { SET_CARDS } from '../../shell/settings.view'
import { CS, cloudRPC } from '../link/link'
import { askCode } from './codes.view'

/** Calls the company server for the signed-in user. */
export const mfaRPC = <Answer>(fn: string, args: object = {}) =>
  cloudRPC<Answer>(CLOUD() ?? {}, fn, { p_token: CS.token, ...args })

interface Status {
  on: boolean
  codes_left: number
  /** Only Admins are told. */
  users?: { uid: string; name: string; on: boolean }[]
}

/** What the server said last, and to whom. */
let heard: { token: string | null; at: number; status?: Status; problem?: string } | undefined

/**
 * In milliseconds, so an answer is good for one minute.
 */
const FRESH = 60_000

async function ask() {
  // Remembered, because somebody else may have signed in by the time the answer comes.
  const { token } = CS
  // Set before the call goes out: drawings in the meantime see a fresh `at` and don't ask again.
  // The old status stays visible for the same token, but is dropped for another one.
  heard = { ...(heard?.token === token && heard), token, at: Date.now() }
  // A failure becomes a `problem` instead of an exception, as `drawStatus` and `mfaConfirm` don't
  // wait for this promise.
  const found = await mfaRPC<Status>('ql_mfa_status').then(
    status => ({ status }),
    ({ message }) => ({ problem: message }),
  )
  // An answer meant for an earlier sign-in is thrown away.
  if (token !== CS.token) return
  // Holds either a status or a problem, so a failed call also removes the older status. With the
  // new `at`, the drawing that follows doesn't ask again.
  heard = { token, at: Date.now(), ...found }
  renderSoon()
}

// Turning it on ----------------------------------------------------------------------------------------------------------

const codeForm = form<{ code: string }>('mfa', [{ key: 'code', label: 'Code from the app' }])

const mfaSetup = action('mfaSetup', {}, async () => {
  // This fetches the key for the app; `ql_mfa_confirm` must follow with a code before the dialog
  // says that it is on.
  const { uri, secret } = await mfaRPC<{ uri: string; secret: string }>('ql_mfa_begin')
  const picture = qrImage(uri)
  codeForm.start({ code: '' })
  // The key is shown in groups of four for typing by hand: ABCDEFGHIJ becomes ABCD EFGH IJ. If
  // there is no picture, the key alone is shown.
  const draw = () => html`
    <div class="stack">
      <ol>
        <li>Open an authenticator app on your phone, such as the one that came with it.</li>
        <li>Scan this code, or type the key by hand.</li>
        <li>Type the 6-digit code the app shows.</li>
      </ol>
      ${picture && html`<img src="${picture}" width="220" height="220" alt="QR code for the authenticator app">`}
      <p>Key: <b>${secret.match(/.{1,4}/g)?.join(' ')}</b></p>
      ${codeForm.draw()}
    </div>`
  openModal('Turn on two-factor sign-in', draw, { footer: mainButton('Turn on', onClick(mfaConfirm)) })
})

/** For the day when the phone is lost. They are kept nowhere here. */
let codes: readonly string[] = []

const mfaConfirm = action('mfaConfirm', {}, async () => {
  // Wrapped in a function, so that `finish` gets one promise covering both the call and the
  // storing of `codes`.
  const confirm = async () => {
    ;({ codes } = await mfaRPC<{ codes: string[] }>('ql_mfa_confirm', { p_code: codeForm.read().code.trim() }))
  }
  await finish(confirm())
  audit(CO(), 'Two-factor sign-in turned on')
  // Not awaited, so the recovery codes appear without waiting for the new status.
  void ask()
  const draw = () => html`
    <div class="stack">
      <p><b>Two-factor sign-in is on.</b> Keep these codes somewhere safe – each one signs you in once if you lose your phone. They are not shown again.</p>
      <ul class="codes">${codes.map(code => html`<li>${code}</li>`)}</ul>
    </div>`
  openModal('Save your recovery codes', draw, {
    footer: () => html`
      <button class="btn" ${onClick(saveCodes)}>Download</button>
      <button class="btn pri" ${onClick(closeModal, true)}>I have saved them</button>`,
    // The codes leave memory when the dialog closes. Until then they must stay in `codes`, because
    // both the drawing and the download read them from there.
    closed: () => {
      codes = []
    },
  })
})

const saveCodes = action('saveCodes', {}, () => {
  // Nothing to save once the dialog has been closed.
  if (!codes.length) return
  const title = `Quarlo ERP – recovery codes for ${currentUser()?.name} (${SET().name})`
  const text = `${title}\nEach code works once if you lose your phone.\n\n${codes.join('\n')}`
  return saveFile('quarlo-recovery-codes.txt', text, 'text/plain')
})

// Turning it off ---------------------------------------------------------------------------------------------------------

const mfaOff = action('mfaOff', {}, async () => {
  const code = await askCode(currentUser()?.name ?? '')
  // No code, no call: the sign-in stays as it is.
  if (!code) return
  await mfaRPC('ql_mfa_off', { p_code: code })
  audit(CO(), 'Two-factor sign-in turned off')
  toast('Two-factor sign-in is off', 'ok')
  await ask()
})

const mfaReset = action('mfaReset', { admin: 'Only an Admin can manage users.' }, async (id: string) => {
  // Falls back on the id for somebody the server lists but this computer doesn't know.
  const name = byId(ST.meta.users, id)?.name ?? id
  const question = `Switch off two-factor sign-in for ${name}? Do this only when they lost their phone and their recovery codes.`
  if (!(await askConfirm(question, 'Switch off'))) return
  // Here `p_uid` says whom it concerns and the code is empty, whereas `mfaOff` sends the user's
  // own code and no id.
  await mfaRPC('ql_mfa_off', { p_code: '', p_uid: id })
  audit(CO(), 'Two-factor sign-in reset', name)
  toast('Switched off – they sign in with their password and can turn it on again', 'ok')
  await ask()
})

// The card ---------------------------------------------------------------------------------------------------------------

function drawOwn({ on, codes_left: left }: Status): Html {
  if (!on)
    return html`
      <p><b>Off</b> for you. With it on, signing in to the web portal also needs a 6-digit code from your phone – a stolen password alone is not enough.</p>
      <div><button class="btn" ${onClick(mfaSetup)}>Turn on</button></div>`
  return html`
    <p><b>On</b> for you · ${left} recovery code${left !== 1 && 's'} left</p>
    <div><button class="btn" ${onClick(mfaOff)}>Turn off</button></div>`
}

/**
 * The button stands in rows that are on, except the Admin's own: for himself he uses “Turn off”,
 * which asks for a code.
 */
const drawUsers = (users: NonNullable<Status['users']>) => html`
  <div class="tbl"><table>
    <thead><tr><th>User</th><th>Two-factor</th><th><span class="said">Actions</span></th></tr></thead>
    <tbody>
      ${users.map(
        ({ uid, name, on }) => html`
          <tr id="mfa-${uid}">
            <td dir="auto">${typed(name)}</td>
            <td>${on ? 'On' : 'Off'}</td>
            <td>${on && uid !== currentUser()?.id && html`<button class="btn low" ${onClick(mfaReset, uid)}>Switch off (lost phone)</button>`}</td>
          </tr>`,
      )}
    </tbody>
  </table></div>`

/**
 * After an offline sign-in the link is on but there is no token, and the server couldn't tell
 * whose status is wanted.
 */
const isOnline = () => CLOUD()?.on === true && CS.token !== null

function drawStatus(): Html {
  // `ask` runs up to its first wait at once, so the next line already reads the renewed `heard`.
  // An outdated status of the same user stays on show until the answer comes, instead of
  // “Checking…”.
  if (heard?.token !== CS.token || Date.now() - heard.at > FRESH) void ask()
  const { status, problem } = heard ?? {}
  return status ? drawOwn(status) : html`<p>${problem ? `Not available: ${problem}` : 'Checking…'}</p>`
}

/**
 * The list of users follows the user's own status if the server sent one. It is read after
 * `drawStatus`, which may just have dropped what another token was told.
 */
const drawCard = () =>
  isOnline() &&
  html`
    <section class="stack" id="mfaCard">
      <h2>Two-factor sign-in</h2>
      ${drawStatus()}
      ${heard?.status?.users && drawUsers(heard.status.users)}
    </section>`

/** For those who can't open Settings. */
const mfaModal = action('mfaModal', {}, () =>
  openModal('Two-factor sign-in', () => html`<div class="stack">${drawStatus()}</div>`),
)

export function install() {
  dialogButtons.push({
    dialog: 'myPw',
    // Decided at each drawing, so the button is there just while the user is online.
    draw: () => isOnline() && html`<button class="btn quiet" ${onClick(mfaModal)}>Two-factor sign-in…</button>`,
  })
  SET_CARDS.push({ tab: 'users', draw: drawCard })
}
