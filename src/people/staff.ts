/*
 * Supplies the name that records are signed with, and a rule that keeps employees who have claims.
 */
import { currentUser } from '../core/access/access'
import { inText, kindOf, stays } from '../core/kinds/collections'
import { countBy } from '../core/records/records'

/** Who does something, as its history tells later. */
export const myName = () => currentUser()?.name ?? 'Admin'

// Returns a reason at the first list with entries, or undefined if the employee may go.
stays('employees', (company, { id, name }) => {
  for (const list of ['claims'] as const) {
    const count = countBy<{ id: string; empId: string }>(company[list], 'empId', id)
    const { one, many } = kindOf(list)
    if (count) return `${name} has ${count} ${inText(count > 1 ? many : one)}. Set his status to “Left” instead.`
  }
})
