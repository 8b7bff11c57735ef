/*
 * Runs the inbox through its commands, from scanning a folder to making or skipping bills, and
 * checks the messages, the list, the books and what is left in the folder. The desktop program is
 * replaced by a stub over `folders`, which each scanning test fills first and which loses a file
 * when the inbox is done with it. `xml`, `part` and `mail` build the invoices and e-mails, and
 * `id` finds an entry by its file's name.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { newCompany } from '../core/company'
import type { InboxScan } from '../core/host'
import { chooseMeta, openStore, ST, storeWith } from '../core/store'
import { listen, render } from '../core/ui/page'
import { CO, openCompany, S } from '../core/ui/state'
import { run, said, texts } from '../core/ui/testing'
import { _b64 } from '../core/values/base64'
import { install } from '../modules'
import { emlParts } from './inbox'

/** What lies in folders, by their paths. */
let folders: Record<string, Record<string, string>>

beforeAll(() => {
  install()
  listen()
})
// `S` outlives a test, so the draft and the inbox are cleared along with the new store. The stub
// is set anew each time because `afterEach` removes it.
beforeEach(() => {
  openStore(storeWith(newCompany({ settings: { inboxDir: 'in' }, suppliers: [{ id: 's1', name: 'Petrosanda' }] })))
  S.view = 'proc'
  S.draft = S.inbox = undefined
  S.listTabs = { proc: 'inbox' }
  vi.stubGlobal('desktop', {
    seal: async () => '',
    // Leaves out the names that the caller knows already, which is why a second scan finds nothing
    // new.
    async scanInbox(dir: string, known: string[]): Promise<InboxScan> {
      const files = Object.entries(folders[dir] ?? {}).filter(([name]) => !known.includes(name))
      return {
        dir: folders[dir] ? dir : '',
        large: [],
        files: files.map(([name, text]) => {
          const bytes = new TextEncoder().encode(text)
          return { name, size: bytes.length, b64: _b64(bytes) }
        }),
      }
    },
    async inboxDone(dir: string, name: string) {
      delete folders[dir]?.[name]
      return true
    },
  })
  render()
})
afterEach(() => vi.unstubAllGlobals())

/**
 * The number's last digit is the day, so it must be 1 to 9: "P-12" is dated 2026-12-02. As
 * supplier and total are the same throughout, equal dates would make different invoices look like
 * duplicates.
 */
const xml = (number: string, root = 'Invoice') =>
  `<${root}><ID>${number}</ID><IssueDate>2026-12-0${number.at(-1)}</IssueDate><DocumentCurrencyCode>AED</DocumentCurrencyCode>
  <AccountingSupplierParty><Party><PartyName><Name>Petrosanda</Name></PartyName></Party></AccountingSupplierParty>
  <TaxTotal><TaxAmount>5</TaxAmount></TaxTotal><LegalMonetaryTotal><TaxExclusiveAmount>100</TaxExclusiveAmount><TaxInclusiveAmount>105</TaxInclusiveAmount></LegalMonetaryTotal>
  <${root}Line><LineExtensionAmount>100</LineExtensionAmount><Item><Name>Oil</Name><ClassifiedTaxCategory><ID>S</ID><Percent>5</Percent></ClassifiedTaxCategory></Item></${root}Line></${root}>`

/**
 * The name is percent-encoded, so that an Arabic one fits into a header. The type says nothing of
 * the content, which leaves the file's ending to tell what it is.
 */
const part = (name: string, text: string, more = '') =>
  `Content-Type: application/octet-stream\r\nContent-Disposition: attachment; filename*=UTF-8''${encodeURIComponent(name)}\r\n${more}Content-Transfer-Encoding: base64\r\n\r\n${_b64(new TextEncoder().encode(text))}\r\n`
/**
 * An e-mail within another needs its own boundary, or the outer one would be split at the inner
 * one's parts.
 */
const mail = (parts: string[], boundary = 'b1') =>
  `Content-Type: multipart/mixed; boundary=${boundary}\r\n\r\n${parts.map(text => `--${boundary}\r\n${text}`).join('')}--${boundary}--\r\n`

const listed = () => texts('#screen-proc tbody tr td:first-child')
const id = (name: string) => S.inbox?.find(({ file }) => file.name === name)?.id

test('a bill is made once, and its file is put aside when nothing else of it waits', async () => {
  // The credit note lies one level deeper, in a multipart of its own, and is still listed under
  // m.eml.
  const nested = mail([part('فاتورة.xml', xml('2', 'CreditNote'))], 'b2')
  folders = {
    in: { 'a.xml': xml('1'), 'm.eml': mail([part('b.xml', xml('3')), nested]), 'c.pdf': 'nothing', 'n.eml': 'Hi' },
  }
  await run('inboxScan')
  expect([said(), listed()]).toEqual(['4 file(s) read', ['a.xml', 'b.xml m.eml', 'فاتورة.xml m.eml', 'c.pdf', 'n.eml']])
  await run('inboxScan')
  expect([said(), listed().length]).toEqual(['Nothing new in the folder', 5])

  for (const name of ['a.xml', 'b.xml']) await run('inboxMake', id(name))
  // m.eml stays although b.xml is made, because the credit note from it still waits.
  expect(Object.keys(folders.in ?? {})).toEqual(['m.eml', 'c.pdf', 'n.eml'])
  await run('inboxMake', id('فاتورة.xml'))
  // In the order in which they were made, not that of the list. The credit note becomes a return
  // with a positive price.
  expect(CO().docs).toMatchObject([
    { type: 'PB', ref: '1', partyId: 's1', intl: { files: [{ name: 'a.xml' }] } },
    { type: 'PB', ref: '3' },
    { type: 'PR', ref: '2', lines: [{ price: 100, tax: 5 }] },
  ])
  for (const name of ['c.pdf', 'n.eml']) await run('inboxSkip', id(name))
  expect([folders.in, listed()]).toEqual([{}, []])

  // Another name but the same content as a.xml, and so the same hash. The first press only warns;
  // the second puts the file away without a fourth bill.
  folders.in = { 'again.xml': xml('1') }
  await run('inboxScan')
  await run('inboxMake', id('again.xml'))
  expect([said(), folders.in]).toEqual([expect.stringMatching(/^Looks like a duplicate: .* – press again/), folders.in])
  await run('inboxMake', id('again.xml'))
  expect([said(), CO().docs.length, folders.in]).toEqual(['Already in your books', 3, {}])
})

test('a photo waits until somebody has it read, and leaves the folder when its bill is saved', async () => {
  const answer = { supplier: 'Petrosanda', number: 'P-9', date: '2026-12-01', cur: 'AED', net: 100, tax: 5, total: 105 }
  // A new response for each call, since a body can be read only once. `answer` is turned into text
  // at the call, so changing it later changes what the service says.
  const fetch = vi.fn(
    async () => new Response(JSON.stringify({ content: [{ type: 'text', text: JSON.stringify(answer) }] })),
  )
  vi.stubGlobal('fetch', fetch)
  await run('aiAccessSet', 'key', 'secret')
  // Without a text, a PDF is a scan.
  folders = { in: { 'scan.pdf': '%PDF-1.4' } }
  await run('inboxScan', false)
  // The scan alone sends nothing to the service; the entry tells the user to ask for it.
  expect([fetch.mock.calls.length, S.inbox?.[0]?.fault]).toEqual([0, expect.stringContaining('when you press “Read”')])
  await run('inboxAgain', id('scan.pdf'))
  await run('inboxMake', id('scan.pdf'))
  // Unlike the e-invoices above, this one opens in the editor, and its file stays in the folder
  // until the draft is saved.
  expect([S.view, S.draft?.ref, Object.keys(folders.in ?? {})]).toEqual(['edit', 'P-9', ['scan.pdf']])
  await run('saveDoc')
  expect([CO().docs.length, folders.in, S.inbox]).toEqual([1, {}, []])

  // The same invoice as a PDF and as an e-invoice.
  folders.in = { 'mail.eml': mail([part('x.xml', xml('P-12')), part('x.pdf', '%PDF-1.5')]) }
  // Now the service reads the same number and date from the PDF as the XML has. The two files
  // differ in their hash, so it is the invoice number that gives the duplicate away.
  Object.assign(answer, { number: 'P-12', date: '2026-12-02' })
  await run('inboxScan')
  await run('inboxMake', id('x.xml'))
  await run('inboxMake', id('x.pdf'))
  expect([said(), CO().docs.length]).toEqual([expect.stringContaining('Invoice no. P-12 already saved as bill'), 2])
})

test('each company reads its own folder, and keeps what it read to itself', async () => {
  // This company is given no folder, so its scan must neither show nor take what lies in the first
  // one's.
  const other = newCompany({ settings: { name: 'Other' } })
  Object.assign(ST.cos, { other })
  chooseMeta({ companies: [...ST.meta.companies, { id: 'other', name: 'Other' }] })
  folders = { in: { 'a.xml': xml('1') } }
  await run('inboxScan')
  openCompany('other')
  await run('inboxScan')
  expect([S.inbox, Object.keys(folders.in ?? {})]).toEqual([undefined, ['a.xml']])
})

test('logos in the text of an e-mail are no invoices', async () => {
  const logo =
    'Content-Type: image/png; name=logo.png\r\nContent-ID: <1>\r\nContent-Disposition: inline; filename=logo.png\r\n\r\nx\r\n'
  // Only the first "mixed" is replaced, the one in the e-mail's own header. That makes the logo a
  // related picture, which `emlParts` drops; as a plain attachment, a PNG would be kept.
  const text = mail([part('a.pdf', 'x'), logo]).replace('mixed', 'related')
  expect((await emlParts(new Blob([text]))).map(({ name, type }) => [name, type])).toEqual([
    ['a.pdf', 'application/pdf'],
  ])
})
