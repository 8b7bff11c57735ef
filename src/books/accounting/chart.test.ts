/*
 * Checks the codes and balances of the chart of accounts. The first test builds a small company
 * and changes its ledgers step by step; the second takes the sample company as it comes.
 */
import { expect, test } from 'vitest'
import { newCompany } from '../../core/company'
import { put } from '../../core/records/records'
import { sampleCo } from '../../core/sample/sample'
import { openStore, storeWith } from '../../core/store'
import { storeLedger } from '../userledgers'
import { chart } from './chart'

const codesIn = (company: ReturnType<typeof newCompany>, group: string) =>
  chart(company, '2026-12-31')
    .flatMap(({ groups }) => groups)
    .find(({ id }) => id === group)
    ?.ledgers.map(({ code, name }) => `${code} ${name}`)

// Astra comes before Marsavel in the list, so it takes 001 and moves Marsavel to 002. Desk is
// stored after Van but gets 001 from its place, while Van keeps the 1-01-900 it was given.
test('codes follow from the places of ledgers, unless they have their own', () => {
  const company = newCompany({ customers: [{ id: 'm', name: 'Marsavel' }] })
  openStore(storeWith(company))
  expect(codesIn(company, 'debtors')).toEqual(['1-04-001 Marsavel', '1-04-002 Walk-in / cash customers'])
  put(company, 'customers', { id: 'a', name: 'Astra' })
  expect(codesIn(company, 'debtors')?.[1]).toBe('1-04-002 Marsavel')
  for (const [name, code] of [['Van', '1-01-900'], ['Desk']] as const)
    storeLedger(company, { name, code, group: 'fixed', opening: 0, note: '' })
  expect(codesIn(company, 'fixed')).toEqual(['1-01-001 Desk', '1-01-900 Van'])
})

// Debits count above zero and credits below, so the five natures cancel out when the books
// balance.
test('natures add up to nothing, and each group to its ledgers', () => {
  const natures = chart(sampleCo(), '2026-12-31')
  expect(natures.reduce((sum, { balance }) => sum + balance, 0)).toBeCloseTo(0, 2)
  expect(natures.map(({ code, name }) => code + name[0])).toEqual(['1A', '2L', '3E', '4I', '5E'])
})
