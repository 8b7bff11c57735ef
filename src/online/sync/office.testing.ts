/*
 * Supplies a small shop and a worker that does random things in it, for tests that sync several
 * devices. The worker goes through the same functions for storing, paying and binning as the
 * program, so their rules and refusals apply. It draws through the function it is given, which
 * decides the whole course of the work. `gone` is shared with the caller, who learns from it which
 * payments may rightly be missing.
 */
import { Refusal } from '../../core/access/access'
import { type Company, newCompany } from '../../core/company'
import { binRecord } from '../../core/kinds/recordbin'
import { storeRecord } from '../../core/kinds/storing'
import { changeSettings } from '../../core/settings/changesettings'
import { ST } from '../../core/store'
import { addDays, today } from '../../core/values/dates'
import { gid } from '../../core/values/values'
import { binDocument, restoreDocument } from '../../documents/changes/binning'
import { makeDocument } from '../../documents/making'
import { partySnap } from '../../documents/parties'
import { storeDocument } from '../../documents/storing'
import { deletePayment, newEntry, payDocument } from '../../finance/payments/payments'

/** A shop that counts its stock first in, first out: what a sale costs follows from the order of everything before. */
export const shop = () =>
  newCompany({
    settings: { costMethod: 'fifo' },
    items: ['pen', 'ink', 'cap'].map((id, i) => ({
      id,
      name: id,
      track: true,
      cost: 4 + i,
      price: 9 + i,
      openQty: 50,
    })),
    customers: ['Ali', 'Sara', 'Omar'].map(name => ({ id: name, name })),
    suppliers: ['Mill', 'Yard'].map(name => ({ id: name, name })),
  })

/** The company that the computer works with. */
export const open = () => Object.values(ST.cos)[0] as Company

/** Draws what somebody does next in a company, the way its screens do it. Payments that he deletes are gone for good. */
export function worker(draw: (from: number, to: number) => number, gone: Set<string>) {
  // Both ends of `draw` count, hence the length less one. An empty list gives undefined despite
  // the type, and reading a field of that throws the TypeError that the worker lets pass.
  const pick = <Value>(values: readonly Value[]) => values[draw(0, values.length - 1)] as Value
  const line = (company: Company) => {
    const { id, name, price } = pick(company.items)
    return { itemId: id, desc: name, qty: draw(1, 9), price: Number(price) + draw(0, 99) / 100, tax: 5 }
  }
  function trade(company: Company, type: 'TI' | 'PB') {
    const party = pick(type === 'TI' ? company.customers : company.suppliers)
    // Up to three days back, so a document can land before others that are already there and shift
    // what later sales cost.
    const date = addDays(today(), -draw(0, 3))
    const lines = Array.from({ length: draw(1, 3) }, () => line(company))
    storeDocument(company, { ...makeDocument(company, type, partySnap(today(), party)), date, lines })
  }
  // The repeats are weights: of 20 entries 5 sell, 2 buy and 4 pay, so a sale comes up one time in
  // four, and each of the other nine one time in twenty.
  const works: ((company: Company) => unknown)[] = [
    ...Array(5).fill((company: Company) => trade(company, 'TI')),
    ...Array(2).fill((company: Company) => trade(company, 'PB')),
    ...Array(4).fill((company: Company) => {
      const doc = pick(company.docs)
      payDocument(company, doc, newEntry(company, draw(1, 40)))
    }),
    company => {
      const doc = pick(company.docs)
      storeDocument(company, { ...doc, lines: [...doc.lines, line(company)] })
    },
    company => binDocument(company, pick(company.docs).id),
    company => restoreDocument(company, pick(company.bin).id),
    company => {
      const { id } = pick(company.payments)
      deletePayment(company, id)
      // Comes after the deletion, so that a payment whose deletion was refused isn't excused from
      // the search for lost ones.
      gone.add(id)
    },
    company => {
      const customer = pick(company.customers)
      storeRecord(company, 'customers', customer, { phone: `050 ${draw(100, 999)}` })
    },
    company => storeRecord(company, 'customers', { id: `c${gid()}`, name: `Customer ${draw(1, 999)}` }, {}),
    company => binRecord(company, 'customers', pick(company.customers).id),
    company => changeSettings(company, pick([{ dueDays: draw(5, 60) }, { notes: `Note ${draw(1, 99)}` }])),
    company => changeSettings(company, { expCats: [...company.settings.expCats, `Kind ${draw(1, 999)}`] }),
  ]
  // One call tries one piece of work, which may come to nothing. The company is looked up anew
  // each time, since another device may be at work by then.
  return () => {
    try {
      pick(works)(open())
    } catch (error) {
      // Nobody may do everything, and some lists are empty.
      if (!(error instanceof Refusal) && !(error instanceof TypeError)) throw error
    }
  }
}

/** All documents and payments that a company has, wherever they are. */
export function idsOf({ docs, bin, payments }: Company): Set<string> {
  // Payments of a binned document lie with it in `_payments`, so they count as still there. A
  // binned document without that field simply adds its own id.
  const deleted = bin.flatMap(({ id, _payments = [] }) => [id, ...(_payments as { id: string }[]).map(({ id }) => id)])
  return new Set([...deleted, ...[...docs, ...payments].map(({ id }) => id)])
}
