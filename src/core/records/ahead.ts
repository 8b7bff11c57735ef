import type { Collections, Company } from '../company'
import { inSteps } from '../saving/steps'
import { byId } from './records'

type Name = keyof Collections
type Work = [name: Name, work: (company: Company, record: never) => unknown]
const figures: Work[] = []
const unseen: Work[] = []

/** Has a figure of each record worked out when its company opens: no screen should wait for those of thousands. */
export const ahead = <N extends Name>(name: N, work: (company: Company, record: Collections[N]) => unknown) =>
  figures.push([name, work])

/** The same for what no screen shows, such as the text in which a record is sought: all figures come first. */
export const aheadUnseen: typeof ahead = (name, work) => unseen.push([name, work])

const wholes: ((company: Company) => unknown)[] = []

/** The same for what follows from all of them. */
export const aheadOfAll = (...works: typeof wholes) => wholes.push(...works)

const begun = new Set<Company>()

/** Whatever may wait for the figures of all records does so until this is true. */
export const isPrepared = (company: Company) => !begun.has(company)

/** How many records are worked out at a stretch: to look at the clock after each takes as long as its figures. */
const STRETCH = 20

function* stretches<Row>(all: readonly Row[]) {
  for (let at = 0; at < all.length; at += STRETCH) yield all.slice(at, at + STRETCH)
}

async function workOut(company: Company, works: readonly Work[]) {
  for (const [name, work] of works) {
    const all: readonly { id: string }[] = company[name]
    for await (const records of inSteps(stretches(all)))
      for (const record of records) {
        // It may be changed or deleted meanwhile.
        const now = company[name] === all ? record : byId<{ id: string }>(company[name], record.id)
        if (now) work(company, now as never)
      }
  }
}

/** Works all figures out, a little at a time. */
export async function workAhead(company: Company) {
  begun.add(company)
  try {
    await workOut(company, figures)
    for await (const work of inSteps(wholes)) work(company)
  } finally {
    // Where one fails, its screen tells.
    begun.delete(company)
  }
}

/** Goes on with what no screen shows. */
export const workUnseen = (company: Company) => workOut(company, unseen)
