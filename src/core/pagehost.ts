/** What a page can offer in which the program runs, for the user who is signed in there. Errors carry a `code`. */
export interface PageServices {
  db: AccountDb
  user: { id(): Promise<string> }
  downloads: { save(name: string, data: Blob): Promise<void> }
}

/** The user's documents, each under its path. */
export interface AccountDb {
  get(path: string): Promise<{ exists: boolean; data?: unknown }>
  set(path: string, data: unknown): Promise<void>
  delete(path: string): Promise<void>
  /** The documents below a path in the order of their ids: so many, from behind the given id. */
  list(path: string, most: number, after?: string): Promise<{ id: string; data: unknown }[]>
}

export interface PageHost {
  /** Answers nothing when the page doesn't offer it. */
  use<Name extends keyof PageServices>(name: Name): Promise<PageServices[Name] | undefined>
}

declare global {
  var pageHost: PageHost | undefined
}
