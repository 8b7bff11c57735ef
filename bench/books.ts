import { spawnSync } from 'node:child_process'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import { balances } from '../src/books/balances'
import { journal } from '../src/books/journal'
import type { Company } from '../src/core/company'
import { curDec } from '../src/core/money/money'
import { normalize } from '../src/core/normalize'
import { put } from '../src/core/records/records'
import { sampleCo } from '../src/core/sample/sample'
import { type Store, storeWith } from '../src/core/store'
import type { Doc } from '../src/core/trade/documents'
import { install } from '../src/tax/extrataxes'
import { tradingCompany } from './company'
import { mixedCompany } from './mixed'

// The trial balance of a large company, beside those that two other bookkeeping programs make of the same journal:
// every figure has to agree. Without these programs (packages "ledger" and "hledger"), only our own time is measured.

/** The journal as both programs read it. Their amounts are exact, so each entry has to balance to the last digit. */
function plainText(company: Company, accounts: readonly string[]): string {
  const places = new Map(accounts.map((id, at) => [id, at]))
  return journal(company)
    .map(({ date, type, lines }) => {
      const millionths = lines.map(({ dr, cr }) => Math.round((dr - cr) * 1e6))
      const rest = millionths.reduce((sum, amount) => sum + amount, 0)
      if (Math.abs(rest) > lines.length) throw new Error(`${type} of ${date} doesn't balance`)
      millionths[0] = (millionths[0] as number) - rest
      const postings = lines.map(({ a }, i) => `  ledger${places.get(a)}  ${((millionths[i] ?? 0) / 1e6).toFixed(6)}\n`)
      return `${date} ${type}\n${postings.join('')}`
    })
    .join('\n')
}

const PROGRAMS: Record<string, string[]> = {
  ledger: ['balance', '--flat', '--empty', '--no-total', '--format', '%(account) %(amount)\n'],
  hledger: ['balance', '--flat', '--empty', '--no-total', '--format', '%(account) %(total)'],
}

setFlagsFromString('--expose-gc')
const clearMemory = runInNewContext('gc')

/** The median of some runs, in milliseconds. Each begins as in a process of its own, as those of the others do. */
function time(run: () => unknown): number {
  const times = Array.from({ length: 9 }, () => {
    clearMemory()
    const start = performance.now()
    run()
    return performance.now() - start
  })
  return times.sort((a, b) => a - b)[times.length >> 1] as number
}

/** Has a program make the trial balance of a file. Answers nothing when it isn't installed. */
function run(program: string, file: string): string | undefined {
  const options = { encoding: 'utf8', maxBuffer: 1e9 } as const
  const { error, status, stdout, stderr } = spawnSync(program, ['-f', file, ...(PROGRAMS[program] ?? [])], options)
  if (error) return
  if (status) throw new Error(`${program}: ${stderr}`)
  return stdout
}

/** Stops at the first figure that differs by more than the company's decimals show. */
function compare(company: Company, accounts: readonly string[], program: string, trialBalance: string) {
  const found = new Map(trialBalance.split('\n').map(line => line.trim().split(/\s+/) as [string, string]))
  const ours = balances(company)
  for (const [at, id] of accounts.entries()) {
    const theirs = Number(found.get(`ledger${at}`) ?? 0)
    if (!(Math.abs(theirs - (ours.get(id) ?? 0)) < 0.5 / 10 ** curDec(company)))
      throw new Error(`${id}: ${program} has ${theirs}, we have ${ours.get(id)}`)
  }
}

function trialBalances(company: Company, show?: (program: string, ms?: number) => void) {
  const accounts = [...balances(company).keys()]
  const folder = mkdtempSync(join(tmpdir(), 'quarlo-'))
  const file = join(folder, 'books.journal')
  writeFileSync(file, plainText(company, accounts))
  for (const program in PROGRAMS) {
    const made = run(program, file)
    if (made) compare(company, accounts, program, made)
    show?.(program, made === undefined ? undefined : time(() => run(program, file)))
  }
  rmSync(folder, { recursive: true })
}

install()
console.log('\nTrial balance of 50,000 documents')
const store: Store = JSON.parse(JSON.stringify(storeWith(tradingCompany(50_000))))
normalize(store)
const company = store.cos[store.meta.current] as Company
const show = (name: string, ms?: number) =>
  console.log(name.padEnd(44) + (ms ? `${ms.toFixed(0)} ms` : 'not installed').padStart(16))
// Nothing is known yet of a copy.
show(
  'Quarlo ERP, for the first time',
  time(() => balances({ ...company })),
)
const newest = company.docs.at(-1) as Doc
show(
  'Quarlo ERP, after a change',
  time(() => {
    put(company, 'docs', { ...newest, ref: String(performance.now()) })
    balances(company)
  }),
)
trialBalances(company, show)
// Small ones in which everything occurs.
for (const company of [sampleCo(), mixedCompany('AED'), mixedCompany('KWD'), mixedCompany('INR')])
  trialBalances(company)
