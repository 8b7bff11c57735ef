import { packFor } from './packs'

const DIGITS = '0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ'

/** The last character of a GSTIN follows from those before it. */
function isGstin(number: string): boolean {
  let sum = 0
  for (const [at, digit] of [...number.slice(0, 14)].entries()) {
    const product = DIGITS.indexOf(digit) * (at % 2 ? 2 : 1)
    sum += Math.floor(product / 36) + (product % 36)
  }
  return DIGITS[(36 - (sum % 36)) % 36] === number[14]
}

/** British numbers of companies end with two digits that follow from the others; those of offices have none. */
function isBritish(number: string): boolean {
  const digits = number.slice(2)
  if (/^\D/.test(digits)) return true
  const sum = [8, 7, 6, 5, 4, 3, 2].reduce((sum, weight, at) => sum + weight * Number(digits[at]), 0)
  const total = sum + Number(digits.slice(7, 9))
  return total % 97 === 0 || (total + 55) % 97 === 0
}

/** What seems to be wrong with a tax number in a country; nothing where it looks right, or nobody knows. */
export function regCheck(iso: string, typed: string): string | undefined {
  const number = typed.replace(/[\s.]/g, '').toUpperCase()
  const { reg, regLabel } = packFor(iso)
  if (!number || !reg) return
  const { pattern, check, hint, example } = reg
  if (!pattern.test(number)) return `${regLabel} format looks wrong: ${hint}${example ? ` (e.g. ${example})` : ''}`
  if (check === 'gstin' && !isGstin(number)) return 'GSTIN check character is wrong – please re-check the number'
  if (check === 'gbvat' && !isBritish(number)) return 'UK VAT number check digits are wrong – please re-check'
}
