/*
 * Works out the goods table of a document: which columns it has, how each cell is written, and
 * which rows follow. goodsOf joins the rows from rowsOf with the columns from columnsOf. A column
 * depends on the options of the document's type and often also on whether any filled line has
 * something to put in it. Its `cell` runs later, once for each row with a line, and closes over
 * the company and document given here, so both must still hold the same data by then.
 */
import type { Company } from '../core/company'
import { curDec, fmtNumber, moneyRound, qfmt } from '../core/money/money'
import { byId } from '../core/records/records'
import { docOpt } from '../core/settings/docoptions'
import { F } from '../core/settings/features'
import { firstSettings } from '../core/settings/settings'
import { whName } from '../core/stock/warehouses'
import { T } from '../core/trade/doctypes'
import { type Doc, type DocLine, filledLines, lineAmount, lineCalc } from '../core/trade/documents'
import { fdate } from '../core/values/dates'
import { type Html, html, pictureOf } from '../core/values/html'
import { type Figure, num } from '../core/values/values'
import { L } from '../documents/settings/labels'
import { blankRows, type Row, rowsOf } from './rows'

declare module '../core/settings/settings' {
  interface Settings {
    /** Empty rows below the goods, for what is written by hand. */
    blankLines: Figure
  }
}
// Gives the setting declared above its starting value; the declaration itself exists only for the
// type checker.
firstSettings({ blankLines: 0 })

/** The table of what is sold, bought or delivered. */
export interface Goods {
  columns: Column[]
  rows: Row[]
}

export interface Column {
  key: string
  label: string
  /** Holds figures. */
  n?: true
  /** Holds a date, a code or the like, which stays on one line. */
  whole?: true
  /** In millimetres; else as wide as it takes. */
  width?: number
  /** `no` counts the rows that have a line. */
  cell(line: DocLine, no: number): Html | string | number | false | undefined
}

/**
 * Blank rows are added only below existing ones, so a document without rows doesn't get an empty
 * grid.
 */
export function goodsOf(company: Company, doc: Doc): Goods {
  const rows = rowsOf(company, doc)
  return {
    columns: columnsOf(company, doc),
    rows: rows.length ? [...rows, ...blankRows(company.settings.blankLines)] : rows,
  }
}

/** Whether any line is taxed, or says why it isn't. */
export const hasTax = (doc: Doc) => filledLines(doc).some(({ tax, taxCat }) => num(tax) || (taxCat && taxCat !== 'S'))

const MEASURES = { dim: ' × ', dimsum: ' + ' } as const

/**
 * Unwanted columns stand in the lists as false or undefined until the last line drops them. The
 * order of the lists is the order on paper.
 */
function columnsOf(company: Company, doc: Doc): Column[] {
  const { type, taxInc } = doc
  const lines = filledLines(doc)
  const shows = (key: string) => docOpt(company, type, key)
  const label = (key: string) => L(company, key) ?? ''
  const itemOf = ({ itemId }: DocLine) => byId(company.items, itemId)
  const decimals = curDec(company, doc.cur)
  const amount = (value: number) => fmtNumber(company, moneyRound(value, decimals), decimals)
  const godowns = shows('colWh') && F(company, 'wh')

  const goods: (Column | false | undefined)[] = [
    shows('colNo') && { key: 'no', label: label('no'), cell: (_, no) => no },
    shows('colCode') &&
      lines.some(line => itemOf(line)?.code) && {
        key: 'code',
        label: 'Code',
        whole: true,
        // One item with a code is enough to bring the column; lines whose item has none, or no
        // item at all, leave the cell empty.
        cell: line => itemOf(line)?.code,
      },
    {
      key: 'item',
      label: label('item'),
      cell(line) {
        const photo = shows('colPhoto') && pictureOf(itemOf(line)?.photo)
        const spec = shows('colSpec') && line.spec
        return html`${photo && html`<img src="${photo}" alt="">`}<b dir="auto">${line.desc}</b>${
          spec && html`<div class="more" dir="auto">${spec}</div>`
        }`
      },
    },
    shows('colBatch') &&
      lines.some(({ batch }) => batch) && {
        key: 'batch',
        label: 'Batch / exp.',
        cell: ({ batch, exp }) => html`${batch}${exp && html`<div class="more">${fdate(company, exp)}</div>`}`,
      },
    godowns && { key: 'wh', label: 'Godown', cell: line => whName(company, line.wh || doc.wh) },
    shows('colUnit') &&
      lines.some(({ unit }) => unit) && { key: 'unit', label: label('unit'), cell: ({ unit }) => unit },
    shows('colMeas') &&
      lines.some(({ mode }) => mode && mode in MEASURES) && {
        key: 'meas',
        label: label('meas'),
        whole: true,
        cell: measures,
      },
    hasWeights(company, doc) && {
      key: 'weight',
      label: label('weight'),
      n: true,
      // A weight of 0 leaves the cell blank. Otherwise 2.5 with a quantity of 4 shows 10 for types
      // with `wt`, and 2.5 for the rest.
      cell: line => num(line.weight) !== 0 && qfmt(company, weightOf(doc, line)),
    },
    { key: 'qty', label: label('qty'), n: true, cell: ({ qty }) => qfmt(company, qty) },
  ]

  const isTaxed = hasTax(doc)
  const prices: typeof goods = [
    shows('colPrice') && {
      key: 'price',
      label: label('price'),
      n: true,
      // Never fewer places than the currency has, but more if the price needs them: with two
      // decimals, 2.5 is written with two places and 0.125 with three. decimalsOf stops at six.
      cell: ({ price }) => fmtNumber(company, price, Math.max(decimals, decimalsOf(price))),
    },
    shows('colDisc') &&
      lines.some(({ disc }) => num(disc)) && {
        key: 'disc',
        label: label('disc'),
        n: true,
        cell: ({ disc }) => num(disc) !== 0 && `${num(disc)}%`,
      },
    shows('colTax') && isTaxed && { key: 'tax', label: label('tax'), n: true, cell: taxRate },
    shows('colTaxAmt') &&
      isTaxed && {
        key: 'taxAmt',
        label: 'Tax amt',
        n: true,
        // Category AE shows RC in place of an amount, whatever lineCalc would give.
        cell: line => (line.taxCat === 'AE' ? 'RC' : amount(lineCalc(line, taxInc).tax)),
      },
    shows('colAmount') && {
      key: 'amount',
      label: label('amount'),
      n: true,
      cell: line => amount(lineAmount(doc, line)),
    },
  ]
  // Types without `prices`, and unknown types, get no money columns even if their options are on.
  // flatMap turns each false into an empty list, which removes it.
  return [...goods, ...(T[type]?.prices ? prices : [])].flatMap(column => column || [])
}

/**
 * Sides that are missing or empty are skipped, but a 0 is kept: 2, nothing and 3 in mode `dim`
 * give "2 × 3".
 */
function measures({ mode, l, w, h }: DocLine) {
  if (mode !== 'dim' && mode !== 'dimsum') return ''
  return [l, w, h].filter(side => (side ?? '') !== '').join(MEASURES[mode])
}

/**
 * A line without a category counts as S, which has no prefix. So a rate of 5 reads "5%", with AE
 * "RC 5%", and category Z at 0 reads "Z 0%".
 */
function taxRate({ taxCat = 'S', tax }: DocLine) {
  const category = { S: '', AE: 'RC ' }[taxCat as string] ?? `${taxCat} `
  return `${category}${num(tax)}%`
}

/** A price for one of many may be finer than any coin. */
const decimalsOf = (price: unknown) => Math.min(String(num(price)).split('.')[1]?.length ?? 0, 6)

/**
 * The option must be on in any case. Then a type with `wt` has the column even if no weight is
 * filled in, while others need a line in mode `weight` or with a weight other than 0.
 */
export const hasWeights = (company: Company, { type, lines }: Doc) =>
  docOpt(company, type, 'colWeight') &&
  (T[type]?.wt || lines.some(({ mode, weight }) => mode === 'weight' || num(weight)))

/** Lists of weights count every piece. */
const weightOf = ({ type }: Doc, { weight, qty }: DocLine) => num(weight) * (T[type]?.wt ? num(qty) : 1)
