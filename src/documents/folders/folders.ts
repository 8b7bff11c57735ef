import { Refusal } from '../../core/access/access'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { marks } from '../../core/kinds/collections'
import { derived } from '../../core/records/derived'
import { put, whole } from '../../core/records/records'
import { changeSettings } from '../../core/settings/changesettings'
import { firstSettings } from '../../core/settings/settings'
import type { DocContent } from '../../core/trade/documents'

declare module '../../core/settings/settings' {
  interface Settings {
    /** Paths of the folders for documents, each behind its parent and what that holds already: "Sales / 2026". */
    docFolders: readonly string[]
  }
}
firstSettings({ docFolders: [] })

declare module '../../core/trade/documents' {
  interface DocContent {
    /** Path of the folder that it lies in. */
    folder?: string
  }
}

marks('docs', 'folder')

const SLASH = ' / '

export const docFolders = ({ settings: { docFolders } }: Company): readonly string[] =>
  Array.isArray(docFolders) ? docFolders : []

/** A slash in a name would part it in two. */
const cleanName = (name: string) =>
  name
    .trim()
    .replace(/\s*\/\s*/g, '-')
    .slice(0, 40)
    .trim()

/** A path as somebody typed it. */
export const folderPath = (text: string) => text.split(SLASH).map(cleanName).filter(Boolean).join(SLASH)

export const folderName = (path: string) => path.split(SLASH).at(-1) ?? ''
export const depthOf = (path: string) => path.split(SLASH).length - 1
const parentOf = (path: string) => path.split(SLASH).slice(0, -1).join(SLASH)

/** Whether something lies in a folder, or in one below it. */
export const liesIn = (folder: string, path = '') => path === folder || path.startsWith(folder + SLASH)

/** The list with one more folder, and with those above it. */
function withFolder(folders: readonly string[], path: string): readonly string[] {
  if (!path || folders.includes(path)) return folders
  const parent = parentOf(path)
  if (!parent) return [...folders, path]
  const known = withFolder(folders, parent)
  return known.toSpliced(known.findLastIndex(other => liesIn(parent, other)) + 1, 0, path)
}

const counts = derived(({ docs }: Company) => {
  const counts = new Map<string, number>()
  for (const { folder } of docs) if (folder) counts.set(folder, (counts.get(folder) ?? 0) + 1)
  return counts
})

/** How many documents lie in a folder and below it. */
export const countIn = (company: Company, folder: string) =>
  [...counts(company)].reduce((sum, [path, count]) => sum + (liesIn(folder, path) ? count : 0), 0)

/** Adds a folder, and those above it that aren't there. Answers its path. */
export function addFolder(company: Company, text: string): string {
  const path = folderPath(text)
  const folders = docFolders(company)
  if (folders.includes(path)) throw new Refusal('Already there')
  if (!path) return ''
  whole(company, () => {
    changeSettings(company, { docFolders: withFolder(folders, path) })
    audit(company, 'Folder added', path)
  })
  return path
}

/** Adds a folder below another one, or on top. */
export const addFolderIn = (company: Company, parent: string, name: string): string =>
  cleanName(name) && addFolder(company, [parent, cleanName(name)].filter(Boolean).join(SLASH))

/** Puts what lies in a folder into another one, or into none: deleted documents too, and those that are made later. */
function refile(company: Company, from: string, to: string) {
  const refiled = <Content extends { folder?: string }>(content: Content) => {
    const { folder = '' } = content
    return liesIn(from, folder) ? { ...content, folder: to && to + folder.slice(from.length) } : undefined
  }
  const withSnap = <Row extends { snap: object }>(row: Row) => {
    const snap = refiled(row.snap)
    return snap ? { ...row, snap } : []
  }
  put(
    company,
    'docs',
    company.docs.flatMap(doc => refiled(doc) ?? []),
  )
  put(
    company,
    'bin',
    company.bin.flatMap(doc => refiled(doc) ?? []),
  )
  put(company, 'templates', company.templates.flatMap(withSnap))
  put(company, 'recurring', company.recurring.flatMap(withSnap))
}

/** Gives a folder another name. What lies in it stays there. Answers its path. */
export function renameFolder(company: Company, path: string, given: string): string {
  const name = cleanName(given)
  const renamed = [parentOf(path), name].filter(Boolean).join(SLASH)
  if (!name || renamed === path) return path
  const folders = docFolders(company)
  if (folders.includes(renamed)) throw new Refusal('Already there')
  whole(company, () => {
    changeSettings(company, {
      docFolders: folders.map(other => (liesIn(path, other) ? renamed + other.slice(path.length) : other)),
    })
    refile(company, path, renamed)
    audit(company, 'Folder renamed', `${path} → ${renamed}`)
  })
  return renamed
}

/** Deletes a folder and those below it. The documents stay. */
export const deleteFolder = (company: Company, path: string) =>
  whole(company, () => {
    changeSettings(company, { docFolders: docFolders(company).filter(other => !liesIn(path, other)) })
    refile(company, path, '')
    audit(company, 'Folder deleted', path)
  })

/** Lets a folder, with all below it, change places with the one before it (-1) or after it (1). */
export function moveFolder(company: Company, path: string, by: -1 | 1) {
  const folders = docFolders(company)
  const siblings = folders.filter(other => parentOf(other) === parentOf(path))
  const other = siblings[siblings.indexOf(path) + by]
  if (!other) return
  const [first, second] = by < 0 ? [other, path] : [path, other]
  const block = (folder: string) => folders.filter(inside => liesIn(folder, inside))
  const both = [...block(second), ...block(first)]
  const left = folders.filter(inside => !both.includes(inside))
  changeSettings(company, { docFolders: left.toSpliced(folders.indexOf(first), 0, ...both) })
}

/** Takes over the whole list as somebody typed it. No folder goes that holds documents. */
export function listFolders(company: Company, lines: readonly string[]) {
  const folders = lines.map(folderPath).reduce(withFolder, [])
  const held = docFolders(company).find(path => !folders.includes(path) && countIn(company, path))
  if (held)
    throw new Refusal(`Documents are in “${held}”. Rename or delete it in Folder Management, so that they follow.`)
  changeSettings(company, { docFolders: folders })
}

/** What is copied or was begun earlier may name a folder that is gone. */
export function leaveGoneFolder(company: Company, doc: DocContent) {
  if (doc.folder && !docFolders(company).includes(doc.folder)) doc.folder = ''
}
