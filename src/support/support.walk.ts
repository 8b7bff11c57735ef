/*
 * Fills a company with four sample tickets by way of the ordinary ticket functions, leaving one
 * waiting, one resolved, one closed and rated, and one open and long past its target.
 */
import type { Company } from '../core/company'
import { newTicket, type SupportTicket, tkCsat, tkReply, tkSave, tkStatus } from './tickets'

export default (company: Company) => {
  const add = (subject: string, more: Partial<SupportTicket> = {}) => {
    const custId = company.customers[0]?.id ?? ''
    return tkSave(company, { ...newTicket(), subject, custId, cat: 'Delivery', _desc: 'It has not come', ...more }).id
  }
  const [first, second, third] = ['Late delivery', 'Wrong colour', 'Broken box'].map(subject => add(subject)) as [
    string,
    string,
    string,
  ]
  add('Price of shelves', {
    custId: '',
    contact: 'Sara 050 123 4567',
    created: '2020-01-01T08:00:00.000Z',
    pri: 'urgent',
  })
  tkReply(company, second, 'It comes today', 'out')
  // Both must be solved before the rating below, as `tkCsat` refuses an unsolved ticket.
  for (const id of [first, third]) tkStatus(company, id, 'resolved', 'Sent again')
  tkStatus(company, third, 'closed')
  tkCsat(company, third, 4, 'Quick')
}
