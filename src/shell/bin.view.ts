import { type Access, refusal } from '../core/access/access'
import { inText, kindOf, knowing, type Name, reading, TABLES, writing } from '../core/kinds/collections'
import { purgeRecord, restoreRecord } from '../core/kinds/recordbin'
import { byId } from '../core/records/records'
import { action, onClick, ROW } from '../core/ui/actions'
import { attempt } from '../core/ui/attempt'
import { askConfirm, toast } from '../core/ui/dialogs'
import { list } from '../core/ui/list/list'
import { CO, S } from '../core/ui/state'
import { type Html, html, typed } from '../core/values/html'
import { ebOn } from './layout.view'
import { type Act, go, NAV, navEntry, VIEW_PARENT, VIEWS, viewMod } from './menu/menu.view'

/** Deleted records of which the user may know, the newest first. */
const binned = () =>
  CO()
    .binRec.filter(({ tb, rec }) => TABLES.includes(tb) && !refusal(reading(tb)) && !refusal(knowing(tb, rec)))
    .reverse()

const entryAccess = (id: string): Access => {
  const entry = byId(CO().binRec, id)
  return entry ? { ...writing(entry.tb), ...knowing(entry.tb, entry.rec) } : {}
}

export const rxRestore = action('rxRestore', entryAccess, (id: string) => {
  restoreRecord(CO(), id)
  toast('Restored', 'ok')
})

export const rxPurge = action(
  'rxPurge',
  id => ({ right: 'del', ...entryAccess(id) }),
  async (id: string) => {
    const company = CO()
    const { label = '' } = byId(company.binRec, id) ?? {}
    if (await askConfirm('Delete this record for good? This cannot be undone.', 'Delete for good', typed(label)))
      purgeRecord(company, id)
  },
)

const binList = list({
  key: 'binned',
  title: 'Other records',
  // Each shows only to those who may know of its kind.
  view: [],
  heading: true,
  rows: binned,
  columns: [
    { key: 'label', label: 'Record', value: ({ label }) => label, draw: label => html`<b>${label}</b>`, room: 2 },
    { key: 'kind', label: 'Kind', words: true, value: ({ tb }) => kindOf(tb).many },
    { key: 'deletedAt', label: 'Deleted', kind: 'date', value: ({ deletedAt }) => deletedAt },
  ],
  actions: [
    { key: 'restore', label: 'Restore', icon: 'rotate-ccw', on: onClick(rxRestore, ROW) },
    { key: 'purge', label: 'Delete for good', icon: 'trash-2', on: onClick(rxPurge, ROW) },
  ],
  empty: 'The recycle bin is empty',
})

/** What stands in the recycle bin, in module order: how much the user may see of it, and a card that shows it. */
export const binCards: { count: () => number; draw: () => Html }[] = []

/** What stands above them, also while the bin is empty. */
export const binTop: (() => Html | false)[] = []

declare module '../core/ui/state' {
  interface ScreenState {
    /** The screen from which the recycle bin was opened: there it belongs. */
    binOf?: string
  }
}

const openBin = action('openBin', {}, () => {
  S.binOf = S.view
  go('bin')
})

/** Leads to the recycle bin from a list. One that names its records only does while some of them are there. */
export function binAct(name?: Name): Act | false {
  if (name && !binned().some(({ tb }) => tb === name)) return false
  const count = binCards.reduce((sum, card) => sum + card.count(), 0)
  // Where it always is, others are needed more often.
  return { label: `Recycle bin (${count})`, on: onClick(openBin), ...(!name && { rare: true }) }
}

export function install() {
  binCards.push({ count: () => binned().length, draw: binList.draw })
  VIEW_PARENT.bin = () => viewMod(S.binOf ?? 'sales')
  NAV.push({
    k: 'bin',
    n: 'Recycle bin',
    ic: '🗑',
    c: '#475569',
    sub: 'Deleted documents stay here until you remove them for good',
  })
  VIEWS.bin = () => {
    const from = navEntry(S.binOf ?? (ebOn() ? 'ebdocs' : 'sales'))
    const cards = binCards.map(({ count, draw }) => attempt(() => count() > 0 && draw())).filter(Boolean)
    const empty = html`<section class="card"><div class="empty"><p>The recycle bin is empty</p></div></section>`
    return {
      title: 'Recycle bin',
      sub: navEntry('bin')?.sub,
      acts: [from !== undefined && { label: `Back to ${inText(from.n)}`, on: onClick(go, from.k) }],
      html: html`${binTop.map(attempt)}${cards.length ? cards : empty}`,
    }
  }
}
