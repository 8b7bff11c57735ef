import { demand, Refusal } from '../core/access/access'
import { audit } from '../core/audit'
import { isDemoCo, keepCompany, replaceCompany } from '../core/companies'
import { type Company, newCompany } from '../core/company'
import { replaceLists } from '../core/records/records'
import { sampleCo } from '../core/sample/sample'
import { APP_NAME } from '../core/settings/features'
import { ST } from '../core/store'
import { num } from '../core/values/values'
import { allHeads } from '../payroll/pay/components'
import { assets, deposits, leads, projects, reconcile, SPENT_BEFORE } from './business'
import { bookings, otherSales, services, subscriptions, support } from './customers'
import { HEADS, salaries } from './salaries'
import { attendance, employees } from './staff'
import { deals, earlierSalaries, till } from './trade'
import { making, office, people, pettyCash, purchases, vehicles } from './workplace'

export const DEMO_NAME = `${APP_NAME} Demo Trading`

declare module '../core/settings/settings' {
  interface Settings {
    /** ISO time at which the demo was filled, and the version of what it was filled with. */
    demoSeeded?: string
    demoVersion?: number
  }
}

/** The sample company as a larger one, with its own name, people and numbers that nobody has. */
function demoBase(): Company {
  const sample = sampleCo({ deals: deals(), costs: earlierSalaries() })
  const { settings } = sample
  const licence = 'DEMO-000001'
  const street = 'Unit 0, Example Street'
  const taxId = '100000000000003'
  return newCompany({
    ...sample,
    accounts: sample.accounts.map(account =>
      account.type === 'bank'
        ? {
            ...{ ...account, name: 'Example Bank (fictional)', number: '000-0000000-01' },
            opening: num(account.opening) + SPENT_BEFORE,
          }
        : account,
    ),
    ledgers: sample.ledgers.map(ledger =>
      ledger.id === 'L:cap' ? { ...ledger, opening: num(ledger.opening) - SPENT_BEFORE } : ledger,
    ),
    employees: employees(),
    timesheets: [],
    empTx: [],
    settings: {
      ...settings,
      name: DEMO_NAME,
      demo: true,
      demoSeeded: new Date().toISOString(),
      demoVersion: 1,
      address: `${street}\nDubai, United Arab Emirates\n(fictional address)`,
      street,
      phone: '+971 4 000 0000',
      email: 'info@demo.example',
      website: 'www.demo.example',
      taxId,
      endpoint: taxId.slice(0, 10),
      tradeLicence: licence,
      customFields: [{ label: 'Trade Licence', value: `${licence} (test)` }],
      bankDetails: `Example Bank (fictional), ${DEMO_NAME}\nIBAN AE00 0000 0000 0000 0000 000 – TEST ONLY`,
      wpsEmployerId: '0000000000001',
      wpsBankCode: '000000000',
      qr: { ...settings.qr, custom: 'TEST COMPANY – do not pay' },
      payroll: {
        ...{ ...settings.payroll, weekOff: [0], dayStart: '08:00', lateGrace: 10, hoursPerDay: 8 },
        heads: [...allHeads(sample), ...HEADS],
      },
    },
  })
}

/** What was there is done first, and what the bank has moved is ticked last. */
const STEPS = [
  ...[attendance, salaries, leads, assets, projects, till, deposits],
  ...[purchases, making, vehicles, pettyCash, people, office],
  ...[services, support, subscriptions, bookings, otherSales],
  reconcile,
]

/** A company in which everything can be tried, made by the rules that hold for all others. */
export function demoCompany(): Company {
  const company = demoBase()
  for (const fill of STEPS) fill(company)
  // Nobody has done any of it.
  replaceLists(company, { audit: [] })
  return company
}

/** The same, or what went wrong. Until it is whole, no company knows of it. */
function made(failure: string): Company {
  try {
    return demoCompany()
  } catch (error) {
    console.error(error)
    throw new Refusal(`${failure}: ${(error as Error).message}`, { cause: error })
  }
}

const forAdmin = (what: string) => ({ admin: `Only the Company Owner / Admin can ${what} the demo company` })
export const TO_CREATE = forAdmin('add')
export const TO_RESET = forAdmin('reset')

/** Adds the demo company to the others. Answers its id. */
export function createDemo(): string {
  demand(TO_CREATE)
  const company = made('Demo company could not be made')
  const id = keepCompany(company)
  audit(company, 'Demo company created', DEMO_NAME)
  return id
}

/** Only a demo can begin anew. */
export function demandDemo(id: string) {
  if (!ST.cos[id] || !isDemoCo(ST.cos[id]))
    throw new Refusal('Reset works only on the demo company – your real companies are never touched')
  demand(TO_RESET)
}

/** Puts a new demo in the place of one: what was closed there would refuse to change. */
export function resetDemo(id: string) {
  demandDemo(id)
  const fresh = made('Reset failed, nothing changed')
  replaceCompany(id, fresh)
  audit(fresh, 'Demo company reset', DEMO_NAME)
}
