/*
 * Gives a company one order from an EDI message, one from an online shop and one logged run with a
 * refusal. A company without customers is left untouched.
 */
import type { Company } from '../core/company'
import { choose, put } from '../core/records/records'
import { today } from '../core/values/dates'
import { ediTake } from './edi/orders'
import { logRun, shopMake } from './taking'

export default (company: Company) => {
  const [customer] = company.customers
  if (!customer) return
  choose(company, { gln: '6291041500008' })
  // Must precede `ediTake`: the message names its buyer by this same number.
  put(company, 'customers', { ...customer, gln: '6297000001017' })
  ediTake(company, "UNH+1'BGM+220+77+9'NAD+BY+6297000001017::9'LIN+1'IMD+F++:::Pens'QTY+21:5'PRI+AAA:10'")
  shopMake(company, {
    ...{ src: 'woo', id: '1', number: '#1', date: today(), off: false, name: 'Online buyer', email: '', phone: '' },
    shipping: 10,
    lines: [{ sku: '', name: 'Cup', qty: 2, price: 21 }],
  })
  logRun(company, { what: 'orders', ok: true, n: 1, seen: 2, refused: ['#2: Not enough Cup in stock'] })
}
