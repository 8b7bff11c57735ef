import { isForeign } from '../core/money/money'
import { byId } from '../core/records/records'
import { reason } from '../core/ui/attempt'
import { closeModal, toast } from '../core/ui/dialogs'
import { askToCheck } from '../core/ui/forms/input'
import { shrink } from '../core/ui/output/pictures'
import { CO, fdate, S } from '../core/ui/state'
import { openDraft } from '../documents/editor/draft.view'
import { type AttachedFile, attachedFrom, bytesOf } from '../documents/files/attached'
import { openExpense, xForm } from '../finance/expenses/expense.view'
import { billFrom, expenseFrom } from './bills'
import type { DocumentReading } from './reading'

/** Where bills and expenses have what a paper says. */
const PLACES: Readonly<Record<string, readonly string[]>> = {
  supplier: ['partyName', 'payee'],
  trn: ['partyTax'],
  number: ['ref'],
  date: ['date'],
  due: ['due'],
  cur: ['cur'],
}

/** Marks what couldn't be read for certain. */
function mark(draft: { lines: readonly object[] }, { lines, unsure }: DocumentReading) {
  askToCheck(draft, ...unsure.flatMap(doubt => PLACES[doubt] ?? []))
  const isSum = !lines.length && unsure.includes('lines')
  for (const [at, line] of draft.lines.entries())
    if (isSum || lines[at]?.unsure) askToCheck(line, 'qty', ...(unsure.includes('total') ? ['price'] : []))
}

/** The paper itself, as records keep it; nothing where it is too large. */
export async function paperOf({ file }: DocumentReading): Promise<AttachedFile | undefined> {
  try {
    if (!file.type.startsWith('image/')) return await attachedFrom(file, 'files')
    const data = await shrink(file, 1600, 'image/jpeg', 0.7)
    return { name: file.name, type: 'image/jpeg', size: bytesOf({ data }).length, data }
  } catch (error) {
    toast(`The paper isn’t attached: ${reason(error)}`, 'bad')
  }
}

/** Opens the bill of a paper in the editor. Answers whether it did. */
export async function openBill(reading: DocumentReading): Promise<boolean> {
  const company = CO()
  const { hash: srcHash, supplierId, cur, date } = reading
  const paper = await paperOf(reading)
  const make = () => ({
    ...billFrom(company, reading, byId(company.suppliers, supplierId)),
    ...{ srcHash, intl: paper && { files: [paper] } },
  })
  if (company !== CO() || !(await openDraft(make)) || !S.draft) return false
  mark(S.draft, reading)
  if (isForeign(company, cur) && !S.draft.rate)
    toast(`Enter the exchange rate of ${cur} on ${fdate(date || S.draft.date)}`, 'bad')
  return true
}

/** Opens the expense of a paper, in place of the dialog that told of it. */
export async function openReceipt(reading: DocumentReading, category: string) {
  const company = CO()
  const expense = expenseFrom(company, reading, byId(company.suppliers, reading.supplierId))
  const paper = await paperOf(reading)
  closeModal(true)
  openExpense({ ...expense, category, srcHash: reading.hash, receipt: paper?.data }, false)
  mark(xForm.draft(), reading)
}
