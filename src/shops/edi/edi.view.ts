/*
 * Draws the EDI screen, where a user loads order files from chains, looks through the orders
 * received, saves INVOIC files and links customers to their GLNs. A loaded file passes through
 * ediText and ediTake, which stores the sales orders; the list of received orders then finds them
 * by their source "edi". What was refused in the last load stays in the screen state and is drawn
 * with that list. The other way, an invoice passes through ediInvoic and westernBytes into a saved
 * file, and its record gets the day. Menu entry and view are registered when install is called.
 */
import { demand, Refusal, refusal } from '../../core/access/access'
import type { Company } from '../../core/company'
import { derived } from '../../core/records/derived'
import { allBy, byId, choose, put } from '../../core/records/records'
import { recordsThat } from '../../core/records/those'
import { isInvoice } from '../../core/trade/doctypes'
import { type Doc, live } from '../../core/trade/documents'
import { action, FILES, onClick, onFiles, ROW } from '../../core/ui/actions'
import { toast } from '../../core/ui/dialogs'
import { storedForm } from '../../core/ui/forms/form'
import { standingForm } from '../../core/ui/forms/standing'
import { list } from '../../core/ui/list/list'
import { drawListTabs, showList } from '../../core/ui/list/tabs'
import { saveFile } from '../../core/ui/output/save'
import { CO, fdate, S, SET } from '../../core/ui/state'
import { today } from '../../core/values/dates'
import { type Html, html, typed } from '../../core/values/html'
import { safeName } from '../../core/values/values'
import { editing, exporting, getFor, withoutLocked } from '../../documents/access.view'
import { NAV, VIEWS } from '../../shell/menu/menu.view'
import { openDoc, orderColumns } from '../shops.view'
import { ediInvoic } from './invoic'
import { ediTake } from './orders'
import { ediText, westernBytes } from './segments'

declare module '../../core/ui/state' {
  interface ScreenState {
    /** The orders of the last file that were refused, each with the reason. */
    ediRefused?: readonly string[]
  }
}

const EDIT = { edit: 'sales' }

const ediRead = action('ediRead', { right: 'import', ...EDIT }, async ([file]: File[]) => {
  if (!file) return
  // Kept from before the file is read, so the orders go to the company for which loading began,
  // even if another one is opened meanwhile.
  const company = CO()
  const text = ediText(new Uint8Array(await file.arrayBuffer()))
  const { made, unlinked, refused } = ediTake(company, text)
  const missing = unlinked.length ? ` · buyer GLN not linked: ${unlinked.join(', ')}` : ''
  // Loading the same file again makes 0 orders and so shows as bad, although nothing was refused.
  toast(`${made} EDI order(s) made${missing}`, made ? 'ok' : 'bad')
  // The result above is told in any case, but the refusals and the list belong to the company of
  // the file and must not appear in another one.
  if (company !== CO()) return
  // Replaces what the load before left; an empty list takes the old warnings away.
  S.ediRefused = refused
  showList('edi', 'orders')
})

/** The document notes when its file left. */
const ediSend = action(
  'ediSend',
  (id: string) => ({ ...exporting(id), ...editing(id) }),
  async (id: string) => {
    const company = CO()
    const doc = await getFor('file', id)
    if (!doc) return
    // The message names both GLNs, as sender and receiver and again as supplier and buyer, so it
    // can't be written without them.
    if (!company.settings.gln || !byId(company.customers, doc.partyId)?.gln) {
      // Comes before the throw, so the user already stands at the fields the refusal asks for.
      showList('edi', 'gln')
      throw new Refusal('Add your GLN and the customer GLN first')
    }
    const file = westernBytes(ediInvoic(company, doc))
    // A file that wasn't saved must not be marked as sent.
    if (!(await saveFile(`INVOIC_${safeName(doc.number)}.edi`, file, 'text/plain'))) return
    // Read again because saving was awaited: spreading the earlier doc could undo a change made
    // meanwhile, and a record that is gone by now isn't put back.
    const stored = byId(company.docs, id)
    if (stored) put(company, 'docs', { ...stored, ediSent: today() })
  },
)

/**
 * Boolean makes false of a missing list and of a length of 0 alike. An entry already holds number
 * and reason, as in "Not taken – 9: Nothing was ordered".
 */
const drawRefused = () =>
  Boolean(S.ediRefused?.length) &&
  html`<div class="in">${S.ediRefused?.map(name => html`<p class="warn">Not taken – ${name}</p>`)}</div>`

/**
 * The mark is the one ediMake sets in ext. An order typed in by hand for the same customer doesn't
 * show here.
 */
const fromChains = recordsThat('docs', ({ ext }) => ext?.src === 'edi')

const received = list<Doc>({
  key: 'ediOrders',
  title: 'Orders received',
  view: 'sales',
  rows: () => fromChains(CO()),
  order: () => ({ by: 'date', down: true }),
  columns: orderColumns('Sales order', 'Chain order no.'),
  bars: [drawRefused],
  actions: [openDoc],
  empty: 'None yet.',
  taken: withoutLocked,
})

/**
 * An empty GLN counts as none, so such a customer is missing from the partners and his invoices
 * from the list below.
 */
const linked = derived(({ customers }: Company) => customers.filter(({ gln }) => gln))

/**
 * Goes from the linked customers to their documents, which leaves them grouped by customer; the
 * list that shows them sorts by date. Linking a customer brings in his older invoices, too.
 */
const toChains = derived((company: Company) =>
  linked(company)
    .flatMap(({ id }) => allBy(company.docs, 'partyId', id))
    .filter(doc => isInvoice(doc) && live(doc)),
)

const invoices = list<Doc>({
  key: 'ediInvoices',
  title: 'Invoices to EDI customers',
  view: 'sales',
  rows: () => toChains(CO()),
  order: () => ({ by: 'date', down: true }),
  columns: [
    ...orderColumns('Invoice', 'Reference'),
    {
      key: 'sent',
      label: 'EDI',
      kind: 'code',
      // Stays empty until a file was saved. Saving again moves the day, since ediSend overwrites
      // it.
      value: ({ ediSent }) => ediSent && `sent ${fdate(ediSent)}`,
      words: true,
    },
  ],
  actions: [{ key: 'file', label: 'INVOIC file', icon: 'file-down', on: onClick(ediSend, ROW) }, openDoc],
  open: 'view',
  empty: 'No invoices to customers with a GLN.',
  taken: withoutLocked,
})

const own = storedForm<{ gln: string }>(
  'ediOwn',
  [{ key: 'gln', label: 'Your company GLN (13 digits)', width: 'wide' }],
  () => ({ gln: SET().gln }),
  ({ gln = '' }) => {
    // The disabled fieldset below is just how the form is drawn; the right itself is checked here,
    // before anything is written.
    demand(EDIT)
    choose(CO(), { gln: gln.trim() })
  },
)

const link = standingForm<{ customerId: string; gln: string }>(
  'ediLink',
  [
    { key: 'customerId', label: 'Customer', of: ['customers'], width: 'wide' },
    { key: 'gln', label: 'Customer GLN', hint: 'GLN' },
  ],
  () => ({ customerId: '', gln: '' }),
)

const ediGln = action('ediGln', EDIT, () => {
  const { customerId, gln } = link.read()
  const customer = byId(CO().customers, customerId)
  if (!customer) throw new Refusal('Choose the customer', { field: 'customerId' })
  // The rest of the customer is carried over, and a GLN he had before is replaced. Spaces at the
  // ends would keep ediCust from finding him, as a GLN has to match exactly.
  put(CO(), 'customers', { ...customer, gln: gln.trim() })
  // Comes last, so that a refusal above leaves the form as it was filled in.
  link.renew()
})

const drawPartners = (head: Html): Html => html`
  <section class="card" id="edi-gln">
    ${head}
    <div class="in stack">
      <p class="muted">EDIFACT D.96A (EANCOM): ORDERS from the chain become Sales Orders (items by barcode); your invoices go back as INVOIC files to upload to the chain's EDI portal or your EDI provider.</p>
      <fieldset ${refusal(EDIT) && 'disabled'}>${own()} ${link.draw()}</fieldset>
      <div class="row"><button class="btn" ${onClick(ediGln)}>Link</button></div>
      <div class="row">${linked(CO()).map(({ name, gln }) => html`<span class="pill" dir="auto">${typed(name)} · ${gln}</span>`)}</div>
    </div>
  </section>`

/**
 * The keys are the ones showList is called with: ediRead opens "orders", and ediSend opens "gln"
 * when a number is missing. Changing one here means changing it there.
 */
const TABS = [
  { key: 'orders', title: 'Orders received', list: received },
  { key: 'invoices', title: 'Invoices to EDI customers', list: invoices },
  { key: 'gln', title: 'Your GLN and EDI customers', list: { draw: drawPartners } },
]

export function install() {
  NAV.push({
    k: 'edi',
    n: 'EDI orders',
    ic: '⇄',
    c: '#0369a1',
    perm: 'sales',
    sub: 'Orders from retail chains (EDIFACT) and invoices back to them',
    lists: () => TABS,
  })
  // The name has to be the same as k in the menu entry and the first argument of showList and
  // drawListTabs.
  VIEWS.edi = () => ({
    acts: [
      html`
        <label class="btn">Load EDI order file
          <input type="file" class="said" id="edi-file" accept=".edi,.txt,.ord,.edifact" ${onFiles(ediRead, FILES)}>
        </label>`,
    ],
    fill: true,
    html: drawListTabs('edi', TABS),
  })
}
