import { Refusal } from '../../core/access/access'
import type { Company } from '../../core/company'
import { waitingOf } from '../../core/kinds/newrecords'
import { storeRecord } from '../../core/kinds/storing'
import type { CashAccount } from '../../core/money/accounts'
import { accountFault, accountNumber, isIban } from '../../core/money/iban'
import { coinDec, moneyRound } from '../../core/money/money'
import { writeXML, xml } from '../../core/output/xml'
import { byId } from '../../core/records/records'
import type { Doc } from '../../core/trade/documents'
import { dueDate, openDocs, owedOf } from '../../core/trade/figures'
import { inOrder } from '../../core/values/values'
import { isLocked } from '../../documents/files/password'
import { demandRates } from './allocating'
import { docItem } from './openitems'
import { docPayments, newEntry, storePayments } from './payments'

// Bills that are paid together: the bank gets a file with a transfer for each.

declare module '../../core/trade/parties' {
  interface Party {
    /** Where a supplier gets his money: an IBAN, or the number of an account that has none. */
    iban?: string
  }
}

declare module '../../core/money/accounts' {
  interface CashAccount {
    /** The code by which banks know each other. */
    bic?: string
  }
}

/** Whether a text can be such a code. */
export const isBic = (text: string) => /^[A-Z]{6}[A-Z2-9][A-NP-Z\d]([A-Z\d]{3})?$/.test(text)

export const dueDay = (company: Company, doc: Doc) => dueDate(company, doc) || doc.date

/** The bills that can be paid so, the first one due on top. One whose payment waits for approval isn't paid twice. */
export function billsToPay(company: Company): Doc[] {
  const waiting = new Set(waitingOf(company, 'payments').map(({ docId }) => docId))
  return openDocs(company)
    .filter(doc => doc.type === 'PB' && !isLocked(doc) && !waiting.has(doc.id) && transferOf(company, doc).amount > 0)
    .sort((a, b) => inOrder(dueDay(company, a), dueDay(company, b)))
}

/** The accounts that a bank pays from. */
export const payingAccounts = ({ accounts }: Company) => accounts.filter(({ type }) => type !== 'cash')

/** What people know its number as: India has no IBANs. */
export const accountName = ({ settings }: Company) => (settings.country === 'IN' ? 'Account no.' : 'IBAN')

export const supplierAccount = ({ suppliers }: Company, { partyId }: Doc) =>
  accountNumber(byId(suppliers, partyId)?.iban)

/** What the bank is told to pay for a bill. */
function transferOf(company: Company, doc: Doc) {
  const cur = doc.cur || company.settings.currency || 'AED'
  // A bank knows the coins of a currency, whatever decimals the company shows.
  const amount = moneyRound(owedOf(company, doc), coinDec(cur))
  return { doc, cur, amount, written: amount.toFixed(coinDec(cur)) }
}

/** A text in one line, without what nobody can see, as far as there is room for it: a letter is never cut in two. */
const cut = (text: string, most: number) => [...text.replace(/[\s\p{C}]+/gu, ' ').trim()].slice(0, most).join('')

/** Everything that a file says. Refuses what no bank could pay. */
function payFile(company: Company, bills: readonly Doc[], accountId: string) {
  if (!bills.length) throw new Refusal('Tick at least one bill')
  const account = byId(payingAccounts(company), accountId)
  if (!account) throw new Refusal('Add the bank account that you pay from in Cash & Bank first')
  const transfers = bills.map(doc => {
    const [to, name] = [supplierAccount(company, doc), byId(company.suppliers, doc.partyId)?.name ?? '']
    if (!to) throw new Refusal(`${accountName(company)} missing for ${doc.partyName}`)
    if (accountFault(to)) throw new Refusal(`The IBAN of ${name} has a typing error`)
    return { ...transferOf(company, doc), to, name, ref: cut(doc.ref || '', 140) || doc.number }
  })
  return { account, transfers }
}

const csvCell = (text: string) => (/[",\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text)

/** A table with a transfer for each bill. */
export function payCSV(company: Company, bills: readonly Doc[], accountId: string, date: string): string {
  const rows = payFile(company, bills, accountId).transfers.map(({ doc, name, to, written, cur, ref }) => [
    ...[name, to, written, cur],
    ...[cut(ref, 35), doc.number, date],
  ])
  const head = ['Beneficiary', 'IBAN', 'Amount', 'Currency', 'Reference', 'Bill', 'Date']
  return [head, ...rows].map(row => row.map(csvCell).join(',')).join('\r\n')
}

const named = (element: string, name: string) => xml(element, [Boolean(name) && xml('Nm', cut(name, 70))])

const accountXML = (element: string, number: string) =>
  xml(element, [xml('Id', [isIban(number) ? xml('IBAN', number) : xml('Othr', [xml('Id', number)])])])

const bankOf = ({ bic }: CashAccount) =>
  xml('FinInstnId', [bic ? xml('BIC', bic) : xml('Othr', [xml('Id', 'NOTPROVIDED')])])

/** The same as an order to the bank: a customer credit transfer initiation of ISO 20022 (pain.001.001.03). */
export function payXML(company: Company, bills: readonly Doc[], accountId: string, date: string): string {
  const { account, transfers } = payFile(company, bills, accountId)
  const from = accountNumber(account.number)
  if (!from || accountFault(from))
    throw new Refusal(`Enter the right IBAN or number of ${account.name} in Cash & Bank first`)
  const now = new Date()
  const id = `QL${now.getTime()}`
  const { name } = company.settings
  // The sum of the figures, whatever their currencies are.
  const decimals = Math.max(...transfers.map(({ cur }) => Math.max(coinDec(cur), 2)))
  const sum = transfers.reduce((sum, { amount }) => sum + amount, 0).toFixed(decimals)
  const totals = [xml('NbOfTxs', `${transfers.length}`), xml('CtrlSum', sum)]
  const file = xml(
    'Document',
    [
      xml('CstmrCdtTrfInitn', [
        xml('GrpHdr', [
          xml('MsgId', id),
          xml('CreDtTm', now.toISOString().slice(0, 19)),
          ...totals,
          named('InitgPty', name),
        ]),
        xml('PmtInf', [
          xml('PmtInfId', `${id}-1`),
          xml('PmtMtd', 'TRF'),
          ...totals,
          xml('ReqdExctnDt', date),
          named('Dbtr', name),
          accountXML('DbtrAcct', from),
          xml('DbtrAgt', [bankOf(account)]),
          ...transfers.map(({ ref, written, cur, name, to }) =>
            xml('CdtTrfTxInf', [
              xml('PmtId', [xml('EndToEndId', cut(ref, 35))]),
              xml('Amt', [xml('InstdAmt', written, { Ccy: cur })]),
              named('Cdtr', name),
              accountXML('CdtrAcct', to),
              xml('RmtInf', [xml('Ustrd', cut(`Bill ${ref}`, 140))]),
            ]),
          ),
        ]),
      ]),
    ],
    { xmlns: 'urn:iso:std:iso:20022:tech:xsd:pain.001.001.03' },
  )
  // Banks get it in one line.
  return writeXML(file).replace(/>\s+</g, '><').trim()
}

/** Records what the bank has paid. It is one save: if it has to be approved, all of it waits, and this tells the user. */
export function payBills(company: Company, bills: readonly Doc[], accountId: string, date: string): string | undefined {
  if (!byId(payingAccounts(company), accountId)) throw new Refusal('Choose the account that the bank has paid from')
  const items = bills.map(doc => ({ ...docItem(company, doc), doc }))
  demandRates(company, items, date)
  const payments = items.flatMap(item => {
    const entry = newEntry(company, transferOf(company, item.doc).amount, accountId)
    return docPayments(company, item, { ...entry, date, method: 'Bank Transfer', note: 'Bank payment file' })
  })
  return storePayments(company, payments, { action: 'Supplier payments', amount: `${bills.length} bills` })
}

/** Writes down where a supplier gets his money. What was mistyped stays to be corrected, and gets into no file. */
export function setSupplierAccount(company: Company, id: string, typed: string) {
  const supplier = byId(company.suppliers, id)
  if (supplier) storeRecord(company, 'suppliers', supplier, { iban: accountNumber(typed) })
}
