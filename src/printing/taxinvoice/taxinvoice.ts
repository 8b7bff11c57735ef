import type { Company } from '../../core/company'
import { curDec, fmtNumber, moneyRound, qfmt } from '../../core/money/money'
import { taxName } from '../../core/money/region'
import { ebWords } from '../../core/money/words'
import { docLook, docOpt } from '../../core/settings/docoptions'
import { firstSettings } from '../../core/settings/settings'
import { isSale, typeName } from '../../core/trade/doctypes'
import { docTotals } from '../../core/trade/documents'
import { pictureOf } from '../../core/values/html'
import { type Figure, isColor, num } from '../../core/values/values'
import { partyOf } from '../../documents/parties'
import { L } from '../../documents/settings/labels'
import type { Address, Detail, Fact, Numbered, Sender } from '../head'
import { formatNotes } from '../notes'
import type { Paper, Section } from '../paper'
import { blankRows, type Row } from '../rows'
import { FULL } from '../settings/layouts'
import type { Total } from '../sums'
import type { Note, Sign } from '../tail'
import { gridOf } from './columns'
import { drawDetails, drawHead } from './draw'

declare module '../../core/settings/settings' {
  interface Settings {
    /** Colours of tax invoices: the main one, titles, heads, every second row, and lines. */
    ebColor: string
    ebInk: string
    ebHead: string
    ebAlt: string
    ebLine: string
    /** More about the company, and what it is called. */
    name2: string
    fax: string
    regNo: string
    ebRegLabel: string
    logo2: string
    /** What tax invoices call a reference, the payment terms and their own number. */
    ebRefLabel: string
    ebTermLabel: string
    ebNumLabel: string
    numBarcode: boolean
    /** Whether the due date, the bank and what was paid are shown. */
    ebShowDue: boolean
    ebShowBank: boolean
    ebShowPaid: boolean
    /** What the sum of all quantities is called. Without it there is none. */
    ebQtyTotal: string
    /** Height of the notes in pixels. */
    ebNotesH: Figure
    /** Who signs on the left and on the right. */
    ebSignL: string
    ebSignR: string
  }
}
firstSettings({
  ebColor: '',
  ebInk: '',
  ebHead: '',
  ebAlt: '',
  ebLine: '',
  name2: '',
  fax: '',
  regNo: '',
  ebRegLabel: '',
  logo2: '',
  ebRefLabel: '',
  ebTermLabel: '',
  ebNumLabel: '',
  numBarcode: false,
  ebShowDue: true,
  ebShowBank: true,
  ebShowPaid: false,
  ebQtyTotal: '',
  ebNotesH: '',
  ebSignL: '',
  ebSignR: '',
})

declare module '../../core/trade/documents' {
  interface DocContent {
    /** What a tax invoice says in place of what follows from its party, its lines and the settings. */
    partyTrn?: string
    shipName?: string
    wordsText?: string
    blankLines?: Figure
    qtyTotalLabel?: string
  }
}

const draws: Partial<Record<string, Section['draw']>> = { head: drawHead, party: drawDetails }

/** Lays a document out in the manner of a classic tax invoice. Its figures stay as they are. */
export function toTaxInvoice(paper: Paper) {
  const { company, doc, layout, sections } = paper
  const { settings } = company
  const { totals, words } = sumsOf(paper)
  Object.assign(paper, {
    tones: tonesOf(paper),
    sections: sections.map(section => ({ ...section, draw: draws[section.key] ?? section.draw })),
    every: layout === FULL,
    numbered: numberOf(paper),
    logo: docOpt(company, doc.type, 'logo') ? pictureOf(settings.logo2) : '',
    sender: senderOf(paper),
    details: factsOf(paper),
    parties: partiesOf(paper),
    columns: gridOf(paper),
    rows: rowsOf(paper),
    totals,
    words,
    // Each line tells its own.
    taxes: [],
    notes: notesOf(paper),
    bank: settings.ebShowBank ? paper.bank : '',
    signs: signsOf(paper),
    footer: footerOf(paper),
  } satisfies Partial<Paper>)
}

/** The main colour of a type's tax invoices. */
export const invoiceColor = (company: Company, type: string, layout: number): string =>
  [company.settings.ebColor, docLook(company, type, 'color')].find(isColor) ?? (layout === FULL ? '#2b2bd9' : '#1d3fbf')

/** Those that the company chose besides the main colour, which all others follow from. */
function tonesOf({ company: { settings } }: Paper): string {
  const tones = { ink: settings.ebInk, head: settings.ebHead, alt: settings.ebAlt, line: settings.ebLine }
  const chosen = Object.entries(tones).flatMap(([name, color]) => (isColor(color) ? `--${name}: ${color}` : []))
  return [...chosen, `--notes: ${num(settings.ebNotesH) || 40}px`].join('; ')
}

function numberOf({ company, doc, logo, letterhead, free }: Paper): Numbered {
  const isOwn = !letterhead && free === undefined
  const { ebNumLabel, labels, numBarcode } = company.settings
  const kind = typeName(company, doc.type).split(' ').at(-1)
  const label = ebNumLabel || labels.number || `${kind} No`
  return { label, value: doc.number, logo: isOwn ? logo : '', barcode: numBarcode }
}

const filled = (details: { label: string; value: string | undefined }[]) =>
  details.filter((detail): detail is Detail => Boolean(detail.value))

const trnLabel = ({ company }: Paper) => company.settings.trnLabel || 'TRN No'

function senderOf(paper: Paper): Sender {
  const { company, doc, sender } = paper
  const { name2, address, phone, fax, website, email, taxId, regNo, ebRegLabel, customFields } = company.settings
  const shows = (key: string) => docOpt(company, doc.type, key)
  const contact = [
    { label: 'Tel', value: phone },
    { label: 'Fax', value: fax },
    { label: 'Website', value: website },
    { label: 'Email', value: email },
  ]
  const numbers = [
    { label: trnLabel(paper), value: taxId },
    { label: ebRegLabel || 'Company Reg. No', value: regNo },
  ]
  return {
    name: sender.name,
    lines: [
      ...[name2, shows('coAddr') ? address : ''].filter(Boolean),
      ...filled([
        ...(shows('coContact') ? contact : []),
        ...(shows('coTrn') ? numbers : []),
        ...(shows('coFields') ? customFields.filter(({ label }) => label) : []),
      ]),
    ],
  }
}

/** A document that is due at once tells nothing by it. */
function factsOf({ company, doc, layout, details }: Paper): Fact[] {
  const { ebRefLabel, ebTermLabel, ebShowDue } = company.settings
  const names: Partial<Record<string, string>> = {
    ...(doc.type === 'PO' && { ref: 'Order No' }),
    // A credit note names its invoice, a bill the supplier's own number.
    ...(isSale(doc) && doc.type !== 'CN' && { ref: ebRefLabel || 'Purchase Order No' }),
    shipDate: 'Delivery Date',
    ...(layout === FULL && { payTerm: ebTermLabel || 'Payment Term', sp: 'Sales Rep.' }),
  }
  return details
    .filter(({ key }) => key !== 'number' && (key !== 'due' || (doc.due !== doc.date && ebShowDue)))
    .map(fact => ({ ...fact, label: names[fact.key] ?? fact.label }))
}

/** Goods that come to the company aren't sent anywhere else. */
const NOT_SENT = ['PO', 'PB']

function partiesOf(paper: Paper): Address[] {
  const { company, doc, layout, parties } = paper
  const [own] = parties
  if (!own) return []
  const { type, partyName = '', partyAddr = '', partyPhone, partyTrn, partyTax, shipName, shipTo } = doc
  const party = partyOf(company, doc)
  const shows = (key: string) => docOpt(company, type, key)
  const details = filled([
    { label: 'Tel', value: shows('fPartyContact') ? partyPhone || party?.phone : '' },
    { label: trnLabel(paper), value: shows('fPartyTax') ? partyTrn || partyTax || party?.taxId : '' },
  ])
  const addressTo = (name: string, address: string) => ({ name, lines: [address, ...details].filter(Boolean) })
  const isSent = shows('fShipTo') && !NOT_SENT.includes(type) && !(layout === FULL && type === 'PR')
  return [
    { label: own.label, ...addressTo(partyName, partyAddr) },
    ...(isSent ? [{ label: 'Ship To', ...addressTo(shipName || partyName, shipTo || partyAddr) }] : []),
  ]
}

function rowsOf({ company, doc, layout, rows }: Paper): Row[] {
  const all = [...rows, ...blankRows(doc.blankLines)]
  const label = layout === FULL && (doc.qtyTotalLabel ?? company.settings.ebQtyTotal)
  if (!label) return all
  const qty = qfmt(company, docTotals(company, doc).qty)
  return [...all, {}, { texts: { desc: label, qty } }]
}

const names = (taxLabel: string): Partial<Record<string, string>>[] => [
  {
    sub: 'Sub-Total',
    disc: 'Discount',
    ship: 'Shipping',
    tax: 'Item Tax',
    round: 'Rounding',
    total: 'Total',
    balance: 'Balance',
  },
  {
    sub: 'Sub Total',
    disc: 'Discount',
    ship: 'Freight / delivery',
    tax: `${taxLabel} Amount`,
    total: 'Total (inc Tax)',
    balance: 'Balance due',
  },
]

/** The currency stands beside the names, so that the figures stand alone. */
function sumsOf({ company, doc, layout, totals, words }: Paper): Pick<Paper, 'totals' | 'words'> {
  const { ebShowPaid } = company.settings
  const own = names(taxName(company))[layout === FULL ? 0 : 1]
  const write = (total: Total): Total => {
    const { key, amount, cur = '' } = total
    if (amount === undefined) return total
    const decimals = curDec(company, cur)
    const coins = moneyRound(amount, decimals)
    const label = own?.[key] ?? total.label
    return {
      ...total,
      label: label.includes(cur) ? label : `${label} (${cur})`,
      value: (coins < 0 ? '− ' : '') + fmtNumber(company, Math.abs(coins), decimals),
    }
  }
  const isHidden = ({ key }: Total) => layout === FULL && !ebShowPaid && ['paid', 'held', 'balance'].includes(key)
  const total = totals.find(({ key }) => key === 'total')?.amount ?? docTotals(company, doc).total
  const text = doc.wordsText || (layout === FULL ? ebWords(company, total, doc.cur) : words?.value)
  return {
    totals: totals.filter(total => !isHidden(total)).map(write),
    ...(words && text && { words: { label: 'Amount in Words', value: text } }),
  }
}

/** Two people sign, and the company's stamp stands between them. */
function signsOf({ company, layout, signs }: Paper): Sign[] {
  const { name, ebSignL, ebSignR } = company.settings
  const picture = signs.find(({ key }) => key === 'sign')?.picture ?? ''
  const chop = signs.filter(({ key }) => key === 'chop')
  if (layout !== FULL)
    return [
      { key: 'sign', label: ebSignL || 'Received by (name, signature & stamp)', picture: '' },
      ...chop,
      { key: 'sign', label: ebSignR || `For ${name}`, picture },
    ]
  // There the company signs on the left. What was written for the other layouts would name the wrong one.
  const left = /^Received by \(name/.test(ebSignL) ? '' : ebSignL
  const right = /^For /.test(ebSignR) ? '' : ebSignR
  return [
    { key: 'sign', label: left || 'Prepared By', picture },
    ...chop,
    { key: 'sign', label: right || 'Received By', picture: '' },
  ]
}

/** There is always room for notes, unless the company's checklist has none. Those of the full invoice are all formatted. */
function notesOf({ company, doc, layout, notes }: Paper): Note[] {
  if (!notes.length && docOpt(company, doc.type, 'notes')) return [{ label: L(company, 'notes') ?? '', text: '' }]
  if (layout !== FULL) return notes
  return notes.map(({ label, text }) => ({ label, text: typeof text === 'string' ? formatNotes(text) : text }))
}

function footerOf({ company, doc, footer }: Paper): string {
  const { address, phone, email } = company.settings
  if (footer || !docOpt(company, doc.type, 'footer')) return footer
  const contact = [phone && `Tel: ${phone}`, email && `Email: ${email}`].filter(Boolean).join('  ·  ')
  return [address && `Address: ${address.replace(/\s*\n\s*/g, ', ')}`, contact].filter(Boolean).join('\n')
}
