import { A } from './actions'
import { perform } from './page'

// What tests of screens share.

/** Does as a button that calls an action. */
export const run = (key: string, ...args: unknown[]) => perform(() => A[key]?.(...(args as never[])))

/** What the page says in some places. */
export const texts = (selector: string) =>
  [...document.querySelectorAll(selector)].map(({ textContent }) => textContent?.replace(/\s+/g, ' ').trim())

/** What the user was told last. */
export const said = () => texts('.toast').at(-1)
