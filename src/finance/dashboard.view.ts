/*
 * Supplies the money side of the dashboard. install() puts tiles, cards, alerts and create buttons
 * into lists the shell owns; most of what it adds is functions, so figures, rights and features
 * are looked up when the dashboard calls them and not at install. Figures of a period come from
 * turnover and netProfit over dashRange(), while ages, overdue invoices and due cheques are
 * reckoned as of today. The draw functions turn these into rows or bars whose shares are fractions
 * of a common scale.
 */
import { goToBooks } from '../books/accounting/books.view'
import { journal } from '../books/journal'
import { netProfit } from '../books/statements'
import type { Company } from '../core/company'
import { isOwed, plain, qfmt } from '../core/money/money'
import { aheadOfAll } from '../core/records/ahead'
import { derived } from '../core/records/derived'
import { addAfter } from '../core/records/lists'
import { chequeWorth, isFirstPart, postDatedText } from '../core/trade/cheques'
import type { Side } from '../core/trade/doctypes'
import type { Doc } from '../core/trade/documents'
import { openExpenses } from '../core/trade/expenses'
import { dueDate, openDocs, overdueSales, owedOf } from '../core/trade/figures'
import { custBalance, payable, receivable } from '../core/trade/parties'
import { payDate } from '../core/trade/payments'
import { turnover } from '../core/trade/turnover'
import { onClick } from '../core/ui/actions'
import { type Bar, drawBars, linked } from '../core/ui/figures'
import { dashRange } from '../core/ui/forms/period'
import { CO, counted, F, fdate, money, SET } from '../core/ui/state'
import { daysBetween, lastMonths, monthEnd, nameOfMonth, today } from '../core/values/dates'
import { called } from '../core/values/given'
import { type Html, html, typed } from '../core/values/html'
import type { Period } from '../core/values/periods'
import { num } from '../core/values/values'
import { amountIn } from '../documents/lists/columns.view'
import { preview } from '../documents/output/preview.view'
import { barChart, short } from '../printing/charts'
import { dashAlerts, dashCards, dashTiles, quickCreate } from '../shell/dashboard.view'
import { go, mayView } from '../shell/menu/menu.view'
import { onReport, reportAct } from '../shell/reportlinks.view'
import { bandActs } from '../shell/window.view'
import { cashFigure, drawMark, shownBalance, TYPES } from './accounts.view'
import { expModal } from './expenses/expense.view'
import { drawShares } from './expenses/expenses.view'
import { receiveModal } from './payments/allocating.view'
import { AGES, ageing, dueCheques, type Payable, toPay } from './payments/dues'
import { payModal } from './payments/payment.view'
import { cashFlow } from './payments/payments'

// What the dashboard shows of money: earned, spent, owed, and in hand.

const period = () => turnover(CO(), dashRange())

/** All that was spent besides goods, as far as the user may see it. */
export function spentIn(period: Period): number {
  // Landed costs come off the non-stock purchases before these are added. With spent 100, nonStock
  // 50 and landed 20 the result is 130, but 100 for a user who may not view purchases.
  const { spent, nonStock, landed } = turnover(CO(), period)
  return spent + (mayView('purch') ? nonStock - landed : 0)
}

const profit = () => netProfit(CO(), dashRange())

/** What was earned of each 100 sold. */
function margin(): number {
  // Without net sales there is nothing to divide by, so the margin is 0. A profit of 30 on net
  // sales of 200 gives 15, and a loss gives a negative margin.
  const { net } = period()
  return net ? Math.round((100 * profit()) / net) : 0
}

/** The last twelve months, this one included. */
function drawYear(): Html {
  const months = lastMonths(12)
  // Sales and profit of a month are taken over the same days, since costs are drawn as the
  // difference between them: net 1000 and profit 300 give costs of 700, and a loss of 100 gives
  // 1100.
  const found = months.map(from => {
    const month = { from, to: monthEnd(from) }
    return { net: turnover(CO(), month).net, profit: netProfit(CO(), month) }
  })
  return barChart(
    CO(),
    months.map(nameOfMonth),
    [
      { n: 'Sales (net)', v: found.map(({ net }) => net), c: '#0f8a80' },
      { n: 'Costs & expenses', v: found.map(({ net, profit }) => net - profit), c: '#b6c4c0' },
      { n: 'Profit', v: found.map(({ profit }) => profit), c: '#b45309', line: true },
    ],
    { w: 740, h: 220, label: 'Sales, costs and profit of the last 12 months' },
  )
}

function drawPosition(): Html {
  const company = CO()
  // What the user may not view counts as 0, so it can't be read off the length of the other bar
  // either.
  const [owed, owing] = [mayView('cust') ? receivable(company) : 0, mayView('supp') ? payable(company) : 0]
  const { value, bills } = period()
  // Both bars share one scale, so their lengths can be compared: 300 owed and 150 owing fill 1 and
  // 0.5. The 1 avoids dividing by zero when nothing is owed either way.
  const more = Math.max(owed, owing, 1)
  // Purchases have a scale of their own, the larger of the period's value and bills. A bar the
  // user may not view is false here and is filtered out before drawing.
  const bars: (Bar | false)[] = [
    mayView('cust') && { name: 'Receivable', value: short(owed), share: owed / more },
    mayView('supp') && { name: 'Payable', value: short(owing), share: owing / more, color: '#c2410c' },
    mayView('purch') && {
      name: `Purchases ${dashRange().lbl.toLowerCase()}`,
      value: short(bills),
      share: bills / Math.max(value, bills, 1),
      color: '#64748b',
    },
  ]
  const accounts = company.accounts.map(account => {
    const { name, type } = account
    const balance = shownBalance(account)
    return html`
      <li>
        ${drawMark(account)}
        <span dir="auto" title="${called(name)}">${called(name)}<br><span class="muted small">${TYPES[type]}</span></span>
        <b class="n ${balance < 0 && 'bad'}">${money(balance)}</b>
      </li>`
  })
  return html`<ul class="rows">${accounts}</ul>${drawBars(bars.filter(bar => bar !== false))}`
}

const AGE_COLORS = ['#0f8a80', '#b45309', '#c2410c', '#e11d48', '#9f1239']

/** Ends at what customers owe. */
function drawAges(): Html {
  const sums = ageing(CO(), today())
  // What the age groups don't account for. If they add up to 1000 and customers owe 900, the rest
  // is -100, and with it the bars add up to the receivable again.
  const rest = sums.reduce((rest, sum) => rest - sum, receivable(CO()))
  // The 1 keeps the scale above zero when no group holds anything.
  const most = Math.max(...sums, rest, 1)
  // Names, sums and colours are matched by position, so AGES, the result of ageing and AGE_COLORS
  // must keep the same order.
  const bars = AGES.map(({ name }, at): Bar => {
    const sum = sums[at] ?? 0
    return { name, value: short(sum), share: sum / most, color: AGE_COLORS[at] }
  })
  // The rest may lie on either side of zero, so it is tested without its sign but shown with it.
  if (isOwed(CO(), Math.abs(rest))) bars.push({ name: 'Not applied yet', value: short(rest), share: rest / most })
  return drawBars(bars)
}

function drawDue(due: string): Html {
  // Without a due date nothing is late, and the text stays empty. What is due today is 0 days late
  // and still reads as due.
  const late = due ? daysBetween(due, today()) : 0
  if (late > 0) return html`<bdi class="bad small">${late} ${late === 1 ? 'day' : 'days'} late</bdi>`
  return html`<bdi class="muted small">${due && `due ${fdate(due)}`}</bdi>`
}

const drawOverdue = (doc: Doc) => html`
  <li>
    <span dir="auto" title="${typed(doc.partyName)}">${linked(doc.number, onClick(preview, doc.id))}${doc.partyName && html` · ${typed(doc.partyName)}`}<br>${drawDue(dueDate(CO(), doc) ?? '')}</span>
    <b class="n">${amountIn(doc, owedOf(CO(), doc))}</b>
    <button class="btn low" ${onClick(payModal, doc.id)}>Pay</button>
  </li>`

/**
 * An entry with a docId opens the preview of that document; one without opens the expense dialog
 * by its expId.
 */
const drawPayable = ({ number, name, due, left, docId, expId }: Payable) => html`
  <li>
    <span dir="auto" title="${typed(name)}">${linked(number, docId ? onClick(preview, docId) : onClick(expModal, expId))}${name && html` · ${called(name)}`}<br>${drawDue(due)}</span>
    <b class="n">${plain(CO(), left)}</b>
  </li>`

/** The rows of a card, or what it says without any. */
const drawRows = <Row>(rows: readonly Row[], draw: (row: Row) => Html, none: string) =>
  rows.length ? html`<ul class="rows">${rows.map(draw)}</ul>` : html`<p class="empty">${none}</p>`

/** What stands below a sum of balances. */
const noteOf = (side: Side, ...notes: string[]) => [...notes, postDatedText(CO(), side)].filter(Boolean).join(' · ')

/**
 * A limit that is empty or zero means no limit. With a limit of 1000 and a balance of 1200, the
 * 200 above it is what isOwed judges; a balance right at the limit leaves 0.
 */
const overLimit = derived((company: Company) =>
  company.customers.filter(
    ({ id, creditLimit }) => num(creditLimit) > 0 && isOwed(company, custBalance(company, id) - num(creditLimit)),
  ),
)

export function install() {
  aheadOfAll(openDocs, openExpenses, journal)
  // Gives false while the expense feature is off, so there is no button then.
  bandActs.push({ view: 'dash', act: () => F('exp') && { label: '+ Expense', on: onClick(expModal), title: 'Alt+E' } })
  dashTiles.push(
    {
      key: 'expenses',
      of: 'exp',
      draw: () => ({
        label: 'Expenses',
        value: money(spentIn(dashRange())),
        note: counted(period().expenses.length, 'entry', 'entries'),
        color: '#db2777',
        on: onClick(go, 'exp'),
      }),
    },
    {
      key: 'profit',
      of: 'rep',
      cost: true,
      // Label and colour turn on the same test, so a result of exactly zero reads as a profit.
      draw: () => ({
        label: profit() < 0 ? 'Net loss' : 'Net profit',
        value: money(profit()),
        note: `${margin()}% margin · after cost of goods`,
        color: profit() < 0 ? '#dc2626' : '#15803d',
        on: onReport('pl'),
      }),
    },
    {
      key: 'received',
      of: 'pay',
      draw: () => ({
        label: 'Money received',
        value: money(cashFlow(CO(), dashRange()).received),
        note: 'from customers',
        on: onClick(go, 'pay'),
      }),
    },
    {
      key: 'receivable',
      of: 'cust',
      // A click opens the report where onReport gives a handler, and the customer list otherwise.
      // The payable tile does the same with the supplier list.
      draw: () => ({
        label: 'Customers owe you',
        value: money(receivable(CO())),
        note: noteOf('c', 'receivable', `${qfmt(CO(), overdueSales(CO(), today()).length)} overdue`),
        color: '#e11d48',
        on: onReport('recv') || onClick(go, 'cust'),
      }),
    },
    {
      key: 'payable',
      of: 'supp',
      draw: () => ({
        label: 'You owe',
        value: money(payable(CO())),
        note: noteOf('s', 'payable to suppliers & bills'),
        color: '#7c3aed',
        on: onReport('payb') || onClick(go, 'supp'),
      }),
    },
    {
      key: 'cash',
      of: 'acc',
      draw: () => ({ label: 'Cash & bank', ...cashFigure(), on: onClick(go, 'acc') }),
    },
  )
  // Put in front of the cards already there, in the order written, so the year comes first.
  dashCards.unshift(
    {
      key: 'year',
      of: 'rep',
      cost: true,
      width: 8,
      title: 'Sales, expenses & profit · last 12 months',
      more: () => reportAct('Profit & loss', 'pl'),
      draw: drawYear,
    },
    { key: 'position', of: 'acc', title: 'Money position', draw: drawPosition },
    {
      key: 'spent',
      of: 'exp',
      // The title is a function because it names the chosen period, which can change after
      // install.
      title: () => `Where money went · ${dashRange().lbl.toLowerCase()}`,
      draw: () => drawShares('Expenses'),
    },
    {
      key: 'ages',
      of: 'cust',
      title: 'Customers owe you · by age',
      more: () => reportAct('Aging report', 'aging'),
      draw: drawAges,
    },
  )
  addAfter(
    dashCards,
    'customers',
    {
      key: 'overdue',
      of: 'sales',
      title: 'Overdue invoices',
      // Shows five invoices at most; the receivable tile counts all that are overdue.
      draw: () => drawRows(overdueSales(CO(), today()).slice(0, 5), drawOverdue, 'Nothing overdue 🎉'),
    },
    {
      key: 'bills',
      of: 'purch',
      // Title and rows ask for the same right, so expenses are neither named nor listed for a user
      // who may not view them.
      title: () => (mayView('exp') ? 'Bills & expenses to pay' : 'Bills to pay'),
      draw: () => drawRows(toPay(CO(), mayView('exp') ? 'bills and expenses' : 'bills'), drawPayable, 'All bills paid'),
    },
  )
  dashAlerts.push(
    {
      when: () => F('pdc'),
      // A payment that isn't the first part gets no line, and the amount is the cheque's worth and
      // not the payment's own, so a cheque split over several payments is told once and in full.
      text: () =>
        dueCheques(CO(), today())
          .filter(payment => isFirstPart(CO(), payment))
          .map(
            payment =>
              html`Cheque <b>${payment.chqNo}</b> for ${money(chequeWorth(CO(), payment))} due ${fdate(payDate(payment))}`,
          ),
      place: 'books',
      on: () => onClick(goToBooks, 'pdc'),
      priority: 40,
      color: '#7c3aed',
    },
    {
      when: () => F('credit'),
      text: () =>
        overLimit(CO()).map(
          ({ id, name, creditLimit }) =>
            html`<b dir="auto">${typed(name)}</b> is over credit limit (${money(custBalance(CO(), id))} / ${money(creditLimit)})`,
        ),
      place: 'cust',
      priority: 20,
      color: '#c2410c',
    },
    {
      // Needs both the feature and a date; the text formats that date without checking it again.
      when: () => F('lock') && SET().lockDate !== '',
      text: () => [html`Books locked up to <b>${fdate(SET().lockDate)}</b>`],
      place: 'books',
      on: () => onClick(goToBooks, 'lock'),
      priority: 10,
      color: '#475569',
    },
  )
  // Pushes a function and not a list, so switching a feature on or off changes the buttons at the
  // next call.
  quickCreate.push(() => [
    ...(F('exp') ? [{ label: '+ Expense', on: onClick(expModal), color: '#db2777' }] : []),
    ...(F('pay') ? [{ label: '+ Receive money', on: onClick(receiveModal), color: '#15803d' }] : []),
  ])
}
