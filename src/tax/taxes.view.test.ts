/*
 * Drives the tax settings and the screens that show them through named actions, then checks the
 * draft, the settings or the text on the page. The tests begin with a newly opened store of one
 * Indian company and without a draft, so each opens the region screen or a new document before it
 * acts there.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { emptyCo } from '../core/company'
import { changeSettings } from '../core/settings/changesettings'
import { chooseMeta, openStore, ST, storeWith } from '../core/store'
import { CO, S, SET } from '../core/ui/state'
import { run, texts } from '../core/ui/testing'
import { install } from '../modules'

beforeAll(install)
beforeEach(() => {
  S.draft = undefined
  openStore(storeWith(emptyCo('Mumbai Tools')))
  // CO() is called after the store is opened, so that the settings reach the new company.
  changeSettings(CO(), { country: 'IN', taxId: '27AAPFU0939F1ZV' })
})

test('a typed rate counts on all days, until the country is asked again', async () => {
  await run('ebSet', 'region')
  await run('regionSet', 'taxRate', '12')
  await run('newDoc', 'TI')
  expect(S.draft?.lines[0]?.tax).toBe(12)
  // The draft is open with 12 by now, so the last 18 shows that its line follows as well as the
  // settings.
  await run('autoRate')
  expect([SET().taxRate, SET().taxRateManual, S.draft?.lines[0]?.tax]).toEqual([18, false, 18])
})

test('an Indian invoice asks for the state that it supplies to, and forgets it with the customer', async () => {
  await run('newDoc', 'TI')
  const label = () => texts('label[for="d-pos"]')
  const seen = [label()]
  // A GSTIN begins with its state code, and both numbers begin with 27, which makes the supply one
  // within the state.
  await run('dSet', 'partyTax', '27AAPFU0939F1ZV')
  seen.push(label())
  // The place that is chosen goes before the customer's number: 29 against the company's 27 gives
  // IGST, though partyTax still begins with 27.
  await run('dSet', 'pos', '29')
  seen.push(label())
  expect(seen.flat()).toEqual([
    'Place of supply',
    'Place of supply (same state → CGST + SGST)',
    'Place of supply (other state → IGST)',
  ])
  await run('dSet', 'partyId', 'Somebody else')
  expect(S.draft?.pos).toBe(undefined)
})

test('a code that is added stands in the table, and only those of the company can end', async () => {
  await run('ebSet', 'region')
  await run('taxCodeModal')
  for (const [name, value] of Object.entries({ code: 'r10', name: 'Tourism', rate: '10' }))
    await run('tcSet', name, value)
  await run('taxCodeAdd')
  // Typed as r10, the code is addressed as R10 from here on.
  await run('taxCodeEnd', 'R10', '2020-12-31')
  expect(texts('#taxcode-R10 td').slice(0, 5)).toEqual(['R10', 'Tourism', 'Standard rate', '10%', 'until 31 Dec 2020'])
  expect(texts('#taxcode-GST18 td').at(-1)).toBe('country pack')
})

test('the country card names the payroll rules that come with it, once', async () => {
  const told = async (country: string) => {
    changeSettings(CO(), { country })
    await run('ebSet', 'region')
    return texts('#countryrules dd').filter(text => /payroll/i.test(text ?? ''))
  }
  expect(await told('AE')).toEqual([expect.stringContaining('Payroll: UAE – GPSSA pension')])
  expect(await told('IN')).toEqual([expect.not.stringContaining('Payroll: ')])
})

test('a group whose companies have several currencies can enter its rates, whatever their documents may do', async () => {
  const heads = async () => {
    await run('ebSet', 'region')
    return texts('#main h2').includes('Exchange rates')
  }
  changeSettings(CO(), { features: { multicur: false } })
  expect(await heads()).toBe(false)
  Object.assign(ST.cos, { other: emptyCo('Dubai Tools') })
  // The feature is still off here. The other company has to be in the store by now, as the members
  // are read from its keys.
  chooseMeta({
    group: { name: 'Tools', parent: ST.meta.current, cur: 'INR', members: Object.keys(ST.cos), mirror: false },
  })
  expect(await heads()).toBe(true)
})
