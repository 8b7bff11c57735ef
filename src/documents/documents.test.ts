/*
 * Drives a small company through 550 random steps in each of three currencies and checks after
 * each step that independent ways of counting agree: ledgers against payments, party balances,
 * document balances, statuses and stock worth. The steps live in `steps`, keyed by name, and a
 * step that moves money states the expected amount through `brings`. `moved` remembers what each
 * payment did to cash, and the loop compares the cash ledgers with it. From step 150 on, figures
 * up to a lock or closing date are also taken before and after a step and must not shift.
 */
import { expect, test } from 'vitest'
import { bounce, unbounce } from '../books/accounting/cheques'
import { balances } from '../books/balances'
import { install as keepClosed } from '../books/closing/closed'
import { vatFigures } from '../books/taxreturn'
import { Refusal } from '../core/access/access'
import { locked } from '../core/access/lock'
import { newCompany } from '../core/company'
import { coinDec, moneyRound } from '../core/money/money'
import { fxAdd, fxRateOn } from '../core/money/rates'
import { allBy, byId, choose, put, remove } from '../core/records/records'
import { chance } from '../core/sample/chance'
import { stockSummary, stockWorth } from '../core/stock/costing'
import { openStore, storeWith } from '../core/store'
import { applications, applyCredit, creditable, creditFor } from '../core/trade/crediting'
import { isPayable, partyList } from '../core/trade/doctypes'
import { type Doc, live, rate } from '../core/trade/documents'
import { statusOf } from '../core/trade/figures'
import { wasOnAccount } from '../core/trade/onaccount'
import { custBalance, suppBalance } from '../core/trade/parties'
import { freeOnAccount, partyMoves } from '../core/trade/partymoves'
import {
  docBalance,
  docStatus,
  hasBounced,
  type Payment,
  paidFor,
  payCash,
  payDir,
  payOk,
} from '../core/trade/payments'
import { addDays, today } from '../core/values/dates'
import { num } from '../core/values/values'
import { payItems } from '../finance/payments/allocating'
import { fromAccount } from '../finance/payments/onaccount'
import { itemsOn, openItems } from '../finance/payments/openitems'
import { deletePayment, newEntry, payDocument } from '../finance/payments/payments'
import { refund } from '../finance/payments/refunds'
import { storeItem } from '../inventory/items/items'
import { binDocument, restoreDocument } from './changes/binning'
import { convert, duplicate } from './changes/copying'
import { makeDocument } from './making'
import { partySnap } from './parties'
import { refundable } from './refundable'
import { storeDocument } from './storing'

// Runs once while the module loads, so it is in place before the first of the three runs.
keepClosed()

/** What one unit of each currency is worth in dirhams. */
const WORTH = { AED: 1, USD: 3.6725, KWD: 11.94, INR: 0.0439, JPY: 0.0247 }

test.each(['AED', 'KWD', 'JPY'] as const)(
  'no money and no goods get lost on the way of a document, in %s',
  currency => {
    // All random choices below go through this one `draw`, so an extra call in one step shifts the
    // choices of the steps after it.
    const draw = chance()
    // An empty list gives `undefined` in spite of the cast. Steps that pick from payments, the bin
    // or cancelled documents therefore test the result, while items and parties are there from the
    // start.
    const pick = <Value>(values: readonly Value[]) => values[draw(0, values.length - 1)] as Value
    const parties = (ids: string[]) => ids.map(id => ({ id, name: id, terms: 30 }))
    const decimals = coinDec(currency)
    const company = newCompany({
      settings: { currency, decimals },
      items: ['pen', 'cap'].map(id => ({ id, name: id, track: true, cost: 10, price: 15, openQty: 50 })),
      customers: parties(['amal', 'badr']),
      suppliers: parties(['dana', 'emad']),
    })
    openStore(storeWith(company))

    // Each foreign currency gets two rates, the later one 2% higher. With KWD as the company's
    // currency, USD starts at 3.6725 / 11.94 ≈ 0.3076 and goes to about 0.3137. The first lies 40
    // days back, before the oldest date that `day` can give.
    for (const [days, change] of [
      [40, 1],
      [12, 1.02],
    ] as const)
      for (const [cur, worth] of Object.entries(WORTH))
        if (cur !== currency)
          fxAdd(company, { cur, date: addDays(today(), -days), rate: (worth / WORTH[currency]) * change })

    /** What each payment really moved. */
    const moved = new Map<string, number>()
    // Reads the ledgers and not the payments, so that it can serve as a check on them.
    const cash = ({ accounts } = company) =>
      accounts.reduce((sum, { id }) => sum + (balances(company).get(`A:${id}`) ?? 0), 0)
    // Overwrites what was known of each payment, so it may only run after a check that needs the
    // earlier amounts. Payments with `cnApp` are left out and count as 0 in the sums.
    const note = () => {
      for (const payment of company.payments)
        if (!payment.cnApp) moved.set(payment.id, payDir(company, payment) * payCash(company, payment))
    }
    /** Does what brings in an amount of money, or none. */
    const brings = (amount: number, run: () => void) => {
      // The tolerance is half a unit of the last decimal: 0.005 with two decimals, 0.5 with none.
      // `note` comes last so that payments made by `run` are known to the check in the main loop.
      const before = cash()
      run()
      expect(cash() - before).toBeCloseTo(amount, decimals)
      note()
    }
    // Once a lock or closing date is set, dates go back 14 days at most. Those dates lie 15 days
    // back or more, so new entries land after them.
    const day = () => addDays(today(), -draw(0, company.settings.lockDate || company.settings.closedTo ? 14 : 30))
    const entry = (amount: number) => ({
      ...newEntry(company, amount),
      date: day(),
      accountId: pick(['acCash', 'acBank']),
    })
    // The empty `itemId` makes a line that belongs to no item, so documents mix stock goods with
    // free text.
    const line = () => ({
      itemId: pick(['pen', 'cap', '']),
      desc: 'Goods',
      qty: draw(1, 9),
      price: draw(1, 9999) / 100,
    })
    // The party is spread last and so replaces one that the document already had; `giveAway`
    // relies on that.
    const withParty = (doc: Doc): Doc => {
      const party = pick(['TI', 'CN', 'QT', 'DBN'].includes(doc.type) ? company.customers : company.suppliers)
      return { ...doc, ...partySnap(doc.date, party) }
    }
    // One of the last nine documents. With four stored, `at(-7)` is `undefined`, so callers have
    // to test for it.
    const stored = () => company.docs.at(-draw(1, 9))

    // The loop draws names from the keys, so a step added here joins by itself. `make` and `pay`
    // are listed two more times there, which gives each of them 3 chances in 23.
    const steps: Record<string, () => void> = {
      make() {
        const cur = pick(['AED', 'KWD', 'USD', 'INR'] as const)
        const content = { date: day(), cur, lines: [{ ...line(), tax: 5 }, line()] }
        storeDocument(company, withParty(makeDocument(company, pick(['TI', 'TI', 'PB', 'CN', 'PR', 'QT']), content)))
      },
      edit() {
        const doc = stored()
        // One line replaces those that were there and the rate rises by 3%, so the total can
        // change under payments already made.
        if (doc)
          storeDocument(company, { ...doc, lines: [line()], discount: draw(0, 3), rate: rate(company, doc) * 1.03 })
      },
      copy() {
        const doc = stored()
        if (!doc) return
        const next = pick([duplicate, convert])(company, doc, 'TI')
        // A copy may come without a party, and then gets one that suits its own type.
        storeDocument(company, next.partyId ? next : withParty(next))
      },
      pay() {
        const doc = stored()
        if (!doc || !live(doc)) return
        // Nobody gets back more than a credit note says.
        const amount = moneyRound(
          ['CN', 'PR'].includes(doc.type) ? docBalance(company, doc) * pick([0.3, 1]) : draw(1, 9999) / 100,
          coinDec(doc.cur ?? ''),
        )
        // Written this way round, it also stops at `NaN`, besides zero and negative balances.
        if (!(amount > 0)) return
        const sign = ['TI', 'QT', 'PR'].includes(doc.type) ? 1 : -1
        const paid = entry(amount)
        // Cash is counted in the company's currency, at the rate of the payment's day and not of
        // the document's. Paying 100 USD on a `PB` at 3.6725 must bring -367.25 in AED.
        const worth = fxRateOn(company, doc.cur, paid.date)?.rate ?? 0
        brings(sign * amount * worth, () => {
          payDocument(company, doc, paid, { fromAccount: pick([true, false]) })
        })
      },
      payAtOnce() {
        const side = pick(['c', 's'] as const)
        const partyId = pick(company[partyList(side)]).id
        const open = openItems(company, side, partyId)
        const { used, items } = fromAccount(company, { side, partyId }, open)
        const paid = entry(0)
        // What is left after money on account has been used, in the company's currency. That money
        // moved cash when it came in, so `brings` below expects the new amount alone.
        const due = itemsOn(company, items, paid.date).reduce((sum, { worth }) => sum + worth, 0)
        const amount = moneyRound(due * pick([0, 0.4, 1, 1, 1.2]), decimals)
        if (!amount && !used) return
        brings(side === 'c' ? amount : -amount, () => {
          payItems(company, { side, partyId }, open, { ...paid, amount }, { fromAccount: true })
        })
        // Paying all that is due, or more, must leave nothing open. This also holds at 0 when
        // money on account covered everything.
        if (amount >= moneyRound(due, decimals)) expect(openItems(company, side, partyId)).toEqual([])
      },
      refund() {
        const side = pick(['c', 's'] as const)
        const of = { ptype: side, partyId: pick(company[partyList(side)]).id }
        const amount = moneyRound(refundable(company, of) * pick([0.5, 1]), decimals)
        // Within a shorthand method the bare name still means the imported `refund`, so this
        // doesn't call itself. The same goes for `bounce` and `unbounce`.
        if (amount) brings(side === 'c' ? -amount : amount, () => void refund(company, of, entry(amount)))
      },
      credit() {
        for (const note of company.docs.filter(({ type }) => ['CN', 'PR'].includes(type))) {
          const [invoice] = creditable(company, note)
          if (!invoice || !(creditFor(company, note, invoice) > 0)) continue
          const open = docBalance(company, note) + docBalance(company, invoice)
          const amount = applyCredit(company, note, invoice)
          // Applying a credit lowers both balances, so their sum falls by twice the amount: a note
          // of 30 and an invoice of 100 make 130, and after applying 30 they make 70.
          expect(docBalance(company, note) + docBalance(company, invoice)).toBeCloseTo(open - 2 * amount, 6)
          return
        }
      },
      unpay() {
        const payment = pick(company.payments)
        // No amount is stated here. A deleted payment drops out of the sum in the main loop, and
        // the cash ledgers must follow.
        if (payment) deletePayment(company, payment.id)
      },
      bounce() {
        const isOld = ({ date }: Payment) => locked(company, date)
        // Half of the time the choice is limited to payments in the locked period, which would
        // otherwise come up less often.
        const payment = pick(pick([company.payments, company.payments.filter(isOld)]))
        if (!payment || payment.cnApp || payment.bounceOf || hasBounced(company, payment)) return
        brings(-(moved.get(payment.id) ?? 0), () => bounce(company, payment.id))
      },
      unbounce() {
        const payment = pick(company.payments.filter(payment => hasBounced(company, payment)))
        if (payment) brings(moved.get(payment.id) ?? 0, () => unbounce(company, payment.id))
      },
      cancel() {
        const doc = stored()
        if (!doc) return
        // Collected before the document is stored, because cancelling takes the `docId` off these
        // payments. They must survive with their party, as money on account.
        const paid = allBy(company.payments, 'docId', doc.id).filter(payment => payOk(payment) && !payment.cnApp)
        storeDocument(company, { ...doc, status: 'cancelled' })
        if (doc.status === 'cancelled') return
        for (const { id } of paid) expect(byId(company.payments, id)).toMatchObject({ docId: '', partyId: doc.partyId })
      },
      comeBack() {
        const doc = pick(company.docs.filter(({ status }) => status === 'cancelled'))
        if (doc) storeDocument(company, { ...doc, status: 'sent' })
      },
      giveAway() {
        const doc = stored()
        if (doc) storeDocument(company, withParty(doc))
      },
      bin() {
        const doc = stored()
        if (doc) binDocument(company, doc.id)
      },
      restore() {
        const entry = pick(company.bin)
        if (entry) restoreDocument(company, entry.id)
      },
      purge() {
        remove(company, 'bin', company.bin[0]?.id ?? '')
      },
      changeItem() {
        const item = pick(company.items)
        const { closedTo } = company.settings
        const start = pick([0, 0, closedTo ? 3 : 0])
        storeItem(company, item, { cost: draw(1, 20), openQty: num(item.openQty) + start })
        // Reached only if `storeItem` didn't throw. With books closed and `start` at 3 it has to
        // refuse; if it doesn't, this fails, and the loop passes the error on since it is no
        // `Refusal`.
        expect(Boolean(closedTo && start)).toBe(false)
      },
      changeBooks() {
        const { closedTo } = company.settings
        if (!closedTo) return
        const party = pick(company.customers)
        // Picks one change to the basis of the books and calls it. Whether it is refused or
        // accepted, the loop demands that the closed figures stay the same.
        pick([
          () => put(company, 'customers', { ...party, openBal: num(party.openBal) + 7 }),
          () => choose(company, { costMethod: company.settings.costMethod === 'fifo' ? 'avg' : 'fifo' }),
          () => choose(company, { taxRound: pick(['line', 'none', 'invoice']) }),
          () => choose(company, { stockOn: pick(['delivery', 'invoice']) }),
        ])()
      },
      binAndRestore() {
        const doc = stored()
        if (!doc) return
        // Money on account doesn't come back by itself.
        if (allBy(company.payments, 'docId', doc.id).some(wasOnAccount)) return
        // Sorted text makes the comparison independent of the place at which a record is put back,
        // yet still shows a changed field.
        const records = () => [...company.docs, ...company.payments].map(record => JSON.stringify(record)).sort()
        const [before, ledgers] = [records(), balances(company)]
        binDocument(company, doc.id)
        restoreDocument(company, doc.id)
        expect(records()).toEqual(before)
        for (const [id, balance] of balances(company)) expect(balance, id).toBeCloseTo(ledgers.get(id) ?? 0, 6)
      },
    }

    let refused = 0
    /** What a customer's statement comes to at the end of a day. */
    const stated = (id: string, to: string) =>
      [...partyMoves(company, 'c', id)].reduce((sum, { date, amount }) => sum + (date <= to ? amount : 0), 0)
    /** What the days up to one say: the trial balance, the worth of each item, statements, and the tax return. */
    const figuresTo = (to: string) => ({
      ...Object.fromEntries(balances(company, '', to)),
      ...Object.fromEntries(company.items.map(({ id }) => [id, stockWorth(company, id, to)])),
      ...Object.fromEntries(company.customers.map(({ id }) => [`statement of ${id}`, stated(id, to)])),
      ...vatFigures(company, { from: '', to }),
    })
    for (let i = 0; i < 550; i++) {
      const name = pick(['make', 'make', 'pay', 'pay', ...Object.keys(steps)])
      // First everything is open, then the lock date holds, and then months are closed and reopened.
      const to = i < 150 ? '' : addDays(today(), -(i < 300 ? 15 : 15 + 3 * (Math.floor(i / 25) % 3)))
      // Steps 0 to 149 have no limit and 150 to 299 a lock date 15 days back. From 300 on the
      // closing date moves every 25 steps through 15, 18 and 21 days back and then to 15 again, so
      // months are reopened as well as closed.
      choose(company, i < 300 ? { lockDate: to } : { lockDate: '', closedTo: to })
      // Taken after the date is set and before the step, so that only the step can account for a
      // difference.
      const closed: Record<string, number> = figuresTo(to)
      try {
        steps[name]?.()
      } catch (error) {
        // A refusal is acceptable only while a date holds. In the first 150 steps it fails the
        // test, as other errors do throughout.
        if (!(error instanceof Refusal) || !to) throw error
        refused++
      }
      // `changeItem` is exempt under a mere lock date; once books are closed, it too must leave
      // earlier figures alone.
      if (to && (i >= 300 || name !== 'changeItem'))
        for (const [id, figure] of Object.entries(figuresTo(to)))
          expect(figure, `${id} before ${to}, step ${i}, ${name}`).toBeCloseTo(closed[id] ?? 0, decimals)
      const ledgers = balances(company)
      const ledger = (id: string) => ledgers.get(id) ?? 0
      const money = company.payments.reduce(
        (sum, payment) => sum + (payOk(payment) ? (moved.get(payment.id) ?? 0) : 0),
        0,
      )
      const message = `step ${i}, ${name}`
      // Compared with the amounts noted before this step, and only then noted anew. If a payment
      // of 100 keeps its id with 60 and a new one takes 40, the old entry still counts 100 and the
      // new one 0, so the sum holds.
      expect(ledger('A:acCash') + ledger('A:acBank'), message).toBeCloseTo(money, 6)
      // Some were divided.
      note()
      for (const { id } of company.customers) {
        expect(custBalance(company, id), message).toBeCloseTo(ledger(`C:${id}`), 6)
        // Open documents, credit notes and money on account come to the same.
        const open = allBy(company.docs, 'partyId', id)
          .filter(live)
          .reduce((sum, doc) => {
            // Other types than these two have no balance that the customer owes, so what was paid
            // for them counts in his favour. An open `TI` of 100, an open `CN` of 30 and 20 on
            // account come to 50.
            const sign = { TI: 1, CN: -1 }[doc.type]
            const balance = sign ? sign * docBalance(company, doc) : -paidFor(company, doc)
            return sum + balance * rate(company, doc)
          }, 0)
        expect(open - freeOnAccount(company, 'c', id), message).toBeCloseTo(custBalance(company, id), 6)
      }
      for (const doc of company.docs)
        if (isPayable(doc) || applications(company, doc).length)
          expect(docBalance(company, doc), `${message}, ${doc.type}`).toBeGreaterThan(
            -0.5 / 10 ** coinDec(doc.cur ?? ''),
          )
      for (const { id } of company.suppliers)
        expect(suppBalance(company, id), message).toBeCloseTo(-ledger(`S:${id}`), 6)
      // Two separate ways to a status have to agree for all documents.
      expect(
        company.docs.map(doc => statusOf(company, doc)),
        message,
      ).toEqual(company.docs.map(doc => docStatus(company, doc)))
      expect(ledger('STOCK'), message).toBeCloseTo(
        stockSummary(company).reduce((sum, { value }) => sum + value, 0),
        6,
      )
    }
    // Guards against a run that proves little: enough documents must exist, and fewer than 100 of
    // the 400 steps under a date may be refused.
    expect(company.docs.length).toBeGreaterThan(50)
    expect(refused).toBeLessThan(100)
  },
)
