import { join } from 'node:path'
import { backupAtEnd, startBackups } from './backups'
import { readConfig } from './config'
import { PROGRAM, SETTINGS } from './folders'
import { answer } from './requests'
import { closeWindow, loadPage, openWindow } from './window/window'

const { closed } = await openWindow({
  profile: join(SETTINGS, 'window'),
  pages: join(PROGRAM, 'window'),
  answer,
  openLink: () => {},
})
await readConfig()
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, closeWindow)
await loadPage()
startBackups()
await closed
await backupAtEnd()
process.exit()
