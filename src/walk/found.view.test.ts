/*
 * Takes from each table the first record with a name of its own, searches for that name, clicks
 * the row that shows it, and expects a dialog or another screen.
 */
import { expect, test } from 'vitest'
import { TABLES } from '../core/kinds/collections'
import { isDate } from '../core/kinds/fields'
import { recordName, recordsOf } from '../core/kinds/references'
import { openDialogs } from '../core/ui/dialogs'
import { CO, S } from '../core/ui/state'
import { run, said } from '../core/ui/testing'
import { begin } from './walk.view'

/** They are codes, or parts of something that is found. */
const APART = ['giftCards', 'hrImports', 'mps', 'ecoLog', 'reviews']

test('every record with a name is found by it, and opens', async () => {
  const lost: string[] = []
  for (const of of TABLES) {
    // Each round starts on the same screen, since having left 'set' is what later counts as
    // opened.
    begin('set')
    const record = recordsOf(CO(), of).find(record => {
      const name = recordName(record)
      return name !== record.id && !isDate(name)
    })
    if (!record || APART.includes(of)) continue
    const name = recordName(record)
    await run('search')
    await run('searchRun', name)
    const rows = [...document.querySelectorAll<HTMLElement>('.found [aria-label="Records"] [role="row"]')]
    const row = rows.find(row => row.textContent?.includes(name))
    row?.click()
    // A record may open a moment after the click, so the check waits.
    await new Promise(done => setTimeout(done, 5))
    if (!row || (!openDialogs().length && S.view === 'set')) lost.push(`${of} ${name} ${said()}`)
  }
  expect(lost).toEqual([])
})
