/*
 * Answers a typed question about the books from figures that other modules work out. askAnswer
 * tries the patterns of ASK_Q in order, takes the first that fits, checks its rights and only then
 * runs its function. That function returns a sentence, often a list of rows, and the report that
 * shows the same. Because order decides, narrower patterns stand before wider ones, as project
 * profit does before profit. Amounts turn into text here, after the sums are made and the rows
 * sorted.
 */
import { accBalance } from '../books/balances'
import { plFigures } from '../books/statements'
import { type Access, refusal } from '../core/access/access'
import { audit } from '../core/audit'
import type { Company } from '../core/company'
import { isOwed, money, qfmt } from '../core/money/money'
import { stockQty } from '../core/stock/stock'
import type { Side } from '../core/trade/doctypes'
import { spendingIn } from '../core/trade/turnover'
import { addMonths, monthStart, today } from '../core/values/dates'
import { type Html, html } from '../core/values/html'
import { periodOf } from '../core/values/periods'
import { num, r2, sumsBy } from '../core/values/values'
import { soldItems } from '../documents/bestsellers'
import { aged } from '../finance/payments/dues'
import { lowToday, toOrder } from '../inventory/ordering/reorder'
import { knowsProfit, projFigures } from '../projects/figures'
import type { ReportFilter } from '../reports/filter'
import { myAlerts } from './alerts'
import { demandForecast, isShort } from './demand'

/** What the books say to a question. */
export interface Told {
  /** The sentence, with its main figure in bold. */
  txt: Html
  list?: readonly (Html | string)[]
  /** The report behind it, and what that is limited to, so that it says the same. */
  rep?: readonly [key: string, filter: Partial<ReportFilter>]
  /** Some of it is only expected. */
  forecast?: boolean
}

/**
 * The kind is missing where the question was empty, fitted no pattern or was refused, since no
 * figures were told then.
 */
export interface AssistantAnswer extends Told {
  /** What kind of figures it tells; nothing where it tells none. */
  kind?: 'Includes a FORECAST' | 'Actual figures from your books'
}

/**
 * askAnswer hands view and right to refusal before it calls fn, so an entry that needs more than
 * its view must name the right here.
 */
interface AskQuestion extends Pick<Access, 'right' | 'view'> {
  k: string
  /** What is asked in English, or in Urdu and Hindi with Latin letters. It may stand anywhere. */
  re: RegExp
  /**
   * Gets the question already trimmed. projectProfit is the one function here that reads it; the
   * others answer from the company alone.
   */
  fn(company: Company, question: string): Told
}

/**
 * Cuts the rows in the order they come, so whoever calls it sorts them first, as open does.
 * Passing the number of rows shows them all, as cashToday does.
 */
const told = (company: Company, rows: readonly (readonly [name: string, amount: number])[], most: number) =>
  rows.slice(0, most).map(([name, amount]) => `${name}: ${money(company, amount)}`)

/**
 * Callers give it the full rows, not the few that told shows, so the total may be more than the
 * listed lines add up to. No rows give 0.
 */
const sum = (rows: readonly (readonly [name: string, amount: number])[]) =>
  rows.reduce((total, [, amount]) => total + amount, 0)

/** What is open with everybody of a side today, or what is late of it, the largest amount first. */
function open(company: Company, side: Side, isLate = false) {
  // The first age is left out of what is late, and the others are added up. With ages of 100, 40
  // and 10, the late amount is 50, while without isLate the whole balance is taken.
  return aged(company, side, today())
    .map(({ name, ages: [, ...late], balance }) => [name, isLate ? late.reduce((a, b) => a + b, 0) : balance] as const)
    .filter(([, amount]) => isOwed(company, amount))
    .sort(([, a], [, b]) => b - a)
}

/**
 * The best five in the order that soldItems gives, as nothing is sorted here. The report gets the
 * same year, so its figures cover the same days.
 */
function topSelling(company: Company): Told {
  const year = periodOf(company, 'year')
  // Sales that name no item are dropped first, so that they can't take one of the five places or
  // hide that no item was sold.
  const best = soldItems(company, year).filter(({ itemId }) => itemId)
  return {
    txt: best.length ? html`Top-selling items this year (by sales value):` : html`No sales of items this year.`,
    list: best
      .slice(0, 5)
      .map(({ name, qty, value }) => `${name}: ${qfmt(company, r2(qty))} sold, ${money(company, value)}`),
    rep: ['itemsales', year],
  }
}

/**
 * Compares this month up to today with the whole of last month. Early in a month few categories
 * can be higher yet, which is why the sentence for none says "so far".
 */
function risingExpenses(company: Company): Told {
  const month = monthStart(today())
  // On 10 May this is 1 April, so one call fetches both months, and the report is given the same
  // range.
  const from = addMonths(month, -1)
  const spent = spendingIn(company, from, today())
  // The comparison with month is made first and its result is then matched with isNow: true keeps
  // this month's spending, false last month's. Spending without a category is put together under
  // "Other".
  const byCategory = (isNow: boolean) =>
    sumsBy(
      spent.filter(({ date }) => date >= month === isNow),
      ({ category }) => category || 'Other',
      ({ net }) => net,
    )
  const before = new Map(byCategory(false))
  // Starts from this month's categories, so one that had spending last month alone doesn't appear,
  // and one that is new counts from 0. The greatest rise comes first, not the greatest amount.
  const rising = byCategory(true)
    .map(([name, now]) => ({ name, now, last: before.get(name) ?? 0 }))
    .filter(({ now, last }) => isOwed(company, now - last))
    .sort((a, b) => b.now - b.last - (a.now - a.last))
  return {
    txt: rising.length
      ? html`Expense categories higher this month than last month:`
      : html`No expense category is higher than last month (so far).`,
    list: rising.slice(0, 6).map(({ name, now, last }) => {
      // With 500 now and 300 last month, the line reads 500 vs 300 (+200), each amount in the
      // company's format.
      const [a, b, more] = [now, last, now - last].map(amount => money(company, amount))
      return `${name}: ${a} vs ${b} (+${more})`
    }),
    rep: ['expcat', { from, to: today() }],
  }
}

/**
 * The total is the sum of the very balances that are listed below it, so the two can't differ.
 * Accounts at zero are listed too.
 */
function cashToday(company: Company): Told {
  const accounts = company.accounts.map(({ id, name }) => [name, accBalance(company, id)] as const)
  return {
    txt: html`Cash & bank today: <b>${money(company, sum(accounts))}</b>.`,
    list: told(company, accounts, accounts.length),
    rep: ['cash', { ...periodOf(company, 'month'), account: '' }],
  }
}

/**
 * Joins two sources: items that are due for ordering by their reorder level, and items that the
 * forecast expects to run short.
 */
function toReplenish(company: Company): Told {
  const low = [...toOrder(company).values()].flat()
  // An item that is already in low is left out here, so that it isn't listed twice with two
  // different reasons.
  const short = demandForecast(company, today()).filter(row => isShort(row) && !low.some(({ id }) => id === row.id))
  // Tells apart two cases in which nothing is to be ordered: items are low but on order already,
  // or none is low. It is shown only when the forecast adds nothing either.
  const none = lowToday(company).length
    ? html`Low items already have open purchase orders.`
    : html`No item is at or below its reorder level.`
  // Low items come before forecast ones, so the cut at ten drops the forecast ones first. A single
  // forecast item is enough to point to the demand report and to mark the answer as a forecast.
  return {
    txt: low.length || short.length ? html`Items that need replenishment:` : none,
    list: [
      ...low.map(({ id, name, reorder }) => {
        const left = qfmt(company, stockQty(company, id, today()))
        return `${name}: ${left} in stock, reorder level ${qfmt(company, num(reorder))}`
      }),
      ...short.map(
        ({ name, cover, need }) =>
          html`${name}: about ${cover} days left – order about ${qfmt(company, need)} <i>(forecast)</i>`,
      ),
    ].slice(0, 10),
    rep: short.length ? ['demand', { to: today() }] : ['low', {}],
    forecast: short.length > 0,
  }
}

/**
 * Splits at whatever is neither letter nor digit, in any script: "Project Al-Noor 2" gives
 * project, al, noor and 2. Text without any such character gives an empty list, not null.
 */
const wordsIn = (text: string): readonly string[] => text.toLowerCase().match(/[\p{L}\d]+/gu) ?? []

/** Says nothing of which project is meant: many are called "Project …". */
const ANY = /^(the|our|my|of|is|are|and|how|what|projects?|projekt|profit.*|munafa|margin)$/

/**
 * Tells the result of the project that the question names, or of the first five where it names
 * none that is known.
 */
function projectProfit(company: Company, question: string): Told {
  if (!company.projects.length) return { txt: html`There are no projects.` }
  const asked = wordsIn(question)
  // The first project that fits is taken, so of two whose telling word is the same, the earlier
  // one answers.
  const meant = company.projects.find(({ name }) => {
    // Only the first word that ANY doesn't cover stands for the project. "Project Marina Tower" is
    // found by "marina" but not by "tower", and a name made up wholly of covered words is never
    // found.
    const word = wordsIn(name).find(word => !ANY.test(word))
    return word && asked.includes(word)
  })
  const { from, to } = periodOf(company, 'all')
  const shown = meant ? [meant] : company.projects.slice(0, 5)
  return {
    txt: meant ? html`Project result so far:` : html`Project results so far:`,
    list: shown.map(project => {
      const figures = projFigures(company, project, from, to)
      const { rev, profit, margin } = figures
      const earned = html`, profit <b>${money(company, profit)}</b> (${margin.toFixed(1)}%)`
      // Income is shown in any case, but the profit and its margin only where knowsProfit accepts
      // the figures.
      return html`${project.name}: income ${money(company, rev)}${knowsProfit(figures) && earned}`
    }),
    rep: ['projpl', { from, to }],
  }
}

/**
 * The pattern of this entry also fits "project profit", so it has to stay behind the one for
 * projects, or that one would lose such questions.
 */
function profitThisYear(company: Company): Told {
  const year = periodOf(company, 'year')
  const { net, gross, tot } = plFigures(company, year.from, year.to)
  const [profit, before, sales] = [net, gross, tot('sales')].map(amount => money(company, amount))
  return {
    txt: html`Net profit this year to date: <b>${profit}</b> (gross profit ${before}, sales ${sales}).`,
    rep: ['pl_acc', { ...year, cc: '' }],
  }
}

/** The first one that a question fits answers it. */
export const ASK_Q: readonly AskQuestion[] = [
  {
    k: 'recv',
    re: /outstanding|owe us|receivable|wasool|lena|baqi.*customer|customer.*baqi/i,
    view: 'cust',
    // The total and the number of customers cover everybody who owes, while the list stops at the
    // five largest.
    fn(company) {
      const owing = open(company, 'c')
      return {
        txt: html`Customers owe you <b>${money(company, sum(owing))}</b> (${owing.length} ${owing.length === 1 ? 'customer' : 'customers'}).`,
        list: told(company, owing, 5),
        rep: ['aging', {}],
      }
    },
  },
  {
    k: 'overdue',
    re: /overdue|late|past due|der se|waqt.*guzar/i,
    view: 'cust',
    // Counts customers, not invoices: somebody with three late invoices is one row, with their
    // late amounts together.
    fn(company) {
      const late = open(company, 'c', true)
      const total = money(company, sum(late))
      return {
        txt: late.length
          ? html`<b>${late.length}</b> ${late.length === 1 ? 'customer has' : 'customers have'} overdue invoices, <b>${total}</b> in total.`
          : html`No customer has an overdue invoice.`,
        list: told(company, late, 6),
        rep: ['aging', {}],
      }
    },
  },
  {
    k: 'top',
    re: /(top|best).*(sell|product|item)|sab se zyada.*(bika|bikne)/i,
    view: 'sales',
    fn: topSelling,
  },
  {
    k: 'expup',
    re: /(expense|kharch).*(increase|up|barh|zyada|more)/i,
    view: 'exp',
    fn: risingExpenses,
  },
  { k: 'cash', re: /cash|bank|paisa|balance/i, view: 'acc', fn: cashToday },
  {
    k: 'reorder',
    re: /replenish|reorder|restock|order karna|khatam|low stock|stock.*(low|kam)/i,
    view: 'stock',
    fn: toReplenish,
  },
  {
    k: 'proj',
    re: /proje[ck]t.*(profit|munafa|margin)|profitable.*project/i,
    view: 'proj',
    right: 'cost',
    fn: projectProfit,
  },
  { k: 'profit', re: /profit|munafa|net income|p&l/i, view: 'rep', right: 'cost', fn: profitThisYear },
  {
    k: 'payable',
    re: /payable|we owe|suppliers? owe|dena|supplier.*baqi/i,
    view: 'supp',
    fn(company) {
      const owed = open(company, 's')
      return {
        txt: html`You owe suppliers <b>${money(company, sum(owed))}</b>.`,
        list: told(company, owed, 5),
        rep: ['paging', {}],
      }
    },
  },
  {
    k: 'alerts',
    re: /alert|unusual|duplicate|anomal|ghalat|check/i,
    view: 'rep',
    // The number counts all alerts of this user, though no more than six are written out. The
    // report has the rest.
    fn(company) {
      const alerts = myAlerts(company)
      return {
        txt: alerts.length
          ? html`<b>${alerts.length}</b> ${alerts.length === 1 ? 'thing' : 'things'} to check:`
          : html`Nothing unusual found.`,
        list: alerts.slice(0, 6).map(({ kind, why }) => `${kind} – ${why}`),
        rep: ['alerts', {}],
      }
    },
  },
]

/**
 * Shown when no pattern fits. Nothing ties it to ASK_Q, so a new entry there has to be named here
 * as well.
 */
const TOPICS =
  'I can answer questions about: money customers owe, overdue invoices, top-selling items, expenses that went up, cash ' +
  'position, items to reorder, project profit, net profit, what you owe suppliers, and alerts. I only read your books – ' +
  'I do not change anything.'

/** Answers from the books what the user may know. It reads, and changes nothing. */
export function askAnswer(company: Company, question: string): AssistantAnswer {
  const text = question.trim()
  if (!text) return { txt: html`Type a question.` }
  // "Which expenses went up at the bank" fits both the expense and the cash pattern, and the
  // expense one answers as it stands first. The patterns must stay without the g flag: with it,
  // test would remember a position between calls.
  const asked = ASK_Q.find(({ re }) => re.test(text))
  if (!asked) return { txt: html`${TOPICS}` }
  const { right, view, fn } = asked
  // Stands before fn is called, so a refused user's question doesn't even get its figures worked
  // out.
  if (refusal({ right, view })) return { txt: html`Your user is not allowed to see this. Ask your administrator.` }
  const answer = fn(company, text)
  // Questions that were empty, not understood or refused have returned by now and aren't logged
  // here. The text is cut to 80 characters.
  audit(company, 'Assistant question', text.slice(0, 80))
  return { ...answer, kind: answer.forecast ? 'Includes a FORECAST' : 'Actual figures from your books' }
}
