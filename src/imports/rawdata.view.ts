/*
 * Offers the raw data workbook in the menu and on a settings card; both run the same action, and
 * `install` has to be called for either to be added.
 */
import { xlsxBlob } from '../core/output/sheets'
import { action, onClick } from '../core/ui/actions'
import { saveFile } from '../core/ui/output/save'
import { CO } from '../core/ui/state'
import { html } from '../core/values/html'
import { safeName } from '../core/values/values'
import { withoutLocked } from '../documents/access.view'
import { MENU_ITEMS } from '../shell/menu/menubar.view'
import { SET_CARDS } from '../shell/settings.view'
import { rawModules, rawSheets } from './rawdata'

export const rawExcel = action(
  'rawExcel',
  { right: 'export', view: rawModules, called: 'anything that can be exported' },
  async () => {
    // Tells of those that aren't in there.
    withoutLocked(CO().docs)
    // `rawSheets` leaves out locked documents by itself, so the result of the call above isn't
    // needed. The rows are worked out while `xlsxBlob` reads them, before there is anything to
    // save.
    await saveFile(`raw-data-${safeName(CO().settings.name)}.xlsx`, await xlsxBlob(rawSheets(CO())))
  },
)

const drawRaw = () => html`
  <section class="topic" id="rawData">
    <div>
      <h2>Raw data to Excel</h2>
      <p class="muted">Every document line, payment, expense, stock movement and record in one workbook.</p>
    </div>
    <button class="btn" ${onClick(rawExcel)}>Export workbook</button>
  </section>`

export function install() {
  MENU_ITEMS.push({ key: 'export', label: 'Export all data to Excel', on: onClick(rawExcel) })
  SET_CARDS.push({ tab: 'data', draw: drawRaw })
}
