/*
 * Runs the sheet in Arabic with a single employee whose name, Total, is also a word of the
 * interface, to show that typed names are not translated while statuses are.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { newCompany } from '../../core/company'
import { learn, speak } from '../../core/language/language'
import { openStore, storeWith } from '../../core/store'
import { grids } from '../../core/ui/grid/grid'
import { listen } from '../../core/ui/page'
import { CO } from '../../core/ui/state'
import { run, texts } from '../../core/ui/testing'
import { install } from '../../modules'
import { newEmployee } from '../employees'

beforeAll(async () => {
  install()
  listen()
  await learn('ar')
  speak('ar')
})
// The language is shared state, so it is set back to English at the end.
afterAll(() => void speak('en'))

test('in Arabic, a name stays as it was typed, and a status is typed as it is shown', async () => {
  const employee = { ...newEmployee(newCompany({})), id: 'e1', name: 'Total', joinDate: '2025-01-01' }
  openStore(storeWith(newCompany({ employees: [employee] })))
  await run('goToStaff', 'sheet')
  // Read anew at each call, since the page is drawn again after typing.
  const cells = () => texts('#sheet-e1 td:not(.gap)').map(text => text.trim())
  expect([cells()[3], cells()[4]]).toEqual([expect.stringMatching(/^Total/), 'نشط'])
  const grid = grids.get('sheet')
  grid?.go({ row: 0, column: 4 })
  grid?.fill('في إجازة (7-5-26)')
  // The typed date is read as day-month-year: 7-5-26 becomes 2026-05-07.
  expect(CO().employees[0]).toMatchObject({ status: 'leave', statusDate: '2026-05-07' })
  await run('goToStaff', 'sheet')
  expect(cells()[4]).toBe('في إجازة (7-5-26)')
})
