/*
 * Finds people whose data has outlived its keeping period. Kinds with lastSeen are judged by the
 * time since then, the others by eraseCheck.
 */
import type { Company } from '../core/company'
import { recordsOf } from '../core/kinds/references'
import { derivedFor } from '../core/records/derived'
import { addDays, today } from '../core/values/dates'
import { eraseCheck } from './erasing'
import { DSR_KIND, type Person } from './people'
import { leadYears } from './settings'

/** Somebody whose data nobody has to keep any more. */
export interface RetentionItem {
  id: string
  kind: string
  name: string
  last: string
  why: string
}

const overdue = derivedFor((company: Company, day: string): readonly RetentionItem[] =>
  Object.entries(DSR_KIND).flatMap(([kind, { list, isHere, lastSeen, why }]) =>
    recordsOf(company, list).flatMap(person => {
      const { erased, name } = person as unknown as Person
      if (erased || isHere?.(person)) return []
      if (lastSeen) {
        const [last, years] = [lastSeen(person), leadYears(company)]
        // A year counts as 365 days: on 2026-03-04 with 2 years the limit is 2024-03-04, so
        // somebody last seen on 2024-03-03 is listed and one seen on 03-04 is not.
        return last < addDays(day, -365 * years) ? { id: person.id, kind, name, last, why: why(years) } : []
      }
      const { last, full, yrs } = eraseCheck(company, kind, person.id) ?? {}
      // Without a last date, or while something must still be kept, nobody is listed.
      return last && full ? { id: person.id, kind, name, last, why: why(yrs as number) } : []
    }),
  ),
)

export const retentionDue = (company: Company): readonly RetentionItem[] => overdue(company, today())
