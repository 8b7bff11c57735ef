import { currentUser } from '../core/access/access'
import type { Company } from '../core/company'
import { collection } from '../core/kinds/collections'
import { stored } from '../core/kinds/references'
import { storeRecord } from '../core/kinds/storing'
import { byId, put, whole } from '../core/records/records'
import { feature } from '../core/settings/features'
import type { Doc } from '../core/trade/documents'
import type { Party } from '../core/trade/parties'
import { addDays, today } from '../core/values/dates'
import { type Figure, gid, inOrder, num, plainName } from '../core/values/values'
import { lineTax } from '../documents/lines'
import { makeDocument } from '../documents/making'
import { partySnap } from '../documents/parties'
import { newParty } from '../parties/parties'

feature('crm', { group: 'ERP', label: 'Leads & follow-ups (CRM)' })

/** The way from an enquiry to an order, in its order. */
export const STAGES = {
  new: { name: 'New enquiry', color: '#64748b' },
  contacted: { name: 'Contacted', color: '#0369a1' },
  quoted: { name: 'Quotation sent', color: '#7c3aed' },
  nego: { name: 'Negotiation', color: '#b45309' },
  won: { name: 'Won', color: '#15803d' },
  lost: { name: 'Lost', color: '#e11d48' },
} as const

export type LeadStage = keyof typeof STAGES

/** Somebody who may buy something. */
export interface Lead {
  id: string
  /** Of the person to speak to. */
  name: string
  company: string
  phone: string
  email: string
  need: string
  /** What it may bring. */
  value: Figure
  stage: LeadStage
  /** The day of the next follow-up. */
  next: string
  source: string
  created: string
  /** The last day on which anything changed. */
  updated: string
  /** The customer that came of it. */
  custId?: string
  /** What happened, the oldest first. Nobody knows that of somebody whose data was erased. */
  log?: readonly { d: string; t: string; by?: string }[]
  /** While it is being edited: what is to be noted. */
  _note?: string
}

declare module '../core/company' {
  interface Collections {
    leads: Lead
  }
}

collection('leads', {
  one: 'Lead',
  many: 'Leads',
  modules: 'crm',
  unbooked: true,
  dates: [],
  tell: ['company', 'phone'],
  fixed: ['stage', 'updated', 'custId'],
  lacking: { company: '', phone: '', email: '', need: '', value: 0, stage: 'new', next: '', created: '', log: [] },
})

export const newLead = (): Lead => ({
  id: `ld${gid()}`,
  name: '',
  company: '',
  phone: '',
  email: '',
  need: '',
  value: '',
  stage: 'new',
  next: addDays(today(), 1),
  source: 'Phone',
  created: today(),
  updated: today(),
  log: [],
})

/** Where a lead stands on the board. Whatever another program called it, it is one. */
export const stageOf = ({ stage }: Pick<Lead, 'stage'>): LeadStage => (stage in STAGES ? stage : 'new')

export const isOpen = ({ stage }: Lead) => stage !== 'won' && stage !== 'lost'
export const isDue = (lead: Lead) => isOpen(lead) && lead.next !== '' && lead.next <= today()

/** Who should be called by now, whoever waits longest first. */
export const dueLeads = ({ leads }: Company) => leads.filter(isDue).sort((a, b) => inOrder(a.next, b.next))

const MOVED = 'Stage → '
const QUOTED = 'Quotation started'
const moved = (stage: LeadStage) => `${MOVED}${STAGES[stage].name}`

/** Whether a line of the history is ours, and not a note that somebody wrote. */
export const isStep = (line: string) => line === QUOTED || line.startsWith(MOVED)

/** Stores a lead as somebody filled it in, and notes what he wrote and where it stands now. */
export function storeLead(company: Company, draft: Lead, changes: Partial<Lead>) {
  const before = byId(company.leads, draft.id)
  storeRecord(company, 'leads', draft, changes, lead => {
    const note = lead._note?.trim()
    delete lead._note
    const notes = [note, before && before.stage !== lead.stage && moved(lead.stage)]
    const by = currentUser()?.name
    lead.log = [...(lead.log ?? []), ...notes.flatMap(t => (t ? { d: today(), t, by } : []))]
    lead.updated = today()
  })
}

function changeLead(company: Company, { log = [], ...lead }: Lead, t: string, changes: Partial<Lead>) {
  put(company, 'leads', { ...lead, ...changes, log: [...log, { d: today(), t }], updated: today() })
}

export function leadStage(company: Company, id: string, stage: LeadStage) {
  const lead = stored(company, 'leads', id)
  if (lead.stage !== stage) changeLead(company, lead, moved(stage), { stage })
}

/** The customer that a lead is, or becomes. */
function customerOf(company: Company, lead: Lead): Party {
  const { custId, name: contact, phone, email } = lead
  const name = lead.company.trim() || contact
  const known =
    byId(company.customers, custId) ?? company.customers.find(other => plainName(other.name) === plainName(name))
  if (known) return known
  const customer = { ...newParty(company, 'c'), name, contact, phone, email }
  storeRecord(company, 'customers', customer, {})
  return customer
}

/** Makes a customer of a lead, if it isn't one yet, and answers a quotation for what it needs. */
export function leadQuote(company: Company, id: string): Doc {
  return whole(company, () => {
    const lead = stored(company, 'leads', id)
    const customer = customerOf(company, lead)
    changeLead(company, lead, QUOTED, { stage: 'quoted', custId: customer.id })
    const doc = makeDocument(company, 'QT', partySnap(today(), customer))
    const { need: desc, value } = lead
    if (desc)
      doc.lines = [{ desc, qty: 1, price: num(value), unit: '', mode: 'qty', disc: 0, ...lineTax(company, doc) }]
    return doc
  })
}
