/*
 * Shows and steers the backups that the desktop host makes by itself: making one now, choosing a
 * second folder, restoring a listed copy or a file from elsewhere. The host does the work; the
 * card draws what it last said about its backups, kept in `backups`, and the actions that change
 * them have that loaded again afterwards. A job reminds of a missing or failing second folder. In
 * a browser neither the card nor the menu items appear.
 */
import { isAdmin, Refusal, signedOut } from '../../core/access/access'
import { type BackupInfo, isDesktop } from '../../core/host'
import { JOBS } from '../../core/jobs'
import { fmtNumber } from '../../core/money/money'
import { CLOUD } from '../../core/serverlink'
import { action, onClick } from '../../core/ui/actions'
import { toast } from '../../core/ui/dialogs'
import { fromHost } from '../../core/ui/fromhost'
import { icon } from '../../core/ui/icons'
import { drawButton } from '../../core/ui/list/table'
import { CO, ftime } from '../../core/ui/state'
import { html } from '../../core/values/html'
import { MENU_ITEMS } from '../menu/menubar.view'
import { SET_CARDS } from '../settings.view'
import { WEEK } from './backup.view'
import { openFolder } from './datafolder.view'

/**
 * Exported because switching encryption also changes what the card here must show.
 */
export const backups = fromHost(desktop => desktop.backupInfo())

export const bkNow = action('bkNow', {}, async () => {
  // Loaded again after a failure too, so the card doesn't keep an old state. Without a host the
  // whole chain gives `undefined`, which ends in the refusal below.
  const path = await globalThis.desktop?.backupNow().finally(backups.load)
  if (!path) throw new Refusal('Backup failed – the data file could not be read')
  toast('Backup saved', 'ok')
})

export const bkMirror = action(
  'bkMirror',
  { admin: 'Only an Admin can change the backup folder' },
  async (clear = false) => {
    // Needed for the comparison below: the message only comes when the answer names another folder
    // than before, not when the old one stayed.
    const before = await globalThis.desktop?.backupInfo()
    const folder = await globalThis.desktop?.backupMirror(clear).finally(backups.load)
    if (folder && folder !== before?.mirror) toast('Second backup folder set', 'ok')
  },
)

const RESTORE = { admin: 'Only an Admin can restore a backup' }

/**
 * Both ways of restoring call this before they turn to the host, so nothing is replaced while this
 * computer syncs.
 */
function demandUnlinked() {
  if (CLOUD()?.on) throw new Refusal('Switch web-portal sync off on this computer before restoring a backup')
}

const bkRestore = action('bkRestore', RESTORE, async (name: string) => {
  // There is no question to the user on this side before the host is called.
  demandUnlinked()
  await globalThis.desktop?.restoreBackup(name).finally(backups.load)
})

/** Restores a backup that the user seeks himself: on a USB stick, for one. */
export const restoreFile = action('restoreFile', RESTORE, async () => {
  demandUnlinked()
  await globalThis.desktop?.restoreFile()
})

/**
 * The first tag found anywhere in the file name decides: a name with `daily` in it gives "Daily
 * (start)". A name with none of them counts as made on closing.
 */
const KINDS = [
  ['hourly', 'Hourly'],
  ['daily', 'Daily (start)'],
  ['manual', 'Made by hand'],
  ['before-restore', 'Before a restore'],
  ['before-encryption', 'Before encryption change'],
] as const

/** When a copy was made, by the name of its file. */
export const bkKind = (name: string) => KINDS.find(([tag]) => name.includes(tag))?.[1] ?? 'On close'

/** How long ago a time was, in ms. */
export function ageText(time: number): string {
  // 0 stands for no copy yet; without this line it would be shown as decades ago.
  if (!time) return 'never'
  const minutes = Math.round((Date.now() - time) / 60_000)
  // A time slightly in the future gives negative minutes and also ends here.
  if (minutes < 2) return 'just now'
  if (minutes < 90) return `${minutes} minutes ago`
  const hours = Math.round(minutes / 60)
  // The limits keep the plural right: 89 minutes stay minutes, 90 round to 2 hours, 2879 minutes
  // are 48 hours and 2880 are 2 days, so "1 hours" or "1 days" can't come up.
  return minutes < 2880 ? `${hours} hours ago` : `${Math.round(hours / 24)} days ago`
}

const drawCopy = ({ name, size, time }: BackupInfo['list'][number]) => html`
  <tr id="copy-${name}">
    <td>${ftime(time)}</td>
    <td>${bkKind(name)}</td>
    <td class="n">${fmtNumber(CO(), size / 1024, 0)} KB</td>
    <td class="rowacts">
      ${drawButton('Restore', 'rotate-ccw', onClick(bkRestore, name))}
    </td>
  </tr>`

const drawCopies = (copies: BackupInfo['list']) => html`
  <details>
    <summary>${icon('chevron-down')} Restore one of the ${copies.length} copies</summary>
    <div class="tbl"><table>
      <thead><tr><th>Made</th><th>Kind</th><th class="n">Size</th><th><span class="said">Actions</span></th></tr></thead>
      <tbody>${copies.map(drawCopy)}</tbody>
    </table></div>
    <p class="muted">A safety copy of today's data is saved before a restore, so a restore can itself be undone.</p>
  </details>`

function drawMirror({ mirror, mirrorErr, mirrorOk }: BackupInfo) {
  if (!mirror)
    return html`<p class="muted">If this computer or its disk fails, the copies in the folder above are lost with it. Choose a folder on another disk or in OneDrive / Google Drive.</p>`
  // An error goes before the time of the last good copy, which may look recent although copying
  // has since failed.
  return mirrorErr
    ? html`<p class="warn">Last copy there FAILED: ${mirrorErr}</p>`
    : html`<p class="muted">Last copy there: ${ageText(mirrorOk)}</p>`
}

const drawSealed = () => html`
  <p class="warn">While the data file is encrypted, copies in a second folder open only on this computer, too. Keep a password-protected backup (.qlb) there as well.</p>`

/**
 * The list of copies to restore is left out for anyone but an Admin, as `bkRestore` would refuse
 * them anyway.
 */
const drawInfo = (about: BackupInfo) => html`
  <dl class="details">
    <dt>Backup folder</dt>
    <dd><bdi class="path">${about.dir}</bdi></dd>
    <dt>Last copy</dt>
    <dd>${ageText(about.last)} · ${about.list.length} copies kept</dd>
    <dt>Second backup folder (another disk, USB stick or a cloud-drive folder)</dt>
    <dd>${about.mirror ? html`<bdi class="path">${about.mirror}</bdi>` : 'Not set – recommended'}${drawMirror(about)}${about.sealed && drawSealed()}</dd>
  </dl>
  <div class="row">
    <button class="btn" ${onClick(bkNow)}>Back up now</button>
    <button class="btn" ${onClick(bkMirror)}>${about.mirror ? 'Change' : 'Choose'} second backup folder</button>
    ${about.mirror && html`<button class="btn" ${onClick(bkMirror, true)}>Stop second folder</button>`}
    <button class="btn" ${onClick(openFolder)}>Open data folder</button>
  </div>
  ${about.list.length > 0 && isAdmin() && drawCopies(about.list)}`

function drawBackups() {
  // Until the host has answered there is neither an answer nor a problem, so the default text
  // shows.
  const { answer, problem = 'Reading…' } = backups.heard()
  return html`
    <section class="topic" id="copies">
      <div>
        <h2>Automatic backups on this computer</h2>
        <p class="muted">Every change is saved to the data file at once. Verified copies are made automatically: when the program starts (daily), every hour while you work, when it closes and before any restore.</p>
      </div>
      ${answer ? drawInfo(answer) : html`<p>${problem}</p>`}
    </section>`
}

/**
 * The key in `localStorage` for when the tip was last shown. It belongs to this computer and isn't
 * part of the company data.
 */
const NAG = 'qlMirrorNag'

let reminded = false

/** One disk isn't safe enough for the books of years. */
async function remind() {
  // The host may still be making the first copy of the day.
  if (reminded || performance.now() < 9000 || signedOut() || !globalThis.desktop) return
  // Set before the host is asked: a second run during the wait would otherwise show the same
  // messages again. Runs in the first 9 seconds of the page return above without setting it, so a
  // later one still does the check.
  reminded = true
  const { mirror, mirrorErr } = await globalThis.desktop.backupInfo()
  // With nothing stored, `Number(null)` is 0, which is far more than a week ago, so the tip comes
  // the first time. After that it comes once a week at most.
  if (!mirror && isAdmin() && Date.now() - Number(localStorage.getItem(NAG)) > WEEK) {
    localStorage.setItem(NAG, String(Date.now()))
    toast('Tip: set a second backup folder (Settings → Backup & data) so a disk failure cannot lose your data', 'ok')
  }
  // Not only for Admins and not held back for a week: a failing folder is reported once per page
  // load to whoever is signed in.
  if (mirrorErr) toast(`The second backup folder could not be written: ${mirrorErr}`, 'bad')
}

export function install() {
  SET_CARDS.push({ tab: 'data', draw: () => isDesktop() && drawBackups() })
  if (isDesktop())
    MENU_ITEMS.push(
      { key: 'copy', label: 'Make a backup now', on: onClick(bkNow) },
      { key: 'restore', label: 'Restore from backup', on: onClick(restoreFile) },
      { key: 'mirror', label: 'Second backup folder (USB / cloud drive)…', on: onClick(bkMirror) },
    )
  JOBS.push({ key: 'mirrorReminder', every: 3, run: remind })
}
