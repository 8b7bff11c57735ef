/*
 * Tells what the open screen is for and which keys there are, each in its own window. help() takes
 * the text for the exact view, then that of its module, then the menu entry's own line, and at
 * last a general sentence. A link in that window leads on to the list of keys. install() offers
 * the help by key, in the menu and beside the title, and adds a link that skips the bars.
 */
import { action, onClick } from '../core/ui/actions'
import { cancelButton, closeModal, openDialogs, openModal } from '../core/ui/dialogs'
import { S } from '../core/ui/state'
import { html, typed } from '../core/values/html'
import { SHORTCUTS } from '../shell/menu/keys.view'
import { navEntry, viewMod } from '../shell/menu/menu.view'
import { MENU_ITEMS } from '../shell/menu/menubar.view'
import { titleTools, topBars } from '../shell/window.view'

/** What somebody wants to know of a screen at first, by its key. */
const HELP: Partial<Record<string, string>> = {
  dash: 'Your day at a glance. Click a figure to open the list behind it; Ctrl + K searches everything.',
  sales:
    'Quotations, orders, invoices, delivery notes and credit notes. Convert one into the next, so that nothing is typed twice. Alt + N begins a new invoice.',
  purch:
    'Purchase orders and suppliers’ bills. “Read supplier invoice” fills in a bill from an XML file, a PDF or a photo; check it before you save.',
  exp: 'Money spent with or without a supplier. A photo of the receipt stays with it.',
  pay: 'Money in and out. One payment can cover several invoices, and a post-dated cheque counts when its date comes.',
  stock: 'What is on hand in each godown and what it is worth, with transfers, counts and adjustments.',
  mfg: 'Bills of materials, routing, work orders, planning (MRP), capacity and traceability. Completing a work order puts the finished goods in stock at what they really cost.',
  subs: 'Plans, and the customers who are subscribed to them. Invoices are made ahead of each period; an upgrade or downgrade charges or credits the days that are left.',
  ops2: 'Appointments, equipment rental, subcontracts with retention, a library of papers that reminds you before they expire, and goods that weren’t as they should be.',
  books:
    'Ledgers, vouchers, the close of each period, and several companies seen as one. Closed months can’t be changed.',
  rep: 'Every report: choose the dates, then print it, take it along as PDF, Excel or CSV, or have it prepared again and again. Insights compares the main figures and lists what is worth a second look. A line of the trial balance, the profit and loss or the balance sheet opens its ledger.',
  hr: 'Employees, attendance, payroll and what each country asks for. Approving the payroll posts it to the books.',
  privacy:
    'What people ask about their data, consent, how long data is kept, processing records, security events and incidents. It is no legal advice.',
  set: 'Company details, country and tax, users and their rights, features, your data and its backups.',
  fleet: 'Vehicles with their fuel, service, fines and cost per km.',
  proj: 'Projects with their tasks, time, costs, billing and profit.',
  svc: 'Service jobs, repairs, installations and warranty.',
  appr: 'Entries that wait for your approval. Nobody can approve his own.',
}

const COLOR = '#0f766e'

/** Keys that are pressed together, each as a cap. */
const drawCaps = (keys: string) => keys.split(' + ').map((key, at) => html`${at > 0 && ' + '}<kbd>${typed(key)}</kbd>`)

/**
 * These rows only tell of the keys and bind none, so a key that changes elsewhere must be changed
 * here too. The spaces around the plus count, since drawCaps() splits there: "Ctrl + K" becomes
 * two caps.
 */
const KEYS = [
  ['Ctrl + K', 'Search & commands'],
  ['Alt + N', 'New sales invoice'],
  ['Alt + P', 'New purchase bill'],
  ['Alt + E', 'New expense'],
  ['Alt + D', 'Dashboard'],
  ['Ctrl + S', 'Save the document being edited'],
  ['F1', 'Help for this page'],
  ['?', 'This list'],
  ['Esc', 'Close a window'],
  ['Tab / Shift + Tab', 'Move between fields and buttons'],
] as const

export const keysHelp = action('keysHelp', {}, () => {
  const body = () => html`
    <dl class="details">${KEYS.map(([keys, meaning]) => html`<dt>${drawCaps(keys)}</dt><dd>${meaning}</dd>`)}</dl>`
  openModal('Keyboard shortcuts', body, { color: COLOR, nofocus: true, footer: () => cancelButton('Close') })
})

/**
 * The help is closed first, so the list takes its place instead of lying on top of it.
 */
const toKeys = action('toKeys', {}, () => {
  closeModal()
  keysHelp()
})

/** Tells what the screen is for. */
export const help = action('help', {}, () => {
  // F1 pressed again would otherwise put a second help window over the first. Only the topmost
  // window is looked at.
  if (openDialogs().at(-1)?.key === 'help') return
  // A view without an entry of its own uses that of its module. Neither may exist, hence the
  // optional reads of `entry` below.
  const entry = navEntry(S.view) ?? navEntry(viewMod(S.view))
  // Here ?? moves on only where a text is missing. The || in the body also catches an empty one,
  // so the window is never without words.
  const text = HELP[S.view] ?? HELP[viewMod(S.view)] ?? entry?.sub
  const body = () => html`
    <p>${text || 'Use the buttons at the top of the page. Ctrl + K finds anything.'}</p>
    <p class="small"><button class="link" ${onClick(toKeys)}>Keyboard shortcuts</button></p>`
  const footer = () => cancelButton('Close')
  // Without a menu entry, the title falls back to the bare key of the view.
  openModal(`Help · ${entry?.n ?? S.view}`, body, { key: 'help', color: COLOR, nofocus: true, footer })
})

/**
 * Moves the focus, not just the scroll position, so that the next Tab goes on from within the
 * page. Nothing happens where there is no such element.
 */
const toPage = action('toPage', {}, () => document.getElementById('main')?.focus())

export function install() {
  // F1 brings a condition that accepts every place. The question mark is also an ordinary
  // character that people type, so it brings none and is left to how shortcuts are handled by
  // default.
  SHORTCUTS.push(
    { keys: 'F1', says: 'help for this page', when: () => true, run: help },
    { keys: '?', says: 'all keys', run: keysHelp },
  )
  MENU_ITEMS.push({ key: 'help', label: 'Help for this page', on: onClick(help), keys: 'F1' })
  // The button is out of the Tab order, which spares a stop on each screen; F1 and the menu item
  // lead to the same help.
  titleTools.push(
    () =>
      html`<button class="btn quiet icon" tabindex="-1" aria-label="Help for this page" title="Help (F1)" ${onClick(help)}>?</button>`,
  )
  // Goes in front of the bars that are already there: a skip link helps only if Tab reaches it
  // before what it skips.
  topBars.unshift(() => html`<button class="skip" ${onClick(toPage)}>Skip to the page</button>`)
}
