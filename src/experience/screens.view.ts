/*
 * Turns screens, their lists, the tabs of books, staff and settings, and the reports into search
 * entries that lead there on a click. The function lists is the common source: it flattens the
 * open screens into one row for each visible list, with the key and name of its screen, and the
 * functions for adding, finding and going read from it. Nothing is kept between calls, so the
 * entries follow the rights and features of the moment.
 */
import { BOOK_TABS, goToBooks } from '../books/accounting/books.view'
import { refusal } from '../core/access/access'
import type { Name } from '../core/kinds/collections'
import { onClick } from '../core/ui/actions'
import { listSeek } from '../core/ui/list/state'
import { showList } from '../core/ui/list/tabs'
import { CO, F } from '../core/ui/state'
import { goToStaff, STAFF_TABS } from '../payroll/screens/staff.view'
import { describe, reportMenu } from '../reports/reports'
import { openTabs } from '../reports/reports.view'
import { go, mayOpen, NAV, type NavEntry, navEntry } from '../shell/menu/menu.view'
import type { Found } from '../shell/menu/search.view'
import { tipOf } from '../shell/menu/toolsbox.view'
import { openRep } from '../shell/reportlinks.view'
import { openSettings, settingsTabs } from '../shell/settings.view'

export const asFound = (entry: NavEntry): Found => ({ name: entry.n, note: tipOf(entry), on: onClick(go, entry.k) })

/** The lists that share their screen with others. */
const lists = () =>
  NAV.filter(({ k }) => mayOpen(k)).flatMap(({ k, n, lists }) =>
    (lists?.() ?? []).filter(({ when }) => when?.() !== false).map(tab => ({ ...tab, screen: k, note: n })),
  )

/** What makes a list longer, on its screen. */
export function beginIn(screen: string, key: string): Pick<Found, 'on' | 'at'>[] {
  // Both keys must fit. A list that isn't open, has no add, or whose add gives nothing ends in an
  // empty array.
  const adding = lists()
    .find(tab => tab.screen === screen && tab.key === key)
    ?.list.add?.()
  return adding ? [{ on: adding.on, at: [screen, key] }] : []
}

/** What has no dialog of its own stands alone in its list. */
export function listed(of: Name, name: string): Pick<Found, 'on' | 'at'> | undefined {
  // Where several open lists show the same kind, the first in the order of the menu wins. With
  // none the result is undefined, and asFound for records then leaves the record out.
  const found = lists().find(({ list }) => list.of === of)
  return found && { on: onClick(listSeek, found.list.key ?? '', name), at: [found.screen, found.key] }
}

export const additions = (): Found[] =>
  lists().flatMap(({ screen, key, list, note }) => {
    const adding = list.add?.()
    return adding ? { name: adding.label, note, on: adding.on, at: [screen, key] as const } : []
  })

/** Every place to go to: screens, their parts, reports and the tabs of Settings. */
export function places(): Found[] {
  // A tab that names no feature and no access passes the first test and is asked about with empty
  // access. A feature that is off settles it before refusal is called.
  const isOn = ({ feature, access = {} }: { feature?: string; access?: object }) =>
    (!feature || F(feature)) && !refusal(access)
  // A list titled like its screen is left out, as it would repeat that name. Screens marked hide
  // get no entry themselves, but their lists do, since lists doesn't look at hide.
  return [
    ...NAV.filter(({ k, hide }) => !hide && mayOpen(k)).map(asFound),
    ...lists()
      .filter(({ title, note }) => title !== note)
      .map(({ screen, key, title, note }) => ({
        name: title,
        note,
        on: onClick(showList, screen, key),
        at: [screen] as const,
      })),
    ...(mayOpen('books') ? BOOK_TABS.filter(isOn) : []).map(({ key, title }) => ({
      name: title,
      note: navEntry('books')?.n,
      on: onClick(goToBooks, key),
    })),
    ...STAFF_TABS.filter(tab => isOn(tab) && mayOpen(tab.area)).map(({ key, title, area }) => ({
      name: title,
      note: navEntry(area)?.n,
      on: onClick(goToStaff, key),
    })),
    ...openTabs().map(({ title, view }) => ({ name: title, note: navEntry('rep')?.n, on: onClick(go, view) })),
    ...reportMenu(CO()).flatMap(({ title: group, reports }) =>
      reports.map(report => ({
        name: report.title,
        note: `Report · ${group} · ${describe(CO(), report)}`,
        on: onClick(openRep, report.key),
      })),
    ),
    ...(mayOpen('set') ? settingsTabs() : []).map(({ key, title }) => ({
      name: title,
      note: 'Settings',
      on: onClick(openSettings, key),
    })),
  ]
}
