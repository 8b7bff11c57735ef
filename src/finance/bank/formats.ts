import { xDate } from '../../core/values/dates'
import { readNumber } from '../../core/values/values'
import { type Statement, type StatementEntry, statementOf } from './statement'

const joined = (...texts: (string | undefined)[]) => texts.filter(Boolean).join(' · ')

/** These formats part no thousands: a lone comma stands before the decimals. */
const amountIn = (text: string) => readNumber(text.replace(/^\+/, '').replace(/^([^.,]*),([^.,]*)$/, '$1.$2'))

/** All elements of a name in another, whatever their prefix. */
const allIn = (element: ParentNode | undefined, name: string) =>
  [...(element?.querySelectorAll('*') ?? [])].filter(({ localName }) => localName === name)

const inside = (element: Element | undefined, name: string) => allIn(element, name)[0]

const textAt = (element: Element | undefined, name: string) => inside(element, name)?.textContent?.trim() ?? ''

/** An entry of a statement in camt.053. */
function camtEntry(entry: Element, at: number): StatementEntry {
  const isOut = textAt(entry, 'CdtDbtInd') === 'DBIT'
  const booked = inside(entry, 'BookgDt') ?? inside(entry, 'ValDt')
  const day = (textAt(booked, 'Dt') || textAt(booked, 'DtTm')).slice(0, 10)
  const amount = textAt(entry, 'Amt')
  // The company itself is named, too.
  const other = textAt(inside(entry, isOut ? 'Cdtr' : 'Dbtr'), 'Nm')
  const texts = [textAt(entry, 'AddtlNtryInf'), textAt(entry, 'Ustrd'), other, textAt(entry, 'EndToEndId')]
  const desc = joined(...texts.filter(text => text !== 'NOTPROVIDED'))
  return {
    date: xDate(day),
    desc,
    amount: (isOut ? -1 : 1) * amountIn(amount),
    said: [`Entry ${at + 1}`, day, desc, amount],
  }
}

function camtEntries(text: string): StatementEntry[] {
  const page = new DOMParser().parseFromString(text, 'application/xml')
  // Half of a file would look like all of it.
  return allIn(page, 'parsererror').length ? [] : allIn(page, 'Ntry').map(camtEntry)
}

function ofxEntry(text: string, at: number): StatementEntry {
  const told = (tag: string) =>
    new RegExp(`<${tag}>([^<\\r\\n]*)`, 'i').exec(text)?.[1]?.replaceAll('&amp;', '&').trim() ?? ''
  const [day, amount] = [told('DTPOSTED'), told('TRNAMT')]
  const desc = joined(told('NAME'), told('MEMO'), told('CHECKNUM'))
  return { date: xDate(day.slice(0, 8)), desc, amount: amountIn(amount), said: [`Entry ${at + 1}`, day, desc, amount] }
}

const inOneLine = (text: string) => text.replace(/\s+/g, ' ').trim()

/** Day, way and amount of a line; a day of entry and a letter may stand between them. */
const MT940_LINE = /^:61:(\d{6})(?:\d{4})?(R?[CD])[A-Z]?([\d,]+)/

/** A line in MT940, with the field behind it, which may tell more. */
function mt940Entry(line: string, next = ''): StatementEntry {
  const [, day = '', way = '', amount = ''] = MT940_LINE.exec(line) ?? []
  const more = next.startsWith(':86:') ? next.slice(4).replace(/\?\d\d/g, ' ') : ''
  const isOut = way === 'D' || way === 'RC'
  return {
    date: xDate(`20${day}`),
    desc: joined(inOneLine(more), inOneLine(line.replace(/^:61:\S*/, ''))),
    amount: way ? (isOut ? -1 : 1) * amountIn(amount) : Number.NaN,
    said: [inOneLine(line)],
  }
}

function mt940Entries(text: string): StatementEntry[] {
  const fields = text.split(/\r?\n(?=:\d\d[A-Z]?:)/)
  return fields.flatMap((field, at) => (field.startsWith(':61:') ? mt940Entry(field, fields[at + 1]) : []))
}

/** Reads a statement in a format that banks have agreed on; nothing where it is none. */
export function stmtParse(text: string): Statement | undefined {
  if (/<(\w+:)?(BkToCstmrStmt|Ntry>)/.test(text)) return statementOf(camtEntries(text))
  const [, ...blocks] = text.split(/<STMTTRN>/i)
  if (blocks.length) return statementOf(blocks.map(ofxEntry))
  if (/^:61:/m.test(text)) return statementOf(mt940Entries(text))
}
