import { demand, Refusal } from '../../core/access/access'
import type { Company } from '../../core/company'
import { findTarget, targetsOf } from '../../core/kinds/references'
import { isSale, partiesOf, T, typeName } from '../../core/trade/doctypes'
import type { Doc, DocContent, DocLine } from '../../core/trade/documents'
import { partyNamed } from '../../core/trade/parties'
import { addDays, today } from '../../core/values/dates'
import { pictureOf } from '../../core/values/html'
import { num, safeName } from '../../core/values/values'
import { contentOf, OWN_FIELDS } from '../changes/copying'
import { makeDocument } from '../making'
import { checkTerms } from '../prices'
import { type AttachedFile, knownPdf, MOST_FILES } from './attached'

/** One document outside the program. */
interface DocumentFile {
  ql: typeof MARK
  v: 1
  /** When it was saved, as ISO time, and by which company. */
  saved: string
  from: string
  /** What the company's books are kept in: rates lead to it. */
  currency?: string
  doc: Partial<Doc>
}

const MARK = 'quarlo-document'
const NOT_ONE = 'This is not a Quarlo document file'

/** In bytes. */
export const MOST_IN_FILE = 8_388_608
export const TOO_BIG = 'File is too big for one document'

const MOST_PHOTOS = 8

/** What stays at home, besides what no copy takes over: the file itself has no password. */
const LEFT = ['folder', 'intl', 'priv', 'partyId', 'ptx', 'pw']
const travels = (key: string) => !LEFT.includes(key) && !OWN_FIELDS.includes(key)

/** A document as a file that any company can load: its name and text. */
export function writeDocFile(company: Company, doc: Doc): { name: string; text: string } {
  const { name, currency } = company.settings
  const content = Object.fromEntries(Object.entries(contentOf(doc)).filter(([key]) => travels(key)))
  const file: DocumentFile = {
    ql: MARK,
    v: 1,
    saved: new Date().toISOString(),
    from: name,
    currency,
    doc: { ...content, number: doc.number },
  }
  const text = JSON.stringify(file)
  if (new Blob([text]).size > MOST_IN_FILE) throw new Refusal(`${TOO_BIG} – remove a PDF attachment first`)
  return { name: `${safeName(`${typeName(company, doc.type)}-${doc.number}`)}.qldoc`, text }
}

type Given = Record<string, unknown>

const isObject = (value: unknown): value is Given =>
  typeof value === 'object' && value !== null && !Array.isArray(value)
const listOf = (value: unknown): Given[] => (Array.isArray(value) ? value.filter(isObject) : [])

/** What somebody else's file may say anywhere: texts, and yes or no. Records that this company doesn't have mean nothing. */
function plainIn(company: Company, given: Given): Record<string, string | boolean> {
  const said: Record<string, string | boolean> = {}
  for (const [key, value] of Object.entries(given)) {
    if (typeof value === 'boolean') said[key] = value
    if (typeof value !== 'string' && typeof value !== 'number') continue
    if (!targetsOf(key).length || findTarget(company, key, String(value))) said[key] = String(value)
  }
  return said
}

function lineFrom(company: Company, given: Given): DocLine {
  const { proposed, ...said } = plainIn(company, given)
  const desc = String(said.desc ?? '')
  const figures = ['qty', 'price', 'disc', 'tax'].filter(key => said[key] !== undefined && said[key] !== '')
  const itemId = String(said.itemId ?? company.items.find(({ name }) => name === desc)?.id ?? '')
  return { qty: '', ...said, ...Object.fromEntries(figures.map(key => [key, num(said[key])])), desc, itemId }
}

/** A new document from the text of such a file, and the number that it had there. Nothing in it is taken on trust. */
export function readDocFile(company: Company, text: string): { doc: Doc; number: string } {
  let file: unknown
  try {
    file = JSON.parse(text)
  } catch {
    throw new Refusal(NOT_ONE)
  }
  const given = isObject(file) && file.ql === MARK && isObject(file.doc) ? file.doc : undefined
  const type = String(given?.type)
  if (!given || !Object.hasOwn(T, type) || !Array.isArray(given.lines)) throw new Refusal(NOT_ONE)
  demand({ edit: isSale({ type }) ? 'sales' : 'purch' })
  const said = plainIn(company, Object.fromEntries(Object.entries(given).filter(([key]) => travels(key))))
  const photos = listOf(given.photos).map(({ src, caption }) => ({
    src: pictureOf(src),
    caption: String(caption ?? ''),
  }))
  const content = {
    ...said,
    lines: listOf(given.lines).map(line => lineFrom(company, line)),
    extra: isObject(given.extra) ? plainIn(company, given.extra) : {},
    photos: photos.filter(({ src }) => src).slice(0, MOST_PHOTOS),
    pdfs: listOf(given.pdfs)
      .flatMap(pdf => knownPdf(pdf as Partial<AttachedFile>) ?? [])
      .slice(0, MOST_FILES),
    // What its currency is worth is only known where the books are kept in the same one.
    rate: (file as DocumentFile).currency === company.settings.currency && num(said.rate) > 0 ? num(said.rate) : '',
    date: today(),
    due: addDays(today(), num(company.settings.dueDays) || 15),
    partyId: partyNamed(company[partiesOf(type)], said.partyName)?.id ?? '',
  } as unknown as DocContent
  const doc = makeDocument(company, type, content)
  // Prices and discounts are those of whoever loads them.
  checkTerms(company, doc, undefined, makeDocument(company, type))
  return { doc, number: String(given.number ?? '') }
}
