/*
 * Fills the search window with its groups of rows. install() pushes one entry for each group into
 * finders, and the entry's find gets the typed text and gives back the rows to show. Favourites,
 * saved views and actions answer with or without text, recent things and the row for the open
 * screen only while nothing is typed, and places only once something is. The rows are built at
 * each call, so they follow the current company, screen and preferences.
 */
import { voucherDialog } from '../books/accounting/vouchers.view'
import { onClick } from '../core/ui/actions'
import { darkWanted, UIP } from '../core/ui/prefs'
import { CO, F, S } from '../core/ui/state'
import { newDoc } from '../documents/editor/draft.view'
import { defSale } from '../documents/making'
import { expModal } from '../finance/expenses/expense.view'
import { readDocModal } from '../insights/reading.view'
import { itemDialog } from '../inventory/items/itemdialog.view'
import { partyDialog } from '../parties/partydialog.view'
import { employeeDialog } from '../payroll/screens/employee.view'
import { backup } from '../shell/data/backup.view'
import { favToggle, isFavourite } from '../shell/menu/favourites.view'
import { LETTERS } from '../shell/menu/letters.view'
import { navEntry } from '../shell/menu/menu.view'
import { usableItems } from '../shell/menu/menubar.view'
import { type Found, finders, fitting } from '../shell/menu/search.view'
import { setMode } from '../shell/settings/screen.view'
import { help, keysHelp } from './help.view'
import { recentDocs, recentScreens, screensOf } from './recent.view'
import { findRecords } from './records.view'
import { savedViews, viewSave } from './savedviews.view'
import { additions, beginIn, places } from './screens.view'

/** What can be done, the most usual first. */
function commands(): Found[] {
  // beginIn() gives a list, and each way in it becomes a command of that name; an empty list
  // leaves the command out.
  const begin = (name: string, screen: string, list: string) => beginIn(screen, list).map(way => ({ name, ...way }))
  // Arguments are worked out now, not at the click: while dark is wanted, the last command carries
  // 'light', and the other way round.
  return [
    { name: 'New sales invoice', on: onClick(newDoc, defSale(CO())), keys: 'Alt+N' },
    { name: 'New purchase bill', on: onClick(newDoc, 'PB'), keys: 'Alt+P' },
    { name: 'New expense', on: onClick(expModal), keys: 'Alt+E' },
    ...(F('docread') ? [{ name: 'Read a supplier invoice / receipt', on: onClick(readDocModal) }] : []),
    ...begin('New work order', 'mfg', 'wo'),
    ...begin('New subscription', 'subs', 'subs'),
    ...begin('New appointment', 'ops2', 'ap'),
    { name: 'Download a backup', on: onClick(backup) },
    ...(navEntry(S.view) ? [{ name: 'Save this view', on: onClick(viewSave) }] : []),
    { name: 'Keyboard shortcuts', on: onClick(keysHelp), keys: '?' },
    { name: 'Help for this page', on: onClick(help), keys: 'F1' },
    { name: 'Switch light / dark', on: onClick(setMode, darkWanted() ? 'light' : 'dark') },
  ]
}

/** What else is done somewhere in the program. */
function otherCommands(): Found[] {
  // A letter without a `when` yields undefined here and stays; only one whose `when` says false is
  // dropped.
  return [
    { name: 'New customer', on: onClick(partyDialog.c.open) },
    { name: 'New supplier', on: onClick(partyDialog.s.open) },
    { name: 'New item', on: onClick(itemDialog.open) },
    { name: 'New employee', on: onClick(employeeDialog.open) },
    { name: 'New journal voucher', on: onClick(voucherDialog.open, '', 'JV') },
    ...LETTERS.filter(({ when }) => when?.() !== false).map(({ label, on }) => ({ name: label, on })),
    ...usableItems().map(({ label, on, keys }) => ({ name: label, on, keys })),
    ...additions(),
  ]
}

/** Makes the open screen a favourite, or no longer one. */
function thisScreen(): Found[] {
  // The mark shows what a click leads to, not what is: ☆ for a favourite that would be removed, ★
  // for a screen that would be added. A view without a menu entry has no row.
  const entry = navEntry(S.view)
  if (!entry) return []
  const isOne = isFavourite(entry.k)
  const name = isOne ? `Remove ${entry.n} from favourites` : `Add ${entry.n} to favourites`
  return [{ name, mark: isOne ? '☆' : '★', on: onClick(favToggle, entry.k) }]
}

/**
 * To be called once, since each call pushes the whole set of groups again.
 */
export function install() {
  // Turns a plain list into a finder. Once something is typed, the list isn't even built.
  const whileEmpty = (find: () => readonly Found[]) => (typed: string) => (typed ? [] : find())
  finders.push(
    {
      title: 'Favourites',
      // The rows are copied to get their star, so those from screensOf() keep their own mark.
      find: typed => fitting(typed, screensOf(UIP().fav)).map(found => ({ ...found, mark: '★' })),
    },
    { title: 'Saved views', find: typed => fitting(typed, savedViews()) },
    { title: 'Recently opened', find: whileEmpty(recentDocs), most: 5 },
    { title: 'Recent screens', find: whileEmpty(recentScreens), most: 5 },
    { title: 'Go to', find: typed => (typed ? fitting(typed, places()) : []), most: 10 },
    {
      title: 'Actions',
      // Without text only the usual commands stand here; the rarer ones join in once something is
      // typed, after the usual ones.
      find: typed => fitting(typed, typed ? [...commands(), ...otherCommands()] : commands()),
      most: 8,
    },
    { title: 'This screen', find: whileEmpty(thisScreen) },
    { title: 'Records', find: findRecords, none: 'Nothing found' },
  )
}
