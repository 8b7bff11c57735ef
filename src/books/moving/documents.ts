/*
 * Turns rows of a list of open invoices or bills into opening documents, with one check and one
 * set of columns that the side adapts to customers or suppliers. A row passes the errors first,
 * then the reasons to skip it, and only what gets past both receives its `writes`. Rows depend on
 * each other: the check remembers numbers given out and rows met, and gives the party as earlier
 * rows left it. Where the party's opening balance came from an import, the document's amount is
 * taken out of it, so that what was open isn't counted twice.
 */
import { locked } from '../../core/access/lock'
import type { Company } from '../../core/company'
import { exactly, isForeign, qfmt } from '../../core/money/money'
import { fxRateOn } from '../../core/money/rates'
import { derived } from '../../core/records/derived'
import { allBy } from '../../core/records/records'
import { partyList, type Side, T } from '../../core/trade/doctypes'
import type { Doc } from '../../core/trade/documents'
import { isUsed } from '../../core/trade/numbering'
import type { Party } from '../../core/trade/parties'
import { fdate } from '../../core/values/dates'
import { gid, num } from '../../core/values/values'
import type { Check, ImportField, ImportKind, ImportRow } from '../../imports/kind'
import { CURRENCY, called } from '../../imports/lists'
import { TITLE } from '../../imports/tables'

/** Those whose balance came out of other books. That of a party holds what was open there. */
export const withImported = derived(
  ({ importLog }: Company): ReadonlySet<string> =>
    new Set(
      importLog
        .filter(({ undone }) => !undone)
        .flatMap(({ added, updated }) => [...added, ...updated.filter(({ after }) => 'openBal' in after)])
        .map(({ id }) => id),
    ),
)

/** Suppliers count by themselves, and two of them may have a bill 1001. */
function freeNumber(company: Company, type: string, number: string, known: Check['known']): string {
  const isTaken = (text: string) => isUsed(company, type, text) || known.has(`${type} ${text}`)
  let [free, n] = [number, 1]
  // The counter is raised before it is used, and the suffix goes to the number as given: 1001,
  // then 1001-2, then 1001-3.
  while (isTaken(free)) free = `${number}-${++n}`
  return free
}

/** What somebody owes, or gets, less what is told by the document now. */
function takenOut(company: Company, party: Party, amount: number): Party {
  const balance = num(party.openBal)
  // The rest may shrink to zero but not change sides: 1000 less 600 leaves 400, while 500 less 700
  // would be -200 and becomes 0. A credit note has an amount below zero and raises the balance:
  // 1000 less -50 is 1050.
  const left = exactly(company, balance - amount)
  return { ...party, openBal: Math.sign(left) === Math.sign(balance) ? left : 0 }
}

const check = (side: Side) => (company: Company, row: ImportRow, check: Check) => {
  const { given, errs, warns } = row
  const { known, last } = check
  const isSale = side === 'c'
  const what = isSale ? 'invoice' : 'bill'
  const [number, name, date] = [given.number, given.party, given.date].map(value => String(value ?? ''))
  const [found, another] = called(company, partyList(side), name)
  if (!found && name) errs.push(`${isSale ? 'Customer' : 'Supplier'} “${name}” not found – import them first`)
  if (date && locked(company, date)) errs.push(`${fdate(company, date)} is in a closed period`)
  const cur = given.cur ? String(given.cur) : undefined
  // A rate in the row goes before the one looked up for its date. With neither it is 0, which is
  // reported below as missing; the company's own currency counts 1 to 1.
  const rate = isForeign(company, cur) ? Number(given.rate || fxRateOn(company, cur, date)?.rate || 0) : 1
  if (cur && !/^[A-Z]{3}$/.test(cur)) errs.push(`“${cur}” may be several currencies – name it in a column “Currency”`)
  else if (!rate && date) errs.push(`No exchange rate for ${cur} on ${fdate(company, date)} – add one first`)
  const party = last(partyList(side), found?.id)
  // Errors are gathered up to here, so a row can show several at once. From here on, a return
  // without `writes` comes with a warning.
  if (errs.length || !party || !number || !date || given.balance === undefined) return

  const status = String(given.status ?? '')
  if (/^(draft|void|cancel|deleted)/i.test(status)) {
    warns.push(`${status} – row will be skipped`)
    return
  }
  const balance = Number(given.balance)
  if (!balance) {
    warns.push('Nothing due – row will be skipped')
    return
  }
  const others = allBy(company.docs, 'partyId', party.id)
  // A bill that got another number keeps its old one in `ref`, so reading the same file again
  // finds 1001 behind 1001-2.
  if (others.some(doc => T[doc.type]?.party === side && [doc.number, doc.ref].includes(number))) {
    warns.push('Number already exists for this party – row will be skipped')
    return
  }
  if (another) warns.push(`Several ${partyList(side)} are called so – it goes to ${party.code || 'the first'}`)
  const earlier = check.before(`${party.id} ${number}`)
  // Some programs write a row for each line of a document.
  const isLine = check.before([party.id, number, date, given.due, given.total, balance].join())
  // The same number with another date, due date, total or balance is a document of its own: it is
  // brought along with a suffix, and only warned about.
  if (earlier) warns.push(`Same as row ${earlier} in the file${isLine ? ' – row will be skipped' : ''}`)
  if (isLine) return

  // What the old books owed a customer is a credit note.
  const type = balance > 0 ? (isSale ? 'TI' : 'PB') : isSale ? 'CN' : 'PR'
  const own = freeNumber(company, type, number, known)
  known.set(`${type} ${own}`, '')
  const total = Number(given.total ?? balance)
  const of = total === balance ? '' : ` (total ${qfmt(company, total)})`
  // The type says who owes whom, so the price is the amount without its sign, in the document's
  // own currency. `opening` is what the ledger lists look for when they subtract such documents
  // from a party's balance.
  const doc: Doc = {
    ...{ id: `d${gid()}`, type, number: own, date, due: String(given.due ?? date), status: 'sent', opening: true },
    ...{ partyId: party.id, partyName: party.name, partyTax: party.taxId ?? '' },
    ...(own !== number && { ref: number }),
    lines: [
      {
        ...{ desc: `Opening balance – ${what} ${number}${of}`, qty: 1, price: Math.abs(balance) },
        ...{ tax: 0, taxCat: 'O', unit: '', mode: 'qty' },
      },
    ],
    notes: `Imported opening ${what}`,
    ...(isForeign(company, cur) ? { cur, rate } : { cur: company.settings.currency }),
    ...{ extra: {}, photos: [] },
  }
  row.act = 'new'
  row.writes = [['docs', doc]]
  if (!num(party.openBal)) return
  const opening = qfmt(company, num(party.openBal))
  // A balance from an import holds this document's amount already, so it goes out of there, in the
  // company's currency: 100 at a rate of 3.67 takes out 367. Any other balance stays as it is, and
  // the row only warns.
  if (withImported(company).has(party.id)) {
    warns.push(`Is part of the opening balance of ${opening}, and comes out of it`)
    row.writes = [
      ['docs', doc],
      [partyList(side), takenOut(company, party, balance * rate)],
    ]
  } else warns.push(`This party also has an opening balance of ${opening} – the amount would count twice`)
}

const DATE: ImportField = {
  key: 'date',
  name: 'Date',
  required: true,
  kind: 'date',
  also: ['Invoice date', 'Bill date', 'Voucher date', 'Txn date', 'Document date'],
}
const DUE: ImportField = { key: 'due', name: 'Due date', kind: 'date', also: ['Due', 'Due on'] }
const AMOUNT = { kind: 'number', isPrice: true } as const
const BALANCE = ['Amount due', 'Balance due', 'Outstanding', 'Pending amount', 'Open balance', 'Open amount', 'Due']
const RATE: ImportField = { key: 'rate', name: 'Exchange rate', kind: 'number', also: ['Currency rate'] }
/** Lists of all invoices have drafts among them, which nobody owes. */
const STATUS: ImportField = { key: 'status', name: 'Status', also: ['Invoice status', 'Bill status'] }
const NUMBERS = [
  'Invoice number',
  'Bill number',
  'Invoice no',
  'Bill no',
  'Voucher no',
  'Ref no',
  'Reference',
  'Num',
  'Doc no',
]

/**
 * `above` says which side a plain number stands for: a debit with customers, a credit with
 * suppliers. So a balance above zero is what is owed in both lists.
 */
const kindFor = (side: Side, name: string, label: string, parties: readonly string[]): ImportKind => ({
  ...{ name, anyCurrency: true, check: check(side) },
  sheets: side === 'c' ? /invoice|receivable/i : /bill|payable/i,
  fields: () => [
    { key: 'number', name: 'Number', label: `${label} number`, required: true, also: [label, ...NUMBERS] },
    {
      ...{ key: 'party', name: side === 'c' ? 'Customer' : 'Supplier', required: true },
      also: [...parties, 'Contact name', 'Name', 'Party', 'Party name', 'Party’s name', 'Display name', TITLE],
    },
    { ...DATE, label: `${label} date` },
    DUE,
    {
      ...{ key: 'total', name: 'Total', label: `${label} total`, ...AMOUNT },
      also: [`${label} total`, 'Amount', 'Grand total', 'Opening amount', `${label} amount`, 'Original amount'],
    },
    {
      ...{ key: 'balance', name: 'Balance', label: 'Amount still due', required: true, also: BALANCE, ...AMOUNT },
      above: side === 'c' ? 'dr' : 'cr',
    },
    CURRENCY,
    RATE,
    STATUS,
  ],
})

export const openinv = kindFor('c', 'Open customer invoices', 'Invoice', ['Customer name', 'Client'])
export const openbill = kindFor('s', 'Open supplier bills', 'Bill', ['Vendor', 'Vendor name', 'Supplier name'])
