/*
 * Tests renting equipment out and taking it back, and follows the invoices into customer balances,
 * ledger accounts, closed periods and rights. Each test starts with a single mixer at 100 a day,
 * so two rentals on the same day have to collide. One customer is taxed at 5 %, the other is
 * abroad. Expected amounts are whole days times 100, with tax on top where it is due.
 */
import { beforeEach, expect, test } from 'vitest'
import { ledgerBal } from '../../books/balances'
import { signInAs } from '../../core/access/access'
import { newUser } from '../../core/access/users'
import { type Company, newCompany } from '../../core/company'
import { binRecord } from '../../core/kinds/recordbin'
import { choose, put } from '../../core/records/records'
import { chooseMeta, openStore, storeWith } from '../../core/store'
import { custBalance } from '../../core/trade/parties'
import { addDays, today } from '../../core/values/dates'
import { newRentalAsset, type Rental, type RN_PER, rentDocs, rentReturn, rentStart, rentUtil } from './rental'

let company: Company
beforeEach(() => {
  company = newCompany({
    customers: [
      { id: 'amal', name: 'Amal' },
      { id: 'oman', name: 'Oman Build', vatTreat: 'gcc' },
    ],
    rentAssets: [{ ...newRentalAsset(), id: 'mixer', name: 'Mixer', rate: 100 }],
    settings: { taxRate: 5, taxRateManual: true },
  })
  openStore(storeWith(company))
})

const out = (from: string, to: string, customerId = 'amal') =>
  rentStart(company, { assetId: 'mixer', customerId, from, to })
const back = ({ id }: Rental, date: string, charge = 0, note = '') => rentReturn(company, id, { date, charge, note })
/**
 * Invoices come in the order start, late, damage, whatever their dates, and each has a single
 * line.
 */
const billed = (rental: Rental) =>
  rentDocs(company, rental).map(({ date, lines: [line] }) => [date, line?.qty, line?.desc])

test('equipment that comes back late and damaged: all of it is invoiced, and the books agree', () => {
  const rental = out('2026-01-01', '2026-01-07')
  // Both the first and the last day count: 7 days × 100 = 700, and 5 % on top makes 735.
  expect(custBalance(company, 'amal')).toBe(735)
  // A slip in the year. A day before the start is refused only because this rental has already
  // begun.
  expect(() => back(rental, '2025-01-09')).toThrow('It went out on 01 Jan 2026')
  // Answers the invoices for lateness and damage only, not the one from the start.
  expect(back(rental, '2026-01-09', 250, 'bent drum')).toHaveLength(2)
  expect(billed(rental)).toEqual([
    ['2026-01-01', 7, 'Mixer rental · 01 Jan 2026 – 07 Jan 2026 (7 days)'],
    ['2026-01-09', 2, 'Mixer – late return 08 Jan 2026 – 09 Jan 2026 (2 days)'],
    ['2026-01-09', 1, 'Mixer – damage: bent drum'],
  ])
  // (700 + 200 + 250) with 5 %.
  expect(custBalance(company, 'amal')).toBeCloseTo(1207.5, 9)
  // Income and tax stand as negative amounts, so the three add up to zero.
  expect(['C:amal', 'SALES', 'VAT_OUT'].map(id => ledgerBal(company, id))).toEqual([1207.5, -1150, -57.5])
  // Out from 1 to 9 January, 9 of 30 days are 30 %. Income leaves out the tax: 700 + 200 + 250.
  expect(rentUtil(company, { from: '2026-01-01', to: '2026-01-30' })).toMatchObject([
    { days: 9, share: 30, income: 1150 },
  ])
  expect(() => back(rental, '2026-01-10')).toThrow('Not out on rent')
  expect(() => binRecord(company, 'rentals', rental.id)).toThrow('Cancel that first')
  // Cancelled invoices no longer count for the rental, which lifts the lock that has just refused
  // the deletion.
  put(
    company,
    'docs',
    company.docs.map(doc => ({ ...doc, status: 'cancelled' })),
  )
  binRecord(company, 'rentals', rental.id)
  expect(custBalance(company, 'amal')).toBe(0)
})

// A period that has begun is paid in full: 10 days are 2 weeks, and 2 late days are 1 more. A
// month is 30 days, so 31 make 2. Coming back early takes nothing off, as the last row shows with
// all 10 days.
test.each<[keyof typeof RN_PER, string, string, string, number[]]>([
  ['week', '2026-01-01', '2026-01-10', '2026-01-12', [2, 1]],
  ['month', '2026-01-01', '2026-01-31', '2026-01-20', [2]],
  ['month', '2026-01-01', '2026-01-30', '2026-01-30', [1]],
  ['day', '2026-01-01', '2026-01-10', '2026-01-08', [10]],
])('rented per %s from %s to %s and back on %s', (per, from, to, returned, units) => {
  // Has to come before the rental, which copies rate and period from the equipment when it starts.
  put(company, 'rentAssets', { ...newRentalAsset(), id: 'mixer', name: 'Mixer', rate: 100, per })
  const rental = out(from, to)
  back(rental, returned)
  expect(billed(rental).map(([, qty]) => qty)).toEqual(units)
})

test('nobody gets what is out, and customers abroad pay no tax', () => {
  const first = out('2026-01-01', '2026-01-10', 'oman')
  expect(custBalance(company, 'oman')).toBe(1000)
  // The 10th belongs to the first rental too, so the next can start on the 11th at the earliest.
  expect(() => out('2026-01-10', '2026-01-15')).toThrow(
    'Mixer is already rented 01 Jan 2026 – 10 Jan 2026 to Oman Build',
  )
  out('2026-01-11', '2026-01-12')
  choose(company, { closedTo: '2026-01-31' })
  // Nothing is invoiced, so the closed month stays as it is.
  back(first, '2026-01-10')
  // The mixer is free again on these days, so it is the invoice that is refused. The rental was
  // already put by then, and the count of two below shows that it was taken back.
  expect(() => out('2026-01-05', '2026-01-10')).toThrow('closed period')
  expect(company.rentals).toHaveLength(2)
})

test('whoever may not enter old days rents nothing out on them, and without the right to sell, nothing at all', () => {
  const users = ['Sales', 'Store'].map(role => ({ ...newUser(role), id: role, name: role }))
  chooseMeta({ login: true, users })
  // Answers a function, as toThrow has to make the call itself; the last case calls it directly.
  const as = (role: string, from: string) => () => {
    signInAs(role)
    return out(from, today())
  }
  expect(as('Sales', addDays(today(), -30))).toThrow('can only enter or change dates from')
  expect(as('Store', today())).toThrow('You can only view Sales documents')
  // Would also fail if the refused rental of 30 days had stayed, since that one ran until today.
  expect(as('Sales', today())()).toMatchObject({ status: 'out' })
  signInAs('')
})
