/*
 * Checks what restoreBackup asks, with a mocked dialog and real files in a temporary home folder.
 * Both rounds set the data folder, write a small store, back it up and ask to restore it; the
 * warning about everybody's work may appear only where a folder was chosen.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'
import type { Question } from '../dialogs/dialogs'

const home = mkdtempSync(join(tmpdir(), 'restoring-'))
process.env.HOME = home
afterAll(() => rmSync(home, { recursive: true }))

/** Somebody who reads what he is asked, and changes his mind. */
const ask = vi.hoisted(() => vi.fn(async (_question: Question) => 1))
vi.mock('../dialogs/dialogs', () => ({ ask }))

const { changeConfig } = await import('../config')
const { makeBackup } = await import('./backups')
const { writeData } = await import('./datafile')
const { restoreBackup } = await import('./restoring')

test.each([
  [undefined, false],
  [join(home, 'shared'), true],
])(
  'in a folder that others may use, whoever restores hears that it is for everybody: %s',
  async (dataDir, isShared) => {
    await changeConfig({ dataDir })
    await writeData(Buffer.from('{"meta":{"companies":[]},"cos":{"a":{}}}'))
    // The mock answers 1, which is Cancel, so restore returns false before replaceData would need
    // a window.
    expect(await restoreBackup(basename(await makeBackup('manual')))).toBe(false)
    expect(ask.mock.lastCall?.[0].detail?.includes('everybody’s work is replaced')).toBe(isShared)
  },
)
