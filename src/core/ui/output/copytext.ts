import { Refusal } from '../../access/access'
import { unmarked } from '../../language/words'

/**
 * Spreadsheets read no other sign as a minus: an amount below zero would be a text there, and missing in every sum. The
 * marks that keep a line in order mean nothing elsewhere: with them, a number that was copied wouldn't be found.
 */
export const forSheets = (text: string) => unmarked(text).replace(/−(?=\d)/g, '-')

/** Some browsers and pages keep others from the clipboard. */
export async function copyText(text: string) {
  try {
    await navigator.clipboard.writeText(text)
  } catch {
    throw new Refusal('Copy was blocked. Select the text and copy it.')
  }
}
