import { type Typed, typed } from './html'

const names = new Set<string>()

/** A name that the program gives by itself, such as "Cash in hand". Until somebody changes it, it is ours. */
export function given(name: string) {
  names.add(name)
  return name
}

export const isGiven = (name: string | undefined) => name !== undefined && names.has(name)

/** What a record is called: a name that we gave is shown in the user's language, what somebody typed never is. */
export const called = (name = ''): string | Typed => (isGiven(name) ? name : typed(name))
