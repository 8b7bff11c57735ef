/*
 * Checks the serial number register, the copying of serial numbers between documents and their
 * place on paper, with one sale of four numbered drills and an unnumbered saw. A fresh company is
 * opened as the store before each test, so what one test puts into it never reaches the next.
 */
import { beforeEach, expect, test } from 'vitest'
import { type Company, newCompany } from '../core/company'
import { choose, put } from '../core/records/records'
import { openStore, storeWith } from '../core/store'
import type { Doc } from '../core/trade/documents'
import { renderPaper } from '../printing/render'
import { convert, duplicate } from './changes/copying'
import { serialRows } from './serials'

let company: Company
/**
 * The four numbers are parted by a comma, a semicolon and a comma with a line break, so a single
 * text covers several ways of typing them.
 */
const invoice = {
  ...{ id: 'ti', type: 'TI', number: 'TI-1', date: '2026-03-01', partyName: 'Amal' },
  lines: [
    { desc: 'Drill', spec: '18 V', qty: 4, price: 100, serial: 'A1, A2;A3,\nA4' },
    { desc: 'Saw', qty: 1, price: 50 },
  ],
} as Doc
beforeEach(() => {
  // The copy that waits for approval has the same numbers. They would show twice in the register
  // if it weren't left out.
  company = newCompany({ docs: [invoice, { ...invoice, id: 'held', appr: 'pending' }] })
  openStore(storeWith(company))
})

test('each serial number leads to its document, the newest first', () => {
  // The purchase is put in last but dated a month earlier, so its rows can come second only by
  // date.
  put(company, 'docs', { ...invoice, id: 'pb', type: 'PB', number: 'PB-7', date: '2026-02-01', partyName: 'Maker' })
  const rows = serialRows(company).map(({ serial, number, party, view }) => [serial, number, party, view].join())
  expect(rows).toEqual([
    ...['A1', 'A2', 'A3', 'A4'].map(serial => `${serial},TI-1,Amal,sales`),
    ...['A1', 'A2', 'A3', 'A4'].map(serial => `${serial},PB-7,Maker,purch`),
  ])
})

test('what comes back or is delivered has the same numbers, another sale has its own', () => {
  const numbers = (doc: Doc) => doc.lines.map(({ serial }) => serial)
  const [before] = invoice.lines
  expect(['CN', 'DN'].map(type => numbers(convert(company, invoice, type)))).toEqual([
    [before?.serial, undefined],
    [before?.serial, undefined],
  ])
  expect(numbers(duplicate(company, invoice))).toEqual([undefined, undefined])
  // Three of the four drills are delivered, with their numbers in another order. The next delivery
  // note has 4 − 3 = 1 left, and only A3 remains.
  const part = convert(company, invoice, 'DN')
  put(company, 'docs', {
    ...part,
    status: 'sent',
    lines: [{ ...part.lines[0], qty: 3, serial: 'A1, A4, A2' }] as never,
  })
  expect(convert(company, invoice, 'DN').lines).toMatchObject([{ qty: 1, serial: 'A3' }, { desc: 'Saw' }])
})

test('they are printed below the specification, but not on tax invoices of the classic kind', () => {
  // The number text is printed as it was typed, separators and line break included, right after
  // “18 V”.
  const papers = [1, 8].map(layout => renderPaper(company, { ...invoice, layout }).text)
  expect(papers.map(text => text.includes('18 V\nS/N: A1, A2;A3,\nA4'))).toEqual([true, false])
  choose(company, { features: { serial: false } })
  expect(renderPaper(company, invoice).text).not.toContain('S/N')
})
