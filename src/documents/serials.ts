import type { Company } from '../core/company'
import type { Name } from '../core/kinds/collections'
import { F, feature } from '../core/settings/features'
import { isSale, typeName } from '../core/trade/doctypes'
import { type Doc, live } from '../core/trade/documents'
import { inOrder } from '../core/values/values'

feature('serial', { group: 'More tools', label: 'Serial numbers on items' })

declare module '../core/trade/documents' {
  interface DocLine {
    /** The serial numbers of its goods, parted by commas. */
    serial?: string
  }
}

/** Where goods with a serial number came from, or went. */
export interface SerialRow {
  serial: string
  item: string
  /** What moved them, and its number. */
  kind: string
  number: string
  date: string
  party: string
  /** The record that tells, and whose users may know of it. */
  link: { of: Name; id: string }
  view: string
}

/** The numbers of a text, as people part them. */
export const serialsIn = (text = '') =>
  text
    .split(/[,;،؛\n]/)
    .map(serial => serial.trim())
    .filter(Boolean)

/** Where else goods get serial numbers. */
export const serialSources: ((company: Company) => readonly SerialRow[])[] = []

const soldOrBought = (company: Company) =>
  company.docs.filter(live).flatMap(doc =>
    doc.lines.flatMap(({ serial, desc = '' }) =>
      serialsIn(serial).map((serial): SerialRow => {
        const { id, type, number, date, partyName = '' } = doc
        const moved = { kind: typeName(company, type), number, date, party: partyName }
        return { serial, item: desc, ...moved, link: { of: 'docs', id }, view: isSale(doc) ? 'sales' : 'purch' }
      }),
    ),
  )

/** All of them, the newest first. */
export const serialRows = (company: Company): SerialRow[] =>
  [soldOrBought, ...serialSources].flatMap(source => source(company)).sort((a, b) => inOrder(b.date, a.date))

/** A document as it is printed: the specification of its goods ends with their serial numbers. */
export function withSerials(company: Company, doc: Doc): Doc {
  if (!F(company, 'serial') || !doc.lines.some(({ serial }) => serial)) return doc
  const lines = doc.lines.map(line =>
    line.serial ? { ...line, spec: [line.spec, `S/N: ${line.serial}`].filter(Boolean).join('\n') } : line,
  )
  return { ...doc, lines }
}
