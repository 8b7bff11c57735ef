/*
 * Checks what a signed-in user may open, change and take out, by storing one made-up user and
 * asking the functions of access.ts about him. The helper `as` writes the user into the store's
 * meta and signs him in, so each question after it is answered from that record. Some tests store
 * custom roles first, since presets and rights are looked up there by name.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { freshState } from '../sample/sample'
import { chooseMeta, openStore } from '../store'
import { type Access, can, coAllowed, isAdmin, refusal, right, STAND_INS, signedOut, signInAs } from './access'
import { type Level, type Right, roleOptions, rolePreset } from './roles'
import type { User } from './users'

/**
 * The preset fills the boxes and the fields given come last, so they win, even as undefined:
 * `perms: undefined` wipes the preset's levels. Sign-in is for u1 whatever id is given.
 */
const as = (user: Partial<User>, login = true) => {
  const role = user.role ?? 'Sales'
  const stored: User = { id: 'u1', name: 'Huda', role, pw: '', ...rolePreset(role), ...user }
  chooseMeta({ login, users: [stored] })
  signInAs('u1')
}

beforeEach(() => openStore(freshState()))
// The signed-in id lives in a variable of access.ts, not in the store, so a fresh store alone
// wouldn't clear it.
afterEach(() => signInAs(''))

test('levels and companies', () => {
  const mayOpen = (module: string) => (['view', 'edit'] as Level[]).filter(level => can(module, level)).join()
  as({ cos: ['a'] })
  expect(['set', 'stock', 'sales'].map(mayOpen)).toEqual(['', 'view', 'view,edit'])
  expect([coAllowed('a'), coAllowed('b')]).toEqual([true, false])
  // An empty `cos` means every company, while missing `perms` mean 'none' for every module.
  as({ cos: [], perms: undefined, rights: undefined })
  expect([coAllowed('b'), mayOpen('sales')]).toEqual([true, ''])
  Object.assign(STAND_INS, { proj: ['purch', 'sales'], fleet: ['exp'], cal: [] })
  as({})
  expect(['proj', 'fleet', 'cal'].map(mayOpen)).toEqual(['view,edit', '', 'view,edit'])
  as({ cos: ['a'] }, false)
  expect([mayOpen('set'), coAllowed('b'), right('price'), isAdmin()]).toEqual(['view,edit', true, true, true])
  // An Admin's own boxes don't count, not even a right set to 0.
  as({ role: 'Admin', cos: ['a'], perms: {}, rights: { del: 0 } })
  expect([mayOpen('set'), coAllowed('b'), right('del'), isAdmin()]).toEqual(['view,edit', true, true, true])
})

test('a newer module: roles know it by name, users from before keep the level of the one that it was part of', () => {
  // What remains in `older` is a record that knows `hr` but neither `payroll` nor `ts`.
  const { payroll, ts, ...older } = rolePreset('HR')?.perms ?? {}
  const levels = ['Accountant', 'Viewer', 'HR', 'Sales'].map(role => rolePreset(role)?.perms)
  expect(levels.map(perms => [perms?.payroll, perms?.ts])).toEqual([
    ['edit', 'edit'],
    ['view', 'view'],
    // Who looks after the staff doesn't see what they earn.
    ['none', 'edit'],
    ['none', 'none'],
  ])
  as({ role: 'HR', perms: older })
  expect(can('payroll', 'edit')).toBe(true)
  // Here the preset says 'none' for payroll itself, and a stored 'none' keeps `levelOf` from
  // asking `hr`.
  as({ role: 'HR' })
  expect(can('payroll', 'view')).toBe(false)
})

test('own rights count before those of the role', () => {
  const customRoles = [{ name: 'Branch', perms: {}, rights: { export: 1, del: 1 } as const }]
  chooseMeta({ customRoles })
  // `Gone` is no role at all, so only the user's own rights can decide. `Branch` says nothing of
  // printing, so its export right answers for it.
  const cases: [role: string, own: User['rights'], key: Right, may: boolean][] = [
    ['Sales', undefined, 'price', false],
    ['Sales', undefined, 'discount', true],
    ['Sales', { price: 1 }, 'price', true],
    ['Sales', { discount: 0 }, 'discount', false],
    ['Cashier', {}, 'import', false],
    // Roles and users from before printing had a right of its own.
    ['Gone', { export: 0 }, 'print', false],
    ['Gone', { export: 1 }, 'print', true],
    ['Gone', { export: 1, print: 0 }, 'print', false],
    ['Gone', { export: 1 }, 'import', false],
    ['Branch', {}, 'print', true],
    ['Branch', {}, 'import', false],
    ['Branch', { del: 0 }, 'del', false],
  ]
  for (const [role, rights, key, may] of cases) {
    as({ role, rights })
    expect([role, rights, key, right(key)]).toEqual([role, rights, key, may])
  }
})

test('who is told what', () => {
  // The third case fails on both counts: rights are checked before modules, so the text about
  // deleting wins.
  const cases: [Access, string | undefined][] = [
    [{ edit: 'purch' }, 'You can only view Purchases. Ask an Admin for edit rights.'],
    [{ edit: ['purch', 'sales'] }, undefined],
    [{ right: 'del', edit: 'purch' }, 'Not allowed for your user: delete entries & documents. Ask an Admin.'],
    [{ admin: 'Only for Admins' }, 'Only for Admins'],
    [{ view: 'set' }, 'You do not have access to Settings'],
  ]
  as({})
  for (const [access, text] of cases) expect(refusal(access)).toBe(text)
  // Whoever is blocked or deleted while he is signed in, is out.
  for (const change of [() => as({ off: true }), () => as({ id: 'u2' }), () => signInAs('')]) {
    // The id u2 leaves u1 signed in without a record, which counts as signed out.
    change()
    expect([signedOut(), refusal({}), refusal({ signedOut: true })]).toEqual([true, 'Log in first', undefined])
  }
  // Without any users nobody could sign in, so nobody is asked to.
  chooseMeta({ users: [] })
  expect(signedOut()).toBe(false)
  as({ off: true }, false)
  expect([signedOut(), refusal({ admin: 'Only for Admins' })]).toEqual([false, undefined])
})

test('all data leave the program only with those who may see them anyway', () => {
  // The Accountant's preset passes every check, so each of his two cases fails by the one box it
  // changes.
  const cases: [User['role'], Partial<User>, boolean][] = [
    ['Admin', {}, true],
    ['Auditor', {}, true],
    ['Auditor', { cos: ['a'] }, false],
    ['Accountant', { rights: { cost: 0 } }, false],
    ['Accountant', { perms: { ...rolePreset('Accountant')?.perms, hr: 'none' } }, false],
    ['Sales', {}, false],
  ]
  for (const [role, more, may] of cases) {
    as({ role, ...more })
    expect([role, more, refusal({ all: true }) === undefined]).toEqual([role, more, may])
  }
})

test('the list of roles holds each one once, and always the one that a user has', () => {
  const customRoles = [{ name: 'Timekeeper', perms: {}, rights: {} }]
  chooseMeta({ customRoles })
  // The custom Timekeeper takes the built-in one's place, so that name is missing under its usual
  // heading.
  const groups = roleOptions({ role: 'Gone' })
  const roles = groups.flatMap(group => group.roles)
  expect(new Set(roles).size).toBe(roles.length)
  expect(groups.slice(-2)).toEqual([
    { title: 'Your roles', roles: ['Timekeeper'] },
    { title: 'More', roles: ['Gone'] },
  ])
  // The title is already offered under Company, so "More" stays empty and is dropped.
  expect(roleOptions({ role: 'Admin', title: 'Company Owner' }).at(-1)?.title).toBe('Your roles')
})
