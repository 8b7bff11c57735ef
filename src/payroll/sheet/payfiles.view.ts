import { Refusal } from '../../core/access/access'
import { audit } from '../../core/audit'
import { xlsBlob, xlsxBlob } from '../../core/output/sheets'
import { action } from '../../core/ui/actions'
import { toast } from '../../core/ui/dialogs'
import { saveFile } from '../../core/ui/output/save'
import { CO } from '../../core/ui/state'
import { num } from '../../core/values/values'
import { CHANNELS, chOf } from '../pay/channels'
import { wpsBuild } from '../pay/sif'
import { selRows, sheetRun } from './chosen.view'
import { cardSalaryFile, exchangeHouseFile } from './payfiles'

const access = { right: 'export', view: 'payroll' } as const

/** A file with final salaries, for those who pay them out. */
export const shBank = action('shBank', access, async (kind: 'c3' | 'lulu' | 'sif') => {
  const run = sheetRun()
  if (!run || run.status === 'draft') throw new Refusal('Approve the month first – bank files use final salaries')
  const rows = selRows().filter(({ e, r, saved }) => saved && num(r.net) > 0 && (kind === 'sif' || chOf(e) === kind))
  const channel = kind === 'sif' ? '' : `${CHANNELS[kind].name} `
  if (!rows.length)
    throw new Refusal(`No ${channel}employees in this selection. Set “Salary paid through” in each employee.`)
  if (kind === 'sif') {
    const chosen = new Set(rows.map(({ id }) => id))
    const { text, fname, issues } = wpsBuild(CO(), { ...run, rows: run.rows.filter(({ empId }) => chosen.has(empId)) })
    await saveFile(fname, new Blob([text], { type: 'text/plain' }))
    // Told before, it would be gone with the news that the file is saved.
    if (issues.length) toast(`${issues.length} WPS issue(s): ${issues[0]}`, 'bad')
    return
  }
  if (kind === 'c3') {
    const { name, sheets } = cardSalaryFile(CO(), run.month, rows)
    if (!(await saveFile(name, await xlsBlob(sheets)))) return
  } else {
    const { name, sheet } = exchangeHouseFile(CO(), run.month, rows)
    if (!(await saveFile(name, await xlsxBlob([], sheet)))) return
  }
  audit(CO(), `${kind.toUpperCase()} salary file`, `${rows.length} employees`)
})
