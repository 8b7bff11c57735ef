import { join } from 'node:path'
import { readConfig } from './config'
import { backupAtEnd, startBackups } from './data/backups'
import { closeToOthers } from './data/datafile'
import { loadAhead } from './data/loading'
import { lastSave } from './data/saving'
import { ask } from './dialogs/dialogs'
import { PROGRAM, SETTINGS } from './folders'
import { maybeInstall } from './install'
import { openLink } from './links'
import { isOnlyOne } from './onlyone'
import { answer } from './requests'
import { findBrowser } from './window/browser'
import { closeWindow, loadPage, openWindow, showWindow } from './window/window'

async function start() {
  const exe = findBrowser()
  if (!(await isOnlyOne(showWindow))) return
  const window = openWindow({
    exe,
    profile: join(SETTINGS, 'window'),
    pages: join(PROGRAM, 'window'),
    answer,
    openLink,
  })
  try {
    await readConfig()
  } catch (error) {
    await ask({
      message: 'Quarlo ERP can’t start',
      detail: `${(error as Error).message}\n\nNothing was changed. Mend the file, or move it away to start with new settings.`,
      buttons: ['Close the program'],
      warning: true,
    })
    process.exit(1)
  }
  loadAhead()
  const { closed } = await window
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, closeWindow)
  if (!(await maybeInstall())) await loadPage()
  closeToOthers().catch(console.error)
  startBackups()
  await closed
  await Promise.race([lastSave.then(backupAtEnd), new Promise(late => setTimeout(late, LAST_WORK))])
}

/** How long the program may work on without its window, in ms. Until it ends, it can't be started again. */
const LAST_WORK = 60_000

/** Work on a drive that hangs would hold up the usual exit for ever. */
function end() {
  if (process.getActiveResourcesInfo().includes('FSReqPromise')) process.kill(process.pid, 'SIGKILL')
  process.exit()
}

start().then(end, error => {
  console.error(error.message)
  process.exit(1)
})
