/*
 * Stores twelve leads through storeLead, two for each stage, with a follow-up date in 2020 and a
 * note.
 */
import type { Company } from '../core/company'
import { newLead, STAGES, storeLead } from './leads'

export default (company: Company) => {
  for (const stage of Object.keys(STAGES) as (keyof typeof STAGES)[])
    for (const name of ['Rashid', 'Mariam'])
      storeLead(
        company,
        { ...newLead(), name, stage, next: '2020-01-01', value: 500, need: 'Shelves', _note: 'Called' },
        {},
      )
}
