/*
 * Runs the recycle bin against real companies: what keeps a record from being deleted, what stops
 * a restore or a purge, and what the audit says afterwards. The tests build their company with
 * `open`, change it in place, and then read its lists and `binRec` directly. Entries of the bin
 * are taken by their position, so the order in which records are deleted counts.
 */
import { expect, test } from 'vitest'
import { type Company, newCompany } from '../company'
import { put } from '../records/records'
import type { Employee } from '../staff'
import { openStore, storeWith } from '../store'
import type { Doc } from '../trade/documents'
import type { Name } from './collections'
import { changeRecord } from './fields'
import { binRecord, purgeRecord, restoreRecord } from './recordbin'

const cu = { id: 'cu', name: 'Amal' }
const doc = (id: string, more: Partial<Doc> = {}): Doc => ({
  id,
  type: 'TI',
  number: id,
  date: '2026-05-01',
  lines: [],
  ...more,
})
/**
 * The id comes from the ledger text, so a second voucher on the same ledger needs an id of its
 * own. The number is what messages call it: “1”.
 */
const voucher = (acc: string) => ({
  id: `v${acc}`,
  type: 'JV' as const,
  number: '1',
  date: '2026-05-01',
  narr: '',
  cc: '',
  lines: [{ acc, dr: 5, cr: 0 }],
})
/**
 * Nests a text at a chosen depth. `holds` goes four steps down: extra, a, b, c is still found, one
 * more step isn't.
 */
const deep = (extra: object) => ({ extra }) as Partial<Doc>

/**
 * `parts` come last, so a case with its own `customers` replaces Amal. What a case leaves out
 * comes from `newCompany`, such as the account `acBank` below.
 */
function open(parts: Parameters<typeof newCompany>[0]): Company {
  const company = newCompany({ customers: [cu], ...parts })
  openStore(storeWith(company))
  return company
}

const staff = [{ id: 'em', name: 'Sana' } as Employee]
const godowns = ['wh1', 'wh2'].map(id => ({ id, name: id, address: '' }))

// A record counts once, however it points: by the bare id, or by ledger and id, as `E:em` does. Of
// three documents only the two that name `wh2` are counted.
test.each<[why: string, name: Name, id: string, parts: Parameters<typeof newCompany>[0]]>([
  ['2 documents', 'warehouses', 'wh2', { docs: [doc('a', { wh: 'wh2' }), doc('b', { wh: 'wh2' }), doc('c')] }],
  ['1 document', 'warehouses', 'wh2', { docs: [doc('a', { lines: [{ wh: 'wh2', qty: 1 }] })] }],
  ['1 document', 'employees', 'em', { docs: [doc('a', deep({ a: { b: { c: 'em' } } }))] }],
  ['1 voucher, the settings', 'employees', 'em', { vouchers: [voucher('E:em')], settings: { labels: { by: 'em' } } }],
  ['2 vouchers', 'accounts', 'acBank', { vouchers: [voucher('A:acBank'), { ...voucher('A:acBank'), id: 'w' }] }],
])('a record is not deleted while others need it: %s', (why, name, id, parts) => {
  const company = open({ employees: staff, warehouses: godowns, ...parts })
  const before = { ...company }
  expect(() => binRecord(company, name, id)).toThrow(
    `Cannot delete – still used by ${why}. Close or change those first.`,
  )
  // The refusal comes before `whole` starts, so neither the bin nor the audit may have gained an
  // entry.
  expect(company).toEqual(before)
})

// Near misses: a document whose own id is `cu`, a text one step too deep, and `cu2`, which only
// begins like the id. `usedBy` skips records with the same id and compares whole texts.
test('what only mentions a record, or lies too deep in another, keeps nothing', () => {
  const templates = [{ id: 't', name: 'Usual', type: 'TI', snap: { partyId: 'cu' } }]
  const company = open({
    templates,
    employees: [{ ...staff[0], id: 'cu' } as Employee],
    docs: [doc('cu'), doc('a', deep({ a: { b: { c: { d: 'cu' } } } })), doc('b', { partyId: 'cu2' })],
  })
  binRecord(company, 'employees', 'cu')
  expect(company.employees).toEqual([])
})

const account = (id: string) => ({ id, name: id, type: 'cash' as const, number: '', opening: 0 })
/**
 * Names no account. The cases below expect it to keep the first account, `a`, but not `b`, and to
 * keep neither once it has `cnApp`.
 */
const payment = (more: object) => ({ id: 'p', date: '2026-05-01', amount: 5, ...more })
// Where `why` is undefined, the deletion has to succeed. Pairs of cases differ in one detail:
// `wh2` stays with an opening quantity of 5, and goes when the item names it without a quantity.
test.each<[why: string | undefined, name: Name, id: string, parts: Parameters<typeof newCompany>[0]]>([
  ['Keep at least one account', 'accounts', 'a', { accounts: [account('a')] }],
  ['opening balance', 'accounts', 'b', { accounts: [account('a'), { ...account('b'), opening: -5 }] }],
  ['has payments', 'accounts', 'a', { accounts: [account('a'), account('b')], payments: [payment({})] }],
  [undefined, 'accounts', 'b', { accounts: [account('a'), account('b')], payments: [payment({})] }],
  [undefined, 'accounts', 'a', { accounts: [account('a'), account('b')], payments: [payment({ cnApp: 'd' })] }],
  ['customer has an opening balance', 'customers', 'cu', { customers: [{ ...cu, openBal: '-5' }] }],
  // Documents keep what they say of him.
  [undefined, 'customers', 'cu', { docs: [doc('a', { partyId: 'cu' })] }],
  ['The first godown has to stay', 'warehouses', 'wh1', { warehouses: godowns }],
  [
    'Opening stock',
    'warehouses',
    'wh2',
    { warehouses: godowns, items: [{ id: 'i', name: 'Pen', openWh: 'wh2', openQty: '5' }] },
  ],
  [undefined, 'warehouses', 'wh2', { warehouses: godowns, items: [{ id: 'i', name: 'Pen', openWh: 'wh2' }] }],
])('where money or goods would lose their place, a record stays: %s', (why, name, id, parts) => {
  const company = open(parts)
  const remove = () => binRecord(company, name, id)
  if (why) expect(remove).toThrow(why)
  else remove()
  expect(company.binRec).toHaveLength(why ? 0 : 1)
})

test('a deleted record comes back as it was, unless another one has its id', () => {
  const company = open({})
  binRecord(company, 'customers', 'cu')
  const [entry] = company.binRec
  expect(entry).toMatchObject({ tb: 'customers', label: 'Amal', rec: cu })
  // Takes the id while Amal is in the bin, which blocks his return.
  put(company, 'customers', { id: 'cu', name: 'Badr' })
  const restore = () => restoreRecord(company, entry?.id ?? '')
  expect(restore).toThrow('“Amal” stays in the bin: its place in Customers was taken by “Badr”.')
  expect([company.binRec.length, company.customers[0]?.name]).toEqual([1, 'Badr'])
  put(company, 'customers', { id: 'other', name: 'Dana' })
  // Now two entries hold a record with the id `cu`. `needsDeleted` passes over equal ids, so
  // neither waits for the other, and the restore removes its entry by the entry's own id.
  binRecord(company, 'customers', 'cu')
  restore()
  expect(company.customers).toEqual([{ id: 'other', name: 'Dana' }, cu])
  expect(company.binRec.map(({ label }) => label)).toEqual(['Badr'])
  // The refused restore left no line here, as `restoreRecord` writes the audit only after its
  // checks.
  expect(company.audit.map(({ action, detail }) => `${action}: ${detail}`)).toEqual([
    'Customer deleted: Amal',
    'Customer deleted: Badr',
    'Customer restored: Amal',
  ])
})

test('money comes back only with the account that holds it; whoever is only mentioned can stay away', () => {
  const paid = { ...voucher('A:b'), partyId: 'cu' }
  const company = open({ accounts: [account('a'), account('b')], vouchers: [paid] })
  // The voucher has to go first: while it is there, it keeps account `b` from being deleted.
  for (const [name, id] of [['vouchers', paid.id] as const, ['customers', 'cu'] as const, ['accounts', 'b'] as const])
    binRecord(company, name, id)
  const [first, , last] = company.binRec
  const restore = () => restoreRecord(company, first?.id ?? '')
  // The customer lies before the account in the bin, yet the refusal names “b”: a `partyId` is
  // only a mention, a ledger on a line is a need.
  expect(restore).toThrow('Restore “b” first: “1” needs it.')
  expect(() => purgeRecord(company, last?.id ?? '')).toThrow('“1” needs it')
  restoreRecord(company, last?.id ?? '')
  restore()
  expect(company.vouchers).toEqual([paid])
})

test('a name can be changed, not taken away', () => {
  const company = open({})
  // A name made of blanks counts as none.
  expect(() => changeRecord(company, 'customers', 'cu', { name: ' ' })).toThrow('Name is required')
})
