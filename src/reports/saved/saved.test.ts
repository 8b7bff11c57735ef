/*
 * Checks statements and saved reports on companies built in memory, without a screen. The sums of
 * a statement are compared with what `partyBalance` works out on its own way, then the choice and
 * order of documents, the rules for names under which reports are saved, and the text of the
 * paper.
 */
import { expect, test } from 'vitest'
import { mixedCompany } from '../../../bench/mixed'
import { newCompany } from '../../core/company'
import { byId, remove } from '../../core/records/records'
import { T } from '../../core/trade/doctypes'
import { type Doc, live } from '../../core/trade/documents'
import { heldOnAccount } from '../../core/trade/onaccount'
import { partyBalance } from '../../core/trade/parties'
import { num } from '../../core/values/values'
import { statementPaper, statementTable } from './paper'
import { saveReport, saveStatement } from './savedreports'
import { type Statement, statementRows } from './statement'

/**
 * Limits nothing: the tests spread it and narrow what they need. With `bal` on, the sums are
 * received, outstanding and total, in this order.
 */
const ALL: Statement = {
  party: 'c',
  type: '',
  pid: '',
  from: '2000-01',
  to: '2099-12',
  show: { po: true, bal: true },
}

test.each(['AED', 'KWD', 'INR'] as const)(
  'over all months, what is outstanding in %s is what a party owes',
  currency => {
    const company = mixedCompany(currency)
    // What was paid for papers that don't count is on account as well.
    const idle = company.payments.filter(({ docId }) => {
      // Picks payments whose document exists but is not live, or is neither a sale nor a purchase.
      // Payments without a document stay, as they are what `heldOnAccount` has to account for.
      const doc = byId(company.docs, docId)
      return doc && !(live(doc) && (T[doc.type]?.sale || T[doc.type]?.buy))
    })
    remove(
      company,
      'payments',
      idle.map(({ id }) => id),
    )
    // A statement lists documents and no expenses, so the two sides are compared without them.
    remove(
      company,
      'expenses',
      company.expenses.map(({ id }) => id),
    )
    for (const party of ['c', 's'] as const)
      for (const { id, openBal } of party === 'c' ? company.customers : company.suppliers) {
        const { sums } = statementTable(company, { ...ALL, party, pid: id })
        // The opening balance belongs to no document, and money on account has paid none, so both
        // are taken out of the balance. With 300 outstanding, 50 from the opening and 80 on
        // account, the party owes 270, and 270 - 50 + 80 is 300 again.
        const owed = partyBalance(company, party, id) - num(openBal) + heldOnAccount(company, party, id)
        // `sums[1]` is the outstanding amount. The comparison leaves room for rounding in floating
        // point, and `id` names the party if it fails.
        expect(sums[1], id).toBeCloseTo(owed, 6)
      }
  },
)

test('a statement has the documents of its months in order, and none that does not count', () => {
  const doc = (id: string, more: Partial<Doc>) =>
    ({ id, number: id, type: 'TI', date: '2026-02-10', partyId: 'c1', lines: [{ qty: 1, price: 100 }], ...more }) as Doc
  // Stands out of order on purpose. CN-1 is on the last day of March and TI-1 one day later, which
  // tests the edge of the period; X0 to X2 lie inside it but are cancelled, a draft or waiting for
  // approval.
  const docs = [
    doc('TI-10', {}),
    doc('TI-9', { ref: 'PO 7', partyName: 'Noor', intl: { status: 'DONE' } }),
    doc('CN-1', { type: 'CN', date: '2026-03-31' }),
    doc('QT-1', { type: 'QT' }),
    doc('TI-1', { date: '2026-04-01' }),
    ...[{ status: 'cancelled' }, { draftOnly: true }, { appr: 'pending' as const }].map((held, at) =>
      doc(`X${at}`, held),
    ),
  ]
  const company = newCompany({ docs })
  const spring = { ...ALL, from: '2026-02', to: '2026-03' }
  const listed = (statement: Statement) => statementRows(company, statement).map(({ doc, total }) => [doc.id, total])
  // On the same day TI-9 comes before TI-10, so numbers are compared by value and not as text. The
  // credit note counts as minus 100, and the quotation is listed only when its type is asked for,
  // as below.
  expect(listed(spring)).toEqual([
    ['TI-9', 100],
    ['TI-10', 100],
    ['CN-1', -100],
  ])
  expect(listed({ ...spring, type: 'QT' })).toEqual([['QT-1', 100]])
  expect(listed({ ...spring, status: 'DONE' })).toEqual([['TI-9', 100]])
  // The first month is after the last one here, which gives an empty list and no error.
  expect(listed({ ...spring, from: '2026-04' })).toEqual([])
  expect(statementTable(company, spring).heads[1]).toBe('Invoice Number - Order No.')
  expect(statementTable(company, spring).rows[0]?.[1]).toBe('TI-9 - PO 7 · Noor')
})

test('a report saved under the name of another takes its place, but never that of a statement', () => {
  const company = newCompany({})
  const statement = saveStatement(company, { ...ALL, kind: 'ebstmt', id: '', at: '', name: ' VAT Q3 ' })
  saveReport(company, 'VAT Q3', 'vat', { from: '2026-07-01', to: '2026-09-30', party: 'c1' })
  const [, first] = company.savedReps
  // Differs from the saved name in case and in a space, and still counts as the same. The report
  // keeps its id and takes the new name, while the statement of that name stays the same object in
  // its place.
  saveReport(company, ' vat q3', 'tb', { to: '2026-09-30' })
  expect(company.savedReps).toHaveLength(2)
  expect(company.savedReps[0]).toBe(byId(company.savedReps, statement.id))
  expect(company.savedReps[1]).toMatchObject({ id: first?.id, name: 'vat q3', tab: 'tb', hf: {} })
  expect(() => saveReport(company, ' ', 'tb', {})).toThrow('Give the report a name')
})

test('a statement looks like the invoices of its company, and tells its numbers', () => {
  // No label is set for the registration number, so the paper has to fall back to “Company Reg.
  // No.”.
  const company = newCompany({ settings: { name2: 'Building materials', regNo: 'CR-77', ebColor: '#b45309' } })
  const paper = statementPaper(company, ALL).text
  for (const said of ['Building materials', 'Company Reg. No.: CR-77', '--main: #b45309']) expect(paper).toContain(said)
})
