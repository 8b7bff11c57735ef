/*
 * Puts 300 drawn movements of one item into a company, and after each compares the moves told by
 * batch with the batches that are left.
 */
import { expect, test } from 'vitest'
import { newCompany } from '../company'
import { put } from '../records/records'
import { chance } from '../sample/chance'
import { openStore, storeWith } from '../store'
import { batchList, batchMoves, stockMoves } from './stock'

test('what left without a batch was of those that are less for it', () => {
  const company = newCompany({ items: [{ id: 'pen', name: 'Pen', track: true }] })
  openStore(storeWith(company))
  const draw = chance()
  const pick = <Value>(values: readonly Value[]) => values[draw(0, values.length - 1)] as Value
  for (let at = 0; at < 300; at++) {
    // One value of three brings goods in, and two picks of three leave the batch off what goes
    // out.
    const [isIn, batch] = [draw(0, 2) === 0, pick(['A', 'B', 'C'])]
    // C expires before A, and B has no date, so what names no batch uses up C, then A, then B.
    put(company, 'stockAdj', {
      ...{ id: `m${at}`, itemId: 'pen', date: '2026-01-05', wh: pick(['wh1', 'wh2']) },
      ...{ qty: isIn ? draw(1, 9) : -draw(1, 5), batch: isIn ? batch : pick(['', '', batch]) },
      exp: { A: '2027-03-01', B: '', C: '2027-01-01' }[batch],
    })
    const moves = batchMoves(company, 'pen')
    const sumOf = (name: string) => moves.reduce((sum, { batch, qty }) => (batch === name ? sum + qty : sum), 0)
    const left = batchList(company, 'pen').map(({ batch, qty }) => [batch, qty])
    const told = left.map(([name]) => [name, sumOf(String(name))])
    expect(told, `after ${at}`).toEqual(left)
  }
  // Parting a move among batches must neither lose nor add units; whole quantities let the sums be
  // compared exactly.
  const all = (moves: readonly { qty: number }[]) => moves.reduce((sum, { qty }) => sum + qty, 0)
  expect(all(batchMoves(company, 'pen'))).toBe(all(stockMoves(company, 'pen')))
})
