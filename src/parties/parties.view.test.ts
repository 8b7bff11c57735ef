import { beforeAll, beforeEach, expect, test } from 'vitest'
import { newCompany } from '../core/company'
import { byId, put } from '../core/records'
import { openStore, storeWith } from '../core/store'
import { closeAllModals } from '../core/ui/dialogs'
import { listen, render, trigger } from '../core/ui/page'
import { CO, forgetScreen, S } from '../core/ui/state'
import { run, said, texts } from '../core/ui/testing'
import { newDoc } from '../documents/editor/draft.view'
import { install } from '../modules'
import { go } from '../shell/menu.view'

beforeAll(() => {
  install()
  listen()
})

beforeEach(() => {
  closeAllModals()
  const customers = [
    { id: 'c1', code: 'C-101', name: 'Falaj Interiors', phone: '+971 4 000 0101', disc: 10, creditLimit: 5000 },
    { id: 'c2', code: 'C-102', name: 'مؤسسة الفجر', phone: '+971 50 123 4567' },
  ]
  openStore(storeWith(newCompany({ customers, settings: { dueDays: 15 } })))
  forgetScreen([])
  go('cust')
  render()
})

const field = (id: string) => document.getElementById(id) as HTMLInputElement
function type(id: string, text: string, event: 'input' | 'change' = 'input') {
  const box = field(id)
  box.value = text
  trigger(event, box)
}

test('a customer keeps what others changed of him while his dialog was open', async () => {
  await run('partyModal', 'c', 'c1')
  type('pm-phone', ' +971 4 000 0999 ')
  put(CO(), 'customers', { ...byId(CO().customers, 'c1'), id: 'c1', name: 'Falaj Interiors LLC', region: 'Ajman' })
  await run('saveParty', 'c')
  expect(byId(CO().customers, 'c1')).toEqual({
    ...{ id: 'c1', code: 'C-101', name: 'Falaj Interiors LLC', region: 'Ajman' },
    ...{ phone: '+971 4 000 0999', disc: 10, creditLimit: 5000 },
  })
})

test('nobody is stored without a name', async () => {
  await run('partyModal', 'c')
  type('pm-name', '  ')
  await run('saveParty', 'c')
  expect(said()).toBe('Name is required')
  expect(CO().customers).toHaveLength(2)
})

test('a customer who is missing in the list is added from the invoice, with what it says of him', async () => {
  await newDoc('TI', 'c1')
  type('d-partyId', 'Gulf Star')
  type('d-partyId', 'Gulf Star', 'change')
  type('d-partyPhone', '04 111')
  await run('partyModal', 'c')
  expect([field('pm-name').value, field('pm-phone').value]).toEqual(['Gulf Star', '04 111'])
  type('pm-terms', '60')
  await run('saveParty', 'c')
  const added = CO().customers[2]
  expect(added).toMatchObject({ code: 'C-103', name: 'Gulf Star', phone: '04 111', terms: 60 })
  expect(S.draft).toMatchObject({ partyId: added?.id, partyName: 'Gulf Star', partyPhone: '04 111' })

  // Half a name that others have as well.
  type('d-partyId', 'Gulf')
  await run('partyModal', 'c')
  type('pm-name', 'Gulf Moon')
  await run('saveParty', 'c')
  expect([field('d-partyId').value, S.draft?.partyName]).toEqual(['Gulf Moon', 'Gulf Moon'])

  await run('partyModal', 'c', 'c1')
  await run('saveParty', 'c')
  await run('partyModal', 's')
  type('pm-name', 'Nail Works')
  await run('saveParty', 's')
  expect(S.draft?.partyName).toBe('Gulf Moon')
})

test.each([
  ['0501234567', ['مؤسسة الفجر']],
  ['97140000101', ['Falaj Interiors']],
  ['موسسه', ['مؤسسة الفجر']],
])('%s finds a customer', (sought, found) => {
  type('customers-seek', sought)
  render()
  expect(texts('#customers-rows tr[data-rid] td:first-child').map(text => text?.replace(/ C-.*/, ''))).toEqual(found)
})
