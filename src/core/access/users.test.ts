/*
 * Makes, changes and deletes users and roles in a fresh store, then compares the stored users, the
 * refusals and the audit lines. Before each test there are two companies, a signed-in Admin, a
 * Sales user and a blocked Admin, so exactly one Admin is active. Some tests start two saves
 * together or change the store during one, because storeUser and createAdmin hash the password in
 * between and must check again afterwards.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { type Company, emptyCo } from '../company'
import { freshState } from '../sample/sample'
import { chooseMeta, openStore, ST } from '../store'
import { can, currentUser, right, signInAs } from './access'
import { deleteRole, storeRole } from './customroles'
import { hashPw, pwVerify } from './passwords'
import { customRole, rolePreset } from './roles'
import { changePassword, createAdmin, deleteUser, newUser, storeUser, type User, userDraft, userSaved } from './users'

let company: Company

/**
 * The id doubles as the name, so audit lines can be read by id. The empty cos from newUser opens
 * every company.
 */
const user = (id: string, role: string, more: Partial<User> = {}): User => ({
  ...newUser(role),
  id,
  name: id,
  pw: hashPw('blue camel 7'),
  ...more,
})
const stored = (id: string) => ST.meta.users.find(user => user.id === id)
const lines = () => company.audit.map(({ user, action, detail }) => [user, action, detail].join(' · '))
/**
 * A refusal becomes its message and a finished save becomes undefined, so filter(Boolean) leaves
 * just the refusals.
 */
const asked = (work: Promise<unknown>) => work.catch(error => error.message)

beforeEach(() => {
  openStore(freshState())
  const { companies, current } = ST.meta
  ST.cos.two = emptyCo('Second')
  company = ST.cos[current] as Company
  const users = [user('boss', 'Admin'), user('huda', 'Sales'), user('old', 'Admin', { off: true })]
  chooseMeta({ companies: [...companies, { id: 'two', name: 'Second' }], login: true, users })
  signInAs('boss')
})
afterEach(() => signInAs(''))

test('what was changed of a user is saved, and nothing else', async () => {
  const huda = { ...user('huda', 'Sales', { last: 'then', rights: {} }), phone: 'x1' }
  chooseMeta({ users: [user('boss', 'Admin'), huda] })
  const draft = userDraft(huda)
  // An empty cos means all companies, so the draft names both. His own rights are empty, so the 1
  // for discount does not come from them.
  expect([draft.cos.length, draft.backDays, draft.rights.discount, draft.rights.price]).toEqual([2, 3, 1, 0])
  // storeUser runs up to the hashing and then waits, so the change below lands in between. It then
  // builds the draft again from the stored user and lays only these three changes over it.
  const saving = storeUser(company, huda, { name: ' Huda ', backDays: 0, maxDisc: '10' }, 'red falcon 9')
  // Another Admin is quicker.
  chooseMeta({ users: [user('boss', 'Admin'), { ...huda, last: 'now', email: 'huda@amal.example' }] })
  await saving
  // Both companies were ticked, which is stored as an empty list so that later companies are
  // included. A backDays of 0 is a real limit and must not turn into the default of 3.
  expect(stored('huda')).toMatchObject({
    phone: 'x1',
    last: 'now',
    email: 'huda@amal.example',
    name: 'Huda',
    cos: [],
    backDays: 0,
    maxDisc: '10',
  })
  expect(await pwVerify('red falcon 9', stored('huda')?.pw ?? '')).toBe(true)
  expect(lines()).toEqual(['boss · User saved · Huda'])

  const { pw } = stored('huda') as User
  // The huda passed here is out of date by now; only the id counts, since the stored user is
  // looked up. One company of two is not all, so the list is kept.
  await storeUser(company, huda, { cos: ['two'] })
  expect(stored('huda')).toMatchObject({ cos: ['two'], pw })
  // For an Admin, limits() puts the preset in place of the boxes and drops maxDisc, although 10
  // was given.
  await storeUser(company, huda, { role: 'Admin', cos: [], maxDisc: '10' })
  expect(stored('huda')).toMatchObject({ perms: rolePreset('Admin')?.perms, cos: [], maxDisc: undefined })
})

test('users who are not saved, and why', async () => {
  const boss = stored('boss') as User
  const omar = { ...newUser('Sales'), name: 'Omar' }
  // Omar is not in the store, so he needs a password, while boss may leave it empty. In a draft,
  // an empty cos means that nothing is ticked, unlike in a stored user. The blocked Admin does not
  // count as another one, so boss can neither be blocked nor change his role.
  const cases: [User, changes: Partial<User>, password: string, reason: string][] = [
    [omar, { name: ' ' }, 'red falcon 9', 'Name is required'],
    [omar, {}, '', 'Set a password or PIN'],
    [omar, {}, '1234', 'Use at least 8 characters'],
    [omar, { cos: [] }, 'red falcon 9', 'Tick at least one company'],
    [boss, { off: true }, '', 'Keep at least one active Admin'],
    [boss, { role: 'Viewer' }, '', 'Keep at least one active Admin'],
  ]
  for (const [user, changes, password, reason] of cases)
    expect(await asked(storeUser(company, user, changes, password))).toBe(reason)
  expect(ST.meta.users.length).toBe(3)

  // Two Admins who block each other at the same time.
  const other = user('other', 'Admin')
  chooseMeta({ users: [...ST.meta.users, other] })
  // The password matters here: hashing it makes both saves wait after each has seen the other
  // Admin active. The first to finish is blocked, and the second check then refuses the other.
  const blocking = [boss, other].map(admin => storeUser(company, admin, { off: true }, 'red falcon 9'))
  expect((await Promise.all(blocking.map(asked))).filter(Boolean)).toEqual(['Keep at least one active Admin'])
})

test('the last Admin stays, and nobody deletes himself', () => {
  expect(() => deleteUser(company, 'boss')).toThrow('You cannot delete yourself')
  // Only active Admins are counted: boss alone makes 1, which is below 2, so even the blocked one
  // stays.
  expect(() => deleteUser(company, 'old')).toThrow('Keep at least one Admin while login is on')
  chooseMeta({ users: [...ST.meta.users, user('second', 'Admin')] })
  deleteUser(company, 'second')
  expect(lines()).toEqual(['boss · User deleted · second'])
  // Without login the rule about the last Admin rests, and there is no current user, so boss can
  // go as well.
  chooseMeta({ login: false })
  for (const id of ['huda', 'old', 'boss']) deleteUser(company, id)
  expect(ST.meta.users).toEqual([])
})

test('only the first Admin makes himself', async () => {
  const first = { name: 'Nadia', password: 'red falcon 9', again: 'red falcon 9' }
  expect(await asked(createAdmin(company, first))).toBe('There is already an Admin')
  // A blocked Admin does not stand in the way of a first one.
  chooseMeta({ login: false, users: [user('old', 'Admin', { off: true })] })
  // The order of the checks shows: the empty password in the first case is not reached, as the
  // name comes first.
  const cases: [Partial<typeof first>, string][] = [
    [{ name: '', password: '' }, 'Enter a name'],
    [{ password: '1234567' }, 'Use at least 8 characters'],
    [{ again: 'red falcon 8' }, 'The two passwords are different'],
  ]
  for (const [wrong, reason] of cases) expect(await asked(createAdmin(company, { ...first, ...wrong }))).toBe(reason)

  // Neither is stored when both start, so both pass the first check. The one whose hash is ready
  // later meets the Admin just made and is refused before it changes anything.
  const twice = [createAdmin(company, first), createAdmin(company, first)]
  expect((await Promise.all(twice.map(asked))).filter(Boolean)).toEqual(['There is already an Admin'])
  expect([ST.meta.login, currentUser()?.name, lines()]).toEqual([true, 'Nadia', ['Nadia · Admin created · Nadia']])
})

test('whoever knows his password may change it', async () => {
  chooseMeta({ users: [user('boss', 'Admin', { mustChange: true })] })
  const heard: string[] = []
  // The list is shared by the whole module, so this listener is taken off again at the end of the
  // test.
  userSaved.push((now, password, old) => heard.push(`${now.id} ${password} ${old}`))
  const given = { current: 'blue camel 7', password: 'red falcon 9', again: 'red falcon 9' }
  expect(await asked(changePassword(company, { ...given, current: 'red' }))).toBe('Current password is wrong')
  expect(await asked(changePassword(company, { ...given, again: 'red' }))).toBe('The new passwords are different')
  // Both new passwords are "red" because they are compared before the policy is asked.
  expect(await asked(changePassword(company, { ...given, password: 'red', again: 'red' }))).toMatch('Use at least')
  await changePassword(company, given)
  const { pw = '', mustChange } = stored('boss') ?? {}
  expect([await pwVerify('red falcon 9', pw), mustChange, heard]).toEqual([
    true,
    false,
    ['boss red falcon 9 blue camel 7'],
  ])
  userSaved.pop()
})

test('a role that goes leaves everybody the boxes he had', () => {
  const role = (name: string, rights = {}) => ({ name, perms: { sales: 'edit' } as const, rights })
  expect(() => storeRole(company, role('Viewer'))).toThrow('“Viewer” is a built-in role – choose another name')
  expect(() => storeRole(company, role('Company Owner'))).toThrow('built-in')
  // Forty characters are refused and 39, saved below, are accepted.
  expect(() => storeRole(company, role('x'.repeat(40)))).toThrow('Keep the name under 40 characters')
  storeRole(company, role('Branch'))
  storeRole(company, role('x'.repeat(39)))
  // Saving under a known name replaces that role, so two roles remain, and Branch now carries the
  // right to del.
  storeRole(company, role('Branch', { del: 1 }))
  expect(ST.meta.customRoles?.map(({ name }) => name.length)).toEqual([6, 39])

  // His own boxes don't name the right: it comes from the role alone.
  chooseMeta({ users: [user('boss', 'Admin'), user('huda', 'Branch', { rights: {}, cos: ['two'] })] })
  deleteRole(company, 'Branch')
  expect(lines().slice(-2)).toEqual(['boss · Role saved · Branch', 'boss · Role deleted · Branch'])
  // right() and can() answer for whoever is signed in, so huda has to be.
  signInAs('huda')
  expect([stored('boss')?.role, stored('huda')?.role, stored('huda')?.cos, customRole('Branch')]).toEqual([
    ...['Admin', 'Custom role', ['two'], undefined],
  ])
  // The del right came from the deleted role and is still hers, while price, which the role never
  // gave, stays off.
  expect([right('del'), right('price'), can('sales', 'edit'), can('set', 'view')]).toEqual([true, false, true, false])
})
