import type { Collections, Company } from './company'
import { byId } from './records'
import { inSteps } from './saving/steps'

type Name = keyof Collections
const figures: [name: Name, work: (company: Company, record: never) => unknown][] = []

/** Has a figure of each record worked out after the start: the first list that shows it shouldn't wait for thousands. */
export const ahead = <N extends Name>(name: N, work: (company: Company, record: Collections[N]) => unknown) =>
  figures.push([name, work])

/** Goes through all of them a little at a time, in module order. */
export async function workAhead(company: Company) {
  for (const [name, work] of figures)
    for await (const { id } of inSteps<{ id: string }>(company[name])) {
      // It may be deleted meanwhile.
      const record = byId<{ id: string }>(company[name], id)
      if (record) work(company, record as never)
    }
}
