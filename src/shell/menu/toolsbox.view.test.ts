/*
 * Runs the installed program through its actions and reads the outcome off the drawn page. One
 * sample state is opened for all tests, so what a test leaves in the store or in the search field
 * is still there for the next.
 */
import { beforeAll, expect, test } from 'vitest'
import { put } from '../../core/records/records'
import { freshState } from '../../core/sample/sample'
import type { Employee } from '../../core/staff'
import { openStore } from '../../core/store'
import { listen, render, trigger } from '../../core/ui/page'
import { CO, S } from '../../core/ui/state'
import { run, texts } from '../../core/ui/testing'
import { today } from '../../core/values/dates'
import { install } from '../../modules'

beforeAll(() => {
  install()
  listen()
  openStore(freshState())
})

// Some words stand in no tile's name: “lock” finds Accounting by the “close and lock a month” that
// `TILES` holds for `books`.
test.each([
  ['invoice', 'Documents'],
  ['delivery', 'Documents'],
  ['lock', 'Accounting'],
  ['cheque', 'Payments In / Out'],
  ['aging', 'Reports'],
  ['warehouse', 'Stock'],
  ['salary', 'Payroll Management'],
  ['passport', 'HR Management'],
  ['password', 'Settings'],
  ['refund', 'Payments In / Out'],
])('whoever looks for “%s” finds %s', async (word, tile) => {
  await run('tbFind', word)
  render()
  expect(texts('#nav .tile > span[dir]')).toContain(tile)
})

test('papers of employees that expire are counted, and their alert leads to them', async () => {
  put(CO(), 'employees', { ...(CO().employees[0] as Employee), visaExpiry: today() })
  // The last word sought above would still narrow the tiles and could hide the count.
  await run('tbFind', '')
  await run('go', 'dash')
  render()
  await expect.poll(() => texts('.tile .count[title$="papers that expire"]')).toHaveLength(1)
  const alert = [...document.querySelectorAll('.alert')].find(({ textContent }) => /Visa of/.test(textContent ?? ''))
  trigger('click', alert as Element)
  expect([S.view, S.hrTab]).toEqual(['hr', 'docs'])
})
