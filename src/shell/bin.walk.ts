/*
 * Makes a customer and deletes him at once, so the recycle bin holds something.
 */
import type { Company } from '../core/company'
import { binRecord } from '../core/kinds/recordbin'
import { put } from '../core/records/records'

export default (company: Company) => {
  put(company, 'customers', { id: 'nobody', name: 'Nobody' })
  binRecord(company, 'customers', 'nobody')
}
