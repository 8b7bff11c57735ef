import { newTask } from '../../calendar/tasks'
import { type Access, currentUser, demand, Refusal } from '../../core/access/access'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { collection, inText, knowing, type Name, writing } from '../../core/kinds/collections'
import { calledAs, recordsOf, stored } from '../../core/kinds/references'
import { derived } from '../../core/records/derived'
import { allBy, byId, put, whole } from '../../core/records/records'
import { F } from '../../core/settings/features'
import { addDays, today } from '../../core/values/dates'
import { gid, inOrder } from '../../core/values/values'

/** What a paper can belong to. The company itself is no record. */
export const DL_LINK = {
  c: { label: 'Customer', of: 'customers' },
  s: { label: 'Supplier', of: 'suppliers' },
  e: { label: 'Employee', of: 'employees' },
  v: { label: 'Vehicle', of: 'vehicles' },
  p: { label: 'Project', of: 'projects' },
  a: { label: 'Asset', of: 'assets' },
  co: { label: 'Company', of: undefined },
} as const satisfies Record<string, { label: string; of: Name | undefined }>

export const DL_KINDS = ['Licence / permit', 'Insurance', 'Contract', 'ID / visa', 'Certificate', 'Other'] as const

/** A paper of the firm, such as a licence or an insurance policy, or only the day on which it runs out. */
export interface LibraryDocument {
  id: string
  title: string
  link: keyof typeof DL_LINK
  linkId: string
  kind: (typeof DL_KINDS)[number]
  expiry: string
  /** The file as a data URL. */
  data: string
  /** Of the file. */
  name: string
  /** Where the paper lies, if that isn't here. */
  url: string
  added: string
  by: string
  ver: number
  /** The version that it replaced. */
  prev?: string
  /** When a newer version replaced it. */
  archived?: string
}

declare module '../../core/company' {
  interface Collections {
    docsLib: LibraryDocument
  }
}
declare module '../../calendar/tasks' {
  interface Task {
    /** The paper that it reminds of. */
    doc?: string
  }
}

/** Papers of employees are only for those who look after people. */
const papersOf = ({ link }: Pick<LibraryDocument, 'link'>): Access => (link === 'e' ? { view: 'hr' } : {})

/** Whether there is a newer version. Where that was deleted, the one before counts again. */
const isReplaced = ({ docsLib }: Company, { id }: LibraryDocument) => allBy(docsLib, 'prev', id).length > 0

collection('docsLib', {
  one: 'Document',
  many: 'Library documents',
  modules: 'sales purch hr set exp',
  unbooked: true,
  dates: [],
  fixed: ['link', 'linkId', 'data', 'name', 'url', 'added', 'by', 'ver', 'prev', 'archived'],
  lacking: { linkId: '', expiry: '', data: '', name: '', url: '', by: '', ver: 1 },
  called: (_, { title }) => title,
  // Its name is that of its file.
  found: ({ title }) => [title],
  knows: papersOf,
  past: isReplaced,
})

export const newPaper = (): LibraryDocument => ({
  ...{ id: `dl${gid()}`, title: '', link: 'co', linkId: '', kind: 'Licence / permit', expiry: '' },
  ...{ data: '', name: '', url: '', added: today(), by: currentUser()?.name ?? '', ver: 1 },
})

/** Whose paper it is. */
export function docLinkName(company: Company, { link, linkId }: Pick<LibraryDocument, 'link' | 'linkId'>): string {
  const of = DL_LINK[link]?.of
  if (!of) return link === 'co' ? company.settings.name : '?'
  const record = byId(recordsOf(company, of), linkId)
  return record ? calledAs(company, of, record) : '?'
}

/** "Supplier · Wiring Works" */
export const docFor = (company: Company, paper: LibraryDocument) =>
  `${DL_LINK[paper.link]?.label ?? '?'} · ${docLinkName(company, paper)}`

export const currentPapers = derived(company => company.docsLib.filter(paper => !isReplaced(company, paper)))

/** The papers that run out within some days, or have: the first one in front. */
export function docsDue(company: Company, days = 30): LibraryDocument[] {
  const last = addDays(today(), days)
  return currentPapers(company)
    .filter(({ expiry }) => expiry && expiry <= last)
    .sort((a, b) => inOrder(a.expiry, b.expiry))
}

/** In bytes. The text of a data URL takes a third more. */
const MOST = 1_048_576
const MOST_TEXT = 1_400_000

export function demandSmall(size: number, most = MOST) {
  if (size > most) throw new Refusal('File is larger than 1 MB – store it elsewhere and paste a link')
}

/** Whether an address may be opened. Those that are stored are asked again: they may have come from elsewhere. */
export const isSecure = (url: string) => /^https:\/\//i.test(url) && URL.canParse(url)

const trimmed = (paper: LibraryDocument) => ({ ...paper, title: paper.title.trim(), url: paper.url.trim() })

function demandWhole({ title, url }: LibraryDocument) {
  if (!title) throw new Refusal('Give the document a title', { field: 'title' })
  if (url && !isSecure(url)) throw new Refusal('Links must start with https://', { field: 'url' })
}

/** A month before it runs out, so that there is time to renew it. */
const remindOn = (expiry: string) => addDays(expiry, -30)

/** Everybody reads reminders, so they don't tell whose papers somebody has to renew. */
const reminderFor = (company: Company, paper: LibraryDocument) =>
  paper.link === 'e' ? `Renew: ${paper.kind} of an employee` : `Renew: ${paper.title} (${docLinkName(company, paper)})`

/** Reminds of a paper, in place of what reminded of it before: once it is renewed, nobody has to renew it by the old day. */
function remind(company: Company, paper: LibraryDocument, before: string) {
  const { id, expiry } = paper
  const open = allBy(company.tasks, 'doc', before).filter(({ done }) => !done)
  const change = expiry ? { doc: id, due: remindOn(expiry) } : { done: true, doneAt: today() }
  const reminders = open.map(task => ({ ...task, ...change }))
  if (expiry && !open.length && F(company, 'tasks'))
    reminders.push({ ...newTask(reminderFor(company, paper), remindOn(expiry)), doc: id })
  put(company, 'tasks', reminders)
}

/** Adds a paper. It takes the place of the one that has the same title and belongs to the same record. */
export function dlAdd(company: Company, draft: LibraryDocument): LibraryDocument {
  demand(writing('docsLib'))
  demand(knowing('docsLib', draft))
  const { link, linkId, data } = draft
  const { label, of } = DL_LINK[link]
  const given = { ...trimmed(draft), linkId: of ? linkId : '' }
  demandWhole(given)
  if (of && !byId(recordsOf(company, of), linkId)) throw new Refusal(`Choose the ${inText(label)}`, { field: 'linkId' })
  demandSmall(data.length, MOST_TEXT)
  const older = currentPapers(company).find(
    other => other.title === given.title && other.link === link && other.linkId === given.linkId,
  )
  const paper = older ? { ...given, ver: older.ver + 1, prev: older.id } : given
  whole(company, () => {
    if (older) put(company, 'docsLib', { ...older, archived: today() })
    put(company, 'docsLib', paper)
    remind(company, paper, older?.id ?? paper.id)
    audit(company, 'Document added', `${paper.title} v${paper.ver}`)
  })
  return paper
}

/** Stores what was corrected of a paper. Its reminder goes along. */
export function dlChange(company: Company, id: string, changes: Partial<LibraryDocument>) {
  demand(writing('docsLib'))
  const before = stored(company, 'docsLib', id)
  demand(knowing('docsLib', before))
  const paper = trimmed({ ...before, ...changes })
  demandWhole(paper)
  whole(company, () => {
    put(company, 'docsLib', paper)
    if (paper.expiry !== before.expiry) remind(company, paper, id)
    audit(company, 'Document changed', paper.title)
  })
}
