import type { Company } from '../core/company'
import { put } from '../core/records/records'
import type { Cost } from '../core/sample/expenses'
import type { Deal } from '../core/sample/trade'
import { batchList } from '../core/stock/stock'
import type { Payment } from '../core/trade/payments'
import { addDays, addMonths, daysBetween, monthEnd, monthStart, today } from '../core/values/dates'
import { addToCart, contentOf, newSale, type PosSale, posTotals } from '../counter/cart'
import { type PosShift, takingsTo } from '../counter/shifts'
import { makeDocument } from '../documents/making'
import { storeDocument } from '../documents/storing'
import { transferStock } from '../inventory/entries'

/** What is sold in four weeks, on top of what the sample company sells: it feeds fourteen people. */
const WEEKS: [customer: string, hours: number, goods: Deal[3], salesperson: string][] = [
  ['cu0', 240, { it0: 10, it4: 30 }, 'sp1'],
  ['cu4', 0, { it0: 40, it1: 100 }, 'sp0'],
  ['cu1', 280, { it1: 20, it2: 40 }, 'sp0'],
  ['cu2', 0, { it0: 30, it3: 300, it4: 50 }, 'sp1'],
]

/** A year of sales, one a week, with more and more hours of work; and the goods for four weeks at once. */
export function deals(): Deal[] {
  const deals: Deal[] = []
  for (let week = 51; week > 0; week--) {
    const [customer, hours, goods, salesperson] = WEEKS[week % 4] as (typeof WEEKS)[number]
    const [day, paid] = [-7 * week, week > 4 ? 1 : week > 2 ? 0.5 : 0]
    const order = hours ? { ...goods, it5: Math.round(hours * (1.25 - week / 60)) } : goods
    deals.push(['TI', day, customer, order, salesperson, paid])
    if (week % 4) continue
    deals.push(['PB', day - 2, 'su0', { it0: [80, 375], it1: [120, 86], it4: [80, 18] }, '', paid])
    deals.push(['PB', day - 1, 'su1', { it3: [300, 8.7] }, '', paid])
  }
  return deals
}

/** The salaries of the months before the payroll was kept here. */
export const earlierSalaries = (): Cost[] =>
  Array.from({ length: 9 }, (_, i) => {
    const day = daysBetween(today(), monthEnd(addMonths(monthStart(today()), i - 11)))
    return [day, 'Salaries & wages', '', 'Staff salaries', { 'Salaries of the month': [1, 84_350] }, 'acBank', true]
  })

/** What the showroom sells, and how much of it was brought there. */
const SHOWROOM = { it0: 12, it1: 30, it3: 60 }

/** Yesterday's sales at the counter: an item, and how many of it. */
const SALES = [
  ['it0', 2, 'Cash'],
  ['it4', 5, 'Card'],
  ['it1', 1, 'Cash'],
  ['it3', 3, 'Card'],
] as const

/** A shift at the till of the showroom that ended with 5 less than there should be. */
export function till(company: Company) {
  for (const [itemId, qty] of Object.entries(SHOWROOM)) {
    const [{ batch } = { batch: '' }] = batchList(company, itemId)
    const date = addDays(today(), -30)
    transferStock(company, { itemId, qty, from: 'wh1', to: 'wh2', date, batch, note: '' })
  }
  const date = addDays(today(), -1)
  const sales = SALES.map(([itemId, qty, method]) => {
    const sale: PosSale = { ...newSale(), wh: 'wh2' }
    const item = company.items.find(({ id }) => id === itemId)
    if (item) addToCart(company, sale, item, qty)
    const { total } = posTotals(company, sale)
    const content = { ...contentOf(company, sale), date, due: date }
    const { id: doc } = storeDocument(company, { ...makeDocument(company, content.type, content), pos: true })
    const isCash = method === 'Cash'
    const accountId = takingsTo(company, isCash ? 'cashAcc' : 'cardAcc')
    const payment: Payment = { id: `dpos-${doc}`, docId: doc, date, amount: total, method, accountId, note: 'POS' }
    put(company, 'payments', payment)
    return { doc, cash: isCash ? total : 0, card: isCash ? 0 : total, total }
  })
  const [openCash, taken] = [500, sales.reduce((sum, { cash }) => sum + cash, 0)]
  const shift: PosShift = {
    ...{ id: 'dsh0', open: `${date}T08:00:00.000Z`, closed: `${date}T19:00:00.000Z`, openCash, sales },
    ...{ user: company.employees[3]?.name ?? '', counted: openCash + taken - 5, diff: -5 },
  }
  put(company, 'posShifts', shift)
}
