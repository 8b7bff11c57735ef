/*
 * Lets a user schedule the report that is open, removes such schedules and opens what they have
 * prepared. The window saves the chosen rhythm, period and format together with the filter of the
 * open report. An hourly job calls schedRun, and its results are read later from the `ready` list
 * of a schedule. The task dialog gets a button that leads from a to-do to the newest of these,
 * which is opened as a page and then downloaded.
 */
import { taskDraft } from '../../calendar/tasks.view'
import type { Access } from '../../core/access/access'
import { JOBS } from '../../core/jobs'
import { byId } from '../../core/records/records'
import { ST } from '../../core/store'
import { action, onClick } from '../../core/ui/actions'
import { closeModal, dialogButtons, mainButton, openModal, toast } from '../../core/ui/dialogs'
import { form } from '../../core/ui/forms/form'
import { CO, fdate, S } from '../../core/ui/state'
import { html } from '../../core/values/html'
import { openRep } from '../../shell/reportlinks.view'
import { repCSV, repPDF, repXLS } from '../output.view'
import { openReport } from '../page.view'
import { reportAccess, reportName } from '../reports'
import {
  addSchedule,
  deleteSchedule,
  SCHED_EVERY,
  SCHED_FMT,
  SCHED_PER,
  type ScheduleChoice,
  schedList,
  schedNext,
  schedRun,
} from './schedules'

const scheduled = (id = '') => byId(schedList(CO()), id)

/**
 * Access follows the report that the schedule belongs to, not the one on the screen. An id without
 * a schedule asks for the access of an empty key.
 */
const accessTo = (id = ''): Access => reportAccess(scheduled(id)?.tab ?? '')
const ofOpen = () => reportAccess(S.repTab ?? '')

const choice = form<ScheduleChoice>('sched', [
  { key: 'every', label: 'When', options: () => Object.entries(SCHED_EVERY) },
  { key: 'per', label: 'Period', options: () => Object.entries(SCHED_PER) },
  { key: 'fmt', label: 'Format', options: () => Object.entries(SCHED_FMT) },
])

/**
 * The choice is read before the window closes, and the day in the message is worked out from the
 * schedule just added.
 */
const schedSave = action('schedSave', ofOpen, () => {
  const { kind, filter } = openReport()
  const schedule = addSchedule(CO(), kind.key, choice.read(), filter)
  closeModal(true)
  toast(`Scheduled – first one on ${fdate(schedNext(schedule))}`, 'ok')
})

const schedDel = action('schedDel', accessTo, (id: string) => {
  deleteSchedule(CO(), id)
  closeModal(true)
})

export const schedModal = action('schedModal', ofOpen, () => {
  const key = S.repTab ?? ''
  choice.start({ every: 'monthly', per: 'lm', fmt: 'pdf' })
  const body = () => html`
    <p>Quarlo prepares this report on the chosen day with the right dates and adds a to-do. Open it there and download it as PDF, Excel or CSV. Reports are not e-mailed automatically. The schedule is kept on this computer / browser.</p>
    ${choice.draw()}
    <ul class="rows low">${schedList(CO()).map(
      ({ id, tab, every, per }) =>
        tab === key &&
        html`
          <li>
            <span>Already scheduled: ${SCHED_EVERY[every]} · ${SCHED_PER[per]}</span>
            <button class="btn low quiet" ${onClick(schedDel, id)}>Remove</button>
          </li>`,
    )}</ul>`
  openModal(`Schedule · ${reportName(key)}`, body, { footer: mainButton('Schedule', onClick(schedSave)) })
})

const DOWNLOAD = { pdf: repPDF, xlsx: repXLS, csv: repCSV }

/** Opens a report that was prepared, the newest first, and hands it over as a file. */
export const schedOpen = action('schedOpen', accessTo, async (id: string, index = 0) => {
  // A schedule removed meanwhile, or an index beyond the prepared ones, ends here and leaves the
  // open window alone.
  const schedule = scheduled(id)
  const prepared = schedule?.ready[index]
  if (!prepared) return
  // A reminder may have led here.
  closeModal(true)
  // The prepared dates come last in the spread, so they win over dates kept in the saved filter.
  // The report must be open before the download, since the download functions are given no
  // arguments.
  const { from, to } = prepared
  openRep(schedule.tab, { ...schedule.filter, from, to })
  await DOWNLOAD[schedule.fmt]()
})

const HOUR = 3600

export function install() {
  // Without a store the job does nothing and waits for its next turn.
  JOBS.push({ key: 'repSched', every: HOUR, run: () => ST && schedRun(CO()) })
  dialogButtons.push({
    dialog: 'task',
    // A task whose draft leads to no existing schedule gets no button. No index is passed, so the
    // newest report opens.
    draw() {
      const schedule = scheduled(taskDraft().sched)
      return schedule !== undefined && html`<button class="btn" ${onClick(schedOpen, schedule.id)}>Open report</button>`
    },
  })
}
