import { Refusal } from '../access/access'
import type { Company } from '../company'
import { lockRules } from '../lock'
import { byId, whole } from '../records'
import { costTimeline } from '../stock/costing'
import { num } from '../values'
import type { Name } from './collections'
import { recordName, recordsOf } from './references'

/** Before every entry: there the books begin. */
const FIRST_DAY = '0001-01-01'

const isClosed = (company: Company, date: string) =>
  lockRules.some(rule => !rule.personal && rule.holds(company, date || FIRST_DAY))

/** What a record says in closed books though it has no date: its opening balance, or what the goods cost that moved. */
function openedBy(company: Company, name: Name, id: string): unknown {
  const record = byId(recordsOf(company, name), id)
  if (name !== 'items') return num(record?.openBal ?? record?.opening)
  const { events = [], gaps = [] } = record?.track ? costTimeline(company, id) : {}
  return JSON.stringify([...events, ...gaps].filter(({ date }) => isClosed(company, date)))
}

/** Makes a change of some records, like `whole`. Refuses one that would reach into closed books. */
export function keepClosed<Result>(company: Company, name: Name, ids: string[], steps: () => Result): Result {
  if (!isClosed(company, FIRST_DAY)) return whole(company, steps)
  const opened = () => ids.map(id => openedBy(company, name, id))
  const before = opened()
  return whole(company, () => {
    const result = steps()
    const after = opened()
    const changed = ids.find((_, at) => after[at] !== before[at])
    if (changed === undefined) return result
    const record = byId(recordsOf(company, name), changed)
    throw new Refusal(
      `${record ? `“${recordName(record)}”` : 'This'} would change closed books: they begin with opening balances, ` +
        'opening stock and its cost. Change the lock date first.',
    )
  })
}
