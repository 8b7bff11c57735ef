/*
 * Runs the installed program on a page to see when a draft takes the extra tax from the settings
 * and when it keeps its own.
 */
import { expect, test } from 'vitest'
import { newCompany } from '../core/company'
import { choose, put } from '../core/records/records'
import { openStore, storeWith } from '../core/store'
import { docTotals } from '../core/trade/documents'
import { listen, render, trigger } from '../core/ui/page'
import { CO, S } from '../core/ui/state'
import { editDoc, newDoc } from '../documents/editor/draft.view'
import { makeDocument } from '../documents/making'
import { install } from '../modules'

install()
listen()

test('new documents begin with the extra tax as it is set, and older ones only get it by a tick', async () => {
  openStore(storeWith(newCompany({ settings: { tax2Use: true, tax2Def: true, tax2r: 2, tax2n: 'Municipality fee' } })))
  const lines = [{ qty: 1, price: 1000, tax: 5 }]
  put(CO(), 'docs', { ...makeDocument(CO(), 'TI', { lines }), id: 'old' })
  const total = () => S.draft && docTotals(CO(), S.draft).total
  const tick = () => {
    const box = document.querySelector<HTMLInputElement>('#d-tax2on')
    if (box) box.checked = !box.checked
    trigger('change', box as Element)
  }

  await newDoc('TI')
  // The settings change after the draft was begun, which keeps 2% on the total with VAT: 1050 + 21
  // = 1071.
  choose(CO(), { tax2n: 'Other', tax2r: 9, tax2base: 'sub' })
  Object.assign(S.draft ?? {}, { lines })
  expect([S.draft?.tax2n, total()]).toEqual(['Municipality fee', 1071])

  S.draft = undefined
  await editDoc('old')
  expect(total()).toBe(1050)
  tick()
  // The old document had agreed on nothing, so the tick takes today's settings: 9% of the 1000
  // before tax, 1050 + 90.
  expect(total()).toBe(1140)
  tick()
  expect(total()).toBe(1050)
  // This type has no prices, so there is no card and no box.
  S.draft = { ...makeDocument(CO(), 'DN'), id: 'dn' }
  render()
  expect(document.querySelector('#d-tax2on')).toBe(null)
})
