import { action, onClick } from '../../core/ui/actions'
import { type Adding, toAdd } from '../../core/ui/list/list'
import { F, S } from '../../core/ui/state'
import { drawTabs } from '../../core/ui/tabs'
import { type Html, html } from '../../core/values/html'
import { go, NAV, VIEWS } from '../../shell/menu/menu.view'
import { reportAct } from '../../shell/reportlinks.view'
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
  /** What its main button begins, where that isn't a journal voucher. */
  add?: () => Adding
}

/** In the order of the tab row. */
export const BOOK_TABS: BookTab[] = []

export const inCard = (tabs: Html, content: Html) => html`
  <section class="card">${tabs}<div class="in stack" role="tabpanel">${content}</div></section>`

const showTab = action('booksTab', {}, (key: string) => {
  S.booksTab = key
})

/** A button on a tab that opens a report. */
export function drawToReport(...report: Parameters<typeof reportAct>): Html | false {
  const act = reportAct(...report)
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
    const add = toAdd(open ?? {})
    return {
      acts: [
        ...(add ? [add] : []),
        {
          label: '+ Journal voucher',
          look: add ? undefined : 'pri',
          keys: 'Alt+J',
          on: onClick(voucherDialog.open, '', 'JV'),
        },
        reportAct('Trial balance', 'tb'),
        reportAct('Balance sheet', 'bs'),
        reportAct('Profit & loss', 'pl_acc'),
      ],
      html: html`${open?.draw(drawTabs(tabs, open.key, showTab))}`,
      fill: open?.fill,
    }
  }
}
