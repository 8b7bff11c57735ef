/*
 * Holds what each role may do against what the program shows and refuses. One test presses the
 * buttons of each screen as six roles in turn and gathers those answered with a refusal. The
 * others compare the names used in access rules with the known modules, and ask `refusal` directly
 * about chosen calls for five roles.
 */
import { expect, test } from 'vitest'
import { refusal, STAND_INS } from '../core/access/access'
import { PERM_MODULES } from '../core/access/roles'
import { newUser } from '../core/access/users'
import { chooseMeta } from '../core/store'
import { A } from '../core/ui/actions'
import { render, trigger } from '../core/ui/page'
import { said } from '../core/ui/testing'
import { NAV, VIEWS, viewMod } from '../shell/menu/menu.view'
import { actionOf, begin } from './walk.view'

test.each(['Viewer', 'Store', 'HR officer', 'Timekeeper', 'Cashier', 'Sales'])(
  '%s: no button only refuses',
  async role => {
    const refused: string[] = []
    const done = new Set<string>()
    for (const old of document.querySelectorAll('.toast')) trigger('click', old)
    for (const view of Object.keys(VIEWS)) {
      begin(view)
      // `begin` signs in u0 as Admin and sets its own users, so this must follow it: the same id
      // now carries the role under test, and `render` draws the page again for it.
      chooseMeta({ users: [{ ...newUser(role), id: 'u0', name: role }] })
      render()
      for (const button of document.querySelectorAll('#main button[data-onclick]:not([hidden])')) {
        const key = actionOf(button)
        // The key leaves out arguments, so an action met on one screen isn't pressed again on a
        // later one.
        if (done.has(key)) continue
        done.add(key)
        trigger('click', button)
        await new Promise(later => setTimeout(later))
        render()
        if (/^(Not allowed|You can only|You do not)/.test(said() ?? '')) refused.push(`${view}: ${key}, ${said()}`)
      }
    }
    expect(refused).toEqual([])
  },
)

test('whoever may not see or change something is told the names of real modules', () => {
  const known = [...PERM_MODULES.map(({ key }) => key), ...Object.keys(STAND_INS), ...['payroll', 'ts']]
  // Access given as a function depends on its arguments, so it names no fixed module here.
  const asked = Object.values(A).flatMap(({ access }) =>
    typeof access === 'function' ? [] : [access.edit ?? [], access.view ?? []].flat(),
  )
  expect([...asked, ...NAV.map(({ k, perm }) => perm ?? viewMod(k))].filter(key => !known.includes(key))).toEqual([])
})

test.each([
  [
    'Sales',
    'saveCust, saveItem, exportList customers',
    'saveSupp, delCust, savePay, saveExp, importModal items, shopCSV, ediRead',
  ],
  ['Store', 'saveSupp, saveItem, saveAdj, saveWhTrf', 'saveCust, delAdj, saveSp, editRec transfers'],
  ['Finance Manager', 'doAlloc, savePay, delPay, saveExp, saveTrf, editRec payments', 'saveSupp, saveAdj, delItem'],
  ['Sales Manager', 'saveSp, importModal customers', 'delSp, importModal suppliers, doApplyCN'],
  ['Cashier', 'exportList items', 'saveCust, exportList suppliers, doAlloc, viewReceipt'],
])('%s: %s, but not %s', (role, allowed, others) => {
  begin('cust')
  chooseMeta({ users: [{ ...newUser(role), id: 'u0', name: role }] })
  const refused = `${allowed}, ${others}`.split(', ').filter(call => {
    // 'importModal items' becomes the key `importModal` with the arguments ['items'].
    const [key = '', ...args] = call.split(' ')
    const access = A[key]?.access ?? {}
    return refusal(typeof access === 'function' ? access(...(args as never[])) : access)
  })
  // Allowed calls come first in the list, so one refused wrongly shows up in front of `others`,
  // and one let through is missing from it.
  expect(refused.join(', ')).toBe(others)
})
