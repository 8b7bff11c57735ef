/*
 * Builds companies whose records contradict each other and compares what `dataChecks` says of
 * them. The records go straight into `newCompany`, so no rule for saving stops them. `faults`
 * keeps only the texts of checks that aren't fine, in the order of the checks.
 */
import { beforeEach, expect, test } from 'vitest'
import { signInAs } from '../../core/access/access'
import { newUser } from '../../core/access/users'
import { newCompany } from '../../core/company'
import { chooseMeta, openStore, storeWith } from '../../core/store'
import { dataChecks } from './datacheck'

// The last test signs in as a clerk; this keeps that from reaching another test.
beforeEach(() => signInAs(''))

const lines = [{ desc: 'Pen', qty: 1, price: 100 }]
const doc = (id: string, more = {}) => ({
  id,
  type: 'TI',
  number: id,
  date: '2026-03-01',
  status: 'sent',
  lines,
  ...more,
})
const paid = (docId: string, amount: number) => ({ id: `p${docId}`, docId, date: '2026-03-02', amount })

/** All that somebody may have brought in from elsewhere. */
const odd = () => {
  // Near misses stand beside the faults: 100.004 paid on 100 is no over-payment but 100.02 is,
  // stock of -0.00005 isn't negative, two empty employee codes aren't duplicates, and a payment
  // for a binned document isn't lost.
  const company = newCompany({
    docs: [
      ...[
        doc('TI-1'),
        doc('a', { number: 'TI-1' }),
        doc('b', { number: 'TI-1' }),
        doc('c', { type: 'QT', number: 'TI-1' }),
      ],
      ...[doc('TI-2'), doc('TI-3'), doc('off', { status: 'cancelled' })],
    ],
    bin: [{ ...doc('binned'), deletedAt: '2026-03-05', _payments: [] }],
    payments: [paid('TI-2', 100.02), paid('TI-3', 100.004), paid('off', 200), paid('binned', 5), paid('gone', 5)],
    items: [...'1234567'].map(id => ({ id, name: `Item ${id}`, track: true, openQty: id === '1' ? -0.00005 : -1 })),
    employees: ['A01', ' a01 ', 'B', '', ''].map((code, at) => ({ id: `e${at}`, name: `E${at}`, code })),
    timesheets: ['x', 'y', 'z'].map(id => ({ id, empId: id === 'z' ? 'e2' : 'e1', month: '2026-03', days: {} })),
    payruns: ['draft', 'approved'].map(status => ({ id: status, month: '2026-03', status, rows: [{ empId: 'gone' }] })),
  } as never)
  openStore(storeWith(company))
  return company
}

const faults = async (company = odd()) =>
  (await dataChecks(company)).flatMap(({ isFine, text }) => (isFine ? [] : text))

test('a new company has no faults', async () => {
  const company = newCompany({})
  openStore(storeWith(company))
  expect(await faults(company)).toEqual([])
})

test('what no rule would have let in is named', async () => {
  // Books and balance sheet still balance, so their checks are absent. The draft payroll counts
  // for the repeated month, but not for the lost rows.
  expect(await faults()).toEqual([
    'Duplicate document numbers: TI-1',
    'Duplicate employee codes: A01',
    '1 payments point to deleted documents',
    'Negative stock: Item 2, Item 3, Item 4, Item 5, Item 6, Item 7',
    '1 documents are over-paid: TI-2',
    '1 duplicate timesheet months',
    'Two payrolls for the same month: 2026-03',
    '1 payroll rows for deleted employees',
  ])
})

test('nobody hears of salaries by it who may not see them', async () => {
  const company = odd()
  // Set after `odd`, which opens a store of its own.
  chooseMeta({ login: true, users: [{ ...newUser('Store'), id: 'clerk', perms: { books: 'view' } }] })
  signInAs('clerk')
  expect((await faults(company)).filter(text => /payroll|employee|timesheet/i.test(text))).toEqual([])
})
