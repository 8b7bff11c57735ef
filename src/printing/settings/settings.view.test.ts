/*
 * Checks how the document settings act on the checklist, the printed paper and the live sample,
 * and what users with few rights get to see. Each test starts from a store with a new company.
 * Those that sign somebody in first set up the users they need.
 */
import { beforeEach, expect, test } from 'vitest'
import { signInAs } from '../../core/access/access'
import { newUser } from '../../core/access/users'
import { newCompany } from '../../core/company'
import { docOpt } from '../../core/settings/docoptions'
import { chooseMeta, openStore, storeWith } from '../../core/store'
import { T } from '../../core/trade/doctypes'
import { nextNumber } from '../../core/trade/numbering'
import { render } from '../../core/ui/page'
import { CO, S } from '../../core/ui/state'
import { run, said, texts } from '../../core/ui/testing'
import { makeDocument } from '../../documents/making'
import { install } from '../../modules'
import { renderPaper } from '../render'
import { sampleDocForPreview } from './sample'

install()
beforeEach(() => openStore(storeWith(newCompany({}))))

// Ticking TI brings the count to 3, so the row is mixed and the first docOptRow ticks all 15
// types. Now that none is missing, the second one clears them to 0.
test('the name of a row ticks it for all types, or unticks it where all have it', async () => {
  const ticked = () => Object.keys(T).filter(type => docOpt(CO(), type, 'colBatch')).length
  await run('docOptSet', 'TI', 'colBatch', true)
  expect(ticked()).toBe(3)
  await run('docOptRow', 'colBatch')
  expect(ticked()).toBe(15)
  await run('docOptRow', 'colBatch')
  expect(ticked()).toBe(0)
})

test('a type prints in its own layout until that is taken back', async () => {
  // Reads the layout from the class of the paper. It catches a single digit, which is enough for
  // the layouts 2 and 5 used here.
  const layout = () => /class="paper doc l(\d)/.exec(renderPaper(CO(), makeDocument(CO(), 'QT')).text)?.[1]
  await run('paperLayout', 2)
  await run('docLookSet', 'QT', 'layout', '5')
  expect(layout()).toBe('5')
  await run('docLookSet', 'QT', 'layout', '')
  expect(layout()).toBe('2')
})

test('the live sample is a real invoice where there is one to be seen', async () => {
  const company = CO()
  const number = nextNumber(company, 'TI')
  expect(sampleDocForPreview(company)).toMatchObject({ number, partyName: 'Sample Customer' })
  // Inventing a sample must not use up a number: the next one is the same before and after.
  expect(nextNumber(company, 'TI')).toBe(number)

  // The quote comes first in the list to show that it is passed over, and the invoice has a layout
  // of its own to show that the sample sets it to 0.
  const invoice = { ...makeDocument(company, 'INV', { partyName: 'Amal' }), layout: 4 }
  openStore(storeWith(newCompany({ docs: [makeDocument(company, 'QT'), invoice] })))
  expect(sampleDocForPreview(CO())).toMatchObject({ partyName: 'Amal', layout: 0 })

  // The clerk may edit settings but has no right to view sales, so the stored invoice for Amal
  // must give way to the invented one. The same user is refused a new price list, and the list
  // stays empty.
  chooseMeta({ login: true, users: [{ ...newUser('Custom role'), id: 'clerk', perms: { set: 'edit' } }] })
  signInAs('clerk')
  expect(sampleDocForPreview(CO()).partyName).toBe('Sample Customer')
  await run('plAdd')
  expect([CO().settings.priceLists, said()]).toEqual([[], expect.stringContaining('change selling prices')])
})

// A viewer's row must still show its name as readable text, and not only the control for ticking
// the whole row.
test('whoever may only look at the checklist reads what it is about', () => {
  chooseMeta({ login: true, users: [{ ...newUser('Viewer'), id: 'viewer' }] })
  signInAs('viewer')
  Object.assign(S, { view: 'set', setTab: 'docopt' })
  render()
  expect(texts('#opt-colNo th:not(:has([hidden]))')).toEqual(['Line number'])
})
