/*
 * Lets an Admin switch the encryption of the desktop's data file on and off and explains what that
 * means for shared folders and backups. The host encrypts; the card draws the state it last
 * reported, and `encSet` has that state loaded again after a change.
 */
import { isAdmin } from '../../core/access/access'
import { audit } from '../../core/audit'
import type { EncryptionStatus } from '../../core/host'
import { action, onClick } from '../../core/ui/actions'
import { askConfirm, toast } from '../../core/ui/dialogs'
import { fromHost } from '../../core/ui/fromhost'
import { CO } from '../../core/ui/state'
import { type Html, html } from '../../core/values/html'
import { SET_CARDS } from '../settings.view'
import { backups } from './copies.view'

const status = fromHost(desktop => desktop.encryption())

/**
 * `MacIntel` gives "Mac", `Linux x86_64` gives "Linux", and whatever begins otherwise, like
 * `Win32`, counts as Windows.
 */
const system = () => /^Mac|^Linux/.exec(navigator.platform)?.[0] ?? 'Windows'

const question = () =>
  `Encrypt the data file on this computer? Make a password-protected backup (.qlb) first – if this ${system()} user is lost, the file cannot be opened.`

const encSet = action('encSet', { admin: 'Only an Admin can encrypt the data file' }, async (on: boolean) => {
  const { desktop } = globalThis
  // Only turning it on needs a confirmation, because only then can the file be lost together with
  // the user account.
  if (!desktop || (on && !(await askConfirm(question(), 'Turn on')))) return
  // `finally` waits for both reloads but hands on the answer of `encrypt`. The backups are loaded
  // too, since their card warns about encrypted copies. If encrypting fails, the cards are still
  // brought up to date, but nothing is written to the audit log.
  const { sealed } = await desktop.encrypt(on).finally(() => Promise.all([status.load(), backups.load()]))
  audit(CO(), `Data file encryption ${on ? 'on' : 'off'}`)
  // `sealed` tells whether the file itself is encrypted already. It can lag behind `on`, and the
  // message then promises no more than "On".
  const done = sealed ? 'Encrypted – a backup was made first' : 'On'
  toast(on ? done : 'Encryption off – the file is plain again', 'ok')
})

const drawState = ({ on, sealed }: EncryptionStatus) =>
  on
    ? html`<p><b class="good">On</b> – the file ${sealed ? 'is' : 'will be'} encrypted (AES-256). Only this ${system()} user on this computer can open it.</p>`
    : html`<p><b>Off</b> – the data file is plain JSON: anyone who copies it can read it.</p>`

const drawMissing = (backend: string) => html`
  <p class="warn">Not available here: this computer has no protected key store${backend === 'basic_text' && ' (Linux without a keyring – install GNOME Keyring or KWallet)'}.</p>`

function drawEncryption(): Html | false {
  const { answer, problem } = status.heard()
  // When the host can't tell the state, the whole card is left out instead of offering a switch
  // that may be wrong.
  if (problem !== undefined) return false
  // Before the answer both count as false, which keeps the button disabled. Once encryption is on,
  // the button works even without a key store, so that it can still be turned off.
  const { on = false, available = false } = answer ?? {}
  return html`
    <section class="topic" id="encryption">
      <div>
        <h2>Encrypt the data file on this computer</h2>
        ${answer ? drawState(answer) : html`<p class="muted">Checking…</p>`}
        ${answer && !available && drawMissing(answer.backend)}
        ${answer?.custom && html`<p>Your data folder is a chosen / shared folder. If other computers open the same file, keep this off – they cannot read a file encrypted on this computer.</p>`}
        <p class="muted">If ${system()} is reinstalled or this user account is lost, an encrypted file cannot be opened. Keep password-protected backups (.qlb) somewhere else. Automatic backups in the backups folder are encrypted the same way. Older ones that are not encrypted stay readable for anyone who copies them.</p>
      </div>
      <button class="btn" ${!on && !available && 'disabled'} ${onClick(encSet, !on)}>${on ? 'Turn off' : 'Turn on'}</button>
    </section>`
}

export function install() {
  SET_CARDS.push({ tab: 'data', draw: () => globalThis.desktop !== undefined && isAdmin() && drawEncryption() })
}
