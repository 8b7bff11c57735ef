/** What the window can ask of the program that opened it. Each module adds its own. */
export interface HostRequests {
  /** The text of the data file, or an empty text when there is none. */
  load(): string
  /** Takes the text in pieces, to be packed one after another: a large one would hold up the page. */
  save(parts: readonly string[]): boolean
  /** Asks where to save a file. Answers its name, or an empty text when the user changed his mind. */
  saveFile(name: string, bytes: Uint8Array): string
  /** Answers why it wasn't printed, or true. */
  print(page: string, request: PrintRequest): true | string
}

export interface PrintRequest {
  /** Width of a receipt in mm. */
  receipt?: '58' | '80'
  /** Paper size; A4 if none is given. */
  paper?: string
  landscape?: boolean
}

type Later<Requests> = {
  [Name in keyof Requests]: Requests[Name] extends (...args: infer Args) => infer Answer
    ? (...args: Args) => Promise<Answer>
    : never
}

/** The host's side of the window. There is none in a plain browser. */
export type DesktopBridge = Later<HostRequests> & {
  /** The data file, whole and short. */
  dataPath: string
  shortPath: string
  /** Saves before the page closes. */
  saveSync(text: string): boolean
}

declare global {
  var desktop: DesktopBridge | undefined
}

export const isDesktop = () => globalThis.desktop !== undefined
