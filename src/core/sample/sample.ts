/*
 * Assembles the sample company and the store that opens with it. `sampleCo` goes in steps:
 * settings first, as the number series live there; then a company with parties, items and
 * warehouses; then the documents and expenses, which are worked out in that company; and last a
 * second company that holds everything. The same `number` function serves documents, expenses and
 * vouchers, and moves the counters in the settings as it goes.
 */
import { type Company, newCompany } from '../company'
import { defaultSettings, type Settings } from '../settings/settings'
import { type Store, storeWith } from '../store'
import type { RecurringRule } from '../trade/documents'
import { fmtNum, newSeries } from '../trade/numbering'
import { addDays, today } from '../values/dates'
import { given } from '../values/given'
import { BANK, books, IBAN, type Numbers, OFFICE, PROJECT } from './books'
import { type Cost, LANDLORD, runningCosts } from './expenses'
import { items, stockAdj } from './items'
import { customers, salespersons, suppliers } from './parties'
import { staff } from './staff'
import { content, type Deal, trade } from './trade'

/** What the program starts with: the sample company. */
export function freshState(): Store {
  const { meta, ...store } = storeWith(sampleCo())
  // Only `changedAt` is set anew; `current` and the rest stay as `storeWith` made them.
  return { ...store, meta: { ...meta, changedAt: Date.now() } }
}

/**
 * A trading company with a year of business, so that every screen has something to show. All of it is invented. A larger
 * one does more of it.
 */
export function sampleCo(more: { deals?: readonly Deal[]; costs?: readonly Cost[] } = {}): Company {
  const settings = sampleSettings()
  const number: Numbers = (type, date) => {
    const series = settings.numbering[type] ?? newSeries(type)
    // Stores a copy with the counter moved on, while `series` keeps the old one for the line
    // below: with `next` at 1, the number uses 1 and 2 is stored. A type without a series gets its
    // own at first use.
    settings.numbering[type] = { ...series, next: series.next + 1 }
    return fmtNum(series, series.next, date)
  }
  // Totals are worked out in a company, so its documents need one before they are in it.
  const company = newCompany({
    settings,
    customers: customers(),
    suppliers: suppliers(),
    salespersons: salespersons(),
    items: items(),
    warehouses: [
      { id: 'wh1', name: 'Main warehouse', address: settings.address.replace('\n', ', ') },
      { id: 'wh2', name: 'Showroom', address: 'Shop 4, Tamra Street, Sharjah, United Arab Emirates' },
    ],
  })
  const { docs, payments } = trade(company, number, more.deals ?? [])
  const costs = runningCosts(company, number, more.costs ?? [])
  // What follows `...company` replaces its lists. The vouchers draw their numbers while this
  // object is being built, before `newCompany` receives it, so the settings passed here already
  // count them.
  return newCompany({
    ...company,
    ...books(number),
    ...staff(),
    ...plans(company),
    docs,
    stockAdj: stockAdj(),
    expenses: costs.expenses,
    payments: [...payments, ...costs.payments],
    settings,
  })
}

/** What is prepared for later: a template, and what repeats by itself. */
function plans(company: Company): Pick<Company, 'templates' | 'recurring'> {
  const desc = 'Quarterly rent'
  // Matches the quarterly rent among the expenses in payee, price, account and the lack of tax.
  const rent = {
    category: 'Rent',
    payee: LANDLORD,
    supplierId: '',
    desc,
    accountId: 'acBank',
    paid: true,
    lines: [{ desc, qty: 1, price: 15000, tax: 0 }],
  }
  // The content is worked out once, here, and kept in the rule as its `snap`. The template below
  // does the same with 20 helmets and no customer.
  const helmets = content(company, 'TI', today(), 'cu2', { it4: 30 }, 'sp1')
  // `every` counts in these months: 1 for the helmets, 3 for the rent, which thus comes each
  // quarter.
  const monthly: Pick<RecurringRule, 'freq' | 'end' | 'active' | 'log'> = {
    freq: 'monthly',
    end: '',
    active: true,
    log: [],
  }
  const [soon, later] = [addDays(today(), 9), addDays(today(), 40)]
  return {
    templates: [
      { id: 'tp0', name: 'Safety helmets', type: 'TI', snap: content(company, 'TI', today(), '', { it4: 20 }) },
    ],
    recurring: [
      { id: 'rc0', kind: 'doc', name: 'Monthly helmets', every: 1, next: soon, count: 3, snap: helmets, ...monthly },
      { id: 'rc1', kind: 'exp', name: desc, every: 3, next: later, count: 1, snap: rent, ...monthly },
    ],
  }
}

function sampleSettings(): Settings {
  const defaults = defaultSettings('Crescent Hardware Trading LLC (Sample)')
  const { payroll, pos, qr, expCats } = defaults
  const street = 'Warehouse 12, Mizan Street'
  const taxId = '100999000100003'
  const tradeLicence = '9900123'
  // `payroll`, `pos` and `qr` are spread one by one, as replacing them whole would lose their
  // other defaults. Several values must match other sample data: `acCard` is an account, `it0` the
  // drill, `pl1` and `pl2` are lists that customers name, and a voucher posts to `Depreciation` as
  // `X:Depreciation`.
  return {
    ...defaults,
    address: `${street}\nDubai, United Arab Emirates`,
    street,
    city: 'Dubai',
    emirate: 'Dubai',
    phone: '+971 4 000 0100',
    email: 'sales@crescent.example',
    website: 'www.crescent.example',
    taxId,
    endpoint: taxId.slice(0, 10),
    tradeLicence,
    licenceAuthority: 'Dubai Trade Licensing',
    docFields: ['LPO No.'],
    customFields: [{ label: 'Trade Licence', value: tradeLicence }],
    bankDetails: `${BANK}, Crescent Hardware Trading LLC\nIBAN ${IBAN}, BIC DRHMAEA0`,
    qr: { ...qr, type: 'custom', custom: `Pay {amount} for {number} to ${BANK}, ${IBAN}` },
    wpsEmployerId: '9900000000123',
    wpsBankCode: '909910101',
    payroll: { ...payroll, fine: 50 },
    pos: { ...pos, cardAcc: 'acCard' },
    costCentres: [OFFICE, 'Showroom', PROJECT],
    expCats: [...expCats, given('Depreciation')],
    priceLists: [
      { id: 'pl1', name: 'Wholesale', pct: -7, items: {} },
      { id: 'pl2', name: 'Contractors', pct: 0, items: { it0: 520 } },
    ],
  }
}
