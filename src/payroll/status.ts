/*
 * Turns an employee's status into a text and a colour, with the day of the change where one is
 * known.
 */
import type { Employee } from '../core/staff'
import { shortDay } from '../core/values/dates'

export const EMP_STATUS: Readonly<Record<Employee['status'], string>> = {
  active: 'Active',
  leave: 'On leave',
  cancel: 'Visa cancelled',
  left: 'Left',
}

const dated = (text: string, date?: string) => (date ? `${text} (${shortDay(date)})` : text)

/** "On Leave (7-5-24)" */
export function statusTxt({ status, statusDate, leaveDate }: Employee): string {
  if (status === 'leave') return dated('On Leave', statusDate)
  // Without a day it reads 'Cancelled', not 'Cancel'.
  if (status === 'cancel') return statusDate ? dated('Cancel', statusDate) : 'Cancelled'
  // Who left is dated by leaveDate, not statusDate; anything else reads 'Active'.
  return status === 'left' ? dated('Left', leaveDate) : 'Active'
}

export const statusClr = ({ status }: Employee) =>
  ({ leave: '#d97706', cancel: '#e11d48', left: '#64748b', active: '#16a34a' })[status] ?? '#16a34a'
