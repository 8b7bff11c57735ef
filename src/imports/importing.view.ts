import { Refusal } from '../core/access/access'
import { type Html, html } from '../core/html'
import { qfmt } from '../core/money/money'
import { readSheets, type Sheet, xlsxBlob } from '../core/output/sheets'
import { action, FILES, onChange, onClick, VALUE } from '../core/ui/actions'
import { openModal, toast } from '../core/ui/dialogs'
import { saveFile } from '../core/ui/output/save'
import { renderSoon } from '../core/ui/page'
import { CO, S } from '../core/ui/state'
import { IMPORT_COLS, type SheetName } from './columns'
import { exampleOf, type ImportResult, importRows, sheetOf } from './importing'

declare module '../core/ui/state' {
  interface ScreenState {
    /** The import whose dialog is open. */
    importing?: {
      name: SheetName
      overwrite: boolean
      /** Rows read so far, and all of them. */
      progress?: { done: number; all: number }
      result?: ImportResult
    }
  }
}

const MODULES = { customers: 'cust', suppliers: 'supp', items: 'items' }

const impSample = action('impSample', {}, async (name: SheetName) => {
  await saveFile(`${name}-sample.xlsx`, await xlsxBlob([exampleOf(name)]))
})

const impMode = action('impMode', {}, (mode: string) => {
  if (S.importing) S.importing.overwrite = mode === 'overwrite'
})

/** Reads the first sheet of a file. */
async function readFirst(file: File): Promise<Sheet[1]> {
  const [sheet] = await readSheets(file).catch(error => {
    throw error instanceof Refusal ? error : new Refusal('Could not read that file')
  })
  return sheet?.[1] ?? []
}

const impRead = action(
  'impRead',
  (name: SheetName) => ({ right: 'import', edit: MODULES[name] }),
  async (name: SheetName, [file]: File[]) => {
    const company = CO()
    const importing = S.importing
    if (!file || !importing) return
    Object.assign(importing, { result: undefined, progress: { done: 0, all: 0 } })
    try {
      importing.result = await importRows(company, name, await readFirst(file), {
        overwrite: importing.overwrite,
        progress(done, all) {
          importing.progress = { done, all }
          renderSoon()
        },
      })
    } finally {
      importing.progress = undefined
    }
    toast('Import finished', 'ok')
  },
)

function drawProgress(name: SheetName, { done, all }: { done: number; all: number }): Html {
  const share = all ? (100 * done) / all : 0
  return html`
    <p>Importing ${name} <span class="muted">${all > 0 && html`· ${qfmt(CO(), done)} of ${qfmt(CO(), all)}`}</span></p>
    <div class="progress"><i style="width: ${share}%"></i></div>`
}

const drawResult = ({ added, updated, skipped }: ImportResult): Html => html`
  <p><b>${qfmt(CO(), added)}</b> added · <b>${qfmt(CO(), updated)}</b> updated · <b>${qfmt(CO(), skipped.length)}</b> skipped</p>
  ${
    skipped.length > 0 &&
    html`
      <div class="tbl">
        <table>
          <thead><tr><th class="n">Row</th><th>Why it was skipped</th></tr></thead>
          <tbody>${skipped.slice(0, 200).map(({ row, why }) => html`<tr><td class="n">${row}</td><td dir="auto">${why}</td></tr>`)}</tbody>
        </table>
      </div>`
  }`

function drawImport(): Html {
  if (!S.importing) return html``
  const { name, overwrite, progress, result } = S.importing
  const columns = IMPORT_COLS[name].columns.map(({ name }) => name)
  return html`
    <p>First row must be headers. Columns we read: ${columns.join(', ')}. Missing columns are fine.</p>
    <div class="row">
      <button class="btn" ${onClick(impSample, name)}>Download sample file</button>
      <label class="btn pri">Choose file
        <input class="said" type="file" accept=".xlsx,.xls,.csv" ${onChange(impRead, name, FILES)}>
      </label>
      <label class="push">If the code already exists
        <select id="impMode" ${onChange(impMode, VALUE)}>
          <option value="skip">Skip it</option>
          <option value="overwrite" ${overwrite && 'selected'}>Overwrite it</option>
        </select>
      </label>
    </div>
    ${progress && drawProgress(name, progress)}
    ${result && drawResult(result)}`
}

export const importModal = action(
  'importModal',
  (name: SheetName) => ({ right: 'import', edit: MODULES[name] }),
  (name: SheetName) => {
    S.importing = { name, overwrite: false }
    openModal(`Import ${name} from Excel / CSV`, drawImport, { wide: true, nofocus: true })
  },
)

/** All records of a kind, with the figures that follow from others. */
export const exportList = action(
  'exportList',
  (name: SheetName) => ({ right: 'export', view: MODULES[name] }),
  async (name: SheetName) => {
    await saveFile(`${name}.xlsx`, await xlsxBlob([sheetOf(CO(), name)]))
  },
)
