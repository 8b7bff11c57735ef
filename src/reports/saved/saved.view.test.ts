/*
 * Drives saved reports and monthly statements through a drawn page: actions are run by name,
 * buttons pressed and fields filled, and then the screen, the notices and the company's data are
 * compared. Each test begins with the sample company in a new store and a cleared screen, and
 * signs a user in where rights matter. printHTML is a spy with a fixed answer, so its last call
 * tells what went to the printer.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { signInAs } from '../../core/access/access'
import { newUser, type User } from '../../core/access/users'
import { sampleCo } from '../../core/sample/sample'
import { chooseMeta, openStore, storeWith } from '../../core/store'
import { printHTML } from '../../core/ui/output/print'
import { listen, render, trigger } from '../../core/ui/page'
import { CO, forgetScreen, S } from '../../core/ui/state'
import { run, said, texts } from '../../core/ui/testing'
import { lately } from '../../core/values/periods'
import { install } from '../../modules'
import { openReport } from '../page.view'
import { saveStatement } from './savedreports'

// This needs a real page.
vi.mock('../../core/ui/output/print', { spy: true })

beforeAll(() => {
  install()
  listen()
  vi.mocked(printHTML).mockResolvedValue('browser')
})

beforeEach(() => {
  openStore(storeWith(sampleCo()))
  forgetScreen([])
  S.view = 'rep'
  render()
})
afterEach(() => signInAs(''))

const press = async (name: string) => {
  // The label must match in full. Where it occurs twice, the later button in the document is
  // taken.
  const button = [...document.querySelectorAll('button:not([hidden])')].findLast(
    ({ textContent }) => textContent?.trim() === name,
  )
  if (!button) throw new Error(`There is no button "${name}"`)
  trigger('click', button)
  // A timer fires only after the pending promise steps, so a handler that awaits something can run
  // on before the test looks.
  await new Promise(later => setTimeout(later))
}
const fill = (id: string, value: string) => {
  const field = document.getElementById(id) as HTMLInputElement
  // Setting a value by script raises no event, so both are sent by hand.
  field.value = value
  trigger('input', field)
  trigger('change', field)
}
/**
 * The perms given replace the default ones altogether. The user has to be in the list before
 * signInAs names him, and the page is then drawn again with his rights.
 */
const signIn = (perms: User['perms'] = { rep: 'view', sales: 'view' }) => {
  chooseMeta({ login: true, users: [{ ...newUser('Custom role'), id: 'huda', name: 'Huda', perms }] })
  signInAs('huda')
  render()
}

test('a report is saved with what was chosen, and opened and printed so again', async () => {
  signIn()
  await run('openRep', 'bycust', { from: '2025-01-01', to: '2025-03-31' })
  await press('☆ Save this report')
  fill('answer', 'Spring')
  await press('Save report')
  expect(said()).toBe('Saved as “Spring”')
  // Other dates are opened in between, so that those of 2025 can only come back from the saved
  // record.
  await run('openRep', 'bycust', { from: '2026-01-01', to: '2026-12-31' })
  await run('go', 'ebrep')
  expect(texts('[aria-selected="true"][role="tab"]')).toEqual(['Saved reports & statements'])
  expect(texts('#savedReps tbody td').slice(0, 3)).toEqual(['Spring', 'Sales by customer', '01 Jan 2025 – 31 Mar 2025'])
  expect(CO().savedReps[0]).toMatchObject({ by: 'Huda' })

  await run('ebRepOpen', CO().savedReps[0]?.id)
  expect(openReport().filter).toMatchObject({ from: '2025-01-01', to: '2025-03-31' })
  await run('go', 'ebrep')
  await run('ebRepPrint', CO().savedReps[0]?.id)
  // Nobody gave Huda the right to print, and she is told.
  expect(said()).toMatch('Not allowed for your user: print')
  signInAs('')
  chooseMeta({ login: false })
  await run('ebRepPrint', CO().savedReps[0]?.id)
  expect(vi.mocked(printHTML).mock.lastCall?.[1]).toBe('Sales by Customer')
  await run('openRep', 'bycust', { from: '1990-01-01', to: '1990-01-31' })
  await run('repPrint')
  expect(vi.mocked(printHTML).mock.lastCall?.[0].text).toContain('No data in this period')
})

test('a statement that was only previewed keeps its choices', async () => {
  signIn({ rep: 'view', purch: 'view' })
  await run('ebStmt', '', 's')
  // Preview calls no saveStatement: the choices lie only in S.ebStmtR, from where Edit fills the
  // dialog again. The month is given as 2025-02 and read back as Feb 2025.
  fill('stmt-from', '2025-02')
  await press('Preview')
  expect(S.view).toBe('ebstmtv')
  await press('Edit')
  expect(texts('dialog h2')).toEqual(['Monthly Statement for Supplier'])
  expect((document.getElementById('stmt-from') as HTMLInputElement).value).toBe('Feb 2025')
  expect(CO().savedReps).toEqual([])
})

test('who may see a report keeps what he likes of it, and nobody else gets its figures', async () => {
  const show = { po: false, bal: true }
  const months = { from: '2025-01', to: '2025-12', type: '', pid: '', show }
  // Stored directly, before signing in, so that there is a statement which the next user has no
  // right to.
  const { id } = saveStatement(CO(), { id: '', kind: 'ebstmt', name: 'All', at: '', party: 'c', ...months })
  signIn({ rep: 'view', hr: 'edit' })
  await run('go', 'ebrep')
  expect(texts('#savedReps tbody td, .acts button:not([hidden])').join()).not.toMatch(/All|[Ss]tatement/)
  // ebStmtXLS takes no id. With no statement open its access falls back on the customers' side, so
  // it is refused in the same words.
  for (const call of ['ebStmt', 'ebRepOpen', 'ebRepPrint', 'repDelSaved', 'ebStmtXLS']) {
    await run(call, id)
    expect(said(), call).toBe('You do not have access to Sales documents')
  }
  expect([S.view, S.ebStmtR]).toEqual(['rep', undefined])

  signIn()
  await run('openRep', 'bycust')
  await run('repFav', 'bycust')
  await run('repOptModal')
  await press('Apply')
  await run('repFav', 'tb')
  expect(CO().settings).toMatchObject({ repFav: ['bycust'], repOpt: { bycust: {} } })
  await run('go', 'ebrep')
  // Not awaited: the action waits for the answer to its question, which the next line gives.
  run('repDelSaved', id)
  await press('Delete')
  expect([CO().savedReps, CO().binRec.length]).toEqual([[], 1])
})

test('an account leads to its book', async () => {
  await run('openRep', 'cash', { from: '2020-01-01', to: '2020-01-31' })
  await run('go', 'acc')
  await press('Book')
  // press takes the last Book button, hence the last account.
  const account = CO().accounts.at(-1)?.id
  expect(S).toMatchObject({ view: 'rep', repTab: 'cash' })
  expect(openReport().filter).toMatchObject({ account, ...lately(CO()) })
})
