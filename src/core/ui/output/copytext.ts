import { Refusal } from '../../access/access'

/** Some browsers and pages keep others from the clipboard. */
export async function copyText(text: string) {
  try {
    await navigator.clipboard.writeText(text)
  } catch {
    throw new Refusal('Copy was blocked. Select the text and copy it.')
  }
}
