/*
 * Puts the online store into the menu and draws its screen, with tabs for the orders taken, the
 * last runs and the connection. The actions take hold of the current company before they wait for
 * anything, so opening another one meanwhile doesn't redirect the result. They leave reading and
 * sending to the imported functions and report the counts and the first refusal as toasts. The
 * shop's address and keys belong to this computer, while the kind of document that orders become
 * is a setting of the company.
 */
import { CONN, connection, connSet } from '../cloud/connections.view'
import { Refusal, refusal } from '../core/access/access'
import type { Company } from '../core/company'
import { derived } from '../core/records/derived'
import { choose } from '../core/records/records'
import { recordsThat } from '../core/records/those'
import { CLOUD } from '../core/serverlink'
import type { Doc } from '../core/trade/documents'
import { totalsOf } from '../core/trade/figures'
import { action, FILES, onClick, onFiles, ROW } from '../core/ui/actions'
import { toast } from '../core/ui/dialogs'
import type { Field } from '../core/ui/forms/form'
import { standingForm } from '../core/ui/forms/standing'
import type { Column } from '../core/ui/list/columns'
import { list } from '../core/ui/list/list'
import { drawListTabs, showList } from '../core/ui/list/tabs'
import { CO, ftime, SET } from '../core/ui/state'
import { type Html, html, typed } from '../core/values/html'
import { withoutLocked } from '../documents/access.view'
import { amountIn, numberColumn } from '../documents/lists/columns.view'
import { preview } from '../documents/output/preview.view'
import { sync } from '../online/sync/sync.view'
import { NAV, VIEWS } from '../shell/menu/menu.view'
import { shopFile } from './file'
import type { ShopConnection } from './service'
import { shopStock } from './stock'
import { isOnline, namesOf, type ShopLogEntry, shopOrders, type Taken } from './taking'

declare module '../cloud/connections.view' {
  interface ConnectionStore {
    shop: ShopConnection
  }
}

/**
 * Both the actions and the disabled state of the connection form go by this one right.
 */
const EDIT = { edit: 'sales' }

/** The shop of this computer, with its keys. */
async function shopHere(): Promise<ShopConnection> {
  // An address can be saved empty, so a stored kind alone isn't enough. Throwing here ends the
  // calling action before any request is made, with the connection tab already chosen.
  const { kind, url, ...keys } = await connection('shop')
  if (kind && url) return { kind, url, ...keys }
  showList('shop', 'connection')
  throw new Refusal('Connect the store first')
}

/** Names what was refused: the first few, for all of them stand in the last run. */
function tellRefused(names: readonly string[], what: string) {
  // Three names A, B and C give "A (+2 more)"; an empty list gives no toast.
  const [first, ...more] = names
  if (first) toast(`${what} ${first}${more.length ? ` (+${more.length} more)` : ''}`, 'bad')
}

const tellOrders = (taken: Taken) => tellRefused(namesOf(taken), 'Not taken –')

const shopPull = action('shopPull', EDIT, async () => {
  const company = CO()
  const shop = await shopHere()
  // Another computer may have taken some of them.
  if (CLOUD()?.on) await sync()
  const taken = await shopOrders(company, shop)
  toast(`${taken.made} new order(s) from ${taken.seen} read`, 'ok')
  tellOrders(taken)
})

const shopPush = action('shopPush', EDIT, async () => {
  const company = CO()
  const { sent, miss, refused } = await shopStock(company, await shopHere())
  const missing = miss ? ` · ${miss} items not found in the store (same SKU / code needed)` : ''
  toast(`${sent} stock levels sent${missing}`, 'ok')
  tellRefused(refused, 'Refused by the store –')
})

const shopCSV = action('shopCSV', { right: 'import', ...EDIT }, async ([file]: File[]) => {
  if (!file) return
  const taken = await shopFile(CO(), file)
  toast(`${taken.made} order(s) made from the file`, 'ok')
  tellOrders(taken)
})

/**
 * Goes by the source noted in `ext`, so orders loaded from a file are listed along with those
 * fetched from a shop.
 */
const online = recordsThat('docs', isOnline)

/** What lists of documents from orders elsewhere say of them. */
export const orderColumns = (number: string, ref: string): Column<Doc>[] => [
  { ...numberColumn, label: number },
  { key: 'ref', label: ref, kind: 'code', value: ({ ref }) => ref },
  { key: 'date', label: 'Date', kind: 'date', value: ({ date }) => date },
  { key: 'party', label: 'Customer', value: ({ partyName }) => partyName },
  {
    key: 'total',
    label: 'Total',
    kind: 'money',
    value: doc => totalsOf(CO(), doc).total,
    text: doc => amountIn(doc, totalsOf(CO(), doc).total),
  },
]

export const openDoc = { key: 'view', label: 'View', icon: 'eye', on: onClick(preview, ROW) } as const

const orders = list<Doc>({
  key: 'shopOrders',
  title: 'Online orders',
  view: 'sales',
  // `CO()` is asked at each call, so the list follows when another company is opened.
  rows: () => online(CO()),
  order: () => ({ by: 'date', down: true }),
  columns: orderColumns('Document', 'Store order'),
  actions: [openDoc],
  empty: 'No online orders yet.',
  taken: withoutLocked,
})

/** What a run says, and below it each thing that was refused. */
interface RunNote extends Pick<ShopLogEntry, 'at' | 'what'> {
  id: string
  text: string
  look: '' | 'bad' | 'warn'
}

/**
 * Turns one run into its own row and one more for each refusal. Orders with `n` 3 and `seen` 5
 * read "3 new of 5"; a stock run with 12 sent and 2 missing reads "12 · 2 not found". A failed run
 * shows its error instead of counts.
 */
function notesOn({ at, what, ok, n = 0, seen, miss, refused = [], err = '' }: ShopLogEntry): Omit<RunNote, 'id'>[] {
  const done = [what === 'orders' ? `${n} new of ${seen}` : `${n}`, miss && `${miss} not found`]
  return [
    { at, what, text: ok ? done.filter(Boolean).join(' · ') : err, look: ok ? '' : 'bad' },
    ...refused.map(text => ({ at, what, text, look: 'warn' as const })),
  ]
}

/**
 * Limits runs, not rows: a run with two refusals takes three rows.
 */
const MOST_RUNS = 8

/**
 * Cuts off the latest runs first and then reverses them, so the newest stands on top. The ids are
 * positions after flattening, so the same note gets another id once a newer run is logged.
 */
const lastRuns = derived(({ settings }: Company): RunNote[] =>
  settings.shopLog
    .slice(-MOST_RUNS)
    .reverse()
    .flatMap(notesOn)
    .map((note, at) => ({ ...note, id: String(at) })),
)

const runs = list<RunNote>({
  key: 'shopRuns',
  title: 'Last runs',
  view: 'sales',
  rows: () => lastRuns(CO()),
  columns: [
    { key: 'at', label: 'Time', kind: 'code', value: ({ at }) => ftime(at), words: true },
    {
      key: 'what',
      label: 'What',
      kind: 'code',
      value: ({ what }) => (what === 'orders' ? 'orders' : 'stock levels'),
      words: true,
    },
    {
      key: 'text',
      label: 'Result',
      value: ({ text }) => text,
      words: true,
      // `look` serves directly as the CSS class, so its values must match the style sheet.
      draw: (text, { look }) => html`<span class="${look}">${text}</span>`,
      room: 3,
    },
  ],
  empty: 'Nothing was read or sent yet.',
})

/**
 * All keys are required here, whichever the kind of store, because the form holds a value for
 * every field. `doc` is not part of the connection and is saved separately.
 */
interface Choices extends Required<ShopConnection> {
  doc: 'SO' | 'TI'
}

/**
 * Answers a function, so the note follows what is stored at the time of drawing. It tells only
 * that a key exists and never shows it.
 */
const kept = (name: 'token' | 'key' | 'secret') => () =>
  CONN().shop?.[name] ? html`<span class="muted small">kept – type to replace it</span>` : html``

const fields: Field<Choices>[] = [
  {
    key: 'kind',
    label: 'Store',
    options: () => [
      ['shopify', typed('Shopify')],
      ['woo', typed('WooCommerce')],
    ],
  },
  { key: 'url', label: 'Store address', hint: 'your-store.myshopify.com or https://your-site.com', width: 'wide' },
  {
    key: 'token',
    label: 'Admin API access token',
    kind: 'password',
    hint: 'shpat_…',
    beside: kept('token'),
    when: ({ kind }) => kind === 'shopify',
  },
  {
    key: 'key',
    label: 'Consumer key',
    kind: 'password',
    hint: 'ck_…',
    beside: kept('key'),
    when: ({ kind }) => kind === 'woo',
  },
  {
    key: 'secret',
    label: 'Consumer secret',
    kind: 'password',
    hint: 'cs_…',
    beside: kept('secret'),
    when: ({ kind }) => kind === 'woo',
  },
  {
    key: 'doc',
    label: 'Online orders become',
    options: () => [
      ['SO', 'Sales orders'],
      ['TI', 'Tax invoices'],
    ],
  },
]
/**
 * The key fields start empty even where keys are stored. Left empty, they mean "keep the stored
 * key" to `shopSave`, which is why `kept` puts a note beside them.
 */
const store = standingForm<Choices>('shop', fields, () => ({
  kind: CONN().shop?.kind ?? 'shopify',
  url: CONN().shop?.url ?? '',
  ...{ token: '', key: '', secret: '' },
  doc: SET().shopDoc,
}))

/**
 * Settles the keys and refuses a missing one before it stores anything, so a refused save leaves
 * both the connection and the company's setting as they were.
 */
const shopSave = action('shopSave', EDIT, async () => {
  const company = CO()
  const { doc, kind, ...given } = store.read()
  const url = given.url.trim()
  const before = CONN().shop
  // The keys of one store are nobody else's business.
  const known = before?.kind === kind && before.url === url ? await connection('shop') : {}
  // A typed key wins over the stored one, and an empty result counts as missing below. The stored
  // one comes from `connection`, which gives it unsealed; the sealed text in `CONN()` would be
  // sealed a second time by `connSet`.
  const keyOf = (name: 'token' | 'key' | 'secret') => given[name].trim() || known[name] || ''
  // Only the keys of the chosen kind are passed on, so something typed into a field that is now
  // hidden isn't saved.
  const keys = kind === 'shopify' ? { token: keyOf('token') } : { key: keyOf('key'), secret: keyOf('secret') }
  const [missing] = Object.entries(keys).find(([, key]) => !key) ?? []
  // Without an address no key is demanded, so a connection can be emptied. Otherwise the first
  // missing key is named as the field to fill in.
  if (url && missing) throw new Refusal('Type the key of this store', { field: missing })
  const isKept = await connSet('shop', { kind, url, ...keys })
  choose(company, { shopDoc: doc })
  // Has to follow both saves, because the form takes its starting values from the stored
  // connection and settings. It also empties the key fields again.
  store.renew()
  toast('Store connection saved on this computer', 'ok')
  if (!isKept) toast('This computer can’t protect the key: type it again after each start', 'bad')
})

const drawConnection = (head: Html): Html => html`
  <section class="card" id="shop-connection">
    ${head}
    <div class="in stack">
      <p class="muted">Kept on this computer only. Items are matched by SKU = item code or barcode. Stock sent = stock that can be sold (not on hold or at consignment customers).</p>
      <fieldset ${refusal(EDIT) && 'disabled'}>${store.draw()}</fieldset>
      <div class="row"><button class="btn" ${onClick(shopSave)}>Save connection</button></div>
      <p class="muted">No connection? Export the orders from the store as CSV and load them with “Load orders file”.</p>
    </div>
  </section>`

/**
 * `shopHere` opens the last tab by its key, so `connection` has to be spelled the same in both
 * places.
 */
const TABS = [
  { key: 'orders', title: 'Online orders', list: orders },
  { key: 'runs', title: 'Last runs', list: runs },
  { key: 'connection', title: 'Store connection', list: { draw: drawConnection } },
]

export function install() {
  NAV.push({
    k: 'shop',
    n: 'Online store',
    ic: '🛍',
    c: '#15803d',
    perm: 'sales',
    sub: 'Shopify / WooCommerce orders in, stock levels out',
    lists: () => TABS,
  })
  // The name `shop` ties things together: it is also the key of the menu entry and the one given
  // to `showList` and `drawListTabs`.
  VIEWS.shop = () => ({
    acts: [
      { label: 'Get new orders', look: 'pri', on: onClick(shopPull) },
      { label: 'Send stock levels', on: onClick(shopPush) },
      html`
        <label class="btn">Load orders file
          <input type="file" class="said" id="shop-file" accept=".csv,.xlsx" ${onFiles(shopCSV, FILES)}>
        </label>`,
    ],
    fill: true,
    html: drawListTabs('shop', TABS),
  })
}
