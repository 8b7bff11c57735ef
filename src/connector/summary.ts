/**
 * What an AI assistant can read of a company: the content of the file "ai-snapshot.json".
 * Amounts are in the company's currency. Nothing about employees and salaries belongs in it.
 */
export interface AiSnapshot {
  company: string
  currency: string
  /** When it was made, as ISO time. */
  at: string
  totals: {
    sales_this_month: number
    receivables: number
    payables: number
    stock_value: number
    cash_and_bank: number
  }
  customers: SummaryParty[]
  suppliers: SummaryParty[]
  items: SummaryItem[]
  /** The latest last. */
  docs: SummaryDoc[]
  accounts: SummaryAccount[]
}

export interface SummaryParty {
  name: string
  /** What a customer owes the company, or the company a supplier. */
  balance: number
  email: string
  phone: string
}

export interface SummaryItem {
  code: string
  name: string
  category: string
  qty: number
  value: number
  price: number
  low: boolean
}

export interface SummaryDoc {
  /** Name of the document's type, such as "Tax Invoice". */
  type: string
  number: string
  date: string
  due: string
  party: string
  ref: string
  total: number
  /** Before tax; below zero for a credit note. */
  net: number
  /** What is still to be paid; 0 for a document that takes no payments, such as a credit note. */
  balance: number
  /** Whether it counts in the sales. */
  sale: boolean
  status: string
  /** What its first lines say. */
  items: string[]
  /** Only in documents of sales. */
  lines?: { item: string; qty: number; net: number }[]
}

export interface SummaryAccount {
  name: string
  group: string
  balance: number
}
