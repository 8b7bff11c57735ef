/*
 * Gathers what stands in the upper part of a printed document: sender, title, details and
 * addresses. headOf calls one helper for each list and returns plain data, which the drawing code
 * turns into markup. The helpers ask docOpt whether the document's type shows a part, and some
 * parts also need a feature of the company switched on. They may add empty entries freely, because
 * these are filtered out before the lists are returned or used.
 */
import type { Company } from '../core/company'
import { isForeign } from '../core/money/money'
import { byId } from '../core/records/records'
import { docOpt } from '../core/settings/docoptions'
import { F } from '../core/settings/features'
import { firstSettings } from '../core/settings/settings'
import { whName } from '../core/stock/warehouses'
import { isSale, T, typeName } from '../core/trade/doctypes'
import { type Doc, rate as rateOf } from '../core/trade/documents'
import { fdate } from '../core/values/dates'
import { pictureOf } from '../core/values/html'
import { num } from '../core/values/values'
import { docFieldsOf } from '../documents/settings/docfields'
import { L } from '../documents/settings/labels'
import { fillTokens } from '../documents/tokens'

declare module '../core/settings/settings' {
  interface Settings {
    /** What stands on top of printed pages: the company's details, its letterhead, or room for pre-printed paper. */
    headerMode: 'default' | 'letterhead' | 'blank'
    /** An image. */
    letterhead: string
    /** Height of that room in mm. */
    blankHeight: number
    /**
     * May hold tokens, which fillTokens replaces with values for the document at hand.
     */
    headerText: string
  }
}
firstSettings({ headerMode: 'default', letterhead: '', blankHeight: 35, headerText: '' })

/** Something that a document says, with its name. */
export interface Detail {
  label: string
  value: string
}

/** One of the facts beside the title: its date, its reference. */
export interface Fact extends Detail {
  /**
   * Not unique within a document: all custom fields share the key `extra`.
   */
  key: string
}

/** The upper part of a printed document. */
export interface Head {
  /** Above everything else. */
  headText: string
  /** Printed across the page in place of sender and logo. */
  letterhead: string
  /** Millimetres left free for pre-printed paper, in the same place. */
  free?: number
  logo: string
  sender: Sender
  title: Title
  details: Fact[]
  numbered?: Numbered
  parties: Address[]
}

/** A number that stands apart from the other details, below the logo. */
export interface Numbered extends Detail {
  logo: string
  barcode: boolean
}

export interface Title {
  text: string
  /** The same in Arabic. */
  ar: string
}

export interface Sender {
  name: string
  /** What stands below the name; some of it has a label. */
  lines: (string | Detail)[]
}

export interface Address {
  label: string
  name: string
  lines: (string | Detail)[]
}

/** Whether Arabic stands beside title and total. */
export const isBilingual = (company: Company, { type }: Doc) =>
  docOpt(company, type, 'bilingual') && company.settings.bilingual !== false

/**
 * The mode of the header decides between image, free room and sender, but the sender is filled in
 * regardless, so drawing can fall back on it. A title set for the type wins over the type's name
 * in capitals. Details lacking a label or a value are dropped here.
 */
export function headOf(company: Company, doc: Doc): Head {
  const { settings } = company
  const { type } = doc
  const shows = (key: string) => docOpt(company, type, key)
  const letterhead = settings.headerMode === 'letterhead' ? pictureOf(settings.letterhead) : ''
  // Spreading false adds nothing, so `free` exists only in mode `blank`. drawSender relies on
  // that: the mere presence of the key, even with 0, takes the sender's place.
  return {
    headText: shows('headerText') ? fillTokens(company, settings.headerText, doc) : '',
    letterhead,
    ...(settings.headerMode === 'blank' && { free: num(settings.blankHeight) }),
    logo: shows('logo') ? pictureOf(settings.logo) : '',
    sender: { name: settings.name, lines: senderLines(company, type) },
    title: {
      text: settings.titles[type] || typeName(company, type).toUpperCase(),
      ar: isBilingual(company, doc) ? (T[type]?.ar ?? '') : '',
    },
    details: detailsOf(company, doc).filter(({ label, value }) => label && value),
    parties: addressesOf(company, doc),
  }
}

function senderLines(company: Company, type: string): Sender['lines'] {
  const { address, phone, email, website, taxId, trnLabel, customFields } = company.settings
  const shows = (key: string) => docOpt(company, type, key)
  const lines: Sender['lines'] = []
  if (shows('coAddr')) lines.push(address)
  // Missing parts leave no stray dot: a phone and a website without an email are joined by a
  // single one.
  if (shows('coContact')) lines.push([phone, email, website].filter(Boolean).join(' · '))
  if (shows('coTrn') && taxId) lines.push({ label: trnLabel || (L(company, 'trn') ?? ''), value: taxId })
  // A custom field needs a label to be printed, but its value isn't checked.
  if (shows('coFields')) lines.push(...customFields.filter(({ label }) => label))
  // Removes the empty texts that a missing address or contact leaves behind. Labelled entries are
  // objects and so always pass.
  return lines.filter(Boolean)
}

function detailsOf(company: Company, doc: Doc): Fact[] {
  const { type } = doc
  const details: Fact[] = []
  // Without an option the detail doesn't depend on the type's settings, as with number and date.
  // Missing labels and values become empty texts, which headOf then filters out.
  const add = (key: string, label: string | undefined, value: string | undefined, option?: string) => {
    if (!option || docOpt(company, type, option)) details.push({ key, label: label ?? '', value: value ?? '' })
  }
  add('number', L(company, 'number'), doc.number)
  add('date', L(company, 'date'), fdate(company, doc.date))
  const isDue = T[type]?.pay || type === 'PO' || type === 'PB'
  // The same date is a due date, the end of a quotation's validity, or nothing: for other types
  // the empty label makes headOf drop it.
  add('due', isDue ? L(company, 'due') : type === 'QT' ? 'Valid until' : '', fdate(company, doc.due), 'fDue')
  add('ref', type === 'CN' ? 'Original invoice' : L(company, 'ref'), doc.ref, 'fRef')
  add('payTerm', L(company, 'terms2'), doc.payTerm, 'fPayTerm')
  add('shipDate', L(company, 'shipDate'), fdate(company, doc.shipDate), 'fShipDate')
  add('shipTerm', 'Shipping term', doc.shipTerm, 'fShipTerm')
  add('sp', L(company, 'sp'), byId(company.salespersons, doc.spId)?.name, 'fSp')
  if (F(company, 'cc')) add('cc', 'Project', doc.cc, 'fCc')
  // Only for a currency other than the company's own; code and rate share one value, such as "USD
  // @ 3.67".
  if (isForeign(company, doc.cur)) add('cur', 'Currency', `${doc.cur} @ ${rateOf(company, doc)}`, 'fCur')
  if (F(company, 'wh') && doc.wh) add('wh', 'Godown', whName(company, doc.wh), 'colWh')
  // The label is also the key under which the document keeps the value, so a renamed field no
  // longer finds what was stored under its old name.
  for (const label of docFieldsOf(company, type)) add('extra', label, doc.extra?.[label], 'fExtra')
  return details
}

function addressesOf(company: Company, doc: Doc): Address[] {
  const { type, partyName = '', partyAddr = '', partyPhone, partyEmail, partyTax, shipTo } = doc
  const shows = (key: string) => docOpt(company, type, key)
  // A phone, email or tax number alone doesn't bring up an address block.
  if (!partyName && !partyAddr && !shipTo) return []
  const lines: Address['lines'] = [partyAddr]
  if (shows('fPartyContact')) lines.push([partyPhone, partyEmail].filter(Boolean).join(' · '))
  if (shows('fPartyTax') && partyTax) lines.push({ label: company.settings.trnLabel || 'TRN', value: partyTax })
  const label = L(company, isSale(doc) ? 'billTo' : 'supplier') ?? ''
  const addresses = [{ label, name: partyName, lines: lines.filter(Boolean) }]
  // The delivery address is one text without a name of its own, and it comes second, after the
  // party.
  if (shows('fShipTo') && shipTo) addresses.push({ label: L(company, 'shipTo') ?? '', name: '', lines: [shipTo] })
  return addresses
}
