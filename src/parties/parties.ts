import type { Company } from '../core/company'
import { waitingOf } from '../core/kinds/newrecords'
import { allBy } from '../core/records/records'
import { partyList, type Side } from '../core/trade/doctypes'
import type { Party } from '../core/trade/parties'
import { gid } from '../core/values/values'

/** "C-104": counts on from the records that are there, as far as codes are taken. */
function freeCode(company: Company, side: Side, start: number): string {
  const list = company[partyList(side)]
  const waiting = waitingOf(company, partyList(side))
  const letter = side.toUpperCase()
  let n = start + list.length
  do n++
  while ([list, waiting].some(parties => allBy(parties, 'code', `${letter}-${n}`).length))
  return `${letter}-${n}`
}

/** `start` keeps the codes apart that are given out in passing. */
export const newParty = (company: Company, side: Side, start = 100): Party => ({
  id: (side === 's' ? 'su' : 'cu') + gid(),
  code: freeCode(company, side, start),
  name: '',
  terms: company.settings.dueDays,
})
