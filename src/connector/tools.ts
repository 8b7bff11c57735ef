/*
 * Answers an assistant's questions from the summary file. callTool finds the tool by name, reads
 * the file and hands its content with the inputs to the tool, which filters, sorts and shortens
 * what it needs. Nothing is kept between calls, so an answer is as fresh as the file. Inputs
 * aren't checked against the schemas; the small helpers below turn them into text or numbers.
 * Failures are thrown, and the protocol module passes their text on to the assistant.
 */
import { existsSync, readFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { daysBetween, ymd } from '../core/values/dates'
import { inOrder, num } from '../core/values/values'
import type { AiSnapshot, SummaryDoc } from './summary'

/** What the assistant asks for. It may send anything. */
type Inputs = Record<string, unknown>

/**
 * The first three fields are what the assistant is told of a tool; what answer returns is sent as
 * JSON.
 */
interface Tool {
  name: string
  description: string
  inputSchema: object
  answer(summary: AiSnapshot, inputs: Inputs): object
}

/**
 * Where required is left out it is undefined, and JSON.stringify then drops the key.
 */
const schema = (properties: object, required?: string[]) => ({ type: 'object', properties, required })
const [string, number, boolean] = [{ type: 'string' }, { type: 'number' }, { type: 'boolean' }]

export const TOOLS: Tool[] = [
  {
    name: 'company_summary',
    description:
      'Company name, currency, data date and key totals: sales, expenses, receivables, payables, cash & bank, stock value.',
    inputSchema: schema({}),
    // Names its fields one by one, so customers, documents and accounts stay out of this answer.
    answer: ({ company, currency, at, totals }) => ({ company, currency, data_date: at, totals }),
  },
  {
    name: 'search_documents',
    description:
      'Find invoices, bills, quotations, orders and notes by text (number, party, item), type, date range or open balance.',
    inputSchema: schema({
      query: string,
      type: { type: 'string', description: 'e.g. Tax Invoice, Purchase Bill, Quotation' },
      from: { type: 'string', description: 'YYYY-MM-DD' },
      to: string,
      open_only: boolean,
      limit: number,
    }),
    // Documents stand with the latest last, so the cut is made at the end and then turned round:
    // of A, B, C with a limit of 2 come C, B. This relies on limit never giving 0, as slice(-0)
    // would keep everything.
    answer: ({ docs }, inputs) =>
      docs
        .filter(
          doc =>
            (!inputs.type || doc.type.toLowerCase() === lower(inputs.type)) &&
            inRange(doc, inputs) &&
            (!inputs.open_only || isOpen(doc)) &&
            matches(inputs, doc.number, doc.party, doc.ref, ...doc.items),
        )
        .slice(-limit(inputs))
        .reverse(),
  },
  {
    name: 'overdue_invoices',
    description: 'Customer invoices past their due date with the amount still open, oldest first.',
    inputSchema: schema({ limit: number }),
    answer({ at, docs }, inputs) {
      // Lateness counts from the day of the summary, not from the clock, and that day is taken in
      // this computer's time zone.
      const date = ymd(new Date(at))
      return docs
        .filter(doc => doc.sale && doc.due && doc.due < date && isOpen(doc))
        .sort((a, b) => inOrder(a.due, b.due))
        .slice(0, limit(inputs))
        .map(doc => ({ days_late: daysBetween(doc.due, date), ...doc }))
    },
  },
  {
    name: 'party_balances',
    description: 'What customers owe you or what you owe suppliers, largest first.',
    inputSchema: schema({ kind: { type: 'string', enum: ['customers', 'suppliers'] }, limit: number }, ['kind']),
    // Any other kind than suppliers gives customers. Negative balances stay in and sort to the
    // end; filter makes a new array, so sorting leaves the summary's own order alone.
    answer: ({ customers, suppliers }, inputs) =>
      (inputs.kind === 'suppliers' ? suppliers : customers)
        .filter(({ balance }) => Math.abs(balance) > 0.009)
        .sort((a, b) => b.balance - a.balance)
        .slice(0, limit(inputs)),
  },
  {
    name: 'stock_levels',
    description: 'Items with quantity, value, sale price and whether they are low; filter by text or low stock.',
    inputSchema: schema({ query: string, low_only: boolean, limit: number }),
    answer: ({ items }, inputs) =>
      items
        .filter(({ code, name, category, low }) => (!inputs.low_only || low) && matches(inputs, code, name, category))
        .slice(0, limit(inputs)),
  },
  {
    name: 'sales_summary',
    description: 'Sales (net, before tax) grouped by month, customer or item for a date range.',
    inputSchema: schema(
      { group_by: { type: 'string', enum: ['month', 'customer', 'item'] }, from: string, to: string, limit: number },
      ['group_by'],
    ),
    answer({ docs }, inputs) {
      // What isn't a known grouping counts as customer; the value also becomes the key in the rows
      // below.
      const by = inputs.group_by === 'month' || inputs.group_by === 'item' ? inputs.group_by : 'customer'
      // A Map takes any name as a key, even __proto__. Sums are rounded at each step, so 0.1 + 0.2
      // stays 0.3.
      const sums = new Map<string, number>()
      // Some currencies have coins of a thousandth.
      const add = (group: string, net: number) =>
        sums.set(group, Math.round(((sums.get(group) ?? 0) + net) * 1000) / 1000)
      for (const doc of docs) {
        // Credit notes among the sales have a net below zero and so lower their group.
        if (!doc.sale || !inRange(doc, inputs)) continue
        // Only the grouping by item reads the lines; a document without them adds nothing there. A
        // month is the start of the date, such as 2025-03.
        if (by === 'item') for (const { item, net } of doc.lines ?? []) add(item || '(no item)', net)
        else add(by === 'month' ? doc.date.slice(0, 7) : doc.party, doc.net)
      }
      // Months run from the earliest, so a limit cuts off the latest; other groups start with the
      // largest.
      return [...sums]
        .sort((a, b) => (by === 'month' ? inOrder(a[0], b[0]) : b[1] - a[1]))
        .slice(0, limit(inputs))
        .map(([group, net_sales]) => ({ [by]: group, net_sales }))
    },
  },
  {
    name: 'account_balances',
    description: 'Balance of every account in the books (cash, bank, receivables, sales, expenses …) on the data date.',
    inputSchema: schema({ query: string }),
    answer: ({ accounts }, inputs) => accounts.filter(({ name, group }) => matches(inputs, name, group)),
  },
]

/**
 * Null and undefined become empty text, which matches any text.
 */
const lower = (input: unknown) => String(input ?? '').toLowerCase()

/**
 * The query has to appear in one run across the joined texts: "b8 bolt steel" finds code, name and
 * category, but "steel bolt" wouldn't.
 */
const matches = ({ query }: Inputs, ...texts: string[]) => texts.join(' ').toLowerCase().includes(lower(query))

/**
 * ISO dates sort as text, so comparing strings is enough. Both ends count, and an empty end is
 * open.
 */
const inRange = ({ date }: SummaryDoc, { from, to }: Inputs) => (!from || date >= `${from}`) && (!to || date <= `${to}`)

/** What is left over by rounding isn't open. */
const isOpen = ({ balance }: SummaryDoc) => balance > 0.009

function limit(inputs: Inputs): number {
  // The fraction goes first, so 0.5 becomes 0 and gives the default of 50, while 1000 gives 500.
  const rows = Math.trunc(num(inputs.limit))
  return rows > 0 ? Math.min(rows, 500) : 50
}

/** What a tool finds in the summary as it is now. */
export function callTool(name: unknown, inputs: Inputs): object {
  const tool = TOOLS.find(tool => tool.name === name)
  if (!tool) throw new Error(`Unknown tool ${name}`)
  return tool.answer(readSummary(), inputs)
}

function readSummary(): AiSnapshot {
  // The first place that exists decides, even if its file turns out to be unreadable as JSON.
  const file = places().find(place => existsSync(place))
  if (!file) {
    throw new Error('Quarlo has no AI summary yet – open Quarlo ERP, Settings → AI connection, and switch it on.')
  }
  return JSON.parse(readFileSync(file, 'utf8'))
}

/** Where the summary can be: the folder for the data of programs differs between systems. */
function places(): string[] {
  const { QL_SNAPSHOT, APPDATA } = process.env
  // A path that is set stands alone: the usual folders aren't tried when it has no file.
  if (QL_SNAPSHOT) return [QL_SNAPSHOT]
  const folders = [join(homedir(), 'Library', 'Application Support'), join(homedir(), '.config')]
  // Put in front, so it is looked at before the other two.
  if (APPDATA) folders.unshift(APPDATA)
  return folders.map(folder => join(folder, 'Quarlo ERP', 'ai-snapshot.json'))
}
