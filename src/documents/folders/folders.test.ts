/*
 * Checks that folders keep their order and their documents while they are added, moved, renamed,
 * listed and deleted. `opened` builds a fresh company for each test and puts it into the shared
 * `company`.
 */
import { expect, test } from 'vitest'
import { type Company, newCompany } from '../../core/company'
import { put } from '../../core/records/records'
import { openStore, storeWith } from '../../core/store'
import { baseTotal } from '../../core/trade/documents'
import { makeDocument } from '../making'
import {
  addFolder,
  addFolderIn,
  countIn,
  deleteFolder,
  docFolders,
  leaveGoneFolder,
  listFolders,
  moveFolder,
  renameFolder,
} from './folders'

let company: Company
const opened = (docFolders: string[], folders: string[] = []) => {
  // Each price is the position of its document, so a total shows when one is lost or altered,
  // which a mere count would not.
  const docs = folders.map((folder, at) => ({
    ...makeDocument(newCompany({}), 'TI', { folder, lines: [{ desc: 'Pen', qty: 1, price: at, tax: 0 }] }),
    id: `d${at}`,
    number: `TI-${at}`,
  }))
  // The bin and the template get the folder of the first document, since renaming and deleting
  // must reach them too.
  company = newCompany({
    settings: { docFolders },
    docs,
    bin: docs.slice(0, 1).map(doc => ({ ...doc, deletedAt: '2026-01-01', _payments: [] })),
  })
  put(company, 'templates', { id: 'monthly', name: 'Monthly', type: 'TI', snap: { folder: folders[0] } })
  openStore(storeWith(company))
}

test('a folder follows its parent and what that holds, whatever its name is made of', () => {
  opened(['A', 'A / X', 'A / X / Y', 'B'])
  expect(addFolderIn(company, 'A', 'Sales / 2026 ')).toBe('A / Sales-2026')
  expect(addFolderIn(company, '', '  ')).toBe('')
  expect(() => addFolderIn(company, 'A', 'X')).toThrow('Already there')
  addFolder(company, 'C / D')
  // A new folder goes behind all that its parent holds: "A / Sales-2026" comes after "A / X / Y"
  // and before "B". "C / D" brought "C" along.
  expect(docFolders(company)).toEqual(['A', 'A / X', 'A / X / Y', 'A / Sales-2026', 'B', 'C', 'C / D'])
  // Nothing stands before "A", so this changes nothing. The next move takes "A" behind "B" with
  // all three folders below it.
  moveFolder(company, 'A', -1)
  moveFolder(company, 'A', 1)
  moveFolder(company, 'A / Sales-2026', -1)
  expect(docFolders(company)).toEqual(['B', 'A', 'A / Sales-2026', 'A / X', 'A / X / Y', 'C', 'C / D'])
})

test('200 documents stay whole while their folders are renamed and deleted', () => {
  // "AB" begins like "A" but doesn't lie in it. Each of the four gets 50 documents, so "A" with "A
  // / B" counts 100.
  const folders = ['A', 'A / B', 'AB', '']
  opened(
    folders.filter(Boolean),
    Array.from({ length: 200 }, (_, at) => folders[at % 4] as string),
  )
  const worth = () => company.docs.reduce((sum, doc) => sum + baseTotal(company, doc), 0)
  const before = worth()
  expect(countIn(company, 'A')).toBe(100)
  expect(() => renameFolder(company, 'A', 'AB')).toThrow('Already there')
  expect(renameFolder(company, 'A', 'Z')).toBe('Z')
  expect([docFolders(company), countIn(company, 'Z'), countIn(company, 'Z / B')]).toEqual([
    ['Z', 'Z / B', 'AB'],
    100,
    50,
  ])
  expect([company.bin[0]?.folder, company.templates[0]?.snap.folder]).toEqual(['Z', 'Z'])
  // The whole list as a text, where a line was dropped by mistake.
  expect(() => listFolders(company, ['Z', 'AB'])).toThrow('Documents are in “Z / B”')
  // "Z" isn't listed but holds documents. It passes because "Z / B" brings its parent back.
  listFolders(company, ['AB', 'Z / B', 'New / 1'])
  expect(docFolders(company)).toEqual(['AB', 'Z', 'Z / B', 'New', 'New / 1'])
  deleteFolder(company, 'Z')
  expect([docFolders(company), company.docs.length, worth()]).toEqual([['AB', 'New', 'New / 1'], 200, before])
  // The 100 documents from "Z" and "Z / B" join the 50 that had no folder.
  expect([company.docs.filter(({ folder }) => !folder).length, company.bin[0]?.folder]).toEqual([150, ''])
  const copy = makeDocument(company, 'TI', { folder: 'Z' })
  leaveGoneFolder(company, copy)
  expect(copy.folder).toBe('')
})
