import { byId } from '../../core/records/records'
import { CO, F } from '../../core/ui/state'
import type { Contract } from './retention'

/** The field for the project of a contract, where the company has any. */
export const PROJECT = {
  key: 'projectId',
  label: 'Project (optional)',
  of: ['projects'],
  width: 'wide',
  when: () => F('proj') && CO().projects.length > 0,
} as const

/** Its name stands behind that of the contract. */
export const projectColumn = {
  key: 'project',
  label: 'Project',
  value: ({ projectId }: Contract) => byId(CO().projects, projectId)?.name,
  behind: 'title',
} as const
