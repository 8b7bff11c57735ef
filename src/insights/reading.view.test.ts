import { beforeAll, beforeEach, expect, test } from 'vitest'
import { newCompany } from '../core/company'
import { openStore, storeWith } from '../core/store'
import { closeAllModals, openDialogs } from '../core/ui/dialogs'
import { listen, render } from '../core/ui/page'
import { CO, S } from '../core/ui/state'
import { run, said, texts } from '../core/ui/testing'
import { install } from '../modules'

beforeAll(() => {
  install()
  listen()
})
beforeEach(() => {
  closeAllModals()
  openStore(storeWith(newCompany({ suppliers: [{ id: 's1', name: 'Petrosanda' }] })))
  render()
})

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
