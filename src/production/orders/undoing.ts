/*
 * Undoes a work order in one of two ways. Cancelling keeps the order and its entries and books new
 * entries that return what is still in work, while deleting removes the order together with its
 * entries. Both do their checks and sums first and change records only inside whole, so a refusal
 * on the way there leaves everything as it was.
 */
import { Refusal } from '../../core/access/access'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { stored } from '../../core/kinds/references'
import { qfmt } from '../../core/money/money'
import { byId, put, remove, whole } from '../../core/records/records'
import { TINY } from '../../core/stock/stock'
import { today } from '../../core/values/dates'
import { groupBy, num } from '../../core/values/values'
import { demandBatch } from '../../inventory/entries'
import { toQty } from '../../purchasing/arrived'
import { available, entryOf, inWork, lastDay, woAdj } from './materials'
import { changeOrder, itemName, woTold } from './orders'

/** Stops an order. What finished goods didn't use goes back into stock, into its batches and at what it was worth. */
export function woCancel(company: Company, id: string, given = today()) {
  const order = stored(company, 'workOrders', id)
  if (order.status === 'done') throw new Refusal('A completed work order cannot be cancelled')
  // Cancelling twice changes nothing: without this, the materials would be put back a second time.
  if (order.status === 'cancelled') return
  const { number } = order
  const date = lastDay(company, order, given)
  // What was issued last comes back first.
  const issued = woAdj(company, order)
    .filter(({ qty }) => num(qty) < 0)
    .reverse()
  // Each item's quantity in work is spread over its issues, newest first, until none is left. With
  // 10 issued from batch A, then 5 from batch B, and 7 still in work worth 70, B gets 5 back and A
  // gets 2, each at 70 / 7 = 10 a unit.
  const back = [...inWork(company, order)].flatMap(([itemId, { qty, value }]) => {
    let left = toQty(qty)
    return issued.flatMap(entry => {
      const part = entry.itemId === itemId ? Math.min(left, -num(entry.qty)) : 0
      if (part <= TINY) return []
      left -= part
      const { batch, exp } = entry
      return entryOf(order, date, {
        ...{ itemId, qty: toQty(part), cost: value / qty, batch, exp, woRet: 1 },
        reason: `Returned from ${number}`,
      })
    })
  })
  whole(company, () => {
    put(company, 'stockAdj', back)
    changeOrder(company, id, { status: 'cancelled', done: date })
    audit(company, 'Work order cancelled', number)
  })
}

/** Takes an order away with all that it moved, as if nobody had ever entered it. */
export function woDelete(company: Company, id: string) {
  const order = stored(company, 'workOrders', id)
  const entries = woAdj(company, order)
  const made = groupBy(
    entries.filter(({ woOut, itemId }) => woOut && byId(company.items, itemId)?.track),
    ({ itemId }) => itemId,
  )
  for (const [itemId, goods] of made) {
    const there = available(company, itemId, today(), order.wh)
    // Outputs of the same item are added up first: after runs of 6 and 4, 10 must still be there,
    // and 9 are refused. TINY lets a mere rounding difference pass.
    if (there < goods.reduce((sum, { qty }) => sum + num(qty), 0) - TINY)
      throw new Refusal(
        `Some of what ${order.number} made is gone: ${itemName(company, itemId)} has ${qfmt(company, there)} left`,
      )
    for (const entry of goods) demandBatch(company, entry, num(entry.qty))
  }
  // The entries include issued materials as well as outputs, so removing them takes back both
  // sides of the order.
  whole(company, () => {
    remove(
      company,
      'stockAdj',
      entries.map(({ id }) => id),
    )
    remove(company, 'workOrders', id)
    audit(company, 'Work order deleted', woTold(company, order))
  })
}
