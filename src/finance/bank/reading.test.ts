// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { xlsxBlob } from '../../core/output/sheets'
import { readStatement } from './reading'

/**
 * Rows end in CRLF here and in the OFX and MT940 samples, so a carriage return must not end up in
 * what is read.
 */
const csv = (...rows: string[]) => rows.join('\r\n')

/**
 * The 900.00 of the balance stands outside an Ntry and must not become a line. The first entry is
 * DBIT, so it gives -75 and is named after Cdtr, not after the own company in Dbtr. The second has
 * no CdtDbtInd and counts as money in; without a BookgDt its day comes from ValDt, cut to
 * 2026-02-13.
 */
const camt = `<?xml version="1.0"?>
<d:Document xmlns:d="urn:iso:std:iso:20022:tech:xsd:camt.053.001.08"><d:BkToCstmrStmt><d:Stmt>
  <d:Bal><d:Amt Ccy="AED">900.00</d:Amt></d:Bal>
  <d:Ntry><d:Amt Ccy="AED">75.00</d:Amt><d:CdtDbtInd>DBIT</d:CdtDbtInd><d:BookgDt><d:Dt>2026-02-05</d:Dt></d:BookgDt>
    <d:NtryDtls><d:TxDtls><d:Refs><d:EndToEndId>NOTPROVIDED</d:EndToEndId></d:Refs><d:RltdPties>
      <d:Dbtr><d:Pty><d:Nm>Own company</d:Nm></d:Pty></d:Dbtr><d:Cdtr><d:Pty><d:Nm>Rent</d:Nm></d:Pty></d:Cdtr>
    </d:RltdPties></d:TxDtls></d:NtryDtls></d:Ntry>
  <d:Ntry><d:Amt Ccy="AED">1250.50</d:Amt><d:ValDt><d:DtTm>2026-02-13T10:00:00</d:DtTm></d:ValDt>
    <d:AddtlNtryInf>Sale</d:AddtlNtryInf></d:Ntry>
</d:Stmt></d:BkToCstmrStmt></d:Document>`

/**
 * The first entry leaves its tags open, so a value ends at the next tag or line end. The lone
 * comma in -75,00 stands before decimals; beside the point in +1,250.50 it parts thousands.
 */
const ofx = csv(
  ...['OFXHEADER:100', '<OFX><BANKTRANLIST>'],
  ...['<STMTTRN><TRNTYPE>DEBIT<DTPOSTED>20260205120000[+4:GST]<TRNAMT>-75,00<FITID>1<NAME>Rent'],
  ...['<STMTTRN><DTPOSTED>20260213</DTPOSTED><TRNAMT>+1,250.50</TRNAMT><MEMO>Sale</MEMO></STMTTRN>'],
  '</BANKTRANLIST></OFX>',
)

/**
 * In the first :61: a day of entry, 0205, stands between 260205 and D. RD takes back a debit, so
 * 1250,5 comes in. Rent is told by the :86: behind its line, Sale by the second line of the :61:
 * itself.
 */
const mt940 = csv(
  ...[':20:1', ':25:AE07', ':60F:C260201AED0,', ':61:2602050205D75,00NTRF'],
  ...[':86:?20', 'Rent', ':61:260213RD1250,5NMSC', 'Sale', ':62F:C260228AED1175,50'],
)

// All shapes tell the same two movements, so one expectation serves them. With the month first,
// 02/05 fits both orders but 02/13 only one: that order reads two days against one and wins for
// the whole file.
test.each<[shape: string, file: string]>([
  ['one amount', csv('Date,Description,Amount', '2026-02-05,Rent,-75.00', '2026-02-13,Sale,"1,250.50"')],
  [
    'two columns, and headings below those of the account',
    csv(
      ...['Account statement', 'Statement date,28/02/2026,Credit limit,"5,000"', 'Name,Own company', ''],
      ...['Txn Date,Value Date,Particulars,Debit,Credit,Balance', '01/02/2026,01/02/2026,Brought forward,,,0.00'],
      ...['05/02/2026,05/02/2026,Rent,75.00,,-75.00', 'Txn Date,Value Date,Particulars,Debit,Credit,Balance'],
      '13/02/2026,14/02/2026,Sale,0.00,"1,250.50","1,175.50"',
    ),
  ],
  ['debits below zero', csv('Date,Details,Debit,Credit', '05-02-26,Rent,-75.00,', '13-02-26,Sale,,1250.50')],
  ['brackets', csv('Date,Remarks,Amount (AED)', '5.2.2026,Rent,(75.00)', '13.2.2026,Sale,AED 1250.50')],
  ['a minus behind', csv('Date\tNarration\tAmount', '05 Feb 2026\tRent\t75.00-', '13 Feb 2026\tSale\t1250.50+')],
  ['Dr and Cr behind amounts', csv('Date,Details,Amount', '05/02/26,Rent,75.00 Dr', '13/02/26,Sale,1250.50CR')],
  [
    'Dr and Cr in a column, and behind the balance',
    csv(
      'Tran Dt,Details,Amount,Dr/Cr,Balance,Dr/Cr',
      '05-FEB-2026,Rent,75.00,DR,900.00,CR',
      '13-FEB-2026,Sale,1250.50,CR,9.00,DR',
    ),
  ],
  [
    'both ways in one column',
    csv('Date,Narration,Withdrawal (Dr)/ Deposit (Cr)', '05-02-2026,Rent,75.00(Dr)', '13-02-2026,Sale,"1,250.50(Cr)"'),
  ],
  ['the month first', csv('Date,Description,Amount', '02/05/2026,Rent,-75.00 IDR', '02/13/2026,Sale,1250.50 IDR')],
  ['a decimal comma', csv('Date;Details;Amount', '05.02.2026;Rent;-75,00', '13.02.2026;Sale;1.250,50')],
  [
    'Indian names',
    csv(
      'S No.,Value Date,Transaction Remarks,Withdrawal Amount (INR ),Deposit Amount (INR ),Balance (INR )',
      '1,05/02/2026,Rent,75.00,0.00,"1,23,456.00"',
      '2,13/02/2026,Sale,0.00,"1,250.50","1,24,706.50"',
    ),
  ],
  [
    'lines of stars',
    csv(
      ...['Date,Narration,Withdrawal Amt.,Deposit Amt.', '********,****,****,****', '05/02/26,Rent,75.00,'],
      ...['13/02/26,Sale,,"1,250.50"', '********,****,****,****'],
    ),
  ],
  ['money in and out', csv('Date,Detail,Paid out in AED,Paid in', '20260205,Rent,75,', '20260213,Sale,,1250.5')],
  ['camt.053', camt],
  ['OFX', ofx],
  ['MT940', mt940],
])('reads %s', async (_, text) => {
  // An empty `unread` also shows that repeated headings, stars and the row brought forward are
  // dropped, not reported.
  expect(await readStatement(new Blob([text]))).toEqual({
    lines: [
      { date: '2026-02-05', desc: 'Rent', amount: -75 },
      { date: '2026-02-13', desc: 'Sale', amount: 1250.5 },
    ],
    unread: [],
  })
})

test('Excel holds days and numbers; thousands may be parted as in India', async () => {
  const rows = [
    ['Date', 'Narration', 'Withdrawal Amt.', 'Deposit Amt.', 'Closing Balance'],
    [new Date('2026-02-05'), 'Rent', 75, null, 0],
    [new Date('2026-02-13'), 'Sale', null, '₹ 1,23,456.00', 0],
  ]
  const { lines } = await readStatement(await xlsxBlob([['Statement', rows]]))
  expect(lines.map(({ date, amount }) => [date, amount])).toEqual([
    ['2026-02-05', -75],
    ['2026-02-13', 123_456],
  ])
})

test('what has an amount and can’t be read is named', async () => {
  // 31/02 is no day, 7x is no number and the stamp has no date. The total lacks a date too, but is
  // left out for how its row begins.
  const table = csv(
    'Date,Details,Debit,Credit',
    '31/02/2026,Rent,75.00,',
    '01/03/2026,Fee,7x,',
    ',Stamp,1,',
    ',Total,83,0',
  )
  // Without its D the :61: line no longer fits the pattern, so its amount is NaN and the whole
  // line is told.
  const files = [table, ofx.replace('20260205', 'soon'), mt940.replace('D75,00', '75,00')]
  const read = await Promise.all(files.map(text => readStatement(new Blob([text]))))
  expect(read.map(({ unread }) => unread)).toEqual([
    ['Row 2 · 31/02/2026 · Rent · 75.00', 'Row 3 · 01/03/2026 · Fee · 7x', 'Row 4 · Stamp · 1'],
    ['Entry 1 · soon120000[+4:GST] · Rent · -75,00'],
    [':61:260205020575,00NTRF'],
  ])
  // The cut starts at the closing tag of the second Ntry. The first entry is still whole, yet
  // broken XML gives no entries, so the file is refused instead of half read.
  for (const text of ['Hello', 'Date,Amount', camt.slice(0, -50)])
    await expect(readStatement(new Blob([text]))).rejects.toThrow('No transactions found in that file')
})
