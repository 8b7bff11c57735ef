/*
 * Checks which names count as ours in a new company, where the tax ledger is “VAT output”, so “GST
 * output” counts as typed.
 */
import { expect, test } from 'vitest'
import { newCompany } from '../core/company'
import { isOurs } from './ledgers'

test.each([
  ['Cash in hand', true],
  ['VAT output', true],
  ['Rent', true],
  ['Fixed assets', true],
  ['GST output', false],
  ['Shop till', false],
  ['Advertising in the mall', false],
])('whether we named the ledger “%s”: %s', (name, isGiven) => {
  const company = newCompany({})
  expect(isOurs(company, name)).toBe(isGiven)
})
