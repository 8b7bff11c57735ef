/*
 * Runs the editor's actions by name and checks what the program says and what it leaves unchanged.
 * Before each test a fresh company with one customer, one item and one template is opened, and a
 * seller is signed in who may edit sales and automation but has no right to discounts. Each test
 * opens that template first and goes on from the draft it gives.
 */
import { afterEach, beforeAll, beforeEach, expect, test } from 'vitest'
import { signInAs } from '../core/access/access'
import { newUser } from '../core/access/users'
import { newCompany } from '../core/company'
import { choose } from '../core/records/records'
import { chooseMeta, openStore, storeWith } from '../core/store'
import { closeAllModals } from '../core/ui/dialogs'
import { listen, render, trigger } from '../core/ui/page'
import { CO, forgetScreen, S } from '../core/ui/state'
import { run, said, texts } from '../core/ui/testing'
import { install } from '../modules'

beforeAll(() => {
  install()
  listen()
})

const content = { type: 'TI', partyId: 'amal', partyName: 'Amal', lines: [{ itemId: 'visit', qty: 1, price: 50 }] }

beforeEach(() => {
  const company = newCompany({
    items: [{ id: 'visit', name: 'Visit', price: 50 }],
    customers: [{ id: 'amal', name: 'Amal' }],
    templates: [{ id: 'tp1', name: 'Visits', type: 'TI', snap: content }],
  })
  openStore(storeWith(company))
  forgetScreen([])
  const perms = { sales: 'edit', auto: 'edit' } as const
  const rights = { price: 0, discount: 0, editSaved: 1 } as const
  // The user is written before the sign-in, which names him by his id.
  chooseMeta({ login: true, users: [{ ...newUser('Sales'), id: 'u1', perms, rights }] })
  signInAs('u1')
})
afterEach(() => {
  closeAllModals()
  signInAs('')
})

// Each row holds the words for the title, the action that opens the template and the steps that
// follow it.
test.each([
  ['saved', 'useTemplate', 'saveDoc'],
  ['kept as a template', 'useTemplate', 'saveTemplateModal'],
  ['written into a template', 'editTemplate', 'saveDoc'],
  ['repeated', 'useTemplate', 'recurModal', 'saveRecur'],
  ['sent to many customers', 'useTemplate', 'batchModal'],
])('what a seller may not take off can’t be %s', async (_, open, ...steps) => {
  const { docs, templates, recurring } = CO()
  await run(open, 'tp1')
  // The template sells 1 × 50 and this line takes 1 × 50 off again, so the lines add up to 0
  // without any discount being entered.
  S.draft?.lines.push({ itemId: 'visit', desc: 'Visit', qty: -1, price: 50 })
  for (const step of steps) await run(step)
  expect(said()).toBe('Your user cannot give discounts')
  // batchModal sets S.batch only after the draft has been read, so undefined shows that it stopped
  // before that.
  expect([CO().docs, CO().templates, CO().recurring, S.batch]).toEqual([docs, templates, recurring, undefined])
})

test.each(['batchModal', 'saveTemplateModal'])(
  'a figure that can’t be read is made into nothing else: %s',
  async step => {
    chooseMeta({ login: false })
    await run('useTemplate', 'tp1')
    render()
    const price = document.querySelector('.lines [id$="-price"]') as HTMLInputElement
    price.value = 'abc'
    // Setting a value by script fires no event, so the input event is sent by hand.
    trigger('input', price)
    await run(step)
    expect(said()).toContain('abc')
    expect([texts('dialog'), S.batch]).toEqual([[], undefined])
  },
)

test('templates and schedules are offered in the editor to those who may keep them, while there are any', async () => {
  await run('useTemplate', 'tp1')
  const offered = () => {
    render()
    return texts('#more button:not([hidden])').filter(label => /template|Repeat|many/.test(label ?? ''))
  }
  expect(offered()).toEqual([
    'Save as template',
    'Load from template',
    'Repeat automatically',
    'Create for many customers',
  ])
  // Without the right to edit automation, loading a template and making sales documents are still
  // offered.
  chooseMeta({ users: [{ ...newUser('Sales'), id: 'u1' }] })
  expect(offered()).toEqual(['Load from template', 'Create for many customers'])
  // The action refuses by itself too, so hiding its button is not the only guard.
  await run('saveRecur')
  expect(said()).toContain('You can only view Templates & auto')
  choose(CO(), { features: { auto: false } })
  expect(offered()).toEqual([])
})
