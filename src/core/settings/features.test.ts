/*
 * Checks in which order switches and options are decided: first what a company stored, then the
 * defaults, with `login` as the exception that only the open store decides.
 */
import { expect, test } from 'vitest'
import { newCompany } from '../company'
import { freshState } from '../sample/sample'
import { chooseMeta, openStore } from '../store'
import { docLook, docOpt, repOpt } from './docoptions'
import { F } from './features'

test('switches follow the company, signing in follows the store', () => {
  // `F` reads `login` from the open store, so one has to be opened first.
  openStore(freshState())
  const company = newCompany({ settings: { features: { pos: false, login: true } } })
  // The company's own `login: true` counts for nothing, and a key without a registered feature is
  // off.
  expect(['pos', 'stock', 'login', 'unheard of'].map(key => F(company, key))).toEqual([false, true, false, false])
  chooseMeta({ login: true })
  expect(F(company, 'login')).toBe(true)
})

test('documents and reports show what was chosen, else what suits their type', () => {
  const company = newCompany({
    settings: {
      docOpt: { TI: { bank: false } },
      docLook: { TI: { color: '#112233' } },
      repOpt: { pl: { land: true } },
    },
  })
  const options = [
    ['TI', 'bank', false],
    ['INV', 'bank', true],
    ['QT', 'bank', false],
    ['QT', 'headerText', true],
    ['DN', 'colWh', true],
    ['INV', 'colWh', false],
  ] as const
  // Type and key stand on both sides so that a failure names its case.
  for (const [type, key, shown] of options) expect([type, key, docOpt(company, type, key)]).toEqual([type, key, shown])
  expect([docLook(company, 'TI', 'color'), docLook(company, 'QT', 'color')]).toEqual(['#112233', ''])
  expect(repOpt(company, 'pl')).toEqual({ chart: true, zero: true, totals: true, hide: [], land: true })
})
