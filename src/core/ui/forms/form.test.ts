/*
 * Runs forms against an opened store and a rendered page. Two tests hand a `storedForm` to
 * `frame.draw` and fire events at its elements, so that a value goes through the page's listeners
 * and the form's action to `choose`, and is read back from `SET()`. The last one works on the
 * draft of a standing form directly, without rendering the page. Each test opens its own store
 * first, because the forms read from it.
 */
import { beforeAll, expect, test, vi } from 'vitest'
import { newCompany } from '../../company'
import { choose } from '../../records/records'
import type { Settings } from '../../settings/settings'
import { openStore, storeWith } from '../../store'
import { frame, listen, render } from '../page'
import { CO, forgetScreen, SET } from '../state'
import { storedForm } from './form'
import { named } from './options'
import { renewForms, standingForm } from './standing'

beforeAll(listen)

test('what is stored changes field by field, with all that follows, and takes nothing that means nothing', async () => {
  openStore(storeWith(newCompany({})))
  const save = vi.fn((changes: Partial<Settings>) => choose(CO(), changes))
  const draw = storedForm<Settings>(
    's',
    [
      { key: 'country', label: 'Country', changed: row => Object.assign(row, { taxRate: 18 }) },
      { key: 'taxRate', label: 'Default tax %', kind: 'number' },
      { key: 'lockDate', label: 'Locked up to', kind: 'date' },
    ],
    SET,
    save,
  )
  frame.draw = () => [draw()]
  render()
  const told = () => document.querySelector('.toast')?.textContent
  const leave = async (name: string, text: string) => {
    const field = document.querySelector(`#s-${name}`) as HTMLInputElement
    field.value = text
    // These fields are late and hear only `change`; a save at `input` as well would show up as an
    // extra call below.
    for (const event of ['input', 'change']) field.dispatchEvent(new Event(event, { bubbles: true }))
    // A timer runs after promise callbacks already queued, so their results are in by then.
    await new Promise(later => setTimeout(later))
  }
  await leave('country', 'PK')
  await leave('taxRate', '17,5')
  await leave('taxRate', 'none')
  // Leaving the country saves two fields, since `changed` also set the rate; “none” is refused
  // before `save`, so there's no third call.
  expect(save.mock.calls).toEqual([[{ country: 'PK', taxRate: 18 }], [{ taxRate: 17.5 }]])
  expect(told()).toBe('“none” is no number: Default tax %')
  await leave('lockDate', '0026-05-31')
  expect(SET().lockDate).toBe('')
})

test('of several options, each is ticked and taken off by itself', async () => {
  openStore(storeWith(newCompany({ settings: { expCats: ['Fuel'] } })))
  const options = () => named(['Fuel', 'Rent', 'Tea'])
  const draw = storedForm<Settings>(
    't',
    [{ key: 'expCats', label: 'Categories', kind: 'ticks', options }],
    SET,
    changes => choose(CO(), changes),
  )
  frame.draw = () => [draw()]
  render()
  const after: unknown[] = []
  for (const at of [2, 0, 1]) {
    document.querySelectorAll<HTMLInputElement>('.ticks input')[at]?.click()
    await new Promise(later => setTimeout(later))
    after.push(SET().expCats)
  }
  // A newly ticked option goes to the end, whatever its place among the options: Rent follows Tea.
  expect(after).toEqual([['Fuel', 'Tea'], ['Tea'], ['Tea', 'Rent']])
})

test('a form on a screen begins again with each screen and company, but not while somebody types', () => {
  openStore(storeWith(newCompany({})))
  let day = 'Monday'
  const form = standingForm('stand', [{ key: 'day', label: 'Day' }], () => ({ day }))
  const shown = (now: string) => {
    day = now
    renewForms()
    form.draw()
    return form.draft().day
  }
  expect([shown('Monday'), shown('Tuesday')]).toEqual(['Monday', 'Tuesday'])
  // Now the draft differs from its record, which keeps `renewForms` from replacing it with Friday.
  form.draft().day = 'typed'
  expect(shown('Friday')).toBe('typed')
  forgetScreen()
  expect(shown('Sunday')).toBe('Sunday')
})
