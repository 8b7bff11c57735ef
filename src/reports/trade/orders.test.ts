/*
 * Follows quotations, sales orders and purchase orders through billing and checks what the
 * 'openord' report still lists. The steps build on each other: documents made earlier stay in the
 * company, so a changed step shifts the expectations after it. At the end a user with limited
 * rights looks at the same data.
 */
import { expect, test } from 'vitest'
import { signInAs } from '../../core/access/access'
import { newUser } from '../../core/access/users'
import { newCompany } from '../../core/company'
import { byId, put } from '../../core/records/records'
import { chooseMeta, openStore, storeWith } from '../../core/store'
import type { Doc } from '../../core/trade/documents'
import { addDays, today } from '../../core/values/dates'
import { convert } from '../../documents/changes/copying'
import { storeDocument } from '../../documents/storing'
import { buildReport } from '../reports'
import { install } from './orders'

test('offers and orders are open until they are billed, and only for who may see them', () => {
  install()
  const company = newCompany({ items: [{ id: 'pen', name: 'Pen' }] })
  openStore(storeWith(company))
  // Comes to 75: ten pens at 5 with 10% tax are 55, and the fitting adds 20. At a rate of 3.5 that
  // is 262.5. Fields in more come last, so they can replace the lines too.
  const order = (id: string, type: string, more: Partial<Doc> = {}): Doc => ({
    ...{ id, type, number: id, date: addDays(today(), -3), partyName: 'Amal' },
    ...{
      lines: [
        { itemId: 'pen', qty: 10, price: 5, tax: 10 },
        { desc: 'Fitting', qty: 1, price: 20 },
      ],
      ...more,
    },
  })
  put(company, 'docs', [
    ...['QT', 'SO', 'PO'].map(type => order(type, type)),
    order('usd', 'PO', { cur: 'USD', rate: 3.5 }),
    ...(['cancelled', 'closed', 'converted'] as const).map(status => order(status, 'SO', { status })),
    order('frame', 'PO', { blanket: true }),
    order('invoice', 'TI'),
  ])
  // Number and open value, by their positions in the row.
  const left = () => buildReport(company, 'openord').rows.map(({ cells }) => [cells[1], cells[5]])
  const make = (from: string, type: string, more: Partial<Doc> = {}) =>
    storeDocument(company, { ...convert(company, byId(company.docs, from) as Doc, type), ...more })
  expect(left()).toEqual([
    ['QT', 75],
    ['SO', 75],
    ['PO', 75],
    ['usd', 262.5],
  ])
  expect(buildReport(company, 'openord').rows[0]?.cells.at(-1)).toBe(3)

  // The quotation leaves the list although the order made from it is cancelled.
  make('QT', 'SO', { status: 'cancelled' })
  // What was delivered isn't billed yet.
  make('SO', 'DN')
  expect(left()).toEqual([
    ['SO', 75],
    ['PO', 75],
    ['usd', 262.5],
  ])
  // Bills four of the ten pens, and the fitting under another description.
  const bill = make('SO', 'TI', {
    lines: [
      { itemId: 'pen', qty: 4, price: 5, tax: 10 },
      { desc: 'Fitting on Monday', qty: 1, price: 20 },
    ],
  })
  make('PO', 'PB')
  expect(left()[0]?.[0]).toBe('SO')
  // The other six pens finish the order, though no bill has a line called just 'Fitting'.
  make('SO', 'TI', { lines: [{ itemId: 'pen', qty: 6, price: 5, tax: 10 }] })
  expect(left()).toEqual([['usd', 262.5]])
  // Without this bill four pens are open again.
  storeDocument(company, { ...bill, status: 'cancelled' })
  expect(left()[0]?.[0]).toBe('SO')

  chooseMeta({ login: true, users: [{ ...newUser('Custom role'), id: 'u', perms: { rep: 'view', purch: 'view' } }] })
  signInAs('u')
  // The reopened sales order is hidden from somebody who may see only purchases, and the total
  // leaves it out as well.
  expect([left(), buildReport(company, 'openord').foot?.[5]]).toEqual([[['usd', 262.5]], 262.5])
  signInAs('')
})
