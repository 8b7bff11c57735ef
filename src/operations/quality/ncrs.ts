import { demand, Refusal } from '../../core/access/access'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { collection, writing } from '../../core/kinds/collections'
import { filledIn } from '../../core/kinds/storing'
import { byId, choose, put, whole } from '../../core/records/records'
import { recordsThat } from '../../core/records/those'
import { today } from '../../core/values/dates'
import { type Figure, gid, num } from '../../core/values/values'

export const NCR_SRC = {
  supplier: 'Goods from a supplier',
  production: 'Production',
  customer: 'Customer complaint',
  service: 'Service job',
  internal: 'Internal audit',
} as const

export const NCR_ST = {
  open: 'Open',
  action: 'Action in progress',
  verify: 'Waiting for check',
  closed: 'Closed',
} as const

export const NCR_SEV = ['minor', 'major', 'critical'] as const

/** Something that wasn't as it should be, and what is done about it. */
export interface NonConformance {
  id: string
  number: string
  date: string
  src: keyof typeof NCR_SRC
  supplierId: string
  desc: string
  sev: (typeof NCR_SEV)[number]
  /** How much of it is affected. */
  qty: Figure
  cause: string
  /** What mends it, and keeps it from coming again. */
  action: string
  /** Who acts, and until when. */
  owner: string
  due: string
  status: keyof typeof NCR_ST
  /** When it was closed. */
  closed: string
  /** The number of the bill with the goods. */
  ref?: string
}

declare module '../../core/company' {
  interface Collections {
    ncrs: NonConformance
  }
}

collection('ncrs', {
  one: 'Non-conformance (NCR)',
  many: 'Non-conformances',
  modules: 'stock purch',
  unbooked: true,
  dates: [],
  refs: ['ncrId'],
  fixed: ['number', 'status', 'closed', 'ref'],
  lacking: {
    ...{ supplierId: '', qty: 0, cause: '', action: '', owner: '', due: '', closed: '' },
    ...{ sev: 'minor', status: 'open' },
  },
})

export const newNcr = (): NonConformance => ({
  ...{ id: `nc${gid()}`, number: '', date: today(), src: 'supplier', supplierId: '', desc: '', sev: 'minor', qty: '' },
  ...{ cause: '', action: '', owner: '', due: '', status: 'open', closed: '' },
})

const countIn = (number = '') => num(number.split('-')[2])

/** They are counted through all years: NCR-2025-040, NCR-2026-041. None comes twice, whatever was deleted. */
function nextNumber(company: Company): string {
  const { lastNumbers } = company.settings
  const last = company.ncrs.reduce((last, { number }) => Math.max(last, countIn(number)), countIn(lastNumbers.NCR))
  const number = `NCR-${today().slice(0, 4)}-${String(last + 1).padStart(3, '0')}`
  choose(company, { lastNumbers: { ...lastNumbers, NCR: number } })
  return number
}

/** Stores a new one, or what was changed of one. Answers it. */
export function ncrSave(
  company: Company,
  draft: NonConformance,
  changes: Partial<NonConformance> = draft,
): NonConformance {
  demand(writing('ncrs'))
  const before = byId(company.ncrs, draft.id)
  const ncr = filledIn(company, 'ncrs', draft, changes)
  const { desc, status, cause, action } = ncr
  if (!desc) throw new Refusal('Describe the problem', { field: 'desc' })
  if (status === 'closed' && !(cause && action))
    throw new Refusal('Write the root cause and the corrective action before closing', {
      field: cause ? 'action' : 'cause',
    })
  return whole(company, () => {
    const stored: NonConformance = {
      ...ncr,
      number: before?.number ?? nextNumber(company),
      closed: status === 'closed' ? before?.closed || today() : '',
    }
    put(company, 'ncrs', stored)
    audit(company, `NCR ${before ? 'updated' : 'raised'}`, `${stored.number} · ${status}`)
    return stored
  })
}

export const isLate = ({ status, due }: NonConformance) => status !== 'closed' && due !== '' && due < today()

export const openNcrs = recordsThat('ncrs', ({ status }) => status !== 'closed')
