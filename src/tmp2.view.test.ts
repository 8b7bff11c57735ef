// @ts-nocheck
import { test, vi } from 'vitest'
import { accBalance } from './books/balances'
import { journal } from './books/journal'
import { addDays, today } from './core/values/dates'
import { stockQty } from './core/stock/stock'
import { demoCompany } from './demo/demo'
import { install } from './modules'
import { openStore } from './core/store'
import { freshState } from './core/sample/sample'
install()
test('every day', () => {
  openStore(freshState())
  // Holds the lowest figure for each account name, or item and warehouse id, with its day and the
  // pretended today.
  let low = {}, bad = 0
  for (let n = 0; n < 400; n += 1) {
    // Only Date is faked, so real timers go on. The demo is built anew for each of 400 days.
    vi.useFakeTimers({ now: new Date(`${addDays('2027-01-01', n)}T12:00`), toFake: ['Date'] })
    try {
      const c = demoCompany()
      // Figures can only move on days that have a record, so no others are asked for, and none
      // after today.
      const days = [...new Set(journal(c).map(e => e.date).concat(c.stockAdj.map(a => a.date), c.docs.map(d => d.date)))].filter(d => d <= today()).sort()
      for (const d of days) {
        for (const a of c.accounts) { const b = accBalance(c, a.id, d); if (b < (low[a.name]?.[0] ?? 1e9)) low[a.name] = [b, d, today()] }
        // Stock multiplies days, items and warehouses, hence every tenth run and the last 390
        // days.
        if (n % 10 === 0 && d > addDays(today(), -390)) for (const it of c.items) if (it.track) for (const w of c.warehouses) { const q = stockQty(c, it.id, d, w.id), k = it.id + w.id; if (q < (low[k]?.[0] ?? 1e9)) low[k] = [q, d, today()] }
      }
    } catch (e) { if (bad++ < 5) console.log(today(), e.stack.split('\n').slice(0, 8).join('\n')) }
  }
  console.log('bad', bad, JSON.stringify(low))
})
