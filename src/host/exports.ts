import { basename, join } from 'node:path'
import type { QuickExport } from '../core/host'
import { changeConfig, readConfig } from './config'
import { chooseFolder, chooseNewFile } from './dialogs/dialogs'
import { exists, queue, reasonOf, writeWhole } from './files'
import { DOCUMENTS } from './folders'
import { showFile } from './links'

declare module './config' {
  interface DesktopConfig {
    /** Where PDFs go without a question, while nobody has to sign in. */
    quickExport?: QuickExport
    /** The same for each user. */
    quickExports?: Record<string, QuickExport>
  }
}

/** The user's own folders may be slow or far away: saving the data doesn't wait for them. */
const inTurn = queue()

/** Writes a file whole, or says in words for the user why it couldn’t. */
const write = (path: string, bytes: Uint8Array) =>
  writeWhole(path, bytes).catch(error => {
    throw new Error(reasonOf(error))
  })

/** A name that every system takes for a file. Only the last part of a path counts. */
export function fileName(name: string, usual: string): string {
  const clean = name
    .replace(/^.*[\\/]/s, '')
    // biome-ignore lint/suspicious/noControlCharactersInRegex: file names can't have them
    .replace(/[<>:"|?*\x00-\x1f]/g, '_')
    .replace(/[. ]+$/, '')
  // On Windows these are devices, whatever follows their first dot.
  return clean.replace(/^(con|prn|aux|nul|com\d|lpt\d)(?=\.|$)/i, '$&_') || usual
}

export async function saveFile(name: string, bytes: Uint8Array): Promise<string> {
  const path = await chooseNewFile(join(DOCUMENTS, fileName(name, 'file')))
  if (!path) return ''
  await inTurn(() => write(path, bytes))
  showFile(path)
  return basename(path)
}

/** The folders that the user chose in the host's own dialog: the page names no others. */
const chosen = new Set([''])

export async function quickExport(settings?: QuickExport, user = ''): Promise<Partial<QuickExport>> {
  const { quickExport: usual = {}, quickExports: all = {} } = await readConfig()
  // What somebody prints goes nowhere unless he wants that himself.
  const before: Partial<QuickExport> = user ? (all[user] ?? { ...usual, onPrint: false }) : usual
  if (!settings) return before
  if (settings.dir !== before.dir && !chosen.has(settings.dir)) throw new Error('Choose the folder again')
  await changeConfig(user ? { quickExports: { ...all, [user]: settings } } : { quickExport: settings })
  return settings
}

export async function chooseExportFolder(): Promise<string> {
  const folder = await chooseFolder('Folder for exported PDFs')
  chosen.add(folder)
  return folder
}

export const exportFile = (name: string, bytes: Uint8Array, user?: string) =>
  inTurn(async () => {
    const { dir, overwrite } = await quickExport(undefined, user)
    if (!dir || !(await exists(dir))) return ''
    const base = join(dir, fileName(name.replace(/\.pdf$/i, ''), 'file'))
    let path = `${base}.pdf`
    for (let copy = 1; overwrite === false && (await exists(path)); copy++) path = `${base} (${copy}).pdf`
    await write(path, bytes)
    return path
  })
