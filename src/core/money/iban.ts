import { p2 } from '../values/dates'

/** What is left of an account's number divided by 97, for check digits. Letters count as numbers: A is 10, Z is 35. */
const rest = (text: string) => Number(BigInt([...text].map(character => Number.parseInt(character, 36)).join('')) % 97n)

/** The IBAN of an account in the Emirates. */
export function ibanFor(bank: string, account: string): string {
  const number = bank.padStart(3, '0') + account.padStart(16, '0')
  return `AE${p2(98 - rest(`${number}AE00`))}${number}`
}

/** Whether a text is an IBAN of the Emirates, with the right check digits. */
export const ibanOk = (iban: string) => /^AE\d{21}$/.test(iban) && rest(iban.slice(4) + iban.slice(0, 4)) === 1
