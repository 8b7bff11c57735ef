/*
 * Shows the log of past imports, one list for HR and one for payroll, with a button to roll an
 * import back and one to see its errors. Both actions get the id of the entry, look it up in the
 * current company and take the rights needed from its kind. A rollback first works out what it
 * would affect, asks the user with those facts, and only then changes anything.
 */
import { byId } from '../../core/records/records'
import { action, onClick, ROW } from '../../core/ui/actions'
import { askConfirm, openModal, toast } from '../../core/ui/dialogs'
import { list } from '../../core/ui/list/list'
import { CO, counted, fdate, ftime } from '../../core/ui/state'
import { html } from '../../core/values/html'
import { IMPK, kindsOf } from './catalogue'
import type { ImportKind } from './kinds/kind'
import type { HrImport } from './log'
import { demandRollback, rollBack } from './undoing'

/**
 * An id without an entry falls back to the "sal" kind, so that the question of rights still has an
 * answer.
 */
const kindIn = (id: string) => IMPK[byId(CO().hrImports, id)?.kind ?? 'sal']

const MOST_NAMED = 10

/**
 * Rolling back needs the same right as making that import.
 */
const hiUndo = action(
  'hiUndo',
  (id: string) => kindIn(id).access(),
  async (id: string) => {
    const { days, items, staying } = demandRollback(CO(), id)
    const entry = byId(CO().hrImports, id)
    // Parts that are zero drop out: 3 days and 0 pay items name only the days, and with neither
    // the text is empty and the warning is left out.
    const changed = [days && counted(days, 'day'), items && counted(items, 'pay item')].filter(Boolean).join(' and ')
    // With 12 people staying, ten are named and "…" follows, because an eleventh exists. With ten
    // or fewer the empty list is flattened away.
    const names = [...staying.slice(0, MOST_NAMED).map(({ name }) => name), staying[MOST_NAMED] ? '…' : []].flat()
    const yes = await askConfirm(
      `Roll back the import of “${entry?.file}”? All that it changed becomes as it was before.`,
      'Roll back',
      changed && `Changed since, and going back, too: ${changed}.`,
      names.length ? `With days or other records by now, these stay: ${names.join(', ')}` : '',
    )
    if (!yes) return
    rollBack(CO(), id)
    toast('Import rolled back', 'ok')
  },
)

/**
 * Seeing the errors takes only the right to view the area, not the one to import.
 */
const hiErrors = action(
  'hiErrors',
  (id: string) => ({ view: kindIn(id).area }),
  (id: string) => {
    const { file, failed = [] } = byId(CO().hrImports, id) ?? {}
    const body = () => html`${failed.map(([row, why]) => html`<p>Row <b>${row}</b>: ${why}</p>`)}`
    openModal(`Errors in ${file}`, body, { nofocus: true })
  },
)

const logOf = (area: ImportKind['area']) =>
  list<HrImport>({
    key: `hiLog-${area}`,
    title: 'Import log',
    heading: true,
    view: area,
    // Both logs read the same collection; the kind of an entry decides which one it stands in.
    rows: () => CO().hrImports.filter(({ kind }) => kindsOf(area).includes(kind)),
    // Newest first. ISO times sort rightly as they are.
    order: () => ({ by: 'at', down: true }),
    columns: [
      { key: 'at', label: 'When', kind: 'code', value: ({ at }) => at, text: ({ at }) => ftime(at), words: true },
      { key: 'kind', label: 'What', value: ({ kind }) => IMPK[kind].name, words: true },
      { key: 'file', label: 'File', value: ({ file }) => file },
      { key: 'by', label: 'By', value: ({ by }) => by, extra: true },
      { key: 'added', label: 'New', kind: 'number', value: ({ added }) => added },
      { key: 'updated', label: 'Updated', kind: 'number', value: ({ updated }) => updated },
      { key: 'skipped', label: 'Skipped', kind: 'number', value: ({ skipped }) => skipped },
      { key: 'failed', label: 'Errors', kind: 'number', value: ({ failed }) => failed.length },
      {
        key: 'undone',
        label: 'Rolled back',
        kind: 'date',
        // The day is the first ten characters of the ISO time: "2026-03-15T09:30" gives
        // "2026-03-15".
        value: ({ undoneAt }) => undoneAt?.slice(0, 10),
        text: ({ undoneAt }) => (undoneAt ? fdate(undoneAt.slice(0, 10)) : ''),
      },
    ],
    actions: [
      {
        key: 'undo',
        label: 'Roll back',
        icon: 'undo-2',
        on: onClick(hiUndo, ROW),
        // An entry can lack steps without having been rolled back, for instance after forgetPerson
        // dropped its only one, and then there is nothing to offer.
        when: ({ undone, undo }) => !undone && undo.length > 0,
      },
      {
        key: 'errors',
        label: 'Errors',
        icon: 'triangle-alert',
        on: onClick(hiErrors, ROW),
        when: ({ failed }) => failed.length > 0,
      },
    ],
    buttons: ['undo'],
    empty: 'No imports yet.',
  })

export const LOGS = { hr: logOf('hr'), payroll: logOf('payroll') }
