/*
 * Signs in a user who may edit stock but has no right to costs, draws the list of production, the
 * board and an open order, and checks what can be read there.
 */
import { expect, test } from 'vitest'
import { signInAs } from '../../core/access/access'
import { newUser } from '../../core/access/users'
import { newCompany } from '../../core/company'
import { chooseMeta, openStore, storeWith } from '../../core/store'
import { A } from '../../core/ui/actions'
import { render } from '../../core/ui/page'
import { html } from '../../core/values/html'
import { install } from '../../modules'
import { woOpen } from '../orders/order.view'
import addProduction from '../production.walk'
import { daily } from './daily.view'
import { floor } from './floor.view'

install()

test('whoever works on the floor runs operations and records goods, and sees no costs', () => {
  const company = newCompany({ suppliers: [{ id: 'dana', name: 'Dana' }] })
  openStore(storeWith(company))
  addProduction(company)
  const perms = { stock: 'edit' as const }
  // The right to costs is switched off expressly, while stock may be edited, so a missing column
  // can't come from a lack of access to stock.
  chooseMeta({ login: true, users: [{ ...newUser('Viewer'), id: 'u', name: 'Omar', perms, rights: { cost: 0 } }] })
  signInAs('u')
  const [order] = company.workOrders
  woOpen(order?.id)
  render()
  // Joins the text of both tabs and of the page, so a cost that showed up in any of them would
  // fail the test.
  const shown = [daily, floor].map(tab => tab.draw(html``).text).join() + document.body.textContent
  for (const text of ['Paused – Break', 'Resume', 'Good', 'Needed']) expect(shown).toContain(text)
  expect(shown).not.toMatch(/Material cost|Labour|per unit/)
  // Runs the action directly, without a button: access must be refused by the action itself.
  expect(() => A.woSubModal?.(order?.id as never)).toThrow('You can only view')
})
