/*
 * Checks how templates and batches turn one tax invoice into other documents. Both tests share one
 * company and one source document, so the templates and the rate that the first test stores are
 * still there in the second. That one starts from the source itself and needs neither.
 */
import { expect, test } from 'vitest'
import { newCompany } from '../core/company'
import { fxAdd } from '../core/money/rates'
import { openStore, storeWith } from '../core/store'
import { docTotals } from '../core/trade/documents'
import { today } from '../core/values/dates'
import { makeDocument } from '../documents/making'
import { makeBatch } from './batches'
import { applyTemplate, fromTemplate, saveTemplate, snapOf } from './templates'

const company = newCompany({
  customers: [
    { id: 'near', name: 'Near', terms: 7 },
    { id: 'far', name: 'Far', terms: 30, vatTreat: 'export' },
  ],
})
openStore(storeWith(company))
const lines = [{ desc: 'Visit', qty: 2, price: 50, tax: 5, taxCat: 'S' as const }]
/**
 * Gives the source a stamp, so that the first test can show that it doesn't reach documents made
 * from a template.
 */
const source = {
  ...makeDocument(company, 'TI', { partyId: 'near', partyName: 'Near', lines }),
  hl: 'red',
  stamp: 'PAID',
}

test('a template says what its document said, for whoever it is meant', () => {
  saveTemplate(company, source, ' ', false)
  saveTemplate(company, source, 'For Near', true)
  const [open, kept] = company.templates
  expect([open?.name, open?.snap.partyName, kept?.snap.partyName]).toEqual(['Template', '', 'Near'])
  if (!open || !kept) return
  expect(fromTemplate(company, kept)).toMatchObject({ partyId: 'near', date: today(), stamp: '', lines })

  // The stored rate of 3.7 has to win over the 3.6 that the template carries.
  fxAdd(company, { cur: 'USD', date: '2020-01-01', rate: 3.7 })
  const filled = makeDocument(company, 'TI')
  applyTemplate(company, filled, { ...open, snap: { ...open.snap, cur: 'USD', rate: 3.6 } })
  expect(filled).toMatchObject({ cur: 'USD', rate: 3.7 })

  // The note keeps its own type and number but loses its party, since this template has none. Its
  // tax becomes 0, and the 5 stays as agreedTax.
  const note = makeDocument(company, 'DN', { partyId: 'near', partyName: 'Near' })
  const { number } = note
  applyTemplate(company, note, open)
  expect(note).toMatchObject({
    type: 'DN',
    number,
    partyName: '',
    lines: [{ desc: 'Visit', qty: 2, tax: 0, agreedTax: 5 }],
  })
})

// Two visits at 50 make 100: Near pays 5% on top, Far as an export customer none. Terms of 7 and
// 30 days from 1 March give the due dates. The unknown id 'gone' yields no document.
test('the same document for many customers has the number, terms and taxes of each', () => {
  const made = makeBatch(company, snapOf(source), ['near', 'far', 'gone'], '2026-03-01')
  expect(made.map(doc => [doc.partyName, doc.due, docTotals(company, doc).total])).toEqual([
    ['Near', '2026-03-08', 105],
    ['Far', '2026-03-31', 100],
  ])
  expect(new Set(made.map(({ number }) => number)).size).toBe(2)
})
