/** This computer's connection to the company server, as the browser keeps it. */
export interface ServerLink {
  /** Whether they keep each other up to date. */
  on?: boolean
  /** Its address. */
  url?: string
  /** What every call of the project needs. It opens nothing by itself. */
  key?: string
  /** What the firm is called there. */
  cid?: string
  /** ISO time at which everything had been sent and received. */
  lastSync?: string
}

export function CLOUD(): ServerLink | undefined {
  try {
    return JSON.parse(localStorage.getItem('ql-cloud') ?? '') ?? undefined
  } catch {
    // There is none.
  }
}

const LETTERS = '0123456789abcdefghijklmnopqrstuvwxyz'

/** The code of a company on a server, its own or that of the employee app. */
export const newCid = () =>
  `co${Array.from(crypto.getRandomValues(new Uint8Array(8)), byte => LETTERS[byte % LETTERS.length]).join('')}`
