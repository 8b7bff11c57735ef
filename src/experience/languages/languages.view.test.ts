/*
 * Checks that searches and dates work in Arabic, and that English words still find the same
 * things. The program is installed once for the whole file. Before each test the windows are
 * closed, a fresh sample store is opened and Arabic is chosen through the same action that the
 * buttons use. Afterwards English is set again.
 */
import { afterAll, beforeEach, expect, test } from 'vitest'
import { freshState } from '../../core/sample/sample'
import { openStore } from '../../core/store'
import { closeAllModals } from '../../core/ui/dialogs'
import { matches } from '../../core/ui/forms/choose'
import { listen, render } from '../../core/ui/page'
import { forgetScreen, S } from '../../core/ui/state'
import { run, texts } from '../../core/ui/testing'
import { docs } from '../../documents/lists/documents.view'
import { install } from '../../modules'

install()
listen()

beforeEach(async () => {
  closeAllModals()
  openStore(freshState())
  forgetScreen([])
  S.view = 'dash'
  await run('langSet', 'ar')
  render()
})
afterAll(() => run('langSet', 'en'))

test.each(['المخزون', 'stock'])('screens are found in both languages: %s', async text => {
  await run('search')
  await run('searchRun', text)
  expect(texts('.found [aria-selected="true"]')[0]).toMatch(/^المخزون/)
})

test.each([
  ['الرواتب', 'payroll'],
  ['payroll', 'payroll'],
])('so are tools: %s', async (text, screen) => {
  await run('tbFind', text)
  render()
  await run('tbOpen')
  expect(S.view).toBe(screen)
})

test('lists and ledgers are sought in both, too', async () => {
  const found = async (text: string) => {
    await run('listSeek', 'docs', text)
    return docs.found().length
  }
  // Asked first, because the comparison that follows would also hold if both searches found
  // nothing.
  expect(await found('مدفوع')).toBeGreaterThan(3)
  expect(await found('مدفوع')).toBe(await found('paid'))
  const ledgers = (text: string) => matches(['ledger'], text).map(({ record }) => record.id)
  expect(ledgers('حقوق ملكية الأرصدة الافتتاحية')).toEqual(['OPEN_EQ'])
  expect(ledgers('opening balance equity')).toEqual(['OPEN_EQ'])
})

test('a day is shown and typed in the language', async () => {
  await run('taskModal', '', '2027-02-05')
  const day = () => document.querySelector<HTMLInputElement>('#task-due')
  expect(day()?.value).toBe('05 فبراير 2027')
  // Typed as 7 and shown as 07: the text was read as a date and written anew, not just kept.
  await run('typeDay', 'task-due', '7 مارس 2027', 'taskSet', 'due')
  expect(day()?.value).toBe('07 مارس 2027')
})
