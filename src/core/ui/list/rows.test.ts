/*
 * Drives rowFinder through 600 rounds of random changes to one company, and compares what
 * long-lived finders say with what a finder made that moment works out from nothing. The
 * long-lived ones carry their entries, order, filter answers and sums from round to round, so a
 * wrong step shows as a difference in ids, in the sum or in which columns say something.
 */
import { expect, test } from 'vitest'
import { newCompany } from '../../company'
import { byId, choose, put, remove, replaceLists } from '../../records/records'
import { chance } from '../../sample/chance'
import { openStore, storeWith } from '../../store'
import type { Doc } from '../../trade/documents'
import { isOpen, openAmount, openDocs, statusOf, touchedDocs } from '../../trade/figures'
import type { Payment } from '../../trade/payments'
import { CO } from '../state'
import type { Column } from './columns'
import { rowFinder } from './rows'
import { stateOf } from './state'

const draw = chance()
const pick = <Value>(values: readonly Value[]) => values[draw(0, values.length - 1)] as Value

/**
 * Numbers and dates repeat, so rows often tie in the sort and their place in the list must decide.
 * Only a draw of 0 out of 0 to 400 gives a reference: the column mostly has few or no texts, and
 * `isWritten` has to notice when the last one goes.
 */
const invoice = (id: string): Doc => ({
  id,
  type: pick(['TI', 'TI', 'PB']),
  number: `N-${draw(1, 99)}`,
  date: pick(['2026-01-05', '2026-01-06']),
  ref: draw(0, 400) ? '' : 'PO-7',
  status: pick(['sent', 'sent', 'cancelled']),
  lines: [{ desc: pick(['Tea', 'Salt']), qty: 1, price: draw(1, 9) }],
})
const payment = (id: string): Payment => ({ id, docId: `d${draw(0, 130)}`, date: '2026-01-07', amount: draw(1, 9) })

const columns: Column<Doc>[] = [
  { key: 'number', label: 'Number', value: ({ number }) => number },
  { key: 'date', label: 'Date', kind: 'date', value: ({ date }) => date },
  { key: 'ref', label: 'Reference', value: ({ ref }) => ref },
  { key: 'items', label: 'Items', value: ({ lines: [line] }) => line?.desc },
  { key: 'open', label: 'Open', kind: 'money', value: doc => openAmount(CO(), doc), total: true },
  { key: 'status', label: 'Status', value: doc => statusOf(CO(), doc) },
  { key: 'city', label: 'City', value: ({ partyId }) => byId(CO().customers, partyId)?.city ?? CO().settings.address },
]

test('after any changes a list shows what it would show if it was opened now', () => {
  openStore(storeWith(newCompany({ docs: Array.from({ length: 100 }, (_, i) => invoice(`d${i}`)) })))
  const company = CO()
  // Ids run to d130 while the list begins with d0 to d99, so a put of d5 replaces a row and one of
  // d120 may add one.
  const changes = [
    () => put(company, 'docs', invoice(`d${draw(0, 130)}`)),
    () =>
      put(
        company,
        'docs',
        company.docs.slice(0, draw(1, 60)).map(({ id }) => invoice(id)),
      ),
    () => remove(company, 'docs', [`d${draw(0, 130)}`, `d${draw(0, 130)}`]),
    () => put(company, 'payments', payment(`p${draw(0, 200)}`)),
    () => remove(company, 'payments', pick(company.payments)?.id ?? ''),
    () => put(company, 'customers', { id: '', name: 'Amal', city: pick(['Sur', 'Sohar']) }),
    () => choose(company, { address: pick(['Nizwa', 'Ibri']) }),
    () => replaceLists(company, { payments: company.payments.slice(1) }),
  ]
  const state = stateOf('any')
  const rows = { all: () => company.docs, open: () => openDocs(company) }
  // `plain` names no touched rows, so it relies on what `keeper` noted while values were read.
  const finders = {
    all: rowFinder(rows.all, touchedDocs),
    plain: rowFinder(rows.all),
    open: rowFinder(rows.open, touchedDocs),
  }
  let type = ''
  for (let i = 0; i < 600; i++) {
    for (let left = draw(0, 3); left; left--) pick(changes)()
    // The state stays in most rounds, so that changes pass through kept steps. Going from "t" to
    // "te" can also narrow the earlier hits.
    if (!draw(0, 4))
      Object.assign(state, {
        by: pick(['', 'number', 'date', 'open', 'city']),
        down: !draw(0, 1),
        sought: pick(['', 't', 'te', 'paid', 'sur']),
      })
    if (!draw(0, 9)) type = pick(['', 'TI', 'paid'])
    // With `options` present, the filter works in the step for chosen values, and an empty `type`
    // leaves it out.
    const filter = { key: 'type', label: '', options: () => [], choices: [], chosen: type }
    const filters = [
      { ...filter, keeps: (chosen: string) => (doc: Doc) => [doc.type, statusOf(company, doc)].includes(chosen) },
    ]
    for (const [name, find] of Object.entries(finders)) {
      const look = (by: typeof find) => {
        const { rows, sum, isWritten } = by(columns, filters, state)
        return { ids: rows.map(({ id }) => id), open: sum(columns[4] as Column<Doc>), written: columns.map(isWritten) }
      }
      // For `open`, the rows are filtered here one by one, which also checks what `openDocs`
      // returns and its order.
      const fresh = rowFinder(name === 'open' ? () => company.docs.filter(doc => isOpen(company, doc)) : rows.all)
      expect(look(find), `${name} ${i}`).toEqual(look(fresh))
    }
  }
})
