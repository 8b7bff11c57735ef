/*
 * Runs the reading window through its actions as a user would: choose a file, look at the reading,
 * open the draft and save it. The tests share one installed program, while the company, the
 * dialogs and the draft are renewed before each of them. They follow a receipt, a bill and a
 * doubtful PDF to what gets saved, and then the service's key through moving, replacing, refusing
 * and removing.
 */
import { PDFDocument, StandardFonts } from '@cantoo/pdf-lib'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { connection, hasKey } from '../cloud/connections.view'
import { signInAs } from '../core/access/access'
import { rolePreset } from '../core/access/roles'
import { newCompany } from '../core/company'
import { storeLoaded } from '../core/saving/loading'
import { chooseMeta, openStore, ST, storeWith } from '../core/store'
import { closeAllModals, openDialogs } from '../core/ui/dialogs'
import { listen, render } from '../core/ui/page'
import { CO, S } from '../core/ui/state'
import { run, said, texts } from '../core/ui/testing'
import { install } from '../modules'

// Once for the whole file, as installing pushes onto shared lists and a second run would add the
// same entries again.
beforeAll(() => {
  install()
  listen()
})
beforeEach(() => {
  closeAllModals()
  S.draft = undefined
  openStore(storeWith(newCompany({ suppliers: [{ id: 's1', name: 'Petrosanda' }] })))
  render()
})

// The last test signs in a user with few rights and stubs `desktop`; neither may reach another
// test.
afterEach(() => {
  signInAs('')
  vi.unstubAllGlobals()
})

/**
 * Each line is 2 pieces for 100 with 5% tax, so the sums grow with the lines: one gives 100 + 5 =
 * 105, two give 200 + 10 = 210. The price isn't stated and has to come out as 100 / 2 = 50.
 */
const invoice = (lines: number) =>
  new File(
    [
      `<Invoice><ID>P-1</ID><IssueDate>2026-12-05</IssueDate><DocumentCurrencyCode>AED</DocumentCurrencyCode>
      <AccountingSupplierParty><Party><PartyName><Name>Petrosanda</Name></PartyName></Party></AccountingSupplierParty>
      <TaxTotal><TaxAmount>${lines * 5}</TaxAmount></TaxTotal>
      <LegalMonetaryTotal><TaxExclusiveAmount>${lines * 100}</TaxExclusiveAmount><TaxInclusiveAmount>${lines * 105}</TaxInclusiveAmount></LegalMonetaryTotal>
      ${'<InvoiceLine><InvoicedQuantity>2</InvoicedQuantity><LineExtensionAmount>100</LineExtensionAmount><Item><Name>Oil</Name><ClassifiedTaxCategory><Percent>5</Percent></ClassifiedTaxCategory></Item></InvoiceLine>'.repeat(lines)}</Invoice>`,
    ],
    'p.xml',
  )

test('a receipt becomes an expense that isn’t paid yet, and a second one is noticed', async () => {
  await run('readDocModal')
  await run('readDocGo', [invoice(1)])
  await run('readDocDraft')
  expect([openDialogs().length, said()]).toEqual([1, 'Draft ready – check it and press Save'])
  await run('saveExp')
  expect(CO().expenses).toMatchObject([{ supplierId: 's1', ref: 'P-1', lines: [{ qty: 2, price: 50, tax: 5 }] }])
  expect(CO().payments).toEqual([])

  // The same content gives the same hash, so the saved expense is found. The first press on the
  // draft button is only a warning and opens nothing.
  await run('readDocModal')
  await run('readDocGo', [invoice(1)])
  expect(texts('.note.warn li')).toEqual([`Same file already saved as expense ${CO().expenses[0]?.number}`])
  await run('readDocDraft')
  expect(said()).toBe('This looks like a duplicate – press again to continue anyway')
})

test('an invoice with several lines opens as a purchase bill', async () => {
  await run('readDocModal')
  await run('readDocGo', [invoice(2)])
  await run('readDocDraft')
  expect([S.view, S.draft?.type, S.draft?.ref, S.draft?.lines.length]).toEqual(['edit', 'PB', 'P-1', 2])
})

// 600.00 and 240.00 come to the 840.00, so the lines are kept, but the second has no quantity. It
// is taken as 1 and marked, hence "check this 1".
test('what couldn’t be read for certain is marked until somebody changes it, and the paper is attached', async () => {
  const pdf = await PDFDocument.create()
  const page = pdf.addPage()
  page.setFont(await pdf.embedFont(StandardFonts.Helvetica))
  page.setFontSize(10)
  const rows = [
    ['Smart Fix', '', 'Tax invoice'],
    ['Description', 'Qty', 'Amount'],
    ['Service', '4', '600.00'],
    ['Gas refill', '', '240.00'],
    ['', 'Total AED', '840.00'],
  ]
  for (const [line, cells] of rows.entries())
    for (const [column, text] of cells.entries()) page.drawText(text, { x: 50 + column * 150, y: 700 - line * 16 })
  await run('readDocModal')
  await run('readDocGo', [new File([(await pdf.save()) as Uint8Array<ArrayBuffer>], 'fix.pdf')])
  const marked = () =>
    [...document.querySelectorAll('.field:has(.warn) label, td:has(.warn)')].map(({ textContent }) =>
      textContent?.trim(),
    )
  expect(marked()).toEqual(['Supplier name', 'Supplier invoice no.', 'Date', 'check this 1'])
  // Changing a field settles its doubt. The date is therefore no longer marked in the draft, while
  // the number, the name and the quantity still are.
  await run('rdSet', 'date', '2026-12-05')
  await run('readDocDraft')
  expect(marked()).toEqual(['Supplier bill no.', 'Name'])
  expect([...document.querySelectorAll<HTMLInputElement>('td input.doubt')].map(({ id }) => id)).toEqual([
    expect.stringMatching(/qty$/),
  ])
  await run('dSet', 'ref', 'SF-1')
  expect(marked()).toEqual(['Name'])
  // Doubts that are left don't stop the bill from being saved.
  await run('saveDoc')
  expect(CO().docs).toMatchObject([{ ref: 'SF-1', intl: { files: [{ name: 'fix.pdf', size: expect.any(Number) }] } }])
})

test('the key of the service stays on this computer, wherever it comes from', async () => {
  // "sealed " is seven characters long, so slicing off seven gives back the key that was sealed.
  vi.stubGlobal('desktop', {
    seal: async (key: string) => `sealed ${key}`,
    unseal: async (key: string) => key.slice(7),
  })
  chooseMeta({ aiKey: 'old' })
  for (const follow of storeLoaded) follow()
  // The move runs asynchronously after the load, so the test has to wait until the key has gone
  // from the data.
  await vi.waitFor(() => expect(ST.meta.aiKey).toBeUndefined())
  expect([(await connection('ai')).key, JSON.stringify(localStorage)]).toEqual([
    'old',
    expect.stringContaining('sealed old'),
  ])

  await run('aiAccessSet', 'key', 'new')
  expect([said(), (await connection('ai')).key]).toEqual(['Saved on this device', 'new'])

  // This user may edit expenses but only view settings, so both attempts to touch the key are
  // refused and "new" stays.
  const user = { id: 'u', name: 'Huda', role: 'Sales', pw: '', ...rolePreset('Sales'), cos: [] }
  const perms = { exp: 'edit', set: 'view' } as const
  chooseMeta({ login: true, users: [{ ...user, perms }] })
  signInAs('u')
  for (const [key, ...args] of [['aiAccessSet', 'key', 'his'], ['aiForget']] as const) await run(key, ...args)
  expect([said(), (await connection('ai')).key]).toEqual([expect.stringContaining('You can only view'), 'new'])
  // He enters expenses, and no bills.
  await run('readDocModal')
  // Two lines would make it a bill, but with no right to purchases only the expense is offered.
  await run('readDocGo', [invoice(2)])
  expect(texts('#rd-kind option')).toEqual(['Expense'])

  vi.unstubAllGlobals()
  chooseMeta({ login: false })
  await run('ebSet', 'data')
  expect(texts('#screen-set button')).toContain('Remove key')
  await run('aiForget')
  expect([hasKey('ai'), texts('#screen-set button').includes('Remove key')]).toEqual([false, false])
})
