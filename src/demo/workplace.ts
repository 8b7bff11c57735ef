/*
 * Fills the demo with what goes on inside a firm: purchases, production, vehicles, petty cash,
 * people and office matters. The exported functions are independent steps that take the company
 * and change it through the functions of the modules concerned. Within a step the order counts: a
 * thing is stored before something refers to its id, and a request is approved before prices are
 * asked for it. Dates are counted from today, so some things lie behind and others are about to
 * fall due.
 */
import { newRule, storeRule } from '../automation/rules/rules'
import { newTask } from '../calendar/tasks'
import type { Company } from '../core/company'
import { put } from '../core/records/records'
import { addDays, today } from '../core/values/dates'
import { convert } from '../documents/changes/copying'
import { storeDocument } from '../documents/storing'
import { deferSave, newDeferral } from '../finance/loans/deferrals'
import { loanPay, loanSchedule, newLoan, storeLoan } from '../finance/loans/loans'
import { newFund, newPettyVoucher, storeFund, storePettyVoucher } from '../finance/petty/petty'
import { type VehicleEntry, vehLog } from '../fleet/log'
import { newVehicle, vehSave } from '../fleet/vehicles'
import { dlAdd, newPaper } from '../operations/library/library'
import { mpSave, newPlan } from '../operations/maintenance/plans'
import { employeeOf } from '../payroll/employees'
import { claimSave, newClaim, newClaimLine } from '../people/claims/claims'
import { appMove, appSave, hrJobSave, newApplicant, newOpening } from '../people/hiring/hiring'
import { newReview, revSave } from '../people/reviews/reviews'
import { newTraining, trSave } from '../people/training/training'
import { bomSet } from '../production/bom/bom'
import { newCentre, storeCentre } from '../production/bom/centres'
import { woComplete } from '../production/orders/completing'
import { woMake, woQc, woRelease } from '../production/orders/orders'
import { rfqAward, rfqFromReq, rfqQuote } from '../purchasing/quotations'
import { grnSave } from '../purchasing/receipts'
import { newReq, reqDecide, reqSave } from '../purchasing/requisitions'

// What happens within the firm. Each is made as its screen makes it.

const inDays = (days: number) => addDays(today(), days)
const nameOf = (company: Company, empId: string) => employeeOf(company, empId).name

/** Three wishes of the store: one waits, for one prices are compared, and of one a part has come. */
export function purchases(company: Company) {
  const ask = (itemId: string, desc: string, qty: number, price: number, reason: string) =>
    reqSave(company, {
      ...{ ...newReq(), by: nameOf(company, 'dem5'), dept: 'Stores', reason },
      lines: [{ itemId, desc, qty, price }],
    }).id
  const quote = (id: string, prices: readonly [supplierId: string, price: number, leadDays: number][]) => {
    // One price is enough for a quotation, as ask() makes requests with a single line.
    for (const [supplierId, price, leadDays] of prices)
      rfqQuote(company, id, { supplierId, prices: [price], leadDays, validTill: inDays(30), note: '' })
  }
  // Nobody decides on this one, so it is the request that still waits.
  ask('it4', 'Safety helmet', 100, 18, 'For the next big site')
  const [sockets, drills] = [
    ask('it1', 'Socket set', 120, 86, 'Nearly sold out'),
    ask('it0', 'Cordless drill', 60, 375, 'Nearly sold out'),
  ]
  for (const id of [sockets, drills]) reqDecide(company, id, true)
  // Left without an award on purpose of comparison: su1 is cheaper at 84.5 but needs 12 days, su0
  // asks 86 and needs 5.
  quote(rfqFromReq(company, sockets).id, [
    ['su0', 86, 5],
    ['su1', 84.5, 12],
  ])
  const request = rfqFromReq(company, drills)
  quote(request.id, [
    ['su0', 375, 4],
    ['su1', 389, 3],
  ])
  // Goes to su0, at 375 against 389, and gives back the order that the receipt and the bill refer
  // to.
  const order = rfqAward(company, request.id, 'su0')
  // Of the 60 drills ordered 20 have come, so 40 are still open. The receipt and the bill both use
  // this number and must agree.
  const came = 20
  const lines = [{ line: 0, qty: came }]
  grnSave(company, { poId: order.id, date: today(), dn: 'TEST-DN-1', more: false, lines })
  const bill = convert(company, order, 'PB')
  // The bill made from the order carries its full quantity, so the lines are cut to what came: 20
  // at 375 make 7,500 before tax.
  storeDocument(company, { ...bill, ref: 'TEST-BILL-1', lines: bill.lines.map(line => ({ ...line, qty: came })) })
}

/** Starter kits: some are finished, some are being packed, and more are planned. */
export function making(company: Company) {
  const bench = { ...newCentre(), name: 'Packing bench', costHr: 35 }
  // Stored first, because the route below names the bench by its id.
  storeCentre(company, bench, {})
  const kit = company.items.find(({ id }) => id === 'it6')
  // Without the kit or its list of parts there is nothing to make, and the bench alone remains.
  if (!kit?.bom) return
  const route = [{ name: 'Pack and check', wc: bench.id, setup: 10, mins: 6, qc: true }]
  bomSet(company, kit.id, { bom: kit.bom, route, lot: 5 })
  // Both orders are released, but only the one for 6 is finished; the one for 4 stays in work.
  const [done, next] = [6, 4].map(qty => woMake(company, kit.id, qty, inDays(2)).id) as [string, string]
  for (const id of [done, next]) woRelease(company, id)
  // The only step of the route asks for a check, so it is passed before the order is completed
  // with all 6 good.
  woQc(company, done, true, 'All parts in the box')
  woComplete(company, done, { good: 6, scrap: 0, date: '', batch: '', exp: '', serials: '', final: true })
  // Made but not released, so this order stays a plan.
  woMake(company, kit.id, 10, inDays(14))
}

type Logged = [kind: VehicleEntry['kind'], day: number, amount: number, odo: number, litres: number, note: string]

/**
 * The meter readings must rise within a log: the truck goes from 84,200 to 84,900, 85,650 and
 * 86,340. A 0 stands where an entry has no reading or no litres, as with the toll.
 */
const VEHICLES: [plate: string, name: string, driver: string, odo0: number, log: Logged[]][] = [
  [
    ...(['TEST 101', 'Delivery truck', 'dem11', 84_200] as const),
    [
      ['fuel', -27, 310, 84_900, 100, ''],
      ['fuel', -13, 326, 85_650, 105, ''],
      ['toll', -9, 48, 0, 0, ''],
      ['fuel', -2, 303, 86_340, 98, ''],
    ],
  ],
  [
    ...(['TEST 102', 'Workshop van', 'dem7', 41_000] as const),
    [
      ['fuel', -20, 171, 41_560, 55, ''],
      ['service', -12, 640, 41_900, 0, 'Oil, filters, brakes'],
      ['fuel', 0, 165, 42_180, 53, ''],
    ],
  ],
]

export function vehicles(company: Company) {
  for (const [plate, name, driver, odo0, log] of VEHICLES) {
    const vehicle = { ...newVehicle(), plate, name, driver, odo0, regExp: inDays(24), insExp: inDays(140) }
    // Saved before its log, whose entries point to its id, and dated 30 days back, ahead of the
    // oldest entry at 27 days.
    vehSave(company, { ...vehicle, created: inDays(-30) })
    for (const [kind, day, amount, odo, litres, note] of log)
      vehLog(company, {
        ...{ vehId: vehicle.id, kind, date: inDays(day), amount, odo, litres, note },
        ...{ tax: 5, accountId: 'acBank', recover: false },
      })
  }
  // Takes whichever vehicle is first in the collection, or an empty id if there is none.
  const [{ id: targetId } = { id: '' }] = company.vehicles
  mpSave(company, { ...newPlan(), kind: 'veh', targetId, title: 'Tyres and brakes', checks: ['Tyres', 'Brakes'] })
}

export function pettyCash(company: Company) {
  const fund = { ...newFund(), name: 'Workshop cash box', float: 800, custodian: nameOf(company, 'dem5') }
  // The box is filled from acCash and must be stored before the vouchers, which name it by its id.
  // The two vouchers take 72 of the 800.
  storeFund(company, fund, 'acCash')
  const spend = (payee: string, category: string, desc: string, amount: number) =>
    storePettyVoucher(company, { ...newPettyVoucher(company, fund.id), payee, category, desc, amount })
  spend('Corner grocery', 'Meals & entertainment', 'Water and tea', 42)
  spend('Key cutter', 'Repairs & maintenance', 'Two keys for the store', 30)
}

/** An expense to pay back, somebody to hire, a certificate that runs out, and a talk about the last year. */
export function people(company: Company) {
  const lines = [{ ...newClaimLine(company), cat: 'Fuel & transport', desc: 'Taxi to a customer', amount: 84, vat: 5 }]
  claimSave(company, { ...newClaim(company), empId: 'dem3', purpose: 'Visit to a customer', lines }, true)
  const opening = { ...newOpening(), title: 'Driver', dept: 'Drivers', salary: 3500 }
  // The opening comes first, as the applicants carry its id. Only the first of them is moved on to
  // an interview.
  hrJobSave(company, opening)
  const [first] = ['Adam Demo', 'Yusuf Test', 'Carlos Sample'].map(
    name => appSave(company, { ...newApplicant(company, opening.id), name, source: 'Website' }).id,
  )
  appMove(company, first ?? '', 'Interview', 'Has a licence for trucks')
  const course = { ...newTraining(), course: 'Forklift licence', provider: 'Example Safety Centre', cost: 450 }
  // Taken 340 days ago and valid for 25 more, which makes a year in all, so it is about to run
  // out.
  trSave(company, { ...course, empId: 'dem5', date: inDays(-340), expires: inDays(25) })
  // The weights add up to 100. Scores of 4 and 3 give (60 × 4 + 40 × 3) / 100 = 3.6.
  const goals = [
    { t: 'Sales of the showroom', w: 60, score: 4, note: '' },
    { t: 'New customers', w: 40, score: 3, note: '' },
  ]
  revSave(company, { ...newReview(), empId: 'dem3', goals, strengths: 'Knows every tool' }, true)
}

/** What is paid for over some time, what has to be done, what is done by itself, and when the licence runs out. */
export function office(company: Company) {
  const terms = { amount: 48_000, rate: 6, months: 24, date: inDays(-95), first: inDays(-65) }
  const loan = { ...newLoan(company), ...terms, name: 'Loan for the workshop van' }
  storeLoan(company, loan)
  // Pays what has fallen due, and needs the loan stored first. With monthly steps from 65 days
  // ago, that is the first three of 24 instalments.
  for (const { i, date } of loanSchedule(company, loan)) if (date <= today()) loanPay(company, loan.id, i)
  // Spread over three months, the rent comes to 5,000 a month, and it began 62 days ago.
  const rent = { ...newDeferral('prepaid'), name: 'Quarterly rent', amount: 15_000, months: 3, ledger: 'X:Rent' }
  deferSave(company, { ...rent, start: inDays(-62) }, {})
  dlAdd(company, {
    ...newPaper(),
    title: 'Trade licence (test)',
    expiry: inDays(45),
    url: 'https://demo.example/licence',
  })
  // The first rule keeps what newRule() sets for when and do, and changes only the days; the
  // second replaces both and makes a task.
  for (const rule of [
    { ...newRule(), name: 'Remind customers after 14 days', n: 14 },
    { ...newRule(), name: 'Order what runs low', when: 'lowstock', do: 'task', msg: 'Order {what}' } as const,
  ])
    storeRule(company, rule, {})
  put(company, 'tasks', [
    { ...newTask('Count the showroom'), repeat: 'monthly' },
    newTask('Call Example Joinery about the offer', inDays(2)),
  ])
}
