/*
 * Drives the user list and its dialog through the registered actions, as clicks would, and checks
 * both the drawn page and the stored users. Each test begins with a fresh store holding an Admin,
 * u0, who is signed in, and a Sales user, u1. Where an action waits for an answer in a second
 * dialog, the test starts it without awaiting, gives the answer, and awaits it afterwards.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { signInAs } from '../../core/access/access'
import { RIGHT_KEYS, RIGHTS } from '../../core/access/roles'
import { newUser } from '../../core/access/users'
import { freshState } from '../../core/sample/sample'
import { chooseMeta, openStore, ST } from '../../core/store'
import { A } from '../../core/ui/actions'
import { openDialogs, touchDialog } from '../../core/ui/dialogs'
import { render } from '../../core/ui/page'
import { S } from '../../core/ui/state'
import { run, said } from '../../core/ui/testing'
import { install } from '../../modules'

const page = () => document.body
/**
 * Looks for the attribute, not the live property: a browser selects the first option by itself
 * when none is marked, and that would hide a missing mark.
 */
const chosenRole = () => page().querySelector<HTMLOptionElement>('#user-role option[selected]')?.text
const user = (id: string) => ST.meta.users.find(user => user.id === id)

beforeAll(install)
beforeEach(() => {
  openStore(freshState())
  const users = [newUser('Admin'), newUser('Sales')].map((user, i) => ({ ...user, id: `u${i}`, name: `User ${i}` }))
  // The users have to be stored before signInAs can refer to one of them.
  chooseMeta({ login: true, users })
  signInAs('u0')
  Object.assign(S, { view: 'set', setTab: 'users' })
  render()
})

test('a role fills the boxes, an Admin title goes with its role', async () => {
  await run('userModal', 'u1')
  await run('setRole', 'Company Owner')
  expect([chosenRole(), page().querySelector('dialog .note')?.textContent]).toEqual([
    'Company Owner',
    expect.stringContaining('Everything in this company'),
  ])
  await run('saveUser')
  expect(user('u1')).toMatchObject({
    role: 'Admin',
    title: 'Company Owner',
    rights: { del: 1 },
    perms: { set: 'edit' },
  })
  await run('userModal', 'u1')
  // The role comes first because it resets the boxes. In the result, “set” at “view” comes from
  // the preset, while “sales” and “del” come from the two clicks after it.
  await run('setRole', 'Viewer')
  await run('setLevel', 'edit', 'sales')
  await run('setRight', 'del', true)
  await run('saveUser')
  expect(user('u1')).toMatchObject({
    role: 'Viewer',
    title: '',
    rights: { del: 1 },
    perms: { sales: 'edit', set: 'view' },
  })
})

test('Escape while a user is being saved leaves no dialog open over him', async () => {
  await run('userModal', 'u1')
  await run('userSet', 'password', 'Sawtooth-77-lamp')
  // Marks the dialog as touched, so that leaving it raises a question instead of closing it
  // straight away.
  touchDialog(`dialog${openDialogs()[0]?.id}`)
  // Neither call is awaited yet, so the leaving falls into the saving. The two open dialogs are
  // the user's and the question; once both calls have settled, neither may remain.
  const saving = run('saveUser')
  const leaving = run('leaveModal')
  expect(openDialogs()).toHaveLength(2)
  await Promise.all([saving, leaving])
  expect(openDialogs()).toEqual([])
  expect(user('u1')?.pw).not.toBe('')
})

test('boxes become a role that stays when the dialog is cancelled', async () => {
  await run('userModal')
  await run('setLevel', 'view')
  await run('roleSaveAs')
  // A name that is taken is asked for again.
  await run('typeAnswer', 'Cashier')
  await run('giveAnswer')
  // The spaces around the name must be gone in the stored role.
  await run('typeAnswer', ' Branch supervisor ')
  await run('giveAnswer')
  expect(chosenRole()).toBe('Branch supervisor')
  await run('closeModal')
  expect(ST.meta.customRoles).toMatchObject([{ name: 'Branch supervisor', perms: { set: 'view' } }])
  // The new user was never saved, so there are still the two from the setup, although the role is
  // kept.
  expect(ST.meta.users).toHaveLength(2)

  // Who has the role already keeps what it was.
  chooseMeta({ users: ST.meta.users.map(user => (user.id === 'u1' ? { ...user, role: 'Branch supervisor' } : user)) })
  // User 1 now bears the name of the role but has other boxes, so saving the role again must name
  // him in the message.
  await run('userModal')
  await run('setLevel', 'none')
  await run('roleSaveAs')
  await run('typeAnswer', 'Branch supervisor')
  await run('giveAnswer')
  expect(said()).toContain('Older rights stay with User 1')
  await run('closeModal')
})

test('what was ticked off for a user stands in the table, and stays when his role goes', async () => {
  const { companies, current } = ST.meta
  const customRoles = [{ name: 'Branch', perms: { sales: 'edit' }, rights: { del: 1, print: 1 } } as const]
  chooseMeta({ customRoles, companies: [...companies, { id: 'two', name: 'Second' }] })
  await run('userModal', 'u1')
  await run('setRole', 'Branch')
  // Only the current company is unticked, yet the row later names “Second”: the draft began with
  // both ticked.
  await run('setCompany', current, false)
  await run('userSet', 'maxDisc', '12.5')
  await run('saveUser')
  const row = () => page().querySelector('#users-u1')?.textContent?.replace(/\s+/g, ' ').trim()
  const denied = RIGHT_KEYS.filter(key => key !== 'del' && key !== 'print').map(key => RIGHTS[key])
  // The role opens sales alone, hence 1 edit and 0 view. The denied list is each right except the
  // two that the role grants, in the order of RIGHT_KEYS.
  const rest = `1 edit · 0 view ${denied.join(', ')} Max discount 12.5% Second never Edit Del`
  expect(row()).toBe(`User 1 Branch ${rest}`)

  await run('userModal', 'u1')
  // Waits for the question, so awaiting it here would hang; closing with true is the yes.
  const deleting = run('roleDel', 'Branch')
  expect(page().textContent).toContain('1 user(s) have this role.')
  await run('closeModal', true)
  await deleting
  expect(row()).toBe(`User 1 Custom role ${rest}`)
  await run('closeModal')
})

test('signing in is switched on with an Admin, or the dialog for the first one', async () => {
  await run('setFeature', 'login', false)
  expect(ST.meta.login).toBe(false)
  chooseMeta({ users: [] })
  await run('setFeature', 'login', true)
  // Without an Admin the switch stays off, and the dialog opens in its place.
  expect([ST.meta.login, openDialogs().at(-1)?.title]).toEqual([false, 'Create the Admin login'])
  await run('closeModal')
})

test('nobody but an Admin gets at the users', async () => {
  signInAs('u1')
  // Called directly, since the refusal is thrown at once, even by the async actions, before their
  // own code runs.
  for (const key of ['userModal', 'saveUser', 'delUser', 'roleSaveAs', 'roleDel'])
    expect(() => A[key]?.('u0' as never)).toThrow('Only')
})
