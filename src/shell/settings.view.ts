import { type Html, html } from '../core/html'
import { action } from '../core/ui/actions'
import { attempt } from '../core/ui/attempt'
import { F, KEPT, S } from '../core/ui/state'
import { drawTabs } from '../core/ui/tabs'
import { NAV, VIEWS } from './menu.view'

declare module '../core/ui/state' {
  interface ScreenState {
    /** The open tab of Settings. */
    setTab?: string
  }
}

export interface SettingsTab {
  key: string
  title: string
  /** The switch that it needs. */
  feature?: string
}

/** In the order of the tab row. */
export const SET_TABS: SettingsTab[] = [
  { key: 'users', title: 'Users & permissions' },
  { key: 'data', title: 'Backup & data' },
]

/** What stands on the tabs, in module order. */
export const SET_CARDS: { tab: string; draw: () => Html | false }[] = []

const setTab = action('setTab', {}, (key: string) => {
  S.setTab = key
})

const shownTabs = () => SET_TABS.filter(({ feature }) => !feature || F(feature))

/** The cards of a tab without the frame around them. */
export const drawTab = (key: string) => SET_CARDS.filter(({ tab }) => tab === key).map(({ draw }) => attempt(draw))

export function install() {
  KEPT.push('setTab')
  NAV.push({
    k: 'set',
    n: 'Settings',
    ic: '⚙',
    c: '#475569',
    sub: 'Company, features, document options, numbering, payroll, POS, users and backup',
  })
  VIEWS.set = () => {
    const tabs = shownTabs()
    const open = tabs.find(({ key }) => key === S.setTab) ?? tabs[0]
    return {
      html: html`
        <section class="card">
          ${drawTabs(tabs, open?.key, setTab)}
          <div class="in stack" role="tabpanel" aria-label="${open?.title}" id="tab-${open?.key}">${open && drawTab(open.key)}</div>
        </section>`,
    }
  }
}
