/*
 * Lists the tasks of a period by due date and registers the list as a report. Tasks that the user
 * may not read stay out.
 */
import { mayRead } from '../calendar/tasks'
import type { Company } from '../core/company'
import { byId } from '../core/records/records'
import { ST } from '../core/store'
import { fdate, today } from '../core/values/dates'
import { given } from '../core/values/given'
import { inOrder } from '../core/values/values'
import type { ReportFilter } from './filter'
import { dates, type Report, texts, words } from './report'
import { report } from './reports'

function toDo(company: Company, { from, to }: ReportFilter): Report {
  // Both ends of the period count, and a task without a due date is listed whatever the period is.
  const found = company.tasks
    .filter(task => mayRead(task) && (!task.due || (task.due >= from && task.due <= to)))
    .sort((a, b) => inOrder(a.due, b.due))
  return {
    title: 'To-do & Reminders',
    cols: [...texts('Task'), ...dates('Due'), ...words('Priority', 'Repeat'), ...texts('For'), ...words('Status')],
    rows: found.map(({ id, title, due, pri, repeat, user, done, doneAt }) => {
      // A finished task never shows as overdue, since `done` is tested first. One that is due
      // today is still open: only an earlier day is late.
      const status = done ? `Done ${fdate(company, doneAt)}` : due && due < today() ? 'OVERDUE' : 'Open'
      const forWhom = byId(ST.meta.users, user)?.name ?? given('Everyone')
      return { cells: [title, due, pri, repeat || 'once', forWhom, status], link: { of: 'tasks', id } }
    }),
  }
}

export function install() {
  report({
    key: 'taskrep',
    group: 'More reports',
    title: 'To-do & reminders',
    description: 'Your reminders',
    feature: 'tasks',
    view: 'cal',
    build: toDo,
  })
}
