/*
 * Drives the planning screens as a user would, with keys, clicks and typed values, and reads the
 * page and the company afterwards. A fresh state with two work centers and a chair made of wood is
 * set up before each test. The test then adds its work orders and opens a tab, in this order,
 * because opening draws the page from what is there.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { byId, put } from '../../core/records/records'
import { freshState } from '../../core/sample/sample'
import { openStore } from '../../core/store'
import { closeAllModals } from '../../core/ui/dialogs'
import { listen, render, trigger } from '../../core/ui/page'
import { CO, forgetScreen, S } from '../../core/ui/state'
import { run, said, texts } from '../../core/ui/testing'
import { today } from '../../core/values/dates'
import { install } from '../../modules'
import { bomSet } from '../bom/bom'
import { woMake } from '../orders/orders'
import { mpsMonths } from './mps'

beforeAll(() => {
  install()
  listen()
})

// Dialogs and screen state outlive a test, so both are cleared here. The store has to be opened
// before CO() is used, or the items would go into the company of the test before.
beforeEach(() => {
  closeAllModals()
  openStore(freshState())
  forgetScreen([])
  const [centre, other] = ['Saw', 'Bench'].map(name => ({ id: name, name, costHr: 0, hrsDay: 8, days: 5 }))
  put(CO(), 'workCenters', [centre, other] as never)
  put(
    CO(),
    'items',
    ['wood', 'chair'].map(id => ({ id, name: id, track: true, cost: 1 })),
  )
  const step = (wc: string) => ({ name: `At ${wc}`, wc, setup: 10, mins: 1, qc: false })
  bomSet(CO(), 'chair', { bom: [{ itemId: 'wood', qty: 2 }], route: [step('Saw'), step('Bench')], lot: 1 })
})

function open(tab: string) {
  S.view = 'mfg'
  S.listTabs = { mfg: tab }
  render()
}

test('arrows lead from bar to bar on the planning board, and Enter opens the order', () => {
  for (let i = 0; i < 2; i++) woMake(CO(), 'chair', 5, today())
  open('gantt')
  // Sends the key to whatever has the focus and returns the text of what has it afterwards, so the
  // next key starts from there.
  const press = (key: string) => {
    document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }))
    return document.activeElement?.textContent?.trim()
  }
  const [first, second] = CO().workOrders.map(({ number }) => number)
  document.querySelector<HTMLElement>('.timeline button')?.focus()
  // Right leads from the last Saw bar on to the first Bench bar. Down on the last bar has nowhere
  // to go and keeps the focus.
  expect(['ArrowDown', 'ArrowRight', 'ArrowRight', 'ArrowDown', 'ArrowUp'].map(press)).toEqual([
    `${second} · At Saw`,
    `${first} · At Bench`,
    `${second} · At Bench`,
    `${second} · At Bench`,
    `${first} · At Bench`,
  ])
  trigger('click', document.activeElement as Element)
  expect(texts('dialog h2')).toEqual([`${first} · chair × 5`])
})

test('only what is ticked and in sight is ordered, and what nobody sends can be ordered, too', async () => {
  woMake(CO(), 'chair', 5, today())
  open('plan')
  await run('listSeek', 'mrp', 'wood')
  // With its only row in sight unticked, the purchase must be refused, even if the search hides
  // other rows that are still ticked.
  await run('mrpTick', 'wood', false)
  await run('mrpBuy')
  expect(said()).toBe('Tick the items to buy')
  await run('mrpTick', 'wood', true)
  const { length } = CO().docs
  // Not awaited here: the call waits for an answer to its question, and awaiting it before the
  // dialog is closed below would hang the test.
  const asked = run('mrpBuy')
  expect(texts('dialog p:not(.toast)')).toEqual([
    'These items have no usual supplier. Write a purchase order for them?',
    'wood',
  ])
  await run('closeModal', true)
  await asked
  // The purchase order is only a draft, without a supplier, and no document is stored. Five chairs
  // take 2 pieces of wood each, which gives the 10.
  expect(CO().docs).toHaveLength(length)
  expect(S.draft).toMatchObject({ type: 'PO', partyId: '', lines: [{ itemId: 'wood', qty: 10 }] })
})

test('a plan is typed into its month', () => {
  open('mps')
  // The number at the end counts months from 0, so this field belongs to next month.
  const field = document.querySelector('#mps-chair-1') as HTMLInputElement
  field.value = '12'
  trigger('change', field)
  const id = `chair ${mpsMonths()[1]}`
  expect(byId(CO().mps, id)?.qty).toBe(12)
  // The 12 planned chairs are there from next month on, and with no demand the figure stays the
  // same for the five months after the first.
  expect(texts('#mps-chair small')).toEqual(['', 'end 0', ...Array(5).fill(['', 'end 12']).flat()])
})
