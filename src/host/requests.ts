import { join } from 'node:path'
import type { HostRequests } from '../core/host'
import { dataFile } from './datafile'
import { ask } from './dialogs'
import { PROGRAM, SETTINGS } from './folders'
import { createShortcut, installHere } from './install'
import { load } from './loading'
import { save, take } from './saving'
import { drawPDF } from './window/pdf'
import { changeLook, closeWindow, leavePage, loadPage, release } from './window/window'

type Later<Answer> = Answer | Promise<Answer>

/** What the host answers to each request. A text may come as its bytes. */
type Answers = {
  [Name in keyof HostRequests]: (
    ...args: Parameters<HostRequests[Name]>
  ) => Later<ReturnType<HostRequests[Name]> | (ReturnType<HostRequests[Name]> extends string ? Buffer : never)>
}

const requests: Partial<Answers> = {
  load,
  save,
  take,
  dataPath: dataFile,
  createShortcut,
  install: installHere,
  async leave(doubt) {
    release(!doubt || (await ask({ message: doubt, buttons: ['Close anyway', 'Stay'], usual: 1 })) === 0)
  },
  async reload() {
    if (await leavePage()) await loadPage()
  },
  quit: closeWindow,
  look: changeLook,

  pdf: page => drawPDF(page, { profile: join(SETTINGS, 'pdf'), pages: join(PROGRAM, 'window') }),
}

export function answer(name: string, args: unknown[]): unknown {
  if (!Object.hasOwn(requests, name)) throw new Error(`The program doesn’t know “${name}”`)
  return (requests[name as never] as (...args: unknown[]) => unknown)(...args)
}
