/*
 * Checks how renaming a document type carries its printed title along, and how hidden types drop
 * out of the offered ones.
 */
import { expect, test } from 'vitest'
import { newCompany } from '../../core/company'
import { choose } from '../../core/records/records'
import { openStore, storeWith } from '../../core/store'
import { SALES_TYPES, typeName } from '../../core/trade/doctypes'
import { offeredTypes, offerType, renameType } from './typenames'

/**
 * One company serves both tests, and each call below starts from the names and titles the last one
 * left.
 */
const company = newCompany({})
openStore(storeWith(company))

test('the printed title follows the name of a type, until the company has one of its own', () => {
  const called = (name: string, title?: string) => {
    if (title) choose(company, { titles: { ...company.settings.titles, INV: title } })
    renameType(company, 'INV', name)
    return [typeName(company, 'INV'), company.settings.titles.INV]
  }
  expect(called(' Bill ')).toEqual(['Bill', 'BILL'])
  expect(called('')).toEqual(['Invoice', 'INVOICE'])
  // The title is set before the rename. It differs from “INVOICE”, the old name in capitals, so it
  // no longer follows.
  expect(called('Bill', 'COMMERCIAL INVOICE')).toEqual(['Bill', 'COMMERCIAL INVOICE'])
  expect(called('Invoice')).toEqual(['Invoice', 'COMMERCIAL INVOICE'])
  // Going back to the usual name removes the entry instead of storing that name.
  expect(company.settings.typeNames).toEqual({})
})

test('hidden types aren’t offered, as long as any are left', () => {
  const [first = '', ...others] = SALES_TYPES
  offerType(company, first, false)
  expect(offeredTypes(company, SALES_TYPES)).toEqual(others)
  for (const type of others) offerType(company, type, false)
  expect(offeredTypes(company, SALES_TYPES)).toEqual(SALES_TYPES)
})
