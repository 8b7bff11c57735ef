/*
 * Calls the registered actions as a clerk whose only permission is to view Settings, and expects
 * that no name from the other modules appears, none of their records changes and hardly any file
 * is saved. The names are gathered once at the start, while the records are read anew around each
 * call. When a call has changed something, signed him out or left the screen, enter sets
 * everything up again for the next one.
 */
import { expect, test, vi } from 'vitest'
import { signedOut } from '../core/access/access'
import { RIGHT_KEYS } from '../core/access/roles'
import { newUser } from '../core/access/users'
import { kindOf, TABLES } from '../core/kinds/collections'
import { isDate } from '../core/kinds/fields'
import { recordName, recordsOf } from '../core/kinds/references'
import { chooseMeta } from '../core/store'
import { A } from '../core/ui/actions'
import { openDialogs } from '../core/ui/dialogs'
import { render } from '../core/ui/page'
import { CO, S } from '../core/ui/state'
import { begin, books } from './walk.view'

test('whoever may see nothing reaches nothing, whatever he calls', async () => {
  const taken: string[] = []
  vi.stubGlobal('desktop', { saveFile: async (name: string) => taken.push(name) })
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const rights = Object.fromEntries(RIGHT_KEYS.map(key => [key, 1 as const]))
  const enter = () => {
    begin('set')
    const clerk = { ...newUser('Custom role'), id: 'u0', perms: { set: 'view' as const }, rights }
    chooseMeta({ users: [clerk, { ...newUser('Admin'), id: 'u1' }] })
  }
  enter()
  // What belongs to Settings is all that he may look at, and reminders, which are for everybody.
  const others = TABLES.filter(name => !['set', 'cal'].includes(kindOf(name).modules))
  const records = () => others.flatMap(name => recordsOf(CO(), name))
  const names = records()
    .map(recordName)
    // What has only a date is found on any screen with a calendar.
    .filter(name => name.length > 5 && !isDate(name))
  // Actions take an id alone or a table with an id, so the first record of each table is offered
  // both ways.
  const firsts = TABLES.flatMap(name =>
    recordsOf(CO(), name)
      .slice(0, 1)
      .flatMap(({ id }) => [[id], [name, id]]),
  )
  const calls = [...['', 'c', 's', 'TI', 'PB', 'sales', 'purch', 'open', 'stock'].map(text => [text]), ...firsts]
  const found: string[] = []
  for (const [key, run] of Object.entries(A))
    for (const call of typeof run.access === 'function' ? calls : calls.slice(0, 3)) {
      const [before, lists] = [records(), books()]
      let done: unknown
      try {
        // A rejection is swallowed here, while an action that throws at once lands in the catch
        // below.
        done = Promise.resolve(run(...(call as never[]))).catch(() => {})
      } catch {
        // Most calls end here, and there is nothing new to see.
        if (!openDialogs().length && books().every((list, at) => list === lists[at])) continue
      }
      const settled = () => Promise.race([done, new Promise(later => setTimeout(later, 5))])
      await settled()
      render()
      const fields = [...document.querySelectorAll<HTMLInputElement>('input, textarea')].map(({ value }) => value)
      const text = `${document.body.textContent} ${fields}`
      const seen = names.find(name => text.includes(name))
      if (seen) found.push(`${key} ${call} shows ${seen}`)
      // Whatever is asked, he agrees.
      for (const _ of openDialogs()) A.closeModal?.(...([true] as never[]))
      await settled()
      // Each record is compared by identity and place, so one that was replaced, added, removed or
      // moved counts as a change.
      const isSame = before.length === records().length && records().every((record, at) => record === before[at])
      if (!isSame) found.push(`${key} ${call} changes something`)
      if (!isSame || signedOut() || S.view !== 'set') enter()
    }
  // Sample sheets and files named Requests or Incidents may be saved.
  expect([...found, ...taken.filter(name => !/-sample\.xlsx$|^(Requests|Incidents)/.test(name))]).toEqual([])
  vi.unstubAllGlobals()
})
