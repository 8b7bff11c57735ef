import { refusal } from '../core/access/access'
import { kindOf, knowing, type Name, TABLES } from '../core/kinds/collections'
import { type AnyRecord, calledAs, recordName, recordsOf } from '../core/kinds/references'
import { aheadUnseen } from '../core/records/ahead'
import { plainLetters, seeker, sortedBy } from '../core/records/find'
import { hasPrices, T, typeName } from '../core/trade/doctypes'
import type { Doc } from '../core/trade/documents'
import { type Expense, expTotals } from '../core/trade/expenses'
import { totalsOf } from '../core/trade/figures'
import { custBalance, suppBalance } from '../core/trade/parties'
import { type Action, mayClick, onClick } from '../core/ui/actions'
import { matches, textOf } from '../core/ui/forms/choose'
import { recordEditors } from '../core/ui/forms/records'
import { CO, money } from '../core/ui/state'
import { typed } from '../core/values/html'
import { moduleOf } from '../documents/access.view'
import { preview } from '../documents/output/preview.view'
import { projOpen } from '../projects/dialogs.view'
import { rbOpen } from '../reports/builder/builder.view'
import { opened } from '../reports/table.view'
import { sjOpen } from '../service/job.view'
import { mayView, navEntry } from '../shell/menu/menu.view'
import type { Found } from '../shell/menu/search.view'
import { tkOpen } from '../support/ticket.view'
import { listed } from './screens.view'

interface Often {
  of: Name
  /** How many are shown. */
  most: number
  /** The fields that tell one from others, where that aren't those of its kind. */
  tell?: readonly string[]
  amount?: (record: never) => string | false
}

/** What is sought every day, in its order. */
const OFTEN: Often[] = [
  {
    of: 'docs',
    most: 12,
    amount: (doc: Doc) => hasPrices(doc) && money(totalsOf(CO(), doc).total, doc.cur),
  },
  {
    of: 'expenses',
    most: 8,
    tell: ['payee', 'category'],
    amount: (expense: Expense) => money(expTotals(CO(), expense).total),
  },
  { of: 'customers', most: 6, amount: ({ id }: AnyRecord) => money(custBalance(CO(), id)) },
  { of: 'suppliers', most: 6, amount: ({ id }: AnyRecord) => money(suppBalance(CO(), id)) },
  { of: 'items', most: 6, amount: ({ price }: AnyRecord) => money(price) },
  { of: 'employees', most: 5 },
]
const MOST = 5

/** The screen that a record belongs to: who can't open that doesn't find it. */
const screenOf = (of: Name, record: AnyRecord) =>
  of === 'docs' ? moduleOf(String(record.type)) : (kindOf(of).modules.split(' ')[0] ?? '')

export const mayFind = (of: Name, record: AnyRecord) =>
  mayView(screenOf(of, record)) && !refusal(knowing(of, record)) && !kindOf(of).past?.(CO(), record as never)

/** What has a page of its own, where all that belongs to it is seen. */
const PAGES: Partial<Record<Name, Action<(id: string) => unknown>>> = {
  docs: preview,
  projects: projOpen,
  myReports: rbOpen,
  svcJobs: sjOpen,
  tickets2: tkOpen,
}

/** Whoever may change a record gets its editor, and others see what it says. */
function openerOf(of: Name, record: AnyRecord): Pick<Found, 'on' | 'at'> | undefined {
  const own = PAGES[of] ?? recordEditors.get(of)?.open
  const editor = own && onClick(own, record.id)
  const on = editor && mayClick(editor) ? editor : opened(of, record.id)
  return on ? { on } : listed(of, recordName(record))
}

/** What can be opened and is called somehow. The date of a payment is no name. */
const others = () =>
  TABLES.filter(of => {
    const [first] = recordsOf(CO(), of)
    if (!first || OFTEN.some(({ of: often }) => often === of)) return false
    return recordName({ ...first, period: '', date: '', id: '' }) !== '' && openerOf(of, first) !== undefined
  })

export function asFound(of: Name, record: AnyRecord): Found[] {
  const opener = openerOf(of, record)
  if (!opener) return []
  const type = of === 'docs' ? String(record.type) : ''
  const { tell = kindOf(of).tell ?? [], amount } = OFTEN.find(often => often.of === of) ?? {}
  return [
    {
      name: typed(calledAs(CO(), of, record)),
      note: typed(
        tell
          .flatMap(field => record[field] || [])
          .slice(0, 2)
          .join(' · '),
      ),
      kind: type ? [typeName(CO(), type), T[type]?.c ?? ''] : [kindOf(of).one, navEntry(screenOf(of, record))?.c ?? ''],
      ...opener,
      amount: amount?.(record as never) || undefined,
    },
  ]
}

/** Records of all kinds. What is called so comes before what only mentions it. */
export function findRecords(typed: string): Found[] {
  if (!typed) return []
  const isCalled = seeker(typed)
  const found = [...OFTEN, ...others().map(of => ({ of, most: MOST }))].flatMap(({ of, most }) =>
    matches([of], typed, most, record => mayFind(of, record)).map(({ record }) => ({ of, record })),
  )
  const isMentioned = ({ record }: { record: AnyRecord }) => Number(!isCalled(plainLetters(recordName(record))))
  return sortedBy(found, isMentioned, false).flatMap(({ of, record }) => asFound(of, record))
}

export function install() {
  for (const { of } of OFTEN) aheadUnseen(of, (_, record) => textOf(of, record as unknown as AnyRecord))
}
