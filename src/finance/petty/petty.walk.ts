/*
 * Fills a company with one petty cash fund of float 500 and a voucher of 20 drawn on it.
 */
import type { Company } from '../../core/company'
import { newFund, newPettyVoucher, storeFund, storePettyVoucher } from './petty'

export default (company: Company) => {
  const fund = { ...newFund(), name: 'Box of the workshop', float: 500 }
  storeFund(company, fund, company.accounts[0]?.id)
  storePettyVoucher(company, { ...newPettyVoucher(company, fund.id), amount: 20 })
}
