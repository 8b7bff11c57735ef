/*
 * Checks how passwords are hashed, compared and judged, with Node's own crypto as the second
 * opinion on the results.
 */
import { createHash, pbkdf2Sync } from 'node:crypto'
import { expect, test, vi } from 'vitest'
import { _ctEq, hashPw, pwHash, pwLegacy, pwPolicy, pwVerify } from './passwords'

test('hashes are what other programs work out, and differ from user to user', async () => {
  const hash = await pwHash('كلمة السر 7')
  const [way, rounds, salt = '', key] = hash.split('$')
  expect([way, rounds, Buffer.from(salt, 'base64').length]).toEqual(['pbkdf2', '600000', 16])
  // The salt is read back from the stored text, and 32 bytes are the 256 bits that `pwHash`
  // derives. Letters outside ASCII show that both sides encode as UTF-8.
  const expected = pbkdf2Sync('كلمة السر 7', Buffer.from(salt, 'base64'), 600_000, 32, 'sha256')
  expect(key).toBe(expected.toString('base64'))
  // Each call without a salt draws a new one.
  expect(await pwHash('كلمة السر 7')).not.toBe(hash)
  expect(hashPw('ü')).toBe(createHash('sha256').update('zv::ü').digest('hex'))
})

test('a password is checked as it was hashed', async () => {
  // Few rounds keep the test quick; `pwVerify` takes the number from the stored text, not from the
  // default.
  const light = await pwHash('blue camel 7', undefined, 1000)
  const older = hashPw('blue camel 7')
  const cases: [password: string, stored: string, right: boolean][] = [
    ['blue camel 7', light, true],
    ['blue camel 8', light, false],
    ['', light, false],
    ['blue camel 7', older, true],
    ['blue camel 8', older, false],
    ['', '', false],
  ]
  for (const [password, stored, right] of cases) expect(await pwVerify(password, stored)).toBe(right)
  expect([light, older, ''].map(pwLegacy)).toEqual([false, true, false])
  // A difference in length alone is enough: 3 ^ 4 is 7, not 0.
  expect([_ctEq('abc', 'abcd'), _ctEq('abc', 'abd'), _ctEq('abc', 'abc')]).toEqual([false, false, true])
})

test('without secure cryptography, nothing is hashed or accepted', async () => {
  // Made before the stub, since `hashPw` also refuses to work without `crypto.subtle`.
  const older = hashPw('blue camel 7')
  vi.stubGlobal('crypto', {})
  await expect(pwHash('blue camel 7')).rejects.toThrow('Secure passwords need https://')
  await expect(pwVerify('blue camel 7', older)).rejects.toThrow('Secure passwords need https://')
  vi.unstubAllGlobals()
})

test('which passwords are too weak', () => {
  const easy = 'This password is too easy to guess'
  // Repetition is compared with case, so 'aAaAaAaA' passes, while the listed beginnings match in
  // any case.
  const cases: [string, string][] = [
    ['1234567', 'Use at least 8 characters'],
    ['aaaaaaaaa', easy],
    ['PASSWORD for Huda', easy],
    ['12345678x', easy],
    ['Qwertyui', easy],
    ['aAaAaAaA', ''],
    ['blue camel', ''],
  ]
  for (const [password, answer] of cases) expect([password, pwPolicy(password)]).toEqual([password, answer])
})
