/*
 * Drives the installed app through its page, as two users would: an HR manager enters, submits and
 * approves a claim, then a payroll manager looks it up. Actions open the screens, while the
 * helpers press buttons and type into the first cost line.
 */
import { beforeAll, expect, test } from 'vitest'
import { signInAs } from '../../core/access/access'
import { newUser } from '../../core/access/users'
import { chooseMeta } from '../../core/store'
import { listen, render, trigger } from '../../core/ui/page'
import { CO, S } from '../../core/ui/state'
import { run, said, texts } from '../../core/ui/testing'
import { install } from '../../modules'
import { firm } from '../../payroll/sheet/testing'

beforeAll(() => {
  install()
  listen()
})

/**
 * Takes the last button with that label, so one in a dialog drawn after the list wins over the one
 * in the row. The timeout lets waiting promises go on before the next step.
 */
const press = (label: string) => {
  const buttons = [...document.querySelectorAll('button')]
  trigger('click', buttons.findLast(({ textContent }) => textContent?.trim() === label) as HTMLElement)
  return new Promise(later => setTimeout(later))
}
const type = (key: string, text: string) => {
  const field = document.querySelector<HTMLInputElement>(`.lines tbody tr [id$="-${key}"]`) as HTMLInputElement
  field.value = text
  trigger('input', field)
}

test('an HR manager enters and approves a claim in HR, where nobody’s pay is, and payroll finds it in its own place', async () => {
  firm({ ali: { basic: 7123 } })
  const users = ['HR Manager', 'Payroll Manager'].map(role => ({ ...newUser(role), id: role, name: role }))
  chooseMeta({ login: true, users })
  signInAs('HR Manager')
  await run('goToStaff', 'claim')
  await run('claimModal')
  await run('claimSet', 'empId', 'ali')
  type('desc', 'Taxi')
  type('amount', 'a lot')
  await press('Submit')
  // Text that is no number must be named in the message, and nothing may be stored.
  expect([said(), CO().claims]).toEqual([expect.stringContaining('a lot'), []])
  type('amount', '1,050')
  type('vat', '50')
  await press('Save draft')
  expect(said()).toBe('EC-0001 saved')
  await press('Submit')
  await press('Approve')
  // The first press asks, the second one confirms.
  await press('Approve')
  expect([S.view, said()]).toEqual(['hr', 'EC-0001 approved – 1,050.00 owed to ali Khan'])
  // His basic salary must not show up anywhere on the page, with or without a thousands separator.
  expect(document.body.textContent).not.toMatch(/7,?123/)

  signInAs('Payroll Manager')
  await run('goToStaff', 'claim')
  render()
  expect([
    S.view,
    texts('td').includes('EC-0001'),
    texts('#main .btn:not([hidden])').includes('+ Expense claim'),
  ]).toEqual(['payroll', true, false])
})
