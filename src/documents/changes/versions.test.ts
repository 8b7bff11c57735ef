/*
 * Saves, pays and restores one stored invoice to check how its versions are kept and brought back.
 * Every save goes through storeDocument, where the finisher added by install() records what was
 * replaced. Versions are numbered from the oldest, starting at 0, and the numbers move once the
 * oldest is dropped.
 */
import { beforeEach, expect, test } from 'vitest'
import { balances } from '../../books/balances'
import { signInAs } from '../../core/access/access'
import { newUser } from '../../core/access/users'
import { type Company, newCompany } from '../../core/company'
import { byId, choose, put } from '../../core/records/records'
import { chooseMeta, openStore, storeWith } from '../../core/store'
import type { Doc } from '../../core/trade/documents'
import { custBalance, type Party } from '../../core/trade/parties'
import { today } from '../../core/values/dates'
import { newEntry, payDocument } from '../../finance/payments/payments'
import { makeDocument } from '../making'
import { partySnap } from '../parties'
import { storeDocument } from '../storing'
import { install, restoreVersion } from './versions'

// Has to run before the first save, or no document would get versions.
install()

let company: Company
let id: string
/**
 * Read from the store each time, because a save may put another object in its place.
 */
const stored = () => byId(company.docs, id) as Doc
const save = (change: Partial<Doc>) => storeDocument(company, { ...stored(), ...change })

beforeEach(() => {
  company = newCompany({ customers: [{ id: 'amal', name: 'Amal' }] })
  openStore(storeWith(company))
  const lines = [{ desc: 'Pen', qty: 1, price: 100 }]
  const party = partySnap(today(), company.customers[0] as Party)
  id = storeDocument(company, makeDocument(company, 'TI', { ...party, lines })).id
})

test('a document keeps the eight versions that were replaced last, and no save without a change', () => {
  expect(stored().versions).toBeUndefined()
  for (let at = 1; at <= 9; at++) save({ notes: `${at}` })
  save({})
  // The first save replaced a copy without notes. Nine versions came of nine saves, so that oldest
  // one fell out; the empty save added none.
  expect(stored().versions?.map(({ snap }) => snap.notes)).toEqual(['1', '2', '3', '4', '5', '6', '7', '8'])
  restoreVersion(company, id, 2)
  // Number 2 holds the notes '3'. The replaced '9' joins the list and pushes '1' out.
  expect([
    stored().notes,
    stored()
      .versions?.map(({ snap }) => snap.notes)
      .join(),
  ]).toEqual(['3', '2,3,4,5,6,7,8,9'])
})

test('a version comes back with the books in order, but not with what was decided since', () => {
  payDocument(company, stored(), newEntry(company, 100))
  save({ lines: [{ desc: 'Crane', qty: 1, price: 500 }] })
  payDocument(company, stored(), newEntry(company, 400))
  put(company, 'docs', { ...stored(), uuid: 'sent', hl: '#fde047' })
  restoreVersion(company, id, 0)
  expect(stored()).toMatchObject({ uuid: 'sent', hl: '#fde047', lines: [{ desc: 'Pen' }] })
  // What was paid beyond it is the customer's.
  const ledgers = balances(company)
  // 100 + 400 = 500 was paid, and the restored invoice asks for 100, so the customer is owed 400.
  expect([custBalance(company, 'amal'), ledgers.get('C:amal'), ledgers.get('SALES')]).toEqual([-400, -400, -100])
})

test('whoever may not change what was saved, or not on that day, restores nothing', () => {
  save({ notes: 'Changed' })
  const before = stored()
  chooseMeta({ login: true, users: [{ ...newUser('Sales'), id: 'u', rights: { editSaved: 0 } }] })
  signInAs('u')
  expect(() => restoreVersion(company, id, 0)).toThrow('Not allowed for your user')
  signInAs('')
  // With the user signed out and login off, it is the lock date that refuses, not a missing right.
  chooseMeta({ login: false })
  choose(company, { lockDate: today() })
  expect(() => restoreVersion(company, id, 0)).toThrow('Books are locked')
  // The version is looked up before anything is stored, so this fault comes ahead of the lock.
  expect(() => restoreVersion(company, id, 5)).toThrow('no longer there')
  // toBe compares the object itself: the refused calls stored nothing, not even an equal copy.
  expect(stored()).toBe(before)
})
