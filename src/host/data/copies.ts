import { readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { timeInName } from '../files'

const TAGS = ['daily', 'hourly', 'manual', 'before-restore', 'before-encryption-change'] as const
export type Tag = (typeof TAGS)[number]

/** The program's own copies, also one that broke off. Whatever else lies in the folder is the user's. */
const OWN = new RegExp(`^backup-\\d{4}(-\\d\\d){5}(-(${TAGS.join('|')}))?\\.json(\\.(\\w+\\.)?tmp)?$`)

export const nameOfCopy = (tag?: Tag) => `backup-${timeInName()}${tag ? `-${tag}` : ''}.json`

export const isHourly = (name: string) => name.includes('-hourly')

const DAY = 86_400_000

/**
 * The program's copies in a folder, the oldest first. Those that have to stay come last. Copies from the future were made
 * while the clock was wrong: nobody knows how old they are, and no newer one goes before them.
 */
export async function ownCopies(folder: string, ...stay: string[]): Promise<string[]> {
  const all = (await readdir(folder)).filter(name => OWN.test(name)).sort()
  const others = all.filter(name => !stay.includes(name))
  const now = others.findIndex(name => name > `backup-${timeInName(Date.now() + DAY)}`)
  const wrong = now < 0 ? [] : others.splice(now)
  return [...wrong, ...others, ...stay.filter(name => all.includes(name))]
}

/** A copy that can't be deleted is no reason to go without a new one. */
export const removeCopies = (folder: string, names: readonly string[]) =>
  Promise.all(names.map(name => rm(join(folder, name)).catch(console.error)))
