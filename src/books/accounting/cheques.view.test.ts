/*
 * Plays through the cheques tab as a user would: a cheque of 80, dated five days ago in closed
 * books, is bounced through the dialog that asks for the day. The payment list then has to show
 * both the cheque and its reversal.
 */
import { beforeAll, expect, test } from 'vitest'
import { newCompany } from '../../core/company'
import { choose } from '../../core/records/records'
import { openStore, storeWith } from '../../core/store'
import { custBalance } from '../../core/trade/parties'
import { listen, render } from '../../core/ui/page'
import { CO } from '../../core/ui/state'
import { run, texts } from '../../core/ui/testing'
import { addDays, today } from '../../core/values/dates'
import { install } from '../../modules'

beforeAll(() => {
  install()
  listen()
})

test('of a cheque whose month is closed, the user says when it came back', async () => {
  const day = addDays(today(), -5)
  const cheque = { id: 'p', partyId: 'c', ptype: 'c' as const, date: day, amount: 80, method: 'Cheque', chqNo: '7' }
  openStore(storeWith(newCompany({ customers: [{ id: 'c', name: 'Amal' }], payments: [cheque] })))
  choose(CO(), { closedTo: day })
  render()
  await run('goToBooks', 'pdc')
  // Nothing is reversed yet, as this opens the dialog. bounceOn then takes the day that the form
  // proposes, which is today, and the customer is left at 80 - 80 = 0.
  await run('bounce', 'p')
  expect(texts('dialog').join()).toMatch('The books of')
  await run('bounceOn', 'p')
  expect([texts('dialog'), custBalance(CO(), 'c')]).toEqual([[], 0])
  expect(CO().payments.map(({ date, amount }) => [date, amount])).toEqual([
    [day, 80],
    [today(), -80],
  ])
  // It is one cheque, which can only be taken back.
  expect(texts('#main tbody tr')).toHaveLength(1)
  expect(texts('#main tbody tr button')).toEqual(['Undo'])
  await run('go', 'pay')
  await run('showList', 'pay', 'all')
  expect(texts('#main tbody tr .st-overdue').filter(text => text === 'Bounced')).toHaveLength(2)
})
