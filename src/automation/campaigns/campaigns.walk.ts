/*
 * Gives a company one campaign and one unsubscribed address; the audience is taken first, before
 * that address drops out.
 */
import type { Company } from '../../core/company'
import { put } from '../../core/records/records'
import { EVERYBODY, mktAudience, mktUnsub, newCampaign } from './campaigns'

export default function addCampaigns(company: Company) {
  put(company, 'campaigns', newCampaign('New stock', 'Dear {name}', mktAudience(company, EVERYBODY), 'brevo'))
  mktUnsub(company, 'nomore@customer.example')
}
