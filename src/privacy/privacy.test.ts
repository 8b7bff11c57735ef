/*
 * Checks that erasing somebody removes his traces, that the export of his data stays apart from
 * other people's, and that retention periods end on the right day. The first two tests share a
 * sample company in which one customer, one supplier and one employee are planted in many places,
 * old versions and free text among them. A list of identifying strings, read before the erasure,
 * is then searched for in the company as JSON. Books, stock, tax and open balances are compared
 * before and after, since an erasure may not move them. The later tests build small companies or
 * set the clock to hit exact edge cases.
 */
import { beforeAll, expect, test, vi } from 'vitest'
import '../approvals/requests'
import '../purchasing/quotations'
import { balances } from '../books/balances'
import { install as keepClosed } from '../books/closing/closed'
import { vatFigures } from '../books/taxreturn'
import { type Company, newCompany } from '../core/company'
import { byId, choose, put } from '../core/records/records'
import { sampleCo } from '../core/sample/sample'
import type { Employee } from '../core/staff'
import { stockSummary } from '../core/stock/costing'
import { openStore, storeWith } from '../core/store'
import type { Doc } from '../core/trade/documents'
import { custBalance, type Party, suppBalance } from '../core/trade/parties'
import { addDays, addMonths, today } from '../core/values/dates'
import { gcSell } from '../counter/giftcards'
import { leadStage, newLead, storeLead } from '../leads/leads'
import { newPaper } from '../operations/library/library'
import { empBalance } from '../payroll/pay/calc'
import { newTicket, tkSave } from '../support/tickets'
import { install as stateTaxes } from '../tax/gst'
import { consentAdd } from './consent'
import { eraseCheck, eraseSubject } from './erasing'
import { DSR_KIND, type Person, subjectData, subjOf } from './people'
import { dsrErase, dsrNew, newRequest } from './requests'
import { retentionDue } from './retention'
import { packYears, retentionYears } from './settings'

// Neither call gets a company, so what they set up is shared by the tests here and has to stand
// before the first company is made.
beforeAll(() => {
  stateTaxes()
  keepClosed()
})

/**
 * Keys of DSR_KIND with ids that the sample company must contain. Leads have a test of their own
 * below.
 */
const CASES = [
  ['c', 'cu1'],
  ['s', 'su0'],
  ['e', 'em0'],
] as const

/** The sample company, with somebody in every place where a person can be. */
function company(): Company {
  const made = sampleCo()
  openStore(storeWith(made))
  // The export test looks for 471147, which stands in two fields, so both must be held back. The
  // card number and second phone are read again by signsOf.
  const secret = { pin: '471147', pinSent: '471147', cardNo: '6011 2233 4455', phone2: '+971 50 111 2233' }
  put(made, 'employees', { ...(byId(made.employees, 'em0') as Employee), ...secret, email: 'imran@home.example' })
  // Each customer and supplier gets the same token, so the export test notices it whichever party
  // it leaks from.
  for (const side of ['customers', 'suppliers'] as const)
    put(
      made,
      side,
      made[side].map(party => ({ ...party, portal: { on: true, t: 'c0ffee', exp: '' } })),
    )
  const doc = made.docs.find(({ partyId, type }) => partyId === 'cu1' && type === 'TI') as Doc
  const other = made.docs.find(({ partyId, type }) => partyId === 'cu2' && type === 'TI') as Doc
  const { name, phone, email } = byId(made.customers, 'cu1') as Party
  const data = 'data:application/pdf;base64,AAAA'
  const file = { name: `${name}.pdf`, type: 'application/pdf', size: 3, data }
  const at = '2026-01-01T10:00:00.000Z'
  // The snapshot goes without its own history, as it becomes a version inside another document.
  const { versions, ...snap } = doc
  // The two invoices hold each other's past: cu1's has a version that was cu2's, and the other way
  // round. An export of cu1 must drop the first and find the second.
  put(made, 'docs', [
    {
      ...doc,
      priv: `Call ${phone}`,
      pdfs: [file],
      versions: [{ at, by: 'Huda', snap: { ...other, versions: undefined } as Doc }],
    },
    { ...other, versions: [{ at, by: 'Huda', snap }] },
  ])
  // A deleted document carries its payments inside itself, so the name also has to be found in a
  // nested note.
  put(made, 'bin', {
    ...doc,
    id: 'gone',
    number: 'TI-GONE',
    deletedAt: today(),
    _payments: [{ id: 'p', note: `By ${name}` }],
  })
  put(made, 'templates', { id: 'tp9', name: `Monthly for ${name}`, type: 'TI', snap })
  const [rule] = made.recurring
  if (rule)
    put(made, 'recurring', { ...rule, id: 'rc9', name: `${name} – Tax Invoice`, snap, log: [`Made for ${email}`] })
  const paid = made.payments.find(({ docId }) => docId === doc.id)
  // Free text names him without any field that points at him; only a search for his name and phone
  // can find it.
  if (paid) put(made, 'payments', { ...paid, note: `From ${name}, ${phone}` })
  gcSell(made, { amount: 100, accountId: 'acCash', buyer: name, expires: '', code: 'G1', custId: 'cu1' })
  // The caller's name isn't on the customer's record, so erasing has to learn it from the ticket
  // itself.
  tkSave(made, { ...newTicket(), subject: `${name} has a question`, custId: 'cu1', contact: 'Nadia Karim' })
  put(
    made,
    'docsLib',
    CASES.map(([link, linkId]) => {
      // Both strings end in the person's id, which lets signsOf tell whose scan is still there.
      const scan = { data: `data:image/png;base64,Scan${linkId}`, url: `https://scans.example/${linkId}` }
      return { ...newPaper(), id: `dl${link}`, title: 'Passport', link, linkId, ...scan }
    }),
  )
  const quote = { date: today(), validTill: '', leadDays: 3, prices: [5] }
  // Two suppliers share one record. The note of su1 is the string that the export test forbids, so
  // an export of su0 fails if it takes the rival's quote along.
  put(made, 'rfqs', {
    id: 'rf9',
    number: 'RFQ-9',
    date: today(),
    title: 'Drills',
    status: 'awarded',
    lines: [],
    awarded: 'su0',
    quotes: [
      { ...quote, supplierId: 'su0', note: 'Torqline Power Tools LLC delivers' },
      { ...quote, supplierId: 'su1', note: 'c0ffee' },
    ],
  })
  // One voucher touches two customers, by ledger (C:cu1) and not by plain id. Erasing cu1 must
  // leave the line of cu2 and both amounts alone.
  put(made, 'vouchers', {
    id: 'v9',
    type: 'JV',
    number: 'JV-9',
    date: today(),
    narr: `${name} to the other one`,
    cc: '',
    lines: [
      { acc: 'C:cu1', dr: 5, cr: 0 },
      { acc: 'C:cu2', dr: 0, cr: 5 },
    ],
  })
  return made
}

/** Pays what is open between the company and somebody. */
function settle(made: Company, kind: string, id: string) {
  // An erasure is refused while a balance is open, so this has to run first. Staff are paid by a
  // voucher that debits their ledger with what is owed; parties get a payment of their whole
  // balance.
  const date = today()
  if (kind === 'e') {
    const owed = empBalance(made, id)
    const lines = [
      { acc: `E:${id}`, dr: owed, cr: 0 },
      { acc: 'A:acCash', dr: 0, cr: owed },
    ]
    return put(made, 'vouchers', { id: 'v8', type: 'PAY', number: 'PAY-8', date, narr: '', cc: '', lines })
  }
  const amount = kind === 'c' ? custBalance(made, id) : suppBalance(made, id)
  put(made, 'payments', { id: 'pm9', partyId: id, ptype: kind as 'c' | 's', date, amount, accountId: 'acCash' })
}

/** What tells who somebody is, wherever it stands. */
const signsOf = (made: Company, kind: string, id: string) => {
  const person = subjOf(made, kind, id) as Person & Record<string, string>
  // The name comes first because the erasure test takes signs[0] as the name. Empty fields are
  // skipped below: each text contains an empty string, so such a sign could never be seen to
  // vanish.
  const fields = [
    'name',
    'contact',
    'phone',
    'phone2',
    'email',
    'taxId',
    'cardNo',
    'pin',
    'emiratesId',
    'passportNo',
    'iban',
  ]
  const callers = made.tickets2.flatMap(({ custId, contact }) => (custId === id ? contact : []))
  return [...fields.flatMap(field => person[field] || []), ...callers, `Scan${id}`, `scans.example/${id}`]
}

/** Everything in the company but the notes that have to stay. */
const said = ({ audit, dsr, ...rest }: Company) => JSON.stringify(rest)

/**
 * Amounts are rounded to two decimals and the ledgers sorted, so that neither float residue nor a
 * changed order counts as a difference.
 */
const figures = (made: Company) => ({
  books: [...balances(made)].map(([ledger, amount]) => `${ledger} ${amount.toFixed(2)}`).sort(),
  stock: stockSummary(made),
  tax: vatFigures(made, { from: '2000-01-01', to: today() }),
  open: [made.customers.map(({ id }) => custBalance(made, id)), made.suppliers.map(({ id }) => suppBalance(made, id))],
})

test.each(CASES)('a full erasure leaves nothing of %s %s but his request, and every figure as it was', (kind, id) => {
  // Only Date is faked; real timers go on running.
  vi.useFakeTimers({ toFake: ['Date'] })
  const made = company()
  settle(made, kind, id)
  // Has to be read before the erasure, which empties the very fields it looks at.
  const signs = signsOf(made, kind, id)
  dsrNew(made, { ...newRequest(), id: 'ds1', subjectId: id, type: 'erase' })
  // Nine years is 108 months, well past the 84 for which the sample company must keep records, so
  // nothing holds back a full erasure.
  vi.setSystemTime(`${addMonths(today(), 9 * 12)}T10:00:00`)
  // The settled business now lies in a closed period, and the erasure must still get through to
  // it.
  choose(made, { closedTo: addMonths(today(), -2) })
  const before = figures(made)
  const others = CASES.filter(([other]) => other !== kind).map(([kind, id]) => signsOf(made, kind, id))
  // Shows that each sign was there to begin with; otherwise its absence afterwards would prove
  // nothing.
  for (const sign of signs) expect(said(made)).toContain(sign)
  dsrErase(made, 'ds1')
  for (const sign of signs) expect(said(made)).not.toContain(sign)
  expect(figures(made)).toEqual(before)
  for (const sign of others.flat()) expect(said(made)).toContain(sign)
  // The request keeps the real name, which is why said leaves out dsr and the audit notes.
  expect(byId(made.dsr, 'ds1')).toMatchObject({ name: signs[0], status: 'done' })
  expect(subjOf(made, kind, id)).toMatchObject({ name: expect.stringContaining('Erased'), erased: today() })
  vi.useRealTimers()
})

test.each(CASES)('the export of %s %s holds all and only his data, and no secret', (kind, id) => {
  const made = company()
  const data = subjectData(made, kind, id) as Record<string, unknown[]>
  const text = JSON.stringify(data)
  for (const secret of ['471147', 'c0ffee']) expect(text).not.toContain(secret)
  for (const { list } of Object.values(DSR_KIND))
    for (const person of made[list] as unknown as (Person & { email?: string })[])
      if (person.id !== id)
        for (const sign of [person.name, person.email || person.name]) expect(text).not.toContain(sign)
  const own = made.docs.filter(({ partyId }) => partyId === id)
  // The extra document is cu2's invoice, of which only the old version that was cu1's may come
  // out. Employees have no such section, and no documents either, so both sides are 0.
  expect(data.documents ?? []).toHaveLength(kind === 'c' ? own.length + 1 : own.length)
  // Compares the order of the sections too, which is the order in which subjectData adds them.
  expect(Object.keys(data)).toEqual(
    {
      c: ['kind', 'record', 'documents', 'payments', 'subscriptions', 'leads', 'consent', 'other'],
      s: ['kind', 'record', 'documents', 'payments', 'expenses', 'consent', 'other'],
      e: ['kind', 'record', 'payroll', 'timesheets', 'transactions', 'consent', 'other'],
    }[kind],
  )
})

test('what has to be kept stays until its years are over, to the day', () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  const made = company()
  const [doc] = made.docs.filter(({ partyId }) => partyId === 'cu1')
  const { name, taxId } = byId(made.customers, 'cu1') as Party
  expect(eraseCheck(made, 'c', 'cu1')).toMatchObject({ yrs: 7, owes: true, full: false })
  expect(() => eraseSubject(made, 'c', 'cu1')).toThrow('There is still an open balance')
  settle(made, 'c', 'cu1')
  // The payment just made is the last business, so the years count from today: 84 months are the 7
  // years above.
  const last = today()
  consentAdd(made, 'c', 'cu1', 'Phone calls', 'form')
  expect(eraseSubject(made, 'c', 'cu1')).toEqual({ full: false, keepUntil: addMonths(last, 84), before: name })
  // Name and tax number stay while the law asks for them; the means of reaching him go, and his
  // consent is withdrawn, not deleted.
  expect(byId(made.customers, 'cu1')).toMatchObject({
    name,
    taxId,
    phone: '',
    email: '',
    contact: '',
    noMarketing: true,
    erasedPartly: last,
    consent: [{ ch: 'Phone calls', withdrawn: last }],
  })
  // Compares identity, not content: a partial erasure may not even replace the document by an
  // equal copy.
  expect(byId(made.docs, doc?.id)).toBe(doc)

  const isDue = (day: string) => {
    vi.setSystemTime(`${day}T10:00:00`)
    return retentionDue(made).some(({ id }) => id === 'cu1')
  }
  const end = addMonths(last, 84)
  // The last day of keeping still counts as kept; the data is due on the day after.
  expect([isDue(end), isDue(addDays(end, 1))]).toEqual([false, true])
  choose(made, { retainYears: 10 })
  // The company's own longer period wins over the 7 years of its country, so the same day is no
  // longer due.
  expect([retentionYears(made), packYears(made), isDue(addDays(end, 1))]).toEqual([10, 7, false])
  expect(retentionDue(made).filter(({ kind }) => kind === 'e')).toEqual([])
  vi.useRealTimers()
})

test('a lead is kept as long as somebody is at it, or as the customer that it became', () => {
  vi.useFakeTimers({ toFake: ['Date'] }).setSystemTime('2024-03-01T10:00:00')
  const made = newCompany({})
  openStore(storeWith(made))
  // Four leads alike but for what happens next: one is left idle, one moves on, one gives consent,
  // and one has become a customer, which exempts it whatever its age.
  for (const [id, custId] of [['idle'], ['called'], ['asked'], ['sold', 'cu1']])
    storeLead(
      made,
      { ...newLead(), id: id ?? '', name: 'Sara Noor', phone: '050 777 1234', custId, _note: 'Has twins' },
      {},
    )
  vi.setSystemTime('2025-06-01T10:00:00')
  leadStage(made, 'called', 'nego')
  consentAdd(made, 'l', 'asked', 'Phone calls', 'form')
  vi.setSystemTime('2026-03-02T10:00:00')
  expect(retentionDue(made)).toEqual([])
  vi.setSystemTime('2026-03-03T10:00:00')
  // The count starts on 2 March, a day after storing, because lastSeen takes the latest date and
  // the lead's next step is among them. Two years later 2 March is still kept and 3 March is due.
  // The two leads touched in June 2025 have until 2027.
  expect(retentionDue(made)).toMatchObject([{ id: 'idle', last: '2024-03-02', why: 'Lead not active for 2+ years' }])
  expect(eraseSubject(made, 'l', 'idle').full).toBe(true)
  const { log, ...left } = byId(made.leads, 'idle') ?? {}
  expect(JSON.stringify({ log, ...left })).not.toMatch(/Noor|050|twins/)
  vi.useRealTimers()
})

test.each([
  ['AE', 7],
  ['SA', 6],
  ['IN', 6],
  ['PK', 6],
  ['GB', 6],
  ['BH', 7],
])('records are kept in %s for %i years', (country, years) => {
  expect(packYears(newCompany({ settings: { country } }))).toBe(years)
})

test('nothing else changes that is called like somebody who is erased, nor the taxes that followed from his number', () => {
  vi.useFakeTimers({ toFake: ['Date'] }).setSystemTime('2027-01-01T10:00:00')
  const [ali, date] = ['Ali', '2015-05-05']
  // One unit at 100 with 18 tax makes the 118 that p1 pays, so su1 has no open balance. Alicante
  // begins with the name, to catch a replacement that ignores word ends.
  const bill = {
    type: 'PB',
    date,
    number: '1',
    lines: [{ desc: 'Work of Ali in Alicante', qty: 1, price: 100, tax: 18 }],
  }
  // The number starts with state 27 while the company is in 24, which makes the tax interstate.
  // Once the number is erased that can't be worked out again, yet the figures must hold.
  const taxId = '27AAAPL1234C1ZV'
  // Full of near misses: su2 has the same name, a customer has the same id, d2 belongs to su2 but
  // comes from d1, and an expense category is called Ali too.
  const made = newCompany({
    settings: { country: 'IN', currency: 'INR', gstState: '24', closedTo: '2020-12-31' },
    suppliers: [
      { id: 'su1', name: ali, taxId },
      { id: 'su2', name: ali },
    ],
    docs: [
      { ...bill, id: 'd1', partyId: 'su1', partyName: ali, partyTax: taxId },
      { ...bill, id: 'd2', partyId: 'su2', partyName: ali, from: 'd1' },
      // A customer who has the same id.
      { ...bill, id: 'd3', type: 'TI', partyId: 'su1', partyName: ali },
    ],
    customers: [{ id: 'su1', name: ali, taxId }],
    expenses: [{ id: 'x1', number: 'E1', date, category: ali, supplierId: 'su1', payee: ali, lines: [{ price: 20 }] }],
    payments: [
      { id: 'p1', docId: 'd1', date, amount: 118, accountId: 'acCash', note: `To ALI, ${taxId}` },
      { id: 'p2', expId: 'x1', date, amount: 20, accountId: 'acCash' },
    ],
    apprQueue: [
      {
        id: 'q1',
        kind: 'supp',
        label: `New supplier · ${ali}`,
        approval: { hist: [] } as never,
        recs: [{ arr: 'suppliers', rec: { id: 'su1', name: ali, taxId } }],
      },
    ],
  })
  openStore(storeWith(made))
  const before = figures(made)
  // Makes sure that the interstate tax is in the books at all, or the comparison below would miss
  // its loss.
  expect(before.books.join()).toContain('IN_IGST')
  eraseSubject(made, 's', 'su1')
  expect(figures(made)).toEqual(before)
  const name = 'Erased supplier su1'
  const [own, other, sold] = made.docs
  expect([own?.partyName, own?.partyTax, own?.lines[0]?.desc]).toEqual([name, '', `Work of ${name} in Alicante`])
  expect([other?.partyName, sold?.partyName, made.suppliers[1]?.name]).toEqual([ali, ali, ali])
  expect(made.customers).toEqual([{ id: 'su1', name: ali, taxId }])
  // The payee is the supplier and changes; the category only happens to be spelled the same.
  expect(made.expenses[0]).toMatchObject({ payee: name, category: ali })
  // ALI is found in spite of its capitals, and the tax number is cut out with nothing in its
  // place, so the comma and space remain.
  expect(made.payments[0]?.note).toBe(`To ${name}, `)
  // A supplier still waiting for approval is a copy of his record, so both its label and the
  // record inside must change.
  expect(made.apprQueue[0]).toMatchObject({ label: `New supplier · ${name}`, recs: [{ rec: { name, taxId: '' } }] })
  vi.useRealTimers()
})
