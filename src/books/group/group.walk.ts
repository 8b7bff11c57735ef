/*
 * Puts a company and a newly added second one into a group, with the first as parent.
 */
import { addCompany } from '../../core/companies'
import type { Company } from '../../core/company'
import { idOf, saveGroup } from './group'

export default (company: Company) => {
  const [parent, other] = [idOf(company), addCompany(company, 'Falcon Trading LLC')]
  saveGroup(company, { name: 'Crescent', parent, members: [parent, other], mirror: true })
}
