/*
 * Builds a small company in which unusual cases meet: foreign currencies, negative quantities,
 * kits, cancelled documents, bounced payments, wages and vouchers. Repeatable draws choose among
 * the cases, and the chosen currency also decides how stock is costed and tax is rounded.
 * Documents come first, as half of them get a payment of their total. The other records mostly
 * stand alone or refer to fixed ids such as "both" or "em0".
 */
import { type Company, newCompany } from '../src/core/company'
import { coinDec, moneyRound } from '../src/core/money/money'
import { put } from '../src/core/records/records'
import { chance } from '../src/core/sample/chance'
import { type Doc, type DocLine, docTotals } from '../src/core/trade/documents'
import { addDays } from '../src/core/values/dates'
import { num } from '../src/core/values/values'

/** What one unit of each currency is worth in dirhams. */
const WORTH = { AED: 1, KWD: 11.97, USD: 3.6725, INR: 0.0437, JPY: 0.0244 }
/**
 * Follows the table above, so a currency added there can be passed in and also turns up on
 * documents.
 */
export type TradedCurrency = keyof typeof WORTH

/** A year of a company that trades in all currencies, with everything that can stand on a document or in the books. */
export function mixedCompany(currency: TradedCurrency, documents = 400): Company {
  const draw = chance()
  // A value named twice is drawn twice as often: pick(1, 1, 12) gives 12 once in three. All
  // arguments are evaluated before the choice, so a price among them uses up a draw even when it
  // isn't chosen.
  const pick = <Value>(...values: Value[]) => values[draw(0, values.length - 1)] as Value
  const day = () => addDays('2025-01-01', draw(0, 364))
  const own = { cur: currency, rate: 1 }
  // Both worths are in dirhams, so their quotient is the rate in the company's own currency. A
  // dollar in a company in KWD is 3.6725 / 11.97, rounded to 0.306809.
  const rateOf = (cur: TradedCurrency) => moneyRound(WORTH[cur] / WORTH[currency], 6)
  // Takes dirhams, adds up to 0.999 and converts. Three decimals remain even for a currency with
  // fewer, such as JPY, so that amounts occur which still need rounding.
  const price = (dirhams: number, cur = currency) => moneyRound((dirhams + draw(0, 999) / 1000) / WORTH[cur], 3)

  const items = ['pen', 'ink', 'cap'].map(id => ({ id, name: id, track: true, cost: price(9), openQty: draw(0, 60) }))
  // The kit "set" takes 1 pen, 2 ink, 3 cap and 4 of "gone", an id that no item has. The id "both"
  // stands among customers as well as suppliers.
  const company = newCompany({
    settings: {
      currency,
      decimals: coinDec(currency),
      costMethod: currency === 'AED' ? 'avg' : 'fifo',
      taxRound: currency === 'INR' ? 'none' : currency === 'KWD' ? 'line' : 'invoice',
    },
    accounts: [
      { id: 'acCash', name: 'Cash', type: 'cash', number: '', opening: price(500) },
      { id: 'acBank', name: 'Bank', type: 'bank', number: '', opening: price(90000) },
    ],
    items: [
      ...items,
      { id: 'set', name: 'Set', kit: [...items, { id: 'gone' }].map(({ id }, i) => ({ itemId: id, qty: i + 1 })) },
      { id: 'visit', name: 'Visit' },
    ],
    customers: ['cu0', 'cu1', 'both'].map(id => ({ id, name: id, openBal: price(40) })),
    suppliers: ['su0', 'su1', 'both'].map(id => ({ id, name: id, openBal: price(70) })),
    employees: ['em0', 'em1'].map(id => ({ id, name: id, openBal: price(20) }) as Company['employees'][number]),
    ledgers: [{ id: 'L:cap', name: 'Capital', group: 'capital', opening: -price(80000), note: '' }],
  })

  // An empty itemId makes a line without an item. The rate and category of the tax are drawn as
  // one object, so only the listed pairs occur.
  const line = (cur: TradedCurrency): DocLine => ({
    itemId: pick('pen', 'ink', 'cap', 'set', 'visit', ''),
    qty: pick(1, 2, 7, 12.5, -1),
    uf: pick(1, 1, 12),
    price: price(draw(1, 90), cur),
    disc: pick(0, 0, 2.5, 33),
    ...pick({ tax: 5, taxCat: 'S' as const }, { tax: 18 }, { tax: 0 }, { tax: 5, taxCat: 'AE' as const }),
  })
  const docs = Array.from({ length: documents }, (_, i): Doc => {
    const type = pick('TI', 'TI', 'INV', 'PB', 'PB', 'CN', 'PR', 'DBN', 'DN', 'QT')
    // The company's own currency is named here and again among the five keys, so it comes up in
    // two of six draws.
    const cur = pick(currency, ...(Object.keys(WORTH) as TradedCurrency[]))
    // Dates are drawn, so the documents don't stand in order of time.
    return {
      id: `d${i}`,
      type,
      number: `${type}-${i}`,
      date: day(),
      partyId: pick('both', ...(['PB', 'PR'].includes(type) ? ['su0', 'su1'] : ['cu0', 'cu1'])),
      lines: Array.from({ length: draw(1, 4) }, () => line(cur)),
      ...(cur === currency ? own : { cur, rate: rateOf(cur) }),
      discount: pick(0, 0, price(3, cur)),
      shipping: pick(0, 0, price(15, cur), -price(1, cur)),
      taxInc: pick(false, true),
      round: pick(false, false, true),
      ...pick({}, {}, { tax2on: true, tax2r: 1.5, tax3on: true, tax3r: 1 }),
      dropShip: pick(false, false, false, true),
      status: pick('sent', 'sent', 'sent', 'cancelled'),
    }
  })
  put(company, 'docs', docs)

  const accountId = () => pick('acCash', 'acBank', '')
  // Every second document is paid in full, whatever its type or status, so quotes and cancelled
  // ones get payments too. The last three have no document: two name a party, one the expense
  // "e0".
  put(company, 'payments', [
    ...docs
      .filter((_, i) => i % 2)
      .map(doc => ({
        id: `p ${doc.id}`,
        docId: doc.id,
        date: doc.date,
        chqDate: pick('', addDays(doc.date, 40)),
        amount: docTotals(company, doc).total,
        accountId: accountId(),
        ...pick({}, {}, {}, { status: 'bounced' as const }),
      })),
    { id: 'advance', partyId: 'cu0', ptype: 'c', date: day(), amount: price(30) },
    { id: 'deposit', partyId: 'both', ptype: 's', date: day(), amount: price(60) },
    { id: 'rent', expId: 'e0', date: day(), amount: price(10) },
  ])
  // "e0" is the expense that the payment "rent" above refers to. It pays about 10 dirhams of some
  // 200, so a part stays open.
  put(
    company,
    'expenses',
    ['su0', ''].map((supplierId, i) => ({
      id: `e${i}`,
      number: `EXP-${i}`,
      date: day(),
      category: 'Rent',
      supplierId,
      lines: [{ price: price(200), tax: 5 }],
    })),
  )
  put(company, 'transfers', { id: 't', date: day(), from: 'acBank', to: 'acCash', amount: price(300), note: '' })
  // With 400 documents these are 50 adjustments.
  put(
    company,
    'stockAdj',
    Array.from({ length: documents / 8 }, (_, i) => ({
      id: `a${i}`,
      itemId: pick('pen', 'ink', 'cap'),
      date: day(),
      qty: pick(-3, -1, 2, 40),
      cost: pick(0, price(11)),
      kind: pick('', '', 'bom'),
    })),
  )
  put(company, 'payruns', {
    id: 'june',
    month: '2025-06',
    status: 'paid' as const,
    rows: ['em0', 'em1'].map(empId => ({ empId, earned: price(4000), fine: price(9), hDed: price(1) })),
  })
  put(
    company,
    'empTx',
    (['advance', 'salary', 'repay', 'bonus', 'deduction', 'gratuity'] as const).map((type, i) => ({
      id: `x${i}`,
      empId: 'em0',
      date: day(),
      type,
      amount: price(100),
      accountId: accountId(),
      note: '',
    })),
  )
  // Drawn once and used on both sides. Two calls of price would draw different amounts, and the
  // voucher wouldn't balance.
  const amount = num(price(1500))
  put(company, 'vouchers', {
    id: 'v',
    type: 'JV',
    number: 'JV-1',
    date: '2025-03-31',
    narr: 'Accrued',
    cc: '',
    revDate: '2025-04-01',
    lines: [
      { acc: 'X:Rent', dr: amount, cr: 0 },
      { acc: 'L:cap', dr: 0, cr: amount },
    ],
  })
  return company
}
