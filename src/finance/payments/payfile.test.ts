// @vitest-environment happy-dom
import { beforeEach, expect, test } from 'vitest'
import { type Company, newCompany } from '../../core/company'
import { ibanFor } from '../../core/money/iban'
import { fxAdd } from '../../core/money/rates'
import { byId, choose, put } from '../../core/records/records'
import { openStore, storeWith } from '../../core/store'
import type { Doc } from '../../core/trade/documents'
import { suppBalance } from '../../core/trade/parties'
import { today } from '../../core/values/dates'
import { makeDocument } from '../../documents/making'
import { storeDocument } from '../../documents/storing'
import { billsToPay, payBills, payCSV, payXML, setSupplierAccount } from './payfile'

/**
 * With the `u` flag a dot counts whole characters, so an emoji takes one place and not two. An
 * empty text or one with a line break doesn't match.
 */
const text = (most: number) => new RegExp(`^.{1,${most}}$`, 'u')
/**
 * The lookahead limits the whole figure, its point included, to 19 characters. A sign or an
 * exponent doesn't match.
 */
const AMOUNT = /^(?=.{1,19}$)\d+(\.\d{1,5})?$/

/** What may stand in an element of pain.001.001.03: its parts in their order, each with a blank behind it, or a text. */
const CONTENT: Record<string, RegExp> = {
  Document: /^CstmrCdtTrfInitn $/,
  CstmrCdtTrfInitn: /^GrpHdr (PmtInf )+$/,
  GrpHdr: /^MsgId CreDtTm (Authstn ){0,2}NbOfTxs (CtrlSum )?InitgPty (FwdgAgt )?$/,
  PmtInf:
    /^PmtInfId PmtMtd (BtchBookg )?(NbOfTxs )?(CtrlSum )?(PmtTpInf )?ReqdExctnDt (PoolgAdjstmntDt )?Dbtr DbtrAcct DbtrAgt (DbtrAgtAcct )?(UltmtDbtr )?(ChrgBr )?(ChrgsAcct )?(ChrgsAcctAgt )?(CdtTrfTxInf )+$/,
  CdtTrfTxInf:
    /^PmtId (PmtTpInf )?Amt (XchgRateInf )?(ChrgBr )?(ChqInstr )?(UltmtDbtr )?(CdtrAgt )?(CdtrAgtAcct )?(Cdtr )?(CdtrAcct )?(UltmtCdtr )?(Purp )?(RmtInf )?$/,
  InitgPty: /^(Nm )?$/,
  Dbtr: /^(Nm )?$/,
  Cdtr: /^(Nm )?$/,
  DbtrAcct: /^Id (Tp )?(Ccy )?(Nm )?$/,
  CdtrAcct: /^Id (Tp )?(Ccy )?(Nm )?$/,
  'DbtrAcct/Id': /^(IBAN|Othr) $/,
  'CdtrAcct/Id': /^(IBAN|Othr) $/,
  DbtrAgt: /^FinInstnId $/,
  FinInstnId: /^(BIC )?(Othr )?$/,
  Othr: /^Id $/,
  PmtId: /^(InstrId )?EndToEndId $/,
  Amt: /^InstdAmt $/,
  RmtInf: /^(Ustrd )*$/,
  MsgId: text(35),
  CreDtTm: /^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d$/,
  NbOfTxs: /^\d{1,15}$/,
  CtrlSum: AMOUNT,
  PmtInfId: text(35),
  PmtMtd: /^(CHK|TRF|TRA)$/,
  ReqdExctnDt: /^\d{4}-\d\d-\d\d$/,
  Nm: text(140),
  IBAN: /^[A-Z]{2}\d\d[a-zA-Z\d]{1,30}$/,
  BIC: /^[A-Z]{6}[A-Z2-9][A-NP-Z\d]([A-Z\d]{3})?$/,
  'Othr/Id': text(34),
  EndToEndId: text(35),
  InstdAmt: AMOUNT,
  Ustrd: text(140),
}

/** Reads a file as a bank does that takes nothing else. */
function read(file: string) {
  const { documentElement: root } = new DOMParser().parseFromString(file, 'application/xml')
  expect(root.getAttribute('xmlns')).toBe('urn:iso:std:iso:20022:tech:xsd:pain.001.001.03')
  // `querySelectorAll` finds only what is below the root, so the root is put in front to be
  // checked too.
  const all = [root, ...root.querySelectorAll('*')]
  for (const { tagName, parentElement, children, textContent } of all) {
    // An element with children is judged by their names, one without by its text: a `PmtId` that
    // holds only an `EndToEndId` becomes "EndToEndId ".
    const said = children.length ? Array.from(children, child => `${child.tagName} `).join('') : textContent
    // The key with the parent goes first because `Id` holds an element under `DbtrAcct` but a text
    // under `Othr`. An element that `CONTENT` doesn't list meets a pattern that its content won't
    // match, so an unexpected one fails the test.
    expect(said, tagName).toMatch(CONTENT[`${parentElement?.tagName}/${tagName}`] ?? CONTENT[tagName] ?? /^never$/)
  }
  // The texts come in the order of the file, and an element with children gives the text inside
  // them: `Othr` answers what its `Id` says.
  return (name: string) => all.filter(({ tagName }) => tagName === name).map(({ textContent }) => textContent)
}

const [STEEL, SAND] = [ibanFor('033', '1234567890'), ibanFor('044', '77')]
/**
 * Its 80 characters are more than the 70 that the XML keeps; the ampersand needs escaping there,
 * and the comma needs quotes in the CSV.
 */
const NAME = 'Khan & Sons, '.padEnd(80, 'x')
let company: Company

beforeEach(() => {
  // Steel starts without an account, which the refusals below rely on. The number of oil is no
  // IBAN, and that of the bank has a blank in it.
  company = newCompany({
    suppliers: [
      { id: 'steel', name: NAME },
      { id: 'oil', name: 'Kuwait Oil', iban: '0012-3456-789' },
      { id: 'sand', name: 'Sand', iban: SAND },
    ],
    accounts: [
      { id: 'till', name: 'Till', type: 'cash', number: '', opening: 0 },
      { id: 'bank', name: 'Bank', type: 'bank', number: `${STEEL.slice(0, 4)} ${STEEL.slice(4)}`, opening: 0 },
    ],
  })
  openStore(storeWith(company))
  choose(company, { name: 'Noor <Trading>' })
})

const bill = (partyId: string, price: number, more: Partial<Doc> = {}) => {
  const content = {
    partyId,
    partyName: byId(company.suppliers, partyId)?.name,
    lines: [{ desc: 'Goods', qty: 1, price }],
  }
  // `more` is laid over the made document once more, so that a currency, rate or due date given by
  // a test wins over what `makeDocument` sets.
  return storeDocument(company, { ...makeDocument(company, 'PB', { ...content, ...more }), ...more })
}

test('a bank that goes by the standard reads the file, with each bill in its currency', () => {
  setSupplierAccount(company, 'steel', ` ${STEEL.toLowerCase().replace(/(.{4})/g, '$1 ')}`)
  // 39 characters, so that the reference has to be cut to 35 for `EndToEndId`.
  const ref = '4711 '.repeat(8).trim()
  bill('steel', 1000.1, { ref, due: '2026-01-05' })
  bill('oil', 10.125, { cur: 'KWD', rate: 11.9, due: '2026-01-06' })
  // A control character alone leaves nothing after `cut`, so the number of the bill takes its
  // place as reference.
  bill('sand', 250, { cur: 'JPY', rate: 0.025, due: '2026-01-04', ref: '\u0001' })
  const all = read(payXML(company, billsToPay(company), 'bank', '2026-01-07'))
  // Sorted by due date, sand comes before steel and oil, and each amount has the decimals of its
  // currency: none, two and three.
  expect(all('InstdAmt')).toEqual(['250', '1000.10', '10.125'])
  // 250 + 1000.10 + 10.125, added without regard to currency and written with the three decimals
  // that the dinar needs.
  expect(all('CtrlSum')).toEqual(['1260.225', '1260.225'])
  expect(all('NbOfTxs')).toEqual(['3', '3'])
  expect(all('IBAN')).toEqual([STEEL, SAND, STEEL])
  expect(all('Othr')).toEqual(['NOTPROVIDED', '0012-3456-789'])
  expect(all('Nm').slice(0, 2)).toEqual(['Noor <Trading>', 'Noor <Trading>'])
  expect(all('Nm')).toContain(NAME.slice(0, 70))
  expect(all('EndToEndId')[1]).toBe(ref.slice(0, 35))
  put(company, 'accounts', { ...company.accounts[1], bic: 'EBILAEAD' } as never)
  const file = payXML(company, billsToPay(company), 'bank', '2026-01-07')
  expect(read(file)('BIC')).toEqual(['EBILAEAD'])
  // The raw text shows what parsing hides: the declaration, the escaped ampersand and, as a dot
  // matches no line break, that it is all in one line.
  expect(file).toMatch(/^<\?xml version="1.0" encoding="UTF-8"\?><Document .*Ccy="JPY">250<.*Khan &amp; Sons/)

  const rows = payCSV(company, billsToPay(company), 'bank', '2026-01-07').split('\r\n')
  expect(rows).toHaveLength(4)
  expect(rows[0]).toBe('Beneficiary,IBAN,Amount,Currency,Reference,Bill,Date')
  expect(rows[2]).toBe(`"${NAME}",${STEEL},1000.10,AED,${ref.slice(0, 35)},${company.docs[0]?.number},2026-01-07`)
})

test('there is no file that no bank could pay', () => {
  const steel = bill('steel', 100)
  const make = (accountId = 'bank', docs = [steel]) => payXML(company, docs, accountId, today())
  expect(() => make('bank', [])).toThrow('Tick at least one bill')
  for (const none of ['till', '', 'gone']) expect(() => make(none)).toThrow('Add the bank account that you pay from')
  expect(() => make()).toThrow(`IBAN missing for ${NAME}`)
  // Another last digit, with 9 turning into 0, so the check digits no longer fit.
  const wrong = STEEL.replace(/.$/, last => `${(Number(last) + 1) % 10}`)
  setSupplierAccount(company, 'steel', wrong)
  expect(() => make()).toThrow(`The IBAN of ${NAME} has a typing error`)
  setSupplierAccount(company, 'steel', STEEL)
  // Only `payXML` looks at the number of the paying account, after `payFile` has accepted the
  // bills: steel needs its right IBAN first.
  put(company, 'accounts', { id: 'bank', name: 'Main', type: 'bank', number: '', opening: 0 })
  expect(() => make()).toThrow('Enter the right IBAN or number of Main')
})

test('what the bank has paid is recorded at the rate of its day, all of it or nothing', () => {
  const [dirhams, dollars] = [bill('steel', 100), bill('sand', 1000, { cur: 'USD', rate: 3.6 })]
  expect(() => payBills(company, [dirhams, dollars], 'bank', today())).toThrow('No USD rate for')
  // The missing dollar rate stops the dirham bill too, since `demandRates` runs before any payment
  // is stored.
  expect([company.payments, billsToPay(company)]).toEqual([[], [dirhams, dollars]])
  fxAdd(company, { cur: 'USD', date: '2026-01-01', rate: 3.65 })
  expect(payBills(company, [dirhams, dollars], 'bank', today())).toBeUndefined()
  const paid = { accountId: 'bank', date: today(), method: 'Bank Transfer', note: 'Bank payment file' }
  expect(company.payments).toMatchObject([
    { ...paid, docId: dirhams.id, amount: 100 },
    { ...paid, docId: dollars.id, amount: 1000, rate: 3.65, rateSrc: 'table' },
  ])
  // The dollars were owed at 3.6 and paid at 3.65, 3600 against 3650 dirhams, yet the difference
  // leaves no balance with the supplier.
  expect([suppBalance(company, 'steel'), suppBalance(company, 'sand'), billsToPay(company)]).toEqual([0, 0, []])
})
