/*
 * Walks two imports through their screen actions, from reading a file to the message and the
 * changed records: departments with a roll back, and clock records that become a timesheet day.
 * Each test begins with a new company of two employees on the HR view, with the date held at 1
 * July 2026.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { byId } from '../../core/records/records'
import { render } from '../../core/ui/page'
import { S } from '../../core/ui/state'
import { run, said, texts } from '../../core/ui/testing'
import { install } from '../../modules'
import { tsDay } from '../../payroll/attendance/days'
import { firm } from '../../payroll/sheet/testing'

install()
let company: ReturnType<typeof firm>

beforeEach(() => {
  vi.setSystemTime('2026-07-01')
  company = firm({ ann: {}, ben: {} })
  S.view = 'hr'
  render()
  return () => vi.useRealTimers()
})

const file = (text: string, name = 'file.csv') => [new File([text], name)]

test('a file is matched, checked and taken over, and goes back as it was', async () => {
  await run('hiStart', 'org')
  await run('hiRead', file('Code,Department,Where\nANN,Sales,Dubai\nGUS,Sales,Dubai'))
  expect(texts('#hiRows td:last-child')).toEqual(['', 'No employee with code GUS'])
  // “Where” matches no field by name, so the third column is given to site by hand.
  await run('hiMap', 2, 'site')
  await run('hiApply')
  expect(said()).toBe('1 row(s) imported')
  expect(byId(company.employees, 'ann')).toMatchObject({ dept: 'Sales', site: 'Dubai' })
  // Not awaited yet, because it waits for the answer to its dialog; awaiting here would hang
  // before the next line gives that answer.
  const rolledBack = run('hiUndo', company.hrImports[0]?.id)
  await run('closeModal', true)
  await rolledBack
  expect(byId(company.employees, 'ann')?.dept).toBe('')
})

test('a clock asks whose number it is, and fills the timesheet', async () => {
  await run('bioModal')
  await run('bioRead', file('7\t2026-06-01 08:00:00\n7\t2026-06-01 17:00:00\n7\t?', 'attlog.dat'))
  expect(texts('dialog p').join()).toContain('1 line can’t be read: row 3')
  await run('bioMap', '7', 'ben')
  await run('bioApply')
  expect(said()).toBe('1 day put into timesheets')
  expect(tsDay(company, 'ben', '2026-06-01')).toMatchObject({ h: 8, ot: 0, src: 'machine' })
})
