import { spawnSync } from 'node:child_process'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { balances } from '../src/books/balances'
import { journal } from '../src/books/journal'
import type { Company } from '../src/core/company'
import { curDec } from '../src/core/money/money'
import { normalize } from '../src/core/normalize'
import { sampleCo } from '../src/core/sample/sample'
import { type Store, storeWith } from '../src/core/store'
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

/** Answers how long a program took, or nothing when it isn't there. */
function compare(program: string, company: Company, file: string, accounts: readonly string[]): number | undefined {
  const start = performance.now()
  const { error, status, stdout, stderr } = spawnSync(program, ['-f', file, ...(PROGRAMS[program] ?? [])], {
    encoding: 'utf8',
    maxBuffer: 1e9,
  })
  const took = performance.now() - start
  if (error) return
  if (status) throw new Error(`${program}: ${stderr}`)
  const found = new Map(stdout.split('\n').map(line => line.trim().split(/\s+/) as [string, string]))
  const least = 0.5 / 10 ** curDec(company)
  const ours = balances(company)
  for (const [at, id] of accounts.entries()) {
    const theirs = Number(found.get(`ledger${at}`) ?? 0)
    if (!(Math.abs(theirs - (ours.get(id) ?? 0)) < least))
      throw new Error(`${id}: ${program} has ${theirs}, we have ${ours.get(id)}`)
  }
  return took
}

/** Compares the trial balance of a company that was just loaded, and answers the milliseconds that each one took. */
function trialBalances(loaded: Company): Record<string, number | undefined> {
  const store: Store = JSON.parse(JSON.stringify(storeWith(loaded)))
  normalize(store)
  const company = store.cos[store.meta.current] as Company
  const start = performance.now()
  const accounts = [...balances(company).keys()]
  const times: Record<string, number | undefined> = { 'Quarlo ERP': performance.now() - start }
  const folder = mkdtempSync(join(tmpdir(), 'quarlo-'))
  const file = join(folder, 'books.journal')
  writeFileSync(file, plainText(company, accounts))
  for (const program in PROGRAMS) times[program] = compare(program, company, file, accounts)
  rmSync(folder, { recursive: true })
  return times
}

// Small ones in which everything occurs come first.
for (const company of [sampleCo(), mixedCompany('AED'), mixedCompany('KWD'), mixedCompany('INR')])
  trialBalances(company)

console.log('\nTrial balance of 50,000 documents')
for (const [name, took] of Object.entries(trialBalances(tradingCompany(50_000))))
  console.log(name.padEnd(44) + (took ? `${took.toFixed(0)} ms` : 'not installed').padStart(12))
