import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { tickTask } from '../../calendar/tasks'
import { signInAs } from '../../core/access/access'
import { newUser } from '../../core/access/users'
import { type Company, newCompany } from '../../core/company'
import { binRecord, restoreRecord } from '../../core/kinds/recordbin'
import { byId } from '../../core/records/records'
import { chooseMeta, openStore, storeWith } from '../../core/store'
import { addDays, today } from '../../core/values/dates'
import {
  currentPapers,
  dlAdd,
  dlChange,
  docLinkName,
  docsDue,
  isSecure,
  type LibraryDocument,
  newPaper,
} from './library'

let company: Company
beforeEach(() => {
  company = newCompany({
    settings: { name: 'Sidra' },
    suppliers: ['works', 'mills'].map(id => ({ id, name: id })),
    employees: [{ id: 'ali', name: 'Ali' } as never],
  })
  openStore(storeWith(company))
})

const add = (more: Partial<LibraryDocument> = {}) =>
  dlAdd(company, { ...newPaper(), title: 'Trade licence', link: 's', linkId: 'works', ...more })

test('a paper takes the place of the one with its title, for the same record', () => {
  const first = add()
  const second = add({ title: ' Trade licence ' })
  expect([second.ver, second.prev]).toEqual([2, first.id])
  expect(
    [add({ linkId: 'mills' }), add({ link: 'co' }), add({ title: 'trade licence' })].map(({ ver }) => ver),
  ).toEqual([1, 1, 1])
  expect(currentPapers(company)).toHaveLength(4)
  expect(byId(company.docsLib, first.id)?.archived).toBe(today())
  expect(currentPapers(company).map(paper => docLinkName(company, paper))).toEqual(['works', 'mills', 'Sidra', 'works'])
  // A version that was added by mistake takes nothing along.
  binRecord(company, 'docsLib', second.id)
  expect(currentPapers(company)).toContainEqual(expect.objectContaining({ id: first.id }))
  restoreRecord(company, company.binRec[0]?.id ?? '')
  expect(currentPapers(company)).toHaveLength(4)
})

test('whoever has to renew a paper is reminded a month before; what is corrected moves the reminder', () => {
  const [soon, past] = [addDays(today(), 10), addDays(today(), -7)]
  const paper = add({ expiry: soon })
  add({ title: 'Insurance', expiry: past })
  add({ title: 'Contract', expiry: addDays(today(), 31) })
  expect(docsDue(company).map(({ title }) => title)).toEqual(['Insurance', 'Trade licence'])
  const due = () => company.tasks.find(({ doc }) => doc === paper.id)
  expect(due()).toMatchObject({ title: 'Renew: Trade licence (works)', due: addDays(soon, -30) })
  dlChange(company, paper.id, { expiry: '2030-03-01' })
  expect(due()?.due).toBe('2030-01-30')
})

test('there is one reminder to renew a paper, for its last version, however that got its day', () => {
  const open = () => company.tasks.filter(({ done }) => !done).map(({ doc, due }) => [doc, due])
  const first = add()
  expect(open()).toEqual([])
  dlChange(company, first.id, { expiry: '2030-03-01' })
  expect(open()).toEqual([[first.id, '2030-01-30']])
  const second = add({ expiry: '2031-03-01' })
  expect(open()).toEqual([[second.id, '2031-01-30']])
  tickTask(company, company.tasks[0]?.id ?? '', true)
  dlChange(company, second.id, { expiry: '2032-03-01' })
  expect(open()).toEqual([[second.id, '2032-01-31']])
  dlChange(company, second.id, { expiry: '' })
  expect(open()).toEqual([])
})

test('nothing is stored that is too large, or leads anywhere but to a secure address', () => {
  for (const [wrong, reason] of [
    [{ title: ' ' }, 'Give the document a title'],
    [{ data: 'x'.repeat(1_400_001) }, 'File is larger than 1 MB'],
    [{ url: 'http://licences.example/1' }, 'Links must start with https://'],
    [{ linkId: 'gone' }, 'Choose the supplier'],
  ] as const)
    expect(() => add(wrong)).toThrow(reason)
  expect(company.docsLib).toEqual([])
  expect(add({ url: 'HTTPS://licences.example/1' }).url).toBe('HTTPS://licences.example/1')
  expect(['javascript:alert(1)', 'file:///etc/passwd', 'https://', ''].map(isSecure)).toEqual(Array(4).fill(false))
})

test('papers of employees are for those who look after people', () => {
  const visa = add({ title: 'Ali’s visa', link: 'e', linkId: 'ali', kind: 'ID / visa', expiry: today() })
  // Everybody reads reminders.
  expect(company.tasks[0]?.title).toBe('Renew: ID / visa of an employee')
  chooseMeta({ login: true, users: [{ ...newUser('Sales'), id: 'sara', name: 'Sara', rights: { del: 1 } }] })
  signInAs('sara')
  onTestFinished(() => signInAs(''))
  for (const tried of [
    () => dlChange(company, visa.id, { title: 'Mine' }),
    () => add({ link: 'e', linkId: 'ali' }),
    () => binRecord(company, 'docsLib', visa.id),
  ])
    expect(tried).toThrow('You do not have access to HR management')
  expect(add().by).toBe('Sara')
})
