import { type Access, refusal } from '../../core/access/access'
import { action, onClick } from '../../core/ui/actions'
import { drawFigures } from '../../core/ui/figures'
import { type Adding, toAdd } from '../../core/ui/list/list'
import { CO, F, money, S } from '../../core/ui/state'
import { drawTabs } from '../../core/ui/tabs'
import { windowHeight } from '../../core/ui/width'
import { monthEnd, today } from '../../core/values/dates'
import { type Html, html } from '../../core/values/html'
import { type Act, go, mayOpen, NAV, type ScreenView, VIEWS } from '../../shell/menu/menu.view'
import { reportAct } from '../../shell/reportlinks.view'
import { activeEmps, canPay } from '../employees'
import { hrAlerts } from '../papers'
import { empBalance } from '../pay/calc'
import { fixedPay } from '../pay/components'
import { sheetMonth } from '../sheet/chosen.view'
import { employees } from './employees.view'

declare module '../../core/ui/state' {
  interface ScreenState {
    /** The open tabs of HR and of payroll. */
    hrTab?: string
    payTab?: string
  }
}

/** A part of one of the two screens about people: what they do, or what they earn. */
export interface StaffTab {
  key: string
  title: string
  area: 'hr' | 'payroll'
  /** Its place in the row of tabs. */
  order: number
  feature?: string
  /** Who sees it, where that isn't whoever sees the screen. */
  access?: Access
  /** Draws its card, below the row of tabs. Lists do so by themselves; `inCard` is for all else. */
  draw: (tabs: Html) => Html
  /** Takes the height of the window and scrolls inside. */
  fill?: true
  /** What its first button makes longer. On the screen of HR, that is the list of employees where none is named. */
  list?: { add?: () => Adding }
  acts?: () => (Act | Html | false)[]
}

export const STAFF_TABS: StaffTab[] = []

export const inCard = (tabs: Html, content: Html) => html`
  <section class="card">${tabs}<div class="in stack" role="tabpanel">${content}</div></section>`

const tabsOf = (area: StaffTab['area']) =>
  STAFF_TABS.filter(
    ({ access = {}, feature, ...tab }) => tab.area === area && (!feature || F(feature)) && !refusal(access),
  ).sort((a, b) => a.order - b.order)

const hrTab = action('hrTab', {}, (key: string) => {
  S.hrTab = key
})
const payTab = action('payTab', {}, (key: string) => {
  S.payTab = key
})

/** Opens a part of HR or payroll from anywhere. */
export const goToStaff = action(
  'goToStaff',
  (key: string) => {
    const { access, area = 'hr' } = STAFF_TABS.find(tab => tab.key === key) ?? {}
    return access ?? { view: area }
  },
  (key: string) => {
    const { area } = STAFF_TABS.find(tab => tab.key === key) ?? {}
    if (!area) return
    go(area)
    if (area === 'hr') hrTab(key)
    else payTab(key)
  },
)

function drawArea(
  area: StaffTab['area'],
  chosen: string | undefined,
  show: typeof hrTab,
): Pick<ScreenView, 'html' | 'fill'> & Pick<StaffTab, 'list'> & { acts: (Act | Html | false)[] } {
  const tabs = tabsOf(area)
  const open = tabs.find(({ key }) => key === chosen) ?? tabs[0]
  return {
    list: open?.list,
    acts: open?.acts?.() ?? [],
    html: html`${open?.draw(drawTabs(tabs, open.key, show))}`,
    fill: open?.fill,
  }
}

/** What the company and its people owe each other. */
function drawSums(): Html {
  const { employees } = CO()
  const active = activeEmps(CO())
  const balances = canPay() ? employees.map(({ id }) => empBalance(CO(), id)) : []
  const sum = (side: 1 | -1) => balances.reduce((total, balance) => total + Math.max(0, side * balance), 0)
  return drawFigures([
    { label: 'Active employees', value: String(active.length), note: `${employees.length - active.length} left` },
    ...(canPay()
      ? [
          {
            label: 'Monthly fixed payroll',
            value: money(active.reduce((total, employee) => total + fixedPay(employee), 0)),
            note: 'plus hourly / daily staff',
          },
          { label: 'Advances outstanding', value: money(sum(-1)), note: 'employees owe company' },
          { label: 'Salaries payable', value: money(sum(1)), note: 'company owes employees' },
        ]
      : []),
  ])
}

export function install() {
  NAV.push(
    {
      k: 'hr',
      n: 'HR Management',
      ic: '☺',
      c: '#c026d3',
      f: 'hr',
      sub: 'Employees, attendance & timesheets, leave, documents, recruitment, reviews, training',
      counted: 'papers that expire',
      count: () => hrAlerts(CO(), today()).length,
    },
    {
      k: 'payroll',
      n: 'Payroll Management',
      ic: '$',
      c: '#7c3aed',
      f: 'hr',
      sub: 'Payroll dashboard, run payroll, salary sheet, employee dues, gratuity, payroll settings',
    },
  )
  VIEWS.hr = () => {
    const { list, ...area } = drawArea('hr', S.hrTab, hrTab)
    return {
      ...area,
      acts: [
        list ? toAdd(list) : !refusal({ edit: 'hr' }) && toAdd(employees),
        ...area.acts,
        mayOpen('payroll') && { label: 'Payroll →', on: onClick(go, 'payroll') },
      ],
      // In a low window, rows need the room more.
      html: html`${!(area.fill && windowHeight() < 680) && drawSums()}${area.html}`,
    }
  }
  VIEWS.payroll = () => {
    const { list = {}, ...area } = drawArea('payroll', S.payTab, payTab)
    const period = { from: `${sheetMonth()}-01`, to: monthEnd(sheetMonth()) }
    return { ...area, acts: [toAdd(list), ...area.acts, reportAct('Payroll reports', 'payreg', period)] }
  }
}
