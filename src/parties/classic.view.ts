/*
 * Builds two plain lists of parties, one for customers and one for suppliers, and hangs each below
 * the menu entry of its side. One builder makes both, so they differ in side, title and sorting
 * key. Rows are read from the current company through functions, not kept here.
 */
import { qfmt } from '../core/money/money'
import { partyList, type Side } from '../core/trade/doctypes'
import type { Party } from '../core/trade/parties'
import { inCategory } from '../core/ui/list/filters'
import { list } from '../core/ui/list/list'
import { CO, wordsOf } from '../core/ui/state'
import { VIEW_PARENT, VIEWS } from '../shell/menu/menu.view'
import { ebDef } from '../shell/sorting.view'

// The older lists of parties: a line each, by category. They open where their keys are named.

const listFor = (side: Side, title: string, sorting: string) =>
  list<Party>({
    key: `eb${sorting}`,
    title,
    of: partyList(side),
    rows: () => CO()[partyList(side)],
    order: () => ebDef(sorting, { by: 'group', down: false }),
    hint: 'Search',
    columns: [
      {
        key: 'group',
        label: 'Category',
        // A category of nothing but spaces counts as none: " Trade " becomes "Trade", while "  "
        // is trimmed to an empty text and gives "Uncategorized".
        value: ({ group }) => group?.trim() || 'Uncategorized',
        // Has to ask the same as the line above, so that it is true exactly where the program's
        // own word takes the place of an entered one.
        words: ({ group }) => !group?.trim(),
      },
      { key: 'name', label: side === 'c' ? 'Customer' : 'Supplier', value: ({ name }) => name, room: 3 },
      { key: 'code', label: 'Code', value: ({ code }) => code, hidden: true },
      { key: 'phone', label: 'Tel', kind: 'code', value: ({ phone }) => phone },
      { key: 'email', label: 'Email', value: ({ email }) => email, room: 2 },
      { key: 'taxId', label: 'Tax number', value: ({ taxId }) => taxId, hidden: true },
      { key: 'ship', label: 'Ship To #2', value: ({ ship }) => ship?.split('\n')[0], room: 2, extra: true },
    ],
    filters: [inCategory(() => CO()[partyList(side)], 'group')],
    foot: 'Click a row to select it, double-click to open it.',
    empty: 'No records',
  })

const customers = listFor('c', 'Customer List', 'cust')
const suppliers = listFor('s', 'Supplier List', 'supp')

export function install() {
  for (const [parent, shown] of [['cust', customers] as const, ['supp', suppliers] as const]) {
    VIEW_PARENT[shown.key] = parent
    // A function, so title, counts and rows are worked out when the view is asked for. The
    // subtitle sets the rows found against all rows, such as 3 of 12.
    VIEWS[shown.key] = () => ({
      title: wordsOf(shown.title),
      sub: `${qfmt(CO(), shown.found().length)} of ${qfmt(CO(), shown.rows().length)}`,
      fill: true,
      html: shown.draw(),
    })
  }
}
