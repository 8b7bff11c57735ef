/*
 * Draws a home page that is worked by keys. GATEWAY() and GATEWAY_F() list a key, a label and a
 * click for each entry; offered() drops those that this user can't use, and byKeys() ties the key
 * to the button that is left. install() adds the keys that belong to the layout as a whole: Escape
 * back to this page, K for the companies and G for the search. These work only in this layout,
 * with no window or menu open and the focus outside a field.
 */
import { goToBooks } from '../../books/accounting/books.view'
import { currentUser } from '../../core/access/access'
import { said } from '../../core/language/language'
import { typeName } from '../../core/trade/doctypes'
import { byKeys, mayClick, onClick } from '../../core/ui/actions'
import { openDialogs } from '../../core/ui/dialogs'
import { CO, fdate, S, SET } from '../../core/ui/state'
import { today } from '../../core/values/dates'
import { type Html, html, typed } from '../../core/values/html'
import { newDoc } from '../../documents/editor/draft.view'
import { LAY } from '../../shell/layout.view'
import { SHORTCUTS } from '../../shell/menu/keys.view'
import { go, mayOpen } from '../../shell/menu/menu.view'
import { search } from '../../shell/menu/search.view'
import { onReport } from '../../shell/reportlinks.view'
import { logout } from '../../shell/users/signin.view'
import { newestDocs } from './figures.view'

// The home page that is used by keys: each button tells its own.

/** A key, what it leads to, and `onClick(…)`; nothing where that isn't there. */
type Item = readonly [key: string, label: string, on: Html | false]

/**
 * Gives false for a screen that may not be opened, which is how an Item says that it isn't there.
 */
const to = (view: string) => mayOpen(view) && onClick(go, view)
const toBooks = (tab: string) => mayOpen('books') && onClick(goToBooks, tab)

/**
 * Built at each drawing, so rights are asked anew. A letter may stand only once over all groups,
 * must not be K or G, which install() uses, and must occur in its label for drawLabel() to
 * underline it.
 */
const GATEWAY = (): { title: string; items: Item[] }[] => [
  {
    title: 'MASTERS',
    items: [
      ['C', 'Create customer / supplier / item', to('cust')],
      ['A', 'Alter (item list)', to('items')],
      ['H', 'Chart of accounts', toBooks('coa')],
    ],
  },
  {
    title: 'TRANSACTIONS',
    items: [
      ['V', 'Vouchers / documents', to('sales')],
      ['P', 'Purchases', to('purch')],
      ['E', 'Expenses', to('exp')],
      ['S', 'Stock & production', to('stock')],
      ['Y', 'Payroll', to('payroll')],
    ],
  },
  {
    title: 'REPORTS',
    items: [
      ['B', 'Balance sheet', onReport('bs')],
      ['L', 'Profit and loss', onReport('pl')],
      ['D', 'Day book / ledger', toBooks('ledger')],
      ['R', 'All reports', to('rep')],
    ],
  },
  { title: '', items: [['Q', 'Quit (log out)', currentUser() !== undefined && onClick(logout)]] },
]

/**
 * F1 is left out because it opens the help. F8 asks for no right here and relies on the check in
 * offered().
 */
const GATEWAY_F = (): Item[] => [
  ['F2', 'Date / period', to('rep')],
  ['F4', 'Contra (transfer)', to('acc')],
  ['F5', 'Payment', to('pay')],
  ['F6', 'Receipt', to('pay')],
  ['F7', 'Journal', toBooks('vch')],
  ['F8', 'Sales', onClick(newDoc, 'TI')],
  ['F9', 'Purchase', mayOpen('purch') && onClick(newDoc, 'PB')],
  ['F10', 'Other vouchers', to('sales')],
]

/**
 * The first test drops what is false, so mayClick() is only asked about a real click.
 */
const offered = (items: readonly Item[]) => items.filter(([, , on]) => on && mayClick(on))

/** Underlines the letter that leads there. Other languages have it behind the label. */
function drawLabel(key: string, label: string) {
  // Once a label is translated, the English letter need not occur in it, so the key is written out
  // after it.
  if (said(label) !== label) return html`${label} <u>${key}</u>`
  // Finds the first place of the letter, whatever its case: H in "Chart of accounts" is at 1,
  // which gives C, an underlined h, and the rest. The key itself has to be a capital.
  const at = label.toUpperCase().indexOf(key)
  return html`${label.slice(0, at)}<u>${label[at]}</u>${label.slice(at + 1)}`
}

export function lHomeGateway() {
  const year = today().slice(0, 4)
  // Undefined while there is no document that the user may see; the line then shows a dash.
  const [last] = newestDocs()
  const told = [
    ['Current period', `${fdate(`${year}-01-01`)} – ${fdate(`${year}-12-31`)}`],
    ['Company', html`<b dir="auto">${typed(SET().name)}</b>`],
    ['Last entry', last ? `${typeName(CO(), last.type)} ${last.number}` : '—'],
  ] as const
  // Groups are filtered before they are drawn, so one without a usable entry leaves no heading
  // behind.
  return html`
    <div class="gateway">
      <dl>${told.map(([name, value]) => html`<dt class="muted small">${name}</dt><dd><bdi>${value}</bdi></dd>`)}</dl>
      <section class="card" aria-label="Gateway of Quarlo">
        <header><h2>Gateway of Quarlo</h2></header>
        ${GATEWAY().map(({ title, items }) => {
          const shown = offered(items)
          return (
            shown.length > 0 &&
            html`${title && html`<h3 class="muted small">${title}</h3>`}${shown.map(
              ([key, label, on]) =>
                html`<button class="entry" ${byKeys(key)} ${on}><span>${drawLabel(key, label)}</span></button>`,
            )}`
          )
        })}
      </section>
      <div>${offered(GATEWAY_F()).map(([key, label, on]) => html`<button class="btn" ${byKeys(key)} ${on}><b>${key}</b> ${label}</button>`)}</div>
      <p class="muted small">Press the underlined letter or an F-key. Esc comes back here from any screen.</p>
    </div>`
}

/** Escape leaves a menu or a field first. */
const isFree = (target: Element) =>
  LAY() === 'gateway' &&
  !openDialogs().length &&
  !document.querySelector('.menu:popover-open') &&
  !target.closest('input, textarea, select, [contenteditable]')

/**
 * The click comes first, because the choice of company has to be open before it can take the
 * focus. Where either element is missing, that step does nothing.
 */
function openCompanies() {
  document.querySelector<HTMLElement>('.own')?.click()
  document.getElementById('wsSel')?.focus()
}

export function install() {
  // Escape is also left alone on the dashboard, where there is nothing to go back to.
  SHORTCUTS.push(
    { keys: 'Escape', when: target => isFree(target) && S.view !== 'dash', run: () => go('dash') },
    // As its top bar tells.
    { keys: 'K', when: isFree, run: openCompanies },
    { keys: 'G', when: isFree, run: search },
  )
}
