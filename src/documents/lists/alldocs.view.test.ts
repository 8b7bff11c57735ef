/*
 * Drives the list of all documents through the real modules: actions are run by name, and the
 * page, the store and the screen state are checked. Before each test a new company with one tax
 * invoice, one delivery note and one purchase order is opened and drawn, because the tests delete,
 * rename and restrict things. Questions are answered by running the dialog's own actions.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { signInAs } from '../../core/access/access'
import { newUser } from '../../core/access/users'
import { newCompany } from '../../core/company'
import { byId, put } from '../../core/records/records'
import { chooseMeta, openStore, storeWith } from '../../core/store'
import type { Doc } from '../../core/trade/documents'
import { closeAllModals } from '../../core/ui/dialogs'
import { printHTML } from '../../core/ui/output/print'
import { listen, render } from '../../core/ui/page'
import { CO, forgetScreen, S } from '../../core/ui/state'
import { run, said, texts } from '../../core/ui/testing'
import { periodOf } from '../../core/values/periods'
import { install } from '../../modules'
import { mayOpen } from '../../shell/menu/menu.view'
import { makeDocument } from '../making'
import { storeDocument } from '../storing'

// The module stays real and its functions become observable. Only printHTML is replaced, before
// each test, so nothing is really printed.
vi.mock('../../core/ui/output/print', { spy: true })

install()
listen()

beforeEach(() => {
  vi.mocked(printHTML).mockReset().mockResolvedValue('browser')
  closeAllModals()
  openStore(storeWith(newCompany({ settings: { features: { login: true } } })))
  signInAs('')
  forgetScreen([])
  // “Amal” is a customer on one document and part of an item on another, which lets the tests tell
  // a search everywhere from one by party. The purchase order gives the other side a document.
  for (const [type, partyName, desc] of [
    ['TI', 'Amal', 'Pen'],
    ['DN', 'Bashir', 'Amal brand ink'],
    ['PO', 'Dana', 'Paper'],
  ] as const) {
    const doc = makeDocument(CO(), type)
    storeDocument(CO(), { ...doc, partyName, lines: [{ ...doc.lines[0], id: 'l', desc, qty: 1, price: 10 }] as never })
  }
  S.view = 'ebdocs'
  render()
})

/**
 * Sorted, so the tests don't depend on the order of the list.
 */
const parties = () => texts('#ebdocs tbody td:nth-child(3)').sort()
/**
 * Works because there is one document of each type. A type that isn't there gives an empty id.
 */
const idOf = (type: string) => CO().docs.find(doc => doc.type === type)?.id ?? ''

test('tools work on the selected row, and a duplicate leaves the chosen copies alone', async () => {
  await run('ebPrint', true)
  expect([said(), vi.mocked(printHTML).mock.calls.length]).toEqual(['Select a document in the list first', 0])
  S._copies = ['ORIGINAL', 'TRIPLICATE']
  await run('listPick', 'ebdocs', idOf('TI'))
  // The duplicate is printed first. Had it overwritten the chosen copies, the second print would
  // not show ORIGINAL and TRIPLICATE.
  for (const duplicate of [true, false]) await run('ebPrint', duplicate)
  const printed = vi.mocked(printHTML).mock.calls.map(([markup]) => markup.text.match(/ORIGINAL|DUPLICATE|TRIPLICATE/g))
  expect(printed).toEqual([['DUPLICATE'], ['ORIGINAL', 'TRIPLICATE']])
  await run('docMore', idOf('TI'))
  // Also proves that the dialog with the actions closes before the editor opens: no dialog is
  // left.
  await run('docDo', idOf('TI'), 'edit')
  expect([S.view, S.draft?.partyName, texts('dialog')]).toEqual(['edit', 'Amal', []])
  await run('closeDraft')
  expect(S.view).toBe('ebdocs')
  // Not awaited yet, since the action waits for its own question. Awaiting it here would hang, as
  // the answer is given further down.
  const deleted = run('ebDel')
  await expect.poll(() => texts('dialog')).toHaveLength(1)
  await run('closeModal', true)
  await deleted
  expect([CO().docs.length, CO().bin.length]).toEqual([2, 1])
})

test('the search keeps to what it is limited to', async () => {
  await run('listSeek', 'ebdocs', 'amal')
  expect(parties()).toEqual(['Amal', 'Bashir'])
  await run('listFilter', 'ebdocs', 'seekBy', 'party')
  expect(parties()).toEqual(['Amal'])
  // The total counts all that the user may see and ignores the search; only the second number
  // follows it.
  expect(texts('.band p')).toEqual(['No. of documents : Total:3 | Showing:1'])
})

test('an advanced search goes with the user from list to list until he clears it', async () => {
  put(CO(), 'docs', { ...(byId(CO().docs, idOf('DN')) as Doc), hl: '#fde047' })
  // What was entered stays from one search to the next, so each call names only its changes. The
  // second therefore asks for both texts, which no document meets, until the third empties text1.
  const search = async (...changes: [name: string, value: string][]) => {
    await run('advSearch')
    for (const [name, value] of changes) await run('advSet', name, value)
    await run('advGo')
    return parties()
  }
  // Capitals and the spaces around the text make no difference.
  expect(await search(['text1', ' BRAND '])).toEqual(['Bashir'])
  expect(await search(['text0', 'amal'])).toEqual([])
  expect(await search(['field1', 'party'], ['text1', ''])).toEqual(['Amal'])
  S.view = 'purch'
  render()
  expect(texts('#docs .note')).toEqual(['Advanced search: Customer / supplier contains “amal” Clear'])
  expect(texts('#docs tbody tr')).toEqual([])
  // Clearing in one list ends the search for the other too, as the missing note on ebdocs shows
  // below.
  await run('listClear', 'docs')
  expect(texts('#docs tbody tr')).toHaveLength(1)
  S.view = 'ebdocs'
  render()
  expect(texts('#ebdocs .note')).toEqual([])
  await run('advSearch')
  // “none” asks for documents without a highlight, which leaves out the one coloured above. An
  // empty choice drops the condition.
  await run('advHl', 'none')
  await run('advGo')
  expect(parties()).toEqual(['Amal', 'Dana'])
  await run('advSearch')
  await run('advHl', '')
  await run('advGo')
  expect([parties().length, texts('#ebdocs .note')]).toEqual([3, []])
})

test('a list limited to a folder follows its new name, and shows everything once it is gone', async () => {
  // Starts an action, waits for its dialog and answers it. With a text the answer is typed and
  // given; without one the question is simply confirmed.
  const asked = async (answer: string | undefined, key: string, ...args: unknown[]) => {
    const done = run(key, ...args)
    await expect.poll(() => document.querySelector('dialog')).toBeTruthy()
    if (answer) await run('typeAnswer', answer)
    await run(answer ? 'giveAnswer' : 'closeModal', true)
    await done
  }
  await asked('Sites', 'fmAdd', false)
  // Lands below “Sites” without picking it, because adding a folder selects it.
  await asked('Villa', 'fmAdd', true)
  put(CO(), 'docs', { ...(byId(CO().docs, idOf('PO')) as Doc), folder: 'Sites / Villa' })
  await run('listFilter', 'ebdocs', 'folder', 'Sites / Villa')
  await run('fmPick', 'Sites')
  await asked('Projects', 'fmRen')
  // The list was limited to “Sites / Villa”. Dana is still found only if both the filter and the
  // document moved to the new path.
  expect([parties(), CO().docs.find(({ folder }) => folder)?.folder]).toEqual([['Dana'], 'Projects / Villa'])
  // Deleting the parent takes the sub-folder along and empties the filter, so all three documents
  // return.
  await asked(undefined, 'fmDel')
  expect(parties()).toEqual(['Amal', 'Bashir', 'Dana'])
})

test.each([
  [{ sales: 'view' }, ['Amal', 'Bashir'], ['ebdocs', 'ebbin']],
  [{ purch: 'view' }, ['Dana'], ['ebdocs']],
  [{ purch: 'edit', sales: 'view', cust: 'view' }, ['Amal', 'Bashir', 'Dana'], ['ebdocs', 'ebcust', 'ebbin']],
  [{ items: 'view', supp: 'view' }, [], ['ebsupp', 'ebitems']],
] as const)('with the rights %o somebody sees %o, and opens %o', (perms, seen, screens) => {
  chooseMeta({ login: true, users: [{ ...newUser('Custom role'), id: 'u1', name: 'Omar', perms }] })
  signInAs('u1')
  render()
  // With neither sales nor purchases to see, the user is taken to another screen, so ebdocs is no
  // longer the view.
  expect([parties(), S.view === 'ebdocs']).toEqual([seen, seen.length > 0])
  expect(['ebdocs', 'ebcust', 'ebsupp', 'ebitems', 'ebbin'].filter(mayOpen)).toEqual(screens)
  expect(document.querySelector('#main.ro') !== null).toBe(true)
})

// 2028 is a leap year, so the month before 31 March ends on the 29th. Weeks begin on Monday: 3
// April is one, while Sunday 2 April still belongs to the week from 27 March. Week and month end
// on the day itself.
test.each([
  ['last', '2028-03-31', '2028-02-01', '2028-02-29'],
  ['week', '2028-04-03', '2028-04-03', '2028-04-03'],
  ['week', '2028-04-02', '2028-03-27', '2028-04-02'],
  ['month', '2028-04-02', '2028-04-01', '2028-04-02'],
] as const)('the period %s, seen from %s, goes from %s to %s', (period, day, from, to) => {
  expect(periodOf(CO(), period, day)).toEqual({ from, to })
})
