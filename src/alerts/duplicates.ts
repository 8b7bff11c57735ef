/*
 * Looks for payments, supplier invoices and expenses that seem to be in the books twice, and makes
 * an alert of each find. Records are first put into groups by `alike`, which narrows them key by
 * key; the groups are then turned into pairs. Payments are paired by how close their dates are,
 * bills and expenses by their reference and supplier alone, however far apart they lie. `keyOf`
 * builds on the kind, the text, the linked id and the amount, so changing one of these brings back
 * alerts that were already checked.
 */
import type { Company } from '../core/company'
import { reading } from '../core/kinds/collections'
import { plain } from '../core/money/money'
import { derivedFor } from '../core/records/derived'
import { allBy, byId } from '../core/records/records'
import { isSale } from '../core/trade/doctypes'
import { live } from '../core/trade/documents'
import { expNet } from '../core/trade/expenses'
import { baseTotalOf } from '../core/trade/figures'
import { hasBounced, type Payment, payCash, payOk, purposeOf, purposeRecord } from '../core/trade/payments'
import { daysBetween, fdate } from '../core/values/dates'
import { groupBy, inOrder, num, plainName } from '../core/values/values'
import type { IntelAlert } from './alert'

/** Groups of records that are alike in everything that is named. Most are like no other after the first look. */
const alike = <Row>(rows: readonly Row[], ...keys: ((row: Row) => unknown)[]): readonly (readonly Row[])[] =>
  keys.reduce(
    (groups, key) => groups.flatMap(group => [...groupBy(group, key).values()].filter(({ length }) => length > 1)),
    [rows] as readonly (readonly Row[])[],
  )

/**
 * Limits the alerts about payments only. It is looked at before each group, so a group that was
 * begun is finished and the list may end a little above it.
 */
const MOST = 100

/** Who may know of a payment: whoever sees all of them, or what it paid. */
function payView(company: Company, payment: Payment): IntelAlert['view'] {
  const purpose = purposeRecord(company, payment)
  const doc = purpose?.of === 'docs' && byId(company.docs, purpose.id)
  if (doc) return ['pay', isSale(doc) ? 'sales' : 'purch']
  // The `view` of a kind of record may be one name, several or none; `flat` makes one list of
  // them.
  return ['pay', ...[(purpose && reading(purpose.of).view) ?? []].flat()]
}

/**
 * Runs three checks, the surest first: the same document, the same cheque number, then the same
 * party on account.
 */
function paidTwice(company: Company, day: string): IntelAlert[] {
  const money = company.payments.filter(
    payment => num(payment.amount) > 0 && payment.date <= day && payOk(payment) && !payment.cnApp,
  )
  const paid = ({ docId, expId }: Payment) => docId || expId
  // A text with three decimals, so that 0.1 + 0.2 and 0.3 fall into one group as “0.300”.
  const amount = (payment: Payment) => num(payment.amount).toFixed(3)
  const party = (payment: Payment) => plainName(purposeOf(company, payment).party)
  const cheque = ({ chqNo }: Payment) => chqNo
  // Without a `partyId`, payments of unknown parties would look alike just because of their
  // amount.
  const onAccount = money.filter(payment => !paid(payment) && payment.partyId)
  const checks = [
    { groups: alike(money.filter(paid), paid, amount), days: 7, like: () => ' for the same document' },
    {
      groups: alike(money.filter(cheque), cheque, amount, party),
      days: 7,
      like: ({ chqNo }: Payment) => ` with the same cheque no. ${chqNo}`,
    },
    {
      groups: alike(
        onAccount,
        ({ ptype }) => ptype,
        ({ partyId }) => partyId,
        amount,
      ),
      days: 3,
      // The empty text also makes the alert `medium` instead of `high`, as the amount and party
      // alone prove less.
      like: () => '',
    },
  ]

  const alerts: IntelAlert[] = []
  // Shared by all three checks, so that a payment stands in one alert at most, under the first
  // check that finds it.
  const told = new Set<Payment>()
  for (const { groups, days, like } of checks)
    for (const group of groups) {
      if (alerts.length >= MOST) return alerts
      // `filter` makes a new list, so sorting leaves the group as it was. A group of two with one
      // bounced payment shrinks to one and gives no alert.
      const inTurn = group
        .filter(payment => !hasBounced(company, payment))
        .sort((one, other) => inOrder(one.date, other.date))
      for (const [at, second] of inTurn.entries()) {
        const first = inTurn[at - 1]
        // Only neighbours are compared. With a limit of 7 and payments on days 1, 10 and 12, the
        // first pair is 9 days apart and is passed over, and the second pair is told. On days 1, 3
        // and 5, the payment of day 3 is already told with day 1, so day 5 gives no second alert.
        // Exactly 7 days still count.
        if (!first || told.has(first) || told.has(second) || daysBetween(first.date, second.date) > days) continue
        // One cheque may pay several invoices, and several cheques one.
        if (first.date === second.date && paid(first) !== paid(second)) continue
        if (first.chqNo && second.chqNo && first.chqNo !== second.chqNo) continue
        told.add(first).add(second)
        const same = like(second)
        // Amount and name come from the earlier payment, link and view from the later one.
        const worth = payCash(company, first)
        const { number, party } = purposeOf(company, first)
        alerts.push({
          kind: 'Possible duplicate payment',
          sev: same ? 'high' : 'medium',
          what: paid(first) ? number : party,
          amt: worth,
          why: `Two payments of ${plain(company, worth)} to / from the same party on ${fdate(company, first.date)} and ${fdate(company, second.date)}${same}`,
          link: { of: 'payments', id: second.id },
          view: payView(company, second),
        })
      }
    }
  return alerts
}

/** Pairs each later record of a group with the first. */
const again = <Row>(groups: readonly (readonly Row[])[]) =>
  groups.flatMap(([first, ...others]) => others.map(other => [first as Row, other] as const))

function billedTwice(company: Company): IntelAlert[] {
  // What a schedule makes again and again has the words of the first one.
  const bills = allBy(company.docs, 'type', 'PB').filter(bill => plainName(bill.ref) && live(bill) && !bill.recurId)
  // The id of the supplier goes before the name. Bills without an id are compared by name, with
  // each other.
  const groups = alike(
    bills,
    ({ ref }) => plainName(ref),
    ({ partyId, partyName }) => partyId || plainName(partyName),
  )
  // Three bills A, B and C in a group give two alerts, B with A and C with A, but none for B with
  // C.
  return again(groups).map(([first, bill]) => ({
    kind: 'Same supplier invoice entered twice',
    sev: 'high',
    what: `${bill.number} / ${first.number}`,
    amt: baseTotalOf(company, bill),
    why: `Supplier invoice no. “${bill.ref}” is on ${first.number} and ${bill.number}`,
    link: { of: 'docs', id: bill.id },
    view: 'purch',
  }))
}

/**
 * Expenses without a reference are left out first, or all of them would be alike in having none.
 */
function spentTwice(company: Company): IntelAlert[] {
  const groups = alike(
    company.expenses.filter(({ ref }) => plainName(ref)),
    ({ ref }) => plainName(ref),
    ({ supplierId, payee }) => supplierId || plainName(payee),
  )
  return again(groups).map(([first, expense]) => ({
    kind: 'Same bill entered twice',
    sev: 'high',
    what: `${expense.number} / ${first.number}`,
    amt: expNet(company, expense),
    why: `Reference “${expense.ref}” from ${expense.payee || 'the same supplier'} is entered twice`,
    link: { of: 'expenses', id: expense.id },
    view: reading('expenses').view,
  }))
}

/** What may have been paid or entered twice. */
export const intelDuplicates = derivedFor((company: Company, day: string): readonly IntelAlert[] => [
  ...paidTwice(company, day),
  ...billedTwice(company),
  ...spentTwice(company),
])
