/*
 * Drives the import dialog as a user would, through its actions and what it shows on the page. All
 * modules are installed once; each test then gets a new company whose books are closed up to 31
 * January 2026 and starts on the accounts page.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { reconciled } from '../../books/accounting/reconciliation'
import { signInAs } from '../../core/access/access'
import { newUser } from '../../core/access/users'
import { newCompany } from '../../core/company'
import { chooseMeta, openStore, storeWith } from '../../core/store'
import { closeAllModals, openDialogs } from '../../core/ui/dialogs'
import { listen, render } from '../../core/ui/page'
import { CO } from '../../core/ui/state'
import { run, said, texts } from '../../core/ui/testing'
import { install } from '../../modules'

beforeAll(() => {
  install()
  listen()
})
beforeEach(async () => {
  closeAllModals()
  signInAs('')
  openStore(storeWith(newCompany({ settings: { closedTo: '2026-01-31' } })))
  render()
  await run('go', 'acc')
})

const read = (...rows: string[]) => run('bankFeedRead', [new File([rows.join('\n')], 'statement.csv')])
/**
 * One line on a locked day, two on open days, and a last row without a date that can't be read.
 */
const STATEMENT = ['Date,Details,Amount', '2026-01-30,Fee,-5', '2026-02-02,Fee,-5', '2026-02-03,Sale,70', ',Stamp,60']

test('a statement is brought in; what a locked day keeps out stays there with its reason', async () => {
  await run('bankFeedModal')
  await read('Hello')
  expect(said()).toBe('No transactions found in that file')
  await read(...STATEMENT)
  expect(texts('dialog .note')).toEqual(['1 row can’t be read: Row 5 · Stamp · 60'])
  await run('bankFeedApply')
  expect(said()).toBe('0 matched · 1 expenses · 1 income added · 1 on locked days')
  expect(texts('dialog .lines .under')).toEqual([expect.stringContaining('30 Jan 2026 is in a closed period')])
  closeAllModals()
  await run('bankFeedModal')
  await read(...STATEMENT)
  // The two entries added before are now recognised by their numbers, while the locked fee has
  // none.
  expect(texts('dialog .lines .pill')).toEqual(['✓ EXP-2026-0001', '✓ RCV-2026-0001'])
  // Of another account, the books have nothing.
  await run('bfSet', 'acc', 'acCash')
  await expect.poll(() => texts('dialog .lines .pill')).toEqual([])
  await run('bfSet', 'acc', 'acBank')
  await expect.poll(() => texts('dialog .lines .pill')).toHaveLength(2)
  // New lines are listed first, so this is the locked fee. Skipping it leaves nothing to refuse,
  // and the dialog can close.
  await run('bflSet', document.querySelector('dialog .lines tbody tr')?.getAttribute('data-rid'), 'act', 'skip')
  await run('bankFeedApply')
  expect(openDialogs()).toEqual([])
  // The fee of 5 and the sale of 70 leave 65.
  expect(reconciled(CO(), 'acBank', '2026-12-31')).toEqual({ books: 65, cleared: 65 })
})

test('whoever may not import sees no button for it', () => {
  const isOffered = () => texts('.band button:not([hidden])').includes('Import bank statement')
  expect(isOffered()).toBe(true)
  // The clerk may edit the books, so the missing import right alone must hide the button.
  const clerk = {
    ...newUser('Store'),
    id: 'clerk',
    perms: { acc: 'edit' as const, books: 'edit' as const },
    rights: { import: 0 },
  }
  chooseMeta({ login: true, users: [clerk] as never[] })
  signInAs('clerk')
  render()
  expect(isOffered()).toBe(false)
})
