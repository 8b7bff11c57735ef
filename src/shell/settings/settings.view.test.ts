/*
 * Runs settings actions by name on the sample data and checks the state, the dialogs and the focus
 * they leave behind. The store is opened afresh before each test, so no test depends on what
 * another one changed. Actions that ask a question are started without waiting, answered through
 * closeModal and awaited after that.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { freshState } from '../../core/sample/sample'
import { openStore, ST } from '../../core/store'
import { openDialogs } from '../../core/ui/dialogs'
import { CO, S, SET } from '../../core/ui/state'
import { run, texts } from '../../core/ui/testing'
import { install } from '../../modules'

beforeAll(install)
beforeEach(() => openStore(freshState()))

test('another currency asks first while there are amounts, and then brings its own coins', async () => {
  // Awaiting this here would never end, since the action itself waits for the answer. The timeout
  // below gives it time to open the dialog.
  const declined = run('regionSet', 'country', 'KW')
  await new Promise(later => setTimeout(later))
  expect(openDialogs().at(-1)?.body().text).toContain('one to one in KWD')
  // Closing without a value counts as a no.
  await run('closeModal')
  await declined
  expect(SET()).toMatchObject({ country: 'AE', currency: 'AED' })
  const agreed = run('regionSet', 'country', 'KW')
  await new Promise(later => setTimeout(later))
  await run('closeModal', true)
  await agreed
  // The three decimals show that the country brought more than the currency code.
  expect(SET()).toMatchObject({ country: 'KW', currency: 'KWD', decimals: 3 })
})

test('the menu leads to the name of a new company, which opens empty and may be cleared or deleted again', async () => {
  await run('newCompany')
  expect([S.view, document.activeElement?.id]).toEqual(['set', 'newCo'])
  await run('typeCo', 'Gulf Tools')
  await run('addCo')
  expect([SET().name, S.setTab, CO().docs.length]).toEqual(['Gulf Tools', 'company', 0])
  const deleted = run('delCo', ST.meta.current)
  await new Promise(later => setTimeout(later))
  await run('closeModal', true)
  await deleted
  // The company that remains is the one from the sample, which has documents.
  expect([ST.meta.companies.length, CO().docs.length > 0]).toEqual([1, true])
})

test('another series counts at once, also for the invoice that is being written', async () => {
  await run('newDoc', 'TI')
  await run('dSet', 'partyName', 'Walk-in')
  await run('ebSet', 'number')
  await run('sNum', 'TI', 'prefix', 'GT/')
  // “7,5” ends up as 8, and the number is filled up to four digits.
  await run('sNum', 'TI', 'next', '7,5')
  expect([S.draft?.number, texts('#number-TI td').at(-1)]).toEqual(['GT/0008', 'GT/0008'])
})

test('a new price list takes the name that is typed next', async () => {
  await run('ebSet', 'lists')
  await run('plAdd')
  const { value, selectionStart, selectionEnd } = document.activeElement as HTMLInputElement
  // The whole name is selected, so typing replaces it.
  expect([value, selectionStart, selectionEnd]).toEqual(['New price list', 0, value.length])
})
