/*
 * Runs the import dialog and the export of a single list. Opening the dialog puts a fresh
 * `S.importing` in place, and what it draws comes from that object. Choosing a file starts
 * `impRead`, which finds the list in the workbook, asks about columns and sheets that would be
 * left out, and hands the rest to `importList`. Progress and result are written back into the same
 * object. `install` adds a menu entry that leads through a picker of three lists to this dialog.
 */
import { kindOf, writing } from '../core/kinds/collections'
import { qfmt } from '../core/money/money'
import { readSheets, xlsxBlob } from '../core/output/sheets'
import { action, FILES, onChange, onClick, onFiles, VALUE } from '../core/ui/actions'
import { askConfirm, closeModal, openModal, toast } from '../core/ui/dialogs'
import { list } from '../core/ui/list/list'
import { saveFile } from '../core/ui/output/save'
import { renderSoon } from '../core/ui/page'
import { CO, S } from '../core/ui/state'
import { type Html, html } from '../core/values/html'
import { MENU_ITEMS } from '../shell/menu/menubar.view'
import type { SheetName } from './columns'
import { columnsOf, exampleOf, importList, type ListResult, listIn, type SkippedRow, sheetOf } from './importing'

declare module '../core/ui/state' {
  interface ScreenState {
    /** The import whose dialog is open. */
    importing?: {
      name: SheetName
      overwrite: boolean
      /** Rows read so far, and all of them. */
      progress?: { done: number; all: number }
      result?: ListResult
    }
  }
}

const impSample = action('impSample', {}, async (name: SheetName) => {
  await saveFile(`${name}-sample.xlsx`, await xlsxBlob([exampleOf(name)]))
})

/**
 * Reaches a run that is still reading its file too, since `impRead` looks at `overwrite` right
 * before the rows are taken over.
 */
const impMode = action('impMode', {}, (mode: string) => {
  if (S.importing) S.importing.overwrite = mode === 'overwrite'
})

const impRead = action(
  'impRead',
  (name: SheetName) => ({ right: 'import', ...writing(name) }),
  async (name: SheetName, [file]: File[]) => {
    const company = CO()
    // Held on to across the awaits: `importModal` replaces `S.importing`, so a run that outlasts
    // its dialog writes its result into its own object and not into a newer one.
    const importing = S.importing
    if (!file || !importing) return
    // Drops the result of the file before, so that its counts don't stand beside the new bar;
    // `all: 0` stands for a file that is still being read.
    Object.assign(importing, { result: undefined, progress: { done: 0, all: 0 } })
    try {
      const found = await listIn(company, name, await readSheets(file, 'merged'))
      const left = (what: string, names: readonly string[]) =>
        names.length ? `These ${what} aren’t read: ${names.join(', ')}.` : []
      const { columns, sheets } = found.unread
      // Where nothing is left out, `left` gives an empty list, which `flat` drops, so `unread` is
      // empty exactly when there is nothing to ask.
      const unread = [left('columns', columns), left('sheets', sheets)].flat()
      // Declining ends here with no row taken over; the `finally` below still runs.
      if (unread.length && !(await askConfirm([...unread, 'Import the others?'].join(' '), 'Import'))) return
      importing.result = await importList(company, name, found, {
        overwrite: importing.overwrite,
        file: file.name,
        progress(done, all) {
          importing.progress = { done, all }
          renderSoon()
        },
      })
    } finally {
      // Also after a refusal, an error or a declined question, or the bar would stay in the
      // dialog.
      importing.progress = undefined
    }
    toast(importing.result.held ?? 'Import finished', 'ok')
  },
)

function drawProgress(name: SheetName, { done, all }: { done: number; all: number }): Html {
  // No count has come yet, and dividing by it would give no width. Later, 50 of 200 rows draw a
  // bar of 25%.
  if (!all) return html`<p>Reading the file…</p><div class="progress"><i class="going"></i></div>`
  return html`
    <p>Importing ${name} <span class="muted">· ${qfmt(CO(), done)} of ${qfmt(CO(), all)}</span></p>
    <div class="progress"><i style="width: ${(100 * done) / all}%"></i></div>`
}

const skippedList = list<SkippedRow>({
  key: 'impSkipped',
  title: 'Skipped rows',
  view: [],
  // Read anew at each call, as the list is defined once while `S.importing` changes with each
  // dialog.
  rows: () => S.importing?.result?.skipped ?? [],
  columns: [
    { key: 'row', label: 'Row', kind: 'code', value: ({ row }) => row },
    { key: 'name', label: 'Name', value: ({ name }) => name },
    { key: 'why', label: 'Why it was skipped', value: ({ why }) => why, words: true, room: 2 },
  ],
  summary: () => drawCounts(),
  empty: 'No row was skipped',
})

function drawCounts(): Html {
  const { added = 0, updated = 0, skipped = [] } = S.importing?.result ?? {}
  const count = (n: number) => html`<b>${qfmt(CO(), n)}</b>`
  return html`${count(added)} added · ${count(updated)} updated · ${count(skipped.length)} skipped`
}

function drawImport(): Html {
  if (!S.importing) return html``
  const { name, overwrite, progress, result } = S.importing
  return html`
    <div class="stack">
      <p>Columns we read: ${columnsOf(name).join(', ')}. Missing columns are fine.</p>
      <div class="row">
        <button class="btn" ${onClick(impSample, name)}>Download sample file</button>
        <label class="btn pri">Choose file
          <input class="said" type="file" accept=".xlsx,.xls,.csv" ${onFiles(impRead, name, FILES)}>
        </label>
        <label class="push">If the code already exists
          <select id="impMode" ${onChange(impMode, VALUE)}>
            <option value="skip">Skip it</option>
            <option value="overwrite" ${overwrite && 'selected'}>Overwrite it</option>
          </select>
        </label>
      </div>
      ${progress && html`<div>${drawProgress(name, progress)}</div>`}
      ${result && (result.skipped.length ? skippedList.draw() : html`<p>${drawCounts()}</p>`)}
    </div>`
}

export const importModal = action(
  'importModal',
  (name: SheetName) => ({ right: 'import', ...writing(name) }),
  (name: SheetName) => {
    // `overwrite: false` agrees with "Skip it", the first option of the select.
    S.importing = { name, overwrite: false }
    openModal(`Import ${name} from Excel / CSV`, drawImport, { wide: true, nofocus: true })
  },
)

const importKind = action(
  'importKind',
  (name: SheetName) => ({ right: 'import', ...writing(name) }),
  (name: SheetName) => {
    closeModal()
    importModal(name)
  },
)

/** For menus: asks first what the file holds. */
const importPick = action('importPick', { right: 'import', edit: ['cust', 'supp', 'items'] }, () => {
  const names: SheetName[] = ['customers', 'suppliers', 'items']
  const drawKind = (name: SheetName) =>
    html`<button class="btn" ${onClick(importKind, name)}>${kindOf(name).many}</button>`
  openModal('Import from Excel', () => html`<div class="types">${names.map(drawKind)}</div>`, { nofocus: true })
})

/** All records of a kind, with the figures that follow from others. */
export const exportList = action(
  'exportList',
  (name: SheetName) => ({ right: 'export', view: writing(name).edit }),
  async (name: SheetName) => {
    // Columns and figures that the user may not see are left out by `sheetOf`.
    await saveFile(`${name}.xlsx`, await xlsxBlob([sheetOf(CO(), name)]))
  },
)

export function install() {
  MENU_ITEMS.push({ key: 'import', label: 'Import from Excel', on: onClick(importPick) })
}
