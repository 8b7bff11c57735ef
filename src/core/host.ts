/**
 * What the window can ask of the program that opened it. Arguments and answers are plain values or bytes; a request
 * that can't be met fails with a text for the user.
 */
export interface HostRequests {
  /** The text of the data file, empty when there is none yet. Its lines are numbered from 0. */
  load(): string
  /** Where it is. */
  dataPath(): string
  /**
   * Writes the data file: lines that the host already has, by their numbers, and new ones, each with a number never used
   * before. It keeps only the lines of the last file, and none after a failure.
   */
  save(lines: readonly number[], news: readonly NewLine[]): boolean
  /** Takes new lines ahead of the file that needs them. */
  take(news: readonly NewLine[]): void
  /** The text of the data file if somebody else has written it since, else an empty one. */
  newer(): string
  /** The window goes on with that text: its lines are numbered from 0 again. */
  takeNewer(): void
  /** Keeps what a user is writing until it is saved; an empty text drops it. Answers it to the next window. */
  keepUnsaved(writer: string, text: string): void
  keptUnsaved(writer: string): string
  /** Everything is saved that can be, so the page may go. With a doubt the user is asked first. */
  leave(doubt: string): void
  /** Loads the page again, after it has saved everything. */
  reload(): void
  /** Closes the window, as the user does with its button. */
  quit(): void
  /** Changes how the window looks, as the browser's own keys do. */
  look(change: WindowLook): void
  /** Whether the browser's tools for developers may be open. They show everything that the window knows. */
  allowTools(allowed: boolean): void

  // On Windows only.
  createShortcut(): void
  install(): void

  /** The user chooses where the data is kept. Answers the folder, or an empty text when he changed his mind. */
  chooseFolder(): string
  openFolder(): void

  backupInfo(): BackupInfo
  /** These two answer the path of the new backup, or an empty text when none was made. */
  backupNow(): string
  /** Before a backup is restored: the copy with this name stays. */
  safetyCopy(restored: string): string
  /** The user chooses a second folder for backups; `clear` does without one. Answers the folder, if there is one. */
  backupMirror(clear: boolean): string
  /** Puts a listed backup, or a file that the user chooses, in place of the data. Answers whether it did. */
  restoreBackup(name: string): boolean
  restoreFile(): boolean

  encryption(): EncryptionStatus
  encrypt(on: boolean): Pick<EncryptionStatus, 'on' | 'sealed'>
  /** Encrypts a password or key that only this computer keeps. Empty where nothing can protect it. */
  seal(secret: string): string
  unseal(sealed: string): string

  /** Asks where to save a file. Answers its name, or an empty text when the user changed his mind. */
  saveFile(name: string, bytes: Uint8Array): string
  /** Draws a page as a PDF. Its own rules tell how large the paper is. */
  pdf(page: string): Uint8Array

  /**
   * Answers the settings of a user, after storing new ones if there are any. Their folder is one that he chose here. While
   * nobody signs in, the user has no id.
   */
  quickExport(settings?: QuickExport, user?: string): Partial<QuickExport>
  chooseExportFolder(): string
  /** Answers the path of the file, or an empty text when the user's folder is gone. */
  exportFile(name: string, bytes: Uint8Array, user?: string): string

  /** The folder where suppliers' invoices arrive. */
  chooseInbox(): string
  /** Reads the files of a folder that was chosen here, without those that are known by name. */
  scanInbox(dir: string, known?: readonly string[]): InboxScan
  /** Puts a file aside, unless another one has taken its place. */
  inboxDone(dir: string, name: string, size: number): boolean

  /** Opens a link in the browser, mail program or wherever it belongs. */
  openLink(address: string): boolean
  http(request: ProxyRequest): ProxyAnswer
  /** Asks the user whether the program may call an address: to send invoices there, what employees earn, or all data. */
  allowHost(address: string, what?: 'invoices' | 'staff' | 'company' | 'console'): boolean

  /** Writes the summary that AI assistants read, or deletes it. */
  aiSummary(text: string | null): boolean
  aiConnection(): AiConnection
}

export type WindowLook = 'larger' | 'smaller' | 'actualSize' | 'fullScreen' | 'developerTools'

export type NewLine = readonly [number: number, text: string]

export interface BackupInfo {
  dir: string
  /** The newest first. */
  list: { name: string; size: number; time: number }[]
  /** The second folder, when a copy last got there, and why the last one didn't. */
  mirror: string
  mirrorOk: number
  mirrorErr: string
  /** When the last backup was made. */
  last: number
  /** Whether copies are encrypted like the data: only this computer opens them. */
  sealed: boolean
  /** Whether the user chose the data folder himself: others may use it, too. */
  shared: boolean
}

export interface EncryptionStatus {
  on: boolean
  /** Whether the data file is encrypted by now. */
  sealed: boolean
  available: boolean
  /** What keeps the key. */
  backend: string
  /** Whether the user chose the data folder himself. */
  custom: boolean
}

export interface QuickExport {
  dir: string
  overwrite: boolean
  onPrint: boolean
}

export interface InboxScan {
  dir: string
  files: { name: string; size: number; b64: string }[]
  /** Names of files that are too large to be read. */
  large: string[]
}

export interface ProxyRequest {
  url: string
  method?: string
  headers?: Record<string, string>
  body?: string
}

export interface ProxyAnswer {
  status: number
  headers: { link?: string; 'content-type'?: string }
  text: string
}

export interface AiConnection {
  /** What an assistant starts, with which program. */
  exe: string
  mcp: string
  /** The summary, and whether there is one. */
  snap: string
  on: boolean
}

export interface PrintRequest {
  /** Width of a receipt in mm. */
  receipt?: '58' | '80'
  /** Paper size; A4 if none is given. */
  paper?: string
  landscape?: boolean
  /** Width and height in mm of a paper that has no name, such as a cheque. */
  size?: readonly [width: number, height: number]
}

/** The host's side of the window. There is none in a plain browser. */
export type DesktopBridge = {
  [Name in keyof HostRequests]: (...args: Parameters<HostRequests[Name]>) => Promise<ReturnType<HostRequests[Name]>>
}

declare global {
  var desktop: DesktopBridge | undefined
}

export const isDesktop = () => globalThis.desktop !== undefined
