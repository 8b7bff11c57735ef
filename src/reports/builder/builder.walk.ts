/*
 * Saves a report of sales by month and pins it to the dashboard.
 */
import type { Company } from '../../core/company'
import { put } from '../../core/records/records'
import { FIRST, saveOwn } from './builder'

export default function addReports(company: Company) {
  put(company, 'myReports', { ...saveOwn(company, { ...FIRST, name: 'Sales by month', rows: 'month' }), pin: true })
}
