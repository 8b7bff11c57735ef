/*
 * Bundles the connector into a temporary folder and runs it as a separate process, so the tests
 * meet it as an assistant's program does: through standard input and output. The first two tests
 * talk to it through the client of the MCP SDK and compare its answers with summary files they
 * write. The other two start it bare and send raw bytes, to see what broken input and a closed
 * output do to it.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { text } from 'node:stream/consumers'
import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { StdioClientTransport } from '@modelcontextprotocol/sdk/client/stdio.js'
import { buildSync } from 'esbuild'
import { afterAll, expect, onTestFinished, test } from 'vitest'
import type { AiSnapshot, SummaryDoc } from './summary'

/**
 * Holds the bundled program and the summary files of the tests, and goes away with them at the
 * end.
 */
const folder = mkdtempSync(join(tmpdir(), 'connector-'))
afterAll(() => rmSync(folder, { recursive: true }))

/**
 * The ending .mjs makes Node load it as an ES module, which the top-level await in main.ts needs.
 */
const program = join(folder, 'connector.mjs')
// Runs while this module loads, so the program is there before the first test starts it.
buildSync({
  entryPoints: [join(import.meta.dirname, 'main.ts')],
  bundle: true,
  platform: 'node',
  format: 'esm',
  target: 'node20',
  outfile: program,
})

/** An assistant's way to call a tool: what it answers, or the text of its failure. */
async function assistant(env: Record<string, string>) {
  const client = new Client({ name: 'assistant', version: '1' })
  await client.connect(new StdioClientTransport({ command: process.execPath, args: [program], env }))
  // Registered per test, so the process is also ended when an expectation fails.
  onTestFinished(() => client.close())
  // A tool's failure comes as plain text and its success as JSON, so just the latter is parsed.
  const ask = async (name: string, inputs = {}) => {
    const { content, isError } = await client.callTool({ name, arguments: inputs })
    const [{ text }] = content as [{ text: string }]
    return isError ? text : JSON.parse(text)
  }
  return { client, ask }
}

/**
 * Text is written as it is, which lets a test leave a file of broken JSON.
 */
function write(file: string, content: Partial<AiSnapshot> | string) {
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, typeof content === 'string' ? content : JSON.stringify(content))
}

/**
 * What a test gives replaces these defaults, because it is spread last.
 */
const doc = (number: string, more: Partial<SummaryDoc>): SummaryDoc => ({
  type: 'Tax Invoice',
  number,
  date: '2025-03-01',
  due: '',
  party: 'Al Noor Trading',
  ref: '',
  total: 0,
  net: 0,
  balance: 0,
  sale: true,
  status: 'unpaid',
  items: [],
  ...more,
})

const bolts = (qty: number, net: number) => ({ item: 'Bolt M8', qty, net })

/**
 * The figures sit at the edges of the rules: a balance of 0.01 is open and 0.005 isn't, and TI-3
 * is due on the data day itself, so it isn't late. A party named __proto__ would get lost as a key
 * of a plain object.
 */
const docs = [
  doc('TI-1', {
    date: '2025-01-31',
    due: '2025-03-30',
    total: 4462.52,
    net: 4250.02,
    balance: 0.01,
    lines: [bolts(100, 4249.92), { item: '', qty: 1, net: 0.1 }],
  }),
  doc('TI-2', {
    due: '2025-03-01',
    total: 0.21,
    net: 0.2,
    balance: 0.21,
    items: ['Delivery to Sharjah'],
    lines: [{ item: '', qty: 1, net: 0.2 }],
  }),
  doc('CN-1', { type: 'Credit Note', total: 52.5, net: -50, lines: [bolts(-1, -50)] }),
  doc('TI-3', { date: '2025-03-31', due: '2025-03-31', party: '__proto__', total: 5250, net: 5000, balance: 5250 }),
  doc('TI-4', { date: '2025-03-31', due: '2025-03-02', party: 'Zubair', total: 105, net: 100, balance: 0.005 }),
  doc('PB-1', { type: 'Purchase Bill', due: '2025-03-01', party: 'Gulf Steel', balance: 900, net: 900, sale: false }),
]

const party = (name: string, balance: number) => ({ name, balance, email: '', phone: '050' })
const item = (code: string, low: boolean) => ({
  code,
  name: 'Bolt',
  category: 'Steel',
  qty: 4,
  value: 10,
  price: 3,
  low,
})
const cash = { name: 'Cash', group: 'bank', balance: 12.5 }

/**
 * The customer with a balance of 0.009 is just too small to be listed; the one with -20 is listed,
 * as the size counts and not the sign.
 */
const summary: AiSnapshot = {
  company: 'Crescent',
  currency: 'AED',
  at: '2025-03-30T21:00:00.000Z',
  totals: { sales_this_month: 5050.2, receivables: 5250.22, payables: 900, stock_value: 20, cash_and_bank: 12.5 },
  customers: [party('Zubair', -20), party('Paid up', 0.009), party('Al Noor Trading', 0.22), party('Big', 5250)],
  suppliers: [party('Gulf Steel', 900)],
  items: [item('B8', false), item('B9', true)],
  docs,
  accounts: [cash, { name: 'Sales', group: 'income', balance: -9300.22 }],
}

test('an assistant gets its answers from the figures of the summary', async () => {
  const QL_SNAPSHOT = join(folder, 'summary.json')
  write(QL_SNAPSHOT, summary)
  // There it is the 31st by then.
  const { client, ask } = await assistant({ QL_SNAPSHOT, TZ: 'Asia/Dubai' })
  const [ti1, ti2, cn1, ti3, ti4, pb1] = docs
  const [zubair, , noor, big] = summary.customers
  // Al Noor Trading has 4250.02 + 0.20 from its invoices less 50 from the credit note, which makes
  // 4200.22.
  const byCustomer = [
    { customer: '__proto__', net_sales: 5000 },
    { customer: 'Al Noor Trading', net_sales: 4200.22 },
    { customer: 'Zubair', net_sales: 100 },
  ]
  // March adds up to 0.2 - 50 + 5000 + 100 = 5050.2. By item, the bolts make 4249.92 - 50 =
  // 4199.92, and the lines without an item 0.1 + 0.2, which must come out as 0.3 in spite of
  // binary fractions. The last case has to stay the unknown tool, since the check of the tool list
  // cuts it off.
  const cases: [tool: string, inputs: object, answer: unknown][] = [
    ['company_summary', {}, { company: 'Crescent', currency: 'AED', data_date: summary.at, totals: summary.totals }],
    ['search_documents', {}, [pb1, ti4, ti3, cn1, ti2, ti1]],
    ['search_documents', { type: 'tax invoice', open_only: true, limit: 2 }, [ti3, ti2]],
    ['search_documents', { query: 'SHARJAH', from: '2025-03-01', to: '2025-03-01' }, [ti2]],
    ['search_documents', { type: '', from: '2025-03-02', to: '' }, [ti4, ti3]],
    [
      'overdue_invoices',
      {},
      [
        { days_late: 30, ...ti2 },
        { days_late: 1, ...ti1 },
      ],
    ],
    ['party_balances', { kind: 'employees' }, [big, noor, zubair]],
    ['party_balances', { kind: 'suppliers' }, summary.suppliers],
    ['stock_levels', { query: 'b8 bolt steel' }, [summary.items[0]]],
    ['stock_levels', { low_only: true }, [summary.items[1]]],
    ['sales_summary', { group_by: 'customer' }, byCustomer],
    ['sales_summary', { limit: 1 }, byCustomer.slice(0, 1)],
    [
      'sales_summary',
      { group_by: 'month' },
      [
        { month: '2025-01', net_sales: 4250.02 },
        { month: '2025-03', net_sales: 5050.2 },
      ],
    ],
    [
      'sales_summary',
      { group_by: 'item', to: '2025-03-30' },
      [
        { item: 'Bolt M8', net_sales: 4199.92 },
        { item: '(no item)', net_sales: 0.3 },
      ],
    ],
    ['account_balances', { query: 'cash bank' }, [cash]],
    ['constructor', {}, 'Unknown tool constructor'],
  ]
  // One question after the other to the same process; the label names the case that fails.
  for (const [tool, inputs, answer] of cases) {
    expect(await ask(tool, inputs), `${tool} ${JSON.stringify(inputs)}`).toEqual(answer)
  }
  const { tools } = await client.listTools()
  // The listed tools must be those of the cases, in the order of their first appearance, so a new
  // tool needs a case here too.
  expect(tools.map(({ name }) => name)).toEqual([...new Set(cases.map(([tool]) => tool))].slice(0, -1))

  // The running process gets a new file with more documents than the highest limit, 500, lets
  // through.
  write(QL_SNAPSHOT, { docs: Array.from({ length: 600 }, (_, i) => doc(`TI-${i}`, {})) })
  // Pairs of the limit sent and the rows expected. Too high is cut to 500; what isn't at least 1
  // once its fraction is dropped falls back to 50; digits sent as text count as a number.
  for (const [limit, rows] of [
    [1000, 500],
    [0, 50],
    [-3, 50],
    [0.5, 50],
    ['many', 50],
    ['7', 7],
  ]) {
    expect(await ask('search_documents', { limit }), `limit ${limit}`).toHaveLength(Number(rows))
  }
})

test('the summary is looked for at every question, in the folders of all systems', async () => {
  // An empty QL_SNAPSHOT counts as not set, so the usual folders are searched, and they hold
  // nothing yet.
  const { ask } = await assistant({ HOME: folder, APPDATA: join(folder, 'Roaming'), QL_SNAPSHOT: '' })
  const company = async () => (await ask('company_summary')).company
  expect(await ask('company_summary')).toMatch('Quarlo has no AI summary yet')
  // This goes from the folder looked at last to the one looked at first, so each new file wins
  // over those already there.
  for (const place of ['.config', 'Library/Application Support', 'Roaming']) {
    write(join(folder, place, 'Quarlo ERP/ai-snapshot.json'), { company: place })
    expect(await company()).toBe(place)
  }
  // A file cut off in the middle must come back as the tool's failure, with the parser's message.
  write(join(folder, 'Roaming/Quarlo ERP/ai-snapshot.json'), '{"company": "Cres')
  expect(await ask('company_summary')).toMatch('JSON')
})

test('nothing that a client sends stops the answers', async () => {
  const connector = spawn(process.execPath, [program])
  // Collected from the start; at the end it must turn out empty.
  const errors = text(connector.stderr)
  const ping = (id: unknown) => `${JSON.stringify({ id, method: 'ping' })}\n`
  const pong = (id: number) => ({ jsonrpc: '2.0', id, result: {} })
  // The id is null because none can be read from such a line.
  const unreadable = { jsonrpc: '2.0', id: null, error: { code: -32700, message: 'Parse error' } }

  // Cut within a character, which comes whole. The first answer tells that the first piece was read.
  const name = 'مسمار\u2028برغي'
  const named = Buffer.from(`${ping(1)}{"id":2,"method":"tools/call","params":{"name":"${name}"}}\r\n`)
  // This letter takes two bytes in UTF-8, so one byte more ends the first piece in its middle.
  const cut = named.indexOf('س') + 1
  connector.stdin.write(named.subarray(0, cut))
  const [first] = await once(connector.stdout, 'data')
  expect(JSON.parse(first)).toEqual(pong(1))
  connector.stdin.write(named.subarray(cut))

  // JSON.parse manages this depth, but JSON.stringify runs out of stack, which gives id 5 its
  // error -32603.
  const deep = '['.repeat(100_000) + ']'.repeat(100_000)
  // The first five get no answer: they have no usable id, or no content. "garbage" and the line of
  // eleven million characters, which is cut off on the way, give the two parse errors. An id that
  // is an array counts as none, so that line is passed over as well.
  const lines = [
    '{"method":"notifications/initialized"}',
    '{"id":null,"method":"ping"}',
    `[${ping(3).trim()}]`,
    'null',
    '',
    'garbage',
    `{"id":4,"method":"ping","params":"${'x'.repeat(11_000_000)}"}`,
    `{"id":5,"method":"initialize","params":{"protocolVersion":${deep}}}`,
    `{"id":${deep},"method":"ping"}`,
    '{"id":6,"method":"initialize","params":null}',
    '{"id":7,"method":"resources/list"}',
  ]
  // The ping after them shows that the program still answers.
  connector.stdin.end(`${lines.join('\n')}\n${ping(8)}`)
  // Reads until the program closes its output, which it does once its input has ended.
  const answers = (await text(connector.stdout))
    .trimEnd()
    .split('\n')
    .map(line => JSON.parse(line))
  expect(answers).toEqual([
    { jsonrpc: '2.0', id: 2, result: { content: [{ type: 'text', text: `Unknown tool ${name}` }], isError: true } },
    unreadable,
    unreadable,
    { jsonrpc: '2.0', id: 5, error: { code: -32603, message: expect.any(String) } },
    { jsonrpc: '2.0', id: 6, result: expect.objectContaining({ protocolVersion: '2025-06-18' }) },
    { jsonrpc: '2.0', id: 7, error: { code: -32601, message: 'Method not found' } },
    pong(8),
  ])
  expect(await errors).toBe('')
})

test('the program ends when its client is gone', async () => {
  const connector = spawn(process.execPath, [program])
  const errors = text(connector.stderr)
  connector.stdout.destroy()
  // Only an answer makes the program write, and so notice that its output is closed.
  connector.stdin.write('{"id":1,"method":"ping"}\n')
  // Exit code 0 and no signal: it ended by itself.
  expect(await once(connector, 'exit')).toEqual([0, null])
  expect(await errors).toBe('')
})
