import type { Company } from '../../core/company'
import { marks } from '../../core/kinds/collections'
import { curDec, inCoins, moneyRound } from '../../core/money/money'
import { byId } from '../../core/records/records'
import { type Item, itemUnits, uomF } from '../../core/stock/items'
import { type Doc, type DocLine, docTotals, lineCalc, partLeft } from '../../core/trade/documents'
import { p2, ymd } from '../../core/values/dates'
import { num, plainName } from '../../core/values/values'
import { released, western } from './segments'

declare module '../../core/trade/documents' {
  interface Doc {
    /** The day on which its INVOIC file was last saved. */
    ediSent?: string
  }
}
marks('docs', 'ediSent')

/** What a line of the message says. The amount is without tax, after all discounts. */
interface Row {
  code: string
  desc: string
  qty: number
  net: number
  tax: number
}

/** The code of what a line counts, and how many: cartons with a code of their own, or else pieces. */
function counted(item: Item | undefined, line: DocLine): Pick<Row, 'code' | 'qty'> {
  const unit = itemUnits(item).find(({ u, f }) => plainName(u) === plainName(line.unit) && f === uomF(line))
  if (unit?.sku) return { code: unit.sku, qty: num(line.qty) }
  return { code: item?.barcode || item?.sku || item?.code || '', qty: moneyRound(num(line.qty) * uomF(line), 4) }
}

/** The lines of an invoice, and what its total has besides. All amounts together come to the total without tax. */
function rowsOf(company: Company, doc: Doc, untaxed: number): Row[] {
  const totals = docTotals(company, doc)
  const coins = (amount: number) => inCoins(company, amount, doc.cur)
  const extras = [
    ['Shipping', coins(num(doc.shipping))],
    ['Rounding', coins(totals.round)],
  ] as const
  // A line without a quantity only groups others on paper.
  const goods = doc.lines.filter(({ desc, itemId, qty }) => itemId || (desc && num(qty)))
  const worth = extras.reduce((left, [, amount]) => left - amount, untaxed)
  let [sum, written] = [0, 0]
  const rows = goods.map((line, at): Row => {
    const item = byId(company.items, line.itemId)
    sum += lineCalc(line, doc.taxInc).net * partLeft(totals)
    const upTo = coins(at === goods.length - 1 ? worth : sum)
    const net = coins(upTo - written)
    written = upTo
    return { ...counted(item, line), desc: line.desc || item?.name || '', net, tax: num(line.tax) }
  })
  const others = extras.flatMap(([desc, net]) => (net ? { code: '', desc, qty: 1, net, tax: 0 } : []))
  return [...rows, ...others]
}

/** The numbers of the international system of barcodes. All others are the company's own. */
const isGtin = (code: string) => /^(\d{8}|\d{12,14})$/.test(code)

/** Where a description is longer, it goes on in another component. */
const HALF = 35

function describe(desc: string): string[] {
  const text = western(desc)
  const parts = [text.slice(0, HALF), text.slice(HALF, 2 * HALF)].filter(Boolean)
  return parts.length ? [`IMD+F++:::${parts.map(released).join(':')}`] : []
}

/** The decimals of the currency, and more where a price has them. */
function priceText(price: number, decimals: number): string {
  const [, own = ''] = String(Number(price.toFixed(4))).split('.')
  return price.toFixed(Math.max(decimals, own.length))
}

/** An invoice as an EANCOM D.96A INVOIC message for a customer with a GLN, in the letters of UNOC. */
export function ediInvoic(company: Company, doc: Doc): string {
  const { settings, customers, docs } = company
  const said = (value: unknown) => released(western(value))
  const [us, them] = [said(settings.gln), said(byId(customers, doc.partyId)?.gln)]
  const now = new Date()
  const control = String(now.getTime()).slice(-9)
  const decimals = curDec(company, doc.cur)
  const { total, tax } = docTotals(company, doc)
  const [all, taxes] = [total, tax].map(amount => inCoins(company, amount, doc.cur)) as [number, number]
  const amount = (value: number) => value.toFixed(decimals)
  const order = byId(docs, doc.from)?.ref || doc.ref
  const lines = rowsOf(company, doc, all - taxes).flatMap(({ code, desc, qty, net, tax }, at) => [
    `LIN+${at + 1}${code && `++${said(code)}:${isGtin(code) ? 'EN' : 'SA'}`}`,
    ...describe(desc),
    `QTY+47:${qty}`,
    `MOA+203:${amount(net)}`,
    `PRI+AAA:${priceText(qty ? net / qty : 0, decimals)}`,
    `TAX+7+VAT+++:::${tax}`,
  ])
  const message = [
    'UNH+1+INVOIC:D:96A:UN:EAN008',
    `BGM+380+${said(doc.number)}+9`,
    `DTM+137:${doc.date.replaceAll('-', '')}:102`,
    ...(order ? [`RFF+ON:${said(order)}`] : []),
    `NAD+BY+${them}::9`,
    `NAD+SU+${us}::9`,
    ...(settings.taxId ? [`RFF+VA:${said(settings.taxId)}`] : []),
    `CUX+2:${said(doc.cur || settings.currency || 'AED')}:4`,
    ...lines,
    'UNS+S',
    `MOA+86:${amount(all)}`,
    `MOA+125:${amount(all - taxes)}`,
    `MOA+176:${amount(taxes)}`,
  ]
  const time = `${ymd(now).slice(2).replaceAll('-', '')}:${p2(now.getHours())}${p2(now.getMinutes())}`
  const segments = [
    `UNB+UNOC:3+${us}:14+${them}:14+${time}+${control}`,
    ...message,
    `UNT+${message.length + 1}+1`,
    `UNZ+1+${control}`,
  ]
  return `UNA:+.? '\n${segments.map(segment => `${segment}'`).join('\n')}`
}
