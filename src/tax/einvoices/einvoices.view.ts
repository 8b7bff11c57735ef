/*
 * Draws the screen on which a company sends its invoices and credit notes to its service provider,
 * collects the answers, takes in supplier bills and enters how the provider is reached. The
 * actions pass the stored provider settings to the sending and receiving functions and tell the
 * outcome in toasts. The lists read the state back from einv and einvIn of the documents
 * themselves. install hangs the screen into the menu and adds steps to the storing of documents,
 * so that somebody who alters an invoice already sent is told so.
 */
import { CONN, connection, connSet } from '../../cloud/connections.view'
import { Refusal, refusal } from '../../core/access/access'
import type { Company } from '../../core/company'
import { derived, derivedFor } from '../../core/records/derived'
import { choose } from '../../core/records/records'
import { recordsThat } from '../../core/records/those'
import { firstSettings } from '../../core/settings/settings'
import { docName, typeName } from '../../core/trade/doctypes'
import { type Doc, live } from '../../core/trade/documents'
import { totalsOf } from '../../core/trade/figures'
import { action, CHECKED, FILES, onChange, onClick, onFiles, ROW } from '../../core/ui/actions'
import { reason } from '../../core/ui/attempt'
import { toast } from '../../core/ui/dialogs'
import type { Field } from '../../core/ui/forms/form'
import { standingForm } from '../../core/ui/forms/standing'
import { list } from '../../core/ui/list/list'
import { drawListTabs } from '../../core/ui/list/tabs'
import { CO, SET } from '../../core/ui/state'
import { type Html, html } from '../../core/values/html'
import { getFor, withoutLocked } from '../../documents/access.view'
import { amountIn, numberColumn } from '../../documents/lists/columns.view'
import { docNews } from '../../documents/news'
import { preview } from '../../documents/output/preview.view'
import { docFinishers } from '../../documents/storing'
import { allSaved } from '../../shell/boot.view'
import { NAV, VIEWS } from '../../shell/menu/menu.view'
import { openSettings } from '../../shell/settings.view'
import { isEinvoice, peppolCheck } from './checks'
import { peppolModal } from './file.view'
import { ASP_DEFAULTS, type AspSettings } from './provider'
import { einvImportXML } from './receiving'
import { collectAnswers, isWithProvider, noteChange, receivedFiles, sendInvoice } from './sending'

/**
 * Types the provider's access data in the connection store, which is apart from the company's
 * settings below: only the tick and the first day are settings of the company.
 */
declare module '../../cloud/connections.view' {
  interface ConnectionStore {
    asp: AspSettings
  }
}

declare module '../../core/settings/settings' {
  interface Settings {
    /** Whether somebody who saves an invoice is told what its e-invoice lacks. */
    einvCheck: boolean
    /** The first day whose documents are listed as e-invoices. */
    einvFrom: string
  }
}
firstSettings({ einvCheck: false, einvFrom: '' })

/**
 * The right to change sales. The actions ask for it, and the drawing functions test it with
 * refusal to disable their controls.
 */
const EDIT = { edit: 'sales' }

/** What makes bills needs both. */
const BILLS = () => (refusal(EDIT) ? EDIT : { edit: 'purch' })

/** What became of a document, in words and in colour. */
const STATES = {
  sent: { label: 'Sent – waiting', color: '#2563eb', kind: 'ok' },
  accepted: { label: 'Accepted', color: '#16a34a', kind: 'ok' },
  rejected: { label: 'Rejected', color: '#dc2626', kind: 'bad' },
  error: { label: 'Not sent', color: '#d97706', kind: 'bad' },
} as const

/**
 * Ends without a toast when getFor or sendInvoice gives nothing back.
 */
const einvSend = action('einvSend', EDIT, async (id: string) => {
  if (!(await getFor('file', id))) return
  const sent = await sendInvoice(CO(), id, await connection('asp'), allSaved)
  if (!sent) return
  // A send that failed can come back as a status too: "error" reads "Not sent" and makes the toast
  // a bad one, without anything being thrown.
  const { label, kind } = STATES[sent.status]
  toast(`${sent.number}: ${label}`, kind)
})

/**
 * Asks for the answers to all that is waiting, not to one document, and tells how many came; zero
 * is no failure.
 */
const einvRefresh = action('einvRefresh', EDIT, async () => {
  const heard = await collectAnswers(CO(), await connection('asp'))
  toast(heard ? `${heard} answer(s) received` : 'No new answers yet', 'ok')
})

/**
 * Makes bills of what lies in the provider's inbox. Of five files, one already in the books and
 * one unreadable, it reports 3 received and 1 that could not be read in.
 */
const einvInbox = action('einvInbox', BILLS, async () => {
  // Read before the first await, so that all bills go to the company the action was started in.
  const company = CO()
  const asp = await connection('asp')
  if (!asp.url) throw new Refusal('Enter your ASP address first')
  let made = 0
  const failed: string[] = []
  // If fetching the files fails, the whole action fails. Only the reading of a single file is
  // caught below.
  for (const text of await receivedFiles(asp)) {
    try {
      // Nothing comes back for an e-invoice that is already in the books, so it counts neither as
      // made nor as failed.
      if (einvImportXML(company, text, 'asp')) made++
    } catch (error) {
      // The others are as good as before.
      failed.push(reason(error))
    }
  }
  toast(`${made} supplier e-invoice(s) received`, 'ok')
  if (failed.length) toast(`${failed.length} could not be read in: ${failed[0]}`, 'bad')
})

/**
 * Reads in one chosen file. Unlike in the inbox, a bill that is already there is refused aloud,
 * because the user picked this very file and would otherwise see nothing happen.
 */
const einvFile = action('einvFile', BILLS, async ([file]: File[]) => {
  if (!file) return
  const company = CO()
  const bill = einvImportXML(company, await file.text(), 'file')
  if (!bill) throw new Refusal('This e-invoice is already in your books')
  toast(`${docName(company, bill)} made from the e-invoice`, 'ok')
})

/**
 * Stores the tick with the company, where the second docNews step in install looks it up.
 */
const einvOn = action('einvOn', EDIT, (on: boolean) => choose(CO(), { einvCheck: on }))

const rejected = recordsThat('docs', ({ einv }) => einv?.status === 'rejected')

/** Nobody looks further back here. */
const MOST = 300

/**
 * The limit counts after the filter, so other documents take no places. Of 450 that match, the
 * 151st to the 450th remain, the last one on top. The order is that of docs, not of the dates.
 * Dates are compared as text, which needs the year first in both.
 */
const since = derivedFor(({ docs }: Company, from: string) =>
  docs
    .filter(doc => isEinvoice(doc) && live(doc) && doc.date >= from)
    .slice(-MOST)
    .reverse(),
)
/**
 * Both the rows and the counts on the filter chips come from here, so they speak of the same
 * documents.
 */
const lately = () => since(CO(), SET().einvFrom)

/**
 * Empty for a document without a status. The filter turns that into "none", because its empty key
 * already means "All".
 */
const stateOf = ({ einv }: Doc) => einv?.status ?? ''

/**
 * Tests the status and not einv itself: downloading the XML notes only an export date, and such a
 * document still counts as not sent.
 */
function answerTo({ einv }: Doc): string {
  if (!einv?.status) return 'Not sent'
  const { label } = STATES[einv.status]
  return einv.changed ? `${label} – changed since` : label
}

const COUNTED = [
  ['none', 'Not sent'],
  ['sent', 'Waiting'],
  ['accepted', 'Accepted'],
  ['rejected', 'Rejected'],
  ['error', 'Fix first'],
] as const

/** Who hasn't chosen a provider yet may not know of all this. */
const drawAbout = () =>
  !CONN().asp?.url &&
  html`<p class="in muted">From <b>1 January 2027</b> (companies with sales of AED 50 million or more) and <b>1 July 2027</b> (all others) tax invoices and credit notes go as structured e-invoices (PINT AE) through a Ministry-accredited service provider (ASP). Quarlo checks every required field, makes the XML and sends it to your ASP; the answer (accepted / rejected) shows here.</p>`

const drawWarning = () => html`
  <label class="tick long"><input id="einv-check" type="checkbox" ${SET().einvCheck && 'checked'} ${refusal(EDIT) && 'disabled'} ${onChange(einvOn, CHECKED)}> Warn me when I save an invoice that is missing an e-invoice field</label>`

/**
 * Columns that both lists share. The one for the party is a function because its heading differs,
 * Customer or Supplier, while both show partyName.
 */
const common = {
  customer: (label: string) => ({ key: 'party', label, value: ({ partyName }: Doc) => partyName }),
  date: { key: 'date', label: 'Date', kind: 'date' as const, value: ({ date }: Doc) => date, extra: true as const },
  total: {
    key: 'total',
    label: 'Total',
    kind: 'money' as const,
    // The bare figure; text below writes the same figure in the manner of the document's currency.
    value: (doc: Doc) => totalsOf(CO(), doc).total,
    text: (doc: Doc) => amountIn(doc, totalsOf(CO(), doc).total),
  },
}

const sent = list<Doc>({
  key: 'einv',
  title: 'Invoices and credit notes',
  view: 'sales',
  rows: lately,
  columns: [
    { ...numberColumn, label: 'Document' },
    { key: 'type', label: 'Type', value: ({ type }) => typeName(CO(), type), words: true, behind: 'number' },
    common.customer('Customer'),
    common.date,
    common.total,
    {
      key: 'check',
      label: 'Check',
      kind: 'code',
      // Worked out from the document as it is now and stored nowhere, so a correction shows at the
      // next drawing.
      value: doc => {
        const { length } = peppolCheck(CO(), doc)
        return length ? `${length} to fix` : '✓ ready'
      },
      words: true,
      // Gets only the finished words, so it runs the check again for the colour and for the
      // tooltip, which has one problem on each line.
      draw(text, doc) {
        const problems = peppolCheck(CO(), doc)
        return html`<span class="${problems.length ? 'warn' : 'good'}" title="${problems.join('\n')}">${text}</span>`
      },
      unsought: true,
    },
    {
      key: 'answer',
      label: 'ASP answer',
      value: answerTo,
      words: true,
      // A document changed after sending keeps its words but takes the colour of "error": an
      // accepted one reads "Accepted – changed since" in orange. Without a status no colour is
      // set.
      draw: (text, { einv }) =>
        html`<span class="pill" style="${einv?.status && `--c: ${STATES[einv.changed ? 'error' : einv.status].color}`}">${text}</span>`,
      room: 2,
    },
    { key: 'msg', label: 'Message', value: ({ einv }) => einv?.msg?.slice(0, 160), behind: 'answer' },
  ],
  filters: [
    {
      key: 'state',
      label: 'State',
      chips: true,
      // Counts over all recent documents, whichever chip is chosen. "All" has no number.
      options() {
        const docs = lately()
        const count = (state: string) => docs.filter(doc => (stateOf(doc) || 'none') === state).length
        return [['', 'All'], ...COUNTED.map(([state, label]) => [state, label, count(state)] as const)]
      },
      // Must treat a missing status just as the count above does, or a chip's number and its rows
      // would differ.
      keeps: chosen => doc => (stateOf(doc) || 'none') === chosen,
    },
  ],
  tools: [drawWarning],
  bars: [drawAbout],
  actions: [
    { key: 'send', label: 'Send', icon: 'send', on: onClick(einvSend, ROW), when: doc => !isWithProvider(doc) },
    { key: 'xml', label: 'XML', icon: 'file-code', on: onClick(peppolModal, ROW) },
    { key: 'view', label: 'View', icon: 'eye', on: onClick(preview, ROW) },
  ],
  open: 'xml',
  empty: 'No invoices',
  taken: withoutLocked,
})

const MOST_RECEIVED = 30

/**
 * Takes the last 30 bills that came as e-invoices, the latest stored on top. The first day set for
 * the other list plays no part here.
 */
const fromSuppliers = derived(({ docs }: Company) =>
  docs
    .filter(({ einvIn }) => einvIn)
    .slice(-MOST_RECEIVED)
    .reverse(),
)

const received = list<Doc>({
  key: 'einvIn',
  title: 'Received from suppliers',
  view: 'purch',
  // The menu entry asks only for the right to sales, so whoever may not see purchases gets an
  // empty list here.
  rows: () => (refusal({ view: 'purch' }) ? [] : fromSuppliers(CO())),
  columns: [
    { ...numberColumn, label: 'Bill' },
    common.customer('Supplier'),
    { key: 'ref', label: 'Their no.', kind: 'code', value: ({ ref }) => ref },
    common.date,
    common.total,
  ],
  actions: [{ key: 'view', label: 'View', icon: 'eye', on: onClick(preview, ROW) }],
  empty: 'None yet – use “Receive supplier e-invoices” or “Load supplier XML”.',
  taken: withoutLocked,
})

/**
 * The form has one field more than the connection: from belongs to the company's settings, and
 * aspSave takes it out before storing the rest.
 */
interface Provider extends AspSettings {
  from: string
}

const fields: Field<Provider>[] = [
  { key: 'name', label: 'Provider name', hint: 'e.g. your ASP' },
  { key: 'url', label: 'API address (https://)', hint: 'https://api.your-asp.example/v1', width: 'wide' },
  { key: 'header', label: 'Key header' },
  {
    key: 'key',
    label: 'API key',
    kind: 'password',
    // Tells that a key is there without showing it.
    beside: () => (CONN().asp?.key ? html`<span class="muted small">kept – type to replace it</span>` : html``),
  },
  { key: 'send', label: 'Send path' },
  { key: 'status', label: 'Status path' },
  { key: 'inbox', label: 'Inbox path' },
  { key: 'from', label: 'Show documents from', kind: 'date' },
]
/**
 * The order counts: stored values replace the defaults, and key comes after them so that the
 * stored key isn't put into the form.
 */
const provider = standingForm<Provider>('asp', fields, () => ({
  name: '',
  url: '',
  ...ASP_DEFAULTS,
  ...CONN().asp,
  key: '',
  from: SET().einvFrom,
}))

/**
 * Checks the address and asks for leave before anything is stored, so a refusal leaves the old
 * provider as it was.
 */
const aspSave = action('aspSave', EDIT, async () => {
  const { from, key, ...given } = provider.read()
  const company = CO()
  const url = given.url.trim()
  if (url && !/^https:\/\//i.test(url)) throw new Refusal('The address must start with https://', { field: 'url' })
  // Without an address there is nothing to allow. In a browser there is no desktop object,
  // isAllowed stays undefined, and only a plain false stops the saving.
  const desktop = url ? globalThis.desktop : undefined
  const isAllowed = await desktop?.allowHost(url).catch(({ message }) => {
    throw new Refusal(message)
  })
  if (isAllowed === false) throw new Refusal('Not allowed – nothing saved')
  // Drops blank fields so that the defaults show through: a cleared inbox path becomes /inbox
  // again. The address is set separately afterwards, so it can be cleared.
  const filled = Object.fromEntries(
    Object.entries(given).flatMap(([name, text]) => (text.trim() ? [[name, text.trim()]] : [])),
  )
  // A newly typed key wins; a blank field keeps the one already stored.
  const entry = { name: '', ...ASP_DEFAULTS, ...filled, url, key: key.trim() || (await connection('asp')).key || '' }
  // A false result doesn't stop the saving. It only leads to the warning at the end that the key
  // must be typed again.
  const isKept = await connSet('asp', entry)
  if (from) choose(company, { einvFrom: from })
  provider.renew()
  toast('Service provider saved on this computer', 'ok')
  if (!isKept) toast('This computer can’t protect the key: type it again after each start', 'bad')
})

/**
 * The disabled fieldset blocks the fields; the button lies outside it, but aspSave asks for the
 * same right itself.
 */
const drawProvider = (head: Html): Html => html`
  <section class="card" id="asp">
    ${head}
    <div class="in stack">
      <p class="muted">Kept on this computer only. Each ASP gives you its own API address, key and paths – copy them from the provider's technical guide. The desktop app asks you once to allow the address. Your TRN, Peppol endpoint (TIN), trade licence and emirate are in <button class="link" ${onClick(openSettings, 'peppol')}>Settings → Peppol</button>.</p>
      <fieldset ${refusal(EDIT) && 'disabled'}>${provider.draw()}</fieldset>
      <div class="row"><button class="btn" ${onClick(aspSave)}>Save provider</button></div>
    </div>
  </section>`

/**
 * The last tab is no list: an object with a draw function that takes the heading is enough.
 */
const TABS = [
  { key: 'sent', title: 'Invoices and credit notes', list: sent },
  { key: 'received', title: 'Received from suppliers', list: received },
  { key: 'asp', title: 'Service provider (ASP)', list: { draw: drawProvider } },
]

/**
 * To be called once, since each call adds another menu entry and another set of steps.
 */
export function install() {
  NAV.push({
    k: 'einv',
    n: 'e-Invoicing (UAE)',
    ic: '🧾',
    c: '#0e7490',
    f: 'peppol',
    perm: 'sales',
    sub: 'Send tax invoices and credit notes through your ASP, see accepted / rejected, receive supplier e-invoices',
    counted: 'e-invoices rejected',
    count: () => rejected(CO()).length,
    lists: () => TABS,
  })
  VIEWS.einv = () => ({
    acts: [
      { label: 'Get answers', on: onClick(einvRefresh) },
      { label: 'Receive supplier e-invoices', on: onClick(einvInbox) },
      html`
        <label class="btn">Load supplier XML
          <input type="file" class="said" id="einv-file" accept=".xml" ${onFiles(einvFile, FILES)}>
        </label>`,
    ],
    fill: true,
    html: drawListTabs('einv', TABS),
  })
  docFinishers.push(noteChange)
  // Speaks up whatever the tick says, when a document that is with the provider was changed or is
  // no longer live.
  docNews.push((_company, doc) => {
    if (isWithProvider(doc) && (doc.einv?.changed || !live(doc)))
      return { text: `${doc.number} went out as an e-invoice before: correct it with a credit note`, kind: 'bad' }
  })
  // Runs only with the tick set, and the document is stored by then, so it informs and blocks
  // nothing. With three problems it names the first and adds "(+2 more)".
  docNews.push((company, doc) => {
    if (!company.settings.einvCheck || !isEinvoice(doc)) return
    const [first, ...more] = peppolCheck(company, doc)
    const others = more.length ? ` (+${more.length} more)` : ''
    if (first) return { text: `Saved – but for the e-invoice fix: ${first}${others}`, kind: 'bad' }
  })
}
