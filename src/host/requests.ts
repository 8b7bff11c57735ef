import { basename, join } from 'node:path'
import type { HostRequests } from '../core/host'
import { backup, backupInfo, backupMirror, backupNow } from './data/backups'
import { dataFile } from './data/datafile'
import { chooseDataFolder, openFolder } from './data/datafolder'
import { encrypt, encryption, openSecret, sealSecret } from './data/encryption'
import { load } from './data/loading'
import { restoreBackup, restoreFile } from './data/restoring'
import { newer, save, take, takeNewer } from './data/saving'
import { ask } from './dialogs/dialogs'
import { chooseExportFolder, exportFile, quickExport, saveFile } from './exports'
import { PROGRAM, SETTINGS } from './folders'
import { chooseInbox, inboxDone, scanInbox } from './inbox'
import { createShortcut, installHere } from './install'
import { openLink } from './links'
import { allowHost, http } from './proxy'
import { aiConnection, aiSummary } from './summary'
import { dropUnsaved, keepUnsaved, keptUnsaved } from './unsaved'
import { drawPDF } from './window/pdf'
import { allowTools, changeLook, closeWindow, leavePage, loadPage, release } from './window/window'

type Later<Answer> = Answer | Promise<Answer>

/** What the host answers to each request. A text may come as its bytes. */
type Answers = {
  [Name in keyof HostRequests]: (
    ...args: Parameters<HostRequests[Name]>
  ) => Later<ReturnType<HostRequests[Name]> | (ReturnType<HostRequests[Name]> extends string ? Buffer : never)>
}

const requests: Answers = {
  load,
  save,
  take,
  newer,
  takeNewer,
  dataPath: dataFile,
  encryption,
  encrypt,
  seal: sealSecret,
  unseal: openSecret,
  createShortcut,
  install: installHere,
  leave: doubt =>
    release(async () => {
      if (!doubt) return true
      if (await ask({ message: doubt, buttons: ['Leave without saving', 'Stay'], usual: 1 })) return false
      await dropUnsaved().catch(console.error)
      return true
    }),
  keepUnsaved,
  keptUnsaved,
  async reload() {
    if (await leavePage()) await loadPage()
  },
  quit: closeWindow,
  look: changeLook,
  allowTools,

  pdf: page => drawPDF(page, { profile: join(SETTINGS, 'pdf'), pages: join(PROGRAM, 'window') }),
  saveFile,
  quickExport,
  chooseExportFolder,
  exportFile,
  chooseInbox,
  scanInbox,
  inboxDone,
  openLink,
  http,
  allowHost,
  aiSummary,
  aiConnection,
  chooseFolder: chooseDataFolder,
  openFolder,
  backupInfo,
  backupNow,
  safetyCopy: restored => backup('before-restore', basename(restored)),
  backupMirror,
  restoreBackup,
  restoreFile,
}

export function answer(name: string, args: unknown[]): unknown {
  if (!Object.hasOwn(requests, name)) throw new Error(`The program doesn’t know “${name}”`)
  return (requests[name as never] as (...args: unknown[]) => unknown)(...args)
}
