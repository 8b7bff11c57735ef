import type { Collections, Company } from '../company'
import { inSteps } from '../saving/steps'
import { byId } from './records'

type Name = keyof Collections
const figures: [name: Name, work: (company: Company, record: never) => unknown][] = []

/** Has a figure of each record worked out when its company opens: no screen should wait for those of thousands. */
export const ahead = <N extends Name>(name: N, work: (company: Company, record: Collections[N]) => unknown) =>
  figures.push([name, work])

const wholes: ((company: Company) => unknown)[] = []

/** The same for what follows from all of them. */
export const aheadOfAll = (...works: typeof wholes) => wholes.push(...works)

const begun = new Set<Company>()

/** Whatever may wait for the figures of all records does so until this is true. */
export const isPrepared = (company: Company) => !begun.has(company)

/** Works all of them out, a little at a time. */
export async function workAhead(company: Company) {
  begun.add(company)
  try {
    for (const [name, work] of figures) {
      const all: readonly { id: string }[] = company[name]
      for await (const record of inSteps(all)) {
        // It may be changed or deleted meanwhile.
        const now = company[name] === all ? record : byId<{ id: string }>(company[name], record.id)
        if (now) work(company, now as never)
      }
    }
    for await (const work of inSteps(wholes)) work(company)
  } finally {
    // Where one fails, its screen tells.
    begun.delete(company)
  }
}
