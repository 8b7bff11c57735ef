/*
 * Drives the board of leads in a real browser, once by dragging and once by keys, and reads the
 * outcome from the store and from the focus.
 */
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { newCompany } from '../core/company'
import { byId } from '../core/records/records'
import { openStore, storeWith } from '../core/store'
import { listenToCards } from '../core/ui/board'
import { frame, listen, render } from '../core/ui/page'
import { CO } from '../core/ui/state'
import { VIEWS } from '../shell/menu/menu.view'
import { newLead, storeLead } from './leads'
import { install } from './leads.view'
import '../core/ui/looks/base.css'

test('a lead goes to another stage by the mouse and by the keys, which stay with it', async () => {
  install()
  listen()
  listenToCards()
  openStore(storeWith(newCompany({})))
  // The store has to be open by now, since CO() gives its company. The fixed ids make the cards
  // findable as lead-sara and lead-omar.
  for (const id of ['sara', 'omar']) storeLead(CO(), { ...newLead(), id, name: id }, {})
  frame.draw = () => [VIEWS.crm?.().html as never]
  render()
  const stageOf = (id: string) => byId(CO().leads, id)?.stage
  await userEvent.dragAndDrop(page.getByRole('button', { name: 'sara' }), page.getByRole('region', { name: 'Won' }))
  expect(stageOf('sara')).toBe('won')

  document.getElementById('lead-omar')?.focus()
  await userEvent.keyboard('{Shift>}{ArrowRight}{ArrowRight}{/Shift}')
  // The card was drawn again in another column, yet has to keep the focus, or the second arrow
  // would miss it.
  expect([stageOf('omar'), document.activeElement?.id]).toEqual(['quoted', 'lead-omar'])
  // Without Shift only the focus moves, to the next card on the right.
  await userEvent.keyboard('{ArrowRight}')
  expect(document.activeElement?.id).toBe('lead-sara')
})
