import { p2 } from '../values/dates'

/** What is left of an account's number divided by 97, for check digits. Letters count as numbers: A is 10, Z is 35. */
const rest = (text: string) => Number(BigInt([...text].map(character => Number.parseInt(character, 36)).join('')) % 97n)

/** The IBAN of an account in the Emirates. */
export function ibanFor(bank: string, account: string): string {
  const number = bank.padStart(3, '0') + account.padStart(16, '0')
  return `AE${p2(98 - rest(`${number}AE00`))}${number}`
}

/** Whether a text is built like an IBAN. Account numbers of countries without IBANs aren't. */
const likeIban = (text: string) => /^[A-Z]{2}\d{2}[A-Z\d]{11,30}$/.test(text)

/** Whether a text is an IBAN, with the right check digits. */
export const isIban = (text: string) => likeIban(text) && rest(text.slice(4) + text.slice(0, 4)) === 1

/** The same for one of the Emirates. */
export const ibanOk = (iban: string) => /^AE\d{21}$/.test(iban) && isIban(iban)

/** An IBAN or account number as banks want it: without blanks, in capitals. */
export const accountNumber = (typed = '') => typed.replace(/\s/g, '').toUpperCase()

/** Why nothing can be paid to an account: somebody mistyped its IBAN, or no bank has such a number. */
export const accountFault = (number: string) =>
  number.length > 34 || (likeIban(number) && !isIban(number)) ? 'This IBAN has a typing error' : undefined
