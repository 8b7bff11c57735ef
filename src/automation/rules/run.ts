import { newTask, type Task } from '../../calendar/tasks'
import { byItself, Refusal, refusal, signedOut } from '../../core/access/access'
import type { Company } from '../../core/company'
import { collection } from '../../core/kinds/collections'
import { derived } from '../../core/records/derived'
import { allBy, byId, put, remove, whole } from '../../core/records/records'
import { isDateOdd } from '../../core/saving/clock'
import { ST } from '../../core/store'
import { daysBetween, today } from '../../core/values/dates'
import { gid, num } from '../../core/values/values'
import { OWN_FIELDS } from '../../documents/changes/copying'
import { storeMade } from '../../documents/storing'
import { onOrder, orderFrom, wantedOf } from '../../inventory/ordering/reorder'
import { type MailConnection, mailSend, mktFill, mktHTML, NotTaken } from '../campaigns/mail'
import { type AutomationCase, auEvents, triggerOf } from './cases'
import type { AutomationRule } from './rules'

/** What both lists say of a case: what it was, and whose data it is. */
interface OfCase {
  id: string
  /** ISO time. */
  at: string
  when: AutomationRule['when']
  partyId?: string
  empId?: string
}

/** What a rule did. */
export interface AutomationLogEntry extends OfCase {
  /** The name of the rule. */
  rule: string
  what: string
  res: string
}

/** A message that somebody sends with a click, or that the program is about to send. */
export interface OutboxItem extends OfCase {
  kind: 'wa' | 'email'
  /** Number or address; empty when there is none. */
  to: string
  name: string
  subj?: string
  text: string
  /** Id of the rule. */
  rule: string
  docId?: string
  /** Id of the line in the log that tells what becomes of it. */
  log: string
  /** The e-mail service gets it. */
  auto?: boolean
  /** The run that gave it to the e-mail service, which may have got it: nobody heard that it did. */
  tried?: string
}

/** When a case was last handled, so that it isn't handled again too soon. */
interface Handled {
  /** The ids of its rule and of the case. */
  id: string
  rule: string
  on: string
}

declare module '../../core/company' {
  interface Collections {
    autoLog: AutomationLogEntry
    outbox: OutboxItem
    autoFired: Handled
  }
}
declare module '../../core/trade/documents' {
  interface Doc {
    /** Id of the automation rule that made it. */
    autoRule?: string
  }
}
declare module '../../calendar/tasks' {
  interface Task {
    /** Id of the automation rule that made it, and of the party that it tells of. */
    auto?: string
    partyId?: string
  }
}

/** Rules work for whoever has the program open, as long as he may write what they make. */
const WRITERS = ['auto', 'sales', 'purch']
const OWN = { modules: WRITERS.join(' '), unbooked: true, apart: true, dates: [] } as const
const knows = (record: OfCase) => ({ view: triggerOf(record)?.view })

collection('autoLog', {
  ...OWN,
  one: 'Automation log entry',
  many: 'Automation log',
  knows,
  lacking: { at: '', rule: '', what: '', res: '' },
})
collection('outbox', {
  ...OWN,
  one: 'Message to send',
  many: 'Messages to send',
  knows,
  lacking: { at: '', to: '', name: '', text: '' },
})
collection('autoFired', { ...OWN, one: 'Handled case', many: 'Handled cases' })

const mayWork = (rule: AutomationRule) =>
  !refusal({ edit: WRITERS }) && (rule.do !== 'po' || !refusal({ edit: 'purch' }))

/** What a run adds to the company's lists, each with one `put`: the first one may have thousands of cases. */
interface Made {
  tasks: Task[]
  outbox: OutboxItem[]
  autoLog: AutomationLogEntry[]
  autoFired: Handled[]
}

/** Does what a rule is there for, and answers how that went. */
function auDo(company: Company, rule: AutomationRule, found: AutomationCase, of: OfCase, made: Made, mails: boolean) {
  const { party = {}, doc, partyId, empId } = found
  const what = found.txt()
  const text = mktFill(company, rule.msg || '{what}', party, what)
  const prepare = (item: Pick<OutboxItem, 'kind' | 'to' | 'subj' | 'auto'>) =>
    made.outbox.push({
      // It takes the place of an earlier one that nobody has sent yet.
      ...{ ...of, id: `ob${idOf(rule, found.key)}`, log: of.id, rule: rule.id },
      ...{ name: party.name ?? '', text, docId: doc?.id },
      ...item,
    })
  if (rule.do === 'task') {
    made.tasks.push({ ...newTask(`⚡ ${what}`), auto: rule.id, ...(partyId && { partyId }), ...(empId && { empId }) })
    return 'to-do added'
  }
  if (rule.do === 'wa') {
    const to = party.phone2 || party.phone || ''
    prepare({ kind: 'wa', to })
    return to ? 'WhatsApp ready in the outbox' : 'WhatsApp ready (no phone number)'
  }
  if (rule.do === 'email') {
    const to = party.email?.trim() ?? ''
    const isSent = mails && to !== ''
    const subj = rule.subj || (isSent ? `Reminder from ${company.settings.name}` : 'Reminder')
    prepare({ kind: 'email', to, subj, ...(isSent && { auto: true }) })
    return 'email ready in the outbox'
  }
  return rule.do === 'po' ? order(company, rule, found) : 'noted'
}

function order(company: Company, rule: AutomationRule, { item }: AutomationCase): string {
  if (!item) return 'noted'
  if (onOrder(company).has(item.id)) return 'purchase order already open'
  const supplier = byId(company.suppliers, item.supplierId) ?? company.suppliers[0]
  if (!supplier) throw new Refusal('there is no supplier to order from')
  const draft = orderFrom(company, supplier.id, new Map([[item.id, wantedOf(company, item)]]))
  const notes = `Made by automation rule “${rule.name}”`
  return `purchase order ${storeMade(company, { ...draft, notes, autoRule: rule.id }).number}`
}

/** The cases of a rule that it is time to handle. */
function casesOf(company: Company, rule: AutomationRule): AutomationCase[] {
  if (rule.when === 'lowstock') {
    // What was there again and runs out once more is another case.
    const low = new Set(auEvents(company, rule).map(({ key }) => idOf(rule, key)))
    const over = allBy(company.autoFired, 'rule', rule.id).filter(({ id }) => !low.has(id))
    remove(
      company,
      'autoFired',
      over.map(({ id }) => id),
    )
  }
  const every = num(rule.every)
  return auEvents(company, rule, key => {
    const last = byId(company.autoFired, idOf(rule, key))
    return !last || (every > 0 && daysBetween(last.on, today()) >= every)
  })
}

const idOf = ({ id }: AutomationRule, key: string) => `${id}|${key}`

/** So many lines of the log are kept. */
const LOG = 300

/** Handles all cases of some rules that are due, and notes them in the same step. Answers how many there were. */
function handleAll(company: Company, rules: readonly AutomationRule[], mails: boolean): number {
  const made: Made = { tasks: [], outbox: [], autoLog: [], autoFired: [] }
  for (const rule of rules)
    for (const found of casesOf(company, rule)) {
      const { partyId, empId, key } = found
      const of = { id: `al${gid()}`, at: new Date().toISOString(), when: rule.when, partyId, empId }
      let res: string
      try {
        res = auDo(company, rule, found, of, made, mails)
      } catch (error) {
        if (!(error instanceof Refusal)) console.error(error)
        res = `failed: ${(error as Error).message}`
      }
      made.autoFired.push({ id: idOf(rule, key), rule: rule.id, on: today() })
      made.autoLog.push({ ...of, rule: rule.name, what: found.txt(), res })
    }
  put(company, 'tasks', made.tasks)
  put(company, 'outbox', made.outbox)
  put(company, 'autoFired', made.autoFired)
  put(company, 'autoLog', made.autoLog)
  remove(
    company,
    'autoLog',
    company.autoLog.slice(0, -LOG).map(({ id }) => id),
  )
  return made.autoLog.length
}

/** Whether nobody needs a message any more: its invoice is paid, its quotation answered, or whoever gets it was erased. */
function isSettled(company: Company, item: OutboxItem): boolean {
  const { partyId, empId, docId } = item
  const { customers, suppliers, employees, docs } = company
  const person = byId(employees, empId) ?? byId(customers, partyId) ?? byId(suppliers, partyId)
  if (person?.erased || person?.erasedPartly) return true
  const doc = byId(docs, docId)
  return docId !== undefined && (!doc || triggerOf(item)?.stands?.(company, doc) === false)
}

/** The messages that somebody still needs. A payment may have come since the last run. */
export const toSend = derived((company: Company) => company.outbox.filter(item => !isSettled(company, item)))

const tidy = (company: Company) =>
  remove(
    company,
    'outbox',
    company.outbox.filter(item => isSettled(company, item)).map(({ id }) => id),
  )

/** What rules need to send e-mails. `saved` settles when everything is stored, wherever others would send the same. */
export interface Ways {
  mail: Partial<MailConnection>
  saved: () => Promise<unknown>
}

let isRunning = false

/** Runs all rules of a company once. Answers how many cases were handled. */
export async function autoRun(company: Company, { mail, saved }: Ways): Promise<number> {
  if (isRunning || signedOut() || isDateOdd()) return 0
  isRunning = true
  try {
    const rules = company.autoRules.filter(rule => rule.on && mayWork(rule))
    const count = byItself(() =>
      whole(company, () => {
        tidy(company)
        return handleAll(company, rules, Boolean(mail.kind))
      }),
    )
    if (mail.kind && !refusal({ edit: WRITERS })) await sendMails(company, { mail, saved })
    return count
  } finally {
    isRunning = false
  }
}

/** Before so many e-mails the company is saved: that writes all of it. */
const BATCH = 25

/** The e-mails that the service is being given. */
const leaving = new Set<string>()
export const isLeaving = ({ id }: Pick<OutboxItem, 'id'>) => leaving.has(id)

/** Sends the e-mails that wait for the service. Whenever the program ends, none goes twice, and the rest goes the next time. */
async function sendMails(company: Company, { mail, saved }: Ways) {
  const tried = gid()
  // Another computer may have been first.
  const isOurs = ({ id }: OutboxItem) => byId(company.outbox, id)?.tried === tried
  // A backup may have taken the company's place.
  while (Object.values(ST.cos).includes(company)) {
    tidy(company)
    // Whoever switches a rule off, or deletes it, wants no more of its e-mails.
    const batch = company.outbox.filter(({ auto, rule }) => auto && byId(company.autoRules, rule)?.on).slice(0, BATCH)
    if (!batch.length) return
    mark(company, batch, { tried })
    for (const { id } of batch) leaving.add(id)
    try {
      await saved()
      for (const item of batch) {
        if (isOurs(item)) await sendMail(company, item.id, mail)
        leaving.delete(item.id)
      }
    } catch (error) {
      // Nothing was saved, or the service takes no more: these are still to be sent.
      const left = batch.filter(item => isLeaving(item) && isOurs(item))
      mark(company, left, { auto: true })
      throw error
    } finally {
      leaving.clear()
    }
  }
}

/** Notes how far messages have come that are still there: whatever else changed in them stays. */
function mark(company: Company, items: readonly OutboxItem[], state: Pick<OutboxItem, 'auto' | 'tried'>) {
  const marked = items.flatMap(({ id }) => {
    const known = byId(company.outbox, id)
    if (!known) return []
    const { auto, tried, ...item } = known
    return { ...item, ...state }
  })
  byItself(() => put(company, 'outbox', marked))
}

/** Gives the service one e-mail. What fails stays in the outbox; where the service takes no more at all, that is thrown. */
async function sendMail(company: Company, id: string, mail: Partial<MailConnection>) {
  const item = byId(company.outbox, id)
  if (!item) return
  const { to, name, subj = '', text, partyId } = item
  const body = mktHTML(company, text, byId(company.customers, partyId) !== undefined)
  try {
    await mailSend(company, mail, { email: to, name }, subj, body)
    remove(company, 'outbox', id)
    noteResult(company, item, `email sent to ${to}`)
  } catch (error) {
    if (error instanceof NotTaken) {
      if (error.isLimit) throw error
      mark(company, [item], {})
    }
    noteResult(company, item, `failed: ${(error as Error).message}`)
  }
}

function noteResult(company: Company, { log }: OutboxItem, res: string) {
  const entry = byId(company.autoLog, log)
  if (entry) put(company, 'autoLog', { ...entry, res })
}

export function install() {
  OWN_FIELDS.push('autoRule')
}
