/*
 * Fills a company with a small production history by calling the same functions the screens build
 * on. The steps depend on each other: items and a work centre come first, then bills of materials,
 * then orders that are released, checked and completed. Later steps reuse the orders and the leg's
 * bill made earlier, so their order matters.
 */
import type { Company } from '../core/company'
import { choose, put } from '../core/records/records'
import { today } from '../core/values/dates'
import { bomSet } from './bom/bom'
import { newCentre } from './bom/centres'
import { ecoReject } from './bom/changes'
import { prodSave } from './floor/daily'
import { floorEv } from './floor/operations'
import { woSub } from './floor/subcontracting'
import { woComplete } from './orders/completing'
import { woMake, woQc, woRelease } from './orders/orders'
import { mpsMonths, mpsSet } from './planning/mps'
import { woExplode } from './planning/mrp'

export default function addProduction(company: Company) {
  const [plank, leg, table, dust] = ['Plank', 'Leg', 'Table', 'Sawdust'].map(name => ({
    ...{ id: `it${name}`, name, unit: 'pcs', track: true, cost: 5, openQty: name === 'Plank' ? 500 : 0 },
  }))
  // Four names always give four items; the test is there to tell the compiler so.
  if (!plank || !leg || !table || !dust) return
  const centre = { ...newCentre(), name: 'Saw', costHr: 40 }
  put(company, 'workCenters', centre)
  put(company, 'items', [plank, leg, table, dust])
  const cut = { name: 'Cut', wc: centre.id, setup: 30, mins: 5, qc: true }
  bomSet(company, leg.id, {
    ...{ bom: [{ itemId: plank.id, qty: 1 }], route: [cut], lot: 10 },
    by: [{ itemId: dust.id, qty: 0.5, share: 5 }],
  })
  // Tables are made of legs, which have a bill of their own. That gives the explosion below a
  // second level: 5 tables at 4 legs call for 20.
  bomSet(company, table.id, {
    bom: [
      { itemId: leg.id, qty: 4 },
      { itemId: plank.id, qty: 2, scrap: 5 },
    ],
    route: [],
    lot: 1,
  })
  const big = woMake(company, table.id, 5, today())
  const [legs] = woExplode(company, big.id)
  for (const { id } of [big, ...(legs ? [legs] : [])]) woRelease(company, id)
  // What follows works on the order for legs, so it ends here if the explosion made none.
  if (!legs) return
  // The cut is marked qc, so its check is recorded before goods are reported.
  woQc(company, legs.id, true, '')
  woComplete(company, legs.id, { good: 8, scrap: 1, date: '', batch: '', exp: '', serials: '', final: false })
  woMake(company, table.id, 3, today())
  woSub(company, big.id, company.suppliers[0]?.id ?? '', 12)
  floorEv(company, legs.id, 0, 'start')
  floorEv(company, legs.id, 0, 'pause', { reason: 'Break' })
  prodSave(company, { itemId: table.id, date: today(), good: 1, scrap: 0, wh: '', note: '' })
  mpsSet(company, table.id, mpsMonths()[0] ?? '', 20)
  const thicker = { bom: [{ itemId: plank.id, qty: 2 }], route: [cut] }
  bomSet(company, leg.id, thicker)
  // From here on changes of a bill meet ecoOn. ecoReject gets the item's id, so it has to run
  // before the last change is entered.
  choose(company, { ecoOn: true })
  bomSet(company, leg.id, { ...thicker, route: [], note: 'Cut elsewhere' })
  ecoReject(company, leg.id)
  bomSet(company, leg.id, { ...thicker, bom: [{ itemId: plank.id, qty: 3 }], note: 'Thicker' })
}
