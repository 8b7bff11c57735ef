import type { Employee } from '../core/staff'

/** A day as people write it on a salary sheet: "7-5-24". */
export function shD(date: string | undefined): string {
  const [year = '', month, day] = (date ?? '').split('-')
  return day ? `${Number(day)}-${Number(month)}-${year.slice(2)}` : ''
}

const dated = (text: string, date?: string) => (date ? `${text} (${shD(date)})` : text)

/** "On Leave (7-5-24)" */
export function statusTxt({ status, statusDate, leaveDate }: Employee): string {
  if (status === 'leave') return dated('On Leave', statusDate)
  if (status === 'cancel') return statusDate ? dated('Cancel', statusDate) : 'Cancelled'
  return status === 'left' ? dated('Left', leaveDate) : 'Active'
}

export const statusClr = ({ status }: Employee) =>
  ({ leave: '#d97706', cancel: '#e11d48', left: '#64748b', active: '#16a34a' })[status] ?? '#16a34a'
