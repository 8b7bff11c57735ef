/*
 * Drives the dialog for saved entries through its actions, as a user would: open it, type into
 * fields, save. Each test starts from a fresh company whose records cover payments, transfers,
 * employee entries and paired stock entries, with the books locked up to 31 March 2026. The tests
 * then check both the message and the stored records: what is refused, what changes alone, what
 * changes along with its partner, and what happens if the record changed while the dialog was
 * open.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { newCompany } from '../core/company'
import type { Name } from '../core/kinds/collections'
import { recordsOf } from '../core/kinds/references'
import { byId, put, remove } from '../core/records/records'
import { openStore, storeWith } from '../core/store'
import { closeAllModals } from '../core/ui/dialogs'
import { listen, render } from '../core/ui/page'
import { CO } from '../core/ui/state'
import { run, said, texts } from '../core/ui/testing'
import { install } from '../modules'

/**
 * Lies after the lock date, so entries bearing it can be edited. The payment "old" falls on the
 * lock date itself, which is still locked.
 */
const date = '2026-05-10'
const paid = { partyId: 'cu', ptype: 'c', date, amount: 50, method: 'Cash' } as const
/**
 * Entries of one move share a ref: "out" and "in" below are the two ends of TRF-1, "part" and
 * "kit" the two sides of BOM-1.
 */
const moved = { date, itemId: 'pen', kind: 'transfer', ref: 'TRF-1', cost: 2 }
const built = { date, kind: 'bom', ref: 'BOM-1', cost: 2, wh: 'wh1' }

beforeAll(() => {
  install()
  listen()
})
beforeEach(() => {
  const company = newCompany({
    customers: [{ id: 'cu', name: 'Amal' }],
    items: [{ id: 'pen', name: 'Pen', track: true }],
    payments: [
      { ...paid, id: 'usual' },
      { ...paid, id: 'gift', accountId: 'GIFT', method: 'Gift card' },
      { ...paid, id: 'old', date: '2026-03-31' },
    ],
    transfers: [{ id: 'trf', date, from: 'acCash', to: 'acBank', amount: 20, note: '' }],
    empTx: [{ id: 'tx', empId: 'e', date, type: 'advance', amount: 9, accountId: '', note: '' }],
    stockAdj: [
      { ...moved, id: 'out', qty: -5, wh: 'wh1' },
      { ...moved, id: 'in', qty: 5, wh: 'wh2' },
      { ...built, id: 'part', itemId: 'ink', qty: -6 },
      { ...built, id: 'kit', itemId: 'pen', qty: 3 },
    ],
    settings: { lockDate: '2026-03-31' },
  })
  openStore(storeWith(company))
  closeAllModals()
  render()
})

/**
 * The order matters: editRec fills the one form that all kinds share, erSet writes into it, and
 * saveRec reads the changes from it. A refusal doesn't throw here; tests read it with said().
 */
async function edit(name: Name, id: string, fields: Record<string, string>) {
  await run('editRec', name, id)
  for (const [field, text] of Object.entries(fields)) await run('erSet', field, text)
  await run('saveRec', name, id)
}

const LOCKED = 'Books are locked up to 31 Mar 2026. Change the lock date in Settings to edit 31 Mar 2026.'

// Each row spoils one thing. The last moves a locked payment to an open day, which is refused
// because its old date counts too.
test.each<[told: string, name: Name, id: string, fields: Record<string, string>]>([
  ['Amount must be above zero', 'payments', 'usual', { amount: '0' }],
  ['Amount must be above zero', 'transfers', 'trf', { amount: '' }],
  ['Amount must be above zero', 'empTx', 'tx', { amount: '-1' }],
  ['Pick two different accounts', 'transfers', 'trf', { to: 'acCash', note: 'x' }],
  [LOCKED, 'payments', 'old', { date }],
])('a saved entry stays as it is: %s', async (told, name, id, fields) => {
  const before = { ...CO() }
  await edit(name, id, fields)
  expect(said()).toBe(told)
  expect(CO()).toEqual(before)
})

// Compared as whole records, so a field that was lost or added by the way fails the test as well.
test.each<[name: Name, id: string, fields: Record<string, string>, after: object]>([
  // Without a date it keeps its own.
  ['payments', 'usual', { amount: '60', date: '' }, { ...paid, id: 'usual', amount: 60 }],
  ['payments', 'usual', { accountId: 'acBank' }, { ...paid, id: 'usual', accountId: 'acBank' }],
  ['payments', 'gift', { note: 'x' }, { ...paid, id: 'gift', accountId: 'GIFT', method: 'Gift card', note: 'x' }],
  ['empTx', 'tx', { type: 'loan' }, { id: 'tx', empId: 'e', date, type: 'loan', amount: 9, accountId: '', note: '' }],
])('only what was corrected changes: %s %s %o', async (name, id, fields, after) => {
  await edit(name, id, fields)
  expect(said()).toBe('Changes saved')
  expect(byId(recordsOf(CO(), name), id)).toEqual(after)
  expect(CO().audit.at(-1)).toMatchObject({ action: `Edited ${name}`, detail: id })
})

// The quantity is typed without a sign: 8 turns -5 into -8 at one end and 5 into 8 at the other,
// while the reason stays with the entry edited. A new date for the kit moves its part too.
test('what belongs together is corrected together', async () => {
  const entries = () => CO().stockAdj.map(({ id, date, qty, reason }) => [id, date.slice(8), qty, reason])
  await edit('stockAdj', 'out', { qty: '8', reason: 'Van 2' })
  await run('editRec', 'stockAdj', 'kit')
  // Quantities of a built item aren't offered, only the date and the note.
  expect(texts('.modal label')).toEqual(['Date', 'Note'])
  await run('erSet', 'date', '2026-05-12')
  await run('saveRec', 'stockAdj', 'kit')
  expect(entries()).toEqual([
    ['out', '10', -8, 'Van 2'],
    ['in', '10', 8, undefined],
    ['part', '12', -6, undefined],
    ['kit', '12', 3, undefined],
  ])
})

test('what somebody else changed or deleted meanwhile stays so', async () => {
  await run('editRec', 'payments', 'usual')
  // Replaces the payment while its dialog is open. Saving hands on only the changed note, so the
  // amount of 75 and the status survive.
  put(CO(), 'payments', { ...paid, id: 'usual', amount: 75, status: 'bounced' })
  await run('erSet', 'note', 'Till 2')
  await run('saveRec', 'payments', 'usual')
  expect(byId(CO().payments, 'usual')).toEqual({ ...paid, id: 'usual', amount: 75, status: 'bounced', note: 'Till 2' })

  await run('editRec', 'transfers', 'trf')
  // Saving looks the entry up again, so a deleted one is refused and not put back.
  remove(CO(), 'transfers', 'trf')
  await run('saveRec', 'transfers', 'trf')
  expect([said(), CO().transfers]).toEqual(['Entry not found', []])
})
