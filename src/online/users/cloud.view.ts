/*
 * Lets an Admin connect the company data to a server, recover the Admin login, disconnect this
 * device and change the company secret. The window opens with the form filled from the stored
 * connection; confirming it hands the entries to switchOn and then opens the window afresh, so
 * that it shows the new state. What is drawn depends on the stored link and its on flag, and for
 * the secret also on the session token in CS.
 */
import { Refusal } from '../../core/access/access'
import { audit } from '../../core/audit'
import { isDesktop } from '../../core/host'
import { CLOUD } from '../../core/serverlink'
import { changeSettings } from '../../core/settings/changesettings'
import { firstSettings } from '../../core/settings/settings'
import { ST } from '../../core/store'
import { action, onChange, onClick, VALUE } from '../../core/ui/actions'
import { askConfirm, cancelButton, closeModal, finish, mainButton, openModal, toast } from '../../core/ui/dialogs'
import { form } from '../../core/ui/forms/form'
import { copyText } from '../../core/ui/output/copytext'
import { CO, ftime, SET } from '../../core/ui/state'
import { type Html, html } from '../../core/values/html'
import { CS, linkTo, setCloud } from '../link/link'
import setupFile from '../server/supabase-setup.sql?url'
import { signOutOnline } from '../sync/sync.view'
import { SHORTEST_SECRET, type Switching, switchOn } from './switching'
import { mfaRPC } from './twofactor.view'

/**
 * Adds the setting to the type only. Its first value comes from install below, so the two have to
 * change together.
 */
declare module '../../core/settings/settings' {
  interface Settings {
    /** Where users open the program in a browser. */
    portalUrl: string
  }
}

const ADMIN = { admin: 'Only the Admin can do this' }

/**
 * A link alone doesn't count: after switching off, it is still stored, but with on set to false.
 */
const isOn = () => CLOUD()?.on === true

/**
 * The keys are those of Switching, because cloudOn passes what the form reads straight to
 * switchOn.
 */
const linkForm = form<Switching>('cloud', [
  { key: 'url', label: 'Server URL', hint: 'https://…', width: 'full' },
  { key: 'key', label: 'Server key (anon public)', width: 'full' },
  { key: 'cid', label: 'Company code', draw: drawCode },
  {
    key: 'secret',
    label: `Company secret (${SHORTEST_SECRET}+ characters)`,
    kind: 'password',
    hint: 'only to recover the Admin login',
  },
  {
    key: 'password',
    label: 'Your Admin password (becomes your online password, 8+ characters)',
    kind: 'password',
    width: 'full',
  },
])

/** While the computers work together, it stays. */
function drawCode({ cid }: Switching): Html {
  // This field draws itself, so it has to report its changes through linkForm.set under the key
  // cid.
  return html`
    <div class="field"><label for="cloud-cid">Company code</label><input id="cloud-cid" value="${cid}" placeholder="made for you if empty" ${isOn() && 'readonly'} ${onChange(linkForm.set, 'cid', VALUE)}></div>`
}

/** The address of the program, if it came from one that others can open, too. */
export const portal = () => SET().portalUrl || (isDesktop() ? '' : location.origin + location.pathname)

/**
 * Clearing the field is allowed: portal() then falls back to the page's own address, or to none on
 * the desktop.
 */
const setPortal = action('setPortal', ADMIN, (address: string) => changeSettings(CO(), { portalUrl: address.trim() }))

const copyLink = action('copyPortalLink', ADMIN, () => copyText(linkTo(portal(), CLOUD() ?? {})))

/**
 * The link for users needs both an address and a connection. On a desktop where no address has
 * been entered, portal() is empty and that part is left out.
 */
function drawOn(): Html {
  // Somebody with both needsPw and pending set isn't listed; with needsPw alone, the name appears
  // in the warning.
  const waiting = ST.meta.users.filter(({ needsPw, pending }) => needsPw && !pending).map(({ name }) => name)
  const link = CLOUD()
  return html`
    <div class="form">
      <label class="full">Web portal address
        <input id="portalUrl" type="url" placeholder="https://…" value="${portal()}" ${onChange(setPortal, VALUE)}>
      </label>
      ${
        portal() &&
        link &&
        html`
          <label class="full">Portal link for your users (fills in the server and company code – each user still needs their own password)
            <input id="portalLink" readonly value="${linkTo(portal(), link)}">
          </label>
          <div><button class="btn low" ${onClick(copyLink)}>Copy link</button></div>`
      }
    </div>
    ${waiting.length > 0 && html`<p class="note warn">Online password still needed for: ${waiting.join(', ')} – open Settings → Users and set a password for each.</p>`}`
}

/**
 * The script is fetched only on the click. The toast waits for fetching and copying, so it doesn't
 * appear if either of them rejects.
 */
const copySetup = action('copySetup', ADMIN, async () => {
  await copyText(await (await fetch(setupFile)).text())
  toast('Copied – paste it into the SQL Editor and run it', 'ok')
})

function drawWindow(): Html {
  const last = CLOUD()?.lastSync
  return html`
    <div class="stack">
      <p>Put the company data on your own server (free Supabase project) so the <b>web portal</b>, every <b>computer</b> and <b>phones</b> work on the same books. Every person signs in with their <b>own</b> user name and password; the server checks the password and decides what each role may read and change.</p>
      <p>${isOn() ? html`<b class="good">● On</b> · last sync ${last ? ftime(last) : '—'}` : 'Off'}</p>
      ${isOn() && drawOn()}
      ${linkForm.draw()}
      <p class="muted small">The company secret is used only now (or to recover the Admin login). It is not stored on this device and never put in a link.</p>
      <p class="muted small">Run <b>supabase-setup.sql</b> once in Supabase → SQL Editor (it is in the package). Re-run it after updates – it is safe to run again. <button class="link" ${onClick(copySetup)}>Copy it</button></p>
    </div>`
}

export const cloudModal = action('cloudModal', ADMIN, () => {
  // The later spread wins: a stored connection overrides empApp key by key, and without one the
  // values of empApp remain.
  const { url, key, cid } = { ...SET().empApp, ...CLOUD() }
  // Secret and password start blank at every opening, also when cloudOn opens the window again, so
  // neither stays in the form.
  linkForm.start({ url: url ?? '', key: key ?? '', cid: cid ?? '', secret: '', password: '' })
  openModal('Web portal & cloud', drawWindow, {
    wide: true,
    // The on flag can be set while there is no session token, so changing the secret asks for
    // both. The last button runs cloudOn in either state; only its label and weight differ.
    footer: () => html`
      ${isOn() && html`<button class="btn quiet" ${onClick(cloudOff)}>Switch off on this device</button>`}
      ${isOn() && CS.token && html`<button class="btn quiet" ${onClick(secretModal)}>Change company secret</button>`}
      ${cancelButton()}
      <button class="btn${!isOn() && ' pri'}" ${onClick(cloudOn)}>${isOn() ? 'Recover Admin login' : 'Upload my data & switch on'}</button>`,
  })
})

const cloudOn = action('cloudOn', ADMIN, async () => {
  // The promise is kept because it is awaited twice: by way of finish, and then for its result.
  // That doesn't switch on twice. If finish rejects, the window isn't opened again and no toast
  // follows.
  const switching = switchOn(CO(), linkForm.read())
  await finish(switching)
  const { isDone, why, wasOn } = await switching
  // What comes next stands there, such as the link for the others.
  cloudModal()
  // Not done still means switched on, with the upload incomplete. When it is done, wasOn tells a
  // recovered login from a first upload.
  if (isDone) return toast(wasOn ? 'Admin login recovered' : 'Uploaded – web portal is ready', 'ok')
  const text = `Switched on, but the upload did not finish: ${why}.`
  toast(`${text} It will retry automatically – check the status at the bottom left.`, 'bad')
})

const cloudOff = action('cloudOff', ADMIN, async () => {
  const question = 'Stop syncing on this device? Data stays here and on the server.'
  if (!(await askConfirm(question, 'Switch off'))) return
  // Comes before the link is stored as off, since it reads link and token to end the session on
  // the server, then clears the token.
  signOutOnline()
  // The address, key and code stay, so cloudModal can fill them in next time. With on false,
  // syncSoon sets no more timers.
  setCloud({ ...CLOUD(), on: false })
  closeModal()
})

// The last way back ------------------------------------------------------------------------------------------------------

const secretForm = form<{ old: string; secret: string; again: string }>('secret', [
  { key: 'old', label: 'Current secret', kind: 'password', width: 'full' },
  { key: 'secret', label: `New secret (${SHORTEST_SECRET}+ characters)`, kind: 'password' },
  { key: 'again', label: 'New secret again', kind: 'password' },
])

const secretSave = action('secretSave', ADMIN, async () => {
  const { old, secret, again } = secretForm.read()
  // Both checks come before the server is asked. Two secrets that differ and are also too short
  // bring this message first.
  if (secret !== again) throw new Refusal('The two new secrets are different', { field: 'again' })
  if (secret.length < SHORTEST_SECRET)
    throw new Refusal(`Use ${SHORTEST_SECRET} or more characters`, { field: 'secret' })
  // If this rejects, neither the audit entry nor the toast follows.
  await finish(mfaRPC('ql_secret_change', { p_old: old, p_new: secret }))
  audit(CO(), 'Company secret changed')
  toast('Company secret changed', 'ok')
})

const secretModal = action('secretModal', ADMIN, () => {
  // Clears what was typed at an earlier opening, so that no secret turns up again.
  secretForm.start({ old: '', secret: '', again: '' })
  const draw = () => html`
    <div class="stack">
      <p>The company secret is the last way back if the Admin password is lost. Keep the new one offline (paper, password manager).</p>
      ${secretForm.draw()}
    </div>`
  openModal('Change company secret', draw, { footer: mainButton('Change', onClick(secretSave)) })
})

export function install() {
  firstSettings({ portalUrl: '' })
}
