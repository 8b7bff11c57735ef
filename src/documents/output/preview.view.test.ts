/*
 * Runs the preview dialog and the actions on a document against a store of four documents and
 * three payments. The modules are installed once, while the store, the dialogs and the view start
 * afresh before each test. One test reads pills, notices and buttons for stored and unsaved
 * documents; the other checks the order of copies and that a refusing gate stops each action
 * before it has any effect.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { newCompany } from '../../core/company'
import { openStore, storeWith } from '../../core/store'
import type { Doc } from '../../core/trade/documents'
import { closeAllModals } from '../../core/ui/dialogs'
import { listen, render } from '../../core/ui/page'
import { CO, S } from '../../core/ui/state'
import { run, texts } from '../../core/ui/testing'
import { install } from '../../modules'
import { docGates } from '../access.view'

const lines = [{ desc: 'Pen', qty: 1, price: 100 }]
const doc = (id: string, more: Partial<Doc> = {}): Doc => ({
  id,
  type: 'TI',
  number: id,
  date: '2026-01-31',
  due: '2026-02-15',
  status: 'sent',
  partyName: 'Amal',
  lines,
  ...more,
})

beforeAll(() => {
  install()
  listen()
})
beforeEach(() => {
  const docs = [
    doc('open'),
    doc('paid'),
    doc('kept', { status: 'draft', draftOnly: true }),
    doc('bill', { type: 'PB' }),
  ]
  // The second payment bounced, so `open` still owes 100 - 40 = 60 and shows one payment pill.
  // `paid` got its whole 100.
  const payments = [
    { id: 'p1', docId: 'open', date: '2026-02-01', amount: 40, method: 'Cash' },
    { id: 'p2', docId: 'open', date: '2026-02-02', amount: 60, method: 'Cheque', status: 'bounced' as const },
    { id: 'p3', docId: 'paid', date: '2026-02-01', amount: 100 },
  ]
  openStore(storeWith(newCompany({ docs, payments })))
  closeAllModals()
  S.view = 'sales'
  render()
})

test('the preview offers what makes sense for the document', async () => {
  await run('preview', 'open')
  expect(texts('dialog .pill')).toEqual(['Tax Invoice', 'Overdue', '01 Feb 2026 · Cash · AED 40.00'])
  expect(texts('dialog .push')[0]).toContain('Balance AED 60.00')
  expect(texts('dialog footer button')).toEqual([
    ...[
      'Duplicate',
      'Share',
      'Receipt (thermal)',
      'Edit',
      'Record payment',
      'Peppol XML',
      'Convert',
      'Email',
      'More ▾',
    ],
    ...['Refund', 'Payment reminder', '2 on 1 page', 'Address label', 'PDF + password'],
    ...['Excel', 'HTML', 'Print', 'Download PDF'],
  ])
  for (const id of ['paid', 'kept', 'bill']) {
    closeAllModals()
    await run('preview', id)
    expect(texts('dialog footer button'), id).not.toContain('Payment reminder')
    expect(texts('dialog .note').length, id).toBe(id === 'kept' ? 1 : 0)
  }
  // Without an id the preview takes what is in the editor, so the buttons marked `stored` are
  // gone.
  await run('newDoc', 'TI')
  await run('preview')
  expect(texts('dialog .pill')).toEqual(['Tax Invoice', 'Unsaved preview'])
  expect(texts('dialog footer button')).toEqual([
    'Receipt (thermal)',
    'More ▾',
    'Excel',
    'HTML',
    'Print',
    'Download PDF',
  ])
})

test('copies come in their order, and a closed gate lets nothing out', async () => {
  await run('copySet', 'TRIPLICATE', true)
  await run('copySet', 'ORIGINAL', true)
  expect(S._copies).toEqual(['ORIGINAL', 'TRIPLICATE'])

  const asked: string[] = []
  docGates.push(async ({ id }, use) => {
    asked.push(`${use} ${id}`)
    return false
  })
  const keys = ['docPrint', 'docPDF', 'docHTML', 'docXLS', 'docShare', 'einvSend', 'peppolSave', 'editDoc', 'delDoc']
  for (const key of keys) await run(key, 'open')
  // Taken off before the assertions, so that a failing one doesn't leave the gate closed for later
  // tests.
  docGates.pop()
  // Nine keys, nine questions: each action asks once, and the six in the middle ask for `file`.
  expect(asked).toEqual(['print', ...Array(6).fill('file'), 'edit', 'delete'].map(use => `${use} open`))
  // No toast, no dialog, the same view, four documents as before and no audit entry.
  expect([texts('.toast'), texts('dialog'), S.view, CO().docs.length, CO().audit.length]).toEqual([
    [],
    [],
    'sales',
    4,
    0,
  ])
})
