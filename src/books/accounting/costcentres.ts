import { demand } from '../../core/access/access'
import type { Company } from '../../core/company'
import { choose } from '../../core/records'

/** The accountant's own list, also where he may not change the settings. */
export function setCostCentres(company: Company, costCentres: string[]) {
  demand({ edit: 'books' })
  choose(company, { costCentres })
}
