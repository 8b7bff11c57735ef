/*
 * Fills the demo company with service jobs, support tickets, subscriptions, bookings and sales
 * from other channels. Each exported function takes the company and changes it in place, and
 * leaves records in different states, such as done, waiting and not yet planned. Within a function
 * the order counts: things are stored first, and later calls refer to them by id. The customers,
 * employees and items used, such as `cu0`, `dem7` and `it1`, must be in the company before.
 */
import { subBill } from '../automation/subscriptions/billing'
import { subStart } from '../automation/subscriptions/changes'
import { newPlan, storePlan } from '../automation/subscriptions/plans'
import type { Company } from '../core/company'
import { stored } from '../core/kinds/references'
import { choose, put } from '../core/records/records'
import { addDays, today } from '../core/values/dates'
import { gcSell } from '../counter/giftcards'
import { storeDocument } from '../documents/storing'
import { apDone, apSave, newAppointment } from '../operations/appointments/appointments'
import { newContract, pbClaim, pbSave } from '../operations/contracts/progress'
import { newRentalAsset, rentStart, storeRentalAsset } from '../operations/rental/rental'
import { jobInvoice } from '../service/billing'
import { jobComplete } from '../service/completing'
import { assetSave, newEquipment } from '../service/equipment'
import { jobSave, partAdd, svcSettings } from '../service/jobs'
import { ediTake } from '../shops/edi/orders'
import { shopMake } from '../shops/taking'
import { newTicket, tkCsat, tkReply, tkSave, tkStatus } from '../support/tickets'

// What the firm does for its customers besides selling goods. Each is made as its screen makes it.

const inDays = (days: number) => addDays(today(), days)

/** A compressor that is maintained, and three jobs: done and billed, for today, and asked for. */
export function services(company: Company) {
  // The rates are set before any job is made or billed.
  svcSettings(company, { svcRate: 120, svcCallout: 80 })
  const compressor = { ...newEquipment(), customerId: 'cu0', name: 'Air compressor', serial: 'TEST-AC-01', every: 6 }
  // Installed 500 days ago with a warranty that ended 135 days ago, so it covered 365 days and
  // today's job falls outside it.
  assetSave(company, { ...compressor, installed: inDays(-500), warrantyTo: inDays(-135) })
  const job = (customerId: string, problem: string, date: string, time: string, tech: string, assetId = '') =>
    jobSave(company, { customerId, problem, date, time, tech, assetId }).id
  const done = job('cu0', 'Loses pressure', today(), '08:30', 'dem7', compressor.id)
  // The part goes on the job before it is completed, and the invoice is drawn up last, from the
  // finished job. `jobInvoice` answers with a document that still has to be stored.
  partAdd(company, done, 'it1', 1)
  jobComplete(company, done, { fix: 'Valve replaced, tested at 8 bar', hours: 2 })
  storeDocument(company, jobInvoice(company, done))
  job('cu4', 'Shelf anchors are loose', today(), '13:00', 'dem8')
  // No date, time or technician: this job still waits to be planned.
  job('cu3', 'Drill press makes a noise', '', '', '')
}

export function support(company: Company) {
  // Answers with the ticket's id, which the replies need. The first ticket below stays unanswered,
  // the second has a reply, and the third is resolved and then rated.
  const ask = (custId: string, subject: string, cat: string, _desc: string) =>
    tkSave(company, { ...newTicket(), custId, subject, cat, _desc }).id
  ask('cu2', 'Two helmets are missing', 'Delivery', 'The box held 48 helmets, and the invoice says 50.')
  const waiting = ask('cu1', 'Copy of an invoice', 'Billing', 'Please send us the last invoice again.')
  tkReply(company, waiting, 'Sent. Did it arrive?', 'out')
  const solved = ask('cu3', 'Battery doesn’t charge', 'Warranty', 'One of the two batteries stays empty.')
  tkReply(company, solved, 'We bring you another one today.', 'out')
  tkStatus(company, solved, 'resolved', 'Battery exchanged')
  tkCsat(company, solved, 5, 'Quick help')
}

export function subscriptions(company: Company) {
  // The plan gets a fixed id and is stored before the subscriptions that name it.
  const plan = { ...newPlan(company), id: 'dpn0', name: 'Tool care, monthly', price: 450 }
  storePlan(company, plan, {})
  subStart(company, 'cu0', plan.id, '')
  subStart(company, 'cu3', plan.id, '', { trial: 14 })
  // Takes no subscription, just the company, so one call after both have started is enough.
  subBill(company)
}

/** Visits, equipment that is rented out, and a job that is billed as it gets on. */
export function bookings(company: Company) {
  // No date is given, so the visits keep the one that `newAppointment` sets.
  const visit = (customerId: string, start: string, service: string) =>
    apSave(company, { ...newAppointment(), customerId, start, service, resource: 'Showroom', price: 100 })
  apDone(company, visit('cu3', '09:00', 'Tool training').id)
  visit('cu4', '11:00', 'Tool training')
  visit('cu2', '15:30', 'Advice on safety gear')
  const [tower, generator] = [
    { ...newRentalAsset(), id: 'dra0', name: 'Scaffold tower', serial: 'TEST-ST-01', rate: 90 },
    { ...newRentalAsset(), id: 'dra1', name: 'Generator, 5 kVA', serial: 'TEST-GE-01', rate: 140 },
  ]
  // Both must be stored before one can be rented out by its id. The generator stays free.
  for (const asset of [tower, generator]) storeRentalAsset(company, asset, {})
  rentStart(company, { assetId: tower.id, customerId: 'cu0', from: today(), to: inDays(6) })
  const lines = [
    { id: 'dpl0', desc: 'Steel frame', value: 24_000 },
    { id: 'dpl1', desc: 'Shelves and anchors', value: 16_000 },
  ]
  const contract = pbSave(company, { ...newContract(company), title: 'Mezzanine shelves', customerId: 'cu0', lines })
  // Percentages go by line id. 40% of the steel frame's 24,000 is 9,600; the second line is not
  // claimed yet.
  pbClaim(company, contract.id, { pct: { dpl0: 40 }, date: today(), note: '' })
}

/** The number by which a retail chain is known, and that of the firm itself. */
const [CHAIN, OWN] = ['6297000001017', '6291041500008']

/** What retail chains, web shops and gift cards bring. */
export function otherSales(company: Company) {
  const [cash, expires] = ['acCash', inDays(365)]
  gcSell(company, { amount: 250, accountId: cash, buyer: 'Yara Example', expires, code: 'TEST-GIFT-250' })
  gcSell(company, { amount: 100, accountId: cash, buyer: 'Omar Sample', expires, code: 'TEST-GIFT-100' })
  // `filter` keeps the order of the item list, so the two names are right only while `it0` stands
  // before `it4` there.
  const [drill, helmet] = company.items.filter(({ id }) => id === 'it0' || id === 'it4')
  const order = { src: 'woo', id: '1001', number: '#1001', date: today(), off: false, shipping: 20 } as const
  // An item that is not found leaves no line in the order.
  const lines = [drill, helmet].flatMap(item =>
    item ? { sku: item.sku ?? '', name: item.name, qty: 1, price: Number(item.price) } : [],
  )
  shopMake(company, { ...order, name: 'Lina Placeholder', email: 'lina@prospect.example', phone: '', lines })
  choose(company, { gln: OWN })
  // The order below names its buyer by this number alone, so the customer must carry it before
  // `ediTake` runs. The spread keeps the customer's other fields.
  put(company, 'customers', { ...stored(company, 'customers', 'cu2'), gln: CHAIN })
  // An EDIFACT order in which each apostrophe ends a segment: `NAD+BY` is the buyer, `LIN` the
  // article, `QTY+21` the quantity ordered and `PRI+AAA` the net price. It asks for 40 helmets at
  // 36, which makes 1,440.
  ediTake(company, `UNH+1+ORDERS'BGM+220+TEST-7'NAD+BY+${CHAIN}::9'LIN+1++${helmet?.sku}:EN'QTY+21:40'PRI+AAA:36'`)
}
