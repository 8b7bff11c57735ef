/*
 * Each test starts from a fresh company with one employee, shown on the documents tab, and a
 * desktop bridge whose saving is a mock. The tests add papers through dlAdd, run the registered
 * actions by their keys, and check what was saved, opened, listed or refused.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { signInAs } from '../../core/access/access'
import { newUser } from '../../core/access/users'
import { newCompany } from '../../core/company'
import type { DesktopBridge } from '../../core/host'
import { put, remove } from '../../core/records/records'
import { chooseMeta, openStore, storeWith } from '../../core/store'
import { listen, render } from '../../core/ui/page'
import { CO, forgetScreen, S } from '../../core/ui/state'
import { run, said, texts } from '../../core/ui/testing'
import { today } from '../../core/values/dates'
import { install } from '../../modules'
import { buildReport } from '../../reports/reports'
import { dlAdd, newPaper } from './library'

install()
listen()
const saveFile = vi.fn(async (name: string, _bytes: Uint8Array) => name)
beforeEach(() => {
  saveFile.mockClear()
  openStore(storeWith(newCompany({ employees: [{ id: 'ali', name: 'Ali' } as never] })))
  forgetScreen([])
  S.view = 'ops2'
  S.listTabs = { ops2: 'docs' }
  globalThis.desktop = { saveFile } as unknown as DesktopBridge
  onTestFinished(() => {
    globalThis.desktop = undefined
  })
})

const page = 'data:text/html;base64,PGI+SGk8L2I+'
/**
 * The extra fields come last, so they override the defaults. Adding the same title for the same
 * record again makes a new version instead of a second paper.
 */
const add = (title: string, more: object = {}) =>
  dlAdd(CO(), { ...newPaper(), title, expiry: today(), data: page, name: 'hi.html', ...more })

test('a file is handed out to be saved, and a link opens only where it is safe', async () => {
  const open = vi.spyOn(window, 'open').mockReturnValue(null)
  await run('dlOpen', add('Licence').id)
  expect(saveFile).toHaveBeenCalledWith('hi.html', new TextEncoder().encode('<b>Hi</b>'))
  const paper = add('Lease', { data: '', name: '', url: 'https://papers.example/1' })
  await run('dlOpen', paper.id)
  // From elsewhere, such as another computer.
  put(CO(), 'docsLib', { ...paper, url: 'javascript:alert(1)' })
  // The put above skips the check of the address that dlAdd makes, so only the one in dlOpen is
  // left. This run must add no call to window.open.
  await run('dlOpen', paper.id)
  expect(open.mock.calls.map(([address]) => address)).toEqual(['https://papers.example/1'])
})

test('a paper is found once, however many versions it has', async () => {
  // Both have the same title and belong to the company, so the second gets version 2 and names the
  // first as its predecessor.
  const [, second] = [1, 2].map(() => add('Licence', { expiry: '' }))
  await run('search')
  await run('searchRun', 'Licence')
  const found = () => texts('.found [role="row"]').filter(text => text === 'Document Licence')
  expect(found()).toHaveLength(1)
  // Without version 2 nothing names version 1 as its predecessor, so that one is current again and
  // takes its place in the results.
  remove(CO(), 'docsLib', second?.id ?? '')
  render()
  expect(found()).toHaveLength(1)
})

test('whoever doesn’t look after people finds their papers nowhere', async () => {
  // The employee has to exist, or dlAdd refuses the paper.
  const visa = add('Visa of Ali', { link: 'e', linkId: 'ali' })
  add('Licence')
  chooseMeta({
    login: true,
    users: [{ ...newUser('Sales'), id: 'sara', name: 'Sara', perms: { sales: 'edit', rep: 'view' } }],
  })
  const shown = () => {
    render()
    const rows = texts('#docsLib tbody tr').length
    return [rows, document.body.textContent?.includes('Visa of Ali')]
  }
  signInAs('sara')
  onTestFinished(() => signInAs(''))
  expect(shown()).toEqual([1, false])
  expect(buildReport(CO(), 'libexp').rows.map(({ cells: [title] }) => title)).toEqual(['Licence'])
  // Leaving the row out of the list is not enough: these actions take an id directly, so each has
  // to refuse by itself.
  for (const [key, ...args] of [
    ['dlOpen', visa.id],
    ['dlModal', visa.id],
    ['rxView', 'docsLib', visa.id],
  ] as const) {
    await run(key, ...args)
    expect(said(), key).toMatch('You do not have access to HR')
  }
  expect(saveFile).not.toHaveBeenCalled()
  signInAs('')
  chooseMeta({ login: false })
  expect(shown()).toEqual([2, true])
})
