import { demandOpen, locked, locksHold } from '../access/lock'
import type { Company } from '../company'
import { type Step, stepGuards } from '../records/records'
import { inStore } from '../store'
import { isMark, type Name } from './collections'
import { bookDates } from './fields'
import type { AnyRecord } from './references'

// Locked days stay as they are, whoever stores or removes their records: nobody who does it has to think of them.

function holdsAll(name: Name, record: AnyRecord, other: AnyRecord): boolean {
  for (const field in other) if (record[field] !== other[field] && !isMark(name, field)) return false
  return true
}

/** Refuses to add, change, move or remove a record whose day is locked. */
function keepLocked(company: Company, name: Name, steps: readonly Step[]) {
  if (!locksHold() || !inStore(company)) return
  // Thousands of records have the same few dates.
  const known = new Map<string, boolean>()
  const isLocked = (date: string) => {
    const found = known.get(date) ?? locked(company, date)
    known.set(date, found)
    return found
  }
  const lockedDay = (record?: AnyRecord) => record && bookDates(name, record).find(isLocked)
  for (const [before, now] of steps as readonly (readonly [AnyRecord?, AnyRecord?])[]) {
    const day = lockedDay(now) ?? lockedDay(before)
    if (!day || (before && now && holdsAll(name, before, now) && holdsAll(name, now, before))) continue
    demandOpen(company, day)
  }
}
stepGuards.push(keepLocked)
