/*
 * Keeps the list of suppliers' documents that wait to become bills, and draws it as a tab of
 * purchasing. Files come from the scanned folder or the file input, pass through take and land in
 * S.inbox as entries. From there inboxMake books an e-invoice or opens a draft, inboxAgain repeats
 * a failed reading, and inboxSkip drops the entry. What leaves the list goes through settle, which
 * also looks up the remaining entries again. Because most steps wait for something, they go by ids
 * and by a company kept from the start.
 */
import { connection, hasKey } from '../cloud/connections.view'
import { Refusal, refusal } from '../core/access/access'
import type { Company } from '../core/company'
import { JOBS } from '../core/jobs'
import { addAfter } from '../core/records/lists'
import { changeSettings } from '../core/settings/changesettings'
import { action, FILES, onClick, onFiles, ROW } from '../core/ui/actions'
import { toast } from '../core/ui/dialogs'
import { list } from '../core/ui/list/list'
import { perform } from '../core/ui/page'
import { CO, F, money, S, SET } from '../core/ui/state'
import { html, typed } from '../core/values/html'
import { docFollowed } from '../documents/storing'
import { PROC_TABS } from '../purchasing/procurement.view'
import { einvImportXML } from '../tax/einvoices/receiving'
import { openBill, paperOf } from './drafts.view'
import { b64File, type InboxEntry, inboxRead, readEntry } from './inbox'
import { type DocumentReading, lookUp } from './reading'

declare module '../core/ui/state' {
  interface ScreenState {
    /** Suppliers' documents that were read for this company and aren't bills yet. */
    inbox?: readonly InboxEntry[]
  }
}

const BUYING = { edit: 'purch' }
/**
 * Falls back to a fresh array while nothing was read, so a change has to assign S.inbox: something
 * pushed here would be lost.
 */
const entries = () => S.inbox ?? []
const entryOf = (id: string) => entries().find(entry => entry.id === id)

/** An e-mail may have the same invoice as a PDF and as an e-invoice, and its supplier may be known by now. */
const renewed = ({ reading, ...entry }: InboxEntry): InboxEntry => ({
  ...entry,
  reading: reading && { ...reading, ...lookUp(CO(), reading, reading.hash) },
})

/** Takes an entry off the list. Its file is put aside once nothing else of it waits. */
async function settle({ id, dir, from }: InboxEntry) {
  // The list shrinks before the wait below, so the check there no longer counts this entry. The
  // renewed entries are new objects, and an older copy can only be matched by its id.
  S.inbox = entries().flatMap(entry => (entry.id === id ? [] : renewed(entry)))
  // The source is compared as an object, so entries of one e-mail have to share the same File. Of
  // two invoices in one mail, the first to be settled leaves it in place and the second reports it
  // done. Dropped files have no dir and end here.
  if (dir && !entries().some(entry => entry.from === from))
    await globalThis.desktop?.inboxDone(dir, from.name, from.size)
}

const inboxPick = action('inboxPick', { edit: 'set' }, async () => {
  const { desktop } = globalThis
  if (!desktop) throw new Refusal('Use the desktop app for an email folder – or drop the files below')
  // Kept before the dialog opens, so the folder goes to the company it was chosen for.
  const company = CO()
  const dir = await desktop.chooseInbox()
  if (dir) changeSettings(company, { inboxDir: dir })
})

/** Reads files for a company, unless another one was opened meanwhile: they still lie where they were. */
async function take(company: Company, files: readonly File[], isAsked: boolean, dir?: string) {
  // What goes to a service outside, somebody has to send there.
  const service = isAsked || !hasKey('ai') ? await connection('ai') : undefined
  const read = await inboxRead(company, files, service, dir)
  // Takes the list as it is after the reading, so entries settled meanwhile don't come back.
  if (company === CO()) S.inbox = [...entries(), ...read]
}

/**
 * Covers the time until new entries are in the list: a second scan before that wouldn't have them
 * among its known names and could read the same files twice.
 */
let isScanning = false

const inboxScan = action('inboxScan', BUYING, async (isAsked = true) => {
  const company = CO()
  const { inboxDir } = company.settings
  const { desktop } = globalThis
  if (!desktop || !inboxDir || isScanning) return
  isScanning = true
  try {
    const known = entries().flatMap(({ dir, from }) => (dir === inboxDir ? from.name : []))
    const { dir, files, large } = await desktop.scanInbox(inboxDir, known)
    if (!dir && isAsked) throw new Refusal('Choose the email folder on this computer first')
    if (!dir) return
    if (isAsked && large.length) toast(`Larger than 15 MB, so not read: ${large.join(', ')}`, 'bad')
    if (!files.length) return toast('Nothing new in the folder', 'ok')
    await take(
      company,
      files.map(({ name, b64 }) => b64File(name, b64)),
      isAsked,
      dir,
    )
    toast(`${files.length} file(s) read`, 'ok')
  } finally {
    // Runs after a refusal or a failed reading, too; otherwise no later scan would start.
    isScanning = false
  }
})

const inboxDrop = action('inboxDrop', BUYING, (files: File[]) => take(CO(), files, true))

const inboxAgain = action('inboxAgain', BUYING, async (id: string) => {
  const entry = entryOf(id)
  if (!entry) return
  const read = await readEntry(CO(), entry, await connection('ai'))
  // Stored before the refusal, so the row shows the new fault. An entry skipped while it was being
  // read stays away.
  S.inbox = entries().map(other => (other.id === id ? read : other))
  if (read.fault) throw new Refusal(read.fault)
})

/**
 * An e-invoice is imported at once; anything else opens as a draft and waits in the list until a
 * document with its hash is stored. The first press on a likely duplicate only sets isWarned and
 * refuses, the second finds it set and goes on.
 */
const inboxMake = action('inboxMake', BUYING, async (id: string) => {
  const company = CO()
  const found = entryOf(id)
  const entry = found && renewed(found)
  const reading = entry?.reading
  if (!reading) return
  const [doubt] = reading.dups
  if (doubt && !entry.isWarned) {
    S.inbox = entries().map(other => (other.id === id ? { ...other, isWarned: true } : other))
    throw new Refusal(`Looks like a duplicate: ${doubt} – press again to make it anyway`)
  }
  if (reading.src !== 'xml') {
    // It leaves the list when it is saved.
    if (await openBill(reading)) toast('Draft bill ready – check it and press Save', 'ok')
    return
  }
  // Both waits come before the import, so a failure here leaves no bill behind and the entry in
  // the list.
  const [text, paper] = [await entry.file.text(), await paperOf(reading)]
  const more = { srcHash: reading.hash, intl: paper && { files: [paper] } }
  const bill = einvImportXML(company, text, 'file', more)
  // The entry may be gone by now: settled by the follower in install, or skipped by the user
  // during the waits above.
  if (entryOf(id)) await settle(entry)
  toast(bill ? `Bill ${bill.number} made` : 'Already in your books', 'ok')
})

const inboxSkip = action('inboxSkip', BUYING, async (id: string) => {
  const entry = entryOf(id)
  if (entry) await settle(entry)
})

const drawAbout = () => {
  const { inboxDir } = SET()
  return inboxDir
    ? html`<p class="in muted">From <b>${typed(inboxDir)}</b></p>`
    : html`<p class="in muted">Your e-mail program can save supplier invoices (PDF, e-invoice XML or the whole e-mail as .eml) into one folder, for example by a mail rule. Quarlo reads supplier, tax number, number, dates and amounts from them. Nothing is booked until you press “Make bill”.</p>`
}

const drawFolder = () => {
  const { inboxDir } = SET()
  return html`
    ${inboxDir !== '' && html`<button class="btn" ${onClick(inboxScan)}>Read new files</button>`}
    <button class="btn" ${onClick(inboxPick)}>${inboxDir ? 'Change folder' : 'Choose email folder'}</button>
    <label class="btn">…or choose files
      <input type="file" class="said" id="inbox-files" multiple accept=".pdf,.xml,.eml,.png,.jpg,.jpeg" ${onFiles(inboxDrop, FILES)}>
    </label>`
}

/**
 * A doubt about the supplier alone isn't told, as the Known column marks new ones: supplier gives
 * nothing, supplier and total give "check this".
 */
const told = (reading?: DocumentReading) => {
  if (reading?.dups.length) return 'possible duplicate'
  return reading?.unsure.some(doubt => doubt !== 'supplier') ? 'check this' : ''
}

const inbox = list<InboxEntry>({
  key: 'inbox',
  title: 'Supplier bills from email',
  view: 'purch',
  rows: entries,
  columns: [
    { key: 'file', label: 'File', value: ({ file }) => file.name },
    { key: 'from', label: 'E-mail', value: ({ file, from }) => (file === from ? '' : from.name), behind: 'file' },
    {
      key: 'supplier',
      label: 'Supplier',
      value: ({ fault, reading }) => fault ?? (reading?.supplier || '?'),
      words: ({ fault }) => fault !== undefined,
      draw: (text, { fault }) => (fault ? html`<span class="bad" title="${text}">${text}</span>` : html`${text}`),
      room: 2,
    },
    {
      key: 'known',
      label: 'Known',
      value: ({ reading }) =>
        reading && [!reading.supplierId && '(new)', reading.credit && 'credit note'].filter(Boolean).join(' · '),
      words: true,
      behind: 'supplier',
    },
    { key: 'number', label: 'Their no.', kind: 'code', value: ({ reading }) => reading?.number },
    { key: 'date', label: 'Date', kind: 'date', value: ({ reading }) => reading?.date },
    {
      key: 'total',
      label: 'Total',
      kind: 'money',
      // The amount shown includes the rounding: 149,859.99 and 0.01 give 149,860.00. A total of 0
      // stays blank.
      value: ({ reading }) => (reading?.total ? reading.total + reading.round : false),
      text: ({ reading }) => (reading?.total ? money(reading.total + reading.round, reading.cur) : ''),
    },
    {
      key: 'doubt',
      label: 'Check',
      value: ({ reading }) => told(reading),
      words: true,
      draw: (text, { reading }) =>
        html`<span class="${reading?.dups.length ? 'bad' : 'warn'}" title="${reading?.dups.join('\n')}">${text}</span>`,
    },
  ],
  actions: [
    {
      key: 'make',
      label: 'Make bill',
      icon: 'check',
      on: onClick(inboxMake, ROW),
      when: ({ reading }) => Boolean(reading),
    },
    {
      key: 'again',
      label: 'Read',
      icon: 'rotate-ccw',
      on: onClick(inboxAgain, ROW),
      when: ({ fault }) => Boolean(fault),
    },
    { key: 'skip', label: 'Skip', icon: 'x', on: onClick(inboxSkip, ROW) },
  ],
  buttons: ['make', 'again', 'skip'],
  tools: [drawFolder],
  bars: [drawAbout],
  empty: 'Nothing waits here',
})

export function install() {
  addAfter(PROC_TABS, 'reqs', {
    key: 'inbox',
    title: 'Supplier bills from email',
    list: inbox,
    when: () => F('docread'),
  })
  docFollowed.push((company, { srcHash }) => {
    if (company !== CO()) return
    // Without the test for a hash, entries that have no reading would match by undefined on both
    // sides. As settle assigns a new list and leaves this array alone, the loop can go on over it.
    for (const entry of entries())
      if (srcHash && entry.reading?.hash === srcHash) void settle(entry).catch(console.error)
  })
  JOBS.push({
    key: 'inbox',
    every: 300,
    // Asks for the right and the folder first, so nobody meets a refusal for a scan they didn't
    // start.
    run() {
      // The other jobs don't wait for it.
      if (globalThis.desktop && S.view === 'proc' && SET().inboxDir && !refusal(BUYING))
        void perform(() => inboxScan(false))
    },
  })
}
