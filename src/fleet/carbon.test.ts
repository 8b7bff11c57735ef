/*
 * Checks the estimate of emissions for March 2026 against small companies whose kilograms can be
 * worked out by hand. Spending counts by net amount times factor, logged fuel by litres times
 * factor.
 */
import { expect, test } from 'vitest'
import { newCompany } from '../core/company'
import { choose } from '../core/records/records'
import { esgRows } from './carbon'
import { newVehicle } from './vehicles'

/**
 * The price is before tax, and the date is that of the fuel logs, so expense and log can be
 * matched by vehicle and day.
 */
const spent = (id: string, category: string, price: number, vehId?: string) => ({
  ...{ id, number: id, date: '2026-03-04', category, vehId },
  lines: [{ desc: '', qty: 1, price, tax: 5 }],
})
const log = { kind: 'fuel' as const, date: '2026-03-04', odo: 0, amount: 0, tax: 0, accountId: '', note: '' }

test('what employees paid for the company counts, too', () => {
  const decided = { d: '2026-03-04', by: '', why: '' }
  const lines = [{ date: '', cat: 'Fuel & mileage', desc: '', amount: 105, vat: 5, receipt: '' }]
  const claim = { id: 'c', no: 'EC-1', status: 'approved', created: '', purpose: '', total: 105 } as const
  const company = newCompany({
    claims: [{ ...claim, empId: '', decided, lines }],
    vehLogs: [],
    settings: { currency: 'AED' },
  })
  // 105 less 5 of tax is 100, times 0.6 is 60 kg.
  expect(esgRows(company, { from: '2026-03-01', to: '2026-03-31' })).toMatchObject([{ scope: 1, kg: 60 }])
})

test('fuel counts once: by its litres where they were logged, else by what was paid', () => {
  const company = newCompany({
    vehicles: [{ ...newVehicle(), id: 'van' }],
    vehLogs: [
      { ...log, id: '1', vehId: 'van', litres: 50, note: 'Diesel' },
      { ...log, id: '2', vehId: 'van', litres: 10 },
    ],
    expenses: [
      spent('a', 'Fuel & transport', 160, 'van'),
      spent('b', 'Fuel & transport', 100),
      spent('c', 'Electricity & water', 1000),
      spent('d', 'Salaries & wages', 5000),
    ],
    settings: { currency: 'AED' },
  })
  const found = () => esgRows(company, { from: '2026-03-01', to: '2026-03-31' }).map(({ scope, kg }) => [scope, kg])
  const litres = [
    [1, 134],
    [1, 23.1],
  ]
  // Electricity gives 1000 × 0.45 = 450, diesel 50 × 2.68 = 134, the fuel without a vehicle 100 ×
  // 0.6 = 60, and petrol 10 × 2.31 = 23.1. The 160 for the van is left out, as its litres count,
  // and salaries have no factor.
  expect(found()).toEqual([[2, 450], litres[0], [1, 60], litres[1]])
  // A factor of 0 switches off a usual one, while 5000 × 0.01 adds 50 kg.
  choose(company, { esgF: { 'Electricity & water': 0, 'Salaries & wages': 0.01 } })
  expect(found()).toEqual([litres[0], [1, 60], [3, 50], litres[1]])
  // The usual factors are for dirhams.
  choose(company, { currency: 'INR', esgF: {} })
  expect(found()).toEqual(litres)
})
