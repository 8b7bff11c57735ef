/*
 * Runs the actions of the job dialog by name and checks what the user is told, what is stored and
 * what is drawn. Modules and listeners are set up once, while each test opens a store of its own.
 * Dialogs and the language outlive a store, so both are put back after use.
 */
import { afterEach, beforeAll, expect, onTestFinished, test } from 'vitest'
import { newCompany } from '../core/company'
import { openStore, storeWith } from '../core/store'
import { closeAllModals } from '../core/ui/dialogs'
import { listen } from '../core/ui/page'
import { CO } from '../core/ui/state'
import { run, said, texts } from '../core/ui/testing'
import { install } from '../modules'
import { jobSave } from './jobs'

beforeAll(() => {
  install()
  listen()
})
// A dialog left open would be among those that the next test's selectors find.
afterEach(closeAllModals)

test('a part that was chosen and not added isn’t forgotten when the job is completed', async () => {
  const pump = { id: 'pump', name: 'Pump', price: 200 }
  openStore(storeWith(newCompany({ customers: [{ id: 'amal', name: 'Amal' }], items: [pump] })))
  const { id } = jobSave(CO(), { customerId: 'amal' })
  // Looks the job up at each call, because completing it builds a new record instead of changing
  // the old one.
  const job = () => CO().svcJobs[0]
  await run('sjOpen', id)
  await run('sjDoneSet', 'fix', 'New pump')
  // Choosing fills the part field only; the job has no part until `sjPartAdd` runs.
  await run('sjDoneSet', 'itemId', 'pump')
  await run('sjDone', id)
  expect([said(), job()?.status]).toEqual(['Press “+ Part” first, or leave the part empty', 'new'])
  // Enter in the quantity has to lead on to the button that adds the part.
  const quantity = document.querySelector('#sjDone-qty')
  quantity?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }))
  expect(document.activeElement?.textContent).toBe('+ Part')
  await run('sjPartAdd', id)
  await run('sjDone', id)
  expect([job()?.status, job()?.parts.length]).toEqual(['done', 1])
})

test('a part that costs nothing isn’t called “nothing” in Arabic', async () => {
  const pump = { id: 'pump', name: 'Pump', price: 200 }
  openStore(storeWith(newCompany({ customers: [{ id: 'amal', name: 'Amal' }], items: [pump] })))
  // The pump has a price of 200, so it is the charge of the job that makes it free.
  const { id } = jobSave(CO(), {
    customerId: 'amal',
    charge: 'free',
    parts: [{ itemId: 'pump', qty: 1, name: 'Pump' }],
  })
  await run('langSet', 'ar')
  // Registered before the checks, so English comes back even if one fails.
  onTestFinished(() => run('langSet', 'en'))
  await run('sjOpen', id)
  // The last figure cell must hold the word for “free of charge”.
  expect(texts('dialog td.n').at(-1)).toBe('مجاني')
})
