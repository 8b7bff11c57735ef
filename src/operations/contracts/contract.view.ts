import { isOwed } from '../../core/money/money'
import { byId } from '../../core/records/records'
import { type Action, onClick, ROW } from '../../core/ui/actions'
import type { RowAction } from '../../core/ui/list/table'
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

/** The buttons of a contract: to claim more of it, and to release what is held back. */
export const contractActions = <Row extends Contract>(
  claim: Action<(id: string) => unknown>,
  release: Action<(id: string) => unknown>,
  heldOf: (contract: Row) => number,
): RowAction<Row>[] => [
  { key: 'claim', label: 'Claim', icon: 'file-plus', on: onClick(claim, ROW) },
  {
    key: 'release',
    label: 'Release retention',
    icon: 'hand-coins',
    on: onClick(release, ROW),
    when: contract => isOwed(CO(), heldOf(contract)),
  },
]
