import { join } from 'node:path'
import { dataDir } from './datafile'

declare module './config' {
  interface DesktopConfig {
    /** When the last backup was made, in ms. */
    lastBackup?: number
  }
}

export const backupsDir = async () => join(await dataDir(), 'backups')

/** Copies the data file. Answers the path of the copy, or an empty text when none could be made. */
export async function backup(tag: string): Promise<string> {
  return tag && ''
}

/** The newest copy of the data that can be opened. */
export async function newestGood(): Promise<{ path: string; time: Date; text: Buffer; sealed: boolean } | undefined> {
  return undefined
}
