import { join } from 'node:path'
import { readConfig } from './config'
import { PROGRAM, SETTINGS } from './folders'
import { openLink } from './links'
import { answer } from './requests'
import { closeWindow, loadPage, openWindow } from './window/window'

const { closed } = await openWindow({
  profile: join(SETTINGS, 'window'),
  pages: join(PROGRAM, 'window'),
  answer,
  openLink,
})
await readConfig()
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, closeWindow)
await loadPage()
await closed
process.exit()
