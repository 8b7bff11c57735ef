import { Refusal } from '../access/access'

/** For what only adds to a screen: when it fails, it is left out and logged, and everything else works. */
export function attempt<Result>(add: () => Result): Result | undefined {
  try {
    return add()
  } catch (error) {
    console.error(error)
  }
}

/** Why something failed, in words for the user. What nobody foresaw is logged, too. */
export function reason(error: unknown): string {
  if (error instanceof Refusal) return error.message
  console.error(error)
  return `Something went wrong: ${error}`
}
