/*
 * Sets what open sales orders hold against what is in stock, item by item. The open order lines
 * decide which items appear: they are grouped by item, and each group becomes a row with its sum
 * and the numbers of its orders.
 */
import type { Company } from '../../core/company'
import { byId } from '../../core/records/records'
import { stockQty } from '../../core/stock/stock'
import { groupBy } from '../../core/values/values'
import { soOpenLines } from '../../inventory/ordering/available'
import { numbers, type Report, texts } from '../report'
import { report } from '../reports'

function reserved(company: Company): Report {
  const items = groupBy(soOpenLines(company), ({ itemId }) => itemId)
  return {
    cols: [...texts('Code', 'Item'), ...numbers('In stock', 'Reserved', 'Free to sell'), ...texts('Sales orders')],
    rows: [...items].map(([itemId, lines]) => {
      // Lines whose item can't be found keep their row, with code and name empty.
      const { code, name } = byId(company.items, itemId) ?? {}
      // With 10 in stock and 12 held, 10 − 12 = −2 are free; the minus is kept on purpose.
      const [stock, held] = [stockQty(company, itemId), lines.reduce((sum, { qty }) => sum + qty, 0)]
      // An order with several lines for the same item is named once.
      const orders = [...new Set(lines.map(({ so }) => so.number))].join(', ')
      return { cells: [code, name, stock, held, stock - held, orders], link: { rep: 'ledger', item: itemId } }
    }),
    note: 'Reserved = quantities on open sales orders not yet invoiced or delivered. A minus “free to sell” means the orders need more than you have.',
  }
}

export function install() {
  report({
    key: 'reserved',
    group: 'Stock',
    title: 'Stock reserved for sales orders',
    description: 'What open sales orders hold, and what is free to sell',
    feature: 'stock',
    now: true,
    build: reserved,
  })
}
