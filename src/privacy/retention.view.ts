/*
 * Lists the people whose data is past its keeping period, lets the user remove that data one by
 * one, and holds the dialog for the periods themselves. The list is worked out from the settings,
 * so a shorter period saved in the dialog can bring in more people. Other privacy pages open the
 * same dialog through prvSettings.
 */
import { refusal } from '../core/access/access'
import { audit } from '../core/audit'
import { choose, whole } from '../core/records/records'
import { action, onClick, ROW } from '../core/ui/actions'
import { askConfirm, closeModal, mainButton, openModal, toast } from '../core/ui/dialogs'
import { form } from '../core/ui/forms/form'
import { list } from '../core/ui/list/list'
import { CO, SET } from '../core/ui/state'
import { html, typed } from '../core/values/html'
import { type Figure, num } from '../core/values/values'
import { eraseSubject } from './erasing'
import { DSR_KIND, kindLabel, personAccess } from './people'
import { type RetentionItem, retentionDue } from './retention'
import { dsrDays, leadYears, packYears, retentionYears } from './settings'

interface PrivacySettings {
  retainYears: Figure
  leadYears: Figure
  dsrDays: Figure
  dataRegion: string
}

const settings = form<PrivacySettings>('prv', [
  {
    key: 'retainYears',
    // A function, so that the figure of the country pack is looked up when the label is needed and
    // not while the module loads.
    label: () => `Keep business records (years; blank = country pack: ${packYears(CO())})`,
    kind: 'number',
    width: 'full',
  },
  { key: 'leadYears', label: 'Keep inactive leads (years)', kind: 'number', width: 'wide' },
  { key: 'dsrDays', label: 'Answer requests within (days)', kind: 'number', width: 'wide' },
  {
    key: 'dataRegion',
    label: 'Where the cloud data is kept (Supabase region)',
    hint: 'e.g. Frankfurt (eu-central-1)',
    width: 'full',
  },
])

const prvSave = action('prvSave', { edit: 'set' }, () => {
  const company = CO()
  // leadYears and dsrDays hide the imported functions of the same name here: these are the figures
  // as typed.
  const { retainYears, leadYears, dsrDays, dataRegion } = settings.read()
  // Negative figures become 0, and 0 then gives way to the fallback after ||: -3 is stored as ''
  // for retainYears, 2 for leadYears and 30 for dsrDays.
  const positive = (value: Figure) => Math.max(0, num(value))
  // Keeps the new settings and their audit entry together as one change.
  whole(company, () => {
    choose(company, {
      retainYears: positive(retainYears) || '',
      leadYears: positive(leadYears) || 2,
      dsrDays: positive(dsrDays) || 30,
      dataRegion: dataRegion.trim(),
    })
    audit(company, 'Privacy settings changed')
  })
  closeModal(true)
})

export const prvSettings = action('prvSettings', { edit: 'set' }, () => {
  // retainYears is taken as stored, so that a blank stays blank and goes on meaning the country
  // pack; the other two periods show the figure in force.
  const { retainYears, dataRegion } = SET()
  settings.start({ retainYears, leadYears: leadYears(CO()), dsrDays: dsrDays(CO()), dataRegion })
  openModal('Privacy settings', settings.draw, { footer: mainButton('Save', onClick(prvSave)) })
})

/**
 * Searches the current list each time, so somebody who is no longer due is not found.
 */
const found = (id: string) => retentionDue(CO()).find(item => item.id === id)

const retErase = action(
  'retErase',
  (id: string) => personAccess(found(id)?.kind ?? ''),
  async (id: string) => {
    const company = CO()
    const item = found(id)
    // Ends quietly when the person has dropped off the list since the row was drawn.
    if (!item) return
    const question = 'Remove the personal data of this record?'
    if (!(await askConfirm(question, 'Remove', typed(item.name), 'This cannot be undone.'))) return
    // Reached only after the user has agreed; the company is the one read before the question.
    eraseSubject(company, item.kind, id, 'Retention period over')
    toast('Personal data removed', 'ok')
  },
)

export const overdue = list<RetentionItem>({
  key: 'retention',
  title: 'Retention',
  view: 'set',
  // Leaves out kinds the user may not see, as the list of requests does.
  rows: () => retentionDue(CO()).filter(({ kind }) => !refusal({ view: DSR_KIND[kind]?.view })),
  columns: [
    { key: 'name', label: 'Record', value: ({ name }) => name },
    { key: 'kind', label: 'Kind', words: true, value: ({ kind }) => kindLabel(kind), behind: 'name' },
    { key: 'last', label: 'Last activity', kind: 'date', value: ({ last }) => last },
    { key: 'why', label: 'Why', words: true, value: ({ why }) => why, room: 2 },
  ],
  bars: [
    () => html`
      <p class="listline">
        <span>Business records are kept for <b>${retentionYears(CO())} years</b> (from your country pack${num(SET().retainYears) > 0 && ', changed by you'}). Leads without activity: ${leadYears(CO())} years.</span>
        <button class="link" ${onClick(prvSettings)}>Change</button>
      </p>`,
  ],
  actions: [{ key: 'erase', label: 'Remove personal data', icon: 'eraser', on: onClick(retErase, ROW) }],
  empty: 'Nothing past its keeping period',
})
