/*
 * Opens a goods receipt and a landed cost through the list's open action and checks that each
 * dialog shows a number of the record itself.
 */
import { beforeAll, expect, test } from 'vitest'
import { freshState } from '../core/sample/sample'
import { openStore } from '../core/store'
import { listen, render } from '../core/ui/page'
import { CO } from '../core/ui/state'
import { run, texts } from '../core/ui/testing'
import { install } from '../modules'
import addPurchases from './purchasing.walk'

beforeAll(() => {
  install()
  listen()
  openStore(freshState())
  addPurchases(CO())
  render()
})

test('a double click opens what somebody entered to be read', async () => {
  const [grn, landed] = [CO().grns[0], CO().landCosts[0]]
  await run('listOpen', 'grns', grn?.id)
  expect(texts('dialog dd')).toContain(grn?.poNo)
  await run('listOpen', 'land', landed?.id)
  expect(texts('dialog dd')).toContain(landed?.billNo)
  // Both headings are expected in the order of opening, so the second dialog has to leave the
  // first one in the page.
  expect(texts('dialog h2')).toEqual([grn?.number, 'Landed cost'])
})
