import { ledgerBal } from '../books/balances'
import type { JournalEntry, JournalLine } from '../books/entries'
import { journalRewrites } from '../books/journal'
import { SYS } from '../books/ledgers'
import type { Company } from '../core/company'
import { waitingOf } from '../core/kinds/newrecords'
import { curDec, moneyRound } from '../core/money/money'
import { derived } from '../core/records/derived'
import { byId } from '../core/records/records'
import { firstSettings } from '../core/settings/settings'
import type { Doc, DocContent } from '../core/trade/documents'
import type { Expense } from '../core/trade/expenses'
import { num } from '../core/values/values'
import { partyOf } from '../documents/parties'
import { expenseFinishers } from '../finance/expenses/expenses'
import { taxRows } from '../printing/sums'

// India's tax has parts: half of it goes to the union and half to the state, or all of it to the union where goods and
// services cross the border of a state.

declare module '../core/settings/settings' {
  interface Settings {
    /** The company's state in India, where its tax number doesn't tell it. */
    gstState: string
  }
}
firstSettings({ gstState: '' })

declare module '../core/trade/parties' {
  interface Party {
    /** His state in India, where he has no tax number. */
    gstState?: string
  }
}

declare module '../core/trade/expenses' {
  interface Expense {
    /** The state of India that it was bought from, by its code. */
    pos?: string
  }
}

/** The states of India by the code with which tax numbers begin. */
export const IN_STATES: ReadonlyMap<string, string> = new Map(
  `
01 Jammu & Kashmir
02 Himachal Pradesh
03 Punjab
04 Chandigarh
05 Uttarakhand
06 Haryana
07 Delhi
08 Rajasthan
09 Uttar Pradesh
10 Bihar
11 Sikkim
12 Arunachal Pradesh
13 Nagaland
14 Manipur
15 Mizoram
16 Tripura
17 Meghalaya
18 Assam
19 West Bengal
20 Jharkhand
21 Odisha
22 Chhattisgarh
23 Madhya Pradesh
24 Gujarat
26 Dadra & Nagar Haveli and Daman & Diu
27 Maharashtra
29 Karnataka
30 Goa
31 Lakshadweep
32 Kerala
33 Tamil Nadu
34 Puducherry
35 Andaman & Nicobar Islands
36 Telangana
37 Andhra Pradesh
38 Ladakh
97 Other Territory
96 Outside India (export)`
    .trim()
    .split('\n')
    .map(row => [row.slice(0, 2), row.slice(3)]),
)

/** The letters of each state in addresses, in the order of the codes; some have two kinds. */
const LETTERS =
  `JK HP PB CH UK/UT HR DL RJ UP BR SK AR NL MN MZ TR ML AS WB JH OR/OD CT/CG MP GJ DH/DN/DD MH KA GA LD KL
  TN PY AN TG/TS AP LA`.split(/\s+/)

/** The code of a state whose letters an address names; empty for any others. */
export function stateBy(letters: string): string {
  const at = LETTERS.findIndex(known => known.split('/').includes(letters.toUpperCase()))
  return [...IN_STATES.keys()][at] ?? ''
}

/** What lies outside India, as a place of supply. */
export const ABROAD = '96'

/** "27 Maharashtra". */
export const stateName = (state: string) => `${state} ${IN_STATES.get(state) ?? ''}`.trim()

/** Union territories without a parliament of their own. */
const UNION_TERRITORIES = ['04', '26', '31', '35', '38']
export const isTerritory = (state: string) => UNION_TERRITORIES.includes(state)

export const isIndian = ({ settings }: Company) => settings.country === 'IN'

/** Numbers of other countries begin with digits, too, but no letter follows the second. */
export const stateIn = (taxNumber = '') => /^\d\d(?=[a-z])/i.exec(taxNumber.trim())?.[0]

/** The state in which a company is registered; empty where nobody knows. */
export const coState = ({ settings }: Company) => settings.gstState || stateIn(settings.taxId) || ''

/** The state that a document supplies to, or that its goods come from; empty where nobody knows. */
export const docPos = (company: Company, doc: DocContent): string =>
  (typeof doc.pos === 'string' && doc.pos) || stateIn(doc.partyTax) || partyOf(company, doc)?.gstState || ''

export type GstPart = 'CGST' | 'SGST' | 'UTGST' | 'IGST'
export const GST_PARTS: readonly GstPart[] = ['CGST', 'SGST', 'UTGST', 'IGST']

/** The parts of the tax on what is supplied to another state, or from there. One that isn't known is taken for the same. */
function partsWith(company: Company, state: string): readonly GstPart[] {
  const home = coState(company)
  if (home && state && home !== state) return ['IGST']
  return ['CGST', isTerritory(home) ? 'UTGST' : 'SGST']
}

/** The parts that the tax of a document has. */
export const gstParts = (company: Company, doc: DocContent) => partsWith(company, docPos(company, doc))

/** Without the state of its supplier, nobody knows where something was bought. */
export const expenseParts = (company: Company, { pos }: Pick<Expense, 'pos'>): readonly GstPart[] =>
  pos ? partsWith(company, pos) : ['CGST', 'SGST']

/** An expense keeps the state of its supplier that it was saved with, whatever his number says later. */
function keepState(company: Company, expense: Expense, previous?: Expense) {
  delete expense.pos
  if (!isIndian(company)) return
  const { supplierId } = expense
  const supplier = byId(company.suppliers, supplierId) ?? byId(waitingOf(company, 'suppliers'), supplierId)
  const kept = previous?.supplierId === supplierId && previous?.pos
  const state = kept || stateIn(supplier?.taxId) || supplier?.gstState
  if (state) expense.pos = state
}

/** What each part comes to. The second half takes what can't be halved. */
export function gstAmounts(parts: readonly GstPart[], tax: number, decimals = 2): [part: GstPart, amount: number][] {
  const [first, second] = parts
  if (!first) return []
  const half = second ? moneyRound(tax / 2, decimals) : tax
  return [[first, half], ...(second ? [[second, tax - half] as [GstPart, number]] : [])]
}

/** The ledgers of the usual tax: in India, those of its parts. */
export const TAX_LEDGERS = {
  out: ['VAT_OUT', ...GST_PARTS.map(part => `OUT_${part}`)],
  in: ['VAT_IN', ...GST_PARTS.map(part => `IN_${part}`)],
}

/** What the company has to pay of it by the end of a day; below zero it gets something back. */
export const taxOwed = (company: Company, day: string) =>
  -[...TAX_LEDGERS.out, ...TAX_LEDGERS.in].reduce((sum, id) => sum + ledgerBal(company, id, day), 0)

const isTax = ({ a }: JournalLine) => a === 'VAT_OUT' || a === 'VAT_IN'

function splitLine(line: JournalLine, parts: readonly GstPart[]): JournalLine[] {
  const { a, dr, cr } = line
  return gstAmounts(parts, dr || cr).map(([part, amount]) => ({
    a: `${a === 'VAT_OUT' ? 'OUT' : 'IN'}_${part}`,
    dr: dr ? amount : 0,
    cr: dr ? 0 : amount,
  }))
}

function splitEntry(company: Company, entry: JournalEntry): JournalEntry {
  const { k, id } = entry.src ?? {}
  const doc = k === 'doc' ? byId(company.docs, id) : undefined
  const expense = k === 'exp' ? byId(company.expenses, id) : k === 'claim' ? {} : undefined
  const parts = doc ? gstParts(company, doc) : expense && expenseParts(company, expense)
  return parts ? { ...entry, lines: entry.lines.flatMap(line => (isTax(line) ? splitLine(line, parts) : line)) } : entry
}

/** The ledgers that vouchers name. */
const named = derived(({ vouchers }) => new Set(vouchers.flatMap(({ lines }) => lines.map(({ acc }) => acc))))

/** The rows in which a printed document shows its tax in India. */
function printedRows(company: Company, doc: Doc, tax: number) {
  const rates = [...new Set(doc.lines.flatMap(line => num(line.tax) || []))]
  const parts = gstParts(company, doc)
  const rate = rates.length === 1 ? ` ${(rates[0] as number) / parts.length}%` : ''
  const pos = docPos(company, doc)
  return [
    ...gstAmounts(parts, tax, curDec(company, doc.cur)).map(([part, amount]) => ({ label: part + rate, amount })),
    ...(pos ? [{ label: `Place of supply: ${stateName(pos)}` }] : []),
  ]
}

export function install() {
  const hidden = (id: string) => (company: Company) => !isIndian(company) && !named(company).has(id)
  for (const part of GST_PARTS) {
    SYS[`OUT_${part}`] = { name: `Output ${part}`, group: 'duties', hidden: hidden(`OUT_${part}`) }
    SYS[`IN_${part}`] = { name: `Input ${part} (credit)`, group: 'duties', hidden: hidden(`IN_${part}`) }
  }
  expenseFinishers.push(keepState)
  journalRewrites.push((company, entry) =>
    isIndian(company) && entry.lines.some(isTax) ? splitEntry(company, entry) : entry,
  )
  taxRows.wrap(
    inner => (company, doc, totals, name) =>
      isIndian(company) ? printedRows(company, doc, totals.tax) : inner(company, doc, totals, name),
  )
}
