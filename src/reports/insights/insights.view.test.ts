/*
 * Drives the insights screen through the page itself: it sets a choice, draws, clicks and reads
 * the text that appears. The tests check that a figure matches the report or group books it opens,
 * that a layout belongs to one company, and that rights decide which figures are shown. They share
 * the global state `S` and the store, which are filled afresh before each test.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest'
import groupOfTwo from '../../books/group/group.walk'
import { signInAs } from '../../core/access/access'
import { newUser } from '../../core/access/users'
import { put } from '../../core/records/records'
import { freshState } from '../../core/sample/sample'
import { chooseMeta, openStore, ST } from '../../core/store'
import { closeAllModals } from '../../core/ui/dialogs'
import { listen, render, trigger } from '../../core/ui/page'
import { CO, forgetScreen, S } from '../../core/ui/state'
import { texts } from '../../core/ui/testing'
import { addMonths, today } from '../../core/values/dates'
import { install } from '../../modules'
import { go } from '../../shell/menu/menu.view'

install()
beforeAll(listen)
beforeEach(() => {
  closeAllModals()
  openStore(freshState())
  const branches = ['Dubai', 'Sharjah', '']
  // Spreads the documents over two branches and none, so that each choice of branch in the tests
  // has something to show.
  put(
    CO(),
    'docs',
    CO().docs.map((doc, at) => ({ ...doc, cc: branches[at % 3] })),
  )
  forgetScreen([])
})

const period = { from: addMonths(today(), -24), to: today() }

function show(choice: object = {}) {
  S.bi = { preset: 'custom', ...period, ...choice }
  go('bi')
  render()
}
/**
 * Drops the currency code and thousands separators: “AED 1,234.50” becomes 1234.5. A minus sign
 * goes too, and an empty text gives 0.
 */
const number = (text = '') => Number(text.replace(/[^\d.]/g, ''))
const tiles = () => [...document.querySelectorAll('.kpi')]
const page = () => document.querySelector('main')?.textContent ?? ''

test.each([[''], ['Dubai'], ['__none__']])('a figure stands on the report that it opens, for the branch “%s”', cc => {
  for (const name of ['Gross profit', 'Net profit', 'Cash & bank', 'Receivables', 'Payables', 'Inventory value']) {
    // Another choice from before doesn't stay.
    S.rep = { cc: 'Sharjah', account: 'acCash' }
    show({ cc })
    const tile = tiles().find(tile => tile.textContent?.includes(name)) as Element
    // Takes the text after the first “incl.”, a part that the report lacks. Where there is none, 0
    // is taken off.
    const [, more = ''] = tile.textContent?.split('incl.') ?? []
    const value = number(tile.querySelector('.v')?.textContent ?? '') - number(more)
    expect(value).toBeGreaterThan(0)
    trigger('click', tile)
    expect(S.repOpen, name).toBe(true)
    expect(page(), name).toContain(
      value.toLocaleString('en-US', { minimumFractionDigits: 2, maximumFractionDigits: 2 }),
    )
  }
})

test('the figures of a group are those of its books', () => {
  groupOfTwo(CO())
  // The branch is passed along to show that a group has no use for it: its picker isn't drawn.
  show({ ent: 'group', cc: 'Dubai' })
  expect(document.getElementById('bi-cc')).toBeNull()
  // The fifth tile is net profit in the order that applies before anybody customizes it.
  const profit = texts('.kpi .v')[4] ?? ''
  trigger('click', tiles()[4] as Element)
  expect([S.view, S.booksTab]).toEqual(['books', 'group'])
  expect(page()).toContain(profit.replace('AED ', ''))
})

test('everybody arranges the screen for himself, and for one company', () => {
  show()
  const press = (selector: string) => {
    trigger('click', document.querySelector(selector) as Element)
    render()
  }
  press('[data-onclick*="biCustom"]')
  trigger('change', document.querySelector('#bi-show-oth input') as Element)
  // Other income is hidden by now, and net profit moves up one place, past gross profit.
  press('#bi-show-np [aria-label="Move Net profit up"]')
  press('dialog .pri')
  const names = () => texts('.kpi > span:first-child').slice(0, 4)
  expect(names()).toEqual(['Revenue', 'Costs & expenses', 'Net profit', 'Gross profit'])
  groupOfTwo(CO())
  // The last company has no layout of its own yet, so the usual order is back.
  chooseMeta({ current: ST.meta.companies.at(-1)?.id ?? '' })
  render()
  expect(names()).toEqual(['Revenue', 'Other income', 'Costs & expenses', 'Gross profit'])
})

test('money is only for who may see it', () => {
  const user = { ...newUser('Viewer'), id: 'u', name: 'Sara', rights: { cost: 1 as const } }
  // No rights to `acc`, `supp` or `stock`, so cash, payables and inventory are missing below.
  // Income and profit need just `rep`.
  chooseMeta({ login: true, users: [{ ...user, perms: { rep: 'view', cust: 'view' } }] })
  signInAs('u')
  show()
  expect(texts('.kpi > span:first-child')).toEqual([
    ...['Revenue', 'Other income', 'Costs & expenses', 'Gross profit', 'Net profit', 'Receivables'],
  ])
  // Seeing reports isn't enough: without the right to costs, no figure is left at all.
  chooseMeta({ users: [{ ...user, rights: { cost: 0 as const }, perms: { rep: 'view' } }] })
  show()
  expect(tiles()).toEqual([])
  signInAs('')
})
