import { type Html, html } from '../../core/html'
import { action, onClick } from '../../core/ui/actions'
import { CO, F, S } from '../../core/ui/state'
import { drawTabs } from '../../core/ui/tabs'
import type { ReportFilter } from '../../reports/filter'
import { openRep } from '../../reports/open.view'
import { hasReport } from '../../reports/reports'
import { type Act, go, NAV, VIEWS } from '../../shell/menu.view'
import { voucherDialog } from './vouchers.view'

declare module '../../core/ui/state' {
  interface ScreenState {
    /** The open tab of the accountant's screen. */
    booksTab?: string
  }
}

export interface BookTab {
  key: string
  title: string
  /** The switch that it needs. */
  feature?: string
  /** Draws its card, below the row of tabs. Lists do so by themselves; `inCard` is for all else. */
  draw: (tabs: Html) => Html
  /** Takes the height of the window and scrolls inside. */
  fill?: true
}

/** In the order of the tab row. */
export const BOOK_TABS: BookTab[] = []

export const inCard = (tabs: Html, content: Html) => html`
  <section class="card">${tabs}<div class="in stack" role="tabpanel">${content}</div></section>`

const showTab = action('booksTab', {}, (key: string) => {
  S.booksTab = key
})

/** A button that opens a report, for whoever may have it. */
export const toReport = (label: string, key: string, filter: Partial<ReportFilter> = {}): Act | false =>
  hasReport(CO(), key) && { label, on: onClick(openRep, key, filter) }

/** The same on a tab. */
export function drawToReport(...report: Parameters<typeof toReport>): Html | false {
  const act = toReport(...report)
  return act && html`<button class="btn" ${act.on}>${act.label}</button>`
}

/** Opens the accountant's screen on a tab. */
export const goToBooks = action('goToBooks', { view: 'books' }, (key: string) => {
  go('books')
  showTab(key)
})

export function install() {
  NAV.push({
    k: 'books',
    n: 'Accounting',
    ic: '⚖',
    c: '#0f766e',
    sub: 'Chart of accounts, vouchers, ledgers, reconciliation, cheques and budgets',
    f: 'acct',
  })
  VIEWS.books = () => {
    const tabs = BOOK_TABS.filter(({ feature }) => !feature || F(feature))
    const open = tabs.find(({ key }) => key === S.booksTab) ?? tabs[0]
    return {
      acts: [
        { label: '+ Journal voucher', look: 'pri', keys: 'Alt+J', on: onClick(voucherDialog.open, '', 'JV') },
        toReport('Trial balance', 'tb'),
        toReport('Balance sheet', 'bs'),
        toReport('Profit & loss', 'pl_acc'),
      ],
      html: html`${open?.draw(drawTabs(tabs, open.key, showTab))}`,
      fill: open?.fill,
    }
  }
}
