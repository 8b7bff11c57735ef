import type { Company } from './company'
import { kindOf, TABLES } from './kinds/collections'
import { CURRENCIES } from './money/money'
import { packFor, standardRate } from './money/packs'
import { defaultSettings, type Settings } from './settings/settings'
import type { Store } from './store'
import { T } from './trade/doctypes'
import type { Doc } from './trade/documents'
import { today } from './values/dates'
import { freeze, num } from './values/values'

/** What modules bring up to date in each company that was loaded. They change it as everybody does. */
export const loadSteps: ((company: Company) => void)[] = []

/** Brings a store that was just read up to date. Whatever is odd in it is logged and doesn't stop the rest. */
export function normalize(store: Store) {
  const { cos, meta } = store
  const login = Object.values(cos).some(company => Boolean(company?.settings?.features?.login))
  for (const [id, stored] of Object.entries(cos)) {
    attempt(id, () => {
      cos[id] = complete(stored)
    })
    for (const step of loadSteps) attempt(id, () => step(cos[id] as Company))
  }
  const ids = [meta.current, ...meta.companies.map(company => company?.id), ...Object.keys(cos)]
  const current = ids.find(id => cos[id]) ?? ''
  store.meta = { ...meta, users: meta.users ?? [], login: meta.login ?? login, current }
}

function attempt(companyId: string, run: () => void) {
  try {
    run()
  } catch (error) {
    console.warn(`Company ${companyId} couldn't be brought up to date:`, error)
  }
}

type Fields = Record<string, unknown>

/** Settings as older versions kept them. */
type OldSettings = Partial<Settings> & { cols?: Fields }

function complete(stored: Company): Company {
  const old: OldSettings = stored.settings ?? {}
  const settings = completeSettings(old)
  const lists: Record<string, readonly unknown[]> = {}
  const unreadable: Record<string, readonly unknown[]> = { ...stored.unreadable }
  for (const name of TABLES) {
    const { lacking = {}, first = [] } = kindOf(name)
    const records = new Map<unknown, Fields>()
    const others: unknown[] = []
    for (const found of [stored[name] ?? []].flat()) {
      const record = completeRecord(found, lacking)
      if (!record) others.push(found)
      else if (record.id && !records.has(record.id)) records.set(record.id, record)
      else {
        // Of two records with one id, storing them would lose the first.
        const id = `${record.id || name}-${records.size}`
        records.set(id, { ...record, id })
      }
    }
    lists[name] = records.size ? [...records.values()] : structuredClone(first)
    if (!others.length) continue
    console.warn(`${settings.name}: unreadable in ${name}:`, ...others)
    unreadable[name] = [...(unreadable[name] ?? []), ...others]
  }
  if (!old._aed && settings.currency !== 'AED') {
    lists.docs = (lists.docs as Doc[]).map(doc => inDirhams(doc, settings.currency))
    Object.assign(settings, DIRHAMS)
  }
  return {
    ...stored,
    ...freeze(lists),
    ...(Object.keys(unreadable).length && { unreadable }),
    settings: freeze({ ...settings, _aed: 1 }),
  }
}

/** Fields of text in all kinds of records. Out of a spreadsheet, a phone or a code may have come as a number. */
const TEXTS = new Set([
  ...['name', 'number', 'code', 'sku', 'phone', 'email', 'taxId', 'address', 'ref'],
  ...['category', 'unit', 'spec', 'tiers'],
  ...['partyName', 'partyAddr', 'partyEmail', 'partyPhone', 'partyTax', 'shipTo'],
])

/** Adds what a record lacks. Answers nothing when it can't be worked with: it is none, or lacks lists where they belong. */
export function completeRecord(found: unknown, defaults: Fields): Fields | undefined {
  if (typeof found !== 'object' || !found || Array.isArray(found)) return
  const record = found as Fields
  const added: Fields = {}
  for (const key in defaults) {
    if (record[key] == null) added[key] = defaults[key]
    else if (Array.isArray(defaults[key]) && !Array.isArray(record[key])) return
  }
  // Empty places in lists hold nothing, but many a loop would stumble over them.
  for (const key in record) {
    const value = record[key]
    if (Array.isArray(value) && value.includes(null)) added[key] = value.filter(entry => entry !== null)
    else if (typeof value === 'number' && TEXTS.has(key)) added[key] = String(value)
  }
  return Object.keys(added).length ? { ...record, ...added } : record
}

/** Companies from before the program served the Emirates first were moved there once, with their own documents. */
const DIRHAMS: Partial<Settings> = {
  country: 'AE',
  currency: 'AED',
  currencySymbol: 'AED',
  taxLabel: 'VAT',
  taxRate: 5,
  trnLabel: 'TRN',
  taxRateManual: false,
  fyStart: 1,
}
const inDirhams = (doc: Doc, before: string): Doc =>
  !doc.cur || doc.cur === before ? { ...doc, cur: 'AED', rate: 1 } : doc

export function completeSettings({ cols, ...old }: OldSettings): Settings {
  const defaults = defaultSettings(old.name)
  const series = Object.entries(old.numbering ?? {}).filter(([, each]) => each)
  return {
    ...old,
    ...withFirst(defaults, old),
    ...mendedCurrency(old),
    ...(old.packVer ? {} : firstRules(old)),
    numbering: { ...defaults.numbering, ...Object.fromEntries(series) },
    qr: { ...defaults.qr, custom: '', ...old.qr },
    docOpt: withColumns(old.docOpt ?? {}, Object(cols)),
  }
}

/** Settings with first values where they have none, also within those that hold others. */
function withFirst(first: Settings, old: OldSettings): Settings {
  const isGroup = (value: unknown): value is Fields => typeof value === 'object' && !Array.isArray(value)
  const complete = ([name, value]: [string, unknown]) => {
    const own = (old as Fields)[name] ?? value
    return [name, isGroup(value) && isGroup(own) ? { ...value, ...own } : own]
  }
  return Object.fromEntries(Object.entries(first).map(complete))
}

/** Older versions knew no rules of countries. A rate that isn't the country's was typed, and stays. */
function firstRules({ country = 'AE', taxRate, taxRateManual, fyStart }: OldSettings): Partial<Settings> {
  const isOwn = taxRate !== undefined && num(taxRate) !== standardRate(country, today())
  return { taxRateManual: taxRateManual ?? isOwn, fyStart: fyStart ?? packFor(country).fyStart }
}

/** The currency used to be its symbol. */
function mendedCurrency({ currency, country }: OldSettings): Partial<Settings> {
  if (!currency || CURRENCIES.some(({ code }) => code === currency)) return {}
  const rupees = currency === 'Rs'
  return {
    currency: rupees ? 'PKR' : 'USD',
    currencySymbol: currency,
    country: country || (rupees ? 'PK' : 'XX'),
  }
}

const COLUMNS = { no: 'colNo', photo: 'colPhoto', unit: 'colUnit', disc: 'colDisc', tax: 'colTax' }

/** Columns used to be chosen for all types of documents together. */
function withColumns(docOpt: Settings['docOpt'], cols: Fields): Settings['docOpt'] {
  const chosen = Object.fromEntries(
    Object.entries(COLUMNS).flatMap(([key, option]) => (key in cols ? [[option, Boolean(cols[key])]] : [])),
  )
  if (!Object.keys(chosen).length) return docOpt
  return { ...docOpt, ...Object.fromEntries(Object.keys(T).map(type => [type, { ...chosen, ...docOpt[type] }])) }
}
