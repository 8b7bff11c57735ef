import { demand } from '../core/access/access'
import { audit } from '../core/audit'
import type { Company } from '../core/company'
import { halfCoin, inCoins, plain, qfmt } from '../core/money/money'
import { derivedFor } from '../core/records/derived'
import { byId, choose, whole } from '../core/records/records'
import { firstSettings, type Settings } from '../core/settings/settings'
import { unitsOf, uomF } from '../core/stock/items'
import { madeFor } from '../core/stock/orders'
import { type Doc, type DocLine, lineCalc, live, rate } from '../core/trade/documents'
import { datedIn } from '../core/trade/turnover'
import { num } from '../core/values/values'
import { type Doubt, docChecks, docFinishers } from '../documents/storing'
import { type Arrived, NOTHING, onLines, type Part, partsOf, toQty } from './arrived'
import { isOrder, poReceived } from './receipts'

declare module '../core/settings/settings' {
  interface Settings {
    /** Whether a bill is doubted that doesn't match its order and what arrived. */
    threeWay: boolean
    /** Percent that a bill's prices may lie above those of the order. */
    matchTol: number
  }
}
firstSettings({ threeWay: false, matchTol: 1 })

declare module '../core/trade/documents' {
  interface Doc {
    /** What didn't match when the bill was saved all the same. */
    matchNote?: string
  }
}

/** A line of a purchase order, beside what arrived and what was billed of it. All in the unit of that line. */
export interface MatchRow {
  id: string
  order: Doc
  line: DocLine
  ord: number
  rec: number
  bil: number
  /** Prices in the company's currency. The second is 0 where nothing was billed. */
  poUnit: number
  bUnit: number
  /** What is wrong. */
  iss: string[]
  st: MatchState
  /** What was paid more than ordered, for all that was billed. */
  ppv: number
}

export const MATCH_ST = { Problem: '#dc2626', Matched: '#15803d', Part: '#2563eb', Open: '#64748b' } as const
export type MatchState = keyof typeof MATCH_ST

/** Whether a price lies so far above the one on the order that somebody should ask. */
const isAbove = (company: Company, price: number, ordered: number) =>
  price > ordered * (1 + num(company.settings.matchTol) / 100) + halfCoin(company)

const netOf = (company: Company, doc: Doc, line: DocLine) => lineCalc(line, doc.taxInc).net * rate(company, doc)

/** What was ordered, without what documents say between their lines. */
const goods = ({ lines }: Doc) => lines.filter(({ qty }) => num(qty) > 0)

const billed = (company: Company, bill: Doc): Arrived[] =>
  goods(bill).map(line => ({ ...line, value: netOf(company, bill, line) }))

/** What was billed for an order, on all of its bills or on all but one. */
const billedFor = (company: Company, order: Doc, except = '') =>
  madeFor(company, order, doc => doc.type === 'PB' && live(doc) && doc.id !== except).flatMap(bill =>
    billed(company, bill),
  )

export const poBilled = (company: Company, order: Doc) => onLines(order, billedFor(company, order))

function matchOrder(company: Company, order: Doc): MatchRow[] {
  const received = poReceived(company, order)
  const bills = poBilled(company, order)
  return order.lines.flatMap((line, at) => {
    const [ord, rec] = [toQty(num(line.qty)), received[at] ?? 0]
    if (ord <= 0) return []
    const { qty: bil, value } = bills[at] ?? NOTHING
    const [poUnit, bUnit] = [netOf(company, order, line) / num(line.qty), bil && value / bil]
    const iss = [
      bil > rec && `billed ${qfmt(company, bil - rec)} more than received`,
      bil > ord && 'billed more than ordered',
      rec > ord && 'received more than ordered',
      bil > 0 &&
        isAbove(company, bUnit, poUnit) &&
        `bill price ${plain(company, bUnit)} above order price ${plain(company, poUnit)}`,
    ].filter(issue => issue !== false)
    const st = iss.length ? 'Problem' : !bil && !rec ? 'Open' : bil >= ord && rec >= ord ? 'Matched' : 'Part'
    const ppv = inCoins(company, bil && (bUnit - poUnit) * bil)
    return { id: `${order.id} ${at}`, order, line, ord, rec, bil, poUnit, bUnit, iss, st, ppv }
  })
}

/** The lines of all purchase orders of some days. */
export const matchRows = derivedFor((company, from: string, to: string): readonly MatchRow[] =>
  datedIn(company.docs, from, to)
    .filter(isOrder)
    .flatMap(order => matchOrder(company, order)),
)

/** The same for a screen: orders for which nothing has come yet stand behind the others. */
export const rowsToCheck = derivedFor((company, from: string, to: string): readonly MatchRow[] => {
  const rows = matchRows(company, from, to)
  return [...rows.filter(({ st }) => st !== 'Open'), ...rows.filter(({ st }) => st === 'Open')]
})

/** What of a bill doesn't match the order that it was made from, and what arrived. */
export function billMatchIssues(company: Company, bill: Doc): string[] {
  const order = bill.type === 'PB' ? byId(company.docs, bill.from) : undefined
  if (!isOrder(order)) return []
  const [others, own] = [billedFor(company, order, bill.id), billed(company, bill)]
  const all = onLines(order, [...others, ...own])
  const parts = partsOf(order, [...others, ...own]).slice(others.length)
  const received = poReceived(company, order)

  const strange = own
    .filter((_, at) => !parts[at]?.length)
    .map(({ desc }) => `${desc || 'A line'} is not on the order ${order.number}`)
  const prices = own.flatMap((line, number) => {
    const places = parts[number] ?? []
    if (!places[0]) return []
    // A carton may be billed in pieces.
    const perUnit = uomF(order.lines[places[0].at] ?? {}) / unitsOf(line)
    const price = (line.value ?? 0) * perUnit
    const agreed = agreedFor(company, order, places) * perUnit
    if (!isAbove(company, price, agreed)) return []
    return `${line.desc || 'Line'}: price ${plain(company, price)} is above the order price ${plain(company, agreed)}`
  })
  const touched = new Set(parts.flat().map(({ at }) => at))
  const quantities = order.lines.flatMap(({ desc }, at) => {
    const [qty, came] = [all[at]?.qty ?? 0, received[at] ?? 0]
    if (!touched.has(at) || qty <= came) return []
    return `${desc || 'Line'}: billing ${qfmt(company, qty)} but only ${qfmt(company, came)} received (goods received notes)`
  })
  return [...strange, ...prices, ...quantities]
}

/** What an order says that goods cost, which may stand on several of its lines, each with its price. */
const agreedFor = (company: Company, order: Doc, parts: readonly Part[]) =>
  parts.reduce((sum, { at, units }) => {
    const line = order.lines[at] as DocLine
    return sum + (netOf(company, order, line) * units) / (unitsOf(line) || 1)
  }, 0)

/** What a bill is doubted for, where the company wants that. */
const problems = (company: Company, doc: Doc) =>
  company.settings.threeWay && !doc.draftOnly && doc.status !== 'cancelled' ? billMatchIssues(company, doc) : []

function doubtBill(company: Company, bill: Doc): Doubt | undefined {
  const details = problems(company, bill)
  if (details.length)
    return { question: 'Three-way matching found:', details, logged: 'Bill saved with matching problems' }
}

/** The note goes when the problem does. */
function noteProblems(company: Company, doc: Doc) {
  const found = problems(company, doc)
  if (found.length) doc.matchNote = found.join('; ')
  else delete doc.matchNote
}

export const CHOOSING = { admin: 'Only an Admin can change this' }

/** Changes what purchases are checked for. */
export function procSet(company: Company, changes: Partial<Settings>) {
  demand(CHOOSING)
  whole(company, () => {
    choose(company, changes)
    for (const [key, value] of Object.entries(changes)) audit(company, 'Procurement setting', `${key} = ${value}`)
  })
}

export function install() {
  docChecks.push(doubtBill)
  docFinishers.push(noteProblems)
}
