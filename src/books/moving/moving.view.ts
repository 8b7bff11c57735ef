/*
 * Draws the dialog that brings records from another program's file into the company, and holds the
 * actions behind it. Its whole state is S.mig: choosing a file, a sheet, a column or a rule for
 * duplicates or dates ends in check, which puts a new object there and fills in its rows. Slow
 * steps remember the object they began with and drop their result if S.mig is another one by then.
 * Importing and undoing change the company's records, so the rows are checked again afterwards.
 * The dialog opens from a card that install adds to the settings.
 */
import { type Access, allOf, refusal } from '../../core/access/access'
import { qfmt } from '../../core/money/money'
import { byId } from '../../core/records/records'
import { action, CHECKED, FILES, onChange, onClick, onFiles, VALUE } from '../../core/ui/actions'
import { askConfirm, cancelButton, openModal, toast } from '../../core/ui/dialogs'
import type { Called } from '../../core/ui/forms/options'
import { icon } from '../../core/ui/icons'
import { type Column, textFor } from '../../core/ui/list/columns'
import { list } from '../../core/ui/list/list'
import { renderSoon } from '../../core/ui/page'
import { CO, counted, ftime, S } from '../../core/ui/state'
import { type Html, html, typed } from '../../core/values/html'
import type { DateOrder } from '../../imports/cells'
import { type Duplicates, type ImportField, type ImportRow, labelOf } from '../../imports/kind'
import type { ImportBatch } from '../../imports/log'
import { rawExcel } from '../../imports/rawdata.view'
import { demandUndo, undoImport } from '../../imports/undoing'
import { SET_CARDS } from '../../shell/settings.view'
import { columnsOf, migGo as go, type Moving, migAutoMap, migRows, newMoving, migRead as read } from './moving'
import { MIG_SRC, MIG_T, type MigSource, type MigTarget } from './targets'

declare module '../../core/ui/state' {
  interface ScreenState {
    /** What is being brought along from another program. */
    mig?: Moving & {
      /**
       * Empty while a check runs, which also takes the import button away.
       */
      rows: readonly ImportRow[]
      /** Those that the file has. */
      fields: readonly ImportField[]
      /**
       * Set while a file is read, checked or imported. An `all` of 0 means that the size isn't
       * known yet.
       */
      progress?: { done: number; all: number }
    }
  }
}

/** Whose records come, or go again. */
const MODULES: Record<MigTarget, string> = {
  ...{ customers: 'cust', suppliers: 'supp', items: 'items', ledgers: 'books', openbal: 'books' },
  ...{ openinv: 'sales', openbill: 'purch' },
}
const TARGETS = Object.keys(MIG_T) as MigTarget[]
/**
 * Asks for own keys only, so that an inherited name such as "toString" doesn't pass as a target.
 */
const isTarget = (key: string): key is MigTarget => Object.hasOwn(MIG_T, key)

/**
 * Takes any text because the target comes from the import log. One that MIG_T doesn't know has no
 * module to ask about, so editing settings is enough.
 */
const toUndo = (target: string): Access =>
  isTarget(target) ? allOf({ edit: 'set' }, { edit: MODULES[target] }) : { edit: 'set' }
/**
 * Bringing needs the import right on top of what undoing needs, so someone without that right may
 * still undo.
 */
const toBring = (target: MigTarget): Access => allOf({ right: 'import' }, toUndo(target))
const offered = () => TARGETS.filter(target => !refusal(toBring(target)))

/** Whoever began it may go on. */
const access = () => toBring(S.mig?.target ?? 'customers')

const NOTHING = { rows: [], fields: [] }

/** Takes over a choice and checks the rows anew, unless something else is chosen meanwhile. */
async function check(chosen: Moving) {
  // Worked out before the rows are, so the list already knows its columns while the check runs.
  const fields = columnsOf(CO(), chosen).map(({ column }) => column)
  const mig = { ...chosen, rows: [], fields, progress: { done: 0, all: 0 } }
  S.mig = mig
  const rows = await migRows(CO(), mig, showProgress)
  // A later choice has put another object into S.mig, and these rows would belong to the old one.
  // Comparing the objects themselves is enough, as each check makes its own.
  if (S.mig === mig) S.mig = { ...mig, rows, progress: undefined }
}

function showProgress(done: number, all: number) {
  if (!S.mig) return
  // Written into the object at hand. Replacing S.mig here would make the comparison at the end of
  // check fail, and the rows would be lost.
  S.mig.progress = { done, all }
  renderSoon()
}

/**
 * The rights are judged for the target being chosen, not the one before. File, sheets and column
 * matches are dropped, as they were found for the old target's fields; the other choices stay.
 * Ledgers can't be added again, so "new" turns into "skip" for them.
 */
const migTarget = action('migTarget', toBring, (target: MigTarget) => {
  const { src, dup, dfmt } = S.mig ?? newMoving()
  S.mig = { ...newMoving({ target, src, dfmt, dup: target === 'ledgers' && dup === 'new' ? 'skip' : dup }), ...NOTHING }
})

/**
 * Needs no new check: the source isn't used in checking rows. It is handed on with the import, and
 * the next matching of columns takes it as the program found.
 */
const migSrc = action('migSrc', access, (src: MigSource) => {
  if (S.mig) S.mig = { ...S.mig, src }
})

/**
 * Both settings change what the check says about a row, but not which column fills which field, so
 * the matches stay as they are.
 */
const migSet = action('migSet', access, (key: 'dup' | 'dfmt', value: Duplicates | DateOrder) =>
  S.mig ? check({ ...S.mig, [key]: value }) : undefined,
)

const migMap = action('migMap', access, (key: string, place: string) => {
  if (!S.mig) return
  // The key is taken out, not set to undefined, because drawColumns asks `key in map`. The empty
  // choice is tested before Number, which would turn it into 0, the first column. With { name: 0,
  // openBal: 1 }, choosing '' for openBal leaves { name: 0 }, and choosing '2' gives { name: 0,
  // openBal: 2 }.
  const { [key]: _, ...map } = S.mig.map
  return check({ ...S.mig, map: place === '' ? map : { ...map, [key]: Number(place) } })
})

const migSheet = action('migSheet', access, async (at: number, on: boolean) => {
  const { mig } = S
  if (!mig) return
  const tables = mig.tables.map((table, place) => (place === at ? { ...table, on } : table))
  // Other sheets can mean other columns, so all are matched anew and matches made by hand are
  // replaced.
  const found = await migAutoMap(CO(), mig, tables)
  if (S.mig === mig) await check(found)
})

const migRead = action('migRead', access, async ([file]: File[]) => {
  const { mig } = S
  if (!file || !mig) return
  // Changed in place, so that S.mig is still the same object when the file has been read.
  mig.progress = { done: 0, all: 0 }
  try {
    const found = await read(CO(), mig, file)
    if (S.mig === mig) await check(found)
  } finally {
    // After a finished check S.mig is already a newer object, so this matters when reading fails:
    // the progress bar would otherwise stay.
    mig.progress = undefined
  }
})

const migGo = action('migGo', access, async () => {
  const { mig } = S
  if (!mig?.file) return
  try {
    const { added, updated, held } = await go(CO(), mig, showProgress)
    // A message in `held` is shown instead of the counts.
    toast(held ?? `${qfmt(CO(), added)} added, ${qfmt(CO(), updated)} updated`, 'ok')
  } finally {
    mig.progress = undefined
  }
  // The records just added now count as existing, so the same rows get a different result. A
  // refused import throws before this and leaves the rows as they were.
  if (S.mig === mig) await check(mig)
})

const nameOf = (target: string) => (isTarget(target) ? MIG_T[target].name : target)

/**
 * The rights follow from the target in the log, not from the one chosen in the dialog.
 */
const migUndo = action(
  'migUndo',
  (id: string) => toUndo(byId(CO().importLog, id)?.target ?? ''),
  async (id: string) => {
    const { added, updated, target, undone } = demandUndo(CO(), id)
    if (undone) return
    const question = `Undo this import? ${qfmt(CO(), added.length)} added record(s) are removed and ${qfmt(CO(), updated.length)} change(s) are put back. Records already used by later entries are kept.`
    if (!(await askConfirm(question, 'Undo import'))) return
    // What comes back are the records that had to stay; any of them turns the message from "ok" to
    // "bad".
    const kept = undoImport(CO(), id, nameOf(target)).length
    toast(`Import undone${kept ? ` – ${kept} record(s) kept because they are in use` : ''}`, kept ? 'bad' : 'ok')
    // Rows that were duplicates of the removed records may be ready again. Without a file there is
    // nothing to check.
    if (S.mig?.file) await check(S.mig)
  },
)

const drawSelect = (
  id: string,
  label: string | Html,
  on: Html,
  chosen: string,
  options: readonly (readonly [key: string, name: Called])[],
): Html => html`
  <div class="field"><label for="${id}">${label}</label>
    <select id="${id}" ${on}>
      ${options.map(([key, name]) => html`<option value="${key}" ${key === chosen && 'selected'}>${name}</option>`)}
    </select>
  </div>`

const drawChoices = ({ target, src, file }: Moving): Html => html`
  <div class="form">
    ${drawSelect(
      'migTarget',
      'What to import',
      onChange(migTarget, VALUE as MigTarget),
      target,
      offered().map(key => [key, MIG_T[key].name]),
    )}
    ${drawSelect(
      'migSrc',
      'From',
      onChange(migSrc, VALUE as MigSource),
      src,
      Object.entries(MIG_SRC).map(([key, [name]]) => [key, name]),
    )}
    <div class="field"><span>File (Excel or CSV)</span>
      <div class="row">
        <label class="btn ${!file && 'pri'}"><span dir="auto">${file ? typed(file) : 'Choose file'}</span>
          <input class="said" type="file" accept=".xlsx,.xls,.csv,.txt" ${onFiles(migRead, FILES)}>
        </label>
      </div>
    </div>
  </div>
  <p class="muted">${MIG_SRC[src][1]}</p>`

/**
 * Takes off one leading asterisk: "*Name" is shown as "Name".
 */
const headOf = (head: string) => head.replace(/^\*/, '')

const DUPLICATES: Record<Duplicates, string> = { skip: 'Skip it', update: 'Update it', new: 'Add it again' }
const ORDERS: Record<DateOrder, string> = { dmy: '3 April (day first)', mdy: 'March 4 (month first – US)' }

function drawColumns(mig: Moving): Html {
  const { target, tables, found = 'ql', map, dfmt, dup } = mig
  const fields = MIG_T[target].fields(CO())
  const { heads, lines, others } = mig.table
  // Columns without a heading are left out, but the others keep their place in the table:
  // ['Customer', '', 'Balance'] gives the keys '0' and '2'. These keys come back to migMap as
  // places.
  const columns = heads.flatMap((head, at) => (head ? [[String(at), typed(headOf(head))] as const] : []))
  const unread = columns.filter(([at]) => !Object.values(map).includes(Number(at))).map(([, head]) => head.plain)
  const ways = (Object.keys(DUPLICATES) as Duplicates[]).filter(way => target !== 'ledgers' || way !== 'new')
  // Required fields stay in front even when unmatched, so that a missing one is noticed. The
  // others wait in the folded part and move up once they have a column.
  const isFront = ({ key, required }: ImportField) => required || key in map
  const rest = fields.filter(field => !isFront(field))
  const drawField = (field: ImportField) =>
    drawSelect(
      `migMap-${field.key}`,
      html`${labelOf(field)}${field.required && ' *'}`,
      onChange(migMap, field.key, VALUE),
      String(map[field.key] ?? ''),
      [['', '— not in file —'], ...columns],
    )
  const left = [
    unread.length > 0 && `Columns that aren’t read: ${unread.join(', ')}.`,
    others > 0 && `${counted(others, 'row')} with only a title or a sum left out.`,
  ].filter(Boolean)
  return html`
    <h3>1 · Match the columns <span class="muted">(${MIG_SRC[found][0]} file · ${counted(lines.length, 'row')})</span></h3>
    ${
      tables.length > 1 &&
      html`
        <div class="row"><span class="muted">Sheets</span>
          ${tables.map(({ sheet, on }, at) => html`<label class="tick"><input type="checkbox" id="migSheet-${at}" ${on && 'checked'} ${onChange(migSheet, at, CHECKED)}> ${typed(sheet)}</label>`)}
        </div>`
    }
    <div class="form">
      ${fields.filter(isFront).map(drawField)}
      ${
        fields.some(({ kind }) => kind === 'date') &&
        drawSelect(
          'migDates',
          'Dates like 03/04/2026 mean',
          onChange(migSet, 'dfmt', VALUE as DateOrder),
          dfmt,
          Object.entries(ORDERS),
        )
      }
      ${
        ['customers', 'suppliers', 'items', 'ledgers'].includes(target) &&
        drawSelect(
          'migDup',
          'If it already exists',
          onChange(migSet, 'dup', VALUE as Duplicates),
          dup,
          ways.map(way => [way, DUPLICATES[way]]),
        )
      }
    </div>
    ${
      rest.length > 0 &&
      html`
        <details id="migRest">
          <summary>${icon('chevron-down')} Not in the file: ${rest.map((field, at) => html`${at > 0 && ', '}${labelOf(field)}`)}</summary>
          <div class="form">${rest.map(drawField)}</div>
        </details>`
    }
    ${left.length > 0 && html`<p class="muted">${left.join(' ')}</p>`}`
}

/**
 * Errors outweigh warnings: a row with both is "bad".
 */
const resultOf = ({ errs, warns }: ImportRow) => (errs.length ? 'bad' : warns.length ? 'warn' : 'ok')

/** Of the fields that the file has, so many are shown. */
const SHOWN = 6
/**
 * Looked up at each call, because the list below is made once, while the fields change with every
 * file and match.
 */
const shownAt = (at: number) => S.mig?.fields[at]
const KINDS = ['name', 'number', 'date'] as const
/**
 * A field of some other kind is shown as a name.
 */
const kindOf = ({ kind }: ImportField) => KINDS.find(known => known === kind) ?? 'name'

/** A column for each kind of field that may stand in a place. */
const cellsAt = (at: number) =>
  KINDS.map((kind): Column<ImportRow> => {
    // Without a field in this place the key matches nothing, and the value is undefined.
    const saidBy = ({ given }: ImportRow) => given[shownAt(at)?.key ?? '']
    return {
      ...{ key: `${kind}${at}`, kind, value: saidBy, extra: at > 2 || undefined },
      label: () => labelOf(shownAt(at) ?? { name: '' }),
      // What can't be read stands there as it was written.
      text: row => row.unread[shownAt(at)?.key ?? ''] ?? textFor({ kind }, saidBy(row) as string),
      // Of the three columns made for a place, just the one of its field's kind is shown, and none
      // where the file has fewer fields. Six places thus make 18 columns, of which at most six
      // appear.
      when: () => {
        const field = shownAt(at)
        return field !== undefined && kindOf(field) === kind
      },
    }
  })

const rows = list<ImportRow>({
  key: 'migRows',
  title: 'Rows of the file',
  view: 'set',
  rows: () => S.mig?.rows ?? [],
  columns: [
    { key: 'row', label: 'Row', kind: 'code', value: ({ row, sheet }) => [sheet, row].filter(Boolean).join(' ') },
    ...Array.from({ length: SHOWN }, (_, at) => cellsAt(at)).flat(),
    {
      key: 'check',
      label: 'Check',
      // Errors come before warnings; the tick stands for a row with neither.
      value: ({ errs, warns }) => [...errs, ...warns].join(' · ') || '✓',
      words: true,
      draw: (text, row) => html`<span class="${resultOf(row)}">${text}</span>`,
      room: 3,
    },
  ],
  filters: [
    {
      key: 'result',
      label: 'Result',
      chips: true,
      options: () => {
        const all = S.mig?.rows ?? []
        // Rows with warnings are ready too, so the counts overlap. Of 10 rows, 2 with errors and 3
        // others with warnings, 8 are ready, 2 bad and 3 with warnings.
        const ready = all.filter(({ errs }) => !errs.length)
        return [
          ['', 'All', all.length],
          ['ready', 'ready', ready.length],
          ['bad', 'with errors (not imported)', all.length - ready.length],
          ['warn', 'with warnings', ready.filter(({ warns }) => warns.length).length],
        ]
      },
      // "ready" can't go through resultOf, which answers "warn" for a ready row with warnings.
      keeps: chosen => row => (chosen === 'ready' ? !row.errs.length : resultOf(row) === chosen),
    },
  ],
  files: false,
  empty: 'There are no rows below the column names',
})

/**
 * With nothing to divide by, the bar only shows that work goes on; 30 of 120 fills 25%.
 */
const drawProgress = ({ done, all }: { done: number; all: number }): Html =>
  all
    ? html`<div class="progress"><i style="width: ${(100 * done) / all}%"></i></div>`
    : html`<div class="progress"><i class="going"></i></div>`

/** Imports that can be undone here, the newest first. */
const MOST_EARLIER = 15

const drawBatch = ({ id, at, target, file, added, updated, skipped, undone, kept = [] }: ImportBatch): Html => html`
  <div class="row" id="mig-${id}">
    <span>${ftime(at)} · ${nameOf(target)} · <span dir="auto">${typed(file)}</span></span>
    <span class="muted">${qfmt(CO(), added.length)} added · ${qfmt(CO(), updated.length)} updated · ${qfmt(CO(), skipped)} skipped${undone && html` · <i>undone</i>`}${kept.length > 0 && ` (kept ${kept.length})`}</span>
    ${!undone && html`<button class="btn push" ${onClick(migUndo, id)}>Undo</button>`}
  </div>`

function drawWizard(): Html {
  const { mig } = S
  if (!mig) return html``
  // slice makes a copy, so reverse leaves the log in its own order. Of 20 imports, the 20th down
  // to the 6th are shown.
  const earlier = CO().importLog.slice(-MOST_EARLIER).reverse()
  return html`
    <div class="stack">
      ${drawChoices(mig)}
      ${mig.file && drawColumns(mig)}
      ${mig.progress && drawProgress(mig.progress)}
      ${mig.file && !mig.progress && html`<h3>2 · Check</h3>${rows.draw()}`}
      ${earlier.length > 0 && html`<h3>Earlier imports</h3>${earlier.map(drawBatch)}`}
    </div>`
}

/** For whoever may bring something. */
const first = () => offered()[0] ?? 'customers'

export const migModal = action(
  'migModal',
  () => toBring(first()),
  () => {
    const target = first()
    // Opening always starts afresh; a file chosen before is gone.
    S.mig = { ...newMoving({ target }), ...NOTHING }
    openModal('Move from another software', drawWizard, {
      wide: true,
      nofocus: true,
      // One row without errors is enough for the button, as rows with errors are left out of the
      // import.
      footer: () => html`
      ${cancelButton('Close')}
      ${S.mig?.rows.some(({ errs }) => !errs.length) && html`<button class="btn pri" ${onClick(migGo)}>3 · Import</button>`}`,
    })
  },
)

/**
 * Asks only for editing settings; the import right is asked for when the dialog is opened.
 */
const drawCard = () =>
  !refusal({ edit: 'set' }) &&
  html`
    <section class="topic" id="moving">
      <div>
        <h2>Move from another software</h2>
        <p class="muted">Bring customers, suppliers, items, chart of accounts, opening balances and open invoices / bills from TallyPrime, QuickBooks, Zoho Books, Xero, Vyapar, Odoo / ERPNext or any Excel. You see every row before importing and can undo an import.</p>
      </div>
      <div class="row">
        <button class="btn" ${onClick(migModal)}>Start import</button>
        <button class="btn" ${onClick(rawExcel)}>Export all my data to Excel</button>
      </div>
    </section>`

/**
 * Each call adds a card, so call it once.
 */
export function install() {
  SET_CARDS.push({ tab: 'data', draw: drawCard })
}
