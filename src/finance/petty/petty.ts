import { accBalance, bankLines } from '../../books/balances'
import { OPENING } from '../../books/entries'
import { demand, Refusal } from '../../core/access/access'
import { demandOpen } from '../../core/access/lock'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import type { CashAccount } from '../../core/money/accounts'
import { curDec, inCoins, money, moneyRound, plain } from '../../core/money/money'
import { taxName } from '../../core/money/region'
import { derived, derivedFor } from '../../core/records/derived'
import { byId, choose, put, whole } from '../../core/records/records'
import { feature } from '../../core/settings/features'
import { firstSettings } from '../../core/settings/settings'
import { type Expense, expBalance, expTotals, payForExp } from '../../core/trade/expenses'
import { partyNamed } from '../../core/trade/parties'
import { today } from '../../core/values/dates'
import { given } from '../../core/values/given'
import { type Figure, gid, inOrder, num } from '../../core/values/values'
import { newTransfer, storeTransfer } from '../accounts'
import { addExpense, expenseCorrected } from '../expenses/expenses'

// Petty cash: a box with a fixed amount that one person keeps. What is spent comes back from the bank.

declare module '../../core/money/accounts' {
  interface CashAccount {
    /** It is such a box. */
    petty?: 1
    /** Who keeps it. */
    custodian?: string
    /** What is in it after each top-up. */
    float?: Figure
  }
}
declare module '../../core/trade/expenses' {
  interface Expense {
    /** Paid out of petty cash. */
    petty?: 1
    /** Number of the shop's receipt. */
    recNo?: string
  }
}
declare module '../../core/settings/settings' {
  interface Settings {
    /** Count of the next petty cash voucher. */
    pcNext: number
  }
}
firstSettings({ pcNext: 1 })
feature('petty', { group: 'Buying & spending', label: 'Petty cash (funds, vouchers, top-up)' })

export const funds = derived(({ accounts }: Company): readonly CashAccount[] => accounts.filter(({ petty }) => petty))

export const newFund = (): CashAccount => ({
  id: `ac${gid()}`,
  name: given('Petty cash'),
  type: 'cash',
  number: '',
  opening: 0,
  petty: 1,
  custodian: '',
  float: 0,
})

/** Stores a fund. A new one can get its first cash from another account. */
export function storeFund(company: Company, draft: CashAccount, source = '') {
  demand({ edit: 'exp' })
  const name = draft.name.trim()
  if (!name) throw new Refusal('Give the fund a name', { field: 'name' })
  if (num(draft.float) < 0) throw new Refusal('The float can’t be below zero', { field: 'float' })
  const stored = byId(company.accounts, draft.id)
  whole(company, () => {
    put(company, 'accounts', { ...(stored ?? draft), name, custodian: draft.custodian, float: draft.float })
    if (!stored && source && num(draft.float))
      storeTransfer(company, {
        ...newTransfer(company),
        from: source,
        to: draft.id,
        amount: draft.float ?? 0,
        note: `Petty cash float · ${name}`,
      })
    audit(company, 'Petty cash fund saved', `${name} · float ${plain(company, draft.float)}`)
  })
}

/** What brings a fund back to its float. */
export const needed = (company: Company, { id, float }: CashAccount) =>
  Math.max(0, inCoins(company, num(float) - accBalance(company, id)))

export interface TopUp {
  from: string
  amount: Figure
  date: string
  ref: string
}

export function topUp(company: Company, fund: string, { from, amount, date, ref }: TopUp) {
  demand({ edit: 'exp' })
  const note = ['Petty cash top-up', ref.trim()].filter(Boolean).join(' · ')
  storeTransfer(company, { ...newTransfer(company), from, to: fund, amount, date, note }, 'Petty cash top-up')
}

/** What somebody says of money that he took out of a fund. */
export interface PettyVoucher {
  fund: string
  date: string
  payee: string
  category: string
  desc: string
  /** Before tax. */
  amount: Figure
  /** Percent. */
  tax: Figure
  recNo: string
  signed: string
  /** Photo or PDF. */
  receipt: string
}

export const newPettyVoucher = ({ settings }: Company, fund: string): PettyVoucher => ({
  fund,
  date: today(),
  payee: '',
  category: settings.expCats[0] ?? '',
  desc: '',
  amount: '',
  tax: '',
  recNo: '',
  signed: '',
  receipt: '',
})

function expenseOf(company: Company, voucher: PettyVoucher): Expense {
  const { fund, date, category, amount, tax, recNo, signed, receipt } = voucher
  const [payee, desc] = [voucher.payee.trim(), voucher.desc.trim()]
  return {
    id: `ex${gid()}`,
    number: `PCV-${String(company.settings.pcNext).padStart(4, '0')}`,
    petty: 1,
    date,
    due: date,
    category,
    desc,
    accountId: fund,
    cc: '',
    receipt,
    supplierId: partyNamed(company.suppliers, payee)?.id ?? '',
    payee: payee || 'Cash',
    ref: recNo.trim(),
    recNo: recNo.trim(),
    lines: [{ desc: desc || category, qty: 1, price: num(amount), tax: num(tax) }],
    notes: signed.trim() && `Received by: ${signed.trim()}`,
  }
}

/** What a voucher comes to with its tax, in whole coins. */
export const voucherTotal = (company: Company, voucher: PettyVoucher) =>
  inCoins(company, expTotals(company, expenseOf(company, voucher)).total)

/** Refuses what can't be, or answers what the user should know first. */
export function doubtsAboutPetty(company: Company, voucher: PettyVoucher): string | undefined {
  const { fund, date, amount, tax } = voucher
  const account = byId(company.accounts, fund)
  if (!account?.petty) throw new Refusal('Choose the fund', { field: 'fund' })
  if (!(num(amount) > 0)) throw new Refusal('Enter the amount', { field: 'amount' })
  if (!date) throw new Refusal('Enter the date', { field: 'date' })
  // Nobody says “Save anyway” to hear afterwards that it can't be.
  demandOpen(company, date)
  if (num(tax) < 0 || num(tax) > 100) throw new Refusal(`${taxName(company)} % is not right`, { field: 'tax' })
  const there = inCoins(company, accBalance(company, fund, date))
  if (voucherTotal(company, voucher) > there)
    return `This is more than the cash in ${account.name} (${money(company, there)}). Save anyway?`
}

/** Stores an expense and its payment out of the fund. Answers its number. */
export function storePettyVoucher(company: Company, voucher: PettyVoucher): { number: string; held?: string } {
  demand({ edit: 'exp' })
  doubtsAboutPetty(company, voucher)
  const expense = expenseOf(company, voucher)
  const { id, number, date, accountId } = expense
  const amount = voucherTotal(company, voucher)
  const note = `Petty cash ${number}`
  return whole(company, () => {
    choose(company, { pcNext: company.settings.pcNext + 1 })
    audit(company, 'Petty cash voucher', `${number} · ${plain(company, amount)}`)
    const payment = { id: `pm${gid()}`, expId: id, date, amount, method: 'Cash', accountId, note }
    const held = addExpense(company, expense, [payment])
    return { number, held }
  })
}

/** What a voucher says was taken out of its fund, however often it is corrected. */
function correctPayment(company: Company, expense: Expense, { petty, accountId: fund, number }: Expense) {
  const payment = petty && payForExp(company, expense).find(({ accountId }) => accountId === fund)
  if (!payment) return
  const { date, accountId } = expense
  const amount = inCoins(company, num(payment.amount) + expBalance(company, expense))
  const note = payment.note?.replace(number, expense.number)
  put(company, 'payments', { ...payment, date, accountId, amount, note })
}

export interface PettyRow {
  id: string
  date: string
  ref: string
  details: string
  received: number
  paid: number
  /** After the row. */
  balance: number
}

/** What came into a fund and left it, after a row with what was there before. */
export const pettyBook = derivedFor((company: Company, fund: string, from: string, to: string): readonly PettyRow[] => {
  const decimals = curDec(company)
  let [balance, opening] = [0, 0]
  const rows: PettyRow[] = []
  // On one day, money comes in before it goes out: nobody takes out what isn't there.
  const lines = bankLines(company, fund, OPENING, to).sort(
    (a, b) => inOrder(a.date, b.date) || Number(b.amt > 0) - Number(a.amt > 0),
  )
  for (const [at, { date, ref, narr, type, amt }] of lines.entries()) {
    const amount = moneyRound(amt, decimals)
    balance = moneyRound(balance + amount, decimals)
    if (date < from) opening = balance
    else
      rows.push({
        id: String(at),
        date,
        ref,
        details: narr || type,
        balance,
        received: Math.max(0, amount),
        paid: Math.max(0, -amount),
      })
  }
  const first = { id: 'opening', date: from, ref: '', details: 'Opening balance', received: 0, paid: 0 }
  return [{ ...first, balance: opening }, ...rows]
})

/** The vouchers of a fund. */
export const pettyVouchers = derivedFor(({ expenses }: Company, fund: string): readonly Expense[] =>
  expenses.filter(({ petty, accountId }) => petty && accountId === fund),
)

export interface PettySum {
  id: string
  month: string
  category: string
  count: number
  tax: number
  total: number
}

/** What was spent out of a fund, by month and category: the newest month and the largest amount first. */
export const pettySums = derivedFor((company: Company, fund: string): readonly PettySum[] => {
  const sums = new Map<string, PettySum>()
  for (const expense of pettyVouchers(company, fund)) {
    const { tax, total } = expTotals(company, expense)
    const { category, date } = expense
    const month = date.slice(0, 7)
    const id = `${month} ${category}`
    const sum = sums.get(id) ?? { id, month, category, count: 0, tax: 0, total: 0 }
    sums.set(id, { ...sum, count: sum.count + 1, tax: sum.tax + tax, total: sum.total + total })
  }
  return [...sums.values()].sort((a, b) => inOrder(b.month, a.month) || b.total - a.total)
})

export function install() {
  expenseCorrected.push(correctPayment)
}
