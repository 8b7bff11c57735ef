/*
 * Finds net, tax, total and item lines in the cells of a paper, and trusts them as far as they
 * prove each other. The cells first settle whether commas are decimals, since each later reading
 * of an amount needs that. Table rows and labelled sums are then gathered separately, and sumsOf
 * tries the combinations of total, tax and rounding and ranks them by proof. Item lines are
 * returned if they also come to the tax; otherwise the sums stand alone.
 */
import { CURRENCIES } from '../core/money/money'
import type { Cell } from '../core/output/pdf/lines'
import { plainDigits, r2, readNumber } from '../core/values/values'
import type { Reading, ReadingLine } from './ubl'

/** What the sums of a paper are, as far as they prove each other. */
export interface Sums extends Pick<Reading, 'net' | 'tax' | 'total' | 'round' | 'lines' | 'charges'> {
  /** Whether net, tax and total agree, and whether the lines come to them. */
  agree: boolean
  /** Codes and signs of currencies beside the sums. */
  marks: string[]
}

/**
 * The lookarounds keep a code from matching inside a word: "SR" counts in "SR 50", not in "SRL".
 * Being a string, it can be built into ENDING too; both patterns need the u flag for \p.
 */
const MONEY = `(?:(?<!\\p{L})(?:${CURRENCIES.map(({ code }) => code).join('|')}|Rs|Dhs?|DHS?|SR|QR|KD|BD|RO|درهم|ريال|دينار)(?!\\p{L})\\.?|\\p{Sc}|د\\.إ|ر\\.س)`
/**
 * With the g flag, replace strips all marks and match lists them. Calling test or exec on this
 * shared pattern would carry lastIndex over from one text to the next.
 */
const CURRENCY = new RegExp(MONEY, 'gu')
/**
 * The whole text must be a number. Spaces may only part groups of three digits, so "1 250.00"
 * passes and "12 34" doesn't.
 */
const NUMBER = /^[-−(+]?\s*(?:\d{1,3}(?: \d{3})+(?!\d)|\d)[\d.,'’٬٫]*\)?\s*(?:\/?-|CR)?$/

/** Whether a paper writes "1.250,00": one number alone doesn't tell. */
const hasCommas = (cells: readonly Cell[]) => {
  const all = cells.map(({ text }) => plainDigits(text).replace(CURRENCY, '').trim())
  const count = (pattern: RegExp) => all.filter(text => pattern.test(text)).length
  // Two digits at the end cast the vote: "1.250,00" speaks for commas, "1,250.00" for points, and
  // "1,250" for neither. A tie means points.
  return count(/(^|\s)[\d. ]*\d,\d\d\D*$/) > count(/(^|\s)[\d, ]*\d\.\d\d\D*$/)
}

/**
 * Gives undefined for whatever is no amount, so callers must tell that from 0. sumsIn relies on it
 * to separate labels from figures.
 */
function amountIn(text: string, commas: boolean): number | undefined {
  const plain = plainDigits(text).replace(CURRENCY, '').trim()
  if (!NUMBER.test(plain) || /\d{13}/.test(plain)) return
  // "(500)", "500-" and "500 CR" are below zero, but "500/-" is 500: the slash before the dash
  // rules out a minus.
  const isMinus = /^[-−(]|(?<!\/)-$|CR$/.test(plain)
  const bare = plain.replace(/[-−()+/ ]|CR$/g, '')
  const value = readNumber(commas ? bare.replaceAll('.', '') : bare)
  return Number.isNaN(value) ? undefined : isMinus ? -value : value
}

/**
 * The lookahead leaves a sign to the number behind it: "KDV 1 %20" gives 20, not 1.
 */
const PERCENT = /(\d+(?:[.,]\d+)?)\s*[%٪](?!\d)|[%٪]\s*(\d+(?:[.,]\d+)?)/
const percentIn = (text: string) => {
  const [, before, behind] = PERCENT.exec(plainDigits(text)) ?? []
  const found = before ?? behind
  // "0%" gives 0, because the text "0" is truthy. Undefined means that no rate was found.
  return found ? Number(found.replace(',', '.')) : undefined
}

/** Words that labels of sums are made of. What holds another word is no label: "Total station" is an item. */
const LABEL = new Set(
  `total totals sub subtotal grand net gross amount due payable balance invoice bill value incl included including inclusive excl excluding
  exclusive with without before after of in the and to pay be paid vat tax taxes taxable gst cgst sgst igst utgst cess sales output input add less
  plus discount round rounding off rounded adjustment freight shipping delivery handling charge charges transport carriage postage packing
  fob cif cfr exw untaxed ex ht ttc tva hors taxes taxe montant a payer net remise livraison port sous
  gesamt gesamtbetrag gesamtsumme summe betrag netto nettobetrag brutto bruttobetrag zwischensumme mwst ust umsatzsteuer mehrwertsteuer rabatt versand
  rechnungsbetrag zu zahlen zzgl inkl enthalten enthaltene iva base imponible importe descuento kdv toplam ara genel iskonto price credit
  المجموع الاجمالي اجمالي الفرعي ضريبه القيمه المضافه الضريبه المبلغ مبلغ المستحق قبل بعد شامل الصافي صافي خصم الخصم الخاضع للضريبه غير الشحن التوصيل التقريب الكلي`.split(
    /\s+/,
  ),
)

/**
 * The order decides, as kindOf takes the first match. "Total before VAT" is net although it also
 * fits total and tax, and "Total incl. VAT" is total because tax comes last. The patterns meet
 * words that went through letters(), so they must be lower case, without accents, and with ه for
 * ة.
 */
const KINDS = [
  ['round', /\bround|التقريب/],
  ['discount', /^(?!.*(after|before|total|net\b|قبل|بعد)).*(discount|rabatt|remise|descuento|iskonto|خصم)/],
  ['charge', /freight|shipping|delivery|handling|transport|carriage|postage|packing|livraison|versand|الشحن|التوصيل/],
  [
    'net',
    /sub ?total|sous total|excl|before|without|untaxed|taxable|\bex\b|\bht\b|hors|^net( amount| value| total)?$|netto|zwischensumme|base imponible|ara toplam|الفرعي|قبل|غير شامل|الخاضع|^(ال)?صافي$/,
  ],
  [
    'total',
    /total|due|payable|to pay|gesamt|brutto|summe|rechnungsbetrag|zu zahlen|ttc|a payer|toplam|importe|اجمالي|المستحق|شامل|المجموع/,
  ],
  ['tax', /^(?!.*invoice).*(vat|tax|gst|cess|tva|mwst|ust|steuer|iva|kdv|ضريبه)/],
] as const
type Kind = (typeof KINDS)[number][0]

/** Letters as they are compared. */
const letters = (text: string) =>
  text
    .normalize('NFD')
    .replace(/\p{M}/gu, '')
    .replace(/ة/g, 'ه')
    .toLowerCase()
    .replace(/[^\p{L}]+/gu, ' ')
    .trim()

function kindOf(label: string): Kind | undefined {
  const arabic = /\p{Script=Arabic}/u
  // Some papers say it in two languages.
  if (arabic.test(label) && /[a-z]/i.test(label.replace(CURRENCY, ''))) {
    const words = label.split(' ')
    return (
      kindOf(words.filter(word => !arabic.test(word)).join(' ')) ??
      kindOf(words.filter(word => arabic.test(word)).join(' '))
    )
  }
  const words = letters(label.replace(CURRENCY, ''))
  // One unknown word is enough to refuse a label, and so is an empty text. An Arabic word also
  // passes if the set has it with its article.
  if (!words?.split(' ').every(word => LABEL.has(word) || LABEL.has(`ال${word}`))) return
  // "Total VAT" is a tax, "Total incl. VAT" isn't.
  if (/^(total|sum of)( \w+)? (vat|tax|[csi]?gst)( amount)?$/.test(words) && !/excl|incl|before|with/.test(words))
    return 'tax'
  // Without this, اجمالي would make the tax a total in KINDS.
  if (/^(اجمالي|مجموع) (ال)?ضريبه( القيمه المضافه)?$/.test(words)) return 'tax'
  // Words that pass the set may still have no kind: "Amount" alone gives undefined.
  return KINDS.find(([, pattern]) => pattern.test(words))?.[0]
}

interface Sum {
  kind: Kind
  label: string
  value: number
  percent?: number
}

/** "Total AED 1,260.00" may stand together: a label, and its amount behind or before it. */
const ENDING = new RegExp(
  `^(.*?[^\\d.,\\s].*?)[\\s:]+((?:${MONEY}\\s?)?[-−(]?(?:\\d{1,3}(?: \\d{3})+|\\d)[\\d.,]*\\)?(?:\\s?${MONEY})?)$`,
  'u',
)
/**
 * Splits a cell only if its front part is a known label. The label shrinks to the left edge and
 * the amount to the right edge, so that the places of both can still be compared with other cells.
 * The first rate is cut out beforehand: "VAT 5% 60.00" becomes "VAT" and "60.00".
 */
function parted({ text, from, to }: Cell): Cell[] {
  const [, label, amount] = ENDING.exec(text.replace(PERCENT, '').trim()) ?? []
  // The sign of a rate may stand at the other end of an Arabic label: that number is no amount.
  return label && amount && !/[%٪]/.test(label) && kindOf(label)
    ? [
        { text: label, from, to: from },
        { text: amount, from: to, to },
      ]
    : [{ text, from, to }]
}

function sumsIn(line: readonly Cell[], next: readonly Cell[], commas: boolean): Sum[] {
  const cells = line.flatMap(parted)
  const sums: Sum[] = []
  const labels = cells.flatMap(cell => {
    const kind = amountIn(cell.text, commas) === undefined ? kindOf(cell.text) : undefined
    return kind ? [{ ...cell, kind }] : []
  })
  const isFigure = (cell: Cell) => amountIn(cell.text, commas) !== undefined
  if (labels.length > 1 && !cells.some(isFigure)) {
    // A row of labels above a row of amounts.
    for (const { text, kind, from, to } of labels) {
      // The label's span is widened by 9 on both sides: one from 100 to 140 takes a figure that
      // starts before 149 and ends after 91. Two such figures are ambiguous, and the label gets
      // none.
      const below = next.filter(cell => isFigure(cell) && cell.from < to + 9 && cell.to > from - 9)
      if (below.length === 1) sums.push({ kind, label: text, value: amountIn(below[0]?.text ?? '', commas) ?? 0 })
    }
    // All or nothing: if one label lacks its amount, the row isn't taken as a heading of amounts.
    return sums.length === labels.length ? sums : []
  }
  for (const { text, kind, from } of labels) {
    const following = cells.slice(cells.findIndex(cell => cell.from === from && cell.text === text) + 1)
    const end = following.findIndex(cell => labels.some(label => label.from === cell.from && label.text === cell.text))
    // The search stops at the next label, so "Net 100 VAT 5" gives each its own amount. Of several
    // figures the last one counts, as where a tax line shows its base first.
    const behind = (end < 0 ? following : following.slice(0, end)).filter(isFigure)
    // Arabic papers have the amount to the left of its label.
    const found = behind.at(-1) ?? (labels.length === 1 && cells.findLast(cell => isFigure(cell) && cell.from < from))
    if (!found || sums.some(sum => sum.kind === kind && behind.length === 0)) continue
    // The rate comes from the line as it was, because parted() has cut it out of its cells.
    const percent = percentIn(line.map(cell => cell.text).join(' '))
    sums.push({ kind, label: text, value: amountIn(found.text, commas) ?? 0, percent })
  }
  return sums
}

/**
 * The first match wins here as well: "VAT rate" must meet percent before the "rate" of price, and
 * "Net price" must meet price before the "net" of sum.
 */
const COLUMNS = [
  ['percent', /^(?!.*(disc|rabatt|remise|خصم)).*([%٪]|(vat|tax|gst|mwst|tva) ?rate|نسبه)/],
  ['price', /price|rate|cost|preis|prix|precio|fiyat|سعر|السعر/],
  ['qty', /qty|quantity|hours|hrs|menge|anzahl|quantite|qte|cant|miktar|adet|كميه|الكميه|العدد|pcs|nos/],
  [
    'desc',
    /descr|item|particular|product|goods|service|details|bezeichnung|artikel|leistung|designation|concepto|ac.klama|البيان|الوصف|الصنف|وصف/,
  ],
  [
    'sum',
    /amount|total|value|net|vat|tax|gst|betrag|gesamt|summe|montant|importe|tutar|toplam|المبلغ|الاجمالي|المجموع|الضريبه/,
  ],
] as const
type Role = (typeof COLUMNS)[number][0]

/**
 * A head without a role stays a column. It attracts the figures below it, which would otherwise
 * fall to a neighbour and be summed there.
 */
interface Column extends Cell {
  role?: Role
}

/**
 * letters() drops the percent sign, so it is put back where no number goes with it: "VAT %"
 * becomes "vat%" and holds rates, while "VAT 5%" becomes "vat" and holds sums.
 */
function roleIn(head: string): Role | undefined {
  // "VAT 5%" has amounts below it.
  const said = `${letters(head)}${/[%٪]/.test(head) && percentIn(head) === undefined ? '%' : ''}`
  return COLUMNS.find(([, pattern]) => pattern.test(said))?.[0]
}

/** "Qty Price" are two columns that stand close together. */
function headsIn(cell: Cell): Cell[] {
  const { text, from, to } = cell
  const [, count = '', rest = ''] = /^(\S+) (.+)$/.exec(text) ?? []
  if (roleIn(count) !== 'qty' || (roleIn(rest) ?? 'qty') === 'qty') return [cell]
  // The border is estimated from the count of characters, with half of the space on either side.
  // "Qty Price" from 0 to 90 is cut at 90 × 3.5 / 9 = 35.
  const middle = from + ((to - from) * (count.length + 0.5)) / text.length
  return [
    { text: count, from, to: middle },
    { text: rest, from: middle, to },
  ]
}

function headIn(line: readonly Cell[]): Column[] | undefined {
  const columns = line.flatMap(headsIn).map((cell): Column => ({ ...cell, role: roleIn(cell.text) }))
  const has = (role: Role) => columns.some(column => column.role === role)
  return has('desc') && (has('sum') || has('price')) ? columns : undefined
}

const isTax = (head: string) => kindOf(head) === 'tax'

/**
 * The smallest distance between left edges, right edges or middles, so any alignment fits: an
 * amount from 110 to 140 is 0 away from a head from 100 to 140.
 */
const off = (a: Cell, b: Cell) =>
  Math.min(Math.abs(a.from - b.from), Math.abs(a.to - b.to), Math.abs(a.from + a.to - b.from - b.to) / 2)

/**
 * The map is keyed by the column objects themselves. headIn() makes new ones at each call, so look
 * cells up with the columns that rowsOf() returned beside the rows.
 */
interface Row {
  desc: string
  cells: Map<Column, string>
}

/** The rows below the head of a table, up to the first sum. */
function rowsOf(lines: readonly (readonly Cell[])[], commas: boolean): { rows: Row[]; columns: Column[] } {
  // "… Services" beside "Tax Invoice" looks like one, too: the head of the table says more.
  const heads = lines.map(line => new Set(headIn(line)?.map(({ role }) => role)).size)
  // The line with the most different roles wins, the first one on a tie. The 1 makes indexOf give
  // -1 where no line is a head, and then no rows are read.
  const start = heads.indexOf(Math.max(1, ...heads))
  const columns = headIn(lines[start] ?? []) ?? []
  const rows: Row[] = []
  let loose: string[] = []
  for (const [at, line] of lines.entries()) {
    if (at <= start || start < 0 || headIn(line)) continue
    // Sums above the first row don't end the table, since papers may show a total at the top.
    if (rows.length && sumsIn(line, lines[at + 1] ?? [], commas).length) break
    const cells = new Map<Column, string>()
    const texts: string[] = []
    let aside = ''
    for (const cell of line) {
      const near = columns.toSorted((a, b) => off(a, cell) - off(b, cell))[0]
      // "30 pcs" below "Qty" and "Unit".
      const isCount = !near?.role && /^\d[\d.,]* \p{L}+\.?$/u.test(cell.text)
      const column = isCount ? columns.find(({ role }) => role === 'qty') : near
      const isFigure = amountIn(cell.text, commas) !== undefined || /^[\d.,]+ ?[%٪]$/.test(plainDigits(cell.text))
      if (column && (isFigure || (column.role === 'qty' && /^\d/.test(cell.text))) && column.role !== 'desc')
        cells.set(column, cell.text)
      else if (column?.role === 'desc') texts.push(cell.text)
      else if (!isFigure && cell.text.length > aside.length) aside = cell.text
    }
    // A line without a sum or price is no row. Its description waits in loose until the next row
    // shows whose it is.
    if (![...cells.keys()].some(({ role }) => role === 'sum' || role === 'price')) {
      loose.push(...texts)
      continue
    }
    const last = rows.at(-1)
    // If the new row has a description of its own, the waiting texts continued the row before:
    // "Pen", then "blue", then a row "Ink" gives "Pen blue". Otherwise they describe the new row
    // itself.
    if (texts.length && last) last.desc = [last.desc, ...loose].join(' ')
    // Descriptions may begin far from the middle of their head.
    rows.push({ desc: (texts.length ? texts : loose).join(' ') || aside, cells })
    loose = []
  }
  return { rows, columns }
}

const add = (values: readonly number[]) => r3(values.reduce((sum, value) => sum + value, 0))
/** Some currencies have three decimals. */
const r3 = (value: number) => Math.round(value * 1000) / 1000

/** Reads the sums of a paper, and its lines where they come to them. What proves nothing is left out or unsure. */
export function sumsOf(lines: readonly (readonly Cell[])[], coin: number): Sums {
  const commas = hasCommas(lines.flat())
  const { rows, columns } = rowsOf(lines, commas)
  // Heads are skipped because "Net", "VAT" and "Total" above the first row would read as labels
  // above their amounts.
  const found = lines.flatMap((line, at) => (headIn(line) ? [] : sumsIn(line, lines[at + 1] ?? [], commas)))
  const isNote = found.filter(({ kind }) => kind === 'total').every(({ value }) => value < 0)
  const sign = isNote ? -1 : 1
  const valuesOf = (kind: Kind) => found.filter(sum => sum.kind === kind).map(({ value }) => value * sign)
  // The tolerance grows with the number of rounded values: with a coin of 0.01 it is 0.015 for one
  // and 0.105 for ten.
  const same = (a: number, b: number, count = 1) => Math.abs(a - b) < coin * (count + 0.5)

  const totals = valuesOf('total')
  const taxes = valuesOf('tax')
  const charges = found.flatMap(({ kind, label, value }) =>
    kind === 'discount'
      ? [{ label, value: -Math.abs(value) }]
      : kind === 'charge'
        ? [{ label, value: value * sign }]
        : [],
  )
  const charged = add(charges.map(({ value }) => value))
  // A rounding is tried both added and taken off, and none at all is tried too.
  const rounds = [0, ...valuesOf('round').flatMap(value => [value, -value])]
  // Taxes may be parts, like 9 + 9, or one tax shown twice. So their sum is tried, and each one
  // alone.
  const taxed = taxes.some(Boolean) ? [add(taxes), ...taxes.filter(Boolean)] : [0]

  const sumColumns = columns
    .filter(({ role }) => role === 'sum' || role === 'price')
    .map(column => {
      // items and values keep the same order, as the lines are later built by index.
      const items = rows.filter(({ cells }) => cells.has(column))
      const values = items.map(({ cells }) => amountIn(cells.get(column) ?? '', commas) ?? 0)
      // Some credit notes have their amounts below zero.
      const turn = add(values) < 0 ? -1 : 1
      return { column, items, values: values.map(value => value * turn), sum: add(values) * turn }
    })
    .filter(({ items }) => items.length)
    .toReversed()

  /** A tax that the paper names, and no amount of it that could be read. */
  const isHidden = !taxes.length && lines.flat().some(({ text }) => kindOf(text) === 'tax')

  /** Of several totals, nobody can say which one counts. */
  const isOpen = totals.some(value => !same(value, totals[0] ?? 0))

  /** Each way in which the sums agree, and how well the lines prove it. */
  const ways = totals.flatMap(total =>
    taxed.flatMap(tax =>
      rounds.flatMap(round => {
        const net = r3(total - tax - round)
        // The net counts as named if the paper shows it, or if there is no tax in sight and a
        // single total, so that net and total must be the same.
        const isNamed = valuesOf('net').some(value => same(value, net)) || !(tax || isHidden || isOpen)
        const before = sumColumns.find(
          ({ sum, items }) => same(sum + charged, net, items.length) || same(sum, net, items.length),
        )
        // Here the lines include tax: they are compared with the total before rounding.
        const after = tax ? sumColumns.find(({ sum, items }) => same(sum, total - round, items.length)) : undefined
        // Without a sum before tax, the rate proves it.
        const isWithin = found.some(
          ({ kind, percent }) => kind === 'tax' && percent && same((net * percent) / 100, tax),
        )
        // Named net or fitting rate gives 2, lines before tax give 3 or 1, lines with tax give 1.
        // Only more than 1 makes the sums agree, so lines that include tax don't suffice alone.
        const proof = (isNamed || isWithin ? 2 : 0) + (before ? (tax || isNamed ? 3 : 1) : after ? 1 : 0)
        const apart = before ? Math.min(Math.abs(before.sum + charged - net), Math.abs(before.sum - net)) : 0
        return [{ net, tax, total, round, before, after, proof, apart }]
      }),
    ),
  )
  // On equal proof the closest lines win, then the smallest rounding. r3 clears tiny float
  // differences, which would otherwise hide the last criterion.
  const best = ways.toSorted(
    (a, b) => b.proof - a.proof || r3(a.apart - b.apart) || Math.abs(a.round) - Math.abs(b.round),
  )[0]
  const marks = lines
    .filter(line => sumsIn(line, [], commas).length)
    .flatMap(line => line.flatMap(({ text }) => text.match(CURRENCY) ?? []))
  if (!best?.proof)
    return {
      net: valuesOf('net').at(-1) ?? 0,
      tax: add(taxes),
      total: totals.at(-1) ?? 0,
      round: 0,
      lines: [],
      charges: [],
      agree: false,
      marks,
    }

  const { net, tax, total, round, before, after } = best
  // The overall rate, for lines that show none: 5 on 100 gives 5. A net of 0 gives 0 instead of
  // dividing by it.
  const share = net ? r2((tax / net) * 100) : 0
  const table = before ?? after
  const roleOf = (cells: Row['cells'], role: Role) => [...cells].find(([column]) => column.role === role)?.[1]
  const made = (table?.items ?? []).map(({ desc, cells }, at): ReadingLine => {
    const rate =
      roleOf(cells, 'percent') ?? [...cells].find(([{ text }, told]) => isTax(text) && /[%٪]/.test(told))?.[1]
    const percent = percentIn(rate ?? '') ?? amountIn(rate ?? '', commas) ?? share
    const amount = table?.values[at] ?? 0
    // Prices with tax are brought back: 105 at 5% is 105 / 1.05 = 100.
    const own = before ? amount : amount / (1 + percent / 100)
    // "2 210.00": a number and a price that stand close together.
    const [near] =
      [...cells.values()]
        .map(text => text.split(' ').map(part => amountIn(part, commas) ?? 0))
        .find(([count = 0, price = 0, ...more]) => !more.length && own && same(count * price, own)) ?? []
    // In a row of 420, "2 210.00" gives 2, as 2 × 210 fits, though amountIn() would read 2210.
    // Otherwise the quantity loses its unit: "30 pcs" is 30.
    const read = near ?? amountIn((roleOf(cells, 'qty') ?? '').replace(/\s*\p{L}+\.?$/u, ''), commas)
    const qty = Math.abs(read || 1)
    const unsure = !read && columns.some(({ role }) => role === 'qty')
    // The price is worked out from the net, not read from its column, so that quantity times price
    // gives the net again.
    return { desc, qty, price: own / qty, net: own, tax: percent, code: '', cat: '', ...(unsure && { unsure }) }
  })
  // Charges count only if the lines need them: lines of 100 and a discount of 10 use it for a net
  // of 90, not for one of 100.
  const usesCharges = Boolean(before && charges.length && !same(before.sum, net, before.items.length))
  const extra = usesCharges
    ? charges.map(
        ({ label, value }): ReadingLine => ({
          desc: label,
          qty: 1,
          price: value,
          net: value,
          tax: share,
          code: '',
          cat: '',
        }),
      )
    : []
  const isTaxed = same(add([...made, ...extra].map(line => (line.net * line.tax) / 100)), tax, made.length + 1)
  // A missing description or a tax that doesn't fit drops lines and charges together; the sums
  // stay.
  const isWhole = made.length > 0 && made.every(({ desc }) => desc) && isTaxed
  return {
    net,
    tax,
    total: r3(total - round),
    round,
    lines: isWhole ? made : [],
    charges: isWhole ? extra : [],
    agree: best.proof > 1,
    marks,
  }
}
