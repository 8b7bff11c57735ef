/*
 * Puts prepaid expenses and deferred income on a tab of the books. One list shows both kinds, and
 * one dialog edits them, taking its labels and its choice of ledgers from the kind of the draft.
 * Saving goes through deferSave, so the rules are kept there and not in the fields. The schedule
 * and the amount left are worked out from the record when they are drawn.
 */
import { BOOK_TABS } from '../../books/accounting/books.view'
import { isOurs, ledgerInfo } from '../../books/ledgers'
import { inText } from '../../core/kinds/collections'
import { stored } from '../../core/kinds/references'
import { shortFor } from '../../core/language/language'
import { taxName } from '../../core/money/region'
import { byId } from '../../core/records/records'
import { action, onClick, ROW } from '../../core/ui/actions'
import { recordDialog, recordEditors } from '../../core/ui/forms/records'
import { list } from '../../core/ui/list/list'
import { CO, fdate } from '../../core/ui/state'
import { today } from '../../core/values/dates'
import { html } from '../../core/values/html'
import { drawSchedule, showSchedule } from '../schedule.view'
import { DEFERRALS, type Deferral, deferLeft, deferSave, deferSchedule, newDeferral } from './deferrals'

/**
 * Reads the kind from the open draft. It refers to the dialog that is defined after it, which
 * works because it is called when a field is drawn, not while the module loads.
 */
const draftKind = (): Deferral['kind'] => dialog.draft().kind

const dialog = recordDialog('deferrals', {
  key: 'defer',
  // Any kind but 'deferred' opens as a prepaid expense, also when none is given.
  blank: (_, kind) => newDeferral(kind === 'deferred' ? kind : 'prepaid'),
  // A draft has an id from the start, so whether it is new shows by looking the id up among the
  // stored ones.
  title: ({ id, kind }) => `${byId(CO().deferrals, id) ? 'Edit' : 'New'} ${inText(DEFERRALS[kind].name)}`,
  told: ({ kind }) => `${DEFERRALS[kind].name} saved`,
  question: ({ name }) => `Delete ${name}? Its postings are removed.`,
  store(company, draft, changes) {
    deferSave(company, draft, changes)
    return undefined
  },
  fields: [
    { key: 'name', label: 'Name', width: 'full', hint: 'e.g. Office insurance 2027, annual maintenance' },
    { key: 'amount', label: () => `Amount (without ${taxName(CO())})`, kind: 'money' },
    { key: 'start', label: 'Period starts', kind: 'date' },
    { key: 'months', label: 'Number of months', kind: 'number' },
    {
      key: 'ledger',
      label: () =>
        draftKind() === 'prepaid' ? 'Expense ledger the bill was booked to' : 'Income ledger the invoice was booked to',
      width: 'full',
      of: ['ledger'],
      // Offers the ledgers of the same groups that deferSave accepts, so a choice from this list
      // isn't refused for its group.
      only: ({ group }) => DEFERRALS[draftKind()].groups.includes(String(group)),
    },
  ],
})

const deferSched = action('deferSched', { view: 'books' }, (id = '') =>
  showSchedule(`Schedule · ${stored(CO(), 'deferrals', id).name}`, () => {
    // Fetched again inside the callback, so that drawing uses the record as it is then and not the
    // one that gave the title.
    const deferral = stored(CO(), 'deferrals', id)
    const rows = deferSchedule(CO(), deferral).map(({ k, date, amt, left }) => ({
      date,
      cells: [String(k), fdate(date), amt, left],
    }))
    // The column shows what each month takes over: 1,200 over 12 months has 100 in each row, and
    // the last column falls from 1,100 to 0.
    const what = deferral.kind === 'prepaid' ? 'Expense' : 'Income'
    return drawSchedule(['#', 'Date', `${what} for the month`, shortFor('Left', 'Amount left')], rows)
  }),
)

/**
 * The column for what is left is counted as of today, so it shrinks at each month's end without a
 * change to the record. A schedule that starts later shows 0 there.
 */
const deferrals = list<Deferral>({
  key: 'deferrals',
  title: 'Prepaid & deferred',
  of: 'deferrals',
  rows: () => CO().deferrals,
  columns: [
    { key: 'name', label: 'Name', value: ({ name }) => name, draw: text => html`<b>${text}</b>` },
    { key: 'kind', label: 'Kind', kind: 'code', value: ({ kind }) => DEFERRALS[kind].name, words: true },
    {
      key: 'ledger',
      label: 'Ledger',
      value: ({ ledger }) => ledgerInfo(CO(), ledger).name,
      words: ({ ledger }) => isOurs(CO(), ledgerInfo(CO(), ledger).name),
      extra: true,
    },
    { key: 'start', label: 'From', kind: 'date', value: ({ start }) => start, extra: true },
    { key: 'months', label: 'Months', kind: 'number', value: ({ months }) => months, extra: true },
    { key: 'amount', label: 'Amount', kind: 'money', value: ({ amount }) => amount },
    { key: 'left', label: 'Still on the balance sheet', kind: 'money', value: row => deferLeft(CO(), row, today()) },
  ],
  actions: [
    { key: 'sched', label: 'Schedule', icon: 'calendar-days', on: onClick(deferSched, ROW) },
    { key: 'edit', label: 'Edit', icon: 'pencil', on: onClick(dialog.open, ROW) },
    { key: 'del', label: 'Delete', icon: 'trash-2', on: onClick(dialog.del, ROW) },
  ],
  tools: [() => html`<button class="btn" ${onClick(dialog.open, '', 'deferred')}>+ Deferred income</button>`],
  foot: 'First enter the bill or invoice as usual. Then add it here: the amount moves to the balance sheet and is released in equal parts each month.',
  // Both buttons open the same dialog with an empty id and pass the kind on to blank.
  add: () => ({ label: '+ Prepaid expense', on: onClick(dialog.open, '', 'prepaid') }),
  empty:
    'Nothing yet – e.g. a year of insurance or rent paid in advance, or an annual maintenance contract invoiced up front.',
})

export function install() {
  // Opening such a record from elsewhere leads to its schedule, not to the form.
  recordEditors.set('deferrals', { open: deferSched, del: dialog.del, fields: [] })
  BOOK_TABS.push({ key: 'defer', title: 'Prepaid & deferred', draw: deferrals.draw, fill: true, add: deferrals.add })
}
