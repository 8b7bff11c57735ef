/*
 * Fills a company with one asset, one lease, one prepaid deferral and one loan, stored through the
 * same functions that take a full record made from its blank.
 */
import type { Company } from '../../core/company'
import { addMonths, today } from '../../core/values/dates'
import { newAsset, storeAsset } from '../assets/changes'
import { deferSave, newDeferral } from './deferrals'
import { leaseSave, newLease } from './leases'
import { newLoan, storeLoan } from './loans'

export default (company: Company) => {
  // Counted back from today, so on whatever day it runs the records begin three months in the
  // past.
  const start = addMonths(today(), -3)
  storeAsset(company, { ...newAsset(company), name: 'Van', date: start, cost: 12000 }, {})
  leaseSave(company, { ...newLease(company), name: 'Shop', start, payment: 1000 }, {})
  deferSave(company, { ...newDeferral('prepaid'), name: 'Insurance', start, amount: 1200, ledger: 'PURCH' }, {})
  storeLoan(company, { ...newLoan(company), name: 'Van', date: start, amount: 9000 })
}
