/*
 * Takes two extra fields through choosing papers, renaming, adding and deleting, in one run where
 * every step builds on the one before.
 */
import { expect, test } from 'vitest'
import { newCompany } from '../../core/company'
import { openStore, storeWith } from '../../core/store'
import { headOf } from '../../printing/head'
import { addDocField, deleteDocField, docFieldsOf, renameDocField, showDocField } from './docfields'

test('a field stands on the papers that were chosen for it, and keeps what it holds under another name', () => {
  const doc = { id: 'a', type: 'TI', number: 'TI-1', date: '2026-01-01', extra: { PO: '7', Car: 'X' }, lines: [] }
  const company = newCompany({ settings: { docFields: ['Car', 'PO'] }, docs: [doc] })
  openStore(storeWith(company))
  const printed = (type: string) => {
    const held = company.docs[0]
    // Both extra values are one character long, which picks them out from the other details of the
    // head.
    return (
      held &&
      headOf(company, { ...held, type }).details.flatMap(({ label, value }) => (value.length === 1 ? label : []))
    )
  }
  showDocField(company, 'PO', ['TI'])
  // The spaces are trimmed, and the choice of papers moves along: LPO still shows on TI and not on
  // QT.
  renameDocField(company, 'PO', ' LPO ')
  expect([printed('TI'), printed('QT')]).toEqual([['Car', 'LPO'], ['Car']])
  expect(() => renameDocField(company, 'Car', 'LPO')).toThrow('There is already a field “LPO”')
  // An empty choice removes the restriction, so the field shows on QT as well.
  showDocField(company, 'LPO', [])
  for (const _ of [1, 2]) addDocField(company)
  deleteDocField(company, 'Car')
  expect(docFieldsOf(company, 'QT')).toEqual(['LPO', 'New field', 'New field 2'])
})
