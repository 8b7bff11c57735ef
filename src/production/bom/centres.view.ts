/*
 * Lists the work centres of the current company and edits them in a dialog, which starts from
 * newCentre and saves through storeCentre.
 */
import { onClick } from '../../core/ui/actions'
import { recordDialog } from '../../core/ui/forms/records'
import { list } from '../../core/ui/list/list'
import { CO } from '../../core/ui/state'
import { newCentre, storeCentre, type WorkCenter, wcDays } from './centres'

/**
 * Shared by the dialog's field and the list's column, so that both ask for the same right as the
 * guard on costHr in the collection.
 */
const COST = { right: 'cost' } as const

export const centreDialog = recordDialog('workCenters', {
  key: 'wc',
  fields: [
    { key: 'name', label: 'Name', width: 'full' },
    { key: 'costHr', label: 'Cost per hour', kind: 'money', access: COST },
    { key: 'hrsDay', label: 'Hours per day', kind: 'number' },
    { key: 'days', label: 'Days per week', kind: 'number' },
  ],
  blank: newCentre,
  store: storeCentre,
})

/**
 * Days go through wcDays, so a centre with 0 days shows 5, the number that storeCentre would write
 * for it.
 */
export const centres = list<WorkCenter>({
  key: 'workCenters',
  title: 'Work centres',
  of: 'workCenters',
  rows: () => CO().workCenters,
  columns: [
    { key: 'name', label: 'Work centre', value: ({ name }) => name, room: 2 },
    { key: 'costHr', label: 'Cost / hour', kind: 'money', value: ({ costHr }) => costHr, access: COST },
    { key: 'hrsDay', label: 'Hours / day', kind: 'number', value: ({ hrsDay }) => hrsDay },
    { key: 'days', label: 'Days / week', kind: 'number', value: wcDays },
  ],
  add: () => ({ label: '+ Work centre', on: onClick(centreDialog.open) }),
  buttons: ['edit'],
  foot: 'The hourly cost is added to the cost of what you make (labour and overhead).',
  empty: 'No work centres yet. They are machines, lines or teams.',
})
