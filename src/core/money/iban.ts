import { p2 } from '../values/dates'

/** The IBAN of an account in the Emirates. */
export function ibanFor(bank: string, account: string): string {
  const number = bank.padStart(3, '0') + account.padStart(16, '0')
  // For the check digits, letters count as numbers: A is 10, Z is 35.
  const digits = [...`${number}AE00`].map(character => Number.parseInt(character, 36)).join('')
  return `AE${p2(98 - Number(BigInt(digits) % 97n))}${number}`
}
