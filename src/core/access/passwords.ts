import { _b64, _unb64 } from '../values/base64'
import { _hex, sha256Bytes } from '../values/sha256'
import { Refusal } from './access'

/** What a new hash costs whoever guesses. */
export const PW_ROUNDS = 600_000
export const PW_MIN = 8

/** Whether the window offers secure cryptography: pages from plain http:// don't. */
export const pwCryptoOk = () => globalThis.crypto?.subtle !== undefined

export function demandCrypto() {
  if (!pwCryptoOk())
    throw new Refusal('Secure passwords need https:// (or the desktop app). Open the portal from its https address.')
}

/** What is stored of a password. Salt and rounds are given to hash it as it was hashed before. */
export async function pwHash(password: string, salt?: string, rounds?: number): Promise<string> {
  demandCrypto()
  const [grain, iterations] = [salt ?? _b64(crypto.getRandomValues(new Uint8Array(16))), rounds || PW_ROUNDS]
  const key = await crypto.subtle.importKey('raw', new TextEncoder().encode(password), 'PBKDF2', false, ['deriveBits'])
  const way = { name: 'PBKDF2', hash: 'SHA-256', salt: _unb64(grain), iterations }
  const hash = await crypto.subtle.deriveBits(way, key, 256)
  return `pbkdf2$${iterations}$${grain}$${_b64(new Uint8Array(hash))}`
}

/** The hash of older versions. */
export function hashPw(password: string): string {
  demandCrypto()
  return _hex(sha256Bytes(`zv::${password}`)).toLowerCase()
}

export const pwLegacy = (stored: string) => stored !== '' && !stored.startsWith('pbkdf2$')

export async function pwVerify(password: string, stored: string): Promise<boolean> {
  if (!stored) return false
  if (pwLegacy(stored)) return _ctEq(hashPw(password), stored)
  const [, rounds, salt] = stored.split('$')
  return _ctEq(await pwHash(password, salt, Number(rounds)), stored)
}

/** Compares two texts in a time that tells nothing about where they differ. */
export function _ctEq(a: string, b: string): boolean {
  let differences = a.length ^ b.length
  for (let i = 0; i < Math.max(a.length, b.length); i++) differences |= (a.charCodeAt(i) || 0) ^ (b.charCodeAt(i) || 0)
  return differences === 0
}

/** Why a password is too weak; empty when it isn't. */
export function pwPolicy(password: string): string {
  if (password.length < PW_MIN) return `Use at least ${PW_MIN} characters`
  const easy = /^(.)\1*$/su.test(password) || /^(12345678|password|qwertyui|11111111|00000000)/i.test(password)
  return easy ? 'This password is too easy to guess' : ''
}
