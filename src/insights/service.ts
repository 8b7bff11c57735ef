/*
 * Sends a photo or a scanned PDF to Anthropic's Messages API and turns the answer into the same
 * kind of reading that other documents give. `ask` makes the request and returns raw JSON, or
 * throws a Refusal with a message for the user. `aiRead` trusts none of its fields: each is
 * converted, and the sums are compared with each other and with the lines. What doesn't fit is
 * dropped or named in `unsure`.
 */
import { Refusal } from '../core/access/access'
import type { Company } from '../core/company'
import { curDec } from '../core/money/money'
import { _b64 } from '../core/values/base64'
import { num, r2 } from '../core/values/values'
import type { Doubt, PaperReading } from './paper'
import type { ReadingLine } from './ubl'

/** The service that reads photos and scans, as this computer knows it. */
export interface ReadingService {
  key: string
  model: string
}

export const MODEL = 'claude-sonnet-5-5'
const ADDRESS = 'https://api.anthropic.com/v1/messages'
/**
 * In milliseconds, so a request is given up after two minutes.
 */
const LONGEST = 120_000

const PICTURES = ['image/jpeg', 'image/png', 'image/gif', 'image/webp']

/**
 * The names in this sample are the ones `aiRead` and `lineIn` look up, so both sides must change
 * together. A missing value comes back as "" or 0, which they treat as not given.
 */
const TASK = `Read this supplier invoice or receipt. Answer with one JSON object only, no other text:
{"supplier":"","trn":"","number":"","date":"YYYY-MM-DD","due":"YYYY-MM-DD","cur":"","net":0,"tax":0,"total":0,"credit":false,"lines":[{"desc":"","qty":0,"price":0,"tax":0}]}
"trn" is the supplier's tax number, "price" is before tax, "tax" of a line is its percentage, "credit" tells a credit note. Use "" or 0 for what is not on the document. Do not guess.`

/**
 * Takes numbers as well, since an invoice number may come as 7 instead of "7". Objects, null and
 * the like become "".
 */
const text = (value: unknown) => (typeof value === 'string' || typeof value === 'number' ? String(value).trim() : '')
/**
 * Checks the form only, not whether the day exists: "5 March" gives "", but 2026-02-31 passes.
 */
const day = (value: unknown) => /^\d{4}-\d\d-\d\d$/.exec(text(value))?.[0] ?? ''

async function ask(file: File, { key, model }: Partial<ReadingService>): Promise<Record<string, unknown>> {
  if (!key)
    throw new Refusal(
      'Photos and scanned PDFs need AI reading: add your Claude API key in Settings → Data → Read documents',
    )
  const isPdf = /pdf/i.test(file.type) || /\.pdf$/i.test(file.name)
  const type = isPdf ? 'application/pdf' : file.type || 'image/jpeg'
  if (!isPdf && !PICTURES.includes(type)) throw new Refusal('Use a JPG, PNG or PDF')
  const data = _b64(new Uint8Array(await file.arrayBuffer()))
  // The call goes out from the browser itself, which the API allows only with the last of these
  // headers. A lost connection and a timeout both end in the `catch` below.
  const answer = await fetch(ADDRESS, {
    method: 'POST',
    signal: AbortSignal.timeout(LONGEST),
    headers: {
      'content-type': 'application/json',
      'x-api-key': key,
      'anthropic-version': '2023-06-01',
      'anthropic-dangerous-direct-browser-access': 'true',
    },
    body: JSON.stringify({
      model: model || MODEL,
      max_tokens: 2000,
      messages: [
        {
          role: 'user',
          content: [
            { type: isPdf ? 'document' : 'image', source: { type: 'base64', media_type: type, data } },
            { type: 'text', text: TASK },
          ],
        },
      ],
    }),
  }).catch(error => {
    throw new Refusal(`AI reading failed: ${error.message}`)
  })
  // An error page may not be JSON. It then counts as undefined, and the refusal gives just the
  // status.
  const said = await answer.json().catch(() => undefined)
  if (!answer.ok) {
    const why = text(said?.error?.message)
    throw new Refusal(`AI reading failed (${answer.status})${why && `: ${why}`}`)
  }
  const parts: { type?: string; text?: string }[] = Array.isArray(said?.content) ? said.content : []
  // Takes everything from the first brace to the last, across line breaks, so words around the
  // object do no harm. An answer cut short by `max_tokens` fails here or in the parsing.
  const [json] = /\{.*\}/s.exec(parts.map(part => (part.type === 'text' ? part.text : '')).join('')) ?? []
  if (!json) throw new Refusal('AI reading gave no result')
  try {
    return JSON.parse(json)
  } catch {
    throw new Refusal('AI reading gave an unreadable result')
  }
}

function lineIn(given: Record<string, unknown>): ReadingLine {
  // A line without a quantity counts as one piece. Its net is worked out and not asked for, so it
  // always agrees with quantity and price.
  const [qty, price] = [num(given.qty) || 1, num(given.price)]
  return { desc: text(given.desc) || 'Item', qty, price, net: qty * price, tax: num(given.tax), code: '', cat: '' }
}

/** Has the service read a photo or a scan. Its lines count only where they come to the sums. */
export async function aiRead(company: Company, file: File, service: Partial<ReadingService>): Promise<PaperReading> {
  const said = await ask(file, service)
  const [net, tax, total] = [said.net, said.tax, said.total].map(num) as [number, number, number]
  const cur = text(said.cur).toUpperCase()
  // The smallest unit of the currency: 0.01 with two decimals, 0.001 with three.
  const coin = 10 ** -curDec(company, cur)
  const given = (Array.isArray(said.lines) ? said.lines : []).map(lineIn).filter(({ price }) => price)
  // Each line may be off by about one coin from rounding. Two lines with two decimals may thus
  // differ from the sum by less than 0.025.
  const comesTo = (amount: (line: ReadingLine) => number, sum: number) =>
    Math.abs(given.reduce((all, line) => all + amount(line), 0) - sum) < coin * (given.length + 0.5)
  // Both net and tax have to fit, and one wrong line discards them all. If net is missing, total
  // less tax stands in: 105 − 5 = 100.
  const isWhole = comesTo(line => line.net, net || r2(total - tax)) && comesTo(line => (line.net * line.tax) / 100, tax)
  const lines = isWhole ? given : []
  const unsure: Doubt[] = day(said.date) ? [] : ['date']
  // One coin of difference is let through as rounding; two coins make the total doubtful.
  if (Math.abs(net + tax - total) > coin * 1.5) unsure.push('total')
  if (!lines.length) unsure.push('lines')
  return {
    ...{ net, tax, total, round: 0, cur, lines, charges: [], unsure },
    credit: said.credit === true,
    number: text(said.number),
    date: day(said.date),
    due: day(said.due),
    supplier: text(said.supplier),
    trn: text(said.trn).replace(/\s/g, ''),
  }
}
