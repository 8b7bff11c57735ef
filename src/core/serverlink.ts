/** This computer's connection to the company server, as the browser keeps it. */
export interface ServerLink {
  /** Whether they keep each other up to date. */
  on?: boolean
  /** Its address. */
  url?: string
}

export function CLOUD(): ServerLink | undefined {
  try {
    return JSON.parse(localStorage.getItem('ql-cloud') ?? '') ?? undefined
  } catch {
    // There is none.
  }
}
