import type { Company } from '../company'
import { collection } from '../kinds/collections'
import type { Figure } from '../values/values'

/** Work for a client. What has its cost centre counts in its figures. */
export interface Project {
  id: string
  code: string
  name: string
  /** Its cost centre, called as it was when it began. */
  cc: string
  customerId: string
  type: 'tm' | 'fixed' | 'retainer'
  status: 'active' | 'hold' | 'done'
  start: string
  end: string
  created: string
  /** What an hour is billed at, and what single people's are, by their ids. */
  rate: Figure
  rates: Readonly<Record<string, Figure>>
  /** Percent added to expenses that the client pays. */
  markup: Figure
  budget: {
    readonly rev: Figure
    readonly labour: Figure
    readonly mat: Figure
    readonly exp: Figure
    readonly hours: Figure
  }
  tasks: readonly ProjectTask[]
  retainer: ProjectRetainer
}

/** Something to do, or a milestone that is invoiced when it is reached. */
export interface ProjectTask {
  id: string
  name: string
  /** The employee who does it. */
  who: string
  due: string
  /** Hours. */
  est: Figure
  milestone: boolean
  amount: Figure
  done: boolean
  doneAt: string
}

/** What a client pays for every period. */
export interface ProjectRetainer {
  readonly amount: Figure
  readonly every: 'monthly' | 'quarterly' | 'yearly'
  /** Day of the month. */
  readonly day: Figure
  readonly from: string
  readonly to: string
  /** What invoices say. */
  readonly desc: string
  /** Somebody was reminded of its end. */
  readonly remind?: 1
}

export const NO_BUDGET: Project['budget'] = { rev: 0, labour: 0, mat: 0, exp: 0, hours: 0 }
export const NO_RETAINER: ProjectRetainer = { amount: 0, every: 'monthly', day: 1, from: '', to: '', desc: '' }

collection('projects', {
  one: 'Project',
  many: 'Projects',
  modules: 'proj',
  unbooked: true,
  dates: [],
  refs: ['projId', 'projectId'],
  tell: ['code'],
  labels: { cc: 'Cost centre' },
  lacking: {
    ...{ type: 'tm', status: 'active', customerId: '', start: '', end: '', rate: 0, rates: {}, markup: 0 },
    ...{ budget: NO_BUDGET, tasks: [], retainer: NO_RETAINER },
  },
})

/** The cost centres that can be chosen: the company's own, and those of its projects. */
export const offeredCentres = ({ settings, projects }: Company): string[] => [
  ...new Set([...settings.costCentres, ...projects.map(({ cc }) => cc)]),
]
