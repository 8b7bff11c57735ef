/*
 * Tests automation rules from the stored rule to what comes of it: messages in the outbox, log
 * entries, to-dos, purchase orders and emails. Before each test a new company is opened at a fixed
 * time, with a fake desktop bridge that plays the email service. A test adds rules and documents,
 * moves the clock, calls `run` and looks at the company and at `mails`. `kept` holds the last
 * saved state, from which `restart` continues. The first test compares a whole year with a model
 * of its own.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { install as holdBack } from '../../approvals/holding'
import { openTasks } from '../../calendar/tasks'
import { signInAs } from '../../core/access/access'
import { newUser } from '../../core/access/users'
import { type Company, newCompany } from '../../core/company'
import type { DesktopBridge, ProxyAnswer, ProxyRequest } from '../../core/host'
import { byId, choose, put, remove } from '../../core/records/records'
import { chooseMeta, openStore, storeWith } from '../../core/store'
import type { Doc } from '../../core/trade/documents'
import type { Party } from '../../core/trade/parties'
import { addDays, daysBetween, fdate, today } from '../../core/values/dates'
import { makeDocument } from '../../documents/making'
import { partySnap } from '../../documents/parties'
import { storeMade } from '../../documents/storing'
import { newEntry, payDocument } from '../../finance/payments/payments'
import { newEmployee } from '../../payroll/employees'
import { eraseSubject } from '../../privacy/erasing'
import { type AutomationRule, newRule, storeRule } from './rules'
import { autoRun, toSend } from './run'

// Needed for the test that expects an order to be `pending`: without it nothing would hold
// documents back for approval.
holdBack()

const mail = { kind: 'brevo', key: 'k' } as const

let company: Company
/** The company as it was last saved. */
let kept: string
/**
 * The bodies the fake service accepted. They are read from `htmlContent`, the field `brevo` gets,
 * so another kind in `mail` would not fit.
 */
let mails: string[]
let answer: () => number | Error

const save = async () => {
  kept = JSON.stringify(company)
}
const run = (ways = {}) => autoRun(company, { mail: {}, saved: save, ...ways })

/** The program starts again with what was saved last. */
function restart() {
  company = JSON.parse(kept)
  openStore(storeWith(company))
}

beforeEach(() => {
  // Only `Date` is faked; timers and promises run as usual, so awaiting `run` doesn't hang.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 0, 1, 9) })
  mails = []
  answer = () => 201
  globalThis.desktop = {
    async http({ body = '' }: ProxyRequest): Promise<ProxyAnswer> {
      const status = answer()
      if (status instanceof Error) throw status
      if (status < 300) mails.push(JSON.parse(body).htmlContent)
      return { status, headers: {}, text: '' }
    },
  } as unknown as DesktopBridge
  company = newCompany({
    settings: { name: 'Our Firm' },
    customers: [{ id: 'amal', name: 'Amal', phone: '0501234567', email: 'amal@x.test' }],
    suppliers: [{ id: 'dana', name: 'Dana' }],
    items: [{ id: 'pen', name: 'Pen', track: true, cost: 1, price: 10, openQty: 30, reorder: 10 }],
  })
  openStore(storeWith(company))
  kept = JSON.stringify(company)
})
afterEach(() => {
  vi.useRealTimers()
  globalThis.desktop = undefined as never
})

const add = (rule: Partial<AutomationRule>) => {
  const draft = { ...newRule(), name: 'R', msg: '{what}', ...rule }
  storeRule(company, draft, draft)
  return draft.id
}
const make = (type: string, price: number, more: Partial<Doc> = {}) => {
  const party = (type === 'PO' || type === 'PB' ? company.suppliers : company.customers)[0] as Party
  const lines = [{ desc: 'Work', qty: 1, price, tax: 0 }]
  return storeMade(company, { ...makeDocument(company, type, { ...partySnap(today(), party), lines }), ...more })
}
const pay = (doc: Doc, amount: number) => payDocument(company, doc, newEntry(company, amount))
const told = () => company.autoLog.map(({ res }) => res)

/** Something that can be a case of a rule on some days. */
interface Thing {
  /** What its line in the log names. */
  name: string
  when: AutomationRule['when']
  /** Whether it is a case for a number. */
  is: (n: number, day: string) => boolean
}

// The model knows nothing of the rule code: `things` say when something is a case, `handled` when
// a rule last dealt with it, and each day adds the lines that the log should show.
test('in a year, 20 rules handle each case when they should, once, whenever the program ends', async () => {
  type Plan = [when: AutomationRule['when'], n: number, does: AutomationRule['do'], every: number]
  const plans: Plan[] = [
    ['overdue', 0, 'note', 0],
    ['overdue', 7, 'wa', 0],
    ['overdue', 7, 'email', 3],
    ['overdue', 14, 'email', 0],
    ['overdue', 30, 'task', 0],
    ['overdue', 30, 'email', 30],
    ['quote', 5, 'wa', 15],
    ['quote', 10, 'email', 0],
    ['quote', 30, 'task', 0],
    ['lowstock', 0, 'po', 0],
    ['lowstock', 0, 'task', 0],
    ['lowstock', 0, 'note', 7],
    ['lowstock', 0, 'po', 10],
    ['bigdoc', 500, 'note', 0],
    ['bigdoc', 1000, 'email', 0],
    ['bigdoc', 2000, 'task', 0],
    ['expiry', 0, 'note', 0],
    ['expiry', 30, 'task', 0],
    ['expiry', 30, 'email', 10],
    ['expiry', 60, 'wa', 0],
  ]
  const rules = plans.map(([when, n, act, every], at) => {
    const id = add({ name: `R${at}`, when, n, do: act, every })
    return { id, name: `R${at}`, when, n, every }
  })
  const things: Thing[] = []
  const handled = new Map<string, string>()
  const [found, expected]: [string[], string[]] = [[], []]
  const later = new Map<string, (() => void)[]>()
  const on = (day: string, act: () => void) => later.set(day, [...(later.get(day) ?? []), act])
  let pens = 30

  const employee = { ...newEmployee(company), id: 'omar', name: 'Omar', email: 'omar@x.test' }
  let visa = '2026-05-20'
  put(company, 'employees', { ...employee, visaExpiry: visa })
  // Each expiry date is a thing of its own, since a new date makes a new case. The second lies ten
  // days after the last day of the year: a rule for 30 days meets it on 11 December, one for 60 on
  // 11 November.
  for (const expiry of ['2026-05-20', '2027-01-10'])
    things.push({
      name: `Omar expires ${fdate(company, expiry)}`,
      when: 'expiry',
      is: (n, day) => visa === expiry && daysBetween(day, expiry) <= n,
    })
  on('2026-06-01', () => {
    visa = '2027-01-10'
    put(company, 'employees', { ...byId(company.employees, 'omar'), visaExpiry: visa } as never)
  })
  things.push({ name: 'Pen: ', when: 'lowstock', is: () => pens <= 10 })

  for (let at = 0; at < 365; at++) {
    const day = addDays('2026-01-01', at)
    vi.setSystemTime(new Date(`${day}T09:00`))
    if (at % 8 === 0) {
      const price = [100, 600, 1500, 2500][at % 4] ?? 0
      const due = addDays(day, 10)
      const { id, number } = make('TI', price + (at % 3) * 500, { due })
      const total = price + (at % 3) * 500
      let isPaid = false
      things.push(
        { name: number, when: 'overdue', is: (n, now) => !isPaid && daysBetween(due, now) >= n },
        { name: number, when: 'bigdoc', is: n => total >= n },
      )
      // Paid 2 days before it is due, or 9, 33 or 70 days after, in turn. The first is overdue for
      // no rule; the last lasts long enough for the repeating rule of 30 days to speak on day 30
      // and again on day 60.
      on(addDays(due, [-2, 9, 33, 70][(at / 8) % 4] ?? 0), () => {
        isPaid = true
        pay(byId(company.docs, id) as Doc, total)
      })
    }
    if (at % 17 === 0) {
      const { id, number } = make('QT', 50)
      let isOrdered = false
      things.push({ name: number, when: 'quote', is: (n, now) => !isOrdered && daysBetween(day, now) >= n })
      // The order comes after 0 to 49 days. The quotation of day 17 has 119 % 50 = 19 days: the
      // rules for 5 and 10 days handle it on days 22 and 27, the one for 30 days doesn't.
      on(addDays(day, (at * 7) % 50), () => {
        isOrdered = true
        make('SO', 50, { from: id })
      })
    }
    // A pen goes every other day, and 40 come now and then.
    const moved = at % 60 === 55 ? 40 : at % 2 ? -1 : 0
    // Counting from day 0, the 30 pens are down to 10 on day 39, which makes the first low-stock
    // case; on day 53 there are 3, and on day 55 the 40 new ones end it.
    pens += moved
    if (moved)
      put(company, 'stockAdj', { id: `m${at}`, itemId: 'pen', qty: moved, date: day, reason: '', cost: 1 } as never)
    for (const act of later.get(day) ?? []) act()

    await save()
    await run({ mail })
    // Now and then the program ends in the middle of it.
    if (at % 5 === 0) restart()
    // A second run on the same day must add nothing that the log already has, also after a restart
    // from the last save.
    await run({ mail })

    found.push(
      ...company.autoLog
        .filter(entry => entry.at.slice(0, 10) === day)
        .map(({ rule, what }) => `${day} ${rule} ${things.find(({ name }) => what.includes(name))?.name}`),
    )
    for (const { name: rule, when, n, every } of rules)
      for (const { name, when: of, is } of things) {
        const key = `${rule} ${of} ${name}`
        if (of !== when) continue
        if (!is(n, day)) {
          // Stock that recovered makes the next shortage a new case; for the other triggers, what
          // was handled stays handled.
          if (when === 'lowstock') handled.delete(key)
          continue
        }
        const last = handled.get(key)
        // Skipped if handled before, unless the rule repeats and enough days have passed: with
        // `every` 3, day 7 is followed by 10 and 13.
        if (last && !(every && daysBetween(last, day) >= every)) continue
        handled.set(key, day)
        expected.push(`${day} ${rule} ${name}`)
      }
  }
  // Two empty lists would be equal as well, so this makes sure that the year had cases.
  expect(found.length).toBeGreaterThan(300)
  expect(found.sort()).toEqual(expected.sort())
  const mailed = rules.filter((_, at) => plans[at]?.[2] === 'email').map(({ name }) => name)
  expect(mails).toHaveLength(expected.filter(line => mailed.includes(line.split(' ')[1] ?? '')).length)
  expect(new Set(mails).size).toBe(mails.length)
})

test('who has paid, or has enough on account, gets no reminder; a prepared one goes', async () => {
  add({ n: 5, msg: 'Dear {name} of {company}: {what}. {my_company}' })
  add({ when: 'quote', n: 5, do: 'email' })
  const due = addDays(today(), -5)
  const [first, second] = [make('TI', 100, { due }), make('TI', 70, { due })]
  make('TI', 50, { due: addDays(today(), -4) })
  const offer = make('QT', 10, { date: due })
  expect(await run()).toBe(3)
  expect(company.outbox).toMatchObject([
    {
      kind: 'wa',
      to: '0501234567',
      text: `Dear Amal of Amal: ${first.number} · Amal · AED 100.00 overdue 5 days. Our Firm`,
    },
    { docId: second.id },
    { kind: 'email', to: 'amal@x.test', subj: 'Reminder' },
  ])
  // Payment and order make two prepared messages pointless: `toSend` leaves them out at once, and
  // the next run removes them from the outbox.
  pay(first, 100)
  make('SO', 10, { from: offer.id })
  expect(toSend(company).map(({ docId }) => docId)).toEqual([second.id])
  expect(await run()).toBe(0)
  expect(company.outbox.map(({ docId }) => docId)).toEqual([second.id])

  // 120 on account covers the open 70 and 50. By 3 January the invoice of 50 is 6 days overdue and
  // would be a case otherwise.
  const onAccount = {
    id: 'p1',
    partyId: 'amal',
    ptype: 'c',
    date: today(),
    amount: 120,
    method: 'Cash',
    accountId: 'acCash',
  }
  put(company, 'payments', onAccount as never)
  vi.setSystemTime(new Date(2026, 0, 3, 9))
  expect(await run()).toBe(0)
  expect(company.outbox).toEqual([])
})

test('an e-mail that may have left never goes again by itself, one that can’t have left does', async () => {
  const rule = add({ n: 0, do: 'email', msg: 'Hello' })
  const invoice = () => make('TI', 100, { due: today() })
  invoice()
  // Saving comes before sending: if it fails, the run fails and no email leaves.
  const full = async () => Promise.reject(new Error('The disk is full'))
  await expect(run({ mail, saved: full })).rejects.toThrow('disk')
  // With 429 the service takes no more for now: the run stops, and the email waits and can go
  // later.
  answer = () => 429
  await expect(run({ mail })).rejects.toThrow('429')
  expect([company.outbox.length, mails.length]).toEqual([1, 0])
  answer = () => 201
  const turn = (on: boolean) => put(company, 'autoRules', { ...byId(company.autoRules, rule), on } as AutomationRule)
  turn(false)
  await run({ mail })
  expect([company.outbox.length, mails.length]).toEqual([1, 0])
  turn(true)
  await run({ mail })
  expect([company.outbox.length, mails.length, told()]).toEqual([0, 1, ['email sent to amal@x.test']])

  // No answer leaves open whether the email left, so it gets a `tried` mark; 401 proves it wasn't
  // taken, so that one gets none. The last run sends neither.
  invoice()
  answer = () => new Error('No answer')
  await run({ mail })
  invoice()
  answer = () => 401
  await run({ mail })
  answer = () => 201
  await run({ mail })
  expect(mails).toHaveLength(1)
  expect(told().slice(1)).toEqual(['failed: No answer', 'failed: Email service answered 401'])
  expect(company.outbox.map(({ tried }) => tried)).toEqual([expect.any(String), undefined])
})

test('an e-mail that another computer is sending doesn’t leave from here', async () => {
  add({ n: 0, do: 'email' })
  make('TI', 100, { due: today() })
  // Plays another computer whose mark arrives while this one saves; the run has to look at the
  // outbox again after saving.
  const saved = async () => {
    const [item] = company.outbox
    put(company, 'outbox', { ...item, tried: 'elsewhere' } as never)
  }
  await run({ mail, saved })
  expect([mails, company.outbox]).toMatchObject([[], [{ tried: 'elsewhere' }]])
})

test('what runs low is ordered once, also while the order waits for approval', async () => {
  const steps = [{ who: ['admin'], mode: 'any' }]
  choose(company, { apprRules: [{ id: 'a', name: 'A', kind: 'purch', min: 1, disc: 0, esc: 0, steps }] as never })
  const pen = byId(company.items, 'pen')
  put(company, 'items', { ...pen, openQty: 4 } as never)
  expect(() => add({ when: 'overdue', do: 'po' })).toThrow('low-stock')
  add({ when: 'lowstock', do: 'po', every: 1, name: 'Pens' })
  await run()
  const [order] = company.docs
  expect(order).toMatchObject({ type: 'PO', appr: 'pending', partyId: 'dana', notes: 'Made by automation rule “Pens”' })
  expect(order?.lines).toMatchObject([{ itemId: 'pen', qty: 16, price: 1 }])
  vi.setSystemTime(new Date(2026, 0, 2, 9))
  await run()
  expect(told()).toEqual([`purchase order ${order?.number}`, 'purchase order already open'])
  // A cancelled order no longer counts as open, so a new one is tried and fails for want of a
  // supplier.
  put(company, 'docs', { ...order, status: 'cancelled' } as Doc)
  remove(company, 'suppliers', 'dana')
  vi.setSystemTime(new Date(2026, 0, 3, 9))
  await run()
  expect(told().at(-1)).toBe('failed: there is no supplier to order from')
})

test('large documents are new ones, in the company’s currency, without those that a password keeps shut', async () => {
  make('TI', 5000)
  vi.setSystemTime(new Date(2026, 0, 1, 10))
  add({ when: 'bigdoc', n: 1000, do: 'note', type: 'TI' })
  // 300 × 3.67 = 1101 in the company's currency reaches 1000; the next, 2000 × 0.013 = 26,
  // doesn't. The log names the total in the document's own currency.
  make('TI', 300, { cur: 'USD', rate: 3.67, number: 'USD-1' })
  make('TI', 2000, { cur: 'PKR', rate: 0.013, number: 'PKR-1' })
  make('TI', 2000, { pw: { salt: '', h: '' } })
  make('PB', 2000)
  await run()
  expect(company.autoLog.map(({ what }) => what)).toEqual(['Tax Invoice USD-1 · Amal · $ 300.00'])
})

test('rules work for whoever may write what they make, and only some read what they tell of staff', async () => {
  put(company, 'employees', { ...newEmployee(company), id: 'omar', name: 'Omar', visaExpiry: today() })
  add({ when: 'expiry', n: 0, do: 'task' })
  const user = (id: string, perms: object) => ({ ...newUser('Custom'), id, name: id, perms }) as never
  const users = [user('till', { pos: 'edit' }), user('clerk', { sales: 'edit' }), user('people', { hr: 'view' })]
  chooseMeta({ login: true, users })
  // Runs that do nothing come first: once the clerk's run has handled the case, later ones would
  // also give 0.
  signInAs('')
  expect(await run()).toBe(0)
  signInAs('till')
  expect(await run()).toBe(0)
  signInAs('clerk')
  // The clerk's run makes the to-do, yet the clerk doesn't see it, as it tells of staff.
  expect([await run(), openTasks(company)]).toEqual([1, []])
  signInAs('people')
  expect(openTasks(company)).toMatchObject([{ title: '⚡ Visa of Omar expires 01 Jan 2026 (0 days)', empId: 'omar' }])
  signInAs('')
})

test('who is erased is in no message, log or to-do any more', async () => {
  for (const act of ['wa', 'email', 'task'] as const) add({ when: 'quote', n: 0, do: act, msg: 'Dear {name}: {what}' })
  make('QT', 10, { date: '2015-01-01' })
  await run()
  // Proves that the name was there to erase; otherwise the next check would pass on empty data.
  expect(JSON.stringify([company.outbox, company.tasks, company.autoLog]).match(/Amal/g)).toHaveLength(10)
  expect(eraseSubject(company, 'c', 'amal').full).toBe(true)
  expect(JSON.stringify([company.outbox, company.tasks, company.autoLog])).not.toMatch(/Amal|0501234567|@x/)
  // Another run must not write messages to the erased customer again.
  await run()
  expect(company.outbox).toEqual([])
})
