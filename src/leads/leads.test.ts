/*
 * Checks the life of a lead: its log, when it is due, and how it becomes a customer with a
 * quotation. The clock is set by hand, because the dates in the log and the due list depend on
 * today.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { type Company, newCompany } from '../core/company'
import { byId, put } from '../core/records/records'
import { openStore, storeWith } from '../core/store'
import { docTotals } from '../core/trade/documents'
import { dueLeads, type Lead, type LeadStage, leadQuote, leadStage, newLead, stageOf, storeLead } from './leads'

let company: Company
/**
 * Only Date is faked, so timers run on as usual. Noon keeps the day clear of midnight.
 */
const now = (day: string) => vi.useFakeTimers({ now: new Date(`${day}T12:00`), toFake: ['Date'] })
beforeEach(() => {
  now('2026-03-01')
  company = newCompany({ customers: [{ id: 'amal', name: 'Amal Trading', disc: 5 }] })
  openStore(storeWith(company))
})

const add = (more: Partial<Lead>) => {
  const lead = { ...newLead(), name: 'Sara', ...more }
  storeLead(company, lead, {})
  return lead.id
}
const lead = (id: string) => byId(company.leads, id) as Lead

test('what happens to a lead is noted, and tells that somebody is still at it', () => {
  const id = add({ _note: 'Called' })
  now('2026-03-05')
  // One call with a note and a new stage gives two entries in the log, the note first.
  storeLead(company, lead(id), { _note: 'Wants samples', stage: 'contacted' })
  leadStage(company, id, 'nego')
  // Moving to the stage it has already adds no entry.
  leadStage(company, id, 'nego')
  expect(lead(id).log?.map(({ t }) => t)).toEqual([
    'Called',
    'Wants samples',
    'Stage → Contacted',
    'Stage → Negotiation',
  ])
  expect(lead(id)).toMatchObject({ updated: '2026-03-05', created: '2026-03-01' })
  expect(lead(id)).not.toHaveProperty('_note')
})

test('who is to be called today is due, unless his order is won or lost', () => {
  // The days lie around today, 1 March. An empty day would sort before any date, so it needs to be
  // left out expressly.
  for (const [name, stage, next] of [
    ['Late', 'quoted', '2026-02-01'],
    ['Today', 'new', '2026-03-01'],
    ['Soon', 'new', '2026-03-02'],
    ['Never', 'new', ''],
    ['Won', 'won', '2026-02-01'],
  ] as const)
    add({ name, stage, next })
  expect(dueLeads(company).map(({ name }) => name)).toEqual(['Late', 'Today'])
  // An empty or unknown stage counts as new; the cast lets such values in.
  expect((['won', '', 'hot'] as LeadStage[]).map(stage => stageOf({ stage }))).toEqual(['won', 'new', 'new'])
})

test('a lead becomes a customer once, with a quotation for what it needs', () => {
  // Differs from the customer's name in case and by a trailing space, and still has to find him.
  const known = add({ company: 'AMAL trading ', need: 'Shelves', value: 1000 })
  const quotation = leadQuote(company, known)
  expect(quotation).toMatchObject({ type: 'QT', partyId: 'amal', lines: [{ desc: 'Shelves', tax: 5 }] })
  // The value of the lead stays whole, although this customer carries a disc of 5.
  expect(docTotals(company, quotation).net).toBe(1000)
  const fresh = add({ phone: '050' })
  const { partyId = '' } = leadQuote(company, fresh)
  put(company, 'customers', { ...byId(company.customers, partyId), id: partyId, name: 'Sara LLC' })
  // After the renaming only the stored custId can lead back to the customer.
  expect(leadQuote(company, fresh)).toMatchObject({ partyId, partyName: 'Sara LLC' })
  expect(byId(company.customers, partyId)).toMatchObject({ contact: 'Sara', phone: '050' })
  // Amal and the one made for Sara: neither the known lead nor the second quotation added another.
  expect(company.customers).toHaveLength(2)
  expect(lead(fresh)).toMatchObject({ stage: 'quoted', custId: partyId })
})
