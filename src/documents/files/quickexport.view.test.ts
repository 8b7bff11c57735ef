/*
 * Checks that printing exports a PDF only for a user who chose a folder and switched that on, and
 * under his own id. A stub of the desktop keeps the settings by user and notes each export, while
 * the settings themselves are made through the real actions.
 */
import { expect, test, vi } from 'vitest'
import { signInAs } from '../../core/access/access'
import { newUser } from '../../core/access/users'
import { newCompany } from '../../core/company'
import type { DesktopBridge, QuickExport } from '../../core/host'
import { chooseMeta, openStore, storeWith } from '../../core/store'
import { CO } from '../../core/ui/state'
import { run } from '../../core/ui/testing'
import { install } from '../../modules'
import { makeDocument } from '../making'
import { docPrinted } from '../output/print.view'
import { storeDocument } from '../storing'

// Only a real browser lays papers out.
vi.mock('../../core/ui/output/pdf', () => ({
  htmlToPDF: async (_: unknown, name: string, { save }: { save: (name: string, file: Blob) => unknown }) =>
    save(name, new Blob(['%PDF'])),
}))

test('what somebody prints goes only into his own folder, and only if he wants that', async () => {
  const chosen: Record<string, QuickExport> = {}
  const exported: [name: string, user?: string][] = []
  vi.stubGlobal('desktop', {
    allowTools: async () => {},
    chooseExportFolder: async () => '/home/cashier',
    async quickExport(settings, user = '') {
      if (settings) chosen[user] = settings
      return chosen[user] ?? {}
    },
    // `push` answers the new length, so the first path is "1". An empty path would count as a
    // missing folder.
    exportFile: async (name, _, user) => `${exported.push([name, user])}`,
  } satisfies Partial<DesktopBridge>)
  // Quick Export installs itself only on the desktop, so the stub has to be there before.
  install()
  openStore(storeWith(newCompany({})))
  const users = ['Admin', 'Sales'].map(role => ({ ...newUser(role), id: role, name: role }))
  chooseMeta({ login: true, users })

  signInAs('Sales')
  await run('qeSettings')
  await run('qePick')
  await run('qeSet', 'onPrint', true)
  await run('qeSave')
  const doc = storeDocument(
    CO(),
    makeDocument(CO(), 'TI', { partyName: 'Amal', lines: [{ desc: 'Pen', qty: 1, price: 1 }] }),
  )
  // Runs what follows a print without printing, and awaits each step, so that exports are noted
  // before the checks.
  const print = async (user: string) => {
    signInAs(user)
    for (const follow of docPrinted) await follow(doc)
  }
  // Admin saved no settings, so he has no folder and nothing is exported.
  await print('Admin')
  expect(exported).toEqual([])
  await print('Sales')
  expect(exported).toEqual([[`${doc.number}.pdf`, 'Sales']])
})
