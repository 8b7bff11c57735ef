/*
 * Adds sample privacy data to a company: a customer with a document from 2001, his consent, an
 * overdue erasure request and an old breach.
 */
import type { Company } from '../core/company'
import { put } from '../core/records/records'
import { addDays, today } from '../core/values/dates'
import { consentAdd } from './consent'
import { newIncident, storeIncident } from './incidents'
import { dsrNew, newRequest } from './requests'

export default (company: Company) => {
  // Comes before dsrNew, which looks up 'cu9' to fill in kind and name.
  put(company, 'customers', { id: 'cu9', name: 'Old customer' })
  const [doc] = company.docs
  if (doc) put(company, 'docs', { ...doc, id: 'd9', number: 'QT-OLD', type: 'QT', partyId: 'cu9', date: '2001-01-01' })
  consentAdd(company, 'c', 'cu9', 'Phone calls', 'form')
  dsrNew(company, { ...newRequest(), subjectId: 'cu9', type: 'erase', received: addDays(today(), -60) })
  storeIncident(company, { ...newIncident(), title: 'Laptop stolen', personal: true, found: '2001-01-01' })
}
