/*
 * Writes all data to one JSON file for download, encrypted if a password is given, and puts such a
 * file back in the place of the current data. A restore parses the file, unlocks it in a dialog if
 * it is encrypted, checks it, asks the user, keeps a safety copy and only then replaces the store.
 * The unlock dialog and its button share `locked`, which lives no longer than that dialog. The
 * date that a finished download leaves in the store's meta is what the weekly reminder goes by.
 */
import { currentUser, demand, Refusal, refusal, signedOut } from '../../core/access/access'
import { demandCrypto, PW_MIN } from '../../core/access/passwords'
import { audit } from '../../core/audit'
import { isDesktop } from '../../core/host'
import { JOBS } from '../../core/jobs'
import {
  backupFile,
  backupStats,
  checkBackup,
  type EncryptedBackup,
  isEncrypted,
  openBackup,
} from '../../core/saving/backup'
import { idbPut } from '../../core/saving/database'
import { FOR_ALL, restored } from '../../core/saving/restored'
import { snapshot, storeParts } from '../../core/saving/text'
import { CLOUD } from '../../core/serverlink'
import { chooseMeta, JV_VER, ST, type Store } from '../../core/store'
import { action, FILES, onClick, onFiles } from '../../core/ui/actions'
import { askConfirm, finish, mainButton, openDialogs, openModal, toast } from '../../core/ui/dialogs'
import { type Field, form } from '../../core/ui/forms/form'
import { saveFile } from '../../core/ui/output/save'
import { perform } from '../../core/ui/page'
import { CO } from '../../core/ui/state'
import { today } from '../../core/values/dates'
import { html } from '../../core/values/html'
import { allSaved, replaceStore } from '../boot.view'
import { MENU_ITEMS } from '../menu/menubar.view'
import { SET_CARDS } from '../settings.view'

/**
 * Shared by both download actions and the settings card, so the card goes away for whoever would
 * be refused the click.
 */
const EXPORT = { right: 'export', all: true } as const

interface BackupPassword {
  password: string
  again: string
}
const passwordFields: Field<BackupPassword>[] = [
  { key: 'password', label: 'Backup password (recommended)', kind: 'password' },
  { key: 'again', label: 'Password again', kind: 'password' },
]
const passwordForm = form('backupPw', passwordFields)

/**
 * An empty password is allowed and means a plain file: the length and the crypto support are only
 * checked when something was typed. The comparison comes first and also catches a password typed
 * in just one of the fields.
 */
const backupGo = action('backupGo', EXPORT, async () => {
  const { password, again } = passwordForm.read()
  if (password !== again) throw new Refusal('The two passwords are different', { field: 'again' })
  if (password && password.length < PW_MIN)
    throw new Refusal(`Backup password: ${PW_MIN}+ characters`, { field: 'password' })
  if (password) demandCrypto()
  await finish(download(password))
})

async function download(password: string) {
  // The topmost dialog serves as a token: if it was closed, or another one lies over it, by the
  // time the file is ready, the file is dropped without a message.
  const asked = openDialogs().at(-1)
  const file = await backupFile(ST, password)
  // With a password the name ends in `.encrypted.json`, without one in `.json`.
  const name = `quarlo-backup-${today()}${password && '.encrypted'}.json`
  // The user may have changed his mind.
  if (openDialogs().at(-1) !== asked || !(await saveFile(name, file, 'application/json'))) return
  // Only reached when `saveFile` reported success, so a save that was called off neither quiets
  // the reminder nor gets into the audit log.
  chooseMeta({ lastBackup: new Date().toISOString() })
  audit(CO(), 'Backup downloaded', password ? 'encrypted' : 'plain')
  toast(`Backup downloaded${password && ' (encrypted)'}`, 'ok')
}

const drawDownload = () => html`
  <div class="stack">
    <p>One file with every company, user and setting. Keep it somewhere safe (USB, cloud drive).</p>
    ${passwordForm.draw()}
    <p class="note">With a password the file is encrypted (AES-256). Without the password it cannot be opened – write it down. Leave empty for a plain file.</p>
  </div>`

export const backup = action('backup', EXPORT, () => {
  // Both fields begin empty whenever the dialog opens, so that a password from an earlier download
  // isn't used again unnoticed.
  passwordForm.start({ password: '', again: '' })
  openModal('Download backup', drawDownload, {
    footer: mainButton('Download', onClick(backupGo)),
  })
})

const BACKUPS = '.json,.qlb,application/json'
const RESTORE = { admin: 'Only the Admin can restore a backup' }

/** The company server would take the restored data for changes, or the other way round. */
function demandRestorable() {
  demand(RESTORE)
  if (CLOUD()?.on)
    throw new Refusal(
      'This device syncs with the company server. Switch the web portal off on this device first (Settings → Data), then restore.',
    )
}

/**
 * Turns a syntax error into a refusal the user can understand. It serves the chosen file and the
 * decrypted text alike, and answers `unknown` because valid JSON still need not be a backup:
 * `isEncrypted` and `checkBackup` find that out.
 */
function read(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    throw new Refusal('That file is not a valid backup')
  }
}

const restore = action('restore', RESTORE, async ([file]: File[]) => {
  // The list is empty when no file was chosen. Of several files only the first is taken.
  if (!file) return
  demandRestorable()
  const data = read(await file.text())
  if (!isEncrypted(data)) return restoreAsk(data, file.name)
  const text = await unlock(data)
  // Compared with `undefined`, which means that the user gave up. An empty text would still go to
  // `read` and be refused there with a message.
  if (text !== undefined) await restoreAsk(read(text), file.name)
})

/** The encrypted backup that is being opened, and its text as soon as the password was right. */
let locked: { backup: EncryptedBackup; text?: string } | undefined

const unlockForm = form<{ password: string }>('unlock', [
  { key: 'password', label: 'Backup password', kind: 'password' },
])

const restoreUnlock = action('restoreUnlock', RESTORE, async () => {
  // Held here because decrypting takes time: if the dialog is closed meanwhile, `locked` is
  // cleared or belongs to another file, and the late text lands in this old object, where nobody
  // reads it.
  const opening = locked
  if (!opening) return
  const open = async () => {
    // Stays unset when `openBackup` fails on the password, so closing the dialog after that
    // answers `undefined` and no restore follows.
    opening.text = await openBackup(opening.backup, unlockForm.read().password)
  }
  await finish(open())
})

/** Asks for the password until it is right. Answers nothing when the user changes his mind. */
const unlock = (backup: EncryptedBackup) =>
  new Promise<string | undefined>(answer => {
    locked = { backup }
    unlockForm.start({ password: '' })
    openModal('Encrypted backup', unlockForm.draw, {
      footer: mainButton('Open', onClick(restoreUnlock)),
      // The one place where the promise settles, however the dialog was closed. The text must be
      // read before `locked` is cleared.
      closed() {
        answer(locked?.text)
        locked = undefined
      },
    })
  })

/** Puts a backup in the place of all data, if the user agrees. Its file has this name. */
async function restoreAsk(data: unknown, name: string) {
  // Must come before the cast: up to here the data is whatever the file held, and the counts below
  // already rely on the shape of a store.
  const problem = checkBackup(data)
  if (problem) throw new Refusal(problem)
  const store = data as Store
  const { companies, records, users } = backupStats(store)
  // 1 gives "1 company", 3 gives "3 companies".
  const holds = `${companies} compan${companies > 1 ? 'ies' : 'y'}, ${records} records and ${users} user(s)`
  const question = `Replace ALL current data with this backup? It has ${holds}. A safety copy of the current data is kept first.`
  // In a browser there is no host to ask: `about` is undefined then and the question comes without
  // the extra `FOR_ALL` text.
  const about = await globalThis.desktop?.backupInfo()
  if (!(await askConfirm(question, 'Restore', about?.shared ? FOR_ALL : ''))) return
  // Throws if no copy could be kept, so the current data is never replaced without one.
  await keepSafetyCopy(name)
  // Asked a second time because the password, the question and the safety copy may have taken
  // minutes, in which sync could have been switched on or another user signed in.
  demandRestorable()
  await replaceStore(restored(store, ST))
  // Written after the replacement: an entry made earlier would have gone into the data that is
  // being replaced.
  audit(CO(), 'Backup restored', `${records} records`)
  toast(`Backup restored – ${records} records`, 'ok')
}

/** Keeps what is open before something takes its place: a backup with a name, for one. */
export async function keepSafetyCopy(name = '', done = 'restored') {
  let version: number
  // What changes meanwhile belongs into it, too.
  do {
    // `JV_VER` is an imported live binding, so the loop sees it move. If it is 41 here and a
    // change during the copy makes it 42, another copy is made; the loop ends once a copy went
    // through with no change beside it. A failed copy leaves the loop by throwing.
    version = JV_VER
    await safetyCopy(name).catch(({ message }) => {
      throw new Refusal(`Nothing was ${done}: no safety copy of the current data could be kept. ${message}`)
    })
  } while (version !== JV_VER)
}

/**
 * In a browser the copy goes into the database under one fixed key and the name isn't used; on the
 * desktop the host copies the data file and gets the name.
 */
async function safetyCopy(name: string) {
  if (!globalThis.desktop) {
    const parts = await storeParts(snapshot(ST))
    return idbPut('before-restore', { t: Date.now(), txt: parts.join('') })
  }
  // The host copies the file and not the memory, so changes still waiting to be written must reach
  // the disk first.
  await allSaved()
  // This message ends up behind the "Nothing was …" sentence of `keepSafetyCopy`.
  if (!(await globalThis.desktop.safetyCopy(name))) throw new Error('The data file could not be read.')
}

/** For menus: the user chooses the file first. */
export const chooseBackup = action('chooseBackup', RESTORE, () => {
  // A new input for each call, never put into the page. Choosing the same file twice thus still
  // fires `change`.
  const box = Object.assign(document.createElement('input'), { type: 'file', accept: BACKUPS })
  box.addEventListener('change', () => perform(() => restore([...(box.files ?? [])])))
  box.click()
})

const drawBackup = () => html`
  <section class="topic" id="backup">
    <div>
      <h2>Backup</h2>
      <p class="muted">Save everything for all companies to one file.</p>
    </div>
    <button class="btn" ${onClick(backup)}>Download backup</button>
  </section>`

const drawRestore = () => html`
  <section class="topic" id="restore">
    <div>
      <h2>Restore</h2>
      <p class="muted">Load a backup file. This replaces current data.</p>
    </div>
    <label class="btn">
      Choose backup file
      <input type="file" class="said" id="restoreFile" accept="${BACKUPS}" ${onFiles(restore, FILES)}>
    </label>
  </section>`

/**
 * Seven days in milliseconds: 7 × 24 × 60 × 60 × 1000. The tip about a second backup folder keeps
 * to the same span.
 */
export const WEEK = 604_800_000

let reminded = false

/** Nothing but the user's own backups protects what only a browser keeps. */
function remind() {
  if (reminded || isDesktop() || signedOut() || currentUser()?.role !== 'Admin') return
  // Set only after the checks above, so a run before the Admin has signed in doesn't use up the
  // one reminder of this page.
  reminded = true
  // Negated on purpose: a missing date parses to NaN, every comparison with NaN is false, and so
  // somebody who never made a backup is reminded too. Turned round to `>=` it would stay silent
  // for them.
  if (!(Date.now() - Date.parse(ST.meta.lastBackup ?? '') < WEEK))
    toast('No backup in the last 7 days – Settings → Data → Download backup', 'bad')
}

export function install() {
  MENU_ITEMS.push({ key: 'backup', label: 'Back up all data', on: onClick(backup) })
  // On the desktop `copies.view` adds its own item with this key, which restores through the host.
  if (!isDesktop()) MENU_ITEMS.push({ key: 'restore', label: 'Restore from backup', on: onClick(chooseBackup) })
  // The rights are asked at each drawing and not here, since nobody need be signed in when this
  // runs.
  SET_CARDS.push(
    { tab: 'data', draw: () => !refusal(EXPORT) && drawBackup() },
    { tab: 'data', draw: () => !refusal(RESTORE) && drawRestore() },
  )
  JOBS.push({ key: 'backupReminder', every: 2, run: remind })
}
