/*
 * Drives the import dialog through its actions and checks the drawn texts and the company's
 * records. One good and one bad row go through check, import and undo, and the check column is
 * read after each step, since the rows are checked anew each time. Then a user who may edit only
 * settings and items signs in.
 */
import { expect, test } from 'vitest'
import { signInAs } from '../../core/access/access'
import { newUser } from '../../core/access/users'
import { newCompany } from '../../core/company'
import { chooseMeta, openStore, storeWith } from '../../core/store'
import { render } from '../../core/ui/page'
import { CO } from '../../core/ui/state'
import { run, said, texts } from '../../core/ui/testing'
import { install } from '../../modules'

install()

test('a file is checked, taken over and taken back; who may not see customers brings none', async () => {
  openStore(storeWith(newCompany({})))
  render()
  await run('migModal')
  await run('migRead', [new File(['Customer;Balance;Shelf\nAmal;1.000,50;A\nBadr;much;B'], 'old.csv')])
  const check = () => texts('#migRows td:last-child')
  expect(check()).toEqual(['✓', 'Opening balance (they owe): not a number (“much”)'])
  expect(texts('dialog .muted').join()).toContain('Columns that aren’t read: Shelf.')
  await run('migGo')
  expect([said(), check()[0]]).toEqual(['1 added, 0 updated', 'Already exists (Amal) – will be skipped'])
  expect(CO().customers).toMatchObject([{ name: 'Amal', openBal: 1000.5 }])
  // Not awaited here: the undo stops at its confirmation until closeModal answers true, so
  // awaiting it at once would never end.
  const undone = run('migUndo', CO().importLog[0]?.id)
  await run('closeModal', true)
  await undone
  expect([CO().customers, check()[0]]).toEqual([[], '✓'])

  const few = { perms: { set: 'edit', items: 'edit' }, rights: { import: 1 } } as const
  const rana = { ...newUser('Sales'), id: 'rana', ...few }
  chooseMeta({ login: true, users: [{ ...newUser('Admin'), id: 'boss' }, rana] })
  signInAs('rana')
  await run('migModal')
  expect(texts('#migTarget option').at(-1)).toBe('Items & opening stock')
  // Asked for directly, though the list doesn't offer it, so that the action itself has to refuse.
  await run('migTarget', 'customers')
  expect(said()).toContain('Customers')
  signInAs('')
})
